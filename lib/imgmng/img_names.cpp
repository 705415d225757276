/*
 * Gives the pages of an open job their display names and index values by running the job's naming
 * script. load compiles the script and hangs a callback for the index values into the page list.
 * The callback shares the naming block, with its mutex, script and flags, and so may outlive the
 * object. Later calls work on that script under the mutex, and name falls back to the page's file
 * id when there is no script. A callback for page 1 sets a flag that makes the next name call redo
 * the document names first.
 */
#include "imgmng/img_names.h"

#include "config/kvn_cfg.h"
#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_env.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "image/img_type.h"
#include "imgmng/img_page.h"
#include "imgmng/img_transaction.h"
#include "job/page_index.h"
#include "naming/name_image_info.h"
#include "naming/name_job.h"
#include "naming/name_sym_cfg.h"
#include "platform/replace_file.h"

namespace
{

// A variable that is missing, or that is not an integer, leaves the caller's value as it was.
int number_of(const name_script &script, const char *name, int otherwise)
{
    const name_sym *sym = name_symtab_get(script.symtab, name);
    return sym && sym->value.type == NAME_INT ? static_cast<int>(sym->value.number) : otherwise;
}

bool defines(const name_script &script, const char *function)
{
    const name_sym *sym = name_symtab_get(script.symtab, function);
    return sym && sym->value.type == NAME_FUNCTION;
}

} // namespace

img_names::~img_names()
{
    if (const auto store = store_.lock())
        file_list_set_nth_func(*store->list, {});
    // Set before the lock is taken, since the callback reads it without the mutex: a thread
    // passing pages then gives up at its next page, and at most the page in hand is waited for.
    naming_->is_closed = true;
    std::lock_guard lock(naming_->mutex);
    naming_->script = nullptr; // it has the list, which has it
}

// Runs with the mutex held by load and returns the error text, empty on success. The script is put
// into naming_ only at the very end, so each earlier return leaves the job without one.
std::string img_names::compile(const std::shared_ptr<img_store> &store)
{
    const std::string &capture = store->paths.capture;
    if (const std::string &vars = KVN_ENV.file_global_vars; clv_exists(vars.c_str()))
        if (clv_copy_file(vars.c_str(), gen_path({capture, "job", "global-vars"}).c_str()) != 0)
            return lang_get_string("common", "Error copy global varibles.");

    const std::string active = kvn_cfg_get_active_template(capture.c_str());
    const name_job job = {.capture_path = capture.c_str(), .caller_text = active.c_str()};
    const std::string file = gen_path({store->job_files, "num-script"});
    // Filled before the script is compiled, so uses() can answer even when compiling fails. A file
    // that cannot be read counts as empty.
    scripts_ = clv_read_file(file.c_str()).value_or("") +
               clv_read_file(gen_path({store->job_files, "page-index-script"}).c_str()).value_or("");
    const name_init_result made = name_init_script(file.c_str(), job);
    name_script &script = *made.script;
    // The script object is there even after an error, because the text for the log is read out of
    // it.
    if (made.error) {
        const std::string log = gen_path({capture, "log", "name.log"});
        replace_file(log.c_str(), name_get_error_str(script, "Naming script"));
        return lang_get_string("img_mng", "Error init numbering script.");
    }
    // The value set by load, 10000, holds unless the script has its own integer; 0 or less gives
    // up the script.
    max_images_ = number_of(script, "max_images", max_images_);
    if (max_images_ < 1)
        return lang_get_string("img_mng", "ERROR: Max images <= 0. Check numbering script");

    script.images = store->list;
    script.job_files_path = store->job_files;
    has_page_index_ = page_index::is_used(script);
    user_name_copy_ = number_of(script, "user_name_copy", user_name_copy_);
    const std::string tmp = gen_path({KVN_ENV.path_drx_tmp, store->job_name});
    // Only variables that the script already has are set; none is added to its table.
    for (const auto &[name, value] : {std::pair("capture_path", &capture),
                                      {"capture_path_tmp", &tmp},
                                      {"job_files_path", &store->job_files}})
        if (name_symtab_get(script.symtab, name))
            name_symtab_put_val(script.symtab, name, *value);
    naming_->script = made.script;
    return {};
}

// The mutex is held to the end, and set_counters takes it a second time, which works because it is
// recursive. The list gets its new functions even after an error: chain_ is then empty and
// replaces one from an earlier load.
std::string img_names::load(const std::shared_ptr<img_store> &store, const std::string &job_id)
{
    std::lock_guard lock(naming_->mutex);
    naming_->script = nullptr;
    store_ = store;
    has_page_index_ = false;
    max_images_ = 10000;
    user_name_copy_ = img_job_get_property(*store, "JobProperties.CopyUserName");
    const std::string error = compile(store);
    chain_ = {};
    index_ = naming_->script ? std::make_shared<page_index>(*naming_->script) : nullptr;
    // Holds the naming block strongly but the script weakly, so the list does not keep the script
    // alive.
    if (index_ && has_page_index_)
        chain_ = [naming = naming_, its = std::weak_ptr(naming_->script), index = index_,
                  job_id](file_list &list, int previous, int slot, int position) {
            if (naming->is_closed)
                return false;
            std::lock_guard its_turn(naming->mutex);
            const auto script = its.lock();
            // The script may have gone while this thread waited for the mutex, or another load may
            // have put a new one in its place. A callback made for the earlier script then does
            // nothing.
            if (!script || script != naming->script)
                return false;
            naming->has_new_first |= position == 1;
            return index->img_mng_file_list_nth_func(*script, job_id, list, previous, slot, position);
        };
    file_list_set_nth_func(*store->list, chain_, [index = index_] {
        if (index)
            index->store();
    });
    if (!naming_->script)
        return error;
    for (const char *const function : {"__format_init__", "__custom_format_init__"}) // as finalize begins
        if (defines(*naming_->script, function))
            name_exec(*naming_->script, function);
    // Makes the first call of name work out the documents, even if no page has passed the callback
    // yet.
    naming_->has_new_first = true;
    set_counters(store->head());
    return {};
}

// Those of all pages have the values of the first one.
void img_names::name_documents(const img_store &store)
{
    // Needs the mutex and a script, neither of which is checked here; name sees to both.
    naming_->script->mpage_display_list.clear();
    naming_->script->file_check_list.clear();
    name_set_first_page(*naming_->script, *store.list);
    for (const char *const function : {"__format_init__", "__func_generate_multi_page_names__"})
        if (defines(*naming_->script, function))
            name_exec(*naming_->script, function);
}

img_names::page_name img_names::name(int position, const img_list_entry &entry, const char *user_name)
{
    // Page numbers stay 0 and files stays empty on each early return, so the caller gets just the
    // file id.
    page_name result = {img_list_text(entry.image)};
    std::lock_guard lock(naming_->mutex);
    const auto store = store_.lock();
    if (!naming_->script || !store)
        return result;
    naming_->script->display_image_extensions = shows_extensions;
    // Reading the flag also clears it: after a load, the first call names the documents and the
    // next ones skip that, until position 1 passes the callback again.
    if (std::exchange(naming_->has_new_first, false))
        name_documents(*store);
    const char *function = "__func_image_name__";
    // No break, so the last one defined wins: a script with all three functions runs
    // "__name_func_user_display_name__", one without it "__func_generate_display_names__".
    for (const char *better : {"__func_generate_display_names__", "__name_func_user_display_name__"})
        if (defines(*naming_->script, better))
            function = better;
    const bool old_list =
        file_list_get_head(*store->list).head_version < 2; // newer ones have it in the info file
    // Positions count from 1 in the list and from 0 in the script: page 1 is passed as 0.
    const name_page page = {.image_pos = position - 1,
                            .images = file_list_used(*store->list),
                            .has_split = true,
                            .split_page = entry.split_page,
                            .split_count = entry.split_count,
                            .split_group = entry.split_group,
                            .user_name = old_list ? user_name : nullptr};
    name_get_image_info(*naming_->script, result.name.c_str(), store->job_name.c_str());
    if (has_page_index_) // else the names have those of the page that was worked out last
        name_page_indexe_read_result(*naming_->script, result.name);
    if (entry.format > 0 && name_symtab_get(naming_->script->symtab, "image_ext"))
        name_symtab_put_val(naming_->script->symtab, "image_ext", std::string(clv_get_img_ext(entry.format)));
    if (name_exec_script(*naming_->script, function, page).error)
        return result;
    const std::string single = name_get_first_display_name(naming_->script.get(), ""),
                      document = name_get_first_mpage_display_name(naming_->script.get(), "");
    // The page's own name goes before that of its document: with an empty single and a document
    // "A-1" the result is "A-1". With both empty the file id stays.
    if (!single.empty() || !document.empty())
        result.name = single.empty() ? document : single;
    result.files = naming_->script->display_list;
    result.page_number = number_of(*naming_->script, "page_number", 0);
    result.page_number_reverse = number_of(*naming_->script, "page_number_reverse", 0);
    return result;
}

void img_names::work_out(int slot, int position)
{
    const auto store = store_.lock();
    // chain_ is set only where index_ is, so this check covers the call of index_ below too. The
    // mutex is taken inside chain_, not here.
    if (!store || !chain_)
        return;
    chain_(*store->list, file_list_prev(*store->list, slot), slot, position);
    index_->store();
}

std::vector<std::string> img_names::unknown_fields(int slot)
{
    std::vector<std::string> fields;
    std::lock_guard lock(naming_->mutex);
    const auto store = store_.lock();
    const std::string file =
        store ? img_put_place(store->paths, PUT_CMD, img_page_id(slot, store->entry(slot))) : "";
    // Without a script, or without the page's PUT_CMD file, the result is an empty list.
    const auto values = naming_->script && clv_exists(file.c_str()) ? kvn_cfg_read(file.c_str()) : nullptr;
    if (values)
        page_index_unknown(
            *values, *naming_->script,
            [&fields](const std::string &, const kvn_cfg_item &value) { fields.push_back(value.name()); });
    return fields;
}

std::string img_names::fixed_settings() const
{
    std::lock_guard lock(naming_->mutex);
    const name_sym *sym =
        naming_->script ? name_symtab_get(naming_->script->symtab, "settings_fixed") : nullptr;
    return sym && sym->value.type == NAME_STRING ? sym->text : "";
}

void img_names::set_counters(const img_list_head &head)
{
    std::lock_guard lock(naming_->mutex);
    if (naming_->script)
        img_mng_set_scan_counter_vars(head, *naming_->script);
}

// Takes no lock itself; set_counters holds the mutex around it. Counters that the script has no
// variable for are passed over.
void img_mng_set_scan_counter_vars(const img_list_head &head, name_script &script)
{
    for (const auto &[name, count] : IMG_LIST_COUNTERS)
        if (name_sym *sym = name_symtab_get(script.symtab, name))
            name_symtab_set(script.symtab, *sym, head.*count);
}
