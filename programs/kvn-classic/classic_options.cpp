#include "classic_options.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "net/clv_url.h"

#include <algorithm>
#include <string_view>

const char CLASSIC_USAGE[] = R"(kvn-classic - scans pages into a folder as numbered files

kvn-classic [file] [options]
  file            whose first line names the scanner that has started the program
  -url address    the same, by its address
  -jobfile file   the job to open, in place of the last one
  -dfolder        where the pages of a new job go
  -fname          how the names of its pages begin
  -iaddress       of the scanner
  -pproxy
  -l              scan on until it is stopped
  -n              take what the scanner has scanned last, without a scan
  -h              print this
)";

namespace
{

std::string host_of(const std::string &text)
{
    clv_url url;
    if (!clv_http_parse_url(text, url))
        return text;
    return url.port == 80 ? url.host : url.host + ":" + std::to_string(url.port);
}

void read_file(classic_options &options, const char *path)
{
    const auto text = clv_read_file(path);
    if (!text) {
        options.missing_file = path;
        return;
    }
    options.is_remote = true;
    options.url = host_of(text->substr(0, text->find_first_of("\r\n")));
}

} // namespace

classic_options classic_options_read(int argc, const char *const *argv)
{
    classic_options options;
    if (argc == 2 && *argv[1] != '-') {
        read_file(options, argv[1]);
        return options;
    }
    for (int i = 1; i < argc && *argv[i] == '-'; ++i) {
        const std::string_view word = argv[i];
        const char *const next = i + 1 < argc ? argv[i + 1] : "";
        if (word == "-url") {
            options.url = host_of(next);
            options.is_remote = true;
            break;
        }
        if (word == "-jobfile") {
            options.job_file = clv_del_file_ext(next);
            break;
        }
        const std::string value(word.substr(std::min<size_t>(word.size(), 2)));
        switch (word.size() > 1 ? word[1] : 0) {
        case 'd': options.scan_dir = value; break;
        case 'f': options.scan_file = value; break;
        case 'i': options.addresse = value; break;
        case 'p': options.proxy = value; break;
        case 'l': options.loop = true; break;
        case 'n': options.no_drx_scan = true; break;
        case 'h': options.help = true; break;
        default: break; // "-t" of older starters, which has no effect once a job is open, and all others
        }
    }
    return options;
}
