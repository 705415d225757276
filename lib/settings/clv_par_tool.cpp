#include "settings/clv_par_tool.h"

#include "dialog/icon.h"
#include "dialog/toggle.h"
#include "dialog/window_front.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "settings/clv_set.h"
#include "settings/par_binding.h"
#include "settings/par_popup.h"

#include <algorithm>

namespace
{

struct tool_button {
    const char *icon, *tooltip;
    const char *value;
    const par_popup *window = nullptr; // null: the value has no settings of its own
    const char *off = nullptr;         // the value when it is pressed again; null: it stays
    bool ends_skew = false;            // pages are not straightened with this value
};

struct tool_kind {
    const char *type, *setting;
    std::vector<tool_button> buttons;
    int slider_width = 0; // for scanners that have a range instead of the values; 0: there are none
};

const std::vector<tool_kind> &tool_kinds() // made when the language is there
{
    static const par_popup file_format = {
        "ClvComprSelect", lang_get_string("compr", "File Format Parameters"),
        "separator setting fileformat setting color_depth setting jpeg_quality setting tiff_compr "
        "setting pdf_compr setting preview_scale setting preview_jpeg_quality"};
    static const par_popup cropping = {
        "ClvCropPar", lang_get_string("crop", "Crop&Deskey/Autoformat Parameter"),
        "setting autoformat_maxskew setting autoformat_density setting autoformat_extra "
        "setting autoformat_docsize setting tr_removalmode setting tr_removalleft setting tr_removalright "
        "setting tr_removalheight setting tr_fillmode setting leading_edge setting trailing_edge "
        "setting left_edge setting right_edge setting edge_unit"};
    static const par_popup start_page = {"ClvSplitPar", lang_get_string("split", "Splitting Parameters"),
                                         "setting splitting_startpage"};
    static const par_popup book_fold = {
        "ClvBookFold", lang_get_string("bookfold", "Bookfold Parameters"),
        "setting bfc_threshold setting bfc_topmargin setting bfc_bottommargin setting bfc_leftmargin "
        "setting bfc_rightmargin setting bfc_bcorr setting bfc_retouchshadow setting bfc_retouchpattern "
        "setting bfc_leftcenter setting bfc_rightcenter setting autoformat_docsize "
        "setting bfc_surfaceproperties setting tr_removalmode setting tr_removalleft "
        "setting tr_removalright setting tr_removalheight setting tr_fillmode"};
    static const par_popup focus = {"ClvBookFold", lang_get_string("fixed_focus", "Fixed Focus Parameters"),
                                    "setting docheight"};

    static const std::vector<tool_kind> kinds = {
        {"ClvCmode",
         "colormode",
         {{"color_auto", lang_get_string("toolbar 1", "Auto color mode"), "none", &file_format},
          {"color", lang_get_string("toolbar 1", "True color mode"), "truecolor", &file_format},
          {"indexed8", lang_get_string("toolbar 1", "8 Bit color mode"), "indexed8", &file_format},
          {"grayscale", lang_get_string("toolbar 1", "Gray scale mode"), "grayscale", &file_format},
          {"photo", lang_get_string("toolbar 1", "Photo mode"), "photo", &file_format},
          {"binary", lang_get_string("toolbar 1", "Binary mode"), "lineart", &file_format}}},
        {"ClvRotate",
         "rotation",
         {{"rot90scanner", lang_get_string("toolbar 1", "Scan 90 rotated"), "90", nullptr, "0"},
          {"rot180scanner", lang_get_string("toolbar 1", "Scan 180 rotated"), "180", nullptr, "0"},
          {"rot270scanner", lang_get_string("toolbar 1", "Scan 270 rotated"), "270", nullptr, "0"}},
         70},
        {"ClvCrop",
         "docsize",
         {{"crop", lang_get_string("toolbar 1", "Auto format"), "auto", &cropping},
          {"crop_descew", lang_get_string("toolbar 1", "Crop & deskew"), "crop_deskew", &cropping}}},
        {"ClvSplit",
         "splitting",
         {{"splitting_no", lang_get_string("toolbar 1", "Single page"), "off"},
          {"splitting_auto", lang_get_string("toolbar 1", "Split page automatically"), "auto", &start_page},
          {"splitting_multi", lang_get_string("toolbar 1", "Split page multi"), "multi"},
          {"splitting_left", lang_get_string("toolbar 1", "Left page only"), "left"},
          {"splitting_right", lang_get_string("toolbar 1", "Right page only"), "right"}}},
        {"ClvDocMode",
         "docmode",
         {{"flat", lang_get_string("toolbar 1", "Flat mode"), "0", nullptr, nullptr, true},
          {"bookfold", lang_get_string("toolbar 1", "Book fold correction"), "1", &book_fold, nullptr, true},
          {"folder", lang_get_string("toolbar 1", "Document type: Folder"), "2"},
          {"fixed_focus", lang_get_string("toolbar 1", "Fixed focus mode"), "3", &focus},
          {"glass_plate", lang_get_string("toolbar 1", "Glass plate"), "4"},
          {"auto_mode", lang_get_string("toolbar 1", "Auto mode"), "5"},
          {"v_mode", lang_get_string("toolbar 1", "V Mode"), "6"}}},
        {"ClvDpiMode",
         "dpi_mode",
         {{"dpi-mode", lang_get_string("toolbar 1", "Dpi mode flexible"), "flexible", nullptr, "fixed"}}},
        {"ClvBiDir",
         "bidirectional",
         {{"bi-dir", lang_get_string("toolbar 1", "Bidirectional scan"), "on", nullptr, "off"}}},
    };
    return kinds;
}

// ---- scanners without a size "crop_deskew": they straighten an automatic size when a skew is allowed ----

constexpr char SKEW[] = "autoformat_maxskew";

bool crops_by_skew(const drx_par_entry &entry)
{
    return clv_str_same(entry.name, "docsize") && !drx_par_entry_enum_exist(entry, "crop_deskew");
}

bool straightens(const tool_button &button) { return clv_str_same(button.value, "crop_deskew"); }

bool is_skew_allowed(const drx_par &par)
{
    const drx_par_entry *skew = drx_par_get_entry(par, SKEW);
    return skew && skew->range_val > 0;
}

void crop_by_skew(drx_par &par, bool on, bool straight)
{
    drx_par_set_par_enum(par, "docmode", "0");
    if (!on)
        return;
    drx_par_set_par_enum(par, "docsize", "auto");
    drx_par_set_par_range(par, SKEW, straight ? 40 : 0);
}

// ---- a button and its setting ----

bool is_offered(const tool_button &button, const drx_par_entry &entry)
{
    if (crops_by_skew(entry))
        return drx_par_entry_enum_exist(entry, "auto") &&
               (!straightens(button) || drx_par_get_entry(*entry.par, SKEW));
    return drx_par_entry_enum_exist(entry, button.value);
}

// Other settings may rule it out for a while. Its button stays where it is.
bool is_possible(const tool_button &button, const drx_par_entry &entry)
{
    return drx_par_entry_get_enum(entry, crops_by_skew(entry) ? "auto" : button.value) != nullptr;
}

bool is_on(const tool_button &button, const drx_par_entry &entry)
{
    if (crops_by_skew(entry))
        return drx_par_entry_enum_is_set(entry, "auto") && is_skew_allowed(*entry.par) == straightens(button);
    return drx_par_entry_enum_is_set(entry, button.value);
}

void write(const tool_button &button, drx_par_entry &entry, bool on)
{
    if (crops_by_skew(entry))
        return crop_by_skew(*entry.par, on, straightens(button));
    if (const char *value = on ? button.value : button.off)
        drx_par_entry_set_par_enum(entry, value);
    if (on && button.ends_skew)
        drx_par_set_par_range(*entry.par, SKEW, 0);
}

struct clv_par_tool {
    explicit clv_par_tool(GtkWidget *self);
    void build(const tool_kind &kind);
    void refresh();
    void clicked(size_t number);
    void open(const par_popup &wanted, GtkWidget *button);

    GtkWidget *self, *box = gtk_hbox_new(FALSE, 0);
    const tool_kind *kind = nullptr;
    std::vector<GtkWidget *> buttons; // as in the kind
    GtkWidget *slider = nullptr;      // null: this kind has none
    bool slides = false;              // the slider shows the setting
    GtkWidget *window = nullptr;      // null: none is open
    const par_popup *opened = nullptr;
    par_binding binding{[this] { refresh(); }};
};

clv_par_tool::clv_par_tool(GtkWidget *self_) : self(self_)
{
    gtk_container_add(GTK_CONTAINER(self), box);
    gtk_widget_show(box);
    gtk_widget_set_no_show_all(self, TRUE); // the scanner decides what is there
    on_signal(self, "destroy", [this] {
        binding.hold(nullptr);
        if (window)
            gtk_widget_destroy(window);
    });
}

void clv_par_tool::build(const tool_kind &its_kind)
{
    kind = &its_kind;
    for (const tool_button &row : kind->buttons) {
        GtkWidget *button = gtk_toggle_button_new();
        gtk_button_set_relief(GTK_BUTTON(button), GTK_RELIEF_NONE);
        gtk_button_set_focus_on_click(GTK_BUTTON(button), FALSE);
        gtk_widget_set_tooltip_text(button, row.tooltip);
        if (GtkWidget *icon = icon_get(row.icon)) {
            gtk_widget_show(icon);
            gtk_container_add(GTK_CONTAINER(button), icon);
        }
        gtk_box_pack_start(GTK_BOX(box), button, FALSE, FALSE, 0);
        toggle_shows_pressed(button);
        on_signal(button, "toggled", [this, number = buttons.size()] { clicked(number); });
        buttons.push_back(button);
    }
    if (kind->slider_width) {
        slider = clv_set_new();
        clv_set_setting(slider, kind->setting);
        clv_set_set_tooltip(slider, lang_get_string("toolbar 1", "Rotate"));
        clv_set_set_usize(slider, kind->slider_width, -1);
        gtk_box_pack_start(GTK_BOX(box), slider, FALSE, FALSE, 0);
    }
    GtkWidget *line = gtk_vseparator_new(); // which buttons belong together
    gtk_widget_show(line);
    gtk_box_pack_end(GTK_BOX(box), line, FALSE, FALSE, 2);
    refresh();
}

void clv_par_tool::refresh()
{
    const std::shared_ptr<drx_par> par = binding.par();
    const drx_par_entry *entry = par ? drx_par_get_entry(*par, kind->setting) : nullptr;
    if (!entry)
        return gtk_widget_hide(self);
    const bool is_range = entry->typ == DRX_PAR_RANGE;
    if (slider && is_range != slides)
        clv_set_drx_par(slider, (slides = is_range) ? par : nullptr);
    bool has_any = slides;
    binding.show([&] {
        for (size_t i = 0; i < buttons.size(); ++i) {
            const tool_button &row = kind->buttons[i];
            const bool is_here = is_offered(row, *entry);
            has_any |= is_here;
            gtk_widget_set_visible(buttons[i], is_here);
            gtk_widget_set_sensitive(buttons[i], is_possible(row, *entry));
            gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(buttons[i]), is_on(row, *entry));
        }
    });
    gtk_widget_set_visible(self, entry->visible && has_any);
    if (crops_by_skew(*entry)) // also ends the book mode, in which there is no size to choose
        gtk_widget_set_sensitive(box, !entry->fixed);
    else
        clv_settings_check_sensitive(box, entry);
}

void clv_par_tool::clicked(size_t number)
{
    const tool_button &row = kind->buttons[number];
    const bool on = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(buttons[number]));
    const bool is_written = binding.write([&](drx_par &par) {
        if (drx_par_entry *entry = drx_par_get_entry(par, kind->setting))
            write(row, *entry, on);
    });
    if (is_written && binding.par() && row.window)
        open(*row.window, buttons[number]);
}

void clv_par_tool::open(const par_popup &wanted, GtkWidget *button)
{
    if (window && opened == &wanted)
        return window_present(window);
    if (window)
        gtk_widget_destroy(window);
    opened = &wanted;
    g_set_weak_pointer(&window, par_popup_new(button, wanted, binding.par()));
}

clv_par_tool &self_of(GtkWidget *tool) { return members<clv_par_tool>(tool); }

} // namespace

GtkWidget *clv_par_tool_new(const char *setting)
{
    const auto kind = std::ranges::find_if(
        tool_kinds(), [setting](const tool_kind &each) { return clv_str_same(each.setting, setting); });
    if (kind == tool_kinds().end())
        return nullptr;
    static const GType base = widget_class<clv_par_tool>("ClvParTool", GTK_TYPE_TOOL_ITEM);
    GtkWidget *tool = widget_new(widget_subclass(kind->type, base));
    self_of(tool).build(*kind);
    return tool;
}

void clv_par_tool_set_drx_par(GtkWidget *tool, std::shared_ptr<drx_par> par)
{
    clv_par_tool &self = self_of(tool);
    if (self.window)
        gtk_widget_destroy(self.window);
    if (self.slider)
        clv_set_drx_par(self.slider, nullptr);
    self.slides = false;
    self.binding.hold(std::move(par));
    self.refresh();
}
