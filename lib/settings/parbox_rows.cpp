/*
 * Builds the widgets of a parameter box from its layout and keeps them in step with the set. The
 * constructor runs the statements, which fill rows_ and pages_, and then derives the undo groups
 * from both. Afterwards show() decides which rows are seen, and from their visibility which pages
 * are. Rows know their setting by name and look it up anew each time, so a setting that has left
 * the set only hides its row. An empty `searched` marks a separator throughout.
 */
#include "settings/parbox_rows.h"

#include "config/global_prop.h"
#include "dialog/search_table.h"
#include "foundation/lang.h"
#include "parameters/drx_par_update.h"
#include "settings/clv_set.h"
#include "users/modes.h"

#include <algorithm>
#include <set>

namespace
{

void pack(GtkWidget *box, GtkWidget *widget, guint padding = 0)
{
    gtk_widget_show(widget);
    gtk_box_pack_start(GTK_BOX(box), widget, FALSE, FALSE, padding);
}

GtkWidget *new_scrolled(GtkWidget *content)
{
    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    // Not to the sides: the headers stand above their columns.
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_NEVER, GTK_POLICY_ALWAYS);
    // A plain box cannot scroll by itself, so a viewport is put between the two.
    gtk_scrolled_window_add_with_viewport(GTK_SCROLLED_WINDOW(scrolled), content);
    gtk_viewport_set_shadow_type(GTK_VIEWPORT(gtk_widget_get_parent(content)), GTK_SHADOW_NONE);
    // Scrolls along when the keyboard focus moves to a row out of sight.
    gtk_container_set_focus_vadjustment(GTK_CONTAINER(content),
                                        gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scrolled)));
    gtk_widget_show_all(scrolled);
    return scrolled;
}

GtkWidget *current_page(GtkNotebook *notebook)
{
    return gtk_notebook_get_nth_page(notebook, gtk_notebook_get_current_page(notebook));
}

// The notebook takes the height of its page, not of the longest one: a short page has nothing to scroll.
void fit_page(GtkNotebook *notebook, GtkRequisition *size)
{
    int longest = 0;
    for (int i = 0; i < gtk_notebook_get_n_pages(notebook); ++i)
        if (GtkWidget *page = gtk_notebook_get_nth_page(notebook, i); gtk_widget_get_visible(page))
            longest = std::max(longest, page->requisition.height);
    // GTK has asked for the height of the longest page. With pages of 200 and 600 and the first
    // one open, 400 are taken off. The min keeps the difference from going below zero if the open
    // page is a hidden, longer one.
    if (GtkWidget *page = current_page(notebook))
        size->height -= longest - std::min(longest, page->requisition.height);
}

// What a program that debugs says of each statement, with its number.
constexpr const char *TRACES[] = {
    "setting",       "separator",  "notebook",      "page",
    "page_other",    "page_other", "label_size %d", "setting_size %d",
    "fixed_size %d", "frame",      "all_settings",  "display_only_list",
    "lang_get",      "halt",       "debug %d",      "nop",
};

void trace(const char *format, int number)
{
    printf("parbox_layout_exec: ");
    // A format without %d leaves the number unused, which printf allows.
    printf(format, number);
    putchar('\n');
    fflush(stdout);
}

} // namespace

GtkWidget *parbox_label_new(const char *text)
{
    GtkWidget *label = gtk_label_new(text);
    gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
    gtk_label_set_line_wrap(GTK_LABEL(label), TRUE);
    gtk_label_set_line_wrap_mode(GTK_LABEL(label), PANGO_WRAP_WORD_CHAR); // names can be one long word
    return label;
}

bool parbox_look::shows_native() const { return native || global_prop.debug_flags & DEBUG_NATIVE_SETTINGS; }

parbox_rows::parbox_rows(std::shared_ptr<drx_par> set, parbox_look &look, std::function<void()> changed)
    : par(std::move(set)), look_(look), changed_(std::move(changed))
{
    GtkWidget *content = gtk_vbox_new(FALSE, 0);
    gtk_widget_show(content);
    widget = look_.has(PARBOX_NO_SCROLL) ? content : new_scrolled(content);
    // Takes over the floating reference, so the widget stays valid until the destructor, whatever
    // its container does.
    g_object_ref_sink(widget);
    run_layout(content);
    set_undo_groups();
}

parbox_rows::~parbox_rows()
{
    // The handlers of notebooks and locks hold `this`, so the widgets go while the members still
    // exist. The reference is given back only after that.
    gtk_widget_destroy(widget);
    g_object_unref(widget);
}

// ---- the layout program ----

void parbox_rows::run_layout(GtkWidget *content)
{
    place here = {content}, other, all;
    GtkWidget *notebook = nullptr;
    // A page needs no notebook statement before it: the first one makes a notebook if there is
    // none.
    const auto new_page = [&](const std::string &title) {
        if (!notebook)
            notebook = add_notebook(content);
        return add_page(notebook, title);
    };
    // Windows have to fit on a screen.
    const auto limited = [](int width) { return std::clamp(width, 0, 1000); };
    std::set<const drx_par_entry *> placed;
    bool is_traced = global_prop.verbose;
    if (is_traced)
        trace("start", 0);

    for (const auto &[command, text, number] : look_.layout) {
        // Switched before the trace, so `debug 1` is itself traced and `debug 0` is not.
        if (command == PARBOX_CMD_DEBUG)
            is_traced = number != 0;
        // TRACES is indexed by the distance from the first command. A new command needs its text
        // there at the same position as in the enum.
        if (is_traced)
            trace(TRACES[command - PARBOX_CMD_SETTING], number);
        // Ends the statements only. The settings that were not placed are still added below.
        if (command == PARBOX_CMD_HALT)
            break;
        switch (command) {
        case PARBOX_CMD_SETTING:
            // Names that the set does not have are passed over, as one layout may serve several
            // scanners. Settings of the program itself get no row.
            if (const drx_par_entry *entry = drx_par_get_entry(*par, text);
                entry && !(entry->flags & DRX_PAR_FLAG_PROGRAM)) {
                add_row(here, *entry);
                placed.insert(entry);
            }
            break;
        case PARBOX_CMD_SEPARATOR: pack(here.box, gtk_hseparator_new(), 2); break;
        case PARBOX_CMD_NOTEBOOK: notebook = add_notebook(content); break;
        case PARBOX_CMD_PAGE: here = new_page(text); break;
        case PARBOX_CMD_PAGE_OTHER:
        case PARBOX_CMD_PAGE_ALL:
            // `rest` is a reference, so the page is remembered in `other` or `all`, and a second
            // statement of the same kind does nothing. `here` stays as it was: settings that
            // follow still go to the page before.
            if (place &rest = command == PARBOX_CMD_PAGE_ALL ? all : other; !rest.box)
                rest = new_page(text);
            break;
        // Widths count for rows added from here on, and the rows added after the loop get the last
        // ones. 5000 becomes 1000, and a negative width 0. They are stored in look_, which belongs
        // to the caller and keeps them.
        case PARBOX_CMD_LABEL_SIZE: look_.sizes.label = limited(number); break;
        case PARBOX_CMD_SETTINGS_SIZE: look_.sizes.setting = limited(number); break;
        case PARBOX_CMD_FIXED_SIZE: look_.sizes.fixed = limited(number); break;
        // Each of these two commands takes back the other, so the later one wins.
        case PARBOX_CMD_ALL_SETTINGS: look_.flags = (look_.flags | PARBOX_ALL) & ~PARBOX_ONLY_LISTED; break;
        case PARBOX_CMD_DISPLAY_ONLY_LIST:
            look_.flags = (look_.flags | PARBOX_ONLY_LISTED) & ~PARBOX_ALL;
            break;
        default: break;
        }
    }

    // Runs after all statements, when `placed` is complete. A page for all settings repeats those
    // that are placed, so one setting can have several rows.
    const auto add_rest = [&](const place &rest, bool also_placed) {
        for (const auto &entry : par->entries)
            if (!(entry->flags & DRX_PAR_FLAG_PROGRAM) && (also_placed || !placed.contains(entry.get())))
                add_row(rest, *entry);
    };
    // Without a page for them, the remaining settings go where the last placed ones went, unless
    // only listed ones are wanted.
    if (other.box || !look_.has(PARBOX_ONLY_LISTED))
        add_rest(other.box ? other : here, false);
    if (all.box)
        add_rest(all, true);
    if (is_traced)
        trace("end", 0);
}

// Undo on a page reaches all settings that are seen there, also those beside the notebook.
void parbox_rows::set_undo_groups()
{
    for (const auto &entry : par->entries)
        entry->undo_mask = 0; // of another layout
    // Group 0 is included even without pages, so that rows of a box without a notebook have a
    // group too.
    unsigned all_pages = drx_par_get_undo_mask(0);
    for (size_t page = 1; page < pages_.size(); ++page)
        all_pages |= drx_par_get_undo_mask(static_cast<int>(page));
    // Masks are added up, because a setting may have rows on several pages. With three pages, a
    // row on page 1 gives the mask of 1, and a row beside the notebook those of 0, 1 and 2.
    for (const setting_row &row : rows_)
        if (drx_par_entry *entry = drx_par_get_entry(*par, row.name))
            entry->undo_mask |= row.page < 0 ? all_pages : drx_par_get_undo_mask(row.page);
}

GtkWidget *parbox_rows::add_notebook(GtkWidget *content)
{
    GtkWidget *notebook = gtk_notebook_new();
    g_object_set(notebook, "homogeneous", TRUE, "scrollable", TRUE, "enable-popup", TRUE, nullptr);
    on_signal(notebook, "notify::page", [this, notebook] {
        // pages_ runs through all notebooks of the box, while a notebook numbers only its own
        // pages. Hence the search by widget. If it is not found, page_ keeps its value.
        const auto at = std::ranges::find(pages_, current_page(GTK_NOTEBOOK(notebook)));
        if (at != pages_.end())
            page_ = static_cast<int>(at - pages_.begin());
    });
    if (!look_.has(PARBOX_NO_SCROLL))
        g_signal_connect(notebook, "size-request", G_CALLBACK(fit_page), nullptr);
    pack(content, notebook);
    return notebook;
}

parbox_rows::place parbox_rows::add_page(GtkWidget *notebook, const std::string &title)
{
    GtkWidget *box = gtk_vbox_new(FALSE, 0);
    gtk_widget_show(box);
    pages_.push_back(box); // the notebook may turn to it at once
    gtk_notebook_append_page(GTK_NOTEBOOK(notebook), box, gtk_label_new(title.c_str()));
    return {box, static_cast<int>(pages_.size()) - 1};
}

// ---- a row ----

void parbox_rows::add_row(const place &where, const drx_par_entry &entry)
{
    if (entry.typ == DRX_PAR_UPDATE)
        return;
    // With a window of its own a row comes and goes at once: GDK looks at all its neighbours for each window.
    setting_row row = {.name = entry.name,
                       .page = where.page,
                       .box = gtk_event_box_new(),
                       .widgets = gtk_hbox_new(FALSE, 2)};
    pack(where.box, row.box, 2);
    gtk_container_add(GTK_CONTAINER(row.box), row.widgets);
    gtk_widget_show(row.widgets);

    const parbox_sizes &sizes = look_.sizes;
    // A separator has one editor across both columns: 150 for labels and 200 for settings make
    // 350. It returns before `searched` is filled, and gets neither label nor lock.
    if (entry.typ == DRX_PAR_SEPARATOR) {
        row.editor = add_editor(row, {}, sizes.label + sizes.setting, false);
        rows_.push_back(std::move(row));
        return;
    }
    const settings_label label =
        look_.translation
            ? settings_translation_table_lang_get(look_.translation.get(), row.name.c_str(), nullptr)
            : settings_lang_get_short(row.name.c_str(), nullptr);
    // Both the shown label and the internal name can be found. The line break keeps a search from
    // matching across the end of one and the start of the other.
    row.searched = search_text(label.text + "\n" + row.name);
    const auto add_label = [&](const std::string &text) {
        GtkWidget *caption = parbox_label_new(text.c_str());
        gtk_widget_set_size_request(caption, sizes.label, -1);
        gtk_widget_set_tooltip_text(caption, label.description.empty() ? nullptr : label.description.c_str());
        pack(row.widgets, caption);
    };
    // The order of these calls is the order of the columns, as each packs its widget after the one
    // before.
    add_label(label.text);
    row.editor = add_editor(row, label, sizes.setting, false);
    if (look_.has(PARBOX_LOCK))
        add_lock(row);
    if (look_.shows_native()) {
        add_label(row.name);
        row.native_editor = add_editor(row, label, sizes.setting, true);
    }
    // Moved away last, since the calls above still need the row.
    rows_.push_back(std::move(row));
}

GtkWidget *parbox_rows::add_editor(const setting_row &row, const settings_label &label, int width,
                                   bool is_native)
{
    GtkWidget *editor = clv_set_new();
    clv_set_set_title(editor, label.text.c_str());
    clv_set_set_tooltip(editor, label.description.empty() ? nullptr : label.description.c_str());
    clv_set_set_trans_table(editor, look_.translation);
    clv_set_set_native(editor, is_native);
    clv_set_set_usize(editor, width, -1);
    clv_set_set_data(editor, look_.variables);
    clv_set_setting(editor, row.name.c_str());
    gtk_box_pack_start(GTK_BOX(row.widgets), editor, FALSE, FALSE, 0);
    clv_set_drx_par(editor, par);
    // The handler has its own copy of the callback and does not reach for it through these rows.
    on_signal(editor, "parameter_changed", [changed = changed_] { changed(); });
    return editor;
}

// ---- locks ----

void parbox_rows::add_lock(setting_row &row)
{
    row.lock = gtk_check_button_new();
    gtk_widget_set_size_request(row.lock, look_.sizes.fixed, -1);
    pack(row.widgets, row.lock);
    // The name is copied, as the row moves into rows_ and moves again when that grows.
    on_signal(row.lock, "toggled", [this, lock = row.lock, name = row.name] {
        set_lock(name, gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(lock)));
    });
}

void parbox_rows::set_lock(const std::string &name, bool on)
{
    drx_par_entry *entry = drx_par_get_entry(*par, name);
    // show() sets the button, and that too arrives here as a toggle. Without this test, showing a
    // lock would write it and start an update pass.
    if (!entry || on == (entry->fixed != 0)) // it only shows how things are
        return;
    if (on) {
        entry->fixed |= DRX_PAR_FIX_2;
        entry->dirty |= DRX_PAR_DIRTY_STATE;
    } else {
        // Only this one reason is taken away. A setting that is also fixed by DRX_PAR_FIX_1 does
        // not become free through the button.
        drx_par_entry_clr_fixed(*entry, DRX_PAR_FIX_2);
    }
    drx_par_do_update(*par, on ? DRX_PAR_CHECK_CHANGED : DRX_PAR_CHECK_ALL);
}

// ---- which rows show ----

bool parbox_rows::show(parbox_filter filter)
{
    // Brought into the same form as `searched`, without which the two could not be compared.
    filter.text = search_text(filter.text);
    const bool may_lock = look_.has(PARBOX_LOCK) && modes_check("EditFixedSetting");
    bool any = false;
    for (const setting_row &row : rows_) {
        const drx_par_entry *entry = drx_par_get_entry(*par, row.name);
        // The editor, the search and the filter all have to agree. Settings with `impl` set show
        // only if the filter asks for all.
        const bool shows =
            entry && clv_set_get_visible(row.editor) && is_found(row, filter) && (filter.all || !entry->impl);
        gtk_widget_set_visible(row.box, shows);
        // Separators do not count, so the result is false when no setting is left, even if lines
        // still show.
        any |= shows && !row.searched.empty();
        if (!entry || !row.lock)
            continue;
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(row.lock), entry->fixed != 0);
        gtk_widget_set_sensitive(row.lock, may_lock);
        gtk_widget_set_tooltip_text(row.lock,
                                    entry->fixed & DRX_PAR_FIX_1
                                        ? lang_get_string("parbox", "Locked by selected numbering script")
                                        : filter.lock_tooltip);
    }
    // Has to come after the loop, because it reads the visibility that was just set.
    show_pages();
    return any;
}

bool parbox_rows::is_found(const setting_row &row, const parbox_filter &filter)
{
    // Separators pass every search.
    if (filter.text.empty() || row.searched.empty())
        return true;
    if (filter.search_in != SEARCH_VALUE && row.searched.find(filter.text) != std::string::npos)
        return true;
    // SEARCH_VALUE skips the label and name above, SEARCH_SETTING the values here, and anything
    // else tries both. A value is found if either editor of the row has it.
    return filter.search_in != SEARCH_SETTING &&
           (clv_set_search(row.editor, filter.text.c_str()) ||
            (row.native_editor && clv_set_search(row.native_editor, filter.text.c_str())));
}

// A page shows as long as it has a setting to show.
void parbox_rows::show_pages()
{
    std::vector<bool> is_used(pages_.size());
    for (const setting_row &row : rows_)
        if (row.page >= 0 && !row.searched.empty() && gtk_widget_get_visible(row.box))
            is_used[row.page] = true;
    for (size_t i = 0; i < pages_.size(); ++i) {
        if (!is_used[i])
            continue;
        gtk_widget_show(pages_[i]);
        // If all pages were hidden, the open one still is, and the first used page takes its
        // place. The next ones find a visible page and change nothing.
        if (!gtk_widget_get_visible(current_page(GTK_NOTEBOOK(gtk_widget_get_parent(pages_[i])))))
            turn_to(static_cast<int>(i)); // there was no other
    }
    // Hiding comes second, so that the notebook already has the used pages to turn to.
    for (size_t i = 0; i < pages_.size(); ++i) // the notebook turns to another page by itself
        if (!is_used[i])
            gtk_widget_hide(pages_[i]);
}

void parbox_rows::turn_to(int page)
{
    // `page` counts through all notebooks and must not be negative. One past the end is ignored.
    if (page >= static_cast<int>(pages_.size()))
        return;
    GtkNotebook *notebook = GTK_NOTEBOOK(gtk_widget_get_parent(pages_[page]));
    // Translated into the notebook's own numbering: if the first notebook has two pages, index 2
    // is page 0 of the second.
    gtk_notebook_set_current_page(notebook, gtk_notebook_page_num(notebook, pages_[page]));
}

void parbox_rows::set_variables(const std::shared_ptr<const clv_index_list> &variables)
{
    for (const setting_row &row : rows_)
        for (GtkWidget *editor : {row.editor, row.native_editor})
            if (editor)
                clv_set_set_data(editor, variables);
}

std::string parbox_rows::translated(const char *separator) const
{
    std::string text;
    for (const setting_row &row : rows_) {
        const drx_par_entry *entry = drx_par_get_entry(*par, row.name);
        // Leaves out settings that are greyed out or not visible, and separators. The editor is
        // asked and not the row's box, which a search may have hidden.
        if (!entry || !entry->sensitive || !clv_set_get_visible(row.editor) || row.searched.empty())
            continue;
        // The separator goes only between texts: "A4" and "Duplex" with ", " become "A4, Duplex".
        text += (text.empty() ? "" : separator) + clv_set_get_translated(row.editor);
    }
    return text;
}

std::string parbox_rows::error() const
{
    // The first error in the order of the rows wins. Settings that are greyed out or not visible
    // are not asked, as the user could not correct them there.
    for (const setting_row &row : rows_)
        if (const drx_par_entry *entry = drx_par_get_entry(*par, row.name);
            entry && entry->sensitive && clv_set_get_visible(row.editor))
            if (std::string error = clv_set_get_err_str(row.editor); !error.empty())
                return error;
    return "";
}
