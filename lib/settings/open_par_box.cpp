/*
 * Keeps one window for each owner's pointer, which decides between bringing it forward and making
 * it.
 */
#include "settings/open_par_box.h"

#include "config/kvn_cfg.h"
#include "dialog/window_front.h"

namespace
{

std::string id_of(GtkWidget *parent, const char *name)
{
    return kvn_cfg_build_name({gtk_widget_get_name(gtk_widget_get_toplevel(parent)), name});
}

} // namespace

void open_par_box(GtkWidget *parent, GtkWidget *&window, const par_box &box)
{
    if (window)
        return window_present(window);
    // Clears `window` when the widget goes, so that variable has to outlive it.
    g_set_weak_pointer(&window, box.make());
    gtk_widget_set_name(window, id_of(parent, box.name).c_str());
    gtk_widget_show(window);
}
