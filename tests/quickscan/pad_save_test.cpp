/*
 * Tests how scanned pages become files whose names go on counting, and how a record in the
 * window's directory brings unsaved pages back. The save helper runs the whole path: names are
 * proposed, a plan gives pages their targets, a check looks for files in the way, the save writes,
 * and the outcome goes back into the session's names and the page list. The session carries the
 * names from one save to the next. Tests of failures and of records leave out or disturb single
 * steps of that path.
 */
#include "quickscan/pad_save.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_str.h"
#include "quickscan/pad_record.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{

// Pages as scans leave them, and a session that saves them.
class pad : public Test
{
protected:
    // The views take turns: scan(4, 2) gives 0, 1, 0, 1. Each call starts again with image 0.
    pad_list scan(int count, size_t views = 1) const
    {
        pad_list pages;
        for (int i = 0; i < count; ++i)
            pages.push_back({.view = static_cast<size_t>(i) % views,
                             .image = folder.file("scan-" + std::to_string(i), image(i))});
        return pages;
    }
    // The digit is the one pixel behind a header of 11 bytes, so the text of a file tells which
    // page is in it.
    static std::string image(int number) { return "P5\n1 1\n255\n" + std::to_string(number); }
    std::string saved(const std::string &name) const { return read_text(session.image_path + "/" + name); }

    // As a user does who agrees to all that is proposed: the names, in the order of the pages.
    std::vector<std::string> save(pad_list &pages, bool moves = false)
    {
        session.names = pad_save_propose(pages, session);
        std::vector<pad_save_file> files = pad_save_plan(pages, session, true);
        EXPECT_THAT(pad_save_check(files).existing, IsEmpty());
        pad_save(files, moves);
        // Both calls take the files after pad_save has put the errors in; a later save goes on
        // from what they leave in the session and the list.
        session.names = pad_save_names_after(pages, files, session.names);
        pad_list_saved(pages, files, moves);
        std::vector<std::string> names;
        for (const pad_save_file &file : files)
            names.push_back(file.error.empty() ? file.name : file.name + " failed");
        return names;
    }

    temp_folder folder;
    // Stands after folder, which its initialiser needs. The fixture does not create the directory,
    // so the save has to.
    pad_session session{.image_path = folder / "new/pictures"};
};

} // namespace

TEST_F(pad, names_go_on_from_page_to_page)
{
    for (const bool moves : {false, true})
        for (int go = 0; go < 3; ++go) {
            pad_list pages = scan(10);
            save(pages, moves);
            EXPECT_EQ(pad_list_unsaved(pages), 0);
        }
    // Each scan numbers its images from 0, so Image13, the third page of the second scan, holds
    // image 2.
    for (int i = 0; i < 60; ++i)
        EXPECT_EQ(saved(clv_strdup_printf("Image%02d.pgm", i + 1)), image(i % 10)) << i;
    std::filesystem::remove_all(session.image_path); // who fetches them wants no name twice
    pad_list pages = scan(1);
    EXPECT_THAT(save(pages), ElementsAre("Image61"));
}

TEST_F(pad, each_view_counts_from_the_name_that_it_has)
{
    // From Image01 the front would go on to Image02, which the back has, so it takes Image03. Two
    // equal names get a suffix from the second page on. The last digits of a date are no counter:
    // such a name gets _02 and then _03, not the next day.
    const struct {
        const char *front, *back;
        std::vector<std::string> first, second;
    } CASES[] = {
        {"Image01", "Image02", {"Image01", "Image02", "Image03", "Image04"}, {"Image05", "Image06"}},
        {"front9", "back9", {"front9", "back9", "front10", "back10"}, {"front11", "back11"}},
        {"page", "page", {"page", "page_02", "page_03", "page_04"}, {"page_05", "page_06"}},
        {"2027-01-05", "Ä1", {"2027-01-05", "Ä1", "2027-01-05_02", "Ä2"}, {"2027-01-05_03", "Ä3"}},
    };
    for (const auto &each : CASES) {
        std::filesystem::remove_all(session.image_path);
        session.names[0] = each.front;
        session.names[1] = each.back;
        pad_list pages = scan(4, 2);
        EXPECT_THAT(save(pages), ElementsAreArray(each.first));
        pages = scan(2, 2);
        EXPECT_THAT(save(pages), ElementsAreArray(each.second));
    }
}

TEST_F(pad, a_file_is_replaced_only_by_the_name_that_the_user_has_chosen)
{
    // A directory with the name of the file: it exists and no file can replace it, so the check
    // lists it twice, as existing and as locked.
    std::filesystem::create_directories(session.image_path + "/Image02.pgm");
    std::ofstream(session.image_path + "/Image01.pgm") << "of yesterday";
    const pad_list pages = scan(3, 2);
    std::vector<pad_save_file> files = pad_save_plan(pages, session, true);
    const pad_save_obstacles found = pad_save_check(files);
    EXPECT_THAT(found.existing, ElementsAre(files[0].to, files[1].to));
    EXPECT_THAT(found.locked, ElementsAre(files[1].to));
    EXPECT_EQ(files[2].name, "Image03");
    // Comes after the check, so only pad_save can notice it. The name was counted, not chosen: the
    // file stays and the page gets an error.
    std::ofstream(files[2].to) << "of a colleague, a moment ago";
    pad_save(files, false);
    EXPECT_EQ(saved("Image01.pgm"), image(0));
    EXPECT_EQ(saved("Image03.pgm"), "of a colleague, a moment ago");
    EXPECT_NE(files[2].error, "");

    files = pad_save_plan(pages, session, false); // nobody has chosen these names, and nobody can be asked
    std::ofstream(files[0].to) << "of a colleague again";
    // Kept because pad_save gives the page another target when this one was taken after the plan;
    // files[0].to then no longer names this file.
    const std::string taken = files[0].to;
    pad_save(files, false);
    EXPECT_EQ(read_text(taken), "of a colleague again");
    for (const pad_save_file &file : files)
        EXPECT_EQ(read_text(file.to), image(static_cast<int>(file.page))) << file.error;
}

TEST_F(pad, a_page_that_cannot_be_saved_still_counts_and_keeps_its_name)
{
    for (const bool moves : {false, true}) {
        std::filesystem::remove_all(session.image_path);
        session.names = pad_session().names;
        pad_list pages = scan(2, 2);
        // The page now points to a file that does not exist, so its save fails; the real path is
        // kept for the second try.
        const std::string back = std::exchange(pages[1].image, folder / "not-yet");
        EXPECT_THAT(save(pages, moves), ElementsAre("Image01", HasSubstr("Image02")));
        EXPECT_EQ(pad_list_unsaved(pages), 1);
        EXPECT_EQ(read_text(pages[0].file()), image(0)) << "which has moved: " << moves;
        // One entry for each view: none for view 0, whose page is saved, and index 1 for view 1,
        // whose page failed.
        EXPECT_THAT(pad_list_next(pages, 2), ElementsAre(std::nullopt, std::optional<size_t>(1)));
        pages[1].image = back;
        // The saved page is not planned again, and the failed one gets the name it was refused
        // before.
        EXPECT_THAT(save(pages, moves), ElementsAre("Image02"));
        pages = scan(1);
        EXPECT_THAT(save(pages, moves), ElementsAre("Image03"));
    }
}

TEST_F(pad, a_page_counts_as_saved_only_when_it_is)
{
    pad_list pages = scan(2);
    const std::vector<pad_save_file> files = pad_save_plan(pages, session, true); // Escape, before it began
    // The plan never went through pad_save, so even with its files at hand no page is marked and
    // the name does not move on.
    pad_list_saved(pages, files, true);
    EXPECT_EQ(pad_list_unsaved(pages), 2);
    EXPECT_EQ(pad_save_names_after(pages, files, session.names)[0], "Image01");
}

TEST_F(pad, a_kill_at_any_moment_neither_takes_a_page_nor_brings_it_twice)
{
    // Where a kill may come while page 0 is saved: nothing begun, the target only recorded, a copy
    // at the target, or the image moved there. In the last two all three pages are saved.
    enum moment { SCANNED, BEGINS, IS_THERE, HAS_MOVED, IS_SAVED, MOVED_AND_SAVED };
    // left is how many pages the record must still give back; a page with a complete file at its
    // recorded target is not among them.
    const struct {
        moment when;
        size_t left;
    } CASES[] = {{SCANNED, 3},   {BEGINS, 3},   {IS_THERE, 2},
                 {HAS_MOVED, 2}, {IS_SAVED, 0}, {MOVED_AND_SAVED, 0}};
    for (const auto &[when, left] : CASES) {
        const std::string run = "-abcde" + std::to_string(when), window = folder / ("quick-scan-1" + run),
                          taken_over = folder / ("quick-scan-2" + run), there = folder / ("there" + run);
        std::filesystem::create_directory(window);
        std::filesystem::create_directory(there);
        session.image_path = there;
        const std::string prefix = pad_record_begin(window, {window, there});
        pad_list pages = scan(3, 2);
        for (int i = 0; i < 3; ++i) {
            pad_list_entry &page = pages[static_cast<size_t>(i)];
            const std::string captured = there + "/" + prefix + std::to_string(i);
            std::filesystem::rename(page.image, captured);
            page.image = captured;
            page.side = i;
            pad_record_add(page, window, i);
        }
        // Has the prefix but no record, so reading must leave it out and delete it.
        std::ofstream(there + "/" + prefix + "3") << "half a page"; // is arriving
        std::vector<pad_save_file> files = pad_save_plan(pages, session, false);
        if (when == IS_SAVED || when == MOVED_AND_SAVED)
            pad_save(files, when == MOVED_AND_SAVED);
        else if (when != SCANNED)
            pad_record_save(files[0].record, files[0].to);
        if (when == IS_THERE)
            std::filesystem::copy(files[0].from, files[0].to);
        else if (when == HAS_MOVED)
            std::filesystem::rename(files[0].from, files[0].to);

        std::filesystem::rename(window, taken_over);
        std::vector<std::string> found;
        for (const pad_list_entry &page : pad_record_read(taken_over)) {
            // Pages are missing from the front only: with 2 left, the first one found is 3 - 2 +
            // 0, page 1.
            const size_t number = 3 - left + found.size();
            found.push_back(read_text(page.file()));
            EXPECT_EQ(found.back(), image(static_cast<int>(number)));
            EXPECT_EQ(page.view, pages[number].view);
            EXPECT_EQ(page.side, pages[number].side);
        }
        EXPECT_EQ(found.size(), left) << when;
        EXPECT_FALSE(std::filesystem::exists(there + "/" + prefix + "3"));
    }
}

TEST_F(pad, a_page_waits_for_its_disk_but_half_a_page_is_none)
{
    const std::string window = folder / "quick-scan-host-1.1-abcdef";
    std::filesystem::create_directory(window);
    pad_list pages = scan(2);
    for (pad_list_entry &page : pages)
        pad_record_add(page, window, static_cast<int>(&page - pages.data()));
    // Leaves 5 of 12 bytes, not even the whole header, so this page is dropped, while one whose
    // file is missing stays in the list.
    std::filesystem::resize_file(pages[0].image, 5); // a power failure
    std::filesystem::rename(pages[1].image, folder / "away");
    const pad_list found = pad_record_read(window);
    ASSERT_EQ(found.size(), 1);
    EXPECT_EQ(found[0].image, pages[1].image);
}

TEST_F(pad, what_nobody_wants_goes_also_where_earlier_scans_have_put_it)
{
    const std::string window = folder / "quick-scan-host-1.1-abcdef", there = folder / "there";
    for (const std::string &each : {window, there})
        std::filesystem::create_directory(each);
    const std::string file = there + "/" + pad_record_begin(window, {window, there}) + "0";
    std::ofstream(file) << image(0);
    // This call must add to the directories recorded before, not replace them, or tidying would
    // pass over the file.
    pad_record_begin(window, {window, window}); // the session has another directory now
    pad_record_tidy(window, {});
    EXPECT_FALSE(std::filesystem::exists(file));
}

TEST_F(pad, a_new_session_has_all_its_settings_in_the_file)
{
    ASSERT_TRUE(pad_session_read(folder / "session"));
    const auto file = kvn_cfg_read(pad_session_file(folder / "session").c_str());
    ASSERT_TRUE(file);
    // The fallback comes back where the file lacks the id, so a different value shows that the
    // entry was written.
    for (const char *id :
         {"pad.image_path", "pad.image_viewer", "ImageNames.image_01.name", "ImageNames.image_04.name"})
        EXPECT_NE(kvn_cfg_id_get_str(file->root, id, "missing"), "missing") << id;
    for (const char *id :
         {"pad.capture_to_image_path", "pad.display_direction", "pad.auto_save", "pad.edip_remote_port"})
        EXPECT_NE(kvn_cfg_id_get_int(file->root, id, -7), -7) << id;
}
