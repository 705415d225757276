/*
 * Runs the settings window for the languages of a table, the export folder and the time from which
 * texts count as new. The check boxes, the folder and the time take effect at once, while names
 * and files are read from the entries when a box is toggled or the window is destroyed. Rows and
 * languages are matched by their index, so both may only grow together until the names have been
 * taken. A name that is refused is reported after the window has run. In mode 0 the names are
 * read-only, and neither the Add button nor the time is offered.
 */
#include "define.h"

#include "dialog/clv_ask.h"
#include "dialog/clv_popup.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "dialog/scrolled.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/sprintf_date.h"
#include "lang_global.h"

#include <algorithm>
#include <deque>
#include <utility>

namespace
{

// The text editor has frames for two languages, so more could not be shown.
constexpr size_t MOST_EDITED = 2;
constexpr int NAME_WIDTH = 240, EDIT_WIDTH = 65;

struct define_row {
    GtkWidget *language, *file, *edit;
};

// The signal handlers hold `this`, so the popup must not outlive the object. The table, the
// settings and the callbacks are kept as references and have to last as long.
class define_dialog
{
public:
    define_dialog(group_t &table, lang_ini &ini, const define_calls &calls)
        : table_(table), ini_(ini), calls_(calls), popup_(clv_popup_new())
    {
        gtk_window_set_title(GTK_WINDOW(popup_), lang_get_string("define", "Setting"));
        GtkWidget *content = clv_popup_get_content_box(popup_);
        add_languages(content);
        gtk_box_pack_start(GTK_BOX(content), gtk_hseparator_new(), FALSE, FALSE, 4);
        add_export_path(content);
        if (LANG_GLOBAL.mode)
            add_whatsnew(content);
        gtk_widget_show_all(content);
        // The button box is not part of the content shown above, so this button needs a show of
        // its own.
        if (LANG_GLOBAL.mode)
            gtk_widget_show(clv_box_add_button(clv_popup_get_button_box(popup_),
                                               lang_get_string("define", "Add"), nullptr, [this] { add(); }));
        clv_popup_add_button(popup_, lang_get_string("define", "Close"), 0, true);
        // Each move or resize stores the position in the settings. Returning false lets GTK go on
        // handling the event.
        on_event(popup_, "configure-event", [this](GdkEvent *) {
            gtk_window_get_position(GTK_WINDOW(popup_), &ini_.define_x, &ini_.define_y);
            return false;
        });
        // The names are read while there still are entries, however the window is closed.
        on_signal(popup_, "destroy", [this] { take_names(); });
    }

    void run(GtkWidget *parent)
    {
        clv_popup_run(popup_, parent);
        // The name is filled in by the "destroy" handler, so it can be looked at only after the
        // run. Of several refused names, the last one is reported.
        if (!refused_.empty())
            clv_status_msg(
                parent, icon_get("dlg_error"),
                clv_strdup_printf(lang_get_string_fmt("define", "There is already a language \"%s\"."),
                                  refused_.c_str())
                    .c_str());
    }

private:
    group_t &table_;
    lang_ini &ini_;
    const define_calls &calls_;
    GtkWidget *const popup_;
    GtkWidget *rows_box_ = nullptr;
    std::deque<define_row> rows_; // as the languages of the table
    std::string refused_;         // the name of one language that was typed for another
    // The first is set while choose itself turns boxes off, the second once the names have been
    // taken.
    bool is_switching_ = false, is_taken_ = false;

    // Titles and rows use the same widths, which is what lines up the columns.
    static GtkWidget *cell(GtkWidget *row, GtkWidget *widget, int width)
    {
        gtk_widget_set_size_request(widget, width, -1);
        gtk_box_pack_start(GTK_BOX(row), widget, FALSE, FALSE, 0);
        return widget;
    }

    void add_languages(GtkWidget *content)
    {
        GtkWidget *titles = gtk_hbox_new(FALSE, 6);
        for (const auto &[title, width] : {std::pair(lang_get_string("define", "language"), NAME_WIDTH),
                                           std::pair(lang_get_string("define", "filename"), NAME_WIDTH),
                                           std::pair(lang_get_string("define", "edit?"), EDIT_WIDTH)})
            gtk_misc_set_alignment(GTK_MISC(cell(titles, gtk_label_new(title), width)), 0, 0.5);
        gtk_box_pack_start(GTK_BOX(content), titles, FALSE, FALSE, 0);
        // add_row packs into this box, so it must exist before the first row is added.
        rows_box_ = gtk_vbox_new(FALSE, 4);
        for (const lang_t &lang : table_.langs)
            add_row(lang);
        gtk_widget_show_all(rows_box_);
        gtk_box_pack_start(GTK_BOX(content), scrolled_new(rows_box_, 400), FALSE, FALSE, 0);
    }

    void add_row(const lang_t &lang)
    {
        GtkWidget *row = gtk_hbox_new(FALSE, 6);
        const auto entry = [&](const std::string &text) {
            GtkWidget *its = cell(row, gtk_entry_new(), NAME_WIDTH);
            gtk_entry_set_text(GTK_ENTRY(its), clv_str_valid(text).c_str());
            gtk_editable_set_editable(GTK_EDITABLE(its), LANG_GLOBAL.mode != 0);
            gtk_entry_set_activates_default(GTK_ENTRY(its), TRUE);
            return its;
        };
        GtkWidget *language = entry(lang.language), *file = entry(lang.file),
                  *edit = cell(row, gtk_check_button_new(), EDIT_WIDTH);
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(edit), lang.edit);
        // Connected after the box got its initial state, so filling the window does not call
        // choose. The number is taken before the row is appended and is therefore its own index:
        // the third row gets 2.
        on_signal(edit, "toggled", [this, number = rows_.size()] { choose(number); });
        gtk_box_pack_start(GTK_BOX(rows_box_), row, FALSE, FALSE, 0);
        // Rows added later come after the window was shown, so each one shows itself.
        gtk_widget_show_all(row);
        rows_.push_back({language, file, edit});
    }

    void add()
    {
        // The language and its row are both appended at the end, which keeps their indexes equal.
        // It stays without a name until its entry is read.
        table_.langs.emplace_back();
        add_row(table_.langs.back());
        gtk_widget_grab_focus(rows_.back().language);
    }

    // No more than two can be edited: those further down go off.
    void choose(size_t number)
    {
        // Turning off a box below emits "toggled" again and leads back here; that inner call must
        // do nothing.
        if (is_switching_)
            return;
        is_switching_ = true;
        take_name(number); // a language that has just been added has its name only in the entry
        table_.langs[number].edit = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(rows_[number].edit));
        // Counts from the top. With rows 0 and 1 on, turning on row 2 makes it the third, and it
        // goes off again at once. With rows 1 and 2 on, turning on row 0 switches off row 2
        // instead.
        for (size_t i = 0, chosen = 0; i < rows_.size(); ++i)
            if (table_.langs[i].edit && ++chosen > MOST_EDITED) {
                table_.langs[i].edit = false;
                gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(rows_[i].edit), FALSE);
            }
        is_switching_ = false;
        // Called only now that no more than two languages are left on, so the callbacks see the
        // final choice.
        calls_.changed();
        calls_.languages_changed();
    }

    void take_names()
    {
        if (std::exchange(is_taken_, true)) // "destroy" may come twice
            return;
        refused_.clear(); // it may have been mended
        // All names are read before anything is erased, because erasing shifts the languages
        // against their rows: if the second of three goes, the third language has index 1 but its
        // row still has 2.
        for (size_t i = 0; i < rows_.size(); ++i)
            take_name(i);
        // One that was added and never named is none.
        std::erase_if(table_.langs,
                      [](const lang_t &lang) { return lang.language.empty() && lang.file.empty(); });
    }

    // A language keeps its name where another has the new one, or there is none.
    void take_name(size_t number)
    {
        lang_t &lang = table_.langs[number];
        const std::string name = gtk_entry_get_text(GTK_ENTRY(rows_[number].language)),
                          file = gtk_entry_get_text(GTK_ENTRY(rows_[number].file));
        // The entry was filled with the clv_str_valid form, so the comparison uses it too;
        // otherwise a name with invalid bytes would look edited although nobody touched it. An
        // emptied entry is ignored and is not reported as refused.
        if (name != clv_str_valid(lang.language) && !name.empty()) {
            if (misc_rename_lang(table_, lang, name))
                calls_.changed();
            else
                refused_ = name;
        }
        // Unlike the name, an empty file is accepted: split_file then names the file after the
        // language.
        if (file != clv_str_valid(lang.file)) {
            lang.file = file;
            calls_.changed();
        }
    }

    void add_export_path(GtkWidget *content)
    {
        GtkWidget *row = gtk_hbox_new(FALSE, 6), *path = gtk_entry_new();
        gtk_box_pack_start(GTK_BOX(row), gtk_label_new(lang_get_string("define", "Export path")), FALSE,
                           FALSE, 0);
        gtk_entry_set_text(GTK_ENTRY(path), ini_.dst_dir.c_str());
        gtk_editable_set_editable(GTK_EDITABLE(path), FALSE);
        gtk_box_pack_start(GTK_BOX(row), path, TRUE, TRUE, 0);
        clv_box_add_button(row, lang_get_string("define", "Browse"), nullptr, [this, path] {
            const std::string chosen =
                dir_sel(popup_, lang_get_string("define", "Browse destination directory"),
                        gtk_entry_get_text(GTK_ENTRY(path)));
            // Nothing was chosen, so the old path stays in both the settings and the entry.
            if (chosen.empty())
                return;
            // The path belongs to the settings and not to the table, so the table is not reported
            // as changed.
            ini_.dst_dir = chosen;
            gtk_entry_set_text(GTK_ENTRY(path), chosen.c_str());
        });
        gtk_box_pack_start(GTK_BOX(content), row, FALSE, FALSE, 0);
    }

    void add_whatsnew(GtkWidget *content)
    {
        // This is 2 to the power of 32. A double holds whole numbers of this size exactly, so the
        // value survives the way through the spin button.
        constexpr double LATEST = 4294967296;
        GtkWidget *row = gtk_hbox_new(FALSE, 6), *date = gtk_label_new(nullptr),
                  *spin = gtk_spin_button_new(GTK_ADJUSTMENT(gtk_adjustment_new(
                                                  static_cast<double>(table_.whatsnew), 0, LATEST, 1, 0, 0)),
                                              1, 0);
        const auto show = [this, date] {
            gtk_label_set_text(GTK_LABEL(date), sprintf_date("%Y-%m-%d %H:%M:%S", table_.whatsnew).c_str());
        };
        show();
        // The handler gets its own copy of show, as the local one is gone when this method
        // returns. The table is written first because the label and the callbacks work with the
        // new time.
        on_signal(spin, "value-changed", [this, spin, show] {
            table_.whatsnew = static_cast<int64_t>(gtk_spin_button_get_value(GTK_SPIN_BUTTON(spin)));
            show();
            calls_.changed();
            calls_.whatsnew_changed(table_.whatsnew);
        });
        for (GtkWidget *one : {gtk_label_new(lang_get_string("define", "Whatsnew time")), spin, date})
            gtk_box_pack_start(GTK_BOX(row), one, FALSE, FALSE, 0);
        gtk_box_pack_start(GTK_BOX(content), row, FALSE, FALSE, 0);
    }
};

} // namespace

void define_open(GtkWidget *parent, group_t &table, lang_ini &ini, const define_calls &calls)
{
    // The dialog is a temporary that ends with this statement, so the callbacks need to last no
    // longer than this call.
    define_dialog(table, ini, calls).run(parent);
}
