#include "quickscan/pad_save.h"

#include "config/kvn_cfg.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{

// Pages as scans leave them, and a session that saves them.
class pad : public Test
{
protected:
    pad_list scan(int count) const
    {
        pad_list pages;
        for (int i = 0; i < count; ++i)
            pages.push_back({.image = folder.file("scan-" + std::to_string(i), image(i))});
        return pages;
    }
    static std::string image(int number) { return "P5\n1 1\n255\n" + std::to_string(number); }
    std::string saved(const std::string &name) const { return read_text(session.image_path + "/" + name); }

    std::vector<pad_save_file> save(pad_list &pages, size_t views, bool moves = false) const
    {
        std::vector<pad_save_file> files = pad_save_plan(pages, session, views);
        pad_save(files, moves);
        pad_list_saved(pages, files, moves);
        return files;
    }

    temp_folder folder;
    pad_session session{.image_path = folder / "new/pictures"};
};

} // namespace

TEST_F(pad, saves_one_page_a_view_and_the_others_next_time)
{
    pad_list pages = scan(5);
    save(pages, 2);
    EXPECT_EQ(saved("Image01.pgm"), image(0));
    EXPECT_EQ(saved("Image02.pgm"), image(1));
    EXPECT_EQ(pad_list_unsaved(pages), 3);
    save(pages, 2);
    EXPECT_EQ(saved("Image01.pgm"), image(2));
    save(pages, 2);
    EXPECT_EQ(saved("Image01.pgm"), image(4));
    EXPECT_EQ(saved("Image02.pgm"), image(3));
    EXPECT_EQ(pad_list_unsaved(pages), 0);
}

TEST_F(pad, knows_before_what_stands_in_the_way)
{
    pad_list pages = scan(3);
    save(pages, 1);
    std::filesystem::create_directory(session.image_path + "/Image02.pgm");
    pages = scan(3);
    session.names[2] = session.names[0];
    const pad_save_obstacles found = pad_save_check(pad_save_plan(pages, session, 4));
    const std::string first = session.image_path + "/Image01.pgm",
                      second = session.image_path + "/Image02.pgm";
    EXPECT_THAT(found.existing, ElementsAre(first, second, first));
    EXPECT_THAT(found.locked, ElementsAre(second));
    EXPECT_THAT(found.doubles, ElementsAre(first));
}

TEST_F(pad, a_page_that_cannot_be_saved_still_counts)
{
    for (const bool moves : {false, true}) {
        pad_list pages = scan(2);
        std::filesystem::create_directories(session.image_path + "/Image01.pgm/in-the-way");
        const auto files = save(pages, 2, moves);
        EXPECT_NE(files[0].error, "");
        EXPECT_EQ(files[1].error, "");
        EXPECT_EQ(pad_list_unsaved(pages), 1);
        EXPECT_EQ(read_text(pages[0].file()), image(0));
        EXPECT_EQ(read_text(pages[1].file()), image(1)) << "which has moved: " << moves;
        EXPECT_EQ(pages[1].file() == files[1].to, moves);
    }
}

TEST_F(pad, a_new_session_has_all_its_settings_in_the_file)
{
    ASSERT_TRUE(pad_session_read(folder / "session"));
    const auto file = kvn_cfg_read(pad_session_file(folder / "session").c_str());
    ASSERT_TRUE(file);
    for (const char *id :
         {"pad.image_path", "pad.image_viewer", "ImageNames.image_01.name", "ImageNames.image_04.name"})
        EXPECT_NE(kvn_cfg_id_get_str(file->root, id, "missing"), "missing") << id;
    for (const char *id :
         {"pad.capture_to_image_path", "pad.display_direction", "pad.auto_save", "pad.edip_remote_port"})
        EXPECT_NE(kvn_cfg_id_get_int(file->root, id, -7), -7) << id;
}
