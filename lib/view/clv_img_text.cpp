/*
 * Wraps a text editor in a box of its own and remembers whether the editor has reported a change
 * since a text was last set.
 */
#include "view/clv_img_text.h"

#include "editors/clv_index_text.h"

namespace
{

struct clv_img_text {
    explicit clv_img_text(GtkWidget *self)
    {
        gtk_box_pack_start(GTK_BOX(self), editor, TRUE, TRUE, 2);
        on_signal(editor, "changed", [this] { changed = true; });
        gtk_widget_show(editor);
    }
    GtkWidget *const editor = clv_index_text_new(); // with a status line of its own
    bool changed = false;
};

} // namespace

GType clv_img_text_get_type()
{
    static const GType type = widget_class<clv_img_text>("ClvImgText", GTK_TYPE_VBOX);
    return type;
}

GtkWidget *clv_img_text_new() { return widget_new(clv_img_text_get_type()); }

void clv_img_text_set_text(GtkWidget *page, const char *text)
{
    auto &self = members<clv_img_text>(page);
    clv_index_text_set_text(self.editor, text);
    // Cleared after the text is in: if the editor emits "changed" while it takes the text, that
    // does not count as the user's.
    self.changed = false;
}

std::string clv_img_text_get_text(GtkWidget *page)
{
    return clv_index_text_get_text(members<clv_img_text>(page).editor);
}

bool clv_img_text_changed(GtkWidget *page) { return members<clv_img_text>(page).changed; }
