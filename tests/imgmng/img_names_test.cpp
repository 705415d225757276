/*
 * Tests img_names, which runs a job's `num-script` to work out index values for pages and to make
 * names from them. The usual path is to open a store in a temporary folder, write a script, load
 * it, commit pages through img_transaction, have the list count its positions and compare the
 * names. Counting with file_list_calc_nth has the values worked out and written below job/cmd. Two
 * tests fork, as disk_steps counts until its process ends; they judge the child by its exit
 * status, and one also by the disk images that it leaves.
 */
#include "imgmng/img_names.h"

#include "config/kvn_cfg_job_dir.h"
#include "disk_steps.h"
#include "imgmng/img_edit.h"
#include "imgmng/img_page.h"
#include "imgmng/img_transaction.h"
#include "job_folder.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <thread>

namespace
{

// image_pos starts at 0, so the second page gives deed-0002.
constexpr char SCRIPT[] = R"(
init { int letter = 0; int user_name_copy = 3; int max_images = 20; }
function __func_user_page_indexe__ { letter = letter + 1; }
function __func_generate_display_names__
{
  sprintf(image_name, "%s-%04d", "deed", image_pos + 1);
  __append_display_list__(image_name);
}
)";

} // namespace

TEST(img_names, names_pages_and_tells_what_is_wrong)
{
    const temp_folder folder;
    const auto store = img_store_open(folder / "job").store;
    ASSERT_TRUE(store);
    const std::string path = store->job_files + "/num-script";
    img_names names;
    EXPECT_NE(names.load(store, "17"), "") << "there is none yet";
    std::ofstream(path) << SCRIPT;
    ASSERT_EQ(names.load(store, "17"), "") << read_text(folder / "job/log/name.log");
    EXPECT_TRUE(names.has_page_index());
    EXPECT_EQ(names.max_images(), 20);
    EXPECT_EQ(names.user_name_copy(), 3);

    for (int i = 0; i < 2; ++i) {
        const auto page = img_transaction::begin(store, PUT_APPEND);
        page->new_image(IMG_TYPE_JPEG);
        ASSERT_EQ(page->commit(), 0);
    }
    EXPECT_EQ(names.name(2, store->entry(2), nullptr).name, "deed-0002");
    EXPECT_EQ(file_list_nth(*store->list, 2), 2);
    const std::string values = folder / "job/cmd/0000/0002", link = folder / "link";
    ASSERT_TRUE(std::filesystem::exists(values)) << "its index values";
    // The link holds on to the present file. If the values were written again by putting a new
    // file in place, the path would lead to another inode and `equivalent` would be false.
    std::filesystem::create_hard_link(values, link);
    EXPECT_EQ(file_list_calc_nth(*store->list), 2);
    EXPECT_TRUE(std::filesystem::equivalent(values, link)) << "written again, but nothing has changed";

    // With a script that does not load, the name falls back to 0000/0002, although the good one
    // was loaded before.
    std::ofstream(path) << "function {";
    EXPECT_NE(names.load(store, "17"), "");
    EXPECT_NE(read_text(folder / "job/log/name.log"), "");
    EXPECT_EQ(names.name(2, store->entry(2), nullptr).name, "0000/0002") << "the job goes on without";
}

// It may be a stranger's, whose script does anything.
TEST(img_names, a_job_that_is_looked_at_runs_no_program_and_deletes_nothing)
{
    const temp_folder folder;
    const auto store = img_store_open(folder / "job").store;
    ASSERT_TRUE(store);
    const std::string kept = folder.file("kept", "text");
    // Three acts that would leave a trace: one makes a file, one deletes `kept` and one writes to
    // it. If `kept` still has its text, neither of the last two has taken place.
    const std::string acts = "{ execute(0, \"\", \"touch " + folder / "made" + "\", \"\"); unlink(\"" + kept +
                             "\"); printf_file(\"" + kept + "\", \"\"); }\n";
    std::string script = "init { string text; }\n";
    for (const char *function : {"init_script", "__format_init__", "__func_user_page_indexe__",
                                 "__func_generate_display_names__", "__func_image_name__"})
        script += std::string("function ") + function + " " + acts;
    std::ofstream(store->job_files + "/num-script") << script;
    {
        // Ends with the block, so that whatever its destructor does is over before the files are
        // checked.
        img_names names;
        ASSERT_EQ(names.load(store, "17"), "") << read_text(folder / "job/log/name.log");
        const auto page = img_transaction::begin(store, PUT_APPEND);
        page->new_image(IMG_TYPE_JPEG);
        ASSERT_EQ(page->commit(), 0);
        names.name(1, store->entry(1), nullptr);
    }
    EXPECT_EQ(read_text(kept), "text");
    EXPECT_FALSE(std::filesystem::exists(folder / "made"));
}

TEST(img_names, name_each_page_with_its_own_index_values)
{
    const temp_folder folder;
    const auto store = img_store_open(folder / "job").store;
    ASSERT_TRUE(store);
    // An evolving value goes on from page to page, a local one starts at its default on each:
    // folio runs 1, 2, 3, while seal is red on page 2 alone.
    std::ofstream(store->job_files + "/num-script") << R"(
init { evolving int folio = 0; local string seal = "none"; }
function __func_user_page_indexe__ { folio = folio + 1; if (folio == 2) { seal = "red"; } }
function __func_generate_display_names__
{
  sprintf(image_name, "f.%d %s", folio, seal);
  __append_display_list__(image_name);
}
)";
    img_names names;
    ASSERT_EQ(names.load(store, "17"), "");
    for (int i = 0; i < 3; ++i) {
        const auto page = img_transaction::begin(store, PUT_APPEND);
        page->new_image(IMG_TYPE_JPEG);
        ASSERT_EQ(page->commit(), 0);
    }
    // All three pages are counted before a name is asked for, so f.1 has to come from the values
    // of page 1, not from where the script stopped.
    ASSERT_EQ(file_list_calc_nth(*store->list), 3);
    EXPECT_EQ(names.name(1, store->entry(1), nullptr).name, "f.1 none");
    EXPECT_EQ(names.name(2, store->entry(2), nullptr).name, "f.2 red");
    EXPECT_EQ(names.name(3, store->entry(3), nullptr).name, "f.3 none")
        << "a local value is that of one page";
    // Counting again must not go on from folio 3, which would give f.4 for the first page.
    ASSERT_EQ(file_list_calc_nth(*store->list), 3);
    EXPECT_EQ(names.name(1, store->entry(1), nullptr).name, "f.1 none") << "the first page starts anew";
}

// Up to half a minute later a power failure would leave the others without it.
TEST(img_names, what_pages_have_taken_over_is_on_the_disk_before_the_first_one_goes)
{
    const std::pair<const char *, int (*)(const std::shared_ptr<img_store> &)> changes[] = {
        {"deleted", [](const auto &store) { return img_mng_del(store, 1); }},
        {"moved", [](const auto &store) { return img_mng_move(store, {1}, 3, false); }},
    };
    for (const auto &[name, change] : changes) {
        SCOPED_TRACE(name);
        const temp_folder folder;
        const auto store = img_store_open(folder / "job").store;
        std::ofstream(store->job_files + "/num-script") << R"(
init { persistent string town; }
function __func_user_page_indexe__ { }
)";
        const pid_t program = fork();
        if (program == 0) {
            int steps = 0;
            // With FAULT_NONE no step fails, but renaming the page list into place while a file of
            // the job is unsynced ends the child with DISK_UNSYNCED.
            disk_steps_begin(folder / "job", FAULT_NONE, 0, steps);
            {
                img_names names; // its end waits for what it syncs behind a scan
                names.load(store, "17");
                for (int i = 0; i < 3; ++i) {
                    const auto page = img_transaction::begin(store, PUT_APPEND);
                    page->new_image(IMG_TYPE_JPEG);
                    page->commit();
                }
                file_list_calc_nth(*store->list);
            }
            // Page 2 gets the same text once more, but unsynced. `change` has to sync it before it
            // commits the list.
            const std::string values = folder / "job/cmd/0000/0002", text = read_text(values);
            const replace_unsynced colleague; // whose program has not synced them yet
            // _exit runs no destructors, so the child leaves the folder to its parent.
            _exit(!text.empty() && replace_file(values.c_str(), text) == REPLACE_OK && change(store) == 0 ? 0
                                                                                                          : 1);
        }
        int status = 0;
        waitpid(program, &status, 0);
        // 1 would be a call that failed, 78 a page list that was written too early.
        EXPECT_EQ(WEXITSTATUS(status), 0);
    }
}

// At whatever moment: each page has the value that was shown before, or the one that was on its way.
TEST(img_names, index_values_stay_as_they_were_shown_when_the_power_goes)
{
    using job = std::shared_ptr<img_store>;
    const auto nth = [](const job &store, int position) { return file_list_nth(*store->list, position); };
    const auto scan = [](const job &store, img_names &) {
        const auto page = img_transaction::begin(store, PUT_APPEND);
        return page && page->new_image(IMG_TYPE_JPEG) == 0 && page->commit() == 0;
    };
    const auto type = [&nth](int position, const char *town) {
        return [=](const job &store, img_names &names) {
            const int slot = nth(store, position);
            if (img_page_set_results(*store, slot, {{"town", town}}) != 0)
                return false;
            names.work_out(slot, position);
            file_list_set_nth_by_pos(*store->list, position);
            return true;
        };
    };
    // A new page takes over the town of the one before it, and a typed town goes on to the pages
    // behind, up to one with a typed town of its own: Trier on page 1 reaches page 2 but stops at
    // Kiel on page 3. Moving and deleting change no value. With page 3 moved to the front, the
    // last page keeps Kiel though it now stands behind a Trier; when the page with the typed Trier
    // is deleted, the one that took it over keeps it.
    const struct {
        std::function<bool(const job &, img_names &)> act;
        const char *shown;
    } day[] = {
        {scan, "-"},
        {type(1, "Bremen"), "Bremen"},
        {scan, "Bremen Bremen"},
        {scan, "Bremen Bremen Bremen"},
        {type(3, "Kiel"), "Bremen Bremen Kiel"},
        {scan, "Bremen Bremen Kiel Kiel"},
        {type(1, "Trier"), "Trier Trier Kiel Kiel"},
        {[&](const job &store, img_names &) {
             return img_mng_move(store, {nth(store, 3)}, nth(store, 1), true) == 0;
         },
         "Kiel Trier Trier Kiel"},
        {[&](const job &store, img_names &) { return img_mng_del(store, nth(store, 2)) == 0; },
         "Kiel Trier Kiel"},
        {[&](const job &store, img_names &) { return img_mng_del(store, nth(store, 1)) == 0; }, "Trier Kiel"},
    };
    const auto shown = [&nth](const job &store, img_names &names) {
        std::string all;
        file_list_calc_nth(*store->list);
        for (int i = 1; i <= file_list_used(*store->list); ++i)
            all += (i > 1 ? " " : "") + names.name(i, store->entry(nth(store, i)), nullptr).name;
        return all;
    };

    const temp_folder folder;
    std::filesystem::create_directories(folder / "job/job/default");
    kvn_cfg_set_active_template((folder / "job").c_str(), "default");
    // Written before steps are counted, so that disk_steps_begin takes the script as synced and
    // the images have it too.
    std::ofstream(img_store_open(folder / "job").store->job_files + "/num-script") << R"(
init { persistent string town = "-"; }
function __func_user_page_indexe__ { }
function __func_generate_display_names__
{
  sprintf(image_name, "%s", town);
  __append_display_list__(image_name);
}
)";
    const pid_t program = fork();
    if (program == 0) {
        int steps = 0;
        disk_steps_begin(folder / "job", FAULT_POWER, 0, steps);
        const job store = img_store_open(folder / "job").store;
        for (const auto &change : day) {
            img_names names; // its end waits for what is synced behind a scan
            names.load(store, "17");
            if (!change.act(store, names))
                _exit(1);
            const std::string now = shown(store, names);
            // Written before `names` ends: steps that its destructor makes fall into the range of
            // the next change, where this text is still allowed as the one before. The file lies
            // beside the job, so writing it adds no steps.
            std::ofstream(folder / "shown", std::ios::app) << steps << ' ' << now << '\n';
        }
        _exit(0);
    }
    int status = 0, step = 1;
    waitpid(program, &status, 0);
    ASSERT_EQ(status, 0);
    std::ifstream lines(folder / "shown");
    std::string before, now;
    for (const auto &change : day) {
        int last = 0;
        ASSERT_TRUE(std::getline(lines >> last >> std::ws, now));
        ASSERT_EQ(now, change.shown);
        // Each change must take at least two steps: if the last one ended at 5, `step` is 6 now
        // and `last` has to be 7 or more.
        EXPECT_GT(last, step);
        // Image n is the disk before step n, so a change that is complete after its last step is
        // first seen whole in the range of the next one. For the first change `before` is empty,
        // as the job has no page yet.
        for (; step <= last; ++step) {
            const job store = img_store_open(disk_after_power(folder / "job", step)).store;
            ASSERT_TRUE(store);
            img_names names;
            names.load(store, "17");
            EXPECT_THAT(shown(store, names), testing::AnyOf(before, now)) << "step " << step;
        }
        before = now;
    }
}

// Only pages that go on from a change are worked out again, also those that say where they stand.
TEST(img_names, index_values_go_on_behind_a_page_that_came_or_went)
{
    for (const bool counts_pages : {false, true}) {
        SCOPED_TRACE(counts_pages);
        const temp_folder folder;
        const auto store = img_store_open(folder / "job").store;
        ASSERT_TRUE(store);
        // sheet climbs to 3 and stays there, so from some page on an insertion makes no difference
        // unless pos does. image_pos is read in a function that the page function calls, not in
        // the page function itself.
        std::ofstream(store->job_files + "/num-script") << R"(
init { evolving int sheet = 0; persistent int pos = 0; }
function where { pos = )" << (counts_pages ? "image_pos" : "0")
                                                        << R"(; }
function __func_user_page_indexe__ { if (sheet < 3) { sheet = sheet + 1; } where(); }
function __func_generate_display_names__
{
  sprintf(image_name, "%d.%d", sheet, pos);
  __append_display_list__(image_name);
}
)";
        img_names names;
        ASSERT_EQ(names.load(store, "17"), "") << read_text(folder / "job/log/name.log");
        // EXPECT and not ASSERT, which returns without a value and so cannot stand in a function
        // that gives one back.
        const auto add = [&](int behind) {
            const auto page = img_transaction::begin(store, PUT_INSERT, behind);
            page->new_image(IMG_TYPE_JPEG);
            EXPECT_EQ(page->commit(), 0);
            return page->slot();
        };
        const auto shown = [&] {
            std::string all;
            const int last = file_list_used(*store->list);
            file_list_nth(*store->list, last);
            for (int i = 1; i <= last; ++i)
                all += names.name(i, store->entry(file_list_nth(*store->list, i)), nullptr).name + " ";
            return all;
        };
        for (int i = 0; i < 5; ++i)
            add(i);
        EXPECT_EQ(shown(), counts_pages ? "1.0 2.1 3.2 3.3 3.4 " : "1.0 2.0 3.0 3.0 3.0 ");
        // The new page becomes the second. The former second goes from sheet 2 to 3; the former
        // third, now fourth, stays at 3, so behind it only pos can still change.
        const int first = file_list_first(*store->list), second = add(first);
        EXPECT_EQ(shown(), counts_pages ? "1.0 2.1 3.2 3.3 3.4 3.5 " : "1.0 2.0 3.0 3.0 3.0 3.0 ");
        std::ofstream(folder / "job/cmd/0000/0003"); // as a power failure may leave it
        ASSERT_EQ(file_list_del(*store->list, second), 0);
        ASSERT_EQ(file_list_del(*store->list, first), 0);
        // Position 3 is set although both deleted pages stood in front of it. The page that was
        // third, with 3.2 where pages are counted, must now be worked out anew as 1.0.
        file_list_set_nth_by_pos(*store->list, 3);
        EXPECT_EQ(shown(), counts_pages ? "1.0 2.1 3.2 3.3 " : "1.0 2.0 3.0 3.0 ");
    }
}

TEST(img_names, names_the_document_where_pages_have_no_files_of_their_own)
{
    const temp_folder folder;
    const auto store = img_store_open(folder / "job").store;
    ASSERT_TRUE(store);
    // The function for page names appends none, so the name asked for is that of the document,
    // which __format_init__ has changed from unnamed to deeds.pdf.
    std::ofstream(store->job_files + "/num-script") << R"(
init { string document = "unnamed"; }
function __format_init__ { sprintf(document, "%s.pdf", "deeds"); }
function __func_generate_multi_page_names__ { __append_mpage_display_list__(document); }
function __func_generate_display_names__ { }
)";
    img_names names;
    ASSERT_EQ(names.load(store, "17"), "") << read_text(folder / "job/log/name.log");
    const auto page = img_transaction::begin(store, PUT_APPEND);
    page->new_image(IMG_TYPE_JPEG);
    ASSERT_EQ(page->commit(), 0);
    EXPECT_EQ(names.name(1, store->entry(1), nullptr).name, "deeds.pdf");
}

TEST(img_names, a_job_can_be_closed_while_its_list_is_searched)
{
    const temp_folder folder;
    const auto store = img_store_open(folder / "job").store;
    ASSERT_TRUE(store);
    // Each page takes long: the job is closed before the last one, however busy the machine is.
    std::string script = "init { int n = 0; }\nfunction step0 { n = n + 1; }\n";
    // step1 calls step0 ten times, step2 calls step1 ten times, and so on: step6 raises n a
    // million times for each page.
    for (int step = 1; step <= 6; ++step) {
        script += "function step" + std::to_string(step) + " {";
        for (int i = 0; i < 10; ++i)
            script += " step" + std::to_string(step - 1) + "();";
        script += " }\n";
    }
    script += "function __func_user_page_indexe__ { step6(); }\n";
    std::ofstream(store->job_files + "/num-script") << script;
    // No img_names exists yet, so adding the pages does not run the slow script.
    for (int i = 0; i < 100; ++i) {
        const auto page = img_transaction::begin(store, PUT_APPEND);
        page->new_image(IMG_TYPE_JPEG);
        ASSERT_EQ(page->commit(), 0);
    }
    // Raw memory lets the test end the object by hand and overwrite its bytes. A plain local would
    // be destroyed a second time at the end of the test.
    alignas(img_names) std::byte memory[sizeof(img_names)];
    auto *names = new (memory) img_names;
    ASSERT_EQ(names->load(store, "17"), "");
    // With the folder gone, a new 0001 tells that the search is under way.
    std::filesystem::remove_all(folder / "job/cmd/0000");
    std::thread search([&] { EXPECT_EQ(file_list_calc_nth(*store->list), 100); });
    while (!std::filesystem::exists(folder / "job/cmd/0000/0001"))
        std::this_thread::yield();
    // Runs while the other thread is still searching. Once it returns, that thread must not use
    // the object any more, or it would read bytes of 0xff.
    names->~img_names();
    std::ranges::fill(memory, std::byte{0xff}); // somebody else has it now
    // The search still has to count all 100 pages; only their values are no longer worked out, so
    // the last page gets no file.
    search.join();
    EXPECT_FALSE(std::filesystem::exists(folder / "job/cmd/0000/0100")) << "it went on without the job";
}
