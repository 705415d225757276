#pragma once

#include <cstdio>
#include <functional>
#include <string_view>

// Hands on the data of a JPEG picture, block by block, from where the file stands up to the picture's own end
// mark: telephones write films and further pictures behind it. False: it breaks off.
bool jpeg_read_picture(FILE *file, const std::function<void(std::string_view block)> &take);
