/*
 * Keeps value strings of settings in two kinds of store: under a name in files that belong to a
 * job, and as a whole scan_set in one symbol file. The functions for a job only pass their call on
 * to the named texts, with settings_of turning job and kind into the place. The functions for a
 * file share the table TEXTS, so that what is written under a name comes back into the same
 * member.
 */
#include "settings/saved_settings.h"

#include "config/kvn_cfg_job_dir.h"
#include "config/named_texts.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_sym_file.h"
#include "platform/replace_file.h"

namespace
{

// Each kind other than SETTINGS_OF_QUICK_SCAN is taken for the main settings. Without a job the
// path is empty.
named_texts settings_of(const char *job, int kind)
{
    const bool is_quick_scan = kind == SETTINGS_OF_QUICK_SCAN;
    return {job ? kvn_cfg_gen_job_files_path(job, is_quick_scan ? "pad-settings" : "kvn-settings") : "",
            is_quick_scan ? "PadSettings" : "KvnSettings", "settings"};
}

// In a file of their own.
constexpr std::pair<const char *, std::string scan_set::*> TEXTS[] = {
    {"SETTINGS", &scan_set::settings},
    {"SETTINGS_FIXED", &scan_set::fixed},
    {"SCAN_TOOL_PAR", &scan_set::tool_front},
    {"SCAN_TOOL_PAR_BACK", &scan_set::tool_back},
};
constexpr char DUPLEX[] = "SCAN_TOOL_DUPLEX";

} // namespace

int settings_misc_save_settings(const char *job, const char *name, const char *settings, int kind)
{
    return named_text_save(settings_of(job, kind), name, settings);
}

std::optional<std::string> settings_misc_load_settings(const char *job, const char *name, int kind)
{
    return named_text_load(settings_of(job, kind), name);
}

std::vector<std::string> settings_misc_names(const char *job, int kind)
{
    return named_text_names(settings_of(job, kind));
}

int settings_file_write(const char *path, const scan_set &set)
{
    std::string lines;
    // SETTINGS is written even if it is empty, the other texts only if there is something in them:
    // reading takes a missing entry for an empty text.
    for (const auto &[name, text] : TEXTS)
        if (text == &scan_set::settings || !(set.*text).empty()) {
            lines += std::string("string ") + name + " =";
            lex_write_strh(lines, set.*text);
            lines += '\n';
        }
    // Left out when false, since reading takes all but "1", a missing entry too, for false.
    if (set.tool_duplex)
        lines += std::string("int ") + DUPLEX + " = 1\n";
    return replace_file(path, lines, 0600) == REPLACE_OK ? 0 : 1;
}

std::optional<scan_set> settings_file_read(const char *path, bool *is_read)
{
    clv_sym_file table;
    const bool done = clv_sym_file_read(table, path);
    // Told before the content is judged: nothing together with true means a readable file without
    // settings.
    if (is_read)
        *is_read = done;
    // As it stands there: "$(...)" in it belongs to a setting, and is not for us.
    const auto value = [&table](const char *name) {
        const clv_sym *const entry = clv_sym_file_select(table, name);
        return entry ? entry->value : "";
    };
    scan_set set;
    for (const auto &[name, text] : TEXTS)
        set.*text = value(name);
    set.tool_duplex = value(DUPLEX) == "1";
    // Tool texts alone do not make a set: without SETTINGS they are dropped.
    return set.settings.empty() ? std::nullopt : std::optional(set);
}
