/*
 * Writes a script back as text in the language that the parser reads. kvn_script_print_script puts
 * out the header, the variables and the script's own attributes, then kvn_script_print_item goes
 * down the tree, two more spaces per level. Prototypes are not written, so the header says
 * no_check; otherwise reading the text with checking on would fail at the first item.
 */
#include "foundation/clv_lex.h"
#include "script/kvn_script.h"

namespace
{

std::string quoted(const std::string &text) { return '"' + lex_esc_str(text) + '"'; }

std::string value_text(const kvn_script_attr &attribute)
{
    switch (attribute.kind) {
    case ATTR_STRING:
    case ATTR_ICON:
    case ATTR_IMAGE:
    // All four are written alike, so an icon, image or signal comes back from the parser as
    // ATTR_STRING.
    case ATTR_SIGNAL: return quoted(attribute.value);
    case ATTR_LANG: {
        // Writes the call, not the translated value, so the text does not depend on the language
        // in use. The closing bracket is already in this part.
        const std::string rest = quoted(attribute.lang_group) + ", " + quoted(attribute.lang_text) + ")";
        return attribute.lang_context.empty() ? "lang_get_string(" + rest
                                              : "lang_get(" + quoted(attribute.lang_context) + ", " + rest;
    }
    // An empty value stands for NULL, any other is the name of an environment variable.
    case ATTR_PLAIN: return attribute.value.empty() ? "NULL" : "get_env(" + quoted(attribute.value) + ")";
    default: return attribute.value.empty() ? "0" : attribute.value;
    }
}

// Texts without content say nothing, and are left out.
bool is_written(const kvn_script_attr &attribute)
{
    switch (attribute.kind) {
    case ATTR_STRING:
    case ATTR_ICON:
    case ATTR_IMAGE:
    case ATTR_SIGNAL: return !attribute.value.empty();
    case ATTR_LANG: return !attribute.lang_text.empty();
    default: return true;
    }
}

} // namespace

void kvn_script_print_item_attr_list(FILE *file, const kvn_script_item &item, int indent)
{
    for (const kvn_script_attr &attribute : item.attributes) {
        if (!is_written(attribute))
            continue;
        // The empty string is padded to the indent and two spaces follow, so indent 2 gives 4
        // spaces.
        fprintf(file, "%*s  %s = %s;\n", indent, "", kvn_script_name_text(attribute.name).c_str(),
                value_text(attribute).c_str());
    }
}

void kvn_script_print_item(FILE *file, const kvn_script_item &item, int indent)
{
    fprintf(file, "%*s  item %s   %s  {\n", indent, "", kvn_script_name_text(item.element).c_str(),
            quoted(item.id).c_str());
    kvn_script_print_item_attr_list(file, item, indent + 2);
    for (const auto &child : item.children)
        kvn_script_print_item(file, *child, indent + 2);
    fprintf(file, "%*s  }\n", indent, "");
}

void kvn_script_print_script(kvn_script &script, FILE *file)
{
    // Must come first: the parser accepts these words only before the first attribute.
    fputs("version 1\nno_check\n\n\n", file);
    for (const kvn_script_var &variable : script.variables)
        fprintf(file, "variable  %s  %s;\n", quoted(variable.type).c_str(), quoted(variable.id).c_str());
    fputs("\n\n", file);
    kvn_script_print_item_attr_list(file, script.root, 0);
    for (const auto &item : script.root.children)
        kvn_script_print_item(file, *item, 0);
}
