#pragma once

#include <string>

#define KVN_VERSION_TEXT "6.02.43" // within longer texts: "Korvane " KVN_VERSION_TEXT
inline constexpr char KVN_VERSION[] = KVN_VERSION_TEXT;
inline constexpr int KVN_VERSION_ID = 602043;
inline constexpr int KVN_RELEASE = 600; // whose jobs are alike
// Of the jobs and of the scripts' functions that this release writes and understands.
inline constexpr int KVN_JOB_VERSION_ID = 600243, KVN_EMBEDDED_VERSION_ID = 600243;

// A version in one number, as other programs compare it: 602043 is "6", "02" and "43".
struct kvn_version {
    std::string major, minor, patch;
};
kvn_version kvn_split_version(int id);

void kvn_print_version_ids(); // all three, on standard output
