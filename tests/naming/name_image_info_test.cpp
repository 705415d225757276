/*
 * Loads info files of images into the variables of a script and checks what is taken over, derived
 * or set back to a default. The fixture makes a folder with a script and a place for info files,
 * and points the capture path of the script at it, since images are named relative to that. load()
 * overwrites the same file each time, so a second call in a test stands for the next image.
 */
#include "naming/name_image_info.h"

#include "naming/name_job.h"
#include "temp_folder.h"

#include <ctime>
#include <gtest/gtest.h>

namespace
{
class name_image_infos : public testing::Test
{
protected:
    name_image_infos()
    {
        // The subfolder has to exist before load() can write a file into it.
        std::filesystem::create_directories(folder / "info/0000");
        script = name_new_from_file(folder.file("script", "init { } exec { }").c_str());
        script->capture_path = folder.path();
    }

    // Loads an info file with these lines.
    int load(const std::string &lines)
    {
        folder.file("info/0000/0012", lines);
        return name_get_image_info(*script, "0000/0012", "job-1");
    }
    // The variable must exist; for one that may be missing, ask name_symtab_get directly.
    const std::string &text(const char *name) { return name_symtab_get(script->symtab, name)->text; }
    int number(const char *name)
    {
        return static_cast<int>(name_symtab_get(script->symtab, name)->value.number);
    }

    // Declared before the script, so the folder is still there while the script is destroyed.
    temp_folder folder;
    std::shared_ptr<name_script> script;
};
} // namespace

TEST_F(name_image_infos, fill_the_variables_of_a_script)
{
    ASSERT_EQ(script->error, 0);
    // A copy taken before loading, to build the expected path from at the end.
    std::string tmp = text("dravex_tmp_dir");
    ASSERT_EQ(load("version=2\n string scanner_host_name \"drx-7\"\n int device_type 7\n int my_shelf 12\n"
                   " string format \"jpg\"\n string image_ext \"tif\"\n string user_name \"Page A\"\n"
                   " int image_par_set 5\n int masking_counter 3\n"
                   " string settings \"dpi:300+contr:10+fileformat:jpeg\"\n"),
              0);
    EXPECT_EQ(text("scanner_host_name"), "drx-7");
    EXPECT_EQ(text("scanner_serial_nr"), "drx-7");
    EXPECT_EQ(number("scanner_device_type"), 7);
    EXPECT_EQ(number("my_shelf"), 12); // a variable that only the info file knows
    EXPECT_EQ(text("image_ext"), "tif");
    // Both come from `format`, while image_ext keeps the value that the file gives it. In the
    // second file, which has no image_ext, that follows the format as well.
    EXPECT_EQ(text("image_ext_org") + text("preview_ext"), "jpgjpg");
    EXPECT_EQ(number("image_par_set"), 3);
    EXPECT_EQ(number("masking_counter"), 3);
    // The settings are one text, split at '+' into pairs of name and value; `contr` ends up in the
    // variable contrast.
    EXPECT_EQ(text("dpi") + "," + text("contrast") + "," + text("fileformat"), "300,10,jpeg");
    EXPECT_NE(text("drx_xml").find("300"), std::string::npos);
    EXPECT_EQ(text("image_src_scanned"), folder / "images/0000/0012-00");
    EXPECT_EQ(text("custom_info_src"), tmp + "/job-1/info/0000/0012.custom-info");

    // The next image is another one.
    ASSERT_EQ(load("version=2\n string format \"bmp\"\n"), 0);
    EXPECT_EQ(text("user_name"), "");
    EXPECT_EQ(number("masking_counter"), 0);
    EXPECT_EQ(number("device_type"), 0);
    EXPECT_EQ(text("scanner_serial_nr"), "Dravex-Device-123456789012");
    EXPECT_EQ(text("fileformat") + text("image_ext"), "bmpbmp");
}

TEST_F(name_image_infos, are_dated_in_utc_where_they_say_so)
{
    // In TZ the sign is the other way round: XXX-5 is five hours ahead of UTC. tzset makes the new
    // value count in this process.
    setenv("TZ", "XXX-5", 1);
    tzset();
    time_t before = time(nullptr);
    ASSERT_EQ(load("version=2\n"), 0);
    tm day = {};
    // strptime returns what it did not read, so this checks the ending as well as the digits.
    ASSERT_STREQ(strptime(text("xmp_create_date").c_str(), "%Y-%m-%dT%H:%M:%S", &day), ".00Z");
    EXPECT_LE(timegm(&day), time(nullptr));
    EXPECT_GE(timegm(&day), before);
    ASSERT_STREQ(strptime(text("tifftag_create_date").c_str(), "%Y:%m:%d %H:%M:%S", &day), "");
    // This date is local time. Read as if it were UTC, it lies five hours, 18000 seconds, after
    // the real time.
    EXPECT_GE(timegm(&day), before + 5 * 3600);
}

TEST_F(name_image_infos, of_an_old_version_are_brought_up_to_date_once)
{
    EXPECT_EQ(
        load("version=1\n string date \"1.2.2010\"\n string time \"12:00\"\n string side_str \"back\"\n"), 0);
    // The local `text` is the content of the file and hides the method of that name in this test.
    std::string path = folder / "info/0000/0012", text = read_text(path);
    EXPECT_NE(text.find("version=2"), text.npos);
    EXPECT_EQ(text.find("date"), text.npos);
    EXPECT_NE(text.find("side_str"), text.npos);
    // The old fields are gone from the script as well as from the file.
    EXPECT_FALSE(name_symtab_get(script->symtab, "date"));

    // The file is already up to date now, so loading it again must not write: it is made read-only
    // and must keep its time.
    std::filesystem::permissions(path, std::filesystem::perms::owner_read);
    auto written = std::filesystem::last_write_time(path);
    EXPECT_EQ(name_get_image_info(*script, "0000/0012", nullptr), 0);
    EXPECT_EQ(std::filesystem::last_write_time(path), written);
}

TEST_F(name_image_infos, that_cannot_be_read_change_nothing)
{
    ASSERT_EQ(load("version=2\n string scanner_id \"7\"\n"), 0);
    // The file breaks off after a new scanner_id, and not even that value may be taken over.
    EXPECT_EQ(load("group {{ string scanner_id \"8\""), 1);
    EXPECT_EQ(text("scanner_id"), "7");
    EXPECT_EQ(name_get_image_info(*script, nullptr, "job-1"), 1);
    // A missing file is no error, unlike a broken one: the variables get their defaults, and no
    // file is created.
    EXPECT_EQ(name_get_image_info(*script, "0000/0013", "job-1"), 0); // there is none
    EXPECT_EQ(text("scanner_id"), "scanner-id");
    EXPECT_FALSE(std::filesystem::exists(folder / "info/0000/0013"));
}
