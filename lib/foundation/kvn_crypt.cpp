#include "foundation/kvn_crypt.h"

#include <crypt.h>
#include <memory>
#include <stdexcept>

std::string kvn_crypt(std::string_view password, std::string_view salt)
{
    constexpr std::string_view ALPHABET = "./0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    std::string own(salt.substr(0, 2));
    own.resize(2, own.empty() ? '.' : own[0]);

    // The system takes only salts of its alphabet; ours is whatever the settings hold. Any other character
    // stands for the six bits that the first crypt(3) made of it, so that old hashes still fit.
    std::string known = own;
    for (char &c : known) {
        int bits = static_cast<signed char>(c);
        bits -= bits > 'Z' ? 6 : 0;
        bits -= bits > '9' ? 7 : 0;
        c = ALPHABET[static_cast<size_t>(bits - '.') % ALPHABET.size()];
    }

    auto work = std::make_unique<crypt_data>();
    const char *hash =
        crypt_rn(std::string(password.substr(0, 8)).c_str(), known.c_str(), work.get(), sizeof *work);
    if (!hash)
        throw std::runtime_error("kvn_crypt: no password hash of the traditional kind on this system");
    return own + (hash + 2);
}

std::string password_hash(const std::string &password)
{
    auto work = std::make_unique<crypt_data>();
    char salt[CRYPT_GENSALT_OUTPUT_SIZE];
    const char *hash = crypt_gensalt_rn(nullptr, 0, nullptr, 0, salt, sizeof salt)
                           ? crypt_rn(password.c_str(), salt, work.get(), sizeof *work)
                           : nullptr;
    if (!hash)
        throw std::runtime_error("password_hash: this system hashes no passwords");
    return hash;
}

bool password_fits(const std::string &password, const std::string &hash)
{
    constexpr size_t TRADITIONAL = 13;
    if (hash.size() == TRADITIONAL)
        return kvn_crypt(password, hash) == hash;
    auto work = std::make_unique<crypt_data>();
    const char *typed = crypt_rn(password.c_str(), hash.c_str(), work.get(), sizeof *work);
    return typed && hash == typed;
}
