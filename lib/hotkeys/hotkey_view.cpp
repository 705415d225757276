/*
 * Finds, loads, saves and copies the files of a view, which may lie in two places: the user's own
 * folder, and a shipped one of the same name. Reading a tree picks the place file by file, so a
 * view can be part own and part shipped, while writing goes to the own folder alone. Saving a tree
 * also makes its layout script again, then the hotkey database from the trees of all sets. Nothing
 * is kept in memory between calls.
 */
#include "hotkeys/hotkey_view.h"

#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/lang.h"
#include "hotkeys/hotkey_db.h"
#include "hotkeys/hotkey_generate.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>

namespace
{

constexpr hotkey_page_set SETS[] = {
    // a key that two of them bind works in the later one
    {lang_dummy("", "hotkey-editor", "Korvane sidebar"), "kvn-sidebar", "script-sidebar"},
    {lang_dummy("", "hotkey-editor", "Korvane menu"), "kvn-menu", "kvn-menu", true},
    {lang_dummy("", "hotkey-editor", "Image Viewer sidebar"), "kvn-view-sidebar", "script-view-sidebar"},
    {lang_dummy("", "hotkey-editor", "Image Manager sidebar"), "img-mng-sidebar", "script-img-mng-sidebar"},
};

std::string own_folder(const std::string &view) { return KVN_ENV.view.custom + "/" + view; }

// The user's file if there is one, else the path of the shipped one, which is not tested: callers
// must cope with a file that does not exist.
std::string source_of(const std::string &view, const hotkey_page_set &set)
{
    const std::string file = std::string("/scripte-src/") + set.name + ".hotkey-src",
                      own = own_folder(view) + file;
    return clv_exists(own.c_str()) ? own : KVN_ENV.view.system + "/" + view + file;
}

} // namespace

std::span<const hotkey_page_set> hotkey_page_sets() { return SETS; }

std::optional<hotkey_src> hotkey_view_load(const std::string &view, const hotkey_page_set &set)
{
    return clv_hotkey_list_load(source_of(view, set).c_str());
}

std::string hotkey_view_text(const std::string &view, const hotkey_page_set &set)
{
    return clv_read_file(source_of(view, set).c_str()).value_or("");
}

int hotkey_view_save(const std::string &view, const hotkey_page_set &set, const hotkey_src &src)
{
    const std::string folder = own_folder(view), source = folder + "/scripte-src/" + set.name + ".hotkey-src",
                      script = folder + "/scripte/" + set.name + ".kvn-scr";
    std::error_code failed; // writing tells
    std::filesystem::create_directories(folder + "/scripte-src", failed);
    std::filesystem::create_directories(folder + "/scripte", failed);
    // The source is written first: source_of() below then finds this new file, and not the shipped
    // one, when the database is made.
    if (const int result = clv_hotkey_list_save(src, source.c_str()))
        return result;
    const auto generate = set.is_menu ? clv_hotkey_menu_generate : clv_hotkey_sidebar_generate;
    if (src.pages.empty()) { // an empty menu would hide the one that came with the programs
        // A script that was never there is no error for remove(), so an empty tree can be saved
        // again and again.
        std::filesystem::remove(script, failed);
        if (failed)
            return 1;
    } else if (const int result = generate(src, script.c_str(), set.item)) {
        return result;
    }
    std::vector<std::string> sources;
    // All sets, not just the saved one, because they share one database. A set that the user never
    // saved comes from the shipped view.
    for (const hotkey_page_set &one : SETS)
        sources.push_back(source_of(view, one));
    return hotkey_db_create(sources, (folder + "/scripte-src/kvn-hotkey-db.kvn-cfg").c_str());
}

std::string hotkey_view_unsaved(const std::string &view, const hotkey_page_set &set)
{
    return own_folder(view) + "/scripte-src/" + set.name + ".unsaved";
}

bool hotkey_view_has_unsaved(const std::string &view, const hotkey_page_set &set)
{
    const std::string unsaved = hotkey_view_unsaved(view, set);
    return clv_exists(unsaved.c_str()) && !clv_is_newer(source_of(view, set).c_str(), unsaved.c_str());
}

int hotkey_view_copy(const std::string &from, const std::string &to)
{
    namespace fs = std::filesystem;
    const std::string copy = own_folder(to);
    std::error_code failed;
    fs::create_directories(copy, failed);
    // The user's folder comes first and skip_existing keeps what is already copied, so a file that
    // lies in both places is taken from the user's. The first error ends the copying, and what was
    // copied until then stays.
    for (const std::string &folder : {own_folder(from), KVN_ENV.view.system + "/" + from})
        if (clv_is_dir(folder.c_str()) && !failed)
            fs::copy(folder, copy, fs::copy_options::recursive | fs::copy_options::skip_existing, failed);
    // hotkey_view_list() takes the label from "job": without that file the copy is listed under
    // its own folder's name, not under the label of the view it came from.
    for (const char *const its_name : {"/info.kvn-cfg", "/job"})
        if (!failed)
            fs::remove(copy + its_name, failed);
    errno = failed.value();
    return failed ? 1 : 0;
}

std::string hotkey_view_write_html(const std::string &view, const hotkey_page_set &set, const hotkey_src &src)
{
    const std::string folder = own_folder(view) + "/scripte", path = folder + "/" + set.name + ".html";
    std::error_code failed; // writing tells
    std::filesystem::create_directories(folder, failed);
    return clv_hotkey_html_generate(src, path.c_str()) == 0 ? path : "";
}

std::vector<hotkey_view_name> hotkey_view_list()
{
    std::vector<hotkey_view_name> views;
    // The user's folder first: a shipped view whose name is already listed is skipped, and its
    // "job" gives no label then.
    for (const std::string &folder : {KVN_ENV.view.custom, KVN_ENV.view.system})
        for (const std::string &name : dir_list(folder.c_str())) {
            const std::string path = folder + "/" + name;
            if (name.starts_with("CVS") || name.starts_with(".") || !clv_is_dir(path.c_str()) ||
                std::ranges::find(views, name, &hotkey_view_name::name) != views.end())
                continue;
            const std::string job = path + "/job";
            const auto info = clv_exists(job.c_str()) ? kvn_cfg_read(job.c_str()) : nullptr;
            views.push_back({name, info ? kvn_cfg_id_get_str(info->root, "Info.Name", name.c_str()) : name});
        }
    std::ranges::sort(views, {}, &hotkey_view_name::label);
    return views;
}
