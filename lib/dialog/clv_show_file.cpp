/*
 * Loads a file, or a range of its bytes, into a text view in a window of its own and returns
 * without waiting. The text is a copy made at loading: later changes of the file do not appear
 * until clv_show_file_set_file is called again. Saving writes what the text buffer holds and does
 * not read the file once more. Loading puts the cursor at the start, so clv_show_file_goto_end has
 * to come after it.
 */
#include "dialog/clv_show_file.h"

#include "dialog/clv_ask.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "dialog/kvn_gtk.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/replace_file.h"

#include <cerrno>
#include <cstring>
#include <string>

namespace
{

// `view` must be declared before `text`, as members are initialized in that order. The buffer
// belongs to the view and is not released here.
struct clv_show_file_window {
    explicit clv_show_file_window(GtkWidget *self);
    GtkWidget *view = gtk_text_view_new();
    GtkTextBuffer *text = gtk_text_view_get_buffer(GTK_TEXT_VIEW(view));
};

clv_show_file_window &self_of(GtkWidget *dialog) { return members<clv_show_file_window>(dialog); }

void save(GtkWidget *dialog)
{
    const std::string path =
        file_sel_write(dialog, lang_get_string("show_file", "Save Log File"), nullptr, nullptr,
                       {{lang_get_string("status", "Log file (*.log)"), "*.log"}});
    // No path was chosen, so there is nothing to write.
    if (path.empty())
        return;
    GtkTextIter start, end;
    // The bounds cover the whole text, not only a selection, and TRUE takes in hidden text as
    // well.
    gtk_text_buffer_get_bounds(self_of(dialog).text, &start, &end);
    g_autofree char *text = gtk_text_buffer_get_text(self_of(dialog).text, &start, &end, TRUE);
    // Mode 0600 lets only the owner read and write the file. On failure the user is shown the path
    // and the system's reason below it.
    if (replace_file(path.c_str(), text, 0600) != REPLACE_OK)
        clv_status_msg(dialog, icon_get("dlg_error"), (path + "\n" + strerror(errno)).c_str());
}

clv_show_file_window::clv_show_file_window(GtkWidget *self)
{
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(self), 900, 600);
    // Of a window group of its own: it can also be read while a dialog waits for an answer.
    GtkWindowGroup *group = gtk_window_group_new();
    gtk_window_group_add_window(group, GTK_WINDOW(self));
    // The window keeps its own reference to the group, which therefore lives as long as the window
    // is in it.
    g_object_unref(group);

    PangoFontDescription *font = kvn_pango_font_description_from_string("Monospace 10");
    gtk_widget_modify_font(view, font);
    gtk_text_view_set_left_margin(GTK_TEXT_VIEW(view), 4);
    // The view has taken a copy of the font, so the description can go.
    pango_font_description_free(font);
    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_shadow_type(GTK_SCROLLED_WINDOW(scrolled), GTK_SHADOW_IN);
    gtk_container_add(GTK_CONTAINER(scrolled), view);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), scrolled, TRUE, TRUE, 0);
    gtk_widget_show_all(scrolled);
}

} // namespace

// Opens a new window at each call. Its Close button destroys it, so a caller that keeps the
// pointer has to notice when the window goes.
GtkWidget *clv_show_file(const char *file, const char *title, unsigned flags, int64_t start, int64_t end)
{
    if (!file)
        return nullptr;
    static const GType type = widget_class<clv_show_file_window>("ClvShowFile", clv_dialog_get_type());
    GtkWidget *dialog = widget_new(type);
    clv_dialog_set_title(dialog, title ? title : lang_get_string("show_file", "Show File"));
    // Only a log gets the Save button, and it stands before Close because it is added first.
    if (flags & SHOW_FILE_LOG)
        clv_dialog_add_button(dialog, nullptr, lang_get_string("show_file", "_Save"),
                              lang_get_string("show_file", "Save text"), [dialog] { save(dialog); });
    clv_dialog_add_button(dialog, nullptr, lang_get_string("show_file", "_Close"),
                          lang_get_string("show_file", "Close this window"),
                          [dialog] { gtk_widget_destroy(dialog); });
    clv_show_file_set_file(dialog, file, start, end);
    // After the loading, which would move the cursor back to the start.
    if (flags & SHOW_FILE_LOG)
        clv_show_file_goto_end(dialog);
    gtk_widget_grab_focus(self_of(dialog).view);
    gtk_window_present(GTK_WINDOW(dialog));
    return dialog;
}

// Replaces the whole text. A file that cannot be read does not fail the call: the window then
// shows an error line with its name.
void clv_show_file_set_file(GtkWidget *dialog, const char *file, int64_t start, int64_t end)
{
    LogPrint(LOG_TIME, "clv_show_file_set_file: >%s<\n", file);
    // The buffer accepts only valid UTF-8, and a range of bytes may begin or end within a
    // character, such as at the second byte of an "é".
    const std::string text =
        clv_str_valid(clv_read_file(file, start, end)
                          .value_or("clv_show_file: ERROR open log file >" + std::string(file) + "<\n"));
    GtkTextBuffer *buffer = self_of(dialog).text;
    gtk_text_buffer_set_text(buffer, text.data(), static_cast<gint>(text.size()));
    GtkTextIter first;
    gtk_text_buffer_get_start_iter(buffer, &first);
    // Inserting leaves the cursor behind the text; this brings it back to the first line.
    gtk_text_buffer_place_cursor(buffer, &first);
}

void clv_show_file_goto_end(GtkWidget *dialog)
{
    const clv_show_file_window &self = self_of(dialog);
    GtkTextIter last;
    gtk_text_buffer_get_end_iter(self.text, &last);
    // Moves the insert mark to the end, and that mark is what the scrolling below aims at. FALSE
    // there means scrolling no further than needed, so the two last numbers are not used.
    gtk_text_buffer_place_cursor(self.text, &last);
    // By the mark: the view may not know the heights of its lines yet.
    gtk_text_view_scroll_to_mark(GTK_TEXT_VIEW(self.view), gtk_text_buffer_get_insert(self.text), 0, FALSE, 0,
                                 0);
}
