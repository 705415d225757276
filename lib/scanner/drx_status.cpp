#include "scanner/drx_status.h"

#include "foundation/clv_str.h"
#include "foundation/meta_data.h"
#include "foundation/name_table.h"
#include "net/clv_http.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <glib.h>

namespace
{
// ---- a line and its words ----

constexpr size_t LONGEST_WORD = 4096; // the rest of a longer one is dropped

bool is_hex(std::string_view digits)
{
    return digits.size() == 2 && digits.find_first_not_of("0123456789abcdefABCDEF") == digits.npos;
}

// "%XX" is that byte, or a blank for a control character; "%%" is a percent sign.
std::string decode(std::string_view text)
{
    std::string out;
    for (size_t at = 0; at < text.size() && out.size() < LONGEST_WORD; ++at) {
        if (text[at] == '%' && is_hex(text.substr(at + 1, 2))) {
            out += char(std::strtol(std::string(text.substr(at + 1, 2)).c_str(), nullptr, 16));
            at += 2;
        } else if (text[at] != '\r') {
            out += text[at];
            at += text.substr(at, 2) == "%%";
        }
    }
    return clv_str_one_line(out);
}

void drop(std::string_view &text, size_t count) { text.remove_prefix(std::min(count, text.size())); }

// The keyword and the words after it; nothing for a comment or a line without a colon. A further colon ends
// words at colons from there on, and quotes keep them together.
std::vector<std::string> split(std::string_view line)
{
    drop(line, line.find_first_not_of(" \t\v\f\a"));
    size_t colon = line.find(':');
    if (line.starts_with('#') || colon == line.npos)
        return {};
    std::vector<std::string> words{clv_str_trim(line.substr(0, colon))};
    drop(line, colon + 1);
    for (bool at_colons = false; !at_colons;) {
        drop(line, line.find_first_not_of(" \r"));
        if (line.empty())
            return words;
        size_t end = std::min(line.find_first_of(" \t,:"), line.size());
        words.push_back(decode(line.substr(0, end)));
        at_colons = line.substr(end).starts_with(':');
        drop(line, end + 1);
    }
    while (!line.empty()) {
        std::string word;
        size_t end = 0;
        for (bool quoted = false; end < line.size() && (quoted || line[end] != ':'); ++end)
            if (line[end] == '"')
                quoted = !quoted;
            else
                word += line[end];
        if (word.empty())
            break;
        words.push_back(decode(word));
        drop(line, end + 1);
    }
    return words;
}

struct reader {
    std::vector<std::string> words;
    size_t at = 0;

    bool has_more() const { return at < words.size(); }
    std::string word() { return has_more() ? words[at++] : ""; }
    std::string word_or(const char *otherwise) { return has_more() ? words[at++] : otherwise; }
    // Base 0 takes the prefixes of C. What is no number is 0.
    int number(int base = 10)
    {
        return int(std::clamp<long>(std::strtol(word().c_str(), nullptr, base), INT_MIN, INT_MAX));
    }
    // One of these words, without regard to case.
    int one_of(std::initializer_list<name_id> choices, int otherwise)
    {
        std::string given = word();
        for (const name_id &choice : choices)
            if (clv_str_same(given, choice.name))
                return choice.id;
        return otherwise;
    }
    bool yes() { return one_of({{"Yes", 1}}, 0); }
    // Of another machine. It is asked there, so it brings no command of its own.
    std::string address()
    {
        const std::string given = word();
        const bool is_plain = std::ranges::all_of(
            given, [](char c) { return g_ascii_isalnum(c) || c == '.' || c == ':' || c == '-'; });
        return is_plain ? given : "";
    }
};

// ---- what the keywords mean ----

void read_version(const std::string &text, int &major, int &minor)
{
    major_minor version = drx_split_major_minor(text);
    major = version.major;
    minor = version.minor;
}

// Scanners are named "<model>-<hardware address>".
void read_hostname(drx_scanner_info &info, const std::string &name)
{
    constexpr size_t MAC = 12;
    info.hostname = name;
    info.mac = info.model = info.uuid = "";
    if (name.size() < MAC + 2)
        return;
    info.mac = name.substr(name.size() - MAC);
    info.model = name.substr(0, name.size() - MAC - 1);
    info.uuid = meta_data_gen_uuid(info.mac.c_str());
}

void read_options(drx_scanner_info &info, reader &line)
{
    for (info.options.clear(); line.has_more();)
        info.options.push_back(line.word());
    info.virtual_rescan = info.has_option("VirtualRescan");
}

void read_event(drx_req &req, const std::string &event)
{
    req.event = event;
    req.external_scan_request |= clv_str_same(event, "ExternalScanRequest");
    req.foot_pedal |= clv_str_same(event, "FootPedalSwitch1");
}

drx_image_values &resolution_of(drx_req &req) { return req.asks_preview ? req.preview : req.image; }

void read_pages(drx_req &req, reader &line)
{
    constexpr const char *PAGES[] = {"", "both", "left", "right"};
    req.pages_code = line.one_of({{"left", 2}, {"right", 3}}, 1);
    req.pages = PAGES[req.pages_code];
}

constexpr struct {
    const char *name;
    void (*read)(drx_req &req, reader &line);
    bool shares_line = false; // another keyword may follow on the same line
} KEYWORDS[] = {
    {"ID", [](drx_req &req, reader &line) { drx_set_id(req, line.word().c_str()); }},
    {"Scanmode",
     [](drx_req &req, reader &line) {
         req.scan_mode = line.one_of({{"Wait", 1}}, 2);
     }},
    {"Splitting",
     [](drx_req &req, reader &line) {
         req.splitting = line.one_of({{"Yes", 2}, {"auto", 2}, {"left", 3}, {"right", 4}}, 1);
     }},
    {"DeviceType", [](drx_req &req, reader &line) { req.info.device_type = line.number(); }},
    {"DeviceClass", [](drx_req &req, reader &line) { req.info.device_class = line.number(); }},
    {"SubDeviceType", [](drx_req &req, reader &line) { req.info.sub_device_type = line.number(); }},
    {"duplex",
     [](drx_req &req, reader &line) {
         req.info.duplex = line.one_of({{"master", 1}, {"slave", 2}}, 0);
     }},
    {"FirmwareVersion",
     [](drx_req &req, reader &line) {
         req.info.firmware_version = line.word();
         read_version(req.info.firmware_version, req.info.firmware_major, req.info.firmware_minor);
     }},
    {"hostname", [](drx_req &req, reader &line) { read_hostname(req.info, line.word()); }},
    {"ip", [](drx_req &req, reader &line) { req.info.ip = line.word(); }},
    {"ip2", [](drx_req &req, reader &line) { req.info.ip2 = line.address(); }},
    {"netmask", [](drx_req &req, reader &line) { req.info.netmask = line.word(); }},
    {"gateway", [](drx_req &req, reader &line) { req.info.gateway = line.word(); }},
    {"devicename",
     [](drx_req &req, reader &line) { req.info.devicename = line.word_or("Unknown Device Name"); }},
    {"smbname", [](drx_req &req, reader &line) { req.info.smbname = line.word_or("Unknown SMB name Name"); }},
    {"document", [](drx_req &req, reader &line) { req.document = line.yes(); }},
    {"Options", [](drx_req &req, reader &line) { read_options(req.info, line); }},
    {"Images", [](drx_req &req, reader &line) { req.images = line.number(); }, true},
    {"image_w", [](drx_req &req, reader &line) { req.image.width = line.number(0); }, true},
    {"image_h", [](drx_req &req, reader &line) { req.image.height = line.number(0); }, true},
    {"preview_w", [](drx_req &req, reader &line) { req.preview.width = line.number(); }, true},
    {"preview_h", [](drx_req &req, reader &line) { req.preview.height = line.number(); }, true},
    {"dpi", [](drx_req &req, reader &line) { resolution_of(req).dpi = line.number(0); }, true},
    {"ppi", [](drx_req &req, reader &line) { resolution_of(req).ppi = line.number(0); }, true},
    {"pages", read_pages, true},
    {"side", [](drx_req &req, reader &line) { req.side_text = line.word(); }, true},
    {"APIVersion",
     [](drx_req &req, reader &line) {
         req.info.api_version = line.word();
         read_version(req.info.api_version, req.info.api_major, req.info.api_minor);
         req.info.api_above_1_5 = clv_atof(req.info.api_version.c_str()) > 1.5;
     },
     true},
    {"scanner", [](drx_req &req, reader &line) { read_event(req, line.word()); }},
    {"VerdellLFPVersion", [](drx_req &req, reader &line) { req.info.lfp_version = line.word(); }},
    {"VerdellHPVersion", [](drx_req &req, reader &line) { req.info.hp_version = line.word(); }},
    {"VerdellSCVersion", [](drx_req &req, reader &line) { req.info.sc_version = line.word(); }},
};

// ---- the status line ----

constexpr const char *STATUS = "Status";

// The scanner's numbers that are results of their own.
constexpr int RESULTS[] = {1,  2,  4,  7,  8,  9,  10,  11,  12,   14,   15,  16,
                           17, 18, 30, 33, 40, 44, 144, 180, 9997, 9998, 9999};

void read_status(drx_req &req, reader &line)
{
    int kind = line.one_of({{"OK", DRX_NO_ERROR},
                            {"INFO", DRX_NO_ERROR},
                            {"ERROR", DRX_IS_ERROR},
                            {"CRITICAL", DRX_IS_ERROR},
                            {"WARNING", DRX_IS_WARNING}},
                           -1);
    constexpr int BY_KIND[] = {DRX_OK, DRX_ERR_SCANNER, DRX_WARN_SCANNER};
    req.result = kind < 0 ? int(DRX_API_ERR) : BY_KIND[kind];
    if (kind >= 0)
        req.status_typ = req.err_typ = kind;
    if (kind == DRX_NO_ERROR)
        return;
    if (!line.has_more()) {
        req.result = DRX_API_ERR;
        return;
    }
    int code = line.number();
    if (code == 148 && req.customer_flags & DRX_CUSTOMER_IGNORE_148) {
        req.status_typ = req.err_typ = DRX_NO_ERROR;
        req.result = DRX_OK;
        return;
    }
    req.status_code = code;
    if (std::find(std::begin(RESULTS), std::end(RESULTS), code) != std::end(RESULTS))
        req.result = code;
    if (code == DRX_ERR_SESSION_ID)
        req.hosts[size_t(req.current_host)].session_ended();
    req.status1 = line.word();
    req.status2 = line.word();
}

bool is_status_line(std::string_view line)
{
    return clv_str_same(clv_str_trim(line.substr(0, line.find(':'))), STATUS) && line.find(':') != line.npos;
}
} // namespace

bool drx_parse_status_line(drx_req &req, const std::string &text)
{
    reader line{split(text)};
    while (line.has_more()) {
        std::string word = line.word();
        if (clv_str_same(word, STATUS)) {
            read_status(req, line);
            return true;
        }
        auto found = std::find_if(std::begin(KEYWORDS), std::end(KEYWORDS),
                                  [&](auto &keyword) { return clv_str_same(keyword.name, word); });
        if (found == std::end(KEYWORDS)) // nor do its values mean anything
            return false;
        found->read(req, line);
        if (!found->shares_line)
            return false;
    }
    return false;
}

int drx_parse_status(drx_req &req, clv_http_response &reply,
                     const std::function<int(const std::string &line)> &take_line)
{
    if (clv_str_same(reply.content_type, "text/html")) // a page for browsers: the command was taken
        return DRX_OK;
    req.images = 0;
    req.status_code = 0;
    req.status_typ = req.err_typ = DRX_IS_WARNING;
    // Whoever looks for scanners also meets cameras, whose pictures have no end.
    constexpr size_t LONGEST_REPLY = 1 << 20;
    size_t length = 0;
    for (std::string line; length < LONGEST_REPLY && reply.rec_line(line); length += line.size() + 1) {
        if (line.empty())
            continue;
        if (take_line && !is_status_line(line)) {
            if (int failed = take_line(line))
                return failed;
        } else if (drx_parse_status_line(req, line))
            return req.result;
    }
    if (reply.error == HTTP_ERR_NONE)
        return DRX_API_ERR_STATUS_MISSING;
    req.err_typ = DRX_NO_ERROR; // the scanner said nothing of the kind
    return clv_http_to_drx(req, reply);
}

bool drx_is_status_reply(const clv_http_response &reply)
{
    return clv_str_same(reply.content_type, "text/plain") || clv_str_same(reply.content_type, "text/html");
}

int drx_refusal(drx_req &req, clv_http_response &reply)
{
    int result = drx_parse_status(req, reply);
    return result == DRX_OK || result == DRX_WARN_SCANNER ? int(DRX_API_ERR_CT_IMAGE_REQUIRED) : result;
}

int clv_http_to_drx(drx_req &req, const clv_http_response &reply)
{
    static constexpr struct {
        int http, drx;
    } ERRORS[] = {
        {HTTP_ERR_NONE, DRX_OK},
        {HTTP_ERR_INTERUPTED, DRX_API_ERR_INTERUPTED},
        {HTTP_ERR_INET_CONNECT, DRX_API_ERR_CONNECT},
        {HTTP_ERR_INET_CONNECT_TIMEOUT, DRX_API_ERR_CONNECT_TIMEOUT},
        {HTTP_ERR_INET_SOCKET, DRX_API_ERR_SOCKET},
        {HTTP_ERR_INET_UNKNOWN_HOST, DRX_API_ERR_UNKNOWN_HOST},
        {HTTP_ERR_INET_READ, DRX_API_ERR_TCPIP_READ},
        {HTTP_ERR_INET_READ_TIMEOUT, DRX_API_ERR_TCPIP_READ_TIMEOUT},
        {HTTP_ERR_INET_WRITE, DRX_API_ERR_TCPIP_WRITE},
        {HTTP_ERR_INET_WRITE_TIMEOUT, DRX_API_ERR_TCPIP_WRITE_TIMEOUT},
        {HTTP_ERR_INVALID_HEAD, DRX_API_ERR_INVALID_HEAD},
        {HTTP_ERR_CONT_FILE_STAT, DRX_API_ERR_STAT_FILE},
        {HTTP_ERR_CONT_FILE_OPEN, DRX_API_ERR_FILE_OPEN},
        {HTTP_ERR_CONT_FILE_READ, DRX_API_ERR_FILE_OPEN},
        {HTTP_ERR_PARSE_URL, DRX_API_ERR_UNKNOWN_HOST},
        {HTTP_ERR_INET_CLOSED, DRX_API_ERR_SOCKET_GRACEFULLY_CLOSED},
        {HTTP_ERR_INVALID_LOCATION, DRX_API_ERR_INVALID_LOCATION},
        {HTTP_ERR_NO_CURL, DRX_API_ERR_CURL_NOT_IMPLEMENTED},
        {HTTP_ERR_CERTIFICATE, DRX_API_ERR_CERTIFICATE},
    };
    if (reply.status != 200)
        drx_set_status_str(req, reply.status_text);
    if (reply.error != HTTP_ERR_NONE) {
        auto found = std::find_if(std::begin(ERRORS), std::end(ERRORS),
                                  [&](auto &row) { return row.http == reply.error; });
        return found == std::end(ERRORS) ? int(DRX_API_ERR_UNKNOWN) : found->drx;
    }
    if (reply.status == 200)
        return DRX_OK;
    return reply.status == 408 ? DRX_HTTP_STAT_REQUEST_TIMEOUT : DRX_HTTP_STAT + reply.status;
}

std::string drx_build_status_text(const drx_req &req, const char *text)
{
    return std::string(text) + "\n\n" + req.status1 + "\n" + req.status2;
}

void drx_set_status_str(drx_req &req, const std::string &text)
{
    (req.status1.empty() ? req.status1 : req.status2) = text;
}
