/*
 * Drives the form for the index values of a page as a user would, and looks at the files it
 * leaves. Setting another index file is the central step: it first stores what was typed under the
 * old page, then loads the new one. When storing fails, the form refuses the change and keeps the
 * values. The fixture builds a form with two fields inside a real window, because focus and
 * sensitivity are checked as well.
 */
#include "pages/clv_img_cmd.h"

#include "../dialog/user.h"
#include "commands/user_talk.h"
#include "config/kvn_cfg.h"
#include "imgmng/img_import.h"
#include "imgmng/img_page.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace
{

// The order of the entries matters: entry(0) is title and entry(1) is place. Their group, local,
// becomes the middle part of the stored name, letters.local.title.
constexpr char SCRIPT[] = R"(
variable "kvn-cfg-t" "kvn-cfg-img-event";
item vbox "img_event_vbox" { top = 1;
    item cfg_box "form" {
        kvn_cfg = "kvn-cfg-img-event";
        signal_set_cfg = "signal-img-event-set-cfg"; signal_get_cfg = "signal-img-event-get-cfg";
        signal_changed = "signal-img-event-changed"; signal_length_ok = "signal-img-event-length-ok";
        signal_focus = "signal-img-event-focus"; signal_set_group0 = "signal-img-event-set-group0";
        item cfg_entry "title" { var = "title"; label = "Title"; group = "local"; typ = "string"; }
        item cfg_entry "place" { var = "place"; label = "Place"; group = "local"; typ = "string"; }
    }
})";

class img_cmd : public testing::Test
{
protected:
    img_cmd()
    {
        file_list_create((folder / "file-list").c_str(), 1, 1); // of a job
        gtk_container_add(GTK_CONTAINER(window), form);
        EXPECT_TRUE(
            clv_img_cmd_set_script(form, folder.file("page-index-script", SCRIPT).c_str(), "letters"));
        gtk_widget_show_all(window);
        // edited keeps the position that came with the last signal, not a count. 0 means no signal
        // yet, since the tests number pages from 1.
        g_signal_connect(form, "img-cmd-changed",
                         G_CALLBACK(+[](GtkWidget *, int position, int *last) { *last = position; }),
                         &edited);
    }
    ~img_cmd() override { gtk_widget_destroy(window); }

    GtkEntry *entry(size_t number) { return GTK_ENTRY(find_all(form, GTK_TYPE_ENTRY).at(number)); }
    std::string page(int number) const { return folder / ("cmd/0000/000" + std::to_string(number)); }

    // The folder is declared first and so destroyed last, after the destructor has taken down the
    // window with the form.
    const temp_folder folder;
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const form = clv_img_cmd_new();
    int edited = 0;
};

} // namespace

TEST_F(img_cmd, what_is_typed_is_stored_with_its_own_page)
{
    EXPECT_TRUE(clv_img_cmd_set_index_file(form, page(1), 1));
    EXPECT_TRUE(clv_img_cmd_set_index_file(form, page(2), 2));
    EXPECT_FALSE(std::filesystem::exists(page(1))) << "leafing writes nothing";
    EXPECT_FALSE(clv_img_cmd_is_changed(form));
    EXPECT_EQ(edited, 0);

    gtk_entry_set_text(entry(0), "Harbour");
    EXPECT_EQ(edited, 2);
    // Going back to page 1 is what writes page 2. Page 1 must come up empty, or values would leak
    // from one page to the other.
    EXPECT_TRUE(clv_img_cmd_set_index_file(form, page(1), 1));
    EXPECT_THAT(read_text(page(2)), HasSubstr("Harbour"));
    EXPECT_STREQ(gtk_entry_get_text(entry(0)), "");
    EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(window)), GTK_WIDGET(entry(0)))
        << "typing goes on in the same field";
    EXPECT_TRUE(clv_img_cmd_set_index_file(form, page(2), 2));
    EXPECT_STREQ(gtk_entry_get_text(entry(0)), "Harbour");
    const auto values = kvn_cfg_read(page(2).c_str());
    EXPECT_EQ(kvn_cfg_id_get_str(values->root, "letters.local.title", ""), "Harbour");

    EXPECT_TRUE(clv_img_cmd_set_index_file(form, "", 0));
    EXPECT_FALSE(gtk_widget_get_sensitive(form));
    EXPECT_STREQ(gtk_entry_get_text(entry(0)), "");
}

TEST_F(img_cmd, values_that_cannot_be_stored_stay_and_that_is_told)
{
    std::string told;
    user_talk_set({.message = [&](const char *text) { told = text; }, .ask = {}});
    // A plain file called cmd stands where the folder is needed, so cmd/0000 cannot be created,
    // not even by root.
    folder.file("cmd", "no folder");
    EXPECT_TRUE(clv_img_cmd_set_index_file(form, page(1), 1));
    gtk_entry_set_text(entry(1), "Bay");
    EXPECT_FALSE(clv_img_cmd_set_index_file(form, page(2), 2));
    EXPECT_NE(told, "");
    EXPECT_TRUE(clv_img_cmd_is_changed(form));
    EXPECT_STREQ(gtk_entry_get_text(entry(1)), "Bay");

    std::filesystem::remove(folder / "cmd"); // there is room again
    // The same change of page now succeeds, and the value lands in the file of page 1, where it
    // was typed, not in that of page 2.
    EXPECT_TRUE(clv_img_cmd_set_index_file(form, page(2), 2));
    EXPECT_THAT(read_text(page(1)), HasSubstr("Bay"));
}

TEST_F(img_cmd, a_damaged_file_is_left_alone)
{
    std::filesystem::create_directories(folder / "cmd/0000");
    const std::string damaged = folder.file("cmd/0000/0001", "group \"letters\" { string ");
    // The group is never closed, so the file cannot be parsed. The call still succeeds, but the
    // form is locked, and leaving the page must not write over the file.
    EXPECT_TRUE(clv_img_cmd_set_index_file(form, damaged, 1));
    EXPECT_FALSE(gtk_widget_get_sensitive(form));
    EXPECT_TRUE(clv_img_cmd_set_index_file(form, page(2), 2));
    EXPECT_TRUE(gtk_widget_get_sensitive(form));
    EXPECT_EQ(read_text(damaged), "group \"letters\" { string ");

    EXPECT_FALSE(clv_img_cmd_set_script(form, folder.file("broken", "item vbox {").c_str(), "letters"));
    EXPECT_TRUE(clv_img_cmd_set_script(form, nullptr, "letters"));
    EXPECT_TRUE(clv_img_cmd_set_index_file(form, page(3), 3)) << "a job without index values";
}

TEST_F(img_cmd, what_was_read_from_a_page_joins_its_values)
{
    const auto store = img_store_open(folder / "job").store;
    const int slot = img_import(store, {.files = {folder.file("page.pgm", "P5\n1 1\n255\na")}}).last;
    clv_img_cmd_set_script(form, (folder / "page-index-script").c_str(), "default");
    // The path comes from the store itself, so that the form and img_page_set_results work on the
    // same file.
    clv_img_cmd_set_index_file(form, img_put_place(store->paths, PUT_CMD, img_mng_gen_file_id(slot)), 1);
    gtk_entry_set_text(entry(0), "Harbour");

    clv_img_cmd_set_changed(form, true); // as on a page where nobody has typed
    // The order counts: the form writes Harbour first, the result is then added to the file, and
    // reading brings back both. Without the write, reading would replace Harbour with what the
    // file held before.
    EXPECT_TRUE(clv_img_cmd_write(form));
    EXPECT_EQ(img_page_set_results(*store, slot, {{"place", "CHR-0002"}}), 0);
    EXPECT_TRUE(clv_img_cmd_read(form));
    EXPECT_STREQ(gtk_entry_get_text(entry(0)), "Harbour");
    EXPECT_STREQ(gtk_entry_get_text(entry(1)), "CHR-0002");
}
