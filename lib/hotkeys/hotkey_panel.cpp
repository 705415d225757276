/*
 * Turns the keys that have a remote id into a script of panel buttons and hands it to the scanner.
 * The script is written to the caller's path first; for sending, a second file is made of it, with
 * a header that names the address and port of this program. Each button carries a "set button"
 * command with the id of its key. A failed write ends the work before the remote control is
 * started or anything is uploaded.
 */
#include "hotkeys/hotkey_panel.h"

#include "config/kvn_env.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "net/clv_inet.h"
#include "platform/replace_file.h"
#include "remote/kvn_remote_ctrl.h"
#include "scanner/drx_transfer.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <glib.h>

namespace
{

constexpr struct {
    int x, y;
} PLACES[] = {{0, 20}, {81, 20}, {162, 20}, {0, 61}, {81, 61}, {162, 61}}; // later ones lie on the last
constexpr glong LINE = 9;

// Two short lines: "Single Scan" is "Single|Scan".
std::string title(const std::string &text)
{
    if (text.empty())
        return "Missing|Title";
    const char *at = text.c_str();
    std::string both;
    for (const char *separator : {"", "|"}) {
        both += separator;
        const char *end = at;
        // Counts characters, not bytes, so that UTF-8 is not cut in the middle. What follows the
        // second line is dropped: "Scan all pages" gives "Scan|all", and a lone "Scan" gives
        // "Scan|".
        for (glong count = 0; count < LINE && *end && *end != ' '; ++count)
            end = g_utf8_next_char(end);
        both.append(at, end);
        at = *end ? g_utf8_next_char(end) : end;
    }
    return both;
}

} // namespace

int hotkey_gen_edip_script(const hotkey_file &file, const char *path)
{
    std::string text = " item ctrl \"user_main\" {\n"
                       "  default_button = 0;\n"
                       "  help_button = 0;\n"
                       "  info_button = 0;\n"
                       "  item ctrl_frame \"remote_ctrl_1\" {\n"
                       "    title = \"KVN ctrl 1\";  \n\n";
    size_t count = 0;
    for (const hotkey_key &key : file.keys) {
        if (key.remote_id.empty())
            continue;
        // Only keys with an id are counted, so skipped ones leave no gap on the panel.
        const auto &place = PLACES[std::min(count++, std::size(PLACES) - 1)];
        // The id is escaped twice: for the string inside the command, and again because the whole
        // command stands in a string itself.
        text += "    item remote_ctrl_button \"edip_hotkey\" {\n"
                "      x     = " +
                std::to_string(place.x) + ";\n      y     = " + std::to_string(place.y) +
                ";\n      title = \"" + lex_esc_str(title(clv_str_valid(key.button_text))) +
                "\";\n      cmd   = \"" + lex_esc_str("set button \"" + lex_esc_str(key.remote_id) + "\";") +
                "\";\n    }\n";
    }
    const int result = replace_file(path, text + "  }\n}\n");
    if (result != REPLACE_OK)
        LogPrint(LOG_TIME, "hotkey_gen_edip_script: ERROR open file >%s< %s\n", path, strerror(errno));
    return result;
}

int hotkey_gen_send_edip_user_script(const hotkey_file &file, const char *path, int port, const char *scanner,
                                     const char *proxy)
{
    if (const int result = hotkey_gen_edip_script(file, path); result != REPLACE_OK)
        return result;
    // The port has to fit into 16 bits, or the header would name another one than the remote
    // control is given below.
    const std::string upload = KVN_ENV.path_drx_tmp + "/pad-edip-user_script",
                      header = "/*edip-user*/\nremote_ip = \"" + clv_inet_get_local_ip() +
                               "\";\nremote_port = " + std::to_string(port) + ";\n";
    if (const int result = replace_file(upload.c_str(), header + clv_read_file(path).value_or(""));
        result != REPLACE_OK)
        return result;
    kvn_remote_ctrl_set_port(static_cast<uint16_t>(port));
    kvn_remote_ctrl_start();
    const std::shared_ptr<drx_req> req = drx_new_req();
    drx_set_host(*req, scanner);
    drx_set_proxy(*req, proxy);
    return drx_cfg_upload(*req, upload);
}
