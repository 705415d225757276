#include "foundation/checksum.h"

#include "foundation/meta.h"

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <gnutls/crypto.h>
#include <memory>

namespace
{

// GnuTLS is loaded with every program, for PDF documents. GLib needs four times as long for SHA-256.
class digest
{
public:
    explicit digest(gnutls_digest_algorithm_t algorithm) : bytes_(gnutls_hash_get_len(algorithm), 0)
    {
        gnutls_hash_init(&hash_, algorithm);
    }
    ~digest() { gnutls_hash_deinit(hash_, nullptr); }
    digest(const digest &) = delete;
    digest &operator=(const digest &) = delete;

    void add(const void *data, size_t size) { gnutls_hash(hash_, data, size); }
    std::string hex()
    {
        gnutls_hash_output(hash_, bytes_.data());
        std::string text;
        for (unsigned char byte : bytes_)
            for (int digit : {byte >> 4, byte & 15})
                text += "0123456789abcdef"[digit];
        return text;
    }

private:
    gnutls_hash_hd_t hash_ = nullptr;
    std::string bytes_;
};

std::string of_file(const char *caller, const char *path, gnutls_digest_algorithm_t algorithm)
{
    auto complain = [&](const char *what) {
        printf("%s: ERROR %s >%s< >%s<\n", caller, what, path ? path : "", strerror(errno));
        fflush(stdout);
        return std::string();
    };
    std::unique_ptr<FILE, int (*)(FILE *)> file(path ? fopen(path, "rbe") : nullptr, fclose);
    if (!file)
        return complain("Open");
    digest sum(algorithm);
    constexpr size_t BLOCK = 1 << 18;
    auto block = std::make_unique<char[]>(BLOCK);
    while (size_t size = fread(block.get(), 1, BLOCK, file.get()))
        sum.add(block.get(), size);
    return ferror(file.get()) ? complain("Read") : sum.hex();
}

std::string of_text(const char *text, int number, gnutls_digest_algorithm_t algorithm)
{
    std::string what = text ? text : pdfassemble_date(time(nullptr));
    if (!text && number != 0)
        what += std::to_string(number);
    digest sum(algorithm);
    sum.add(what.data(), what.size());
    return sum.hex();
}

} // namespace

std::string clv_md5sum(const char *path) { return of_file("clv_md5sum", path, GNUTLS_DIG_MD5); }
std::string clv_sha256sum(const char *path) { return of_file("clv_sha256sum", path, GNUTLS_DIG_SHA256); }
std::string clv_sha512sum(const char *path) { return of_file("clv_sha512sum", path, GNUTLS_DIG_SHA512); }

std::string pdfassemble_calc_md5sum(const char *text, int number)
{
    return of_text(text, number, GNUTLS_DIG_MD5);
}
std::string pdfassemble_calc_sha256sum(const char *text, int number)
{
    return of_text(text, number, GNUTLS_DIG_SHA256);
}
std::string pdfassemble_calc_sha512sum(const char *text, int number)
{
    return of_text(text, number, GNUTLS_DIG_SHA512);
}
