#pragma once

#include "imgmng/virtual_rescan.h"
#include "view/tool.h"

#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

// What is drawn on pages becomes part of their pictures.

// What the tools of a view ask for, of the page in this slot that they lie on.
virtual_rescan page_drawing_rescan(const tool_root &tools, int slot);

// The page is only turned, and what lies on it, too.
virtual_rescan page_drawing_turn(tool_root &tools, int slot, const page_turn &turn);

// The last change of the page is taken back, before which `before` lay on it. What lies there then: also what
// was drawn since. None: nobody knows where that lay. `info_file`: of the page as it still is.
std::optional<std::string> page_drawing_undo(tool_root &tools, const std::string &info_file,
                                             const std::string &before);

// As the first, for pages of a job that no window has to have open, one after the other, with all that lies
// on each. `settings`: of the scanner, by which papers are searched for; may be null. For threads. Empty: it
// is done; else what went wrong, for the user, and the other pages are as they were.
std::string page_drawing_apply(const std::string &capture_directory, const std::vector<int> &slots,
                               const std::shared_ptr<drx_par> &settings, const std::stop_token &stop,
                               const std::function<void(int percent)> &progress);
