#pragma once

#include "settings/clv_parbox.h"
#include "settings/parbox_layout.h"

// The rows of a parameter box: one for each setting, with its label, its editor and perhaps a lock, on pages
// where the layout program wants them.

// What the box has been told. The layout program changes the sizes and some of the flags.
struct parbox_look {
    unsigned flags = 0; // clv_parbox_flags
    bool native = false;
    parbox_sizes sizes = {
        .search_label = 100, .search_entry = 160, .label = 180, .setting = 200, .fixed = 80};
    std::vector<parbox_statement> layout;
    settings_translation_ptr translation; // null: the built-in labels
    std::shared_ptr<const clv_index_list> variables;

    bool has(unsigned flag) const { return flags & flag; }
    bool shows_native() const;
};

GtkWidget *parbox_label_new(const char *text); // of a row or of a column

enum parbox_search_in { SEARCH_SETTING, SEARCH_VALUE, SEARCH_BOTH };
struct parbox_filter {
    bool all;         // also settings that the tool bars show
    std::string text; // looked for; empty: no search
    int search_in;
    const char *lock_tooltip;
};

class parbox_rows
{
public:
    parbox_rows(std::shared_ptr<drx_par> par, parbox_look &look,
                std::function<void()> changed); // by the user; it may end these rows
    ~parbox_rows();
    parbox_rows(const parbox_rows &) = delete;
    parbox_rows &operator=(const parbox_rows &) = delete;

    // The rows that the set offers and the filter lets through. False: there is none.
    bool show(parbox_filter filter);
    void set_variables(const std::shared_ptr<const clv_index_list> &variables);
    std::string translated(const char *separator) const; // "Resolution=300dpi + ..."
    std::string error() const;                           // of the values that can be changed: the first one
    int page() const { return page_; }                   // the one in use, and its undo group
    void turn_to(int page);

    const std::shared_ptr<drx_par> par;
    GtkWidget *widget;

private:
    struct setting_row {
        std::string name, searched = {}; // in small letters: its label and its name; empty: a separator
        int page;                        // -1: on none
        GtkWidget *box, *widgets;
        GtkWidget *editor = nullptr, *native_editor = nullptr, *lock = nullptr; // null: it has none
    };
    struct place { // the box, or one of its pages
        GtkWidget *box = nullptr;
        int page = -1;
    };

    void run_layout(GtkWidget *content);
    void set_undo_groups();
    GtkWidget *add_notebook(GtkWidget *content);
    place add_page(GtkWidget *notebook, const std::string &title);
    void add_row(const place &where, const drx_par_entry &entry);
    GtkWidget *add_editor(const setting_row &row, const settings_label &label, int width, bool is_native);
    void add_lock(setting_row &row);
    void set_lock(const std::string &name, bool on);
    static bool is_found(const setting_row &row, const parbox_filter &filter);
    void show_pages();

    parbox_look &look_;
    const std::function<void()> changed_;
    std::vector<setting_row> rows_;
    std::vector<GtkWidget *> pages_; // of all notebooks; their numbers are the undo groups
    int page_ = 0;
};
