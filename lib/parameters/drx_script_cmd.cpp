#include "parameters/drx_script_cmd.h"

#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/min_lex.h"
#include "image/img_type.h"
#include "parameters/drx_par_entry.h"
#include "parameters/drx_par_req.h"
#include "platform/replace_file.h"
#include "platform/stop.h"
#include "scanner/drx_command.h"
#include "scanner/drx_image.h"
#include "scanner/drx_transfer.h"

#include <cerrno>
#include <filesystem>
#include <glib.h>
#include <memory>
#include <utility>

using namespace std::chrono_literals;
using command = drx_script_cmd_rec;

namespace
{

void show(const char *what, const std::string &value) { printf("         %-9s >%s<\n", what, value.c_str()); }
void show_content(const std::string &content)
{
    if (content.empty())
        printf(" no content\n");
    else
        printf(" content = \n%s\n", content.c_str());
}

// ---- the connection ----

template <std::string drx_host::*part, void (*change)(drx_req &, const char *)>
int address(drx_script &script, const command &cmd)
{
    if (cmd.argument.empty())
        show(cmd.word->name, drx_get_host(*script.req).*part);
    else
        change(*script.req, cmd.argument.c_str());
    return DRX_OK;
}

template <bool drx_req::*setting>
int turn(drx_script &script, const command &cmd)
{
    if (cmd.argument.empty())
        show(cmd.word->name, (*script.req).*setting ? "on" : "off");
    else
        (*script.req).*setting = cmd.argument == "on";
    return DRX_OK;
}

int open(drx_script &script, const command &)
{
    int result = drx_open(*script.req);
    if (script.verbose)
        show("session", drx_get_host(*script.req).session_id);
    return result;
}

int close(drx_script &script, const command &)
{
    drx_req &req = *script.req;
    if (std::exchange(script.goes_on, false))
        req.hosts[size_t(req.current_host)].is_open = true;
    return drx_close(req);
}

int session_id(drx_script &script, const command &cmd)
{
    if (!cmd.argument.empty()) {
        drx_set_id(*script.req, cmd.argument.c_str());
        script.goes_on = true;
    }
    const std::string &id = drx_get_host(*script.req).session_id;
    printf("drx exec:        DRX_CMD_SESSION_ID: >%s<\n", id.empty() ? "No session open" : id.c_str());
    return DRX_OK;
}

template <int (*request)(drx_req &)>
int plain(drx_script &script, const command &)
{
    return request(*script.req);
}

template <int side>
int turn_to(drx_script &script, const command &)
{
    drx_set_side_id(*script.req, side);
    return DRX_OK;
}

// ---- scans and images ----

int scan(drx_script &script, const command &)
{
    for (;;) {
        int result = drx_scan(*script.req);
        script.has_sheet = result == DRX_OK || result == DRX_API_ERR_INTERUPTED;
        if (result != DRX_ERR_TIMEOUT)
            return result;
        script.req->result = result;
        drx_script_check_err(*script.req);
        drx_script_record(*script.req, "cmd_repeated");
    }
}

// Those that the scanner had to cut are kept.
bool has_image(int result)
{
    return result == DRX_OK || result == DRX_API_WARN_TIFF_TRUNCATED || result == DRX_API_WARN_JPEG_TRUNCATED;
}

// Hidden, and of this image alone: other runs may scan into the same folder.
std::string file_on_its_way(const std::string &directory)
{
    const std::unique_ptr<char, void (*)(void *)> name(g_uuid_string_random(), g_free);
    return gen_path({directory, std::string(".image-") + name.get()});
}

// Into the file that the user names, or the next one of the script's folder. Only a whole image gets that
// name, and never that of another one: in a script that loops, the next of a name gets a number.
int fetch(drx_script &script, const std::string &name, const char *kind, int &count,
          int (*to_file)(drx_req &, const char *))
{
    const std::filesystem::path wanted = name.empty() ? gen_path({script.path, kind}) : name;
    const std::string directory = wanted.has_parent_path() ? wanted.parent_path().string() : ".";
    const std::string part = file_on_its_way(directory);
    if (cre_dir(nullptr, directory.c_str()) != CRE_DIR_OK)
        return DRX_API_ERR_FILE_OPEN;
    int result = to_file(*script.req, part.c_str());
    if (!has_image(result)) {
        clv_unlink(part.c_str());
        return result;
    }
    const std::string ending = name.empty() ? std::string(".") + clv_get_img_ext(script.req->image_type)
                                            : wanted.extension().string();
    const std::string stem = (wanted.parent_path() / wanted.stem()).string();
    int of_that_name = 0, &number = name.empty() ? count : of_that_name;
    std::string file;
    const auto give_name = [&] {
        file = name.empty() || number ? clv_strdup_printf("%s-%05d%s", stem.c_str(), number, ending.c_str())
                                      : name;
        return rename_new(part.c_str(), file.c_str()) == 0;
    };
    bool named;
    while (!(named = give_name()) && errno == EEXIST)
        ++number;
    ++count;
    show("file", named ? file : part);
    return named ? result : int(DRX_API_ERR_WRITE_FILE);
}

int image(drx_script &script, const command &cmd)
{
    const int result = fetch(script, cmd.argument, "image", script.image_count, drx_image_to_file);
    script.has_sheet = script.has_sheet && !has_image(result);
    return result;
}

int preview(drx_script &script, const command &cmd)
{
    return fetch(script, cmd.argument, "preview", script.preview_count, drx_preview_to_file);
}

int path(drx_script &script, const command &cmd)
{
    if (cmd.argument.empty())
        show("path", script.path);
    else
        script.path = cmd.argument;
    return DRX_OK;
}

// ---- settings ----

template <drx_par_set_mask list>
int get_all(drx_script &script, const command &)
{
    std::shared_ptr<drx_par> par;
    int result = drx_par_get_all(*script.req, par, false, list);
    if (script.verbose && par)
        drx_par_print_file(*par, stdout, DRX_PAR_ALL, true);
    return result;
}

template <drx_par_set_mask list>
int get_str_all(drx_script &script, const command &)
{
    std::string text;
    int result = drx_par_get_str_all(*script.req, text, list);
    if (script.verbose)
        printf(">%s<\n", text.c_str());
    return result;
}

int get(drx_script &script, const command &cmd)
{
    if (cmd.argument == "all")
        return get_all<DRX_PAR_SCAN>(script, cmd);
    std::string description;
    int result = drx_par_get(*script.req, cmd.argument.c_str(), description);
    printf(">%s<\n", description.c_str());
    return result;
}

int set(drx_script &script, const command &cmd) { return drx_par_set(*script.req, cmd.argument.c_str()); }
int set_single(drx_script &script, const command &cmd)
{
    return drx_par_set_single(*script.req, cmd.argument.c_str());
}

// ---- questions ----

// Asks until a document lies there.
int wait_for_document(drx_req &req, int (*ask)(drx_req &, bool &))
{
    for (;;) {
        bool is_present = false;
        int result = ask(req, is_present);
        if (is_present || result != DRX_OK)
            return result;
        drx_script_record(req, "cmd_repeated");
        if (stop_wait(drx_stop_token(req), 100ms))
            return DRX_API_ERR_INTERUPTED;
    }
}

int info(drx_script &script, const command &cmd)
{
    if (cmd.argument == "document")
        return wait_for_document(*script.req, drx_info_document);
    int result = drx_info(*script.req);
    if (script.verbose && result == DRX_OK)
        drx_print_info(stdout, script.req->info, "         info");
    return result;
}

int check(drx_script &script, const command &cmd)
{
    drx_req &req = *script.req;
    if (cmd.argument == "document")
        return wait_for_document(req, drx_check_document);
    if (cmd.argument != "image" && cmd.argument != "preview")
        return drx_check_scan(req);
    bool is_image = cmd.argument == "image";
    int result = is_image ? drx_check_image(req) : drx_check_preview(req);
    const drx_image_values &size = is_image ? req.image : req.preview;
    if (script.verbose)
        printf("         check image %s_w: %d\n         check image %s_h: %d\n", cmd.argument.c_str(),
               size.width, cmd.argument.c_str(), size.height);
    return result;
}

int events(drx_script &script, const command &)
{
    int result = drx_events(*script.req);
    if (script.verbose)
        printf(" %s\n", script.req->event.empty() ? "no event pending" : script.req->event.c_str());
    return result;
}

int ioshow(drx_script &script, const command &cmd)
{
    std::string content;
    int result = drx_ioshow(*script.req, cmd.argument.c_str(), content);
    show_content(content);
    return result;
}

int get_content(drx_script &script, const command &cmd)
{
    std::string content, type;
    int result = drx_get_content(*script.req, cmd.argument, content, &type);
    if (script.verbose) {
        printf(" cs=%s\n", type.c_str());
        show_content(content);
    }
    return result;
}

// ---- the rest ----

int movedoc(drx_script &script, const command &cmd)
{
    return drx_move_doc(*script.req, cmd.argument == "eject");
}

int download(drx_script &script, const command &cmd)
{
    return drx_download_to_file(*script.req, cmd.argument, cmd.argument);
}

int sendcmd(drx_script &script, const command &cmd) { return drx_sendcmd(*script.req, true, cmd.argument); }
int chopt(drx_script &script, const command &cmd)
{
    return drx_chopt_raw(*script.req, cmd.argument, cmd.second_argument);
}
int srv_chopt(drx_script &script, const command &cmd)
{
    return drx_srv_chopt_raw(*script.req, cmd.argument, cmd.second_argument);
}

int wait(drx_script &script, const command &cmd)
{
    bool is_stopped =
        stop_wait(drx_stop_token(*script.req), std::chrono::milliseconds(std::stoi(cmd.argument)));
    return is_stopped ? DRX_API_ERR_INTERUPTED : DRX_OK;
}

int nothing(drx_script &, const command &) { return DRX_OK; }
int only_logged(drx_script &, const command &cmd)
{
    printf("         %s is what a program did, and no command: skipped\n", cmd.word->name);
    return DRX_OK;
}

// ---- test_set_cmp: does the scanner keep what it was told? ----

// Another value that the setting can have.
void change(drx_par_entry &entry)
{
    std::string value = entry.value;
    if (entry.typ == DRX_PAR_ENUM && !entry.enum_list.empty()) {
        bool has_first = value == entry.enum_list[0].text;
        value = entry.enum_list[has_first && entry.enum_list.size() > 1].text;
    } else if (entry.typ == DRX_PAR_STRING && !value.empty()) {
        value[0] = value[0] == 'z' ? 'Z' : 'z';
    } else if (entry.typ == DRX_PAR_RANGE) {
        value = std::to_string(entry.range_val == entry.range_max ? entry.range_min : entry.range_max);
    }
    drx_par_entry_set_par(entry, value);
}

int compare_settings(drx_script &script, const std::string &sent)
{
    std::string read;
    if (int failed = drx_par_get_str_all(*script.req, read))
        return failed;
    for (const std::string &difference :
         min_lex_split_msg_cmp_list(drx_par_str_split_msg(sent.c_str()), drx_par_str_split_msg(read.c_str())))
        printf("\ndrx_script_cmd: %s\n", difference.c_str());
    return drx_par_set(*script.req, sent.c_str());
}

int test_set_cmp(drx_script &script, const command &cmd)
{
    drx_req &req = *script.req;
    std::shared_ptr<drx_par> par;
    int result = drx_open(req);
    if (result == DRX_OK)
        result = drx_par_get_all(req, par, false);
    if (result != DRX_OK)
        return result;
    for (auto &entry : par->entries)
        change(*entry);
    std::string settings = drx_par_gen_str_ext(*par, ~0u);
    if ((result = drx_par_set(req, settings.c_str())) != DRX_OK)
        return result;
    printf("drx exec:        DRX_CMD_SET_CMP: settings_org >%s<\n", settings.c_str());
    for (int left = std::stoi(cmd.second_argument); left > 0 && result == DRX_OK; --left) {
        if (script.verbose)
            printf(".");
        result = compare_settings(script, settings);
        if (result == DRX_OK)
            result = wait(script, cmd);
    }
    int closed = drx_close(req);
    return result == DRX_OK ? closed : result;
}

constexpr drx_script_word WORDS[] = {
    {"host", "a", "[address[:port]]", "The scanner: host 192.168.1.10:8080; without address shows it",
     address<&drx_host::address, drx_set_host>},
    {"proxy", "a", "[address[:port]]", "The same for the proxy on the way to it",
     address<&drx_host::proxy, drx_set_proxy>},
    {"curl", "w", "on|off", "Use curl on or off", turn<&drx_req::use_curl>, "on off"},
    {"https", "w", "on|off", "Use https on or off, needs curl on", turn<&drx_req::use_https>, "on off"},
    {"open", "", "", "Opens a session", open},
    {"close", "", "", "Closes the session", close},
    {"session_id", "a", "[id]", "Goes on with that session; shows the current one", session_id},

    {"scan", "", "", "Scans; waits for the start button where the settings say so", scan},
    {"preview", "f", "[\"file\"]", "Fetches the preview, into the next preview-00000 without a file",
     preview},
    {"image", "f", "[\"file\"]", "Fetches the image, into the next image-00000 without a file", image},
    {"preview_save_as", "F", "\"file\"", "", preview},
    {"image_save_as", "F", "\"file\"", "", image},
    {"path", "t", "[\"folder\"]", "Where these go", path},
    {"front", "", "", "What follows concerns the front side", turn_to<DRX_FRONT>},
    {"back", "", "", "What follows concerns the back side", turn_to<DRX_BACK>},

    {"get", "t", "\"parameter\"|all", "Shows a setting, or all", get, "all"},
    {"get_all", "w", "", "", get_all<DRX_PAR_SCAN>, "all"},
    {"get_image_all", "w", "", "All settings for images that are scanned", get_all<DRX_PAR_IMAGE>, "all"},
    {"get_debug_all", "w", "", "All settings for service", get_all<DRX_PAR_DEBUG>, "all"},
    {"get_str_all", "w", "", "All settings as one text, such as set takes", get_str_all<DRX_PAR_SCAN>, "all"},
    {"get_str_image_all", "w", "", "The same for images that are scanned", get_str_all<DRX_PAR_IMAGE>, "all"},
    {"get_str_debug_all", "w", "", "The same for service", get_str_all<DRX_PAR_DEBUG>, "all"},
    {"set", "T", "\"name:value+name:value\"", "Changes settings", set},
    {"set_single", "T", "\"name:value+name:value\"", "The same, with a request for each", set_single},

    {"info", "w", "[document]", "What the scanner is; waits until a document lies on it", info, "document"},
    {"check", "w", "[scan|preview|image|document]", "What is ready; waits for a document", check,
     "scan preview image document"},
    {"events", "", "", "What was pressed at the scanner", events},
    {"movedoc", "w", "rewind|eject", "Moves the document", movedoc, "rewind eject"},
    {"download", "T", "\"file\"", "Fetches one of the scanner's files", download},
    {"ioshow", "T", "\"action\"", "A page of the scanner's service pages", ioshow},
    {"get_content", "T", "\"/path\"", "Any page of the scanner", get_content},
    {"sendcmd", "T", "\"command\"", "A command for the scanner's firmware", sendcmd},
    {"chopt", "TT", "\"/path?\" \"option\"", "", chopt},
    {"chopt_raw", "TT", "\"/path?\" \"option\"", "Changes an option of the scanner", chopt},
    {"srv_chopt", "TT", "\"name\" \"value\"", "Changes an option of the scanner's server", srv_chopt},
    {"srv_chopt_raw", "TT", "\"name\" \"value\"", "", srv_chopt},
    {"shutdown", "", "", "Switches the scanner off", plain<drx_shutdown>, "", true},
    {"shutdown_reboot", "", "", "Starts the scanner anew, by shutting it down", plain<drx_shutdown_reboot>,
     "", true},
    {"reboot", "", "", "Starts the scanner anew", plain<drx_reboot>, "", true},

    {"wait", "N", "ms", "Waits", wait},
    {"test_set_cmp", "NN", "ms count", "Changes all settings and compares, so often", test_set_cmp},
    {"loops", "N", "count", "Runs the whole script so often", nullptr, "", false, &drx_script::loops},
    {"verbose", "n", "[0|1]", "Shows what each command does", nullptr, "", false, &drx_script::verbose},
    {"exit", "", "", "Ends the script", nothing, "", true},

    // In scripts that were made from logs.
    {"cmd_repeated", "", "", "", only_logged},
    {"get_ext_all", "w", "", "", only_logged, "all"},
    {"get_all_ext", "w", "", "", only_logged, "all"},
    {"reset", "t", "", "", only_logged},
};

} // namespace

std::span<const drx_script_word> drx_script_words() { return WORDS; }

int drx_script_check_err(const drx_req &req)
{
    printf("         drx_check_err:   ERROR %d %s\n", req.result, drx_err_str(req.result));
    int number = 0;
    for (const std::string *text : {&req.status1, &req.status2})
        if (++number; !text->empty())
            printf("         drx_check_err:   (%d) >%s<\n", number, text->c_str());
    return req.result == DRX_WARN_SCANNER ? int(DRX_OK) : req.result;
}

void drx_script_print_commands()
{
    for (const drx_script_word &word : WORDS)
        if (*word.help)
            printf("%-36s - %s\n", clv_strdup_printf("%-5s %s", word.name, word.usage).c_str(), word.help);
}
