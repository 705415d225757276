/*
 * Follows a set of PDF metadata from saving and reading to the XMP packet that a generated script
 * makes of it. The set is turned into a script function in an index list, the list is written as a
 * script, and running it leaves the packet in a declared variable.
 */
#include "meta_data_pdf.h"

#include "job/job_script.h"

using testing::HasSubstr;

TEST(meta_data_pdf, a_set_is_kept_and_makes_an_xmp_packet)
{
    temp_folder folder;
    meta_data_pdf set;
    set.function = " 1 set ";
    set.text[META_DATA_TITLE] = "%s(barcode) & more";
    ASSERT_EQ(clv_meta_data_pdf_save(set, folder / "sets"), 0);
    // A set without a name is stored under "unknown" and does not disturb the first one.
    ASSERT_EQ(clv_meta_data_pdf_save({}, folder / "sets"), 0); // without a name
    meta_data_pdf read;
    ASSERT_EQ(clv_meta_data_pdf_read(read, folder / "sets", "1 set"), 0);
    EXPECT_EQ(read.text, set.text);
    EXPECT_EQ(read.function, set.function);
    EXPECT_THAT(read_text(folder / "sets"), HasSubstr("unknown"));
    folder.file("damaged", "{");
    // A set file that cannot be parsed makes saving fail with 1.
    EXPECT_EQ(clv_meta_data_pdf_save(set, folder / "damaged"), 1);

    clv_index_list list;
    clv_index_get_builtin_list(list);
    clv_meta_data_pdf_get_function(read, "set", list);
    clv_index_entry variable;
    // The variable has to be declared in the list before the script is built, since the packet is
    // read from it afterwards.
    variable.var = "test_meta_data_variable";
    variable.data_typ = INDEX_STRING;
    variable.declare = 1;
    clv_index_list_append(list, variable);
    ASSERT_EQ(index_build_name_script(list, folder.path(), "script"), "");
    auto script = name_new_from_file((folder / "script").c_str());
    ASSERT_EQ(script->error, NAME_ERR_NONE) << name_get_error_str(*script, "");
    // The value replaces %s(barcode) when the script runs, so it must be set before name_exec. Its
    // markup has to be escaped, while its line break stays and splits the title over two lines.
    name_symtab_put_val(script->symtab, "barcode", "</a>\n-if");
    name_exec(*script, "test_meta_data_function");
    const std::string &packet = name_symtab_get(script->symtab, "test_meta_data_variable")->text;
    EXPECT_THAT(packet, HasSubstr("<rdf:li xml:lang=\"x-default\">&lt;/a&gt;"));
    EXPECT_THAT(packet, HasSubstr("-if &amp; more</rdf:li>\n"));
    EXPECT_THAT(packet, HasSubstr("Korvane 6.02.43 "));
    EXPECT_THAT(packet, testing::Not(HasSubstr("dc:copyright"))); // or the document is no PDF/A
    EXPECT_EQ(std::ranges::count(packet, '\n'), 76);              // one of them from the bar code
}
