#pragma once

#include <string>
#include <string_view>

// The hash under which a user's password is stored, each with a salt of its own: what this system recommends.
std::string password_hash(const std::string &password);
// Also for a hash of the traditional kind, as older lists have them.
bool password_fits(const std::string &password, const std::string &hash);

// The traditional hash: 13 characters, of which the first two are the salt's. To check a password, hash it
// with the stored hash as the salt. Only the first 8 characters of a password count.
std::string kvn_crypt(std::string_view password, std::string_view salt);
