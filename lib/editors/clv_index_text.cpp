/*
 * Puts a source view with line numbers and XML colours into a frame, above a label with the
 * cursor's line and column. The signals of the view's buffer drive the rest: a moved cursor or a
 * changed text refreshes the label, and a changed text is also passed on as the frame's own
 * "changed", which add_signal() registers with the class.
 */
#include "editors/clv_index_text.h"

#include "dialog/kvn_gtk.h"
#include "editors/source_view.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"

namespace
{

struct clv_index_text {
    explicit clv_index_text(GtkWidget *self);
    void show_position();

    GtkWidget *view = clv_source_view_new(), *position = gtk_label_new(nullptr);
    // Members are initialised in the order of their declaration, so `view` has to stay above this
    // one.
    GtkTextBuffer *buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(view));
};

clv_index_text::clv_index_text(GtkWidget *self)
{
    PangoFontDescription *font = kvn_pango_font_description_from_string("Monospace 10");
    gtk_widget_modify_font(view, font);
    // gtk_widget_modify_font() keeps a copy, so the description is freed here.
    pango_font_description_free(font);
    clv_source_view_show_line_numbers(view);
    clv_source_view_highlight_xml(view);

    GtkWidget *box = gtk_vbox_new(FALSE, 2), *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_container_add(GTK_CONTAINER(scrolled), view);
    gtk_box_pack_start(GTK_BOX(box), scrolled, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(box), position, FALSE, FALSE, 0);
    gtk_container_add(GTK_CONTAINER(self), box);
    gtk_widget_show_all(box);

    // No signal has come yet, and the label would stay empty until the first one.
    show_position();
    on_signal(buffer, "notify::cursor-position", [this] { show_position(); });
    // The label is brought up to date first, so that handlers of the frame's "changed" already
    // find the new position.
    on_signal(buffer, "changed", [this, self] {
        show_position();
        g_signal_emit_by_name(self, "changed");
    });
}

void clv_index_text::show_position()
{
    GtkTextIter cursor;
    gtk_text_buffer_get_iter_at_mark(buffer, &cursor, gtk_text_buffer_get_insert(buffer));
    const std::string text = clv_strdup_printf(
        "%s: %d %s: %d\n", lang_get_string("index-entry", "Line"), gtk_text_iter_get_line(&cursor) + 1,
        lang_get_string("index-entry", "Char"), gtk_text_iter_get_line_offset(&cursor) + 1);
    gtk_label_set_text(GTK_LABEL(position), text.c_str());
}

void add_signal(GtkWidgetClass *klass)
{
    g_signal_new("changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                 g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
}

} // namespace

GType clv_index_text_get_type()
{
    static const GType type = widget_class<clv_index_text>("ClvIndexText", GTK_TYPE_FRAME, add_signal);
    return type;
}

GtkWidget *clv_index_text_new() { return widget_new(clv_index_text_get_type()); }

// This changes the buffer as well, so the frame emits "changed" for it just as for typing.
void clv_index_text_set_text(GtkWidget *editor, const char *text)
{
    clv_source_view_set_text(members<clv_index_text>(editor).view, text);
}

std::string clv_index_text_get_text(GtkWidget *editor)
{
    return clv_source_view_get_text(members<clv_index_text>(editor).view);
}

void clv_index_text_insert_at_cursor(GtkWidget *editor, std::string_view text)
{
    // The interactive insertion counts as an action of the user, so the undo history records it
    // instead of being cleared. A selection is not replaced.
    gtk_text_buffer_insert_interactive_at_cursor(members<clv_index_text>(editor).buffer,
                                                 clv_str_valid(text).c_str(), -1, TRUE);
}
