#include "settings/clv_parbox.h"

#include "config/kvn_env.h"
#include "dialog/dialog_rows.h"
#include "dialog/search_table.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "parameters/drx_par_check.h"
#include "parameters/drx_par_undo.h"
#include "parameters/drx_par_update.h"
#include "platform/worker.h"
#include "script/script_module.h"
#include "script/signal_command.h"
#include "settings/parbox_rows.h"
#include "settings/scanner_info.h"
#include "users/modes.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace
{

struct clv_parbox {
    explicit clv_parbox(GtkWidget *self);
    void add_search_bar();
    void add_headers(GtkWidget *columns);
    void add_buttons();

    void bind(std::shared_ptr<drx_par> par);
    void apply_sizes();
    void apply_flags();
    void apply_rights();
    void update();
    void shown();
    void show_info();

    GtkWidget *self, *area; // the area holds the rows
    GtkWidget *search_bar, *search_captions[2], *search, *search_in;
    GtkWidget *setting_header, *value_header, *lock_header;
    GtkWidget *nothing_found;
    GtkWidget *button_bar, *all_settings, *close, *select, *cancel, *info;

    parbox_look look;
    std::unique_ptr<parbox_rows> rows; // null: no set
    bool undo = false, ignore_modes = false;
    std::optional<int> slot; // none: it does not follow the scanner
    std::string lock_tooltip = lang_get_string("parbox", "Lock setting");
    worker asking; // the scanner, for "Info"
};

void pack(GtkWidget *box, GtkWidget *widget, guint padding = 0)
{
    gtk_box_pack_start(GTK_BOX(box), widget, FALSE, FALSE, padding);
}

clv_parbox::clv_parbox(GtkWidget *self_) : self(self_), area(gtk_vbox_new(FALSE, 0))
{
    add_search_bar();
    GtkWidget *columns = gtk_vbox_new(FALSE, 2);
    gtk_container_set_border_width(GTK_CONTAINER(columns), 4);
    add_headers(columns);
    gtk_box_pack_start(GTK_BOX(columns), area, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(self), columns, TRUE, TRUE, 0);
    add_buttons();
    apply_sizes();
    gtk_container_foreach(
        GTK_CONTAINER(self), [](GtkWidget *child, gpointer) { gtk_widget_show_all(child); }, nullptr);
    gtk_widget_hide(nothing_found);
    apply_flags();

    on_signal(self, "show", [this] { shown(); });
    on_signal(self, "destroy", [this] {
        asking.stop();
        bind(nullptr);
    });
    const auto follow_user = [this] {
        apply_rights();
        update();
    };
    const auto follow_scanner = [this] {
        if (slot)
            bind(script_module_get_drx_par(*slot));
    };
    kvn_script_signal_follow(
        self, {{"signal-script-user-changed", follow_user}, {"signal-script-settings-init", follow_scanner}});
}

void clv_parbox::add_search_bar()
{
    search_bar = gtk_frame_new(nullptr);
    GtkWidget *row = gtk_hbox_new(FALSE, 6);
    search = gtk_entry_new();
    search_in = gtk_combo_box_text_new();
    for (const char *text : {lang_get_string("parbox", "Setting"), lang_get_string("parbox", "Value"),
                             lang_get_string("parbox", "Setting&Value")})
        gtk_combo_box_text_append_text(GTK_COMBO_BOX_TEXT(search_in), text);
    gtk_combo_box_set_active(GTK_COMBO_BOX(search_in), SEARCH_SETTING);

    search_captions[0] = parbox_label_new(lang_get_string("common", "Search"));
    search_captions[1] = parbox_label_new(lang_get_string("common", "Search in"));
    for (GtkWidget *widget :
         {search_captions[0], search, search_clear_button_new(search), search_captions[1], search_in})
        pack(row, widget);
    gtk_container_set_border_width(GTK_CONTAINER(row), 4);
    gtk_container_add(GTK_CONTAINER(search_bar), row);
    pack(self, search_bar);

    on_signal(search, "changed", [this] { update(); });
    on_signal(search_in, "changed", [this] { update(); });
}

void clv_parbox::add_headers(GtkWidget *columns)
{
    GtkWidget *row = gtk_hbox_new(FALSE, 2);
    setting_header = parbox_label_new(lang_get_string("parbox", "Setting"));
    value_header = parbox_label_new(lang_get_string("parbox", "Value"));
    lock_header = parbox_label_new(lang_get_string("parbox", "Lock"));
    for (GtkWidget *header : {setting_header, value_header, lock_header})
        pack(row, header);
    pack(columns, row);
    nothing_found = parbox_label_new(lang_get_string("parbox", "Nothing found"));
    pack(columns, nothing_found, 6);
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

void clv_parbox::bind(std::shared_ptr<drx_par> par)
{
    const int page = rows ? rows->page() : 0;
    if (rows)
        drx_par_clr_update_func(*rows->par, this);
    rows = nullptr;
    gtk_widget_set_sensitive(info, par && !par->scanner.host.empty());
    if (!par)
        return;
    par->undo |= undo;
    rows =
        std::make_unique<parbox_rows>(par, look, [self = self] { g_signal_emit_by_name(self, "changed"); });
    apply_sizes();
    rows->turn_to(page);
    update();
    gtk_box_pack_start(GTK_BOX(area), rows->widget, TRUE, TRUE, 0);
    drx_par_set_update_func(*par, this, [this](drx_par &) { update(); });
}

void clv_parbox::apply_sizes()
{
    const auto set_width = [](GtkWidget *widget, int width) {
        gtk_widget_set_size_request(widget, width, -1);
    };
    for (GtkWidget *caption : search_captions)
        set_width(caption, look.sizes.search_label);
    for (GtkWidget *entry : {search, search_in})
        set_width(entry, look.sizes.search_entry);
    set_width(setting_header, look.sizes.label);
    set_width(value_header, look.sizes.setting);
    set_width(lock_header, look.sizes.fixed);
}

void clv_parbox::apply_flags()
{
    const bool forced = look.has(PARBOX_FORCE_ALL) && !look.has(PARBOX_HIDE_ALL);
    if (forced)
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(all_settings), TRUE);
    const std::pair<GtkWidget *, bool> buttons[] = {
        {all_settings, !forced && !look.has(PARBOX_HIDE_ALL)},
        {close, !forced && !look.has(PARBOX_HIDE_CLOSE)},
        {select, look.has(PARBOX_SHOW_SELECT)},
        {cancel, look.has(PARBOX_SHOW_CANCEL)},
        {info, look.shows_native() && !look.has(PARBOX_HIDE_INFO)},
    };
    for (const auto &[button, on] : buttons)
        gtk_widget_set_visible(button, on);
    gtk_widget_set_visible(button_bar,
                           std::ranges::any_of(buttons, [](const auto &each) { return each.second; }));
    gtk_widget_set_visible(search_bar, !look.has(PARBOX_HIDE_SEARCH));
    gtk_widget_set_visible(lock_header, look.has(PARBOX_LOCK));
}

void clv_parbox::apply_rights()
{
    if (!ignore_modes)
        gtk_widget_set_sensitive(self, modes_check("EnableParameterBox") != 0);
}

void clv_parbox::update()
{
    if (!rows)
        return;
    const std::string text = gtk_entry_get_text(GTK_ENTRY(search));
    const bool finds_all = !text.empty() && gtk_widget_get_visible(all_settings);
    const bool any = rows->show({
        .all = finds_all || look.has(PARBOX_ONLY_LISTED | PARBOX_ALL) ||
               gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(all_settings)),
        .text = text,
        .search_in = gtk_combo_box_get_active(GTK_COMBO_BOX(search_in)),
        .lock_tooltip = lock_tooltip.c_str(),
    });
    gtk_widget_set_visible(nothing_found, !any && !text.empty());
}

void clv_parbox::shown()
{
    apply_flags();
    apply_rights();
    if (!rows)
        return;
    const auto par = rows->par;
    if (!par->check) // else the update pass does it
        drx_par_check(*par, DRX_PAR_CHECK_ALL);
    drx_par_do_update(*par, DRX_PAR_CHECK_ALL);
}

void clv_parbox::show_info()
{
    if (!rows)
        return;
    gtk_widget_set_sensitive(info, FALSE);
    const auto &scanner = rows->par->scanner;
    scanner_info_show(asking, self, gen_path({KVN_ENV.path_tmp, "settings-tmp-file"}), scanner.host,
                      scanner.proxy, [this] { gtk_widget_set_sensitive(info, TRUE); });
}

void add_signals(GtkWidgetClass *klass)
{
    g_signal_new("changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                 g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
    klass->show_all = gtk_widget_show; // which rows and buttons show is the box's business
}

clv_parbox &self_of(GtkWidget *parbox) { return members<clv_parbox>(parbox); }

std::shared_ptr<drx_par> par_of(GtkWidget *parbox) // null: it has no set
{
    const auto &rows = self_of(parbox).rows;
    return rows ? rows->par : nullptr;
}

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
    self_of(parbox).look.flags |= bits;
    self_of(parbox).apply_flags();
    self_of(parbox).update();
}

void clv_parbox_clr_flags(GtkWidget *parbox, unsigned bits)
{
    self_of(parbox).look.flags &= ~bits;
    self_of(parbox).apply_flags();
    self_of(parbox).update();
}

void clv_parbox_set_native(GtkWidget *parbox, bool native)
{
    self_of(parbox).look.native = native;
    self_of(parbox).apply_flags();
}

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
    parbox_sizes &own = self_of(parbox).look.sizes;
    for (int parbox_sizes::*size : {&parbox_sizes::search_label, &parbox_sizes::search_entry,
                                    &parbox_sizes::label, &parbox_sizes::setting, &parbox_sizes::fixed})
        if (sizes.*size > 80)
            own.*size = sizes.*size;
    self_of(parbox).apply_sizes();
}

// ---- what it shows ----

void clv_parbox_set_drx_par(GtkWidget *parbox, std::shared_ptr<drx_par> par)
{
    self_of(parbox).bind(std::move(par));
}

void clv_parbox_set_slot(GtkWidget *parbox, int slot)
{
    self_of(parbox).slot = slot;
    self_of(parbox).bind(script_module_get_drx_par(slot));
}

void clv_parbox_set_layout(GtkWidget *parbox, const char *program)
{
    self_of(parbox).look.layout = parbox_parse_layout(program);
}

void clv_parbox_set(GtkWidget *parbox, const char *definition, const char *layout, const char *check,
                    const char *translation)
{
    if (!definition)
        return;
    clv_parbox_set_translate(parbox, translation);
    clv_parbox_set(parbox, definition, layout, check);
}

void clv_parbox_set(GtkWidget *parbox, const char *definition, const char *layout, const char *check)
{
    if (layout)
        clv_parbox_set_layout(parbox, layout);
    const auto par = drx_par_parse_mem(definition, true, DRX_PAR_SCAN);
    if (check)
        drx_par_check_parse_mem(*par, check);
    self_of(parbox).bind(par);
    drx_par_do_update(*par, DRX_PAR_CHECK_ALL);
    drx_par_reset_undo(*par);
}

void clv_parbox_set_trans_table(GtkWidget *parbox, settings_translation_ptr table)
{
    self_of(parbox).look.translation = std::move(table);
}

void clv_parbox_set_translate(GtkWidget *parbox, const char *translation)
{
    clv_parbox_set_trans_table(parbox,
                               translation ? settings_translation_table_parse("", translation) : nullptr);
}

void clv_parbox_set_index_list(GtkWidget *parbox, std::shared_ptr<const clv_index_list> variables)
{
    clv_parbox &self = self_of(parbox);
    if (self.rows)
        self.rows->set_variables(variables);
    self.look.variables = std::move(variables);
}

// ---- its values ----

void clv_parbox_set_par_str(GtkWidget *parbox, const char *values)
{
    if (const auto par = par_of(parbox)) {
        const drx_par_undo_step all_values(*par, ~0u);
        drx_par_merge_par_str(*par, values);
        drx_par_do_update(*par, DRX_PAR_CHECK_ALL);
    }
}

int clv_parbox_set_par(GtkWidget *parbox, const char *name, const char *value)
{
    const auto par = par_of(parbox);
    if (!par)
        return 1;
    const int result = drx_par_set_par(*par, name, value);
    drx_par_do_update(*par, DRX_PAR_CHECK_ALL);
    return result;
}

std::string clv_parbox_get_par(GtkWidget *parbox, const char *name)
{
    const auto par = par_of(parbox);
    const drx_par_entry *entry = par ? drx_par_get_entry(*par, name) : nullptr;
    return entry ? entry->value : "";
}

std::string clv_parbox_get_par_str(GtkWidget *parbox)
{
    const auto par = par_of(parbox);
    return par ? drx_par_gen_str(*par) : "";
}

std::string clv_parbox_get_error(GtkWidget *parbox)
{
    const auto &rows = self_of(parbox).rows;
    return rows ? rows->error() : "";
}

std::string clv_parbox_get_par_str_trim(GtkWidget *parbox, char separator, char assign)
{
    const auto par = par_of(parbox);
    return par ? drx_par_gen_str_trim(*par, separator, assign) : "";
}

msg_list clv_parbox_get_split_msg_list(GtkWidget *parbox)
{
    const auto par = par_of(parbox);
    return par ? drx_par_gen_split_msg_list(*par) : msg_list();
}

std::string clv_parbox_get_par_str_translated(GtkWidget *parbox, const char *separator)
{
    const auto &rows = self_of(parbox).rows;
    return rows ? rows->translated(separator ? separator : " + ") : "";
}

void clv_parbox_set_update_func(GtkWidget *parbox, const void *owner, std::function<void(drx_par &)> call)
{
    if (const auto par = par_of(parbox))
        drx_par_set_update_func(*par, owner, std::move(call));
}

// ---- undo ----

void clv_parbox_set_undo(GtkWidget *parbox, bool on)
{
    self_of(parbox).undo = on;
    if (const auto par = par_of(parbox))
        par->undo = on;
}

void clv_parbox_undo(GtkWidget *parbox)
{
    if (const auto par = par_of(parbox))
        drx_par_undo(*par, self_of(parbox).rows->page());
}

void clv_parbox_redo(GtkWidget *parbox)
{
    if (const auto par = par_of(parbox))
        drx_par_redo(*par, self_of(parbox).rows->page());
}

void clv_parbox_reset_undo(GtkWidget *parbox)
{
    if (const auto par = par_of(parbox))
        drx_par_reset_undo(*par);
}
