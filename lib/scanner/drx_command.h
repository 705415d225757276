#pragma once

#include "scanner/drx_encode.h"
#include "scanner/drx_req.h"

// The scanner's small commands. Each is one request and returns its result.

// Has it happened yet? Asked for the current side.
int drx_check_scan(drx_req &req);
int drx_check_image(drx_req &req);   // then req.image and req.side_text are set
int drx_check_preview(drx_req &req); // then req.preview is set
int drx_check_document(drx_req &req, bool &is_present);

int drx_events(drx_req &req); // then req.event, external_scan_request and foot_pedal say what was pressed
int drx_move_doc(drx_req &req, bool eject); // else rewinds. Opens a session when there is none

// A command of the scanner's own firmware. It is sent even after a stop.
int drx_sendcmd(drx_req &req, bool with_session, const std::string &command);

int drx_shutdown(drx_req &req);
int drx_shutdown_reboot(drx_req &req);
int drx_reboot(drx_req &req);
int drx_reset(drx_req &req, const std::string &argument);

// Options of the scanner and of its server.
int drx_chopt_raw(drx_req &req, const std::string &call,
                  const std::string &value); // a path, and what follows it
int drx_chopt(drx_req &req, const std::string &text);
int drx_srv_chopt_raw(drx_req &req, const std::string &key, const std::string &value);
int drx_srv_chopt(drx_req &req, std::initializer_list<drx_query_pair> pairs);
