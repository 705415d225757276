#pragma once

#include "config/kvn_cfg.h"
#include "foundation/clv_lex.h"

// The text form of a settings file.

// Adds the text's items to the handle. 0 or KVN_CFG_SYNTAX: the items before the fault stay, and one log
// line names it.
int kvn_cfg_read_text(kvn_cfg &cfg, std::shared_ptr<clv_lex_buf> text);

// Counts the groups and elements too. Throws as settings_key does when there is something to encipher.
std::string kvn_cfg_write_text(kvn_cfg &cfg);

// One item's value as its line shows it, and its type's word: for listings. An enciphered text is left out
// when the settings key cannot be read.
std::string kvn_cfg_get_val_str(const kvn_cfg_item &item);
const char *kvn_cfg_get_typ_str(const kvn_cfg_item &item);
// The words of a text for an item's access and storage class; empty: none.
const char *kvn_cfg_get_access_str(const kvn_cfg_item &item);
const char *kvn_cfg_get_class_str(const kvn_cfg_item &item);
