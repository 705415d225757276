#pragma once

#include <string>

// A version in one number, as other programs compare it: 602043 is "6", "02" and "43".
struct kvn_version {
    std::string major, minor, patch;
};
kvn_version kvn_split_version(int id);
