#include "clv_cfg_edit_entry.h"

#include "config/kvn_cfg_text.h"
#include "dialog/kvn_gtk.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/name_table.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <span>

namespace
{

constexpr name_id TYPES[] = {
    {"void", KVN_CFG_TYP_VOID},     {"group", KVN_CFG_TYP_GROUP},   {"int", KVN_CFG_TYP_INT},
    {"uint", KVN_CFG_TYP_UINT},     {"int64", KVN_CFG_TYP_INT64},   {"uint64", KVN_CFG_TYP_UINT64},
    {"string", KVN_CFG_TYP_STRING}, {"double", KVN_CFG_TYP_DOUBLE}, {"crypt", KVN_CFG_TYP_CRYPT},
    {"lang", KVN_CFG_TYP_LANG},     {"enable", KVN_CFG_TYP_ENABLE}, {"disable", KVN_CFG_TYP_DISABLE},
    {"char", KVN_CFG_TYP_CHAR},
};
constexpr name_id CLASSES[] = {
    {"none", 0}, {"persistent", 1}, {"local", 2}, {"evolving", 3}, {"previous", 4}};
constexpr name_id ACCESSES[] = {{"read write", 6}, {"read only", 4}, {"write only", 2}};
constexpr std::string kvn_cfg_lang_text::*LANG_PARTS[] = {
    &kvn_cfg_lang_text::context, &kvn_cfg_lang_text::group, &kvn_cfg_lang_text::text};

// ---- values as texts ----

std::string value_text(const kvn_cfg_item &item)
{
    if (const auto *text = std::get_if<std::string>(&item.value))
        return *text;
    if (const auto *lang = std::get_if<kvn_cfg_lang_text>(&item.value))
        return lang->text;
    const bool is_number =
        item.type >= KVN_CFG_TYP_INT && item.type <= KVN_CFG_TYP_DOUBLE && item.type != KVN_CFG_TYP_STRING;
    return is_number ? kvn_cfg_get_val_str(item) : "";
}

template <class T>
bool set_number(kvn_cfg_item &item, const std::string &text)
{
    T value{};
    const char *end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, value);
    if (error != std::errc() || stop != end || !std::isfinite(static_cast<double>(value)))
        return false;
    item.value = value;
    return true;
}

// False: it is no value of the item's type, which keeps its own.
bool set_value(kvn_cfg_item &item, const std::string &text)
{
    switch (item.type) {
    case KVN_CFG_TYP_INT: return set_number<int32_t>(item, text);
    case KVN_CFG_TYP_UINT: return set_number<uint32_t>(item, text);
    case KVN_CFG_TYP_INT64: return set_number<int64_t>(item, text);
    case KVN_CFG_TYP_UINT64: return set_number<uint64_t>(item, text);
    case KVN_CFG_TYP_DOUBLE: return set_number<double>(item, text);
    case KVN_CFG_TYP_STRING:
    case KVN_CFG_TYP_CRYPT: item.value = text; return true;
    case KVN_CFG_TYP_LANG: item.value = kvn_cfg_lang_text{"", "", text}; return true;
    default: item.value = {}; return true;
    }
}

// `typed` holds the value last typed, which goes along where the new type can hold it: keys that walk through
// the types lose nothing.
void set_type(kvn_cfg_item &item, KVN_CFG_TYP type, const kvn_cfg_item &typed)
{
    item.type = type;
    item.value = {};
    if (type == typed.type)
        item.value = typed.value;
    else if (!set_value(item, value_text(typed)))
        set_value(item, "0");
}

// ---- the form ----

struct clv_cfg_edit_entry {
    explicit clv_cfg_edit_entry(GtkWidget *self);

    GtkWidget *combo(std::span<const name_id> rows, std::function<void(int id)> chosen);
    GtkWidget *line(GtkWidget *entry);
    // `scrolled`: what the widget lies in. Returns the row.
    GtkWidget *add_row(GtkWidget *box, const char *caption, GtkWidget *widget, GtkWidget *scrolled = nullptr);
    void fill();
    void changed() { g_signal_emit_by_name(self, "changed"); }
    void value_changed()
    {
        typed = kvn_cfg_dup_item(*item);
        changed();
    }

    GtkWidget *self, *name, *type, *storage_class, *access;
    GtkWidget *text, *plain, *spin, *lang_parts[std::size(LANG_PARTS)];
    GtkWidget *text_row, *plain_row, *spin_row, *lang; // only that of the item's type is shown
    GtkSizeGroup *captions = gtk_size_group_new(GTK_SIZE_GROUP_HORIZONTAL);
    kvn_cfg_item *item = nullptr;
    std::unique_ptr<kvn_cfg_item> typed; // as `item` was when its value was last typed
    kvn_cfg_item::value_type before;     // the value that the form began with
    bool has_items = false, filling = false, valid = true;
};

int index_of(std::span<const name_id> rows, int id)
{
    const auto found = std::ranges::find(rows, id, &name_id::id);
    return found == rows.end() ? -1 : static_cast<int>(found - rows.begin());
}

GtkWidget *clv_cfg_edit_entry::combo(std::span<const name_id> rows, std::function<void(int id)> chosen)
{
    GtkWidget *combo = gtk_combo_box_text_new();
    for (const name_id &row : rows)
        gtk_combo_box_text_append_text(GTK_COMBO_BOX_TEXT(combo), row.name);
    on_signal(combo, "changed", [this, combo, rows, chosen] {
        const int active = gtk_combo_box_get_active(GTK_COMBO_BOX(combo));
        if (filling || !item || active < 0)
            return;
        chosen(rows[static_cast<size_t>(active)].id);
        fill();
        changed();
    });
    return combo;
}

// An entry for a value as text.
GtkWidget *clv_cfg_edit_entry::line(GtkWidget *entry)
{
    on_signal(entry, "changed", [this, entry] {
        static constexpr GdkColor red = {0, 0xcccc, 0, 0};
        const bool typing = !filling && item;
        valid = !typing || set_value(*item, gtk_entry_get_text(GTK_ENTRY(entry)));
        gtk_widget_modify_text(entry, GTK_STATE_NORMAL, valid ? nullptr : &red);
        if (!valid)
            item->value = before; // not what the first digits gave
        if (typing)
            value_changed();
    });
    return entry;
}

GtkWidget *clv_cfg_edit_entry::add_row(GtkWidget *box, const char *caption, GtkWidget *widget,
                                       GtkWidget *scrolled)
{
    GtkWidget *row = gtk_hbox_new(FALSE, 6), *label = gtk_label_new_with_mnemonic(caption);
    gtk_label_set_mnemonic_widget(GTK_LABEL(label), widget);
    gtk_misc_set_alignment(GTK_MISC(label), 0, scrolled ? 0 : 0.5f);
    gtk_size_group_add_widget(captions, label);
    gtk_box_pack_start(GTK_BOX(row), label, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(row), scrolled ? scrolled : widget, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(box), row, scrolled != nullptr, TRUE, 0);
    gtk_widget_show_all(row);
    return row;
}

clv_cfg_edit_entry::clv_cfg_edit_entry(GtkWidget *self_) : self(self_)
{
    gtk_box_set_spacing(GTK_BOX(self), 6);
    gtk_container_set_border_width(GTK_CONTAINER(self), 6);

    name = gtk_entry_new();
    on_signal(name, "changed", [this] {
        if (filling || !item)
            return;
        item->rename(gtk_entry_get_text(GTK_ENTRY(name)));
        changed();
    });
    type = combo(TYPES, [this](int id) { set_type(*item, static_cast<KVN_CFG_TYP>(id), *typed); });
    storage_class = combo(CLASSES, [this](int id) { item->storage_class = id; });
    access = combo(ACCESSES, [this](int id) { item->access = id; });
    add_row(self, lang_get_string("common", "_Identifier"), name);
    add_row(self, lang_get_string("common", "_Type"), type);
    add_row(self, lang_get_string("common", "Class"), storage_class);
    add_row(self, lang_get_string("common", "Acc_ess"), access);

    text = gtk_text_view_new();
    gtk_text_view_set_wrap_mode(GTK_TEXT_VIEW(text), GTK_WRAP_WORD_CHAR);
    gtk_text_view_set_accepts_tab(GTK_TEXT_VIEW(text), FALSE);
    PangoFontDescription *font = kvn_pango_font_description_from_string("Monospace 10");
    gtk_widget_modify_font(text, font);
    pango_font_description_free(font);
    on_signal(gtk_text_view_get_buffer(GTK_TEXT_VIEW(text)), "changed", [this] {
        if (filling || !item)
            return;
        GtkTextIter start, end;
        GtkTextBuffer *buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(text));
        gtk_text_buffer_get_bounds(buffer, &start, &end);
        char *written = gtk_text_buffer_get_text(buffer, &start, &end, TRUE);
        set_value(*item, written);
        g_free(written);
        value_changed();
    });
    gtk_text_view_set_left_margin(GTK_TEXT_VIEW(text), 4);
    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_shadow_type(GTK_SCROLLED_WINDOW(scrolled), GTK_SHADOW_IN);
    gtk_container_add(GTK_CONTAINER(scrolled), text);
    text_row = add_row(self, lang_get_string("common", "_Value"), text, scrolled);

    // A spin button counts in doubles, which is exact for 32 bits only.
    plain = line(gtk_entry_new());
    spin = line(gtk_spin_button_new_with_range(INT32_MIN, UINT32_MAX, 1));
    plain_row = add_row(self, lang_get_string("common", "_Value"), plain);
    spin_row = add_row(self, lang_get_string("common", "_Value"), spin);

    lang = gtk_vbox_new(FALSE, 6);
    const char *const lang_captions[] = {lang_get_string("common", "C_ontext"),
                                         lang_get_string("common", "G_roup"),
                                         lang_get_string("common", "Te_xt")};
    for (size_t i = 0; i < std::size(LANG_PARTS); ++i) {
        lang_parts[i] = gtk_entry_new();
        on_signal(lang_parts[i], "changed", [this, i] {
            if (filling || !item)
                return;
            if (!std::holds_alternative<kvn_cfg_lang_text>(item->value))
                item->value = kvn_cfg_lang_text();
            std::get<kvn_cfg_lang_text>(item->value).*LANG_PARTS[i] =
                gtk_entry_get_text(GTK_ENTRY(lang_parts[i]));
            value_changed();
        });
        add_row(lang, lang_captions[i], lang_parts[i]);
    }
    gtk_box_pack_start(GTK_BOX(self), lang, FALSE, FALSE, 0);
    g_object_unref(captions); // the labels hold it
    for (GtkWidget *area : {text_row, plain_row, spin_row, lang})
        gtk_widget_set_no_show_all(area, TRUE);
    fill();
}

// Shows the item.
void clv_cfg_edit_entry::fill()
{
    filling = true;
    gtk_widget_set_sensitive(self, item != nullptr);
    static const kvn_cfg_item nothing;
    const kvn_cfg_item &shown = item ? *item : nothing;
    before = shown.value;
    valid = true;
    gtk_entry_set_text(GTK_ENTRY(name), clv_str_valid(shown.name()).c_str());
    gtk_combo_box_set_active(GTK_COMBO_BOX(type), index_of(TYPES, shown.type));
    gtk_combo_box_set_active(GTK_COMBO_BOX(storage_class), index_of(CLASSES, shown.storage_class));

    const bool has_words =
        shown.type > KVN_CFG_TYP_VOID && shown.type < KVN_CFG_TYP_LANG && shown.type != KVN_CFG_TYP_GROUP;
    const int without_word = has_words ? 4 : 0; // as the item is read
    gtk_combo_box_set_active(GTK_COMBO_BOX(access),
                             index_of(ACCESSES, shown.access ? shown.access : without_word));
    gtk_widget_set_sensitive(type, !has_items);
    gtk_widget_set_sensitive(storage_class, has_words);
    gtk_widget_set_sensitive(access, has_words);

    GtkWidget *area = nullptr;
    const std::string value = clv_str_valid(value_text(shown));
    switch (shown.type) {
    case KVN_CFG_TYP_STRING:
        area = text_row;
        gtk_text_buffer_set_text(gtk_text_view_get_buffer(GTK_TEXT_VIEW(text)), value.data(),
                                 static_cast<int>(value.size()));
        break;
    case KVN_CFG_TYP_INT:
    case KVN_CFG_TYP_UINT: {
        area = spin_row;
        const bool is_signed = shown.type == KVN_CFG_TYP_INT;
        gtk_spin_button_set_range(GTK_SPIN_BUTTON(spin), is_signed ? INT32_MIN : 0,
                                  is_signed ? INT32_MAX : UINT32_MAX);
        gtk_spin_button_set_value(GTK_SPIN_BUTTON(spin), std::stod(value));
        break;
    }
    case KVN_CFG_TYP_INT64:
    case KVN_CFG_TYP_UINT64:
    case KVN_CFG_TYP_DOUBLE:
    case KVN_CFG_TYP_CRYPT:
        area = plain_row;
        gtk_entry_set_visibility(GTK_ENTRY(plain), shown.type != KVN_CFG_TYP_CRYPT);
        gtk_entry_set_text(GTK_ENTRY(plain), value.c_str());
        break;
    case KVN_CFG_TYP_LANG: {
        area = lang;
        const auto *parts = std::get_if<kvn_cfg_lang_text>(&shown.value);
        for (size_t i = 0; i < std::size(LANG_PARTS); ++i)
            gtk_entry_set_text(GTK_ENTRY(lang_parts[i]),
                               parts ? clv_str_valid(parts->*LANG_PARTS[i]).c_str() : "");
        break;
    }
    default: break;
    }
    for (GtkWidget *one : {text_row, plain_row, spin_row, lang})
        gtk_widget_set_visible(one, one == area);
    filling = false;
}

void add_signals(GtkWidgetClass *klass)
{
    g_signal_new("changed", G_TYPE_FROM_CLASS(klass), GSignalFlags(G_SIGNAL_RUN_LAST | G_SIGNAL_ACTION), 0,
                 nullptr, nullptr, g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
}

} // namespace

GType clv_cfg_edit_entry_get_type()
{
    static const GType type = widget_class<clv_cfg_edit_entry>("ClvCfgEditEntry", GTK_TYPE_VBOX, add_signals);
    return type;
}

GtkWidget *clv_cfg_edit_entry_new() { return widget_new(clv_cfg_edit_entry_get_type()); }

void clv_cfg_edit_entry_set_item(GtkWidget *entry, kvn_cfg_item *item, bool has_items)
{
    auto &self = members<clv_cfg_edit_entry>(entry);
    self.item = item;
    self.typed = item ? kvn_cfg_dup_item(*item) : nullptr;
    self.has_items = has_items;
    self.fill();
}

bool clv_cfg_edit_entry_is_valid(GtkWidget *entry) { return members<clv_cfg_edit_entry>(entry).valid; }
