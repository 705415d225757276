/*
 * Puts a form from a layout script into a dialog and talks to it by signals whose names contain
 * the dialog's name. The settings reach the form as a script variable; showing the dialog asks the
 * form to read them, and "Ok" asks it to store them. The dialog's changed mark follows the form's
 * signal and is cleared after each load.
 */
#include "script/clv_dialog_cfg.h"

#include "dialog/clv_ask.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "script/kvn_script.h"
#include "script/signal_command.h"

namespace
{

struct clv_dialog_cfg {
    explicit clv_dialog_cfg(GtkWidget *) {}
    // For the name "dialog-root" and "-get-cfg" this gives "signal-dialog-root-get-cfg".
    std::string signal(const char *what) const { return "signal-" + name + what; }

    std::string name; // what its signals and its variable are called after
    kvn_script_ptr script;
};

clv_dialog_cfg &self_of(GtkWidget *dialog) { return members<clv_dialog_cfg>(dialog); }

GtkWidget *new_from_script(kvn_script_ptr script, const char *name)
{
    static const GType type = widget_class<clv_dialog_cfg>("ClvDialogCfg", clv_dialog_get_type());
    GtkWidget *dialog = widget_new(type);
    clv_dialog_cfg &self = self_of(dialog);
    self.name = name ? name : "dialog-root";
    self.script = script;
    // A script that did not load leaves the user area empty; the dialog itself is still made.
    if (script)
        kvn_script_exec(*script, ("script-" + self.name).c_str(), clv_dialog_get_user_area(dialog));
    kvn_script_signal_follow(dialog,
                             {{self.signal("-changed"), [dialog] { clv_dialog_set_changed(dialog, true); }}},
                             {.owner = script.get()});
    // The mark is cleared after the form was filled, so a change that the form reports while
    // filling does not count as the user's.
    on_signal(dialog, "show", [dialog] {
        clv_dialog_cfg_send(dialog, "-get-cfg");
        clv_dialog_set_changed(dialog, false);
    });
    clv_dialog_set_changed(dialog, false);
    return dialog;
}

GtkWidget *with_ok_cancel(GtkWidget *dialog)
{
    clv_dialog_add_ok_cancel(dialog, [dialog] {
        // If the form could not store, the dialog stays open with what the user has entered.
        if (clv_dialog_cfg_send(dialog, "-set-cfg"))
            clv_dialog_quit(dialog, 0);
    });
    return dialog;
}

} // namespace

GtkWidget *clv_dialog_cfg_new(const char *script, const char *name)
{
    return new_from_script(kvn_script_load_from_mem(script, "dialog"), name);
}

GtkWidget *clv_dialog_new_from_cfg_script_data(const char *script, const char *name)
{
    return with_ok_cancel(clv_dialog_cfg_new(script, name));
}

bool clv_dialog_cfg_send(GtkWidget *dialog, const char *what, const char *message)
{
    const clv_dialog_cfg &self = self_of(dialog);
    return kvn_script_signal_send({.name = self.signal(what).c_str(),
                                   .message = message,
                                   .owner = self.script.get(),
                                   .is_frequent = true}) == 0;
}

void clv_dialog_set_cfg_var(GtkWidget *dialog, std::shared_ptr<kvn_cfg> cfg)
{
    const clv_dialog_cfg &self = self_of(dialog);
    // Without a script there is no place for the variable, and the settings are dropped.
    if (!self.script)
        return;
    kvn_script_var_set(*self.script, "kvn-cfg-t", ("cfg-" + self.name).c_str(), std::move(cfg));
    clv_dialog_set_changed(dialog, false);
}

void clv_dialog_set_cfg_file(GtkWidget *dialog, const char *path)
{
    std::shared_ptr<kvn_cfg> cfg = kvn_cfg_new(path, LOCK_MODE_NONE);
    // An object may come back although reading failed, so both are checked.
    if (!cfg || cfg->read_error) {
        LogPrint(LOG_TIME, "Settings >%s< cannot be read\n", path);
        clv_status_msg(
            dialog, icon_get("dlg_error"),
            (lang_get_string("dialog", "ERROR: open cfg file") + (": " + clv_str_valid(path))).c_str());
        // The variable is then set to null, so the form does not go on with the settings of an
        // earlier file.
        cfg = nullptr;
    }
    clv_dialog_set_cfg_var(dialog, std::move(cfg));
}
