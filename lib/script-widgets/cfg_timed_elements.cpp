/*
 * Builds the rows for a command file, the date, a page counter and a job number. A builder makes
 * the row, hangs its widgets and handlers on it, and ends with cfg_kind_finish. on_shown starts
 * work when the row comes to the screen, and repeat keeps it going from the main loop until it is
 * done or the row is destroyed. State that outlives the builder sits in the row's scr_cfg or in
 * flags that the handlers share.
 */
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/sprintf_date.h"
#include "script-widgets/cfg_kind.h"
#include "script-widgets/scr_cfg_box.h"
#include "script/elements.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <memory>
#include <unistd.h>
#include <utility>

// Rows that do more than show a setting: they follow the clock, count, or wait for another program's file.

namespace
{

// When the row comes to the screen, and when it does again after it was hidden. Another page of a notebook
// does not hide it.
void on_shown(GtkWidget *row, std::function<void()> act)
{
    // Starts as hidden, so the first map acts. A second map without a hide between finds false and
    // does nothing; hide and then map acts again.
    const auto hidden = std::make_shared<bool>(true);
    on_signal(row, "hide", [hidden] { *hidden = true; });
    on_signal(row, "map", [hidden, act = std::move(act)] {
        if (std::exchange(*hidden, false))
            act();
    });
}

// Calls `tick` at that pace until it says false or the row is destroyed.
void repeat(GtkWidget *row, guint milliseconds, std::function<bool()> tick)
{
    // The pointer keeps a reference of its own. When a tick has returned false, GLib has already
    // destroyed the source, and the destroy handler below can still call g_source_destroy on it
    // without touching freed memory.
    const std::shared_ptr<GSource> source(g_timeout_source_new(milliseconds), g_source_unref);
    g_source_set_callback(
        source.get(),
        [](gpointer call) -> gboolean { return (*static_cast<std::function<bool()> *>(call))(); },
        new std::function<bool()>(std::move(tick)),
        [](gpointer call) { delete static_cast<std::function<bool()> *>(call); });
    // The function made with new belongs to the source, whose notify deletes it once the source is
    // destroyed.
    g_source_attach(source.get(), nullptr);
    on_signal(row, "destroy", [source] { g_source_destroy(source.get()); });
}

constexpr guint HALF_A_SECOND = 500;

// An entry whose text, when the item says so, must have a certain length.
GtkWidget *entry_new(GtkWidget *row, const kvn_script_item &item)
{
    GtkWidget *entry = cfg_kind_pack(row, item, gtk_entry_new());
    scr_cfg &cfg = scr_cfg_get(row);
    // A length of 0 or less means no check. With 8, the entry takes no ninth character, and
    // length_ok turns true at exactly 8; it starts false because an empty entry is too short.
    if (const int length = kvn_script_get_int(item, "length", -1); length > 0) {
        cfg.length = length;
        cfg.length_ok = false;
        gtk_entry_set_max_length(GTK_ENTRY(entry), length);
        on_signal(entry, "changed", [&cfg, entry] {
            cfg.length_ok = gtk_entry_get_text_length(GTK_ENTRY(entry)) == cfg.length;
        });
    }
    cfg_kind_bind_entry(row, entry);
    return entry;
}

// ---- a form that another program fills ----

bool scr_cfg_cmd_file_read(GtkWidget *row, const std::string &path)
{
    auto cfg = kvn_cfg_open(path.c_str(), LOCK_MODE_NONE);
    if (!cfg || cfg->read_error) { // not there, or not written to its end
        LogPrint(LOG_TIME, "scr_cfg_cmd_file_read: INFO open kvn_cfg >%s< failed\n", path.c_str());
        return false;
    }
    GtkWidget *box = scr_cfg_get(row).box;
    // The box takes over the opened file, so cfg must not be used after this. The lengths are
    // checked next, on the texts just read.
    scr_cfg_box_read(box, std::move(cfg));
    scr_cfg_box_check_length(box, nullptr);
    return true;
}

GtkWidget *clv_cfg_cmd_file_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    const char *file = kvn_script_get_str(item, "file");
    if (!file) {
        kvn_script_printf_error(script, "ERROR: clv_cfg_cmd_file_script: file not defined");
        return nullptr;
    }
    GtkWidget *row = cfg_kind_new("ScrCfgCmdFile", CFG_STR);
    entry_new(row, item);
    const std::string path = file;
    scr_cfg_get(row).confirm = [path] {
        LogPrint(LOG_TIME, "scr_cfg_cmd_file: delete cmd_file >%s<\n", path.c_str());
        if (unlink(path.c_str()) != 0 && errno != ENOENT)
            LogPrint(LOG_TIME, "scr_cfg_cmd_file: ERROR: delete cmd_file >%s<\n", path.c_str());
    };
    const bool wait = kvn_script_get_int(item, "timer", 0) != 0;
    const auto waiting = std::make_shared<bool>(false);
    on_shown(row, [row, path, wait, waiting] {
        // Hidden and shown again while a timer still runs: a second one would read the same file
        // twice.
        if (*waiting)
            return;
        *waiting = true;
        // Never at once: the rows below this one are yet to come.
        repeat(row, wait ? HALF_A_SECOND : 0, [row, path, wait, waiting] {
            *waiting = !scr_cfg_cmd_file_read(row, path) && wait;
            // With `timer` set, a failed read keeps the source going every 500 ms, also while the
            // row is hidden. Without it the first tick is the last, found or not. Once the flag is
            // false, the next showing may try again.
            return *waiting;
        });
    });
    return cfg_kind_finish(script, item, parent, row);
}

// ---- the date ----

GtkWidget *clv_cfg_date_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    const char *wanted = kvn_script_get_str(item, "format");
    if (!wanted) {
        kvn_script_printf_error(script, "ERROR: clv_cfg_date_script: format not defined");
        return nullptr;
    }
    GtkWidget *row = cfg_kind_new("ScrCfgDate", CFG_STR);
    entry_new(row, item);
    // Returns true so that it can also serve as a tick without an end.
    const auto read = [row, format = std::string(wanted)] {
        scr_cfg_set_val(row, sprintf_date(format, time(nullptr)).c_str());
        return true;
    };
    const bool follow = kvn_script_get_int(item, "timer", 0) != 0;
    const auto following = std::make_shared<bool>(false);
    on_shown(row, [row, read, follow, following] {
        read();
        // The date is read at each showing, but the timer starts at the first one only: it runs on
        // while the row is hidden, and a second would double the work.
        if (follow && !std::exchange(*following, true))
            repeat(row, HALF_A_SECOND, read);
    });
    return cfg_kind_finish(script, item, parent, row);
}

// ---- counters of pages ----

// How the counter goes on from what the user gives it.
const char *start_tooltip(int element)
{
    switch (element) {
    case 11:
    case 12: return lang_get_string("scr_cfg", "Add to counter value");
    case 13:
    case 14: return lang_get_string("scr_cfg", "Counter start value");
    default: return nullptr; // it takes none
    }
}

GtkWidget *clv_cfg_counter_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    constexpr int most = 1000000000;
    GtkWidget *row = cfg_kind_new("ScrCfgCounter", CFG_COUNTER);
    scr_cfg &cfg = scr_cfg_get(row);
    cfg.editable = false; // it counts by itself

    GtkWidget *box = cfg.entry_area = cfg_kind_pack(row, item, gtk_hbox_new(FALSE, 0));
    GtkWidget *check = gtk_check_button_new();
    gtk_widget_set_tooltip_text(check, lang_get_string("scr_cfg", "Counter on/off"));
    gtk_box_pack_start(GTK_BOX(box), check, FALSE, FALSE, 0);
    // Without a tooltip the element takes no number from the user: entry2 is not set here, and the
    // handlers below test for it.
    if (const char *tooltip = start_tooltip(kvn_script_get_int(item, "element", 0))) {
        cfg.entry2 = cfg_spin_new(item, -most, most);
        gtk_widget_set_tooltip_text(cfg.entry2, tooltip);
        gtk_box_pack_start(GTK_BOX(box), cfg.entry2, TRUE, TRUE, 0);
        // The start value is stored before the row is told of the edit. The value goes along as a
        // copy, so the pointer stays good even if cfg.value is assigned during the call.
        cfg_spin_on_number(cfg.entry2, [row, &cfg](int number) {
            cfg.value_start = std::to_string(number);
            scr_cfg_edited(row, std::string(cfg.value).c_str());
        });
    }
    cfg.entry = gtk_entry_new();
    gtk_entry_set_width_chars(GTK_ENTRY(cfg.entry), 6);
    gtk_widget_set_sensitive(cfg.entry, FALSE);
    gtk_widget_set_tooltip_text(cfg.entry, lang_get_string("scr_cfg", "Counter value"));
    gtk_box_pack_start(GTK_BOX(box), cfg.entry, TRUE, TRUE, 0);
    gtk_widget_show_all(box);

    cfg.show = [&cfg, check] {
        const bool on = atoi(cfg.value_on.c_str()) != 0;
        cfg_entry_show(cfg.entry, cfg.value);
        if (cfg.entry2) {
            gtk_spin_button_set_value(GTK_SPIN_BUTTON(cfg.entry2), atoi(cfg.value_start.c_str()));
            gtk_widget_set_sensitive(cfg.entry2, on);
        }
        // This emits "toggled" when the state differs, so the handler below also runs for a value
        // that was loaded; it writes back the same state as "1" or "0".
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(check), on);
    };
    on_signal(check, "toggled", [row, &cfg, check] {
        const bool on = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(check));
        cfg.value_on = std::to_string(on);
        if (cfg.entry2)
            gtk_widget_set_sensitive(cfg.entry2, on);
        scr_cfg_edited(row, std::string(cfg.value).c_str());
    });
    return cfg_kind_finish(script, item, parent, row);
}

// ---- the number of a job ----

void only_digits(GtkEditable *entry, const gchar *text, gint length)
{
    // A negative length means that the text ends at its zero byte. One wrong character refuses the
    // whole insertion: pasting "12a" adds nothing. The default handler, which would insert, runs
    // after this one and is cut off by the stop.
    for (const gchar *end = length < 0 ? text + strlen(text) : text + length; text < end; ++text)
        if (!g_ascii_isdigit(*text)) {
            g_signal_stop_emission_by_name(entry, "insert-text");
            gtk_widget_error_bell(GTK_WIDGET(entry));
            return;
        }
}

// Locked, it looks as what cannot be edited.
void lock(GtkWidget *entry, GtkWidget *button, bool on)
{
    gtk_editable_set_editable(GTK_EDITABLE(entry), !on);
    // Null gives the colour of the theme back.
    gtk_widget_modify_base(entry, GTK_STATE_NORMAL,
                           on ? &gtk_widget_get_style(entry)->base[GTK_STATE_INSENSITIVE] : nullptr);
    gtk_button_set_label(GTK_BUTTON(button),
                         on ? lang_get_string("common", "Edit") : lang_get_string("common", "Lock"));
}

GtkWidget *clv_cfg_job_counter_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    // The largest is 999999999, so adding one still fits an int.
    constexpr int most_digits = 9; // every such number can be counted on from
    GtkWidget *row = cfg_kind_new("ScrCfgJobCounter", CFG_JOB_COUNTER);
    GtkWidget *entry = cfg_kind_pack(row, item, gtk_entry_new());
    gtk_entry_set_max_length(GTK_ENTRY(entry), most_digits);
    gtk_entry_set_visibility(GTK_ENTRY(entry), kvn_script_get_int(item, "visibility", 1) != 0);
    gtk_widget_set_tooltip_text(entry, kvn_script_get_str(item, "entry_tooltip"));
    g_signal_connect(entry, "insert-text", G_CALLBACK(only_digits), nullptr);
    GtkWidget *button = scr_cfg_get(row).button = cfg_kind_pack(row, item, gtk_button_new_with_label(""));
    cfg_kind_bind_entry(row, entry);

    on_signal(button, "clicked", [entry, button] {
        const bool editable = gtk_editable_get_editable(GTK_EDITABLE(entry));
        lock(entry, button, editable);
        if (!editable)
            gtk_widget_grab_focus(entry);
    });
    // Left open and hidden, the entry comes back locked.
    on_shown(row, [entry, button] { lock(entry, button, true); });
    lock(entry, button, true);
    return cfg_kind_finish(script, item, parent, row);
}

} // namespace

std::span<const kvn_script_element> scr_cfg_timed_elements()
{
    static constexpr kvn_script_element rows[] = {
        {"cfg_cmd_file", clv_cfg_cmd_file_script},
        {"cfg_date", clv_cfg_date_script},
        {"cfg_counter", clv_cfg_counter_script},
        {"cfg_job_counter", clv_cfg_job_counter_script},
    };
    return rows;
}
