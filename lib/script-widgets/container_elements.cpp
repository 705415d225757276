/*
 * Builds containers for a layout script: frames, scrolled areas, notebooks, and panels that print
 * what signals tell them. The notebook and the panels are GObject classes whose C++ members come
 * from widget_class; their constructors subscribe with kvn_script_signal_follow, after which
 * signals drive them. Notebooks keep the text of their open tab under a key made of workspace and
 * name. Panels read the fields of a signal call and write them to entries or to a growing_text,
 * which holds a limited number of lines.
 */
#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "dialog/widget_class.h"
#include "foundation/lang.h"
#include "platform/replace_file.h"
#include "script-widgets/scr_binding.h"
#include "script-widgets/scr_panel.h"
#include "script/elements.h"
#include "script/script_module.h"
#include "script/signal_command.h"

#include <cerrno>
#include <cstring>

// Notebooks, scrolled areas, frames that follow a signal, and panels that show what goes on inside.

namespace
{

GtkWidget *clv_widget_template_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *frame = widget_new(widget_subclass("ScrWidgetTemplate", GTK_TYPE_FRAME));
    scr_bind(script, item, frame, BIND_GROUP | BIND_NO_PICTURE);
    return scr_pack(script, item, parent, frame);
}

GtkWidget *clv_scr_scrolled_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    return scr_pack(script, item, parent, scrolled);
}

// ---- notebooks, which remember their page for each workspace ----

struct scr_notebook {
    explicit scr_notebook(GtkWidget *self);
    // Stands for a notebook without an id of its own; two such share one stored page.
    std::string name = "ScrNotebook";
};

GType notebook_type()
{
    static const GType type = widget_class<scr_notebook>("ScrNotebook", GTK_TYPE_NOTEBOOK);
    return type;
}

std::string page_key(GtkWidget *notebook)
{
    // In workspace "2" a notebook named "main" uses "workspace-2.main.Page". The workspace is read
    // at each call, so the key follows a switch.
    return "workspace-" + global_prop.workspace + "." + members<scr_notebook>(notebook).name + ".Page";
}

const char *tab_text(GtkWidget *notebook, GtkWidget *page)
{
    const char *text = gtk_notebook_get_tab_label_text(GTK_NOTEBOOK(notebook), page);
    return text ? text : "";
}

void save_page(GtkWidget *notebook)
{
    // The tab's text is stored, not its number, so pages may be added or moved. An empty notebook
    // has the current page -1, for which GTK finds no page. A page without a text is skipped, and
    // what was stored before remains.
    GtkNotebook *book = GTK_NOTEBOOK(notebook);
    GtkWidget *page = gtk_notebook_get_nth_page(book, gtk_notebook_get_current_page(book));
    if (!page || !*tab_text(notebook, page))
        return;
    kvn_env_cfg_set_str(page_key(notebook).c_str(), tab_text(notebook, page));
    kvn_env_cfg_write();
}

void load_page(GtkWidget *notebook)
{
    // The first tab with that text wins. When none has it, or nothing is stored, the current page
    // stays.
    const std::string wanted = kvn_env_cfg_get_str(page_key(notebook).c_str(), nullptr);
    GtkNotebook *book = GTK_NOTEBOOK(notebook);
    for (int i = 0; !wanted.empty() && i < gtk_notebook_get_n_pages(book); ++i)
        if (wanted == tab_text(notebook, gtk_notebook_get_nth_page(book, i)))
            return gtk_notebook_set_current_page(book, i);
}

scr_notebook::scr_notebook(GtkWidget *self)
{
    const auto load = [self] { load_page(self); };
    // Both sides take the workspace from global_prop when their signal arrives, so it must already
    // name the one that is meant.
    kvn_script_signal_follow(self, {{"signal-workspace-save", [self] { save_page(self); }},
                                    {"signal-workspace-load", load},
                                    {"signal-kvn-properties-changed", load}});
}

GtkWidget *clv_scr_notebook(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *notebook = widget_new(notebook_type());
    // widget_new has run the constructor with the default name; page_key reads the name later, so
    // setting it here is in time.
    if (item.id != item.element) // it has an id of its own
        members<scr_notebook>(notebook).name = item.id;
    g_object_set(notebook, "homogeneous", kvn_script_get_int(item, "homogeneous", 0) != 0, "scrollable",
                 kvn_script_get_int(item, "scrollable", 0) != 0, "enable-popup", TRUE, nullptr);
    return scr_pack(script, item, parent, notebook);
}

GtkWidget *clv_scr_notebook_vbox(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    if (!parent || !GTK_IS_NOTEBOOK(parent)) {
        kvn_script_printf_error(script, "clv_notebook_vbox_script: ERROR: parent must be a SCR_NOTEBOOK");
        return parent; // what stands in it is still built
    }
    // The page goes into the notebook itself instead of through scr_pack, so the item learns of
    // its widget here.
    GtkWidget *page = widget_new(widget_subclass("ScrNotebookPage", GTK_TYPE_VBOX));
    item.set_widget(page);
    gtk_box_set_spacing(GTK_BOX(page), kvn_script_get_space(item, "spacing"));
    gtk_box_set_homogeneous(GTK_BOX(page), kvn_script_get_int(item, "homogeneous", 0) != 0);
    gtk_widget_show(page); // or it could not be selected
    const char *label = kvn_script_get_str(item, "label");
    // Without a label GTK writes a numbered tab of its own, for which tab_text gives an empty
    // text: such a page is not remembered. Position -1 appends.
    gtk_notebook_insert_page(GTK_NOTEBOOK(parent), page, label ? gtk_label_new(label) : nullptr,
                             kvn_script_get_int(item, "position", -1));
    if (const char *id = kvn_script_get_str(item, "remote_id")) {
        scr_binding_get(page).remote_id = id;
        kvn_script_remote_id_add(id, page);
    }
    return page;
}

// ---- what goes on inside ----

void add_separator(GtkWidget *box)
{
    gtk_box_pack_start(GTK_BOX(box), gtk_hseparator_new(), FALSE, FALSE, 4);
}

GtkWidget *add_button(GtkWidget *row, const char *label, std::function<void()> clicked)
{
    GtkWidget *button = gtk_button_new_with_label(label);
    gtk_widget_set_size_request(button, 60, -1);
    gtk_box_pack_start(GTK_BOX(row), button, FALSE, FALSE, 2);
    on_signal(button, "clicked", std::move(clicked));
    return button;
}

// A text that grows at its end and shows that.
struct growing_text {
    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr), *view = gtk_text_view_new();

    growing_text(GtkWidget *box, int height)
    {
        gtk_text_view_set_editable(GTK_TEXT_VIEW(view), FALSE);
        gtk_text_view_set_left_margin(GTK_TEXT_VIEW(view), 4);
        gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC,
                                       GTK_POLICY_AUTOMATIC);
        gtk_scrolled_window_set_shadow_type(GTK_SCROLLED_WINDOW(scrolled), GTK_SHADOW_IN);
        gtk_widget_set_size_request(scrolled, -1, height);
        gtk_container_add(GTK_CONTAINER(scrolled), view);
        gtk_box_pack_start(GTK_BOX(box), scrolled, TRUE, TRUE, 2);
    }
    GtkTextBuffer *buffer() const { return gtk_text_view_get_buffer(GTK_TEXT_VIEW(view)); }
    void clear() const { gtk_text_buffer_set_text(buffer(), "", 0); }
    void append(const std::string &text) const
    {
        // Text that ends in a line break has an empty last line, so 501 leaves 500 full ones.
        constexpr int most = 501; // lines
        GtkTextIter end, start;
        gtk_text_buffer_get_end_iter(buffer(), &end);
        gtk_text_buffer_insert(buffer(), &end, text.c_str(), -1);
        if (const int lines = gtk_text_buffer_get_line_count(buffer()); lines > most) {
            gtk_text_buffer_get_start_iter(buffer(), &start);
            gtk_text_buffer_get_iter_at_line(buffer(), &end, lines - most);
            gtk_text_buffer_delete(buffer(), &start, &end);
        }
        // After a deletion `end` stands at the cut, the start of the buffer, and must be fetched
        // again.
        gtk_text_buffer_get_end_iter(buffer(), &end);
        GtkTextMark *last = gtk_text_buffer_get_mark(buffer(), "last");
        // Created once. Without left gravity it moves behind text inserted at its place, so it
        // stays at the end through later appends and clears.
        if (!last)
            last = gtk_text_buffer_create_mark(buffer(), "last", &end, FALSE);
        gtk_text_view_scroll_mark_onscreen(GTK_TEXT_VIEW(view), last);
    }
    std::string text() const
    {
        GtkTextIter start, end;
        gtk_text_buffer_get_bounds(buffer(), &start, &end);
        // TRUE takes hidden text along. The result belongs to the caller, hence the copy and
        // g_free.
        gchar *all = gtk_text_buffer_get_text(buffer(), &start, &end, TRUE);
        std::string out = all;
        g_free(all);
        return out;
    }
};

struct scr_img_mng_dbg {
    // Members are initialised in the order of their declaration, and their initialisers pack the
    // rows: changing that order changes the panel. The comma puts a separator in front of the row
    // that follows it.
    explicit scr_img_mng_dbg(GtkWidget *self)
        : box(scr_panel_box(self)),
          pos_list(scr_panel_add_row(box, "List pos", 60)),
          pos_image(scr_panel_add_row(box, "Image pos", 60)),
          image((add_separator(box), scr_panel_add_row(box, "Image name", -1))),
          text((add_separator(box), box), 240)
    {
        GtkWidget *buttons = gtk_hbox_new(FALSE, 6);
        gtk_box_pack_start(GTK_BOX(box), buttons, FALSE, FALSE, 2);
        add_button(buttons, lang_get_string("common", "Clear"), [this] { text.clear(); });
        gtk_widget_show_all(box);
        // A last list of -1 matches no position from 0 up, so after a job change the next such
        // signal is shown even when it names the same place.
        kvn_script_signal_follow(self, {{"signal-intern-img-mng-changed",
                                         [this](const script_signal_call &call) { changed(call); }},
                                        {"signal-kvn-job-changed", [this] { last_list = -1; }}});
    }

    void changed(const script_signal_call &call)
    {
        int command = 0, list = 0, position = 0, reload = 0;
        std::string name, line;
        call.read({msg_request::integer("cmd", command), msg_request::integer("pos_list", list),
                   msg_request::integer("pos_image", position), msg_request::integer("reload", reload),
                   msg_request::str("image_name", name), msg_request::str("text", line)});
        // The command concerns the text alone; the positions below are looked at whatever it is.
        if (command == 1)
            text.clear();
        if (command == 2)
            text.append(line);
        // At the start the list is -1, so a first signal for list 0, image 0 is shown; the same
        // again is dropped unless it says reload.
        if (!reload && list == last_list && position == last_image)
            return;
        scr_panel_set_number(pos_list, last_list = list);
        scr_panel_set_number(pos_image, last_image = position);
        // A signal without a name changes the numbers alone.
        if (!name.empty())
            gtk_entry_set_text(GTK_ENTRY(image), name.c_str());
    }

    GtkWidget *box, *pos_list, *pos_image, *image;
    growing_text text;
    int last_list = -1, last_image = 0;
};

struct scr_view_dbg {
    explicit scr_view_dbg(GtkWidget *self)
        : box(scr_panel_box(self)),
          x(scr_panel_add_row(box, "X", 60)),
          y(scr_panel_add_row(box, "Y", 60)),
          type((add_separator(box), scr_panel_add_row(box, "ImgTyp", 100))),
          red((add_separator(box), scr_panel_add_row(box, "Red", 60))),
          green(scr_panel_add_row(box, "Green", 60)),
          blue(scr_panel_add_row(box, "Blue", 60)),
          gray((add_separator(box), scr_panel_add_row(box, "Gray", 60)))
    {
        gtk_widget_show_all(box);
        kvn_script_signal_follow(
            self, {{"signal-view-dbg-changed", [this](const script_signal_call &call) { changed(call); }}});
    }

    void changed(const script_signal_call &call)
    {
        std::string name;
        // The order x, y, red, green, blue, gray must be the same here and in `entries`, as the
        // index is all that ties a number to its entry.
        int values[6] = {};
        call.read({msg_request::str("imgTyp", name), msg_request::integer("x", values[0]),
                   msg_request::integer("y", values[1]), msg_request::integer("red", values[2]),
                   msg_request::integer("green", values[3]), msg_request::integer("blue", values[4]),
                   msg_request::integer("gray", values[5])});
        // Unlike the image name above, an empty type clears its entry.
        gtk_entry_set_text(GTK_ENTRY(type), name.c_str());
        GtkWidget *entries[] = {x, y, red, green, blue, gray};
        for (int i = 0; i < 6; ++i)
            scr_panel_set_number(entries[i], values[i]);
    }

    GtkWidget *box, *x, *y, *type, *red, *green, *blue, *gray;
};

struct scr_dbg {
    explicit scr_dbg(GtkWidget *self) : box(scr_panel_box(self)), text(box, 160)
    {
        GtkWidget *buttons = gtk_hbox_new(FALSE, 6);
        gtk_box_pack_start(GTK_BOX(box), buttons, FALSE, FALSE, 2);
        add_button(buttons, lang_get_string("common", "Clear"), [this] { text.clear(); });
        add_button(buttons, lang_get_string("common", "Save"), [this, self] { save(self); });
        gtk_widget_show_all(box);
        kvn_script_signal_follow(
            self, {{"signal-intern-dbg-msg", [this](const script_signal_call &call) { told(call); }}});
    }

    void told(const script_signal_call &call)
    {
        int command = 0;
        std::string line;
        call.read({msg_request::integer("cmd", command), msg_request::str("text", line)});
        // The numbers are the reverse of those in scr_img_mng_dbg: here 1 appends and 2 clears.
        if (command == 1)
            text.append(line);
        if (command == 2)
            text.clear();
    }

    void save(GtkWidget *self) const
    {
        const std::string path =
            file_sel_write(self, lang_get_string("status", "Save to File"), nullptr, nullptr,
                           {{lang_get_string("status", "Log file (*.log)"), "*.log"}});
        // An empty path writes nothing. The text is read after the dialog has returned, so it is
        // what the view holds by then, at most the last 501 lines. Mode 0600 lets only the owner
        // read and write the file.
        if (!path.empty() && replace_file(path.c_str(), text.text(), 0600) != REPLACE_OK)
            clv_status_msg(self, icon_get("dlg_error"), (path + "\n" + strerror(errno)).c_str());
    }

    GtkWidget *box;
    growing_text text;
};

template <class Members>
GtkWidget *build_panel(kvn_script &script, kvn_script_item &item, GtkWidget *parent, const char *name)
{
    // One type for each Members: the static is set at the first call, and a later call with
    // another name would get that first type.
    static const GType type = widget_class<Members>(name, GTK_TYPE_FRAME);
    return scr_pack(script, item, parent, widget_new(type));
}

GtkWidget *clv_img_mng_dbg_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    return build_panel<scr_img_mng_dbg>(script, item, parent, "ScrImgMngDbg");
}

GtkWidget *clv_view_dbg_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    return build_panel<scr_view_dbg>(script, item, parent, "ScrViewDbg");
}

GtkWidget *clv_dbg_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    return build_panel<scr_dbg>(script, item, parent, "ScrDbg");
}

} // namespace

std::span<const kvn_script_element> scr_container_elements()
{
    static constexpr kvn_script_element rows[] = {
        {"widget_template", clv_widget_template_script},
        {"notebook", clv_scr_notebook},
        {"notebook_vbox", clv_scr_notebook_vbox},
        {"scrolled", clv_scr_scrolled_script},
        {"img_mng_dbg", clv_img_mng_dbg_script},
        {"view_dbg", clv_view_dbg_script},
        {"dbg", clv_dbg_script},
    };
    return rows;
}
