/*
 * Reads, writes and compares the layout scripts that hold the index fields of a job and of its
 * pages. For reading, a script is loaded, its field item is found by name, and index_script_add
 * turns the fields into index entries, joining the code of page fields into one function. Writing
 * gives new fields an id; maps of ids to variables, taken before and after an edit, let
 * index_script_renamed tell a renamed variable from a new one.
 */
#include "jobs/index_script.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "jobs/format_options.h"
#include "jobs/index_element.h"
#include "platform/replace_file.h"
#include "script/button_id.h"

#include <algorithm>
#include <cerrno>
#include <unistd.h>

namespace
{

// The forms without their fields. Whoever shows one finds it by these names, and speaks to it by the signals.
constexpr char JOB_FORM[] = R"(
variable "kvn-cfg-t" "kvn-cfg-job";
index_typ = 0;
item vbox "job_usr_var_vbox" {
    top = 1;
    item vbox "job_usr_var_vbox" {
        item frame "job_usr_var_frame" {
            item cfg_box "job_usr_var_box" {
                padding = 2;
                orientation = "horizontal";
                signal_set_cfg = "signal-usr-var-set-cfg";
                signal_get_cfg = "signal-usr-var-get-cfg";
                signal_setup = "signal-usr-var-setup";
                signal_length_ok = "signal-usr-var-length-ok";
                signal_focus = "signal-usr-var-focus";
                signal_changed = "signal-usr-var-changed";
                signal_confirm = "signal-usr-var-confirm";
                signal_set_value = "signal-usr-var-set-value";
                kvn_cfg = "kvn-cfg-job";
                label_x = 246;
                entry_x = 200;
                button_x = 120;
            }
        }
    }
}
)";
// The name of the cfg_box must stay the one that index_script_get_fields looks for; index_typ 1
// sets this form apart from the job's 0.
constexpr char PAGE_FORM[] = R"(
variable "kvn-cfg-t" "kvn-cfg-img-event";
index_typ = 1;
item vbox "img_event_vbox" {
    top = 1;
    item vbox "img_event_box" {
        item frame "img_event_frame" {
            item cfg_box "img_event_cfg_box" {
                padding = 2;
                orientation = 2;
                signal_set_cfg = "signal-img-event-set-cfg";
                signal_get_cfg = "signal-img-event-get-cfg";
                signal_setup = "signal-img-event-setup";
                signal_length_ok = "signal-img-event-length-ok";
                signal_focus = "signal-img-event-focus";
                signal_default = "signal-img-event-default";
                signal_changed = "signal-img-event-changed";
                signal_set_group0 = "signal-img-event-set-group0";
                signal_refresh = "signal-img-event-refresh";
                kvn_cfg = "kvn-cfg-img-event";
                label_x = 140;
                entry_x = 100;
            }
        }
    }
}
)";

// What a field keeps: its value, the one before, and where a counter is on, and begins.
constexpr std::pair<const char *, const char *> VALUES[] = {
    {"", ""}, {"", "_previous"}, {"__", "_on__"}, {"__", "_start__"}};

// Where a field may be used.
constexpr unsigned JOB_FIELD = 0x21fcff, PAGE_FIELD = 0x219c12;

bool is_built_in(const clv_index_list &list, const std::string &variable)
{
    const clv_index_entry *known = index_list_search_entry_by_id(list, variable, ~0u);
    return known && known->index_typ == INDEX_BUILTIN;
}

void add_text(std::string &all, const char *text)
{
    // The line break goes between texts, not before the first or after the last. Null, from a
    // field without that attribute, adds nothing.
    if (text)
        all += (all.empty() ? "" : "\n") + std::string(text);
}

} // namespace

kvn_script_item *index_script_get_fields(kvn_script &script, bool of_pages)
{
    return kvn_script_search_item(script.root, of_pages ? "img_event_cfg_box" : "job_usr_var_box");
}

void index_script_add(kvn_script_item &fields, bool of_pages, const clv_index_list &list,
                      job_index_fields &out)
{
    std::string init, body;
    for (const auto &item : fields.children) {
        // Code is collected before the variable is looked at, so fields that add no entry, being
        // nameless or built in, still bring theirs, in the order of the form.
        add_text(init, kvn_script_get_str(*item, "init"));
        add_text(body, kvn_script_get_str(*item, "body"));
        const std::string variable = kvn_script_get_str(*item, "var", "");
        if (variable.empty())
            continue;
        if (is_built_in(list, variable)) {
            out.built_in.push_back(variable);
            continue;
        }
        clv_index_entry entry;
        entry.func = entry.var = variable;
        entry.prompt = kvn_script_get_str(*item, "label", "");
        entry.help = kvn_script_get_str(*item, "help", "");
        entry.def = kvn_script_get_str(*item, "default_value", "");
        entry.data_typ = kvn_script_get_int(*item, "data_typ", INDEX_TEXT);
        entry.storage_class = kvn_script_get_int(*item, "storage_class", 0);
        entry.len = kvn_script_get_int(*item, "length", 0);
        entry.min = kvn_script_get_int(*item, "min", 0);
        entry.max = kvn_script_get_int(*item, "max", 0);
        entry.declare = 1; // nobody else does
        entry.wise = of_pages ? PAGE_FIELD : JOB_FIELD;
        entry.index_typ = of_pages ? INDEX_PAGE : INDEX_JOB;
        clv_index_list &own = of_pages ? out.page : out.job;
        // A repeated variable moves to the place of its last field: fields for "size", "color" and
        // "size" leave "color", "size", with the attributes of the third.
        std::erase_if(
            own, [&](const clv_index_entry &row) { return row.func == variable; }); // the last one counts
        own.push_back(std::move(entry));
    }
    if (!of_pages)
        return;
    // One function holds the code of all page fields. It is replaced as a whole on each call, so
    // the page form has to be added in one go.
    out.count_on.func = "__func_page_indexe__";
    out.count_on.index_typ = INDEX_BUILTIN;
    out.count_on.data_typ = INDEX_INT_FUNCTION;
    out.count_on.init = std::move(init);
    out.count_on.body = std::move(body);
}

kvn_script_ptr index_script_new(bool of_pages)
{
    return kvn_script_load_from_mem(of_pages ? PAGE_FORM : JOB_FORM,
                                    of_pages ? "img-cmd-script" : "job-var-script");
}

bool index_script_write(kvn_script &script, bool of_pages, const std::string &path)
{
    // The script must have its field item, as one from index_script_new does.
    const auto &fields = index_script_get_fields(script, of_pages)->children;
    // A file that was not there counts as removed; any other failure to delete it is reported.
    if (fields.empty())
        return unlink(path.c_str()) == 0 || errno == ENOENT;
    const auto is_counter = [](const auto &field) {
        return kvn_script_get_int(*field, "element", 0) == ELEMENT_JOB_COUNTER;
    };
    // Set on every write with fields, so that it goes back to 0 when the last job counter is taken
    // out.
    kvn_script_set_int(*script.root.children.front(), "disable_create_button",
                       std::ranges::any_of(fields, is_counter));
    // A field that has an id keeps it, since index_script_renamed recognizes a field by nothing
    // else.
    for (const auto &field : fields)
        if (!kvn_script_get_str(*field, "remote_id"))
            kvn_script_item_add_attr(*field, ATTR_STRING, "remote_id",
                                     kvn_script_gen_button_id("pi").c_str());
    return replace_file(path.c_str(), [&script](FILE *file) {
               kvn_script_print_script(script, file);
               return 0;
           }) == REPLACE_OK;
}

std::map<std::string, std::string> index_script_variables(const std::string &directory, bool of_pages)
{
    std::map<std::string, std::string> variables;
    const std::string path = gen_path({directory, of_pages ? "page-index-script" : "job-index-script"});
    const kvn_script_ptr script =
        clv_exists(path.c_str()) ? kvn_script_load_from_file(path.c_str()) : nullptr;
    // For a repeated id, emplace keeps the first field. Fields without an id share the empty key,
    // which index_script_renamed passes over, so renames are noticed for fields that have been
    // written with an id.
    if (const kvn_script_item *const form = script ? index_script_get_fields(*script, of_pages) : nullptr)
        for (const auto &field : form->children)
            variables.emplace(kvn_script_get_str(*field, "remote_id", ""),
                              kvn_script_get_str(*field, "var", ""));
    return variables;
}

// A field counts as renamed if both maps have its id with different, non-empty variables; one that
// was removed or added gives nothing. Each renamed field yields four pairs: "size" to "paper" also
// gives "size_previous" to "paper_previous", "__size_on__" to "__paper_on__" and "__size_start__"
// to "__paper_start__", so that the values kept for it can follow.
index_renamed index_script_renamed(const std::map<std::string, std::string> &before,
                                   const std::map<std::string, std::string> &now)
{
    index_renamed renamed;
    for (const auto &[id, variable] : before)
        if (const auto field = now.find(id); !id.empty() && !variable.empty() && field != now.end() &&
                                             !field->second.empty() && field->second != variable)
            for (const auto &[begin, end] : VALUES)
                renamed.emplace(begin + variable + end, begin + field->second + end);
    return renamed;
}

job_index_fields index_script_read(const std::string &directory)
{
    clv_index_list known;
    // Needed before the loop: index_script_add has to tell built-in variables from the user's own.
    clv_index_get_builtin_list(known);
    job_index_fields fields;
    // The function itself is stored, not its result: the code depends on a format and a job path,
    // which are not known here.
    fields.options_code = format_options_get_code;
    for (const bool of_pages : {false, true}) {
        const std::string path = gen_path({directory, of_pages ? "page-index-script" : "job-index-script"});
        // A missing file is the normal state of a form without fields and isn't logged, unlike one
        // that can't be loaded or lacks the field item.
        if (!clv_exists(path.c_str()))
            continue;
        const kvn_script_ptr script = kvn_script_load_from_file(path.c_str());
        kvn_script_item *const form = script ? index_script_get_fields(*script, of_pages) : nullptr;
        if (form)
            index_script_add(*form, of_pages, known, fields);
        else
            LogPrint(LOG_TIME, "index_script_read: WARNING >%s< has no fields\n", path.c_str());
    }
    return fields;
}
