#include "foundation/log.h"

#include "foundation/os_info.h"
#include "temp_folder.h"

#include <cerrno>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

using testing::ContainsRegex;
using testing::EndsWith;
using testing::HasSubstr;
using testing::MatchesRegex;
using testing::StartsWith;

TEST(log, begins_with_a_header_and_ends_with_its_marker)
{
    temp_folder folder;
    std::string path = folder.file("log", "the last run");
    LogOpen(path.c_str(), LOG_ROTATE, "6.02");
    EXPECT_EQ(read_text(path + ".old"), "the last run");
    EXPECT_EQ(LogGetFile(), path);
    LogOpen((folder / "other").c_str(), LOG_ROTATE, "");
    LogPrint(0, "50%%\n");
    LogClose();
    EXPECT_EQ(LogGetFile(), "");

    std::string text = read_text(path);
    EXPECT_THAT(text, StartsWith("Start logging Version 6.02  20"));
    EXPECT_THAT(text, HasSubstr("\n\n" + get_os_string() + "\n\n"));
    EXPECT_THAT(text, HasSubstr("already open"));
    EXPECT_THAT(text, ContainsRegex("\n50%\nEnd logging [0-9-]{10} [0-9:]{12}\n________EOF________$"));
    EXPECT_FALSE(std::filesystem::exists(folder / "other"));
    EXPECT_FALSE(LogCheckCrash(path.c_str()));
}

TEST(log, only_files_are_put_aside)
{
    temp_folder folder;
    const std::string device = folder / "device";
    ASSERT_EQ(mkfifo(device.c_str(), 0600), 0);
    LogOpen(device.c_str(), LOG_ROTATE, "");
    LogClose();
    EXPECT_TRUE(std::filesystem::is_fifo(device));
}

TEST(log, tells_a_crash)
{
    temp_folder folder;
    std::string path = folder / "log";
    EXPECT_FALSE(LogCheckCrash(path.c_str()));
    pid_t child = fork();
    if (child == 0) {
        LogOpen(path.c_str(), LOG_ROTATE, "1");
        LogPrint(LOG_TIME, "the last words\n");
        _exit(0);
    }
    waitpid(child, nullptr, 0);
    EXPECT_TRUE(LogCheckCrash(path.c_str()));
    EXPECT_THAT(read_text(path), EndsWith("the last words\n"));
    EXPECT_FALSE(LogCheckCrash(folder.file("short", std::string(37, 'x')).c_str()));

    LogOpen(path.c_str(), LOG_ROTATE, "2");
    EXPECT_FALSE(LogCheckCrash(path.c_str())) << "it still runs";
    LogClose();
}

TEST(log, lines_of_many_threads_stay_whole)
{
    temp_folder folder;
    std::string path = folder / "log";
    LogOpen(path.c_str(), LOG_ROTATE, "");
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 4; ++i)
            threads.emplace_back([] {
                for (int line = 0; line < 500; ++line)
                    LogPrint(LOG_TIME, "one %s\n", "line");
            });
    }
    LogClose();
    std::ifstream file(path);
    int whole = 0;
    for (std::string line; std::getline(file, line);)
        if (line.ends_with("line")) {
            EXPECT_THAT(line, MatchesRegex("[0-9]{2}:[0-9]{2}:[0-9]{2}:[0-9]{3}-[0-9a-f]{16} one line"));
            ++whole;
        }
    EXPECT_EQ(whole, 2000);
}

TEST(log, writes_data_and_times)
{
    temp_folder folder;
    std::string path = folder / "log";
    LogOpen(path.c_str(), LOG_ROTATE, "");
    LogPrintData(0, "0123456789abcdefgh", 18);
    LogSpeed(SPEED_ENTRY, "without debug output");
    dbg_printf_on(true);
    LogSpeed(SPEED_URL, "/cgi/scan");
    LogSpeed(SPEED_EXIT, nullptr);
    dbg_printf_on(false);
    LogClose();
    std::string text = read_text(path);
    EXPECT_THAT(text, HasSubstr("\n30 31 32 33 34 35 36 37 - 38 39 61 62 63 64 65 66\n67 68 \n"));
    EXPECT_THAT(text.substr(text.find("SPEED")),
                ContainsRegex("^SPEED_URL [0-9]+ \"/cgi/scan\"\nSPEED_EXIT [0-9]+ \" \"\n"));
}

TEST(log, without_a_file_it_goes_to_the_console)
{
    testing::internal::CaptureStdout();
    LogPrint(LOG_STDOUT, "too early\n");
    LogOpen("/no/such/log", LOG_ROTATE | LOG_TO_STDOUT, "1");
    errno = ENOSPC;
    LogPrint(0, "said\n");
    EXPECT_EQ(errno, ENOSPC); // the caller may still want to know
    EXPECT_EQ(LogGetFile(), "");
    LogClose();
    LogPrint(LOG_STDOUT, "too late\n");
    std::string said = testing::internal::GetCapturedStdout();
    EXPECT_THAT(said, StartsWith("Start logging"));
    EXPECT_THAT(said, ContainsRegex("said\nEnd logging .*\n$"));
}

TEST(clv_log, a_stream_of_its_own)
{
    temp_folder folder;
    std::string path = folder.file("job.log", "old");
    auto log = clv_log_open(path.c_str(), "1", CLV_LOG_TIME | CLV_LOG_THREAD);
    ASSERT_TRUE(log);
    clv_log_print(*log, "page %d\n", 5);
    clv_log_puts(*log, "100%\n");
    EXPECT_EQ(read_text(path + ".old"), "old");
    EXPECT_THAT(read_text(path), MatchesRegex("[0-9:]{12} -[0-9a-f]{16} page 5\n-[0-9a-f]{16} 100%\n"));
    EXPECT_FALSE(clv_log_open("/no/such/log", "", 0));
}
