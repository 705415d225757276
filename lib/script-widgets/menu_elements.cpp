#include "script-widgets/elements.h"

std::span<const kvn_script_element> scr_menu_elements() { return {}; }
