#include "dialog/kvn_gtk.h"

#include "commands/user_talk.h"
#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_popup.h"
#include "dialog/icon.h"
#include "dialog/modal_loop.h"
#include "dialog/unsaved.h"
#include "dialog/wait_for.h"
#include "dialog/window_front.h"
#include "foundation/app_stop.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/data_path.h"
#include "platform/gui_call.h"
#include "platform/keep_memory.h"
#include "platform/process.h"
#include "platform/replace_file.h"
#include "platform/run_work.h"

#include <atomic>
#include <gdk/gdkkeysyms.h>
#include <new>
#include <unistd.h>
#include <utility>
#include <X11/Xlib.h>

#ifdef __SANITIZE_ADDRESS__
// GTK and its fonts keep much until the program ends, and each of it would count as a leak.
extern "C" const char *__lsan_default_options();
const char *__lsan_default_options() { return "detect_leaks=0"; }
#endif

namespace
{

constexpr char KHMER_FONT[] = "Khmer UI 10";

bool khmer() { return clv_str_same(KVN_ENV.additional_language, "khm"); }

// Ours alone: the desktop's own theme was made for other programs, and would show through.
void use_theme(std::string file)
{
    gchar *files[] = {file.data(), nullptr};
    gtk_rc_set_default_files(files);
}

void follow_environment()
{
    static std::string look;
    const std::string wanted =
        KVN_ENV.theme.active + "\n" + KVN_ENV.icon.active + "\n" + KVN_ENV.additional_language;
    if (wanted == look)
        return;
    look = wanted;
    kvn_gtk_use_icons();
    use_theme(KVN_ENV.theme.active);
    gtk_rc_reparse_all_for_settings(gtk_settings_get_default(), TRUE);
    if (khmer())
        gtk_rc_parse_string(("style \"custom-font\" { font_name = \"" + std::string(KHMER_FONT) +
                             "\" }\nwidget_class \"*\" style \"custom-font\"")
                                .c_str());
}

void open_link(GtkLinkButton *, const gchar *address, gpointer) { open_document(address); }

void tell_unopened(const std::string &document)
{
    gui_post([text = clv_strdup_printf(lang_get_string_fmt("common", "No program on this computer opens %s"),
                                       clv_str_valid(document).c_str())] {
        clv_msg_box(clv_active_window(), text.c_str());
    });
}

// Hotkeys that GTK never finds, since a modifier gives their keys another name: AltGr, which it takes for a
// part of the letter, as in @; and Ctrl+Alt with the signs of the number pad, which X has names of its own
// for.
gint renamed_hotkey(GtkWidget *widget, GdkEventKey *event, gpointer)
{
    guint key = 0;
    return event->type == GDK_KEY_PRESS &&
           (event->state & GDK_MOD5_MASK ||
            (event->keyval >= GDK_KEY_Ungrab && event->keyval <= GDK_KEY_Prev_VMode)) &&
           gdk_keymap_translate_keyboard_state(gdk_keymap_get_default(), event->hardware_keycode,
                                               GdkModifierType(0), event->group, &key, nullptr, nullptr,
                                               nullptr) &&
           gtk_accel_groups_activate(G_OBJECT(gtk_widget_get_toplevel(widget)), key,
                                     GdkModifierType(event->state));
}

// Ctrl with Page Up and Down turns the pages of a notebook. Tables and texts have no use for them that
// anybody would miss, and held on to them.
void leave_page_keys()
{
    for (const GType type : {GTK_TYPE_TREE_VIEW, GTK_TYPE_TEXT_VIEW, GTK_TYPE_SCROLLED_WINDOW})
        for (const guint key : {GDK_KEY_Page_Up, GDK_KEY_Page_Down, GDK_KEY_KP_Page_Up, GDK_KEY_KP_Page_Down})
            gtk_binding_entry_remove(gtk_binding_set_by_class(g_type_class_ref(type)), key, GDK_CONTROL_MASK);
}

// The wheel scrolls the list that it is over, and changes no number or choice that passes under the pointer.
void leave_wheel_to_lists()
{
    for (const GType type : {GTK_TYPE_COMBO_BOX, GTK_TYPE_SPIN_BUTTON, GTK_TYPE_SCALE})
        GTK_WIDGET_CLASS(g_type_class_ref(type))->scroll_event = nullptr;
}

// GTK would call exit(), which takes away what other threads still use: they crash, or go on for ever. What
// they store survives their end at any moment.
int end_without_display(Display *)
{
    static bool is_ending = false;
    if (!std::exchange(is_ending, true)) { // else what is kept has touched the display
        LogPrint(LOG_TIME, "ERROR: the display has gone\n");
        unsaved_keep_all();
        kvn_env_cfg_write();
        replace_file_abandon();
    }
    LogClose();
    _exit(1);
}

// Once for as long as it stands there: what goes wrong a hundred times is still one thing to read.
void tell_failed_work(const std::exception &fault)
{
    static std::atomic<bool> is_told = false;
    LogPrint(LOG_TIME, "run_work: ERROR %s\n", fault.what());
    if (is_told.exchange(true))
        return;
    const bool is_memory = dynamic_cast<const std::bad_alloc *>(&fault);
    gui_post([text = is_memory
                         ? std::string(lang_get_string("common", "There is not enough memory for this."))
                         : clv_strdup_printf(lang_get_string_fmt("common", "This has failed: %s"),
                                             clv_str_valid(fault.what()).c_str())] {
        user_message(text.c_str());
        is_told = false;
    });
}

} // namespace

void kvn_gtk_use_icons()
{
    constexpr struct {
        const char *stock, *icon;
    } ICONS[] = {
        {GTK_STOCK_ADD, "insert_file"},
        {GTK_STOCK_APPLY, "ok"},
        {GTK_STOCK_CANCEL, "close"},
        {GTK_STOCK_CLOSE, "close"},
        {GTK_STOCK_CONVERT, "send_to_kvn"},
        {GTK_STOCK_COPY, "duplicate_image"},
        {GTK_STOCK_DELETE, "delete_file"},
        {GTK_STOCK_DIALOG_ERROR, "dlg_error"},
        {GTK_STOCK_DIALOG_INFO, "dlg_info"},
        {GTK_STOCK_DIALOG_QUESTION, "dlg_question"},
        {GTK_STOCK_DIALOG_WARNING, "dlg_warning"},
        {GTK_STOCK_EXECUTE, "move_image"},
        {GTK_STOCK_FIND, "magnifier"},
        {GTK_STOCK_GOTO_BOTTOM, "last"},
        {GTK_STOCK_GOTO_FIRST, "first"},
        {GTK_STOCK_GOTO_LAST, "last"},
        {GTK_STOCK_GOTO_TOP, "first"},
        {GTK_STOCK_GO_BACK, "back"},
        {GTK_STOCK_GO_DOWN, "forward"},
        {GTK_STOCK_GO_FORWARD, "forward"},
        {GTK_STOCK_GO_UP, "back"},
        {GTK_STOCK_HELP, "help"},
        {GTK_STOCK_INDEX, "window_count"},
        {GTK_STOCK_INFO, "info"},
        {GTK_STOCK_MISSING_IMAGE, "questionmark"},
        {GTK_STOCK_OK, "ok"},
        {GTK_STOCK_OPEN, "file_open"},
        {GTK_STOCK_PROPERTIES, "scanner_settings"},
        {GTK_STOCK_QUIT, "exit"},
        {GTK_STOCK_REVERT_TO_SAVED, "restore_image"},
        {GTK_STOCK_SAVE, "file_save"},
        {GTK_STOCK_SAVE_AS, "file_save_as"},
        {GTK_STOCK_STOP, "stop"},
        {GTK_STOCK_UNDO, "undo-changes"},
    };
    GtkIconFactory *icons = gtk_icon_factory_new();
    for (const auto &row : ICONS)
        if (GdkPixbuf *picture = icon_get_pixbuf(row.icon)) {
            GtkIconSet *set = gtk_icon_set_new_from_pixbuf(picture);
            gtk_icon_factory_add(icons, row.stock, set);
            gtk_icon_set_unref(set);
        }
    gtk_icon_factory_add_default(icons); // the last one added wins
    g_object_unref(icons);
}

bool kvn_gtk_init(int *argc, char ***argv)
{
    keep_memory();
    static bool ready = false;
    if (ready)
        return true;
    use_theme(data_path("themes/default/gtk-2.0/gtkrc"));
    ready = gtk_init_check(argc, argv);
    if (!ready)
        return false;
    XSetIOErrorHandler(end_without_display);
    gui_call_begin();
    g_set_application_name("Korvane"); // the title of boxes and dialogs without one of their own
    g_object_set(gtk_settings_get_default(), "gtk-button-images", TRUE, "gtk-menu-images", TRUE,
                 "gtk-theme-name", "", nullptr);
    gtk_accelerator_set_default_mod_mask(
        GdkModifierType(gtk_accelerator_get_default_mod_mask() | GDK_MOD5_MASK));
    gtk_key_snooper_install(renamed_hotkey, nullptr);
    leave_page_keys();
    leave_wheel_to_lists();
    window_front_init();
    gtk_window_set_default_icon_list(kvn_get_logo_list());
    gtk_link_button_set_uri_hook(open_link, nullptr, nullptr);
    open_document_set_failed(tell_unopened);
    user_talk_set({popup_tell, popup_ask, follow_environment, wait_for});
    run_work_set_failed(tell_failed_work);
    return true;
}

void kvn_gtk_main()
{
    gui_call_begin();
    modal_loop_begin();
    gtk_main();
    if (gtk_main_level() == 0) {
        app_end_for_certain();
        gui_call_end();
    }
}

void misc_destroy()
{
    modal_loop_quit_all();
    if (gtk_main_level() > 0)
        gtk_main_quit();
}

gboolean misc_delete_event_ask(GtkWidget *window, GdkEvent *, gpointer)
{
    return !global_prop.exit_requested &&
           !clv_yes_no(window, lang_get_string("common", "Close this window"), {.return_means_yes = true});
}

PangoFontDescription *kvn_pango_font_description_from_string(const char *text)
{
    return pango_font_description_from_string(khmer() ? KHMER_FONT : text);
}

GtkToolItem *clv_toolbar_append_element(GtkToolbar *toolbar, clv_toolbar_element type, GtkWidget *widget,
                                        const char *label, const char *tooltip, GtkWidget *icon,
                                        GCallback callback, gpointer user_data)
{
    if (!toolbar)
        return nullptr;
    GtkToolItem *item = nullptr;
    switch (type) {
    case TOOLBAR_SEPARATOR: item = gtk_separator_tool_item_new(); break;
    case TOOLBAR_BUTTON: item = gtk_tool_button_new(icon, label); break;
    case TOOLBAR_TOGGLE: item = gtk_toggle_tool_button_new(); break;
    case TOOLBAR_RADIO:
        item = widget ? gtk_radio_tool_button_new_from_widget(GTK_RADIO_TOOL_BUTTON(widget))
                      : gtk_radio_tool_button_new(nullptr);
        break;
    case TOOLBAR_WIDGET:
        item = GTK_IS_TOOL_ITEM(widget) ? GTK_TOOL_ITEM(widget) : gtk_tool_item_new();
        if (widget && !GTK_IS_TOOL_ITEM(widget))
            gtk_container_add(GTK_CONTAINER(item), widget);
        break;
    }
    if (GTK_IS_TOOL_BUTTON(item)) {
        if (label)
            gtk_tool_button_set_label(GTK_TOOL_BUTTON(item), label);
        if (icon)
            gtk_tool_button_set_icon_widget(GTK_TOOL_BUTTON(item), icon);
        if (callback)
            g_signal_connect(item, "clicked", callback, user_data);
    }
    if (tooltip)
        gtk_tool_item_set_tooltip_text(item, tooltip);
    gtk_toolbar_insert(toolbar, item, -1);
    gtk_widget_show_all(GTK_WIDGET(item));
    return item;
}
