#include "config/kvn_env.h"
#include "dialog/entry_text.h"
#include "dialog/file_sel.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/tesseract_lang.h"
#include "script-widgets/cfg_kind.h"
#include "script-widgets/scr_cfg_box.h"
#include "script/elements.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <strings.h>
#include <utility>

// The kinds of rows that differ only in their widget.

decltype(scr_cfg_exec_new) scr_cfg_exec_new;

namespace
{

// ---- texts ----

std::string limits_text(const scr_cfg &cfg)
{
    const std::string min = std::to_string(cfg.length_min), max = std::to_string(cfg.length_max);
    if (min == max)
        return lang_get_string("scr_cfg", "Text entry, length =") + (" " + max);
    return lang_get_string("scr_cfg", "Text entry, min/max =") + (" " + min) + "/" + max;
}

void read_limits(scr_cfg &cfg, const kvn_script_item &item)
{
    constexpr int most = 260;
    const int fixed = kvn_script_get_int(item, "length", -1);
    cfg.length_min = fixed > 0 ? fixed : std::max(0, kvn_script_get_int(item, "min", 0));
    cfg.length_max = fixed > 0 ? fixed : kvn_script_get_int(item, "max", most);
    if (cfg.length_max < 1)
        cfg.length_max = most;
    cfg.length_ok = cfg.length_min == 0;
    gtk_entry_set_max_length(GTK_ENTRY(cfg.entry), cfg.length_max);
}

// The form moves the focus on when a text is as long as it may be.
void check_length(scr_cfg &cfg)
{
    const auto count = static_cast<int>(g_utf8_strlen(cfg.value.c_str(), -1));
    cfg.length_ok = count >= cfg.length_min && count <= cfg.length_max;
    cfg.length = cfg.length_min > 0 && count == cfg.length_max ? count : 0;
}

// Half a number counts while it is typed.
bool is_int(const std::string &text) { return text.empty() || text == "-" || clv_str_get_int(text); }

// Pasted lines become one. What a number's item could not keep does not get into its entry.
void take_text(GtkWidget *row, GtkWidget *entry, GtkWidget *hint)
{
    scr_cfg &cfg = scr_cfg_get(row);
    std::string text = entry_text(entry);
    const bool several_lines = std::erase_if(text, [](char c) { return c == '\r' || c == '\n'; }) > 0;
    const bool changed = text != cfg.value;
    if (changed && cfg.typ == CFG_INT && !is_int(text)) {
        gtk_widget_error_bell(entry);
        return gtk_entry_set_text(GTK_ENTRY(entry), cfg.value.c_str());
    }
    cfg.value = text;
    check_length(cfg);
    gtk_widget_set_visible(hint, !cfg.length_ok);
    if (several_lines) {
        gtk_entry_set_text(GTK_ENTRY(entry), text.c_str());
        gtk_editable_set_position(GTK_EDITABLE(entry), -1);
    }
    if (changed)
        scr_cfg_edited(row, text.c_str());
}

GtkWidget *clv_cfg_entry_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *row = cfg_kind_new("ScrCfgEntry", CFG_STR);
    scr_cfg &cfg = scr_cfg_get(row);
    GtkWidget *entry = cfg_kind_pack(row, item, gtk_entry_new());
    const int typ = kvn_script_get_cfg_typ_int(kvn_script_get_str(item, "typ"));
    gtk_entry_set_visibility(GTK_ENTRY(entry), kvn_script_get_int(item, "visibility", typ != CFG_CRYPT) != 0);
    read_limits(cfg, item);
    gtk_widget_set_tooltip_text(entry, cfg.length_min ? limits_text(cfg).c_str()
                                                      : kvn_script_get_str(item, "entry_tooltip"));

    GtkWidget *hint = gtk_label_new(limits_text(cfg).c_str());
    gtk_misc_set_alignment(GTK_MISC(hint), 0, 0.5);
    gtk_widget_set_no_show_all(hint, TRUE);
    gtk_box_pack_end(GTK_BOX(row), hint, TRUE, TRUE, 2);
    cfg.show = [&cfg, entry, hint] {
        cfg_entry_show(entry, cfg.value);
        check_length(cfg);
        gtk_widget_set_visible(hint, !cfg.length_ok);
    };
    on_signal(entry, "changed", [row, entry, hint] { take_text(row, entry, hint); });
    if (typ == CFG_EXEC && scr_cfg_exec_new)
        on_signal(entry, "changed",
                  [&cfg, exec = scr_cfg_exec_new(kvn_script_get_int(item, "prg_typ", 0),
                                                 kvn_script_get_str(item, "prg", ""))] {
                      if (cfg.length_ok && !cfg.showing)
                          exec();
                  });
    return cfg_kind_finish(script, item, parent, row);
}

// ---- files and folders ----

void browse(GtkWidget *button, GtkWidget *entry, bool folder, const std::string &filter)
{
    const std::string now = entry_text(entry);
    const size_t slash = now.rfind('/');
    std::vector<file_filter> filters;
    if (!filter.empty())
        filters.push_back(file_filter_of(filter));
    const std::string path =
        folder ? dir_sel(button, nullptr, now.c_str())
               : file_sel_read(button, nullptr,
                               slash == std::string::npos ? nullptr : now.substr(0, slash).c_str(),
                               now.substr(slash + 1).c_str(), filters);
    if (!path.empty())
        entry_set_text(entry, path);
}

GtkWidget *clv_cfg_entry_browser_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *row = cfg_kind_new("ScrCfgEntryBrowser", CFG_STR);
    scr_cfg &cfg = scr_cfg_get(row);
    GtkWidget *entry = cfg_kind_pack(row, item, gtk_entry_new());
    gtk_widget_set_tooltip_text(entry, kvn_script_get_str(item, "entry_tooltip"));
    cfg.button = cfg_kind_pack(row, item,
                               gtk_button_new_with_label(kvn_script_get_str(
                                   item, "button_label", lang_get_string("scr_cfg", "Browse"))));
    gtk_widget_set_tooltip_text(cfg.button, kvn_script_get_str(item, "button_tooltip"));
    cfg_kind_bind_entry(row, entry);
    const bool folder = strcmp(kvn_script_get_str(item, "browse", "file"), "directory") == 0;
    const std::string filter = kvn_script_get_str(item, "filter", "");
    on_signal(cfg.button, "clicked",
              [entry, folder, filter, button = cfg.button] { browse(button, entry, folder, filter); });
    return cfg_kind_finish(script, item, parent, row);
}

// ---- switches, numbers, colours ----

GtkWidget *clv_cfg_check_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *row = cfg_kind_new("ScrCfgCheck", CFG_STR);
    scr_cfg &cfg = scr_cfg_get(row);
    GtkWidget *check = cfg_kind_pack(row, item, gtk_check_button_new());
    cfg.show = [&cfg, check] { gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(check), cfg.value == "1"); };
    on_signal(check, "toggled", [row, check] {
        scr_cfg_edited(row, gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(check)) ? "1" : "0");
    });
    return cfg_kind_finish(script, item, parent, row, REMOTE_TOGGLE);
}

// GTK would take back what is typed beyond the limits, without a word: it stays, and the form is not
// complete. `taken`: the last number within them, which only the user's next one changes.
struct typed_number {
    GtkWidget *row, *spin, *hint;
    double taken = 0;

    void check()
    {
        scr_cfg &cfg = scr_cfg_get(row);
        const std::string text = gtk_entry_get_text(GTK_ENTRY(spin));
        if (text.empty() || text == "-") // half a number
            return;
        const std::optional<int> number = cfg_spin_number(spin);
        taken = gtk_spin_button_get_value(GTK_SPIN_BUTTON(spin));
        const bool was_ok = std::exchange(cfg.length_ok, number.has_value());
        gtk_widget_set_visible(hint, !number);
        // A setting has no value beyond its limits; a field of an index has what stands in it.
        const std::string now = number         ? std::to_string(*number)
                                : cfg.is_index ? text
                                               : std::to_string(static_cast<int>(taken));
        if (now != cfg.value || cfg.length_ok != was_ok)
            scr_cfg_edited(row, now.c_str());
    }
    void show()
    {
        scr_cfg &cfg = scr_cfg_get(row);
        cfg.length_ok = true;
        gtk_spin_button_set_value(GTK_SPIN_BUTTON(spin), atoi(cfg.value.c_str()));
        cfg.value =
            std::to_string(gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(spin))); // within its limits
        cfg_entry_show(spin, cfg.value);
        gtk_widget_hide(hint);
    }
    static gboolean keep(GtkSpinButton *spin, typed_number *typed)
    {
        return !scr_cfg_get(typed->row).length_ok && gtk_spin_button_get_value(spin) == typed->taken;
    }
};

GtkWidget *clv_cfg_spin_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *row = cfg_kind_new("ScrCfgSpin", CFG_STR);
    GtkWidget *spin = cfg_kind_pack(row, item, cfg_spin_new(item, 0, 1000000000));
    gtk_widget_set_tooltip_text(spin, kvn_script_get_str(item, "entry_tooltip"));
    double least, most;
    gtk_spin_button_get_range(GTK_SPIN_BUTTON(spin), &least, &most);
    GtkWidget *hint = gtk_label_new(clv_strdup_printf(lang_get_string_fmt("scr_cfg", "Only %d to %d"),
                                                      static_cast<int>(least), static_cast<int>(most))
                                        .c_str());
    gtk_misc_set_alignment(GTK_MISC(hint), 0, 0.5);
    gtk_widget_set_no_show_all(hint, TRUE);
    gtk_box_pack_end(GTK_BOX(row), hint, TRUE, TRUE, 2);

    const auto typed = std::make_shared<typed_number>(typed_number{row, spin, hint});
    scr_cfg_get(row).show = [typed] { typed->show(); };
    g_signal_connect(spin, "output", G_CALLBACK(typed_number::keep), typed.get());
    on_signal(spin, "changed", [typed] { typed->check(); });
    return cfg_kind_finish(script, item, parent, row);
}

GtkWidget *clv_cfg_color_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *row = cfg_kind_new("ScrCfgColor", CFG_STR);
    scr_cfg &cfg = scr_cfg_get(row);
    GtkWidget *button = cfg_kind_pack(row, item, gtk_color_button_new());
    cfg.show = [&cfg, button] {
        GdkColor color = {};
        if (!gdk_color_parse(cfg.value.c_str(), &color))
            color = {};
        gtk_color_button_set_color(GTK_COLOR_BUTTON(button), &color);
    };
    on_signal(button, "color-set", [row, button] {
        GdkColor color;
        gtk_color_button_get_color(GTK_COLOR_BUTTON(button), &color);
        gchar *text = gdk_color_to_string(&color);
        scr_cfg_edited(row, text);
        g_free(text);
    });
    return cfg_kind_finish(script, item, parent, row);
}

GtkWidget *clv_cfg_separator_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    if (!parent || !SCR_IS_CFG_BOX(parent)) {
        kvn_script_printf_error(script, "clv_cfg_separator_script: ERROR: parent must be a SCR_CFG_BOX");
        return nullptr;
    }
    GtkWidget *row = cfg_kind_new("ScrCfgSeparator", CFG_SEPARATOR), *line = gtk_hseparator_new();
    gtk_widget_set_no_show_all(scr_cfg_get(row).label, TRUE);
    gtk_widget_hide(scr_cfg_get(row).label);
    gtk_box_pack_start(GTK_BOX(row), line, TRUE, TRUE, kvn_script_get_space(item, "padding"));
    gtk_widget_show(line);
    scr_cfg_get(row).box = parent;
    item.set_widget(row);
    gtk_widget_show(row);
    return kvn_script_add(script, item, parent, row, "cfg_separator", PACK_BOX) ? row : nullptr;
}

// ---- choices ----

GtkWidget *clv_cfg_combo_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    return cfg_kind_finish(script, item, parent, cfg_choice_new("ScrCfgCombo", item));
}

GtkWidget *clv_cfg_combo_entry_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    if (!parent || strcmp(G_OBJECT_TYPE_NAME(parent), "ScrCfgCombo") != 0) {
        kvn_script_printf_error(script, "clv_cfg_combo_entry_script: ERROR: parent must be a SCR_CFG_COMBO");
        return nullptr;
    }
    cfg_choice_add(parent, {kvn_script_get_str(item, "label", ""), kvn_script_get_str(item, "value", ""),
                            kvn_script_get_str(item, "data", ""), kvn_script_get_str(item, "code", "")});
    return parent; // it is a row of that, no widget
}

GtkWidget *clv_cfg_tesseract_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *row = cfg_choice_new("ScrCfgTesseract", item);
    std::vector<tesseract_lang> languages;
    if (const std::string tessdata = kvn_env_get_tools().path_tesseract_tessdata; !tessdata.empty())
        languages = get_tesseract_key_val_list(tessdata.c_str());
    // What the text recognition is called with until somebody chooses is shown, whether it is there or not.
    const std::string first = kvn_script_get_str(item, "default_value", "");
    if (!first.empty() && std::ranges::find(languages, first, &tesseract_lang::code) == languages.end())
        languages.push_back(
            {first, tesseract_lang_name(first) + "  " + lang_get_string("tesseract", "(not installed)")});
    for (const auto &[code, name] : languages)
        cfg_choice_add(row, {name, code, code, kvn_script_get_str(item, "code", "")});
    return cfg_kind_finish(script, item, parent, row);
}

// ---- radio buttons ----

struct radio_choice {
    GtkWidget *button;
    std::string value, data;
};
struct radio_choices {
    GtkWidget *box;
    std::vector<radio_choice> all;
};
constexpr char radio_key[] = "cfg-radio";

radio_choices &radio_of(GtkWidget *row)
{
    return *static_cast<radio_choices *>(g_object_get_data(G_OBJECT(row), radio_key));
}

GtkWidget *clv_cfg_radio_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *row = cfg_kind_new("ScrCfgRadio", CFG_STR), *box = gtk_vbox_new(TRUE, 0);
    g_object_set_data_full(G_OBJECT(row), radio_key, new radio_choices{box, {}},
                           [](gpointer gone) { delete static_cast<radio_choices *>(gone); });
    scr_cfg &cfg = scr_cfg_get(row);
    cfg_kind_pack(row, item, box);
    gtk_misc_set_alignment(GTK_MISC(cfg.label), 0, 0); // beside the first choice
    gtk_misc_set_padding(GTK_MISC(cfg.label), 0, 6);
    cfg.length = 1;
    cfg.remote_event = kvn_script_get_str(item, "remote", "");
    cfg.show = [row, &cfg] {
        const auto &all = radio_of(row).all;
        if (all.empty())
            return;
        const auto found = std::find_if(all.begin(), all.end(),
                                        [&](const radio_choice &one) { return one.value == cfg.value; });
        const bool fits = found != all.end() || !cfg.is_stored;
        for (const radio_choice &one : all) // a choice is shown in place of no other value
            gtk_toggle_button_set_inconsistent(GTK_TOGGLE_BUTTON(one.button), !fits);
        if (!fits)
            return cfg.value.clear();
        const radio_choice &shown = found == all.end() ? all.front() : *found;
        cfg.value = shown.value;
        cfg.data = shown.data;
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(shown.button), TRUE);
    };
    return cfg_kind_finish(script, item, parent, row, REMOTE_EVENT);
}

GtkWidget *clv_cfg_radio_entry_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    if (!parent || !g_object_get_data(G_OBJECT(parent), radio_key)) {
        kvn_script_printf_error(script, "clv_cfg_radio_entry_script: ERROR: parent must be a SCR_CFG_RADIO");
        return nullptr;
    }
    radio_choices &group = radio_of(parent);
    GtkWidget *button = gtk_radio_button_new_with_label_from_widget(
        group.all.empty() ? nullptr : GTK_RADIO_BUTTON(group.all.front().button),
        kvn_script_get_str(item, "label", ""));
    item.set_widget(button);
    gtk_box_pack_start(GTK_BOX(group.box), button, FALSE, FALSE, kvn_script_get_space(item, "padding"));
    gtk_widget_show(button);
    if (group.all.empty())
        scr_cfg_get(parent).entry = button; // the keys work the choices
    const radio_choice choice{button, kvn_script_get_str(item, "value", ""),
                              kvn_script_get_str(item, "data", "")};
    group.all.push_back(choice);
    on_signal(button, "clicked", [parent, choice] { // also the one that was active when nothing did fit
        scr_cfg &cfg = scr_cfg_get(parent);
        if (!gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(choice.button)))
            return;
        for (const radio_choice &one : radio_of(parent).all)
            gtk_toggle_button_set_inconsistent(GTK_TOGGLE_BUTTON(one.button), FALSE);
        cfg.entry = choice.button;
        cfg.data = choice.data;
        if (cfg.value != choice.value)
            scr_cfg_edited(parent, choice.value.c_str());
    });
    return button;
}

} // namespace

std::span<const kvn_script_element> scr_cfg_elements()
{
    static constexpr kvn_script_element rows[] = {
        {"cfg_box", clv_cfg_box_script},
        {"cfg_entry", clv_cfg_entry_script},
        {"cfg_entry_browser", clv_cfg_entry_browser_script},
        {"cfg_combo", clv_cfg_combo_script},
        {"cfg_combo_entry", clv_cfg_combo_entry_script},
        {"cfg_radio", clv_cfg_radio_script},
        {"cfg_radio_entry", clv_cfg_radio_entry_script},
        {"cfg_check", clv_cfg_check_script},
        {"cfg_spin", clv_cfg_spin_script},
        {"cfg_color", clv_cfg_color_script},
        {"cfg_tesseract", clv_cfg_tesseract_script},
        {"cfg_separator", clv_cfg_separator_script},
    };
    return rows;
}
