/*
 * Runs the file list widget on a real store of three imported pages, the second of which is
 * deleted. It loads the list and the trace that the store wrote, saves an edited version and
 * finally asks for a file that does not exist. The version entry is both the field under test and
 * the sign that a list has arrived.
 */
#include "clv_file_list.h"

#include "../dialog/user.h"
#include "imgmng/img_edit.h"
#include "imgmng/img_import.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(clv_file_list, shows_each_slot_of_a_list_and_of_its_trace)
{
    const temp_folder folder;
    const auto store = img_store_open(folder / "job").store;
    const std::string picture = folder.file("page.pgm", "P5\n1 1\n255\na");
    ASSERT_EQ(img_import(store, {.files = {picture, picture, picture}}).pages, 3);
    ASSERT_EQ(img_mng_del(store, 2), 0);

    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *list = clv_file_list_new();
    gtk_container_add(GTK_CONTAINER(window), list);
    gtk_widget_show_all(window);
    auto *const table = GTK_TREE_VIEW(find_all(list, GTK_TYPE_TREE_VIEW).at(0));
    GtkEntry *const version = GTK_ENTRY(find_all(list, GTK_TYPE_ENTRY).at(0));
    constexpr size_t REAL_POS = 4, IMAGE_ID = 5;
    // The "?" is a marker: the wait ends as soon as loading has put something else into the entry.
    const auto show = [&](const char *file) {
        gtk_entry_set_text(version, "?");
        clv_file_list_set_list(list, folder / "job/" + file);
        wait_until([&] { return *gtk_entry_get_text(version) != '?'; });
    };
    const std::string trace = read_text(folder / "job/file-list-trace");
    for (const char *file : {"file-list", "file-list-trace"}) {
        show(file);
        // The deleted slot 2 keeps its row, with position 0 and no image, and page 3 moves up to
        // position 2.
        EXPECT_THAT(table_column(table, REAL_POS), ElementsAre("1", "0", "2")) << file;
        EXPECT_THAT(table_column(table, IMAGE_ID), ElementsAre("0000/0001", "", "0000/0003")) << file;
    }

    // What was made of the trace is saved, neither the trace nor the job's own list.
    gtk_entry_set_text(version, "601");
    gtk_button_clicked(GTK_BUTTON(find_button(list, "Save list")));
    EXPECT_EQ(read_text(folder / "job/file-list-trace"), trace);
    EXPECT_NE(store->head().version, 601);
    // The edited list went into a file of its own beside the others, so it is loaded from there to
    // find the 601 again.
    show("file-list.tmp");
    EXPECT_STREQ(gtk_entry_get_text(version), "601");

    user reads([](GtkWidget *message) { press(message, GDK_KEY_Return); });
    show("file-list-missing");
    EXPECT_TRUE(table_column(table, REAL_POS).empty());
    gtk_widget_destroy(window);
}
