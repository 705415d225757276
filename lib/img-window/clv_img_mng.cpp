/*
 * Sets up and takes down the image manager and gives the window around it plain functions on a
 * GtkWidget. These find the object by manager_of() and mostly pass the call on to its members. The
 * ways to turn pages all lead through clv_img_mng_move_goto() to leaf(). Some calls can outlast
 * the widget, so is_gone() is asked before more is done with it.
 */
#include "img-window/clv_img_mng_members.h"

#include "config/kvn_env.h"
#include "img-window/clv_img_view.h"
#include "img-window/embedded_img_mng.h"
#include "script/signal_command.h"
#include "script/signal_widgets.h"
#include "view/clv_view.h"

#include <gdk/gdkkeysyms.h>

// Others give commands, also from within a text.
static bool works_in_a_text(const GdkEventKey &key)
{
    // Commands are F1 to F35, anything with Alt, and Ctrl with a key that stands for a character.
    // Ctrl+C is thus a command, while Ctrl+Left is not, since an arrow has no character. A
    // modifier pressed alone is no text key either.
    const bool is_function_key = key.keyval >= GDK_KEY_F1 && key.keyval <= GDK_KEY_F35,
               is_shortcut = key.state & GDK_MOD1_MASK ||
                             (key.state & GDK_CONTROL_MASK && gdk_keyval_to_unicode(key.keyval));
    return !key.is_modifier && !is_function_key && !is_shortcut;
}

clv_img_mng::clv_img_mng(GtkWidget *its_self) : self(its_self)
{
    build();
    embedded_img_mng_init(self);
    // Entries and texts keep the keys to themselves.
    key_snooper = gtk_key_snooper_install(
        [](GtkWidget *, GdkEventKey *event, gpointer manager) {
            // A snooper sees the keys of the whole program before their widgets do. Releases are
            // left out, so a key counts once.
            if (event->type == GDK_KEY_PRESS && works_in_a_text(*event))
                static_cast<clv_img_mng *>(manager)->key_pressed(event->window);
            // Zero lets the key go on to its widget; any other value would swallow what the user
            // types.
            return 0;
        },
        this);
    kvn_script_signal_listen(self, commands(), {.refuse = [this](const char *why) { tell_info(why); }});
    if (!clv_img_view_has_messages()) // nobody could read them
        for (const char *name : {"signal-img-mng-goto-first-message", "signal-img-mng-goto-next-message",
                                 "signal-img-mng-goto-previous-message", "signal-img-mng-goto-last-message",
                                 "signal-img-mng-delete-message", "signal-img-mng-delete-all-messages"})
            kvn_script_signal_set_sensitive(nullptr, name, false);
    // The settings wait until the widget is realized, because clv_img_mng_new() sets columns and
    // rows only after this constructor has run. A widget can be realized again, and a grid that is
    // there is then kept.
    on_signal(self, "realize", [this] {
        if (!grid)
            read_properties();
    });
    on_signal(self, "destroy", [this] { destroy(); });
}

clv_img_mng::~clv_img_mng() = default;

void clv_img_mng::destroy()
{
    // The order matters: first no more keys can come in, then the pages are left, and only then is
    // their job closed. The snooper has to go because it holds a pointer to this object.
    embedded_img_mng_deinit(self);
    if (key_snooper)
        gtk_key_snooper_remove(key_snooper);
    leave_pages({}); // nobody can be asked any more
    close_job();
    // The loop takes the addresses of the members so that each is null before its window is
    // destroyed. A handler that runs during the destruction then finds no half-dead window.
    for (GtkWidget **const window : {&fullscreen, &move_dialog})
        if (*window)
            gtk_widget_destroy(std::exchange(*window, nullptr));
    views.clear(); // they go with the widget
    active = -1;
}

GType clv_img_mng_get_type()
{
    static const GType type =
        widget_class<clv_img_mng>("ClvImgMng", GTK_TYPE_VBOX, [](GtkWidgetClass *klass) {
            // The signal belongs to the class, so it is registered once, before the first manager
            // exists. It carries no arguments and has no default handler.
            g_signal_new("put-place-changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr,
                         nullptr, g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
        });
    return type;
}

GtkWidget *clv_img_mng_new(int columns, int rows)
{
    GtkWidget *const manager = widget_new(clv_img_mng_get_type());
    // The limits give at most 5 by 3 views: 7 columns and 0 rows become 5 and 1.
    manager_of(manager).columns = std::clamp(columns, 1, 5);
    manager_of(manager).rows = std::clamp(rows, 1, 3);
    return manager;
}

bool clv_img_mng_set_capture_path(GtkWidget *manager, const char *path)
{
    return manager_of(manager).open_job(path ? path : "");
}

bool clv_img_mng_leave(GtkWidget *manager)
{
    clv_img_mng &self = manager_of(manager);
    // The zones are finished only if the job could be left. The widget may be gone after these
    // calls, so the answer is kept in a local variable and the refresh is left out then.
    const bool left = self.leave_job() && self.zones.finish();
    if (!is_gone(self.self))
        self.refresh(); // in case it stays open
    return left;
}

void clv_img_mng_remind(GtkWidget *manager) { manager_of(manager).remind(); }

void clv_img_mng_stop(GtkWidget *manager)
{
    clv_img_mng &self = manager_of(manager);
    // Both requests to stop come before the wait, which would otherwise last until the work ends
    // by itself. The caller is blocked meanwhile.
    self.work_stop.request_stop();
    self.tasks.stop();
    self.tasks.wait();
}

std::shared_ptr<img_store> clv_img_mng_get_store(GtkWidget *manager) { return manager_of(manager).store; }
std::shared_ptr<img_names> clv_img_mng_get_names(GtkWidget *manager) { return manager_of(manager).names; }

std::string clv_img_mng_get_next_user_name(GtkWidget *manager, const img_place &place)
{
    clv_img_mng &self = manager_of(manager);
    // This must come before the names are used. The edits are stored next, so that a name typed a
    // moment ago already counts for the following page.
    if (!self.store)
        return {};
    self.store_edits();
    return self.names->user_name_copy() ? img_page_next_user_name(*self.store, place.mode, place.slot) : "";
}

void clv_img_mng_expect_page(GtkWidget *manager)
{
    manager_of(manager).zones.forget_empty();
    manager_of(manager).catch_up(activity_program());
}

bool clv_img_mng_busy(GtkWidget *manager) { return manager_of(manager).activity() != 0; }

bool clv_img_mng_views_busy(GtkWidget *manager)
{
    // Only the pages on show are asked; without views the answer is false.
    return std::ranges::any_of(manager_of(manager).views, [](const clv_img_mng::view_place &place) {
        return clv_view_busy(clv_img_view_get_view(place.page));
    });
}

void clv_img_mng_set_status_func(GtkWidget *manager, clv_status_func status)
{
    manager_of(manager).status_func = std::move(status);
}

int clv_img_mng_get_image_pos(GtkWidget *manager) { return manager_of(manager).current().position; }
int clv_img_mng_get_list_pos(GtkWidget *manager)
{
    // Catching up can change the current page, so it comes before the slot is read.
    // clv_img_mng_get_image_pos() does not do this and tells the position as it stands.
    manager_of(manager).catch_up(activity_program());
    return manager_of(manager).current().slot;
}

int clv_img_mng_images_avail(GtkWidget *manager) { return manager_of(manager).count(); }
img_place clv_img_mng_get_place(GtkWidget *manager, int mode) { return manager_of(manager).place(mode); }
bool clv_img_mng_ask_place(GtkWidget *manager, img_place &place)
{
    return manager_of(manager).ask_place(place);
}
void clv_img_mng_tell_next(GtkWidget *manager, const std::string &text)
{
    manager_of(manager).tell_next(text);
}

bool clv_img_mng_move_forward(GtkWidget *manager, int pages)
{
    const clv_img_mng &self = manager_of(manager);
    // With 0, the step is the number of views: from position 4 with 6 views to 10. A step of 2
    // goes to 6.
    return clv_img_mng_move_goto(manager,
                                 self.position + (pages ? pages : static_cast<int>(self.views.size())));
}

bool clv_img_mng_move_back(GtkWidget *manager, int pages)
{
    const clv_img_mng &self = manager_of(manager);
    // The cast keeps the sum signed. From position 4 with 6 views the target is -2, which is
    // passed on as it is; the limits are left to leaf().
    return clv_img_mng_move_goto(manager,
                                 self.position - (pages ? pages : static_cast<int>(self.views.size())));
}

bool clv_img_mng_move_pos1(GtkWidget *manager) { return clv_img_mng_move_goto(manager, 1); }

bool clv_img_mng_move_end(GtkWidget *manager)
{
    return clv_img_mng_move_goto(manager, manager_of(manager).count());
}

bool clv_img_mng_move_goto(GtkWidget *manager, int position) { return manager_of(manager).leaf(position); }

bool clv_img_mng_set_x_y(GtkWidget *manager, int columns, int rows)
{
    // A busy manager refuses before the grid is touched.
    return !manager_of(manager).refuses() && manager_of(manager).set_grid(columns, rows);
}

bool clv_img_mng_change_windows(GtkWidget *manager)
{
    clv_img_mng &self = manager_of(manager);
    if (self.refuses())
        return false;
    const int chosen = self.choose_grid(); // a scan may have begun meanwhile
    // The choice packs both numbers into one: 32 means 3 columns and 2 rows. 0 means that nothing
    // was chosen, which counts as success. The call below asks again whether the manager is busy,
    // and it is skipped if the widget has gone in the meantime.
    return !chosen || (!is_gone(self.self) && clv_img_mng_set_x_y(manager, chosen / 10, chosen % 10));
}

void clv_img_mng_set_display_preview(GtkWidget *manager, bool on)
{
    constexpr char SETTING[] = "KvnProperties.DisplayPreviewImage";
    // Any value but 0 counts as on. If nothing changes, no file is written and no signal sent.
    if ((kvn_env_cfg_get_int(SETTING, 0) != 0) == on)
        return;
    kvn_env_cfg_set_int(SETTING, on);
    // The setting is written before the properties are read again, and the signal comes last, so
    // that its receivers find the new value.
    kvn_env_cfg_write();
    kvn_env_read_properties();
    kvn_script_signal_send({.name = "signal-kvn-properties-changed", .sender = manager});
}

int clv_img_mng_get_mode(GtkWidget *manager) { return manager_of(manager).where->mode(); }
bool clv_img_mng_del(GtkWidget *manager, bool ask) { return manager_of(manager).remove(ask); }
