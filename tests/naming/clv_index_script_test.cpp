/*
 * Builds naming scripts from index entries, compiles them and runs their functions, so that the
 * text of a script and its effect are both checked. The entries are added to the built-in list,
 * index_build_name_script writes the script and a used-var file into a folder, and
 * name_new_from_file compiles what was written. Errors from building, compiling and running meet
 * in one string, said, which must be empty for a good job. The last tests look at the lines for
 * export formats and at files that cannot be opened.
 */
#include "naming/clv_index_script.h"

#include "naming/name_job.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace
{

// A variable that the job itself adds; first is its first value, kept as text even for an int.
clv_index_entry variable(const char *name, int data_typ, const char *first)
{
    clv_index_entry entry;
    entry.func = entry.var = name;
    entry.def = first;
    entry.wise = INDEX_FOR_ALL;
    entry.data_typ = data_typ;
    entry.index_typ = INDEX_JOB;
    entry.declare = 1;
    return entry;
}

// The result of body goes into variable by way of the statement that call_typ selects.
clv_index_entry function(const char *name, const char *variable, const char *body, int call_typ)
{
    clv_index_entry entry;
    entry.func = name;
    entry.var = variable;
    entry.body = body;
    entry.call_typ = call_typ;
    entry.index_typ = INDEX_BUILTIN;
    entry.data_typ = INDEX_INT_FUNCTION;
    entry.wise = INDEX_FOR_ALL;
    return entry;
}

// The script of a job with these entries beside the built-in ones, compiled.
struct built_script {
    explicit built_script(const clv_index_list &entries)
    {
        clv_index_list list;
        // The built-in entries come first, so those of a test can refer to them.
        clv_index_get_builtin_list(list);
        for (const clv_index_entry &entry : entries)
            clv_index_list_append(list, entry);
        // Holds the error of the build, or nothing. The compiler messages are added behind it, so
        // this assignment must come first.
        said = index_build_name_script(list, folder.path(), "num-script");
        text = read_text(folder / "num-script");
        script = name_new_from_file((folder / "num-script").c_str(),
                                    [this](const char *message) { said += message; });
    }
    // The message callback captures this, and a copy would not receive its messages.
    built_script(const built_script &) = delete;

    // Runs the function and then looks the variable up, so the text is what the function left
    // there. The variable must exist in the script, since the result of the lookup is used
    // directly.
    const std::string &run(const char *function, const char *variable)
    {
        name_exec(*script, function);
        return name_symtab_get(script->symtab, variable)->text;
    }

    temp_folder folder;
    std::string said, text;
    std::shared_ptr<name_script> script;
};

} // namespace

TEST(clv_index_script, holds_the_functions_of_a_new_job)
{
    clv_index_entry name = function("__func_generate_tif_name__", "tif_name",
                                    "%s(job_name)-%04d(page_number)", INDEX_CALL_SPRINTF);
    // Script text that goes before the generated sprintf as it is; body_post goes after it in the
    // same way. Here the extension must be set before repl_img_ext uses it.
    name.body_pre = "  strcpy      (tif_ext, \"tif\");\n";
    name.body_post = "  repl_img_ext(tif_name, tif_ext, 1);\n"
                     "  create_path (tif_full_path, 0, image_path, tif_name);\n";
    built_script job({name});
    EXPECT_EQ(job.said, "");
    EXPECT_THAT(job.text, HasSubstr(R"(
function __func_generate_tif_name__
{
  strcpy      (tif_ext, "tif");
  sprintf(tif_name, "%s-%04d" , job_name, page_number);
  repl_img_ext(tif_name, tif_ext, 1);
  create_path (tif_full_path, 0, image_path, tif_name);
}
)"));
    // No page was counted, so page_number is 0 and %04d makes 0000 of it; the extension comes from
    // body_post.
    EXPECT_EQ(job.run("__func_generate_tif_name__", "tif_name"), "job-name-0000.tif");
    // The build also notes which variables the functions use, in a file beside the script.
    EXPECT_THAT(read_text(job.folder / "used-var"), HasSubstr("\"page_number\" {\n    int used 1"));
}

TEST(clv_index_script, knows_every_builtin_variable)
{
    clv_index_list list;
    clv_index_get_builtin_list(list);
    EXPECT_EQ(list.size(), 128u);
    // One function for each built-in variable other than those of type INDEX_TEXT, named show_ and
    // the variable. It prints the variable into the same text entry, so compiling and running them
    // all proves that each name is known.
    clv_index_list functions;
    for (const clv_index_entry &entry : list)
        if (entry.data_typ != INDEX_TEXT)
            functions.push_back(function(("show_" + entry.var).c_str(), "__var_text_entry__",
                                         clv_index_gen_string(entry).c_str(), INDEX_CALL_SPRINTF));
    built_script job(functions);
    ASSERT_EQ(job.said, "");
    for (const clv_index_entry &show : functions)
        job.run(show.func.c_str(), "__var_text_entry__");
    // Checked again because running a function can add messages as well.
    EXPECT_EQ(job.said, "");
}

// Whatever a user types as a first value or between the tokens.
TEST(clv_index_script, texts_stay_texts)
{
    // A known escape is resolved, so \x41 becomes A and \n a line break. What is no complete
    // escape stays as typed: \d, \x4 with a single digit, and a backslash at the end. Quotes and
    // braces must not end the string and start script code.
    struct {
        const char *typed, *value;
    } cases[] = {
        {"", ""},
        {R"("; } function evil { } init { string x = ")", R"("; } function evil { } init { string x = ")"},
        {R"(one\ntwo\x41\"\\)", "one\ntwoA\"\\"},
        {R"(ends in \)", R"(ends in \)"},
        {R"(\d+ \x4)", R"(\d+ \x4)"},
        {"two\nlines\t", "two\nlines\t"},
    };
    for (auto &c : cases) {
        built_script job({variable("note", INDEX_STRING, c.typed)});
        ASSERT_EQ(job.said, "") << c.typed;
        EXPECT_EQ(name_symtab_get(job.script->symtab, "note")->text, c.value) << c.typed;
    }
    // In a body the text between the tokens is a format, so %% gives one percent sign, but \d
    // keeps its backslash.
    built_script job(
        {function("__func_text__", "__var_text_entry__", "\"); exit(1); (\" 100%% \\d\n%s(user_text)",
                  INDEX_CALL_SPRINTF),
         function("__func_path__", "image_path", "C:\\scan\\%s(job_name)", INDEX_CALL_SPRINTF_PATH)});
    ASSERT_EQ(job.said, "");
    EXPECT_EQ(job.run("__func_text__", "__var_text_entry__"), "\"); exit(1); (\" 100% \\d\nuser-text");
    // The path call type turns the backslashes into slashes; the plain one above leaves them.
    EXPECT_EQ(job.run("__func_path__", "image_path"), "C:/scan/job-name");
}

TEST(clv_index_script, declares_what_the_job_adds)
{
    // Only the leading number counts as the value of an int, so the rest cannot declare a second
    // variable.
    clv_index_entry counter = variable("counter", INDEX_INT, "12; string x");
    counter.storage_class = 1;
    clv_index_entry unused = variable("unused", INDEX_INT, "");
    // With declare 0 a variable appears only if an entry refers to it: unused is left out, while
    // used is needed by __func_name__.
    unused.declare = 0;
    clv_index_entry used = variable("used", INDEX_STRING, "first");
    used.declare = 0;
    clv_index_entry shown = function("shown", "shown", "  return(\"later\");", INDEX_CALL_NONE);
    shown.data_typ = INDEX_STRING_FUNCTION;
    // The second counter does not replace the first, so the value stays 12 and not 99. The
    // function shown may stand after the one that calls it.
    built_script job(
        {counter, unused, used, variable("counter", INDEX_INT, "99"),
         function("__func_name__", "image_name", "%s(used) %d(counter) %s(shown())", INDEX_CALL_SPRINTF),
         shown});
    EXPECT_EQ(job.said, "");
    EXPECT_THAT(job.text, HasSubstr("persistent int counter = 12;\n"));
    EXPECT_THAT(job.text, Not(HasSubstr("unused")));
    // The built-in variables are known to the script language without a declaration.
    EXPECT_THAT(job.text, Not(HasSubstr("string job_name")));
    EXPECT_EQ(job.run("__func_name__", "image_name"), "first 12 later");
}

TEST(clv_index_script, takes_script_text_as_it_stands)
{
    // Without a call type the body becomes the statements of the function, and no sprintf is
    // generated.
    clv_index_entry statements = function("first", "", "  strcpy(image_name, prefix);", INDEX_CALL_NONE);
    statements.init = "  string prefix = \"p\";";
    // This call type takes the body as a complete function, with its own header and braces, so
    // nothing is wrapped around it.
    clv_index_entry whole = function("whole", "", "function whole { first(); }\n", INDEX_CALL_KOMPLETTE);
    whole.init = "init { int other = 1; }\n";
    clv_index_entry hidden = function("hidden", "", "  nonsense", INDEX_CALL_NONE);
    // The body would not compile, so an empty said shows that a hidden entry is not written.
    hidden.hide = 1;
    // The closing parenthesis is missing. Such an entry is left out without a message, and the
    // others still work.
    clv_index_entry broken = function("broken", "image_name", "%s(job_name", INDEX_CALL_SPRINTF);
    built_script job({statements, whole, hidden, broken});
    EXPECT_EQ(job.said, "");
    EXPECT_EQ(job.run("whole", "image_name"), "p");
    EXPECT_THAT(job.text, Not(HasSubstr("broken")));

    clv_index_entry faulty = function("faulty", "", "\n  nonsense;", INDEX_CALL_NONE);
    // Messages name this source and count from the function line: function is 1, the brace 2, the
    // empty first line of the body 3 and the faulty statement 4.
    faulty.source = "function:faulty";
    EXPECT_THAT(built_script({faulty}).said, HasSubstr("function:faulty:4"));
}

TEST(clv_index_script, gives_the_lines_of_an_export_format)
{
    clv_index_entry path = variable("web_path", INDEX_STRING, "path-default");
    path.body = "%s(image_path)";
    path.call_typ = INDEX_CALL_SPRINTF;
    // An int without a first value starts at 0. It has no body either, so it gives a declaration
    // below but no command.
    clv_index_entry number = variable("web_number", INDEX_INT, "");
    EXPECT_THAT(clv_index_gen_init_section({path, number}),
                ElementsAre("string web_path = \"path-default\";\n", "int web_number = 0;\n"));
    EXPECT_THAT(clv_index_gen_cmds({path, number}),
                ElementsAre("  sprintf(web_path, \"%s\" , image_path);\n"));
}

TEST(clv_index_script, a_script_that_cannot_be_written_is_reported)
{
    temp_folder folder;
    // The used-var file is opened before the script, so a missing folder is reported for that
    // file.
    EXPECT_EQ(index_build_name_script({}, folder / "missing", "num-script"),
              "ERROR: open used var list file");
    // A folder in the place of the script lets the used-var file be written, and the error then
    // comes from the script itself.
    std::filesystem::create_directory(folder / "num-script");
    EXPECT_EQ(index_build_name_script({}, folder.path(), "num-script"), "ERROR: open name script");
}
