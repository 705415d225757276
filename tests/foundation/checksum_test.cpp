/*
 * Compares digests of files and texts with known values, and checks that a file that cannot be
 * read gives an empty digest and a message on standard output.
 */
#include "foundation/checksum.h"

#include "temp_folder.h"

#include <gtest/gtest.h>

TEST(checksum, a_file_has_the_digest_that_every_other_tool_finds)
{
    temp_folder folder;
    const std::string empty = folder.file("empty", ""), abc = folder.file("abc", "abc");
    EXPECT_EQ(clv_md5sum(empty.c_str()), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_EQ(clv_md5sum(abc.c_str()), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(clv_sha256sum(abc.c_str()), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    // The first 32 of the 128 digits are compared.
    EXPECT_EQ(clv_sha512sum(abc.c_str()).substr(0, 32), "ddaf35a193617abacc417349ae204131");
    // Longer than one read.
    const std::string long_file = folder.file("long", std::string(1'000'000, 'a'));
    EXPECT_EQ(clv_md5sum(long_file.c_str()), "7707d6ae4e027c70eea2a935c2296f21");
}

TEST(checksum, what_cannot_be_read_has_none)
{
    temp_folder folder;
    testing::internal::CaptureStdout();
    EXPECT_EQ(clv_md5sum((folder / "missing").c_str()), "");
    EXPECT_EQ(clv_sha256sum(folder.path().c_str()), ""); // opens, but reading fails
    const std::string said = testing::internal::GetCapturedStdout();
    EXPECT_NE(said.find("clv_md5sum: ERROR Open >" + folder / "missing" + "<"), std::string::npos) << said;
    EXPECT_NE(said.find("clv_sha256sum: ERROR Read >"), std::string::npos) << said;
}

TEST(checksum, texts_and_moments)
{
    // With a text the second argument plays no part: this is the plain digest of abc. Without one,
    // as in the last check, the digest depends on it.
    EXPECT_EQ(pdfassemble_calc_md5sum("abc", 7), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(pdfassemble_calc_sha256sum("").substr(0, 8), "e3b0c442");
    EXPECT_NE(pdfassemble_calc_md5sum(nullptr, 1), pdfassemble_calc_md5sum(nullptr, 2));
}
