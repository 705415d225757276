/*
 * Keeps the tree of a layout script and what goes with it: attributes, variables, environment and
 * errors. Items own their children and point back to parent and script; adding and unlinking keep
 * these links in step. Attributes are stored as text and converted at each read. Variables must be
 * declared before they are set, and failures there are collected in the script's errors.
 */
#include "script/kvn_script.h"

#include "dialog/widget_class.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"

#include <algorithm>
#include <cstdarg>
#include <cstdlib>

// ---- items ----

kvn_script_item::~kvn_script_item() { set_widget(nullptr); }

// GLib is given the address of widget_ and writes null there when the widget goes. The old widget
// must be deregistered first, or its end would clear the pointer to the new one. The destructor
// passes null for the same reason: nothing may write into a freed item.
void kvn_script_item::set_widget(GtkWidget *widget)
{
    const auto place = reinterpret_cast<gpointer *>(&widget_);
    if (widget_)
        g_object_remove_weak_pointer(G_OBJECT(widget_), place);
    widget_ = widget;
    if (widget_)
        g_object_add_weak_pointer(G_OBJECT(widget_), place);
}

namespace
{

// A subtree may have been made for another script or for none, so the pointer is renewed in all
// items below as well.
void set_script(kvn_script_item &item, kvn_script *script)
{
    item.script = script;
    for (const auto &child : item.children)
        set_script(*child, script);
}

} // namespace

// The returned reference stays good when more children are added: the vector moves its pointers,
// not the items.
kvn_script_item &kvn_script_item_add_child(kvn_script_item &parent, std::unique_ptr<kvn_script_item> child)
{
    child->parent = &parent;
    set_script(*child, parent.script);
    return *parent.children.emplace_back(std::move(child));
}

// The item is found by its address, as ids may repeat. The caller becomes its owner, and dropping
// the result destroys the whole subtree. A root has no owner to take it from and gives null. The
// script pointers stay as they were until the subtree is added again.
std::unique_ptr<kvn_script_item> kvn_script_item_unlink(kvn_script_item &item)
{
    if (!item.parent)
        return nullptr;
    auto &siblings = item.parent->children;
    const auto place = std::find_if(siblings.begin(), siblings.end(),
                                    [&](const auto &sibling) { return sibling.get() == &item; });
    std::unique_ptr<kvn_script_item> out = std::move(*place);
    siblings.erase(place);
    out->parent = nullptr;
    return out;
}

// Goes depth first: what lies below the first child is found before the second child.
kvn_script_item *kvn_script_search_item(kvn_script_item &item, const char *id)
{
    if (!id)
        return nullptr;
    if (item.id == id)
        return &item;
    for (const auto &child : item.children)
        if (kvn_script_item *found = kvn_script_search_item(*child, id))
            return found;
    return nullptr;
}

// Starts with the item itself, then climbs to the root. The id is compared as text and must not be
// null.
kvn_script_item *kvn_script_item_search_parent_by_id(kvn_script_item &item, const char *id)
{
    kvn_script_item *found = &item;
    while (found && found->id != id)
        found = found->parent;
    return found;
}

// A prototype has the name of its element as its id. Only direct children count, since those
// further down describe what an element may contain.
const kvn_script_item *kvn_script_search_prototype(const kvn_script_item &root, const char *element)
{
    for (const auto &child : root.children)
        if (child->id == element)
            return child.get();
    return nullptr;
}

GtkWidget *kvn_script_search_widget_by_id(kvn_script &script, const char *id)
{
    const kvn_script_item *item = kvn_script_search_item(script.root, id);
    return item ? item->widget() : nullptr;
}

// ---- attributes ----

const kvn_script_attr *kvn_script_get_attr(const kvn_script_item &item, const char *name)
{
    for (const kvn_script_attr &attribute : item.attributes)
        if (attribute.name == name)
            return &attribute;
    return nullptr;
}

// The other value stands in only for a missing attribute: "12px" gives 12, and a text without a
// leading number gives 0.
int kvn_script_get_int(const kvn_script_item &item, const char *name, int otherwise)
{
    const kvn_script_attr *attribute = kvn_script_get_attr(item, name);
    return attribute ? static_cast<int>(strtoll(attribute->value.c_str(), nullptr, 10)) : otherwise;
}

unsigned kvn_script_get_uint(const kvn_script_item &item, const char *name, unsigned otherwise)
{
    // Large values survive the way through int: 4294967295 is read as -1 and turns back into
    // 4294967295.
    return static_cast<unsigned>(kvn_script_get_int(item, name, static_cast<int>(otherwise)));
}

int kvn_script_get_space(const kvn_script_item &item, const char *name)
{
    return std::max(0, kvn_script_get_int(item, name, 0));
}

double kvn_script_get_double(const kvn_script_item &item, const char *name, double otherwise)
{
    const kvn_script_attr *attribute = kvn_script_get_attr(item, name);
    // Expects a decimal point in every locale, where strtod might want a comma.
    return attribute ? g_ascii_strtod(attribute->value.c_str(), nullptr) : otherwise;
}

// Do not keep the pointer while attributes are set or added: the text may move.
const char *kvn_script_get_str(const kvn_script_item &item, const char *name, const char *otherwise)
{
    const kvn_script_attr *attribute = kvn_script_get_attr(item, name);
    return attribute ? attribute->value.c_str() : otherwise;
}

namespace
{

// Takes the first of that name, the one that readers see, so setting twice leaves one attribute in
// its old place. The reference holds until another attribute is added.
kvn_script_attr &attribute_to_set(kvn_script_item &item, const char *name)
{
    for (kvn_script_attr &attribute : item.attributes)
        if (attribute.name == name)
            return attribute;
    kvn_script_attr &added = item.attributes.emplace_back();
    added.name = name;
    return added;
}

} // namespace

void kvn_script_set_int(kvn_script_item &item, const char *name, int value)
{
    kvn_script_item_add_attr(item, ATTR_INT, name, std::to_string(value).c_str());
}

void kvn_script_item_add_attr(kvn_script_item &item, int kind, const char *name, const char *value)
{
    kvn_script_attr &attribute = attribute_to_set(item, name);
    attribute.kind = kind;
    attribute.value = value ? value : "";
}

// Nothing is translated here: the value starts out as the source text, which is also kept apart
// with its context and group.
void kvn_script_item_add_lang(kvn_script_item &item, const char *name, const char *context, const char *group,
                              const char *text)
{
    kvn_script_attr &attribute = attribute_to_set(item, name);
    attribute.kind = ATTR_LANG;
    attribute.value = attribute.lang_text = text ? text : "";
    attribute.lang_context = context ? context : "";
    attribute.lang_group = group ? group : "";
}

// ---- variables ----

void kvn_script_var_add(kvn_script &script, const char *type, const char *id)
{
    script.variables.push_back({*type ? type : "unknown-type", id, nullptr});
}

namespace
{

// The first declaration of the id decides, whatever its type.
kvn_script_var *find_variable(kvn_script &script, const char *type, const char *id)
{
    // A wrong type is only logged and the variable returned all the same, so callers compare the
    // type themselves.
    for (kvn_script_var &variable : script.variables)
        if (id && variable.id == id) {
            if (variable.type != type)
                LogPrint(LOG_TIME, "Variable >%s< is a >%s<, no >%s<\n", id, variable.type.c_str(), type);
            return &variable;
        }
    return nullptr;
}

} // namespace

int kvn_script_var_set(kvn_script &script, const char *type, const char *id, kvn_script_value value)
{
    // Id and type must both match; the object held before is released.
    for (kvn_script_var &variable : script.variables)
        if (id && variable.id == id && variable.type == type) {
            variable.value = std::move(value);
            return 0;
        }
    kvn_script_printf_error(script, "ERROR: set var >%s< typ >%s< not found", id ? id : "", type);
    return 1;
}

kvn_script_value kvn_script_var_get(kvn_script &script, const char *type, const char *id)
{
    const kvn_script_var *variable = find_variable(script, type, id);
    // An error is recorded only for an id that is not declared. A null id, an unset variable and
    // one of another type give null without one.
    if (!variable && id)
        kvn_script_printf_error(script, "ERROR: get var >%s< typ >%s< not found", id, type);
    return variable && variable->type == type ? variable->value : nullptr;
}

bool kvn_script_var_check(kvn_script &script, const char *type, const char *id)
{
    const kvn_script_var *variable = find_variable(script, type, id);
    return variable && variable->type == type;
}

void kvn_script_var_set_widget(kvn_script &script, const char *type, const char *id, GtkWidget *widget)
{
    const widget_hold value = hold_widget(widget);
    if (kvn_script_var_set(script, type, id, value) != 0)
        return;
    // Widgets keep their script: it must not keep them for ever.
    on_signal(widget, "destroy", [weak = script.weak_from_this(), widget] {
        // The handler may run after the script has gone, hence the weak pointer. The widget is
        // only compared, so a variable that has been given another object since keeps it.
        if (const kvn_script_ptr alive = weak.lock())
            for (kvn_script_var &variable : alive->variables)
                if (variable.value.get() == widget)
                    variable.value = nullptr;
    });
}

// ---- scripts ----

kvn_script_ptr kvn_script_new(const char *name)
{
    // Must be owned by a shared_ptr, or weak_from_this above would be empty and destroyed widgets
    // would stay in their variables.
    auto script = std::make_shared<kvn_script>();
    script->name = name ? name : "";
    script->root.id = script->root.element = "__script__";
    script->prototypes.id = script->prototypes.element = "__prototypes__";
    return script;
}

void kvn_script_printf_error(kvn_script &script, const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    gchar *text = g_strdup_vprintf(format, arguments);
    va_end(arguments);
    // The log gets the text on one line, the list of errors gets it unchanged.
    LogPrint(LOG_TIME, "KVN_SCRIPT_ERROR: >%s<\n", clv_str_one_line(text).c_str());
    script.errors.emplace_back(text);
    g_free(text);
}

void kvn_script_setenv(kvn_script &script, const char *name, const char *value)
{
    // Removing before adding keeps each name at most once, and makes a null value delete the
    // entry.
    std::erase_if(script.environment, [&](const auto &entry) { return entry.first == name; });
    if (value)
        script.environment.emplace_back(name, value);
}

const char *kvn_script_getenv(const kvn_script &script, const char *name)
{
    // The pointer is into the entry and must not be kept across kvn_script_setenv.
    for (const auto &[entry, value] : script.environment)
        if (entry == name)
            return value.c_str();
    return nullptr;
}
