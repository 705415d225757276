#include "control-bars/clv_ctrl.h"

#include "control-bars/ctrl_bar.h"
#include "foundation/lang.h"
#include "script-widgets/scr_button.h"
#include "script-widgets/scr_chooser.h"
#include "script/script_module.h"
#include "script/signal_command.h"
#include "settings/clv_set.h"
#include "settings/par_binding.h"

namespace
{

bool is_pad(int app) { return app == CTRL_APP_PAD || app == CTRL_APP_PAD_ALONE; }

// ---- to scan ----

struct clv_scan_ctrl {
    explicit clv_scan_ctrl(GtkWidget *self)
        : duplex("duplex", lang_get_string("toolbar 0", "Duplex scan on/off"), 44),
          mode("scanmode", lang_get_string("toolbar 0", "Scanmodes"), 120),
          bar(self,
              {{"save_to_file", "signal-kvn-batch-scan", lang_dummy("", "toolbar 0", "Batch scan"),
                SCAN_CTRL_BATCH, false, nullptr, "remote-kvn-batch-scan"},
               {"save_one_to_file", "signal-kvn-single-scan", lang_dummy("", "toolbar 0", "Single scan"),
                SCAN_CTRL_SINGLE, false, nullptr, "remote-kvn-single-scan"},
               {"scan_stop", "signal-kvn-scan-stop", lang_dummy("", "toolbar 0", "Scan stop"),
                SCAN_CTRL_SCAN_STOP, false, nullptr, "remote-kvn-scan-stop"},
               {nullptr},
               {"rescan", "signal-kvn-toggle-rescan", lang_dummy("", "toolbar 0", "Rescan"), SCAN_CTRL_RESCAN,
                true},
               {.icon = "duplex", .widget = duplex.box},
               {.icon = "scanmode", .flag = SCAN_CTRL_MODE, .widget = mode.box},
               {nullptr},
               {"stop", "signal-stop", lang_dummy("", "toolbar 0", "Stop immediately"), SCAN_CTRL_STOP},
               {"quickscan", "signal-kvn-quickscan", lang_dummy("", "toolbar 0", "QuickScan"),
                SCAN_CTRL_QUICK_SCAN, false, nullptr, "remote-kvn-quickscan"},
               {"scan_tool", "signal-kvn-scantool", lang_dummy("", "toolbar 0", "ScanTool"),
                SCAN_CTRL_SCAN_TOOL, false, nullptr, "remote-kvn-scantool"},
               {nullptr},
               {"switch-to-kvn", "signal-kvn-show-kvn", lang_dummy("", "toolbar 0", "Switch to KVN"),
                SCAN_CTRL_SHOW_KVN}})
    {
        clv_set_set_icon(duplex.set, "duplex");
        set_par(nullptr);
        kvn_script_signal_follow(
            self, {{"signal-script-settings-init", [this] { set_par(script_module_get_drx_par(slot)); }}});
        on_signal(self, "destroy", [this] { binding.hold(nullptr); });
    }
    void set_par(const std::shared_ptr<drx_par> &par)
    {
        binding.hold(par);
        for (GtkWidget *row : {duplex.set, mode.set}) {
            clv_set_drx_par(row, par);
            clv_set_refresh(row);
        }
        show_rescan();
    }
    void show_rescan()
    {
        const unsigned sets = binding.par() ? binding.par()->active_mode : DRX_PAR_SCAN;
        scr_binding_set_active(bar.widget("rescan"), (sets & DRX_PAR_DEBUG) == DRX_PAR_IMAGE);
    }

    const ctrl_set duplex, mode;
    ctrl_bar bar;
    int slot = SLOT_MAIN;
    par_binding binding{[this] { show_rescan(); }};
};

// ---- for the images ----

struct clv_img_ctrl {
    explicit clv_img_ctrl(GtkWidget *self)
        : bar(self, {{"insert_file", "signal-img-mng-toggle-insert-mode",
                      lang_dummy("", "toolbar 0", "Insert mode"), IMG_CTRL_INSERT, true},
                     {"replace", "signal-img-mng-toggle-replace-mode",
                      lang_dummy("", "toolbar 0", "Replace mode"), IMG_CTRL_REPLACE, true},
                     {nullptr},
                     {"delete_file", "signal-img-mng-delete-image",
                      lang_dummy("", "toolbar 0", "Delete image"), IMG_CTRL_DELETE},
                     {"insert_deleted_file", "signal-img-mng-insert-deleted",
                      lang_dummy("", "toolbar 0", "Insert last deleted image"), IMG_CTRL_INSERT_DELETED},
                     {nullptr},
                     {"file_save", "signal-img-mng-save", lang_dummy("", "toolbar 0", "Save selected image"),
                      IMG_CTRL_SAVE},
                     {"window_count", "signal-img-mng-window-count",
                      lang_dummy("", "toolbar 0", "Change window count"), IMG_CTRL_WINDOW_COUNT},
                     {"external-image-viewer", "signal-img-mng-external-viewer",
                      lang_dummy("", "toolbar 0", "External image viewer"), 0, false, nullptr,
                      "remote-img-mng-external-viewer"}})
    {
    }
    ctrl_bar bar;
};

// ---- for the program ----

struct clv_kvn_ctrl {
    explicit clv_kvn_ctrl(GtkWidget *self)
        : templates(scr_templ_combo_new()),
          bar(self,
              {{"create_job", "signal-kvn-job-create", lang_dummy("", "toolbar 0", "Job dialog"),
                KVN_CTRL_JOB, false, "EnableJobWidget"},
               {"job-select", "signal-kvn-job-select", lang_dummy("", "toolbar 0", "Open job"),
                KVN_CTRL_JOB_SELECT},
               {"job-create-quick", "signal-kvn-job-create-quick",
                lang_dummy("", "toolbar 0", "Create job with current template"), KVN_CTRL_QUICK_JOB},
               {.icon = "templates", .flag = KVN_CTRL_QUICK_JOB, .widget = templates_place},
               {nullptr},
               {"job-create-template", "signal-kvn-job-create-template",
                lang_dummy("", "toolbar 0", "Create job template"), KVN_CTRL_TEMPLATE},
               {nullptr},
               {"scanner_settings", "signal-kvn-settings", lang_dummy("", "toolbar 0", "Scan settings"),
                KVN_CTRL_SETTINGS, false, "EnableParameterBox"},
               {nullptr},
               {"finalize", "signal-kvn-finalize", lang_dummy("", "toolbar 0", "Finalize job"),
                KVN_CTRL_FINALIZE, false, "Finalize"},
               {nullptr},
               {"hotkey", "signal-hotkey-edit", lang_dummy("", "toolbar 0", "Edit hotkey file"),
                KVN_CTRL_HOTKEY},
               {"info", "signal-kvn-about", lang_dummy("", "toolbar 0", "Info")},
               {"questionmark", "signal-kvn-help", lang_dummy("", "toolbar 0", "Help"), KVN_CTRL_HELP},
               {nullptr},
               {"exit", "signal-kvn-exit", lang_dummy("", "toolbar 0", "Exit program"), KVN_CTRL_EXIT}},
              true)
    {
        gtk_box_pack_start(GTK_BOX(templates_place), templates, FALSE, FALSE, 0);
        gtk_widget_show(templates);
        gtk_widget_set_size_request(templates, 180, -1);
        gtk_widget_set_tooltip_text(
            templates, lang_get_string("toolbar 0", "Select job template. (Quick Select Combo)"));
    }
    void set_app(int app)
    {
        const bool is_alone = app == CTRL_APP_PAD_ALONE;
        bar.bind("exit", is_pad(app) ? "signal-pad-exit" : "signal-kvn-exit");
        bar.bind("scanner_settings", is_alone ? "signal-pad-settings" : "signal-kvn-settings");
        bar.bind("questionmark", is_alone ? "signal-pad-help" : "signal-kvn-help");
        bar.bind("info", is_alone ? "signal-pad-about" : "signal-kvn-about");
        bar.bind("create_job", is_alone ? "signal-pad-setup" : "signal-kvn-job-create");
        scr_button_set_icon(bar.widget("create_job"), is_alone ? "tool" : "create_job");
        gtk_widget_set_tooltip_text(bar.widget("create_job"),
                                    is_alone ? lang_get_string("kvn-menu", "Session Dialog")
                                             : lang_get_string("toolbar 0", "Job dialog"));
        bar.set_always(app == CTRL_APP_PAD ? unsigned{KVN_CTRL_QUICK_JOB} : 0); // alone it has no jobs
    }
    GtkWidget *const templates, *const templates_place = gtk_hbox_new(FALSE, 0); // it shows itself
    ctrl_bar bar;
};

// ---- all of them ----

struct clv_ctrl {
    explicit clv_ctrl(GtkWidget *self)
    {
        for (GtkWidget *bar : bars)
            gtk_box_pack_start(GTK_BOX(self), bar, bar == bars[2], TRUE, 0);
        on_signal(self, "show", [this] { show(); });
        show();
    }
    void show()
    {
        for (size_t i = 0; i < std::size(bars); ++i)
            gtk_widget_set_visible(bars[i], is_visible[i]);
    }
    GtkWidget *const bars[3] = {clv_scan_ctrl_new(0x3f), clv_img_ctrl_new(0x5f), clv_kvn_ctrl_new(0x71f)};
    bool is_visible[3] = {false, false, true};
};

template <class Bar>
GtkWidget *bar_new(GType type, unsigned flags)
{
    GtkWidget *const bar = widget_new(type);
    members<Bar>(bar).bar.set_flags(true, flags);
    return bar;
}

} // namespace

GType clv_scan_ctrl_get_type()
{
    static const GType type = widget_class<clv_scan_ctrl>("ClvScanCtrl", GTK_TYPE_FRAME);
    return type;
}
GtkWidget *clv_scan_ctrl_new(unsigned flags)
{
    return bar_new<clv_scan_ctrl>(clv_scan_ctrl_get_type(), flags);
}
void clv_scan_ctrl_set_flags(GtkWidget *bar, bool on, unsigned bits)
{
    members<clv_scan_ctrl>(bar).bar.set_flags(on, bits);
}
void clv_scan_ctrl_set_scan_active(GtkWidget *bar, bool on)
{
    for (const char *const setting : {"duplex", "scanmode"})
        gtk_widget_set_sensitive(members<clv_scan_ctrl>(bar).bar.widget(setting), !on);
}
void clv_scan_ctrl_set_app(GtkWidget *bar, int app)
{
    auto &self = members<clv_scan_ctrl>(bar);
    self.slot = is_pad(app) ? SLOT_QUICK_SCAN : SLOT_MAIN;
    self.bar.bind("save_to_file", is_pad(app) ? "signal-pad-batch-scan" : "signal-kvn-batch-scan");
    self.bar.bind("save_one_to_file", is_pad(app) ? "signal-pad-single-scan" : "signal-kvn-single-scan");
    self.bar.bind("rescan", is_pad(app) ? "signal-pad-toggle-rescan" : "signal-kvn-toggle-rescan");
}

GType clv_img_ctrl_get_type()
{
    static const GType type = widget_class<clv_img_ctrl>("ClvImgCtrl", GTK_TYPE_FRAME);
    return type;
}
GtkWidget *clv_img_ctrl_new(unsigned flags) { return bar_new<clv_img_ctrl>(clv_img_ctrl_get_type(), flags); }
void clv_img_ctrl_set_flags(GtkWidget *bar, bool on, unsigned bits)
{
    members<clv_img_ctrl>(bar).bar.set_flags(on, bits);
}

GType clv_kvn_ctrl_get_type()
{
    static const GType type = widget_class<clv_kvn_ctrl>("ClvKvnCtrl", GTK_TYPE_FRAME);
    return type;
}
GtkWidget *clv_kvn_ctrl_new(unsigned flags) { return bar_new<clv_kvn_ctrl>(clv_kvn_ctrl_get_type(), flags); }
void clv_kvn_ctrl_set_flags(GtkWidget *bar, bool on, unsigned bits)
{
    members<clv_kvn_ctrl>(bar).bar.set_flags(on, bits);
}
void clv_kvn_ctrl_set_app(GtkWidget *bar, int app) { members<clv_kvn_ctrl>(bar).set_app(app); }

GType clv_ctrl_get_type()
{
    static const GType type = widget_class<clv_ctrl>("ClvCtrl", GTK_TYPE_HBOX);
    return type;
}
GtkWidget *clv_ctrl_new() { return widget_new(clv_ctrl_get_type()); }

void clv_ctrl_set_flags(GtkWidget *ctrl, int bar, bool on, unsigned bits)
{
    const auto &bars = members<clv_ctrl>(ctrl).bars;
    switch (bar) {
    case CTRL_SCAN: return clv_scan_ctrl_set_flags(bars[0], on, bits);
    case CTRL_IMG: return clv_img_ctrl_set_flags(bars[1], on, bits);
    case CTRL_KVN: return clv_kvn_ctrl_set_flags(bars[2], on, bits);
    }
}

void clv_ctrl_set_ctrl_visible(GtkWidget *ctrl, int bar, bool visible)
{
    if (bar < CTRL_SCAN || bar > CTRL_KVN)
        return;
    auto &self = members<clv_ctrl>(ctrl);
    self.is_visible[bar - CTRL_SCAN] = visible;
    self.show();
}

void clv_ctrl_set_scan_active(GtkWidget *ctrl, bool on)
{
    clv_scan_ctrl_set_scan_active(members<clv_ctrl>(ctrl).bars[0], on);
}

void clv_ctrl_set_app(GtkWidget *ctrl, int app)
{
    const auto &bars = members<clv_ctrl>(ctrl).bars;
    clv_scan_ctrl_set_app(bars[0], app);
    clv_kvn_ctrl_set_app(bars[2], app);
}
