/*
 * Puts messages to the status display from the main thread, from workers and by script signal,
 * then reads back text, colour and answer. A popup blocks its caller until it is answered, so a
 * user is set up before such a call. A worker's question is shown by the main thread, which has to
 * serve events meanwhile; with_worker does that. With a null widget clv_status_put reaches the
 * status_window that exists, or shows a message of its own if there is none.
 */
#include "script/clv_status_signal.h"

#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/icon.h"
#include "scan/scan_message.h"
#include "scan/scan_request.h"
#include "scanner_sim.h"
#include "script/signal_call.h"
#include "user.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

namespace
{

// A shown window with one status widget in it. The line is found by going up from the first label
// to its clv_status_line, so status has to be declared before line.
struct status_window {
    status_window()
        : window(gtk_window_new(GTK_WINDOW_TOPLEVEL)),
          status(clv_status_new()),
          line(gtk_widget_get_ancestor(find_widget(status, [](GtkWidget *one) { return GTK_IS_LABEL(one); }),
                                       clv_status_line_get_type()))
    {
        clv_status_follow_signal(status);
        gtk_container_add(GTK_CONTAINER(window), status);
        gtk_widget_show_all(window);
    }
    ~status_window() { gtk_widget_destroy(window); }

    std::string text() const
    {
        return gtk_label_get_text(
            GTK_LABEL(find_widget(line, [](GtkWidget *one) { return GTK_IS_LABEL(one); })));
    }
    GtkWidget *window, *status, *line;
};

bool is_red(GtkWidget *line)
{
    const GdkColor &color = gtk_widget_get_style(gtk_bin_get_child(GTK_BIN(line)))->bg[GTK_STATE_NORMAL];
    return color.red == 0xffff && color.green == 0;
}

// Serves the GUI until the worker is done.
template <class Work>
void with_worker(Work work)
{
    // done is set before the wakeup: the other way round the loop could see false, go back to
    // sleep and stay there. It is declared before the worker, whose destructor joins the thread
    // while done still exists.
    std::atomic<bool> done = false;
    std::jthread worker([&] {
        work();
        done = true;
        g_main_context_wakeup(nullptr);
    });
    while (!done)
        g_main_context_iteration(nullptr, TRUE);
    while (gtk_events_pending())
        gtk_main_iteration();
}

} // namespace

TEST(clv_status, question_of_a_worker)
{
    const status_window main;
    const struct {
        // Return answers No just as Escape does, so a key hit without thinking overwrites nothing.
        void (*act)(GtkWidget *question);
        int answer;
    } cases[] = {{[](GtkWidget *question) { gtk_button_clicked(GTK_BUTTON(find_button(question, "Yes"))); },
                  ANSWER_YES},
                 {[](GtkWidget *question) { press(question, GDK_KEY_Return); }, ANSWER_NO},
                 {[](GtkWidget *question) { press(question, GDK_KEY_Escape); }, ANSWER_NO}};
    for (const auto &row : cases) {
        user acts(row.act);
        int answer = -1;
        with_worker([&] {
            answer = clv_status_put(nullptr, "Overwrite?",
                                    CLV_STATUS_POPUP_YES_NO | CLV_STATUS_POPUP_OK | CLV_STATUS_QUESTION);
        });
        EXPECT_EQ(answer, row.answer);
        EXPECT_EQ(main.text(), "Ready");
    }
}

TEST(clv_status, says_what_comes_next_whenever_it_is_ready)
{
    status_window main;
    clv_status_put(nullptr, "Ready", CLV_STATUS_IDLE);
    clv_status_set_next(main.status, "The next scan replaces page 3");
    EXPECT_EQ(main.text(), "Ready  ·  The next scan replaces page 3");
    // Work hides what comes next, but the newer text is kept: page 4 shows up once the error is
    // acknowledged and the line is Ready again.
    clv_status_put(nullptr, "Scanning", CLV_STATUS_WORK);
    clv_status_set_next(main.status, "The next scan replaces page 4");
    EXPECT_EQ(main.text(), "Scanning");
    {
        user acts([](GtkWidget *message) { press(message, GDK_KEY_Return); });
        clv_status_put(nullptr, "Paper jam", CLV_STATUS_POPUP_OK | CLV_STATUS_ERROR);
    }
    EXPECT_EQ(main.text(), "Ready  ·  The next scan replaces page 4");
    clv_status_set_next(main.status, "");
    EXPECT_EQ(main.text(), "Ready");
}

TEST(clv_status, what_is_under_way_is_told_again_after_a_message)
{
    status_window main;
    // While this object lives a Lua script counts as active, so the line returns to the script's
    // message and not to Ready.
    const running script(ACTIVE_LUA);
    clv_status_put(nullptr, "Lua script active", CLV_STATUS_DISPLAY | CLV_STATUS_WORK);
    {
        user acts([](GtkWidget *message) { press(message, GDK_KEY_Return); });
        clv_status_put(nullptr, "Not now", CLV_STATUS_POPUP_OK | CLV_STATUS_INFO);
    }
    EXPECT_EQ(main.text(), "Lua script active");
}

// A picture that loads slowly may say so at any moment.
TEST(clv_status, what_works_beside_takes_no_message_away)
{
    const status_window main;
    // Plays a picture load, whose start and end are put BESIDE other messages, and gives the text
    // seen during it and after it, as in "Working, Ready".
    const auto load = [&main](const char *meanwhile, uint32_t flags) {
        clv_status_put(nullptr, "Working", CLV_STATUS_WORKING | CLV_STATUS_BESIDE);
        const std::string while_loading = main.text();
        if (meanwhile)
            clv_status_put(nullptr, meanwhile, flags);
        clv_status_put(nullptr, "Ready", CLV_STATUS_READY | CLV_STATUS_BESIDE);
        return while_loading + ", " + main.text();
    };
    EXPECT_EQ(load(nullptr, 0), "Working, Ready");
    clv_status_put(nullptr, "Stopped. The last sheet is page 7", CLV_STATUS_DISPLAY | CLV_STATUS_IDLE);
    // An idle message is covered by Working and comes back when the load ends.
    EXPECT_EQ(load(nullptr, 0), "Working, Stopped. The last sheet is page 7");
    EXPECT_EQ(load("Scan it again", CLV_STATUS_DISPLAY | CLV_STATUS_INFO), "Working, Scan it again");
    // An INFO message is not even covered, so the line reads the same during the load and after
    // it.
    EXPECT_EQ(load(nullptr, 0), "Scan it again, Scan it again");
    clv_status_put(nullptr, "Ready", CLV_STATUS_READY);
    EXPECT_EQ(main.text(), "Ready");
}

TEST(clv_status, window_that_goes_answers_no)
{
    auto main = std::make_unique<status_window>();
    // Destroys the window while the worker waits for its answer. The question must then give No,
    // or with_worker would wait for ever.
    user acts([&](GtkWidget *) { main = nullptr; });
    int answer = -1;
    with_worker([&] { answer = clv_status_put(nullptr, "Overwrite?", CLV_STATUS_POPUP_YES_NO); });
    EXPECT_EQ(answer, ANSWER_NO);
}

// The session ends while the user is told of a paper jam.
TEST(clv_status, window_that_scans_can_go_while_its_message_is_read)
{
    const scanner_sim scanner;
    scanner.press("fault:paperjam");
    const temp_folder folder;
    auto main = std::make_unique<status_window>();
    auto engine = drx_scan_new(scanner.address().c_str(), nullptr);
    scan_message_follow(*engine, [&](const scan_message &message) {
        clv_status_put(main->status, message.text.c_str(), message.flags, message.stop);
    });
    // The engine goes first, as its message handler uses main->status. Both vanish while that
    // handler is still inside clv_status_put.
    user acts([&](GtkWidget *) {
        engine = nullptr;
        main = nullptr;
    });
    ASSERT_EQ(scan_start(*engine, {.directory = folder.path()}), 0);
    EXPECT_TRUE(wait_until([&] { return !main; }));
}

TEST(clv_status, worker_that_only_tells_does_not_wait)
{
    const status_window main;
    // The join comes before events are served, so a call that waited for the main thread would
    // hang here. The later text stays, cut at its line break.
    std::jthread([&] {
        clv_status_put(nullptr, "Page 1", CLV_STATUS_WORK);
        clv_status_put(main.status, "Page 2\nof many", CLV_STATUS_WORK);
    }).join(); // while nobody serves it
    while (gtk_events_pending())
        gtk_main_iteration();
    EXPECT_EQ(main.text(), "Page 2");
}

TEST(clv_status, shows_the_messages_of_its_programs)
{
    const status_window main;
    // The rows build on each other: a message whose app is not in the mask, or one without msg,
    // leaves the text of the row before. A message without app passes the mask of KVN, and its
    // %20%26%20 is decoded to " & ".
    const struct {
        const char *message;
        int mask;
        const char *shown;
    } cases[] = {{"msg=Hello%20%26%20more&flags=32", STATUS_APP_KVN, "Hello & more"},
                 {"app=Finalize&msg=Job&flags=1", STATUS_APP_KVN, "Hello & more"},
                 {"app=Finalize&msg=Job&flags=1", STATUS_APP_KVN | STATUS_APP_FINALIZE, "Job"},
                 {"app=kvn&flags=2048", STATUS_APP_KVN, "Job"}};
    for (const auto &row : cases) {
        clv_status_set_app(main.status, row.mask);
        kvn_script_signal_send("signal-kvn-status-put", row.message);
        EXPECT_EQ(main.text(), row.shown) << row.message;
    }
}

TEST(clv_status, says_in_its_line_what_a_colon_promises)
{
    const status_window one;
    // The first line ends with a colon, so the second is joined to it; the third is left out.
    clv_status_put(one.status, "Scanner Error:\nThe cover is open\nPlease close it",
                   CLV_STATUS_DISPLAY | CLV_STATUS_ERROR);
    EXPECT_EQ(one.text(), "Scanner Error: The cover is open");
}

TEST(clv_status, empty_text_clears_the_line_and_its_colour)
{
    KVN_ENV.color[COLOR_ERROR].background = {0xffff, 0, 0};
    const status_window main;
    // No user is set up here: an empty text must not open the popup its flag asks for, which would
    // wait for an answer.
    void (*const cases[])() = {[] { clv_status_put(nullptr, "", CLV_STATUS_ERROR | CLV_STATUS_POPUP_OK); },
                               [] { kvn_script_signal_send("signal-kvn-status-put", "msg=&flags=256"); }};
    for (const auto clear : cases) {
        clv_status_put(nullptr, "Paper jam", CLV_STATUS_ERROR | CLV_STATUS_ANIMATE_ON);
        EXPECT_TRUE(is_red(main.line));
        clear();
        EXPECT_EQ(main.text(), "");
        EXPECT_FALSE(is_red(main.line));
    }
}

TEST(clv_status, the_activity_bar_is_empty_again_when_the_work_is_done)
{
    const status_window main;
    GtkWidget *bar = find_widget(main.status, [](GtkWidget *one) { return GTK_IS_PROGRESS_BAR(one); });
    const auto is_active = [bar] {
        gboolean active;
        g_object_get(bar, "activity-mode", &active, nullptr);
        return active != FALSE;
    };
    // The bar becomes active from the main loop, so the test iterates until it does; switching it
    // off works at once.
    clv_status_put(nullptr, nullptr, CLV_STATUS_ANIMATE_ON);
    while (!is_active())
        g_main_context_iteration(nullptr, TRUE);
    clv_status_put(nullptr, nullptr, CLV_STATUS_ANIMATE_OFF);
    EXPECT_FALSE(is_active());
}

TEST(clv_status_get_icon, worst_first)
{
    const struct {
        uint32_t flags;
        const char *icon;
    } cases[] = {{CLV_STATUS_FATAL | CLV_STATUS_WARNING, "dlg_error"},
                 {CLV_STATUS_ERROR | CLV_STATUS_QUESTION, "dlg_error"},
                 {CLV_STATUS_WARNING | CLV_STATUS_QUESTION, "dlg_warning"},
                 {CLV_STATUS_DISPLAY, "dlg_info"}};
    for (const auto &row : cases) {
        // The new image is floating; sinking it makes the test its owner, to release it below.
        // Pixbufs are compared by address, so icon_get_pixbuf has to hand out the very one the
        // image holds.
        GtkWidget *icon = GTK_WIDGET(g_object_ref_sink(clv_status_get_icon(row.flags)));
        EXPECT_EQ(gtk_image_get_pixbuf(GTK_IMAGE(icon)), icon_get_pixbuf(row.icon)) << row.flags;
        g_object_unref(icon);
    }
}

TEST(clv_status, tells_without_a_status_widget)
{
    // With no status widget an error becomes a message even without a popup flag, and the call
    // returns 0 once it is read.
    user acts([](GtkWidget *message) {
        EXPECT_TRUE(find_label(message, "Scanner not found"));
        press(message, GDK_KEY_Return);
    });
    EXPECT_EQ(clv_status_put(nullptr, "Scanner not found", CLV_STATUS_ERROR), 0);
    user says_yes([](GtkWidget *question) { gtk_button_clicked(GTK_BUTTON(find_button(question, "Yes"))); });
    EXPECT_EQ(clv_status_put(nullptr, "Again?", CLV_STATUS_POPUP_YES_NO), ANSWER_YES);
}

TEST(clv_status_ask, gives_the_button_pressed)
{
    const status_window main;
    const std::vector<clv_answer> answers = {{"Before", 5}, {"After", 7}};
    user acts([](GtkWidget *question) { gtk_button_clicked(GTK_BUTTON(find_button(question, "After"))); });
    // The number paired with the label comes back, here 7. Closing the question gives -1, so an
    // answer numbered -1 could not be told from that.
    EXPECT_EQ(clv_status_ask(main.status, nullptr, "Insert where?", answers), 7);
    user closes([](GtkWidget *question) { press(question, GDK_KEY_Escape); });
    EXPECT_EQ(clv_status_ask(nullptr, nullptr, "Insert where?", answers), -1);
}

TEST(clv_status_line, colour_tells_the_kind)
{
    KVN_ENV.color[COLOR_ERROR].background = {0xffff, 0, 0};
    GtkWidget *line = clv_status_line_new();
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_container_add(GTK_CONTAINER(window), line);
    gtk_widget_show_all(window);
    clv_status_line_set_text(line, LINE_ERROR, "Paper jam");
    EXPECT_TRUE(is_red(line));
    // Passing 8 changes the text and leaves the red of LINE_ERROR standing; LINE_DEFAULT takes it
    // away.
    clv_status_line_set_text(line, 8, "keeps its colour");
    EXPECT_TRUE(is_red(line));
    clv_status_line_set_text(line, LINE_DEFAULT, "as it was");
    EXPECT_FALSE(is_red(line));
    gtk_widget_destroy(window);
}
