#pragma once

#include <cstdio>
#include <functional>
#include <string>
#include <string_view>

inline const std::string JPEG_START = "\xff\xd8";
// Follows the start of a file whose pixels are red, green and blue as they are, not YCbCr.
inline const std::string JPEG_RGB_MARK("\xff\xee\0\x0e"
                                       "Adobe\0\x64\0\0\0\0\0",
                                       16);

// Hands on the data of a JPEG picture, block by block, from where the file stands up to the picture's own end
// mark: telephones write films and further pictures behind it. False: it breaks off, or a part of the file
// was lost or written over. Nothing is decoded unless it looks like that: a wrong bit stays unnoticed.
bool jpeg_read_picture(FILE *file, const std::function<void(std::string_view block)> &take);
bool jpeg_data_is_whole(const std::string &data); // the same
