/*
 * Shows keyed records in a tree view and keeps selection, cursor and scroll position when they
 * change. set() matches new records to existing rows by key; arrange() takes the filtered and
 * sorted rows from wanted() and alters the list store only where it differs. Search, sorting and
 * show_only() all end in arrange() as well. The store holds nothing but pointers to the rows in
 * `rows_`, so a row must leave the store before it is erased, and everything drawn is fetched from
 * the record at that moment.
 */
#include "dialog/record_table.h"

#include "dialog/dialog_rows.h"
#include "dialog/search_table.h"
#include "dialog/table_menu.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"

#include <gdk/gdkkeysyms.h>

#include <algorithm>
#include <utility>

namespace
{

// The handler lives on the heap because the signal outlasts this call; GLib deletes it together
// with the closure when the connection ends.
void on_toggled(GtkCellRenderer *box, std::function<void(const char *path)> handler)
{
    using toggled = decltype(handler);
    g_signal_connect_data(
        box, "toggled",
        G_CALLBACK(+[](GtkCellRendererToggle *, const char *path, toggled *call) { (*call)(path); }),
        new toggled(std::move(handler)),
        [](gpointer call, GClosure *) { delete static_cast<toggled *>(call); }, GConnectFlags(0));
}

constexpr int AROUND_TITLE = 32, // its borders and the arrow of the column that sorts
    AROUND_TEXT = 20, MOST_TEXT = 300;

} // namespace

any_record_table::any_record_table(std::vector<column> columns,
                                   std::function<std::string(const record &)> searched)
    : scrolled(gtk_scrolled_window_new(nullptr, nullptr)),
      columns_(std::move(columns)),
      searched_(std::move(searched)),
      list_(gtk_list_store_new(1, G_TYPE_POINTER))
{
    GtkWidget *table = gtk_tree_view_new_with_model(GTK_TREE_MODEL(list_));
    g_object_unref(list_); // the view has it
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_shadow_type(GTK_SCROLLED_WINDOW(scrolled), GTK_SHADOW_IN);
    gtk_container_add(GTK_CONTAINER(scrolled), table);
    gtk_tree_view_set_fixed_height_mode(view(), TRUE); // else each of ten thousand rows is measured
    gtk_tree_view_set_rules_hint(view(), TRUE);
    // The functions made in add_column() keep references to these elements, so `columns_` must not
    // grow, shrink or be reordered afterwards.
    for (const column &each : columns_)
        add_column(each);

    on_signal(selection(), "changed", [this] { // before all others that listen
        if (is_moving_cursor_)
            g_signal_stop_emission_by_name(selection(), "changed");
    });
    // GTK offers its search by typing only when a search column is set. Column 0 holds a pointer
    // and no text, so the function below does the comparing.
    gtk_tree_view_set_search_column(view(), 0);
    gtk_tree_view_set_search_equal_func(
        view(),
        [](GtkTreeModel *model, int, const char *typed, GtkTreeIter *place, gpointer data) -> gboolean {
            auto &self = *static_cast<any_record_table *>(data);
            return !self.has_text(row_at(model, *place), search_text(typed)); // as strcmp does
        },
        this, nullptr);
    gtk_widget_set_has_tooltip(table, TRUE);
    const auto asked = +[](GtkWidget *, int x, int y, gboolean by_key, GtkTooltip *tooltip,
                           any_record_table *self) -> gboolean {
        const std::string text = self->cut_text_at(x, y, by_key);
        gtk_tooltip_set_text(tooltip, text.c_str());
        // FALSE shows no tooltip, which is the case when the text fits or the column has none.
        return !text.empty();
    };
    g_signal_connect(table, "query-tooltip", G_CALLBACK(asked), this);
}

// ---- columns ----

void any_record_table::add_column(const column &its)
{
    GtkTreeViewColumn *shown = gtk_tree_view_column_new();
    gtk_tree_view_column_set_title(shown, its.title);
    gtk_tree_view_column_set_sizing(shown, GTK_TREE_VIEW_COLUMN_FIXED);
    // A column is never narrower than its title: with a width of 80 and a title 60 wide it starts
    // at 60 + 32 = 92. An empty title leaves its own width.
    gtk_tree_view_column_set_fixed_width(
        shown,
        std::max(its.width, *its.title ? text_width(GTK_WIDGET(view()), its.title) + AROUND_TITLE : 0));
    gtk_tree_view_column_set_resizable(shown, TRUE);
    gtk_tree_view_column_set_expand(shown, its.expands);
    // One column may have an icon, a check box and a text; they stand in the order in which they
    // are added here.
    if (its.icon)
        add_cell(shown, icons_.emplace_back(gtk_cell_renderer_pixbuf_new()),
                 [&its](GtkCellRenderer *cell, const record &one) {
                     g_object_set(cell, "pixbuf", its.icon(one), nullptr);
                 });
    if (its.checked) {
        GtkCellRenderer *box = gtk_cell_renderer_toggle_new();
        g_object_set(box, "activatable", its.toggled != nullptr, nullptr);
        if (its.toggled)
            on_toggled(box, [this, &its](const char *path) {
                GtkTreeIter place;
                gtk_tree_model_get_iter_from_string(GTK_TREE_MODEL(list_), &place, path);
                const record held = row_at(GTK_TREE_MODEL(list_), place).its; // the table may be set anew
                its.toggled(held);
            });
        add_cell(shown, box, [&its](GtkCellRenderer *cell, const record &one) {
            g_object_set(cell, "active", its.checked(one), nullptr);
        });
    }
    if (its.text || its.cell) {
        GtkCellRenderer *text = its.cell;
        if (!text) {
            text = gtk_cell_renderer_text_new();
            g_object_set(text, "ellipsize", its.shorten, "single-paragraph-mode", TRUE, nullptr);
        }
        add_cell(shown, text, [&its](GtkCellRenderer *cell, const record &one) {
            // The text is set first, so that `show` can still change any property of the cell for
            // this record.
            if (its.text)
                g_object_set(cell, "text", clv_str_valid(its.text(one)).c_str(), nullptr);
            if (its.show)
                its.show(cell, one);
        });
    }
    // GTK returns the number of columns after the appending, so one less is the index of this one.
    // It equals the index in `columns_`, which wanted() and cut_text_at() rely on.
    const int number = gtk_tree_view_append_column(view(), shown) - 1;
    if (its.text || its.number || its.checked) {
        gtk_tree_view_column_set_clickable(shown, TRUE);
        // A click on another column sorts by that one. On the same column ascending turns to
        // descending, and descending to -1, the order in which the records were given.
        on_signal(shown, "clicked", [this, number] {
            if (sorted_by_ != number)
                sort_by(number);
            else if (order_ == GTK_SORT_ASCENDING)
                sort_by(number, GTK_SORT_DESCENDING);
            else
                sort_by(-1);
        });
    }
}

void any_record_table::add_cell(GtkTreeViewColumn *to, GtkCellRenderer *cell, show_record show)
{
    // Icons get no extra room, so that what the column has to spare goes to the text or the check
    // box.
    gtk_tree_view_column_pack_start(to, cell, !GTK_IS_CELL_RENDERER_PIXBUF(cell));
    // The view asks for each cell when it draws it, so `show` has to be quick. The copy on the
    // heap belongs to the column and is deleted with the function.
    gtk_tree_view_column_set_cell_data_func(
        to, cell,
        [](GtkTreeViewColumn *, GtkCellRenderer *renderer, GtkTreeModel *model, GtkTreeIter *place,
           gpointer data) { (*static_cast<show_record *>(data))(renderer, row_at(model, *place).its); },
        new show_record(std::move(show)), [](gpointer data) { delete static_cast<show_record *>(data); });
}

// ---- rows ----

any_record_table::row &any_record_table::row_at(GtkTreeModel *list, GtkTreeIter &place)
{
    gpointer its = nullptr;
    gtk_tree_model_get(list, &place, 0, &its, -1);
    return *static_cast<row *>(its);
}

// Since all marks are cleared first, a key that was there before finds its old row and keeps its
// place in the store, and with it its selection. Of three records with the key "a", the second
// becomes "a\n" and the third "a\n\n"; given in the same order next time, they meet the same rows
// again.
void any_record_table::set(std::vector<std::pair<std::string, record>> records)
{
    for (auto &[key, one] : rows_)
        one.is_given = false;
    given_.clear();
    for (auto &[key, its] : records) {
        for (auto old = rows_.find(key); old != rows_.end() && old->second.is_given; old = rows_.find(key))
            key += '\n'; // two with the same key
        row &one = rows_[std::move(key)];
        one.its = std::move(its);
        one.is_given = true;
        given_.push_back(&one);
    }
    // The icon height comes first because fit_texts() adds it to the widths. Rows that were not
    // given again are erased only after arrange(), which still reaches them through `shown_` to
    // remove them from the store.
    fit_icons();
    fit_texts();
    arrange();
    std::erase_if(rows_, [](const auto &entry) { return !entry.second.is_given; });
}

// The filter stays in force for later calls of set(); an empty function lets every record through.
void any_record_table::show_only(std::function<bool(const record &)> fits)
{
    fits_ = std::move(fits);
    arrange();
}

// Columns grow with their texts; what `expands` has the rest of the window instead.
void any_record_table::fit_texts()
{
    for (int number = 0; const column &its : columns_) {
        GtkTreeViewColumn *shown = gtk_tree_view_get_column(view(), number++);
        if (!its.text || its.expands)
            continue;
        std::vector<std::string> texts;
        for (const row *one : given_)
            texts.push_back(its.text(one->its));
        // Measuring all would take longer than showing them.
        const auto measured = texts.begin() + std::min<ptrdiff_t>(std::ssize(texts), 20);
        // Puts the 20 longest texts in front, by their bytes, as a cheap guess at the widest. With
        // 5 records all 5 are measured.
        std::ranges::partial_sort(texts, measured, std::greater(), &std::string::size);
        std::string lines;
        for (const std::string &text : std::ranges::subrange(texts.begin(), measured))
            lines += text + "\n";
        // With a widest text of 350 and icons 16 high, this gives 300 + 20 + 16 = 336. Longer
        // texts are cut and appear in the tooltip.
        const int needed = std::min(text_width(GTK_WIDGET(view()), clv_str_valid(lines).c_str()), MOST_TEXT) +
                           AROUND_TEXT + (its.icon ? icon_height_ : 0); // they are as wide as high
        // Columns only grow here, so one that the user has made wider stays as it is.
        if (needed > gtk_tree_view_column_get_fixed_width(shown)) {
            gtk_tree_view_column_set_fixed_width(shown, needed);
            gtk_tree_view_column_queue_resize(shown); // or what `expands` would not give way
        }
    }
}

// A table of fixed heights takes the sizes of its first row, which may have no icon.
void any_record_table::fit_icons()
{
    // The height never shrinks, so records with smaller icons do not make the rows jump. Without a
    // change the costly new layout below is left out.
    const int before = icon_height_;
    for (const column &each : columns_)
        if (each.icon)
            for (const row *one : given_)
                if (const GdkPixbuf *icon = each.icon(one->its))
                    icon_height_ = std::max(icon_height_, gdk_pixbuf_get_height(icon));
    if (icon_height_ == before)
        return;
    for (GtkCellRenderer *cell : icons_)
        gtk_cell_renderer_set_fixed_size(cell, icon_height_, icon_height_); // they are as wide as high
    // Switching the mode off and on makes the view forget the row height it has measured and take
    // a new one.
    gtk_tree_view_set_fixed_height_mode(view(), FALSE);
    gtk_tree_view_set_fixed_height_mode(view(), TRUE);
    for (int number = 0; const column &each : columns_)
        if (GtkTreeViewColumn *shown = gtk_tree_view_get_column(view(), number++); each.icon)
            gtk_tree_view_column_queue_resize(shown);
}

bool any_record_table::has_text(const row &one, const std::string &text) const
{
    // Both sides go through search_text(), so they are compared in the same form; `text` must have
    // been through it already. An empty one matches everything.
    return text.empty() || search_text(searched_(one.its)).find(text) != std::string::npos;
}

// Those found, in the order that the user has chosen.
std::vector<any_record_table::row *> any_record_table::wanted() const
{
    struct keyed {
        double number;
        std::string text;
        row *its;
    };
    // The sort keys are made once for each record, since sorting compares them many times.
    std::vector<keyed> found;
    const column *by = sorted_by_ < 0 ? nullptr : &columns_[sorted_by_];
    for (row *one : given_) {
        if (!has_text(*one, searched_for_) || (fits_ && !fits_(one->its)))
            continue;
        keyed &added = found.emplace_back(keyed{0, {}, one});
        // A number goes before the text, and the text before the check mark. A column that shows
        // "10 MB" can so sort by its amount; for check marks, unchecked is 0 and comes first when
        // ascending.
        if (by && by->number) {
            added.number = by->number(one->its);
        } else if (by && by->text) {
            // Collation keys can be compared byte by byte and still give the order of the user's
            // language.
            g_autofree char *key = g_utf8_collate_key(clv_str_valid(by->text(one->its)).c_str(), -1);
            added.text = key;
        } else if (by && by->checked) {
            added.number = by->checked(one->its);
        }
    }
    const auto less = [](const keyed &a, const keyed &b) {
        return a.number != b.number ? a.number < b.number : a.text < b.text;
    };
    if (by && order_ == GTK_SORT_ASCENDING)
        std::ranges::stable_sort(found, less);
    else if (by)
        std::ranges::stable_sort(found, [less](const keyed &a, const keyed &b) { return less(b, a); });
    std::vector<row *> all;
    for (const keyed &one : found)
        all.push_back(one.its);
    return all;
}

// Changes only what differs: what stays keeps its selection, and a second click its double click.
void any_record_table::arrange()
{
    const std::vector<row *> rows = wanted();
    const row *first = shown_.empty() ? nullptr : shown_.front();
    // Only a user who is at the top and has selected nothing is taken to new first rows; otherwise
    // the view stays where he reads.
    const bool at_top = gtk_adjustment_get_value(gtk_tree_view_get_vadjustment(view())) == 0 &&
                        gtk_tree_selection_count_selected_rows(selection()) == 0;
    GtkTreePath *cursor;
    gtk_tree_view_get_cursor(view(), &cursor, nullptr);
    for (row *one : shown_)
        one->stays = false;
    for (row *one : rows)
        one->stays = true;
    int stay = 0;
    // Numbers the rows that stay as the store counts them after the removals. From A B C D to D X
    // A C: B goes, and A, C, D get 0, 1, 2.
    for (row *one : std::exchange(shown_, {}))
        if (one->stays) {
            one->position = stay++;
        } else {
            one->is_shown = false;
            gtk_list_store_remove(list_, &one->place);
        }
    std::vector<int> order; // of those that stay: where each was
    for (const row *one : rows)
        if (one->is_shown)
            order.push_back(one->position);
    // The store wants the old position for each new one, and exactly as many as it has rows. In
    // the example `order` is 2, 0, 1, which makes it D A C.
    if (!std::ranges::is_sorted(order))
        gtk_list_store_reorder(list_, order.data());
    // Going from the front, all rows before `position` are already in place, so X is inserted at 1
    // and the result is D X A C.
    for (int position = 0; row * one : rows) {
        if (!one->is_shown)
            gtk_list_store_insert_with_values(list_, &one->place, position, 0, one, -1);
        one->is_shown = true;
        ++position;
    }
    shown_ = rows;
    keep_cursor(cursor);
    // A row that stays may have a new record, but the store still has the same pointer and reports
    // no change, so the redraw must be asked for.
    gtk_widget_queue_draw(GTK_WIDGET(view()));
    if (at_top && first && !rows.empty() && rows.front() != first) { // it would stay, and hide those above
        GtkTreePath *top = gtk_tree_path_new_first();
        gtk_tree_view_scroll_to_cell(view(), top, nullptr, TRUE, 0, 0);
        gtk_tree_path_free(top);
    }
}

// The arrow keys go on where they were, also when that record has gone. The next one is not selected: a key
// that was meant for the other must not act on it. What else is selected stays.
void any_record_table::keep_cursor(GtkTreePath *old)
{
    // Takes over `old` and frees it. Something is done only if there was a cursor, it has gone and
    // rows are left.
    GtkTreePath *now;
    gtk_tree_view_get_cursor(view(), &now, nullptr);
    if (old && !now && !shown_.empty()) {
        is_moving_cursor_ = true; // which selects in between
        // Setting the cursor replaces the selection, so the selected paths are kept before and
        // selected again after. While the flag is set, the handler from the constructor stops
        // "changed", so that listeners connected later do not act on the states in between.
        GList *chosen = gtk_tree_selection_get_selected_rows(selection(), nullptr);
        // The same place, or the last row where the table has become shorter: from row 4 with 3
        // rows left it goes to 2.
        const int place = std::min(gtk_tree_path_get_indices(old)[0], static_cast<int>(shown_.size()) - 1);
        now = gtk_tree_path_new_from_indices(place, -1);
        gtk_tree_view_set_cursor(view(), now, nullptr, FALSE);
        gtk_tree_selection_unselect_path(selection(), now);
        for (GList *path = chosen; path; path = path->next)
            gtk_tree_selection_select_path(selection(), static_cast<GtkTreePath *>(path->data));
        g_list_free_full(chosen, [](gpointer path) { gtk_tree_path_free(static_cast<GtkTreePath *>(path)); });
        is_moving_cursor_ = false;
    }
    gtk_tree_path_free(now);
    gtk_tree_path_free(old);
}

void any_record_table::sort_by(int number, GtkSortType order)
{
    // With -1 no column matches, so every arrow disappears and arrange() falls back to the order
    // given.
    for (int i = 0; GtkTreeViewColumn *each = gtk_tree_view_get_column(view(), i); ++i) {
        gtk_tree_view_column_set_sort_indicator(each, i == number);
        gtk_tree_view_column_set_sort_order(each, order);
    }
    sorted_by_ = number;
    order_ = order;
    arrange();
}

// ---- what the user does ----

std::vector<const void *> any_record_table::selected() const
{
    // These pointers do not keep the records alive; a later set() may let go of them.
    std::vector<const void *> records;
    GtkTreeModel *model;
    GList *paths = gtk_tree_selection_get_selected_rows(selection(), &model);
    for (GList *path = paths; path; path = path->next) {
        GtkTreeIter place;
        gtk_tree_model_get_iter(model, &place, static_cast<GtkTreePath *>(path->data));
        records.push_back(row_at(model, place).its.get());
    }
    g_list_free_full(paths, [](gpointer path) { gtk_tree_path_free(static_cast<GtkTreePath *>(path)); });
    return records;
}

// The caller frees the path. It is null for an unknown key and also for a row that the search or
// the filter hides, whose `place` is no longer valid in the store.
GtkTreePath *any_record_table::path_of(const std::string &key) const
{
    const auto found = rows_.find(key);
    if (found == rows_.end() || !found->second.is_shown)
        return nullptr;
    GtkTreeIter place = found->second.place;
    return gtk_tree_model_get_path(GTK_TREE_MODEL(list_), &place);
}

bool any_record_table::select(const std::string &key)
{
    GtkTreePath *path = path_of(key);
    // Setting the cursor also selects the row, drops what else was selected and scrolls to it.
    if (path)
        gtk_tree_view_set_cursor(view(), path, nullptr, FALSE);
    gtk_tree_path_free(path);
    return path != nullptr;
}

void any_record_table::scroll_to(const std::string &key)
{
    GtkTreePath *path = path_of(key);
    // Leaves cursor and selection alone, and moves no further than needed to bring the row into
    // view.
    if (path)
        gtk_tree_view_scroll_to_cell(view(), path, nullptr, FALSE, 0, 0);
    gtk_tree_path_free(path);
}

int any_record_table::width() const
{
    int all = 0;
    for (int i = 0; GtkTreeViewColumn *each = gtk_tree_view_get_column(view(), i); ++i)
        all += gtk_tree_view_column_get_fixed_width(each);
    return all;
}

void any_record_table::select_first()
{
    // Needs at least one row; the callers below look at `shown_` before.
    GtkTreePath *first = gtk_tree_path_new_first();
    gtk_tree_view_set_cursor(view(), first, nullptr, FALSE);
    gtk_tree_path_free(first);
}

// With `opens`, typing selects the first record found, so that Enter opens it straight from the
// entry. Otherwise Enter, like the Down key, goes into the table.
GtkWidget *any_record_table::search_new(bool opens)
{
    GtkWidget *box = gtk_hbox_new(FALSE, 6), *entry = search_entry_ = gtk_entry_new();
    gtk_widget_set_size_request(entry, 160, -1);
    for (GtkWidget *one :
         {gtk_label_new(lang_get_string("common", "Search")), entry, search_clear_button_new(entry)})
        gtk_box_pack_start(GTK_BOX(box), one, FALSE, FALSE, 0);
    const auto opens_now = [this, opens] { // of several, none is selected that nobody has chosen
        return opens && gtk_tree_selection_get_mode(selection()) != GTK_SELECTION_MULTIPLE;
    };
    on_signal(entry, "changed", [this, entry, opens_now] {
        // arrange() must run before the selection, as the first row is the first one found only
        // then.
        searched_for_ = search_text(gtk_entry_get_text(GTK_ENTRY(entry)));
        arrange();
        if (opens_now() && !searched_for_.empty() && !shown_.empty())
            select_first();
    });
    const auto enter_table = [this] { // at the first record found
        if (shown_.empty())
            return;
        select_first();
        gtk_widget_grab_focus(GTK_WIDGET(view()));
    };
    on_signal(entry, "activate", [this, enter_table, opens_now] {
        GtkTreePath *cursor = nullptr;
        gtk_tree_view_get_cursor(view(), &cursor, nullptr);
        // Opens only what is visibly selected. A cursor that keep_cursor() has moved without
        // selecting leads into the table instead.
        if (opens_now() && cursor && gtk_tree_selection_path_is_selected(selection(), cursor))
            gtk_tree_view_row_activated(view(), cursor, gtk_tree_view_get_column(view(), 0));
        else
            enter_table();
        gtk_tree_path_free(cursor);
    });
    on_event(entry, "key-press-event", [enter_table](GdkEvent *event) {
        // The comma gives true after the move, so the entry does not handle the Down key as well;
        // other keys pass on to it.
        return event->key.keyval == GDK_KEY_Down && (enter_table(), true);
    });
    return box;
}

// Needs search_new() to have been called. Emptying the entry emits its "changed", which brings
// back the hidden records.
void any_record_table::clear_search() { gtk_entry_set_text(GTK_ENTRY(search_entry_), ""); }

// The whole text of a cell that has no room for it.
std::string any_record_table::cut_text_at(int x, int y, bool by_key) const
{
    return table_cut_text(view(), x, y, by_key, [this](GtkTreeIter &place, int number) {
        // The number of the column in the view is its index here, as the columns are appended in
        // this order and not moved by this code.
        const column &its = columns_[static_cast<size_t>(number)];
        return its.text ? its.text(row_at(GTK_TREE_MODEL(list_), place).its) : std::string();
    });
}
