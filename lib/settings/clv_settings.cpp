/*
 * Holds the set of settings for a scanning window and keeps the bars, the window with all settings
 * and the script signals in step with it. The set itself is kept by the box of the bars, and a new
 * one comes in through hold(), which hands it to everything that shows it. Value strings from
 * files, scripts and the stack go through merge(), which changes the present set and never
 * replaces it. Without a set the bar is hidden, strings read as empty and merging fails.
 */
#include "settings/clv_settings.h"

#include "config/kvn_env.h"
#include "dialog/clv_status.h"
#include "dialog/clv_top.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/min_lex.h"
#include "parameters/drx_par_update.h"
#include "script/script_module.h"
#include "script/script_record.h"
#include "script/signal_command.h"
#include "script/signal_widgets.h"
#include "settings/clv_parbox_top.h"
#include "settings/clv_setbox.h"
#include "settings/open_par_box.h"
#include "settings/saved_settings.h"
#include "settings/settings_bars.h"
#include "settings/settings_browser.h"

#include <map>
#include <utility>

namespace
{

struct clv_settings {
    explicit clv_settings(GtkWidget *self);
    void listen();

    const std::shared_ptr<drx_par> &par() const { return clv_setbox_get_drx_par(bars.box); } // null: none
    std::string to_store() const { return par() ? drx_par_gen_str_ext(*par(), DRX_PAR_FLAG_STANDARD) : ""; }
    void hold(std::shared_ptr<drx_par> next);
    void update();
    int merge(const char *text, const char *who);
    void pop();
    void record(const std::string &values);
    void open_parbox(const char *layout, bool takes_keys);

    GtkWidget *self;
    const settings_bars bars = settings_bars_new();
    GtkWidget *window = nullptr; // with all settings; null: it is not open

    // Indexed by clv_settings_button. An empty function leaves its button without effect.
    std::function<void()> button_calls[2]; // clv_settings_button
    // Value strings, not sets: what was pushed with one set can be merged into another. The last
    // one pushed is popped first.
    std::vector<std::string> stack;
    std::string recorded; // the values that a recording can go back to; empty: none
    int slot = SLOT_MAIN;
    std::string templ_id;
};

clv_settings::clv_settings(GtkWidget *self_) : self(self_)
{
    gtk_box_pack_start(GTK_BOX(self), bars.box, TRUE, TRUE, 0);
    // These defaults stay in force until clv_settings_set_func puts another call in their place.
    button_calls[SETTINGS_LOAD] = [this] {
        if (const auto set = settings_file_load_browse(self))
            merge(set->settings.c_str(), "a file");
    };
    button_calls[SETTINGS_SAVE] = [this] {
        // A file gets the settings under DRX_PAR_ALL, whereas the stack and recordings use the
        // standard ones of to_store().
        settings_file_save_browse(self, {.settings = clv_settings_get_par_str_ext(self, DRX_PAR_ALL)});
    };
    for (const auto &[button, which] : {std::pair(bars.load, SETTINGS_LOAD), {bars.save, SETTINGS_SAVE}})
        on_signal(button, "clicked", [this, which] {
            // The call is looked up at the click, so a replaced one counts at once. It is copied
            // too, because it may itself replace the entry that it was started from.
            if (const std::function<void()> call = button_calls[which]; call && par())
                call();
        });
    listen();
}

// ---- the set ----

// What the bars show is left out of the window with all settings, unless it is asked for.
void mark_shown_in_bars(drx_par &par)
{
    // Any value but 0 leaves the entries as they are.
    if (kvn_env_cfg_get_int("KvnProperties.ParameterBoxDisplayAllSettings", 0))
        return;
    constexpr char SHOWN[] =
        "autoformat_density autoformat_extra autoformat_maxskew bfc_bcorr bfc_bottommargin bfc_leftcenter "
        "bfc_leftmargin bfc_retouchpattern bfc_retouchshadow bfc_rightcenter bfc_rightmargin "
        "bfc_surfaceproperties bfc_threshold bfc_topmargin bidirectional bright colormode contr descreening "
        "despeckle docheight docmode docsize dpi dpi_mode dyn_bright fileformat gamma jpeg_quality "
        "preview_jpeg_quality pdf_compr preview_scale rotation sharpen splitting splitting_startpage "
        "tiff_compr backlight docoutput image_x image_y image_w image_h";
    // Names that this set doesn't have are passed over, as scanners differ in their settings.
    for (const std::string &name : min_lex_split_str_by_sep(SHOWN, ' '))
        if (drx_par_entry *entry = drx_par_get_entry(par, name, DRX_PAR_ALL))
            entry->impl = true;
}

void clv_settings::hold(std::shared_ptr<drx_par> next)
{
    // The marks have to be there before the window and the bars get the set.
    if (next)
        mark_shown_in_bars(*next);
    if (window)
        clv_parbox_top_set(window, next);
    clv_setbox_set_drx_par(bars.box, next);
    // Otherwise a gtk_widget_show_all() on a parent would try to show the bar without a set.
    gtk_widget_set_no_show_all(self, !next);
    gtk_widget_set_visible(self, next != nullptr);
    // to_store() reads the set from the box, so this has to follow clv_setbox_set_drx_par(). When
    // the set is taken away, the earlier values stay recorded.
    if (next)
        recorded = to_store();
    update();
}

void clv_settings::update()
{
    // A pointer of its own keeps the set alive if the update leads to another one being held.
    if (const std::shared_ptr<drx_par> held = par())
        drx_par_do_update(*held, DRX_PAR_CHECK_CHANGED);
}

int clv_settings::merge(const char *text, const char *who)
{
    // 1 means that there was no text or no set. 0 says only that the text was handed over, not
    // that each value was accepted; not_taken() finds that out.
    const std::shared_ptr<drx_par> held = par();
    if (!text || !held)
        return 1;
    drx_par_change(*held, text, who);
    return 0;
}

// Rules and limits may have had other values in mind. Who scans a thousand pages by a script wants to know.
static std::string not_taken(const drx_par &par, const char *text)
{
    // The last value of a name wins: of "dpi:300+dpi:600" only 600 is compared, since the 300 was
    // meant to be overwritten.
    std::map<std::string, std::string> last; // a text may change a setting that it has itself
    for (drx_par_list_entry asked; drx_par_str_get_next(text, asked);)
        last[asked.name] = asked.value;
    std::string all;
    for (const auto &[name, value] : last) {
        // Values agree if their texts do or, when the one asked for begins with a digit, if their
        // numbers do: 300.0 asked and 300 held is no difference. A value such as -5 begins with no
        // digit and needs the same text.
        const drx_par_entry *const entry = drx_par_get_entry(par, name, DRX_PAR_ALL);
        if (!entry)
            all += ", there is no " + name;
        else if (!clv_str_same(entry->value, value) &&
                 !(isdigit(static_cast<unsigned char>(value[0])) &&
                   clv_atof(entry->value.c_str()) == clv_atof(value.c_str())))
            all += ", " + name + " is " + entry->value;
    }
    // Each part brings its own leading comma, so the result reads "not all settings were taken,
    // dpi is 300".
    return all.empty() ? "" : "not all settings were taken" + all;
}

void clv_settings::pop()
{
    if (stack.empty())
        return;
    // Taken off the stack before merging, as the merge may run code that pushes or pops. The
    // values go into the set held now, and settings that the text doesn't name stay as they are.
    const std::string values = std::move(stack.back());
    stack.pop_back();
    merge(values.c_str(), "settings-pop");
}

// ---- what others ask for ----

void clv_settings::record(const std::string &values)
{
    // Changes no setting here: it adds a command to the recording that will set these values when
    // the script is played.
    if (!values.empty())
        kvn_script_signal_record_add("signal-script-settings-set", values.c_str());
}

void clv_settings::listen()
{
    const auto set = [this](const script_signal_call &call) {
        if (!call.message)
            return signal_fails("its message has settings: dpi:300+duplex:on");
        if (merge(call.message, "settings-set") != 0)
            return signal_fails("there is no scanner whose settings these could be");
        // Has to come after the merge, when the entries hold what rules and limits have made of
        // the values. A script thus gets a failure although the other settings have been changed.
        const std::string why = not_taken(*par(), call.message);
        return why.empty() ? 0 : signal_fails(why.c_str());
    };
    const auto set_file = [this](const script_signal_call &call) {
        std::string file; // the message is its path, or names it
        call.read({msg_request::str("file", file, call.message ? call.message : "")});
        // Unlike the settings-set signal, this one doesn't report values that came out
        // differently.
        if (const auto read = settings_file_read(file.c_str()))
            return merge(read->settings.c_str(), "settings-file");
        clv_status_put(nullptr,
                       clv_strdup_printf(lang_get_string_fmt("settings", "The settings cannot be read: %s"),
                                         file.c_str())
                           .c_str(),
                       CLV_STATUS_DISPLAY | CLV_STATUS_ERROR);
        return 1;
    };
    // Without a set the values kept earlier remain.
    const auto keep = [this] {
        if (par())
            recorded = to_store();
    };
    // The handler of settings-init reads the slot when the signal comes, so a changed slot needs
    // no new connection.
    kvn_script_signal_follow(
        self, {{"signal-script-user-changed", [this] { update(); }}, // who may have other rights
               {"signal-script-settings-set", set},
               {"signal-script-settings-file", set_file},
               {"signal-script-settings-push", [this] { clv_settings_push(self); }},
               {"signal-script-settings-pop", [this] { pop(); }},
               {"signal-script-settings-pop-all", [this] { stack.clear(); }},
               {"signal-script-settings-record", [this] { record(to_store()); }},
               {"signal-script-settings-record-save", keep},
               {"signal-script-settings-record-restore", [this] { record(recorded); }},
               {"signal-script-settings-init", [this] { hold(script_module_get_drx_par(slot)); }}});
    // These three make sense only during a recording, so they start out as usable or not by
    // whether one is running now.
    for (const char *signal : {"signal-script-settings-record", "signal-script-settings-record-save",
                               "signal-script-settings-record-restore"})
        kvn_script_signal_set_sensitive(nullptr, signal, kvn_script_signal_get_record());

    // Whoever shows the bar directly gets it hidden again while there is no set. Otherwise the
    // open window becomes usable along with the bar, and the hide handler does the reverse.
    on_signal(self, "show", [this] {
        if (!par())
            return gtk_widget_hide(self);
        if (window)
            gtk_widget_set_sensitive(window, TRUE);
    });
    on_signal(self, "hide", [this] {
        if (window)
            gtk_widget_set_sensitive(window, FALSE);
    });
    on_signal(self, "destroy", [this] {
        if (window)
            gtk_widget_destroy(window);
    });
}

void clv_settings::open_parbox(const char *layout, bool takes_keys)
{
    // An open window is left alone when the request comes by itself; only one that takes the keys
    // goes on to open_par_box().
    if (!par() || (window && !takes_keys))
        return;
    open_par_box(self, window, {"ClvParBoxTop", [&] {
                                    GtkWidget *all = clv_parbox_top_new(PARBOX_LOCK);
                                    clv_top_set_size(all, 400, 640);
                                    clv_parbox_set_layout(clv_parbox_top_get_parbox(all), layout);
                                    clv_parbox_top_set(all, par());
                                    // A window that comes by itself must not draw the keyboard
                                    // focus away from where the user is typing.
                                    gtk_window_set_focus_on_map(GTK_WINDOW(all), takes_keys);
                                    return all;
                                }});
    // The show and hide handlers act only when the bar's state changes, so a window opened while
    // the bar is hidden needs its state set here.
    gtk_widget_set_sensitive(window, gtk_widget_get_visible(self));
}

clv_settings &self_of(GtkWidget *settings) { return members<clv_settings>(settings); }

} // namespace

GType clv_settings_get_type()
{
    static const GType type = widget_class<clv_settings>("ClvSettings", GTK_TYPE_HBOX);
    return type;
}

GtkWidget *clv_settings_new(unsigned flags)
{
    GtkWidget *settings = widget_new(clv_settings_get_type());
    for (GtkWidget *button : {self_of(settings).bars.save, self_of(settings).bars.load})
        if (flags & SETTINGS_NO_FILES) {
            gtk_widget_hide(button);
            // Hiding alone wouldn't last: a later gtk_widget_show_all() by the caller would bring
            // the buttons back.
            gtk_widget_set_no_show_all(button, TRUE);
        }
    return settings;
}

void clv_settings_set_slot(GtkWidget *settings, int slot)
{
    // Stored as well as used, because each settings-init signal fetches the set of this slot
    // again.
    self_of(settings).slot = slot;
    self_of(settings).hold(script_module_get_drx_par(slot));
}

void clv_settings_set_templ_id(GtkWidget *settings, const char *id)
{
    self_of(settings).templ_id = id ? id : "";
}

std::string clv_settings_get_templ_id(GtkWidget *settings) { return self_of(settings).templ_id; }

// ---- the set ----

void clv_settings_set(GtkWidget *settings, std::shared_ptr<drx_par> par)
{
    // This leaves the slot alone, so the next settings-init signal puts the slot's set back in
    // place of this one.
    self_of(settings).hold(std::move(par));
}

std::shared_ptr<drx_par> clv_settings_get(GtkWidget *settings) { return self_of(settings).par(); }

void clv_settings_refresh(GtkWidget *settings) { clv_setbox_refresh(self_of(settings).bars.box); }

std::string clv_settings_get_par_str(GtkWidget *settings)
{
    const auto &par = self_of(settings).par();
    return par ? drx_par_gen_str(*par) : "";
}

std::string clv_settings_get_par_str_ext(GtkWidget *settings, unsigned flags)
{
    const auto &par = self_of(settings).par();
    return par ? drx_par_gen_str_ext(*par, flags) : "";
}

std::string clv_settings_get_par_str_fixed(GtkWidget *settings, unsigned fixed)
{
    const auto &par = self_of(settings).par();
    return par ? drx_par_gen_str_fixed(*par, fixed) : "";
}

int clv_settings_merge_par_str(GtkWidget *settings, const char *text, const char *who)
{
    return self_of(settings).merge(text, who);
}

void clv_settings_push(GtkWidget *settings)
{
    // Without a set the string is empty, and the stack stays as it is.
    if (std::string values = self_of(settings).to_store(); !values.empty())
        self_of(settings).stack.push_back(std::move(values));
}

// ---- its window and buttons ----

void clv_settings_parbox(GtkWidget *settings, const char *layout, bool open, bool takes_keys)
{
    clv_settings &self = self_of(settings);
    if (open)
        self.open_parbox(layout, takes_keys);
    else if (self.window)
        gtk_widget_destroy(self.window);
}

void clv_settings_set_func(GtkWidget *settings, clv_settings_button button, std::function<void()> clicked)
{
    // An empty function turns the button off; it doesn't bring the file dialog back.
    self_of(settings).button_calls[button] = std::move(clicked);
}
