#include "settings/clv_parbox.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_show_file.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "job/modes.h"
#include "platform/gui_call.h"
#include "scanner/drx_info_show.h"
#include "scanner/drx_par_check.h"
#include "scanner/drx_par_update.h"
#include "script/script_module.h"
#include "script/script_signal.h"
#include "settings/clv_set.h"
#include "settings/parbox_layout.h"

#include <algorithm>
#include <set>
#include <thread>
#include <utility>

namespace
{

enum search_in { SEARCH_SETTING, SEARCH_VALUE, SEARCH_BOTH };

struct parbox_row {
    std::string name, searched = {}; // in small letters: its label and its name; empty: a separator
    int page;                        // -1: on none
    GtkWidget *box, *widgets, *editor = nullptr, *native_editor = nullptr,
                              *lock = nullptr; // null: it has none
};

// Where rows go: the box, or one of its pages.
struct parbox_place {
    GtkWidget *box = nullptr;
    int page = -1;
};

struct clv_parbox {
    explicit clv_parbox(GtkWidget *self);
    void add_search_bar();
    void add_headers();
    void add_buttons();

    void bind(std::shared_ptr<drx_par> set);
    void run_layout(GtkWidget *content);
    GtkWidget *add_notebook(GtkWidget *content);
    parbox_place add_page(GtkWidget *notebook, const std::string &title);
    void add_row(const parbox_place &place, const drx_par_entry &entry);
    GtkWidget *add_editor(const parbox_row &row, const settings_label &label, int width, bool is_native);

    void apply_sizes();
    void apply_flags();
    void apply_rights();
    void update();
    bool is_found(const parbox_row &row, const std::string &wanted) const;
    void update_pages();
    void set_lock(const std::string &name, bool on);
    void shown();
    void show_info();

    bool has(unsigned flag) const { return flags & flag; }
    bool shows_native() const { return native || global_prop.debug_flags & DEBUG_NATIVE_SETTINGS; }

    GtkWidget *self, *area; // the area holds the rows
    GtkWidget *search_bar, *search_captions[2], *search, *search_in;
    GtkWidget *setting_header, *value_header, *lock_header;
    GtkWidget *button_bar, *all_settings, *close, *select, *cancel, *info;

    std::shared_ptr<drx_par> par;
    GtkWidget *rows_area = nullptr; // null: no set
    std::vector<parbox_row> rows;
    std::vector<GtkWidget *> pages; // of all notebooks; their numbers are the undo groups
    int page = 0;                   // the one that the user turned to last
    std::vector<parbox_statement> layout;
    settings_translation_ptr translation;
    std::shared_ptr<const clv_index_list> variables;

    unsigned flags = 0;
    bool native = false, ignore_modes = false;
    bool has_own_set = false; // does not follow the scanner
    int slot = SLOT_MAIN;
    parbox_sizes sizes = {
        .search_label = 100, .search_entry = 160, .label = 180, .setting = 200, .fixed = 80};
    std::string lock_tooltip = lang_get_string("parbox", "Lock setting");
    std::jthread asking; // the scanner, for "Info"
};

std::string small_letters(const std::string &text)
{
    g_autofree char *small = g_utf8_strdown(text.c_str(), -1);
    return small;
}

GtkWidget *new_label(const char *text)
{
    GtkWidget *label = gtk_label_new(text);
    gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
    gtk_misc_set_padding(GTK_MISC(label), 4, 0);
    gtk_label_set_line_wrap(GTK_LABEL(label), TRUE);
    return label;
}

void pack(GtkWidget *box, GtkWidget *widget, guint padding = 0)
{
    gtk_box_pack_start(GTK_BOX(box), widget, FALSE, FALSE, padding);
}

// The notebook takes the height of its page, not of the longest one: there is nothing to scroll through
// below.
void fit_page(GtkNotebook *notebook, GtkRequisition *size)
{
    int longest = 0;
    for (int i = 0; i < gtk_notebook_get_n_pages(notebook); ++i)
        if (GtkWidget *page = gtk_notebook_get_nth_page(notebook, i); gtk_widget_get_visible(page))
            longest = std::max(longest, page->requisition.height);
    if (GtkWidget *page = gtk_notebook_get_nth_page(notebook, gtk_notebook_get_current_page(notebook)))
        size->height -= longest - std::min(longest, page->requisition.height);
}

// ---- the widgets that stay ----

clv_parbox::clv_parbox(GtkWidget *self_) : self(self_), area(gtk_vbox_new(FALSE, 0))
{
    add_search_bar();
    add_headers();
    gtk_box_pack_start(GTK_BOX(self), area, TRUE, TRUE, 0);
    add_buttons();
    apply_sizes();
    gtk_container_foreach(
        GTK_CONTAINER(self), [](GtkWidget *child, gpointer) { gtk_widget_show_all(child); }, nullptr);
    apply_flags();

    on_signal(self, "show", [this] { shown(); });
    on_signal(self, "destroy", [this] {
        asking = {};
        bind(nullptr);
    });
    kvn_script_signal_listen(nullptr, self, "signal-script-user-changed", [this](const script_signal_call &) {
        apply_rights();
        update();
        return 0;
    });
    kvn_script_signal_listen(nullptr, self, "signal-script-settings-init",
                             [this](const script_signal_call &) {
                                 if (!has_own_set)
                                     bind(script_module_get_drx_par(slot));
                                 return 0;
                             });
}

void clv_parbox::add_search_bar()
{
    search_bar = gtk_frame_new(nullptr);
    GtkWidget *row = gtk_hbox_new(FALSE, 6), *clear = gtk_button_new();
    search = gtk_entry_new();
    search_in = gtk_combo_box_text_new();
    for (const char *text : {lang_get_string("parbox", "Setting"), lang_get_string("parbox", "Value"),
                             lang_get_string("parbox", "Setting&Value")})
        gtk_combo_box_text_append_text(GTK_COMBO_BOX_TEXT(search_in), text);
    gtk_combo_box_set_active(GTK_COMBO_BOX(search_in), SEARCH_SETTING);
    gtk_container_add(GTK_CONTAINER(clear), gtk_image_new_from_stock("gtk-cancel", GTK_ICON_SIZE_MENU));
    gtk_widget_set_tooltip_text(clear, lang_get_string("common", "Clear search string"));

    search_captions[0] = new_label(lang_get_string("common", "Search"));
    search_captions[1] = new_label(lang_get_string("common", "Search in"));
    for (GtkWidget *widget : {search_captions[0], search, clear, search_captions[1], search_in})
        pack(row, widget);
    gtk_container_set_border_width(GTK_CONTAINER(row), 4);
    gtk_container_add(GTK_CONTAINER(search_bar), row);
    pack(self, search_bar);

    on_signal(search, "changed", [this] { update(); });
    on_signal(search_in, "changed", [this] { update(); });
    on_signal(clear, "clicked", [this] {
        gtk_entry_set_text(GTK_ENTRY(search), "");
        gtk_widget_grab_focus(search);
    });
}

void clv_parbox::add_headers()
{
    GtkWidget *row = gtk_hbox_new(FALSE, 2);
    setting_header = new_label(lang_get_string("parbox", "Setting"));
    value_header = new_label(lang_get_string("parbox", "Value"));
    lock_header = new_label(lang_get_string("parbox", "Lock"));
    for (GtkWidget *header : {setting_header, value_header, lock_header})
        pack(row, header);
    pack(self, row, 2);
}

void clv_parbox::add_buttons()
{
    button_bar = gtk_frame_new(nullptr);
    GtkWidget *row = gtk_hbox_new(FALSE, 2);
    all_settings = gtk_toggle_button_new_with_mnemonic(lang_get_string("common", "_All settings"));
    gtk_widget_set_size_request(all_settings, dialog_get_button_x_size(), -1);
    pack(row, all_settings, 2);
    on_signal(all_settings, "toggled", [this] { update(); });

    const auto end = [this] { gtk_widget_destroy(gtk_widget_get_toplevel(self)); };
    close = clv_box_add_button(row, lang_get_string("common", "_Close"), nullptr, end);
    select = clv_box_add_button(row, lang_get_string("common", "_Select"), nullptr, end);
    cancel = clv_box_add_button(row, lang_get_string("common", "_Cancel"), nullptr, end);
    info = clv_box_add_button(row, "_Info", nullptr, [this] { show_info(); });
    gtk_container_add(GTK_CONTAINER(button_bar), row);
    pack(self, button_bar, 2);
}

// ---- rows ----

void clv_parbox::bind(std::shared_ptr<drx_par> set)
{
    if (par)
        drx_par_clr_update_func(*par, this);
    rows.clear();
    pages.clear();
    page = 0;
    if (GtkWidget *old = std::exchange(rows_area, nullptr))
        gtk_widget_destroy(old);
    par = std::move(set);
    gtk_widget_set_sensitive(info, par && !par->scanner.host.empty());
    if (!par)
        return;

    GtkWidget *content = rows_area = gtk_vbox_new(FALSE, 0);
    if (!has(PARBOX_NO_SCROLL)) {
        rows_area = gtk_scrolled_window_new(nullptr, nullptr);
        // Not to the sides: the headers stand above their columns.
        gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(rows_area), GTK_POLICY_NEVER, GTK_POLICY_ALWAYS);
        gtk_scrolled_window_add_with_viewport(GTK_SCROLLED_WINDOW(rows_area), content);
        gtk_viewport_set_shadow_type(GTK_VIEWPORT(gtk_widget_get_parent(content)), GTK_SHADOW_NONE);
    }
    gtk_widget_show_all(rows_area); // from here on every widget decides for itself
    for (const auto &entry : par->entries)
        entry->undo_mask = 0; // of another layout
    run_layout(content);
    apply_flags();
    update();
    gtk_box_pack_start(GTK_BOX(area), rows_area, TRUE, TRUE, 0);
    drx_par_set_update_func(*par, this, [this](drx_par &) { update(); });
}

void clv_parbox::run_layout(GtkWidget *content)
{
    parbox_place place = {content}, other, all;
    GtkWidget *notebook = nullptr;
    const auto new_page = [&](const std::string &title) {
        if (!notebook)
            notebook = add_notebook(content);
        return add_page(notebook, title);
    };
    std::set<const drx_par_entry *> placed;
    bool is_traced = global_prop.verbose;
    const auto trace = [&](const char *what, const std::string &argument = {}) {
        if (is_traced)
            printf("parbox_layout_exec: %s%s\n", what, argument.c_str());
        fflush(stdout);
    };
    const auto set_size = [&](int &size, const char *what, int number) {
        constexpr int most = 1000; // or the window would not fit on a screen
        size = std::clamp(number, 0, most);
        apply_sizes();
        trace(what, std::to_string(number));
    };

    trace("start");
    for (const auto &[command, text, number] : layout) {
        switch (command) {
        case PARBOX_CMD_SETTING:
            trace("setting");
            if (drx_par_entry *entry = drx_par_get_entry(*par, text);
                entry && !(entry->flags & DRX_PAR_FLAG_PROGRAM)) {
                trace("add ", ">" + text + "<");
                entry->undo_mask |= drx_par_get_undo_mask(place.page);
                add_row(place, *entry);
                placed.insert(entry);
            }
            break;
        case PARBOX_CMD_SEPARATOR: {
            trace("separator");
            GtkWidget *line = gtk_hseparator_new();
            gtk_widget_show(line);
            pack(place.box, line, 2);
            break;
        }
        case PARBOX_CMD_NOTEBOOK:
            trace("notebook");
            notebook = add_notebook(content);
            break;
        case PARBOX_CMD_PAGE:
            trace("page");
            place = new_page(text);
            break;
        case PARBOX_CMD_PAGE_OTHER:
        case PARBOX_CMD_PAGE_ALL:
            trace("page_other");
            if (parbox_place &rest = command == PARBOX_CMD_PAGE_ALL ? all : other; !rest.box)
                rest = new_page(text);
            break;
        case PARBOX_CMD_LABEL_SIZE: set_size(sizes.label, "label_size ", number); break;
        case PARBOX_CMD_SETTINGS_SIZE: set_size(sizes.setting, "setting_size ", number); break;
        case PARBOX_CMD_FIXED_SIZE: set_size(sizes.fixed, "fixed_size ", number); break;
        case PARBOX_CMD_ALL_SETTINGS:
            trace("all_settings");
            flags = (flags | PARBOX_ALL) & ~PARBOX_ONLY_LISTED;
            break;
        case PARBOX_CMD_DISPLAY_ONLY_LIST:
            trace("display_only_list");
            flags = (flags | PARBOX_ONLY_LISTED) & ~PARBOX_ALL;
            break;
        case PARBOX_CMD_DEBUG:
            is_traced = number;
            trace("debug ", std::to_string(number));
            break;
        case PARBOX_CMD_NOP: trace("nop"); break;
        default: break;
        }
        if (command == PARBOX_CMD_HALT) {
            trace("halt");
            break;
        }
    }

    // The settings that the program does not name. They need an undo group too.
    const auto add_rest = [&](const parbox_place &rest, bool also_placed) {
        for (const auto &entry : par->entries)
            if (!(entry->flags & DRX_PAR_FLAG_PROGRAM) && (also_placed || !placed.contains(entry.get()))) {
                if (!entry->undo_mask)
                    entry->undo_mask = drx_par_get_undo_mask(rest.page);
                add_row(rest, *entry);
            }
    };
    if (other.box || !has(PARBOX_ONLY_LISTED))
        add_rest(other.box ? other : place, false);
    if (all.box)
        add_rest(all, true);
    trace("end");
}

GtkWidget *clv_parbox::add_notebook(GtkWidget *content)
{
    GtkWidget *notebook = gtk_notebook_new();
    g_object_set(notebook, "homogeneous", TRUE, "scrollable", TRUE, "enable-popup", TRUE, nullptr);
    on_signal(notebook, "notify::page", [this, notebook] {
        GtkNotebook *book = GTK_NOTEBOOK(notebook);
        const auto at =
            std::ranges::find(pages, gtk_notebook_get_nth_page(book, gtk_notebook_get_current_page(book)));
        if (at == pages.end())
            return;
        page = static_cast<int>(at - pages.begin());
        drx_par_set_undo_group(*par, page);
    });
    if (!has(PARBOX_NO_SCROLL))
        g_signal_connect(notebook, "size-request", G_CALLBACK(fit_page), nullptr);
    gtk_widget_show(notebook);
    pack(content, notebook);
    return notebook;
}

parbox_place clv_parbox::add_page(GtkWidget *notebook, const std::string &title)
{
    GtkWidget *box = gtk_vbox_new(FALSE, 0);
    gtk_widget_show(box);
    pages.push_back(box); // the notebook may turn to it at once
    gtk_notebook_append_page(GTK_NOTEBOOK(notebook), box, gtk_label_new(title.c_str()));
    return {box, static_cast<int>(pages.size()) - 1};
}

void clv_parbox::add_row(const parbox_place &place, const drx_par_entry &entry)
{
    if (entry.typ == DRX_PAR_UPDATE)
        return;
    parbox_row row = {.name = entry.name,
                      .page = place.page,
                      .box = gtk_event_box_new(),
                      .widgets = gtk_hbox_new(FALSE, 2)};
    pack(place.box, row.box, 2);
    gtk_container_add(GTK_CONTAINER(row.box), row.widgets);
    gtk_widget_show(row.widgets);
    if (entry.typ == DRX_PAR_SEPARATOR) {
        row.editor = add_editor(row, {}, sizes.label + sizes.setting, false);
        rows.push_back(std::move(row));
        return;
    }

    const settings_label label =
        translation ? settings_translation_table_lang_get(translation.get(), row.name.c_str(), nullptr)
                    : settings_lang_get_short(row.name.c_str(), nullptr);
    row.searched = small_letters(label.text + "\n" + row.name);
    const auto add_label = [&](const std::string &text) {
        GtkWidget *caption = new_label(text.c_str());
        gtk_widget_set_size_request(caption, sizes.label, -1);
        gtk_widget_set_tooltip_text(caption, label.description.empty() ? nullptr : label.description.c_str());
        gtk_widget_show(caption);
        pack(row.widgets, caption);
    };
    add_label(label.text);
    row.editor = add_editor(row, label, sizes.setting, false);
    if (has(PARBOX_LOCK)) {
        row.lock = gtk_check_button_new();
        gtk_widget_set_size_request(row.lock, sizes.fixed, -1);
        gtk_widget_show(row.lock);
        pack(row.widgets, row.lock);
        on_signal(row.lock, "toggled", [this, lock = row.lock, name = row.name] {
            set_lock(name, gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(lock)));
        });
    }
    if (shows_native()) {
        add_label(row.name);
        row.native_editor = add_editor(row, label, sizes.setting, true);
    }
    rows.push_back(std::move(row));
}

GtkWidget *clv_parbox::add_editor(const parbox_row &row, const settings_label &label, int width,
                                  bool is_native)
{
    GtkWidget *editor = clv_set_new();
    clv_set_set_title(editor, label.text.c_str());
    clv_set_set_tooltip(editor, label.description.empty() ? nullptr : label.description.c_str());
    clv_set_set_trans_table(editor, translation);
    clv_set_set_native(editor, is_native);
    clv_set_set_usize(editor, width, -1);
    clv_set_setting(editor, row.name.c_str());
    clv_set_drx_par(editor, par);
    clv_set_set_data(editor, variables);
    pack(row.widgets, editor);
    on_signal(editor, "parameter_changed", [this, editor] {
        const std::string error = clv_set_get_err_str(editor);
        g_signal_emit_by_name(self, "changed", error.empty() ? nullptr : error.c_str());
    });
    return editor;
}

// ---- what shows ----

void clv_parbox::apply_sizes()
{
    const auto set_width = [](GtkWidget *widget, int width) {
        gtk_widget_set_size_request(widget, width, -1);
    };
    for (GtkWidget *caption : search_captions)
        set_width(caption, sizes.search_label);
    for (GtkWidget *entry : {search, search_in})
        set_width(entry, sizes.search_entry);
    set_width(setting_header, sizes.label);
    set_width(value_header, sizes.setting);
    set_width(lock_header, sizes.fixed);
}

void clv_parbox::apply_flags()
{
    const bool forced = has(PARBOX_FORCE_ALL) && !has(PARBOX_HIDE_ALL);
    if (forced)
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(all_settings), TRUE);
    const std::pair<GtkWidget *, bool> buttons[] = {
        {all_settings, !forced && !has(PARBOX_HIDE_ALL)},
        {close, !forced && !has(PARBOX_HIDE_CLOSE)},
        {select, has(PARBOX_SHOW_SELECT)},
        {cancel, has(PARBOX_SHOW_CANCEL)},
        {info, shows_native() && !has(PARBOX_HIDE_INFO)},
    };
    for (const auto &[button, on] : buttons)
        gtk_widget_set_visible(button, on);
    gtk_widget_set_visible(button_bar,
                           std::ranges::any_of(buttons, [](const auto &each) { return each.second; }));
    gtk_widget_set_visible(search_bar, !has(PARBOX_HIDE_SEARCH));
    gtk_widget_set_visible(lock_header, has(PARBOX_LOCK));
}

void clv_parbox::apply_rights()
{
    if (!ignore_modes)
        gtk_widget_set_sensitive(self, modes_check("EnableParameterBox") != 0);
}

// Shows the rows that the set offers, the filter lets through and the search finds.
void clv_parbox::update()
{
    if (!par)
        return;
    const bool all =
        has(PARBOX_ONLY_LISTED | PARBOX_ALL) || gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(all_settings));
    const std::string wanted = small_letters(gtk_entry_get_text(GTK_ENTRY(search)));
    const bool may_lock = has(PARBOX_LOCK) && modes_check("EditFixedSetting");
    for (const parbox_row &row : rows) {
        const drx_par_entry *entry = drx_par_get_entry(*par, row.name);
        gtk_widget_set_visible(row.box, entry && (all || !entry->impl) && clv_set_get_visible(row.editor) &&
                                            is_found(row, wanted));
        if (!entry || !row.lock)
            continue;
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(row.lock), entry->fixed != 0);
        gtk_widget_set_sensitive(row.lock, may_lock);
        gtk_widget_set_tooltip_text(row.lock,
                                    entry->fixed & DRX_PAR_FIX_1
                                        ? lang_get_string("parbox", "Locked by selected numbering script")
                                        : lock_tooltip.c_str());
    }
    update_pages();
}

bool clv_parbox::is_found(const parbox_row &row, const std::string &wanted) const
{
    if (wanted.empty() || row.searched.empty())
        return true;
    const int where = gtk_combo_box_get_active(GTK_COMBO_BOX(search_in));
    if (where != SEARCH_VALUE && row.searched.find(wanted) != std::string::npos)
        return true;
    return where != SEARCH_SETTING &&
           (clv_set_search(row.editor, wanted.c_str()) ||
            (row.native_editor && clv_set_search(row.native_editor, wanted.c_str())));
}

// A page shows as long as it has a setting to show.
void clv_parbox::update_pages()
{
    std::vector<bool> is_used(pages.size());
    for (const parbox_row &row : rows)
        if (row.page >= 0 && !row.searched.empty() && gtk_widget_get_visible(row.box))
            is_used[row.page] = true;
    for (size_t i = 0; i < pages.size(); ++i) {
        if (!is_used[i])
            continue;
        gtk_widget_show(pages[i]);
        GtkNotebook *notebook = GTK_NOTEBOOK(gtk_widget_get_parent(pages[i]));
        GtkWidget *current = gtk_notebook_get_nth_page(notebook, gtk_notebook_get_current_page(notebook));
        if (!gtk_widget_get_visible(current)) // there was no other
            gtk_notebook_set_current_page(notebook, gtk_notebook_page_num(notebook, pages[i]));
    }
    for (size_t i = 0; i < pages.size(); ++i) // the notebook turns to another page by itself
        if (!is_used[i])
            gtk_widget_hide(pages[i]);
}

void clv_parbox::set_lock(const std::string &name, bool on)
{
    drx_par_entry *entry = drx_par_get_entry(*par, name);
    if (!entry || on == (entry->fixed != 0)) // it only shows how things are
        return;
    entry->dirty |= DRX_PAR_DIRTY_STATE;
    entry->fixed = on ? entry->fixed | DRX_PAR_FIX_2 : entry->fixed & ~DRX_PAR_FIX_2;
    if (!entry->fixed) {
        // A template that fixes a setting also switches it off, or withdraws its other values.
        drx_par_entry_set_sensitive(*entry, true);
        if (std::ranges::count(entry->enum_list, true, &drx_par_enum_entry::enabled) == 1)
            drx_par_entry_enable_all_enum(*entry);
    }
    drx_par_do_update(*par, DRX_PAR_CHECK_ALL);
}

void clv_parbox::shown()
{
    apply_flags();
    apply_rights();
    if (!par)
        return;
    if (!par->check) // else the update pass does it
        drx_par_check(*par, DRX_PAR_CHECK_ALL);
    drx_par_do_update(*par, DRX_PAR_CHECK_ALL);
}

// The windows stay alive while the scanner answers.
void clv_parbox::show_info()
{
    if (!KVN_ENV || !par)
        return;
    gtk_widget_set_sensitive(info, FALSE);
    const std::string path = gen_path({KVN_ENV->path_tmp, "settings-tmp-file"});
    asking = std::jthread([this, path, scanner = par->scanner](const std::stop_token &stop) {
        const int result = drx_info_show(path.c_str(), scanner.host.c_str(), scanner.proxy.c_str());
        gui_call(
            [&] {
                gtk_widget_set_sensitive(info, TRUE);
                if (result == 0)
                    clv_show_file(path.c_str(), scanner.host.c_str());
                else
                    clv_status_msg(self, icon_get("dlg_error"),
                                   (lang_get_string("common", "ERROR: write file") + ("\n" + path)).c_str());
            },
            stop);
    });
}

void add_signals(GtkWidgetClass *klass)
{
    g_signal_new("changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                 g_cclosure_marshal_VOID__POINTER, G_TYPE_NONE, 1, G_TYPE_POINTER);
    klass->show_all = gtk_widget_show; // which rows and buttons show is the box's business
}

clv_parbox &self_of(GtkWidget *parbox) { return members<clv_parbox>(parbox); }

} // namespace

GType clv_parbox_get_type()
{
    static const GType type = widget_class<clv_parbox>("ClvParBox", GTK_TYPE_VBOX, add_signals);
    return type;
}

GtkWidget *clv_parbox_new(unsigned flags)
{
    GtkWidget *parbox = widget_new(clv_parbox_get_type());
    clv_parbox_set_flags(parbox, flags);
    return parbox;
}

void clv_parbox_set_flags(GtkWidget *parbox, unsigned bits)
{
    self_of(parbox).flags |= bits;
    self_of(parbox).apply_flags();
    self_of(parbox).update();
}

void clv_parbox_clr_flags(GtkWidget *parbox, unsigned bits)
{
    self_of(parbox).flags &= ~bits;
    self_of(parbox).apply_flags();
    self_of(parbox).update();
}

void clv_parbox_set_native(GtkWidget *parbox, bool native)
{
    self_of(parbox).native = native;
    self_of(parbox).apply_flags();
}

void clv_parbox_set_slot(GtkWidget *parbox, int slot) { self_of(parbox).slot = slot; }

void clv_parbox_set_ignore_modes(GtkWidget *parbox, bool ignore)
{
    self_of(parbox).ignore_modes = ignore;
    if (ignore)
        gtk_widget_set_sensitive(parbox, TRUE);
    else
        self_of(parbox).apply_rights();
}

void clv_parbox_set_label_fixed(GtkWidget *parbox, const char *text)
{
    if (!text)
        return;
    gtk_label_set_text(GTK_LABEL(self_of(parbox).lock_header), text);
    self_of(parbox).lock_tooltip = text;
    self_of(parbox).update();
}

void clv_parbox_set_sizes(GtkWidget *parbox, const parbox_sizes &sizes)
{
    parbox_sizes &own = self_of(parbox).sizes;
    for (int parbox_sizes::*size : {&parbox_sizes::search_label, &parbox_sizes::search_entry,
                                    &parbox_sizes::label, &parbox_sizes::setting, &parbox_sizes::fixed})
        if (sizes.*size > 80)
            own.*size = sizes.*size;
    self_of(parbox).apply_sizes();
}

// ---- what it shows ----

void clv_parbox_set_drx_par(GtkWidget *parbox, std::shared_ptr<drx_par> par)
{
    self_of(parbox).has_own_set = false;
    self_of(parbox).bind(std::move(par));
}

void clv_parbox_set_layout(GtkWidget *parbox, const char *program)
{
    self_of(parbox).layout = parbox_parse_layout(program);
}

void clv_parbox_set(GtkWidget *parbox, const char *definition, const char *layout, const char *check,
                    const char *translation)
{
    if (!definition)
        return;
    if (layout)
        clv_parbox_set_layout(parbox, layout);
    self_of(parbox).bind(nullptr); // its rows hold their labels
    clv_parbox_set_translate(parbox, translation);
    const auto par = drx_par_parse_mem(definition, true, DRX_PAR_SCAN);
    if (check)
        drx_par_check_parse_mem(*par, check);
    self_of(parbox).has_own_set = true;
    self_of(parbox).bind(par);
    drx_par_do_update(*par, DRX_PAR_CHECK_ALL);
    drx_par_reset_undo(*par);
}

void clv_parbox_set_trans_table(GtkWidget *parbox, settings_translation_ptr table)
{
    self_of(parbox).translation = std::move(table);
}

void clv_parbox_set_translate(GtkWidget *parbox, const char *translation)
{
    clv_parbox_set_trans_table(parbox, nullptr); // its labels would win
    if (!translation)
        return;
    GtkWidget *window = gtk_widget_get_toplevel(parbox);
    const char *name = GTK_IS_WINDOW(window) ? gtk_widget_get_name(window) : "ParboxDefault";
    clv_parbox_set_trans_table(parbox, settings_translation_table_parse(name, translation));
}

void clv_parbox_set_index_list(GtkWidget *parbox, std::shared_ptr<const clv_index_list> variables)
{
    clv_parbox &self = self_of(parbox);
    self.variables = std::move(variables);
    for (const parbox_row &row : self.rows)
        clv_set_set_data(row.editor, self.variables);
}

// ---- its values ----

void clv_parbox_set_par_str(GtkWidget *parbox, const char *values)
{
    if (const auto par = self_of(parbox).par) {
        drx_par_merge_par_str(*par, values);
        drx_par_do_update(*par, DRX_PAR_CHECK_ALL);
    }
}

int clv_parbox_set_par(GtkWidget *parbox, const char *name, const char *value)
{
    const auto par = self_of(parbox).par;
    if (!par)
        return 1;
    const int result = drx_par_set_par(*par, name, value);
    drx_par_do_update(*par, DRX_PAR_CHECK_ALL);
    return result;
}

std::string clv_parbox_get_par(GtkWidget *parbox, const char *name)
{
    const auto &par = self_of(parbox).par;
    const drx_par_entry *entry = par ? drx_par_get_entry(*par, name) : nullptr;
    return entry ? entry->value : "";
}

std::string clv_parbox_get_par_str(GtkWidget *parbox)
{
    const auto &par = self_of(parbox).par;
    return par ? drx_par_gen_str(*par) : "";
}

std::string clv_parbox_get_par_str_trim(GtkWidget *parbox, char separator, char assign)
{
    const auto &par = self_of(parbox).par;
    return par ? drx_par_gen_str_trim(*par, separator, assign) : "";
}

msg_list clv_parbox_get_split_msg_list(GtkWidget *parbox)
{
    const auto &par = self_of(parbox).par;
    return par ? drx_par_gen_split_msg_list(*par) : msg_list();
}

std::string clv_parbox_get_par_str_translated(GtkWidget *parbox, const char *separator)
{
    const clv_parbox &self = self_of(parbox);
    std::string text;
    for (const parbox_row &row : self.rows) {
        const drx_par_entry *entry = drx_par_get_entry(*self.par, row.name);
        if (!entry || !entry->sensitive || !entry->visible || entry->hidden || row.searched.empty())
            continue;
        if (!text.empty())
            text += separator ? separator : " + ";
        text += clv_set_get_translated(row.editor);
    }
    return text;
}

void clv_parbox_set_update_func(GtkWidget *parbox, const void *owner, std::function<void(drx_par &)> call)
{
    if (const auto &par = self_of(parbox).par)
        drx_par_set_update_func(*par, owner, std::move(call));
}

// ---- undo ----

void clv_parbox_set_undo(GtkWidget *parbox, bool on)
{
    if (const auto &par = self_of(parbox).par)
        par->undo = on;
}

void clv_parbox_undo(GtkWidget *parbox)
{
    if (const auto par = self_of(parbox).par)
        drx_par_undo(*par, self_of(parbox).page);
}

void clv_parbox_redo(GtkWidget *parbox)
{
    if (const auto par = self_of(parbox).par)
        drx_par_redo(*par, self_of(parbox).page);
}

void clv_parbox_reset_undo(GtkWidget *parbox)
{
    if (const auto &par = self_of(parbox).par)
        drx_par_reset_undo(*par);
}
