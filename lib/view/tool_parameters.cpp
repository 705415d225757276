/*
 * Builds a panel that shows and edits the selected tool of a root. Events of the root arrive in
 * hear(): a new selection tears down the old frame and builds another, and a change refreshes the
 * rows. Each row leaves a function in `values` that writes the tool's state into its widget, while
 * its signal goes the other way through change(), which edits the tool and reports it. The flag
 * `showing` keeps the two directions apart, so that a refresh is not taken for an edit. Lengths
 * are kept in pixels and converted only for display.
 */
#include "view/tool_parameters.h"

#include "dialog/dialog_rows.h"
#include "dialog/widget_class.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "parameters/drx_par.h"
#include "settings/clv_set.h"
#include "settings/set_slider.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{

constexpr int LABEL = 90, EDITOR = 130; // pixels, at least: beside one of two pages on a small screen

// The automatic splits have settings of the scanner in place of numbers.
constexpr struct {
    // build() adds a row for each entry whose kind is that of the selected tool, in the order of
    // the table.
    tool_kind kind;
    // The label is translated when its row is built. The setting must match the name
    // regions_tool::find() puts together: "kvn_asplit_density" is its "density" for the word
    // "asplit".
    const char *label, *setting;
    int unit; // of its value; 0: it is no length
} SETTINGS[] = {
    {TOOL_ASPLIT, lang_dummy("", "crop", "Asplit density"), "kvn_asplit_density", 0},
    {TOOL_ASPLIT, lang_dummy("", "crop", "Asplit min. size"), "kvn_asplit_min_size", UNIT_MIL},
    {TOOL_ASPLIT, lang_dummy("", "crop", "Asplit margin"), "kvn_asplit_extra", UNIT_MIL},
    {TOOL_ASPLIT, lang_dummy("", "crop", "Asplit top edge"), "kvn_asplit_edge_top", UNIT_PIXEL},
    {TOOL_ASPLIT, lang_dummy("", "crop", "Asplit left edge"), "kvn_asplit_edge_left", UNIT_PIXEL},
    {TOOL_ASPLIT, lang_dummy("", "crop", "Asplit right edge"), "kvn_asplit_edge_right", UNIT_PIXEL},
    {TOOL_ASPLIT, lang_dummy("", "crop", "Asplit bottom edge"), "kvn_asplit_edge_bot", UNIT_PIXEL},
    {TOOL_MSPLIT, lang_dummy("", "crop", "Msplit density"), "kvn_msplit_density", 0},
    {TOOL_MSPLIT, lang_dummy("", "crop", "Msplit min. size"), "kvn_msplit_min_size", UNIT_MIL},
    {TOOL_MSPLIT, lang_dummy("", "crop", "Msplit margin"), "kvn_msplit_extra", UNIT_MIL},
};

const char *unit_sign(int unit)
{
    switch (unit) {
    case UNIT_MIL: return "mil";
    case UNIT_INCH: return "in";
    case UNIT_MM: return "mm";
    case UNIT_CM: return "cm";
    default: return "px";
    }
}

struct tool_parameters {
    explicit tool_parameters(GtkWidget *self);
    void follow(tool_root &its_root);
    void hear(tool_event event, const tool *which);

    void build(const tool &which);
    void clear();
    void show();
    void bind_settings();
    // Runs `set` on the selected tool and then reports the change. Signal handlers of the rows
    // edit the tool through here and not directly.
    void change(const std::function<void(tool &which)> &set); // what the user does

    GtkWidget *add_row(GtkWidget *rows, const char *type, const char *label, GtkWidget *editor);
    void add_separator();
    void add_entry(const char *label);
    void add_combo(const char *label);
    void add_color();
    void add_check();
    void add_range(const tool_number &number, size_t index);
    GtkWidget *add_setting(GtkWidget *rows, const char *label, const char *name);
    double to_shown(double pixels) const
    {
        return calc_unit_to_unit(UNIT_PIXEL, range.unit, range.dpi, pixels);
    }
    // The way back from a slider to the tool; `upper` is the largest value in pixels.
    double to_pixels(double shown, double upper) const;
    std::string to_text(double pixels) const // "18 mm"
    {
        return clv_strdup_printf("%.*f %s", range.digits, to_shown(pixels), unit_sign(range.unit));
    }

    GtkWidget *self, *units;
    // Shared by the units row and the rows of every later frame, so that their labels have one
    // width.
    GtkSizeGroup *labels = gtk_size_group_new(GTK_SIZE_GROUP_HORIZONTAL);
    tool_root *root = nullptr;                             // null: it has ended
    GtkWidget *frame = nullptr, *box = nullptr;            // of the selected tool; null: none is
    std::vector<std::function<void(const tool &)>> values; // each shows one
    std::vector<GtkWidget *> settings;                     // ClvSet
    std::shared_ptr<drx_par> par;                          // that these follow
    // Its dpi and unit are refreshed in show(), before any number is converted.
    set_range range;                                       // the unit of all numbers
    // True while the code itself sets or destroys widgets; change() ignores their signals then.
    bool showing = false;
};

tool_parameters::tool_parameters(GtkWidget *its_self) : self(its_self)
{
    gtk_box_set_spacing(GTK_BOX(self), 6);
    GtkWidget *common = gtk_frame_new(lang_get_string("tool", "Scan tool parameter"));
    gtk_box_pack_start(GTK_BOX(self), common, FALSE, FALSE, 0);
    GtkWidget *rows = gtk_vbox_new(FALSE, 2);
    gtk_container_set_border_width(GTK_CONTAINER(rows), 4);
    gtk_container_add(GTK_CONTAINER(common), rows);
    gtk_widget_show(rows);
    units = add_setting(rows, lang_get_string("crop", "Units"), "kvn_unit");
    // Names the whole frame, where add_setting() had named just the row: a frame with nothing in
    // it would be left otherwise.
    clv_set_set_hide_parent(units, common);
    range.mode = SET_UNIT;
    // GTK may emit "destroy" more than once, and each step here can be repeated: the root is null
    // after the first time, g_clear_object ignores null, and the lists are simply empty. A root
    // that has ended is null already and is not touched.
    on_signal(self, "destroy", [this] {
        if (root)
            tool_root_unlisten(*std::exchange(root, nullptr), this);
        g_clear_object(&labels);
        values.clear();
        settings.clear();
    });
}

void tool_parameters::follow(tool_root &its_root)
{
    root = &its_root;
    tool_root_listen(its_root, this, [this](tool_event event, tool *which) { hear(event, which); });
    // The parameters must be in place before the next line, because build() binds its settings to
    // `par`.
    clv_set_drx_par(units, par = root->par);
    // A tool may have been selected before the panel existed; it is shown as if it had been
    // selected now.
    hear(TOOL_SELECTED, root->selected);
}

void tool_parameters::hear(tool_event event, const tool *which)
{
    switch (event) {
    case TOOL_SELECTED:
        // The old frame goes even if nothing is selected now; the units then stand alone.
        clear();
        if (which)
            build(*which);
        break;
    case TOOL_CHANGED:
        // The root can be given other parameters while a tool stays selected. The widgets still
        // follow the old ones until they are bound again.
        if (root->par != par) {
            clv_set_drx_par(units, par = root->par);
            bind_settings();
        }
        // Null stands for a change that is not limited to one tool. Changes of tools that are not
        // selected do not matter here.
        if (!which || which == root->selected)
            show();
        break;
    case TOOL_ROOT_ENDS:
        // Forgotten before anything else, so that neither a late signal nor the "destroy" handler
        // reaches for it.
        root = nullptr;
        clear();
        break;
    default: break;
    }
}

void tool_parameters::change(const std::function<void(tool &which)> &set)
{
    // Without the first test, show() would set a slider, its signal would write the rounded value
    // back into the tool, and merely looking at a tool would alter it.
    if (showing || !root || !root->selected)
        return;
    set(*root->selected);
    tool_changed(*root->selected);
}

// ---- the frame of the selected tool ----

void tool_parameters::clear()
{
    // These functions hold pointers to widgets of the frame, so they go before it does.
    values.clear();
    settings.clear();
    showing = true; // a slider may tell its last place, which is not meant for the next tool
    if (frame)
        gtk_widget_destroy(std::exchange(frame, nullptr));
    showing = false;
}

// Expects clear() to have run: `values` must be empty, and an older frame would stay in the panel.
void tool_parameters::build(const tool &which)
{
    frame = gtk_frame_new(lang_get_string("tool", which.info.title));
    box = gtk_vbox_new(FALSE, 2);
    gtk_container_set_border_width(GTK_CONTAINER(box), 4);
    gtk_container_add(GTK_CONTAINER(frame), box);
    gtk_box_pack_start(GTK_BOX(self), frame, FALSE, FALSE, 0);
    gtk_widget_show(box);

    if (which.info.name)
        which.info.name_is_chosen ? add_combo(which.info.name) : add_entry(which.info.name);
    if (!which.color.empty())
        add_color();
    const auto numbers = which.numbers();
    // `values` is filled by the rows added so far, so the line appears only between two groups
    // that both exist.
    if (!values.empty() && !numbers.empty())
        add_separator();
    // `crop` is an optional: this asks whether the tool has such a choice at all, so one that is
    // switched off gets its row too.
    if (which.crop)
        add_check();
    // The row remembers just the index, so a tool has to give its numbers in the same order each
    // time.
    for (size_t i = 0; i < numbers.size(); ++i)
        add_range(numbers[i], i);
    for (const auto &row : SETTINGS)
        if (row.kind == which.info.kind) {
            GtkWidget *set = add_setting(box, lang_get_string("crop", row.label), row.setting);
            clv_set_set_update_policy(set, GTK_UPDATE_CONTINUOUS); // the regions follow the slider
            clv_set_set_mode(set, row.unit ? SET_UNIT : SET_PLAIN);
            clv_set_set_base_unit(set, row.unit);
            settings.push_back(set);
        }
    // May still use the dpi of an earlier tool; show() corrects it if the value differs.
    bind_settings();
    show();
    gtk_widget_show(frame);
}

void tool_parameters::bind_settings()
{
    for (GtkWidget *set : settings) {
        clv_set_drx_par(set, par);
        clv_set_set_dpi(set, range.dpi);
    }
}

// Needs a root that is alive; hear() and build() call it only then.
void tool_parameters::show()
{
    if (!root->selected)
        return;
    showing = true;
    // The exchange stores the new dpi and compares the old one, so the settings are told only
    // about a real change.
    if (const int dpi = tool_root_get_dpi(*root); std::exchange(range.dpi, dpi) != dpi)
        for (GtkWidget *set : settings)
            clv_set_set_dpi(set, dpi);
    range.set_unit(root->unit);
    for (const auto &value : values)
        value(*root->selected);
    showing = false;
}

// ---- its rows ----

GtkWidget *tool_parameters::add_row(GtkWidget *rows, const char *type, const char *label, GtkWidget *editor)
{
    GtkWidget *row = widget_new(widget_subclass(type, GTK_TYPE_HBOX));
    gtk_box_set_spacing(GTK_BOX(row), 6);
    GtkWidget *title = gtk_label_new(label);
    gtk_misc_set_alignment(GTK_MISC(title), 0, 0.5);
    widget_at_least(title, LABEL);
    gtk_size_group_add_widget(labels, title);
    gtk_box_pack_start(GTK_BOX(row), title, FALSE, FALSE, 0);
    gtk_widget_set_size_request(editor, EDITOR, -1);
    gtk_box_pack_start(GTK_BOX(row), editor, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(rows), row, FALSE, FALSE, 0);
    gtk_widget_show_all(row);
    return editor;
}

void tool_parameters::add_separator()
{
    GtkWidget *line = gtk_hseparator_new();
    gtk_box_pack_start(GTK_BOX(box), line, FALSE, FALSE, 2);
    gtk_widget_show(line);
}

void tool_parameters::add_entry(const char *label)
{
    GtkWidget *entry = add_row(box, "ClvToolEntry", lang_get_string("tool", label), gtk_entry_new());
    on_signal(entry, "changed",
              [=, this] { change([=](tool &which) { which.name = gtk_entry_get_text(GTK_ENTRY(entry)); }); });
    // An invalid name is shown in its valid form, but the tool keeps its own: the "changed" this
    // causes falls under `showing`.
    values.emplace_back([entry](const tool &which) {
        const std::string name = clv_str_valid(which.name);
        if (name != gtk_entry_get_text(GTK_ENTRY(entry))) // else the cursor would jump
            gtk_entry_set_text(GTK_ENTRY(entry), name.c_str());
    });
}

void tool_parameters::add_combo(const char *label)
{
    GtkWidget *combo = add_row(box, "ClvToolCombo", lang_get_string("tool", label), gtk_combo_box_new_text());
    // Entry i is the name behind row i of the combo box. Both only grow, and together, so the
    // indices stay right. The list is shared by the two functions below and lives as long as
    // either of them.
    const auto names = std::make_shared<std::vector<std::string>>();
    on_signal(combo, "changed", [=, this] {
        const int active = gtk_combo_box_get_active(GTK_COMBO_BOX(combo));
        // -1 means that no row is active, which is no choice of a name.
        if (active >= 0)
            change([&](tool &which) { which.name = (*names)[static_cast<size_t>(active)]; });
    });
    values.emplace_back([combo, names](const tool &which) {
        for (const std::string &name : tool_get_names(which)) // one that was left stays in reach
            if (std::ranges::find(*names, name) == names->end()) {
                // The list keeps the name as it is, while the box shows a valid form of it; the
                // tool gets the former.
                names->push_back(name);
                gtk_combo_box_append_text(GTK_COMBO_BOX(combo), clv_str_valid(name).c_str());
            }
        const auto at = std::ranges::find(*names, which.name) - names->begin();
        gtk_combo_box_set_active(GTK_COMBO_BOX(combo), static_cast<int>(at));
    });
}

void tool_parameters::add_color()
{
    GtkWidget *button =
        add_row(box, "ClvToolColor", lang_get_string("tool", "Fill color"), gtk_color_button_new());
    on_signal(button, "color-set", [=, this] {
        GdkColor color;
        gtk_color_button_get_color(GTK_COLOR_BUTTON(button), &color);
        // GDK writes four digits for each part, so pure red becomes "#ffff00000000".
        g_autofree gchar *text = gdk_color_to_string(&color);
        change([&](tool &which) { which.color = text; });
    });
    values.emplace_back([button](const tool &which) {
        // Black is what remains if the text cannot be parsed.
        GdkColor color = {};
        gdk_color_parse(which.color.c_str(), &color);
        gtk_color_button_set_color(GTK_COLOR_BUTTON(button), &color);
    });
}

void tool_parameters::add_check()
{
    GtkWidget *check =
        add_row(box, "ClvToolCheck", lang_get_string("tool", "Cropping"), gtk_check_button_new());
    on_signal(check, "toggled", [=, this] {
        change([=](tool &which) { which.crop = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(check)); });
    });
    values.emplace_back([check](const tool &which) {
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(check), which.crop.value_or(false));
    });
}

// The last number on a slider is a rounded one. It means the edge of the page.
double tool_parameters::to_pixels(double shown, double upper) const
{
    // Take 2485 pixels at 300 dpi, in mm with a step of 1: `end` is 210.4 and `last` is 210. A
    // slider at 210 would give 2480 pixels, five short of the edge, so it is taken as 2485. If
    // rounding goes up instead, the first test catches it.
    const double end = to_shown(upper), last = std::round(end / range.step) * range.step;
    if (shown >= end || std::abs(shown - last) < range.step / 1000)
        return upper;
    return calc_unit_to_unit(range.unit, UNIT_PIXEL, range.dpi, shown);
}

void tool_parameters::add_range(const tool_number &number, size_t index)
{
    const char *label = lang_get_string("tool", number.label);
    GtkWidget *slider = set_slider_new([label] { return settings_label{label, {}}; });
    gtk_scale_set_draw_value(GTK_SCALE(slider), FALSE); // it has its own width in each row
    GtkWidget *text = gtk_label_new(nullptr), *editor = gtk_hbox_new(FALSE, 4);
    gtk_misc_set_alignment(GTK_MISC(text), 1, 0.5);
    gtk_box_pack_start(GTK_BOX(editor), slider, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(editor), text, FALSE, FALSE, 0);
    add_row(box, "ClvToolRange", label, editor);
    on_signal(slider, "value-changed", [=, this] {
        change([=, this](tool &which) {
            // Asked for anew at each move, since the limit can change with the tool's other
            // numbers.
            const double upper = which.numbers()[index].upper;
            which.set_number(index, to_pixels(gtk_range_get_value(GTK_RANGE(slider)), upper));
        });
    });
    values.emplace_back([=, this](const tool &which) {
        const tool_number now = which.numbers()[index];
        // The maximum is kept from falling below the minimum of 0.
        set_slider_show_number(slider, to_shown(now.value), 0, to_shown(std::max(now.upper, 0.0)), range);
        const view_size page = which.root.space.full;
        // Wide enough for the longer side of the page, so that the slider does not change its
        // length as the digits do.
        gtk_label_set_width_chars(GTK_LABEL(text),
                                  static_cast<int>(to_text(std::max(page.width, page.height)).size()));
        gtk_label_set_text(GTK_LABEL(text), to_text(now.value).c_str());
    });
}

GtkWidget *tool_parameters::add_setting(GtkWidget *rows, const char *label, const char *name)
{
    GtkWidget *set = add_row(rows, "ClvToolSetting", label, clv_set_new());
    clv_set_set_par_mode(set, DRX_PAR_ALL);
    // The parent is the row, which exists only because add_row() has already packed the editor.
    clv_set_set_hide_parent(set, gtk_widget_get_parent(set));
    clv_set_setting(set, name);
    return set;
}

} // namespace

GtkWidget *tool_parameters_new(tool_root &root)
{
    static const GType type = widget_class<tool_parameters>("ToolParameters", GTK_TYPE_VBOX);
    GtkWidget *panel = widget_new(type);
    // The widget's creation passes no root to the constructor, so the panel is empty until
    // follow() connects it.
    members<tool_parameters>(panel).follow(root);
    return panel;
}
