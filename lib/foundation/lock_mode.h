#pragma once

// How a file is held while it is open: clv_lock.h.
enum lock_mode : unsigned {
    LOCK_MODE_NONE = 0, // takes the lock only where somebody has left one
    LOCK_MODE_WRITE = 255,
};
