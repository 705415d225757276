/*
 * Fills a list with the built-in variables that names, scripts and meta data can use. A local
 * table holds one short row for each variable, and entry_of() expands a row into a full list
 * entry, deriving whatever the row leaves out. The table is built anew on each call, because its
 * help texts are looked up through the language functions and some defaults come from the host and
 * the clock. The byte order mark goes in last, as an entry of another type that is adjusted by
 * hand.
 */
#include "config/kvn_version.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/meta_data.h"
#include "naming/clv_index_list.h"
#include "naming/name_predefined.h"

#include <ctime>

namespace
{

// Where groups of variables are offered.
constexpr unsigned FULL_PATH = 0x219a18, FILE_NAME = 0x21d210, EXTENSION = 0x21da12;
// Each of these is its counterpart from the line above with 0x60 added: 0x219a18 becomes 0x219a78,
// 0x21d210 becomes 0x21d270 and 0x21da12 becomes 0x21da72. A change to one of a pair usually has
// to be weighed for the other.
constexpr unsigned MPAGE_FULL_PATH = 0x219a78, MPAGE_FILE_NAME = 0x21d270, MPAGE_EXTENSION = 0x21da72;
// OF_PAGE is EXTENSION plus 0x40000000, and OF_JOB is OF_PAGE plus 0x8. META_DATA and GLOBAL
// differ only in 0x40000. The rows share these values beyond what the names suggest: image_size
// and preview_width, for instance, use EXTENSION, so changing it affects them too.
constexpr unsigned OF_JOB = 0x4021da1a, OF_PAGE = 0x4021da12, META_DATA = 0x4065ffff, GLOBAL = 0x4061ffff;

// Whether the job's own script declares the variable.
enum declaration { NEVER, WHEN_USED, ALWAYS };

// A row of the table, filled by position. Members left out at the end take the defaults given
// here, so a plain variable needs only its name, its places and its help. To reach a later member
// a row has to spell out the ones before it: job_create_user passes nullptr, INDEX_STRING and ""
// merely to get to WHEN_USED. A new member therefore belongs at the end, or the values of existing
// rows shift. The texts are bare pointers and must outlive the row.
struct builtin_index {
    const char *var;
    // Unsigned, because the value of xpacket_begin, 0x80000000, is one more than the largest
    // 32-bit int.
    unsigned wise;
    const char *help;
    // Null and "" are different: null asks for a derived default, while "" is taken as it is, so
    // that job_id starts out empty instead of as "job-id".
    const char *def = nullptr; // null: the name with dashes
    int data_typ = INDEX_STRING;
    const char *prompt = "";
    // Rows that say nothing get NEVER, which entry_of() turns into a predeclared variable. A
    // variable that the job's script has to declare must say so in its row.
    declaration declared = NEVER;
};

// Expands a row into a list entry. The result is marked INDEX_BUILTIN whatever the row holds, so
// an entry of another type has to be changed afterwards, as is done for the byte order mark.
clv_index_entry entry_of(const builtin_index &row)
{
    clv_index_entry entry;
    // All three start out as the variable's name; the default is then replaced or rewritten below,
    // while `func` and `var` keep the underscores.
    entry.func = entry.var = entry.def = row.var;
    // A default from the row is used unchanged: tiff_compr keeps its underscore because its row
    // says "tiff_compr". Without one the name is rewritten, so image_full_path gets
    // "image-full-path". The replacement must stay in the else branch, or it would also alter
    // given defaults such as a login name with an underscore.
    if (row.def)
        entry.def = row.def;
    else
        clv_str_replace_char(entry.def, '_', '-');
    entry.prompt = row.prompt;
    entry.help = row.help;
    entry.wise = row.wise;
    entry.index_typ = INDEX_BUILTIN;
    // Independent of the type above: md5sum and sha256sum are built in like the rest, but have the
    // data type INDEX_STRING_FUNCTION.
    entry.data_typ = row.data_typ;
    // Two flags carry the three cases. ALWAYS sets only `declare`, as for xmp_author; NEVER sets
    // only `predeclared`, as for job_name; WHEN_USED leaves both false, as for job_create_user.
    // The two are never true together, and an entry with neither is one whose declaration depends
    // on its use.
    entry.declare = row.declared == ALWAYS;
    entry.predeclared = row.declared == NEVER;
    return entry;
}

} // namespace

// Appends to what the list already holds and does not clear it first. Calling it again passes the
// same variables once more, with the time and the uuid of the later call.
void clv_index_get_builtin_list(clv_index_list &list)
{
    // Asked once, so that the rows about users agree: current_user, finalize_user, login_name and
    // capture_user share one login name, and their kvn_ counterparts share the other.
    // job_create_user takes neither and falls back to "job-create-user".
    const name_host host = name_get_host();
    // The clock is read once, so job_create_time, scan_time and the uuid below rest on the same
    // second. The number is padded with zeros to at least ten digits: 1700000000 stays as it is, 5
    // would become 0000000005. The cast makes the argument fit %lld whatever type time_t has.
    const std::string created = clv_strdup_printf("%010lld", static_cast<long long>(time(nullptr)));
    // The two zeros in front bring a time of ten digits to twelve characters. The uuid is made
    // here once and serves as the default of xmp_uuid.
    const std::string uuid = meta_data_gen_uuid(("00" + created).c_str());
    // The rows only borrow their texts. Those from `host`, `created` and `uuid` point into the
    // locals above, which must therefore be declared before the table and stay unchanged until the
    // loop below has finished. For the same reason the table must not become static: after the
    // first call those pointers would dangle, and the times and translated texts would be frozen.
    // The order of the rows is the order in which they are appended. A row with "" or "0" as its
    // default states it on purpose, since leaving it out would give the name with dashes.
    const builtin_index rows[] = {
        {"job_name", META_DATA, lang_get_string("index", "Variable: job_name"), nullptr, INDEX_STRING,
         lang_get_string("index", "Job name")},
        {"job_id", 0x4041ffff, lang_get_string("index", "Variable: job_id"), ""},
        {"job_info_short", OF_JOB, lang_get_string("index", "Variable: job_info_short")},
        {"images", OF_JOB, lang_get_string("index", "Variable: images"), "0", INDEX_INT},
        {"workstation_id", OF_JOB, lang_get_string("index", "Variable: workstation_id")},
        {"job_create_time", 0x42219a18, lang_get_string("index", "Variable: job_create_time"),
         created.c_str(), INDEX_INT},
        {"job_create_user", OF_JOB, lang_get_string("index", "Variable: job_create_user"), nullptr,
         INDEX_STRING, "", WHEN_USED},
        {"current_user", 0x40219c75, lang_get_string("index", "Variable: current_user"),
         host.login_name.c_str()},
        {"finalize_user", 0x40219070, lang_get_string("index", "Variable: finalize_user"),
         host.login_name.c_str()},
        {"finalize_path", 0x40219e7d, lang_get_string("index", "Variable: finalize_path")},
        {"image_path", 0x40219e7c, lang_get_string("index", "Variable: image_path")},
        {"image_ext_org", EXTENSION, lang_get_string("index", "Variable: image_ext_org")},
        {"image_full_path", FULL_PATH, lang_get_string("index", "Variable: image_full_path")},
        {"image_name", FILE_NAME, lang_get_string("index", "Variable: image_name")},
        {"image_ext", EXTENSION, lang_get_string("index", "Variable: image_ext")},
        {"preview_full_path", FULL_PATH, lang_get_string("index", "Variable: preview_full_path")},
        {"preview_name", FILE_NAME, lang_get_string("index", "Variable: preview_name")},
        {"preview_ext", EXTENSION, lang_get_string("index", "Variable: preview_ext")},
        {"pdfassemble_full_path", MPAGE_FULL_PATH,
         lang_get_string("index", "Variable: pdfassemble_full_path")},
        {"pdfassemble_name", MPAGE_FILE_NAME, lang_get_string("index", "Variable: pdfassemble_name")},
        {"pdfassemble_ext", MPAGE_EXTENSION, lang_get_string("index", "Variable: pdfassemble_ext")},
        {"tiffassemble_full_path", MPAGE_FULL_PATH,
         lang_get_string("index", "Variable: tiffassemble_full_path")},
        {"tiffassemble_name", MPAGE_FILE_NAME, lang_get_string("index", "Variable: tiffassemble_name")},
        {"tiffassemble_ext", MPAGE_EXTENSION, lang_get_string("index", "Variable: tiffassemble_ext")},
        {"pdf_full_path", FULL_PATH, lang_get_string("index", "Variable: pdf_full_path")},
        {"pdf_name", FILE_NAME, lang_get_string("index", "Variable: pdf_name")},
        {"pdf_ext", EXTENSION, lang_get_string("index", "Variable: pdf_ext")},
        {"tif_full_path", FULL_PATH, lang_get_string("index", "Variable: tif_full_path")},
        {"tif_name", FILE_NAME, lang_get_string("index", "Variable: tif_name")},
        {"tif_ext", EXTENSION, lang_get_string("index", "Variable: tif_ext")},
        {"tesseract_full_path", FULL_PATH, lang_get_string("index", "Variable: tesseract_full_path")},
        {"tesseract_name", FILE_NAME, lang_get_string("index", "Variable: tesseract_name")},
        {"tesseract_ext", EXTENSION, lang_get_string("index", "Variable: tesseract_ext")},
        {"tesseract_mpage_full_path", MPAGE_FULL_PATH,
         lang_get_string("index", "Variable: tesseract_mpage_full_path")},
        {"tesseract_mpage_name", MPAGE_FILE_NAME, lang_get_string("index", "Variable: tesseract_mpage_name")},
        {"tesseract_mpage_ext", MPAGE_EXTENSION, lang_get_string("index", "Variable: tesseract_mpage_ext")},
        {"image_src", 0x40219a78, lang_get_string("index", "Variable: image_src")},
        {"preview_src", 0x40219a78, lang_get_string("index", "Variable: preview_src")},
        {"image_pos", OF_PAGE, lang_get_string("index", "Variable: image_pos"), "0", INDEX_INT},
        {"numbering_offset", OF_PAGE, lang_get_string("index", "Variable: numbering_offset"), "0", INDEX_INT},
        {"page_number", OF_PAGE, lang_get_string("index", "Variable: page_number"), "0", INDEX_INT},
        {"page_number_reverse", OF_PAGE, lang_get_string("index", "Variable: page_number_reverse"), "0",
         INDEX_INT},
        {"colormode", OF_PAGE, lang_get_string("index", "Variable: color_mode"), "colormode"},
        {"tiff_compr", OF_PAGE, lang_get_string("index", "Variable: tiff_compr"), "tiff_compr"},
        {"fileformat", OF_PAGE, lang_get_string("index", "Variable: file_format"), "fileformat"},
        {"docsize", OF_PAGE, lang_get_string("index", "Variable: docsize"), "docsize"},
        {"dpi", OF_PAGE, lang_get_string("index", "Variable: dpi"), "dpi"},
        {"set_pdf_compr", OF_PAGE, lang_get_string("index", "Variable: set_pdf_compr"), "pdf_compr"},
        {"sharpen", OF_PAGE, lang_get_string("index", "Variable: sharpen"), "sharpen"},
        {"gamma", OF_PAGE, lang_get_string("index", "Variable: gamma"), "gamma"},
        {"contrast", OF_PAGE, lang_get_string("index", "Variable: contrast"), "contrast"},
        {"brightness", OF_PAGE, lang_get_string("index", "Variable: brightness"), "brightness"},
        {"rotation", OF_PAGE, lang_get_string("index", "Variable: rotation"), "rotation"},
        {"login_name", OF_PAGE, lang_get_string("index", "Variable: login_name"), host.login_name.c_str()},
        {"kvn_login_name", OF_PAGE, lang_get_string("index", "Variable: kvn_login_name"),
         host.kvn_login_name.c_str()},
        {"capture_user", OF_PAGE, lang_get_string("index", "Variable: capture_user"),
         host.login_name.c_str()},
        {"scanner_device_name", OF_PAGE, lang_get_string("index", "Variable: scanner_device_name"),
         "Dravex Device-123456789012"},
        {"scanner_device_type", OF_PAGE, lang_get_string("index", "Variable: scanner_device_type"), "0",
         INDEX_INT},
        {"scanner_sub_device_type", OF_PAGE, lang_get_string("index", "Variable: scanner_sub_device_type"),
         "0", INDEX_INT},
        {"scanner_device_class", OF_PAGE, lang_get_string("index", "Variable: scanner_device_class"), "0",
         INDEX_INT},
        {"scanner_serial_nr", OF_PAGE, lang_get_string("index", "Variable: scanner_serial_nr"),
         "123456789012"},
        {"scanner_host_name", OF_PAGE, lang_get_string("index", "Variable: scanner_host_name")},
        {"scanner_address", OF_PAGE, lang_get_string("index", "Variable: scanner_address")},
        {"proxy", OF_PAGE, lang_get_string("index", "Variable: proxy"), "proxy"},
        {"local_host", OF_PAGE, lang_get_string("index", "Variable: local_host")},
        {"settings", 0x40219210, lang_get_string("index", "Variable: settings"), "settings"},
        {"scan_time", 0x42219a10, lang_get_string("index", "Variable: scan_time"), created.c_str(),
         INDEX_INT},
        {"masking_counter", OF_PAGE, lang_get_string("index", "Variable: masking_counter"), "0", INDEX_INT},
        {"masking_name", OF_PAGE, lang_get_string("index", "Variable: masking_name"), ""},
        {"continuous_counter", OF_PAGE, lang_get_string("index", "Variable: continuous_counter"), "0",
         INDEX_INT},
        {"pages_str", OF_PAGE, lang_get_string("index", "Variable: pages_str"), "both"},
        {"side", OF_PAGE, lang_get_string("index", "Variable: side"), "0", INDEX_INT},
        {"side_str", OF_PAGE, lang_get_string("index", "Variable: side_str"), "front"},
        {"image_size", EXTENSION, lang_get_string("index", "Variable: image_size"), "0", INDEX_INT},
        {"image_height", EXTENSION, lang_get_string("index", "Variable: image_height"), "0", INDEX_INT},
        {"image_width", EXTENSION, lang_get_string("index", "Variable: image_width"), "0", INDEX_INT},
        {"preview_size", EXTENSION, lang_get_string("index", "Variable: preview_size"), "0", INDEX_INT},
        {"preview_height", EXTENSION, lang_get_string("index", "Variable: preview_height"), "0", INDEX_INT},
        {"preview_width", EXTENSION, lang_get_string("index", "Variable: preview_width"), "0", INDEX_INT},
        {"user_name", 0x40219a12, lang_get_string("index", "Variable: user_name")},
        {"user_text", 0x40219010, lang_get_string("index", "Variable: user_text")},
        {"vendor_name", 0x40219010, lang_get_string("index", "Variable: vendor_name"),
         host.vendor_name.c_str()},
        {"file_id", 0x40219012, lang_get_string("index", "Variable: file_id")},
        {"meta_data_file", 0x219010, lang_get_string("index", "Variable: meta_data_file")},
        {"drx_xml", 0x219010, lang_get_string("index", "Variable: drx_xml"), "\n"},
        {"drx_xmp_name_space", 0x219010, lang_get_string("index", "Variable: drx_xmp_name_space"), "\n"},
        {"meta_data_string", 0x219010, lang_get_string("index", "Variable: meta_data_string"),
         "<NoMetaDataString></NoMetaDataString>", INDEX_STRING, "", ALWAYS},
        {"xmp_author", META_DATA, lang_get_string("index", "Variable: xmp_author"), "Dravex Technology",
         INDEX_STRING, lang_get_string("index", "Author"), ALWAYS},
        {"xmp_title", META_DATA, lang_get_string("index", "Variable: xmp_title"), "Scanned Image",
         INDEX_STRING, lang_get_string("index", "Title"), ALWAYS},
        {"xmp_description", META_DATA, lang_get_string("index", "Variable: xmp_description"),
         "Dravex Scanner Output", INDEX_STRING, lang_get_string("index", "Description"), ALWAYS},
        {"xmp_subject", META_DATA, lang_get_string("index", "Variable: xmp_subject"), "DRX Scanner Output",
         INDEX_STRING, lang_get_string("index", "Subject"), ALWAYS},
        {"xmp_rights", META_DATA, lang_get_string("index", "Variable: xmp_rights"),
         "This document is protected by copyright laws", INDEX_STRING, lang_get_string("index", "Rights"),
         ALWAYS},
        {"xmp_copyright", META_DATA, lang_get_string("index", "Variable: xmp_copyright"),
         "This document is protected by copyright laws", INDEX_STRING, lang_get_string("index", "Copyright"),
         ALWAYS},
        {"xmp_creator", META_DATA, lang_get_string("index", "Variable: xmp_creator"), "Korvane", INDEX_STRING,
         lang_get_string("index", "Creator"), ALWAYS},
        {"xmp_keywords", META_DATA, lang_get_string("index", "Variable: xmp_keywords"), "DRX, Scan, Image",
         INDEX_STRING, lang_get_string("index", "Keywords"), ALWAYS},
        {"xmp_webstatement", META_DATA, lang_get_string("index", "Variable: xmp_webstatement"), "",
         INDEX_STRING, lang_get_string("index", "Webstatement"), ALWAYS},
        {"xmp_marker", 0x200000, lang_get_string("index", "Variable: xmp_marker"), "False", INDEX_STRING,
         lang_get_string("index", "Marker"), ALWAYS},
        {"xmp_uuid", 0x219070, lang_get_string("index", "Variable: xmp_uuid"), uuid.c_str(), INDEX_STRING,
         lang_get_string("index", "Universally Unique Identifier"), ALWAYS},
        {"md5sum", 0x219070, lang_get_string("index", "Function: md5sum"), "d41d8cd98f00b204e9800998ecf8427e",
         INDEX_STRING_FUNCTION, lang_get_string("index", "Md5sum string")},
        {"sha256sum", 0x219070, lang_get_string("index", "Function: sha256sum"),
         "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855", INDEX_STRING_FUNCTION,
         lang_get_string("index", "Sha256 string")},
        {"xmp_create_date", GLOBAL, lang_get_string("index", "Variable: xmp_create_date"),
         "1970-01-01T00:00:00Z", INDEX_STRING, lang_get_string("index", "Xmp create date"), ALWAYS},
        {"tifftag_create_date", GLOBAL, lang_get_string("index", "Variable: tifftag_create_date"),
         "1970:01:01 00:00:00", INDEX_STRING, lang_get_string("index", "Tifftag create date")},
        {"tifftag_artist", META_DATA, lang_get_string("index", "Variable: tifftag_artist"), "", INDEX_STRING,
         lang_get_string("index", "Artist"), ALWAYS},
        {"tifftag_documentname", META_DATA, lang_get_string("index", "Variable: tifftag_documentname"), "",
         INDEX_STRING, lang_get_string("index", "Documentname"), ALWAYS},
        {"tifftag_copyright", META_DATA, lang_get_string("index", "Variable: tifftag_copyright"), "",
         INDEX_STRING, lang_get_string("index", "Copyright"), ALWAYS},
        {"tifftag_image_description", META_DATA,
         lang_get_string("index", "Variable: tifftag_image_description"), "", INDEX_STRING,
         lang_get_string("index", "Image Description"), ALWAYS},
        {"firmware_version", 0x40219010, lang_get_string("index", "Variable: firmware_version"), nullptr,
         INDEX_STRING, lang_get_string("index", "Firmware version")},
        {"kvn_version", 0x40219010, lang_get_string("index", "Variable: kvn_version"), KVN_VERSION,
         INDEX_STRING, lang_get_string("index", "KVN version")},
        {"application", 0x40219070, lang_get_string("index", "Variable: application")},
        {"kvn_current_user", 0x40219070, lang_get_string("index", "Variable: kvn_current_user"),
         host.kvn_login_name.c_str()},
        {"kvn_finalize_user", 0x40219070, lang_get_string("index", "Variable: kvn_finalize_user"),
         host.kvn_login_name.c_str()},
        {"kvn_job_create_user", OF_JOB, lang_get_string("index", "Variable: kvn_job_create_user"), nullptr,
         INDEX_STRING, "", WHEN_USED},
        {"kvn_capture_user", 0x40219070, lang_get_string("index", "Variable: kvn_capture_user"),
         host.kvn_login_name.c_str(), INDEX_STRING, "", WHEN_USED},
        {"operating_system", OF_JOB, lang_get_string("index", "Variable: operating_system")},
        {"usr_msg_history", 0x219a10, lang_get_string("index", "Variable: usr_msg_history"),
         "no-img-msg-available"},
        {"xml_usr_msg_history", 0x219a10, lang_get_string("index", "Variable: xml_usr_msg_history"),
         "no-img-msg-available"},
        {"global_company", GLOBAL, lang_get_string("index", "Variable: global_company"), "", INDEX_STRING,
         lang_get_string("index", "Company")},
        {"global_first_name", GLOBAL, lang_get_string("index", "Variable: global_first_name"), "",
         INDEX_STRING, lang_get_string("index", "First Name")},
        {"global_last_name", GLOBAL, lang_get_string("index", "Variable: global_last_name"), "", INDEX_STRING,
         lang_get_string("index", "Last Name")},
        {"global_state", GLOBAL, lang_get_string("index", "Variable: global_state"), "", INDEX_STRING,
         lang_get_string("index", "State")},
        {"global_city", GLOBAL, lang_get_string("index", "Variable: global_city"), "", INDEX_STRING,
         lang_get_string("index", "City")},
        {"global_postal_code", GLOBAL, lang_get_string("index", "Variable: global_postal_code"), "",
         INDEX_STRING, lang_get_string("index", "Postal Code")},
        {"global_street_address", GLOBAL, lang_get_string("index", "Variable: global_street_address"), "",
         INDEX_STRING, lang_get_string("index", "Street Address")},
        {"global_email_address", GLOBAL, lang_get_string("index", "Variable: global_email_address"), "",
         INDEX_STRING, lang_get_string("index", "E-Mail Address")},
        {"global_province", GLOBAL, lang_get_string("index", "Variable: global_province"), "", INDEX_STRING,
         lang_get_string("index", "Province")},
        {"global_scan_station_id", GLOBAL, lang_get_string("index", "Variable: global_scan_station_id"), "",
         INDEX_STRING, lang_get_string("index", "Scan Station ID")},
        {"global_scan_station_number", GLOBAL,
         lang_get_string("index", "Variable: global_scan_station_number"), "0", INDEX_INT,
         lang_get_string("index", "Scan Station Number")},
    };
    // Runs while the locals behind the borrowed texts are still alive; entry_of() builds a
    // separate entry for each row.
    for (const builtin_index &row : rows)
        clv_index_list_append(list, entry_of(row));

    // Kept out of the table because two members differ from what entry_of() produces. Its default
    // is the three bytes EF BB BF, the byte order mark in UTF-8, written as escapes because the
    // character is invisible in an editor. It is given explicitly; otherwise the default would be
    // "xpacket-begin".
    clv_index_entry byte_order_mark =
        entry_of({"xpacket_begin", 0x80000000, "xpacket_begin", "\xEF\xBB\xBF"});
    // The row leaves the prompt at its default, "". Here it gets the help text, which is the plain
    // name "xpacket_begin" and, unlike the help of the table's rows, is not translated.
    byte_order_mark.prompt = byte_order_mark.help;
    // Replaces the INDEX_BUILTIN that entry_of() has set, so code that selects entries by that
    // type passes over this one. The other members stay as derived, `predeclared` among them.
    byte_order_mark.index_typ = INDEX_NONE;
    // Comes after both changes, so that the list is given the finished entry.
    clv_index_list_append(list, byte_order_mark);
}
