/*
 * Converts the jobs and templates of version 4 into the folders of files that the new version
 * reads. An old file is opened as a conversion, which collects the text of the new files in
 * memory; the template or job code adds its own and then writes them together. The old file is
 * marked as done only after everything else has been written, so a run that fails earlier leaves
 * it unmarked. Failures travel as not_converted up to tell, which prints them and returns a
 * status, so that one bad job does not stop the others.
 */
#include "job/convert_job.h"

#include "config/file_variables.h"
#include "config/kvn_cfg.h"
#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_cfg_text.h"
#include "config/kvn_cfg_whole.h"
#include "config/kvn_env.h"
#include "config/kvn_sym.h"
#include "config/kvn_version.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_sym_file.h"
#include "foundation/name_table.h"
#include "job/job_files.h"
#include "naming/clv_index_list.h"
#include "platform/replace_file.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <glib.h>
#include <stdexcept>

namespace
{

// Both begin with the dot that the directory listing is given; where an extension is wanted
// without it, the code passes the array plus 1, as in "drx-kvn-job".
constexpr char OLD_JOB[] = ".drx-kvn-job", OLD_TEMPLATE[] = ".drx-job-templ";

// What the values of old files refer to: variables of this installation,
constexpr struct {
    const char *name;
    clv_sym_type type;
} IMPORTED[] = {
    {"DEFAULT_SCANNER", SYM_IP},           {"DEFAULT_PROXY", SYM_IP},
    {"DEFAULT_IMAGE_PATH", SYM_PATH},      {"DEFAULT_FINALIZED_IMAGES_PATH", SYM_PATH},
    {"DEFAULT_TEMPL_PATH", SYM_PATH},      {"DEFAULT_KVN_HOTKEY_FILE", SYM_PATH},
    {"DEFAULT_PAD_HOTKEY_FILE", SYM_PATH}, {"DEFAULT_TOOL_HOTKEY_FILE", SYM_PATH},
    {"DEFAULT_EXTRA_FILE", SYM_PATH},      {"DEFAULT_NUM_SCRIPT", SYM_PATH},
    {"KVN_PATH_EDIP_SCRIPT", SYM_PATH},
};
// and those that only version 4 had.
constexpr name_text OLD_VARIABLES[] = {
    {"KVN_NUM_SCRIPT_EXT", "drx-num-script"},
    {"KVN_PATH_EDIP_SCRIPT", "$(DEFAULT_TEMPL_PATH)/$(KVN_DIR_EDIP_SCRIPT)"},
    {"KVN_PATH_EXTRA_FILES", "$(DEFAULT_TEMPL_PATH)/$(KVN_DIR_EXTRA_TEMPL)"},
    {"KVN_PATH_NUM_SCRIPT", "$(DEFAULT_TEMPL_PATH)/$(KVN_DIR_NUM_SCRIPT_TEMPL)"},
    {"KVN_JOB_VAR_SCRIPT_PATH", "$(DEFAULT_TEMPL_PATH)/$(KVN_DIR_JOB_VAR_SCRIPT_TEMPL)"},
    {"KVN_IMG_CMD_SCRIPT_PATH", "$(DEFAULT_TEMPL_PATH)/$(KVN_DIR_IMG_CMD_TEMPL)"},
    {"KVN_FILE_KVNRC", "kvnrc"},
    {"KVN_DIR_JOB_VAR_SCRIPT_TEMPL", "job-var-script"},
    {"KVN_DIR_IMG_CMD_TEMPL", "img-cmd-script"},
};

// The key is the variable in the old file; the id is what takes its value, a setting in
// JOB_PROPERTIES but a file name in COPIED.
struct setting_row {
    const char *id, *key;
};
// These are read as integers, so a property that the old file lacks is written as 0.
constexpr setting_row JOB_PROPERTIES[] = {{"JobProperties.DisplayReverse", "DISPLAY_REVERSE"},
                                          {"JobProperties.ImageDelayTime", "IMAGE_WAIT_TIME"},
                                          {"JobProperties.BatchDelayTime", "BATCH_WAIT_TIME"},
                                          {"JobProperties.ScantoolAlwaysOpen", "SCANTOOL_ALWAYS_OPEN"},
                                          {"JobProperties.ConfirmJobName", "CONFIRM_JOB_NAME"}};
// Files that are copied under their new names. Hotkeys are looked for under both.
constexpr setting_row COPIED[] = {
    {"kvn-hotkey-file", "KVN_HOTKEY_FILE"},   {"kvn-hotkeys", "KVN_HOTKEY_FILE"},
    {"pad-hotkey-file", "PAD_HOTKEY_FILE"},   {"pad-hotkeys", "PAD_HOTKEY_FILE"},
    {"tool-hotkey-file", "TOOL_HOTKEY_FILE"}, {"tool-hotkeys", "TOOL_HOTKEY_FILE"},
    {"kvn-edip-script", "USER_EDIP_SCRIPT"}};

// The one exception that tell catches. Anything else that is thrown, such as a failed allocation,
// ends the whole run of conversions unless a caller catches it.
struct not_converted : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Begins with an empty configuration, lets fill set entries below its root and returns the result
// as text. The callback has finished before this returns, so it may capture local variables by
// reference.
template <class Fill>
std::string settings_text(Fill fill)
{
    const auto cfg = kvn_cfg_from_mem("");
    fill(cfg->root);
    return kvn_cfg_write_text(*cfg);
}

// The list writer takes a path, so the text makes a detour through a file and is read back. A
// failed write throws, but a failed read gives empty text.
std::string list_text(clv_index_list list, const char *group)
{
    const job_files folder;
    const std::string path = folder.file("list");
    if (clv_index_list_write_file(list, path, group) != 0)
        throw not_converted("ERROR: write >" + path + '<');
    return clv_read_file(path.c_str()).value_or("");
}

// A job or template of version 4, and the files of the new one.
class conversion
{
public:
    // With ignore_converted the mark is null, which has two effects: is_ready() stays false, and
    // mark_ready() leaves the mark out.
    conversion(const std::string &path, const char *mark, const convert_job_options &options)
        : mark_(options.ignore_converted ? nullptr : mark), old_(kvn_sym_open(path.c_str(), LOCK_MODE_WRITE))
    {
        // old_ is tested before its error is read, because opening may give a null pointer; the
        // message then shows 0.
        if (!clv_exists(path.c_str()) || !old_ || old_->error)
            throw not_converted("ERROR(" + std::to_string(old_ ? old_->error : 0) + "): open >" + path + '<');
        is_ready_ = mark_ && clv_sym_file_select(old_->table, mark_);
        // A variable without a value is only reported, since the old file may not refer to it.
        for (const auto &row : IMPORTED) {
            const std::string value = kvn_env_get(row.name);
            if (value.empty())
                printf("Warning: symbol >%s< not found\n", row.name);
            else
                kvn_sym_volatile_set(*old_, row.type, row.name, value.c_str());
        }
        // KVN_PATH_EDIP_SCRIPT stands in IMPORTED and in OLD_VARIABLES, so it is set twice, the
        // second time from here. Changing the order of the two loops changes which setting comes
        // last.
        for (const std::span<const name_text> table :
             {std::span<const name_text>(FILE_VARIABLES), {OLD_VARIABLES}})
            for (const name_text &row : table)
                kvn_sym_volatile_set(*old_, SYM_PATH, row.name, row.text);
    }
    bool is_ready() const { return is_ready_; }
    // Callers take an empty string to mean that the variable is missing.
    std::string get(const char *key) const { return kvn_sym_get(*old_, key); }
    // Text that does not begin with a number gives 0, and "12 s" gives 12.
    int get_int(const char *key) const { return atoi(get(key).c_str()); }

    // File name in the new folder to the complete text of that file. Filling it touches nothing on
    // disk, so a conversion that throws before the write leaves the new folder as it was. A second
    // text under the same name replaces the first.
    std::map<std::string, std::string> files;

    // An empty path or an unreadable file adds no entry and is no error, which lets callers pass
    // optional files without testing for them first.
    void copy(const char *name, const std::string &path)
    {
        const auto text = path.empty() ? std::nullopt : clv_read_file(path.c_str());
        if (!text)
            return;
        printf("copy >%s<\nto   >%s<\n", path.c_str(), name);
        files[name] = *text;
    }

    // All that jobs and templates have alike.
    void convert_files()
    {
        // Each hotkey variable has two rows, so its file ends up in the map twice with the same
        // text.
        for (const setting_row &row : COPIED)
            copy(row.id, get(row.key));
        // The old variable holds the script's name without extension, and the new file name serves
        // as that extension: "abc" in directory /t is read from /t/abc.job-index-script. Both
        // parts must be there, or the path would point at something else.
        const auto copy_script = [&](const char *name, const char *key, const char *directory) {
            if (!get(key).empty() && !get(directory).empty())
                copy(name, gen_path({get(directory), get(key) + '.' + name}));
        };
        copy_script("job-index-script", "USER_JOB_NAME", "KVN_JOB_VAR_SCRIPT_PATH");
        copy_script("page-index-script", "USER_IMG_CMD", "KVN_IMG_CMD_SCRIPT_PATH");
        files["job-properties"] = settings_text([&](kvn_cfg_item &root) {
            for (const setting_row &row : JOB_PROPERTIES)
                kvn_cfg_id_set_int(root, row.id, get_int(row.key));
        });
        files["kvn-finalize"] = settings_text([&](kvn_cfg_item &root) {
            kvn_cfg_id_set_int(root, "Finalize.DeleteJobAfterFinalize", get_int("PRUNE_DELETE_JOB"));
            kvn_cfg_id_set_str(root, "Finalize.FinalizeBatch", get("FINALIZE_BATCH").c_str());
        });
        convert_num_script();
    }

    // The old one stays, and is not converted again.
    void mark_ready(const char *version_key, const char *version)
    {
        // A version that the old file already states is kept.
        if (get(version_key).empty())
            kvn_sym_set(*old_, SYM_STRING, version_key, version);
        if (mark_)
            kvn_sym_set(*old_, SYM_STRING, mark_, "1");
        // Only a warning, because the new files are complete by now. A job is still recognised
        // next time by its new job file; a template has no such second sign and would be converted
        // again.
        if (kvn_sym_write(*old_) != 0)
            printf("Warning: >%s< cannot be marked\n", old_->file.c_str());
    }

private:
    // The old script had blocks: "def { int i; } init { i = 0; } exec { image_name = ...; }". They become a
    // function that gives the name.
    void convert_num_script()
    {
        // One function entry is built up here, and it is used only if the old script can be read.
        clv_index_entry name;
        name.func = name.var = "converted_image_name";
        name.index_typ = INDEX_USER;
        name.data_typ = INDEX_STRING_FUNCTION;
        name.wise = INDEX_FOR_IMAGE_NAME;
        const std::string path = get("NUM_SCRIPT");
        if (const auto text = path.empty() ? std::nullopt : clv_read_file(path.c_str())) {
            // Reads the script word by word. A keyword counts only if white space or the end of
            // the text follows it; other words outside the blocks are skipped.
            for (size_t at = 0; at < text->size();) {
                const size_t word = text->find_first_not_of(" \t\r\n", at);
                if (word == text->npos)
                    break;
                // At the end of the text the search gives npos, and the minimum turns that into
                // the size, which ends the loop.
                at = std::min(text->find_first_of(" \t\r\n", word), text->size());
                const std::string keyword = text->substr(word, at - word);
                if (keyword != "def" && keyword != "init" && keyword != "exec")
                    continue;
                // This moves the position behind the closing brace, so words inside a block are
                // not taken for keywords. "def { int i; } init { i = 0; }" gives an init of " int
                // i;  i = 0; ": declarations and start values go together, and exec alone fills
                // the body.
                const std::string block = take_block(*text, at);
                (keyword == "exec" ? name.body : name.init) += block;
            }
            // The old script left its result in the variable image_name; the new function has to
            // return it.
            name.body += "\n  return(image_name);\n";
            files["functions"] = list_text({name}, "FunctionList");
        } else if (!path.empty()) {
            printf("convert_num_script: ERROR read >%s<\n", path.c_str());
        }
        // Without a readable script, names are made of the job name and a page number of at least
        // four digits, such as "book-0007" for page 7 of job "book".
        const char *const names =
            files.contains("functions") ? "%s(converted_image_name())" : "%s(job_name)-%04d(page_number)";
        files["image-names"] = settings_text([names](kvn_cfg_item &root) {
            kvn_cfg_id_set_int(root, "ImageNames.image.active", 1);
            kvn_cfg_id_set_int(root, "ImageNames.image.repl_img_ext", 1);
            kvn_cfg_id_set_str(root, "ImageNames.image.name", names);
        });
    }

    // What stands between the next brace and the one that closes it.
    static std::string take_block(const std::string &text, size_t &at)
    {
        // In "def { int i; }" with the position at 3, the brace is found at 4 and its partner at
        // 13. The position becomes 14, and the 8 characters from 5 on, " int i; ", are returned
        // without the braces.
        const size_t begin = text.find('{', at);
        // If there is no brace, the position stays at the end of the text and the caller's loop
        // stops.
        at = text.size();
        if (begin == text.npos)
            return "";
        int depth = 0;
        for (size_t i = begin; i < text.size(); ++i) {
            // Adds 1 for an opening brace and takes 1 away for a closing one, so "{ a { b } }"
            // runs through 1, 2, 1 and 0, and an inner block does not end the outer one.
            depth += (text[i] == '{') - (text[i] == '}');
            if (depth == 0) {
                at = i + 1;
                break;
            }
        }
        return text.substr(begin + 1, at - begin - 2);
    }

    // Not owned; the callers pass string literals. Null if earlier conversions are to be ignored.
    const char *mark_;
    std::shared_ptr<kvn_sym> old_;
    bool is_ready_ = false;
};

// A template passes its own name twice. A job passes "converted", which is also the folder its
// files go into, and its own name.
void set_names(kvn_cfg_item &root, const std::string &template_name, const std::string &name)
{
    kvn_cfg_id_set_str(root, "Job.ShortInfo", "Converted from KVN 4.xx");
    kvn_cfg_id_set_str(root, "Job.JobTemplateId", template_name.c_str());
    kvn_cfg_id_set_str(root, "Job.JobTemplateName", template_name.c_str());
    kvn_cfg_id_set_str(root, "Job.JobName", name.c_str());
}

// Throws not_converted on failure, so it has to be called through tell.
void convert_template(const std::string &path, const convert_job_options &options)
{
    printf("\n\nconvert job template old >%s<\n", path.c_str());
    conversion old(path, "JOB_TEMPLATE_CONVERTED", options);
    if (old.is_ready()) {
        printf("convert job template READY old file >%s<\n", path.c_str());
        return;
    }
    // The file name without its extension becomes the name of the template's folder:
    // "book.drx-job-templ" gives "book".
    const std::string name = clv_del_file_ext(clv_split_path_file(path).file);
    old.convert_files();
    // The old settings file goes along unchanged, besides the values that are taken out of it
    // below.
    old.copy("drx-settings", old.get("SET_TEMPL"));
    if (const std::string settings = old.get("SET_TEMPL"); !settings.empty()) {
        // Opened without a lock, since it is only read.
        const auto source = kvn_sym_open(settings.c_str(), LOCK_MODE_NONE);
        old.files["settings"] = settings_text([&](kvn_cfg_item &root) {
            // A template has no last used settings of its own yet, so both entries begin with the
            // same value.
            for (const char *id : {"Kvn.SettingsLast", "Kvn.SettingsDefault"})
                kvn_cfg_id_set_str(root, id, kvn_sym_get(*source, "SETTINGS").c_str());
            for (const char *id : {"ScanTool.SettingsLast", "ScanTool.SettingsDefault"})
                kvn_cfg_id_set_str(root, id, kvn_sym_get(*source, "SCAN_TOOL_PAR").c_str());
        });
    }
    old.files["job"] = settings_text([&](kvn_cfg_item &root) {
        // A template gets the time of its conversion, whereas a job keeps the creation time from
        // its old file.
        kvn_cfg_id_set_int(root, "Job.CreateTime", static_cast<int>(time(nullptr)));
        set_names(root, name, name);
    });
    // Must come before the mark: a template that was marked but not written would be skipped in
    // later runs.
    if (!job_files_replace(gen_path({KVN_ENV.path_drx_job_templates, name}), old.files))
        throw not_converted("ERROR: write template >" + name + '<');
    old.mark_ready("JOB_TEMPLATE_VERSION", "1");
}

// Fills the map for a job but writes nothing; the caller does that once the page lists are in
// place.
void convert_job_files(conversion &old, const std::string &capture, const std::string &name)
{
    old.convert_files();
    // Unlike a template, a job carries these values in its own file, and only the last used ones
    // are set.
    old.files["settings"] = settings_text([&](kvn_cfg_item &root) {
        kvn_cfg_id_set_str(root, "Kvn.SettingsLast", old.get("SETTINGS").c_str());
        kvn_cfg_id_set_str(root, "ScanTool.SettingsLast", old.get("SCAN_TOOL_PAR").c_str());
    });
    old.files["job"] = settings_text([&](kvn_cfg_item &root) {
        kvn_cfg_id_set_int(root, "Job.CreateTime", old.get_int("JOB_CREATE_TIME"));
        kvn_cfg_id_set_int(root, "Job.JobModificationTime", old.get_int("JOB_MOD_TIME"));
        kvn_cfg_id_set_int(root, "Job.KvnVersionId", KVN_RELEASE);
        kvn_cfg_id_set_int(root, "Job.KvnMinVersionId", KVN_JOB_VERSION_ID);
        kvn_cfg_id_set_int(root, "Job.ImageCount", old.get_int("IMAGE_COUNT"));
        kvn_cfg_id_set_str(root, "Job.JobId", name.c_str());
        set_names(root, "converted", name);
    });
    // The job's name and final path come first and the variables of job.info after them, so an
    // entry of the same name there is set later.
    old.files["job-index"] = settings_text([&](kvn_cfg_item &root) {
        kvn_cfg_id_set_str(root, "job_name", name.c_str());
        kvn_cfg_id_set_str(root, "finalize_path", kvn_env_get_global_finalize_path().c_str());
        std::shared_ptr<kvn_cfg> info;
        // This leaves only the callback: a job without a readable job.info keeps the two values
        // set above.
        if (kvn_cfg_read_whole(gen_path({capture, "job.info"}), info) != 0)
            return;
        if (kvn_cfg_item *variables = kvn_cfg_search_item(info->root, "NameVariables"))
            kvn_cfg_foreach(*variables, [&](kvn_cfg_item &item) {
                // The type is tested first because std::get throws if the value holds something
                // else, and tell would not catch that. Items of other types are left out.
                if (item.type == KVN_CFG_TYP_INT)
                    kvn_cfg_id_set_int(root, item.name(), std::get<int32_t>(item.value));
                else if (item.type == KVN_CFG_TYP_STRING)
                    kvn_cfg_id_set_str(root, item.name(), std::get<std::string>(item.value).c_str());
            });
    });
    old.copy("page-index", gen_path({capture, "cmd.init"}));
}

// Without the list of its pages there is no job. What a first conversion has made may have changed since: it
// stays.
void copy_page_lists(const std::string &capture, const std::string &name, bool is_converted)
{
    for (const char *list : {"file-list", "file-list-trace"}) {
        // For job "book", book.file-list in the capture directory is copied to file-list beside
        // it.
        const std::string from = gen_path({capture, name + '.' + list}), to = gen_path({capture, list});
        const bool is_needed = std::strcmp(list, "file-list") == 0;
        // A missing file-list is not skipped, so its copy fails and the job is refused; a missing
        // trace list is passed over. After an earlier conversion a list that already exists under
        // its new name is kept, but one that is absent is still copied.
        if ((is_needed || clv_exists(from.c_str())) && !(is_converted && clv_exists(to.c_str())) &&
            clv_copy_file(from.c_str(), to.c_str()) != 0)
            throw not_converted("ERROR: copy >" + from + "< to >" + to + '<');
    }
}

void convert_one_job(const std::string &path, const convert_job_options &options)
{
    printf("\n\nconvert job old >%s<\n", path.c_str());
    conversion old(path, "JOB_CONVERTED", options);
    // Or it was ended before it could say so: the job may have been changed since.
    if (old.is_ready() || (!options.ignore_converted && clv_exists(convert_job_new_file(path).c_str()))) {
        printf("convert job READY old file >%s<\n", path.c_str());
        return;
    }
    const std::string capture = old.get("JOB_PATH"), name = old.get("JOB_NAME");
    // Both values are needed for every path below; the message names the first that is missing.
    for (const auto &[key, value] : {std::pair{"JOB_PATH", capture}, {"JOB_NAME", name}})
        if (value.empty())
            throw not_converted("ERROR(" + std::string(key) + " not found): convert job >" + path + '<');
    if (!clv_is_dir(capture.c_str())) // a drive of another system, perhaps: it is not made here
        throw not_converted("ERROR: convert job: no directory >" + capture + '<');
    std::shared_ptr<kvn_cfg> converted; // once before
    // Two old jobs may name the same directory, and the second would overwrite the first. A
    // job-info without a job_id is refused too, because name is not empty here.
    if (kvn_cfg_read_whole(gen_path({capture, "job", "job-info"}), converted) == 0 &&
        kvn_cfg_id_get_str(converted->root, "job_id", "") != name)
        throw not_converted("ERROR: convert job: another job lies in >" + capture + '<');

    convert_job_files(old, capture, name);
    // A job-info that could be read means that this job was converted before, so its page lists
    // may hold later changes.
    copy_page_lists(capture, name, converted != nullptr);
    const std::string info = settings_text([&](kvn_cfg_item &root) {
        // This is the time of the conversion; the old creation time is kept in the "job" file as
        // Job.CreateTime.
        kvn_cfg_id_set_int(root, "job_create_time", static_cast<int>(time(nullptr)));
        kvn_cfg_id_set_str(root, "workstation_id", kvn_env_get("WORKSTATION_ID").c_str());
        kvn_cfg_id_set_str(root, "job_create_user", g_get_user_name());
        kvn_cfg_id_set_str(root, "job_id", name.c_str());
        kvn_cfg_id_set_str(root, "job_name", name.c_str());
    });
    // The order counts, and the first failure ends the chain. job-info follows the folder, so a
    // run that stops between them is not taken for an earlier conversion by the check above.
    if (!job_files_replace(gen_path({capture, "job", "converted"}), old.files) ||
        replace_file(gen_path({capture, "job", "job-info"}).c_str(), info) != REPLACE_OK ||
        kvn_cfg_set_active_template(capture.c_str(), "converted") != 0)
        throw not_converted("ERROR: write job files >" + capture + '<');

    // Written after all the other new files because its mere existence makes later runs skip the
    // job. If it came earlier, a half converted job would pass for a finished one.
    const auto pointer = kvn_sym_open(convert_job_new_file(path).c_str(), LOCK_MODE_NONE);
    kvn_sym_set(*pointer, SYM_STRING, "JOB_VERSION", "510");
    kvn_sym_set(*pointer, SYM_STRING, "JOB_PATH", capture.c_str());
    kvn_sym_set(*pointer, SYM_STRING, "JOB_FINALIZE_STATUS", "0");
    if (pointer->error || kvn_sym_write(*pointer) != 0)
        throw not_converted("ERROR: convert old job file >" + path + '<');
    old.mark_ready("JOB_VERSION", "510");
}

// Runs one conversion and turns its exception into a printed message and -1; success gives 0.
template <class Convert>
int tell(Convert convert)
{
    try {
        convert();
        return 0;
    } catch (const not_converted &reason) {
        printf("%s\n", reason.what());
        return -1;
    }
}

} // namespace

// "/jobs/book.drx-kvn-job" becomes "/jobs/book.kvn-job", beside the old file.
std::string convert_job_new_file(const std::string &path)
{
    return clv_del_cmp_file_ext(path, OLD_JOB + 1) + ".kvn-job";
}

int convert_job(const std::string &path, const convert_job_options &options)
{
    return tell([&] { convert_one_job(path, options); });
}

// Returns 1 only if the template directory is not known, before anything is converted. Single
// failures are printed and the result is still 0, so a caller learns of them from the output
// alone.
int convert_all_jobs(const convert_job_options &options)
{
    printf("convert jobs and templates entry\n");
    const std::string templates = kvn_env_get("KVN_PATH_JOB_TEMPL");
    if (templates.empty()) {
        printf("convert: ERROR get KVN_PATH_JOB_TEMPL\n");
        return 1;
    }
    for (const std::string &name : dir_list(templates.c_str(), OLD_TEMPLATE))
        if (tell([&] { convert_template(gen_path({templates, name}), options); }) != 0)
            printf("convert templates: STATUS: ERROR\n");
    const std::string &jobs = KVN_ENV.path_jobs_510;
    for (const std::string &name : dir_list(jobs.c_str(), OLD_JOB))
        if (convert_job(gen_path({jobs, name}), options) != 0)
            printf("convert jobs: STATUS: ERROR\n");

    // The chosen template was an old file and must now be the new folder: "book.drx-job-templ"
    // becomes "book" below the new template directory. This does not depend on whether that
    // template was converted.
    if (const std::string chosen = kvn_env_cfg_get_str("ClvJob.JobTemplFile", ""); !chosen.empty())
        kvn_env_cfg_set_str(
            "ClvJob.JobTemplFile",
            gen_path({KVN_ENV.path_drx_job_templates,
                      clv_del_cmp_file_ext(clv_split_path_file(chosen).file, OLD_TEMPLATE + 1)})
                .c_str());
    // Carries the old defaults over into the new configuration; a variable without a value is
    // written as an empty string.
    for (const auto &[id, name] : {std::pair{"KvnProperties.ScannerAddress", "DEFAULT_SCANNER"},
                                   {"KvnProperties.ScannerProxy", "DEFAULT_PROXY"},
                                   {"KvnProperties.CapturePath", "DEFAULT_IMAGE_PATH"},
                                   {"KvnProperties.FinalizePath", "DEFAULT_FINALIZED_IMAGES_PATH"}})
        kvn_env_cfg_set_str(id, kvn_env_get(name).c_str());
    const std::string scanners = gen_path({KVN_ENV.home_500, "templates/scanner"});
    const std::string target = gen_path({KVN_ENV.home_510, "cfg/scanner"});
    // Having no scanner definitions of one's own is normal, so a missing directory is passed over
    // without a message.
    if (clv_is_dir(scanners.c_str())) {
        printf("convert scanner definitions >%s<\nto    >%s<\n", scanners.c_str(), target.c_str());
        copy_dir(scanners.c_str(), target.c_str());
    }
    printf("convert jobs and templates exit\n");
    return 0;
}
