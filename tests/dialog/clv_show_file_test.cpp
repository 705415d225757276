/*
 * Opens logs in the viewer and compares the text shown with the bytes on disk. The viewer does not
 * block: clv_show_file returns the dialog, and the test then reads it and closes it by key or
 * button. The save chooser does block, so a user must stand ready before Save is clicked.
 */
#include "dialog/clv_show_file.h"

#include "temp_folder.h"
#include "user.h"

#include <gmock/gmock.h>

namespace
{

std::string shown_text(GtkWidget *dialog)
{
    GtkWidget *view = find_widget(dialog, [](GtkWidget *one) { return GTK_IS_TEXT_VIEW(one); });
    GtkTextBuffer *buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(view));
    GtkTextIter start, end;
    gtk_text_buffer_get_bounds(buffer, &start, &end);
    g_autofree char *text = gtk_text_buffer_get_text(buffer, &start, &end, TRUE);
    return text;
}

} // namespace

TEST(clv_show_file, shows_whatever_a_log_holds)
{
    const temp_folder folder;
    // The byte 0xdf alone is no UTF-8 and shows as U+FFFD, as does a zero byte; the length 4 keeps
    // that zero in the string. The first literal is split, or its e would be read as another hex
    // digit.
    const struct {
        std::string file, text;
    } cases[] = {
        {folder.file("latin-1.log", "Stra\xdf"
                                    "e\n"),
         "Stra\uFFFDe\n"},
        {folder.file("binary.log", std::string("a\0b\n", 4)), "a\uFFFDb\n"},
        {folder.file("empty.log", ""), ""},
        {folder / "missing.log", "clv_show_file: ERROR open log file >" + (folder / "missing.log") + "<\n"},
    };
    for (const auto &row : cases) {
        GtkWidget *dialog = clv_show_file(row.file.c_str(), nullptr);
        EXPECT_EQ(shown_text(dialog), row.text);
        EXPECT_EQ(find_button(dialog, "Save"), nullptr);
        press(dialog, GDK_KEY_Escape);
    }
    EXPECT_EQ(clv_show_file(nullptr, nullptr), nullptr);
}

TEST(clv_show_file, saves_a_part_of_a_log_as_it_stands_there)
{
    const temp_folder folder;
    const std::string log = folder.file("exec.log", "job 1\njob 2\njob 3\n");
    // Each line has 6 bytes, so 6 to 12 is the second one with its line end.
    GtkWidget *dialog = clv_show_file(log.c_str(), "Log", SHOW_FILE_LOG, 6, 12);
    EXPECT_EQ(shown_text(dialog), "job 2\n");
    const user saves([&](GtkWidget *chooser) { choose_file(chooser, folder / "saved.log"); });
    gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Save")));
    EXPECT_EQ(read_text(folder / "saved.log"), "job 2\n");
    gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Close")));
}
