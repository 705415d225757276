/*
 * Answers yes-or-no questions and message boxes through simulated key presses and clicks, and
 * checks what their callers get. The user object has to exist before the question, since that call
 * returns only with an answer. Here one question and one message box can be open at a time. The
 * later tests let a worker thread ask through the main loop and check the hints about missing
 * tools.
 */
#include "dialog/clv_popup.h"

#include "config/user_talk.h"
#include "dialog/check_tesseract.h"
#include "dialog/kvn_gtk.h"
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
            // The letter means nothing to this text, so that row clicks the button instead.
            if (row.key == GDK_KEY_n)
                gtk_button_clicked(GTK_BUTTON(find_button(question, "No")));
            else
                press(question, row.key);
        });
        EXPECT_EQ(clv_yes_no(nullptr, "Close this window"), row.answer) << row.key;
    }
}

TEST(clv_yes_no, letters_answer_where_the_text_offers_them)
{
    // For y and N the default is the opposite of the expected answer, which tells a letter that
    // counts from a Return that follows.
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
            // Keeps the widget alive if the letter closes the question, so that it can still be
            // asked whether it is mapped.
            g_object_ref(question);
            press(question, row.key);
            // A letter the text does not offer leaves the question open, and it would wait forever
            // without this Return.
            if (gtk_widget_get_mapped(question))
                press(question, GDK_KEY_Return);
            g_object_unref(question);
        });
        EXPECT_EQ(clv_yes_no(nullptr, row.text, row.otherwise), row.answer) << row.text << row.key;
    }
}

TEST(clv_yes_no, a_long_text_scrolls_above_the_buttons)
{
    std::string text = "These files exist:";
    for (int i = 0; i < 200; ++i)
        text += "\nvolume_" + std::to_string(i) + ".pdf";
    user acts([](GtkWidget *question) {
        GtkRequisition size;
        gtk_widget_size_request(question, &size);
        // The 201 lines would need far more, so the text has to scroll while the window keeps to a
        // height that fits.
        EXPECT_LT(size.height, 760);
        GtkWidget *scrolled =
            find_widget(question, [](GtkWidget *one) { return GTK_IS_SCROLLED_WINDOW(one); });
        ASSERT_TRUE(scrolled);
        press(question, GDK_KEY_Page_Down);
        EXPECT_GT(
            gtk_adjustment_get_value(gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scrolled))), 0);
        // The buttons must still answer after the text has taken Page Down.
        press(question, GDK_KEY_Return);
    });
    EXPECT_TRUE(clv_yes_no(nullptr, text.c_str()));
}

TEST(clv_yes_no, is_answered_with_no_when_the_parent_goes)
{
    GtkWidget *parent = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_widget_show(parent);
    user acts([&](GtkWidget *) { gtk_widget_destroy(parent); });
    // Return means yes by default, so this no comes from the parent's end.
    EXPECT_FALSE(clv_yes_no(parent, "Close this window"));

    user again([](GtkWidget *question) { press(question, GDK_KEY_Return); });
    EXPECT_TRUE(clv_yes_no(nullptr, "The next one starts anew")) << "nothing is left of the first";
}

TEST(clv_yes_no, asks_one_question_at_a_time)
{
    user acts([](GtkWidget *question) {
        // Comes back with no at once, without a second window; the first question stays and takes
        // the Return.
        EXPECT_FALSE(clv_yes_no(nullptr, "Another"));
        press(question, GDK_KEY_Return);
    });
    EXPECT_TRUE(clv_yes_no(nullptr, "The first"));
}

TEST(clv_msg_box, one_box_until_it_is_closed)
{
    GtkWidget *box = clv_msg_box(nullptr, "The first");
    // While a box is open, a further message gets that same box and its text stays as it was.
    EXPECT_EQ(clv_msg_box(nullptr, "The second"), box);
    EXPECT_TRUE(find_label(box, "The first"));
    gtk_button_clicked(GTK_BUTTON(find_button(box, "Ok")));
    // Once the first is closed a new box opens, and without a text it says "Info".
    box = clv_msg_box(nullptr, nullptr);
    EXPECT_TRUE(find_label(box, "Info"));
    gtk_widget_destroy(box);
}

// A worker that asks waits for the user, and for nobody once the program ends.
TEST(user_talk, worker_gets_its_answer)
{
    for (const bool program_ends : {false, true}) {
        GtkWidget *main_window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        // Ends the main loop below when the window goes, whether the user or the worker brought
        // that about.
        g_signal_connect(main_window, "destroy", G_CALLBACK(misc_destroy), nullptr);
        gtk_widget_show(main_window);
        user acts([&](GtkWidget *question) {
            if (program_ends)
                gtk_widget_destroy(main_window);
            else
                press(question, GDK_KEY_Return);
        });
        // Set to the wrong result at first, so an answer never stored would fail the check.
        bool answer = program_ends;
        gui_call_begin(); // the first program has ended
        std::jthread worker([&] {
            answer = user_ask("Save log file?", true);
            if (!program_ends)
                g_idle_add(
                    [](gpointer window) -> gboolean { return gtk_widget_destroy(GTK_WIDGET(window)), FALSE; },
                    main_window);
        });
        kvn_gtk_main();
        // Only after the join is the worker's answer sure to be there.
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
            // Each hint found adds 1, so with no tools and a PDF needed the sum is 2. Without a
            // window it stays 0.
            shown = !!find_label(window, "INFO: Please install tesseract") +
                    !!find_label(window, "INFO: Please install PDFtk");
            press(window, GDK_KEY_Return);
        });
        EXPECT_EQ(check_tesseract_options(nullptr, row.needs_pdf, row.present), row.missing);
        EXPECT_EQ(shown, row.missing);
    }
}
