/*
 * Shows the input form of a job in a panel and carries its values to and from the job's settings.
 * The form comes from a script file, or from the built-in text when the file yields no rows. The
 * widget with the rows is looked up once per loaded script and kept in `box`; single values, the
 * job name and the counters go through it, so clv_job_usr_var_set_script() has to come first.
 * Storing and renumbering put the form into edit mode for a moment and then restore the mode that
 * suits a new or an existing job.
 */
#include "jobs/clv_job_usr_var.h"

#include "dialog/dialog_rows.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "script-widgets/scr_cfg_box.h"

namespace
{

// The field's var has to stay "job_name": clv_job_usr_var_get_job_name() asks for the value by
// that name.
constexpr char NAME_FORM[] = R"(
variable "kvn-cfg-t" "kvn-cfg-job";
item vbox "job_usr_var_vbox" {
    top = 1;
    item cfg_box "job_usr_var_box" {
        padding = 2; orientation = "horizontal"; kvn_cfg = "kvn-cfg-job";
        signal_set_cfg = "signal-usr-var-set-cfg"; signal_get_cfg = "signal-usr-var-get-cfg";
        signal_setup = "signal-usr-var-setup"; signal_length_ok = "signal-usr-var-length-ok";
        signal_focus = "signal-usr-var-focus"; signal_changed = "signal-usr-var-changed";
        signal_confirm = "signal-usr-var-confirm"; signal_set_value = "signal-usr-var-set-value";
        item cfg_entry {
            add = "box"; data_typ = 2; element = 1; label = lang_get_string("job", "Job name"); var = "job_name";
            typ = "string"; remote = "JobIndex.job_name"; focus = 1; data = "%s";
        }
    }
}
)";

struct clv_job_usr_var {
    explicit clv_job_usr_var(GtkWidget *self)
    {
        gtk_box_pack_start(GTK_BOX(self), form.widget, FALSE, TRUE, 0);
        form.changed = [self](bool) { g_signal_emit_by_name(self, "usr-var-changed"); };
    }
    void set_mode(bool takes_numbers) { form.send("set-value", takes_numbers ? "mode=create" : "mode=edit"); }
    index_form form{JOB_INDEX_FORM};
    // Remembered so that the mode can be restored after each switch to edit mode.
    bool is_new = true;
    GtkWidget *box = nullptr; // the form's rows; null: it has none
};

clv_job_usr_var &self_of(GtkWidget *panel) { return members<clv_job_usr_var>(panel); }

// A form without the field "job_name" gives the name by all others.
bool store_joined_name(GtkWidget *panel, kvn_cfg &cfg)
{
    // With such a field nothing is written here, as the name is one of the form's own values.
    if (clv_job_usr_var_get_val(panel, "job_name"))
        return true;
    kvn_cfg_id_set_str(cfg.root, "job_name", clv_job_usr_var_get_job_name(panel).c_str());
    return kvn_cfg_write(cfg) == 0;
}

// Searches depth first, beginning with the widget itself, and stops at the first match; null when
// there is none. The list of children belongs to the caller and is freed, the children themselves
// do not.
GtkWidget *find_rows(GtkWidget *widget)
{
    if (SCR_IS_CFG_BOX(widget))
        return widget;
    GtkWidget *found = nullptr;
    if (GTK_IS_CONTAINER(widget)) {
        GList *children = gtk_container_get_children(GTK_CONTAINER(widget));
        for (GList *each = children; each && !found; each = each->next)
            found = find_rows(GTK_WIDGET(each->data));
        g_list_free(children);
    }
    return found;
}

} // namespace

GType clv_job_usr_var_get_type()
{
    static const GType type =
        widget_class<clv_job_usr_var>("ClvJobUsrVar", GTK_TYPE_VBOX, [](GtkWidgetClass *klass) {
            g_signal_new("usr-var-changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                         g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
        });
    return type;
}

GtkWidget *clv_job_usr_var_new() { return widget_new(clv_job_usr_var_get_type()); }
const char *clv_get_default_job_index_script() { return NAME_FORM; }

void clv_job_usr_var_set_script(GtkWidget *panel, const std::string &file, bool is_new, GtkWidget *parent)
{
    clv_job_usr_var &self = self_of(panel);
    const index_form_look look{.vertical = false,
                               .label_x = dialog_get_label_x_size(),
                               .entry_x = dialog_get_entry_x_size(),
                               .parent = parent};
    // A script that loads but contains no row box leaves `box` null as well, and so also ends in
    // the built-in form.
    const bool is_shown = clv_exists(file.c_str()) && self.form.set_script(file.c_str(), look);
    self.box = is_shown ? find_rows(self.form.widget) : nullptr;
    if (!self.box) {
        self.form.set_text(NAME_FORM, "job-var-script", look);
        self.box = find_rows(self.form.widget);
    }
    self.is_new = is_new;
    // Sent last, since it has to reach the form that was just loaded.
    self.set_mode(is_new);
}

bool clv_job_usr_var_is_disable_create_button(GtkWidget *panel)
{
    return self_of(panel).form.get_int("disable_create_button") != 0;
}

void clv_job_usr_var_get_cfg(GtkWidget *panel, std::shared_ptr<kvn_cfg> cfg)
{
    self_of(panel).form.show(std::move(cfg));
}

bool clv_job_usr_var_set_cfg(GtkWidget *panel, std::shared_ptr<kvn_cfg> cfg)
{
    clv_job_usr_var &self = self_of(panel);
    self.set_mode(false);
    // The result is held back so that the form gets its own mode again even when storing fails.
    // Only after a success is the joined name added.
    const bool is_stored = self.form.store(cfg);
    self.set_mode(self.is_new);
    return is_stored && store_joined_name(panel, *cfg);
}

bool clv_job_usr_var_take_numbers(GtkWidget *panel, std::shared_ptr<kvn_cfg> cfg)
{
    clv_job_usr_var &self = self_of(panel);
    // A form without rows has no counters, which counts as success; rows that refuse give false.
    // In both cases the settings are not touched any further here.
    if (!self.box || !scr_cfg_box_take_numbers(self.box, *cfg))
        return !self.box;
    self.set_mode(false); // another form may have changed the others since
    // Has to precede the joined name, which is put together from the values the form shows and
    // would otherwise miss the new numbers.
    self.form.show(cfg);
    self.set_mode(self.is_new);
    return store_joined_name(panel, *cfg);
}

void clv_job_usr_var_set_focus(GtkWidget *panel) { self_of(panel).form.send("focus"); }
void clv_job_usr_var_confirm(GtkWidget *panel) { self_of(panel).form.send("confirm"); }

// Blanks at both ends are cut, so a name of blanks alone comes out empty and
// clv_job_usr_var_is_complete() turns it down.
std::string clv_job_usr_var_get_job_name(GtkWidget *panel)
{
    const clv_job_usr_var &self = self_of(panel);
    if (const auto name = clv_job_usr_var_get_val(panel, "job_name"))
        return clv_str_trim(*name);
    return self.box ? clv_str_trim(scr_cfg_box_get_values(self.box)) : "";
}

bool clv_job_usr_var_is_complete(GtkWidget *panel)
{
    const clv_job_usr_var &self = self_of(panel);
    return self.box && !clv_job_usr_var_get_job_name(panel).empty() && scr_cfg_box_is_complete(self.box);
}

std::optional<std::string> clv_job_usr_var_get_val(GtkWidget *panel, const char *name)
{
    const clv_job_usr_var &self = self_of(panel);
    return self.box ? scr_cfg_box_get_val(self.box, name) : std::nullopt;
}

int clv_job_usr_var_set_val(GtkWidget *panel, const char *name, const char *value)
{
    const clv_job_usr_var &self = self_of(panel);
    if (!clv_job_usr_var_get_val(panel, name))
        return 1;
    scr_cfg_box_set_val(self.box, name, value);
    // Reads the value back, since a field may change what it is given: if one kept only "1234" of
    // "12345", the result would be 1.
    return clv_job_usr_var_get_val(panel, name) == value ? 0 : 1;
}
