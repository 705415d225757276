/*
 * Writes the toolbars and menus of the view as text in a script language, together with the rules
 * that say when each entry can be used. Constant lists of words fix what a bar or menu holds and
 * in which order; get_commands() gives each word its labels and icon, and a table of signals names
 * the words that do not go to the view itself. script_writer joins the three: its entries()
 * returns the items and gathers values and rules on the way, so rules() has to be called after it,
 * though its text comes first in the script.
 */
#include "view/view_scripts.h"

#include "foundation/clv_lex.h"
#include "foundation/lang.h"
#include "foundation/min_lex.h"

#include <algorithm>
#include <span>
#include <vector>

namespace
{

// A row whose word begins with "(" names a menu within a menu, of which entries() uses just the
// label.
struct command {
    const char *word; // of "tool=..."; also the end of the id by which the script knows the entry
    const char *label;
    const char *tooltip; // null: its label
    const char *icon;    // null: it has only a label
};

// Labels and tooltips are looked up when this is called, not once for the whole program. Each word
// of the lists below needs a row here, for entries() uses what it finds without a check. Rows are
// found by their word, so their order has no effect on bars and menus.
std::vector<command> get_commands()
{
    return {
        {"fit_to_window", lang_get_string("kvn-menu", "Fit to window"), nullptr, "fit_to_window"},
        {"fit_to_height", lang_get_string("kvn-menu", "Fit to height"), nullptr, "fit_to_height"},
        {"fit_to_width", lang_get_string("kvn-menu", "Fit to width"), nullptr, "fit_to_width"},
        {"zoom_minus", lang_get_string("kvn-menu", "Zoom  out"), nullptr, "zoom_minus"},
        {"zoom121", lang_get_string("kvn-menu", "Zoom 100%"), nullptr, "zoom121"},
        {"zoom_plus", lang_get_string("kvn-menu", "Zoom in"), nullptr, "zoom_plus"},
        {"fullscreen_open", lang_get_string("kvn-menu", "Fullscreen"), nullptr, "fullscreen"},
        {"magnifyingglass", lang_get_string("kvn-menu", "Magnifying glass"), nullptr, "magnifier"},
        {"rot90", lang_get_string("kvn-menu", "Rotate 90 degree."),
         lang_get_string("view", "Rotate displayed image by 90 degree."), "rot90"},
        {"rot180", lang_get_string("kvn-menu", "Rotate 180 degree."),
         lang_get_string("view", "Rotate displayed image by 180 degree."), "rot180"},
        {"rot270", lang_get_string("kvn-menu", "Rotate 270 degree."),
         lang_get_string("view", "Rotate displayed image by 270 degree."), "rot270"},
        {"rotdegree", lang_get_string("kvn-menu", "Rotate degree."),
         lang_get_string("view", "Rotate displayed image by degree line."), "rot_degree"},
        {"rotdialog", lang_get_string("kvn-menu", "Rotate dialog."), nullptr, "rot_dialog"},
        {"hmirror", lang_get_string("kvn-menu", "Horizontal mirror"), nullptr, "mirror_horizontal"},
        {"vmirror", lang_get_string("kvn-menu", "Vertival mirror"), nullptr, "mirror_vertical"},
        {"rectangle", lang_get_string("kvn-menu", "Rectangle"),
         lang_get_string("view", "Rectangle: cuts out what you frame"), "tool_rect"},
        {"fillrectangle", lang_get_string("kvn-menu", "Fill rectangle"),
         lang_get_string("view", "Fill rectangle: blackens what you frame"), "tool_fill"},
        {"fillborder", lang_get_string("kvn-menu", "Fill Border"),
         lang_get_string("view", "Fill border: whitens all around what you frame"), "tool_fill_border"},
        {"rectify", lang_get_string("kvn-menu", "Rectify"),
         lang_get_string("view", "Rectify: cuts out what lies between four corners, and straightens it"),
         "tool_rectify"},
        {"barcode", lang_get_string("tool", "Barcode"), nullptr, nullptr},
        {"ocr", lang_get_string("tool", "OCR"), nullptr, nullptr},
        {"embedded", lang_get_string("tool", "Embedded"), nullptr, nullptr},
        {"verticalsplit", lang_get_string("tool-ctrl", "Vertical split"),
         lang_get_string("view", "Vertical split: a left and a right page"), "tool_vsplit"},
        {"horizontalsplit", lang_get_string("tool-ctrl", "Horizontal split"),
         lang_get_string("view", "Horizontal split: an upper and a lower page"), "tool_hsplit"},
        {"verticalextsplit", lang_get_string("tool-ctrl", "Vertical ext. split"),
         lang_get_string("view",
                         "Vertical ext. split: a left and a right page, each with a frame of its own"),
         "tool_ext_vsplit"},
        {"change", lang_get_string("tool-ctrl", "Change"),
         lang_get_string("view", "Change: moves what is drawn"), "tool_move"},
        {"duplicateimage", lang_get_string("kvn-menu", "Duplicate Image"), nullptr, "duplicate_image"},
        {"moveimage", lang_get_string("tool-ctrl", "Move image"), nullptr, "move_image"},
        {"deletetool", lang_get_string("kvn-menu", "Delete"),
         lang_get_string("view", "Delete: removes what you click of all that is drawn"), "tool_destroy"},
        {"deleteselected", lang_get_string("tool", "Remove selected"), nullptr, nullptr},
        {"deleteall", lang_get_string("kvn-menu", "Delete all"),
         lang_get_string("view", "Delete all: removes all that is drawn"), "tool_destroy_all"},
        {"undo", lang_get_string("kvn-menu", "Undo changes"), nullptr, "undo-changes"},
        {"undoall", lang_get_string("kvn-menu", "Restore original image"), nullptr, "restore_image"},
        {"apply", lang_get_string("kvn-menu", "Apply changes"), nullptr, "confirm"},
        {"delete_image", lang_get_string("kvn-menu", "Delete image"), nullptr, nullptr},
        {"savemask", lang_get_string("mask-browser", "Mask save"), nullptr, nullptr},
        {"restoremask", lang_get_string("mask-browser", "Mask restore"), nullptr, nullptr},
        {"duplicate_horizontal", lang_get_string("tool", "Duplicate horizontal"), nullptr, nullptr},
        {"duplicate_vertical", lang_get_string("tool", "Duplicate vertical"), nullptr, nullptr},
        {"toolup", lang_get_string("tool", "Move mask upwards"), nullptr, nullptr},
        {"tooldown", lang_get_string("kvn-menu", "Move mask down"), nullptr, nullptr},
        {"(zoom", lang_get_string("kvn-menu", "Zoom"), nullptr, nullptr},
        {"(turn", lang_get_string("kvn-menu", "Straighten and mirror"), nullptr, nullptr},
        {"(tools", lang_get_string("kvn-menu", "Other tools"), nullptr, nullptr},
        {"(masks", lang_get_string("kvn-menu", "Masks"), nullptr, nullptr},
    };
}

// Those that are for others than the view.
struct other_signal {
    // `word` is matched with that of a command; `signal` and `message` then take the place of the
    // view's signal and its "tool=...". A `group` that is not null is written as signal_group, and
    // null leaves that attribute out.
    const char *word, *signal, *message, *group; // null: the view's own
};
// Words without a row fall back to signal-view-set-tool: "rot90" sends "tool=rot90", while
// "toolup" sends "cmd=toolup" by signal-tool-box-cmd.
constexpr other_signal OTHER_SIGNALS[] = {
    {"savemask", "signal-img-mng-save-mask", "cmd=__BROWSER__", ""},
    {"restoremask", "signal-img-mng-restore-mask", "cmd=__BROWSER__", ""},
    {"toolup", "signal-tool-box-cmd", "cmd=toolup", nullptr},
    {"tooldown", "signal-tool-box-cmd", "cmd=tooldown", nullptr},
};

// For the scripts of view_script_scan_tool(). All words of SCAN_TOOL_MENU and SCAN_TOOL_BOX have a
// row here; one added there without a row would send signal-view-set-tool instead.
constexpr other_signal SCAN_TOOL_SIGNALS[] = {
    {"rectangle", "signal-tool-rectangle", "1", ""},
    {"verticalsplit", "signal-tool-v-split", "1", ""},
    {"horizontalsplit", "signal-tool-h-split", "1", ""},
    {"verticalextsplit", "signal-tool-ext-v-split", "1", ""},
    {"change", "signal-tool-change", "1", ""},
    {"moveimage", "signal-tool-move-image", "1", ""},
    {"deletetool", "signal-tool-remove-single", "1", ""},
    {"deleteselected", "signal-tool-remove-selected", "", ""},
    {"deleteall", "signal-tool-remove-all", "", ""},
    {"duplicate_horizontal", "signal-tool-dup-rect-horizontal", "", ""},
    {"duplicate_vertical", "signal-tool-dup-rect-vertical", "", ""},
    {"toolup", "signal-tool-box-cmd", "cmd=toolup", nullptr},
    {"tooldown", "signal-tool-box-cmd", "cmd=tooldown", nullptr},
};

// The entries in their order; "|" is a separator, "(zoom" begins the menu within a menu, and ")" ends it.
constexpr char ZOOM[] =
    "fit_to_window fit_to_height fit_to_width | zoom_minus zoom121 zoom_plus | fullscreen_open",
               ZOOM_OF_JOB[] = "fit_to_window fit_to_height fit_to_width | zoom_minus zoom121 zoom_plus | "
                               "fullscreen_open | undo rot90 apply",
               // What cuts pages comes first, then what is done to whole ones: a column each.
    CUTS[] = "change rectangle rectify verticalsplit horizontalsplit verticalextsplit | "
             "fillrectangle fillborder | deletetool deleteall | apply",
               TURNS[] =
                   "moveimage magnifyingglass | rot90 rot180 rot270 rotdegree rotdialog | hmirror vmirror | "
                   "duplicateimage undo undoall",
               // Lower than a screen of 768 lines.
    MENU[] = "rectangle rectify (tools verticalsplit horizontalsplit verticalextsplit | "
             "fillrectangle fillborder | change moveimage | deleteselected deletetool deleteall ) "
             "(masks savemask restoremask ) | "
             "magnifyingglass (zoom fit_to_window fit_to_height fit_to_width | "
             "zoom_minus zoom121 zoom_plus | fullscreen_open ) | "
             "rot90 rot180 rot270 (turn rotdegree rotdialog | hmirror vmirror ) | "
             "undo undoall apply | duplicateimage delete_image",
               SCAN_TOOL_MENU[] = "duplicate_horizontal duplicate_vertical | rectangle | "
                                  "verticalsplit horizontalsplit verticalextsplit | change | moveimage | "
                                  "deletetool deleteselected deleteall",
               TOOL_BOX[] =
                   "duplicate_horizontal duplicate_vertical | rectangle barcode ocr embedded | "
                   "verticalsplit horizontalsplit verticalextsplit | change | moveimage | toolup tooldown | "
                   "deleteselected deleteall",
               SCAN_TOOL_BOX[] = "duplicate_horizontal duplicate_vertical | rectangle | "
                                 "verticalsplit horizontalsplit verticalextsplit | change | moveimage | "
                                 "toolup tooldown | deleteselected deleteall";

// The gathered values and rules pass through here too, each as one long string, though they hold
// quoted ids themselves; hence lex_esc_str() before the quotes are set.
std::string quote(std::string_view text) { return '"' + lex_esc_str(text) + '"'; }

// For "icon" and "rot90" it gives `icon = "rot90"; `, with a blank at the end so that the next
// attribute can follow.
std::string attribute(const char *name, std::string_view value)
{
    return std::string(name) + " = " + quote(value) + "; ";
}

// Writes the entries of one script, and the rules by which they can be used.
class script_writer
{
public:
    // The script knows its values and entries by ids such as "tool-left:rot90".
    explicit script_writer(const char *ids, std::span<const other_signal> signals = OTHER_SIGNALS)
        : ids_(ids), signals_(signals)
    {
        // The conditions of the entries read these two, so each script declares them. The prefix
        // is kept as a pointer and the signals as a span: both must outlive the writer, as the
        // literals and constant tables used here do.
        add_value("image_avail", "no [enum] yes no");
        add_value("image_version", "no [enum] yes no");
    }

    void add_value(const char *name, const char *description)
    {
        values_ += id(name) + ": " + description + '\n';
    }
    void add_rule(const std::string &rule) { rules_ += rule + '\n'; }
    // Quoted already, so it is meant for values and rules; attribute() sets quotes itself and is
    // given the bare prefix and word.
    std::string id(std::string_view name) const { return quote(std::string(ids_) + ':' + std::string(name)); }

    // Usable while the condition holds.
    void bind(std::string_view name, const std::string &condition)
    {
        // Both branches are written, so that an entry that was switched off comes back once the
        // condition holds again. For rot90 of the left bar the condition is
        // `"tool-left:image_avail" == yes`.
        add_rule("if (" + condition + ") { sensitive " + id(name) + " } else { insensitive " + id(name) +
                 " }");
    }
    std::string has_image() const { return id("image_avail") + " == yes"; }

    std::string entries(const char *words, const char *element, const char *separator)
    {
        const std::vector<command> commands = get_commands();
        std::string text;
        // The words are split at blanks, so ")" has to stand alone, while "(" belongs to its word.
        // "(zoom fit_to_window )" opens an item with a label and a menu in it, writes the one
        // entry, and closes both with "} }". The item that opens a menu gets neither an id nor a
        // rule.
        for (const std::string &word : min_lex_split_str_by_sep(words, ' '))
            if (word == "|")
                text += std::string("item ") + separator + " { }\n";
            else if (word == ")")
                text += "} }\n";
            else if (word[0] == '(')
                text += std::string("item ") + element + " { " +
                        attribute("label", std::ranges::find(commands, word, &command::word)->label) +
                        "item menu {\n";
            else
                text += entry(*std::ranges::find(commands, word, &command::word), element);
        return text;
    }

    // To be set before entries(), which reads it for each entry. Whoever sets it also adds the
    // value "active_tool", as write_menu() does, because the condition names it.
    bool has_active_tool = false; // its value "active_tool" tells which one is selected

    std::string rules() const
    {
        // Takes what was gathered so far, so it comes after the last entries(), add_value() and
        // bind().
        return "item check_update_list { " + attribute("check_par", values_) +
               attribute("check_prg", "version 2\n" + rules_) + "}\n";
    }

private:
    std::string entry(const command &row, const char *element)
    {
        const std::string word = row.word;
        // The id declared here, the one in the rule and the update_list_id below must agree, for
        // they tie the entry to its rule.
        add_value(row.word, "[update]");
        // Each entry needs an image. "undo" and "undoall" need image_version as well;
        // "duplicate_horizontal" and "duplicate_vertical" need a rectangle as the active tool, if
        // the script knows of one. The underscore keeps "duplicateimage" out of that.
        bind(word, has_image() + (word.starts_with("undo") ? " && " + id("image_version") + " == yes"
                                  : has_active_tool && word.starts_with("duplicate_")
                                      ? " && " + id("active_tool") + " == rectangle"
                                      : ""));

        const bool is_menu = element == std::string_view("menu_item");
        // Matches the three fits, zoom_minus, zoom121 and zoom_plus, but not fullscreen_open,
        // which stays a plain button.
        const bool is_zoom = word.starts_with("fit_") || word.starts_with("zoom");
        const bool is_radio = is_zoom && !is_menu; // of a bar, which shows the one that holds
        std::string text = std::string("item ") + (is_radio ? "tool_radio_button" : element) + ' ' +
                           quote(word) + " { " + attribute("update_list_id", std::string(ids_) + ':' + word);
        if (is_radio)
            text += attribute("radio_group", "tool-top-zoom");
        text += attribute("label", row.label);
        // A button may show no more than its icon, so without a tooltip of its own it gets its
        // label as one; a menu entry gets none.
        if (row.tooltip)
            text += attribute("tooltip", row.tooltip);
        else if (!is_menu)
            text += attribute("tooltip", row.label);
        if (row.icon)
            text += attribute("icon", row.icon);
        const auto other = std::ranges::find(signals_, word, [](const auto &each) { return each.word; });
        if (other == signals_.end())
            return text + attribute("signal", "signal-view-set-tool") + attribute("msg", "tool=" + word) +
                   "}\n";
        if (other->group)
            text += attribute("signal_group", other->group);
        return text + attribute("signal", other->signal) + attribute("msg", other->message) + "}\n";
    }

    const char *ids_;
    std::span<const other_signal> signals_;
    std::string values_, rules_;
};

std::string write_top(const char *words)
{
    script_writer script("tool-top");
    // Written first, because this fills the values and rules that script.rules() puts before it in
    // the text.
    const std::string entries = script.entries(words, "tool_button", "tool_separator");
    script.add_value("fullscreen", "no [enum] yes no");
    script.add_value("fullscreen_close", "[update]");
    script.add_value("display-tool", "\"\" [string]");
    script.add_value("display-image", "none [string]");
    // The button "preview-image" below goes by this value and can be pressed only while there is
    // an image; the label "display-tool" has no such rule.
    script.bind("display-image", script.has_image());
    // One of these two buttons shows at a time. The one that opens comes with `words`, the one
    // that closes with the text below, so `words` must hold fullscreen_open, as ZOOM and
    // ZOOM_OF_JOB do.
    const std::string open = script.id("fullscreen_open"), close = script.id("fullscreen_close");
    script.add_rule("if (" + script.id("fullscreen") + " == no) { show " + open + " hide " + close +
                    " } else { hide " + open + " show " + close + " }");
    return "item hbox \"view-tool-top\" {\n" + script.rules() + "item toolbar \"view-toolbar-top\" {\n" +
           entries +
           "}\n"
           "item label \"display-tool\" { add = \"box\"; fill = 1; padding = 6; label = \"\"; "
           "update_list_id = \"tool-top:display-tool\"; }\n"
           "item button \"preview-image\" { add = \"box\"; fill = 1; padding = 6; " +
           attribute("label", lang_get_string("disp", "No image")) +
           "signal = \"signal-view-set-tool\"; msg = \"tool=preview_image\"; "
           "update_list_id = \"tool-top:display-image\"; }\n"
           "item button \"fullscreen_close\" { add = \"box\"; icon = \"close\"; " +
           attribute("tooltip", lang_get_string("common", "Close")) +
           "signal = \"signal-view-set-tool\"; msg = \"tool=fullscreen_close\"; "
           "update_list_id = \"tool-top:fullscreen_close\"; }\n"
           "}\n";
}

std::string write_menu(const char *name, const char *words, bool has_active_tool,
                       std::span<const other_signal> signals = OTHER_SIGNALS)
{
    // Menus and tool boxes share the prefix "tool-menu", whichever signals they send, so a value
    // goes by the same id in each of them.
    script_writer script("tool-menu", signals);
    script.has_active_tool = has_active_tool;
    if (has_active_tool)
        script.add_value("active_tool", "none [string]");
    const std::string entries = script.entries(words, "menu_item", "menu_separator_item");
    return "item menu " + quote(name) + " {\n" + script.rules() + entries + "}\n";
}

std::string write_left()
{
    // One writer serves both columns, so that a single check_update_list before them holds the
    // rules of both. No word stands in CUTS and in TURNS; it would be declared twice.
    script_writer script("tool-left");
    std::string columns;
    for (const char *const words : {CUTS, TURNS})
        columns += "item toolbar { orientation = 2; add = \"box\"; expand = 1; fill = 1;\n" +
                   script.entries(words, "tool_button", "tool_separator") + "}\n";
    return "item hbox \"view-tool-left\" {\n" + script.rules() + columns + "}\n";
}

} // namespace

std::string view_script_text(view_script script)
{
    // A value without a case gives an empty text.
    switch (script) {
    case VIEW_SCRIPT_LEFT: return write_left();
    case VIEW_SCRIPT_TOP: return write_top(ZOOM_OF_JOB);
    case VIEW_SCRIPT_MENU: return write_menu("view-tool-menu", MENU, false);
    case VIEW_SCRIPT_TOOL_BOX: return write_menu("view-tool-box-menu", TOOL_BOX, true);
    }
    return {};
}

std::string view_script_scan_tool(view_script script)
{
    // Whatever is not the tool box gets the menu, so the bars have no form of their own here.
    // Names and ids are those of the view's own menus, but the signals differ. In the menu the
    // duplicate entries need just an image, since has_active_tool is false there.
    return script == VIEW_SCRIPT_TOOL_BOX
               ? write_menu("view-tool-box-menu", SCAN_TOOL_BOX, true, SCAN_TOOL_SIGNALS)
               : write_menu("view-tool-menu", SCAN_TOOL_MENU, false, SCAN_TOOL_SIGNALS);
}

// The top bar without undo, rot90 and apply, which view_script_text() adds after the zoom buttons.
std::string view_script_common() { return write_top(ZOOM); }
