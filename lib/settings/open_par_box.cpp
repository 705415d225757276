#include "settings/open_par_box.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"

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
        return gtk_window_present(GTK_WINDOW(window));
    g_set_weak_pointer(&window, box.make());
    gtk_widget_set_name(window, id_of(parent, box.name).c_str());
    gtk_widget_show(window);
    if (box.opened)
        box.opened(window);
}

void open_par_box_check_open(GtkWidget *parent, GtkWidget *&window, const par_box &box)
{
    if (global_prop.reopen_par_boxes && kvn_env_cfg_get_int((id_of(parent, box.name) + ".open").c_str(), 0))
        open_par_box(parent, window, box);
}

void open_par_box_close(GtkWidget *parent, GtkWidget *&window, const char *name)
{
    kvn_env_cfg_set_int((id_of(parent, name) + ".open").c_str(), window != nullptr);
    if (window)
        gtk_widget_destroy(window);
}
