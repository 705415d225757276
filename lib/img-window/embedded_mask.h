#pragma once

#include <stop_token>

// The tools on the current page, for users' scripts. As embedded_img_mng.h has it: from any thread, and 1
// without an image manager or a page.

int MaskSave(const char *name, const std::stop_token &stop = {});
int MaskRestore(const char *name, int replace,
                const std::stop_token &stop = {}); // 0: they join what is there
int MaskClear(const std::stop_token &stop = {});

// One of them, in pixels of the page. Sides below 1 become 4. `color`: "#rrggbb".
int MaskRectangle(const char *name, int x, int y, int width, int height, const std::stop_token &stop = {});
int MaskFillRectangle(const char *name, int x, int y, int width, int height, const char *color,
                      const std::stop_token &stop = {});
int MaskFillBorder(const char *name, int x, int y, int width, int height, const char *color,
                   const std::stop_token &stop = {});
