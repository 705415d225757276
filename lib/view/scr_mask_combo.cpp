/*
 * Fills a combo with two commands and the masks of the open job, and turns a choice or a press of
 * the button into a script signal. News of the job or its masks, and the widget being shown, lead
 * to fill(), which builds all rows anew. `names` runs parallel to these rows, and `filling` lets
 * choose() tell a change made by the code from one made by the user.
 */
#include "view/scr_mask_combo.h"

#include "dialog/dialog_rows.h"
#include "foundation/lang.h"
#include "masks/mask_file.h"
#include "scanner/drx_encode.h"
#include "script/script_module.h"
#include "script/script_signal.h"
#include "script/signal_command.h"
#include "script/signal_properties.h"

#include <string>
#include <vector>

namespace
{

constexpr char JOB_CHANGED[] = "signal-kvn-job-changed", LIST_CHANGED[] = "signal-script-mask-list-changed";

struct scr_mask_combo {
    explicit scr_mask_combo(GtkWidget *self);
    void fill();
    void listen(const char *group);
    void choose();
    void save();
    void tell_activity() { g_signal_emit_by_name(self, "activity"); }

    GtkWidget *self, *combo = gtk_combo_box_new_text();
    GtkWidget *save_button = gtk_button_new_with_label(lang_get_string("common", "Save"));
    int typ = MASK_MAIN;
    std::vector<std::string> names; // of the rows, as commands know them
    bool filling = false;
};

scr_mask_combo &get(GtkWidget *widget) { return members<scr_mask_combo>(widget); }

scr_mask_combo::scr_mask_combo(GtkWidget *its_self) : self(its_self)
{
    gtk_box_set_spacing(GTK_BOX(self), 4);
    gtk_widget_set_size_request(combo, 120, -1); // a long name widens only the list that opens
    gtk_box_pack_start(GTK_BOX(self), combo, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(self), save_button, FALSE, FALSE, 0);
    gtk_widget_show(combo);
    gtk_widget_show(save_button);

    combo_open_by_keys(combo);
    on_signal(combo, "changed", [this] { choose(); });
    on_signal(combo, "notify::popup-shown", [this] { tell_activity(); });
    on_signal(save_button, "clicked", [this] { save(); });
    on_signal(self, "show", [this] { fill(); });
    listen(nullptr);
}

// The constructor has already subscribed without a group, so a later call first removes those
// handlers and then follows the same two signals in the new group.
void scr_mask_combo::listen(const char *group)
{
    for (const char *signal : {JOB_CHANGED, LIST_CHANGED})
        kvn_script_signal_rem(self, signal);
    kvn_script_signal_follow(self, {{JOB_CHANGED, [this] { fill(); }}, {LIST_CHANGED, [this] { fill(); }}},
                             {.group = group});
}

void scr_mask_combo::fill()
{
    filling = true;
    gtk_list_store_clear(GTK_LIST_STORE(gtk_combo_box_get_model(GTK_COMBO_BOX(combo))));
    names.clear();
    // Both lists grow in one step, because choose() takes the number of a row as the index into
    // `names`.
    const auto add = [this](const std::string &name, const char *text) {
        names.push_back(name);
        gtk_combo_box_append_text(GTK_COMBO_BOX(combo), text);
    };
    if (const std::string job = script_module_get_job_capture_path(); !job.empty()) {
        add("__current__", lang_get_string("mask-browser", "Select mask"));
        add("__clear__", lang_get_string("mask-browser", "Clear mask"));
        // A choice is sent by its name alone, so a mask named like a command could not be told
        // from it and gets no row.
        for (const std::string &name : tool_misc_mask_names(job.c_str(), typ))
            if (!tool_misc_mask_is_command(name))
                add(name, name.c_str());
    }
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo), 0);
    gtk_widget_set_sensitive(save_button, !names.empty()); // a job keeps them
    filling = false;
}

// A choice is a command: afterwards the combo offers to select a mask again.
void scr_mask_combo::choose()
{
    const int row = gtk_combo_box_get_active(GTK_COMBO_BOX(combo));
    if (filling || row < 0)
        return;
    // The message is a string of its own, made before the signal goes out: a handler may lead to
    // fill(), which clears `names`.
    const std::string message =
        drx_encode_querry_fmt_strdup('&', {{"name", names[static_cast<size_t>(row)]}});
    // Going back to row 0 emits "changed" once more. With `filling` set, that nested call returns
    // at once; without it, a choice of row 3 would be followed by a second message for row 0.
    filling = true;
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo), 0);
    filling = false;
    tell_activity();
    kvn_script_signal_send(typ == MASK_TOOL ? "signal-tool-mask-changed" : "signal-img-mng-mask-changed",
                           message.c_str());
}

// The row in the combo plays no part here: the message is fixed, and only `typ` decides which
// signal carries it.
void scr_mask_combo::save()
{
    tell_activity();
    kvn_script_signal_send({.name = typ == MASK_TOOL ? "signal-tool-save-mask" : "signal-img-mng-save-mask",
                            .message = "cmd=__BROWSER__",
                            .sender = self});
}

void add_signal(GtkWidgetClass *klass)
{
    g_signal_new("activity", G_TYPE_FROM_CLASS(klass), GSignalFlags(G_SIGNAL_RUN_LAST | G_SIGNAL_ACTION), 0,
                 nullptr, nullptr, g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
}

} // namespace

GType scr_mask_combo_get_type()
{
    // Being static, the type is registered on the first call only; GObject does not accept the
    // same type name twice.
    static const GType type = widget_class<scr_mask_combo>("ScrMaskCombo", GTK_TYPE_HBOX, add_signal);
    return type;
}

GtkWidget *scr_mask_combo_new() { return widget_new(scr_mask_combo_get_type()); }

// The kind decides which masks are listed and which signals go out, so the rows are built again at
// once. Every value but APP_TOOL counts as the main view.
void clv_scr_mask_combo_set_app(GtkWidget *combo, int app)
{
    get(combo).typ = app == APP_TOOL ? MASK_TOOL : MASK_MAIN;
    get(combo).fill();
}

void clv_scr_mask_combo_set_signal_group(GtkWidget *combo, const char *group) { get(combo).listen(group); }
