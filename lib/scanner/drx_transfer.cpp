#include "scanner/drx_transfer.h"

#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "net/clv_http.h"
#include "platform/replace_file.h"
#include "scanner/drx_receive.h"
#include "scanner/drx_status.h"

#include <cstdio>
#include <optional>
#include <sys/stat.h>

namespace
{
// What comes may be any text, but one with a status line says how the command went.
bool is_answer(clv_http_response &reply)
{
    constexpr size_t LONGEST_ANSWER = 4096;
    if (!clv_str_same(reply.content_type, "text/plain"))
        return false;
    std::string text = "\n" + std::string(reply.peek(LONGEST_ANSWER));
    return text.find("\nStatus:") != text.npos;
}

// ---- uploads: one file as a form, as a browser would send it ----

constexpr const char *BOUNDARY = "KestrelMoor";

// The lines around the file are the scanner's own dialect, and so is the length: it leaves out the line end
// after the file.
void add_form(clv_http_req &request, const std::string &file, uint64_t file_size)
{
    std::string start = std::string("----") + BOUNDARY +
                        "\r\nContent-Disposition: form-data; name=\"files\"; filename=\"" + file +
                        "\"\r\nContent-Type: application/octet-stream\r\n\r\n";
    std::string end = std::string("----") + BOUNDARY + "--\r\n";
    request.method = "POST";
    request.headers = {std::string("Content-Type: multipart/form-data; boundary=") + BOUNDARY,
                       "Content-Length: " + std::to_string(start.size() + file_size + end.size())};
    request.content = {
        {clv_http_content::TEXT, start}, {clv_http_content::FILE, file}, {clv_http_content::TEXT, end}};
}

int upload(drx_req &req, const char *target, const std::string &file)
{
    struct stat status;
    if (stat(file.c_str(), &status) != 0 || !S_ISREG(status.st_mode) || status.st_size == 0) {
        LogPrint(LOG_TIME, "drx_upload: ERROR no such file, or an empty one >%s<\n", file.c_str());
        return DRX_API_ERR_STAT_FILE;
    }
    req.bytes_sent = 0;
    return drx_request(req, {.name = "drx_upload",
                             .target = target,
                             .read = [&](clv_http_response &reply) -> int {
                                 if (is_answer(reply))
                                     return drx_parse_status(req, reply);
                                 for (std::string_view block; !(block = reply.rec()).empty();)
                                     fwrite(block.data(), 1, block.size(), stdout);
                                 return 0;
                             },
                             .prepare =
                                 [&](clv_http_req &request) {
                                     add_form(request, file, uint64_t(status.st_size));
                                     request.sent = &req.bytes_sent;
                                 }});
}

// ---- downloads ----

int download(drx_req &req, const char *name, const std::string &scanner_file,
             const std::function<int(clv_http_response &reply)> &receive)
{
    bool no_watermark = req.customer_flags & DRX_CUSTOMER_IGNORE_148;
    return drx_request(req, {.name = name,
                             .target = "/cgi/download$BACK?",
                             .argument = scanner_file + (no_watermark ? "+-nowm" : ""),
                             .record = drx_script_line("download", {scanner_file}),
                             .read = [&](clv_http_response &reply) {
                                 return is_answer(reply) ? drx_refusal(req, reply) : receive(reply);
                             }});
}

} // namespace

int drx_upload(drx_req &req, const std::string &file)
{
    return upload(req, "/cgi/upload?reboot?short", file);
}
int drx_cfg_upload(drx_req &req, const std::string &file) { return upload(req, "/cgi/cfg-upload", file); }
int drx_firmware_upload(drx_req &req, const std::string &file) { return upload(req, "/cgi/upload", file); }

int drx_download_to_file(drx_req &req, const std::string &path, const std::string &scanner_file)
{
    return download(req, "drx_download_to_file", scanner_file, [&](clv_http_response &reply) -> int {
        std::optional<int> result; // none: the file cannot be written
        const replace_result written = replace_file(path.c_str(), [&](FILE *out) {
            result = drx_receive_blocks(req, reply, [&](std::string_view block) {
                return fwrite(block.data(), 1, block.size(), out) == block.size();
            });
            return *result;
        });
        if (result == DRX_OK && written != REPLACE_OK)
            return DRX_API_ERR_WRITE_FILE;
        return result.value_or(DRX_API_ERR_FILE_OPEN);
    });
}

int drx_download_with_cb(drx_req &req, const std::string &scanner_file,
                         const std::function<int(clv_http_response &reply)> &receive)
{
    return download(req, "drx_download_with_cb", scanner_file, receive);
}

int drx_get_content(drx_req &req, const std::string &path, std::string &content, std::string *content_type)
{
    content.clear();
    if (content_type)
        content_type->clear();
    return drx_request(
        req,
        {.name = "drx_get_content", .target = "", .argument = path, .read = [&](clv_http_response &reply) {
             if (content_type)
                 *content_type = reply.content_type;
             return drx_receive_text(req, reply, content);
         }});
}

int drx_ioshow(drx_req &req, const char *action, std::string &content)
{
    std::string path = std::string("/cgi/ioshow?") + (action ? action : "error_no_aktion");
    return drx_get_content(req, path, content, nullptr);
}
