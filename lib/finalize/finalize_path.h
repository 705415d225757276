#pragma once

// Whether a directory may be one that finalize writes to and empties. 0; FINALIZE_ERR_PATH for what is no
// path or "/"; FINALIZE_ERR_SYSTEM_PATH for what the system or the user lives in: the home directory and all
// directories above it, and the system's own.
int finalize_check_finalize_path(const char *path);
