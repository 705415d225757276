/*
 * Checks the functions that join and split paths and handle extensions. They are tested on text
 * alone, so none of the paths has to exist.
 */
#include "foundation/clv_path.h"

#include <gtest/gtest.h>

TEST(clv_path, joins_parts_with_one_separator_between_each_two)
{
    // Slashes around a part are dropped, so "//sub//" adds only "sub". A part that is just "/"
    // adds nothing and joining goes on, whereas an empty one stops it: "/data", "", "x" gives
    // "/data".
    const struct {
        std::initializer_list<std::string_view> parts;
        const char *path;
    } cases[] = {
        {{"/data", "jobs", "x.txt"}, "/data/jobs/x.txt"},
        {{"/data/", "/sub/"}, "/data/sub"},
        {{"/data", "//sub//", "/", "x"}, "/data/sub/x"},
        {{"/", "x"}, "/x"},
        {{"/"}, "/"},
        {{"C:"}, "C:/"},
        {{"C:/data", "x"}, "C:/data/x"},
        {{"/data", "", "x"}, "/data"}, // an empty part ends the path
        {{"", "x"}, "x"},              // and an absent base never leads to the root
        {{}, ""},
    };
    for (const auto &[parts, path] : cases)
        EXPECT_EQ(gen_path(parts), path);
}

TEST(clv_path, splits_into_directory_and_file)
{
    // Both kinds of separator split, and the directory keeps its own kind. A bare file name gets
    // "./", so that the directory is never empty.
    const struct {
        const char *path, *directory, *file;
    } cases[] = {
        {"/data/jobs/x.txt", "/data/jobs", "x.txt"},
        {"C:\\data\\x.txt", "C:\\data", "x.txt"},
        {"x.txt", "./", "x.txt"},
        {"/x.txt", "/", "x.txt"}, // the root stays a directory that can be opened
        {"/data/", "/data", ""},
    };
    for (const auto &[path, directory, file] : cases) {
        path_parts parts = clv_split_path_file(path);
        EXPECT_EQ(parts.directory, directory) << path;
        EXPECT_EQ(parts.file, file) << path;
    }
}

TEST(clv_path, extensions_belong_to_the_file_name)
{
    // A path without an extension gives the word "extension" in its place. Dots in a directory
    // name or at the start of the file name do not begin one. Only the last dot counts, so
    // a.tar.gz loses just gz, and jpg is added unless it is already there.
    const struct {
        const char *path, *extension, *without, *with_jpg;
    } cases[] = {
        {"a.tif", "tif", "a", "a.tif.jpg"},
        {"a.jpg", "jpg", "a", "a.jpg"},
        {"a.tar.gz", "gz", "a.tar", "a.tar.gz.jpg"},
        {"dir.d/file", "extension", "dir.d/file", "dir.d/file.jpg"},
        {"dir/.hidden", "extension", "dir/.hidden", "dir/.hidden.jpg"},
    };
    for (const auto &[path, extension, without, with_jpg] : cases) {
        EXPECT_EQ(clv_split_ext(path), extension);
        EXPECT_EQ(clv_del_file_ext(path), without);
        EXPECT_EQ(clv_add_file_ext(path, "jpg"), with_jpg);
    }
    // Takes off only the extension that is named, so the tif stays.
    EXPECT_EQ(clv_del_cmp_file_ext("a.tif", "jpg"), "a.tif");
}
