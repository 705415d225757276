#pragma once

#include "scanner/drx_info.h"

#include <cstdint>
#include <cstdio>
#include <string>
#include <vector>

// The scanners that this user knows: each a settings file in one directory, named by the scanner's id.
// Without a directory (null) the functions take the environment's path_cfg_scanner.

struct kvn_scanner_cfg {
    std::string id;                      // the file's name
    std::string name;                    // as the user calls it
    std::string smb_name, info_smb_name; // as the user has it, and as the scanner says
    bool use_smb_name = false;
    std::string host, ip2, gateway, netmask, proxy, mac, mac2, device_name, hostname, firmware_version;
    std::string lfp_version, hp_version, sc_version; // of its printing programs
    bool quick_select_combo = false;                 // offered in the quick selection
    bool hidden = false;                             // not listed to the user
    uint64_t last_on_time = 0;                       // when it answered last, in seconds since 1970; 0: never
};

// A plain file name: an id that comes from outside leads to no other directory.
bool kvn_scanner_id_valid(const char *id);

// For a scanner whose hardware address nobody knows: ten digits, not taken yet.
std::string kvn_scanner_cfg_new_id(const char *directory);
// For the scanner with this hardware address: the address itself, unless it names no file, or the definition
// under it has become another scanner's.
std::string kvn_scanner_cfg_id_for(const char *directory, const std::string &mac);

bool kvn_scanner_cfg_exist(const char *directory, const char *id);
// Its `id` is empty when there is no such scanner, or its file cannot be read.
kvn_scanner_cfg kvn_scanner_cfg_read_file(const char *directory, const char *id);
std::vector<kvn_scanner_cfg> kvn_scanner_cfg_read_all(const char *directory); // hidden ones too

enum kvn_scanner_cfg_result : int {
    SCANNER_CFG_OK = 0,
    SCANNER_CFG_NO_ID = 2, // none, or not a valid one
    SCANNER_CFG_NO_DIRECTORY = 3,
    SCANNER_CFG_NOT_WRITTEN = 5,
};
// Under its id. What else the file holds stays, and a file that cannot be read stays as it is.
int kvn_scanner_cfg_write_file(const kvn_scanner_cfg &scanner, const char *directory);

// The scanner through which images are scanned again, on this port of this machine. Hidden.
int kvn_scanner_cfg_create_virtual_rescan(const char *directory, int port);

inline constexpr char NO_SCANNER[] = "000000000000",
                      VIRTUAL_RESCAN[] = "000000000001"; // scans images again: nobody comes back to it
// The one that the user works with, from now on; and the last real one. NO_SCANNER before the first choice.
void kvn_scanner_cfg_choose(const std::string &id);
std::string kvn_scanner_cfg_get_chosen();
std::string kvn_scanner_cfg_get_last();

// What the scanner says of itself. Where it says nothing, the definition stays, and so does its address.
void kvn_scanner_cfg_take_info(kvn_scanner_cfg &scanner, const drx_scanner_info &info);
// Another hardware address is another scanner: what the old one has said of itself goes, so that nobody
// switches off or updates that one at its second address.
void kvn_scanner_cfg_set_mac(kvn_scanner_cfg &scanner, const std::string &mac);
void kvn_scanner_cfg_fprint(const kvn_scanner_cfg &scanner, FILE *file);

// The scanners that the quick selection offers, by their ids, in "scanner-list.kvn-cfg".
int kvn_scanner_cfg_save_quick_list(const char *directory, const std::vector<std::string> &ids);
std::vector<kvn_scanner_cfg> kvn_scanner_cfg_read_quick_list(const char *directory); // by their names
