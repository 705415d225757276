/*
 * Writes the naming-language functions of a job from its output formats and appends them to an
 * index list. clv_image_files_get_function_list brings the record up to date and hands it to
 * function_list, which takes the usable formats in sort order. Each format adds functions of its
 * own, and if it is active also lines to a set of shared bodies. When the last format is done,
 * add_fixed wraps those bodies in functions with fixed names that the other scripts call. The
 * order of formats is thus the order of lines in a body.
 */
#include "job/image_files_functions.h"

#include "foundation/clv_lex.h"
#include "foundation/clv_path.h"
#include "job/custom_format.h"
#include "job/custom_format_script.h"
#include "job/image_files_misc.h"
#include "naming/function_file.h"

#include <algorithm>

namespace
{

// Stands once in front of the formats' commands, which may read the picture that it restores. The
// test runs in the script, page by page: a page that needs no restoring gets a command that
// deletes the file instead, so that no earlier result is left at that path.
constexpr char RECOVER[] =
    "  if(__vr_recover__) {\n"
    R"(    fprintf(__var_finalize_cmd_fp__, "single\ncall unicode 0 0 \"%s\" \"\\\"%s\\\" )"
    R"(\\\"%s\\\" %s \\\"%s:%s\\\"\"\nmulti\n", __vr_tmp_path__, image_magick_exe, image_src,  )"
    "__vr_recover_options__, magick_format, __vr_tmp_path__);\n"
    "  }\n"
    "  else {\n"
    R"(    fprintf(__var_finalize_cmd_fp__, "delete_file  \"%s\"\n", __vr_tmp_path__);)"
    "\n"
    "  }\n";

// Follows the paths of the formats. Text file and trace log are tested when the script runs, not
// here, so the same functions serve whether they are on or off.
constexpr char CHECK_PATHS[] = "  if(__var_text_file_on__) {\n"
                               "    __append_path_check_list__(__var_text_path__);\n"
                               "  }\n"
                               "  if(__var_trace_log_on__) {\n"
                               "    __append_path_create_list__(__var_trace_log_path__);\n"
                               "    __append_file_check_list__(__var_trace_log_full_path__);\n"
                               "  }\n";

// Added when there is at least one usable format of several pages, active or not, and placed
// before WRITE_MAIN_INFO.
constexpr char MPAGE_META_DATA[] = "  __func_mpage_meta_data_set__();\n"
                                   "  __func_mpage_tag_data_set__();\n"
                                   "  __func_mpage_tesseract_data_set__();\n";
// Comes last in its body: it writes out the variables that the lines before it have set, and a
// name set later would be missing from info.main.
constexpr char WRITE_MAIN_INFO[] = R"(  create_path(info_main, 0, capture_path, "info", "info.main");)"
                                   "\n"
                                   "  __func_info_file_write_vars__(info_main);\n";

// The short way for showing names: no temporary files, no info file and no commands. Numbering
// precedes the names, which contain the page number, and the names precede the list, which reads
// them.
constexpr char DISPLAY_NAMES[] = "  __func_check_limits__              ();\n"
                                 "  __func_numbering_order__           ();\n"
                                 "  __func_generate_image_file_names__ ();\n"
                                 "  __func_generate_display_list__     ();\n";

// The order matters: names are made before they are saved and checked, and the commands come last
// because they print the paths and the metadata file that the steps before have set. The
// multi-page entries run before the commands of the single pages.
constexpr char FINALIZE_CMDS[] = "  __func_check_limits__              ();\n"
                                 "  __func_numbering_order__           ();\n"
                                 "  __func_generate_tmp_file_names__   ();\n"
                                 "  __func_generate_image_file_names__ ();\n"
                                 "  __func_save_image_names__          ();\n"
                                 "  __func_generate_meta_data__        ();\n"
                                 "  __func_generate_file_check_list__  ();\n"
                                 "  __func_generate_multi_page_entrys__();\n"
                                 "  __func_output_finalize_cmds__      ();\n";

constexpr char DEFAULT_NAME[] = "%s(job_name)-%04d(page_number)";

// What the commands of the searchable PDFs call, unless the job has functions of its own for it.
struct ocr_function {
    // Compared with ocr_kind of a format. A format whose kind has no row here, such as 0, needs no
    // function.
    unsigned ocr_kind;
    // cmd_entry or cmd_prepare of the format calls the function by this name, and a job replaces
    // it by defining a function of the same name.
    const char *name, *body;
};
// Tesseract adds ".pdf" to the output name that it is given. So the first function passes
// __vr_tmp_path__ and expects __vr_tmp_path__.pdf, and the second takes the extension off the path
// before passing it on. "-l eng+deu" makes it recognize both languages.
constexpr ocr_function OCR_FUNCTIONS[] = {
    {1, "tesseract_single_page",
     R"(  fprintf(__var_finalize_cmd_fp__, "call unicode 0 0 \"%s.pdf\" \"\\\"%s\\\" \\\"%s\\\" \\\"%s\\\" )"
     R"(-l %s+%s pdf\"\n", __vr_tmp_path__, tesseract_exe, image_src_org, __vr_tmp_path__, )"
     R"(tesseract_language_1, tesseract_language_2);)"},
    {3, "tesseract_multi_page_prepare",
     R"(  sprintf(tesseract_mpage_tmp_path, "%s/tesseract/%s.pdf", capture_path_tmp, file_id);)"
     "\n"
     R"(  fprintf(__var_finalize_cmd_fp__, "call unicode 0 0 \"%s\" \"\\\"%s\\\" \\\"%s\\\" \\\"%s\\\" )"
     R"(-l %s+%s pdf\"\n", tesseract_mpage_tmp_path, tesseract_exe, image_src_org, )"
     R"(remove_extension(tesseract_mpage_tmp_path), tesseract_mpage_language_1, tesseract_mpage_language_2);)"
     "\n"
     // Without a metadata set it still has its first value, and there is no script that writes the result.
     R"(  if(strcmp(tesseract_mpage_data_file, tesseract_mpage_ext) == 0) {)"
     "\n"
     R"(    strcpy(tesseract_mpage_data_file, "");)"
     "\n  }"},
};

// Text recognition writes documents without metadata: they get what all files of the page have, in the packet
// and, for readers that look only there, in their dictionary.
std::string add_metadata(const char *document, const char *ending, const char *packet,
                         const char *in_folder = "")
{
    // The script compares the metadata of the page and skips the call when there is none. The
    // document is source and output of the same command, hence delete_dst=0. The packet must
    // follow -tagsfromfile directly, and the tags to copy come after it: the XMP block as a whole,
    // then single XMP fields into the PDF dictionary.
    return "  if(strcmp(meta_data_string, \"<NoMetaDataSet></NoMetaDataSet>\") != 0) {\n" +
           custom_command("tesseract_metadata", " delete_dst=0")
               .program_of("exiftool_exe")
               .source(document, ending)
               .output(document, ending)
               .options("-charset filename=utf8 -overwrite_original -tagsfromfile")
               .argument("", packet, in_folder)
               .options("-XMP:all -PDF:Title<XMP-dc:Title -PDF:Author<XMP-dc:Creator "
                        "-PDF:Subject<XMP-dc:Description -PDF:Keywords<XMP-pdf:Keywords "
                        "-PDF:Creator<XMP-xmp:CreatorTool")
               .argument("", document, ending)
               .statement() +
           "\n  }\n";
}

// Only then it is the user's.
std::string finish_document(const char *document, const char *ending, const char *file)
{
    return custom_printf("fprintf(__var_finalize_cmd_fp__, ")
               .text("copy \"")
               .value("%:str:s", document)
               .text(std::string(ending) + "\" \"")
               .value("%:str:s", file)
               .text("\"\n")
               .statement() +
           '\n';
}

// Without a call type the body is plain statements. With one it is an index string, and the type
// says what is done with the result, such as printing it into the entry's var.
clv_index_entry function(const std::string &name, const std::string &body, int call_typ = INDEX_CALL_NONE)
{
    clv_index_entry entry;
    entry.func = name;
    entry.body = body;
    entry.call_typ = call_typ;
    entry.index_typ = INDEX_BUILTIN;
    entry.data_typ = INDEX_INT_FUNCTION;
    return entry;
}

class function_list
{
public:
    // The intermediate formats are gathered before anything is generated, because each custom
    // format is given the whole list, wherever its sources stand in the order.
    function_list(image_files &files, clv_index_list &list) : files_(files), list_(list)
    {
        for (const image_files_entry &entry : files.entries)
            if (entry.custom_format == FORMAT_INTERMEDIATE)
                intermediates_.push_back({entry.prefix, entry.label_text});
    }

    int generate()
    {
        // Pointers into files_.entries: nothing may add or remove entries until generate is done.
        // Formats from a newer program are left out altogether.
        std::vector<const image_files_entry *> formats;
        for (const image_files_entry &entry : files_.entries)
            if (entry.usable())
                formats.push_back(&entry);
        // Stable, so formats with equal keys keep the order they have in the record.
        std::ranges::stable_sort(formats, {}, &image_files_entry::sort_key);
        for (const image_files_entry *format : formats)
            if (int error = add_format(*format))
                return error;
        // Must follow the loop: it reads the bodies and counters that add_format fills.
        add_fixed();
        return 0;
    }

private:
    // A line of a body; every "%s" is the format's prefix.
    static void add(std::string &body, const image_files_entry &format, const char *line)
    {
        body += image_files_fill(line, format.prefix);
    }

    // Metadata and name functions are made for inactive formats too; what activity decides is
    // whether the shared bodies call them and contain the format's commands.
    int add_format(const image_files_entry &format)
    {
        if (format.meta.kind)
            clv_meta_data_combo_get_function_list(format.meta, files_.index_list, files_.finalize.get(),
                                                  list_);
        if (!format.custom_format)
            add_name_function(format);
        else
            add_custom_functions(format);
        if (format.active) {
            ++active_;
            // One active format that needs it is enough for RECOVER to be put before the commands
            // of all.
            has_recovery_ |= format.vr_recover != 0;
            uses_image_path_ |= !format.custom_format;
            add_ocr_function(format);
            // Comes before the format's own cmd_entry, so the calls to its generated functions
            // stand first in commands_.
            if (format.custom_format)
                call_custom_functions(format);
            format.multipage ? add_mpage_commands(format) : add_page_commands(format);
            check_limits_ += format.check_limits;
            check_options_ += format.check_options;
        }
        format.multipage ? add_mpage_names(format) : add_page_names(format);
        return 0;
    }

    // ---- formats with functions of their own ----

    // Its file stays as it is: other jobs have the format too, each with names of its own.
    void add_custom_functions(const image_files_entry &format)
    {
        // Holds pointers into the strings of `format`, which must stay unchanged until
        // custom_format_create has returned.
        custom_format_request request;
        request.settings = format.source.c_str();
        request.prefix = format.prefix;
        request.sources = intermediates_;
        request.image_file_name = format.name.c_str();
        request.job_path = files_.job_path;
        // A custom format decides by its settings whether it puts files below image_path; for a
        // built-in one, being active is enough.
        uses_image_path_ |= custom_settings(request.settings, intermediates_).yes("use_image_path");
        // custom_format_create returns configuration text, which is parsed in memory; the entries
        // under "FunctionList" go to the same list as the built-in functions.
        clv_index_list_read(list_, *kvn_cfg_from_mem(custom_format_create(request)), "FunctionList");
    }

    void call_custom_functions(const image_files_entry &format)
    {
        // Spreads the calls over the shared bodies. The page file names are made before the page
        // variables, and both before the commands.
        add(custom_init_, format, "  __%s_init__();\n");
        add(tmp_names_, format, "  __%s_gen_tmp_file_names__();\n");
        // exec_ becomes __func_finalize_exec_cmds__, which does not go through FINALIZE_CMDS. It
        // therefore needs the temporary names as well, ahead of the other two calls.
        add(exec_, format, "  __%s_gen_tmp_file_names__();\n");
        for (std::string *body : {&image_names_, &exec_}) {
            add(*body, format, "  __%s_gen_page_file_names__();\n");
            add(*body, format, "  __%s_gen_page_vars__();\n");
        }
        add(postfix_, format, "  __%s_finalize_create_postfix__();\n");
        add(commands_, format, "  __%s_gen_page_finalize_cmds__();\n");
        // For formats of several pages the check of the output file is added by add_mpage_names
        // instead.
        if (!format.multipage) {
            add(file_checks_, format, "  __%s_gen_file_check__();\n");
            add(path_checks_, format, "  __%s_gen_path_check_list__();\n");
        }
    }

    // ---- names ----

    void add_name_function(const image_files_entry &format)
    {
        const std::string &prefix = format.prefix;
        // A separate entry such as "pdf_init" that carries the declarations in `init` and has no
        // body.
        if (!format.cmd_init.empty()) {
            clv_index_entry init;
            init.func = prefix + "_init";
            init.init = format.cmd_init;
            clv_index_list_append(list_, std::move(init));
        }
        // The job's name for the format is the body: an index string that is printed as a path
        // into P_name. What must happen before and after that goes into body_pre and body_post.
        clv_index_entry name =
            function("__func_generate_" + prefix + "_name__", format.name, INDEX_CALL_SPRINTF_PATH);
        name.var = prefix + "_name";
        name.def = DEFAULT_NAME;
        // The page's own extension wins over a fixed one. If neither flag is set, as for "image"
        // and "preview" at first, P_ext is left as it is.
        if (format.org_img_ext)
            add(name.body_pre, format,
                "  strcpy      (image_ext, image_ext_org);\n  strcpy      (%s_ext, image_ext_org);\n");
        else if (format.set_img_ext)
            name.body_pre = "  strcpy      (" + prefix + "_ext, \"" + lex_esc_str(format.ext) + "\");\n";
        // Must come after the assignments above, since it replaces the extension for a restored
        // page.
        if (prefix == "preview") // see image_files_misc_get_revover_entry
            name.body_pre += "  if(__vr_recover__) {\n    strcpy(preview_ext, \"jpg\");\n  }\n";
        // Needs P_ext from body_pre and must run before create_path below, or the full path would
        // keep the name without its proper extension.
        if (format.repl_img_ext)
            name.body_post = "  repl_img_ext(" + prefix + "_name, " + prefix + "_ext, " +
                             std::to_string(format.repl_img_ext) + ");\n";
        add(name.body_post, format, "  create_path (%s_full_path, 0, image_path, %s_name);\n");
        const std::string code = files_.options_code ? files_.options_code(format, files_.job_path) : "";
        // The options run last, when P_name, P_ext and P_full_path are complete, so their
        // statements can use or change them. For "pdf" the function is __func_pdf_more__.
        if (!code.empty()) {
            const std::string more = "__func_" + prefix + "_more__";
            clv_index_list_append(list_, function(more, code));
            name.body_post += "  " + more + "();\n";
        }
        clv_index_list_append(list_, std::move(name));
    }

    void add_page_names(const image_files_entry &format)
    {
        // The script receives the name in quotes as a key and the bare name as the variable: for
        // "tif" the key is "tif_name" and the value is what tif_name holds.
        add(save_names_, format, "  __func_info_file_set_var__(\"%s_name\", %s_name);\n");
        add(save_names_, format, "  __func_info_file_set_var__(\"%s_full_path\", %s_full_path);\n");
    }

    void add_mpage_names(const image_files_entry &format)
    {
        // The names of built-in formats are already made in __format_init__, through
        // add_mpage_commands; those of custom formats are made by the call below, which must
        // precede the lines that read them.
        if (!format.custom_format) {
            add(mpage_names_, format, "  __func_info_file_set_var__(\"%s_name\", %s_name);\n");
            add(mpage_names_, format, "  __func_info_file_set_var__(\"%s_full_path\", %s_full_path);\n");
            // An inactive format is still recorded in the info file, but its file is neither
            // displayed nor checked, because no command makes it.
            if (format.active) {
                add(mpage_names_, format, "  __append_mpage_display_list__(%s_name);\n");
                add(mpage_names_, format, "  __append_file_check_list__(%s_full_path);\n");
            }
            return;
        }
        add(mpage_names_, format, "  __%s_gen_mpage_file_names__();\n");
        add(mpage_names_, format, "  __func_info_file_set_var__(\"%s_mpage_name\", %s_mpage_name);\n");
        add(mpage_names_, format,
            "  __func_info_file_set_var__(\"%s_mpage_full_path\", %s_mpage_full_path);\n");
        if (format.active) {
            add(mpage_names_, format, "  __append_mpage_display_list__(%s_mpage_name);\n");
            add(mpage_names_, format, "  __append_file_check_list__(%s_mpage_full_path);\n");
        }
    }

    // ---- commands of active formats ----

    void add_page_commands(const image_files_entry &format)
    {
        // Put before cmd_entry, which may use variables that it sets.
        commands_ += format.cmd_prepare;
        // Custom formats have had their calls from call_custom_functions; a second set would list
        // the file twice.
        if (!format.custom_format) {
            add(image_names_, format, "  __func_generate_%s_name__();\n");
            add(file_checks_, format, "  __append_file_check_list__(%s_full_path);\n");
        }
        if (format.custom_format != FORMAT_INTERMEDIATE) // which no file of the job's comes from by itself
            add(display_, format, "  __append_display_list__(%s_name);\n");
        // "image" and "preview" have no cmd_entry; their command comes from image_files_misc,
        // chosen by prefix.
        commands_ +=
            format.cmd_entry.empty() ? image_files_misc_get_revover_entry(format.prefix) : format.cmd_entry;
    }

    void add_mpage_commands(const image_files_entry &format)
    {
        // Goes to the entries, not the prefixes, because it has to run for each page.
        mpage_entries_ += format.cmd_prepare;
        // One name serves all pages, so it is made once in __format_init__ and not with the names
        // of each page.
        if (!format.custom_format)
            add(format_init_, format, "  __func_generate_%s_name__();\n");
        switch (format.multipage) {
        case PAGES_RAW:
            // The texts are statements and can stand in the shared bodies as they are; index
            // strings, in the default branch, need a function around them.
            mpage_prefixes_ += format.cmd_prefix;
            mpage_entries_ += format.cmd_entry;
            mpage_postfixes_ += format.cmd_postfix;
            break;
        case PAGES_CUSTOM:
            mpage_entries_ += format.cmd_entry;
            add(mpage_prefixes_, format, "  __%s_gen_mpage_prefix__();\n");
            add(mpage_entries_, format, "  __%s_gen_mpage_entry__();\n");
            add(mpage_postfixes_, format, "  __%s_gen_mpage_postfix__();\n");
            break;
        default:
            // Prepending puts the prefix at the front of the list whatever it holds by then;
            // entries and postfix are added at its end. Two pages of "tiffassemble" thus give
            // prefix, first file id, second file id, postfix.
            add_piece(format, "_prefix__", format.cmd_prefix, INDEX_CALL_PREPEND_MULTI_PAGE_LIST,
                      mpage_prefixes_);
            add_piece(format, "_entry__", format.cmd_entry, INDEX_CALL_APPEND_MULTI_PAGE_LIST,
                      mpage_entries_);
            add_piece(format, "_postfix__", format.cmd_postfix, INDEX_CALL_APPEND_MULTI_PAGE_LIST,
                      mpage_postfixes_);
        }
    }

    // A function that adds its part of the command to the format's multi-page list.
    void add_piece(const image_files_entry &format, const char *ending, const std::string &text, int call_typ,
                   std::string &calls)
    {
        // No text, no function and no call.
        if (text.empty())
            return;
        clv_index_entry piece = function("__func_generate_" + format.prefix + ending, text, call_typ);
        // The three pieces of a format share this variable, which is how they come to build one
        // list.
        piece.var = format.prefix;
        piece.def = DEFAULT_NAME;
        calls += "  " + piece.func + "();\n";
        clv_index_list_append(list_, std::move(piece));
    }

    void add_ocr_function(const image_files_entry &format)
    {
        auto row = std::ranges::find(OCR_FUNCTIONS, format.ocr_kind, &ocr_function::ocr_kind);
        if (row == std::end(OCR_FUNCTIONS))
            return;
        // Works on a copy: the job's functions are read just to see whether one has the row's
        // name, and must not get into the result here.
        clv_index_list own = list_;
        function_file_read(own, gen_path({files_.job_path, "functions"}));
        const bool has_own = std::ranges::find(own, row->name, &clv_index_entry::func) != own.end();
        // The joined document is complete after the last page, so its metadata and its copy belong
        // to the postfix commands. A function of the job's own takes over the metadata, but the
        // copy is still made, so the joined PDF must be at tesseract_mpage_tmp_path.
        if (format.multipage) {
            if (!has_own)
                postfix_ +=
                    add_metadata("tesseract_mpage_tmp_path", "", "capture_path_tmp", "/info/multi-page.xmp");
            postfix_ += finish_document("tesseract_mpage_tmp_path", "", "tesseract_mpage_full_path");
        }
        // For single pages the job's function replaces everything, metadata and copy included, as
        // these are part of the body below.
        if (has_own)
            return;
        std::string body = row->body;
        if (!format.multipage)
            body += '\n' + add_metadata("__vr_tmp_path__", ".pdf", "meta_data_file") +
                    finish_document("__vr_tmp_path__", ".pdf", "tesseract_full_path");
        clv_index_list_append(list_, function(row->name, body));
    }

    // ---- the functions that others call ----

    void add_fixed()
    {
        // Added once, however many formats write there.
        if (uses_image_path_)
            path_checks_ += "  __append_path_check_list__(image_path);\n";
        const std::pair<const char *, std::string> FIXED[] = {
            {"__func_check_options__", check_options_ + "  return(0);\n"},
            {"__func_check_limits__", check_limits_},
            {"__func_generate_image_file_names__", image_names_},
            {"__func_generate_file_check_list__", file_checks_},
            {"__func_generate_path_check_list__", path_checks_ + CHECK_PATHS},
            {"__func_generate_display_list__", display_},
            {"__func_output_finalize_cmds__", (has_recovery_ ? RECOVER : "") + commands_},
            {"__func_output_finalize_postfix_cmds__", postfix_},
            {"__func_generate_multi_page_names__",
             mpage_names_ + (mpage_names_.empty() ? "" : MPAGE_META_DATA) + WRITE_MAIN_INFO},
            {"__func_generate_multi_page_prefixe__", mpage_prefixes_},
            {"__func_generate_multi_page_entrys__", mpage_entries_},
            {"__func_generate_multi_page_postfixe__", mpage_postfixes_},
            {"__func_generate_display_names__", DISPLAY_NAMES},
            {"__func_save_image_names__", save_names_ + "  __func_info_file_write_vars__(info_src);\n"},
            {"__func_generate_meta_data__", "  __func_meta_data_set__();\n  __func_tag_data_set__();\n"
                                            "  __func_tesseract_data_set__();\n"},
            {"__func_generate_tmp_file_names__", tmp_names_},
            {"__func_generate_finalize_cmds__", FINALIZE_CMDS},
            {"__func_generate_finalize_postfix_cmds__", "  __func_output_finalize_postfix_cmds__();\n"},
            {"__format_init__", format_init_ + "  __func_image_path__();\n  __func_text_path__();\n"
                                               "  __func_trace_log_full_path__();\n"},
            {"__custom_format_init__", custom_init_},
        };
        // An empty body becomes a newline, so the function exists even if no format added a line.
        // FINALIZE_CMDS, for one, calls __func_check_limits__ whether or not a format has limits.
        for (const auto &[name, body] : FIXED)
            clv_index_list_append(list_, function(name, body.empty() ? "\n" : body));

        // A variable, not a function: its first value is the number of active formats, "3" if
        // three are on.
        clv_index_entry active;
        active.func = active.var = "__var_active_finalize_programs__";
        active.index_typ = INDEX_BUILTIN;
        active.data_typ = INDEX_INT;
        active.declare = 1;
        active.def = std::to_string(active_);
        clv_index_list_append(list_, std::move(active));
        // Numbers the pages itself, since the calls in exec_ that make names follow directly.
        clv_index_list_append(list_, function("__func_finalize_exec_cmds__",
                                              "  __func_numbering_order__           ();\n" + exec_));
    }

    const image_files &files_;
    clv_index_list &list_;
    custom_intermediates intermediates_;

    // Filled by add_format and read by add_fixed. Nothing resets these members, so one object
    // serves for one call of generate.
    int active_ = 0;
    bool has_recovery_ = false, uses_image_path_ = false;
    // The lines of the fixed functions' bodies, format by format.
    std::string check_options_, check_limits_, image_names_, file_checks_, path_checks_, display_, commands_,
        postfix_, mpage_names_, mpage_prefixes_, mpage_entries_, mpage_postfixes_, save_names_, tmp_names_,
        format_init_, custom_init_, exec_;
};

} // namespace

int clv_image_files_get_function_list(image_files &files, clv_index_list &list)
{
    // Has to come first, as function_list reads the formats in its constructor. On an error the
    // list is returned untouched.
    if (int error = clv_image_files_refresh_entry(files))
        return error;
    return function_list(files, list).generate();
}
