/*
 * Tests how a job and its pages are kept on disk: the job file, the counter of the last page, and
 * the numbering, replacement and removal of pages. The fixture makes a temporary home; job() fills
 * a classic_job for it, and add() takes a page through job_next_page and job_put_page. The index
 * in scan_file_nr and in the counter file begins at 0 while page names begin at 1 here, so
 * books00003 leaves 00002 in books.last.
 */
#include "classic_job.h"

#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

class classic_job_test : public testing::Test
{
protected:
    classic_job_test()
    {
        for (const char *each : {"jobs", "images"})
            std::filesystem::create_directory(folder / each);
    }

    // Writes no job file and reads no counter: a test that needs them calls cfg_write_job or
    // cfg_read_last itself. The home and the name must be filled in before misc_gen_default_dirs,
    // which derives scan_dir from them.
    classic_job job(const char *name) const
    {
        classic_job job = {.home = folder.path(), .job = name, .valid = true};
        misc_gen_default_dirs(job);
        job.start_file_nr = 1;
        std::filesystem::create_directories(job.scan_dir + "/previews");
        return job;
    }
    // A new page, as a scan brings it; its name.
    std::string add(classic_job &job, const char *extension = "jpg") const
    {
        auto page = job_next_page(job);
        // When the numbers have run out, the empty name tells the test so.
        if (!page)
            return "";
        // Both sources are written anew for each page, so it does not matter whether the last call
        // has left them in place.
        const std::string image = folder.file("image", "new"), preview = folder.file("preview", "new");
        return job_put_page(job, *page, false, image, extension, preview) == 0 ? page->name : "";
    }
    std::vector<std::string> files(const std::string &directory) const
    {
        std::vector<std::string> names;
        for (auto &entry : std::filesystem::directory_iterator(directory))
            names.push_back(entry.path().filename());
        // A directory_iterator promises no order, and ElementsAre compares in order.
        std::ranges::sort(names);
        return names;
    }

    temp_folder folder;
};

} // namespace

TEST_F(classic_job_test, a_job_file_reads_back_as_older_releases_wrote_it)
{
    classic_job books = job("books");
    books.addresse = "192.0.2.10";
    books.settings = "dpi:300+text:two\nlines";
    books.batch_wait_time = 5;
    ASSERT_EQ(cfg_write_job(books), 0);
    // The whole text counts, down to traceDir, which stands there twice, and to the empty proxy,
    // which keeps its key. The line break in settings has become a space, since a value must end
    // with its line.
    EXPECT_EQ(read_text(folder / "jobs/books.kvn-job"), "version=6.02.43\n"
                                                        "scanDir=" +
                                                            folder.path() +
                                                            "/images/books\n"
                                                            "traceDir=" +
                                                            folder.path() +
                                                            "/trace\n"
                                                            "image=books\n"
                                                            "addresse=192.0.2.10\n"
                                                            "proxy=\n"
                                                            "settings=dpi:300+text:two lines\n"
                                                            "startFileNr=1\n"
                                                            "displayPreview=1\n"
                                                            "stretchFast=0\n"
                                                            "batchWaitTime=5\n"
                                                            "traceDir=" +
                                                            folder.path() +
                                                            "/trace\n"
                                                            "previewScale=0\n"
                                                            "fileNumLen=5\n"
                                                            "displayParameterBox=0\n"
                                                            "\n");
    // The proxy is filled beforehand to show that the empty one in the file does not overwrite it.
    classic_job again = {.home = folder.path(), .job = "books", .proxy = "kept"};
    ASSERT_EQ(cfg_read_job(again), 0);
    EXPECT_EQ(again.settings, "dpi:300+text:two lines");
    EXPECT_EQ(again.proxy, "kept") << "an empty value says nothing";
    EXPECT_EQ(again.batch_wait_time, 5);
    EXPECT_EQ(cfg_get_last_job(folder.path()), "books");
}

TEST_F(classic_job_test, jobs_go_on_that_an_older_release_has_left)
{
    // The key in capitals and the CRLF ends must be understood. 99 is out of range, so the length
    // stays at 5, and the lines that make no sense must not stop the reading.
    folder.file("jobs/maps.job",
                "SCANDIR=/maps\r\nfileNumLen=99\r\nbatchWaitTime=x\r\nno line\r\nunknown=1\r\n");
    // This job exists in both forms and must still be listed once.
    folder.file("jobs/books.kvn-job", "");
    folder.file("jobs/books.job", "");
    EXPECT_THAT(cfg_get_jobs(folder.path()), ElementsAre("books", "maps"));

    classic_job maps = job("maps");
    ASSERT_EQ(cfg_read_job(maps), 0);
    EXPECT_EQ(maps.scan_dir, "/maps");
    EXPECT_EQ(maps.file_num_len, 5);
    // Writing maps puts the new form in the place of maps.job. books.job stays, because that job
    // is not written here.
    ASSERT_EQ(cfg_write_job(maps), 0);
    EXPECT_THAT(files(folder / "jobs"),
                ElementsAre("books.job", "books.kvn-job", "job.last", "maps.kvn-job"));
}

// Each of these once began at 1 again, over the pages that lay there.
TEST_F(classic_job_test, new_pages_never_take_the_place_of_old_ones)
{
    classic_job books = job("books");
    for (const char *name : {"books00001", "books00002", "books00003"})
        EXPECT_EQ(add(books), name);
    EXPECT_EQ(read_text(folder / "jobs/books.last"), "00002");

    // These counters say nothing or less than the folder does. The three pages lying there must
    // win, which gives index 2 again.
    for (const char *counter : {"", "none", "00000"}) {
        folder.file("jobs/books.last", counter);
        cfg_read_last(books);
        EXPECT_EQ(books.scan_file_nr, 2) << counter;
    }
    cfg_write_job(books);
    // The pages outlive their job, so a new job of the same name has to go on at 4.
    EXPECT_EQ(cfg_del_job(books), 0);
    classic_job again = job("books");
    cfg_read_last(again);
    EXPECT_EQ(add(again), "books00004");

    // One counter for both
    classic_job one = job("a.b"), other = job("a.c");
    // The page for a.c comes last and writes the shared counter after a.b has. With a.b00001 and
    // a.b00002 on disk, a.b must go on at 3 whatever the counter says.
    add(one), add(one), add(other);
    cfg_read_last(one);
    EXPECT_EQ(add(one), "a.b00003");

    // Its counter would be the file that names the last job
    classic_job last = job("job");
    cfg_write_job(last);
    add(last);
    EXPECT_EQ(read_text(folder / "jobs/job.last"), "job\n");
    cfg_read_last(last);
    // With no counter of its own to read, the number has to come from the folder, where job00001
    // lies.
    EXPECT_EQ(add(last), "job00002");

    // Two jobs in one folder have their previews in one, too
    other.scan_dir = one.scan_dir;
    // Preview names hold a number but no job name. Three previews of a.b lie there, so a.c must
    // take 4, though it has no page of its own in this folder.
    EXPECT_EQ(add(other), "a.c00004");

    // Put there by somebody else while the job is open
    folder.file("images/books/books00005.tif", "old");
    // The last page was 4, and 5 is taken by a file of another format. A number belongs to one
    // page whatever the extension is, so 6 is next.
    EXPECT_EQ(add(again), "books00006");
    // The page is given books00007 here, and the name is taken before the page is put.
    // job_put_page must then move on to 8 and change the name in page, so that the caller learns
    // of it.
    auto page = job_next_page(again);
    folder.file("images/books/books00007.jpg", "old");
    ASSERT_EQ(job_put_page(again, *page, false, folder.file("image", "new"), "jpg", ""), 0);
    EXPECT_EQ(page->name, "books00008");
    EXPECT_EQ(read_text(folder / "images/books/books00007.jpg"), "old");
}

TEST_F(classic_job_test, other_files_do_not_count_as_pages)
{
    classic_job a = job("a");
    // One name has a digit too many and one a digit too few, one has no extension, one has a
    // letter behind the number and one belongs to another job. a99999.jpg holds the highest number
    // of five digits and must not count either, or no number would be left. The result -1 means
    // that there is no page.
    for (const char *name : {"a100001.jpg", "a00007", "a00009x.jpg", "b00009.jpg", "a99999.jpg", "a0008.jpg"})
        folder.file(std::string("images/a/") + name, "");
    cfg_read_last(a);
    EXPECT_EQ(a.scan_file_nr, -1);
}

TEST_F(classic_job_test, a_rescan_replaces_the_page_whatever_its_format_was)
{
    classic_job books = job("books");
    // A tif and then a jpg: the rescan of the first as jpg has to remove books00001.tif, or the
    // page would lie there in two formats.
    add(books, "tif"), add(books);
    scan_files page = job_page(books, 0);
    ASSERT_EQ(job_put_page(books, page, true, folder.file("image", "again"), "jpg",
                           folder.file("preview", "again")),
              0);
    EXPECT_THAT(files(books.scan_dir), ElementsAre("books00001.jpg", "books00002.jpg", "previews"));
    EXPECT_EQ(read_text(job_page_image(page)), "again");
    EXPECT_EQ(read_text(page.preview), "again");
    EXPECT_EQ(books.scan_file_nr, 1);
}

TEST_F(classic_job_test, only_the_last_number_is_free_again_after_a_page_was_deleted)
{
    classic_job books = job("books");
    add(books), add(books), add(books);
    // Removing index 0 leaves a gap that is not filled. Index 2 is the last page, so its number is
    // given out again.
    EXPECT_TRUE(job_delete_page(books, job_page(books, 0)));
    EXPECT_TRUE(job_delete_page(books, job_page(books, 2)));
    EXPECT_THAT(files(books.scan_dir), ElementsAre("books00002.jpg", "previews"));
    EXPECT_EQ(add(books), "books00003");
}

TEST_F(classic_job_test, short_numbers_end_before_they_grow_longer)
{
    classic_job books = job("books");
    books.file_num_len = 2;
    // Index 97 is page 98, so books99 is the last name that fits two digits. The call after it
    // fails and leaves the index at 98.
    folder.file("jobs/books.last", "00097");
    cfg_read_last(books);
    EXPECT_EQ(add(books), "books99");
    EXPECT_EQ(add(books), "");
    EXPECT_EQ(books.scan_file_nr, 98);
}

TEST_F(classic_job_test, names_that_lead_elsewhere_are_refused)
{
    // The counter's name leaves out what follows the point, as with a.b and a.c, so both job and
    // job.x would write to job.last. A line break would split a line of the job file.
    for (const char *name : {"..", ".", "a/b", "a\\b", "job", "job.x", "a\nb"})
        EXPECT_NE(job_name_fault(name), nullptr) << name;
    for (const char *name : {"books", "a.b", "1 2-3#", "jobs"})
        EXPECT_EQ(job_name_fault(name), nullptr) << name;
}

TEST_F(classic_job_test, the_last_job_is_found_whatever_points_its_name_holds)
{
    classic_job one = job("a.b");
    ASSERT_EQ(cfg_write_job(one), 0);
    // The ending is cut off, but not the rest of a name with a point in it. An empty line gives a
    // name, too, and a job without a file is still named.
    const struct {
        const char *text, *name;
    } cases[] = {{"a.b\n", "a.b"}, {"a.b.kvn-job\r\n", "a.b"}, {"\n", "unnamed"}, {"gone.kvn-job", "gone"}};
    for (const auto &[text, name] : cases) {
        folder.file("jobs/job.last", text);
        EXPECT_EQ(cfg_get_last_job(folder.path()), name);
    }
}

TEST_F(classic_job_test, pages_are_found_in_a_home_that_has_got_another_name)
{
    classic_job books = job("books");
    add(books);
    cfg_write_job(books);
    const temp_folder other;
    const std::string now = other / "anna";
    std::filesystem::rename(folder.path(), now);
    // The file still holds scanDir and traceDir below the old home. Reading it must give the
    // folders below the new one.
    classic_job again = {.home = now, .job = "books"};
    EXPECT_EQ(cfg_read_job(again), 0);
    EXPECT_EQ(again.scan_dir, now + "/images/books");
    EXPECT_EQ(again.trace_dir, now + "/trace");
    EXPECT_FALSE(job_page_image(job_page(again, 0)).empty());
}
