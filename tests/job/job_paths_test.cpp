/*
 * Builds naming scripts from path texts and numbering orders, runs the generated functions and
 * compares the variables that they leave behind. The path texts also make a round trip through the
 * index-strings file, which build() writes on the way. Each build() makes a new script, so values
 * such as finalize_path are set after it and before the functions run.
 */
#include "job_script.h"

#include <set>

using testing::HasSubstr;

TEST_F(job_script, keeps_its_paths_in_functions)
{
    paths.text_files = true;
    paths.text[JOB_TEXT_ENTRY] = "";
    paths.text[JOB_IMAGE_PATH] = "%s(finalize_path)\\a \"b\"";
    paths.text[JOB_TEXT_FILE] = "%s(barcode).txt";
    build();
    auto cfg = kvn_cfg_new((folder / "index-strings").c_str(), LOCK_MODE_NONE);
    job_paths read = job_paths_read_index_strings(*cfg);
    EXPECT_EQ(read.text, paths.text);
    EXPECT_TRUE(read.text_files);
    // An empty configuration has none of these functions and reads as the default texts.
    EXPECT_EQ(job_paths_read_index_strings(*kvn_cfg_from_mem("")).text, job_paths().text);

    set("finalize_path", "/out");
    set("barcode", "x\\y");
    for (const char *function : {"__func_image_path__", "__func_text_path__", "__func_text_file__",
                                 "__func_text_entry__", "__func_generate_path_check_list__"})
        run(function, 0, 1);
    EXPECT_EQ(text("image_path"), "/out/a \"b\"");
    EXPECT_EQ(text("__var_text_path__"), "/out/job-name");
    // The backslash in the barcode becomes an underscore, while the slash in finalize_path stays a
    // separator.
    EXPECT_EQ(text("__var_text_file__"), "x_y.txt");
    EXPECT_EQ(text("__var_text_entry__"), "");
    EXPECT_THAT(script->path_check_list, testing::ElementsAre("/out/job-name"));
}

TEST_F(job_script, tells_what_is_wrong_with_a_path)
{
    for (int path = 0; path < JOB_PATHS; ++path)
        EXPECT_EQ(job_paths_check_error(paths, job_path(path), files.index_list), "") << path;
    paths.text[JOB_IMAGE_PATH] = "a*b";
    EXPECT_THAT(job_paths_check_error(paths, JOB_IMAGE_PATH, files.index_list),
                HasSubstr("Image path:ERROR"));
}

TEST_F(job_script, compiles_in_every_numbering_order)
{
    for (const char *kind : {"normal", "backward", "two_step", "magazine", "magazine_duplex", "newspaper",
                             "newspaper_duplex", "bookcradle_odd"}) {
        const std::string name = "__numbering_order_" + std::string(kind) + "__";
        order = name.c_str();
        build();
        // An ASSERT inside build() only leaves build(), so the failure has to stop this loop here.
        ASSERT_FALSE(HasFailure()) << kind;
        std::set<int64_t> pages;
        for (int page = 0; page < 4; ++page) {
            run("__func_numbering_order__", page, 4);
            pages.insert(name_symtab_get(script->symtab, "page_number")->value.number);
        }
        // The set drops duplicates: four entries mean that no page number came twice.
        EXPECT_EQ(pages.size(), 4u) << kind;
    }
}
