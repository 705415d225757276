/*
 * Writes a text file about a scanner: its information, then one block of settings for each row of
 * LISTS. drx_info_show has replace_file provide the file, and write_scanner fills it over a
 * session of its own, which it opens and closes.
 */
#include "parameters/drx_info_show.h"

#include "foundation/log.h"
#include "foundation/status_text.h"
#include "platform/replace_file.h"
#include "parameters/drx_par_req.h"

#include <cerrno>
#include <cstring>

namespace
{

struct settings_list {
    drx_par_set_mask list;
    const char *title, *argument, *block;
};
constexpr settings_list LISTS[] = {
    {DRX_PAR_SCAN, "Scan settings", "settings", "DRX_SRV_SCAN_SETTINGS"},
    {DRX_PAR_IMAGE, "Image settings (Rescan)", "image_settings", "DRX_SRV_IMAGE_SETTINGS"},
};

// Without settings a comment with the error takes the place of the block, and the file goes on
// with the next one.
void write_settings(FILE *file, drx_req &req, const settings_list &row)
{
    std::shared_ptr<drx_par> par;
    drx_par_get_all(req, par, false, row.list);
    if (!par) {
        fprintf(file, "/* ERROR no drx_par struct */\n");
        return;
    }
    fprintf(file,
            "/*\n *\n * %s\n *\n * SCANNER_ADDRESS/cgi/drxopen\n * SCANNER_ADDRESS/cgi/get?ID+%s\n"
            " * SCANNER_ADDRESS/cgi/drxclose?ID\n *\n */\n%s {\n",
            row.title, row.argument, row.block);
    drx_par_print_file(*par, file, row.list);
    fprintf(file, "}\n");
}

int write_scanner(FILE *file, const char *address, const char *proxy, const std::stop_token &stop)
{
    drx_req req;
    // Tied to the request before anything is sent, so that the stop covers the first query as
    // well.
    const drx_stop_with stopped(req, stop);
    drx_set_host(req, address);
    drx_set_proxy(req, proxy);
    drx_info(req);
    fprintf(file, "/*\n *\nHost  >%s<\n", address);
    if (proxy)
        fprintf(file, "Proxy >%s<\n", proxy);
    drx_print_info(file, req.info);
    fprintf(file, " *\n */\n");
    if (int result = drx_open(req); result != DRX_OK)
        fprintf(file, "/* ERROR open %d >%s<  */\n/* ERROR open %d >%s<  */\n", result, address, result,
                status_get_str(static_cast<unsigned>(result)).text.c_str());
    for (const settings_list &row : LISTS)
        write_settings(file, req, row);
    fprintf(file, "/* EOF */\n");
    drx_close(req);
    // Also 0 when the scanner did not answer: such trouble stands in the file as comments and does
    // not count as a failed write.
    return 0;
}

} // namespace

int drx_info_show(const char *path, const char *address, const char *proxy, const std::stop_token &stop)
{
    // 1 means that path or address is missing, 2 that the file could not be written.
    if (!path || !address)
        return 1;
    if (replace_file(path, [&](FILE *file) { return write_scanner(file, address, proxy, stop); }) ==
        REPLACE_OK)
        return 0;
    LogPrint(LOG_TIME, "drx_info_show: ERROR write >%s< %s\n", path, strerror(errno));
    return 2;
}
