#pragma once

#include "dialog/widget_class.h"

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

// A table of records of the caller's own:
//
//     struct scanner {
//         std::string id, name, address;
//         time_t last_on;
//     };
//     record_table<scanner> scanners{
//         {{lang_get_string("device-finder", "Scanner name"), 160, &scanner::name},
//          {lang_get_string("device-finder", "Address"), 120, &scanner::address},
//          {lang_get_string("device-finder", "Last on"), 130, last_on_text, &scanner::last_on}},
//         &scanner::id,
//         &scanner::name};
//     ... gtk_box_pack_start(GTK_BOX(box), scanners.scrolled, TRUE, TRUE, 0);
//     scanners.set(found); // whenever something has changed
//
// A record is known by its key: selection and scroll position stay with it when the table is set anew. A
// click on a title sorts by that column, then the other way round, then as the records were given. Typing
// goes to the next record that has the typed text. Return and a double click emit "row-activated" on the
// view.

// The functions are initialized by {}: g++ 12 breaks off at "= {}" in the middle of a table.
template <class Record>
struct record_column {
    const char *title;
    int width; // at least; it grows with its title and texts
    std::function<std::string(const Record &)> text{};
    // What it sorts by. None: by the text, as the user's language does.
    std::function<double(const Record &)> number{};
    std::function<GdkPixbuf *(const Record &)> icon{}; // before the text; it may give null
    // A check box, and what happens when the user presses it; none: it only shows.
    std::function<bool(const Record &)> checked{};
    std::function<void(const Record &)> toggled{};
    bool expands = false; // into what the window has to spare, not with its texts
    PangoEllipsizeMode shorten =
        PANGO_ELLIPSIZE_END; // a text that does not fit; pointing at it shows the whole
    // In place of the plain text, and what it has beside "text".
    GtkCellRenderer *cell = nullptr;
    std::function<void(GtkCellRenderer *cell, const Record &)> show{};
};

// What does not depend on the type of the records. It lives as long as its widgets.
class any_record_table
{
public:
    any_record_table(const any_record_table &) = delete;
    any_record_table &operator=(const any_record_table &) = delete;

    GtkWidget *const scrolled; // the table as it goes into a window
    GtkTreeView *view() const { return GTK_TREE_VIEW(gtk_bin_get_child(GTK_BIN(scrolled))); }
    GtkTreeSelection *selection() const { return gtk_tree_view_get_selection(view()); }

    // A row that leaves only the records with a typed text. Return and Down lead from it into the table. With
    // `opens` the first one found is selected, and Return does what it does in the table.
    GtkWidget *search_new(bool opens = false);
    int width() const;                                                // of all columns
    void clear_search();                                              // all records are shown again
    void sort_by(int number, GtkSortType order = GTK_SORT_ASCENDING); // -1: as the records were given
    bool select(const std::string &key); // and scrolls to it; false: it is not shown
    void scroll_to(const std::string &key);

protected:
    using record = std::shared_ptr<const void>;
    using column = record_column<record>;

    any_record_table(std::vector<column> columns, std::function<std::string(const record &)> searched);
    void set(std::vector<std::pair<std::string, record>> records); // each with its key
    void show_only(std::function<bool(const record &)> fits);
    std::vector<const void *> selected() const;

private:
    struct row {
        record its = nullptr;
        GtkTreeIter place = {}; // in the list, while it is shown
        bool is_given = false, is_shown = false, stays = false;
        int position = 0;
    };
    using show_record = std::function<void(GtkCellRenderer *cell, const record &one)>;

    void add_column(const column &its);
    static void add_cell(GtkTreeViewColumn *to, GtkCellRenderer *cell, show_record show);
    static row &row_at(GtkTreeModel *list, GtkTreeIter &place);
    void fit_texts();
    void fit_icons();
    bool has_text(const row &one, const std::string &text) const;
    std::vector<row *> wanted() const;
    void arrange();
    void keep_cursor(GtkTreePath *old);
    void select_first();
    GtkTreePath *path_of(const std::string &key) const; // null: it is not shown
    std::string cut_text_at(int x, int y, bool by_key) const;

    const std::vector<column> columns_;
    const std::function<std::string(const record &)> searched_;
    std::function<bool(const record &)> fits_; // none: all do
    GtkListStore *const list_;                 // the view's: the address of each row shown
    std::vector<GtkCellRenderer *> icons_;
    int icon_height_ = 0;

    std::unordered_map<std::string, row> rows_; // by key
    std::vector<row *> given_, shown_;          // in their orders
    GtkWidget *search_entry_ = nullptr;
    std::string searched_for_; // in small letters
    bool is_moving_cursor_ = false;
    int sorted_by_ = -1;
    GtkSortType order_ = GTK_SORT_ASCENDING;
};

template <class Record>
class record_table : public any_record_table
{
public:
    // `key` tells the records apart, `searched` gives the text in which searches look.
    record_table(std::vector<record_column<Record>> columns, std::function<std::string(const Record &)> key,
                 std::function<std::string(const Record &)> searched)
        : any_record_table(any(std::move(columns)), any(std::move(searched))), key_(std::move(key))
    {
    }

    void set(std::vector<Record> records)
    {
        std::vector<std::pair<std::string, record>> all;
        all.reserve(records.size());
        for (Record &each : records) {
            std::string key = key_(each);
            all.emplace_back(std::move(key), std::make_shared<const Record>(std::move(each)));
        }
        any_record_table::set(std::move(all));
    }

    // For a window with a search of its own: leaves only what fits, also when rows are set or sorted later.
    void show_only(std::function<bool(const Record &)> fits)
    {
        any_record_table::show_only(any(std::move(fits)));
    }

    // The first one selected, until the table is set anew; null: none.
    const Record *selected() const
    {
        const auto all = any_record_table::selected();
        return all.empty() ? nullptr : static_cast<const Record *>(all.front());
    }
    std::vector<Record> all_selected() const // in the order shown
    {
        std::vector<Record> chosen;
        for (const void *each : any_record_table::selected())
            chosen.push_back(*static_cast<const Record *>(each));
        return chosen;
    }

private:
    template <class Result>
    static std::function<Result(const record &)> any(std::function<Result(const Record &)> get)
    {
        if (!get)
            return nullptr;
        return [get = std::move(get)](const record &its) {
            return get(*static_cast<const Record *>(its.get()));
        };
    }
    static std::vector<column> any(std::vector<record_column<Record>> columns)
    {
        std::vector<column> all;
        for (record_column<Record> &one : columns) {
            column &added = all.emplace_back(column{one.title, one.width, any(std::move(one.text)),
                                                    any(std::move(one.number)), any(std::move(one.icon)),
                                                    any(std::move(one.checked)), any(std::move(one.toggled)),
                                                    one.expands, one.shorten, one.cell});
            if (one.show)
                added.show = [show = std::move(one.show)](GtkCellRenderer *cell, const record &its) {
                    show(cell, *static_cast<const Record *>(its.get()));
                };
        }
        return all;
    }

    std::function<std::string(const Record &)> key_;
};
