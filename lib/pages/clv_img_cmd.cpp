/*
 * Binds an index form to the settings file of one page. An edit in the form raises `changed` and
 * emits a signal with the page's position; going to another file first writes what is flagged and
 * then reads the new file into the form. Showing a configuration or storing one successfully takes
 * the flag back. If a write fails, the move is given up, so that file, position and typed values
 * stay together.
 */
#include "pages/clv_img_cmd.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_file.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "imgmng/img_page.h"

#include <utility>

namespace
{

struct clv_img_cmd {
    explicit clv_img_cmd(GtkWidget *self);

    index_form form{PAGE_INDEX_FORM};
    std::string file; // of the page; empty: none
    int position = 0;
    bool changed = false;
};

clv_img_cmd &self_of(GtkWidget *form) { return members<clv_img_cmd>(form); }

clv_img_cmd::clv_img_cmd(GtkWidget *self)
{
    gtk_box_pack_start(GTK_BOX(self), form.widget, FALSE, TRUE, 2);
    form.changed = [this, self](bool) {
        // Raised before the signal, so that a handler that asks clv_img_cmd_is_changed or calls
        // clv_img_cmd_write already finds the edit.
        changed = true;
        g_signal_emit_by_name(self, "img-cmd-changed", position);
    };
    form.refresh = [this, self] {
        if (position > 0)
            g_signal_emit_by_name(self, "img-cmd-refresh");
    };
}

bool is_there(const std::string &file) { return !file.empty() && clv_exists(file.c_str()); }

// Who leafs while typing goes on in the same field, and replaces what stands there.
void select_text(GtkWidget *form)
{
    GtkWidget *top = gtk_widget_get_toplevel(form);
    // Until the form is packed into a window, its topmost ancestor is some other widget, which has
    // no focus to ask for.
    GtkWidget *focus = GTK_IS_WINDOW(top) ? gtk_window_get_focus(GTK_WINDOW(top)) : nullptr;
    if (focus && GTK_IS_EDITABLE(focus) && gtk_widget_is_ancestor(focus, form))
        gtk_editable_select_region(GTK_EDITABLE(focus), 0, -1);
}

} // namespace

GType clv_img_cmd_get_type()
{
    static const GType type =
        widget_class<clv_img_cmd>("ClvImgCmd", GTK_TYPE_VBOX, [](GtkWidgetClass *klass) {
            g_signal_new("img-cmd-changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                         g_cclosure_marshal_VOID__INT, G_TYPE_NONE, 1, G_TYPE_INT);
            g_signal_new("img-cmd-refresh", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                         g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
        });
    return type;
}

GtkWidget *clv_img_cmd_new() { return widget_new(clv_img_cmd_get_type()); }

bool clv_img_cmd_set_script(GtkWidget *form, const char *path, const char *group, const index_form_look &look)
{
    clv_img_cmd &self = self_of(form);
    // The edits belong to the fields of the script so far, so they are written before another one
    // takes its place.
    clv_img_cmd_write(form);
    self.changed = false;
    const bool loaded = self.form.set_script(path, look);
    gtk_widget_set_tooltip_text(
        form,
        look.init ? lang_get_string("img_cmd", "What each new page of this job has here at first") : nullptr);
    self.form.send("set-group0", group);
    return loaded;
}

std::string clv_img_cmd_get_error(GtkWidget *form) { return self_of(form).form.error(); }

bool clv_img_cmd_set_index_file(GtkWidget *form, const std::string &file, int position)
{
    clv_img_cmd &self = self_of(form);
    if (!clv_img_cmd_write(form))
        return false;
    // File and position are either both set or both "none": position 0 empties the file name, and
    // an empty file name makes position 5 a 0.
    const std::string before = std::exchange(self.file, position > 0 ? file : "");
    self.position = self.file.empty() ? 0 : position;
    // The same page again is only renewed, which spares the field in use. After a failed read the
    // form is insensitive, and then the whole read below is tried again, as it is for a file that
    // has gone.
    if (!before.empty() && self.file == before && gtk_widget_get_sensitive(form) && is_there(self.file)) {
        if (auto values = kvn_cfg_read(self.file.c_str())) {
            self.form.renew(std::move(values));
            return true;
        }
    }
    // A file that cannot be read will not be written over: nobody types in vain.
    gtk_widget_set_sensitive(form, clv_img_cmd_read(form) && !self.file.empty());
    return true;
}

bool clv_img_cmd_write(GtkWidget *form)
{
    clv_img_cmd &self = self_of(form);
    if (self.file.empty() || !self.changed)
        return true;
    // clv_img_cmd_set_cfg clears the flag inside the callback, but this assignment comes last: if
    // img_page_write reports a failure after all, the values still count as edited.
    self.changed = !img_page_write(self.file, [&self, form] {
        const auto values = kvn_cfg_new(self.file.c_str(), LOCK_MODE_NONE);
        if (values && !values->read_error &&
            is_there(self.file)) // the other fields keep what others stored there
            self.form.renew(values);
        return clv_img_cmd_set_cfg(form, values);
    });
    return !self.changed;
}

bool clv_img_cmd_read(GtkWidget *form)
{
    const clv_img_cmd &self = self_of(form);
    // A page without a file is no error: it shows an empty configuration and the result is true.
    // Only a file that exists and cannot be read gives null.
    const auto values = is_there(self.file) ? kvn_cfg_read(self.file.c_str()) : kvn_cfg_from_mem("");
    if (!values)
        LogPrint(LOG_TIME, "clv_img_cmd: ERROR cannot read >%s<\n", self.file.c_str());
    // Called with null, too, so that the values of the page before do not stay on show.
    clv_img_cmd_get_cfg(form, values);
    return values != nullptr;
}

bool clv_img_cmd_is_changed(GtkWidget *form) { return self_of(form).changed; }
void clv_img_cmd_set_changed(GtkWidget *form, bool on) { self_of(form).changed = on; }

void clv_img_cmd_get_cfg(GtkWidget *form, std::shared_ptr<kvn_cfg> cfg)
{
    clv_img_cmd &self = self_of(form);
    self.form.show(std::move(cfg));
    self.changed = false;
    select_text(form);
}

bool clv_img_cmd_set_cfg(GtkWidget *form, std::shared_ptr<kvn_cfg> cfg)
{
    clv_img_cmd &self = self_of(form);
    const bool stored = self.form.store(std::move(cfg));
    // A failed store keeps the flag as it was; it does not turn an unedited form into an edited
    // one.
    self.changed = self.changed && !stored;
    return stored;
}
