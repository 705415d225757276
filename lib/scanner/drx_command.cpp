#include "scanner/drx_command.h"

#include <utility>

namespace
{
int closes_session(drx_req &req, int result)
{
    if (result == DRX_OK)
        req.hosts[size_t(req.current_host)].session_ended();
    return result;
}
} // namespace

int drx_check_scan(drx_req &req)
{
    return drx_request(
        req, {.name = "drx_check_scan", .target = "/cgi/check?$ID+scan$BACK", .record = "check scan"});
}

int drx_check_image(drx_req &req)
{
    return drx_request_all(req, "drx_check_image", [&] {
        req.side_text.clear();
        req.image.width = req.image.height = 0;
        return drx_request_locked(
            req, {.name = "drx_check_image", .target = "/cgi/check?$ID+image$BACK", .record = "check image"});
    });
}

int drx_check_preview(drx_req &req)
{
    return drx_request_all(req, "drx_check_preview", [&] {
        req.side_text.clear();
        req.preview.width = req.preview.height = req.image.width = req.image.height = 0;
        int result = drx_request_locked(req, {.name = "drx_check_preview",
                                              .target = "/cgi/check?$ID+preview$BACK",
                                              .record = "check preview",
                                              .asks_preview = true});
        if (result == DRX_OK && req.preview.width == 0 && req.preview.height == 0) {
            req.preview.width = req.image.width;
            req.preview.height = req.image.height;
        }
        return result;
    });
}

int drx_check_document(drx_req &req, bool &is_present)
{
    is_present = false;
    return drx_request_all(req, "drx_check_document", [&] {
        req.document = false;
        int result = drx_request_locked(req, {.name = "drx_check_document",
                                              .target = "/cgi/check?$ID+document$BACK",
                                              .record = "check document"});
        is_present = req.document;
        return result;
    });
}

int drx_events(drx_req &req)
{
    return drx_request_all(req, "drx_events", [&] {
        req.event.clear();
        req.external_scan_request = req.foot_pedal = false;
        return drx_request_locked(req, {.name = "drx_events", .target = "/cgi/events?$ID+poll$BACK"});
    });
}

int drx_move_doc(drx_req &req, bool eject)
{
    return drx_request_all(req, "drx_move_doc", [&]() -> int {
        if (drx_get_host(req).session_id.empty())
            return DRX_ERR_SESSION_ID; // which opens one
        return drx_request_locked(req, {.name = "drx_move_doc",
                                        .target = "/cgi/movedoc?$ID+",
                                        .argument = eject ? "eject" : "rewind",
                                        .record = eject ? "movedoc eject" : "movedoc rewind"});
    });
}

int drx_sendcmd(drx_req &req, bool with_session, const std::string &command)
{
    bool is_resumed = false; // a stop that comes from now on counts
    return drx_request_all(
        req, "drx_sendcmd",
        [&] {
            if (!std::exchange(is_resumed, true))
                drx_set_stop(req, false);
            req.event.clear();
            return drx_request_locked(
                req, {.name = "drx_sendcmd",
                      .target = with_session ? "/cgi/sendcmd?$ID+" : "/cgi/sendcmd?0000000000+",
                      .argument = command,
                      .record = drx_script_line("sendcmd", {command})});
        },
        with_session);
}

int drx_shutdown(drx_req &req)
{
    return closes_session(req, drx_request(req, {.name = "drx_shutdown", .target = "/cgi/shutdown?$ID"}));
}

int drx_shutdown_reboot(drx_req &req)
{
    return closes_session(req,
                          drx_request(req, {.name = "drx_shutdown", .target = "/cgi/shutdown?$ID+reboot"}));
}

int drx_reboot(drx_req &req)
{
    return closes_session(req, drx_request(req, {.name = "drx_reboot", .target = "/cgi/reboot.cgi"}));
}

int drx_reset(drx_req &req, const std::string &argument)
{
    return drx_request(req, {.name = "drx_reset",
                             .target = "/cgi/reset.cgi?",
                             .argument = argument,
                             .record = drx_script_line("reset", {argument})});
}

int drx_chopt_raw(drx_req &req, const std::string &call, const std::string &value)
{
    return drx_request(req, {.name = "drx_chopt_raw",
                             .target = "",
                             .argument = call + value,
                             .record = drx_script_line("chopt_raw", {call, value})});
}

int drx_chopt(drx_req &req, const std::string &text)
{
    return drx_request(req, {.name = "drx_chopt",
                             .target = "/cgi/chopt.cgi?",
                             .argument = text,
                             .record = drx_script_line("chopt_raw", {"/cgi/chopt.cgi?", text})});
}

int drx_srv_chopt(drx_req &req, std::initializer_list<drx_query_pair> pairs)
{
    return drx_request(req, {.name = "drx_srv_chopt",
                             .target = "/cgi/srv-chopt?",
                             .argument = drx_encode_querry_fmt_strdup('&', pairs)});
}

int drx_srv_chopt_raw(drx_req &req, const std::string &key, const std::string &value)
{
    return drx_srv_chopt(req, {{key, value}});
}
