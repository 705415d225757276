#pragma once

#include <gtk/gtk.h>

#include <cstdio>
#include <functional>
#include <memory>
#include <string>
#include <vector>

// A layout script describes a window: items such as "hbox" or "button", one in the other, with attributes. It
// is parsed into a tree, and building an item makes widgets of it and of all below it. GUI thread only.
//
// Widgets outlive the functions that build them, and read their script later: whoever keeps a pointer into a
// script also keeps the script (`shared_from_this`).

struct drx_par;
struct kvn_script;

// How a value was written. All are kept as text.
enum kvn_script_attr_kind {
    ATTR_PLAIN = 0, // get_env (...), NULL, and what code added
    ATTR_INT = 1,
    ATTR_DOUBLE = 2,
    ATTR_STRING = 3,
    ATTR_ICON = 6,
    ATTR_IMAGE = 8,
    ATTR_SIGNAL = 9,
    ATTR_LANG = 10, // translated when it was read
};

struct kvn_script_attr {
    int kind = ATTR_PLAIN;
    std::string name, value;
    std::string position = "no linemarker info";     // in the text
    std::string lang_context, lang_group, lang_text; // of a translated text
};

struct kvn_script_item {
    explicit kvn_script_item(kvn_script *owner = nullptr) : script(owner) {}
    ~kvn_script_item();
    kvn_script_item(const kvn_script_item &) = delete;
    kvn_script_item &operator=(const kvn_script_item &) = delete;

    kvn_script *script;
    std::string id, element; // an item without an id has its element's name
    std::string position;    // of the element's name in the text
    int line = 0;
    std::vector<kvn_script_attr> attributes; // in the order of the text; the first of a name counts
    kvn_script_item *parent = nullptr;
    std::vector<std::unique_ptr<kvn_script_item>> children;
    const kvn_script_item *prototype = nullptr;
    std::shared_ptr<void> data; // what a builder or an editor keeps with the item

    GtkWidget *widget() const { return widget_; } // null: not built, or destroyed since
    void set_widget(GtkWidget *widget);

private:
    GtkWidget *widget_ = nullptr;
};

// ---- items ----

kvn_script_item &kvn_script_item_add_child(kvn_script_item &parent, std::unique_ptr<kvn_script_item> child);
std::unique_ptr<kvn_script_item>
kvn_script_item_unlink(kvn_script_item &item); // out of its parent, with all below
// The item itself or the first below it, parents first. Null: none.
kvn_script_item *kvn_script_search_item(kvn_script_item &item, const char *id);
kvn_script_item *kvn_script_item_search_parent_by_id(kvn_script_item &item, const char *id);
const kvn_script_item *kvn_script_search_prototype(const kvn_script_item &root, const char *element);
GtkWidget *kvn_script_search_widget_by_id(kvn_script &script, const char *id);

// ---- attributes ----

const kvn_script_attr *kvn_script_get_attr(const kvn_script_item &item, const char *name); // null: none
int kvn_script_get_int(const kvn_script_item &item, const char *name, int otherwise);
unsigned kvn_script_get_uint(const kvn_script_item &item, const char *name, unsigned otherwise);
int kvn_script_get_space(const kvn_script_item &item, const char *name); // in pixels; none, or below 0: 0
double kvn_script_get_double(const kvn_script_item &item, const char *name, double otherwise);
const char *kvn_script_get_str(const kvn_script_item &item, const char *name,
                               const char *otherwise = nullptr); // lives as long as the attribute
void kvn_script_set_int(kvn_script_item &item, const char *name, int value);
void kvn_script_item_add_attr(kvn_script_item &item, int kind, const char *name, const char *value);
void kvn_script_item_add_lang(kvn_script_item &item, const char *name, const char *context, const char *group,
                              const char *text);

// ---- variables: how the owner of a window hands objects to its widgets ----

// The types in use: "kvn-cfg-t" (kvn_cfg), "drx-par-t" (drx_par), "kvn-job-t", "gtk-widget-t" (GtkWidget),
// "radio-group-t", "string-t" (std::string). A variable holds its object.
using kvn_script_value = std::shared_ptr<void>;

struct kvn_script_var {
    std::string type, id;
    kvn_script_value value;
};

void kvn_script_var_add(kvn_script &script, const char *type, const char *id);
// 1: none of that type and id is declared.
int kvn_script_var_set(kvn_script &script, const char *type, const char *id, kvn_script_value value);
kvn_script_value kvn_script_var_get(kvn_script &script, const char *type,
                                    const char *id); // null: none, or unset
bool kvn_script_var_check(kvn_script &script, const char *type, const char *id);

// A variable that holds a widget, until that is destroyed.
void kvn_script_var_set_widget(kvn_script &script, const char *type, const char *id, GtkWidget *widget);

template <class T>
std::shared_ptr<T> kvn_script_var_as(kvn_script &script, const char *type, const char *id)
{
    return std::static_pointer_cast<T>(kvn_script_var_get(script, type, id));
}

// ---- scripts ----

// A widget that follows a scanner parameter; see script_module.h.
struct kvn_script_update_id {
    std::string group, id;
    GtkWidget *widget = nullptr;
    std::function<void(int kinds, const char *value)> update;
};

struct kvn_script : std::enable_shared_from_this<kvn_script> {
    std::string name;   // the signal group of its widgets; empty: none
    std::string source; // where it comes from: a file, or a place in the program
    kvn_script_item root{this}, prototypes{this};
    std::vector<kvn_script_var> variables;
    // Texts set before building, read by builders.
    std::vector<std::pair<std::string, std::string>> environment;
    std::vector<std::string> errors;      // of parsing and of building, in their order
    GtkAccelGroup *accel_group = nullptr; // null: no hotkeys; not owned
    std::string image_directory;          // pictures are looked for here first
    bool own_window = false;              // an item made a window of its own
    int top = 0;                          // a built item is to be placed by the caller
    bool verbose = false, check = false;
    std::shared_ptr<drx_par> par; // what the elements that show scanner parameters follow
    std::vector<kvn_script_update_id> update_ids;
    std::string check_par, check_prg; // made into `par` when building has ended
};

using kvn_script_ptr = std::shared_ptr<kvn_script>;

struct kvn_script_load_options {
    const char *name = nullptr;
    bool check = false; // every item against its prototype
    bool verbose = false;
    kvn_script_ptr into = {}; // goes on with this script, whose prototypes stay
};
// Null when it does not parse. The errors are then in the log, and in `errors` when that is given.
kvn_script_ptr kvn_script_load_from_file(const char *path, const kvn_script_load_options &options = {},
                                         std::vector<std::string> *errors = nullptr);
kvn_script_ptr kvn_script_load_from_mem(std::string_view text, const char *source,
                                        const kvn_script_load_options &options = {},
                                        std::vector<std::string> *errors = nullptr);
kvn_script_ptr kvn_script_new(const char *name = nullptr);
[[gnu::format(printf, 2, 3)]] void kvn_script_printf_error(kvn_script &script, const char *format, ...);

// As text that reads back the same; texts without content are left out.
void kvn_script_print_script(kvn_script &script, FILE *file);
void kvn_script_print_item(FILE *file, const kvn_script_item &item, int indent);
void kvn_script_print_item_attr_list(FILE *file, const kvn_script_item &item, int indent);
std::string kvn_script_name_text(const std::string &name); // in quotes where it is no plain word

void kvn_script_setenv(kvn_script &script, const char *name, const char *value); // null: no value
const char *kvn_script_getenv(const kvn_script &script, const char *name);       // null: none

// ---- building ----

// Makes the widgets of the item with that id and of all below it. Null when one failed; see `errors`.
GtkWidget *kvn_script_exec(kvn_script &script, const char *id, GtkWidget *parent);

// How a widget goes into its parent; the item's attribute "add" overrides it.
enum kvn_script_pack {
    PACK_CONTAINER = 1,
    PACK_BOX = 3,
    PACK_TOOLBAR = 4, // a tool item
    PACK_TOOL_ELEMENT = 5,
    PACK_TOOL_WIDGET = 6,
    PACK_VIEWPORT = 8, // in a scrolled window
};
// For builders. False: it does not fit there, and the script's errors say why.
bool kvn_script_add(kvn_script &script, kvn_script_item &item, GtkWidget *parent, GtkWidget *widget,
                    const char *element, kvn_script_pack pack);

// A picture of the script's folder or of the icon set; "name" alone finds name.svg, .png or .gif. Width 0:
// the size of icons; -1: the picture's own, also for the height alone. Null: there is none.
GtkWidget *kvn_script_image_new_from_file(const kvn_script *script, const char *name, int width, int height);
