/*
 * Gives tests a job in a temporary folder and the means to turn it into a running naming script. A
 * test changes files, trace, paths or order, calls build() and then sets variables and runs
 * functions on the script that build() left. For whole jobs, commands() goes through all pages and
 * returns the command text, which read_commands() splits into calls. The script keeps its state
 * from one run to the next, so the order of runs matters.
 */
#pragma once

#include "foundation/clv_args.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"
#include "job/image_files_functions.h"
#include "job/job_paths.h"
#include "job/trace_log.h"
#include "naming/clv_index_script.h"
#include "naming/name_builtin.h"
#include "naming/name_job.h"
#include "naming/name_numbering.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

// A job with its files, whose naming script is built as the job window does and run as finalize does.
class job_script : public testing::Test
{
protected:
    job_script()
    {
        // The index list starts with the built-in variables; build() copies it and adds the job's
        // own functions to the copy.
        files.job_path = folder.path();
        files.custom_formats_path = folder / "custom";
        files.job_templates_path = folder / "templates";
        clv_index_get_builtin_list(files.index_list);
        std::filesystem::create_directory(folder / "info");
    }

    // The prefix has to belong to an entry that exists, because the result of the search is
    // dereferenced at once.
    image_files_entry &format(const std::string &prefix)
    {
        return *std::ranges::find(files.entries, prefix, &image_files_entry::prefix);
    }

    // Sets the state of each entry, so formats that are not named are switched off and an empty
    // list switches off all of them.
    void activate(const std::vector<std::string> &prefixes)
    {
        for (image_files_entry &entry : files.entries)
            entry.active = std::ranges::find(prefixes, entry.prefix) != prefixes.end();
    }

    clv_index_list functions()
    {
        clv_index_list list;
        EXPECT_EQ(clv_image_files_get_function_list(files, list), 0);
        return list;
    }

    // As the job window keeps them in the job's file.
    clv_index_list index_strings()
    {
        clv_index_list list;
        auto add = [&](const char *function, const std::string &body, int call_typ) {
            clv_index_entry &entry = list.emplace_back();
            entry.func = function;
            entry.body = body;
            entry.call_typ = call_typ;
        };
        add("__func_meta_data_set__", "<NoMetaDataSet></NoMetaDataSet>", PRINTF_META_DATA_FILE);
        add("__func_tag_data_set__", "<NoMetaDataSet></NoMetaDataSet>", PRINTF_TAG_DATA_FILE);
        add("__func_numbering_order__", image_name_numbering_order_get_function(order), INDEX_CALL_NONE);
        // Belongs to the entry added just before, so nothing may be added in between.
        list.back().init = image_name_numbering_order_get_fixed(order);
        clv_trace_log_get_function_list(trace, list);
        job_paths_get_function_list(paths, list);
        clv_index_list own = functions();
        list.insert(list.end(), own.begin(), own.end());
        // The list goes to disk and back, so the script is built from what the file really keeps.
        // Clearing it first makes sure that no entry survives by staying in memory.
        EXPECT_EQ(clv_index_list_write_file(list, folder / "index-strings", "IndexStrings.Default"), 0);
        list.clear();
        EXPECT_EQ(clv_index_list_read_file(list, folder / "index-strings", "IndexStrings.Default"), 0);
        return list;
    }

    // Joins the built-in variables, the job's functions and the entries of the image files, writes
    // them as num-script and loads that file. An ASSERT here returns to the caller without ending
    // the test, so a caller that can't go on has to look at HasFailure().
    void build()
    {
        clv_index_list list = files.index_list, own = index_strings();
        list.insert(list.end(), own.begin(), own.end());
        clv_image_files_get_index_list(files, list);
        ASSERT_EQ(index_build_name_script(list, folder.path(), "num-script"), "");
        script =
            name_new_from_file((folder / "num-script").c_str(), [this](const char *text) { said += text; });
        script->writes = true; // as in finalize
        ASSERT_EQ(script->error, NAME_ERR_NONE) << said << read_text(folder / "num-script");
        // Drops the messages of loading, so that run() reports only what came later.
        said.clear();
    }

    void set(const char *name, const name_new_value &value)
    {
        EXPECT_EQ(name_symtab_put_val(script->symtab, name, value), 0);
    }
    // The variable has to exist, since the symbol is dereferenced without a check.
    std::string text(const char *name) const { return name_symtab_get(script->symtab, name)->text; }

    // Pages count from 0 but file names from 1: page 0 gets the file_id 0000/0001 and the image
    // images/0000/0001, while its info file is info0.
    void set_page(int page)
    {
        std::string id = clv_strdup_printf("0000/%04d", page + 1);
        set("file_id", id);
        set("info_src", folder / ("info" + std::to_string(page)));
        set("custom_info_src", folder / ("custom-info" + std::to_string(page)));
        for (const char *name : {"image_tmp", "info_tmp"})
            set(name, folder / ("tmp/info/" + id));
        for (const char *name : {"image_src", "image_src_org", "preview_src"})
            set(name, folder / ("images/" + id));
    }

    // The commands that finalize gets for this many pages; their images are images/0000/0001 and so on.
    std::string commands(int pages)
    {
        char *out = nullptr;
        size_t size = 0;
        FILE *file = open_memstream(&out, &size);
        set("__var_finalize_cmd_fp__", name_new_value::ptr(script->files.lend(file)));
        for (const char *name : {"capture_path", "finalize_path", "dravex_tmp_dir"})
            set(name, folder.path());
        for (const char *name : {"image_ext", "preview_ext"})
            set(name, "jpg");
        set("capture_path_tmp", folder / "tmp");
        set("multi_page_status_file", folder / "tmp/status");
        set("images", pages);
        set("file_id", "multi-page");
        // These run once, before the first page, because the commands of the pages build on the
        // names and formats they set up.
        for (const char *function : {"__func_image_path__", "__format_init__", "__custom_format_init__",
                                     "__func_generate_multi_page_names__"})
            run(function, 0, pages);
        for (int page = 0; page < pages; ++page) {
            fprintf(file, "position %d\n", page);
            set_page(page);
            set("images_processed", page + 1);
            run("__func_generate_finalize_cmds__", page, pages);
        }
        fprintf(file, "single\n");
        set("page_number", 1'000'000'000);
        // Sorted before print_all writes the lists; the postfix commands come after every list in
        // the text.
        name_multi_page_list_sort(script->multi_page_lists);
        run("__func_generate_multi_page_prefixe__", pages, pages);
        run("__func_generate_multi_page_postfixe__", pages, pages);
        name_multi_page_list_print_all(file, script->multi_page_lists, false);
        EXPECT_EQ(pdftk_mpage_list_print(script->pdftk_mpage, file), 0);
        EXPECT_EQ(name_pdftk_mpage_list_print_all(file, script->pdftk_mpage_lists), 0);
        EXPECT_EQ(name_mpage_list_list_print_all(file, script->mpage_lists), 0);
        run("__func_generate_finalize_postfix_cmds__", pages, pages);
        // The stream brings out and size up to date when it is closed, so they are read only after
        // this. The buffer is then ours to free.
        fclose(file);
        std::string all(out, size);
        free(out);
        return all;
    }

    // The page counts from 0. A script error is let through here, so a test that must not have one
    // looks at last_error itself.
    void run(const char *function, int page, int pages)
    {
        name_exec_script(*script, function, {.image_pos = page, .images = pages});
        last_error = script->error;
        EXPECT_THAT(last_error, testing::AnyOf(NAME_ERR_NONE, NAME_ERR_SCRIPT)) << function << said;
    }

    // A "call" command, as finalize reads it from the command file.
    struct call {
        std::string output;
        std::vector<std::string> arguments;
    };
    // Without what "callext" changes in a file that is there. Fails on anything that is no command.
    static std::vector<call> read_commands(const std::string &text)
    {
        auto lex = clv_lex_new({}, LEX_ESCAPES | LEX_NEWLINE_BLANK);
        clv_lex_set_buf(*lex, clv_lex_buf_mem_new(text));
        std::vector<call> calls;
        auto string = [&] {
            std::string value = lex_get_str(*lex).value_or("no string");
            EXPECT_NE(value, "no string") << text;
            return value;
        };
        // A failure from earlier in the test ends the loop as well, and the list then stays short
        // or empty.
        while (!lex_take(*lex, LEX_END) && !HasFailure()) {
            std::string command = clv_next_token(*lex).text;
            if (command == "call") {
                if (clv_token_look_ahead(*lex).text == "unicode")
                    clv_next_token(*lex);
                // Two numbers precede the output. They only have to be there; their values are
                // dropped.
                EXPECT_TRUE(lex_get_int(*lex) && lex_get_int(*lex)) << text;
                std::string output = string();
                calls.push_back({output, gen_argv(string())});
            } else if (command == "copy") {
                std::string from = string(), to = string();
                // A copy is listed like a call: the target is the output, and the arguments are
                // "copy", source and target.
                calls.push_back({to, {command, from, to}});
            } else if (command == "callext") {
                // Skips to the semicolon. The end of the text stops it too, or a missing semicolon
                // would keep it here for ever.
                while (!lex_take(*lex, ';') && clv_next_token(*lex).id != LEX_END) {
                }
            } else if (command == "delete_file") {
                // The path has to be consumed, or it would be read as the next command.
                string();
            } else if (command == "position") {
                EXPECT_TRUE(lex_get_int(*lex)) << text;
            } else {
                EXPECT_THAT(command, testing::AnyOf("single", "multi")) << text;
            }
        }
        return calls;
    }

    temp_folder folder;
    image_files files;
    trace_log trace;
    job_paths paths;
    // Only the pointer is kept, so a name put together at run time has to outlive build().
    const char *order = "__numbering_order_normal__";
    // Empty until build() has run; set(), text(), run() and commands() all need it.
    std::shared_ptr<name_script> script;
    std::string said;
    int last_error = 0;
};
