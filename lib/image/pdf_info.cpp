/*
 * Finds the metadata stream of a PDF document, and works out what to append to the file so that
 * its information dictionary says something else. pdf_info_update() makes a new version of the
 * dictionary under its old object number; table_of() finds the table of objects that is in force,
 * and new_table() writes a small one of the same form that points back to it. A reader follows the
 * last table first and so finds the new dictionary. The file itself is just read here; appending
 * is up to the caller.
 */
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

// The table that tells where the document's objects begin: a text, or a stream of numbers.
struct object_table {
    uint64_t place = 0; // 0: there is none
    bool is_text = false;
};
// Looks for the mark in the last 1024 bytes, or in the whole of a shorter file.
object_table table_of(const std::string &path, uint64_t size)
{
    constexpr std::string_view MARK = "startxref", TABLE = "xref";
    std::string text(std::min<uint64_t>(size, 1024), '\0');
    std::ifstream file(path, std::ios::binary);
    file.seekg(static_cast<std::streamoff>(size - text.size()));
    file.read(text.data(), static_cast<std::streamsize>(text.size()));
    // Earlier additions leave marks of their own, and the last one counts.
    const size_t mark = text.rfind(MARK);
    const uint64_t place = mark == text.npos ? 0 : strtoull(&text[mark + MARK.size()], nullptr, 10);
    text.resize(TABLE.size());
    file.seekg(static_cast<std::streamoff>(place));
    file.read(text.data(), static_cast<std::streamsize>(text.size()));
    // A seek or read that failed leaves `file` false, which gives 0, so that the caller declines.
    return {file ? place : 0, text == TABLE};
}

// One more table of that kind, which begins at `end` and tells that the object now lies at `place`; behind it
// the document ends.
std::string new_table(const object_table &old, QPDFObjectHandle trailer, int object, int generation,
                      uint64_t place, uint64_t end)
{
    // The copy keeps the document's own trailer as it is. In a file whose table is a stream, the
    // trailer is that stream's dictionary, so the entries that describe the old stream have to go.
    trailer = trailer.shallowCopy();
    for (const char *key : {"/XRefStm", "/Type", "/W", "/Index", "/Filter", "/DecodeParms", "/Length"})
        trailer.removeKey(key);
    trailer.replaceKey("/Prev", QPDFObjectHandle::newInteger(static_cast<long long>(old.place)));
    const std::string ending = clv_strdup_printf("\r\nstartxref\r\n%" PRIu64 "\r\n%%%%EOF\r\n", end);
    // The text form has one section with one row, of 20 bytes as the format demands.
    if (old.is_text)
        return clv_strdup_printf("xref\r\n%d 1\r\n%010" PRIu64 " %05d n\r\ntrailer\r\n%s", object, place,
                                 generation, trailer.unparse().c_str()) +
               ending;
    // As a stream, the table is itself an object and takes the first free number. With a /Size of
    // 40 it becomes object 40, /Size grows to 41, and for object 7 /Index is [7 1 40 1].
    const int own = trailer.getKey("/Size").getIntValueAsInt();
    std::string rows;
    // Writes the high byte first: 300 in two bytes gives 01 2C.
    const auto add = [&rows](int bytes, uint64_t number) {
        while (bytes-- > 0)
            rows += static_cast<char>(number >> 8 * bytes);
    };
    // Two rows of 1 + 8 + 2 bytes, as /W says, in the order of /Index: the changed object, then
    // the table itself.
    for (const uint64_t at : {place, end}) {
        add(1, 1); // an object that lies in the file by itself
        add(8, at);
        add(2, at == place ? static_cast<unsigned>(generation) : 0);
    }
    trailer.replaceKey("/Size", QPDFObjectHandle::newInteger(own + 1));
    trailer.replaceKey("/Type", QPDFObjectHandle::newName("/XRef"));
    trailer.replaceKey("/W", QPDFObjectHandle::parse("[1 8 2]"));
    trailer.replaceKey("/Index", QPDFObjectHandle::parse(clv_strdup_printf("[%d 1 %d 1]", object, own)));
    trailer.replaceKey("/Length", QPDFObjectHandle::newInteger(static_cast<long long>(rows.size())));
    return clv_strdup_printf("%d 0 obj\r\n%s\r\nstream\r\n", own, trailer.unparse().c_str()) + rows +
           "\r\nendstream\r\nendobj" + ending;
}

} // namespace

pdf_metadata pdf_metadata_of(const std::string &path)
try {
    QPDF pdf;
    pdf.setSuppressWarnings(true);
    pdf.processFile(path.c_str());
    QPDFObjectHandle stream = pdf.getRoot().getKey("/Metadata");
    // A document without metadata has a null object here; asking that for stream data throws, and
    // the result is of size 0.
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
        // A null as value takes the entry out of the dictionary.
        const std::string value = meta_data_valid_text(text);
        info.replaceKey('/' + name, value.empty() ? QPDFObjectHandle::newNull()
                                                  : QPDFObjectHandle::newUnicodeString(value));
    }
    const std::string content = info.unparse();
    // Compared before the checks below, so that a document that needs no change gives an empty
    // text even if it could not be changed.
    if (content == known.unparseResolved())
        return "";

    const uint64_t size = std::filesystem::file_size(path);
    const object_table table = table_of(path, size);
    // A dictionary without an object number cannot be replaced by a later object, the strings of
    // an encrypted file would have to be encrypted, and after a warning the table in the file may
    // not be what libqpdf worked with.
    if (table.place == 0 || !known.isIndirect() || pdf.isEncrypted() || pdf.anyWarnings())
        return {};
    const int number = known.getObjectID(), generation = known.getGeneration();
    const std::string before = "\r\n", object = clv_strdup_printf("%d %d obj\r\n%s\r\nendobj\r\n", number,
                                                                  generation, content.c_str());
    // The line break comes first, as the file may end without one. At a size of 5000 the object
    // lies at 5002; if it is 80 bytes long, the table begins at 5082.
    const uint64_t place = size + before.size();
    return before + object + new_table(table, trailer, number, generation, place, place + object.size());
} catch (const std::exception &) { // no document that anybody could read
    return {};
}
