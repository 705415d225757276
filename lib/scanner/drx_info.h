#pragma once

#include <cstdio>
#include <optional>
#include <string>
#include <vector>

struct drx_req;

// What a scanner says about itself.
struct drx_scanner_info {
    enum { DUPLEX_NONE = 0, DUPLEX_MASTER = 1, DUPLEX_SLAVE = 2 };

    bool valid = false; // in a list of scanners: it answered the last time
    std::string ip, ip2, hostname, netmask, gateway, devicename, smbname;
    std::string mac, model, uuid; // from a host name that ends in the hardware address; else empty
    std::string firmware_version, api_version = "1.0";
    std::string lfp_version, hp_version, sc_version; // of its printing programs
    std::vector<std::string> options;
    int firmware_major = 0, firmware_minor = 0;
    int api_major = 0, api_minor = 0;
    bool api_above_1_5 = false;
    bool virtual_rescan = false; // the option "VirtualRescan"
    int device_class = 0, device_type = -1, sub_device_type = 0;
    int duplex = DUPLEX_NONE;

    bool has_option(const char *name) const; // without regard to case
};

// Asks the scanner and keeps the answer in req.info. A scanner that answers at all, even with an error,
// counts as success: the request is there to find scanners, and fails fast where there is none.
int drx_info(drx_req &req);
int drx_info_locked(drx_req &req); // the caller holds the request lock; every error counts

int drx_info_document(drx_req &req, bool &is_present); // on the glass

// Asks every scanner of the list, by its ip, with this connection. Those that do not answer lose `valid`.
void drx_refresh_info(drx_req &req, std::vector<drx_scanner_info> &list);

// A block for logs and for the information file that users send in.
void drx_print_info(FILE *file, const drx_scanner_info &info, const char *prefix = " ");

const char *drx_get_firmware_str(const drx_req &req); // "0.0": not known

struct major_minor {
    int major = 0, minor = 0;
    auto operator<=>(const major_minor &) const = default;
};
major_minor drx_split_major_minor(const std::string &text); // "6.70" gives 6 and 70
// Below 0, 0 or above 0 as `a` is older, the same or newer; -2 when either is absent.
int drx_firmware_version_cmp(const char *a, const char *b);
