/*
 * Checks that a change to a job leaves either the old pages or the new ones, whichever step on the
 * disk goes wrong. For each row of ACTIONS a forked program does the change on a copy of a
 * prepared job: once without a fault, to count its steps and learn the result, and then once for
 * each step and each kind of fault. After each run the test opens the job as the next program
 * would and compares what it finds with the pages before and after. The exit code of the child
 * decides which of the two is right.
 */
#include "disk_steps.h"
#include "imgmng/img_edit.h"
#include "imgmng/img_import.h"
#include "imgmng/virtual_rescan.h"
#include "job_folder.h"

#include <gmock/gmock.h>

#include <sys/mman.h>
#include <sys/wait.h>

// Whatever ends a program, or fills the disk, at whatever moment: the next one finds each page with all its
// old files or all its new ones.

namespace
{

using job = std::shared_ptr<img_store>;

// Thousands of jobs are copied, and nothing here depends on a real disk.
const int IN_MEMORY = std::filesystem::exists("/dev/shm") && setenv("TMPDIR", "/dev/shm", 1);

// The actions are plain function pointers without captures, so they reach the folder of the
// running test through this. The fixture sets it before its first put(), and a forked child
// inherits it.
const temp_folder *files = nullptr;

// Every kind of file that a producer may give to a page; one without a text is a place holder. Each comes
// under the name of the last.
bool put(img_transaction &page, const std::string &text)
{
    if (page.new_image(IMG_TYPE_JPEG, SCANNED_IMAGE_PRESENT) != 0)
        return false;
    if (text.empty())
        return page.put_data({.typ = PUT_PLACEHOLDER}) == 0;
    // The same name is written again for each kind, so put_data must have taken the bytes before
    // the next turn. The number behind the text makes the files of one page differ by kind.
    for (const int typ : {PUT_INFO, PUT_PREVIEW, PUT_IMAGE, PUT_CMD, PUT_MESSAGE, PUT_VIRTUAL_RESCAN_FILE})
        if (page.put_data({.typ = typ,
                           .file = files->file("new", typ == PUT_INFO || typ == PUT_VIRTUAL_RESCAN_FILE
                                                          ? "version=2\nstring a \"" + text + "\"\n"
                                                          : text + std::to_string(typ))}) != 0)
            return false;
    return true;
}

// Position 0 stands for no page. If one text fails, the commit is not reached and the transaction
// ends without effect.
bool put_all(const job &store, int mode, int position, const std::vector<std::string> &texts)
{
    const auto pages =
        img_transaction::begin(store, mode, position ? file_list_nth(*store->list, position) : 0);
    return pages && std::ranges::all_of(texts, [&](const std::string &text) { return put(*pages, text); }) &&
           pages->commit() == 0;
}

int nth(const job &store, int position) { return file_list_nth(*store->list, position); }

struct action {
    const char *name;
    bool (*act)(const job &store);
};
// Without it a failed test would print the row as raw bytes.
void PrintTo(const action &row, std::ostream *out) { *out << row.name; }
constexpr action ACTIONS[] = {
    {"append", [](const job &store) { return put_all(store, PUT_APPEND, 0, {"x"}); }},
    {"insert_several",
     [](const job &store) {
         // Three pages behind the first one, the middle one a place holder.
         return put_all(store, PUT_INSERT, 1, {"x", "", "y"});
     }},
    {"replace", [](const job &store) { return put_all(store, PUT_REPLACE, 2, {"x"}); }},
    {"replace_to_behind_the_end",
     [](const job &store) {
         // Positions 3 and 4 are replaced, and the third new page has none left to replace, so it
         // goes behind them.
         return put_all(store, PUT_REPLACE, 3, {"", "x", "y"});
     }},
    {"rescan", [](const job &store) { return put_all(store, PUT_VIRTUAL_RESCAN, 2, {"x"}); }},
    {"rescan_into_several",
     [](const job &store) {
         return put_all(store, PUT_VIRTUAL_RESCAN, 1, {"x", "y"});
     }},
    {"duplicate", [](const job &store) { return img_duplicate(store, nth(store, 2)) > 0; }},
    {"delete", [](const job &store) { return img_mng_del(store, nth(store, 2)) == 0; }},
    {"delete_a_place_holder", [](const job &store) { return img_mng_del(store, nth(store, 4)) == 0; }},
    {"insert_deleted",
     [](const job &store) { return img_mng_insert_deleted(store, nth(store, 1), false) == 0; }},
    {"undo", [](const job &store) { return img_mng_undo_version_files(store, nth(store, 2)) == 0; }},
    {"purge", [](const job &store) { return img_mng_purge_version_files(store, nth(store, 2)) == 0; }},
    {"move",
     [](const job &store) {
         return img_mng_move(store, {nth(store, 1), nth(store, 3)}, nth(store, 4), false) == 0;
     }},
    {"turn",
     [](const job &store) {
         // Page 3 holds the text of a small picture, which can be turned; the others hold only
         // letters.
         return virtual_rescan_run(store, {.slot = nth(store, 3), .list = {{0, "rotation:90", ""}}}).pages ==
                1;
     }},
    {"import",
     [](const job &store) {
         return img_import(store, {.files = {files->file("letter.pgm", "P5 2 2 255 aaaa")}}).pages == 1;
     }},
};

class img_steps : public testing::TestWithParam<action>
{
protected:
    img_steps()
    {
        files = &folder;
        disk_steps_alone = true;
        // The job then has four pages: "a", "b2" with two older versions, the picture with the
        // "d"s, and a place holder. Page "c1" is deleted with its older version, for
        // insert_deleted to bring back.
        const job start = open("start");
        for (const char *text : {"a", "b", "c"})
            EXPECT_TRUE(put_all(start, PUT_APPEND, 0, {text}));
        EXPECT_TRUE(put_all(start, PUT_VIRTUAL_RESCAN, 2, {"b1"}) &&
                    put_all(start, PUT_VIRTUAL_RESCAN, 2, {"b2"}) &&
                    put_all(start, PUT_VIRTUAL_RESCAN, 3, {"c1"}));
        EXPECT_EQ(img_mng_del(start, nth(start, 3)), 0);
        EXPECT_TRUE(put_all(start, PUT_APPEND, 0, {"P5 2 2 255 dddd", ""}));
    }

    // The switch is not part of the fixture and would stay on for later tests.
    ~img_steps() override { disk_steps_alone = false; }

    job open(const char *name) const
    {
        const img_store_result opened = img_store_open(folder / name);
        EXPECT_EQ(opened.error, "");
        return opened.store;
    }
    // In a program of its own. What it ended with, and how many steps it made.
    std::pair<int, int> run(disk_fault fault, int at) const
    {
        // Shared memory, because after the fork the child would count in its own copy of an
        // ordinary variable.
        void *shared = mmap(nullptr, sizeof(int), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
        int &steps = *new (shared) int(0);
        const pid_t program = fork();
        if (program == 0) {
            // Begins before the job is opened, so the steps of opening it can fail too.
            disk_steps_begin(folder / "job", fault, at, steps);
            const img_store_result opened = img_store_open(folder / "job");
            if (opened.store) // the zones of new pages are still to be read
                opened.store->new_page_mask = [] { return "tool barcode variable=code x=0 y=0 w=9 h=9;"; };
            // _exit runs no destructors and no exit handlers, so the child neither cleans up what
            // is the parent's nor goes on with the tests.
            _exit(opened.store && GetParam().act(opened.store) ? 0 : 1);
        }
        int status = 0;
        waitpid(program, &status, 0);
        // The steps are copied here, before the memory is unmapped. A child that a signal ended
        // gives -1, which fits none of the good cases.
        const std::pair result(WIFEXITED(status) ? WEXITSTATUS(status) : -1, steps);
        munmap(shared, sizeof(int));
        return result;
    }
    // Opening is part of the test: it has to put right what a fault left, without an error.
    std::map<std::string, std::string> pages(const char *name) const
    {
        const job opened = open(name);
        auto all = opened ? pages_of(*opened) : std::map<std::string, std::string>();
        // Of an info file as put() writes it, the first 20 characters are "version=2", the line
        // break and the start of the string up to its quote, so the text behind it is not
        // compared.
        for (auto &[file, text] : all)
            if (file.find(" info") != file.npos) // of an import, with the time of day
                text = text.substr(0, 20);
        return all;
    }
    void copy_start() const
    {
        std::filesystem::remove_all(folder / "job");
        std::filesystem::copy(folder / "start", folder / "job", std::filesystem::copy_options::recursive);
    }

    const temp_folder folder;
};

} // namespace

TEST_P(img_steps, leave_the_old_pages_or_the_new_ones)
{
    const auto before = pages("start");
    copy_start();
    const auto [result, steps] = run(FAULT_NONE, 0);
    ASSERT_EQ(result, 0);
    const auto after = pages("job");
    // A change that altered nothing would pass each comparison below.
    ASSERT_NE(before, after);

    for (const disk_fault fault : {FAULT_END, FAULT_STEP, FAULT_FULL}) {
        int old = 0;
        for (int at = 1; at <= steps; ++at) {
            copy_start();
            const int ended = run(fault, at).first;
            const auto found = pages("job");
            const std::string when = "fault " + std::to_string(fault) + " at " + std::to_string(at);
            // Success means the new pages even if a step failed on the way, and a reported failure
            // means the old ones. A program that was ended could not say which, so either will do,
            // but no mixture.
            if (ended == 0)
                ASSERT_EQ(found, after) << when;
            else if (ended == 1 && fault != FAULT_END)
                ASSERT_EQ(found, before) << when;
            else
                ASSERT_TRUE(ended == DISK_ENDED && (found == before || found == after)) << when;
            old += found == before;
            // Besides deleted pages and captures nothing may stay behind in the folder for
            // temporary files.
            for (const auto &left : std::filesystem::directory_iterator(folder / "job/tmp")) {
                const std::string name = left.path().filename();
                ASSERT_TRUE(name.ends_with(".deleted") || name.starts_with("capture")) << name << ' ' << when;
            }
        }
        // If no step left the old pages, the fault never struck before the change took effect.
        EXPECT_TRUE(old > 0 || fault == FAULT_STEP) << "some changes get around any one of them";
    }
}

// The names in ACTIONS become parts of test names, so they may hold only letters, digits and
// underscores, and none may come twice.
INSTANTIATE_TEST_SUITE_P(actions, img_steps, testing::ValuesIn(ACTIONS),
                         [](const auto &row) { return std::string(row.param.name); });
