/*
 * Puts the mask dialogs to work by answering their windows from code. A user object with a
 * callback must exist before the browse call that opens the window; the callback receives that
 * window, fills it in and presses a key or a button, and the call then returns the name or the
 * mask text that is compared. Where a message follows the first window, its user is created inside
 * the callback, before the key press that brings it up.
 */
#include "masks/clv_mask_browser.h"

#include "dialog/user.h"
#include "mask_job.h"
#include "masks/mask_file.h"

#include <gtest/gtest.h>

namespace
{

void click(GtkWidget *window, const char *label)
{
    gtk_button_clicked(GTK_BUTTON(find_button(window, label)));
}

GtkEntry *entry_of(GtkWidget *window)
{
    return GTK_ENTRY(find_widget(window, [](GtkWidget *one) { return GTK_IS_ENTRY(one); }));
}

struct clv_mask_browser : testing::Test {
    clv_mask_browser() { gtk_widget_show(parent); }
    ~clv_mask_browser() override { gtk_widget_destroy(parent); }
    // Declared before parent and so destroyed after it: the destructor body destroys the window
    // first, and the folder of the job goes away last.
    const mask_job job;
    GtkWidget *parent = gtk_window_new(GTK_WINDOW_TOPLEVEL);
};

} // namespace

TEST_F(clv_mask_browser, saves_a_mask_under_the_name_that_the_user_types)
{
    const user types([](GtkWidget *window) {
        EXPECT_STREQ(gtk_window_get_title(GTK_WINDOW(window)), "ScanTool: Mask save");
        gtk_entry_set_text(entry_of(window), "Page 1.2");
        press(window, GDK_KEY_Return);
    });
    EXPECT_EQ(tool_misc_save_mask_browse(parent, job.path, "nop;", MASK_TOOL), "Page 1.2");
    EXPECT_EQ(tool_misc_load_mask(job.path, "Page 1.2", MASK_TOOL), "nop;");
}

TEST_F(clv_mask_browser, never_says_saved_when_nothing_was)
{
    for (const char *name : {"Current", "__ask__"}) {
        // These live outside the callbacks because the windows follow one another: the message
        // comes after the first callback has pressed Return, so a user local to that callback
        // could be gone too early.
        std::optional<user> reads, types_another;
        const user types([&](GtkWidget *window) {
            gtk_entry_set_text(entry_of(window), name);
            reads.emplace([&](GtkWidget *message) {
                EXPECT_TRUE(find_label(message, "A mask cannot have this name"));
                types_another.emplace([](GtkWidget *again) {
                    gtk_entry_set_text(entry_of(again), "Left");
                    press(again, GDK_KEY_Return);
                });
                press(message, GDK_KEY_Return);
            });
            press(window, GDK_KEY_Return);
        });
        EXPECT_EQ(tool_misc_save_mask_browse(parent, job.path, "nop;", MASK_TOOL), "Left");
        // Removes the saved Left, so the second refused name also starts from a job without masks.
        std::filesystem::remove(tool_misc_save_restore_mask_gen_file(job.path, MASK_TOOL));
    }

    // The group is never closed, so the existing file cannot be read. The save then has to answer
    // with a message and an empty name, although Left itself is a permitted name.
    job.folder.file("job/default/kvn-mask", "group \"KvnMask\" { string"); // damaged
    std::optional<user> reads_why;
    const user types([&](GtkWidget *window) {
        gtk_entry_set_text(entry_of(window), "Left");
        reads_why.emplace([](GtkWidget *message) {
            EXPECT_TRUE(find_label(message, "The mask cannot be saved"));
            press(message, GDK_KEY_Return);
        });
        press(window, GDK_KEY_Return);
    });
    EXPECT_EQ(tool_misc_save_mask_browse(parent, job.path, "nop;", MASK_MAIN), "");

    // Without a job path the message comes at once and no name is asked for, so one user is
    // enough.
    const user reads([](GtkWidget *message) {
        EXPECT_TRUE(find_label(message, "No job is open"));
        press(message, GDK_KEY_Return);
    });
    EXPECT_EQ(tool_misc_save_mask_browse(parent, nullptr, "nop;", MASK_MAIN), "");
}

TEST_F(clv_mask_browser, gives_the_mask_that_the_user_chooses)
{
    // Each mask has its own name as its text, so a result shows which one was read. __TMP__ gets
    // no row: Left is row 0 and Right is row 1.
    for (const char *name : {"__TMP__", "Left", "Right"})
        tool_misc_save_mask(job.path, name, name, MASK_MAIN);
    const auto choose = [](int row) {
        return [row](GtkWidget *window) {
            GtkWidget *combo = find_widget(window, [](GtkWidget *one) { return GTK_IS_COMBO_BOX(one); });
            // The window does contain an entry, but it must stay unseen when a mask is only
            // chosen.
            EXPECT_FALSE(gtk_widget_get_mapped(GTK_WIDGET(entry_of(window))));
            gtk_combo_box_set_active(GTK_COMBO_BOX(combo), row);
            click(window, "Select");
        };
    };
    {
        // The block ends this user before the next one is created for the next window.
        const user chooses(choose(1));
        EXPECT_EQ(tool_misc_load_mask_browse(parent, job.path, MASK_MAIN), "Right");
    }
    {
        const user chooses(choose(0));
        EXPECT_EQ(tool_misc_mask_browse_name(parent, job.path, MASK_MAIN), "Left");
    }
    const user leaves([](GtkWidget *window) { press(window, GDK_KEY_Escape); });
    // Leaving gives nullopt, which a caller can tell from a mask whose text is empty.
    EXPECT_EQ(tool_misc_load_mask_browse(parent, job.path, MASK_MAIN), std::nullopt);
}
