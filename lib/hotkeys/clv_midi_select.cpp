/*
 * Shows the known MIDI devices in a dialog where the user chooses which are used and drops those
 * that are not connected. The device list lives in midi_devices; the table here is a copy that
 * update() fetches anew each second and after each change made here. Changes take effect there at
 * once, and the run writes them to the file when the dialog has ended.
 */
#include "hotkeys/clv_midi_select.h"

#include "dialog/clv_ask.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "dialog/record_table.h"
#include "foundation/lang.h"
#include "hotkeys/midi_devices.h"

#include <utility>

namespace
{

const char *yes_no(bool yes)
{
    return yes ? lang_get_string("common", "Yes") : lang_get_string("common", "No");
}

struct clv_midi_select {
    explicit clv_midi_select(GtkWidget *its);
    void update();
    void toggle(const midi_device &device);

    GtkWidget *const self;
    // A negative port means that the device is known but not connected: port -1 shows "-1" and
    // "No", while port 0 counts as connected.
    record_table<midi_device> devices{
        {{lang_get_string("midi-select", "Device"), 320, &midi_device::name, {}, {}, {}, {}, true},
         {lang_get_string("midi-select", "ID"), 50,
          [](const midi_device &device) { return std::to_string(device.port); }},
         {lang_get_string("midi-select", "Connected"), 90,
          [](const midi_device &device) { return yes_no(device.port >= 0); }},
         {lang_get_string("common", "Select"),
          70,
          {},
          [](const midi_device &device) { return device.selected; },
          {},
          [](const midi_device &device) { return device.selected; },
          [this](const midi_device &device) { toggle(device); }},
         {lang_get_string("midi-select", "Open"), 70,
          [](const midi_device &device) { return yes_no(device.open); }}},
        &midi_device::name,
        &midi_device::name};
    GtkWidget *remove;
    guint timer;
};

clv_midi_select::clv_midi_select(GtkWidget *its) : self(its)
{
    gtk_widget_set_name(self, "midi-select");
    clv_dialog_set_title(self, lang_get_string("midi-select", "MidiSelect"));
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    gtk_widget_set_size_request(devices.scrolled, 640, 240);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), devices.scrolled, TRUE, TRUE, 0);
    clv_dialog_set_default_button(clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Close"),
                                                        nullptr, [this] { clv_dialog_quit(self, 0); }));
    remove = clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Remove"), nullptr, [this] {
        // The name is copied because the pointer leads into the table's own record, which does not
        // have to outlive the change.
        if (const midi_device *device = devices.selected())
            midi_devices_remove(std::string(device->name));
        update();
    });
    // Only a device that is not connected can be removed. The same test stands in update(), since
    // a port can change while the selection stays.
    on_signal(devices.selection(), "changed", [this] {
        const midi_device *device = devices.selected();
        gtk_widget_set_sensitive(remove, device && device->port < 0);
    });
    on_signal(devices.view(), "row-activated", [this] {
        if (const midi_device *device = devices.selected())
            toggle(*device);
    });
    // Polling is what makes a device appear or change its state while the dialog is open.
    timer = g_timeout_add(
        1000,
        [](gpointer data) -> gboolean {
            static_cast<clv_midi_select *>(data)->update();
            return G_SOURCE_CONTINUE;
        },
        this);
    // The timer holds a bare pointer to this object, so it has to end with the widget. Setting it
    // to 0 keeps a second "destroy" from removing the source twice.
    on_signal(self, "destroy", [this] {
        if (timer)
            g_source_remove(std::exchange(timer, 0));
    });
    // Comes last, because update() needs the remove button to exist.
    update();
}

void clv_midi_select::toggle(const midi_device &device)
{
    midi_devices_set_selected(std::string(device.name), !device.selected);
    update();
}

void clv_midi_select::update()
{
    const auto found = midi_devices_get();
    clv_dialog_set_hint(self, found.empty()
                                  ? lang_get_string("midi-select", "No MIDI device is connected. It "
                                                                   "appears here when it is plugged in.")
                                  : nullptr);
    devices.set(found);
    // Asked for again after the table was filled, because pointers to the former records no longer
    // count.
    const midi_device *device = devices.selected();
    gtk_widget_set_sensitive(remove, device && device->port < 0);
}

} // namespace

GtkWidget *clv_midi_select_new()
{
    static const GType type = widget_class<clv_midi_select>("ClvMidiSelect", clv_dialog_get_type());
    return widget_new(type);
}

int clv_midi_select_run(GtkWidget *parent, const char *path)
{
    clv_dialog_run_with_toplevel(clv_midi_select_new(), parent, true);
    // The file is written however the dialog was ended, since the choices were already made in
    // midi_devices.
    const int failure = midi_devices_save_file(path);
    if (failure != 0) {
        const std::string text =
            std::string(lang_get_string("signal-edit", "The file cannot be read or written:")) + "\n" + path;
        clv_status_msg(parent, icon_get("dlg_error"), text.c_str());
    }
    return failure;
}
