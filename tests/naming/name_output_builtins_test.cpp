#include "compiled_script.h"
#include "config/kvn_cfg.h"
#include "foundation/clv_args.h"
#include "scan/img_msg.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace
{

// A page of a job that is being finalized.
class name_output_builtins_page : public testing::Test
{
protected:
    // `body` finds the folder in `tmp`, and sets `n`.
    compiled_script &run(const std::string &body)
    {
        script.emplace("init { int n = -99; int page_number = 1; int numbering_offset = 1; int images = 6;\n"
                       " int images_processed = 0; string tmp = \"" +
                           folder.path() + "\"; string capture_path_tmp = \"" + folder.path() +
                           "\"; string info_tmp = \"" + folder / "a b" +
                           "\"; string file_id = \"0000/0001\";\n"
                           " string meta_data_file; string meta_data_string; string tag_data_file;\n"
                           " string tag_data_string; string csv_data_file; string csv_data_file_content;\n"
                           " string log_trace_full_path = \"" +
                           folder / "log.txt" + "\"; ptr __var_finalize_cmd_fp__; string path; }\nexec { " +
                           body + " }",
                       all_builtins);
        EXPECT_EQ(script->error, NAME_ERR_NONE) << script->said;
        script->script->capture_path = folder.path();
        script->script->image_src = "0000/0001";
        script->run();
        return *script;
    }

    temp_folder folder;
    std::vector<name_builtin> all_builtins = [] {
        std::vector<name_builtin> all;
        for (auto table : {name_text_builtins, name_output_builtins})
            all.insert(all.end(), table.begin(), table.end());
        return all;
    }();
    std::optional<compiled_script> script;
};

} // namespace

TEST_F(name_output_builtins_page, execute_tells_whether_the_program_did_its_work)
{
    folder.file("no", "#!/bin/sh\necho went wrong\nexit 2\n");
    run(R"(sprintf(path, "sh \"%s/no\"", tmp); sprintf(tmp, "%s\\out\\x", tmp);
           info_tmp = msprintf("%s/log", capture_path_tmp); n = execute(0, tmp, path, info_tmp);)");
    EXPECT_EQ(script->number("n"), 1);
    EXPECT_EQ(read_text(folder / "log"), "went wrong\n");
    EXPECT_TRUE(std::filesystem::is_directory(folder / "out"));
    EXPECT_EQ(script->text("tmp"), folder / "out/x");
    EXPECT_EQ(run(R"(n = execute(0, "", "true.exe", "");)").number("n"), 0);
    EXPECT_EQ(run(R"(n = execute(0, "", "/no-such-program", "");)").number("n"), 1);
    EXPECT_THAT(script->said, HasSubstr("No such file or directory"));
    EXPECT_EQ(run(R"(n = execute(0, "", "", "");)").number("n"), 1);
}

TEST_F(name_output_builtins_page, a_pages_data_goes_into_files_and_variables)
{
    std::filesystem::create_directories(folder / "info/0000");
    folder.file("info/0000/0001.tag", "of an earlier export");
    run(R"(n = __func_printf_meta_data_file__("<a>%s</a>", file_id);
           __func_printf_tag_data_file__("<NoMetaDataSet></NoMetaDataSet>");
           __func_printf_info_data_file__("csv", 0, "%d;", 1); __func_printf_info_data_file__("csv", 1, "2");)");
    EXPECT_EQ(script->number("n"), 1);
    EXPECT_EQ(script->text("meta_data_file"), folder / "info/0000/0001.xmp");
    EXPECT_EQ(read_text(folder / "info/0000/0001.xmp"), "<a>0000/0001</a>");
    EXPECT_EQ(script->text("meta_data_string"), "<a>0000/0001</a>");
    EXPECT_EQ(script->text("tag_data_file"), folder / "info/0000/0001.tag");
    EXPECT_FALSE(std::filesystem::exists(folder / "info/0000/0001.tag"));
    EXPECT_EQ(script->text("csv_data_file"), folder / "info/0000/0001.csv");
    EXPECT_EQ(script->text("csv_data_file_content"), "1;2");

    run(R"(n = __func_printf_data_file__(msprintf("%s/new/all", tmp), "csv", "x");)");
    EXPECT_EQ(read_text(folder / "new/all.csv"), "x");
    EXPECT_EQ(script->text("csv_data_file"), folder / "new/all.csv");

    run(R"(file_id = ""; n = __func_printf_meta_data_file__("text");)"); // no page: only the text
    EXPECT_EQ(script->text("meta_data_string"), "text");
    EXPECT_EQ(script->text("meta_data_file"), "");
    EXPECT_EQ(run("n = __func_printf_meta_data_file__(0);").number("n"), -1);
}

TEST_F(name_output_builtins_page, a_look_at_the_names_shows_a_pages_data_and_writes_none)
{
    run(R"(__func_printf_meta_data_file__("<a/>"); __func_printf_info_data_file__("csv", "%d", page_number);)");
    std::filesystem::remove_all(folder / "info");
    script->script->writes = false;
    name_symtab_put_val(script->script->symtab, "file_id", std::string("0000/0002"));
    name_symtab_put_val(script->script->symtab, "page_number", 7);
    script->run();
    EXPECT_EQ(script->text("meta_data_file"), folder / "info/0000/0002.xmp");
    EXPECT_EQ(script->text("csv_data_file"), folder / "info/0000/0002.csv");
    EXPECT_EQ(script->text("csv_data_file_content"), "7");
    EXPECT_FALSE(std::filesystem::exists(folder / "info"));
}

TEST_F(name_output_builtins_page, the_trace_log_is_made_of_the_pieces_of_all_pages)
{
    run(R"(images_processed = images_processed + 1; page_number = images_processed;
           __var_finalize_cmd_fp__ = fopen(msprintf("%s/cmds", tmp), "a");
           n = __func_generate_trace_cmds__("log", 1, 2); fclose(__var_finalize_cmd_fp__);)");
    while (script->number("images_processed") < script->number("images"))
        script->run();
    EXPECT_EQ(script->said, "");
    EXPECT_EQ(script->number("n"), 0);
    std::vector<std::string> files{"-dst-file", folder / "log.txt"};
    std::string commands;
    for (const char *kind :
         {"prefix", "entry_prefix", "entry", "entry", "entry_postfix", "entry_prefix", "entry", "entry",
          "entry_postfix", "entry_prefix", "entry", "entry", "entry_postfix", "postfix"}) {
        files.push_back(folder / "a b-log_trace." + kind);
        commands += "exec \"__log_gen_trace_" + std::string(kind) + "__\" \"" + files.back() + "\"\n";
    }
    EXPECT_EQ(read_text(folder / "cmds"), commands);
    EXPECT_EQ(gen_argv_from_file((folder / "log_trace").c_str()), files); // for joinfiles
}

TEST_F(name_output_builtins_page, the_trace_log_ends_after_its_last_page_whatever_their_order)
{
    run(R"(images_processed = images_processed + 1; page_number = 7 - images_processed;
           n = __func_generate_trace_cmds__("log", 1, 0);)");
    while (script->number("images_processed") < script->number("images"))
        script->run();
    std::vector<std::string> files =
        gen_argv_from_file((folder / "log_trace").c_str()).value_or(std::vector<std::string>{});
    ASSERT_EQ(files.size(), 10u);
    EXPECT_EQ(files[2], folder / "a b-log_trace.prefix");
    EXPECT_EQ(files[9], folder / "a b-log_trace.postfix");
}

TEST_F(name_output_builtins_page, messages_are_left_at_the_page)
{
    run(R"(__func_image_msg__("Limits", 6, "check", "too \"dark\""); __func_image_msg__("b", 1, "c", "d");)");
    EXPECT_EQ(script->script->image_msg_count, 2);
    EXPECT_TRUE(script->script->has_image_msg);
    std::string path = img_msg_create_file(folder.path(), "0000/0001");
    auto read = [&](const char *id) {
        return kvn_cfg_id_get_str(kvn_cfg_new(path.c_str(), LOCK_MODE_NONE)->root, id, "none");
    };
    EXPECT_EQ(read("Limits.msg"), "too \"dark\"");
    EXPECT_EQ(read("Limits.src"), "check");

    EXPECT_EQ(run(R"(n = __func_image_msg_clear_group__("Limits");)").number("n"), 0);
    EXPECT_EQ(read("Limits.msg"), "none");
    EXPECT_EQ(read("b.msg"), "d");
    EXPECT_EQ(img_msg_rem(folder.path(), "0000/0001"), 0);
    EXPECT_FALSE(std::filesystem::exists(path));
    EXPECT_EQ(run(R"(n = __func_image_msg_clear_group__("Limits");)").number("n"), 0);
}

TEST_F(name_output_builtins_page, values_for_an_info_file_are_written_once)
{
    run(R"(__func_info_file_set_var__("a.name", "x \"y\""); __func_info_file_set_var__("a.size", -5);
           path = msprintf("%s/info", tmp); n = __func_info_file_write_vars__(path);)");
    EXPECT_EQ(script->number("n"), 0);
    auto cfg = kvn_cfg_new((folder / "info").c_str(), LOCK_MODE_NONE);
    EXPECT_EQ(kvn_cfg_id_get_str(cfg->root, "a.name", ""), "x \"y\"");
    EXPECT_EQ(kvn_cfg_id_get_int(cfg->root, "a.size", 0), -5);
    EXPECT_TRUE(script->script->info_file_list.empty());
    EXPECT_EQ(run(R"(n = __func_info_file_write_vars__(msprintf("%s/no/such", tmp));)").number("n"), 1);
    folder.file("info", "string a \"kept\"\n} damaged");
    EXPECT_EQ(run(R"(__func_info_file_set_var__("b", 1);
                     n = __func_info_file_write_vars__(msprintf("%s/info", tmp));)")
                  .number("n"),
              1);
    EXPECT_EQ(read_text(folder / "info"), "string a \"kept\"\n} damaged");
}

TEST_F(name_output_builtins_page, a_path_that_would_change_a_command_ends_the_export)
{
    const struct {
        const char *name;
        bool valid;
    } CASES[] = {{"a b..tif", true}, {"a\\\"b", false}, {"a\\nb", false}, {"../b", false}, {"a/..", false}};
    for (auto &[name, valid] : CASES) {
        std::string create = "create_path(path, 0, tmp, \"" + std::string(name) + "\"); n = 1;";
        run(create);
        EXPECT_EQ(script->number("n"), 1) << name; // names are shown as they are
        run("__var_finalize_cmd_fp__ = fopen(\"/dev/null\", \"w\"); " + create);
        EXPECT_EQ(script->number("n"), valid ? 1 : -99) << name;
        EXPECT_EQ(script->text("path").empty(), !valid) << name;
        EXPECT_EQ(script->script->error, valid ? NAME_ERR_NONE : NAME_ERR_SCRIPT) << name;
    }
}
