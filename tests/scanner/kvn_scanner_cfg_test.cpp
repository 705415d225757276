/*
 * Checks the settings that are kept for each scanner, one file per scanner in a directory, with
 * the id as the file's name. The tests write through kvn_scanner_cfg_write_file, read back, and
 * look at the files themselves where the exact text or its survival matters. Since the id becomes
 * part of a path, much depends on which ids are accepted. The last test works in memory only, on
 * how new information from a scanner is merged into its settings.
 */
#include "scanner/kvn_scanner_cfg.h"

#include "config/kvn_env.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace
{
class kvn_scanner_cfgs : public testing::Test
{
protected:
    // Writes a small configuration into the current directory of the fixture and hands back the
    // result, so a test can also expect a refusal.
    int add(const char *id, const char *name, const char *mac, bool hidden = false)
    {
        kvn_scanner_cfg scanner;
        scanner.id = id;
        scanner.name = name;
        scanner.mac = mac;
        scanner.hidden = hidden;
        return kvn_scanner_cfg_write_file(scanner, directory);
    }

    temp_folder folder;
    // Points into folder, which is therefore declared first. A test may set it to another
    // directory.
    const char *directory = folder.path().c_str();
};
} // namespace

TEST_F(kvn_scanner_cfgs, come_back_as_they_were_written)
{
    drx_scanner_info info;
    info.ip = "192.0.2.7:8080";
    // Line break, quotes and backslash all have a meaning in the file, so they must be escaped
    // when written and restored when read.
    info.devicename = "Two\n\"lines\"\\";
    info.sc_version = "1.2";
    kvn_scanner_cfg scanner;
    scanner.name = "Lesesaal";
    scanner.host = info.ip;
    kvn_scanner_cfg_take_info(scanner, info);
    EXPECT_EQ(kvn_scanner_cfg_write_file(scanner, directory), SCANNER_CFG_NO_ID);
    scanner.id = "001122334455";
    scanner.use_smb_name = true;
    EXPECT_EQ(kvn_scanner_cfg_write_file(scanner, directory), SCANNER_CFG_OK);

    kvn_scanner_cfg read = kvn_scanner_cfg_read_file(directory, "001122334455");
    EXPECT_EQ(read.id, scanner.id);
    EXPECT_EQ(read.name, "Lesesaal");
    EXPECT_EQ(read.host, info.ip);
    EXPECT_EQ(read.device_name, info.devicename);
    EXPECT_EQ(read.sc_version, "1.2");
    EXPECT_TRUE(read.use_smb_name);
    EXPECT_FALSE(read.hidden);
    // A file that does not exist gives a configuration with an empty id, which is how callers
    // notice it.
    EXPECT_EQ(kvn_scanner_cfg_read_file(directory, "001122334456").id, "");
}

TEST_F(kvn_scanner_cfgs, lie_in_the_environments_directory_when_none_is_given)
{
    EXPECT_EQ(kvn_scanner_cfg_create_virtual_rescan(nullptr, 8081), SCANNER_CFG_NO_DIRECTORY);
    EXPECT_FALSE(kvn_scanner_cfg_exist(nullptr, "000000000001"));
    // Both calls before this need the global path to be empty; with it set, a null directory means
    // this one.
    KVN_ENV.path_cfg_scanner = folder.path();
    EXPECT_EQ(kvn_scanner_cfg_create_virtual_rescan(nullptr, 8081), SCANNER_CFG_OK);
    EXPECT_TRUE(kvn_scanner_cfg_exist(directory, "000000000001"));
    EXPECT_THAT(read_text(folder / "000000000001"), HasSubstr("\nstring host   \"127.0.0.1:8081\"\n"));
}

TEST_F(kvn_scanner_cfgs, never_lead_out_of_their_directory)
{
    std::filesystem::create_directory(folder / "scanners");
    // A relative directory, so an id such as "../victim" would end up in the test's own folder.
    directory = "scanners";
    std::filesystem::current_path(folder.path());
    for (const char *id : {"", ".", "..", "../victim", "/tmp/victim", "a/b", "..\\victim", "a..b", ".hidden",
                           "a\nb", "Scanner-List.kvn-cfg"}) {
        // Writing, looking up and reading must each refuse the id, since each builds a path from
        // it.
        EXPECT_EQ(add(id, "n", "m"), SCANNER_CFG_NO_ID) << id;
        EXPECT_FALSE(kvn_scanner_cfg_exist(directory, id)) << id;
        EXPECT_EQ(kvn_scanner_cfg_read_file(directory, id).id, "") << id;
    }
    EXPECT_TRUE(std::filesystem::is_empty(folder / "scanners"));
    EXPECT_EQ(add("192_0_2_7_8080", "n", "m"), SCANNER_CFG_OK);
}

TEST_F(kvn_scanner_cfgs, stay_when_they_cannot_be_read)
{
    // The last quote is missing, as if the writing had been broken off. Overwriting would lose
    // what a person could still rescue.
    const std::string damaged = "string name \"Lesesaal\"\nstring host \"192.0";
    folder.file("a", damaged);
    EXPECT_EQ(add("a", "Keller", "01"), SCANNER_CFG_NOT_WRITTEN);
    EXPECT_EQ(read_text(folder / "a"), damaged);

    folder.file("000000000001", damaged); // this one is nobody's work
    // These settings can be made anew from the port alone, so the damaged file is replaced.
    EXPECT_EQ(kvn_scanner_cfg_create_virtual_rescan(directory, 8081), SCANNER_CFG_OK);
    EXPECT_EQ(kvn_scanner_cfg_read_file(directory, "000000000001").host, "127.0.0.1:8081");
}

TEST_F(kvn_scanner_cfgs, forget_the_scanner_whose_place_another_one_takes)
{
    drx_scanner_info old, next;
    old.mac = "0011223344aa";
    old.ip2 = "192.0.2.8";
    old.firmware_version = "6.98";
    next.mac = "0011223344bb"; // has no second address
    kvn_scanner_cfg scanner;
    scanner.name = "Lesesaal";
    kvn_scanner_cfg_take_info(scanner, old);
    scanner.mac2 = "0011223344ab";
    // The mac is the same as before, so the second mac stays, although the new information has
    // none.
    kvn_scanner_cfg_take_info(scanner, old);
    EXPECT_EQ(scanner.mac2, "0011223344ab");
    kvn_scanner_cfg_take_info(scanner, next);
    // With another mac the device's data is dropped, even where the new scanner has nothing to put
    // in its place. The sum equals the name only if the other three are empty.
    EXPECT_EQ(scanner.name + scanner.ip2 + scanner.mac2 + scanner.firmware_version, "Lesesaal");
    EXPECT_EQ(scanner.mac, next.mac);
}
