/*
 * Puts one hotkey editor per window of a job on the tabs of a notebook and treats them as a unit.
 * The WINDOWS table ties tab, editor and file name together by index. Reading and writing go
 * through the editors in table order, and a change in one of them is sent on as a signal of the
 * whole page.
 */
#include "hotkeys/clv_hotkey_page.h"

#include "dialog/widget_class.h"
#include "foundation/lang.h"
#include "hotkeys/clv_hotkey.h"

namespace
{

// Row i belongs to editors[i], so its order is also the order of the tabs. The labels are
// translated when the tabs are made.
constexpr struct {
    const char *label, *file;
    hotkey_app app;
} WINDOWS[] = {
    {lang_dummy("", "job", "KVN"), "kvn-hotkeys", HOTKEY_APP_KVN},
    {lang_dummy("", "job", "Quick Scan"), "pad-hotkeys", HOTKEY_APP_QUICKSCAN},
    {lang_dummy("", "job", "Scan Tool"), "tool-hotkeys", HOTKEY_APP_SCANTOOL},
};

struct clv_hotkey_page {
    explicit clv_hotkey_page(GtkWidget *self);
    GtkWidget *const book = gtk_notebook_new();
    GtkWidget *editors[std::size(WINDOWS)];
};

clv_hotkey_page::clv_hotkey_page(GtkWidget *self)
{
    g_object_set(book, "homogeneous", TRUE, "scrollable", TRUE, "enable-popup", TRUE, nullptr);
    for (size_t i = 0; i < std::size(WINDOWS); ++i) {
        editors[i] = clv_hotkey_new(WINDOWS[i].app);
        gtk_container_set_border_width(GTK_CONTAINER(editors[i]), 6);
        on_signal(editors[i], "hotkey_changed", [self] { g_signal_emit_by_name(self, "hotkey_changed"); });
        gtk_widget_show(editors[i]);
        gtk_notebook_append_page(GTK_NOTEBOOK(book), editors[i],
                                 gtk_label_new(lang_get_string("job", WINDOWS[i].label)));
    }
    gtk_box_pack_start(GTK_BOX(self), book, TRUE, TRUE, 0);
    gtk_widget_show(book);
    // Each time the page is shown it starts at the first tab again, whichever was open before.
    on_signal(self, "show", [this] { gtk_notebook_set_current_page(GTK_NOTEBOOK(book), 0); });
}

} // namespace

GtkWidget *clv_hotkey_page_new()
{
    static const GType type =
        widget_class<clv_hotkey_page>("ClvHotkeyPage", GTK_TYPE_HBOX, [](GtkWidgetClass *klass) {
            g_signal_new("hotkey_changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                         g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
        });
    return widget_new(type);
}

bool clv_hotkey_page_read_files(GtkWidget *page, const std::string &folder)
{
    bool all = true;
    // The &= calls the loader in each round, so a file that fails does not keep the later ones
    // from loading.
    for (size_t i = 0; i < std::size(WINDOWS); ++i)
        all &= clv_hotkey_load_file(members<clv_hotkey_page>(page).editors[i],
                                    (folder + "/" + WINDOWS[i].file).c_str());
    return all;
}

int clv_hotkey_page_write_files(GtkWidget *page, const std::string &folder)
{
    int failure = 0;
    for (size_t i = 0; i < std::size(WINDOWS); ++i) {
        const int result = clv_hotkey_write_file(members<clv_hotkey_page>(page).editors[i],
                                                 (folder + "/" + WINDOWS[i].file).c_str());
        // A failure does not end the loop: if the second file gives an error, the third is still
        // written, and the second's code is returned.
        if (failure == 0)
            failure = result;
    }
    return failure;
}
