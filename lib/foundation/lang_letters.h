#pragma once

#include <string_view>

// The English text of this question offers "Y/N", whatever its translation has made of that. Values may stand
// in it by now.
bool lang_offers_letters(std::string_view question);
