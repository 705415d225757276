#pragma once

#include <cerrno>
#include <climits>
#include <cmath>

// Cuts the fraction off. What no int can hold gives the nearest one and sets errno to ERANGE, else to 0.
inline int float2int(float value)
{
    constexpr float LIMIT = 2147483648.0f;
    errno = std::fabs(value) < LIMIT ? 0 : ERANGE;
    if (errno == 0)
        return static_cast<int>(value);
    return std::signbit(value) ? INT_MIN : INT_MAX;
}
