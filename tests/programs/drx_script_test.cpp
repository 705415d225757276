/*
 * Runs drx-script as a separate process against a simulated scanner and judges it by its exit
 * status, its printed text (said), the files it leaves and the requests that arrived. Tests that
 * need exact replies wrap scanner() in a reply_server; the others talk to scanner_sim. The fixture
 * either stores a script in the test's folder and runs it there, or types into the program's shell
 * on a pseudo-terminal. Scripts and images share that folder, so within one test the files of
 * earlier runs affect later ones.
 */
#include "bin_path.h"
#include "net/reply_server.h"
#include "program_test.h"
#include "scanner_sim.h"

#include <latch>
#include <pty.h>
#include <set>

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace
{

const std::string PICTURE = "\xff\xd8\xff\xe0" + std::string(2000, 'x');

// Answers every command well, but for those that a test has something else for.
std::function<std::string(const std::string &)> scanner(std::vector<std::pair<std::string, std::string>> but)
{
    // The pairs and the counter live in the returned function, so a server with its own scanner()
    // starts at S1 and counts on from request to request.
    return [but, sessions = 0](const std::string &request) mutable {
        // The first pair found anywhere in the request wins over the usual replies, so "/scan?S1"
        // changes the scan of the first session but not that of S2.
        for (auto &[target, body] : but)
            if (request.find(target) != request.npos)
                return reply(body);
        if (request.find("/drxopen") != request.npos)
            return reply("ID: S" + std::to_string(++sessions) + "\nStatus: OK\n");
        return request.find("/image") == request.npos ? reply("Status: OK\n") : reply(PICTURE, "image/jpeg");
    };
}

class drx_script_program : public program_test
{
protected:
    int run_script(const std::string &address, const std::string &script)
    {
        folder.file("script", script);
        // The address has to come first; tells_every_failure checks that the other order is
        // refused.
        return run("drx-script", {"-ip", address, "-drx-script", "script"});
    }
    // Types into the shell, each text after the one before it was answered, and gives what it said.
    std::string type(const std::string &address,
                     const std::vector<std::pair<std::string, std::string>> &texts)
    {
        int terminal = -1;
        // On a terminal, unlike a pipe, single keys and control characters reach the program as
        // they do from a keyboard.
        pid_t process = forkpty(&terminal, nullptr, nullptr, nullptr);
        if (process == 0) {
            execl(bin_path("drx-script").c_str(), "drx-script", "-ip", address.c_str(), "-shell", nullptr);
            // Reached only if the program did not start; the child must not go on as a second test
            // runner.
            _exit(127);
        }
        std::string all, answer;
        char block[4096];
        // Reads until the text has come or the program has ended, when read gives 0 or -1.
        // Everything read then moves to all, so the next call searches newer output only. There is
        // no time limit: expect only what the program surely prints.
        auto wait_for = [&](const std::string &text) {
            for (ssize_t count;
                 answer.find(text) == answer.npos && (count = read(terminal, block, sizeof block)) > 0;)
                answer.append(block, size_t(count));
            all += std::exchange(answer, "");
        };
        wait_for("cmd > ");
        for (auto &[text, expected] : texts) {
            EXPECT_EQ(write(terminal, text.data(), text.size()), ssize_t(text.size()));
            wait_for(expected);
        }
        // This text does not come, so the rest of the output is read to its end. Closing the
        // terminal earlier would hang up on a program that is still closing its session.
        wait_for("nothing: until the program has ended");
        close(terminal);
        // Stays -1, and so fails the check, if waitpid fails.
        int status = -1;
        waitpid(process, &status, 0);
        EXPECT_EQ(status, 0);
        return all;
    }
};

constexpr const char *SCAN = R"(open info set "dpi:300" scan path "d" image close)";

} // namespace

TEST_F(drx_script_program, scans_into_a_file)
{
    std::string first;
    reply_server server([&, answer = scanner({})](const std::string &request) mutable {
        first = first.empty() ? request : first;
        return answer(request);
    });
    EXPECT_EQ(run_script(server.address(), SCAN), 0) << said;
    EXPECT_EQ(first, "GET /cgi/drxopen HTTP/1.0\r\nUser-Agent: DRX Check Agent (Calvora)/0.4\r\n"
                     "Host: 127.0.0.1\r\n\r\n");
    // Exactly these six in this order; checked before the second run adds its own, which belong to
    // S2.
    EXPECT_THAT(server.requests(),
                ElementsAre(StartsWith("GET /cgi/drxopen "), StartsWith("GET /cgi/drxinfo "),
                            StartsWith("GET /cgi/set?S1+dpi:300 "), StartsWith("GET /cgi/scan?S1 "),
                            StartsWith("GET /cgi/image?S1 "), StartsWith("GET /cgi/drxclose?S1 ")));
    EXPECT_EQ(read_text("d/image-00000.jpg"), PICTURE);

    EXPECT_EQ(run_script(server.address(), SCAN), 0) << said;
    EXPECT_EQ(read_text("d/image-00001.jpg"), PICTURE) << "the next run keeps the pages of the last";
}

TEST_F(drx_script_program, a_scan_that_fails_ends_the_script_and_the_session)
{
    // A blank parts the two texts and %20 is a blank within one; both have to be printed decoded.
    reply_server server(scanner({{"/scan", "Status: ERROR 18 Paper%20jam Open%20cover\n"}}));
    EXPECT_EQ(run_script(server.address(), SCAN), 1);
    for (const char *text : {"ERROR 18 DRX_ERR_PAPERJAM", "Paper jam", "Open cover"})
        EXPECT_THAT(said, HasSubstr(text));
    EXPECT_THAT(server.requests().back(), StartsWith("GET /cgi/drxclose?S1 "));
    // Open, info, set, scan and close: the image command after the failed scan sends nothing.
    EXPECT_EQ(server.requests().size(), 5u);
}

TEST_F(drx_script_program, a_session_that_the_scanner_forgot_is_opened_anew_once)
{
    // Only S1 is forgotten: the program opens S2 and repeats the scan there. The script has no
    // close, so the program closes S2 by itself at the end.
    reply_server server(scanner({{"/scan?S1", "Status: ERROR 2\n"}}));
    EXPECT_EQ(run_script(server.address(), "open scan"), 0) << said;
    EXPECT_THAT(server.requests(),
                ElementsAre(StartsWith("GET /cgi/drxopen "), StartsWith("GET /cgi/scan?S1 "),
                            StartsWith("GET /cgi/drxopen "), StartsWith("GET /cgi/scan?S2 "),
                            StartsWith("GET /cgi/drxclose?S2 ")));
}

TEST_F(drx_script_program, tells_every_failure)
{
    scanner_sim sim;
    const struct {
        const char *script, *says;
        int status;
    } CASES[] = {
        {"open\nset scan", "line 2: expected set", 1},
        {"open\nset \"dpi:300\nscan", "line 2: expected set", 1},
        {"open scan image \"pa", "line 1: a text without its closing quote", 1}, // the file was cut off
        {"wait soon", "line 1: expected wait ms", 1},
        {"open set \"dpi:7\"", "ERROR 11 DRX_ERR_WRONG_SET", 1},
        {"open path \"script\" scan image", "ERROR 1003 DRX_API_ERR_FILE_OPEN", 1}, // a file, no folder
        {"host 127.0.0.1:1 open", "ERROR 1012 DRX_API_ERR_CONNECT", 1},
        {"loops 3 open scan exit image", "loops 3 (3)", 0},
        {"open reset \"all\" get_ext_all scan get_all all", "get_ext_all is what a program did", 0},
        {"open https yes", "unknown command >yes<", 1}, // it would go over the network unprotected
        {"open scan image\nscna\nimage", "line 2: unknown command >scna<", 1},
        {"open scan image \"script\"", "there is a file >script< already", 1},
    };
    // Each script is stored as the file script, so the cases that use that name for a folder or an
    // image meet a plain file.
    for (auto &[script, says, status] : CASES) {
        EXPECT_EQ(run_script(sim.address(), script), status) << script << "\n" << said;
        EXPECT_THAT(said, HasSubstr(says)) << script;
    }
    EXPECT_EQ(run("drx-script", {"-drx-script", "missing"}), 1);
    const words wrong[] = {{"-drx-script"}, {"-ip"}, {"-ip", "a"}, {"-drx-script", "s", "-ip", "a"}, {"s"}};
    for (const words &arguments : wrong) {
        EXPECT_EQ(run("drx-script", arguments), 1) << testing::PrintToString(arguments);
        EXPECT_THAT(said, HasSubstr("drx-script: ERROR: "));
    }
}

TEST_F(drx_script_program, each_sheet_of_a_loop_has_a_file)
{
    scanner_sim sim;
    const std::string script = "loops 3 open scan image \"a/letter.jpg\" close";
    EXPECT_EQ(run_script(sim.address(), script), 0) << said;
    for (const char *file : {"a/letter.jpg", "a/letter-00001.jpg", "a/letter-00002.jpg"})
        EXPECT_THAT(read_text(file), StartsWith("\xff\xd8")) << file;
    // All three names are taken now, and the second run has to notice it before it even opens a
    // session.
    const size_t before = sim.requests().size();
    EXPECT_EQ(run_script(sim.address(), script), 1);
    EXPECT_EQ(sim.requests().size(), before) << "a page was scanned that has no place";
}

TEST_F(drx_script_program, says_what_https_needs)
{
    // The loader finds this file before the real library. That the program still starts and prints
    // error 1057 needs libcurl to be loaded at run time; a linked one would stop it before main.
    folder.file("libcurl.so.4", "is damaged");
    setenv("LD_LIBRARY_PATH", folder.path().c_str(), 1);
    for (const char *script : {"curl on https on open", "https on open"}) {
        EXPECT_EQ(run_script("127.0.0.1:1", script), 1);
        EXPECT_THAT(said, HasSubstr("ERROR 1057")) << script;
        EXPECT_THAT(said, HasSubstr("libcurl.so.4: ")) << script;
    }
}

TEST_F(drx_script_program, no_command_takes_the_next_one_for_its_argument)
{
    scanner_sim sim;
    EXPECT_EQ(run_script(sim.address(),
                         "verbose host open get_str_all scan preview image check info proxy events "
                         "movedoc rewind get close"),
              0)
        << said;
    for (const char *name : {"HOST", "OPEN", "GET_STR_ALL", "SCAN", "PREVIEW", "IMAGE", "CHECK", "INFO",
                             "PROXY", "EVENTS", "MOVEDOC: >rewind<", "GET", "CLOSE"})
        EXPECT_THAT(said, HasSubstr(std::string("DRX_CMD_") + name));
}

TEST_F(drx_script_program, a_text_needs_no_quotes)
{
    scanner_sim sim;
    // Starts with a UTF-8 byte order mark, which must not stick to the first command, and names
    // the scanner by host instead of -ip.
    folder.file(
        "script",
        "\xef\xbb\xbfhost localhost:" + std::to_string(sim.port()) +
            " open;set dpi:75+colormode:grayscale;scan path ./a-b/1 image "
            "path " +
            folder.path() +
            "/c image page.1 image 2026-01-03.jpg image 007.jpg image scan.jpg image back-1.jpg close");
    EXPECT_EQ(run("drx-script", {"-drx-script", "script"}), 0) << said;
    EXPECT_THAT(said, Not(HasSubstr("unknown command")));
    EXPECT_TRUE(std::filesystem::exists("a-b/1/image-00000.jpg"));
    // Names that begin with digits or a command's name are still file names. They lie in the
    // working folder, not in c: path applies to images without a name.
    for (const char *name : {"page.1", "2026-01-03.jpg", "007.jpg", "scan.jpg", "back-1.jpg"})
        EXPECT_TRUE(std::filesystem::exists(name)) << name;
    EXPECT_THAT(sim.requests(), testing::Contains(testing::EndsWith("+dpi:75+colormode:grayscale")));
}

TEST_F(drx_script_program, an_image_takes_its_name_only_when_it_is_whole)
{
    scanner_sim sim;
    EXPECT_EQ(run_script(sim.address(), "open scan image \"a/page.tif\" image \"a/page.jpg\""), 0) << said;
    EXPECT_THAT(read_text("a/page.tif"), StartsWith("\xff\xd8")) << "where the script will look for it";
    EXPECT_THAT(said, HasSubstr(">a/page.tif<"));
    EXPECT_THAT(read_text("a/page.jpg"), StartsWith("\xff\xd8"));
    sim.press("fault:cut");
    EXPECT_EQ(run_script(sim.address(), "open scan image \"a/half.jpg\""), 1) << said;
    EXPECT_FALSE(std::filesystem::exists("a/half.jpg"));

    // The image request gets a status and no picture, so even a warning has to fail the run.
    reply_server warns(scanner({{"/image", "Status: WARNING 99 Dust\n"}}));
    EXPECT_EQ(run_script(warns.address(), "open scan image \"a/half.jpg\""), 1) << said;
    EXPECT_FALSE(std::filesystem::exists("a/half.jpg"));
}

TEST_F(drx_script_program, runs_that_scan_into_one_folder_keep_all_pages)
{
    // Holds back both pictures until both programs have asked, so that neither run is over before
    // the other gets to its page. It counts down once, so each script may ask for one image only.
    std::latch both_are_asked(2);
    const auto scan = [&](char pixels) {
        reply_server server([&, answer = scanner({})](const std::string &request) mutable {
            if (request.find("/image") == request.npos)
                return answer(request);
            both_are_asked.arrive_and_wait();
            return reply(PICTURE + std::string(3000000, pixels), "image/jpeg");
        });
        EXPECT_TRUE(process_run({bin_path("drx-script"), "-ip", server.address(), "-drx-script", "script"},
                                {.directory = "", .log_file = "/dev/null", .timeout = 60s})
                        .ok());
    };
    folder.file("script", "open scan path \"d\" image close");
    std::thread other(scan, 'a');
    scan('b');
    other.join();
    std::set<char> pages;
    for (const auto &page : std::filesystem::directory_iterator("d")) {
        const std::string text = read_text(page.path());
        pages.insert(text.back());
        // The last byte tells whose page this is; a mix of both runs or a file cut short fails the
        // comparison.
        EXPECT_EQ(text, PICTURE + std::string(3000000, text.back())) << page.path();
    }
    EXPECT_THAT(pages, ElementsAre('a', 'b'));
}

TEST_F(drx_script_program, the_shell_runs_lines_until_a_key_stops_them)
{
    scanner_sim sim;
    // The x is sent once the wait was announced, so it interrupts that minute; \x04 is Ctrl-D,
    // which ends the shell.
    std::string answers = type(sim.address(), {{"open; scan; wait 60000\n", "DRX_CMD_WAIT"},
                                               {"x", "cmd > "},
                                               {"scan; image \"page\"\n", "cmd > "},
                                               {"\x04", "Exit shell"}});
    EXPECT_THAT(answers, HasSubstr("Stopped by kbhit"));
    EXPECT_THAT(answers, HasSubstr("The image of the last sheet was not fetched. Scan it again."));
    EXPECT_THAT(read_text("page"), StartsWith("\xff\xd8"));
    EXPECT_THAT(sim.requests().back(), StartsWith("GET /cgi/drxclose?"));
}

TEST_F(drx_script_program, closes_the_session_when_it_is_ended)
{
    scanner_sim sim;
    auto closes = [&] {
        return std::ranges::count_if(sim.requests(), [](const std::string &request) {
            return request.find("drxclose") != request.npos;
        });
    };
    type(sim.address(), {{"open\n", "cmd > "}, {"ima\x03", "Exit shell"}});
    EXPECT_EQ(closes(), 1);

    folder.file("script", "open info wait 60000");
    pid_t process = fork();
    if (process == 0) {
        execl(bin_path("drx-script").c_str(), "drx-script", "-ip", sim.address().c_str(), "-drx-script",
              "script", nullptr);
        _exit(127);
    }
    // The shell above sent two requests, open and close. The script's drxopen is the third, and
    // its drxinfo, the fourth, goes out only after the reply with the session was read.
    while (sim.requests().size() < 4) // until the session is known
        usleep(10000);
    kill(process, SIGTERM);
    int status = 0;
    waitpid(process, &status, 0);
    // A process killed by the signal itself would give 0 here; 1 shows that the program caught it
    // and ended on its own.
    EXPECT_EQ(WEXITSTATUS(status), 1);
    EXPECT_EQ(closes(), 2);
}

TEST_F(drx_script_program, scripts_come_through_pipes_too)
{
    scanner_sim sim;
    const std::string program = "'" + bin_path("drx-script") + "' -ip " + sim.address();
    const struct {
        std::string command;
        // pages counts up over the cases, which share a folder: 1, 2, 3. The last script stops at
        // scna, so its second image is not fetched.
        int status, pages;
    } CASES[] = {
        {"printf 'open\nscan\nimage\n' | " + program + " -drx-script /dev/fd/0", 0, 1},
        {"printf 'open\nscan\nimage\n' | " + program + " -shell", 0, 2},
        {"printf 'open\nscan\nimage\nscna\nimage\n' | " + program + " -shell", 1, 3},
    };
    for (auto &[command, status, pages] : CASES) {
        // sh gives the status of the pipe's last command, which is drx-script and not printf.
        EXPECT_EQ(process_run({"sh", "-c", command}, {.directory = "", .log_file = "log"}).status, status)
            << read_text("log");
        int there = 0;
        for (const auto &file : std::filesystem::directory_iterator("."))
            there += file.path().extension() == ".jpg";
        EXPECT_EQ(there, pages) << command;
    }
}
