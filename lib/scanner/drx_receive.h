#pragma once

#include "platform/descriptor.h"
#include "scanner/drx_req.h"

#include <functional>
#include <string_view>

// Takes a body block by block, with the caller's progress function, and gives the result for the request.
// `store` says whether it could keep a block: if not, that is DRX_API_ERR_WRITE_FILE.
int drx_receive_blocks(drx_req &req, clv_http_response &reply,
                       const std::function<bool(std::string_view block)> &store);

// The same into memory. One that is too long for any text is DRX_API_ERR_MEMORY.
int drx_receive_text(drx_req &req, clv_http_response &reply, std::string &text);

// The file of a download. It is made when the first byte is there, so that a scanner's refusal costs nobody
// an older file.
class drx_file
{
public:
    explicit drx_file(const char *path); // check is_open
    bool is_open() const { return file_.fd >= 0; }
    bool write(std::string_view bytes); // at the end of what was written so
    bool write_at(std::string_view bytes, uint64_t at);
    bool close(); // false: the disk has not taken all

private:
    descriptor file_;
    uint64_t end_ = 0;
};
