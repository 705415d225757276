#pragma once

#include "scanner/drx_req.h"

#include <string>

// Files that go to the scanner or come from it.

// While it runs, req.bytes_sent grows. A page that the scanner answers goes to standard output.
int drx_upload(drx_req &req, const std::string &file);     // an update; the scanner starts anew with it
int drx_cfg_upload(drx_req &req, const std::string &file); // configuration and user scripts
int drx_firmware_upload(drx_req &req, const std::string &file);

int drx_download_to_file(drx_req &req, const std::string &path, const std::string &scanner_file);
int drx_download_with_cb(drx_req &req, const std::string &scanner_file,
                         const std::function<int(clv_http_response &reply)> &receive);

// The body of any path of the scanner ("/cgi/ioshow?..."), and its content type.
int drx_get_content(drx_req &req, const std::string &path, std::string &content,
                    std::string *content_type = nullptr);
int drx_ioshow(drx_req &req, const char *action, std::string &content);
