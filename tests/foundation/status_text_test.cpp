/*
 * Checks the texts and severities of status codes, the printed list of them all, and the
 * translation of scan steps into such codes.
 */
#include "foundation/status_text.h"

#include <gtest/gtest.h>

#include <algorithm>

TEST(status_get_str, says_what_a_code_means)
{
    // Covers a code without an entry, texts that carry their own number, and a placeholder that
    // stays unfilled in the text of 20021. Codes 0 and 20008 share a text but differ in severity.
    const struct {
        unsigned code;
        int severity;
        const char *text;
    } cases[] = {
        {0, SEVERITY_WARNING, "Ready"},
        {3, SEVERITY_WARNING, "Unknown status code 3"},
        {9, SEVERITY_ERROR, "Warm up -> retry"},
        {18, SEVERITY_ERROR, "Scanner Error 00018: Paper jam"},
        {1059, SEVERITY_ERROR,
         "API Error 1059:\nAn unexpected error has occurred! - The requested image could not be delivered! - "
         "You must rescan the last scanned  image!"},
        {2000, SEVERITY_INFO, "Scanner Info"},
        {20008, SEVERITY_MESSAGE, "Ready"},
        {20021, SEVERITY_MESSAGE, "Batch delay %d"},
        {20022, SEVERITY_WARNING, "Check preview 20022"},
    };
    for (const auto &row : cases) {
        const status_text status = status_get_str(row.code);
        EXPECT_EQ(status.severity, row.severity) << row.code;
        EXPECT_EQ(status.text, row.text);
    }
}

TEST(status_print_msg, lists_every_code)
{
    char *text = nullptr;
    size_t size = 0;
    FILE *file = open_memstream(&text, &size);
    status_print_msg(file);
    // The text and its size are only sure to be up to date once the stream is closed; the buffer
    // is then ours to free.
    fclose(file);
    const std::string list(text, size);
    free(text);
    EXPECT_TRUE(list.starts_with("KVN_MSG: WARNING:          0 >Ready<\n"));
    EXPECT_NE(list.find("KVN_MSG: ERROR::          18 >Scanner Error 00018: Paper jam<\n"),
              std::string::npos);
    size_t lines = 0;
    // Counts the prefix and not the line breaks, since a text such as that of 1059 has a line
    // break of its own. The step forward keeps find() from meeting the same prefix again.
    for (size_t at = 0; (at = list.find("KVN_MSG: ", at)) != std::string::npos; ++at)
        ++lines;
    EXPECT_EQ(lines, 135u);
}

TEST(clv_drx_scan_to_kvn_stat, tells_the_step_of_a_scan)
{
    const struct {
        int step;
        unsigned code;
    } cases[] = {{0, 0},      {2, 20001},  {5, 20027},  {13, 20008},
                 {15, 20012}, {22, 20030}, {23, 20027}, {-1, 20027}};
    for (const auto &row : cases)
        EXPECT_EQ(clv_drx_scan_to_kvn_stat(row.step), row.code) << row.step;
}
