#pragma once

inline constexpr char KVN_VERSION[] = "6.02.43";
inline constexpr int KVN_VERSION_ID = 602043;
