#pragma once

#include "imgmng/img_store.h"

#include <memory>
#include <string>

struct zip;

// A package: the zip file in which a page travels from one job to another, with all that belongs to it.

struct img_package_part {
    const char *name; // in the package
    int typ;          // img_mng_put_typ
};
extern const img_package_part IMG_PACKAGE_PARTS[5];

class img_package
{
public:
    static std::unique_ptr<img_package> open(const std::string &file); // null: it is none
    bool has(const img_package_part &part) const;
    bool extract(const img_package_part &part, const std::string &to) const;
    ~img_package();
    img_package(const img_package &) = delete;
    img_package &operator=(const img_package &) = delete;

private:
    explicit img_package(zip *opened) : zip_(opened) {}
    zip *const zip_;
};

// Writes the page as it was scanned. 1: what was in that place is still there.
int img_package_write(const img_store &store, int slot, const std::string &file);
