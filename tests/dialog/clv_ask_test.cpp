/*
 * Opens questions and messages and answers them as a user would, then compares what the caller
 * gets back. A question blocks its caller, so the user object is made first, and its callback gets
 * the window once that is open. Further tests follow what happens when the parent or the whole
 * program goes while somebody waits, and how a worker thread gets its answer from the main thread.
 */
#include "dialog/clv_ask.h"

#include "commands/user_talk.h"
#include "dialog/check_tesseract.h"
#include "dialog/clv_status.h"
#include "dialog/kvn_gtk.h"
#include "dialog/wait_for.h"
#include "platform/gui_call.h"
#include "user.h"

#include "config/kvn_env.h"

#include <gtest/gtest.h>

#include <thread>

TEST(clv_yes_no, answers_what_is_pressed)
{
    const struct {
        guint key;
        bool answer;
    } keys[] = {{GDK_KEY_Return, true}, {GDK_KEY_Escape, false}, {GDK_KEY_n, false}};
    for (const auto &row : keys) {
        user acts([&](GtkWidget *question) {
            // This text offers no letters, so the row with n stands for a click on the button.
            if (row.key == GDK_KEY_n)
                gtk_button_clicked(GTK_BUTTON(find_button(question, "No")));
            else
                press(question, row.key);
        });
        EXPECT_EQ(clv_yes_no(nullptr, "Close this window", {.return_means_yes = true}), row.answer)
            << row.key;
    }
}

TEST(clv_yes_no, letters_answer_where_the_text_offers_them)
{
    // The first two rows have a default opposite to the expected answer, so a letter that is
    // ignored shows up as a wrong result.
    const struct {
        const char *text;
        guint key;
        bool otherwise, answer;
    } keys[] = {
        {"Delete Y/N ?", GDK_KEY_y, false, true},
        {"Delete Y/N ?", GDK_KEY_N, true, false},
        {"Delete?", GDK_KEY_y, false, false},
    };
    for (const auto &row : keys) {
        user acts([&](GtkWidget *question) {
            // The letter may close the question, and the reference keeps the widget valid for the
            // check that follows.
            g_object_ref(question);
            press(question, row.key);
            // Still open means that the letter was not taken, as with "Delete?". Return then gives
            // the default.
            if (gtk_widget_get_mapped(question))
                press(question, GDK_KEY_Return);
            g_object_unref(question);
        });
        EXPECT_EQ(clv_yes_no(nullptr, row.text, {.return_means_yes = row.otherwise}), row.answer)
            << row.text << row.key;
    }
}

TEST(clv_yes_no, names_also_a_file_whose_name_is_latin_1)
{
    const user reads([](GtkWidget *question) {
        // The byte fc is no valid UTF-8 here, so the label has the replacement character in its
        // place and keeps the rest of the name.
        EXPECT_TRUE(find_label(question, "Overwrite M\uFFFDller.pdf?"));
        press(question, GDK_KEY_Escape);
    });
    EXPECT_FALSE(clv_yes_no(nullptr, "Overwrite M\xfcller.pdf?"));
}

TEST(clv_yes_no, a_long_text_scrolls_above_the_buttons)
{
    // Makes 201 lines, far more than fit into the height of 760 checked below.
    std::string text = "These files exist:";
    for (int i = 0; i < 200; ++i)
        text += "\nvolume_" + std::to_string(i) + ".pdf";
    user acts([](GtkWidget *question) {
        GtkRequisition size;
        gtk_widget_size_request(question, &size);
        EXPECT_LT(size.height, 760);
        GtkWidget *scrolled =
            find_widget(question, [](GtkWidget *one) { return GTK_IS_SCROLLED_WINDOW(one); });
        ASSERT_TRUE(scrolled);
        // Sent to the window, not to the text: the key has to find its way to the scrolled part,
        // which starts at 0.
        press(question, GDK_KEY_Page_Down);
        EXPECT_GT(
            gtk_adjustment_get_value(gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scrolled))), 0);
        press(question, GDK_KEY_Return);
    });
    EXPECT_TRUE(clv_yes_no(nullptr, text.c_str(), {.return_means_yes = true}));
}

TEST(clv_yes_no, is_answered_with_no_when_the_parent_goes)
{
    GtkWidget *parent = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_widget_show(parent);
    // Return would mean yes, so a "no" can only come from the loss of the parent.
    user acts([&](GtkWidget *) { gtk_widget_destroy(parent); });
    EXPECT_FALSE(clv_yes_no(parent, "Close this window", {.return_means_yes = true}));

    user again([](GtkWidget *question) { press(question, GDK_KEY_Return); });
    EXPECT_TRUE(clv_yes_no(nullptr, "The next one starts anew", {.return_means_yes = true}))
        << "nothing is left of the first";
}

TEST(clv_yes_no, is_asked_above_another_question)
{
    user acts([](GtkWidget *first) {
        // Made inside the first callback, while the outer call still waits. The inner question
        // gets yes and the outer one no, so answers that went to the wrong caller would be
        // noticed.
        user acts_too([](GtkWidget *second) { press(second, GDK_KEY_Return); });
        EXPECT_TRUE(clv_yes_no(first, "Another", {.return_means_yes = true}));
        press(first, GDK_KEY_Escape);
    });
    EXPECT_FALSE(clv_yes_no(nullptr, "The first", {.return_means_yes = true}));
}

// Commands may go on while the user reads it, and the scanner's panel can close it.
TEST(clv_status_is_msg, whoever_tells)
{
    // Four ways to tell the same thing; each must open a message that can be recognised and closed
    // by either key.
    void (*const tellers[])() = {
        [] { clv_msg_box(nullptr, "The disk is full"); },
        [] { clv_status_msg(nullptr, nullptr, "The disk is full"); },
        [] { popup_tell("The disk is full"); },
        [] { clv_status_put(nullptr, "The disk is full", CLV_STATUS_TELL_ERROR); },
    };
    for (const auto tell : tellers)
        for (const guint key : {GDK_KEY_Return, GDK_KEY_Escape}) {
            bool is_read = false;
            user acts([&](GtkWidget *message) {
                EXPECT_TRUE(clv_status_is_msg(message));
                EXPECT_TRUE(find_label(message, "The disk is full"));
                press(message, key);
                is_read = true;
            });
            tell();
            // A teller may return before the message is read, so the loop runs on until the
            // callback has finished. It must not end earlier, since acts and is_read belong to
            // this round.
            while (!is_read)
                g_main_context_iteration(nullptr, TRUE);
        }
}

TEST(clv_msg_box, loses_no_message)
{
    // Collects the message windows that are open now. Freeing the list leaves the windows alone.
    const auto open = [] {
        std::vector<GtkWidget *> windows;
        GList *const all = gtk_window_list_toplevels();
        for (GList *one = all; one; one = one->next)
            if (clv_status_is_msg(GTK_WIDGET(one->data)))
                windows.push_back(GTK_WIDGET(one->data));
        g_list_free(all);
        return windows;
    };
    // The first and the third text are equal, so three calls make two boxes.
    for (const char *text : {"Scan in progress", "The page cannot be deleted", "Scan in progress"})
        clv_msg_box(nullptr, text);
    const std::vector<GtkWidget *> boxes = open();
    EXPECT_EQ(boxes.size(), 2) << "the one that is told again takes its own place";
    // Goes through the collected copy, as each click changes GTK's own list of windows.
    for (GtkWidget *const box : boxes)
        gtk_button_clicked(GTK_BUTTON(find_button(box, "Ok")));
    EXPECT_EQ(open().size(), 0);
}

// What goes on below a question may have more to say. What only works is still done.
TEST(clv_ask, once_the_program_ends_nobody_has_to_answer)
{
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_widget_show(window);
    const user ends([](GtkWidget *) { misc_destroy(); });
    EXPECT_FALSE(clv_yes_no(window, "Exit?", {.return_means_yes = true}));
    // Nobody is asked any more: this gives no at once, although Return would mean yes, and the
    // message after it does not hold up the caller either.
    EXPECT_FALSE(clv_yes_no(window, "Discard the changes?", {.return_means_yes = true}));
    clv_status_msg(window, nullptr, "There is no scanner to scan with.");
    bool is_stored = false;
    // Work without a question still has to run to its end and report success.
    EXPECT_TRUE(wait_for([&](const std::stop_token &) { is_stored = true; }));
    EXPECT_TRUE(is_stored);
    gtk_widget_destroy(window);
}

// A worker that asks waits for the user, and for nobody once the program ends.
TEST(user_talk, worker_gets_its_answer)
{
    for (const bool program_ends : {false, true}) {
        GtkWidget *main_window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        // Closing the main window is what ends the program, and with it kvn_gtk_main below.
        g_signal_connect(main_window, "destroy", G_CALLBACK(misc_destroy), nullptr);
        gtk_widget_show(main_window);
        user acts([&](GtkWidget *question) {
            if (program_ends)
                gtk_widget_destroy(main_window);
            else
                press(question, GDK_KEY_Return);
        });
        // Starts as the opposite of what is expected, so the check proves that the worker has
        // stored an answer.
        bool answer = program_ends;
        gui_call_begin(); // the first program has ended
        std::jthread worker([&] {
            answer = user_ask("Save log file?", true);
            // Widgets belong to the main thread, so the worker leaves the closing of the window to
            // an idle call there.
            if (!program_ends)
                g_idle_add(
                    [](gpointer window) -> gboolean { return gtk_widget_destroy(GTK_WIDGET(window)), FALSE; },
                    main_window);
        });
        kvn_gtk_main();
        // The answer is written by the other thread and may be read only after this.
        worker.join();
        EXPECT_EQ(answer, !program_ends);
    }
}

TEST(check_tesseract, tells_what_is_missing)
{
    const struct {
        uint32_t present;
        bool needs_pdf;
        int missing;
    } cases[] = {{KVN_TOOL_OCR, false, 0},
                 {KVN_TOOL_OCR | KVN_TOOL_PDF, true, 0},
                 {KVN_TOOL_OCR, true, 1},
                 {0, false, 1},
                 {0, true, 2}};
    for (const auto &row : cases) {
        int shown = 0;
        user acts([&](GtkWidget *window) {
            // Counts the hints in the window: with OCR present and a PDF needed it is 0 + 1. It
            // stays 0 if no window opens.
            shown = !!find_label(window, "INFO: Please install tesseract") +
                    !!find_label(window, "INFO: Please install PDFtk");
            press(window, GDK_KEY_Return);
        });
        EXPECT_EQ(check_tesseract_options(nullptr, row.needs_pdf, row.present), row.missing);
        EXPECT_EQ(shown, row.missing);
    }
}
