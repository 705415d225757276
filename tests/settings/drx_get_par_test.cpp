/*
 * Fetches a parameter set from a simulated scanner and checks three outcomes: a usable set, a
 * failure that the user is told of, and a wait that the user breaks off. The first test goes on
 * with the set it got, through dependent values to script recording, so its later steps build on
 * the earlier ones.
 */
#include "settings/drx_get_par.h"

#include "dialog/settings.h"
#include "dialog/user.h"
#include "net/reply_server.h"
#include "parameters/drx_par_update.h"
#include "parameters/par_lines.h"
#include "scanner_sim.h"
#include "script/script_record.h"
#include "script/script_signal.h"
#include "script/signal_properties.h"

#include <gmock/gmock.h>

using namespace testing;

TEST(drx_get_par, brings_settings_that_windows_can_show)
{
    const settings program;
    const scanner_sim scanner;
    bool alive = false;
    // Fires only if the main loop runs during the fetch. The callback returns the true it has just
    // stored, so the source lives on until g_source_remove takes it away.
    const guint timer = g_timeout_add(
        1, [](gpointer data) -> gboolean { return *static_cast<bool *>(data) = true; }, &alive);
    const auto par = drx_get_par(nullptr, scanner.address().c_str(), nullptr);
    g_source_remove(timer);
    EXPECT_TRUE(alive) << "the windows stood still meanwhile";
    ASSERT_TRUE(par);
    // The close has to be the last request of all; 17 is the length of the expected text and cuts
    // off what follows it.
    EXPECT_EQ(scanner.requests().back().substr(0, 17), "GET /cgi/drxclose");

    const std::string lines = par_lines(*par);
    EXPECT_THAT(lines, Not(HasSubstr("multiframe")));
    EXPECT_THAT(lines, HasSubstr("kvn_asplit_density"));
    EXPECT_EQ(par_value(*par, "kvn_msplit_color_blue"), "on");
    EXPECT_THAT(drx_par_gen_str(*par), Not(HasSubstr("kvn_"))) << "no scanner knows these";

    // Only colormode is set by hand; the update has to bring fileformat and tiff_compr into line
    // with it.
    drx_par_set_par(*par, "colormode", "lineart");
    drx_par_do_update(*par, DRX_PAR_CHECK_CHANGED);
    EXPECT_EQ(par_value(*par, "fileformat"), "tiff");
    EXPECT_EQ(par_value(*par, "tiff_compr"), "g4");

    EXPECT_TRUE(script_signal_get_properties("signal-kvn-settings-user-format").active);
    kvn_script_signal_set_record(true);
    drx_par_set_par(*par, "dpi", "600");
    EXPECT_THAT(kvn_script_signal_record_list(),
                Contains(AllOf(HasSubstr("signal-script-settings-set"), HasSubstr("dpi:600"))));
    // A plus separates settings in such a string, so one inside a value is doubled.
    drx_par_set_par(*par, "imprint", "Box 1 + 2");
    EXPECT_THAT(kvn_script_signal_record_list().back(), HasSubstr("\"imprint:Box 1 ++ 2\"")); // one value
    kvn_script_signal_deinit();
}

TEST(drx_get_par, tells_why_there_are_none)
{
    const settings program;
    int told = 0;
    const user reads([&told](GtkWidget *window) {
        ++told;
        press(window, GDK_KEY_Return);
    });
    EXPECT_EQ(drx_get_par(nullptr, "127.0.0.1:1", nullptr), nullptr);
    // Exactly one window: the null result alone would not show that the user was told, or told
    // twice.
    EXPECT_EQ(told, 1);
}

TEST(drx_get_par, escape_ends_the_wait_for_a_silent_scanner)
{
    const settings program;
    reply_server silent([](const std::string &) { return ""; });
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL); // which has the focus
    gtk_widget_show(window);
    // Runs inside the wait below, which is still going on after 100 ms. Returning FALSE removes
    // the source, so it cannot fire again once the window is destroyed.
    g_timeout_add(
        100,
        [](gpointer focus) -> gboolean {
            press(GTK_WIDGET(focus), GDK_KEY_Escape);
            return FALSE;
        },
        window);
    EXPECT_EQ(drx_get_par(nullptr, silent.address().c_str(), nullptr), nullptr);
    gtk_widget_destroy(window);
}
