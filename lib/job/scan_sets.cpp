/*
 * Stores scan settings in a job's settings file and reads them back. The table ROWS ties each text
 * of a scan_set to its names in the file, and both put and scan_sets_read walk it, so they agree
 * on where a text lies. Writers pass an edit to change, which opens the file, applies the edit and
 * saves once. Readers keep nothing between calls, but asking for the default may write, too.
 */
#include "job/scan_sets.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"

namespace
{

constexpr char LAST[] = "Kvn.SettingsLast", DEFAULT[] = "Kvn.SettingsDefault",
               TEMPLATE[] = "Kvn.SettingsTemplate";

// Each text by its group and name. Those of a template have names of their own, too.
struct set_row {
    std::string scan_set::*text;
    const char *group, *last, *of_template, *otherwise; // null: none
};
// The fixed settings have no names for a template: the null in of_template makes put go on to the
// next row before it uses otherwise.
constexpr set_row ROWS[] = {
    {&scan_set::settings, "Kvn", "SettingsLast", "SettingsTemplate", "SettingsDefault"},
    {&scan_set::fixed, "Kvn", "SettingsFixedLast", nullptr, nullptr},
    {&scan_set::tool_front, "ScanTool", "SettingsLast", "SettingsTemplate", "SettingsDefault"},
    {&scan_set::tool_back, "ScanTool", "SettingsLastBack", "SettingsTemplateBack", "SettingsDefaultBack"},
};

// Without a scanner the name lies directly in the group. For a scanner A it lies deeper: Kvn,
// Scanner, A, SettingsLast.
std::string id_of(const char *group, const std::string &scanner, const char *name)
{
    return scanner.empty() ? kvn_cfg_build_name({group, name})
                           : kvn_cfg_build_name({group, "Scanner", scanner, name});
}

void put(kvn_cfg &file, const std::string &scanner, const scan_set &set, bool as_template)
{
    for (const set_row &row : ROWS) {
        const std::string &text = set.*row.text;
        // With settings in the set, empty texts are written as well and wipe older ones, such as
        // regions of an earlier scan. Without settings, a set with just tool_front changes that
        // text and Duplex.
        if (text.empty() && set.settings.empty())
            continue;
        const auto put_as = [&](const char *name) {
            kvn_cfg_id_set_str(file.root, id_of(row.group, scanner, name), text.c_str());
        };
        put_as(row.last);
        if (!as_template || !row.of_template)
            continue;
        put_as(row.of_template);
        // Only its presence counts: a default that is stored as an empty text is kept.
        if (!kvn_cfg_search_item(file.root, id_of(row.group, scanner, row.otherwise)))
            put_as(row.otherwise);
    }
    // Written even if all texts were skipped, so a 0 replaces a stored 1.
    kvn_cfg_id_set_int(file.root, id_of("ScanTool", scanner, "Duplex"), set.tool_duplex);
}

std::string path_of(const std::string &job_files) { return gen_path({job_files, "settings"}); }

int change(const std::string &job_files, const std::function<void(kvn_cfg &file)> &edit)
{
    const auto file = kvn_cfg_new(path_of(job_files).c_str(), LOCK_MODE_WRITE);
    // After a read error nothing is saved, as the file could then end up with little more than the
    // edit.
    if (!file || file->read_error) {
        LogPrint(LOG_TIME, "scan_sets: ERROR open >%s<\n", path_of(job_files).c_str());
        return 1;
    }
    edit(*file);
    return kvn_cfg_write(*file) != 0;
}

std::string get(const std::string &job_files, std::initializer_list<const char *> ids)
{
    const auto file = kvn_cfg_read(path_of(job_files).c_str());
    // The first id that is present decides, even with an empty text. Without a file, or with none
    // of the ids, the result is empty.
    for (const char *id : ids)
        if (file && kvn_cfg_search_item(file->root, id))
            return kvn_cfg_id_get_str(file->root, id, "");
    return "";
}

} // namespace

int scan_sets_write(const std::string &job_files, const std::string &scanner, const scan_set &set)
{
    // Both copies are made in one edit, so they are saved together.
    return change(job_files, [&](kvn_cfg &file) {
        put(file, "", set, false);
        if (!scanner.empty())
            put(file, scanner, set, false);
    });
}

int scan_sets_write_template(const std::string &job_files, const scan_set &set)
{
    return change(job_files, [&](kvn_cfg &file) { put(file, "", set, true); });
}

int scan_sets_forget_scanners(const std::string &template_files)
{
    return change(template_files, [](kvn_cfg &file) {
        // With an empty scanner, id_of gives the item above all scanners of the group, so their
        // names need not be known.
        for (const char *group : {"Kvn", "ScanTool"})
            if (kvn_cfg_item *const scanners = kvn_cfg_search_item(file.root, id_of(group, "", "Scanner")))
                scanners->clear();
    });
}

std::vector<scan_set> scan_sets_read(const std::string &job_files, const std::string &scanner)
{
    std::vector<scan_set> sets;
    const auto file = kvn_cfg_read(path_of(job_files).c_str());
    // Without a file there is no set, and with an empty scanner just the job's. A named scanner
    // gives a second one, which equals the first if nothing is stored for it.
    for (const std::string &of : {std::string(), scanner}) {
        if (!file || (!sets.empty() && of.empty()))
            break;
        // What the scanner has no value for stays as the job has it.
        scan_set set = sets.empty() ? scan_set() : sets[0];
        for (const set_row &row : ROWS)
            if (const std::string id = id_of(row.group, of, row.last); kvn_cfg_search_item(file->root, id))
                set.*row.text = kvn_cfg_id_get_str(file->root, id, "");
        if (const std::string id = id_of("ScanTool", of, "Duplex"); kvn_cfg_search_item(file->root, id))
            set.tool_duplex = kvn_cfg_id_get_int(file->root, id, 0);
        sets.push_back(std::move(set));
    }
    return sets;
}

std::string scan_sets_get_template(const std::string &job_files) { return get(job_files, {TEMPLATE, LAST}); }

std::string scan_sets_get_default(const std::string &job_files)
{
    if (std::string settings = get(job_files, {DEFAULT}); !settings.empty())
        return settings;
    const std::string last = get(job_files, {LAST});
    // Once stored, it no longer follows later scans. If storing fails, the last settings are
    // returned all the same, and the next call tries again.
    if (!last.empty())
        scan_sets_set_default(job_files, last);
    return last;
}

int scan_sets_set_default(const std::string &job_files, const std::string &settings)
{
    // Replaces a default that is there, unlike put, and leaves those of the scan tool alone.
    return change(job_files,
                  [&](kvn_cfg &file) { kvn_cfg_id_set_str(file.root, DEFAULT, settings.c_str()); });
}
