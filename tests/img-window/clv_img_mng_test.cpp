#include "img-window/clv_img_mng.h"

#include "../dialog/user.h"
#include "../imgmng/job_folder.h"
#include "img-window/clv_img_view.h"
#include "imgmng/img_edit.h"
#include "imgmng/img_import.h"
#include "imgmng/img_page.h"
#include "pages/clv_img_status.h"
#include "script/script_signal.h"
#include "view/clv_view.h"

#include <gmock/gmock.h>

#include <fstream>
#include <thread>

using testing::ElementsAre;

namespace
{

class image_manager : public testing::Test
{
protected:
    image_manager()
    {
        const auto store = img_store_open(folder / "job").store;
        for (int i = 1; i <= 7; ++i)
            import(store, i);
        std::ofstream(store->job_files + "/num-script") << "function __func_image_name__ { }";
        kvn_script_signal_add(nullptr, this, nullptr, "signal-intern-img-mng-changed",
                              [this](const script_signal_call &call) {
                                  names_told += std::string(call.message).starts_with("cmd=3");
                                  return 0;
                              });
        gtk_window_set_default_size(GTK_WINDOW(window), 1000, 700);
        GtkWidget *const box = gtk_vbox_new(FALSE, 0);
        gtk_container_add(GTK_CONTAINER(window), box);
        gtk_box_pack_start(GTK_BOX(box), manager, TRUE, TRUE, 0);
        gtk_box_pack_start(GTK_BOX(box), clv_status_new(), FALSE, TRUE, 0);
        gtk_widget_show_all(window);
        EXPECT_TRUE(clv_img_mng_set_capture_path(manager, (folder / "job").c_str()));
        EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(manager) && at() == 7; }));
    }
    ~image_manager() override
    {
        gtk_widget_destroy(window);
        kvn_script_signal_rem_obj(this);
    }

    // Each picture is as wide as its number.
    void import(const std::shared_ptr<img_store> &store, int number) const
    {
        const std::string size = std::to_string(number);
        const std::string file =
            folder.file("page.pnm", "P5 " + size + " 1 255 " + std::string(size_t(number), 'x'));
        EXPECT_EQ(img_import(store, {.files = {file}}).pages, 1);
    }
    int at() const { return clv_img_mng_get_image_pos(manager); }
    std::shared_ptr<img_store> store() const { return clv_img_mng_get_store(manager); }
    std::vector<GtkWidget *> views() const { return find_all(manager, clv_img_view_get_type()); }
    std::vector<int> shown() const // by their slots
    {
        std::vector<int> slots;
        for (GtkWidget *const page : views())
            slots.push_back(clv_img_view_get_shown(page).slot);
        std::ranges::sort(slots);
        return slots;
    }
    GtkWidget *page_of(int slot) const
    {
        for (GtkWidget *const page : views())
            if (clv_img_view_get_shown(page).slot == slot)
                return page;
        return nullptr;
    }
    GtkWidget *name_entry(int slot) const
    {
        return find_all(find_all(page_of(slot), clv_img_status_get_type()).at(0), GTK_TYPE_ENTRY).at(0);
    }

    int names_told = 0;
    const temp_folder folder;
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const manager = clv_img_mng_new(2, 2);
};

} // namespace

TEST_F(image_manager, leafs_in_blocks)
{
    EXPECT_THAT(shown(), ElementsAre(0, 5, 6, 7));
    clv_img_mng_move_back(manager, 0);
    EXPECT_EQ(at(), 3);
    EXPECT_THAT(shown(), ElementsAre(1, 2, 3, 4));
    clv_img_mng_move_pos1(manager);
    clv_img_mng_move_forward(manager, 0);
    EXPECT_EQ(at(), 5);
    clv_img_mng_move_goto(manager, 100);
    EXPECT_EQ(at(), 7);
    EXPECT_TRUE(clv_img_mng_set_x_y(manager, 9, 9));
    EXPECT_EQ(views().size(), 15u);
    EXPECT_EQ(at(), 7) << "the current page stays";
    EXPECT_TRUE(clv_img_mng_set_x_y(manager, 0, 2));
    EXPECT_EQ(views().size(), 15u);
}

TEST_F(image_manager, a_name_is_stored_with_its_own_page)
{
    gtk_widget_grab_focus(name_entry(5));
    EXPECT_EQ(at(), 5) << "who types at a page turns to it";
    gtk_entry_set_text(GTK_ENTRY(name_entry(5)), "Anna");
    std::jthread scanner([this] { import(store(), 8); }); // a scanner delivers meanwhile
    EXPECT_TRUE(wait_until([this] { return clv_img_mng_get_image_pos(manager) == 8; }));
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(name_entry(5))), "Anna");

    gtk_entry_set_text(GTK_ENTRY(name_entry(8)), "Bea");
    scanner = std::jthread([this] { import(store(), 9); }); // does not fit beside it
    EXPECT_TRUE(wait_until([this] { return clv_img_view_get_shown(page_of(8)).pages == 9; }));
    EXPECT_EQ(at(), 8) << "the page whose name is typed stays";
    clv_img_mng_move_pos1(manager);
    std::string names;
    for (int slot = 1; slot <= 9; ++slot)
        names += img_page_get_texts(*store(), slot).user_name + ',';
    EXPECT_EQ(names, "page,page,page,page,Anna,page,page,Bea,page,");
}

TEST_F(image_manager, deletes_and_brings_back)
{
    clv_img_mng_move_goto(manager, 3);
    EXPECT_TRUE(wait_until([this] { return names_told == 7; })); // naming brings old info files up to date
    const auto before = pages_of(*store());
    {
        user keeps([](GtkWidget *question) { press(question, GDK_KEY_Return); });
        EXPECT_FALSE(clv_img_mng_del(manager, true));
    }
    EXPECT_EQ(pages_of(*store()), before);
    {
        user agrees([](GtkWidget *question) { press(question, GDK_KEY_y); });
        EXPECT_TRUE(clv_img_mng_del(manager, true));
    }
    EXPECT_THAT(shown(), ElementsAre(1, 2, 4, 5));
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-insert-deleted", "pos=-1"), 0);
    EXPECT_EQ(at(), 3);
    EXPECT_EQ(clv_img_mng_images_avail(manager), 7);
    EXPECT_EQ(pages_of(*store()), before) << "the same page in the same place";
}

TEST_F(image_manager, a_scan_keeps_others_out)
{
    {
        const auto scan = img_transaction::begin(store(), PUT_APPEND);
        ASSERT_TRUE(scan);
        user reads([](GtkWidget *message) { press(message, GDK_KEY_Return); });
        EXPECT_FALSE(clv_img_mng_del(manager, false));
    }
    EXPECT_EQ(clv_img_mng_images_avail(manager), 7);
    clv_img_mng_set_capture_path(manager, nullptr);
    EXPECT_EQ(at(), 0);
    EXPECT_THAT(shown(), ElementsAre(0, 0, 0, 0));
}

TEST_F(image_manager, turns_a_page_and_takes_it_back)
{
    clv_img_mng_move_goto(manager, 3);
    const std::string picture = store()->paths.file(IMAGE_FILE, "0000/0003"), before = read_text(picture);
    EXPECT_TRUE(wait_until([this] { return clv_view_if_image_present(clv_img_view_get_view(page_of(3))); }));
    kvn_script_signal_send("signal-intern-img-mng-cmd", "rotate=90&rotate_mult=1");
    EXPECT_TRUE(wait_until([this] { return clv_img_view_get_shown(page_of(3)).version == 1; }));
    EXPECT_NE(read_text(picture), before);
    EXPECT_EQ(read_text(picture + "-00"), before);
    EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(manager); }));
    EXPECT_EQ(kvn_script_signal_send("signal-kvn-virtual-rescan-undo"), 0);
    EXPECT_EQ(read_text(picture), before);
}
