/*
 * Checks that C++ members attached to a GTK class live as long as something may still use them.
 * Small test classes count their members in `alive`: destroying a widget does not end them, and
 * after the last reference they go in a later turn of the main loop. Other tests ask questions
 * from a part of a window, let the part or the window vanish while the question is open, and
 * expect a no. Tests that check the count need it to start at 0, so they wait for that before they
 * end.
 */
#include "dialog/widget_class.h"

#include "dialog/clv_ask.h"
#include "dialog/clv_dialog.h"
#include "dialog/clv_status.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "platform/gui_call.h"
#include "temp_folder.h"
#include "user.h"

#include <gtest/gtest.h>

#include <fstream>
#include <string>

namespace
{

int alive = 0;

struct base_members {
    explicit base_members(GtkWidget *self) : label(gtk_label_new("base"))
    {
        ++alive;
        gtk_container_add(GTK_CONTAINER(self), label);
    }
    ~base_members() { --alive; }
    GtkWidget *label;
};
GType base_type()
{
    // GObject registers a type name once per process, so the type is made at the first call and
    // kept.
    static const GType type =
        widget_class<base_members>("TestBase", GTK_TYPE_FRAME, [](GtkWidgetClass *klass) {
            g_signal_new("wave", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr,
                         g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
        });
    return type;
}

// The constructor reads the label of base_members, so the parent's members have to be complete
// before the child's are built.
struct child_members {
    explicit child_members(GtkWidget *self) : self_label(members<base_members>(self).label) {}
    GtkWidget *self_label;
    std::string text = "a text too long for a string without memory of its own";
};
GType child_type()
{
    static const GType type = widget_class<child_members>("TestChild", base_type());
    return type;
}

// A part of a window that asks, and then goes on with what is its own.
struct asking_members {
    explicit asking_members(GtkWidget *self) : status(clv_status_new())
    {
        ++alive;
        gtk_container_add(GTK_CONTAINER(self), status);
    }
    ~asking_members() { --alive; }
    GtkWidget *status;
    std::string text = "a text too long for a string without memory of its own";
};
GType asking_type()
{
    static const GType type = widget_class<asking_members>("TestAsking", GTK_TYPE_FRAME);
    return type;
}

// Global because the plain function pointers in QUESTIONS cannot capture a path; the test fills it
// before it asks.
std::string some_file;

GtkWidget *dialog_new()
{
    GtkWidget *const dialog = clv_dialog_new();
    clv_dialog_add_ok_cancel(dialog);
    return dialog;
}

// Each entry opens one kind of question and tells whether the user has agreed. Return agrees by
// default; the status line needs a y and the file chooser a path.
constexpr struct {
    const char *what;
    bool (*ask)(GtkWidget *self); // true: the user wants it
    void (*agree)(GtkWidget *question) = [](GtkWidget *question) { press(question, GDK_KEY_Return); };
} QUESTIONS[] = {
    {"yes or no",
     [](GtkWidget *self) { return clv_yes_no(self, "Delete the page?", {.return_means_yes = true}); }},
    {"one of several",
     [](GtkWidget *self) {
         // Return takes the first choice, "Before" with the value 1.
         return clv_status_ask(self, nullptr, "Where?", {{"Before", 1}, {"After", 2}}) == 1;
     }},
    {"the question of the program",
     [](GtkWidget *self) { return clv_yes_no(self, "Close this window?", {.return_means_yes = true}); }},
    {"from the status line",
     [](GtkWidget *self) {
         return clv_status_put(members<asking_members>(self).status, "Exit Y/N ?", CLV_STATUS_POPUP_YES_NO) ==
                ANSWER_YES;
     },
     [](GtkWidget *question) { press(question, GDK_KEY_y); }},
    {"a dialog", [](GtkWidget *self) { return clv_dialog_run_with_toplevel(dialog_new(), self, true) == 0; }},
    {"a file", [](GtkWidget *self) { return !file_sel_read(self, nullptr, nullptr, nullptr, {}).empty(); },
     [](GtkWidget *question) { choose_file(question, some_file); }},
};

} // namespace

TEST(widget_class, members_of_a_class_and_of_its_parent_live_with_the_widget)
{
    // This reference keeps the widget's memory after gtk_widget_destroy, so the members can still
    // be read until g_object_unref.
    GtkWidget *widget = GTK_WIDGET(g_object_ref_sink(g_object_new(child_type(), nullptr)));
    EXPECT_EQ(members<child_members>(widget).self_label, members<base_members>(widget).label);
    EXPECT_TRUE(G_TYPE_CHECK_INSTANCE_TYPE(widget, base_type()));
    gtk_widget_destroy(widget);
    EXPECT_EQ(alive, 1);
    EXPECT_EQ(members<child_members>(widget).text.size(), 54u);
    g_object_unref(widget);
    EXPECT_EQ(alive, 1) << "whoever has ended it may still be in one of its functions";
    EXPECT_TRUE(wait_until([] { return alive == 0; }));
}

TEST(widget_class, a_handler_may_end_its_own_widget)
{
    GtkWidget *widget = GTK_WIDGET(g_object_ref_sink(g_object_new(base_type(), nullptr)));
    std::string heard;
    // The handler ends the widget it is running for and then reads `text` from its own captures,
    // which have to outlive the connection for that.
    on_signal(widget, "wave", [&heard, widget, text = std::string("waved")] {
        gtk_widget_destroy(widget);
        g_object_unref(widget);
        heard = text;
    });
    g_signal_emit_by_name(widget, "wave");
    EXPECT_EQ(heard, "waved");
    EXPECT_TRUE(wait_until([] { return alive == 0; }));
}

// The window may close with the question, or build the part anew that has asked: then the user still answers.
TEST(widget_class, a_question_of_what_has_gone_is_answered_with_nothing)
{
    const temp_folder folder;
    some_file = folder / "page.tif";
    std::ofstream(some_file) << "a page";
    enum ending { STAYS, PART_GOES, WINDOW_GOES };
    // Six questions with three endings each. If the part goes, the user still agrees but the
    // result has to be no; if the window goes, nobody answers and the question has to end by
    // itself.
    for (const auto &question : QUESTIONS)
        for (const ending end : {STAYS, PART_GOES, WINDOW_GOES}) {
            GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const part =
                                                                               widget_new(asking_type());
            gtk_container_add(GTK_CONTAINER(window), part);
            gtk_widget_show_all(window);
            const user answers([&](GtkWidget *asks) {
                if (end != STAYS)
                    gtk_widget_destroy(end == PART_GOES ? part : window);
                if (end != WINDOW_GOES)
                    question.agree(asks);
            });
            EXPECT_EQ(question.ask(part), end == STAYS) << question.what << end;
            EXPECT_EQ(is_gone(part), end != STAYS) << question.what << end;
            // The test holds no reference to `part`, so its members have to last until wait_until
            // runs the main loop again.
            EXPECT_EQ(members<asking_members>(part).text.size(), 54u) << "whoever has asked may still use it";
            if (end != WINDOW_GOES)
                gtk_widget_destroy(window);
            EXPECT_TRUE(wait_until([] { return alive == 0; })) << question.what << end;
        }
}

// Such as the pages of a job that was opened while the scanner was being connected.
TEST(widget_class, what_was_made_during_one_question_stays_until_a_later_one_has_its_answer)
{
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    // Mapped before a user is made, or that user would take this window for the question.
    gtk_widget_show(window);
    GtkWidget *part = nullptr;
    {
        const user answers([&](GtkWidget *asks) {
            part = widget_new(asking_type());
            gtk_container_add(GTK_CONTAINER(window), part);
            press(asks, GDK_KEY_Return);
        });
        EXPECT_TRUE(clv_yes_no(window, "Open the job?", {.return_means_yes = true}));
    }
    const user answers([&](GtkWidget *asks) {
        gtk_widget_destroy(part);
        // Posted instead of pressed at once, so the question stays open beyond the callback that
        // destroyed `part`, and the main loop gets a turn in which the members could be freed too
        // early.
        gui_post([asks] { press(asks, GDK_KEY_Return); });
    });
    // Return means yes, yet the answer is no because the asker has gone.
    EXPECT_FALSE(clv_yes_no(part, "Delete the page?", {.return_means_yes = true}));
    EXPECT_EQ(alive, 1);
    gtk_widget_destroy(window);
    EXPECT_TRUE(wait_until([] { return alive == 0; }));
}

TEST(widget_class, what_comes_later_does_nothing_for_a_widget_that_has_gone)
{
    // A class with members and a plain GTK one: unless_gone has to work for both.
    for (const GType type : {base_type(), GTK_TYPE_LABEL}) {
        GtkWidget *const gone = GTK_WIDGET(g_object_ref_sink(g_object_new(type, nullptr))),
                         *const there = GTK_WIDGET(g_object_ref_sink(g_object_new(type, nullptr)));
        std::string heard;
        gui_post(unless_gone(gone, [&heard] { heard += "gone"; }));
        gui_post(unless_gone(there, [&heard] { heard += "there"; }));
        gtk_widget_destroy(gone);
        // From here on the test holds nothing of this widget, and its posted call is still to
        // come.
        g_object_unref(gone);
        EXPECT_TRUE(wait_until([&] { return !heard.empty(); }));
        EXPECT_EQ(heard, "there");
        gtk_widget_destroy(there);
        g_object_unref(there);
    }
}
