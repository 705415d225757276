#include "foundation/checksum.h"

#include "foundation/meta.h"

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <memory>
#include <openssl/evp.h>

namespace
{

class digest
{
public:
    explicit digest(const EVP_MD *algorithm) { EVP_DigestInit_ex(context_.get(), algorithm, nullptr); }
    void add(const void *data, size_t size) { EVP_DigestUpdate(context_.get(), data, size); }
    std::string hex()
    {
        unsigned char bytes[EVP_MAX_MD_SIZE];
        unsigned size = 0;
        EVP_DigestFinal_ex(context_.get(), bytes, &size);
        std::string text;
        for (unsigned char byte : std::basic_string_view(bytes, size))
            for (int digit : {byte >> 4, byte & 15})
                text += "0123456789abcdef"[digit];
        return text;
    }

private:
    std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX *)> context_{EVP_MD_CTX_new(), EVP_MD_CTX_free};
};

std::string of_file(const char *caller, const char *path, const EVP_MD *algorithm)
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

std::string of_text(const char *text, int number, const EVP_MD *algorithm)
{
    std::string what = text ? text : pdfassemble_date(time(nullptr));
    if (!text && number != 0)
        what += std::to_string(number);
    digest sum(algorithm);
    sum.add(what.data(), what.size());
    return sum.hex();
}

} // namespace

std::string clv_md5sum(const char *path) { return of_file("clv_md5sum", path, EVP_md5()); }
std::string clv_sha256sum(const char *path) { return of_file("clv_sha256sum", path, EVP_sha256()); }
std::string clv_sha512sum(const char *path) { return of_file("clv_sha512sum", path, EVP_sha512()); }

std::string pdfassemble_calc_md5sum(const char *text, int number) { return of_text(text, number, EVP_md5()); }
std::string pdfassemble_calc_sha256sum(const char *text, int number)
{
    return of_text(text, number, EVP_sha256());
}
std::string pdfassemble_calc_sha512sum(const char *text, int number)
{
    return of_text(text, number, EVP_sha512());
}
