/*
 * Works the file choosers through a user who types, accepts or cancels while file_sel_read or
 * file_sel_write blocks. Both give the chosen path, or an empty string when there is none. On
 * writing, the ending is settled before the name is checked against existing files, which is why
 * typing "scan" asks about scan.log. Further tests cover the characters a name may have, filter
 * texts, and a chooser closed from outside.
 */
#include "dialog/file_sel.h"

#include "dialog/clv_ask.h"
#include "dialog/entry_file_char.h"
#include "foundation/lasting_folder.h"
#include "temp_folder.h"
#include "user.h"

#include <gmock/gmock.h>

TEST(file_sel, gives_the_chosen_files)
{
    const temp_folder folder;
    const std::string file = folder.file("page ä.tif", "x");
    user reads([&](GtkWidget *chooser) { choose_file(chooser, file); });
    EXPECT_EQ(file_sel_read(nullptr, "Open", folder.path().c_str(), nullptr, {{"TIFF", "*.tif;*.tiff"}}),
              file);

    user cancels([](GtkWidget *chooser) { press(chooser, GDK_KEY_Escape); });
    EXPECT_EQ(file_sel_read(nullptr, nullptr, folder.path().c_str(), nullptr), "");
}

TEST(file_sel, asks_before_a_file_is_replaced)
{
    const temp_folder folder;
    for (const char *name : {"scan.log", "scan2.log"}) // the chooser does not complete "scan" by itself
        folder.file(name, "x");
    // "scan.LOG" has to ask as well, although the file on disk is spelled scan.log.
    for (const char *typed : {"scan.log", "scan", "scan.LOG"}) {
        const user saves([&](GtkWidget *chooser) {
            // This inner user answers the question raised by the first choose_file. No keeps the
            // chooser open for the second name, which is free and needs no question.
            const user says_no(
                [](GtkWidget *question) { gtk_button_clicked(GTK_BUTTON(find_button(question, "No"))); });
            choose_file(chooser, folder / typed);
            choose_file(chooser, folder / "other"); // it is still open
        });
        EXPECT_EQ(file_sel_write(nullptr, "Save", folder.path().c_str(), nullptr, {{"Log file", "*.log"}}),
                  folder / "other.log")
            << typed;
    }
}

TEST(file_sel, a_name_alone_is_enough_to_save)
{
    // The empty path accepts the name already suggested. With no folder given the result is still
    // an absolute path.
    user saves([](GtkWidget *chooser) { choose_file(chooser, {}); });
    EXPECT_THAT(file_sel_write(nullptr, "Save", nullptr, "nobody has this.log"),
                testing::MatchesRegex("/.*/nobody has this.log"));
}

TEST(file_sel, a_saved_file_has_its_ending_once)
{
    const temp_folder folder;
    // Part of the ending counts: letter.zip becomes letter.img.zip, not letter.zip.img.zip. The
    // ending jpeg passes for jpg, but a foreign one stays and tif is put behind it.
    for (const auto &[typed, extension, saved] : {std::tuple{"letter", "img.zip", "letter.img.zip"},
                                                  {"letter.zip", "img.zip", "letter.img.zip"},
                                                  {"letter.img.zip", "img.zip", "letter.img.zip"},
                                                  {"letter.jpeg", "jpg", "letter.jpeg"},
                                                  {"letter.jpg", "tif", "letter.jpg.tif"}}) {
        const user saves([&](GtkWidget *chooser) { choose_file(chooser, folder / typed); });
        EXPECT_EQ(file_sel_write(nullptr, "Save", folder.path().c_str(), nullptr, {}, extension),
                  folder / saved);
    }
}

TEST(file_sel, saves_nowhere_else_while_the_disk_of_its_folder_is_away)
{
    const temp_folder disk;
    // "home" is not created, as if its disk were not mounted. The user must then meet a message
    // instead of a chooser, and told records which of the two it was.
    set_lasting_folder(disk / "home");
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_widget_show(window);
    bool told = false;
    const user reads([&](GtkWidget *message) {
        told = clv_status_is_msg(message);
        press(message, GDK_KEY_Return);
    });
    EXPECT_EQ(file_sel_write(window, "Save", (disk / "home/templates").c_str(), "a"), "");
    EXPECT_TRUE(told);
}

TEST(entry_file_char_event, takes_what_every_file_system_takes)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *entry = gtk_entry_new();
    gtk_container_add(GTK_CONTAINER(window), entry);
    entry_file_char_event(entry);
    gtk_widget_show_all(window);
    gtk_widget_grab_focus(entry);
    for (const guint key : {GDK_KEY_A, GDK_KEY_underscore, GDK_KEY_period, GDK_KEY_slash, GDK_KEY_space,
                            GDK_KEY_adiaeresis, GDK_KEY_minus, GDK_KEY_7})
        press(entry, key);
    // Of the eight keys the underscore, the period and the slash are dropped.
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(entry)), "A ä-7");
    gtk_widget_destroy(window);
}

TEST(file_filter, of_a_layout_script_is_one_text)
{
    // What stands in brackets is the pattern; without brackets it is the whole text.
    EXPECT_EQ(file_filter_of("Log file (*.log)").patterns, "*.log");
    EXPECT_EQ(file_filter_of("*.pdf").patterns, "*.pdf");
}

// GTK reads the folder on, and puts what it finds into the table of the chooser.
TEST(file_sel, the_window_manager_can_close_it_while_it_reads)
{
    const temp_folder folder;
    // So many files keep the chooser reading long enough for some of the delays to fall into it.
    for (int i = 0; i < 5000; ++i)
        std::ofstream(folder / ("page" + std::to_string(i) + ".tif"));
    const auto wait = [](int milliseconds) {
        const gint64 end = g_get_monotonic_time() + milliseconds * 1000;
        wait_until([end] { return g_get_monotonic_time() > end; });
    };
    for (int after = 0; after <= 100; after += 10) { // it reads at some of these
        const user closes([&](GtkWidget *chooser) {
            wait(after);
            GdkEvent *const event = gdk_event_new(GDK_DELETE);
            // gdk_event_free releases the window of the event, so the event needs a reference of
            // its own.
            event->any.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(chooser)));
            gtk_main_do_event(event);
            gdk_event_free(event);
        });
        EXPECT_EQ(file_sel_read(nullptr, nullptr, folder.path().c_str(), nullptr, {}), "");
    }
    // The main loop runs on for a while, so that work left over from a closed chooser would still
    // show up within this test.
    wait(600);
}
