/*
 * Builds a row of a list of folders with buttons to browse and to reset. The list and `history`
 * hold the same paths at the same positions, so the active row's number finds the path. Browsing,
 * the default and the callers' paths go through choose(), which activates a row; the "changed"
 * handler then stores the setting and tells the listener. The history is read when the widget is
 * made and written when it is destroyed.
 */
#include "dialog/clv_path_combo.h"

#include "config/global_prop.h"
#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"

#include <algorithm>
#include <ctime>
#include <vector>

namespace
{

// Holds for reading the file as well as for adding.
constexpr size_t MOST_PATHS = 17;

struct known_path {
    std::string path;
    int time; // when it came into the history
};

std::string text_or_empty(const char *text) { return text ? text : ""; }

struct clv_path_combo {
    explicit clv_path_combo(GtkWidget *self);

    void read_history();
    void write_history();
    void choose(const std::string &path); // adds it when it is new

    GtkWidget *label, *combo, *browse;
    std::string file, cfg_id, env_id, def_id, title;
    // Each change here needs the same change in the combo box, at the same index.
    std::vector<known_path> history; // as shown
    // True just while clv_path_combo_show_path() runs, and keeps the path out of the settings.
    bool is_for_show = false;        // what is chosen now
    std::function<void()> changed;
};

clv_path_combo::clv_path_combo(GtkWidget *self)
{
    gtk_box_set_spacing(GTK_BOX(self), 2);
    label = gtk_label_new(nullptr);
    gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
    gtk_widget_set_size_request(label, dialog_get_label_x_size(), -1);
    gtk_box_pack_start(GTK_BOX(self), label, FALSE, FALSE, 2);
    combo = gtk_combo_box_new_text();
    gtk_widget_set_size_request(combo, dialog_get_entry_x_size(), -1);
    gtk_box_pack_start(GTK_BOX(self), combo, FALSE, FALSE, 2);
    gtk_widget_show_all(self);

    on_signal(combo, "changed", [this, self] {
        const std::string path = clv_path_combo_get_path(self);
        // The path is empty when no row is active, as after choose() has removed the active one;
        // that must not wipe the setting.
        if (!is_for_show && !cfg_id.empty() && !path.empty())
            kvn_env_cfg_set_str(cfg_id.c_str(), path.c_str());
        if (changed)
            changed();
    });
    browse = clv_box_add_button(self, lang_get_string("job", "_Browse"), nullptr, [this, self] {
        const std::string now = clv_path_combo_get_path(self);
        // Starts at the path chosen now, or at the variable's when there is none. An empty result
        // changes nothing. A temporary string lasts until dir_sel() has returned, so its c_str()
        // may be passed.
        choose(dir_sel(self, title.c_str(), now.empty() ? kvn_env_get(env_id.c_str()).c_str() : now.c_str()));
    });
    clv_box_add_button(self, lang_get_string("job", "_Default"), lang_get_string("job", "Reset to default"),
                       [this] { choose(kvn_env_get(def_id.c_str())); });
    on_signal(self, "destroy", [this] {
        write_history();
        // With an empty name write_history() returns at once, so a second "destroy" writes
        // nothing.
        file.clear(); // it may come twice
    });
}

// A path already listed is activated where it stands and keeps its time; a new one goes to the
// end. Empty is ignored.
void clv_path_combo::choose(const std::string &path)
{
    if (path.empty())
        return;
    const auto has_path = [&](const known_path &known) { return known.path == path; };
    auto place = std::find_if(history.begin(), history.end(), has_path);
    if (place == history.end()) {
        if (history.size() >= MOST_PATHS) {
            const auto newest = std::max_element(
                history.rbegin(), history.rend(),
                [](const known_path &one, const known_path &other) { return one.time < other.time; });
            // base() of a reverse iterator lies one past its element, hence the - 1. With the
            // times 5, 9, 9 the search from the end stops at index 2, base() is 3, and 2 leaves.
            const auto leaving = newest.base() - 1;
            // Before erase(), which makes `leaving` invalid.
            gtk_combo_box_remove_text(GTK_COMBO_BOX(combo), static_cast<int>(leaving - history.begin()));
            history.erase(leaving);
        }
        history.push_back({path, static_cast<int>(time(nullptr))});
        gtk_combo_box_append_text(GTK_COMBO_BOX(combo), path.c_str());
        // Taken anew, since push_back() may have moved the elements.
        place = history.end() - 1;
    }
    // Sends "changed" from inside this call when another row becomes active.
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo), static_cast<int>(place - history.begin()));
}

void clv_path_combo::read_history()
{
    if (KVN_ENV.path_user_cfg.empty() || file.empty())
        return;
    // Older programs kept one for all users, with folders that are nobody else's business.
    const std::string own = gen_path({KVN_ENV.path_user_cfg, file}),
                      shared = gen_path({KVN_ENV.path_all_user_cfg, file});
    // The shared file counts only while this user has none of his own.
    const bool is_own = clv_exists(own.c_str());
    const auto cfg =
        is_own || clv_exists(shared.c_str()) ? kvn_cfg_read((is_own ? own : shared).c_str()) : nullptr;
    if (!cfg)
        return;
    kvn_cfg_group_foreach(cfg->root, "", [&](kvn_cfg_item &row) {
        const std::string path = kvn_cfg_id_get_str(row, "path", "");
        // From the shared file, only folders that this user may write to are taken.
        const bool is_others = !is_own && !(clv_access(path.c_str()) & CLV_WRITE);
        const bool has_gone =
            global_prop.portable && !clv_is_dir(path.c_str()); // a drive's name of another day
        // Leaves this group out and goes on with the next.
        if (path.empty() || is_others || has_gone || history.size() >= MOST_PATHS)
            return;
        history.push_back({path, kvn_cfg_id_get_int(row, "time", 0)});
        gtk_combo_box_append_text(GTK_COMBO_BOX(combo), path.c_str());
    });
}

void clv_path_combo::write_history()
{
    if (KVN_ENV.path_user_cfg.empty() || file.empty())
        return;
    // Goes to the user's own file even if the shared one was read, so from then on the own one is
    // used.
    const auto cfg = kvn_cfg_new(gen_path({KVN_ENV.path_user_cfg, file}).c_str(), LOCK_MODE_NONE);
    for (size_t i = 0; i < history.size(); ++i) {
        // Entry 3 gives "path03.path" and "path03.time".
        const std::string group = clv_strdup_printf("path%02zu.", i);
        kvn_cfg_id_set_str(cfg->root, group + "path", history[i].path.c_str());
        kvn_cfg_id_set_int(cfg->root, group + "time", history[i].time);
    }
    // A failure is only logged: the widget is going, and the choice itself is in the settings
    // already.
    if (const int error = kvn_cfg_write(*cfg))
        LogPrint(LOG_TIME, "The folders used lately are not kept in >%s<: %d\n", file.c_str(), error);
}

} // namespace

GType clv_path_combo_get_type()
{
    static const GType type = widget_class<clv_path_combo>("ClvPathCombo", GTK_TYPE_HBOX);
    return type;
}

GtkWidget *clv_path_combo_new(const clv_path_combo_use &use)
{
    GtkWidget *widget = widget_new(clv_path_combo_get_type());
    clv_path_combo &self = members<clv_path_combo>(widget);
    gtk_label_set_text(GTK_LABEL(self.label), use.label);
    gtk_widget_set_tooltip_text(self.browse, use.tooltip);
    self.title = use.browser_title ? use.browser_title : lang_get_string("job", "Browse Finalize Path");
    self.file = text_or_empty(use.file);
    self.cfg_id = text_or_empty(use.cfg_id);
    self.env_id = text_or_empty(use.env_id);
    self.def_id = text_or_empty(use.def_id);

    // Needs `file`, and choose() below needs `cfg_id` for its handler, so the fields are filled
    // first.
    self.read_history();
    const std::string kept = kvn_env_cfg_get_str(self.cfg_id.c_str(), "");
    // The setting goes before the variable. If both are empty, choose() does nothing, and the
    // first folder of the history is taken below.
    self.choose(kept.empty() ? kvn_env_get(self.env_id.c_str()) : kept);
    if (!self.history.empty() && gtk_combo_box_get_active(GTK_COMBO_BOX(self.combo)) < 0)
        gtk_combo_box_set_active(GTK_COMBO_BOX(self.combo), 0);
    return widget;
}

std::string clv_path_combo_get_path(GtkWidget *widget)
{
    const clv_path_combo &self = members<clv_path_combo>(widget);
    // GTK gives -1 when no row is active.
    const int active = gtk_combo_box_get_active(GTK_COMBO_BOX(self.combo));
    return active < 0 ? "" : self.history[static_cast<size_t>(active)].path;
}

void clv_path_combo_show_path(GtkWidget *widget, const std::string &path)
{
    clv_path_combo &self = members<clv_path_combo>(widget);
    // The handler runs inside choose(), so the flag has to be set around that call. A new path
    // still joins the history, and the listener is told.
    self.is_for_show = true;
    self.choose(path);
    self.is_for_show = false;
}

// There is one listener; another call replaces it. The first choice, made in clv_path_combo_new(),
// comes too early for it.
void clv_path_combo_on_change(GtkWidget *widget, std::function<void()> changed)
{
    members<clv_path_combo>(widget).changed = std::move(changed);
}
