#include "naming/name_job.h"

#include "naming/name_predefined.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

const std::string &text(const name_script &script, const char *name)
{
    return name_symtab_get(script.symtab, name)->text;
}
int number(const name_script &script, const char *name)
{
    return static_cast<int>(name_symtab_get(script.symtab, name)->value.number);
}

// The program's environment, for as long as the test runs.
struct host_in_test {
    explicit host_in_test(const name_host &host)
    {
        name_get_host = [host] { return host; };
    }
    ~host_in_test() { name_get_host = before; }
    std::function<name_host()> before = name_get_host;
};

// What a new job's script says of a page's TIFF file.
constexpr char SCRIPT[] = R"(
init { string monday = "Montag"; int runs = 0; int first = 0; }
function init_script { first = images + 1; }
function __func_user_page_indexe__ { }
function __func_generate_tif_name__
{
  strcpy      (tif_ext, "tif");
  sprintf(tif_name, "%s-%04d" , job_name, page_number);
  repl_img_ext(tif_name, tif_ext, 1);
  create_path (tif_full_path, 0, image_path, tif_name);
}
function __func_generate_display_names__
{
  runs = runs + 1;
  page_number = image_pos + numbering_offset;
  __func_generate_tif_name__();
  __append_display_list__(tif_name);
  strcpy(image_name, tif_name);
}
function __func_break__ { return 1 / 0; }
)";

} // namespace

TEST(name_job, a_new_script_knows_its_variables)
{
    host_in_test host(
        {.vendor_name = "Calvora", .kvn_login_name = "operator", .pdftk_exe = "/usr/bin/pdftk"});
    temp_folder folder;
    const time_t before = time(nullptr);
    auto script = name_new_from_file(folder.file("num-script", "exec { }").c_str());
    EXPECT_EQ(script->error, NAME_ERR_NONE);
    EXPECT_EQ(script->symtab.symbols.size(), 243u + 72u + 1u);

    struct {
        const char *name, *text;
    } texts[] = {
        {"image_full_path", "image-full-path"},
        {"__var_trace_log_entry__", "trace-log-entry"},
        {"__var_multi_page_name", "multi-page-name"},
        {"thumbnail_name", "thumbnail/image-name"},
        {"__var_text_path__", ""},
        {"kvn_login_name", "operator"},
        {"pdftk_exe", "/usr/bin/pdftk"},
        {"xpacket_begin", "\xEF\xBB\xBF"},
        {"ocr_8", ""},
    };
    for (auto &c : texts)
        EXPECT_EQ(text(*script, c.name), c.text) << c.name;
    EXPECT_EQ(number(*script, "numbering_offset"), 1);
    EXPECT_EQ(number(*script, "max_images"), 1000000);
    EXPECT_GE(number(*script, "finalize_time"), before);
    EXPECT_LE(number(*script, "finalize_time"), time(nullptr));
    EXPECT_EQ(name_symtab_get(script->symtab, "barcode_1")->storage, 0x182u);
    EXPECT_EQ(name_symtab_get(script->symtab, "__var_finalize_cmd_fp__")->value.type, NAME_PTR);
}

TEST(name_job, what_anybody_may_write_names_no_program)
{
    const temp_folder folder;
    const std::string symbols =
        folder.file("symbols", "group GlobalSymbols { string kvn_copy_exe \"/tmp/mine\" int images 3 }");
    std::filesystem::permissions(symbols, std::filesystem::perms::others_write,
                                 std::filesystem::perm_options::add);
    host_in_test host({.global_symbols_file = symbols});
    const auto script = name_new_from_file(folder.file("num-script", "exec { }").c_str());
    EXPECT_EQ(text(*script, "kvn_copy_exe"), "kvn-copy");
    EXPECT_EQ(number(*script, "images"), 3);
}

TEST(name_job, the_values_of_a_job_are_loaded)
{
    temp_folder job;
    std::filesystem::create_directories(job / "job/default");
    job.file("job/job-dir-info", "group JobDirInfo {\n  string ActiveTemplate \"default\"\n}\n");
    job.file("job/global-vars", "group GlobalVars {\n  string global_city \"Bern\"\n  int station 4\n}\n");
    job.file("job/default/job-index", "group NameVariables {\n  string author \"Ann\"\n}\nint box 12\n");
    job.file("job/job-info", "string job_id \"0042\"\nstring job_name \"Invoices\"\n");
    job.file("job/default/jsign-pdf", "group JSignPDF {\n  int jsign_pdf_active 1\n}\n");
    host_in_test host({.tesseract_exe = "/opt/tesseract",
                       .global_symbols_file = job.file("symbols", "group GlobalSymbols {\n"
                                                                  "  string abbyy_finereader_exe \"fine\"\n"
                                                                  "  string tesseract_exe \"old\"\n}\n")});
    std::string symbols = read_text(job / "symbols");

    auto [error, script] = name_init_script(job.file("num-script", SCRIPT).c_str(),
                                            {.project = "archive", .capture_path = job.path().c_str()});
    ASSERT_EQ(error, 0);
    struct {
        const char *name;
        std::string text;
    } texts[] = {
        {"project", "archive"},
        {"global_city", "Bern"},
        {"author", "Ann"},
        {"job_name", "Invoices"},
        {"jsign_pdf_par_file", job / "job/default/jsign-pdf"},
        {"portable_signer_par_file", job / "job/default/portable-signer"},
        {"abbyy_finereader_exe", "fine"},
        {"tesseract_exe", "/opt/tesseract"},
    };
    for (auto &c : texts)
        EXPECT_EQ(text(*script, c.name), c.text) << c.name;
    EXPECT_EQ(number(*script, "station"), 4);
    EXPECT_EQ(number(*script, "box"), 12);
    EXPECT_EQ(number(*script, "jsign_pdf_active"), 1);
    EXPECT_EQ(number(*script, "first"), 1);
    EXPECT_EQ(script->job_id, "0042");
    EXPECT_EQ(script->cmd_path, job / "cmd");
    EXPECT_TRUE(script->has_page_indexe);
    EXPECT_EQ(read_text(job / "symbols"), symbols);
}

TEST(name_job, pages_get_their_names)
{
    temp_folder folder;
    auto [error, script] = name_init_script(folder.file("num-script", SCRIPT).c_str(), {});
    ASSERT_EQ(error, 0);
    name_symtab_put_val(script->symtab, "job_name", "Invoices");
    name_symtab_put_val(script->symtab, "image_path", "/out");
    for (int page = 0; page < 3; ++page) {
        std::string name = "Invoices-000" + std::to_string(page + 1) + ".tif";
        auto result = name_exec_script(*script, "__func_generate_display_names__",
                                       {.image_pos = page, .images = 3, .has_split = true, .split_count = 2});
        EXPECT_EQ(result.error, 0);
        EXPECT_EQ(result.image_name, name);
        EXPECT_EQ(text(*script, "tif_full_path"), "/out/" + name);
        EXPECT_THAT(script->display_list, ElementsAre(name));
    }
    EXPECT_EQ(number(*script, "runs"), 3);
    EXPECT_EQ(number(*script, "split_count"), 2);
    EXPECT_EQ(text(*script, "user_name"), "user-name");
}

TEST(name_job, what_cannot_run_says_why)
{
    temp_folder folder;
    EXPECT_EQ(name_new_from_file(nullptr)->error, NAME_ERR_NO_FILE);
    EXPECT_EQ(name_new_from_file((folder / "none").c_str())->error, NAME_ERR_OPEN_FILE);
    std::string said;
    auto broken = name_init_script(folder.file("num-script", "exec { oops = 1; }").c_str(), {},
                                   [&](const char *message) { said += message; });
    EXPECT_EQ(broken.error, NAME_ERR_SCRIPT);
    EXPECT_EQ(broken.script->error, NAME_ERR_PARSE);
    EXPECT_THAT(said, testing::HasSubstr("undefined symbol oops"));

    auto script = name_new_from_file(folder.file("num-script", SCRIPT).c_str());
    EXPECT_EQ(name_exec_script(*script, "__func_break__").error, NAME_ERR_EXEC_SCRIPT);
    EXPECT_EQ(name_exec_script(*script, "none").error, NAME_ERR_EXEC_SCRIPT);
    EXPECT_FALSE(script->messages.empty());

    EXPECT_EQ(name_new_from_mem("exec { oops = 1; }"), nullptr);
    auto bare = name_new_from_mem("init { string s; } exec { s = msprintf(\"%d\", 5); }");
    EXPECT_EQ(name_exec_script(*bare, "exec").error, NAME_ERR_UNDEFINED_SYMBOL);
    EXPECT_EQ(text(*bare, "s"), "5");
}
