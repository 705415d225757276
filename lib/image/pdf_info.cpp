#include "image/pdf_info.h"

#ifndef POINTERHOLDER_TRANSITION
#define POINTERHOLDER_TRANSITION 4 // libqpdf hands out standard smart pointers only
#endif

#include "foundation/clv_str.h"
#include "foundation/meta_data.h"

#include <algorithm>
#include <cinttypes>
#include <filesystem>
#include <fstream>
#include <qpdf/Buffer.hh>
#include <qpdf/QPDF.hh>

namespace
{

// Where the table of the document's objects begins, of the kind that is a text. 0: there is none.
uint64_t table_of(const std::string &path, uint64_t size)
{
    constexpr std::string_view MARK = "startxref", TABLE = "xref";
    std::string text(std::min<uint64_t>(size, 1024), '\0');
    std::ifstream file(path, std::ios::binary);
    file.seekg(static_cast<std::streamoff>(size - text.size()));
    file.read(text.data(), static_cast<std::streamsize>(text.size()));
    const size_t mark = text.rfind(MARK);
    const uint64_t place = mark == text.npos ? 0 : strtoull(&text[mark + MARK.size()], nullptr, 10);
    text.resize(TABLE.size());
    file.seekg(static_cast<std::streamoff>(place));
    file.read(text.data(), static_cast<std::streamsize>(text.size()));
    return file && text == TABLE ? place : 0;
}

} // namespace

pdf_metadata pdf_metadata_of(const std::string &path)
try {
    QPDF pdf;
    pdf.setSuppressWarnings(true);
    pdf.processFile(path.c_str());
    QPDFObjectHandle stream = pdf.getRoot().getKey("/Metadata");
    return {stream.getParsedOffset(), stream.getRawStreamData()->getSize()};
} catch (const std::exception &) { // no document that anybody could read, or none with metadata
    return {};
}

std::optional<std::string> pdf_info_update(const std::string &path,
                                           const std::map<std::string, std::string> &entries)
try {
    if (entries.empty())
        return "";
    QPDF pdf;
    pdf.setSuppressWarnings(true);
    pdf.processFile(path.c_str());
    QPDFObjectHandle trailer = pdf.getTrailer(), known = trailer.getKey("/Info");
    if (known.isNull())
        return "";
    QPDFObjectHandle info = known.shallowCopy();
    for (const auto &[name, text] : entries) {
        const std::string value = meta_data_valid_text(text);
        info.replaceKey('/' + name, value.empty() ? QPDFObjectHandle::newNull()
                                                  : QPDFObjectHandle::newUnicodeString(value));
    }
    const std::string content = info.unparse();
    if (content == known.unparseResolved())
        return "";

    const uint64_t size = std::filesystem::file_size(path), table = table_of(path, size);
    if (table == 0 || !known.isIndirect() || pdf.isEncrypted() || pdf.anyWarnings())
        return {};
    trailer = trailer.shallowCopy();
    trailer.replaceKey("/Prev", QPDFObjectHandle::newInteger(static_cast<long long>(table)));
    trailer.removeKey("/XRefStm");
    const int number = known.getObjectID(), generation = known.getGeneration();
    const std::string object =
        clv_strdup_printf("%d %d obj\r\n%s\r\nendobj\r\n", number, generation, content.c_str());
    const std::string before = "\r\n";
    return before + object +
           clv_strdup_printf("xref\r\n%d 1\r\n%010" PRIu64 " %05d n\r\ntrailer\r\n%s\r\nstartxref\r\n%" PRIu64
                             "\r\n%%%%EOF\r\n",
                             number, size + before.size(), generation, trailer.unparse().c_str(),
                             size + before.size() + object.size());
} catch (const std::exception &) { // no document that anybody could read
    return {};
}
