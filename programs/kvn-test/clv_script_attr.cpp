/*
 * Builds the rows in which a script item's attributes and its id are edited. clv_script_attr_new
 * picks an entry of the kinds table by the attribute's type, and the add function of that entry
 * puts the value widgets into the row. Those functions share one editor through a shared_ptr that
 * their signal handlers hold, so it lives as long as the last of them. An attribute edit goes into
 * the item first, then refreshes the name label and calls the changed callback. Widgets get their
 * first value before their handler is connected, which is why building a row writes nothing.
 */
#include "clv_script_attr.h"

#include "foundation/lang.h"

#include <gdk/gdkkeysyms.h>

#include <algorithm>
#include <cstdlib>

namespace
{

constexpr int KIND_WIDTH = 92, NAME_WIDTH = 180; // "Language" is longer elsewhere

// Refers to the item and the definition without owning them, so both have to outlive the row. The
// name and the file are copies, as callers may pass temporary strings.
struct editor {
    kvn_script_item &item;
    std::string name, file;
    const kvn_script_item *definition;
    std::function<void()> changed;
    GtkWidget *label;

    // Looked up by name on every call instead of being kept, since a write or a removal changes
    // the item's list of attributes and could leave a held pointer dangling.
    const kvn_script_attr *attribute() const { return kvn_script_get_attr(item, name.c_str()); }
    std::string value() const { return attribute() ? attribute()->value : ""; }
    int number() const
    {
        // An attribute that is not set shows the definition's "default", or 0 where there is no
        // definition or it names none.
        const int otherwise = definition ? kvn_script_get_int(*definition, "default", 0) : 0;
        return kvn_script_get_int(item, name.c_str(), otherwise);
    }
    void write(int kind, const std::string &text) const
    {
        kvn_script_item_add_attr(item, kind, name.c_str(), text.c_str());
        tell();
    }
    void write(int number) const { write(ATTR_INT, std::to_string(number)); }
    void remove() const
    {
        // Taking the attribute out is not the same as writing its default: the script then no
        // longer mentions it, and show_name drops the bold type.
        std::erase_if(item.attributes, [this](const kvn_script_attr &one) { return one.name == name; });
        tell();
    }
    void tell() const
    {
        show_name();
        changed();
    }
    // What the script says itself stands out from what only could be said.
    void show_name() const
    {
        // The name goes into markup, so characters such as & or < have to be escaped before the
        // bold tags are put around it.
        g_autofree char *text = g_markup_escape_text(name.c_str(), -1);
        gtk_label_set_markup(GTK_LABEL(label),
                             (attribute() ? "<b>" + std::string(text) + "</b>" : text).c_str());
    }
};
using editor_ptr = std::shared_ptr<editor>;

// A width of -1 leaves the widget at its natural size. The widget is handed back so that calls can
// be nested around its creation.
GtkWidget *add(GtkWidget *row, GtkWidget *widget, int width)
{
    gtk_widget_set_size_request(widget, width, -1);
    gtk_box_pack_start(GTK_BOX(row), widget, FALSE, FALSE, 4);
    return widget;
}

GtkWidget *add_entry(GtkWidget *row, const std::string &text, int width = 296)
{
    GtkWidget *entry = add(row, gtk_entry_new(), width);
    gtk_entry_set_text(GTK_ENTRY(entry), text.c_str());
    return entry;
}

std::string text_of(GtkWidget *entry) { return gtk_entry_get_text(GTK_ENTRY(entry)); }

// ---- a value each ----

// A text; the empty one takes the attribute out of the item. So it does with the name of an environment
// variable, whose value the attribute gets.
void add_str(GtkWidget *row, const editor_ptr &its)
{
    GtkWidget *entry = add_entry(row, its->value());
    // The kind is settled once, when the row is built, so text that is cleared and typed again
    // gets the kind it had before. Only a translated text turns into a plain string here, as this
    // row has no fields for its context and group.
    const int kind =
        its->attribute() && its->attribute()->kind != ATTR_LANG ? its->attribute()->kind : ATTR_STRING;
    on_signal(entry, "changed", [its, entry, kind] {
        if (const std::string text = text_of(entry); text.empty())
            its->remove();
        else
            its->write(kind, text);
    });
}

GtkWidget *new_spin(const editor &its, double value, int digits)
{
    // Stays below the largest 32-bit int, 2147483647, because add_int reads the value back as an
    // int.
    constexpr double most = 2000000000;
    const auto limit = [&](const char *name, double otherwise) {
        // A definition without "min" starts at 0, while an attribute without a definition may go
        // down to -2000000000. With "max" 100 and a stored 250 the range reaches up to 250; with
        // no "min" and a stored -5 it starts at -5. Otherwise the spin button would clamp the
        // value and show something the script does not say.
        return its.definition ? kvn_script_get_double(*its.definition, name, otherwise) : otherwise;
    };
    // A value beyond them stays what it is.
    const double min = std::min(limit("min", its.definition ? 0 : -most), value),
                 max = std::max(limit("max", most), value);
    GtkWidget *spin = gtk_spin_button_new_with_range(min, max, 1);
    gtk_spin_button_set_digits(GTK_SPIN_BUTTON(spin), static_cast<guint>(digits));
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(spin), value);
    return spin;
}

void add_int(GtkWidget *row, const editor_ptr &its)
{
    GtkWidget *spin = add(row, new_spin(*its, its->number(), 0), -1);
    on_signal(spin, "value-changed",
              [its, spin] { its->write(gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(spin))); });
}

void add_double(GtkWidget *row, const editor_ptr &its)
{
    const double otherwise = its->definition ? kvn_script_get_double(*its->definition, "default", 0) : 0;
    GtkWidget *spin =
        add(row, new_spin(*its, kvn_script_get_double(its->item, its->name.c_str(), otherwise), 4), -1);
    on_signal(spin, "value-changed", [its, spin] {
        // g_ascii_formatd writes a point as the decimal separator in every locale, so 1.5 is
        // stored as "1.5000" even where the user sees a comma. The four decimals match the digits
        // given to new_spin.
        char text[G_ASCII_DTOSTR_BUF_SIZE];
        its->write(ATTR_DOUBLE, g_ascii_formatd(text, sizeof text, "%.4f",
                                                gtk_spin_button_get_value(GTK_SPIN_BUTTON(spin))));
    });
}

void add_bool(GtkWidget *row, const editor_ptr &its)
{
    GtkWidget *check = add(row, gtk_check_button_new(), -1);
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(check), its->number() != 0);
    on_signal(check, "toggled",
              [its, check] { its->write(gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(check))); });
}

// Searches depth first, beginning with the item itself, and gives the first one whose id is
// "enum_list", or null if there is none.
const kvn_script_item *find_choices(const kvn_script_item &item)
{
    if (item.id == "enum_list")
        return &item;
    for (const auto &child : item.children)
        if (const kvn_script_item *found = find_choices(*child))
            return found;
    return nullptr;
}

void add_enum(GtkWidget *row, const editor_ptr &its)
{
    GtkWidget *combo = add(row, gtk_combo_box_text_new(), 320);
    std::vector<int> values;
    // The vector and the rows of the combo box grow together, so the index of a row is also the
    // index of its value. Without a list of choices the box stays empty, and if no choice has the
    // current number none is selected.
    if (const kvn_script_item *choices = its->definition ? find_choices(*its->definition) : nullptr)
        for (const auto &choice : choices->children) {
            values.push_back(kvn_script_get_int(*choice, "value", 0));
            gtk_combo_box_text_append_text(GTK_COMBO_BOX_TEXT(combo),
                                           kvn_script_get_str(*choice, "id", choice->id.c_str()));
            if (values.back() == its->number())
                gtk_combo_box_set_active(GTK_COMBO_BOX(combo), static_cast<int>(values.size()) - 1);
        }
    // Takes a copy of the values, which the handler needs after this function has returned. With
    // the values 0, 2 and 4, picking the second row writes 2.
    on_signal(combo, "changed", [its, combo, values] {
        its->write(values.at(static_cast<size_t>(gtk_combo_box_get_active(GTK_COMBO_BOX(combo)))));
    });
}

// Where it comes from, its group and the English text.
void add_lang(GtkWidget *row, const editor_ptr &its)
{
    const kvn_script_attr *now = its->attribute();
    // A value that comes from the environment has no context or group to edit, so it gets the
    // plain text entry.
    if (now && now->kind == ATTR_PLAIN)
        return add_str(row, its);
    // Fixed when the row is built. An attribute that is not set yet counts as translated, so the
    // first text typed into it becomes a translated one.
    const bool translated = !now || now->kind == ATTR_LANG;
    GtkWidget *context = add_entry(row, now ? now->lang_context : "", 60),
              *group = add_entry(row, now ? now->lang_group : "", 84),
              *text = add_entry(row, now && translated ? now->lang_text : its->value(), 136);
    gtk_widget_set_tooltip_text(context,
                                lang_get_string("script-view", "The source of the text; may be empty"));
    gtk_widget_set_tooltip_text(group, lang_get_string("script-view", "The group that it is translated in"));
    for (GtkWidget *entry : {context, group, text})
        on_signal(entry, "changed", [its, context, group, text, translated] {
            if (text_of(text).empty())
                return its->remove();
            // A text that was a plain string stays one until a group is entered. From then on the
            // handler goes past this and stores a translated text.
            if (!translated && text_of(group).empty())
                return its->write(ATTR_STRING, text_of(text));
            // An empty context or group is replaced by the name of the script's file, in what is
            // written but not in the entry, which stays empty.
            const auto or_file = [&its](const std::string &name) { return name.empty() ? its->file : name; };
            kvn_script_item_add_lang(its->item, its->name.c_str(), or_file(text_of(context)).c_str(),
                                     or_file(text_of(group)).c_str(), text_of(text).c_str());
            its->tell();
        });
}

// The keys that move the focus do not count.
bool moves_focus(guint key)
{
    // The range works because GDK numbers the arrow keys Left, Up, Right and Down in a row.
    return key == GDK_KEY_Tab || key == GDK_KEY_ISO_Left_Tab || (key >= GDK_KEY_Left && key <= GDK_KEY_Down);
}

std::string key_name(guint key)
{
    // Key 0 stands for no key and gives an empty text, as does a key that GDK has no name for.
    const char *name = key ? gdk_keyval_name(key) : nullptr;
    return name ? name : "";
}

// An entry that takes the key pressed in it, not its letter.
void add_key_entry(GtkWidget *row, const editor_ptr &its, unsigned (*value_of)(const GdkEventKey &key),
                   std::string (*show)(unsigned value))
{
    GtkWidget *entry = add_entry(row, show(static_cast<unsigned>(its->number())));
    on_event(entry, "key-press-event", [its, entry, value_of, show](GdkEvent *event) {
        if (moves_focus(event->key.keyval))
            return false;
        // The entry's own text is only for show. What is written is the number from value_of, and
        // returning true keeps GTK from also inserting the letter.
        const unsigned value = value_of(event->key);
        gtk_entry_set_text(GTK_ENTRY(entry), show(value).c_str());
        its->write(static_cast<int>(value));
        return true;
    });
}

void add_key(GtkWidget *row, const editor_ptr &its)
{
    add_key_entry(
        row, its, [](const GdkEventKey &key) { return key.keyval; }, key_name);
}

void add_modifier(GtkWidget *row, const editor_ptr &its)
{
    // The mask keeps the lowest 13 bits, the ones that script_modifier_gen_modifier has names for.
    // Pressing A while Ctrl is held gives 4, shown as "Ctrl+".
    add_key_entry(
        row, its, [](const GdkEventKey &key) { return key.state & 0x1fff; }, script_modifier_gen_modifier);
}

struct editor_kind {
    int type;
    const char *class_name, *caption;
    void (*add)(GtkWidget *row, const editor_ptr &its);
};

const editor_kind &find_kind(int type)
{
    // Filled on the first call, so the captions keep the language that was set at that moment.
    static const editor_kind kinds[] = {
        {ATTR_TYP_STRING, "ClvScriptStr", lang_get_string("script-view", "String"), add_str},
        {ATTR_TYP_INT, "ClvScriptRange", lang_get_string("script-view", "Integer"), add_int},
        {ATTR_TYP_DOUBLE, "ClvScriptRange", lang_get_string("script-view", "Number"), add_double},
        {ATTR_TYP_ENUM, "ClvScriptEnum", lang_get_string("script-view", "Enum"), add_enum},
        {ATTR_TYP_BOOLEAN, "ClvScriptBool", lang_get_string("script-view", "Boolean"), add_bool},
        {ATTR_TYP_ICON, "ClvScriptStr", lang_get_string("script-view", "Icon"), add_str},
        {ATTR_TYP_IMAGE, "ClvScriptStr", lang_get_string("script-view", "Image"), add_str},
        {ATTR_TYP_SIGNAL, "ClvScriptSignal", lang_get_string("script-view", "Signal"), add_str},
        {ATTR_TYP_LANG, "ClvScriptLang", lang_get_string("script-view", "Language"), add_lang},
        {ATTR_TYP_KEY, "ClvScriptKey", lang_get_string("script-view", "Key"), add_key},
        {ATTR_TYP_MODIFIER, "ClvScriptModifier", lang_get_string("script-view", "Modifier"), add_modifier},
    };
    // A type that is not in the table, such as 7, is edited as a string. That makes the first
    // entry the fallback, so it has to stay first.
    const editor_kind *found = std::ranges::find(kinds, type, &editor_kind::type);
    return found == std::end(kinds) ? kinds[0] : *found;
}

// A value of another kind than the definition wants, such as that of an environment variable, is text.
int type_of(const editor &its)
{
    const kvn_script_attr *now = its.attribute();
    if (its.definition && (!now || now->kind != ATTR_PLAIN))
        return kvn_script_get_int(*its.definition, "data_typ", ATTR_TYP_STRING);
    // The kind of the value is returned as if it were a type, which relies on ATTR_INT,
    // ATTR_DOUBLE and ATTR_LANG being equal to their ATTR_TYP counterparts.
    return now && (now->kind == ATTR_INT || now->kind == ATTR_DOUBLE || now->kind == ATTR_LANG)
               ? now->kind
               : ATTR_TYP_STRING;
}

GtkWidget *new_row(const char *class_name, const char *caption, int width)
{
    GtkWidget *row = widget_new(widget_subclass(class_name, GTK_TYPE_HBOX));
    GtkWidget *label = add(row, gtk_label_new(caption), width);
    gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
    return row;
}

} // namespace

GtkWidget *clv_script_attr_new(kvn_script_item &item, const char *name, const script_attr_options &options)
{
    GtkWidget *label = gtk_label_new(nullptr);
    // Copies the file name and the callback, so the options may be gone once this returns. The
    // definition is kept as a pointer only.
    const auto its = std::make_shared<editor>(
        editor{item, name, options.file ? options.file : "", options.definition, options.changed, label});
    const editor_kind &kind = find_kind(type_of(*its));
    const bool from_env = its->attribute() && its->attribute()->kind == ATTR_PLAIN;
    GtkWidget *row = new_row(kind.class_name, from_env ? "get_env" : kind.caption, KIND_WIDTH);
    add(row, label, NAME_WIDTH);
    gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
    its->show_name();
    // Comes after the name label has been packed, so that the value widgets stand to the right of
    // it.
    kind.add(row, its);
    if (options.definition)
        gtk_widget_set_tooltip_text(row, kvn_script_get_str(*options.definition, "help"));
    gtk_widget_show_all(row);
    return row;
}

GtkWidget *clv_script_item_id_new(kvn_script_item &item, std::function<void()> changed)
{
    // The extra 8 pixels make up for the padding of 4 on either side that a second label would
    // have: 4 + 280 + 4 is as wide as 4 + 92 + 4 and 4 + 180 + 4 together. So this entry lines up
    // with those of the attributes below.
    GtkWidget *row =
        new_row("ClvScriptItemId", lang_get_string("script-view", "Item id"), NAME_WIDTH + KIND_WIDTH + 8);
    GtkWidget *entry = add_entry(row, item.id);
    on_signal(entry, "changed", [&item, entry, changed = std::move(changed)] {
        // An item always keeps an id: when the entry is emptied, the element's name takes its
        // place.
        item.id = text_of(entry).empty() ? item.element : text_of(entry); // as it would be read again
        changed();
    });
    gtk_widget_show_all(row);
    return row;
}

std::string script_modifier_gen_modifier(unsigned mask)
{
    // The order of this table, not that of the bits, decides the order of the text, so 0x11 gives
    // "Alt-Gr+Shift+". A mask of 0 gives an empty text.
    static constexpr struct {
        unsigned bit;
        const char *text;
    } PARTS[] = {{0x4, "Ctrl+"},       {0x8, "Alt+"},        {0x10, "Alt-Gr+"},    {0x1, "Shift+"},
                 {0x20, "Mod-3+"},     {0x40, "Mod-4+"},     {0x80, "Mod-5+"},     {0x2, "Lock+"},
                 {0x100, "Button-1+"}, {0x200, "Button-2+"}, {0x400, "Button-3+"}, {0x800, "Button-4+"},
                 {0x1000, "Button-5+"}};
    std::string text;
    for (const auto &part : PARTS)
        if (mask & part.bit)
            text += part.text;
    return text;
}
