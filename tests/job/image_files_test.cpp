/*
 * Follows formats from their files and the job's choices to the generated functions, the script
 * and the commands. Loading fills files.entries; activate() and format() change the choices there;
 * build() then writes num-script, and commands(n) gives the commands for n pages. A changed choice
 * needs a new build() before it shows in the commands, and variables are set after that build.
 * Some tests stop earlier and compare the bodies of the generated functions, or ask only for name
 * errors.
 */
#include "job_script.h"

#include "foundation/clv_path.h"
#include "job/image_files_misc.h"
#include "naming/function_file.h"
#include "naming/index_test.h"

#include <set>

using testing::_;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace
{

// A custom format as an older program, or a careless hand, may have left it.
std::string format_file(const std::string &prefix, const std::string &more = "",
                        const std::string &functions = "")
{
    // Everything is pasted in as it is, with no escaping, so that a damaged prefix reaches the
    // loader unchanged. What is passed as more lands inside the format's block and has to bring
    // its own line ends.
    return "version=0\nImageFormats {\n  \"NewFormat\" {\n    string prefix \"" + prefix + "\"\n" + more +
           "  }\n}\nFunctionList {\n" + functions + "}\n";
}

class job_formats : public job_script
{
protected:
    std::string body(const clv_index_list &list, const std::string &function)
    {
        // Finds a function by its name. The word "none" tells a missing function from one whose
        // body is empty.
        auto entry = std::ranges::find(list, function, &clv_index_entry::func);
        return entry == list.end() ? "none" : entry->body;
    }
};

} // namespace

TEST_F(job_formats, the_name_function_of_a_new_job)
{
    activate({"tif"});
    build();
    // The order of the generated lines matters: the name is put together, passed through unixpath
    // and given its extension, and only then joined with image_path into tif_full_path.
    EXPECT_THAT(read_text(folder / "num-script"), HasSubstr(R"(function __func_generate_tif_name__
{
  strcpy      (tif_ext, "tif");
  sprintf(tif_name, "%:name:s-%04d" , job_name, page_number);
  sprintf(tif_name, "%:unixpath:s", tif_name);
  repl_img_ext(tif_name, tif_ext, 1);
  create_path (tif_full_path, 0, image_path, tif_name);
}
)"));
}

TEST_F(job_formats, only_active_formats_are_checked_shown_and_made)
{
    // With no format active the functions still exist, with a single newline as body, so that
    // calls to them have something to call.
    clv_index_list none = functions();
    EXPECT_EQ(body(none, "__func_generate_image_file_names__"), "\n");
    EXPECT_EQ(body(none, "__func_output_finalize_cmds__"), "\n");
    EXPECT_THAT(body(none, "__func_generate_path_check_list__"), Not(HasSubstr("image_path")));
    EXPECT_THAT(body(none, "__func_save_image_names__"), HasSubstr("(\"tif_full_path\", tif_full_path);"));

    activate({"pdf", "tif", "tiffassemble"});
    clv_index_list list = functions();
    // tif comes before pdf although activate() named pdf first, so the order is not that of the
    // call. tiffassemble is missing here because it makes one file for the whole job; its name is
    // made in __format_init__.
    EXPECT_EQ(body(list, "__func_generate_image_file_names__"),
              "  __func_generate_tif_name__();\n  __func_generate_pdf_name__();\n");
    EXPECT_EQ(body(list, "__func_generate_file_check_list__"),
              "  __append_file_check_list__(tif_full_path);\n  __append_file_check_list__(pdf_full_path);\n");
    EXPECT_THAT(
        body(list, "__func_generate_path_check_list__"),
        testing::StartsWith("  __append_path_check_list__(image_path);\n  if(__var_text_file_on__) {\n"));
    EXPECT_THAT(body(list, "__func_output_finalize_cmds__"), testing::StartsWith("  if(__vr_recover__) {\n"));
    EXPECT_EQ(body(list, "__func_generate_multi_page_entrys__"),
              "  __func_generate_tiffassemble_entry__();\n");
    EXPECT_THAT(body(list, "__format_init__"),
                testing::StartsWith("  __func_generate_tiffassemble_name__();\n"));
    // The number is kept in def and not in the body, so body() cannot fetch it. All three active
    // formats count, tiffassemble included.
    auto count = std::ranges::find(list, "__var_active_finalize_programs__", &clv_index_entry::func);
    EXPECT_EQ(count->def, "3");
}

TEST_F(job_formats, every_built_in_format_gives_commands_that_finalize_reads)
{
    for (image_files_entry &entry : files.entries)
        entry.active = true;
    build();
    set("__vr_tmp_path__", folder / "tmp/page");
    std::vector<call> calls = read_commands(commands(2));
    std::vector<std::string> outputs;
    // Cuts off the temporary folder, which leaves paths that can be written down below. Each page
    // gives seven outputs and the job five more, 19 in all. The PDF of a page stands there twice
    // because pdf and tesseract share name and extension.
    for (const call &its : calls)
        outputs.push_back(its.output.substr(folder.path().size()));
    const std::string job = "/job-name/job-name";
    EXPECT_THAT(outputs,
                testing::UnorderedElementsAre(
                    job + "-0001.jpg", "/job-name/preview/job-name-0001.jpg", job + "-0001.tif",
                    job + "-0001.pdf", "/tmp/page.pdf", job + "-0001.pdf", "/tmp/tesseract/0000/0001.pdf",
                    job + "-0002.jpg", "/job-name/preview/job-name-0002.jpg", job + "-0002.tif",
                    job + "-0002.pdf", "/tmp/page.pdf", job + "-0002.pdf", "/tmp/tesseract/0000/0002.pdf",
                    job + "-multi-page.tif", job + "-multi-page.pdf", "/tmp/tesseract-mpage.tmp",
                    "/tmp/tesseract/all.pdf", job + "-multi-page.pdf"));
    EXPECT_EQ(said, "");
    // What finalize looks for before it would overwrite anything.
    EXPECT_EQ(std::ranges::count(script->file_check_list, folder / "job-name/job-name-multi-page.tif"), 1);
    EXPECT_EQ(std::ranges::count(script->file_check_list, folder / "job-name/job-name-multi-page.pdf"), 2);

    activate({"image", "tif"});
    build();
    set("__vr_recover__", 1); // the page was virtually rescanned
    set("__vr_tmp_path__", folder / "recovered");
    calls = read_commands(commands(1));
    // Has to be an ASSERT, as the lines below index into calls.
    ASSERT_EQ(calls.size(), 4u);
    EXPECT_EQ(calls[0].output, folder / "recovered");
    EXPECT_EQ(calls[1].output, folder / "recovered-2");
    EXPECT_THAT(calls[2].arguments,
                ElementsAre("kvn-copy", "-create-dir", "-xmp-file", _, calls[1].output, calls[2].output));
}

TEST_F(job_formats, the_index_test_shows_the_files_that_finalize_makes)
{
    activate({"tif", "pdfassemble"});
    build();
    const index_test test = index_test_run(folder.path(), 2);
    const std::string job = "/finalize-path/job-name/job-name-";
    EXPECT_THAT(test.images, ElementsAre(job + "0001.tif", job + "0002.tif"));
    EXPECT_THAT(test.documents, ElementsAre(job + "multi-page.pdf"));
    EXPECT_EQ(test.double_name, "");

    clv_index_entry text = function_new("folio"), statements = function_new("sheet");
    text.body = "f%03d(page_number)";
    // Here the body is a list of statements with its own return, while folio's body is a name
    // pattern. The counter in init lives on between pages: page 1 raises it from 0 to 1 and gives
    // f001-1, page 2 gives f002-2. A second call within one page would push the number past the
    // page's.
    statements.call_typ = INDEX_CALL_NONE;
    statements.init = "int sheets = 0;";
    statements.body = "sheets = sheets + 1;\nreturn(msprintf(\"%d\", sheets));";
    ASSERT_EQ(function_file_write({text, statements}, folder / "functions"), 0);
    // The functions must be in files.index_list before build(), or the new name would refer to
    // functions that the job does not have.
    ASSERT_EQ(clv_index_list_read_file(files.index_list, folder / "functions", FUNCTION_LIST), 0);
    format("tif").name = "%s(folio())-%s(sheet())";
    build();
    EXPECT_THAT(index_test_run(folder.path(), 2).images,
                ElementsAre("/finalize-path/job-name/f001-1.tif", "/finalize-path/job-name/f002-2.tif"));
}

TEST_F(job_formats, a_file_name_cannot_change_a_command)
{
    activate({"tif"});
    format("tif").name = "%s(barcode)";
    build();
    // The last value is an absolute path, and the result still lies below job-name, as
    // job-name/etc/x.tif. In the second, the inner line break becomes a blank and the one at the
    // end is dropped.
    for (const auto &[bad, name] : {std::pair{"x\" --evil \"", "x_ --evil _"},
                                    {"x\n-if\n", "x -if"},
                                    {"../../x", "__/__/x"},
                                    {"/etc/x", "/etc/x"}}) {
        set("barcode", bad);
        const std::vector<call> calls = read_commands(commands(1));
        ASSERT_EQ(calls.size(), 1u) << bad;
        EXPECT_EQ(calls[0].output, gen_path({folder.path(), "job-name", std::string(name) + ".tif"}));
        // The whole name arrives as one argument, blanks included; were it split, the last
        // argument would be only its tail.
        EXPECT_EQ(calls[0].arguments.back(), calls[0].output);
    }
    // A ".." in the pattern itself is not replaced like one from a barcode: the job reports an
    // invalid path and gives no tiffassemble command.
    format("tif").name = "../%s(barcode)";
    build();
    EXPECT_THAT(commands(1), Not(HasSubstr("tiffassemble")));
    EXPECT_THAT(said, HasSubstr("invalid path"));
}

TEST_F(job_formats, long_values_that_differ_only_at_their_end_make_two_names)
{
    activate({"tif"});
    format("tif").name = "%s(barcode)";
    build();
    std::set<std::string> names;
    // The values are 231 characters long and differ in the last one only. One name in the set
    // would mean that the end was lost, three that the same value does not give the same name
    // twice.
    for (const char *end : {"1", "2", "1"}) {
        set("barcode", std::string(230, 'n') + end);
        names.insert(read_commands(commands(1)).at(0).output);
    }
    EXPECT_EQ(names.size(), 2u);
}

TEST_F(job_formats, choices_and_format_files_are_kept_with_the_job)
{
    std::filesystem::create_directories(folder / "templates");
    std::filesystem::create_directories(folder / "custom");
    folder.file("templates/shipyard_01.image-format",
                format_file("shipyard_01", "int custom_format 1\nstring image_src \"STEP_intermediate\"\n"));
    folder.file("custom/a.image-format", format_file("step", "int custom_format 2\n"));
    // Claims the prefix of a built-in format, and the next file one that could not stand in a
    // function name. The count after the load shows whether such a file was taken in.
    folder.file("custom/b.image-format", format_file("tif"));
    folder.file("custom/c.image-format", format_file("x(); evil"));
    folder.file("custom/d.image-format", format_file("plain", "string ext \"txt\"\n"));
    ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
    ASSERT_EQ(files.entries.size(), 11u);
    EXPECT_EQ(format("shipyard_01").location, FORMAT_JOB);
    EXPECT_TRUE(format("step").fileformat_lock);

    activate({"shipyard_01", "tif"});
    format("tif").name = "a \"b\"";
    // Reading the formats again must keep what was chosen, quotes in the name included, and must
    // not add an entry a second time.
    ASSERT_EQ(clv_image_files_refresh_entry(files), 0);
    EXPECT_EQ(files.entries.size(), 11u);
    EXPECT_TRUE(format("tif").active);
    EXPECT_TRUE(format("step").active); // made for shipyard_01
    EXPECT_FALSE(format("pdf").active);
    EXPECT_EQ(format("tif").name, "a \"b\"");

    // plain was not activated, yet its variables have to be there as well.
    clv_index_list variables;
    clv_image_files_get_index_list(files, variables);
    for (const char *name : {"shipyard_01_full_path", "shipyard_checksum", "plain_ext", "tif_data_file"})
        EXPECT_NE(std::ranges::find(variables, name, &clv_index_entry::var), variables.end()) << name;

    // When the saved choices cannot be read, the refresh returns 1 and leaves the file as it is;
    // writing it anew would lose what can still be mended by hand.
    folder.file("image-names", "} damaged");
    EXPECT_EQ(clv_image_files_refresh_entry(files), 1);
    EXPECT_EQ(read_text(folder / "image-names"), "} damaged");
    clv_index_list list;
    EXPECT_EQ(clv_image_files_get_function_list(files, list), 1);
}

TEST_F(job_formats, a_job_leaves_the_formats_of_the_installation_as_they_are)
{
    std::filesystem::create_directories(folder / "custom");
    const std::string text = format_file(
        "shared", "int custom_format 1\nstring source \"fileformat:tiff\"\nstring cmd_entry \" \"\n");
    const std::string path = folder.file("custom/a.image-format", text);
    ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
    activate({"shared"});
    format("shared").name = "my-%04d(page_number)";
    build();
    EXPECT_EQ(read_text(path), text);
    // The job's own name goes into its script, where "my-%04d(page_number)" is split into the
    // format text "my-%04d" and its argument.
    EXPECT_THAT(read_text(folder / "num-script"), HasSubstr("\"my-%04d\""));
}

TEST_F(job_formats, a_new_format_gets_a_name_of_its_own)
{
    std::filesystem::create_directories(folder / "image-formats");
    std::filesystem::create_directories(folder / "custom");
    // A number counts as taken in either folder: 01 is used in the job and 02 in the custom
    // folder, which leaves 03. The files are empty, so their names alone decide.
    folder.file("image-formats/shipyard_01.image-format", "");
    folder.file("custom/shipyard_02.image-format", "");
    EXPECT_EQ(clv_custom_format_new_prefix(folder.path(), folder / "custom"), "shipyard_03");
}

TEST_F(job_formats, custom_formats_bring_their_functions)
{
    std::filesystem::create_directories(folder / "image-formats");
    folder.file(
        "image-formats/x.image-format",
        format_file("x",
                    "int custom_format 1\nstring source \"use_image_path:yes\"\nstring cmd_entry \" \"\n"));
    ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
    activate({"x"});
    clv_index_list list;
    ASSERT_EQ(clv_image_files_get_function_list(files, list), 0);
    // The format file names no extension, so jpg is what a format gets without one.
    EXPECT_THAT(body(list, "__x_gen_page_file_names__"), HasSubstr("strcpy      (x_ext, \"jpg\");"));
    EXPECT_EQ(body(list, "__custom_format_init__"), "  __x_init__();\n");
    EXPECT_EQ(body(list, "__func_output_finalize_cmds__"), "  __x_gen_page_finalize_cmds__();\n ");
    EXPECT_EQ(body(list, "__func_generate_file_check_list__"), "  __x_gen_file_check__();\n");
    EXPECT_THAT(
        body(list, "__func_generate_path_check_list__"),
        testing::StartsWith("  __x_gen_path_check_list__();\n  __append_path_check_list__(image_path);\n"));
}

TEST_F(job_formats, a_picture_on_the_way_to_others_is_no_file_of_the_page)
{
    std::filesystem::create_directories(folder / "image-formats");
    folder.file("image-formats/step.image-format", format_file("step", "int custom_format 2\n"));
    folder.file("image-formats/x.image-format",
                format_file("x", "int custom_format 1\nstring image_src \"step_intermediate\"\n"));
    ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
    activate({"x"});
    // step is active because x takes its picture, but it must not add a line of its own to the
    // display list.
    EXPECT_EQ(body(functions(), "__func_generate_display_list__"), "  __append_display_list__(x_name);\n");
    EXPECT_TRUE(format("step").active);
}

TEST_F(job_formats, names_are_checked)
{
    EXPECT_EQ(clv_image_files_check_error(files), "");
    activate({"pdf", "tif", "tesseract"});
    // pdf and tesseract make the same name with the same extension, and the message begins with
    // the label of a format concerned. No build() is needed, since the check looks at the choices
    // in files.
    EXPECT_EQ(clv_image_files_check_error(files), "Searchable Single Page PDF: Image name double");
    activate({"pdf", "tif"}); // the same name, but another extension
    EXPECT_EQ(clv_image_files_check_error(files), "");
    // A function that does not exist is found by the same check, before a page would call it.
    format("pdf").name = "%s(no_such)";
    EXPECT_THAT(clv_image_files_check_error(files), HasSubstr("PDF Filename: ERROR: at pos 1:"));
}
