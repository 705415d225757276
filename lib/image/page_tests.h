#pragma once

#include "image/clv_tiff.h"

#include <deque>
#include <future>
#include <string>

// TIFF pages whose data a document took as it is coded are read on all cores, while the next ones are copied.
// Both functions give the name of one that cannot be read, if there is any.
class page_tests
{
public:
    std::string add(clv_tiff page, const std::string &name);
    std::string finish();

private:
    std::deque<std::future<std::string>> running_;

    std::string take();
};
