/*
 * Lists the used items of a group table beside an editor for up to two languages, with a search
 * over key and translations. set numbers the items, caches their search texts and fills the list;
 * filter matches the typed words against that cache. A change of selection leads to show_selected,
 * which brings the old item up to date before it shows the new one. Rows and shown point into the
 * table, so it must outlive them, and set has to run again when its items change place. The public
 * functions fetch the state kept with the widget and pass the call on.
 */
#include "clv_tab_edit.h"

#include "clv_text.h"
#include "dialog/record_table.h"
#include "dialog/search_table.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/sprintf_date.h"
#include "lang_global.h"

#include <gdk/gdkkeysyms.h>

#include <algorithm>
#include <iterator>
#include <optional>
#include <sstream>

namespace
{

struct tab_row {
    const edit_t *group;
    item_t *item;
};

// What searches look in: the key and both translations, in small letters.
struct search_texts {
    std::string name, first, second;
};

// The position serves as the row's key, which is how set finds a row again with select.
std::string key_of(const tab_row &row) { return std::to_string(row.item->pos); }

struct clv_tab_edit {
    explicit clv_tab_edit(GtkWidget *self);
    GtkWidget *search_row_new();
    void connect_window(GtkAccelGroup *accelerators);
    void set(group_t *its);
    void update();
    void show_selected();
    void filter();
    bool fits(const tab_row &row, const std::vector<std::string> &words);
    void read_texts(const item_t &item);
    void show_count();
    void move(int by);
    void move_to(int row);
    int rows() const
    {
        // Counts the top rows of the model on show, so rows that the filter hides are left out.
        return gtk_tree_model_iter_n_children(gtk_tree_view_get_model(list->view()), nullptr);
    }
    std::string shown_text(const tab_row &row, const std::string &language) const;

    std::optional<record_table<tab_row>> list;
    GtkWidget *search, *find, *text, *count, *ready;
    group_t *table = nullptr;
    edit_langs chosen;
    std::vector<search_texts> texts; // by position, counted from 1
    // The item in the editor, null when there is none. Handlers compare against it to tell a
    // user's click from a change made by code.
    item_t *shown = nullptr;
    // How many items the table has in use, whether or not the filter shows them.
    int used = 0;
    // While is_showing is true, show_selected does nothing.
    bool only_untranslated = false, is_showing = false;
    // Items with an earlier ctime are hidden; 0 sets no limit.
    int64_t whatsnew_from = 0;
    // Filled in after the constructor has run, so nothing may call it during construction.
    std::function<void()> changed;
};

// The first line, as far as a cell has room.
std::string clv_tab_edit::shown_text(const tab_row &row, const std::string &language) const
{
    const std::string all = misc_text_of(misc_select_lang_entry(row.item->langs, language));
    const std::string line = all.substr(0, all.find('\n'));
    // Counts characters, not bytes, so a letter of several bytes is not cut in two. The minimum
    // keeps the end within a line shorter than 32 characters.
    g_autofree char *start =
        g_utf8_substring(line.c_str(), 0, std::min(32L, g_utf8_strlen(line.c_str(), -1)));
    return start;
}

clv_tab_edit::clv_tab_edit(GtkWidget *self)
{
    std::vector<record_column<tab_row>> columns = {
        {lang_get_string("tab-edit", "Pos"), 50, key_of,
         [](const tab_row &row) { return static_cast<double>(row.item->pos); }},
        {.title = lang_get_string("tab-edit", "Ready"),
         .width = 50,
         .checked = [](const tab_row &row) { return row.item->ready; },
         .toggled =
             [this](const tab_row &row) {
                 // The item changes before the check button does. The button's own handler then
                 // finds both equal and returns, so changed runs once.
                 row.item->ready = !row.item->ready;
                 changed();
                 if (row.item == shown)
                     gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(ready), row.item->ready);
             }},
        {lang_get_string("tab-edit", "Item"), 200, [](const tab_row &row) { return row.item->name; }},
        {lang_get_string("tab-edit", "Group"), 80, [](const tab_row &row) { return row.group->name; }}};
    // These become columns 4 and 5, after Pos, Ready, Item and Group. set gives them their titles
    // by these numbers, so a column added before them has to change the numbers there.
    if (LANG_GLOBAL.mode) {
        columns.push_back({lang_get_string("tab-edit", "Language 1"), 140,
                           [this](const tab_row &row) { return shown_text(row, chosen.first); }});
        columns.push_back({lang_get_string("tab-edit", "Language 2"), 140,
                           [this](const tab_row &row) { return shown_text(row, chosen.second); }});
    }
    columns.push_back({lang_get_string("tab-edit", "Date"), 130,
                       [](const tab_row &row) { return sprintf_date("%Y-%m-%d %H:%M:%S", row.item->ctime); },
                       [](const tab_row &row) { return static_cast<double>(row.item->ctime); }});
    list.emplace(std::move(columns), key_of, [](const tab_row &row) { return row.item->name; });

    GtkWidget *column = gtk_vbox_new(FALSE, 4), *paned = gtk_hpaned_new(), *left = gtk_vbox_new(FALSE, 4),
              *right = gtk_vbox_new(FALSE, 4);
    gtk_box_pack_start(GTK_BOX(self), column, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(column), paned, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(left), search_row_new(), FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(left), list->scrolled, TRUE, TRUE, 0);
    count = gtk_label_new(nullptr);
    gtk_misc_set_alignment(GTK_MISC(count), 0, 0.5);
    gtk_box_pack_start(GTK_BOX(left), count, FALSE, FALSE, 0);
    gtk_paned_pack1(GTK_PANED(paned), left, TRUE, TRUE);
    gtk_paned_set_position(GTK_PANED(paned), 450);

    text = clv_text_new([this] { changed(); });
    gtk_box_pack_start(GTK_BOX(right), text, TRUE, TRUE, 0);
    ready = gtk_check_button_new_with_label(lang_get_string("tab-edit", "Ready"));
    gtk_widget_set_tooltip_text(ready, lang_get_string("common", "Toggle ready (ALT+M)"));
    gtk_widget_set_sensitive(ready, FALSE); // until a text is shown
    gtk_box_pack_start(GTK_BOX(right), ready, FALSE, FALSE, 0);
    gtk_paned_pack2(GTK_PANED(paned), right, TRUE, FALSE);
    gtk_widget_show_all(column);

    on_signal(list->selection(), "changed", [this] { show_selected(); });
    on_signal(ready, "toggled", [this] {
        const bool is_ready = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(ready));
        // Also stops here when show_selected sets the button for another item, because shown is
        // already that item. Merely choosing a row therefore does not count as a change.
        if (!shown || shown->ready == is_ready)
            return;
        shown->ready = is_ready;
        changed();
        // The list reads ready from the item as it draws, so it needs to be drawn again to show
        // the new state.
        gtk_widget_queue_draw(list->scrolled);
    });
}

GtkWidget *clv_tab_edit::search_row_new()
{
    GtkWidget *row = gtk_hbox_new(FALSE, 4);
    find = gtk_button_new();
    gtk_container_add(GTK_CONTAINER(find), gtk_image_new_from_stock("gtk-find", GTK_ICON_SIZE_MENU));
    gtk_widget_set_tooltip_text(find, lang_get_string("common", "Find (Ctrl+F)"));
    search = gtk_entry_new();
    gtk_widget_set_name(search, "lang-search");
    on_signal(find, "clicked", [this] { gtk_widget_grab_focus(search); });
    // The selection stays if its row still fits; otherwise the first row found is taken.
    on_signal(search, "changed", [this] {
        filter();
        if (!list->selected())
            move_to(0);
    });
    // Return and Down lead to what was found.
    on_signal(search, "activate", [this] { move_to(0); });
    on_event(search, "key-press-event", [this](GdkEvent *event) {
        // False leaves the key to the entry and to other handlers, as for Alt+Down.
        if (event->key.keyval != GDK_KEY_Down || event->key.state & GDK_MOD1_MASK)
            return false;
        move_to(0);
        gtk_widget_grab_focus(GTK_WIDGET(list->view()));
        return true;
    });
    gtk_box_pack_start(GTK_BOX(row), find, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(row), search, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(row), search_clear_button_new(search), FALSE, FALSE, 0);
    return row;
}

void clv_tab_edit::connect_window(GtkAccelGroup *accelerators)
{
    // The keys act as clicks, so they run the same handlers as the mouse. GTK passes over Alt+M
    // while the ready button is insensitive.
    gtk_widget_add_accelerator(find, "clicked", accelerators, GDK_KEY_f, GDK_CONTROL_MASK, GTK_ACCEL_VISIBLE);
    gtk_widget_add_accelerator(ready, "clicked", accelerators, GDK_KEY_m, GDK_MOD1_MASK, GTK_ACCEL_VISIBLE);
}

void clv_tab_edit::set(group_t *its)
{
    // The old row is looked up only when the same table comes again. The names are copied because
    // list->set below replaces the row.
    const tab_row *const row = shown && its == table ? list->selected() : nullptr;
    const std::string group_before = row ? row->group->name : "", name_before = row ? row->item->name : "";
    int position = 1;
    table = its;
    shown = nullptr;
    chosen = table ? misc_select_edit_lang(*table) : edit_langs();
    // The two columns exist only if mode was set when the widget was made.
    if (LANG_GLOBAL.mode)
        for (int number = 0; const std::string &language : {chosen.first, chosen.second})
            gtk_tree_view_column_set_title(gtk_tree_view_get_column(list->view(), 4 + number++),
                                           clv_str_valid(language).c_str());
    std::vector<tab_row> rows_of_table;
    texts.clear();
    if (table)
        for (edit_t &group : table->groups)
            for (item_t &item : group.items)
                if (item.used) {
                    rows_of_table.push_back({&group, &item});
                    // Taken after the push, so numbering starts at 1 and has no gaps, whatever
                    // unused items lie between. The cache entry at pos - 1 must exist before
                    // read_texts writes to it.
                    item.pos = static_cast<int>(rows_of_table.size());
                    if (item.name == name_before && group.name == group_before)
                        position = item.pos;
                    texts.emplace_back();
                    read_texts(item);
                }
    used = static_cast<int>(rows_of_table.size());
    is_showing = true; // rows of the old table may not be read any more
    list->set(std::move(rows_of_table));
    is_showing = false;
    filter();
    // Fails when the filter hides the old row, and then the first visible one is taken.
    if (!list->select(std::to_string(position)))
        move_to(0);
    // Called directly as well, since no signal need come when the list is empty or the selection
    // stays the same; the editor would then keep its old state.
    show_selected();
}

void clv_tab_edit::update()
{
    clv_text_update(text);
    // The cache would otherwise still hold the text from before the edit, and searches would miss
    // the new one.
    if (shown)
        read_texts(*shown);
}

void clv_tab_edit::read_texts(const item_t &item)
{
    const auto in = [&](const std::string &language) {
        // The typed words go through search_text as well, so both sides are compared in the same
        // form.
        return search_text(misc_text_of(misc_select_lang_entry(item.langs, language)));
    };
    texts[static_cast<size_t>(item.pos) - 1] = {search_text(item.name), in(chosen.first), in(chosen.second)};
}

void clv_tab_edit::show_selected()
{
    if (is_showing)
        return;
    // Has to come before shown changes, because it refreshes the cache of the item being left.
    update();
    const tab_row *row = table ? list->selected() : nullptr;
    // Set before the button below, whose handler compares with it.
    shown = row ? row->item : nullptr;
    clv_text_set(text, chosen, row ? row->group : nullptr, shown);
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(ready), shown && shown->ready);
    gtk_widget_set_sensitive(ready, shown != nullptr);
}

// All words in the key, or all in one of the translations.
bool clv_tab_edit::fits(const tab_row &row, const std::vector<std::string> &words)
{
    const search_texts &its = texts[static_cast<size_t>(row.item->pos) - 1];
    if (row.item->ctime < whatsnew_from)
        return false;
    if (only_untranslated && !chosen.first.empty()) { // else nothing is translated
        const auto is_missing = [](const std::string &language, const std::string &translation) {
            // A language that is not chosen does not count as missing. With only the first one
            // chosen, a row stays just when its first translation is blank.
            return !language.empty() && translation.find_first_not_of(" \t\r\n") == translation.npos;
        };
        if (!is_missing(chosen.first, its.first) && !is_missing(chosen.second, its.second))
            return false;
    }
    // Words are not spread over several texts: "open file" does not find an item with open in its
    // key and file in a translation. An empty word list fits every text.
    return std::ranges::any_of(std::initializer_list<const std::string *>{&its.name, &its.first, &its.second},
                               [&](const std::string *in) {
                                   return std::ranges::all_of(words, [&](const std::string &word) {
                                       return in->find(word) != in->npos;
                                   });
                               });
}

void clv_tab_edit::filter()
{
    // Brings in the latest edits first, so that the search sees them.
    update();
    std::istringstream typed(search_text(gtk_entry_get_text(GTK_ENTRY(search))));
    const std::vector<std::string> words(std::istream_iterator<std::string>(typed), {});
    const bool all = words.empty() && !only_untranslated && !whatsnew_from;
    // An empty function stands for no condition. Otherwise the words are copied into the function,
    // since the list keeps it after this call has ended.
    list->show_only(all ? std::function<bool(const tab_row &)>()
                        : [this, words](const tab_row &row) { return fits(row, words); });
    show_count();
}

void clv_tab_edit::show_count()
{
    const int found = rows();
    // Gives 340 when all are visible and 12 / 340 when a filter hides some.
    const std::string number =
        found == used ? std::to_string(used) : std::to_string(found) + " / " + std::to_string(used);
    gtk_label_set_text(GTK_LABEL(count), (number + ' ' + lang_get_string("tab-edit", "Items")).c_str());
}

void clv_tab_edit::move_to(int row)
{
    // Makes a step beyond either end do nothing; for an empty list, last asks for row -1 and stops
    // here too.
    if (row < 0 || row >= rows())
        return;
    GtkTreePath *path = gtk_tree_path_new_from_indices(row, -1);
    // Placing the cursor also selects the row, and the selection's signal then brings the item
    // into the editor.
    gtk_tree_view_set_cursor(list->view(), path, nullptr, FALSE);
    gtk_tree_path_free(path);
}

// From the cursor, which stands where the last row was when that has gone from the list.
void clv_tab_edit::move(int by)
{
    // If the selected row 4 has been filtered out, the next one has moved up to row 4; a step of 1
    // would skip it.
    if (!list->selected())
        by = 0;
    GtkTreePath *path;
    gtk_tree_view_get_cursor(list->view(), &path, nullptr);
    move_to(path ? gtk_tree_path_get_indices(path)[0] + by : 0);
    gtk_tree_path_free(path);
}

clv_tab_edit &self_of(GtkWidget *tab_edit) { return members<clv_tab_edit>(tab_edit); }

} // namespace

GType clv_tab_edit_get_type()
{
    // Static, so the type is registered on the first call only; GObject refuses a second type of
    // the same name.
    static const GType type = widget_class<clv_tab_edit>("ClvTabEdit", GTK_TYPE_HBOX);
    return type;
}

GtkWidget *clv_tab_edit_new(GtkAccelGroup *accelerators, std::function<void()> changed)
{
    GtkWidget *tab_edit = widget_new(clv_tab_edit_get_type());
    self_of(tab_edit).changed = std::move(changed);
    self_of(tab_edit).connect_window(accelerators);
    return tab_edit;
}

void clv_tab_edit_set(GtkWidget *tab_edit, group_t *table)
{
    clv_tab_edit &self = self_of(tab_edit);
    clv_text_drop(self.text);
    self.whatsnew_from = 0;
    // If the entry held text, this runs filter at once, which still reads the old table. That
    // table must therefore exist until this function returns.
    gtk_entry_set_text(GTK_ENTRY(self.search), "");
    // Makes set start at the first item instead of looking for the old one.
    self.shown = nullptr;
    clv_text_set(self.text, {}, nullptr, nullptr);
    self.set(table);
}

void clv_tab_edit_update(GtkWidget *tab_edit) { self_of(tab_edit).update(); }

// Unlike clv_tab_edit_set this keeps the search and the date limit, and set looks for the selected
// item again by group and name.
void clv_tab_edit_refresh(GtkWidget *tab_edit)
{
    clv_tab_edit &self = self_of(tab_edit);
    clv_text_drop(self.text);
    self.set(self.table);
}

void clv_tab_edit_first(GtkWidget *tab_edit) { self_of(tab_edit).move_to(0); }
void clv_tab_edit_prev(GtkWidget *tab_edit) { self_of(tab_edit).move(-1); }
void clv_tab_edit_next(GtkWidget *tab_edit) { self_of(tab_edit).move(1); }
void clv_tab_edit_last(GtkWidget *tab_edit) { self_of(tab_edit).move_to(self_of(tab_edit).rows() - 1); }

void clv_tab_edit_focus(GtkWidget *tab_edit)
{
    clv_tab_edit &self = self_of(tab_edit);
    // Past this test the table is not null, since set leaves both languages empty when it has
    // none.
    if (self.chosen.first.empty()) // no language is on show
        gtk_widget_grab_focus(GTK_WIDGET(self.list->view()));
    else
        clv_text_focus(self.text, *self.table);
}

void clv_tab_edit_empty(GtkWidget *tab_edit, bool only_untranslated)
{
    self_of(tab_edit).only_untranslated = only_untranslated;
    self_of(tab_edit).filter();
    // If the filter removed the selected row, this takes the one now at the cursor's place rather
    // than the first.
    if (!self_of(tab_edit).list->selected())
        self_of(tab_edit).move(0);
}

void clv_tab_edit_whatsnew(GtkWidget *tab_edit, int64_t from)
{
    // An item whose ctime equals from still counts as new.
    self_of(tab_edit).whatsnew_from = from;
    self_of(tab_edit).filter();
}
