/*
 * Keeps the table of image formats that a job can use. Loading reads the format files of the job
 * and of the custom directory into entries, lays the job's saved choices (active or not, and the
 * name) over them, and then works out which intermediates are needed. Saving writes those choices
 * back under each entry's prefix, so the prefix ties a format to its choices and has to be unique.
 * The same table is checked for clashing or faulty file names and turned into the variables that
 * index strings can use.
 */
#include "job/image_files.h"

#include "config/kvn_cfg_whole.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "job/convert_image_vars.h"
#include "job/custom_format_settings.h"
#include "naming/clv_index_string.h"

#include <algorithm>
#include <set>
#include <variant>

namespace
{

constexpr char JOB_FORMAT[] = "shipyard_01.image-format"; // every job has it

// ---- image-format files ----

struct format_key {
    const char *key;
    // The alternative that the variant holds decides whether read_format reads the key as text or
    // as a number, so a new row in the table needs no further code.
    std::variant<std::string image_files_entry::*, int image_files_entry::*> field;
};
constexpr format_key KEYS[] = {
    {"version", &image_files_entry::version},
    {"vr_recover", &image_files_entry::vr_recover},
    {"custom_format", &image_files_entry::custom_format},
    {"source", &image_files_entry::source},
    {"multipage", &image_files_entry::multipage},
    {"repl_img_ext", &image_files_entry::repl_img_ext},
    {"set_img_ext", &image_files_entry::set_img_ext},
    {"org_img_ext", &image_files_entry::org_img_ext},
    {"image_src", &image_files_entry::image_src},
    {"src", &image_files_entry::src},
    {"ext", &image_files_entry::ext},
    {"default_name", &image_files_entry::default_name},
    {"tooltip", &image_files_entry::tooltip},
    {"cmd_init", &image_files_entry::cmd_init},
    {"cmd_prepare", &image_files_entry::cmd_prepare},
    {"cmd_prefix", &image_files_entry::cmd_prefix},
    {"cmd_entry", &image_files_entry::cmd_entry},
    {"cmd_postfix", &image_files_entry::cmd_postfix},
    {"check_options", &image_files_entry::check_options},
    {"check_limits", &image_files_entry::check_limits},
    {"label_text", &image_files_entry::label_text},
    {"par_file", &image_files_entry::par_file},
    {"par_scr", &image_files_entry::par_scr},
};

// A key that the group lacks leaves its field as it was, because the field's present value is
// passed as the default. That is why the label is set before the loop.
image_files_entry read_format(kvn_cfg_item &group)
{
    image_files_entry entry;
    entry.label_text = "No Label text";
    entry.prefix = kvn_cfg_id_get_str(group, "prefix", "unknown");
    // The variant holds a pointer to a member and get_if returns a pointer to that, hence two
    // stars to reach the string.
    for (const format_key &row : KEYS)
        if (auto text = std::get_if<std::string image_files_entry::*>(&row.field))
            entry.**text = kvn_cfg_id_get_str(group, row.key, (entry.**text).c_str());
        else
            entry.*std::get<int image_files_entry::*>(row.field) =
                kvn_cfg_id_get_int(group, row.key, entry.*std::get<int image_files_entry::*>(row.field));
    // Stands until clv_image_files_load puts the job's own name in its place.
    entry.name = entry.default_name;
    return entry;
}

long count(const image_files &files, int kind)
{
    return std::ranges::count(files.entries, kind, &image_files_entry::custom_format);
}

// An entry that is turned down is logged and left out, and the caller is not told, so loading goes
// on. Of two entries with one prefix the first stays, which makes the order of reading matter.
void add_format(image_files &files, image_files_entry entry)
{
    if (!custom_format_is_name(entry.prefix) || // it becomes a part of names in the job's script
        std::ranges::find(files.entries, entry.prefix, &image_files_entry::prefix) != files.entries.end()) {
        LogPrint(LOG_TIME, "%s: ERROR >%s<: prefix >%s< taken or no name\n", __func__, entry.file.c_str(),
                 entry.prefix.c_str());
        return;
    }
    // Counted before the entry is added: the first image format gets 201, the second 202, and
    // intermediates count from 101 in the same way.
    if (entry.custom_format == FORMAT_IMAGE)
        entry.sort_key = 201 + static_cast<int>(count(files, FORMAT_IMAGE));
    else if (entry.custom_format == FORMAT_INTERMEDIATE)
        entry.sort_key = 101 + static_cast<int>(count(files, FORMAT_INTERMEDIATE));
    files.entries.push_back(std::move(entry));
}

// ---- the job's choices ----

std::shared_ptr<kvn_cfg> read_choices(const std::string &path)
{
    // No file yet means no choices, which is fine. Null is kept for a file that is there but
    // cannot be read, so that callers stop instead of writing over it.
    if (!clv_exists(path.c_str()))
        return kvn_cfg_from_mem("");
    std::shared_ptr<kvn_cfg> cfg;
    return kvn_cfg_read_whole(path, cfg) == 0 ? cfg : nullptr;
}

// Custom formats can be a step on the way to others, or only make texts.
bool writes_picture(const image_files_entry &entry)
{
    // Asked of the settings last, since that parses the whole settings string. Formats that are
    // not custom count as soon as they are active and have a name.
    return entry.active && !entry.name.empty() && entry.custom_format != FORMAT_INTERMEDIATE &&
           (entry.custom_format != FORMAT_IMAGE ||
            custom_settings(entry.source.c_str(), {})["fileformat"] != "none");
}

// The texts that an active format writes beside each page, as index strings.
std::vector<std::string> text_files(const image_files_entry &entry, const std::string &image_path)
{
    if (!entry.active || entry.custom_format != FORMAT_IMAGE)
        return {};
    // custom_settings keeps a reference to its sources, so the empty list needs a name and must
    // outlive `set`.
    const custom_intermediates none;
    const custom_settings set(entry.source.c_str(), none);
    std::vector<std::string> files;
    for (const std::string text : {"text_file", "tess_alto", "tess_hocr", "tess_tsv", "tess_text"}) {
        if (!set.on(text) || (text == "text_file" && set["fileformat"] == "copy"))
            continue;
        const std::string &use = set[text + "_use_image_path"];
        // The same three cases as in custom_format_steps::add_path; the two have to agree, or the
        // check for double names looks at other paths than the job writes. A value other than
        // "custom" and "off" means the directory of the images.
        const std::string directory = use == "custom" ? set["custom_image_path"]
                                      : use == "off"  ? set[text + "_path"]
                                                      : image_path;
        files.push_back(directory + '/' + set[text + "_name"]);
    }
    return files;
}

std::string choice_id(const image_files_entry &entry, const char *key)
{
    return kvn_cfg_build_name({"ImageNames", entry.prefix, key});
}

// An image format names its source by prefix and ending: the intermediate "gray" is the source of
// an image format whose image_src is "gray_intermediate".
bool makes_source_of(const image_files_entry &intermediate, const image_files_entry &image)
{
    return image.custom_format == FORMAT_IMAGE &&
           clv_str_same(intermediate.prefix + "_intermediate", image.image_src);
}

// ---- variables ----

constexpr unsigned OF_FORMATS = 0x21b870;
constexpr unsigned OF_ONE_CUSTOM_FORMAT = 1u << 28, OF_CUSTOM_FORMATS = 1u << 29; // editors group them

void add_variable(clv_index_list &list, const std::string &name, int data_typ, unsigned wise,
                  const std::string &prompt, const std::string &otherwise = "")
{
    clv_index_entry entry;
    entry.func = entry.var = name;
    entry.index_typ = INDEX_BUILTIN;
    entry.data_typ = data_typ;
    entry.wise = wise;
    entry.declare = 1;
    entry.prompt = prompt;
    entry.def = otherwise;
    clv_index_list_append(list, std::move(entry));
}

// One variable for each row of the list, named prefix_row. The group bit is added to the row's own
// bits and does not replace them.
void add_custom_variables(clv_index_list &list, const std::string &prefix, unsigned group,
                          const std::string &prompt)
{
    for (const convert_image_var &row : convert_image_get_var_list())
        add_variable(list, prefix + '_' + row.name, row.type, row.wise | group, prompt);
}

} // namespace

// Adds to the entries already there. A file that cannot be read is skipped, and one file may hold
// several formats, one in each group.
void clv_image_files_read_dir(image_files &files, const std::string &directory, int location)
{
    std::vector<std::string> names = dir_list(directory.c_str(), ".image-format");
    std::ranges::sort(names); // the same order on every computer
    for (const std::string &name : names) {
        std::shared_ptr<kvn_cfg> cfg;
        if (kvn_cfg_read_whole(gen_path({directory, name}), cfg) != 0)
            continue;
        kvn_cfg_group_foreach(cfg->root, "ImageFormats", [&](kvn_cfg_item &group) {
            image_files_entry entry = read_format(group);
            entry.file = name;
            entry.location = location;
            add_format(files, std::move(entry));
        });
    }
}

// Can be called again for the same table. Returns 1 before the entries are touched if the choices
// cannot be read or the directory of formats cannot be made.
int clv_image_files_load(image_files &files, const std::string &directory)
{
    std::shared_ptr<kvn_cfg> choices = read_choices(gen_path({directory, "image-names"}));
    const std::string formats = gen_path({directory, "image-formats"});
    const std::string job_format = gen_path({formats, JOB_FORMAT});
    if (!choices || cre_dir(nullptr, formats.c_str()) != CRE_DIR_OK) {
        LogPrint(LOG_TIME, "%s: ERROR read >%s<\n", __func__, directory.c_str());
        return 1;
    }
    if (!clv_exists(job_format.c_str()))
        clv_copy_file(gen_path({files.job_templates_path, JOB_FORMAT}).c_str(), job_format.c_str(),
                      CLV_COPY_KEEP_EXISTING);

    // Built-in entries do not come from the two directories read below, so they stay; the rest
    // would otherwise meet themselves and be turned down as duplicates.
    std::erase_if(files.entries, [](const auto &entry) { return entry.location != FORMAT_BUILT_IN; });
    // The job's directory goes first, so its format wins over a custom one with the same prefix.
    clv_image_files_read_dir(files, formats, FORMAT_JOB);
    clv_image_files_read_dir(files, files.custom_formats_path, FORMAT_CUSTOM);
    for (image_files_entry &entry : files.entries) {
        entry.active =
            entry.usable() && kvn_cfg_id_get_int(choices->root, choice_id(entry, "active"), 0) != 0;
        entry.name = kvn_cfg_id_get_str(choices->root, choice_id(entry, "name"), entry.default_name.c_str());
    }
    // Has to come after the loop: an intermediate's state follows from the image formats' final
    // one and replaces what the choices said.
    image_files_set_sources(files);
    return 0;
}

// The present file is read first and changed, so choices of formats that are not in the table, or
// not usable now, are kept.
int clv_image_files_save(const image_files &files, const std::string &directory)
{
    const std::string path = gen_path({directory, "image-names"});
    std::shared_ptr<kvn_cfg> choices = read_choices(path);
    if (choices)
        for (const image_files_entry &entry : files.entries)
            if (entry.usable()) {
                kvn_cfg_id_set_int(choices->root, choice_id(entry, "active"), entry.active);
                kvn_cfg_id_set_str(choices->root, choice_id(entry, "name"), entry.name.c_str());
            }
    if (choices && kvn_cfg_write_whole(*choices, path) == 0)
        return 0;
    LogPrint(LOG_TIME, "%s: ERROR write >%s<\n", __func__, path.c_str());
    return 1;
}

// Saving comes first because loading takes the choices from the file again. If saving fails
// nothing is loaded, and the choices in memory survive. Loading rebuilds entries, so pointers to
// them do not outlast the call.
int clv_image_files_refresh_entry(image_files &files)
{
    int error = clv_image_files_save(files, files.job_path);
    return error ? error : clv_image_files_load(files, files.job_path);
}

// Returns the first error found, or an empty text. `whose` is set only with an error and points
// into files.entries, so it holds until the table changes.
std::string clv_image_files_check_error(const image_files &files, const image_files_entry **whose)
{
    const auto tell = [whose](const image_files_entry &entry, const std::string &error) {
        if (whose)
            *whose = &entry;
        return entry.label_text + ": " + error;
    };
    // Each pair is looked at once and the later entry gets the blame. Name and ending are compared
    // together, so one name with two endings is no clash.
    for (auto second = files.entries.begin(); second != files.entries.end(); ++second)
        for (auto first = files.entries.begin(); first != second; ++first)
            if (first->name + first->ext == second->name + second->ext && writes_picture(*first) &&
                writes_picture(*second))
                return tell(*second, lang_get_string("common", "Image name double"));
    // Starts with the job's own text file, so a format's text may not take that name either. Two
    // texts of one format clash just like those of two formats.
    std::set<std::string> texts = {files.text_file};
    for (const image_files_entry &entry : files.entries)
        for (const std::string &file : text_files(entry, files.image_path))
            if (!texts.insert(file).second)
                return tell(entry, lang_get_string("common", "Two text files have one name"));
    for (const image_files_entry &entry : files.entries) {
        clv_index_split split = clv_index_string_split(&files.index_list, entry.name.c_str(),
                                                       INDEX_FOR_IMAGE_NAME, INDEX_SPLIT_PATH);
        // Inactive formats are checked here too, as long as they are usable.
        if (std::string error = index_select_first_error(split); entry.usable() && !error.empty())
            return tell(entry, error);
    }
    return "";
}

// An intermediate is not chosen by the user but follows from the image formats made from it. One
// that is merely there locks the file format; one that is active also makes the intermediate
// active. The loop changes intermediates and asks only image formats, so the order of entries does
// not matter.
void image_files_set_sources(image_files &files)
{
    for (image_files_entry &entry : files.entries) {
        if (entry.custom_format != FORMAT_INTERMEDIATE)
            continue;
        auto needs = [&](const image_files_entry &image) { return makes_source_of(entry, image); };
        entry.fileformat_lock = std::ranges::any_of(files.entries, needs);
        entry.active = entry.usable() && std::ranges::any_of(files.entries, [&](const auto &image) {
                           return image.active && needs(image);
                       });
    }
}

void clv_image_files_get_index_list(const image_files &files, clv_index_list &list)
{
    bool has_custom_format = false;
    for (const image_files_entry &entry : files.entries) {
        if (!entry.usable())
            continue;
        if (entry.custom_format) {
            add_custom_variables(list, entry.prefix, OF_ONE_CUSTOM_FORMAT, entry.label_text);
            has_custom_format = true;
        } else if (entry.location != FORMAT_BUILT_IN) {
            // Formats that are not custom get these three names; built-in ones are passed over
            // here but still get the two data file variables below.
            for (const char *name : {"_name", "_full_path", "_ext"})
                add_variable(list, entry.prefix + name, INDEX_STRING, OF_FORMATS, entry.label_text);
        }
        for (const char *name : {"_data_file", "_data_file_content"})
            add_variable(list, entry.prefix + name, INDEX_STRING, 0, "", entry.ext);
    }
    // Added once, however many custom formats there are, and left out if there is none.
    if (has_custom_format)
        add_custom_variables(list, "shipyard", OF_CUSTOM_FORMATS, "Common");
}
