#pragma once

#include <optional>
#include <string>

// The notes that operators write at a page, in "<capture directory>/info/<image>.img-msg".

// All of them as plain text; nothing when the page has no such file.
std::optional<std::string> clv_usr_msg_read_history(const std::string &capture_path,
                                                    const std::string &image);
std::optional<std::string> clv_usr_msg_read_history_file(const std::string &path);
// As an XML element, empty when there are none.
std::string clv_usr_msg_read_history_xml(const std::string &capture_path, const std::string &image);
