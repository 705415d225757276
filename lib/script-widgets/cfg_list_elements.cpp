#include "script-widgets/elements.h"

std::span<const kvn_script_element> scr_cfg_list_elements() { return {}; }
