/*
 * Builds the settings file for the dialog that controls the simulation, from the description of
 * the parameter set, a fixed layout and fixed labels. The three belong together through the names
 * of the settings.
 */
#include "dialog.h"

#include "foundation/clv_lex.h"

namespace
{

// Each name after "setting" also has its label in LABELS, so a new setting needs a line in both.
constexpr const char *LAYOUT = R"(notebook
page "Faults"
setting fault
setting fault_at
separator
setting fault_after
setting fault_count
page "Scanner"
setting document
setting sheets
separator
setting delay
setting rate
separator
setting hostname
setting firmware
)";

constexpr const char *LABELS = R"(lang_get_parbox("fault", "", "scanner-sim", "What goes wrong")
lang_get_parbox("fault_at", "", "scanner-sim", "At these commands")
lang_get_parbox("fault_after", "", "scanner-sim", "Goes well before")
lang_get_parbox("fault_count", "", "scanner-sim", "Goes wrong so often")
lang_get_parbox("document", "", "scanner-sim", "Document on the glass")
lang_get_parbox("sheets", "", "scanner-sim", "Sheets in the tray")
lang_get_parbox("delay", "", "scanner-sim", "Time for a scan in percent")
lang_get_parbox("rate", "", "scanner-sim", "Kilobytes a second")
lang_get_parbox("hostname", "", "scanner-sim", "Name")
lang_get_parbox("firmware", "", "scanner-sim", "Firmware")
)";

} // namespace

// The file is one group with three strings: par, layout and translate. Only par depends on the
// controls.
std::string dialog_settings(const parameter_set &controls)
{
    std::string file = "version=1\ngroup \"DlgPar\" {\n";
    // Adds one entry to the group; the text is handed over with the line end as the place to split
    // it.
    const auto add = [&file](const std::string &name, const std::string &text) {
        file += "  string " + name + "  ";
        lex_write_split_str_by_sep(file, 4, text, '\n', true);
    };
    add("par", controls.describe(SERVICE_LIST));
    add("layout", LAYOUT);
    add("translate", LABELS);
    return file + "}\n";
}
