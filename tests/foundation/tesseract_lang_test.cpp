/*
 * Fills a folder with empty language files and checks which languages are offered, under which
 * names, and what the generator writes about them. The names come from a language file that is
 * loaded first and stays loaded for the process.
 */
#include "foundation/tesseract_lang.h"

#include "foundation/lang.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

TEST(tesseract_lang, offers_the_installed_languages_by_their_names)
{
    temp_folder folder;
    // Empty files will do, as only their names count. OSD and the font must not show up as
    // languages.
    for (const char *file : {"deu.traineddata", "fra.traineddata", "new.traineddata", "eng.traineddata",
                             "OSD.traineddata", "pdf.ttf"})
        folder.file(file, "");
    std::string names = folder.file("names.lang", "GROUP \"language-codes-639-2\" \"deu\" { \"Deutsch\" }\n"
                                                  "GROUP \"tesseract\" \"French\" { \"Franz.\" }\n");
    lang_load_file(names.c_str());
    auto languages = get_tesseract_key_val_list(folder.path().c_str());
    std::vector<std::string> shown;
    for (const auto &[code, name] : languages)
        shown.push_back(code + ' ' + name);
    // Each name comes from a different place: deu is translated by its code, fra by its English
    // name French, eng has no translation and keeps the English name, and new is unknown and shows
    // its code. The result is sorted by code, whereas the files were made in another order.
    EXPECT_EQ(shown, (std::vector<std::string>{"deu Deutsch", "eng English", "fra Franz.", "new new"}));
    EXPECT_TRUE(get_tesseract_key_val_list(nullptr).empty());

    std::string path = folder / "list";
    FILE *file = fopen(path.c_str(), "w");
    EXPECT_EQ(generate_tesseract_lang_list_file(file, (folder / "none").c_str()), 1);
    EXPECT_EQ(generate_tesseract_lang_list_file(file, folder.path().c_str()), 0);
    // Flushes the lines to the disk before they are read back.
    fclose(file);
    std::string text = read_text(path);
    EXPECT_TRUE(text.starts_with("  lang_get(\"label;\", \"tesseract\", \"First language\");\n"
                                 "  lang_get(\"label;\", \"tesseract\", \"Second language\");\n"));
    EXPECT_NE(text.find("  lang_get(\"combo_entry;\", \"language-codes-639-2\", \"deu\");\n"), text.npos);
    // Two labels and four languages; the failed call before has added nothing.
    EXPECT_EQ(std::count(text.begin(), text.end(), '\n'), 6);
}
