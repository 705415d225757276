/*
 * Tests dialogs that a script thread asks for while the test's own thread shows and answers them.
 * The helper script starts DialogRun in a thread, a user object reacts to the dialog that opens,
 * and result_of waits for the answer. The fixture registers a window for these dialogs and
 * unregisters it before destroying it; the tests without the fixture have none.
 */
#include "windows/embedded_dialog.h"

#include "dialog/kvn_gtk.h"
#include "dialog/user.h"

#include <gtest/gtest.h>

#include <future>

namespace
{

using answer = std::optional<std::string>;

std::future<answer> script(const std::stop_token &stop = {}, const char *title = "Untitled")
{
    // The lambda owns the finished message, so title need not outlive this call. The future's
    // destructor waits for the thread, so a dialog left unanswered would hang the test.
    return std::async(std::launch::async, [stop, message = "title=" + std::string(title)] {
        return DialogRun(message.c_str(), nullptr, "title: x [string]\n", nullptr, nullptr, nullptr, stop);
    });
}

answer result_of(std::future<answer> &run)
{
    using namespace std::chrono_literals;
    // Calling get straight away would block the very thread that has to show and answer the
    // dialog, so readiness is polled first.
    EXPECT_TRUE(wait_until([&] { return run.wait_for(0s) == std::future_status::ready; }));
    return run.get();
}

void answer_with(GtkWidget *dialog, const char *button)
{
    gtk_button_clicked(GTK_BUTTON(find_button(dialog, button)));
}

class embedded_dialog : public testing::Test
{
protected:
    embedded_dialog()
    {
        gtk_widget_show(window);
        EXPECT_EQ(embedded_dialog_init(window), 0);
    }
    ~embedded_dialog() override
    {
        embedded_dialog_deinit();
        gtk_widget_destroy(window);
    }
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
};

} // namespace

TEST_F(embedded_dialog, gives_a_script_what_the_user_entered)
{
    GtkWidget *second = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    EXPECT_EQ(embedded_dialog_init(second), 1) << "the first window stays";
    gtk_widget_destroy(second);

    user agrees([this](GtkWidget *dialog) {
        EXPECT_EQ(gtk_window_get_transient_for(GTK_WINDOW(dialog)), GTK_WINDOW(window));
        answer_with(dialog, "Ok");
    });
    // An ampersand separates fields, so the quotes keep the one in the title from splitting it.
    // They are gone when the value is read, and TITLE finds title.
    auto first = script({}, "\"Salt & Co\"");
    const answer result = result_of(first);
    ASSERT_TRUE(result);
    EXPECT_EQ(DialogRetGetStr(result->c_str(), "TITLE"), "Salt & Co");

    user cancels([](GtkWidget *dialog) { answer_with(dialog, "Cancel"); });
    auto other = script();
    EXPECT_EQ(result_of(other), std::nullopt);
}

TEST_F(embedded_dialog, scripts_take_turns)
{
    std::vector<std::future<answer>> runs;
    std::unique_ptr<user> second;
    user first([&](GtkWidget *dialog) {
        // The second script starts while the first dialog is open. At least 50 ms of main loop
        // turns must not bring its dialog to the front.
        runs.push_back(script({}, "b"));
        for (int i = 0; i < 50; ++i) { // time enough for another dialog
            g_main_context_iteration(nullptr, FALSE);
            g_usleep(1000);
        }
        EXPECT_TRUE(gtk_window_is_active(GTK_WINDOW(dialog)) || gtk_grab_get_current() == dialog);
        // Registered before the first dialog is answered, since the waiting one may open as soon
        // as that closes.
        second = std::make_unique<user>([](GtkWidget *other) { answer_with(other, "Ok"); });
        answer_with(dialog, "Ok");
    });
    auto run = script({}, "a");
    EXPECT_EQ(result_of(run), "title=a");
    EXPECT_EQ(result_of(runs.at(0)), "title=b");
}

TEST_F(embedded_dialog, closes_with_its_script_and_with_the_program)
{
    std::stop_source stop;
    user stops([&](GtkWidget *) { stop.request_stop(); });
    auto stopped = script(stop.get_token());
    EXPECT_EQ(result_of(stopped), std::nullopt);

    std::future<answer> waiting;
    // At misc_destroy one dialog is open and another script has just started; both must end
    // without an answer, and kvn_gtk_main must return.
    user ends([&](GtkWidget *) {
        waiting = script();
        misc_destroy();
    });
    auto open = script();
    kvn_gtk_main();
    EXPECT_EQ(result_of(open), std::nullopt);
    EXPECT_EQ(result_of(waiting), std::nullopt);
}

TEST(embedded_dialogs, need_a_window)
{
    auto run = script();
    EXPECT_EQ(result_of(run), std::nullopt);
}

TEST(embedded_dialogs, texts)
{
    // Names ignore case and the first match wins, so b finds B=2 and not b=3.
    constexpr char result[] = "a=1&B=2&text=\"x&y\"&b=3";
    EXPECT_EQ(DialogRetGetStr(result, "b"), "2");
    EXPECT_EQ(DialogRetGetStr(result, "text"), "x&y");
    EXPECT_EQ(DialogRetGetStr(result, "c"), std::nullopt);
    EXPECT_EQ(DialogRetGetInt(result, "A"), 1);
    EXPECT_EQ(DialogRetGetInt(result, "c"), 0);
    EXPECT_EQ(DialogRetGetInt(nullptr, "a"), 0) << "cancelled";
    // An existing key is replaced where it stands, a new one is appended, and dpi stays untouched.
    EXPECT_EQ(DialogSet("dpi:300+duplex:on", "duplex:off+speed:2"), "dpi:300+duplex:off+speed:2");
}
