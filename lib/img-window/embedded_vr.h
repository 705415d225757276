#pragma once

#include <stop_token>
#include <string>

// Other versions of the current page, for users' scripts. As embedded_img_mng.h has it: from any thread, and
// 1 or no text without an image manager.

// A picture that the script makes itself becomes the page's new version:
//
//     VrBegin, VrGetSrcImageFile, VrGetDstImageFile, the script writes that file, VrCommit or VrAbort
//
// It may be of any kind that can be imported. 1: not done; then the page is as it was, and the script can
// write the file once more. What a script leaves open ends with it.
int VrBegin(const std::stop_token &stop = {}); // 1: another one is open, or there is no page
std::string VrGetSrcImageFile(const std::stop_token &stop = {});
std::string VrGetDstImageFile(const std::stop_token &stop = {}); // empty: none is open
int VrCommit(const std::stop_token &stop = {});
int VrAbort(const std::stop_token &stop = {});

int VrConfirm(const std::stop_token &stop = {}); // does what the tools on the page ask for
int VrUndo(const std::stop_token &stop = {});    // back to the version before
int VrUndoAll(const std::stop_token &stop = {}); // back to the page as it was scanned
