/*
 * Looks up readable labels for setting names and values, first among the built-in ones and then in
 * tables made for a window. The built-in lookup takes a name, a value or both, and follows the
 * language file loaded before it. Tables are registered under a window name, filled entry by entry
 * or by parsing text, and asked through a shared pointer.
 */
#include "settings/settings_lang.h"

#include "foundation/lang.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

TEST(settings_lang, names_settings_and_their_values)
{
    static constexpr struct {
        // A null name or value leaves that half out of the lookup. A row without a description
        // expects an empty one.
        const char *name, *value, *text, *description = "";
    } CASES[] = {
        {"docsize", nullptr, "Document format", "Document size"},
        {"DPI", "300", "300dpi"},
        {"colorspace", "srgb", "sRGB"},
        {"color_depth", "16bit", "16 bit"},        // first in the table
        {"pdf_metadata", "off", "Off"},            // last
        {"docsize", "a4p", "A4 portrait"},         // under the value alone
        {nullptr, "a4p", "A4 portrait"},           //
        {"pdf_metadata", nullptr, "PDF Metadata"}, // the same in every language
        {"dpi", "1234", "1234"},                   // what nobody has named stays as it is
        {"new_setting", nullptr, "new_setting"},   //
        {nullptr, "new_value", "new_value"},       //
    };
    for (const auto &each : CASES) {
        const settings_label label = settings_lang_get_short(each.name, each.value);
        EXPECT_EQ(label.text, each.text);
        EXPECT_EQ(label.description, each.description) << each.text;
    }
}

TEST(settings_lang, speaks_the_language_of_the_user)
{
    temp_folder folder;
    // The label and the description are found in different groups, "setting" and "toolbar 1", so
    // the file needs both.
    const std::string german =
        folder.file("german.lang", "FORMAT UTF8\nGROUP \"setting\" \"Resolution\" { \"Auflösung\" }\n"
                                   "GROUP \"toolbar 1\" \"Document size\" { \"Dokumentgröße\" }\n");
    ASSERT_EQ(lang_load_file(german.c_str()), 0);
    EXPECT_EQ(settings_lang_get_short("dpi", nullptr).text, "Auflösung");
    EXPECT_EQ(settings_lang_get_short("docsize", nullptr).description, "Dokumentgröße");
}

TEST(settings_lang, shares_the_labels_of_a_window_until_its_last_holder_goes)
{
    EXPECT_EQ(settings_translation_table_get("Window"), nullptr);
    auto table = settings_translation_table_new("Window");
    settings_translation_table_add(*table, 0, "size", "Size of the page", "In millimetres");
    // A colon joins name and value in one key. "small" below has no name in front and still
    // answers for the value small of size.
    settings_translation_table_add(*table, 1, "size:big", "Big");
    settings_translation_table_add(*table, 2, "small", "Small");
    const auto other = settings_translation_table_new("window");
    // other was made under the same name in lower case, so it holds the same table and keeps it
    // alive from here on.
    table = nullptr;
    ASSERT_EQ(settings_translation_table_get("WINDOW"), other);

    const auto text = [&](const char *name, const char *value) {
        return settings_translation_table_lang_get(other.get(), name, value).text;
    };
    EXPECT_EQ(settings_translation_table_lang_get(other.get(), "Size", nullptr).description,
              "In millimetres");
    EXPECT_EQ(text("size", "BIG"), "Big");
    EXPECT_EQ(text("size", "small"), "Small");
    EXPECT_EQ(text("dpi", nullptr), "dpi"); // the built-in labels are not asked
    EXPECT_EQ(settings_translation_table_lang_get(nullptr, "size", nullptr).text, "size");
}

TEST(settings_lang, reads_labels_up_to_the_first_mistake)
{
    // Without a table name the labels go into "default". The line for speed lacks a comma, so ""
    // and "scan" join as "Reso" and "lution" do, and the call is one argument short. Reading stops
    // there: the labels before it stay, and invert is lost although its own line is right.
    const auto table = settings_translation_table_parse(nullptr, R"(
        # anything else is skipped
        lang_get_parbox("dpi", "", "scan", "Reso" "lution \"fine\"")
        LANG_GET_PARBOX("dpi:300", "not shown", "scan",
                        "Good")
        lang_get_parbox("speed", "" "scan", "Speed")
        lang_get_parbox("invert", "", "scan", "Invert"))");
    ASSERT_EQ(table, settings_translation_table_get("default"));
    const auto label = [&](const char *name, const char *value) {
        return settings_translation_table_lang_get(table.get(), name, value);
    };
    EXPECT_EQ(label("dpi", nullptr).text, "Resolution \"fine\"");
    EXPECT_EQ(label("dpi", "300").text, "Good");
    EXPECT_EQ(label("dpi", "300").description, "");
    EXPECT_EQ(label("speed", nullptr).text, "speed");
    EXPECT_EQ(label("invert", nullptr).text, "invert");
    EXPECT_EQ(settings_translation_table_parse("other", nullptr), nullptr);
}
