#include "script-widgets/elements.h"

std::span<const kvn_script_element> scr_img_elements() { return {}; }
