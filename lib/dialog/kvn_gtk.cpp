#include "dialog/kvn_gtk.h"

#ifdef __SANITIZE_ADDRESS__
// GTK and its fonts keep much until the program ends, and each of it would count as a leak.
extern "C" const char *__lsan_default_options();
const char *__lsan_default_options() { return "detect_leaks=0"; }
#endif

bool kvn_gtk_init(int *argc, char ***argv)
{
    static bool ready = false;
    if (ready)
        return true;
    ready = gtk_init_check(argc, argv);
    if (ready)
        g_object_set(gtk_settings_get_default(), "gtk-button-images", TRUE, "gtk-menu-images", TRUE, nullptr);
    return ready;
}

void kvn_gtk_main() { gtk_main(); }

void misc_destroy() { gtk_main_quit(); }
