/*
 * Runs the main window of a language editor: it loads a table of texts in several languages, shows
 * up to two of them for editing, and saves, merges, imports and compiles the table. edit builds
 * the window, loads the given file or the work left from last time, and runs the main loop; from
 * then on menu and tool callbacks drive everything. Those that save, export or import first ask
 * nothing_to_do and then call clv_tab_edit_update before they use the table. def_text holds the
 * source text that the table is based on, which is what makes a three-way merge possible when the
 * file has changed meanwhile.
 */
#include "edit.h"

#include "clv_tab_edit.h"
#include "compile.h"
#include "define.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "dialog/kvn_gtk.h"
#include "dialog/unsaved.h"
#include "foundation/app_signal.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/sprintf_date.h"
#include "import.h"
#include "lang_global.h"
#include "lang_ini.h"
#include "lang_src.h"
#include "merge.h"
#include "platform/file_turn.h"
#include "platform/gui_call.h"
#include "platform/process.h"
#include "unsaved.h"

#include <gdk/gdkkeysyms.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <unistd.h>
#include <utility>

namespace
{

// The state behind one window. widget_class ties it to the widget, and members<lang_edit>(window)
// gets it back. Its callbacks capture this, so they must not run once the window has gone.
struct lang_edit {
    explicit lang_edit(GtkWidget *self);

    GtkWidget *menu_bar_new();
    GtkWidget *tool_bar_new();
    GtkWidget *info_box_new();
    void add_item(GtkWidget *menu, const char *label, const char *icon, guint key, GdkModifierType modifier,
                  void (lang_edit::*call)());
    void add_tool(GtkWidget *bar, const char *icon, const char *tooltip, void (lang_edit::*call)());

    bool load(const std::string &file);
    void keep_unsaved();
    void forget_unsaved();
    void show_info();
    bool may_discard();
    bool nothing_to_do();
    void tell(int type, const char *text);
    void tell_done(const char *text);
    void tell_error(const char *text);
    void tell_news();

    void cb_open();
    void cb_save();
    void cb_save_as();
    void cb_save_selected_lang();
    void cb_export();
    void cb_import();
    void cb_settings();
    void cb_first() { clv_tab_edit_first(tab_edit); }
    void cb_previous() { clv_tab_edit_prev(tab_edit); }
    void cb_next() { clv_tab_edit_next(tab_edit); }
    void cb_last() { clv_tab_edit_last(tab_edit); }
    void cb_empty(bool only_untranslated);
    void cb_help();
    void cb_exit();

    bool take_in_others();
    const char *write(const std::string &path);
    void save_to(const std::string &path);

    GtkWidget *const window;
    GtkAccelGroup *const accelerators;
    lang_ini ini;
    edit_langs shown; // in place of those that the files name
    // Path from canonical, empty until a table is loaded. write compares against it to see whether
    // it is about to overwrite the file that the table came from.
    std::string def_file;
    std::string def_text;               // of the file when it was loaded or saved
    std::unique_ptr<group_t> def_group; // null: no table is loaded
    std::vector<std::string> unsaved;   // files whose changes are in the table
    std::string news;                   // of what others have done to the file, until it is told
    // changed is true while the table has something that was not saved, and load also sets it when
    // it takes in work from last time. is_switching is true only while cb_empty sets its two
    // buttons.
    bool changed = false, is_switching = false;
    GtkWidget *tab_edit, *status, *create_date, *modification_date, *file_label, *export_path;
    // Kept as members because cb_empty has to set each of them when the other one is clicked.
    GtkWidget *empty_menu, *empty_tool;
};

std::vector<file_filter> source_filter()
{
    return {{lang_get_string("common", "Language Source file (*.lang-src)"), "*.lang-src"}};
}

std::string canonical(const std::string &file)
{
    // The error goes into a variable, so a path that cannot be resolved gives an empty string
    // instead of an exception. The weak form also accepts a file that does not exist yet, which
    // "Save as" needs.
    std::error_code missing;
    return std::filesystem::weakly_canonical(file, missing);
}

std::string written_by_both(const std::vector<std::string> &texts)
{
    // Keeps the dialog at a readable height: of 12 texts the first 10 are named and "..." stands
    // for the other two, while exactly 10 are listed without it.
    constexpr size_t MOST_NAMED = 10;
    if (texts.empty())
        return "";
    std::string all = lang_get_string(
        "common", "Others have written these texts, too. Yours stand, and theirs are in the comments:");
    // Only the first line of a text is named. Without a line break find gives npos, and substr
    // then takes the whole text.
    for (size_t i = 0; i < std::min(texts.size(), MOST_NAMED); ++i)
        all += "\n" + clv_str_valid(texts[i].substr(0, texts[i].find('\n')));
    return texts.size() > MOST_NAMED ? all + "\n..." : all;
}

// The marks tell what this session changes.
void clear_marks(group_t &table)
{
    // Only items in use lose their mark. One that is marked as changed and not used keeps it,
    // since the mask is true for it.
    for (edit_t &group : table.groups)
        for (item_t &item : group.items)
            item.changed &= !item.used;
}

// Order matters here: the menu needs the accelerators, show_info needs the labels from
// info_box_new, and the callbacks need status and tab_edit. They can use both because no callback
// of the user runs before the constructor is done.
lang_edit::lang_edit(GtkWidget *self) : window(self), accelerators(gtk_accel_group_new())
{
    gtk_window_set_title(GTK_WINDOW(self), "Calvora language editor version 1.4");
    gtk_window_add_accel_group(GTK_WINDOW(self), accelerators);
    g_object_unref(accelerators); // the window has it
    gtk_widget_set_size_request(self, 800, 600);
    gtk_window_set_default_size(GTK_WINDOW(self), std::min(1200, gdk_screen_width() - 40),
                                std::min(800, gdk_screen_height() - 60));
    gtk_window_set_position(GTK_WINDOW(self), GTK_WIN_POS_CENTER);
    // Has to come before tool_bar_new, which copies posnr into the state of its toggle button.
    if (LANG_GLOBAL.mode == 0)
        LANG_GLOBAL.posnr = true;

    GtkWidget *column = gtk_vbox_new(FALSE, 2), *pages = gtk_notebook_new();
    gtk_container_add(GTK_CONTAINER(self), column);
    gtk_box_pack_start(GTK_BOX(column), menu_bar_new(), FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(column), tool_bar_new(), FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(column), info_box_new(), FALSE, FALSE, 0);
    tab_edit = clv_tab_edit_new(accelerators, [this] { changed = true; });
    gtk_container_set_border_width(GTK_CONTAINER(tab_edit), 4);
    gtk_notebook_append_page(GTK_NOTEBOOK(pages), tab_edit,
                             gtk_label_new(lang_get_string("common", "Language Edit")));
    gtk_box_pack_start(GTK_BOX(column), pages, TRUE, TRUE, 0);
    status = clv_status_line_new();
    gtk_box_pack_start(GTK_BOX(column), status, FALSE, FALSE, 0);
    gtk_widget_show_all(column);
    show_info();
    // True keeps GTK from destroying the window by itself. cb_exit may still be refused by the
    // user, and otherwise edit destroys the window after its main loop.
    on_event(self, "delete-event", [this](GdkEvent *) { return cb_exit(), true; });
    // GTK would rather open the menus with an underlined S and M than save or mark a text as ready.
    on_event(self, "key-press-event", [self](GdkEvent *event) {
        // The accelerators get each key first. When one of them takes it, true ends the handling;
        // otherwise the key goes on to the widget with the focus, so that typing still works.
        return gtk_accel_groups_activate(G_OBJECT(self), event->key.keyval,
                                         GdkModifierType(event->key.state)) != FALSE;
    });
}

// ---- menus and tools ----

void lang_edit::add_item(GtkWidget *menu, const char *label, const char *icon, guint key,
                         GdkModifierType modifier, void (lang_edit::*call)())
{
    GtkWidget *item = gtk_image_menu_item_new_with_label(label);
    gtk_image_menu_item_set_image(GTK_IMAGE_MENU_ITEM(item),
                                  gtk_image_new_from_stock(icon, GTK_ICON_SIZE_MENU));
    // A key of 0 means that the entry has no shortcut.
    if (key)
        gtk_widget_add_accelerator(item, "activate", accelerators, key, modifier, GTK_ACCEL_VISIBLE);
    // The status line is emptied before the action, not after it, so an old message goes away and
    // the one that the action itself sets stays.
    on_signal(item, "activate", [this, call] {
        tell(LINE_DEFAULT, "");
        (this->*call)();
    });
    gtk_menu_shell_append(GTK_MENU_SHELL(menu), item);
}

GtkWidget *lang_edit::menu_bar_new()
{
    GtkWidget *bar = gtk_menu_bar_new();
    // Appends a submenu to the bar and returns the inner menu, which is what add_item and separate
    // fill. The underscore in a title marks its mnemonic.
    const auto add_menu = [&](const char *title) {
        GtkWidget *menu = gtk_menu_new(), *item = gtk_menu_item_new_with_mnemonic(title);
        gtk_menu_item_set_submenu(GTK_MENU_ITEM(item), menu);
        gtk_menu_shell_append(GTK_MENU_SHELL(bar), item);
        return menu;
    };
    const auto separate = [](GtkWidget *menu) {
        gtk_menu_shell_append(GTK_MENU_SHELL(menu), gtk_separator_menu_item_new());
    };

    GtkWidget *menu = add_menu(lang_get_string("menu", "_File"));
    add_item(menu, lang_get_string("toolbar", "Load"), "gtk-open", GDK_KEY_o, GDK_CONTROL_MASK,
             &lang_edit::cb_open);
    add_item(menu, lang_get_string("neu", "Save"), "gtk-save", GDK_KEY_s, GDK_CONTROL_MASK,
             &lang_edit::cb_save);
    add_item(menu, lang_get_string("neu", "Save as"), "gtk-save-as", GDK_KEY_s, GDK_MOD1_MASK,
             &lang_edit::cb_save_as);
    separate(menu);
    add_item(menu, lang_get_string("neu", "Exit programm"), "gtk-quit", GDK_KEY_x, GDK_MOD1_MASK,
             &lang_edit::cb_exit);

    menu = add_menu(lang_get_string("menu", "_Move"));
    add_item(menu, lang_get_string("neu", "First"), "gtk-goto-top", GDK_KEY_Home, GDK_MOD1_MASK,
             &lang_edit::cb_first);
    add_item(menu, lang_get_string("neu", "Previous"), "gtk-go-up", GDK_KEY_Up, GDK_MOD1_MASK,
             &lang_edit::cb_previous);
    add_item(menu, lang_get_string("neu", "Next"), "gtk-go-down", GDK_KEY_Down, GDK_MOD1_MASK,
             &lang_edit::cb_next);
    add_item(menu, lang_get_string("neu", "Last"), "gtk-goto-bottom", GDK_KEY_End, GDK_MOD1_MASK,
             &lang_edit::cb_last);

    menu = add_menu(LANG_GLOBAL.mode ? lang_get_string("menu", "_Export/Import")
                                     : lang_get_string("menu", "_Export"));
    constexpr GdkModifierType NONE = GdkModifierType(0);
    add_item(menu, lang_get_string("toolbar", "Export to language files (*.lang)"), "gtk-convert", 0, NONE,
             &lang_edit::cb_export);
    // Import and the files for translators are offered only when mode is not 0. tool_bar_new asks
    // the same, so a change to one of them belongs in both.
    if (LANG_GLOBAL.mode) {
        separate(menu);
        add_item(menu, lang_get_string("toolbar", "Import language file (*.lang)"), "gtk-revert-to-saved", 0,
                 NONE, &lang_edit::cb_import);
        separate(menu);
        add_item(menu, lang_get_string("menu", "Save selected language file(*.lang-src)"), "gtk-copy", 0,
                 NONE, &lang_edit::cb_save_selected_lang);
    }

    menu = add_menu(lang_get_string("menu", "Ex_tras"));
    // Made without add_item, since that makes plain entries: this one has a state, which cb_empty
    // gets with the signal.
    empty_menu =
        gtk_check_menu_item_new_with_label(lang_get_string("toolbar", "Display not translated items"));
    on_signal(empty_menu, "toggled",
              [this] { cb_empty(gtk_check_menu_item_get_active(GTK_CHECK_MENU_ITEM(empty_menu))); });
    gtk_menu_shell_append(GTK_MENU_SHELL(menu), empty_menu);

    menu = add_menu(lang_get_string("menu", "_Setup"));
    add_item(menu, lang_get_string("toolbar", "Setting"), "gtk-properties", 0, NONE, &lang_edit::cb_settings);
    return bar;
}

void lang_edit::add_tool(GtkWidget *bar, const char *icon, const char *tooltip, void (lang_edit::*call)())
{
    GtkToolItem *tool = gtk_tool_button_new_from_stock(icon);
    gtk_tool_item_set_tooltip_text(tool, tooltip);
    // Does the same as the handler in add_item, so an action behaves alike from the menu and from
    // the tool bar.
    on_signal(tool, "clicked", [this, call] {
        tell(LINE_DEFAULT, "");
        (this->*call)();
    });
    gtk_toolbar_insert(GTK_TOOLBAR(bar), tool, -1);
}

GtkWidget *lang_edit::tool_bar_new()
{
    GtkWidget *bar = gtk_toolbar_new();
    gtk_toolbar_set_style(GTK_TOOLBAR(bar), GTK_TOOLBAR_ICONS);
    const auto separate = [bar] { gtk_toolbar_insert(GTK_TOOLBAR(bar), gtk_separator_tool_item_new(), -1); };
    // The button is returned so that the caller can set its state and connect its own handler,
    // which differs for each toggle.
    const auto add_toggle = [bar](const char *icon, const char *tooltip) {
        GtkToolItem *tool = gtk_toggle_tool_button_new_from_stock(icon);
        gtk_tool_item_set_tooltip_text(tool, tooltip);
        gtk_toolbar_insert(GTK_TOOLBAR(bar), tool, -1);
        return GTK_WIDGET(tool);
    };
    add_tool(bar, "gtk-open", lang_get_string("toolbar", "Load (Ctrl+O)"), &lang_edit::cb_open);
    add_tool(bar, "gtk-save", lang_get_string("toolbar", "Save (Ctrl+S)"), &lang_edit::cb_save);
    add_tool(bar, "gtk-save-as", lang_get_string("toolbar", "Save as (ALT+S)"), &lang_edit::cb_save_as);
    separate();
    add_tool(bar, "gtk-goto-top", lang_get_string("toolbar", "First (ALT+Home)"), &lang_edit::cb_first);
    add_tool(bar, "gtk-go-up", lang_get_string("toolbar", "Previous (ALT+Up)"), &lang_edit::cb_previous);
    add_tool(bar, "gtk-go-down", lang_get_string("toolbar", "Next (ALT+Down)"), &lang_edit::cb_next);
    add_tool(bar, "gtk-goto-bottom", lang_get_string("toolbar", "Last (ALT+End)"), &lang_edit::cb_last);
    separate();
    add_tool(bar, "gtk-convert", lang_get_string("toolbar", "Export to language files (*.lang)"),
             &lang_edit::cb_export);
    if (LANG_GLOBAL.mode) {
        add_tool(bar, "gtk-revert-to-saved",
                 lang_get_string("toolbar", "Import converted language file (*.lang)"),
                 &lang_edit::cb_import);
        add_tool(bar, "gtk-copy", lang_get_string("toolbar", "Save selected languages (*.lang-src)"),
                 &lang_edit::cb_save_selected_lang);
    }
    GtkWidget *posnr = add_toggle("gtk-index", lang_get_string("toolbar", "Display position number"));
    // Set before the handler is connected, so that showing the present value does not count as a
    // click. cb_export reads posnr when it writes the files.
    gtk_toggle_tool_button_set_active(GTK_TOGGLE_TOOL_BUTTON(posnr), LANG_GLOBAL.posnr);
    on_signal(posnr, "toggled", [posnr] {
        LANG_GLOBAL.posnr = gtk_toggle_tool_button_get_active(GTK_TOGGLE_TOOL_BUTTON(posnr));
    });
    separate();
    add_tool(bar, "gtk-properties", lang_get_string("toolbar", "Settings"), &lang_edit::cb_settings);
    separate();
    empty_tool =
        add_toggle("gtk-missing-image", lang_get_string("toolbar", "Display only not translated items"));
    on_signal(empty_tool, "toggled",
              [this] { cb_empty(gtk_toggle_tool_button_get_active(GTK_TOGGLE_TOOL_BUTTON(empty_tool))); });
    separate();
    add_tool(bar, "gtk-info", lang_get_string("toolbar", "Help"), &lang_edit::cb_help);
    separate();
    add_tool(bar, "gtk-quit", lang_get_string("toolbar", "Exit"), &lang_edit::cb_exit);
    return bar;
}

GtkWidget *lang_edit::info_box_new()
{
    // Each title comes with the member that receives its value label. A new row needs only a new
    // pair and a member, since the table takes its size from this array.
    const std::pair<const char *, GtkWidget **> ROWS[] = {
        {lang_get_string("common", "Create date:"), &create_date},
        {lang_get_string("common", "Modification date:"), &modification_date},
        {lang_get_string("common", "File:"), &file_label},
        {lang_get_string("common", "Export path:"), &export_path},
    };
    GtkWidget *table = gtk_table_new(std::size(ROWS), 2, FALSE);
    gtk_table_set_col_spacings(GTK_TABLE(table), 8);
    for (guint row = 0; const auto &[title, value] : ROWS) {
        GtkWidget *label = gtk_label_new(title);
        *value = gtk_label_new(nullptr);
        // A long path loses its middle, so that its beginning and the file name stay readable.
        gtk_label_set_ellipsize(GTK_LABEL(*value), PANGO_ELLIPSIZE_MIDDLE);
        // The values can be selected with the mouse for copying. Making a label selectable also
        // lets it take the focus, so that is switched off afterwards and the Tab key passes over
        // these rows.
        gtk_label_set_selectable(GTK_LABEL(*value), TRUE);
        gtk_widget_set_can_focus(*value, FALSE);
        for (GtkWidget *one : {label, *value})
            gtk_misc_set_alignment(GTK_MISC(one), 0, 0.5);
        widget_at_least(label, 120);
        gtk_table_attach(GTK_TABLE(table), label, 0, 1, row, row + 1, GTK_FILL, GTK_FILL, 0, 0);
        gtk_table_attach(GTK_TABLE(table), *value, 1, 2, row, row + 1,
                         GtkAttachOptions(GTK_EXPAND | GTK_FILL), GTK_FILL, 0, 0);
        ++row;
    }
    return clv_frame_new(nullptr, table);
}

// ---- what it shows and says ----

void lang_edit::show_info()
{
    // File names and folders may hold bytes that are not UTF-8, which GTK labels do not accept, so
    // every value passes through clv_str_valid.
    const auto show = [](GtkWidget *label, const std::string &text) {
        gtk_label_set_text(GTK_LABEL(label), clv_str_valid(text).c_str());
    };
    // Without a table the dates are empty. "Unknown" is for a table that is loaded but has no
    // creation date, or has 0 as its modification time.
    const char *unknown = lang_get_string("common", "Unknown");
    if (!def_group)
        unknown = "";
    show(file_label, def_file);
    show(create_date, def_group && !def_group->create_date.empty() ? def_group->create_date : unknown);
    show(modification_date,
         def_group && def_group->mtime ? sprintf_date("%Y-%m-%d %H:%M:%S", def_group->mtime) : unknown);
    show(export_path, ini.dst_dir);
}

bool lang_edit::may_discard()
{
    // Without changes there is no question, and no kept file either: whenever unsaved has entries,
    // changed is true.
    if (!changed)
        return true;
    if (!clv_yes_no(window, lang_get_string("common", "Discard changes ?")))
        return false;
    // The user has given the changes up, so the files that keep them go as well. changed stays
    // true, because the table is still there: if the file chooser is then cancelled, the next
    // attempt to leave asks again.
    forget_unsaved();
    return true;
}

void lang_edit::tell(int type, const char *text) { clv_status_line_set_text(status, type, text); }

void lang_edit::tell_error(const char *text)
{
    // The dialog can be overlooked once it is closed, so the same text also stays in the status
    // line until the next action.
    tell(LINE_ERROR, text);
    clv_status_msg(window, icon_get("dlg_error"), text);
}

void lang_edit::tell_done(const char *text)
{
    tell(LINE_READY, text);
    // Success alone is told in the status line only. When there is news as well, both go into one
    // dialog, with the success first, then an empty line, then the news.
    if (!news.empty())
        news.insert(0, text + std::string("\n\n"));
    tell_news();
}

void lang_edit::tell_news()
{
    // news is emptied before the dialog opens, so it is told once even if something calls this
    // again while the dialog is up.
    if (const std::string text = std::exchange(news, ""); !text.empty())
        clv_status_msg(window, icon_get("dlg_info"), text.c_str());
}

bool lang_edit::nothing_to_do()
{
    // Callbacks return at once when this is true, and after it they use *def_group without another
    // check. A new action that needs the table has to begin in the same way.
    if (def_group)
        return false;
    tell(LINE_INFO, lang_get_string("common", "Nothing to do"));
    clv_status_msg(window, icon_get("dlg_info"), lang_get_string("status", "Nothing to do"));
    return true;
}

// ---- files ----

void lang_edit::keep_unsaved()
{
    // Comes before the test of changed, so that the test already sees what this call brings into
    // the table.
    clv_tab_edit_update(tab_edit);
    if (changed && def_group) {
        // def_text is written along with the table, because the next load needs the state that the
        // changes were made on. An empty name means that writing failed; the older files in
        // unsaved are then left alone.
        if (const std::string file = unsaved_write(def_file, def_text, *def_group); !file.empty()) {
            forget_unsaved(); // this one has it all
            unsaved = {file};
            // Makes edit open this file again when it is started without one.
            ini.unsaved = def_file;
        } else {
            LogPrint(LOG_TIME, "lang: ERROR the changes of >%s< are lost\n", def_file.c_str());
        }
    }
    // Written in every case, since folders and other settings may have changed even when the table
    // has not.
    ini.write();
}

void lang_edit::forget_unsaved()
{
    // The list is emptied in the same step, so a second call finds nothing to delete.
    for (const std::string &file : std::exchange(unsaved, {}))
        clv_unlink(file.c_str());
}

// The table before stays when the new one cannot be read.
bool lang_edit::load(const std::string &file)
{
    // Kept work is looked up under this path, so a file that is opened through a link or a
    // relative path still finds its own.
    const std::string source = canonical(file);
    auto text = clv_read_file(source.c_str());
    auto table = text ? lang_read_text(*text, source.c_str()) : nullptr;
    // Done before kept work is merged in, so that this cannot take away marks which the merge
    // brings. Those changes still belong to the user's unsaved work.
    if (table)
        clear_marks(*table);
    std::vector<std::string> taken, by_both;
    // Each piece of kept work is merged on top of the result of the one before. Without a readable
    // file the first piece supplies the table it was based on, and the text that goes with it
    // becomes def_text.
    for (const unsaved_work &work : unsaved_read(source)) {
        if (!table) { // it has gone since, or has an error
            text = work.source_text;
            table = std::make_unique<group_t>(*work.before);
        }
        std::ranges::move(lang_merge(*work.before, *work.mine, *table), std::back_inserter(by_both));
        taken.push_back(work.file);
    }
    // Up to here no member has been touched, which is why a failed load leaves the window as it
    // was.
    if (!table)
        return false;
    const auto is_shown = [this](const lang_t &lang) {
        return !lang.language.empty() && (lang.language == shown.first || lang.language == shown.second);
    };
    // The wanted languages replace the choice in the file only if the table has at least one of
    // them. With de and fr wanted and a table of en and de, only de is marked; with en and it, the
    // marks of the file stand.
    if (std::ranges::any_of(table->langs, is_shown))
        for (lang_t &lang : table->langs)
            lang.edit = is_shown(lang);
    // The page gets the new table while def_group still owns the one before, so it never points at
    // a table that has been freed. The later move changes the owner, not the address.
    clv_tab_edit_set(tab_edit, table.get());
    clv_tab_edit_focus(tab_edit);
    if (!taken.empty())
        tell(LINE_INFO,
             lang_get_string("common", "The changes that were not saved last time are here again"));
    else if (misc_select_edit_lang(*table).first.empty())
        tell(LINE_INFO, lang_get_string("common", "Please select first language"));
    def_group = std::move(table);
    def_file = source; // choosers begin in its folder
    def_text = std::move(*text);
    if (ini.unsaved == source) // that of another one still waits
        ini.unsaved.clear();
    // The next file chooser begins in this folder, and so does the folder chooser for the
    // translators' files.
    ini.lang_src_path = clv_split_path_file(def_file).directory;
    // The kept files are not deleted yet. They stay until the table is saved or discarded, so a
    // crash before that loses nothing of them.
    unsaved = std::move(taken);
    changed = !unsaved.empty();
    // Only stored here. cb_open tells it right after loading, and edit does so once the window is
    // on show.
    news = written_by_both(by_both);
    show_info();
    return true;
}

void lang_edit::cb_open()
{
    if (!may_discard())
        return;
    const std::string file = file_sel_read(window, lang_get_string("common", "open file"),
                                           ini.lang_src_path.c_str(), nullptr, source_filter());
    // An empty name means that the user cancelled. Then, as after an error, the table before stays
    // in place.
    if (!file.empty() && !load(file))
        tell_error((lang_get_string("common", "Error in language file") + ('\n' + file)).c_str());
    tell_news();
}

void lang_edit::cb_save()
{
    if (nothing_to_do())
        return;
    clv_tab_edit_update(tab_edit);
    save_to(def_file);
}

// What others have saved since this user has the file. False: it cannot be read any more.
bool lang_edit::take_in_others()
{
    const auto text = clv_read_file(def_file.c_str());
    // errno has to be read directly after the failed read. A file that is gone is no obstacle,
    // since write makes it anew; with any other error its content is unknown, and saving stops.
    if (!text)
        return errno == ENOENT; // it comes back
    // Nobody else has saved, so there is nothing to merge and the page need not be refreshed.
    if (*text == def_text)
        return true;
    // Three states meet here: the text this user started from, the table as edited, and the file
    // as it is now. The first one tells which side has changed a text.
    const auto before = lang_read_text(def_text, def_file.c_str()),
               now = lang_read_text(*text, def_file.c_str());
    if (!before || !now)
        return false;
    for (lang_t &lang : before->langs)
        lang.edit = false; // so that the languages on show stay
    const std::string both = written_by_both(lang_merge(*before, *def_group, *now));
    // Told by tell_done when the save succeeds. If writing fails after this, the news waits for
    // the next time.
    news = lang_get_string("common", "What others have saved meanwhile is in it, too.") +
           (both.empty() ? "" : "\n\n" + both);
    // The contents are swapped and the owner stays, so the address that the page holds remains
    // valid. now has the old items afterwards and frees them on return, which is why the refresh
    // must come before that.
    std::swap(*def_group, *now);
    // The table now includes this version, so it is the base for the next comparison. With the old
    // text as base, the same changes would be merged a second time.
    def_text = *text;
    clv_tab_edit_refresh(tab_edit); // as long as the items before are there
    return true;
}

// Null, or what went wrong.
const char *lang_edit::write(const std::string &path)
{
    // path itself is used for writing, while file serves for the turn and for the comparison,
    // where two spellings of one file must count as the same.
    const std::string file = canonical(path);
    const file_turn turn(file); // what others save between reading and writing would be gone
    // turn lives until the function returns, so reading, merging and writing all happen within it,
    // and each early return gives it up.
    if (!turn.is_ours())
        return lang_get_string("status", "Error write file");
    // Merging is for the table's own file only. A file chosen under another name is replaced
    // without reading it.
    if (file == def_file && !take_in_others())
        return lang_get_string(
            "status", "The file has an error since others have changed it. \"Save as\" keeps your work.");
    // Set before the text is made, and after the merge, which exchanges the contents of the table
    // and would bring back the time from the file.
    def_group->mtime = time(nullptr);
    std::string text = lang_text(path, *def_group);
    if (lang_write_text(path.c_str(), text) != 0)
        return lang_get_string("status", "Error write file");
    // The next save finds the file equal to def_text and skips the merge. After writing to another
    // path def_text stays, because it belongs to def_file.
    if (file == def_file)
        def_text = std::move(text);
    return nullptr;
}

void lang_edit::save_to(const std::string &path)
{
    // On an error changed and the kept files stay as they are, so closing the window still asks
    // and the work can still be recovered.
    if (const char *error = write(path))
        return tell_error(error);
    // Only after a successful write, since until then these files may be the only copy of the
    // changes on disk.
    forget_unsaved();
    changed = false;
    show_info();
    tell_done(lang_get_string("status", "Write file successfull"));
}

void lang_edit::cb_save_as()
{
    if (nothing_to_do())
        return;
    clv_tab_edit_update(tab_edit);
    const path_parts parts = clv_split_path_file(def_file);
    const std::string file =
        file_sel_write(window, lang_get_string("common", "Save as (*.lang-src)"), parts.directory.c_str(),
                       parts.file.c_str(), source_filter(), "lang-src");
    // def_file does not change with this: a later Save goes to the file that was loaded.
    if (!file.empty())
        save_to(file);
}

// For translators of one language each: the first one chosen, and beside it each other one.
void lang_edit::cb_save_selected_lang()
{
    if (nothing_to_do())
        return;
    clv_tab_edit_update(tab_edit);
    const std::string first = misc_select_edit_lang(*def_group).first;
    if (first.empty())
        return tell_error(lang_get_string("common", "Please select first language"));
    const std::string folder =
        dir_sel(window, lang_get_string("define", "Browse destination directory"), ini.lang_src_path.c_str());
    if (folder.empty())
        return;
    // Taken once before the loop, so all files of one run carry the same time even if the minute
    // changes meanwhile.
    const std::string date = sprintf_date("%Y-%m-%d-%H-%M", time(nullptr));
    bool written = true;
    // With en as the first language and de and fr beside it, this writes two files, one with en
    // and de and one with en and fr. Languages without a name are passed over.
    for (const lang_t &lang : def_group->langs) {
        if (lang.language == first || lang.language.empty())
            continue;
        const std::string name = date + '-' + first + '-' + lang.language + "-out.lang-src";
        // One failure does not end the loop: the other languages are still written, and written
        // remembers the failure. A language name with a slash would lead into another folder, so
        // misc_is_lang_name refuses it before anything is written.
        written &= misc_is_lang_name(name) && lang_write_file((folder + '/' + name).c_str(), *def_group,
                                                              {.only = {first, lang.language}}) == 0;
    }
    if (written)
        tell_done(lang_get_string("status", "Write file/s successfull"));
    else
        tell_error(lang_get_string("status", "Error write file/s"));
}

// ---- compiled files ----

void lang_edit::cb_export()
{
    if (nothing_to_do())
        return;
    clv_tab_edit_update(tab_edit);
    // The system folder often needs more rights than the user has. Clearing it after the message
    // leads to the next step, which asks for another folder.
    if (ini.dst_dir == LANG_GLOBAL.system_dst_dir && access(ini.dst_dir.c_str(), W_OK) != 0) {
        tell_error(lang_get_string("common",
                                   "ERROR: Run lang.exe as administrator to have the permissions to "
                                   "write to the PROGRAMFILES directory!"));
        ini.dst_dir.clear();
    }
    if (ini.dst_dir.empty())
        ini.dst_dir =
            dir_sel(window, lang_get_string("split", "Destination path"), LANG_GLOBAL.custom_dst_dir.c_str());
    // Before the check below, so the window shows the folder just chosen, or an empty one when the
    // user cancelled.
    show_info();
    if (ini.dst_dir.empty())
        return tell_error(lang_get_string("common", "ERROR: No destination directory"));
    if (split_file(*def_group, {.dst_dir = ini.dst_dir, .posnr = LANG_GLOBAL.posnr}) != 0)
        return tell_error(lang_get_string("status", "ERROR: writing language files"));
    const char *done = lang_get_string("common", "Writing language files successfull");
    tell(LINE_READY, done);
    const std::string text = clv_strdup_printf(
        "Path: %s\n%s\n%s", ini.dst_dir.c_str(), done,
        lang_get_string("status", "Please select \"[your language]-edit\" in kvn-config or restart KVN"));
    clv_status_msg(window, icon_get("dlg_info"), text.c_str());
}

void lang_edit::cb_import()
{
    if (nothing_to_do())
        return;
    clv_tab_edit_update(tab_edit);
    const std::string file =
        file_sel_read(window, lang_get_string("common", "read file"), ini.lang_import_path.c_str(), nullptr,
                      {{lang_get_string("common", "Language file (*.lang)"), "*.lang"}});
    if (file.empty())
        return;
    const auto imported = lang_import_new(file.c_str());
    // Remembered even if the file turns out to be unusable, so that the next attempt begins in the
    // same folder.
    ini.lang_import_path = clv_split_path_file(file).directory;
    if (!imported || imported->entries.empty())
        return tell_error(lang_get_string("status", "ERROR: Load file"));
    // A file that names no language gets the name from its own file name, so de.lang counts as de.
    // If that leaves nothing either, the import stops before it touches the table.
    if (imported->language.empty())
        imported->language = clv_del_cmp_file_ext(clv_split_path_file(file).file, "lang");
    if (imported->language.empty())
        return tell_error(lang_get_string("status", "ERROR: No language"));
    if (!lang_import(*def_group, *imported))
        return tell_error(lang_get_string("status", "ERROR: Import file"));
    changed = true;
    // The import has changed the table behind the page, so the page has to show it anew.
    clv_tab_edit_refresh(tab_edit);
}

// ---- the rest ----

void lang_edit::cb_settings()
{
    if (nothing_to_do())
        return;
    clv_tab_edit_update(tab_edit);
    // The dialog works on the table and on ini themselves, not on copies. The callbacks pass on
    // what else depends on it: the changed flag, the languages on show and the page's whatsnew
    // value.
    define_open(window, *def_group, ini,
                {.changed = [this] { changed = true; },
                 .languages_changed = [this] { clv_tab_edit_refresh(tab_edit); },
                 .whatsnew_changed = [this](int64_t from) { clv_tab_edit_whatsnew(tab_edit, from); }});
    clv_tab_edit_refresh(tab_edit); // the languages may have other names
    show_info();
}

// The menu and the tool bar show the same.
void lang_edit::cb_empty(bool only_untranslated)
{
    // Setting a button below sends "toggled" again and leads back here. The flag ends that inner
    // call, so the page is switched once for each click.
    if (is_switching)
        return;
    is_switching = true;
    // Without a table the user gets the message and the value becomes false, so the button that
    // was just clicked goes back to off.
    only_untranslated &= !nothing_to_do();
    gtk_check_menu_item_set_active(GTK_CHECK_MENU_ITEM(empty_menu), only_untranslated);
    gtk_toggle_tool_button_set_active(GTK_TOGGLE_TOOL_BUTTON(empty_tool), only_untranslated);
    clv_tab_edit_empty(tab_edit, only_untranslated);
    is_switching = false;
}

void lang_edit::cb_help()
{
    const std::string manual = LANG_GLOBAL.doc_dir + "/lang.pdf";
    if (!clv_exists(manual.c_str()) || open_document(manual.c_str()) != 0)
        tell_error(lang_get_string("common", "Error: Manual not found."));
}

void lang_edit::cb_exit()
{
    if (!may_discard())
        return;
    // Reached only when the user really leaves. A failure is logged and does not keep the window
    // open.
    if (!ini.write())
        LogPrint(LOG_TIME, "lang: ERROR write lang.lang-ini\n");
    misc_destroy();
}

GType lang_edit_get_type()
{
    // GObject accepts a type name only once in a process, so the static makes sure that the class
    // is registered on the first call alone.
    static const GType type = widget_class<lang_edit>("ClvLangEdit", GTK_TYPE_WINDOW);
    return type;
}

// Khmer needs a font of its own: only where there is one, since GTK would take any other instead.
void use_khmer_font()
{
    PangoFontFamily **families;
    int count;
    // The array belongs to the caller and is freed below, while the families in it belong to the
    // font map and must not be freed.
    pango_font_map_list_families(pango_cairo_font_map_get_default(), &families, &count);
    const bool is_there = std::any_of(families, families + count, [](PangoFontFamily *family) {
        return strcmp(pango_font_family_get_name(family), "Khmer UI") == 0;
    });
    g_free(families);
    if (is_there)
        gtk_rc_parse_string(
            R"(style "custom-font" { font_name = "Khmer UI 10" } class "*" style "custom-font")");
}

} // namespace

GtkWidget *edit_window_new(const edit_langs &shown)
{
    GtkWidget *window = widget_new(lang_edit_get_type());
    // Set after the constructor, which does not use it, and before any load, which does.
    members<lang_edit>(window).shown = shown;
    return window;
}

bool edit_window_load(GtkWidget *window, const std::string &file)
{
    return members<lang_edit>(window).load(file);
}

void edit_window_keep_unsaved(GtkWidget *window) { members<lang_edit>(window).keep_unsaved(); }

int edit(const std::string &file, const edit_langs &shown)
{
    // Before the window is made, so that its widgets already get the style.
    use_khmer_font();
    GtkWidget *window = edit_window_new(shown);
    unsaved_keep_with(window, [window] { edit_window_keep_unsaved(window); });
    // On a signal the work is written first and the end comes after it. The other way round there
    // might be no table left to keep.
    app_end_on_signal([] {
        unsaved_keep_all();
        misc_destroy();
    });
    const bool loaded = file.empty() || edit_window_load(window, file);
    // Only when no file was asked for. The name is copied because load clears ini.unsaved while it
    // runs. The result is ignored: if that work cannot be loaded, the user simply gets an empty
    // window.
    if (const std::string unsaved = members<lang_edit>(window).ini.unsaved; file.empty() && !unsaved.empty())
        edit_window_load(window, unsaved);
    if (loaded) {
        gtk_widget_show(window);
        // Posted and not called, so that the dialog comes up over a window that is already there.
        // unless_gone drops the call if the window has been destroyed by then.
        gui_post(unless_gone(window, [window] { members<lang_edit>(window).tell_news(); }));
        kvn_gtk_main();
    } else {
        puts("Error in language file");
    }
    // Also done when loading failed, since the window was made before the file was read.
    gtk_widget_destroy(window);
    widgets_end();
    return !loaded;
}
