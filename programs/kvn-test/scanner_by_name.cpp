#include "scanner_by_name.h"

#include "foundation/clv_lex.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "platform/replace_file.h"

#include <cerrno>
#include <cstring>
#include <glib.h>
#include <memory>

namespace
{

std::string listed_name(const kvn_scanner_cfg &scanner) { return scanner.name + " - " + scanner.mac; }

void write_list(const std::string &directory, const std::vector<kvn_scanner_cfg> &scanners)
{
    std::string text = "/* do not edit */\nversion=0\nint hidden 1\ngroup  \"ScannerIDList\" {\n";
    int number = 0;
    for (const kvn_scanner_cfg &scanner : scanners) {
        if (scanner.hidden)
            continue;
        text += clv_strdup_printf("  group \"Scanner%03d\" {\n    string \"ScannerName\"", number++);
        lex_write_strh(text, listed_name(scanner));
        text += "\n    string \"ScannerId\"";
        lex_write_strh(text, scanner.id);
        text += "\n  }\n";
    }
    const std::string list = gen_path({directory, "scanner-name-list.kvn-cfg"});
    if (replace_file(list.c_str(), text + "}\n", 0666, REPLACE_PROTECTED) != REPLACE_OK)
        LogPrint(LOG_TIME, "scanner_by_name: ERROR write >%s< %s\n", list.c_str(), strerror(errno));
}

std::string fold_case(const std::string &text)
{
    std::unique_ptr<char, decltype(&g_free)> folded(g_utf8_casefold(clv_str_valid(text).c_str(), -1), g_free);
    return folded.get();
}

} // namespace

std::string kvn_scanner_cfg_get_id(const std::string &directory, const char *name)
{
    const std::string wanted = fold_case(name ? name : "");
    const auto scanners = kvn_scanner_cfg_read_all(directory.c_str());
    write_list(directory, scanners);
    std::vector<std::string> namesakes;
    for (const kvn_scanner_cfg &scanner : scanners) {
        if (scanner.hidden)
            continue;
        if (fold_case(listed_name(scanner)) == wanted)
            return scanner.id;
        if (!wanted.empty() && fold_case(scanner.name) == wanted)
            namesakes.push_back(scanner.id);
    }
    return namesakes.size() == 1 ? namesakes[0] : "";
}

kvn_scanner_cfg kvn_scanner_cfg_get_scanner(const std::string &directory, const char *name)
{
    return kvn_scanner_cfg_read_file(directory.c_str(), kvn_scanner_cfg_get_id(directory, name).c_str());
}
