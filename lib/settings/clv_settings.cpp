#include "settings/clv_settings.h"

#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_top.h"
#include "dialog/icon.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "scanner/drx_par_update.h"
#include "script/script_record.h"
#include "script/signal_command.h"
#include "settings/clv_barbox.h"
#include "settings/clv_par_tool.h"
#include "settings/clv_parbox_top.h"
#include "settings/clv_set.h"
#include "settings/clv_setbox.h"
#include "settings/open_par_box.h"
#include "settings/par_popup.h"
#include "settings/saved_settings.h"
#include "settings/settings_browser.h"

#include <utility>

namespace
{

struct clv_settings {
    explicit clv_settings(GtkWidget *self);
    GtkWidget *add_bar(const char *title);
    GtkWidget *add_button(GtkWidget *bar, const char *icon, const char *tooltip, clv_settings_button which);
    void add_item(GtkWidget *bar, GtkWidget *item, const char *setting);
    void add_tool(GtkWidget *bar, const char *setting);
    void add_row(GtkWidget *bar, const char *setting, int width, const char *tooltip, const char *label);
    void listen();

    void hold(std::shared_ptr<drx_par> next);
    int merge(const char *text);
    void pop();
    void record(const std::string &values);
    void load_from_templ();
    void save_to_templ();
    void open_parbox(const char *layout);

    GtkWidget *self, *box = clv_setbox_new(), *bars = clv_barbox_new();
    // Of the bars, also when one of them has sliders at times, and the other is closed.
    GtkSizeGroup *same_height = gtk_size_group_new(GTK_SIZE_GROUP_VERTICAL);
    GtkWidget *buttons[2];       // clv_settings_button
    GtkWidget *window = nullptr; // with all settings; null: it is not open
    std::shared_ptr<drx_par> par;

    std::function<void()> button_calls[2];
    std::vector<std::string> stack;
    std::string recorded; // the values that a recording can go back to; empty: none
    int slot = SLOT_MAIN;
    bool has_app = false;
    std::string templ_id;
};

// ---- the bars ----

clv_settings::clv_settings(GtkWidget *self_) : self(self_)
{
    GtkWidget *bar = add_bar(lang_get_string("barbox", "Settingsbar 1"));
    buttons[SETTINGS_SAVE] =
        add_button(bar, "file_save_as", lang_get_string("toolbar 1", "Save settings as ..."), SETTINGS_SAVE);
    buttons[SETTINGS_LOAD] =
        add_button(bar, "file_open", lang_get_string("toolbar 1", "Load settings file"), SETTINGS_LOAD);
    add_row(bar, "image_file", 220, "Image File", nullptr);
    add_row(bar, "docsize", 160, lang_get_string("toolbar 1", "Document size"), nullptr);
    add_row(bar, "dpi", 80, lang_get_string("toolbar 1", "DPI"), nullptr);
    for (const char *setting :
         {"dpi_mode", "colormode", "bidirectional", "rotation", "docmode", "docsize", "splitting"})
        add_tool(bar, setting);
    add_row(bar, "docoutput", 100, lang_get_string("toolbar 1", "Document output (Eject/Rewind/Hold)"),
            nullptr);

    bar = add_bar(lang_get_string("barbox", "Settingsbar 2"));
    const struct {
        const char *setting, *label, *tooltip;
    } rows[] = {
        {"bright", lang_get_string("toolbar 2", "  Brightness "), lang_get_string("toolbar 1", "Brightness")},
        {"contr", lang_get_string("toolbar 2", "  Contrast "), lang_get_string("toolbar 1", "Contrast")},
        {"despeckle", lang_get_string("toolbar 2", "Despeckle"), lang_get_string("toolbar 1", "Despeckle")},
        {"backlight", lang_get_string("toolbar 2", "  Backlight "),
         lang_get_string("toolbar 2", "Backlight")},
        {"sharpen", lang_get_string("toolbar 2", "  Sharpen "), lang_get_string("toolbar 2", "Sharpen")},
        {"gamma", lang_get_string("toolbar 2", "  Gamma "), lang_get_string("toolbar 2", "Gamma function")},
        {"descreening", lang_get_string("toolbar 2", "  Descreen "),
         lang_get_string("toolbar 2", "Descreening")},
        {"dyn_bright", lang_get_string("toolbar 2", "  DynBright "),
         lang_get_string("toolbar 2", "DynBright On/Off")},
    };
    for (const auto &[setting, label, tooltip] : rows)
        add_row(bar, setting, 70, tooltip, label);

    gtk_box_pack_start(GTK_BOX(box), bars, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(self), box, TRUE, TRUE, 0);
    gtk_widget_show_all(box);
    button_calls[SETTINGS_LOAD] = [this] {
        const widget_hold held = hold_widget(self);
        if (const auto settings = settings_file_load_browse(self))
            merge(settings->c_str());
    };
    button_calls[SETTINGS_SAVE] = [this] {
        settings_file_save_browse(self, drx_par_gen_str_ext(*par, DRX_PAR_ALL));
    };
    g_object_unref(same_height); // the bars hold it
    listen();
}

GtkWidget *clv_settings::add_bar(const char *title)
{
    GtkWidget *frame = gtk_frame_new(nullptr), *bar = gtk_toolbar_new();
    gtk_toolbar_set_style(GTK_TOOLBAR(bar), GTK_TOOLBAR_ICONS);
    gtk_size_group_add_widget(same_height, bar);
    gtk_container_add(GTK_CONTAINER(frame), bar);
    clv_barbox_append(bars, frame, title);
    return bar;
}

GtkWidget *clv_settings::add_button(GtkWidget *bar, const char *icon, const char *tooltip,
                                    clv_settings_button which)
{
    GtkToolItem *button = gtk_tool_button_new(icon_get(icon), tooltip);
    gtk_tool_item_set_tooltip_text(button, tooltip);
    gtk_toolbar_insert(GTK_TOOLBAR(bar), button, -1);
    on_signal(button, "clicked", [this, which] {
        if (const std::function<void()> call = button_calls[which]; call && par)
            call();
    });
    return GTK_WIDGET(button);
}

GtkWidget *menu_button(GtkWidget *bar)
{
    GtkWidget *found = bar;
    gtk_container_forall(
        GTK_CONTAINER(bar),
        [](GtkWidget *child, gpointer place) {
            if (GTK_IS_TOGGLE_BUTTON(child))
                *static_cast<GtkWidget **>(place) = child;
        },
        &found);
    return found;
}

// Where the window is too narrow for the whole bar, the menu at its end opens the setting in a small window.
gboolean offer_in_menu(GtkToolItem *item, const char *setting)
{
    const std::string label = settings_lang_get_short(setting, nullptr).text;
    GtkWidget *entry = gtk_menu_item_new_with_label((label + " ...").c_str());
    on_signal(entry, "activate", [item, setting, label] {
        GtkWidget *settings = gtk_widget_get_ancestor(GTK_WIDGET(item), clv_settings_get_type());
        par_popup_new(menu_button(gtk_widget_get_parent(GTK_WIDGET(item))),
                      {"ClvBarSetting", label.c_str(), (std::string("setting ") + setting).c_str()},
                      clv_settings_get(settings));
    });
    gtk_tool_item_set_proxy_menu_item(item, "setting", entry);
    return TRUE;
}

void insert_item(GtkWidget *bar, GtkToolItem *item, const char *setting)
{
    g_signal_connect(item, "create-menu-proxy", G_CALLBACK(offer_in_menu), const_cast<char *>(setting));
    gtk_toolbar_insert(GTK_TOOLBAR(bar), item, -1);
}

void clv_settings::add_tool(GtkWidget *bar, const char *setting)
{
    GtkWidget *tool = clv_par_tool_new(setting);
    insert_item(bar, GTK_TOOL_ITEM(tool), setting);
    clv_setbox_append_child(box, tool,
                            {.set = [tool](const auto &set) { clv_par_tool_set_drx_par(tool, set); }});
}

// `label` may be null.
void clv_settings::add_row(GtkWidget *bar, const char *setting, int width, const char *tooltip,
                           const char *label)
{
    GtkToolItem *item = gtk_tool_item_new();
    GtkWidget *content = gtk_hbox_new(FALSE, 0), *row = clv_set_new();
    if (label)
        gtk_box_pack_start(GTK_BOX(content), gtk_label_new(clv_str_trim(label).c_str()), FALSE, FALSE, 6);
    gtk_box_pack_start(GTK_BOX(content), row, FALSE, FALSE, 2);
    GtkWidget *middle = gtk_alignment_new(0, 0.5, 1, 0);
    gtk_container_add(GTK_CONTAINER(middle), content);
    gtk_container_add(GTK_CONTAINER(item), middle);
    clv_set_setting(row, setting);
    clv_set_set_tooltip(row, tooltip);
    clv_set_set_usize(row, width, -1);
    clv_set_set_hide_parent(row, GTK_WIDGET(item));
    insert_item(bar, item, setting);
    clv_setbox_append_child(box, row);
}

// ---- the set ----

// What the bars show is left out of the window with all settings, unless it is asked for.
void mark_shown_in_bars(drx_par &par)
{
    if (kvn_env_cfg_get_int("KvnProperties.ParameterBoxDisplayAllSettings", 0))
        return;
    for (const char *name : {"autoformat_density",
                             "autoformat_extra",
                             "autoformat_maxskew",
                             "bfc_bcorr",
                             "bfc_bottommargin",
                             "bfc_leftcenter",
                             "bfc_leftmargin",
                             "bfc_retouchpattern",
                             "bfc_retouchshadow",
                             "bfc_rightcenter",
                             "bfc_rightmargin",
                             "bfc_surfaceproperties",
                             "bfc_threshold",
                             "bfc_topmargin",
                             "bidirectional",
                             "bright",
                             "colormode",
                             "contr",
                             "descreening",
                             "despeckle",
                             "docheight",
                             "docmode",
                             "docsize",
                             "dpi",
                             "dpi_mode",
                             "dyn_bright",
                             "fileformat",
                             "gamma",
                             "jpeg_quality",
                             "preview_jpeg_quality",
                             "pdf_compr",
                             "preview_scale",
                             "rotation",
                             "sharpen",
                             "splitting",
                             "splitting_startpage",
                             "tiff_compr",
                             "backlight",
                             "docoutput",
                             "scanmode",
                             "duplex",
                             "image_x",
                             "image_y",
                             "image_w",
                             "image_h"})
        if (drx_par_entry *entry = drx_par_get_entry(par, name, DRX_PAR_ALL))
            entry->impl = true;
}

void clv_settings::hold(std::shared_ptr<drx_par> next)
{
    par = std::move(next);
    if (par)
        mark_shown_in_bars(*par);
    if (window)
        clv_parbox_top_set(window, par);
    clv_setbox_set_drx_par(box, par);
    gtk_widget_set_no_show_all(self, !par);
    gtk_widget_set_visible(self, par != nullptr);
    if (!par)
        return;
    recorded = drx_par_gen_str(*par);
    const auto held = par;
    drx_par_do_update(*held, DRX_PAR_CHECK_CHANGED);
}

int clv_settings::merge(const char *text)
{
    if (!text || !par)
        return 1;
    const auto held = par;
    drx_par_merge_par_str(*held, text);
    drx_par_do_update(*held, DRX_PAR_CHECK_CHANGED);
    return 0;
}

void clv_settings::pop()
{
    if (stack.empty())
        return;
    const std::string values = std::move(stack.back());
    stack.pop_back();
    merge(values.c_str());
}

// ---- what others ask for ----

void clv_settings::record(const std::string &values)
{
    if (!values.empty())
        kvn_script_signal_record_add("signal-script-settings-set", values.c_str());
}

void clv_settings::listen()
{
    const auto update = [this] { merge(""); }; // the user may have other rights now
    const auto set = [this](const script_signal_call &call) { merge(call.message); };
    const auto set_file = [this](const script_signal_call &call) {
        if (const auto settings = settings_file_read(call.message))
            merge(settings->c_str());
        else
            dbg_printf("INFO: Error open settings file >%s<\n", call.message ? call.message : "");
    };
    const auto values = [this] { return par ? drx_par_gen_str(*par) : ""; };
    const auto keep = [this, values] {
        if (par)
            recorded = values();
    };
    kvn_script_signal_listen(
        self, {{"signal-script-user-changed", update},
               {"signal-script-settings-set", set},
               {"signal-script-settings-file", set_file},
               {"signal-script-settings-push", [this] { clv_settings_push(self); }},
               {"signal-script-settings-pop", [this] { pop(); }},
               {"signal-script-settings-pop-all", [this] { stack.clear(); }},
               {"signal-script-settings-record", [this, values] { record(values()); }},
               {"signal-script-settings-record-save", keep},
               {"signal-script-settings-record-restore", [this] { record(recorded); }},
               {"signal-script-settings-init", [this] { hold(script_module_get_drx_par(slot)); }}});
    for (const char *signal : {"signal-script-settings-record", "signal-script-settings-record-save",
                               "signal-script-settings-record-restore"})
        kvn_script_signal_set_sensitive(nullptr, signal, kvn_script_signal_get_record());

    on_signal(self, "show", [this] {
        if (!par)
            return gtk_widget_hide(self);
        if (window)
            gtk_widget_set_sensitive(window, TRUE);
    });
    on_signal(self, "hide", [this] {
        if (window)
            gtk_widget_set_sensitive(window, FALSE);
    });
    on_signal(self, "destroy", [this] {
        par = nullptr;
        if (window)
            gtk_widget_destroy(window);
    });
}

void clv_settings::load_from_templ()
{
    const widget_hold held = hold_widget(self);
    const std::string id = par ? settings_job_templ_browse(self, templ_id, false) : "";
    if (id.empty())
        return;
    templ_id = id;
    merge(settings_job_templ_read(id).c_str());
}

void clv_settings::save_to_templ()
{
    const widget_hold held = hold_widget(self);
    const std::string id = par ? settings_job_templ_browse(self, templ_id, true) : "";
    if (!id.empty() && par && settings_job_templ_write(id, drx_par_gen_str_ext(*par, DRX_PAR_ALL)) != 0)
        clv_status_msg(self, icon_get("dlg_error"),
                       lang_get_string("settings", "The settings cannot be saved"));
}

void clv_settings::open_parbox(const char *layout)
{
    if (!par)
        return;
    open_par_box(self, window, {"ClvParBoxTop", [&] {
                                    GtkWidget *all = clv_parbox_top_new(PARBOX_LOCK);
                                    clv_top_set_size(all, 400, 640);
                                    clv_parbox_set_layout(clv_parbox_top_get_parbox(all), layout);
                                    clv_parbox_top_set(all, par);
                                    return all;
                                }});
    gtk_widget_set_sensitive(window, gtk_widget_get_visible(self));
}

void add_signals(GtkWidgetClass *klass)
{
    const auto show = +[](GtkWidget *self, gpointer on) { gtk_widget_set_sensitive(self, on != nullptr); };
    g_signal_new_class_handler("settings_show", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST,
                               G_CALLBACK(show), nullptr, nullptr, g_cclosure_marshal_VOID__POINTER,
                               G_TYPE_NONE, 1, G_TYPE_POINTER);
}

clv_settings &self_of(GtkWidget *settings) { return members<clv_settings>(settings); }

} // namespace

GType clv_settings_get_type()
{
    static const GType type = widget_class<clv_settings>("ClvSettings", GTK_TYPE_HBOX, add_signals);
    return type;
}

GtkWidget *clv_settings_new(unsigned flags)
{
    GtkWidget *settings = widget_new(clv_settings_get_type());
    for (GtkWidget *button : self_of(settings).buttons)
        if (flags & SETTINGS_NO_FILES) {
            gtk_widget_hide(button);
            gtk_widget_set_no_show_all(button, TRUE);
        }
    return settings;
}

void clv_settings_set_slot(GtkWidget *settings, int slot)
{
    self_of(settings).slot = slot;
    self_of(settings).hold(script_module_get_drx_par(slot));
}

void clv_settings_set_app(GtkWidget *settings, script_slot app)
{
    clv_settings &self = self_of(settings);
    if (std::exchange(self.has_app, true))
        return;
    clv_settings_set_slot(settings, app);
    if (app != SLOT_MAIN)
        return;
    kvn_script_signal_listen(settings,
                             {{"signal-kvn-load-template-settings", [&self] { self.load_from_templ(); }},
                              {"signal-kvn-save-template-settings", [&self] { self.save_to_templ(); }}});
}

void clv_settings_set_templ_id(GtkWidget *settings, const char *id)
{
    self_of(settings).templ_id = id ? id : "";
}

// ---- the set ----

void clv_settings_set(GtkWidget *settings, std::shared_ptr<drx_par> par)
{
    self_of(settings).hold(std::move(par));
}

std::shared_ptr<drx_par> clv_settings_get(GtkWidget *settings) { return self_of(settings).par; }

void clv_settings_refresh(GtkWidget *settings) { clv_setbox_refresh(self_of(settings).box); }

std::string clv_settings_get_par_str(GtkWidget *settings)
{
    const auto &par = self_of(settings).par;
    return par ? drx_par_gen_str(*par) : "";
}

std::string clv_settings_get_par_str_ext(GtkWidget *settings, unsigned flags)
{
    const auto &par = self_of(settings).par;
    return par ? drx_par_gen_str_ext(*par, flags) : "";
}

std::string clv_settings_get_par_str_fixed(GtkWidget *settings, unsigned fixed)
{
    const auto &par = self_of(settings).par;
    return par ? drx_par_gen_str_fixed(*par, fixed) : "";
}

int clv_settings_merge_par_str(GtkWidget *settings, const char *text)
{
    return self_of(settings).merge(text);
}

void clv_settings_push(GtkWidget *settings)
{
    if (std::string values = clv_settings_get_par_str(settings); !values.empty())
        self_of(settings).stack.push_back(std::move(values));
}

void clv_settings_pop(GtkWidget *settings) { self_of(settings).pop(); }

void clv_settings_pop_all(GtkWidget *settings) { self_of(settings).stack.clear(); }

// ---- its window and buttons ----

void clv_settings_parbox(GtkWidget *settings, const char *layout, bool open)
{
    clv_settings &self = self_of(settings);
    if (open)
        self.open_parbox(layout);
    else if (self.window)
        gtk_widget_destroy(self.window);
}

void clv_settings_set_func(GtkWidget *settings, clv_settings_button button, std::function<void()> clicked)
{
    self_of(settings).button_calls[button] = std::move(clicked);
}
