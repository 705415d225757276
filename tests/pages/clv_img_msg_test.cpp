#include "pages/clv_img_msg.h"

#include "../dialog/user.h"
#include "editors/source_view.h"
#include "imgmng/img_page.h"
#include "scan/img_msg.h"
#include "scan/usr_msg.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

constexpr char PAGE[] = "0000/0001";

class img_notes : public testing::Test
{
protected:
    img_notes()
    {
        file_list_create((folder / "file-list").c_str(), 1, 1); // of a job
        gtk_container_add(GTK_CONTAINER(window), page);
        gtk_widget_show_all(window);
        EXPECT_TRUE(clv_img_msg_set_file(page, folder.path(), PAGE));
        on_signal(page, "todo_changed", [this] { ++changes; });
    }
    ~img_notes() override { gtk_widget_destroy(window); }

    // Of the notes as they are shown; the last one is the editor.
    std::vector<GtkWidget *> texts() const
    {
        std::vector<GtkWidget *> shown;
        // A filter only hides notes, so their widgets are still found; those that are not mapped
        // must be left out.
        for (GtkWidget *text : find_all(window, clv_source_view_get_type()))
            if (gtk_widget_get_mapped(text))
                shown.push_back(text);
        return shown;
    }
    void type(const char *text) { clv_source_view_set_text(texts().back(), text); }
    // The first button of that name; the filters above the notes have the same ones.
    void click(const char *label, bool is_filter = false)
    {
        for (GtkWidget *button : find_all(window, GTK_TYPE_BUTTON))
            if (is_filter == (GTK_IS_RADIO_BUTTON(button) != 0) && find_button(button, label))
                return gtk_button_clicked(GTK_BUTTON(button));
        FAIL() << "no button " << label;
    }
    std::vector<std::string> stored(const char *id = PAGE) const
    {
        std::vector<std::string> all;
        // The file is read anew on each call. notes needs a name, because the loop only refers to
        // its content. The digit in the results is the state: 1 is open, 2 done and 3 a draft.
        const auto notes = clv_usr_msg_read(clv_usr_msg_create_file(folder.path(), id));
        for (const usr_msg &note : notes.value())
            all.push_back(std::to_string(note.state) + ' ' + note.text);
        return all;
    }

    const temp_folder folder;
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const page = clv_img_msg_new();
    int changes = 0;
};

} // namespace

TEST_F(img_notes, are_added_done_and_deleted)
{
    click("Add"); // nothing was written
    EXPECT_EQ(texts().size(), 1u);
    type(" torn ");
    click("Add");
    type("scan again\nwith glass");
    click("Add"); // within the same second
    EXPECT_THAT(stored(), ElementsAre("1 torn", "1 scan again\nwith glass"));

    click("Done"); // the first one
    EXPECT_THAT(stored(), ElementsAre("2 torn", "1 scan again\nwith glass"));
    click("Todo", true);
    EXPECT_EQ(texts().size(), 2u) << "the other one, and the editor";
    click("All", true);
    EXPECT_EQ(texts().size(), 3u);

    {
        user refuses([](GtkWidget *question) { press(question, GDK_KEY_n); });
        click("Delete");
    }
    EXPECT_EQ(stored().size(), 2u);
    click("Edit");
    clv_source_view_set_text(texts()[1], "scan again, and edited");
    // This resets the first note from 2 to 1, but the edit in the second one has to be stored as
    // well, though nobody confirmed it.
    click("Todo");
    EXPECT_THAT(stored(), ElementsAre("1 torn", "1 scan again, and edited"));
    clv_source_view_set_text(texts().front(), "torn, and edited");
    {
        user agrees([](GtkWidget *question) { press(question, GDK_KEY_y); });
        click("Delete");
    }
    EXPECT_THAT(stored(), ElementsAre("1 scan again, and edited")) << "not saved once more when it goes";
    // Two added, one done, one reopened and one deleted. The empty Add, the filters and the
    // refused Delete do not count.
    EXPECT_EQ(changes, 5);
}

TEST_F(img_notes, what_nobody_added_comes_back)
{
    type("half a sen");
    // Changing the page stores the unfinished text under the page that is left, as a draft, and
    // the new page starts with an empty editor.
    EXPECT_TRUE(clv_img_msg_set_file(page, folder.path(), "0000/0002"));
    EXPECT_EQ(clv_source_view_get_text(texts().back()), "");
    EXPECT_THAT(stored(), ElementsAre("3 half a sen"));
    EXPECT_TRUE(stored("0000/0002").empty());
    EXPECT_TRUE(clv_img_msg_set_file(page, folder.path(), PAGE));
    EXPECT_EQ(clv_source_view_get_text(texts().back()), "half a sen");
    type("");
    // Empty arguments leave the page without showing another. The draft was emptied before, so its
    // stored copy must go too.
    EXPECT_TRUE(clv_img_msg_set_file(page, "", ""));
    EXPECT_TRUE(stored().empty());
}

TEST_F(img_notes, that_cannot_be_stored_stay_here)
{
    // A plain file blocks the place of the info folder, so the draft cannot be written and the
    // page must not change.
    folder.file("info", "no folder");
    type("torn");
    user reads([](GtkWidget *message) { press(message, GDK_KEY_Return); });
    EXPECT_FALSE(clv_img_msg_set_file(page, folder.path(), "0000/0002"));
    EXPECT_EQ(clv_source_view_get_text(texts().back()), "torn");
    std::filesystem::remove(folder / "info");
    EXPECT_TRUE(clv_img_msg_set_file(page, folder.path(), "0000/0002"));
    EXPECT_THAT(stored(), ElementsAre("3 torn"));
}

TEST_F(img_notes, stand_below_what_programs_say)
{
    img_msg_create(folder.path(), PAGE, "Check", 3, "check_title", "The title is empty.");
    // The page is already shown, so a message created since then appears only after loading again.
    // Title and text are joined by a line end.
    clv_img_msg_load(page);
    ASSERT_EQ(texts().size(), 2u);
    EXPECT_EQ(clv_source_view_get_text(texts().front()), "check_title\nThe title is empty.");
}
