/*
 * Runs main_speed_log on small logs written to a temporary folder and compares the report it
 * leaves. The helper report() checks the fixed head and end once and strips them, so that the
 * tests spell out only the measured lines and the averages.
 */
#include "foundation/speed_log.h"

#include "temp_folder.h"

#include <gtest/gtest.h>

namespace
{
// The report's lines between its head and its end.
std::string report(const std::string &log)
{
    temp_folder folder;
    std::string source = folder.file("scan.log", log), target = folder / "report";
    // The program takes writable char pointers, so the strings stay in an array that outlives the
    // call.
    std::string arguments[] = {"speed-log", source, target};
    char *argv[] = {arguments[0].data(), arguments[1].data(), arguments[2].data()};
    EXPECT_EQ(main_speed_log(3, argv), 0);
    std::string text = read_text(target), rule(58, '-'), head = "file: >" + source + "<\n" + rule + "\n",
                end = rule + "\nEOF\n";
    EXPECT_TRUE(text.starts_with(head));
    EXPECT_TRUE(text.ends_with(end));
    text = text.substr(head.size(), text.size() - head.size() - end.size());
    // Shortens the rule and the heading of the averages to one sign; the 10 is the length of
    // "Average:" with the line breaks around it. Without that heading, find() gives npos and
    // replace() throws.
    return text.replace(text.find(rule + "\nAverage:\n"), rule.size() + 10, "=");
}
} // namespace

TEST(speed_log, shows_run_times_pauses_and_averages)
{
    // The first two lines hold an open comment and stray quotes and must leave no trace. The pause
    // is 300 - 250 = 50, from an exit to the next entry. A URL restarts the clock: the exit at 330
    // shows 20ms, counted from 310 and not from 300. The average of drx_check_image also takes in
    // drx_get_check_image: (20 + 40) / 2 = 30.
    EXPECT_EQ(
        report("Start logging /* \"never closed\n"
               "12:00 can't open C:\\x\\\" \\q\n"
               "SPEED_ENTRY 100 \"drx_open\"\n"
               "SPEED_EXIT 250 \"drx_open\"\n"
               "SPEED_CYCLE_START 290 \"scan\"\n"
               "SPEED_ENTRY 300 \"drx_check_image\"\n"
               "SPEED_URL 310 \"127.0.0.1/cgi/check\"\n"
               "SPEED_EXIT 330 \"drx_check_image\"\n"
               "SPEED_EXIT 350 \"drx_get_check_image\"\n"
               "SPEED_EXIT 360 \"another\"\n"
               "SPEED_ERROR 370 \"drx_open: stopped\"\n"
               "SPEED_CYCLE_END 390 \"scan\"\n"),
        "start 0000000100 drx_open                  \n"
        "ende  0000000250 drx_open                    runtime        150ms\n"
        "cycle 0000000290 cycle start\n"
        "                                               pause         50ms\n"
        "start 0000000300 drx_check_image           \n"
        "url   0000000310 >127.0.0.1/cgi/check<\n"
        "ende  0000000330 drx_check_image             runtime         20ms\n"
        "ende  0000000350 drx_get_check_image         runtime         40ms\n"
        "ende  0000000360 another                     runtime         50ms\n"
        "error 0000000370 drx_open: stopped           runtime         60ms\n"
        "cycle 0000000390 cycle end                   runtime        100ms cycles 0001 average        100\n"
        "="
        "drx_check_image                   2 Times         30ms\n"
        "drx_open                          1 Times        150ms\n");
}

TEST(speed_log, ends_at_a_line_that_no_log_writes)
{
    // An exit without an entry counts from 0. The bad time ends the reading, so the exit at 9 is
    // missing from the report, yet the averages still follow and the program returns 0.
    EXPECT_EQ(report("SPEED_EXIT 5 \"drx_open\"\nSPEED_ENTRY soon\nSPEED_EXIT 9 \"drx_open\"\n"),
              "ende  0000000005 drx_open                    runtime          5ms\n"
              "ERROR 2:12 time expected 256\n"
              "="
              "drx_open                          1 Times          5ms\n");
    char name[] = "speed-log", missing[] = "/nowhere/scan.log", target[] = "/nowhere/report";
    char *argv[] = {name, missing, target};
    EXPECT_EQ(main_speed_log(2, argv), 1);
    EXPECT_EQ(main_speed_log(3, argv), 1);
}
