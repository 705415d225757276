/*
 * Tries out a job's naming script on a given number of imagined pages and collects the names and
 * log texts that come out. index_test_run loads the script and the job's values; a tester then
 * fills the fields, finds the paths, names the documents and goes through the pages. Results pass
 * through the script's symbol table: a function is run, then the variable it sets is read. A
 * failing function does not stop the run: the first message is kept, and later steps go on with a
 * placeholder or without that output.
 */
#include "naming/index_test.h"

#include "config/kvn_cfg_whole.h"
#include "config/kvn_env.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "naming/name_job.h"
#include "naming/name_sym_cfg.h"

#include <set>

namespace
{

// Good for one run, as the block count, the known file names and the samples are not reset. It
// works on the caller's script and result, which must outlive it.
class tester
{
public:
    tester(name_script &script, std::shared_ptr<kvn_cfg> fields, int images, index_test &result)
        : script_(script), fields_(std::move(fields)), images_(images), result_(result)
    {
    }
    void run()
    {
        fill_fields({.image_pos = 0, .images = images_}); // documents are named by the first page
        // A script need not have these two. They are looked up first because exec would note a
        // missing one as an error.
        for (const char *function : {"__format_init__", "__custom_format_init__"}) // as finalize begins
            if (name_symtab_get(script_.symtab, function))
                exec(function);
        find_paths();
        exec("__func_generate_multi_page_names__");
        for (const std::string &name : script_.mpage_display_list)
            result_.documents.push_back(add_file(result_.image_path, name));
        for (int position = 0; position < images_; ++position) {
            const name_page page = {.image_pos = position, .images = images_, .has_split = true};
            // The first page is filled a second time here. Position 0 loads the persistent and
            // evolving fields again, so a counter with a first value in the template starts over
            // after the documents.
            fill_fields(page);
            exec("__func_generate_display_names__", page);
            for (const std::string &name : script_.display_list)
                result_.images.push_back(add_file(result_.image_path, name));
            if (has_trace_log_)
                add_trace_log_entry(page);
            if (has_text_files_)
                add_text_file(page);
        }
        // Asks for the log's path and not for has_trace_log_, so the closing text is still tried
        // after an entry has failed.
        if (!result_.trace_log.empty() && exec("__func_trace_log_postfix__"))
            if (const std::string postfix = text("__var_trace_log_postfix__", ""); !postfix.empty())
                result_.trace_log_lines.push_back(postfix);
    }

private:
    // False, logged: there is no such function, or it failed.
    bool exec(const char *function, const name_page &page = {})
    {
        // Cleared so that the message fetched below belongs to this call. Errors other than
        // NAME_ERR_EXEC_SCRIPT count as done.
        script_.messages.clear();
        const bool done = name_exec_script(script_, function, page).error != NAME_ERR_EXEC_SCRIPT;
        if (!done && result_.why_not.empty())
            result_.why_not = name_get_last_error(script_);
        return done;
    }
    std::string text(const char *variable, const char *otherwise) const
    {
        // `otherwise` stands in for a missing variable or one of another type; an empty text is
        // returned as it is.
        const name_sym *sym = name_symtab_get(script_.symtab, variable);
        return sym && sym->value.type == NAME_STRING ? sym->text : otherwise;
    }
    int number(const char *variable) const
    {
        const name_sym *sym = name_symtab_get(script_.symtab, variable);
        return sym && sym->value.type == NAME_INT ? static_cast<int>(sym->value.number) : 0;
    }
    // What the function leaves in the variable.
    std::string made_by(const char *function, const char *variable, const char *otherwise,
                        const name_page &page = {})
    {
        return exec(function, page) ? text(variable, otherwise) : otherwise;
    }
    std::string path_made_by(const char *function, const char *variable)
    {
        // The image path stands in for a path that failed or is empty, so find_paths must set it
        // first.
        const std::string path = made_by(function, variable, "");
        return path.empty() ? result_.image_path : path;
    }
    std::string add_file(const std::string &folder, const std::string &name, bool is_written = true)
    {
        const std::string path = folder.empty() ? name : gen_path({folder, name});
        // All kinds of files share one set, so a text file with the path of an image is noticed
        // too. The first clash is the one kept. A file that is switched off gets its path but is
        // not counted.
        if (is_written && !files_.insert(path).second && result_.double_name.empty())
            result_.double_name = path;
        return path;
    }

    void find_paths()
    {
        result_.trace_log_on = number("__var_trace_log_on__") != 0;
        // Stays 0 when the log is off, and the entries then come without block texts.
        if (result_.trace_log_on)
            pages_in_block_ = number("__var_trace_log_entry_schema__");
        if (exec("__func_image_path__")) {
            result_.image_path = text("image_path", "");
            if (result_.image_path.empty()) // finalize refuses such a job
                result_.image_path = "unknown-image-path";
        }
        const std::string texts = path_made_by("__func_text_path__", "__var_text_path__");

        const std::string trace_log = made_by("__func_trace_log_file__", "__var_trace_log_file__", "");
        has_trace_log_ = !trace_log.empty();
        if (has_trace_log_) {
            result_.trace_log = add_file(path_made_by("__func_trace_log_path__", "__var_trace_log_path__"),
                                         trace_log, result_.trace_log_on);
            if (exec("__func_trace_log_prefix__"))
                result_.trace_log_lines.push_back(text("__var_trace_log_prefix__", ""));
        }
        has_text_files_ = !made_by("__func_text_file__", "__var_text_file__", "").empty();
        if (has_text_files_)
            result_.text_path = texts;
        constexpr char SWITCH[] = "__var_text_file_on__"; // not every script has it
        // Without the switch, text files are on exactly when the script names one.
        result_.text_files_on = name_symtab_get(script_.symtab, SWITCH) ? number(SWITCH) : has_text_files_;
    }

    // The page's index fields, as in a job: what each page begins with, and what follows from the page before
    // it, such as a counter.
    void fill_fields(const name_page &page)
    {
        // Local fields start afresh on each page. Persistent and evolving ones are loaded at the
        // first page alone, or a counter would fall back to its first value on every page.
        unsigned storage = NAME_LOCAL | NAME_PREVIOUS;
        if (page.image_pos == 0)
            storage |= NAME_PERSISTENT | NAME_EVOLVING;
        if (fields_)
            for (const auto &form : fields_->root.children()) // one, with the name of the template
                kvn_cfg_values_to_symtab(*fields_, form->name().c_str(), script_, storage);
        for (const char *function : {"__func_page_indexe__", "__func_user_page_indexe__"})
            if (name_symtab_get(script_.symtab, function))
                exec(function, page);
        // What will be read from each page, or typed there, differs from page to page.
        for (name_sym &sym : script_.symtab.symbols)
            if (sym.value.type == NAME_STRING && sym.storage & (NAME_LOCAL | NAME_PERSISTENT) &&
                (sym.text.empty() || samples_.contains(sym.name))) {
                // Remembered because a persistent sample is no longer empty on the next page: an
                // empty field `title` becomes "title-1", then "title-2".
                samples_.insert(sym.name);
                name_symtab_set(script_.symtab, sym, sym.name + '-' + std::to_string(page.image_pos + 1));
            }
    }

    // Some logs have texts before and after so many pages.
    void add_trace_log_entry(const name_page &page)
    {
        std::vector<std::string> &lines = result_.trace_log_lines;
        if (pages_in_block_ && in_block_ == 0)
            lines.push_back(made_by("__func_trace_log_entry_prefix__", "__var_trace_log_entry_prefix__",
                                    "unknown-trace-entry-prefix", page));
        // A failure ends the entries after this page, which still gets a placeholder line.
        has_trace_log_ = exec("__func_trace_log_entry__", page);
        const std::string entry =
            has_trace_log_ ? text("__var_trace_log_entry__", UNKNOWN_ENTRY) : UNKNOWN_ENTRY;
        if (!entry.empty())
            lines.push_back(entry);
        // With blocks of 2 and 5 pages, the text before comes at pages 1, 3 and 5 and the text
        // after at pages 2, 4 and 5: the last page closes a block that is not full.
        if (!pages_in_block_ || (++in_block_ != pages_in_block_ && page.image_pos != images_ - 1))
            return;
        in_block_ = 0;
        lines.push_back(made_by("__func_trace_log_entry_postfix__", "__var_trace_log_entry_postfix__",
                                "unknown-trace-entry-postfix", page));
    }

    void add_text_file(const name_page &page)
    {
        // A copy, since the path in the result may be cleared below before the name is joined to
        // it.
        const std::string folder = result_.text_path;
        has_text_files_ = exec("__func_text_file__", page);
        std::string name = has_text_files_ ? text("__var_text_file__", "") : "";
        if (name.empty())
            name = "unknown-text-file";
        // Run even when the name failed. Both must succeed for the next page to get a text file.
        const bool has_entry = exec("__func_text_entry__", page);
        has_text_files_ = has_text_files_ && has_entry;
        if (!has_text_files_)
            result_.text_path.clear();
        // The lines come in pairs: the path of the file, then its text.
        result_.text_lines.push_back(add_file(folder, name, result_.text_files_on));
        result_.text_lines.push_back(has_entry ? text("__var_text_entry__", UNKNOWN_TEXT) : UNKNOWN_TEXT);
    }

    static constexpr char UNKNOWN_ENTRY[] = "unknown-trace-entry", UNKNOWN_TEXT[] = "unknown-text-entry";
    name_script &script_;
    const std::shared_ptr<kvn_cfg> fields_; // their first values; null: there are none
    const int images_;
    index_test &result_;
    bool has_trace_log_ = false, has_text_files_ = false; // until a function of theirs fails
    int pages_in_block_ = 0, in_block_ = 0;
    std::set<std::string> files_, samples_; // the second: fields without a value of their own
};

} // namespace

index_test index_test_run(const std::string &directory, int images)
{
    index_test result;
    // Without a job's directory: the values of its pages would come into the names.
    const auto [error, script] = name_init_script(gen_path({directory, "num-script"}).c_str(), {});
    // The script object is there even after an error and holds the message.
    if (error) {
        result.why_not = name_get_last_error(*script);
        return result;
    }
    result.compiled = true;
    for (const char *file : {"job-index", "image-names-parameter"}) // such as the job's name
        name_get_job_indexe(*script, gen_path({directory, file}));
    if (const std::string path = kvn_env_get("DEFAULT_FINALIZED_IMAGES_PATH"); !path.empty())
        name_symtab_put_val(script->symtab, "image_path", path);
    if (name_symtab_get(script->symtab, "init_script"))
        name_exec_script(*script, "init_script"); // again: it may use the path
    std::shared_ptr<kvn_cfg> fields;
    // The result is not tested: a null `fields` tells the tester that there are none, and it goes
    // on with the values the script has.
    kvn_cfg_read_whole(gen_path({directory, "page-index"}), fields);
    tester(*script, fields, images, result).run();
    if (!result.double_name.empty())
        LogPrint(LOG_TIME, "index_test: ERROR: Double filename: >%s<\n", result.double_name.c_str());
    return result;
}
