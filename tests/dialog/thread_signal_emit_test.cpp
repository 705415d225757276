#include "dialog/thread_signal_emit.h"

#include <atomic>
#include <gmock/gmock.h>
#include <thread>

namespace
{

std::vector<int> received;

void receive(GtkWidget *, gpointer data) { received.push_back(GPOINTER_TO_INT(data)); }

// A signal with one pointer, as widgets have them for what comes from threads.
void add_signal()
{
    g_signal_new("thread_test", GTK_TYPE_LABEL, G_SIGNAL_RUN_LAST, 0, nullptr, nullptr,
                 g_cclosure_marshal_VOID__POINTER, G_TYPE_NONE, 1, G_TYPE_POINTER);
}

} // namespace

TEST(thread_signal_emit, arrives_in_order_unless_the_widget_has_gone)
{
    add_signal();
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *label = gtk_label_new("");
    gtk_container_add(GTK_CONTAINER(window), label);
    g_signal_connect(label, "thread_test", G_CALLBACK(receive), nullptr);
    gtk_widget_show_all(window);
    int unused = 0;
    auto send = [&](int from, int to) {
        std::thread([&] {
            for (int i = from; i < to; ++i) {
                std::string name = "thread_test"; // need not outlive the call
                EXPECT_TRUE(thread_signal_emit(label, name.c_str(), GINT_TO_POINTER(i), [&] { ++unused; }));
            }
        }).join();
    };
    send(0, 3);
    EXPECT_THAT(received, testing::IsEmpty());
    while (g_main_context_iteration(nullptr, FALSE)) {
    }
    EXPECT_THAT(received, testing::ElementsAre(0, 1, 2));

    send(3, 5);
    gtk_widget_destroy(window); // the last that knew the label but for the two signals
    while (g_main_context_iteration(nullptr, FALSE)) {
    }
    EXPECT_EQ(received.size(), 3u);
    EXPECT_EQ(unused, 2);
    EXPECT_FALSE(thread_signal_emit(nullptr, "thread_test"));
}
