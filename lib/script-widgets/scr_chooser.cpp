/*
 * Combo boxes for choices that hold in the whole program: the template of new jobs, the scanner,
 * the view and the size of documents. A common base owns the GTK combo and the ids behind its
 * rows; the derived types fill those rows and decide what a choice does. Control goes both ways:
 * what the user picks is stored and, for the first three, then told on the signal bus, while a
 * signal from elsewhere makes the combo read the stored value again and show it. GTK reports both
 * as "changed", so a flag marks what the program itself does to the combo.
 */
#include "script-widgets/scr_chooser.h"

#include "config/share_list.h"
#include "dialog/clv_status.h"
#include "dialog/dialog_rows.h"
#include "dialog/widget_class.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "job/job_template.h"
#include "platform/gui_call.h"
#include "scanner/kvn_scanner_cfg.h"
#include "script/script_module.h"
#include "script/script_record.h"
#include "script/signal_command.h"
#include "script/signal_properties.h"
#include "script/signal_widgets.h"
#include "settings/par_binding.h"
#include "users/modes.h"
#include "view/clv_user_format.h"

#include <algorithm>

namespace
{

// The id is what gets stored or sent, the text is what the row shows. For a saved size of
// documents the id is the whole parameter string.
struct choice {
    std::string id, text;
};

class chooser
{
public:
    // Does not call update(): while this constructor runs, is_permitted() is still the one of the
    // base. A derived type with a rule of its own has update() run once it is built.
    chooser(GtkWidget *its_self, int width) : self(its_self), least(width)
    {
        gtk_box_pack_start(GTK_BOX(self), combo, TRUE, TRUE, 0);
        gtk_widget_show(combo);
        on_signal(combo, "changed", [this] {
            const int row = gtk_combo_box_get_active(GTK_COMBO_BOX(combo));
            // Without the flag, fill() and show() would count as choices of the user and be stored
            // and sent again. Row -1 means that no row is active, and it must not be used as an
            // index.
            if (is_showing || row < 0)
                return;
            gui_post([later = hold_widget(combo)] {}); // GTK goes on with it after this
            // The id is copied because choose() can send signals that lead back to fill(), which
            // replaces the rows while the id is still in use.
            choose(std::string(rows[static_cast<size_t>(row)].id));
        });
        combo_open_by_keys(combo);
        // Another user may have other rights, so sensitivity and tooltip are worked out anew.
        kvn_script_signal_follow(self, {{"signal-script-user-changed", [this] { update(); }}});
    }
    virtual ~chooser() = default;
    // Only a wish: it is remembered, and update() joins it with the user's right. With on = true
    // but no right, the combo stays insensitive until a later update() finds the right.
    void set_sensitive(bool on)
    {
        is_sensitive = on;
        update();
    }

protected:
    virtual void choose(const std::string &id) = 0;
    virtual bool is_permitted() const { return true; }
    void update()
    {
        const bool may = is_permitted();
        gtk_widget_set_sensitive(combo, is_sensitive && may);
        gtk_widget_set_tooltip_text(
            combo, may ? nullptr : lang_get_string("common", "You do not have the right to do this"));
    }

    // Replaces all rows and leaves none active, so the callers go on with show(). The ids are
    // appended in the order of the vector, which makes the row number of the combo an index into
    // it.
    void fill(std::vector<choice> all)
    {
        is_showing = true;
        rows = std::move(all);
        gtk_list_store_clear(GTK_LIST_STORE(gtk_combo_box_get_model(GTK_COMBO_BOX(combo))));
        for (const choice &row : rows)
            gtk_combo_box_append_text(GTK_COMBO_BOX(combo), row.text.c_str());
        // Measures the combo, so it has to come after the new texts are in.
        fit();
        is_showing = false;
    }
    // To the longest name, but one of a whole sentence widens only the list that opens.
    void fit()
    {
        constexpr int MORE = 180;
        GtkRequisition whole;
        // Takes back the size set last time; otherwise GTK would answer with that size instead of
        // the one the texts need.
        gtk_widget_set_size_request(combo, -1, -1);
        gtk_widget_size_request(combo, &whole);
        // With a least width of 120, a combo that needs 90 pixels gets 120, one that needs 200
        // gets 200, and one that needs 500 gets 300.
        gtk_widget_set_size_request(combo, std::clamp(whole.width, least, least + MORE), -1);
    }
    void show(const std::string &id) // not in the list: none is shown as chosen, and each can be
    {
        const auto found = std::ranges::find(rows, id, &choice::id);
        is_showing = true;
        gtk_combo_box_set_active(GTK_COMBO_BOX(combo), found == rows.end() ? -1 : int(found - rows.begin()));
        is_showing = false;
    }
    // Can be used while that signal may be sent; also while a program is recorded, which keeps the choice.
    void follow(const char *signal)
    {
        kvn_script_signal_add_widget(
            nullptr, self, nullptr, signal, UPDATE_ON, [](GtkWidget *widget, const signal_update &update) {
                // This acts on the box around the combo, update() on the combo itself. GTK takes
                // input only where both are sensitive, so neither rule can overwrite the other.
                gtk_widget_set_sensitive(widget, update.sensitive && (update.properties.states &
                                                                      kvn_script_signal_get_current_state()));
            });
    }

    GtkWidget *const self, *const combo = gtk_combo_box_new_text();
    // Row n of the combo belongs to entry n here; both are changed together in fill().
    std::vector<choice> rows;

private:
    const int least; // pixels
    // is_sensitive keeps the last wish of set_sensitive(), since the right may change long after
    // that call.
    bool is_showing = false, is_sensitive = true;
};

template <class Combo>
GtkWidget *combo_new(const char *type_name)
{
    // Each instantiation of the template has its own static, so a widget class is registered once
    // for each kind of combo.
    static const GType type = widget_class<Combo>(type_name, GTK_TYPE_HBOX);
    GtkWidget *const combo = widget_new(type);
    // Cast to the base before it becomes a void pointer: scr_chooser_set_sensitive() reads it back
    // as a chooser without knowing which combo it has.
    g_object_set_data(G_OBJECT(combo), "scr-chooser", static_cast<chooser *>(&members<Combo>(combo)));
    return combo;
}

// ---- the template of new jobs ----

constexpr char TEMPLATE[] = "ClvJob.JobTemplateId", TEMPLATE_CHANGED[] = "signal-script-templ-changed",
               SET_TEMPLATE[] = "signal-script-set-templ";

// Shared by the combo and by programs. If the login is refused, SIGNAL_GIVEN_UP is returned and
// nothing has been stored or sent.
int keep_template(const std::string &id, GtkWidget *sender)
{
    const modes_guard guard; // whoever has the right may log in for this choice
    if (!modes_check_login("ChangeTemplate"))
        return SIGNAL_GIVEN_UP;
    // Stored before the signal goes out, because the combos that follow it read the setting and
    // not the message.
    kvn_env_cfg_set_str(TEMPLATE, id.c_str());
    kvn_env_cfg_write();
    kvn_script_signal_send({.name = TEMPLATE_CHANGED, .sender = sender});
    return 0;
}

// Programs may also name it as users do.
int set_template(const script_signal_call &call)
{
    // A missing or empty message asks for the template "default".
    const std::string wanted = call.message && *call.message ? call.message : "default";
    const std::vector<job_template> all = job_template_list();
    // Ids are searched before names, so a template whose id is the wanted text wins over another
    // one that is merely named so.
    auto found = std::ranges::find(all, wanted, &job_template::id);
    if (found == all.end())
        found = std::ranges::find(all, wanted, &job_template::name);
    if (found == all.end())
        return signal_fails(("there is no template " + wanted).c_str());
    // The template already in use counts as done: no login is asked for and no signal is sent.
    return found->id == kvn_env_cfg_get_str(TEMPLATE, "default") ? 0 : keep_template(found->id, nullptr);
}

struct scr_templ_combo : chooser {
    explicit scr_templ_combo(GtkWidget *its_self) : chooser(its_self, 120)
    {
        kvn_script_signal_follow(self, {{"signal-script-templ-list-changed", [this] { list(); }},
                                        {TEMPLATE_CHANGED, [this] { show_current(); }}});
        if (!signal_hook_hears(SET_TEMPLATE)) // once for all of these combos: it may ask for a login
            kvn_script_signal_follow(nullptr, {{SET_TEMPLATE, set_template}});
        list();
        update();
        follow(TEMPLATE_CHANGED);
    }
    // Only templates marked for quick selection get a row. If the current one is not among them,
    // the combo shows none as chosen.
    void list()
    {
        std::vector<choice> all;
        for (const job_template &one : job_template_list())
            if (one.quick_select)
                all.push_back({one.id, one.name});
        // Brings the default to the top and leaves the others in their order: a, default, b
        // becomes default, a, b.
        std::ranges::stable_partition(all, [](const choice &row) { return row.id == "default"; });
        fill(std::move(all));
        show_current();
    }
    void show_current() { show(kvn_env_cfg_get_str(TEMPLATE, "default")); }
    void choose(const std::string &id) override
    {
        // The choice is kept directly and not by sending this signal, so it is recorded here as
        // the command that set_template() carries out.
        kvn_script_signal_record_add(SET_TEMPLATE, id.c_str());
        keep_template(id, self);
        // The combo already shows the new row. If the login was refused, this sets it back to the
        // template still in use.
        show_current();
    }
    bool is_permitted() const override { return modes_may_send(SET_TEMPLATE); }
};

// ---- the scanner ----

constexpr char SCANNER_CHANGED[] = "signal-script-scanner-changed";

struct scr_scanner_combo : chooser {
    explicit scr_scanner_combo(GtkWidget *its_self) : chooser(its_self, 180)
    {
        kvn_script_signal_follow(self, {{"signal-script-scanner-list-changed", [this] { list(); }},
                                        {SCANNER_CHANGED, [this] { show(kvn_scanner_cfg_get_chosen()); }}});
        list();
        update();
        follow(SCANNER_CHANGED);
    }
    void list()
    {
        std::vector<choice> all;
        for (const kvn_scanner_cfg &one : kvn_scanner_cfg_read_quick_list(nullptr))
            all.push_back({one.id, one.name});
        fill(std::move(all));
        show(kvn_scanner_cfg_get_last());
    }
    void choose(const std::string &id) override
    {
        // While the signal is refused, nothing is chosen, recorded or sent: the combo goes back to
        // the scanner in use and the status tells the reason.
        if (const std::string why = kvn_script_signal_refusal(SCANNER_CHANGED); !why.empty()) {
            show(kvn_scanner_cfg_get_chosen()); // which the next page comes from
            clv_status_put(nullptr, why.c_str(), CLV_STATUS_TELL_INFO);
            return;
        }
        // Has to come before the signal, whose followers ask for the chosen scanner.
        kvn_scanner_cfg_choose(id);
        kvn_script_signal_record_add(SCANNER_CHANGED, id.c_str());
        kvn_script_signal_send({.name = SCANNER_CHANGED, .message = "connect=yes", .sender = self});
    }
    bool is_permitted() const override { return modes_may_send("signal-kvn-scanner-select"); }
};

// ---- the view ----

constexpr char LOAD_VIEW[] = "signal-kvn-load-user-view";

struct scr_view_combo : chooser {
    explicit scr_view_combo(GtkWidget *its_self) : chooser(its_self, 180)
    {
        kvn_script_signal_follow(self, {{LOAD_VIEW, [this] { show(kvn_env_get_view()); }}});
        std::vector<choice> all;
        // The views are read once, when the combo is built. The signal changes only which of them
        // is shown; one that is not in the list shows as none.
        for (const share_entry &one : share_list(KVN_ENV.view))
            all.push_back({one.id, one.name});
        fill(std::move(all));
        show(kvn_env_get_view());
        follow(LOAD_VIEW);
    }
    void choose(const std::string &id) override
    {
        // Set first: the combos that hear the signal read the view from here.
        kvn_env_set_view(id.c_str());
        kvn_script_signal_send({.name = LOAD_VIEW, .sender = self});
    }
};

// ---- sizes of documents ----

constexpr char SELECT_FORMAT[] = "SelectUserFormat", ADD_FORMAT[] = "AddUserFormat";

// Above the saved sizes stand two fixed rows, which are commands and not sizes. The constructor
// fills nothing, as it does not know the slot yet; set_slot() does it.
struct scr_user_format_combo : chooser {
    explicit scr_user_format_combo(GtkWidget *its_self) : chooser(its_self, 120)
    {
        kvn_script_signal_follow(self, {{"signal-kvn-job-changed", [this] { list(); }},
                                        {"signal-script-user-format-list-changed", [this] { list(); }},
                                        {"signal-script-settings-init", [this] { set_slot(slot); }}});
        // The binding calls show_current(), which touches the combo, so it lets go of the
        // parameters when the widget is destroyed.
        on_signal(self, "destroy", [this] { binding.hold(nullptr); });
    }
    void set_slot(int its_slot)
    {
        slot = its_slot;
        // Must come before list(), which reads the parameters through the binding, as
        // is_permitted() does.
        binding.hold(script_module_get_drx_par(slot));
        list();
    }
    void list()
    {
        std::vector<choice> all;
        // Without parameters or an open job the list stays empty, even without the two fixed rows.
        if (const auto &par = binding.par(); par && !script_module_get_job_capture_path().empty()) {
            all = {{SELECT_FORMAT, lang_get_string("settings", "Select User Format")},
                   {ADD_FORMAT, lang_get_string("settings", "Add User Format")}};
            const named_texts saved = clv_user_format_saved(*par);
            // A saved format that cannot be loaded or is empty gets no row, since choosing it
            // would set nothing.
            for (const std::string &name : named_text_names(saved))
                if (const auto format = named_text_load(saved, name.c_str()); format && !format->empty())
                    all.push_back({*format, name});
        }
        fill(std::move(all));
        update();
        show_current();
    }
    // The one that the scanner is set to now.
    void show_current()
    {
        // A row fits if every parameter in its text has the same value at the scanner; one that
        // differs or is missing rules it out. Texts without a colon, such as the two fixed rows,
        // are not compared, because all_of() holds for an empty list.
        const auto is_set = [this](const choice &row) {
            return row.id.find(':') != std::string::npos &&
                   std::ranges::all_of(drx_gen_par_list_from_str(row.id.c_str()), [&](const auto &pair) {
                       const drx_par_entry *entry = drx_par_get_entry(*binding.par(), pair.name);
                       return entry && clv_str_same(entry->value, pair.value);
                   });
        };
        const auto found = std::ranges::find_if(rows, is_set);
        // The first row that fits is shown. If none does, the combo stands on "Select User
        // Format".
        show(found == rows.end() ? SELECT_FORMAT : found->id);
    }
    void choose(const std::string &id) override
    {
        // This row opens the settings and is no size, so the combo first goes back to the size in
        // use. Picking "Select User Format" does nothing.
        if (id == ADD_FORMAT) {
            show_current();
            kvn_script_signal_send("signal-kvn-settings-user-format");
        } else if (id != SELECT_FORMAT) {
            binding.write([&](drx_par &par) { drx_par_merge_par_str(par, id.c_str()); });
        }
    }
    // Here the scanner decides, not the user's rights: its "docsize" must offer the value "user".
    // Without parameters or without that entry the answer is no.
    bool is_permitted() const override
    {
        const drx_par_entry *size = binding.par() ? drx_par_get_entry(*binding.par(), "docsize") : nullptr;
        return size &&
               std::ranges::find(size->enum_list, "user", &drx_par_enum_entry::text) != size->enum_list.end();
    }

    int slot = SLOT_MAIN;
    par_binding binding{[this] { show_current(); }};
};

} // namespace

GtkWidget *scr_templ_combo_new() { return combo_new<scr_templ_combo>("ScrTemplCombo"); }
GtkWidget *scr_scanner_combo_new() { return combo_new<scr_scanner_combo>("ScrScannerCombo"); }
GtkWidget *scr_view_combo_new() { return combo_new<scr_view_combo>("ScrViewCombo"); }

// The widget class builds the combo from the widget alone, so the slot is handed over afterwards.
// Until then the combo has no rows.
GtkWidget *scr_user_format_combo_new(int slot)
{
    GtkWidget *const combo = combo_new<scr_user_format_combo>("ScrUserFormatCombo");
    members<scr_user_format_combo>(combo).set_slot(slot);
    return combo;
}

// Takes only a combo made by one of the functions above, for it relies on the pointer that
// combo_new() stored with the widget.
void scr_chooser_set_sensitive(GtkWidget *combo, bool on)
{
    static_cast<chooser *>(g_object_get_data(G_OBJECT(combo), "scr-chooser"))->set_sensitive(on);
}
