/*
 * Edits the hotkey trees of a user view: one combo chooses the view, another the tree in it, and
 * the composer below holds the pages, buttons and commands. A choice in either combo first settles
 * unsaved changes, then load() reads the chosen tree from disk. Saving writes it back, makes the
 * view the active one and tells the other windows. Changes that were not saved are kept in a file
 * of their own and offered again by the next load. In the learning modes, a key or MIDI message is
 * bound to the selected button.
 */
#include "hotkeys/clv_signal_hotkey.h"

#include "config/kvn_env.h"
#include "dialog/button_grid.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "dialog/unsaved.h"
#include "dialog/window_front.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "hotkeys/hotkey_bindings.h"
#include "hotkeys/hotkey_composer.h"
#include "hotkeys/hotkey_dispatch.h"
#include "hotkeys/hotkey_misc.h"
#include "hotkeys/hotkey_view.h"
#include "hotkeys/name_dialogs.h"
#include "hotkeys/signal_hotkey_run.h"
#include "platform/replace_file.h"
#include "script/signal_command.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <gdk/gdkkeysyms.h>
#include <utility>

namespace
{

// The view and set members name the place that is written to, while shown() names the view that is
// read from. They differ only for a duplicate that has not been saved. Handlers for saving and
// forgetting use the current view and set, so both must keep their old values until the changes
// are settled.
struct clv_signal_hotkey {
    explicit clv_signal_hotkey(GtkWidget *self);

    GtkWidget *const self;
    GtkWidget *const view_combo = gtk_combo_box_text_new(), *const set_combo = gtk_combo_box_text_new(),
                     *const label = gtk_label_new(nullptr);
    GtkWidget *key_learn = nullptr, *midi_learn = nullptr, *save_button = nullptr;
    hotkey_composer composer;
    std::vector<hotkey_view_name> views;
    std::string view = "default"; // the one edited
    std::string loaded;           // the text of the file that is edited
    std::string copy_of;          // what it begins with, as long as it is not saved; empty: it is there
    size_t set = 0;               // its tree, in hotkey_page_sets
    // Empty until the first "show", which uses that to do its loading once.
    std::string signals_path;
    // A standalone editor neither switches the active view nor sends or follows the message about
    // it; after saving it reloads the hotkey database itself.
    bool standalone = false, all_signals = false;
    // Setting a combo from code emits "changed" as well, and choose_view() and choose_set() return
    // at once while this is set.
    bool busy = false; // the combos are being filled or set
    bool is_sending = false;

    const hotkey_page_set &page_set() const { return hotkey_page_sets()[set]; }
    const std::string &shown() const { return copy_of.empty() ? view : copy_of; }
    void build_top();
    void build_buttons();
    void fill_views();
    void load();
    void reload_view();
    bool may_save(const hotkey_src &src) const;
    bool save();
    bool may_leave(); // false: the changes were to be saved, and could not
    void choose_view();
    void choose_set();
    void activate_view();
    void tell_others();
    void find_unsaved();
    void keep_unsaved();
    void forget_unsaved() const;
    void duplicate();
    void load_signals();
    void close();
    bool press(const GdkEventKey &key);
    void learn_midi(bool on);
    void tell_learning();
};

clv_signal_hotkey::clv_signal_hotkey(GtkWidget *widget) : self(widget), composer(widget)
{
    hotkey_start(); // "Execute" runs programs
    clv_dialog_set_title(self, lang_get_string("hotkey-editor", "Side bars and menus"));
    clv_dialog_set_policy(self, DIALOG_NO_ESCAPE);
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(self), 1240, 860);
    build_top();
    build_buttons();

    on_signal(composer.list, "label-changed", [this] {
        gtk_label_set_text(GTK_LABEL(label), clv_hotkey_list_get_label(composer.list).c_str());
    });
    // The first show does the loading, and later ones find signals_path filled. find_unsaved() has
    // to come after reload_view(), because it looks in the view that was set there.
    on_signal(self, "show", [this] {
        if (signals_path.empty()) {
            signals_path = KVN_ENV.path_scripte + "/kvn.kvn-signals";
            load_signals();
            reload_view();
            find_unsaved();
        }
    });
    unsaved_keep_with(self, [this] { keep_unsaved(); });
    on_event(self, "key-press-event", [this](GdkEvent *event) { return press(event->key); });
    // Returning true keeps GTK from destroying the window by itself; close() does it once the user
    // has agreed.
    on_event(self, "delete-event", [this](GdkEvent *) {
        close();
        return true;
    });
    // The MIDI callback captures this object and must not outlive it. The exchange makes a second
    // "destroy" do nothing.
    on_signal(self, "destroy", [this] {
        if (std::exchange(midi_learn, nullptr))
            hotkey_db_set_midi_callback(nullptr);
    });
    // Another window shows another view: the editor follows, unless there are changes to lose.
    kvn_script_signal_follow(self, {{"signal-kvn-load-user-view", [this] {
                                         // The message that tell_others() sends would come back
                                         // here, too. Skipping it keeps a save from reloading the
                                         // editor that made it.
                                         if (!is_sending && !standalone && !clv_dialog_get_changed(self))
                                             reload_view();
                                     }}});
}

void clv_signal_hotkey::build_top()
{
    GtkWidget *row = gtk_hbox_new(FALSE, 8), *area = clv_dialog_get_user_area(self);
    const auto add = [row](const char *caption, GtkWidget *combo) {
        GtkWidget *text = gtk_label_new(caption);
        gtk_box_pack_start(GTK_BOX(row), text, FALSE, FALSE, 0);
        widget_at_least(combo, 200);
        gtk_box_pack_start(GTK_BOX(row), combo, FALSE, FALSE, 0);
    };
    add(lang_get_string("hotkey-editor", "User view"), view_combo);
    add(lang_get_string("hotkey-editor", "User view src"), set_combo);
    // The rows follow the order of hotkey_page_sets(), so that the active row can be used as the
    // index in set.
    for (const hotkey_page_set &one : hotkey_page_sets())
        gtk_combo_box_text_append_text(GTK_COMBO_BOX_TEXT(set_combo),
                                       lang_get_string("hotkey-editor", one.label));
    // Set before "changed" is connected, so that building the window does not load anything yet.
    gtk_combo_box_set_active(GTK_COMBO_BOX(set_combo), 0);
    on_signal(view_combo, "changed", [this] { choose_view(); });
    on_signal(set_combo, "changed", [this] { choose_set(); });

    gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
    gtk_label_set_ellipsize(GTK_LABEL(label), PANGO_ELLIPSIZE_END);
    gtk_box_pack_start(GTK_BOX(row), label, TRUE, TRUE, 8);
    key_learn = gtk_check_button_new_with_mnemonic(lang_get_string("hotkey-editor", "_Key learn"));
    midi_learn = gtk_check_button_new_with_mnemonic(lang_get_string("hotkey-editor", "_Midi learn"));
    for (GtkWidget *learn : {key_learn, midi_learn}) {
        gtk_widget_set_tooltip_text(
            learn, lang_get_string("hotkey-editor", "What you press next will press the selected button"));
        gtk_box_pack_start(GTK_BOX(row), learn, FALSE, FALSE, 0);
    }
    on_signal(key_learn, "toggled", [this] { tell_learning(); });
    on_signal(midi_learn, "toggled", [this] {
        learn_midi(gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(midi_learn)));
        tell_learning();
    });
    gtk_box_pack_start(GTK_BOX(area), row, FALSE, FALSE, 0);
    // Packing puts the row behind what is already in the area; this moves it to the top.
    gtk_box_reorder_child(GTK_BOX(area), row, 0);
    gtk_widget_show_all(row);
}

void clv_signal_hotkey::build_buttons()
{
    button_grid grid(self);
    grid.begin_row(lang_get_string("hotkey-editor", "Files"));
    grid.add(lang_get_string("common", "Load signal script"), nullptr,
             [this] { composer.load_file(lang_get_string("hotkey", "Load kvn signal script")); });
    grid.add(lang_get_string("common", "Save signal script"), nullptr,
             [this] { composer.save_file(lang_get_string("hotkey", "Save kvn signal script")); });
    grid.add(lang_get_string("hotkey-editor", "Execute hotkey file"), nullptr, [this] {
        // An empty path means that no file was chosen. The chosen file is run directly and the
        // edited tree stays as it is, whereas "Execute" below runs the text of the composer.
        const std::string path = hotkey_get_read_file_name(
            self, HOTKEY_FILE_SCRIPT, lang_get_string("hotkey", "Execute kvn hotkey file"));
        if (!path.empty())
            signal_hotkey_execute_file(path.c_str());
    });
    grid.add(lang_get_string("common", "Html"), nullptr, [this] {
        // Writes the tree as it stands in the editor, with changes that are not saved. An empty
        // path reports a failure, and the message then names the file after the set.
        const std::string path = hotkey_view_write_html(view, page_set(), clv_hotkey_list_get(composer.list));
        if (path.empty())
            composer.tell_failure(page_set().name + std::string(".html"));
        else
            clv_dialog_set_status_line(self, LINE_READY, path.c_str());
    });
    grid.add(lang_get_string("hotkey-editor", "Load list"), nullptr, [this] {
        // The current path is where the file dialog starts. A newly chosen one replaces it even if
        // loading fails, so the next dialog starts from there.
        const auto parts = clv_split_path_file(signals_path);
        const std::string chosen =
            file_sel_read(self, lang_get_string("signal-edit", "Select Signal File"), parts.directory.c_str(),
                          parts.file.c_str(), {file_filter_of("Korvane signal description (*.kvn-signals)")});
        if (!chosen.empty()) {
            signals_path = chosen;
            load_signals();
        }
    });
    // Added without an action, because the handler needs the button itself to change its label.
    // The label says what the next click does: after the first click all signals are shown and it
    // reads "Display User".
    GtkWidget *all = grid.add(lang_get_string("hotkey-editor", "Display all"), nullptr, {});
    on_signal(all, "clicked", [this, all] {
        all_signals = !all_signals;
        composer.show_all_signals(all_signals);
        gtk_button_set_label(GTK_BUTTON(all), all_signals ? lang_get_string("hotkey-editor", "Display User")
                                                          : lang_get_string("hotkey-editor", "Display all"));
    });

    grid.begin_row(lang_get_string("hotkey-editor", "Hotkeys"));
    grid.add(lang_get_string("common", "_Duplicate"), nullptr, [this] { duplicate(); });
    grid.add(lang_get_string("common", "_Clear"), lang_get_string("common", "Clear all"), [this] {
        // Empties only the tree that is being edited. The file keeps its content until the user
        // saves.
        if (composer.ask_clear()) {
            clv_hotkey_list_set(composer.list, {});
            clv_dialog_set_changed(self, true);
        }
    });
    grid.add(lang_get_string("hotkey", "Copy to clipboard"), nullptr, [this] { composer.copy(); });
    grid.add(lang_get_string("common", "Execute"), nullptr,
             [this] { signal_hotkey_execute_str(composer.get_text().c_str()); });
    save_button = grid.add(lang_get_string("common", "_Save"), nullptr, [this] { save(); });
    grid.add(lang_get_string("common", "_Close"), lang_get_string("common", "Close"), [this] { close(); });
}

// ---- what is edited ----

void clv_signal_hotkey::load_signals()
{
    if (!composer.load_signals(signals_path.c_str()))
        composer.tell_failure(signals_path);
}

void clv_signal_hotkey::fill_views()
{
    // Clearing and filling the combo emits "changed", which must not be taken for a choice of the
    // user.
    busy = true;
    gtk_list_store_clear(GTK_LIST_STORE(gtk_combo_box_get_model(GTK_COMBO_BOX(view_combo))));
    views = hotkey_view_list();
    if (std::ranges::find(views, view, &hotkey_view_name::name) == views.end())
        views.push_back({view, view}); // saving makes it
    for (const hotkey_view_name &one : views)
        gtk_combo_box_text_append_text(GTK_COMBO_BOX_TEXT(view_combo), one.label.c_str());
    // The row is the position in views. The search cannot fail, as a missing name was added above:
    // with two views on disk and a new duplicate, the duplicate becomes row 2.
    gtk_combo_box_set_active(
        GTK_COMBO_BOX(view_combo),
        static_cast<int>(std::ranges::find(views, view, &hotkey_view_name::name) - views.begin()));
    busy = false;
}

void clv_signal_hotkey::reload_view()
{
    // The active view is kept as a path, and its last part is the name: a path that ends in
    // "/work" gives "work".
    view = clv_split_path_file(KVN_ENV.view.active).file;
    copy_of.clear();
    fill_views();
    load();
}

// Whoever opens the editor again is led to it.
void clv_signal_hotkey::find_unsaved()
{
    const auto sets = hotkey_page_sets();
    // The first set with kept changes wins. If it is another than the current one, setting the
    // combo runs choose_set(), which loads it. If it is the current one, GTK emits no signal, and
    // load() has already picked the changes up.
    const auto found = std::ranges::find_if(
        sets, [this](const hotkey_page_set &one) { return hotkey_view_has_unsaved(view, one); });
    if (found != sets.end())
        gtk_combo_box_set_active(GTK_COMBO_BOX(set_combo), static_cast<int>(found - sets.begin()));
}

void clv_signal_hotkey::keep_unsaved()
{
    if (!clv_dialog_get_changed(self))
        return;
    // A duplicate does not exist on disk yet. It is made first, because load() takes kept changes
    // only when the tree of the view itself can be read.
    if (!copy_of.empty())
        hotkey_view_copy(copy_of, view);
    const std::string file = hotkey_view_unsaved(view, page_set());
    cre_dir(nullptr, clv_split_path_file(file).directory.c_str());
    if (clv_hotkey_list_save(clv_hotkey_list_get(composer.list), file.c_str()) != REPLACE_OK)
        LogPrint(LOG_TIME, "hotkeys: ERROR the changes of >%s< are lost\n", file.c_str());
}

// The path comes from the current view and set, so this has to run before either of them changes.
void clv_signal_hotkey::forget_unsaved() const { clv_unlink(hotkey_view_unsaved(view, page_set()).c_str()); }

// Fills the editor from disk for the current view and set. The saved tree comes first, and kept
// changes take its place if there are any.
void clv_signal_hotkey::load()
{
    // Remembered as text, so that may_save() can tell whether the file has changed in the
    // meantime.
    loaded = hotkey_view_text(shown(), page_set());
    std::vector<hotkey_src> others;
    // The trees are told apart by address, which relies on hotkey_page_sets() giving the same
    // elements at each call. One that cannot be read counts as empty here.
    for (const hotkey_page_set &one : hotkey_page_sets())
        if (&one != &page_set())
            others.push_back(hotkey_view_load(shown(), one).value_or(hotkey_src()));
    clv_hotkey_list_set_others(composer.list, std::move(others));
    std::optional<hotkey_src> src = hotkey_view_load(shown(), page_set());
    const std::string unsaved = hotkey_view_unsaved(view, page_set());
    // Kept changes are looked for only when the saved tree is readable. If the kept file itself
    // cannot be read, the saved tree is shown.
    const auto kept = src && hotkey_view_has_unsaved(view, page_set()) ? clv_hotkey_list_load(unsaved.c_str())
                                                                       : std::nullopt;
    if (kept)
        src = kept;
    clv_hotkey_list_set(composer.list, src.value_or(hotkey_src()));
    // Kept changes are still unsaved, so the editor starts as changed with them and as unchanged
    // without. It comes after filling the list, so that the filling has no say in it.
    clv_dialog_set_changed(self, kept.has_value());
    clv_dialog_set_status_line(self, kept ? LINE_INFO : LINE_DEFAULT,
                               kept ? lang_get_string("hotkey-editor", "Not saved yet when the program ended")
                                    : "");
    // What cannot be read is not written over, either.
    for (GtkWidget *part : {composer.list, save_button})
        gtk_widget_set_sensitive(part, src.has_value());
    if (!src)
        composer.tell_failure(page_set().name + std::string(".hotkey-src"));
}

// A menu of the user's own takes the place of the main menu, which is the way to this editor.
bool clv_signal_hotkey::may_save(const hotkey_src &src) const
{
    // For a duplicate there is nothing to compare, as loaded holds the text of the view it was
    // copied from.
    if (copy_of.empty() && hotkey_view_text(view, page_set()) != loaded &&
        !clv_yes_no(self,
                    lang_get_string("hotkey-editor",
                                    "Somebody else has changed these buttons since they were opened "
                                    "here. Save yours in their place?"),
                    {.icon = icon_get("dlg_warning")}))
        return false;
    // One such command on any button of the tree is enough to skip the question below.
    const auto opens_editor = [](const hotkey_cmd &one) { return one.command == "signal-sidebar-edit"; };
    for (const hotkey_page &page : src.pages)
        for (const hotkey_button &button : page.buttons)
            if (std::ranges::any_of(button.commands, opens_editor))
                return true;
    // Only a menu with at least one page leads to the question. Other sets and an empty menu are
    // saved without it.
    return !page_set().is_menu || src.pages.empty() ||
           clv_yes_no(self,
                      lang_get_string("hotkey-editor",
                                      "This menu takes the place of the whole main menu. Only an entry "
                                      "with \"signal-sidebar-edit\", which \"Display all\" shows, leads "
                                      "back to this editor. Save it without?"),
                      {.icon = icon_get("dlg_warning")});
}

// Gives false when the user declines or writing fails; the changes then stay in the editor, and
// may_leave() keeps the old choice.
bool clv_signal_hotkey::save()
{
    // An insensitive button means that the tree could not be read. There is nothing to save then,
    // and true lets the user go on to another view or set.
    if (!gtk_widget_get_sensitive(save_button))
        return true;
    gtk_widget_grab_focus(save_button); // a name that is being typed is saved, too
    const hotkey_src &src = clv_hotkey_list_get(composer.list);
    if (!may_save(src))
        return false;
    // The copy comes first, so that the new view has its other trees before the edited one is
    // written over its own. If either step fails, copy_of stays set and the next attempt copies
    // again.
    if ((!copy_of.empty() && hotkey_view_copy(copy_of, view) != 0) ||
        hotkey_view_save(view, page_set(), src) != 0) {
        const std::string why = errno ? ": " + std::string(strerror(errno)) : "",
                          text = lang_get_string("hotkey-editor", "The hotkeys could not be saved") + why;
        clv_status_msg(self, icon_get("dlg_error"), text.c_str());
        return false;
    }
    // From here on the view exists, and shown() gives its own name.
    copy_of.clear();
    forget_unsaved();
    clv_dialog_set_changed(self, false);
    activate_view(); // it may have been made just now, also in place of a shipped one
    tell_others();
    // Read back after writing, so that the next save does not take this one for somebody else's
    // change.
    loaded = hotkey_view_text(view, page_set());
    clv_dialog_set_status_line(self, LINE_READY, lang_get_string("hotkey-editor", "Saved"));
    return true;
}

void clv_signal_hotkey::activate_view()
{
    // Compares whole paths, not names: if the active view is one of the same name in another
    // folder, the saved one still has to be activated.
    if (!standalone && KVN_ENV.view.active != KVN_ENV.view.custom + "/" + view)
        kvn_env_set_view(view.c_str());
}

void clv_signal_hotkey::tell_others()
{
    if (standalone)
        return hotkey_db_load();
    // The flag covers the handlers that run before the send returns, this editor's own among them.
    is_sending = true;
    kvn_script_signal_send({.name = "signal-kvn-load-user-view", .sender = self});
    is_sending = false;
}

bool clv_signal_hotkey::may_leave()
{
    // Not discarding means saving here, and the result of save() decides whether the user may go
    // on. After discarding, the kept file goes as well, or the next load would bring the changes
    // back. The changed mark is left to the load() that follows in the callers.
    if (!clv_dialog_check_discard(self))
        return save();
    forget_unsaved();
    return true;
}

void clv_signal_hotkey::choose_view()
{
    const int chosen = gtk_combo_box_get_active(GTK_COMBO_BOX(view_combo));
    if (busy || chosen < 0)
        return;
    // Copied before the changes are settled, since fill_views() replaces the vector it comes from.
    const std::string name = views[static_cast<size_t>(chosen)].name;
    // The combo already shows the new choice, so filling it again puts it back to the view still
    // being edited.
    if (!may_leave())
        return fill_views();
    view = name;
    copy_of.clear();
    // The active view is switched before the others are told, so that they find the new one when
    // they look it up.
    activate_view();
    tell_others();
    load();
}

void clv_signal_hotkey::choose_set()
{
    const int chosen = gtk_combo_box_get_active(GTK_COMBO_BOX(set_combo));
    if (busy || chosen < 0)
        return;
    // The old index must still be in place here, because saving and forgetting work on page_set().
    if (may_leave()) {
        set = static_cast<size_t>(chosen);
        return load();
    }
    // Puts the combo back to the old set without starting another round of choosing.
    busy = true;
    gtk_combo_box_set_active(GTK_COMBO_BOX(set_combo), static_cast<int>(set));
    busy = false;
}

void clv_signal_hotkey::duplicate()
{
    const std::string name = clv_view_name(self, KVN_ENV.view.custom.c_str());
    if (name.empty())
        return;
    // Takes shown() and not view, so that a duplicate of an unsaved duplicate still leads to a
    // view on disk: work copied to work2 and then to work3 leaves copy_of at work, and work2 is
    // not made.
    copy_of = shown();
    view = name;
    fill_views();
    // Nothing has been written yet. The mark makes leaving ask, and it lets keep_unsaved() keep
    // the duplicate.
    clv_dialog_set_changed(self, true);
}

void clv_signal_hotkey::close()
{
    // Unlike may_leave(), a refusal does not save: the window just stays open with its changes.
    if (!clv_dialog_check_discard(self))
        return;
    forget_unsaved();
    gtk_widget_destroy(self);
}

// ---- learning ----

bool clv_signal_hotkey::press(const GdkEventKey &key)
{
    // False passes the key on to GTK, true ends its way here.
    if (!gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(key_learn)))
        return false;
    if (GTK_IS_EDITABLE(gtk_window_get_focus(GTK_WINDOW(self)))) {
        // A name is being typed. A click on the button that is to learn begins that, too.
        if (key.keyval < GDK_KEY_F1 || key.keyval > GDK_KEY_F35)
            return false;
        gtk_window_set_focus(GTK_WINDOW(self), nullptr);
    }
    if (key.keyval == GDK_KEY_Escape) { // Space and the like are learned, too
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(key_learn), FALSE);
        return true;
    }
    return clv_hotkey_list_set_key(composer.list, key);
}

void clv_signal_hotkey::learn_midi(bool on)
{
    // The callback works on whichever button is selected when the message arrives, so one learning
    // session can bind several buttons in turn.
    if (on)
        hotkey_db_set_midi_callback(
            [this](const midi_message &message) { clv_hotkey_list_set_midi(composer.list, message); });
    else
        hotkey_db_set_midi_callback(nullptr);
}

void clv_signal_hotkey::tell_learning()
{
    const auto is_on = [](GtkWidget *one) { return gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(one)); };
    // If both modes are on, the text for the key is shown. An empty text means that neither is,
    // and the line goes back to its default.
    const char *text =
        is_on(key_learn)
            ? lang_get_string("hotkey-editor", "Press the key for the selected button. Escape ends it")
        : is_on(midi_learn) ? lang_get_string("hotkey-editor", "Press what is to press the selected button")
                            : "";
    clv_dialog_set_status_line(self, *text ? LINE_QUESTION : LINE_DEFAULT, text);
    if (is_on(key_learn))
        gtk_widget_grab_focus(composer.list); // Alt with a letter works the window no longer
}

GtkWidget *open = nullptr; // the one of the main window

} // namespace

GtkWidget *clv_signal_hotkey_new()
{
    static const GType type = widget_class<clv_signal_hotkey>("ClvSignalHotkey", clv_dialog_get_type());
    return widget_new(type);
}

void clv_signal_hotkey_set_standalone(GtkWidget *editor, bool standalone)
{
    members<clv_signal_hotkey>(editor).standalone = standalone;
}

// Selects the set with that name through the combo, so choose_set() does the work, including the
// question about unsaved changes, and the user may end up staying. An unknown name or the current
// set changes nothing.
void clv_signal_hotkey_set_src(GtkWidget *editor, const char *name)
{
    clv_signal_hotkey &self = members<clv_signal_hotkey>(editor);
    const auto sets = hotkey_page_sets();
    for (size_t i = 0; i < sets.size(); ++i)
        if (clv_str_same(sets[i].name, name) && i != self.set)
            gtk_combo_box_set_active(GTK_COMBO_BOX(self.set_combo), static_cast<int>(i));
}

void clv_signal_hotkey_open(GtkWidget *window, const std::string &name)
{
    if (!open) {
        open = clv_signal_hotkey_new();
        // Sets the pointer back to null when the window is destroyed, which the test above and
        // clv_signal_hotkey_leave() depend on.
        g_signal_connect(open, "destroy", G_CALLBACK(gtk_widget_destroyed), &open);
        if (window)
            clv_dialog_set_transient_parent(open, window, false);
        // Showing comes before choosing the set: the first show loads the active view and may go
        // to a set with kept changes, and a requested name then has the last word.
        gtk_widget_show(open);
    }
    if (!name.empty())
        clv_signal_hotkey_set_src(open, name.c_str());
    window_present(open);
}

// Tells whether the program may go on. An editor without changes stays open and gives true.
bool clv_signal_hotkey_leave()
{
    // If the user agrees, the window is destroyed and the pointer becomes null, so the result is
    // true. If not, the editor is still there with its changes, and the result is false.
    if (open && clv_dialog_get_changed(open))
        members<clv_signal_hotkey>(open).close();
    return !open || !clv_dialog_get_changed(open);
}
