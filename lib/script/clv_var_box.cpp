#include "script/clv_var_box.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "foundation/lang.h"
#include "script/signal_command.h"

#include <string>

namespace
{

struct clv_var_box {
    explicit clv_var_box(GtkWidget *self);

    GtkWidget *content = gtk_vbox_new(FALSE, 0), *button = gtk_button_new_with_label("<");
    std::string name = "VarBox";
    clv_var_box_pos position = VAR_BOX_BUTTON_LAST;
    bool closed = true, closed_at_first = true, hide = false;

    std::string key() const { return "workspace-" + global_prop.workspace + "." + name + "Close"; }
};

clv_var_box &self_of(GtkWidget *box) { return members<clv_var_box>(box); }

// The arrow points to where the edge of the content will go.
void apply(GtkWidget *box)
{
    const clv_var_box &self = self_of(box);
    if (self.hide)
        return gtk_widget_hide(box);
    gtk_button_set_label(GTK_BUTTON(self.button),
                         self.closed == (self.position == VAR_BOX_BUTTON_FIRST) ? "<" : ">");
    gtk_widget_set_visible(self.content, !self.closed);
    if (KVN_ENV)
        gtk_widget_set_visible(self.button, !KVN_ENV->var_box_hide_open_close);
}

clv_var_box::clv_var_box(GtkWidget *self)
{
    gtk_box_pack_start(GTK_BOX(self), content, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(self), button, FALSE, FALSE, 0);
    gtk_widget_set_tooltip_text(button, lang_get_string("common", "Open/Close"));
    gtk_widget_show(button);

    on_signal(button, "clicked", [self] {
        clv_var_box_set_close(self, !self_of(self).closed);
        if (KVN_ENV && KVN_ENV->save_workspace_immediately)
            clv_var_box_workspace_save(self);
    });
    // Whoever shows a window with all that is in it does not mean what the user has closed.
    for (GtkWidget *part : {content, button})
        on_signal(part, "show", [self] { apply(self); });
    for (const char *shown : {"show", "realize"})
        on_signal(self, shown, [self] { clv_var_box_workspace_load(self); });

    const auto load = [self] { clv_var_box_workspace_load(self); };
    kvn_script_signal_follow(self, {{"signal-workspace-save", [self] { clv_var_box_workspace_save(self); }},
                                    {"signal-workspace-load", load},
                                    {"signal-kvn-properties-changed", load}});
}

} // namespace

GType clv_var_box_get_type()
{
    static const GType type = widget_class<clv_var_box>("ClvVarBox", GTK_TYPE_HBOX);
    return type;
}

GtkWidget *clv_var_hbox_new() { return widget_new(widget_subclass("ClvVarHBox", clv_var_box_get_type())); }

GtkWidget *clv_var_vbox_new() { return widget_new(widget_subclass("ClvVarVBox", clv_var_box_get_type())); }

void clv_var_box_pack_start(GtkWidget *box, GtkWidget *child, bool expand, bool fill, unsigned padding)
{
    gtk_box_pack_start(GTK_BOX(self_of(box).content), child, expand, fill, padding);
}

void clv_var_box_set_pos(GtkWidget *box, clv_var_box_pos position)
{
    self_of(box).position = position;
    gtk_box_reorder_child(GTK_BOX(box), self_of(box).button, position);
    apply(box);
}

void clv_var_box_set_cfg_name(GtkWidget *box, const char *name, bool closed)
{
    self_of(box).name = name ? name : "VarBox";
    self_of(box).closed_at_first = closed;
}

void clv_var_box_set_tooltip(GtkWidget *box, const char *text)
{
    gtk_widget_set_tooltip_text(self_of(box).button, text ? text : lang_get_string("common", "Open/Close"));
}

void clv_var_box_set_hide(GtkWidget *box, bool hide) { self_of(box).hide = hide; }

bool clv_var_box_get_hide(GtkWidget *box) { return self_of(box).hide; }

void clv_var_box_set_close(GtkWidget *box, bool closed)
{
    self_of(box).closed = closed;
    apply(box);
}

void clv_var_box_workspace_load(GtkWidget *box)
{
    const clv_var_box &self = self_of(box);
    clv_var_box_set_close(box, kvn_env_cfg_get_int(self.key().c_str(), self.closed_at_first) != 0);
}

void clv_var_box_workspace_save(GtkWidget *box)
{
    const clv_var_box &self = self_of(box);
    const std::string key = self.key();
    if (kvn_env_cfg_get_int(key.c_str(), self.closed_at_first) == self.closed)
        return; // a page on the whole screen saves with each step
    kvn_env_cfg_set_int(key.c_str(), self.closed);
    kvn_env_cfg_write();
}
