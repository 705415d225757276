#include "script/signal_command.h"

#include "dialog/widget_class.h"

#include <gtest/gtest.h>

TEST(signal_command, runs_unless_its_guard_refuses_and_ends_with_its_window)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    std::string done;
    std::optional<int> refused;
    const signal_guard idle = [&](const script_signal_call &) { return refused; };
    const auto load = [&](const script_signal_call &call) {
        std::string name;
        call.read({msg_request::str("name", name)});
        done += name;
        return name.empty() ? 7 : 0;
    };
    kvn_script_signal_listen(window,
                             {{"signal-about", [&] { done += "about "; }}, // nothing taken, nothing given
                              {"signal-help", idle, [&] { done += "help "; }},
                              {"", [&] { done += "a layout may leave it out"; }},
                              {"signal-load", idle, load}},
                             {.group = "g"});
    const auto send = [](const char *name, const char *message = nullptr) {
        return kvn_script_signal_send({.name = name, .message = message, .group = "g"});
    };

    EXPECT_EQ(send("signal-about"), 0);
    EXPECT_EQ(send("signal-help"), 0);
    EXPECT_EQ(send("signal-load", "name=Job%20%26%201"), 0);
    EXPECT_EQ(send("signal-load"), 7);
    EXPECT_EQ(std::exchange(done, {}), "about help Job & 1");

    refused = 3;
    EXPECT_EQ(send("signal-about"), 0);
    EXPECT_EQ(send("signal-help"), 3);
    refused = 0;
    EXPECT_EQ(send("signal-load"), 0);
    EXPECT_EQ(std::exchange(done, {}), "about ");

    gtk_widget_destroy(window);
    EXPECT_EQ(send("signal-about"), 0);
    EXPECT_EQ(done, "");
}
