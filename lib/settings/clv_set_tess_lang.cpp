/*
 * Lets the user pick a Tesseract language by name while the setting holds its code. The list is
 * read once, when the editor is made, from the tessdata directory that the environment names, and
 * the combo gets one row per language in the same order. Both directions of the translation rest
 * on that order.
 */
#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "foundation/tesseract_lang.h"
#include "settings/set_editor_class.h"

#include <algorithm>

namespace
{

struct clv_set_tess_lang {
    explicit clv_set_tess_lang(GtkWidget *self);

    GtkComboBox *combo = GTK_COMBO_BOX(gtk_combo_box_new_text());
    // Row n of the combo is languages[n], so neither may be sorted, filtered or added to alone.
    std::vector<tesseract_lang> languages; // its rows
};

clv_set_tess_lang::clv_set_tess_lang(GtkWidget *self)
{
    // Without a tessdata path the list and the combo stay empty, and the value reads as empty.
    if (const std::string tessdata = kvn_env_get_tools().path_tesseract_tessdata; !tessdata.empty())
        languages = get_tesseract_key_val_list(tessdata.c_str());
    const bool show_code = global_prop.debug_flags & DEBUG_SHOW_VALUES;
    for (const auto &[code, name] : languages)
        gtk_combo_box_append_text(combo, (show_code ? name + "  (" + code + ")" : name).c_str());
    gtk_box_pack_start(GTK_BOX(self), GTK_WIDGET(combo), TRUE, TRUE, 0);
    gtk_widget_show(GTK_WIDGET(combo));
    on_signal(combo, "changed", [self] { g_signal_emit_by_name(self, "changed"); });
}

void set_language(GtkWidget *self, const char *text)
{
    const clv_set_tess_lang &editor = members<clv_set_tess_lang>(self);
    const auto found = std::ranges::find(editor.languages, text ? text : "eng", &tesseract_lang::code);
    const bool known = found != editor.languages.end();
    // A code found third gives row 2; an unknown one gives -1, which clears the choice, and
    // get_language then returns an empty text.
    gtk_combo_box_set_active(editor.combo, known ? static_cast<int>(found - editor.languages.begin()) : -1);
}

std::string get_language(GtkWidget *self)
{
    const clv_set_tess_lang &editor = members<clv_set_tess_lang>(self);
    const int active = gtk_combo_box_get_active(editor.combo);
    return active < 0 ? "" : editor.languages[static_cast<size_t>(active)].code;
}

constexpr set_functions FUNCTIONS = {.set_text = set_language, .get_text = get_language};

} // namespace

GtkWidget *clv_set_tess_lang_new()
{
    static const GType type = set_editor_class<clv_set_tess_lang>("ClvSetTessLang", GTK_TYPE_HBOX, FUNCTIONS);
    return widget_new(type);
}
