/*
 * Drives the scanner panel against a simulated scanner and checks both ends: the state of the
 * widgets and the requests that arrive. Loading runs in the background, so the tests press a
 * button and then let wait_until poll for a condition. "Get" is disabled while a load runs, and
 * its return to sensitive is the sign that the load has ended, well or badly. In each test the
 * scanner is declared before the panel and so outlives it. Faults given to the simulator cover
 * silence and refused downloads.
 */
#include "clv_sim.h"

#include "dialog/user.h"
#include "parameters/drx_par_req.h"
#include "scanner/drx_command.h"
#include "scanner/drx_transfer.h"
#include "scanner_sim.h"
#include "settings/clv_parbox.h"

#include <gtest/gtest.h>

namespace
{

struct panel {
    explicit panel(const std::string &host) : window(gtk_window_new(GTK_WINDOW_TOPLEVEL)), sim(clv_sim_new())
    {
        clv_sim_set_host(sim, host.c_str(), nullptr);
        gtk_container_add(GTK_CONTAINER(window), sim);
        gtk_widget_show_all(window);
    }
    // Destroying the toplevel destroys the panel inside it, so leaving a scope is how the tests
    // close the window in mid-operation.
    ~panel() { gtk_widget_destroy(window); }

    void press(const char *label) const { gtk_button_clicked(GTK_BUTTON(find_button(window, label))); }
    bool can_press(const char *label) const { return gtk_widget_is_sensitive(find_button(window, label)); }
    GtkWidget *box() const
    {
        return find_widget(window, [](GtkWidget *one) { return bool(CLV_IS_PARBOX(one)); });
    }
    GtkWidget *window, *sim;
};

// Matches substrings: "download" counts each request that contains it, whichever file is asked
// for.
size_t count(const scanner_sim &scanner, const std::string &request)
{
    const std::vector<std::string> all = scanner.requests();
    return static_cast<size_t>(
        std::ranges::count_if(all, [&](const std::string &one) { return one.find(request) != one.npos; }));
}

} // namespace

TEST(clv_sim, shows_the_scanners_dialog_and_sends_what_is_changed)
{
    const scanner_sim scanner;
    const panel panel(scanner.address());
    panel.press("Get");
    EXPECT_FALSE(panel.can_press("Get"));
    EXPECT_TRUE(panel.can_press("Stop"));
    // ASSERT, because the parameter box has its values only after the load has ended.
    ASSERT_TRUE(wait_until([&] { return panel.can_press("Get"); }));
    EXPECT_EQ(count(scanner, "download"), 2u) << "one of each file";
    EXPECT_EQ(clv_parbox_get_par(panel.box(), "sheets"), "5");
    EXPECT_EQ(count(scanner, "/set"), 0u) << "nothing has been changed";

    clv_parbox_set_par(panel.box(), "sheets", "7");
    // The second change follows before the main loop has run. The scanner has to end up with 8,
    // whether or not 7 is sent as well.
    clv_parbox_set_par(panel.box(), "sheets", "8");
    EXPECT_TRUE(
        wait_until([&] { return scanner.get("/").body.find("sheets: <b>8</b>") != std::string::npos; }));
}

TEST(clv_sim, buttons_are_those_of_the_scanner)
{
    const scanner_sim scanner;
    const panel panel(scanner.address());
    panel.press("Get");
    ASSERT_TRUE(wait_until([&] { return panel.can_press("Get"); }));

    // A client with a session of its own, opened before the buttons are pressed so that it can
    // receive the events they cause.
    const auto listener = drx_new_req();
    drx_set_host(*listener, scanner.address().c_str());
    ASSERT_EQ(drx_open(*listener), DRX_OK);
    for (const auto &[button, event] :
         {std::pair("Start", "ExternalScanRequest"),
          std::pair("Foot pedal", "FootPedalSwitch1")}) { // of the layout script
        panel.press(button);
        bool heard = false;
        // The result is gathered in heard, outside the lambda, because other events may arrive
        // first and polling has to go on until the expected one.
        wait_until([&] { return heard |= drx_events(*listener) == DRX_OK && listener->event == event; });
        EXPECT_TRUE(heard) << button;
    }
    panel.press("Reset Session ID");
    EXPECT_TRUE(wait_until([&] { return scanner.get("/").body.find("Ready") != std::string::npos; }));
}

TEST(clv_sim, tries_out_a_dialog_that_was_uploaded)
{
    const scanner_sim scanner;
    const temp_folder folder;
    const auto developer = drx_new_req();
    drx_set_host(*developer, scanner.address().c_str());
    // Uploaded before "Get" is pressed, so the panel loads this dialog. Its one parameter,
    // binding, takes soft or hard.
    ASSERT_EQ(drx_cfg_upload(*developer, folder.file("DlgPar", "version=1\ngroup \"DlgPar\" {\n  string par "
                                                               "\"binding: soft [enum] soft hard\\n\"\n}\n")),
              DRX_OK);
    const panel panel(scanner.address());
    panel.press("Get");
    ASSERT_TRUE(wait_until([&] { return panel.can_press("Get"); }));
    clv_parbox_set_par(panel.box(), "binding", "hard");
    EXPECT_TRUE(wait_until([&] { return count(scanner, "+binding:hard") == 1; }));
    // Opening is repeated until it succeeds, as the panel has just been using the same scanner.
    EXPECT_TRUE(wait_until([&] { return drx_open(*developer) == DRX_OK; }));
    EXPECT_EQ(drx_par_set(*developer, "binding:soft"), DRX_OK) << "the scanner takes what the dialog has";
}

TEST(clv_sim, stops_a_scanner_that_does_not_answer)
{
    const scanner_sim scanner({"-fault", "silent"});
    {
        const panel panel(scanner.address());
        panel.press("Get");
        // Once a request has arrived, the load is surely under way, so "Stop" interrupts a pending
        // answer and not a load that has yet to start.
        ASSERT_TRUE(wait_until([&] { return !scanner.requests().empty(); }));
        panel.press("Stop");
        EXPECT_TRUE(wait_until([&] { return panel.can_press("Get"); }));

        panel.press("Get");
        panel.press("Stop"); // before it has begun
        EXPECT_TRUE(wait_until([&] { return panel.can_press("Get"); }));
        // Both are left unfinished on purpose: the panel is destroyed at the end of this block
        // while the scanner still owes its answers.
        panel.press("Start");
        panel.press("Get");
    }
    // The window has gone in the middle of it; what still comes finds nobody.
    while (g_main_context_iteration(nullptr, FALSE))
        ;
}

TEST(clv_sim, its_window_does_not_wait_for_a_scanner_that_has_fallen_silent)
{
    const scanner_sim scanner;
    // Declared outside the block because the time to measure is that of the panel's destructor,
    // which runs at the closing brace.
    std::chrono::steady_clock::time_point closed;
    {
        const panel panel(scanner.address());
        panel.press("Get");
        ASSERT_TRUE(wait_until([&] { return panel.can_press("Get"); }));
        // The fault is set after loading, so the dialog arrives normally and just the set and
        // close requests go unanswered.
        scanner.press("fault:silent+fault_at:set drxclose");
        clv_parbox_set_par(panel.box(), "sheets", "7"); // in a session, which is to be closed
        // Waits for the set request to arrive, so that the window closes while its answer is
        // outstanding.
        ASSERT_TRUE(wait_until([&] { return count(scanner, "/set") == 1; }));
        closed = std::chrono::steady_clock::now();
    }
    EXPECT_LT(std::chrono::steady_clock::now() - closed, std::chrono::seconds(4))
        << "nothing is drawn meanwhile";
}

TEST(clv_sim, without_a_host_or_a_dialog)
{
    const panel nowhere("");
    nowhere.press("Get");
    // With an empty host no load begins, so the button is usable at once, without waiting.
    EXPECT_TRUE(nowhere.can_press("Get"));

    // Here each download is refused. The parameters stay empty and a label carries the 404.
    const scanner_sim scanner({"-fault", "http404", "-fault_at", "download"});
    const panel panel(scanner.address());
    panel.press("Get");
    ASSERT_TRUE(wait_until([&] { return panel.can_press("Get"); }));
    EXPECT_EQ(clv_parbox_get_par_str(panel.box()), "");
    EXPECT_TRUE(find_widget(panel.window, [](GtkWidget *one) {
        return GTK_IS_LABEL(one) && strstr(gtk_label_get_text(GTK_LABEL(one)), "404");
    })) << "the user reads why it is empty";
}

TEST(clv_sim, shows_the_buttons_of_a_scanner_without_settings)
{
    // A fault count of 1 refuses the first download and lets the second through: the parameters
    // are missing, but the buttons of the layout script appear.
    const scanner_sim scanner({"-fault", "http404", "-fault_at", "download", "-fault_count", "1"});
    const panel panel(scanner.address());
    panel.press("Get");
    ASSERT_TRUE(wait_until([&] { return panel.can_press("Get"); }));
    EXPECT_EQ(clv_parbox_get_par_str(panel.box()), "");
    EXPECT_TRUE(find_button(panel.window, "Foot pedal"));
}

TEST(clv_sim, a_stop_reaches_the_scanner_also_right_after_a_start)
{
    const temp_folder folder;
    const std::string log = folder / "log";
    const scanner_sim scanner({"-log", log});
    const panel panel(scanner.address());
    panel.press("Start");
    // No main loop iteration lies between the two presses, so "Stop" comes while "Start" may still
    // be waiting to be sent.
    panel.press("Stop");
    const auto sent = [&log](const char *command) { return read_text(log).find(command); };
    EXPECT_TRUE(wait_until([&] { return sent("DrxSim+Stop") != std::string::npos; }));
    // find gives npos, the largest value, for a command that is missing, so this also fails if
    // "Start" was never sent.
    EXPECT_LT(sent("DrxSim+Start"), sent("DrxSim+Stop"));
}
