#include "imgmng/img_package.h"

#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "imgmng/img_transaction.h"

#include <zip.h>

const img_package_part IMG_PACKAGE_PARTS[5] = {
    {"images/0001.kvn-info", PUT_INFO},
    {"images/0001.kvn-prev", PUT_PREVIEW},
    {"images/0001.kvn-img", PUT_IMAGE},
    {"images/0001.kvn-spez", PUT_SPECIAL},
    {"images/0001.kvn-vr", PUT_VIRTUAL_RESCAN_FILE},
};

std::unique_ptr<img_package> img_package::open(const std::string &file)
{
    int error = 0;
    zip *opened = zip_open(file.c_str(), ZIP_RDONLY, &error);
    if (!opened) {
        LogPrint(LOG_TIME, "img_package: ERROR %d open >%s<\n", error, file.c_str());
        return nullptr;
    }
    std::unique_ptr<img_package> package(new img_package(opened));
    if (package->has({"ImgZipFile", 0}))
        return package;
    LogPrint(LOG_TIME, "img_package: No magick file (ImgZipFile) found >%s<\n", file.c_str());
    return nullptr;
}

img_package::~img_package() { zip_discard(zip_); }

bool img_package::has(const img_package_part &part) const { return zip_name_locate(zip_, part.name, 0) >= 0; }

bool img_package::extract(const img_package_part &part, const std::string &to) const
{
    const std::unique_ptr<zip_file_t, int (*)(zip_file_t *)> from(zip_fopen(zip_, part.name, 0), zip_fclose);
    const std::unique_ptr<FILE, int (*)(FILE *)> file(fopen(to.c_str(), "we"), fclose);
    char block[65536];
    zip_int64_t count = -1;
    while (from && file && (count = zip_fread(from.get(), block, sizeof block)) > 0)
        if (fwrite(block, 1, static_cast<size_t>(count), file.get()) != static_cast<size_t>(count))
            break;
    if (count == 0 && fflush(file.get()) == 0) // the end, whose checksum was right
        return true;
    LogPrint(LOG_TIME, "img_package: ERROR extract %s\n", part.name);
    clv_unlink(to.c_str());
    return false;
}
