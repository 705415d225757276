/*
 * Builds the widget for one page of the image window: a header with tab words and tool bar, a
 * notebook, a form for index values at its side and a footer. clv_img_view_show is the main way
 * in: it compares the new img_shown with the one kept in the page, refreshes the parts that differ
 * and then keeps the new one. Texts that were typed but not yet reported through
 * clv_img_view_set_stored survive such a refresh. clv_img_view_leave writes what the index form
 * and the messages hold and tells whether that worked, while clv_img_view_give_up drops it.
 */
#include "img-window/clv_img_view.h"

#include "config/global_prop.h"
#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "dialog/scrolled.h"
#include "foundation/clv_file.h"
#include "foundation/lang.h"
#include "img-window/clv_img_info.h"
#include "pages/clv_img_cmd.h"
#include "pages/clv_img_msg.h"
#include "pages/clv_img_status.h"
#include "script/clv_var_box.h"
#include "script/signal_command.h"
#include "script/signal_properties.h"
#include "view/clv_img_text.h"
#include "view/clv_view.h"

#include <array>

namespace
{

constexpr int LEAST_PAGE = 250; // beside its index values, with the buttons of its side boxes
// Where the bar does not have the row for itself: with all its buttons, with one and its menu, and what the
// page's name has beside it, however short it is.
constexpr int WIDTH_OF_BAR = 375, LEAST_BAR = 125, LEAST_NAME = 215;

// The row above a page, which small pages share with their name.
struct page_header {
    explicit page_header(GtkWidget *) {}
    // Both stay null until clv_img_view::show_header moves the footer up here; until then the row
    // is laid out as a plain box.
    GtkWidget *bar = nullptr, *name = nullptr;
};

// The bar's last buttons go into its menu before the name beside it is cut. Neither keeps a window wide. Each
// gets its place once: a tool bar whose menu comes and goes within one layout asks for the next one, for
// ever.
void share_header(GtkWidget *header, GtkAllocation *place)
{
    const auto [bar, name] = members<page_header>(header);
    if (!name || !gtk_widget_get_visible(bar)) {
        GTK_WIDGET_CLASS(g_type_class_peek(GTK_TYPE_HBOX))->size_allocate(header, place);
        return;
    }
    // This replaces the size_allocate of the box, so the header has to record its own place.
    gtk_widget_set_allocation(header, place);
    GtkAllocation left = *place, right = *place;
    // With 700 pixels and a name of 300, the bar gets 375 and the name 325. With 400 and a name of
    // 100, the name counts as 215 and the bar gets 185. With 300 and a name of 300, the bar keeps
    // 125 and the name is cut to 175.
    const int wanted = std::max(clv_img_status_get_whole_width(name), LEAST_NAME);
    left.width = std::clamp(left.width - wanted, LEAST_BAR, WIDTH_OF_BAR);
    right.x += left.width;
    // A header narrower than LEAST_BAR would otherwise give the name a negative width.
    right.width = std::max(right.width - left.width, 1);
    gtk_widget_size_allocate(bar, &left);
    gtk_widget_size_allocate(name, &right);
}

GtkWidget *page_header_new()
{
    static const GType type = widget_class<page_header>(
        "ClvPageHeader", GTK_TYPE_HBOX, [](GtkWidgetClass *klass) { klass->size_allocate = share_header; });
    return widget_new(type);
}

struct clv_img_view {
    explicit clv_img_view(GtkWidget *its_self);
    void build_view();
    void build_messages();
    GtkWidget *add_tab(GtkWidget *content, const char *title, const char *tooltip);
    void show_picture(const img_shown &next, const std::string &mask);
    void load_tab();
    void show_index_box();
    void save_workspace() const;
    void load_workspace();

    void show_header();
    int tab() const { return gtk_notebook_get_current_page(GTK_NOTEBOOK(tabs)); }

    GtkWidget *const self;
    GtkWidget *const frame = gtk_event_box_new(); // its colour tells the active page
    GtkWidget *const header = page_header_new(), *const words = gtk_hbox_new(FALSE, 0),
                     *const bar = gtk_hbox_new(FALSE, 0); // of the viewer
    GtkWidget *const row = clv_var_row_new(LEAST_PAGE), *const tabs = gtk_notebook_new();
    GtkWidget *const view = clv_view_new(nullptr, SELECT_MAGNIFIER), *const info = clv_img_info_new(),
                     *const text = clv_img_text_new(), *const footer = clv_img_status_new();
    GtkWidget *messages = nullptr;                         // see clv_img_view_has_messages
    GtkWidget *index_box = nullptr, *index_form = nullptr; // once a job has such a form
    // Prefix of the page's configuration keys. It is still empty while the constructor runs;
    // clv_img_view_new fills it in afterwards.
    std::string name;
    // What the page shows now, and the base for every comparison in clv_img_view_show. Slot 0
    // stands for no page.
    img_shown shown;
    // The first tells whether the properties tab has been filled for the current page, the second
    // whether a script for index values is set, even if there is no room for its form.
    bool info_is_shown = false, has_index = false;
    // The grid of pages that this one is part of. It decides what the header shows and whether the
    // index form has room.
    int columns = 1, rows = 1;
};

clv_img_view &self_of(GtkWidget *page) { return members<clv_img_view>(page); }

clv_img_view::clv_img_view(GtkWidget *its_self) : self(its_self)
{
    GtkWidget *const inside = gtk_event_box_new(), *const column = gtk_vbox_new(FALSE, 0);
    gtk_container_add(GTK_CONTAINER(self), frame);
    gtk_container_add(GTK_CONTAINER(frame), inside);
    gtk_container_add(GTK_CONTAINER(inside), column);
    // The colour of the outer box shows only in this border, so without it the active page could
    // not be told apart.
    gtk_container_set_border_width(GTK_CONTAINER(inside), 3);
    gtk_box_pack_start(GTK_BOX(column), header, FALSE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(column), row, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(column), footer, FALSE, TRUE, 0);
    gtk_widget_set_name(words, "page-tabs"); // for themes
    gtk_box_pack_start(GTK_BOX(header), words, FALSE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(header), bar, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(row), tabs, TRUE, TRUE, 0);
    gtk_notebook_set_show_tabs(GTK_NOTEBOOK(tabs), FALSE); // the words above have less height
    gtk_notebook_set_show_border(GTK_NOTEBOOK(tabs), FALSE);
    gtk_widget_set_size_request(tabs, 60, 60); // whatever is in them, fifteen fit on a small screen
    build_view();
    // The order of these calls gives the tabs their numbers, which must agree with TAB_VIEWER and
    // TAB_PROPERTIES. The messages come last because they may be absent and may be built anew.
    add_tab(view, lang_get_string("disp", "Viewer"), lang_get_string("img_mng", "The page"));
    add_tab(info, lang_get_string("disp", "Properties"),
            lang_get_string("img_mng", "How and when the page was scanned"));
    add_tab(text, lang_get_string("disp", "Text"),
            lang_get_string("img_mng", "What you want to note about the page (variable user_text)"));
    if (clv_img_view_has_messages())
        build_messages();
    gtk_widget_show_all(row);
    gtk_widget_show_all(words);
    // Shown one by one, since gtk_widget_show_all would also turn on children of the bar and the
    // footer that are meant to be hidden.
    for (GtkWidget *const each : {frame, inside, column, header, bar, footer})
        gtk_widget_show(each);
    clv_img_info_set_img_info(info, nullptr);
    for (GtkWidget *const typed : {footer, text}) // there is no page yet
        gtk_widget_set_sensitive(typed, FALSE);

    on_signal(footer, "user-name-changed", [this] { g_signal_emit_by_name(self, "user-name-changed"); });
    // Connected after the notebook's own handler, which sets the current page; before it, tab()
    // would still give the old number.
    g_signal_connect_after(tabs, "switch-page",
                           G_CALLBACK(+[](GtkNotebook *, gpointer, guint, clv_img_view *page) {
                               page->show_header();
                               page->load_tab();
                           }),
                           this);
    // The first tab was chosen while the tabs were added, before the handler above was there, so
    // the header needs this one call.
    show_header();
    // Who clicks or types anywhere in a page turns to it.
    on_event(self, "button-press-event", [this](GdkEvent *) {
        clv_view_set_focus(view);
        // The press goes on to its usual handlers; turning to the page is a side effect only.
        return false;
    });
    g_signal_connect(self, "set-focus-child",
                     G_CALLBACK(+[](GtkWidget *, GtkWidget *child, clv_img_view *page) {
                         // The child is null when the focus leaves the page, which must not make
                         // it the active one.
                         if (child)
                             clv_view_set_focus(page->view);
                     }),
                     this);
    kvn_script_signal_follow(self, {{"signal-workspace-save", [this] { save_workspace(); }},
                                    {"signal-workspace-load", [this] { load_workspace(); }},
                                    {"signal-kvn-properties-changed", [this] {
                                         show_index_box();
                                         load_workspace();
                                     }}});
}

void clv_img_view::build_view()
{
    // Made once and shared by all pages. The place in the array is the number under which the
    // viewer gets the script, so the order matters.
    static const std::array scripts = {view_script_text(VIEW_SCRIPT_LEFT), view_script_text(VIEW_SCRIPT_TOP),
                                       view_script_text(VIEW_SCRIPT_MENU),
                                       view_script_text(VIEW_SCRIPT_TOOL_BOX)};
    clv_view_set_app(view, APP_KVN);
    clv_view_set_policy(view, VIEW_SYNCHRON | VIEW_OF_JOB);
    clv_view_set_active_tool(view, SELECT_PAN);
    clv_view_status_del(view);
    clv_view_set_place(view, bar);
    clv_view_set_kvn_classic(view, false);
    for (size_t script = 0; script < scripts.size(); ++script)
        clv_view_set_kvn_script(view, static_cast<int>(script), scripts[script].c_str());
}

// Runs in the constructor and again in clv_img_view_give_up. As add_tab appends, the new tab gets
// its old number back only while it is the last one.
void clv_img_view::build_messages()
{
    messages = clv_img_msg_new();
    add_tab(messages, lang_get_string("disp", "Message"),
            lang_get_string("img_mng", "What went wrong with the page"));
    on_signal(messages, "todo_changed", [this] { g_signal_emit_by_name(self, "usr-msg-todo-changed"); });
}

// Adds the content as a notebook page and a button to the words above. Both are appended, and
// show_header relies on the two orders being the same.
GtkWidget *clv_img_view::add_tab(GtkWidget *content, const char *title, const char *tooltip)
{
    gtk_widget_show(content);
    gtk_notebook_append_page(GTK_NOTEBOOK(tabs), content, nullptr);
    GtkWidget *const word = gtk_button_new_with_label(title);
    gtk_widget_set_tooltip_text(word, tooltip);
    gtk_button_set_relief(GTK_BUTTON(word), GTK_RELIEF_NONE);
    gtk_button_set_focus_on_click(GTK_BUTTON(word), FALSE);
    gtk_box_pack_start(GTK_BOX(words), word, FALSE, TRUE, 0);
    gtk_widget_show(word);
    // The number is looked up at each click and not kept, so it holds even after a tab has been
    // removed.
    on_signal(word, "clicked", [this, content] {
        gtk_notebook_set_current_page(GTK_NOTEBOOK(tabs), gtk_notebook_page_num(GTK_NOTEBOOK(tabs), content));
        clv_view_set_focus(view);
    });
    // The word goes away with its content. Without this, rebuilding the messages would leave a
    // dead button behind and shift the count in show_header.
    g_signal_connect_object(content, "destroy", G_CALLBACK(gtk_widget_destroy), word, G_CONNECT_SWAPPED);
    return content;
}

// Small pages have their bar alone; who has turned to something else can go back. Where they are low and wide
// enough, their name stands beside it.
void clv_img_view::show_header()
{
    // Two columns by two rows are low, three by two are too narrow for a shared row, and one by
    // one has height enough.
    const bool is_low = rows > 1 && columns <= 2;
    // The test of the parent limits the move to the first low grid; from then on the footer stays
    // in the header.
    if (is_low && gtk_widget_get_parent(footer) != header) {
        gtk_widget_reparent(footer, header);
        gtk_box_set_child_packing(GTK_BOX(header), footer, TRUE, TRUE, 0, GTK_PACK_END);
        gtk_box_set_child_packing(GTK_BOX(header), bar, FALSE, TRUE, 0, GTK_PACK_START);
        gtk_widget_set_size_request(bar, LEAST_BAR, -1);
        clv_img_status_set_narrow(footer, true);
        members<page_header>(header).bar = bar;
        members<page_header>(header).name = footer;
    }
    // In a low grid the bar gives its room to the words when another tab is open. Elsewhere it
    // stays in place and is only greyed out.
    gtk_widget_set_visible(bar, tab() == TAB_VIEWER || !is_low);
    // The viewer shows the words in a single row of up to three pages. Any other tab shows them in
    // every grid, as they are the way back.
    gtk_widget_set_visible(words, tab() != TAB_VIEWER || (rows == 1 && columns <= 3));
    gtk_widget_set_sensitive(bar, tab() == TAB_VIEWER);
    // The cells of this list are freed at the end of the scope; the widgets still belong to the
    // box.
    g_autoptr(GList) all = gtk_container_get_children(GTK_CONTAINER(words));
    int at = 0;
    for (GList *word = all; word; word = word->next, ++at)
        gtk_widget_set_name(gtk_bin_get_child(GTK_BIN(word->data)),
                            at == tab() ? "page-tab-chosen" : "page-tab");
}

// The info file is read when somebody looks at it.
void clv_img_view::load_tab()
{
    // Runs at each change of tab and each new page, and does nothing unless the properties are in
    // front and not yet filled.
    if (info_is_shown || tab() != TAB_PROPERTIES)
        return;
    info_is_shown = true;
    // No page, no file or a failed read all end in an empty tab. The flag is already set, so there
    // is no second try until clv_img_view_show resets it.
    const auto read =
        shown.slot && clv_exists(shown.info.c_str()) ? image_info_read(shown.info.c_str()) : std::nullopt;
    clv_img_info_set_img_info(info, read ? &*read : nullptr);
}

// Compares with the page still kept in shown, so it has to run before clv_img_view_show replaces
// that.
void clv_img_view::show_picture(const img_shown &next, const std::string &mask)
{
    clv_view_set_image_pos(view, next.slot ? next.position : -1);
    // Wider than the test in clv_img_view_show: another version of the same page counts as another
    // picture too.
    const bool is_other = next.slot != shown.slot || next.capture != shown.capture || next.id != shown.id ||
                          next.version != shown.version || next.brought_by != shown.brought_by;
    if (is_other || next.preview != shown.preview || next.image != shown.image ||
        (next.flags ^ shown.flags) & PLACEHOLDER_PRESENT) {
        // Where one of its files is missing, the other one is better than nothing.
        const img_shown_file &preview = next.preview.path.empty() || next.preview.is_missing ? next.image
                                                                                             : next.preview,
                             &image = next.image.path.empty() || next.image.is_missing ? preview : next.image;
        // A placeholder goes before any file. The path below is empty only if there is no image
        // and the preview is absent or missing, because each of the two has already stood in for
        // the other.
        if (next.flags & PLACEHOLDER_PRESENT) {
            clv_view_put_place_holder(view, {.name = next.name.name, .version = next.version});
        } else if (preview.path.empty() || next.is_changing) {
            clv_view_put_none(view);
        } else {
            const auto put = [&next](const img_shown_file &file) -> view_put_struct {
                return {.file = file.path, .name = next.name.name, .version = next.version, .force = true};
            };
            clv_view_put_preview(view, put(preview));
            clv_view_put_image(view, put(image));
        }
        clv_view_set_image_version(view, next.version);
    }
    // A new file for the same page and version leaves the string in the viewer as it is.
    if (is_other)
        clv_view_set_save_str(view, mask.c_str(), true);
}

// ---- the form for index values ----

void clv_img_view::show_index_box()
{
    if (!index_box)
        return;
    // Both are needed: a script for index values and a grid that leaves room. The callers change
    // one or the other and then come here.
    const bool on = has_index && clv_img_view_cmd_has_room(columns, rows);
    clv_var_box_set_hide(index_box, !on);
    gtk_widget_set_visible(index_box, on);
    // A hidden form is given no file and slot 0, so it does not hold on to a page that it no
    // longer shows.
    clv_img_cmd_set_index_file(index_form, on ? shown.index : "", on ? shown.slot : 0);
}

// ---- the tab that was open in this workspace ----

std::string tab_id(const std::string &name)
{
    // The key has the workspace and the page's name in it, so each page keeps its own tab in each
    // workspace. A page named "A" ends in "APage".
    return kvn_cfg_build_name({"workspace-" + global_prop.workspace, name + "Page"});
}

void clv_img_view::save_workspace() const
{
    if (!KVN_ENV.save_workspace_img_view_tabs)
        return;
    kvn_env_cfg_set_int(tab_id(name).c_str(), tab());
    kvn_env_cfg_write();
}

void clv_img_view::load_workspace()
{
    // A stored number may be that of the message tab, which is not always there;
    // clv_img_view_set_tab then falls back to the viewer.
    if (KVN_ENV.save_workspace_img_view_tabs)
        clv_img_view_set_tab(self, kvn_env_cfg_get_int(tab_id(name).c_str(), TAB_VIEWER));
}

} // namespace

GType clv_img_view_get_type()
{
    static const GType type =
        widget_class<clv_img_view>("ClvImgView", GTK_TYPE_VBOX, [](GtkWidgetClass *klass) {
            // Parts inside the page have their signals sent on under these names, so an owner
            // needs to connect to the page alone. None of them has arguments.
            for (const char *const signal :
                 {"user-name-changed", "usr-msg-todo-changed", "img-cmd-changed", "img-cmd-refresh"})
                g_signal_new(signal, G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                             g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
        });
    return type;
}

bool clv_img_view_cmd_has_room(int columns, int rows)
{
    // The & binds before the &&, so bit 2 of the setting is tested. The default 3 has it and 1
    // does not. Two pages side by side have room, three or a second row do not.
    return columns <= 2 && rows <= 1 && kvn_env_cfg_get_int("KvnProperties.DisplayPageIndexe", 3) & 2;
}

GtkWidget *clv_img_view_cmd_get_form(GtkWidget *page)
{
    const clv_img_view &self = self_of(page);
    // Null also while the form is hidden, so clv_img_view_show does not load a file into a form
    // that nobody sees.
    return self.index_box && gtk_widget_get_visible(self.index_box) ? self.index_form : nullptr;
}

GtkWidget *clv_img_view_new(const char *name)
{
    GtkWidget *const page = widget_new(clv_img_view_get_type());
    self_of(page).name = name;
    clv_view_set_cfg_name(self_of(page).view, name);
    return page;
}

GtkWidget *clv_img_view_get_view(GtkWidget *page) { return self_of(page).view; }
// This refers to the page's own record, so what the caller holds changes with the next
// clv_img_view_show.
const img_shown &clv_img_view_get_shown(GtkWidget *page) { return self_of(page).shown; }

void clv_img_view_show(GtkWidget *page, const img_shown &shown, const std::string &mask)
{
    clv_img_view &self = self_of(page);
    // Also true for the same page after clv_img_view_leave or clv_img_view_give_up, which clear
    // the kept id.
    const bool is_other =
        shown.slot != self.shown.slot || shown.capture != self.shown.capture || shown.id != self.shown.id;
    // Another page always replaces the form's content. For the same page it is read again only if
    // nothing in the form has been changed, so typed values are kept.
    if (GtkWidget *const form = clv_img_view_cmd_get_form(page);
        form && (is_other || !clv_img_cmd_is_changed(form)))
        clv_img_cmd_set_index_file(form, shown.index, shown.slot);
    // Stands before the early return, since messages can change while everything in shown stays
    // the same.
    if (self.messages && !is_other)
        clv_img_msg_load(self.messages);
    // The mark is compared with the footer and not with the kept record, because the user can set
    // it there directly.
    if (shown == self.shown && clv_img_view_get_mark(page) == shown.is_marked)
        return;
    // What the disk has not taken yet stays until it does.
    const img_page_texts typed = clv_img_view_get_texts(page);
    // The id is left out on purpose of this test: it may have been cleared while texts of this
    // very page still wait to be stored.
    const bool is_same = shown.slot && shown.slot == self.shown.slot && shown.capture == self.shown.capture;
    // If "A" is stored and "B" is in the field, the field keeps "B". Once clv_img_view_set_stored
    // has reported "B", a new text may replace it.
    const auto is_unstored = [&](std::string img_page_texts::*text) {
        return is_same && typed.*text != self.shown.texts.*text;
    };
    self.show_picture(shown, mask);

    clv_img_status_set_n_m(self.footer, shown.position, shown.pages);
    const std::string file = global_prop.debug_flags & DEBUG_NATIVE_SETTINGS ? shown.id + " -- " : "";
    // An error takes the place of the name, and of the id that a debug flag puts before it.
    clv_img_status_set_name(self.footer, shown.error.empty() ? file + shown.name.name : shown.error);
    clv_img_status_set_display_list(self.footer, shown.name.files);
    // The page number is shown only if there is one and it differs from the position; page number
    // 5 at position 5 would say nothing new.
    clv_img_status_set_page_numbers(self.footer,
                                    shown.name.page_number && shown.name.page_number != shown.position,
                                    shown.name.page_number, shown.name.page_number_reverse);
    if (!is_unstored(&img_page_texts::user_name))
        clv_img_status_set_user_name(self.footer, shown.texts.user_name);
    if (!is_unstored(&img_page_texts::masking_name))
        clv_img_status_set_masking_name(self.footer, shown.texts.masking_name);
    clv_img_status_set_masks(self.footer, shown.uses_masking_name || !mask.empty());
    clv_img_status_set_mark(self.footer, shown.is_marked);
    clv_img_status_set_sign(self.footer, shown.sign);
    gtk_widget_set_sensitive(self.footer, shown.slot != 0);
    gtk_widget_set_sensitive(self.text, shown.slot != 0);

    // For the same page the text is set only if it differs, so a field that already has it is not
    // filled again.
    if (!is_unstored(&img_page_texts::user_text) &&
        (is_other || clv_img_text_get_text(self.text) != shown.texts.user_text))
        clv_img_text_set_text(self.text, shown.texts.user_text.c_str());
    if (self.messages && is_other)
        clv_img_msg_set_file(self.messages, shown.capture, shown.id);
    // Replaced only now, as the comparisons above need the old record. load_tab needs the new one,
    // and the cleared flag makes it read the info file again.
    self.shown = shown;
    self.info_is_shown = false;
    self.load_tab();
}

bool clv_img_view_leave(GtkWidget *page)
{
    clv_img_view &self = self_of(page);
    // The index form is written first. If that fails, the messages are left alone, the id stays
    // and the caller gets false.
    const bool stored = (!self.index_form || clv_img_cmd_write(self.index_form)) &&
                        (!self.messages || clv_img_msg_set_file(self.messages, "", ""));
    if (stored)
        self.shown.id.clear(); // its notes are put away: it is filled again, whatever comes
    return stored;
}

// The counterpart of clv_img_view_leave for changes that are to be dropped: each field goes back
// to the last stored state.
void clv_img_view_give_up(GtkWidget *page)
{
    clv_img_view &self = self_of(page);
    if (self.index_form)
        clv_img_cmd_set_changed(self.index_form, false);
    if (self.messages) {
        // The widget is replaced as a whole, and its unsaved state goes with it. Its word above
        // the tabs follows through the handler set in add_tab.
        gtk_widget_destroy(self.messages);
        self.build_messages();
    }
    const img_page_texts &stored = self.shown.texts;
    clv_img_status_set_user_name(self.footer, stored.user_name);
    clv_img_status_set_masking_name(self.footer, stored.masking_name);
    clv_img_text_set_text(self.text, stored.user_text.c_str());
    // With the id gone, the next clv_img_view_show takes any page as another one and fills all
    // parts again.
    self.shown.id.clear();
}

img_page_texts clv_img_view_get_texts(GtkWidget *page)
{
    const clv_img_view &self = self_of(page);
    return {.user_name = clv_img_status_get_user_name(self.footer),
            .user_text = clv_img_text_changed(self.text) ? clv_img_text_get_text(self.text)
                                                         : self.shown.texts.user_text,
            .masking_name = clv_img_status_get_masking_name(self.footer)};
}

void clv_img_view_set_stored(GtkWidget *page, const img_page_texts &texts)
{
    // To be called once the texts are stored; until then they count as unstored and
    // clv_img_view_show does not overwrite them.
    self_of(page).shown.texts = texts;
}

bool clv_img_view_get_mark(GtkWidget *page) { return clv_img_status_get_mark(self_of(page).footer); }

unsigned clv_img_view_get_changed_mask(GtkWidget *page)
{
    return clv_img_status_get_changed_mask(self_of(page).footer);
}

void clv_img_view_set_active(GtkWidget *page, bool active)
{
    const clv_img_view &self = self_of(page);
    const kvn_color &highlight = KVN_ENV.color[COLOR_HIGHLIGHT].background;
    const GdkColor color = {0, highlight.red, highlight.green, highlight.blue};
    // A null colour gives the border back to the theme.
    gtk_widget_modify_bg(self.frame, GTK_STATE_NORMAL, active ? &color : nullptr);
    clv_view_set_active(self.view, active);
}

void clv_img_view_set_x_y(GtkWidget *page, int columns, int rows)
{
    clv_img_view &self = self_of(page);
    // Set first, because show_header and show_index_box both read them.
    self.columns = columns;
    self.rows = rows;
    clv_view_set_x_y(self.view, columns, rows);
    self.show_header();
    self.show_index_box();
}

bool clv_img_view_has_messages()
{
    // Asked when a page is built, so a later change of these settings does not add the tab to
    // pages that exist.
    return global_prop.error_collection_mode || global_prop.debug_flags & DEBUG_FINALIZE_ERRORS;
}

void clv_img_view_set_tab(GtkWidget *page, int tab)
{
    GtkNotebook *const tabs = GTK_NOTEBOOK(self_of(page).tabs);
    // With three tabs the numbers 1 and 2 are taken as they are; 3, or a negative one, opens the
    // viewer.
    gtk_notebook_set_current_page(tabs, tab > 0 && tab < gtk_notebook_get_n_pages(tabs) ? tab : TAB_VIEWER);
}

void clv_img_view_cmd_set_script(GtkWidget *page, const char *path, const char *group)
{
    clv_img_view &self = self_of(page);
    // A null path means that the job has no index values. The form is built at the first path and
    // kept from then on, hidden when not needed.
    self.has_index = path != nullptr;
    if (path && !self.index_box) {
        self.index_box = clv_var_vbox_new();
        self.index_form = clv_img_cmd_new();
        gtk_container_set_border_width(GTK_CONTAINER(self.index_form), 6);
        // The lambda keeps only the pointer, which stays valid after the loop because it points to
        // a string literal.
        for (const char *const signal : {"img-cmd-changed", "img-cmd-refresh"})
            on_signal(self.index_form, signal, [page, signal] { g_signal_emit_by_name(page, signal); });
        clv_var_box_set_tooltip(self.index_box, lang_get_string("img_mng", "Open/Close Page indexe"));
        clv_var_box_set_cfg_name(self.index_box, (self.name + ".Indexe").c_str(), false);
        clv_var_box_set_word(self.index_box, lang_get_string("img_mng", "Index"));
        GtkWidget *const scrolled = scrolled_new(self.index_form, 0);
        clv_var_box_pack_start(self.index_box, scrolled, true, true, 0);
        gtk_box_pack_start(GTK_BOX(self.row), self.index_box, FALSE, TRUE, 0);
        // Packed after the tabs, then moved to the front of the row so that it stands before them.
        gtk_box_reorder_child(GTK_BOX(self.row), self.index_box, 0);
    }
    if (self.index_form)
        clv_img_cmd_set_script(self.index_form, path, group);
    // Comes last, since it needs the new has_index and a form that already has its script.
    self.show_index_box();
}
