#pragma once

#include <string>

// What a variable of the type "kvn-job-t" holds, by which a window tells its layout's scan element where to
// scan. The element's signals carry an img_put (imgmng/img_transaction.h) for each file.
struct scan_job {
    std::string host, proxy;
    std::string settings; // of the last scan, as a value string
};
