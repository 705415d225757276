#include "scanner/ask_scanner.h"

#include "foundation/status_text.h"
#include "platform/stop.h"
#include "scanner/drx_status.h"

using namespace std::chrono_literals;

scanner_answer ask_scanner(const std::string &host, const std::string &proxy, const std::stop_token &stop)
{
    drx_req req;
    req.silent = true; // most of those that are asked may not be there
    const drx_stop_with stopped(req, stop);
    drx_set_host(req, host.c_str());
    drx_set_proxy(req, proxy.c_str());
    scanner_answer answer;
    answer.error = drx_info(req);
    answer.info = req.info;
    if (answer.error == DRX_OK && req.status_code == 0 && req.info.hostname.empty() &&
        req.info.firmware_version.empty())
        answer.error = DRX_API_ERR_WRONG_SERVER; // some other machine's page for browsers
    if (answer.error != DRX_OK)
        answer.text =
            drx_build_status_text(req, status_get_str(static_cast<unsigned>(answer.error)).text.c_str());
    return answer;
}

scanner_answer ask_scanner_all(const std::string &host, const std::string &proxy, const std::stop_token &stop)
{
    scanner_answer answer = ask_scanner(host, proxy, stop);
    if (!answer.info.ip2.empty())
        answer.mac2 = ask_scanner(answer.info.ip2, proxy, stop).info.mac;
    return answer;
}

scanner_answer await_scanner(const std::string &host, const std::string &proxy, const std::stop_token &stop,
                             const std::function<void()> &before)
{
    constexpr int TRIES = 120;
    scanner_answer answer;
    for (int i = 0; i < TRIES; ++i) {
        if (before)
            before();
        answer = ask_scanner(host, proxy, stop);
        if (answer.error == DRX_OK || stop_wait(stop, 1s))
            break;
    }
    return answer;
}
