/*
 * Edits a long text in a scrolled source view that wraps its lines. The text lives in the view's
 * buffer; each change there is announced as a change of the editor. Writing compares first, so a
 * value that comes back unchanged after the user's own typing doesn't touch the buffer.
 */
#include "editors/source_view.h"
#include "foundation/clv_str.h"
#include "settings/set_editor_class.h"

namespace
{

struct clv_set_text_view {
    explicit clv_set_text_view(GtkWidget *self);
    GtkWidget *view = clv_source_view_new();
};

clv_set_text_view::clv_set_text_view(GtkWidget *self)
{
    gtk_text_view_set_wrap_mode(GTK_TEXT_VIEW(view), GTK_WRAP_WORD_CHAR);
    gtk_text_view_set_accepts_tab(GTK_TEXT_VIEW(view), FALSE); // it leads to the next setting
    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_shadow_type(GTK_SCROLLED_WINDOW(scrolled), GTK_SHADOW_IN);
    gtk_container_add(GTK_CONTAINER(scrolled), view);
    gtk_box_pack_start(GTK_BOX(self), scrolled, TRUE, TRUE, 0);
    gtk_widget_show_all(scrolled);
    // The buffer sends this signal, not the view. Giving the view another buffer later would cut
    // the editor off from its changes.
    on_signal(gtk_text_view_get_buffer(GTK_TEXT_VIEW(view)), "changed",
              [self] { g_signal_emit_by_name(self, "changed"); });
}

std::string get_text(GtkWidget *self)
{
    return clv_source_view_get_text(members<clv_set_text_view>(self).view);
}

void set_text(GtkWidget *self, const char *text)
{
    // The comparison needs the text in the form that the view would get. With the raw text, one
    // that clv_str_valid alters would differ at each call and be set again.
    const std::string wanted = clv_str_valid(text ? text : "");
    if (wanted != get_text(self)) // or the cursor would jump while the user types
        clv_source_view_set_text(members<clv_set_text_view>(self).view, wanted.c_str());
}

constexpr set_functions FUNCTIONS = {.set_text = set_text, .get_text = get_text};

} // namespace

GtkWidget *clv_set_text_view_new()
{
    static const GType type = set_editor_class<clv_set_text_view>("ClvSetTextView", GTK_TYPE_HBOX, FUNCTIONS);
    return widget_new(type);
}
