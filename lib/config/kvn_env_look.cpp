/*
 * Chooses the view, icons, theme and language in use and reads the properties and the paths of
 * outside tools. A look is found by trying several names in turn, each in the user's folder and
 * then in the shipped one, and the result is stored as the active path in KVN_ENV. Changing the
 * view or reading the properties runs the whole choice again, so the variables must be set
 * beforehand. The tools are handled as a copy that is fetched, altered and handed back whole.
 */
#include "commands/user_talk.h"
#include "config/cfg.h"
#include "config/global_prop.h"
#include "config/global_symbols.h"
#include "config/kvn_cfg_text.h"
#include "config/kvn_env.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_sym_file.h"
#include "foundation/tool_path.h"
#include "platform/process.h"
#include "platform/replace_file.h"

#include <cstdlib>
#include <glib.h>
#include <pango/pango.h>

namespace
{

using endings = std::initializer_list<const char *>;

// The user's own before the shipped one. What has one of the endings is it.
std::string find_share(const kvn_share_path &share, const std::string &name, endings wanted)
{
    // All endings are tried in the user's folder before the shipped one is looked at. An empty
    // name is refused, because the bare folder exists and would pass as a find.
    for (const std::string &directory : {share.custom, share.system})
        for (const char *ending : wanted)
            if (std::string path = directory + "/" + name + ending; !name.empty() && clv_exists(path.c_str()))
                return path;
    return "";
}

// The name chosen on the command line, else the variable's, else the default: the first that exists.
std::string active(const kvn_share_path &share, const std::string &chosen, const char *variable,
                   const char *otherwise, endings wanted = {""})
{
    for (const std::string &name : {chosen, kvn_env_get(variable), std::string(otherwise)})
        // "german.lang" and "german" are one language, a file or a folder.
        if (std::string path = find_share(share, clv_del_cmp_file_ext(name, "lang"), wanted); !path.empty())
            return path;
    // When nothing exists the shipped default is returned unchecked, for the theme its folder plus
    // "/default/gtk-2.0/gtkrc". The list of endings must therefore hold at least one.
    return share.system + "/" + otherwise + *wanted.begin();
}

// Set only to what is there: with a wrong directory the system's own tools no longer start.
void set_environment(const char *name, const std::string &directory)
{
    if (clv_is_dir(directory.c_str()))
        process_setenv(name, directory);
}

void set_color(kvn_color &color, const std::string &name)
{
    PangoColor parsed;
    // A name that Pango cannot parse leaves the colour as it was. The channels have 16 bits, so
    // "#ffffff" gives 65535 three times.
    if (pango_color_parse(&parsed, name.c_str()))
        color = {parsed.red, parsed.green, parsed.blue};
}

// The user's, or the usual ones as long as there are no settings.
void read_colors(kvn_env &env)
{
    // COLOR_WORK_AGAIN reads the same setting as COLOR_WORK, so the user changes both at once.
    constexpr struct {
        kvn_status_color color;
        const char *id, *otherwise;
    } BACKGROUNDS[] = {
        {COLOR_WORK, "KvnProperties.BgWorkColor", "lightblue"},
        {COLOR_INFO, "KvnProperties.BgInfoColor", "yellow"},
        {COLOR_WARNING, "KvnProperties.BgWarningColor", "orange"},
        {COLOR_ERROR, "KvnProperties.BgErrorColor", "red"},
        {COLOR_QUESTION, "KvnProperties.BgQuestionColor", "cyan"},
        {COLOR_READY, "KvnProperties.BgReadyColor", "light sea green"},
        {COLOR_WORK_AGAIN, "KvnProperties.BgWorkColor", "lightblue"},
    };
    for (const auto &row : BACKGROUNDS)
        set_color(env.color[row.color].background, kvn_env_cfg_get_str(row.id, row.otherwise));
    set_color(env.color[COLOR_HIGHLIGHT].foreground, "#ffffff");
    set_color(env.color[COLOR_HIGHLIGHT].background, env.highlight_color_name);
}

} // namespace

void kvn_env_find_look()
{
    kvn_env &env = KVN_ENV;
    env.view.active = active(env.view, global_prop.user_view, "USER_VIEW", "default");
    env.icon.active = active(env.icon, global_prop.user_icon_set, "USER_ICON_SET", "2023");
    // With this ending a theme folder counts only if it holds a gtkrc, and the active path names
    // that file, not the folder.
    env.theme.active = active(env.theme, global_prop.user_theme, "USER_THEME", "default", {"/gtk-2.0/gtkrc"});
    // A folder of language files, or a single one.
    env.language.active = clv_del_cmp_file_ext(
        active(env.language, global_prop.user_language, "LANGUAGE_FILE", "english", {"", ".lang"}), "lang");
    read_colors(env);
    user_look_changed();
}

// Gives the last part of the path, "default" for "/usr/share/views/default". Without a slash rfind
// returns npos, which plus 1 is 0, so the whole string comes back.
std::string kvn_env_get_view() { return KVN_ENV.view.active.substr(KVN_ENV.view.active.rfind('/') + 1); }

// A name that does not exist is still stored in USER_VIEW, while the active view falls back to the
// default. The result is that of writing the variables.
int kvn_env_set_view(const char *name)
{
    global_prop.user_view.clear(); // the command line's was for the start
    kvn_env_set(SYM_PATH, "USER_VIEW", name);
    kvn_env_find_look();
    return kvn_write_env();
}

int kvn_env_read_properties()
{
    // Without settings nothing is touched, not even the look.
    if (!KVN_ENV.cfg)
        return 1;
    kvn_env &env = KVN_ENV;
    kvn_env_find_look();

    constexpr struct {
        int kvn_env::*field;
        const char *id;
        int otherwise;
    } SWITCHES[] = {
        {&kvn_env::display_direction, "KvnProperties.DisplayDirection", 0},
        {&kvn_env::scrollbar_gravity, "KvnProperties.ScrollbarGravity", 1},
        {&kvn_env::var_box_hide_open_close, "KvnProperties.VarBoxHideOpenClose", 0},
        {&kvn_env::check_file_list, "KvnProperties.CheckFileList", 1},
        {&kvn_env::save_workspace_immediately, "KvnProperties.SaveWorkspaceImmediately", 0},
        {&kvn_env::save_workspace_img_view_tabs, "KvnProperties.SaveWorkspaceImgViewTabs", 1},
        {&kvn_env::check_image_sizes, "KvnProperties.CheckImageSizes", 1},
        {&kvn_env::check_hotkey_busy, "KvnProperties.CheckHotkeyBusy", 0},
    };
    for (const auto &row : SWITCHES)
        env.*row.field = kvn_env_cfg_get_int(row.id, row.otherwise);
    // Any value other than 0 sets the lowest bit, and 0 clears all of them.
    env.warnings_off = kvn_env_cfg_get_int("KvnProperties.DisableScannerWarning148", 0) ? 0x1 : 0;
    return 0;
}

int kvn_env_read_global_symbols()
{
    const std::string &file = KVN_ENV.file_global_symbols;
    if (!clv_exists(file.c_str()))
        cfg_create(file.c_str());
    const auto [cfg, whole] = global_symbols_read(file);
    kvn_cfg_item *symbols = cfg ? kvn_cfg_get_add_group(cfg->root, "GlobalSymbols") : nullptr;
    if (!symbols)
        return 1;
    // Counted before the lookups, which may add missing entries with their defaults. A different
    // count at the end shows that the file lacks something.
    const size_t known = symbols->children().size();
    auto path = [symbols](const char *id, const char *otherwise) {
        return kvn_cfg_id_get_str(*symbols, id, otherwise);
    };
    auto tool = [&path](const char *id, const char *name) {
        // "exiftool.exe" loses its ending, equals the plain name and is passed on as empty, that
        // is, as not set. A full path such as "/opt/tools/exiftool" is passed on as it stands.
        const std::string set = path(id, name);
        // Settings from another system say "exiftool.exe".
        return tool_path(clv_del_cmp_file_ext(set, "exe") == name ? "" : set, name);
    };
    kvn_tools tools = kvn_env_get_tools();
    tools.drx_srv_port = kvn_cfg_id_get_int(*symbols, "DrxSrvPort", 8080);
    tools.path_abbyy_finereader = tool("abbyy_finereader_exe", "CommandLineInterface");
    tools.path_exif_tool_exe = tool("exiftool_exe", "exiftool");
    tools.path_pdftk_exe = tool("pdftk_exe", "pdftk");
    tools.path_tesseract_exe = tool("tesseract_exe", "tesseract");
    if (const std::string tessdata = path("tesseract_tessdata", ""); clv_is_dir(tessdata.c_str()))
        tools.path_tesseract_tessdata = tessdata; // else the one found
    tools.path_python_home = path("python_home", "");
    tools.path_python_lib = path("python_lib", "");
    set_environment("TESSDATA_PREFIX", tools.path_tesseract_tessdata);
    set_environment("PYTHONHOME", tools.path_python_home);
    set_environment("PYTHONPATH", tools.path_python_lib);
    // Has to come before the check below, which fetches its own copy of the tools and would
    // otherwise test the former paths.
    kvn_env_set_tools(std::move(tools));
    kvn_env_check_tesseract();
    // The defaults of what is missing come to stand in the file, unless that is somebody else's.
    const bool is_complete = symbols->children().size() == known;
    // Nothing is written if no default was added, if the file was not read whole, which could lose
    // the rest of it, or if it is not writable.
    if (is_complete || !whole || !(clv_access(file.c_str()) & CLV_WRITE))
        return 0;
    return replace_file(file.c_str(), kvn_cfg_write_text(*cfg)) == REPLACE_OK ? 0 : 1;
}

void kvn_env_check_tesseract()
{
    auto present = [](const std::string &tool, uint32_t bit) {
        g_autofree char *path = g_find_program_in_path(tool.c_str());
        return path ? bit : 0;
    };
    kvn_tools tools = kvn_env_get_tools();
    // The mask is built anew from 0, so a tool that has been removed since the last check loses
    // its bit.
    tools.tool_present = present(tools.path_tesseract_exe, KVN_TOOL_OCR) |
                         present(tools.path_abbyy_finereader, KVN_TOOL_OCR_ALTERNATIVE) |
                         present(tools.path_pdftk_exe, KVN_TOOL_PDF);
    kvn_env_set_tools(std::move(tools));
}

std::string kvn_env_check_view_file(const char *directory, const char *file)
{
    const kvn_share_path &view = KVN_ENV.view;
    if (view.active.empty() || !directory || !file)
        return "";
    // The user's own view may hold no more than what he has changed of the one that came with the programs.
    for (const std::string &folder : {view.active, view.system + "/" + kvn_env_get_view()}) {
        // For a user's view called "default" the second round looks in the shipped "default". If
        // the shipped view is active itself, both rounds try the same path.
        const std::string path = folder + "/" + directory + "/" + file;
        if (clv_exists(path.c_str()))
            return path;
    }
    return "";
}
