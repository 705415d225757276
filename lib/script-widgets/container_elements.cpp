#include "script-widgets/elements.h"

std::span<const kvn_script_element> scr_container_elements() { return {}; }
