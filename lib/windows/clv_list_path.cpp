/*
 * Builds two dialogs that list paths: one asks what to do with targets that exist already, the
 * other shows whether files are there and which rights they have. Both rest on path_list, which
 * sets up a scrolled column and fills it row by row. A caller makes a dialog and then fills it
 * through the setters, which reach its widgets with members<>. The table BUTTONS ties each choice
 * to its policy bit, its result and its explanation, and both widget arrays share its index. The
 * list and policy setters add to what is there and take nothing away.
 */
#include "windows/clv_list_path.h"

#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/process.h"
#include "script-widgets/scr_binding.h"

#include <cstring>
#include <filesystem>

namespace
{

constexpr size_t MOST_ROWS = 500; // beyond some thousand, X cannot show the whole column

// What both dialogs have.
struct path_list {
    explicit path_list(GtkWidget *dialog);

    GtkWidget *add_row();
    void add_rest(size_t all);

    GtkWidget *message, *rows;
};

// Packs the message and then the list into the user area, so whatever a derived struct packs there
// afterwards comes below the list.
path_list::path_list(GtkWidget *dialog) : message(gtk_label_new(nullptr)), rows(gtk_vbox_new(FALSE, 4))
{
    gtk_window_set_resizable(GTK_WINDOW(dialog), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(dialog), 900, 500);

    gtk_misc_set_alignment(GTK_MISC(message), 0, 0.5);
    gtk_label_set_line_wrap(GTK_LABEL(message), TRUE);
    gtk_widget_set_no_show_all(message, TRUE); // until it has a text
    gtk_container_set_border_width(GTK_CONTAINER(rows), 4);
    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_ALWAYS);
    gtk_scrolled_window_add_with_viewport(GTK_SCROLLED_WINDOW(scrolled), rows);
    // Lets the column scroll along when the keyboard moves the focus to a button outside the
    // visible part.
    gtk_container_set_focus_vadjustment(GTK_CONTAINER(rows),
                                        gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scrolled)));

    GtkBox *area = GTK_BOX(clv_dialog_get_user_area(dialog));
    gtk_box_pack_start(area, message, FALSE, FALSE, 0);
    gtk_box_pack_start(area, scrolled, TRUE, TRUE, 0);
    gtk_widget_show_all(scrolled);
}

void browse(GtkWidget *button, const std::string &path)
{
    std::error_code error;
    // A path that is no directory, or does not exist, gives the folder it lies in. With the error
    // code, a path that cannot be examined counts as no directory instead of throwing.
    const std::string folder =
        std::filesystem::is_directory(path, error) ? path : clv_split_path_file(path).directory;
    const char *reason = nullptr;
    if (!clv_exists(folder.c_str()))
        reason = lang_get_string("finalize", "ERROR: path does not exist.");
    else if (const int failed = open_document(folder.c_str()))
        reason = strerror(failed);
    if (!reason)
        return;
    LogPrint(LOG_TIME, "browse_cb >%s< %s\n", folder.c_str(), reason);
    // GTK takes only UTF-8, while a file name may hold other bytes. The log above gets the folder
    // unchanged.
    clv_status_msg(button, icon_get("dlg_error"), (reason + ("\n" + clv_str_valid(folder))).c_str());
}

// A path and its "Browse".
void add_path(GtkWidget *row, const std::string &path)
{
    GtkWidget *text = gtk_label_new(clv_str_valid(path).c_str());
    gtk_label_set_ellipsize(GTK_LABEL(text), PANGO_ELLIPSIZE_MIDDLE); // paths differ at their ends
    gtk_misc_set_alignment(GTK_MISC(text), 0, 0.5);
    gtk_widget_set_tooltip_text(text, gtk_label_get_text(GTK_LABEL(text)));
    gtk_box_pack_start(GTK_BOX(row), text, TRUE, TRUE, 0);
    gtk_widget_show(text);
    GtkWidget *button = clv_box_add_button(row, lang_get_string("common", "Browse"), nullptr, nullptr);
    // The closure keeps its own copy of the path, as the caller's list may be gone when the button
    // is pressed.
    on_signal(button, "clicked", [button, folder = clv_path_to_unix(path)] { browse(button, folder); });
}

// Shows the row at once, because the constructor's gtk_widget_show_all ran before there were rows.
// Whatever a caller packs into the row has to be shown as well.
GtkWidget *path_list::add_row()
{
    GtkWidget *row = gtk_hbox_new(FALSE, 6);
    gtk_box_pack_start(GTK_BOX(rows), row, FALSE, FALSE, 0);
    gtk_widget_show(row);
    return row;
}

// Tells how many entries the cap has left out; `all` is the length of the whole list. With 620
// entries there are 500 rows and the text says 120 more; with 500 or fewer nothing is added.
void path_list::add_rest(size_t all)
{
    if (all <= MOST_ROWS)
        return;
    const std::string text = clv_strdup_printf(lang_get_string_fmt("finalize", "... and %d more"),
                                               static_cast<int>(all - MOST_ROWS));
    GtkWidget *label = gtk_label_new(text.c_str());
    gtk_box_pack_start(GTK_BOX(rows), label, FALSE, FALSE, 6);
    gtk_widget_show(label);
}

// ---- targets that exist already ----

constexpr struct {
    // `policy` is one bit of clv_list_path_policy, `result` what the dialog quits with. The texts
    // are only marked for translation here; the constructor looks them up when a dialog is made.
    int policy, result;
    const char *label, *effect; // on the files; null: none
} BUTTONS[] = {
    // The least harmful one first.
    {LIST_PATH_EDIT, CLV_STATUS_EDIT, lang_dummy("button", "finalize", "Edit"),
     lang_dummy("effect", "finalize",
                "Nothing is written. The job opens, and its folder and names can be changed.")},
    {LIST_PATH_MERGE, CLV_STATUS_MERGE, lang_dummy("button", "finalize", "Merge"),
     lang_dummy("effect", "finalize",
                "The new files come beside the old ones, if none has the name of an old one. None is "
                "replaced or removed.")},
    {LIST_PATH_OVERWRITE, CLV_STATUS_OVERWRITE, lang_dummy("button", "finalize", "Overwrite"),
     lang_dummy("effect", "finalize", "Old files of the same names are lost. All others stay.")},
    {LIST_PATH_DELETE, CLV_STATUS_DEL, lang_dummy("button", "finalize", "Delete"),
     lang_dummy("effect", "finalize",
                "The finished files of earlier jobs of this name are lost, once the new ones are there. All "
                "others stay.")},
    {LIST_PATH_CANCEL, CLV_STATUS_CANCEL, lang_dummy("button", "finalize", "Cancel"),
     lang_dummy("effect", "finalize", "Nothing is written.")},
    {LIST_PATH_CLOSE, CLV_STATUS_CLOSE, lang_dummy("button", "finalize", "Close"), nullptr},
};

// Whoever has to choose reads what each button does beside its name.
GtkWidget *effect_new(const char *button, const char *effect)
{
    GtkWidget *const row = gtk_hbox_new(FALSE, 6), *const name = gtk_label_new(nullptr),
                     *const text = gtk_label_new(effect);
    // Escapes the name, since a translation with & or < would otherwise break the markup.
    g_autofree char *bold = g_markup_printf_escaped("<b>%s</b>", button);
    gtk_label_set_markup(GTK_LABEL(name), bold);
    gtk_widget_set_size_request(name, 110, -1);
    // A wrapping label needs a width to wrap at. 110 + 6 + 740 = 856 fits into the dialog's
    // default width of 900.
    gtk_widget_set_size_request(text, 740, -1);
    gtk_label_set_line_wrap(GTK_LABEL(text), TRUE);
    for (GtkWidget *const label : {name, text}) {
        gtk_misc_set_alignment(GTK_MISC(label), 0, 0);
        gtk_box_pack_start(GTK_BOX(row), label, FALSE, FALSE, 0);
    }
    gtk_widget_show_all(row);
    return row;
}

// Makes every button and its explanation in advance and hides them, so that
// clv_list_path_file_set_policy only has to show the ones wanted.
struct clv_list_path_file : path_list {
    explicit clv_list_path_file(GtkWidget *dialog) : path_list(dialog)
    {
        clv_dialog_set_title(dialog, lang_get_string("finalize", "Existing files"));
        for (size_t i = 0; i < std::size(BUTTONS); ++i) {
            const auto &row = BUTTONS[i];
            // `row` can be kept by reference, as BUTTONS lives as long as the program.
            buttons[i] =
                clv_dialog_add_button(dialog, nullptr, lang_get_string("finalize", row.label), nullptr,
                                      [dialog, &row] { clv_dialog_quit(dialog, row.result); });
            // Close has no effect on files and gets an empty text, so that both arrays have a
            // widget at each index.
            effects[i] = effect_new(lang_get_string("finalize", row.label),
                                    row.effect ? lang_get_string("finalize", row.effect) : "");
            gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(dialog)), effects[i], FALSE, FALSE, 0);
            for (GtkWidget *const part : {buttons[i], effects[i]}) {
                // Keeps a later gtk_widget_show_all from bringing up choices that are not offered.
                // The hide is needed too, as effect_new has already shown its row.
                gtk_widget_set_no_show_all(part, TRUE);
                gtk_widget_hide(part);
            }
        }
    }
    GtkWidget *buttons[std::size(BUTTONS)], *effects[std::size(BUTTONS)];
};

struct clv_list_perm : path_list {
    explicit clv_list_perm(GtkWidget *dialog) : path_list(dialog)
    {
        clv_dialog_set_title(dialog, lang_get_string("finalize", "Files and permissions"));
        gtk_widget_grab_focus(clv_dialog_add_button(dialog, nullptr, lang_get_string("finalize", "Close"),
                                                    nullptr,
                                                    [dialog] { clv_dialog_quit(dialog, CLV_STATUS_CLOSE); }));
    }
};

void add_mark(GtkWidget *row, const char *text, bool good, int width)
{
    GtkWidget *mark = clv_status_line_new();
    clv_status_line_set_text(mark, good ? LINE_READY : LINE_ERROR, text);
    gtk_frame_set_shadow_type(GTK_FRAME(mark), GTK_SHADOW_NONE);
    gtk_widget_set_size_request(mark, width, -1);
    gtk_box_pack_start(GTK_BOX(row), mark, FALSE, FALSE, 0);
    gtk_widget_show(mark);
}

} // namespace

GtkWidget *clv_list_path_file_new()
{
    static const GType type = widget_class<clv_list_path_file>("ClvListPathFile", clv_dialog_get_type());
    return widget_new(type);
}

// Shows the buttons whose bits are set. LIST_PATH_DELETE | LIST_PATH_CANCEL, 0x11, gives Delete
// and Cancel, and the focus ends on Cancel, which comes later in the table. A bit left out hides
// nothing.
void clv_list_path_file_set_policy(GtkWidget *dialog, int bits)
{
    for (size_t i = 0; i < std::size(BUTTONS); ++i)
        if (BUTTONS[i].policy & bits) {
            const auto &self = members<clv_list_path_file>(dialog);
            GtkWidget *const button = self.buttons[i];
            gtk_widget_show(button);
            gtk_widget_set_visible(self.effects[i], BUTTONS[i].effect != nullptr);
            gtk_widget_grab_focus(button); // the last one: a key pressed too early replaces nothing
        }
}

void clv_list_path_file_set_msg(GtkWidget *dialog, const char *text)
{
    GtkWidget *message = members<clv_list_path_file>(dialog).message;
    gtk_label_set_text(GTK_LABEL(message), text);
    gtk_widget_show(message);
}

void clv_list_path_file_set_list(GtkWidget *dialog, const std::vector<std::string> &paths)
{
    auto &self = members<clv_list_path_file>(dialog);
    // Rows are appended, so a second call lengthens the list, and the cap counts for each call
    // alone.
    for (size_t i = 0; i < paths.size() && i < MOST_ROWS; ++i)
        add_path(self.add_row(), paths[i]);
    self.add_rest(paths.size());
}

GtkWidget *clv_list_perm_new()
{
    static const GType type = widget_class<clv_list_perm>("ClvListPerm", clv_dialog_get_type());
    return widget_new(type);
}

void clv_list_perm_set_list(GtkWidget *dialog, const std::vector<dir_check_entry> &list, bool inverted)
{
    auto &self = members<clv_list_perm>(dialog);
    for (size_t i = 0; i < list.size() && i < MOST_ROWS; ++i) {
        const dir_check_entry &entry = list[i];
        GtkWidget *row = self.add_row();
        const bool present = entry.flags & DIR_CHECK_EXISTS;
        add_mark(row,
                 present ? lang_get_string("finalize", "Present") : lang_get_string("finalize", "Missing"),
                 present, 110);
        // `inverted` turns the meaning of the bit. Not inverted, a set CLV_READ gives false ==
        // false, so R is good. Inverted, a set bit is a missing right and gives false == true, so
        // R is marked as an error.
        add_mark(row, "R", !(entry.access & CLV_READ) == inverted, 40);
        add_mark(row, "W", !(entry.access & CLV_WRITE) == inverted, 40);
        add_path(row, entry.path);
        // Only an entry with a signal gets a second button. It is bound to that signal first, and
        // each click then presses the binding.
        if (!entry.action.signal.empty()) {
            GtkWidget *button = clv_box_add_button(row, entry.action.label.c_str(), nullptr, nullptr);
            scr_bind_signal(button, entry.action.signal.c_str(), entry.action.message.c_str(), BIND_PRESS);
            on_signal(button, "clicked", [button] { scr_binding_pressed(button); });
        }
    }
    self.add_rest(list.size());
}
