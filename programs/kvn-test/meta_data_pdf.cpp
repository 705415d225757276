/*
 * Keeps named sets of texts for the XMP metadata of PDF documents and turns a set into index
 * functions that produce the XMP packet. The sets share a settings file, with a group under
 * "MetaDataPdf" for each name; saving and reading both go through read_sets and set_id and so
 * arrive at the same group. clv_meta_data_pdf_get_function needs no file: from a set it makes a
 * function for each text that the packet uses, and then the one whose body is the packet and calls
 * them.
 */
#include "meta_data_pdf.h"

#include "config/kvn_cfg_whole.h"
#include "foundation/clv_file.h"

namespace
{

// Place i belongs to text[i] of a set, so the order has to agree with the META_DATA_ numbers. The
// same word is the key in the file, the placeholder in the packet and a part of the function
// names; after renaming one, texts already stored under it are no longer found.
constexpr const char *KEYS[] = {"xmp_title",  "xmp_author",   "xmp_description", "xmp_subject",
                                "xmp_rights", "xmp_keywords", "xmp_marker",      "xmp_webstatement"};

// An index string, but for "@xmp_title@" and so on, where the texts of the set come. Programs change the
// packet in place: the blanks leave them room. A property that its schema does not have, such as a copyright
// in Dublin Core, would keep the document from being PDF/A.
constexpr char PACKET[] = "<?xpacket begin=\"\xEF\xBB\xBF\" id=\"W5M0MpCehiHzreSzNTczkc9d\"?>\n"
                          R"(<x:xmpmeta xmlns:x="adobe:ns:meta/" x:xmptk="DRX Metadata System">
<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
<rdf:Description rdf:about="" xmlns:dc="http://purl.org/dc/elements/1.1/">
<dc:format>application/pdf</dc:format>
<dc:title>
<rdf:Alt>
<rdf:li xml:lang="x-default">@xmp_title@</rdf:li>
</rdf:Alt>
</dc:title>
<dc:creator>
<rdf:Seq>
<rdf:li xml:lang="x-default">@xmp_author@</rdf:li>
</rdf:Seq>
</dc:creator>
<dc:description>
<rdf:Alt>
<rdf:li xml:lang="x-default">@xmp_description@</rdf:li>
</rdf:Alt>
</dc:description>
<dc:subject>
<rdf:Bag>
<rdf:li>@xmp_subject@</rdf:li>
</rdf:Bag>
</dc:subject>
<dc:rights>
<rdf:Alt>
<rdf:li xml:lang="x-default">@xmp_rights@</rdf:li>
</rdf:Alt>
</dc:rights>
</rdf:Description>
<rdf:Description rdf:about="" xmlns:pdf="http://ns.adobe.com/pdf/1.3/">
<pdf:Keywords>@xmp_keywords@</pdf:Keywords>
<pdf:Producer>Korvane %:xml:s(kvn_version) %:xml:s(vendor_name)</pdf:Producer>
</rdf:Description>
<rdf:Description rdf:about="" xmlns:xmp="http://ns.adobe.com/xap/1.0/">
<xmp:CreatorTool>%:xml:s(scanner_device_name)</xmp:CreatorTool>
<xmp:CreateDate>%s(xmp_create_date)</xmp:CreateDate>
<xmp:ModifyDate>%s(xmp_create_date)</xmp:ModifyDate>
</rdf:Description>
<rdf:Description rdf:about="" xmlns:xmpRights="http://ns.adobe.com/xap/1.0/rights/">
<xmpRights:Marked>False</xmpRights:Marked>
<xmpRights:WebStatement>http://@xmp_webstatement@</xmpRights:WebStatement>
</rdf:Description>
<rdf:Description rdf:about="" xmlns:xmpMM="http://ns.adobe.com/xap/1.0/mm/">
<xmpMM:DocumentID>uuid:%:xml:s(xmp_uuid)</xmpMM:DocumentID>
</rdf:Description>
<rdf:Description rdf:about="" xmlns:pdfaid="http://www.aiim.org/pdfa/ns/id/">
<pdfaid:part>1</pdfaid:part>
<pdfaid:conformance>B</pdfaid:conformance>
</rdf:Description>
</rdf:RDF>
</x:xmpmeta>
)";
// 21 lines of 100 blanks and a line end make 2121 bytes of room.
constexpr int PADDING_LINES = 21, PADDING_WIDTH = 100;

// Names of which trimming leaves nothing share the group "unknown". The title of a set named A is
// found under MetaDataPdf, A, xmp_title.
std::string set_id(const std::string &name, const char *key)
{
    std::string group = clv_index_trim_var(name);
    return kvn_cfg_build_name({"MetaDataPdf", group.empty() ? "unknown" : group, key});
}

// A missing file gives empty settings, so that the first save can create it and reading yields the
// defaults. A file that exists but cannot be read gives null; the callers then return 1, and
// saving does not write over it.
std::shared_ptr<kvn_cfg> read_sets(const std::string &path)
{
    if (!clv_exists(path.c_str()))
        return kvn_cfg_from_mem("");
    std::shared_ptr<kvn_cfg> cfg;
    return kvn_cfg_read_whole(path, cfg) == 0 ? cfg : nullptr;
}

clv_index_entry string_function(const std::string &function, const std::string &variable,
                                const std::string &body, int call_typ)
{
    clv_index_entry entry;
    entry.func = function;
    entry.var = variable;
    entry.body = body;
    entry.call_typ = call_typ;
    entry.index_typ = INDEX_USER;
    entry.data_typ = INDEX_STRING_FUNCTION;
    return entry;
}

} // namespace

// By default a text refers to the index variable named like its key, as in %s(xmp_title).
meta_data_pdf::meta_data_pdf()
{
    for (int i = 0; i < META_DATA_TEXTS; ++i)
        text[i] = "%s(" + std::string(KEYS[i]) + ")";
}

int clv_meta_data_pdf_save(const meta_data_pdf &set, const std::string &path)
{
    // The file is written back as a whole, so it is read first to keep the other sets in it. A set
    // saved under a name already in use replaces the texts of the old one.
    auto cfg = read_sets(path);
    if (!cfg)
        return 1;
    auto put = [&](const char *key, const std::string &text) {
        kvn_cfg_id_set_str(cfg->root, set_id(set.function, key), text.c_str());
    };
    put("__meta_data_pdf_function__", set.function);
    put("__meta_data_pdf_label__", set.label);
    for (int i = 0; i < META_DATA_TEXTS; ++i)
        if (i != META_DATA_MARKER) // no editor shows it
            put(KEYS[i], set.text[i]);
    return kvn_cfg_write_whole(*cfg, path);
}

int clv_meta_data_pdf_read(meta_data_pdf &set, const std::string &path, const std::string &name)
{
    auto cfg = read_sets(path);
    if (!cfg)
        return 1;
    // Happens only after the file was read, so on failure the caller's set is unchanged. It must
    // come before get, which passes the present text as the fallback: a key that the file lacks
    // keeps its default, such as %s(xmp_author).
    set = {};
    auto get = [&](const char *key, std::string &text) {
        text = kvn_cfg_id_get_str(cfg->root, set_id(name, key), text.c_str());
    };
    get("__meta_data_pdf_function__", set.function);
    get("__meta_data_pdf_label__", set.label);
    // Includes the marker, which saving leaves out; without a key in the file it keeps its
    // default.
    for (int i = 0; i < META_DATA_TEXTS; ++i)
        get(KEYS[i], set.text[i]);
    return 0;
}

// Adds to the list without clearing it, the functions for the texts first and the packet last.
void clv_meta_data_pdf_get_function(const meta_data_pdf &set, const std::string &name, clv_index_list &list)
{
    std::string packet = PACKET;
    for (int i = 0; i < META_DATA_TEXTS; ++i) {
        const std::string placeholder = '@' + std::string(KEYS[i]) + '@';
        const std::string function = name + "_func_" + KEYS[i];
        size_t at = packet.find(placeholder);
        // The packet has no placeholder for the marker, so no function is made for it.
        if (at == packet.npos)
            continue;
        clv_index_list_append(
            list, string_function(function, name + "_var_" + KEYS[i], set.text[i], INDEX_CALL_MSPRINTF));
        // With the name A, @xmp_title@ becomes %:xml:s(A_func_xmp_title()), a call of the function
        // just added.
        for (; at != packet.npos; at = packet.find(placeholder, at))
            packet.replace(at, placeholder.size(), "%:xml:s(" + function + "())");
    }
    // The blanks have to come before the closing line, since the packet ends there. The 'w' in
    // that line marks the packet as one that may be changed in place.
    for (int line = 0; line < PADDING_LINES; ++line)
        packet += std::string(PADDING_WIDTH, ' ') + '\n';
    packet += "<?xpacket end='w'?>\n";

    clv_index_entry entry =
        string_function("test_meta_data_function", "test_meta_data_variable", packet, INDEX_CALL_SPRINTF);
    entry.prompt = "Test Meta Data Prompt";
    entry.wise = INDEX_COMBO_PDF_META_DATA_SET;
    clv_index_list_append(list, std::move(entry));
}
