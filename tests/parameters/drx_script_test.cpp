/*
 * Turns a session written to the log into a script and runs it against a simulated scanner. The
 * first test records commands, closes the log, generates the script and plays it back. The second
 * sees which lines of a log count as commands, and the third runs scripts in a session that was
 * opened elsewhere.
 */
#include "parameters/drx_script.h"

#include "foundation/log.h"
#include "net/reply_server.h"
#include "scanner/drx_command.h"
#include "parameters/drx_par_req.h"
#include "scanner_sim.h"

#include <gtest/gtest.h>

TEST(drx_script, repeats_what_a_log_shows)
{
    temp_folder folder;
    scanner_sim sim;
    const std::string text = "imprint:a \"word\" \\ //";
    LogOpen((folder / "log").c_str(), LOG_ROTATE, "test");
    auto req = drx_new_req();
    drx_set_host(*req, sim.address().c_str());
    drx_open(*req);
    drx_par_set(*req, text.c_str());
    drx_script_record(*req, "scan");
    // Of these three records, one scan is left in the script.
    drx_script_record(*req, "cmd_repeated"); // nobody pressed start
    drx_script_record(*req, "scan");
    drx_chopt(*req, "a=b");
    drx_close(*req);
    // Closed before the log is read, so that everything is in the file.
    LogClose();

    ASSERT_EQ(drx_script_gen((folder / "log").c_str(), (folder / "script").c_str()), 0);
    EXPECT_EQ(read_text(folder / "script"), "  host  \"" + sim.address() + R"("
  open
  set  "imprint:a \"word\" \\ //"
  scan
  chopt_raw  "/cgi/chopt.cgi?"  "a=b"
  close
)");
    // Taken after the recorded session, so only the replay adds to it: five requests for six
    // commands.
    size_t before = sim.requests().size();
    auto script = drx_script_file(nullptr, nullptr, (folder / "script").c_str());
    ASSERT_TRUE(script);
    EXPECT_EQ(script->commands[2].argument, text);
    EXPECT_EQ(drx_script_exec(*script), 0);
    EXPECT_EQ(sim.requests().size(), before + 5);
}

TEST(drx_script, no_scanner_puts_commands_into_a_script)
{
    temp_folder folder;
    reply_server scanner([](const std::string &) {
        // Decoded, this holds a line break followed by DRX_SCRIPT, which would look like a command
        // on a line of its own.
        return reply("Status: ERROR 18 DRX_SCRIPT%3A%20shutdown Jam%0ADRX_SCRIPT%3A%20reboot\n");
    });
    LogOpen((folder / "log").c_str(), LOG_ROTATE, "test");
    drx_req req;
    drx_set_host(req, scanner.address().c_str());
    EXPECT_EQ(drx_open(req), DRX_ERR_PAPERJAM);
    LogClose();
    ASSERT_EQ(drx_script_gen((folder / "log").c_str(), (folder / "script").c_str()), 0);
    EXPECT_EQ(read_text(folder / "script"), "  host  \"" + scanner.address() + "\"\n  open\n");

    // The mark counts only at the start of a line, so the close after "and" is left out.
    const std::string by_hand = folder.file("by hand", "DRX_SCRIPT: open\nand DRX_SCRIPT: close\n");
    ASSERT_EQ(drx_script_gen(by_hand.c_str(), (folder / "script").c_str()), 0);
    EXPECT_EQ(read_text(folder / "script"), "  open\n");
}

TEST(drx_script, closes_a_session_that_it_was_given_only_when_told_to)
{
    scanner_sim sim;
    drx_req other;
    drx_set_host(other, sim.address().c_str());
    ASSERT_EQ(drx_open(other), DRX_OK);
    const std::string id = drx_get_host(other).session_id;
    // The case with front has to come first, as close ends the session that both use. There,
    // closing the script sends nothing more, so get is still the last request.
    for (const auto &[last, request] :
         {std::pair{"front", "GET /cgi/get?" + id + "+dpi"}, {"close", "GET /cgi/drxclose?" + id}}) {
        auto script = drx_script_mem(sim.address().c_str(), nullptr, "session_id " + id + " get dpi " + last);
        ASSERT_TRUE(script);
        EXPECT_EQ(drx_script_exec(*script), DRX_OK);
        EXPECT_EQ(drx_script_close(*script), DRX_OK);
        EXPECT_EQ(sim.requests().back(), request);
    }
}
