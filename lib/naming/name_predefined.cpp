/*
 * Fills a script's symbol table with the variables that scripts can count on, each with a starting
 * value. name_init_predefined() walks the table VARIABLES and takes each text from the host
 * description, from the row itself or, failing both, from the variable's own name. Three time
 * variables are then set to the present moment. The host description is passed in by the caller;
 * name_get_host is a replaceable source for one and by default asks the operating system.
 */
#include "naming/name_predefined.h"

#include "config/kvn_version.h"
#include "foundation/clv_str.h"
#include "foundation/os_info.h"
#include "naming/name_script.h"

#include <ctime>
#include <glib.h>

namespace
{

// One row of the table. The type of the second argument picks the constructor and with it the kind
// of variable: a text, a number, a bare type or a field of name_host. A literal 0 picks the
// number, since int matches exactly and a null pointer would need a conversion.
struct predefined {
    constexpr predefined(const char *its_name, const char *its_text = nullptr,
                         unsigned its_storage = NAME_TRANSIENT)
        : name(its_name), type(NAME_STRING), text(its_text), storage(its_storage)
    {
    }
    constexpr predefined(const char *its_name, int its_number, unsigned its_storage = NAME_TRANSIENT)
        : name(its_name), type(NAME_INT), number(its_number), storage(its_storage)
    {
    }
    // Leaves number, text and field at their defaults. With NAME_PTR the variable starts as a null
    // pointer value, whatever else the row holds.
    constexpr predefined(const char *its_name, name_type its_type) : name(its_name), type(its_type) {}
    // Only says which field to read, not what is in it, so the table can be constant while the
    // texts differ from host to host.
    constexpr predefined(const char *its_name, std::string name_host::*its_field)
        : name(its_name), type(NAME_STRING), field(its_field)
    {
    }

    const char *name;
    name_type type;
    int number = 0;
    // Null and "" are different: {"info_src"} starts as "info-src", whereas {"masking_name", ""}
    // starts empty.
    const char *text = nullptr; // null: made of the name
    // When set, it goes before text. An empty field then gives an empty variable and does not fall
    // back on the name.
    std::string name_host::*field = nullptr;
    // Handed to name_symtab_install() as it stands. Rows that name no storage get NAME_TRANSIENT.
    unsigned storage = NAME_TRANSIENT;
};

// Rows are installed from top to bottom. To add a variable, choose the second argument with care:
// leaving it out makes a string that shows its own name, and a number needs an explicit 0. A
// storage value can only follow a text or a number, because the other constructors take none.
constexpr predefined VARIABLES[] = {
    {"thumbnail_name", "thumbnail/image-name"},
    {"image_full_path"},
    {"image_ext", "image-extension"},
    {"image_name"},
    {"preview_full_path"},
    {"preview_ext", "preview-extension"},
    {"preview_name"},
    {"pdfassemble_full_path"},
    {"pdfassemble_name"},
    {"pdfassemble_ext"},
    {"tiffassemble_full_path"},
    {"tiffassemble_name"},
    {"tiffassemble_ext"},
    {"pdf_full_path"},
    {"pdf_name"},
    {"pdf_ext"},
    {"tif_full_path"},
    {"tif_name"},
    {"tif_ext"},
    {"__var_tesseract_check__", 0},
    {"__var_tesseract_patch_1_7__", "yes"},
    {"tesseract_full_path"},
    {"tesseract_name"},
    {"tesseract_ext"},
    {"tesseract_languages", "eng"},
    {"__var_tesseract_mpage_check__", 0},
    {"tesseract_mpage_full_path"},
    {"tesseract_mpage_name"},
    {"tesseract_mpage_ext"},
    {"tesseract_mpage_languages", "eng"},
    {"info_src"},
    {"custom_info_src"},
    {"image_src"},
    {"image_src_org"},
    {"image_src_scanned"},
    {"image_tmp"},
    {"info_tmp"},
    {"preview_src"},
    {"thumbnail_src"},
    {"date_string"},
    {"__var_trace_log_on__", 0},
    {"__var_trace_log_schema__", 1},
    {"__var_trace_log_entry_schema__", 0},
    {"cnt_scan_front", 0},
    {"cnt_deleted_front", 0},
    {"cnt_insert_deleted_front", 0},
    {"cnt_replace_scan_front", 0},
    {"cnt_scan_back", 0},
    {"cnt_deleted_back", 0},
    {"cnt_insert_deleted_back", 0},
    {"cnt_replace_scan_back", 0},
    {"cnt_placeholder", 0},
    {"cnt_deleted_placeholder", 0},
    {"cnt_insert_deleted_placeholder", 0},
    {"cnt_replace_placeholder", 0},
    {"cnt_image_imported", 0},
    {"__var_trace_log_prefix__"},
    {"__var_trace_log_entry_prefix__"},
    {"__var_trace_log_entry__"},
    {"__var_trace_log_entry_postfix__"},
    {"__var_trace_log_postfix__"},
    {"image_info_entry"},
    {"image_size_sum", 0},
    {"__var_text_path__", ""},
    {"__var_text_file__"},
    {"__var_text_entry__"},
    {"job_name"},
    {"job_files_path"},
    {"project"},
    {"image_ext_org", "image-extension-org"},
    {"image_pos", 0},
    {"numbering_offset", 1},
    {"__var_finalize_cmd_fp__", NAME_PTR},
    {"page_number", 0},
    {"page_number_reverse", 0},
    {"split_count", 0},
    {"split_page", 0},
    {"split_group", 0},
    {"user_name"},
    {"user_text"},
    {"vendor_name", &name_host::vendor_name},
    {"scan_time", 0},
    {"curr_time", 0},
    {"images", 0},
    {"images_processed", 0},
    {"workstation_id"},
    {"xmp_create_date"},
    {"tifftag_create_date", "1970:01:01 00:00:00Z"},
    {"meta_data_string", "<MetaDataString></MetaDataString>"},
    {"tag_data_string", "<MetaDataString></MetaDataString>"},
    {"scanner_id"},
    {"job_create_time", 0},
    {"finalize_time", 0},
    {"operator"},
    {"__finalize__", 0},
    {"finalize_flags", 0},
    {"magick_format", "jpeg"},
    {"image_path", "/image-path"},
    {"finalize_path", &name_host::finalize_path},
    {"capture_path", "/capture-path"},
    {"capture_path_tmp", "/capture-path-tmp"},
    {"job_id"},
    {"job_info_short"},
    {"__var_meta_data_set__"},
    {"__var_tag_data_set__"},
    {"dpi"},
    {"__var_trace_log_path__", ""},
    {"__var_external_programm__", ""},
    {"__var_trace_log_file__"},
    {"__var_trace_log_full_path__"},
    {"__var_pdfassemble__", ""},
    {"__var_pdfassemble_author__", "Dravex Technology"},
    {"__var_pdfassemble_title__", "Scanned Image"},
    {"__var_pdfassemble_subject__", "DRX Scanner Output"},
    {"__var_pdfassemble_rights__", "None"},
    {"__var_pdfassemble_keywords__", "DRX, Scan, Image"},
    {"__var_pdfassemble_webstatement__", ""},
    {"__var_pdfassemble_marker__", "Unknown"},
    {"__var_multi_page_name"},
    {"colormode", "color-mode"},
    {"tiff_compr"},
    {"set_pdf_compr", "pdf-compr"},
    {"fileformat", "file-format"},
    {"pages", 0},
    {"pages_str"},
    {"docsize"},
    {"contrast"},
    {"brightness"},
    {"rotation"},
    {"sharpen"},
    {"gamma"},
    {"settings"},
    {"login_name", &name_host::login_name},
    {"kvn_login_name", &name_host::kvn_login_name},
    {"capture_user"},
    {"kvn_capture_user", &name_host::login_name},
    {"scanner_host_name"},
    {"scanner_device_name", "Dravex Device"},
    {"scanner_serial_nr", "123456789012"},
    {"scanner_device_type", 1},
    {"device_type", 2},
    {"scanner_sub_device_type", 3},
    {"sub_device_type", 4},
    {"scanner_device_class", 5},
    {"device_class", 6},
    {"scanner_address"},
    {"firmware_version", "fimrware-version"},
    {"kvn_version", KVN_VERSION},
    {"proxy"},
    {"local_host"},
    {"image_par_set", 0},
    {"masking_counter", 0},
    {"masking_name", ""},
    {"continuous_counter", 0},
    {"side", 0},
    {"side_str", "front"},
    {"split_mode", 0},
    {"image_size", 0},
    {"image_width", 0},
    {"image_height", 0},
    {"preview_size", 0},
    {"preview_width", 0},
    {"preview_height", 0},
    {"file_id", "9999/9999"},
    {"__var_capture_tmp_dir__", "/capture-tmp-dir"},
    {"dravex_tmp_dir", &name_host::dravex_tmp_dir},
    {"dravex_dir", &name_host::dravex_dir},
    {"multi_page_status_file", "/capture-tmp-dir/multi-page-status-file"},
    {"meta_data_file", "/meta-data-file"},
    {"tag_data_file", "/tag-data-file"},
    {"drx_xmp_name_space", "\n"},
    {"drx_xml", "<drx_xml>\"No settings available\"</drx_xml>>"},
    {"application", "Korvane"},
    {"max_images", 1000000},
    {"portable_signer"},
    {"portable_signer_file"},
    {"portable_signer_passwd"},
    {"portable_signer_javaw_path"},
    {"portable_signer_par_file"},
    {"portable_signer_active", 0},
    {"jsign_pdf"},
    {"jsign_pdf_file"},
    {"jsign_pdf_passwd"},
    {"jsign_pdf_javaw_path"},
    {"jsign_pdf_par_file", "jsign-pdf-ppar-file"},
    {"jsign_pdf_active", 0},
    {"operating_system", &name_host::operating_system},
    {"current_user", &name_host::login_name},
    {"kvn_current_user", &name_host::kvn_login_name},
    {"finalize_user", &name_host::login_name},
    {"kvn_finalize_user", &name_host::kvn_login_name},
    {"__var_xmp_data_set_off__", 0},
    {"scan_count_start", 0},
    {"scan_count_front", 0},
    {"scan_count_back", 0},
    {"continuous_counter_start", 0},
    {"kvn_copy_exe", "kvn-copy"},
    {"vips_exe", "vips"},
    {"kvn_convert_exe", "kvn-convert"},
    {"image_magick_exe", "convert"},
    {"abbyy_finereader_exe", "c:/Program Files/ABBYY SDK/11/FineReader Engine/Bin/CommandLineInterface.exe"},
    {"tesseract_exe", &name_host::tesseract_exe},
    {"tesseract_tessdata", &name_host::tesseract_tessdata},
    {"exiftool_exe", &name_host::exiftool_exe},
    {"pdftk_exe", &name_host::pdftk_exe},
    {"xpacket_begin", "\xEF\xBB\xBF"},
    {"__vr_org_ext__", ".vr-org-ext"},
    {"__vr_recover__", 0},
    {"__vr_recover_options__", ".vr-recover-cmd"},
    {"__vr_tmp_path__", ".vr-tmp-path"},
    {"usr_msg_history", "no-message-available"},
    {"xml_usr_msg_history", "no-message-available"},
    {"exiftag_user_comment", "ExifTag User Comment"},
    {"info_main"},
    {"global_company", ""},
    {"global_first_name", ""},
    {"global_last_name", ""},
    {"global_state", ""},
    {"global_city", ""},
    {"global_postal_code", ""},
    {"global_street_address", ""},
    {"global_email_address", ""},
    {"global_province", ""},
    {"global_scan_station_id", ""},
    {"global_scan_station_number", 0},
    {"multi_page_start", 0, 0x190},
    {"barcode", "", 0x182},
    {"barcode_1", "", 0x182},
    {"barcode_2", "", 0x182},
    {"barcode_3", "", 0x182},
    {"barcode_4", "", 0x182},
    {"barcode_5", "", 0x182},
    {"barcode_6", "", 0x182},
    {"barcode_7", "", 0x182},
    {"barcode_8", "", 0x182},
    {"ocr", "", 0x182},
    {"ocr_1", "", 0x182},
    {"ocr_2", "", 0x182},
    {"ocr_3", "", 0x182},
    {"ocr_4", "", 0x182},
    {"ocr_5", "", 0x182},
    {"ocr_6", "", 0x182},
    {"ocr_7", "", 0x182},
    {"ocr_8", "", 0x182}};

// "__var_trace_log_entry__" shows as "trace-log-entry" until somebody sets it.
std::string text_of_name(std::string_view name)
{
    // Prefix and suffix are tested separately, so a name with only one of them loses just that:
    // "__var_multi_page_name" becomes "multi-page-name". Underscores inside turn into hyphens
    // afterwards; replacing them first would keep both tests from matching.
    if (name.starts_with("__var_"))
        name.remove_prefix(6);
    if (name.ends_with("__"))
        name.remove_suffix(2);
    std::string text(name);
    clv_str_replace_char(text, '_', '-');
    return text;
}

// Describes the host as far as the system can tell. The strings from GLib belong to GLib, so they
// are copied into the fields and must not be freed. Fields that are not assigned here, such as
// vendor_name or the paths of the tools, keep what name_host itself gives them.
name_host operating_system()
{
    name_host host;
    host.dravex_tmp_dir = g_get_tmp_dir();
    host.dravex_dir = g_get_home_dir();
    host.operating_system = get_os_string();
    // The system knows one user, so both login names start out the same. A host description from
    // elsewhere can tell them apart.
    host.login_name = host.kvn_login_name = g_get_user_name();
    return host;
}

} // namespace

// Can be replaced by a program that knows more about its host. As a global with a constructor it
// must not be called while other files' globals are still being set up, since their order is not
// fixed.
std::function<name_host()> name_get_host = operating_system;

// Needs a script whose symbol table is ready to take entries. The host is only read, and only
// during this call, so later changes to it do not reach the script.
void name_init_predefined(name_script &script, const name_host &host)
{
    for (const predefined &row : VARIABLES) {
        // The order decides: host field, then the row's text, then the name. Rows for numbers and
        // pointers pass through here as well, but their text is not used.
        std::string text = row.field ? host.*row.field : row.text ? row.text : text_of_name(row.name);
        // Whatever is neither a string nor a number becomes a null pointer value, so a new type in
        // the table would need a branch of its own here.
        name_new_value value = row.type == NAME_STRING ? name_new_value(text)
                               : row.type == NAME_INT  ? name_new_value(row.number)
                                                       : name_new_value::ptr(0);
        name_symtab_install(script.symtab, row.name, value, row.storage);
    }
    // These rows stand in the table with 0 because a constant table cannot hold the present time.
    // They are overwritten after the loop, when the symbols exist; doing it earlier would let the
    // table's 0 come last. scan_time is not among them and stays 0.
    for (const char *moment : {"curr_time", "job_create_time", "finalize_time"})
        name_symtab_put_val(script.symtab, moment, static_cast<int>(time(nullptr)));
}
