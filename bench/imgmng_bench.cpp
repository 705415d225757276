/*
 * Times what the image store does with the pages of a job: placing, opening, checking, importing,
 * numbering with index values and turning. Most jobs come from job_of(), which fills the file list
 * directly and can leave the files out; the imports start from an empty store. For several tasks a
 * counterpart runs cp, tiffsplit or convert on comparable files, mostly followed by a sync. Test
 * data is made before the timed loops, and a step with a wrong result aborts the program, so that
 * no time is reported for work that was not done.
 */
#include "a4_pages.h"
#include "image/clv_img_load.h"
#include "imgmng/img_check.h"
#include "imgmng/img_edit.h"
#include "imgmng/img_import.h"
#include "imgmng/img_names.h"
#include "imgmng/virtual_rescan.h"
#include "platform/keep_memory.h"
#include "platform/process.h"

#include <benchmark/benchmark.h>
#include <unistd.h>

// The pages of a job on disk, beside what copies the same files and waits for the disk.

namespace
{

constexpr int MANY = 100000, FAX_PAGES = 1000;
constexpr char INFO[] = "format_id = 6\nuser_name = \"page\"\n";

// A job of that many pages; with their files, or as if it had them.
std::shared_ptr<img_store> job_of(const std::string &folder, int pages, bool with_files)
{
    const auto store = img_store_open(folder).store;
    // All changes to the list lie between this and file_list_commit(), so the job is written as
    // one change however many pages it has.
    file_list_begin(*store->list);
    for (int i = 0; i < pages; ++i) {
        img_list_entry entry = {};
        entry.flags = IMAGE_PRESENT | PREVIEW_PRESENT | INFO_PRESENT;
        entry.format = IMG_TYPE_JPEG;
        // The slot is known only after appending and the id is made from it, so the entry goes in
        // once without its id and once more with it.
        const int slot = file_list_append(*store->list, img_list_data(entry));
        const std::string id = img_mng_gen_file_id(slot);
        img_list_set_id(entry, id);
        file_list_set_data(*store->list, slot, img_list_data(entry));
        for (const img_file_kind &kind : {IMAGE_FILE, PREVIEW_FILE, INFO_FILE}) {
            const std::string file = store->paths.file(kind, id);
            if (!with_files)
                continue;
            // Counts on ids being spread over folders by the thousand: slot 1 opens the folder for
            // 1 to 999, slot 1000 the one for 1000 to 1999.
            if (slot == 1 || slot % 1000 == 0)
                std::filesystem::create_directories(std::filesystem::path(file).parent_path());
            // Image and preview hold this text too; the benchmarks that use these files never
            // decode them as pictures.
            std::ofstream(file) << INFO;
        }
    }
    file_list_commit(*store->list);
    return store;
}

void place_and_commit_a_page(benchmark::State &state)
{
    const temp_folder folder;
    // Starts with 0 or 100,000 listed pages, which shows what the length of the list costs. The
    // job grows by one page per iteration.
    const auto store = job_of(folder / "job", static_cast<int>(state.range(0)), false);
    const std::string image = folder.file("image", std::string(1 << 20, 'i')),
                      preview = folder.file("preview", std::string(1 << 16, 'p')),
                      info = folder.file("info", INFO);
    for (auto _ : state) {
        const auto page = img_transaction::begin(store, PUT_APPEND);
        if (!page || page->new_image(IMG_TYPE_JPEG) != 0 ||
            page->put_data({.typ = PUT_INFO, .file = info, .action = ACTION_COPY}) != 0 ||
            page->put_data({.typ = PUT_PREVIEW, .file = preview, .action = ACTION_COPY}) != 0 ||
            page->put_data({.typ = PUT_IMAGE, .file = image, .action = ACTION_COPY}) != 0 ||
            page->commit() != 0)
            abort();
    }
}

void place_a_page_with_cp_and_sync(benchmark::State &state)
{
    const temp_folder folder;
    for (const auto &[name, size] : {std::pair("image", 1 << 20), {"preview", 1 << 16}, {"info", 50}})
        folder.file(name, std::string(static_cast<size_t>(size), 'x'));
    int number = 0;
    for (auto _ : state) {
        const std::string to = folder / std::to_string(++number);
        std::filesystem::create_directory(to);
        // The folder itself is synced along with its three files, so that their names reach the
        // disk as well as their contents. Starting the two processes is part of the time.
        if (!process_run({"cp", "image", "preview", "info", to}, {folder.path(), ""}).ok() ||
            !process_run({"sync", to + "/image", to + "/preview", to + "/info", to}, {folder.path(), ""})
                 .ok())
            abort();
    }
}

const std::string &many_pages()
{
    static const temp_folder folder;
    // Only the path is kept; the store is closed again here, so that each benchmark opens the job
    // afresh. The folder is declared first because the path needs it.
    static const std::string path = job_of(folder / "job", MANY, true)->paths.capture;
    return path;
}

void open_100000_pages_and_find_the_first(benchmark::State &state)
{
    const std::string &path = many_pages();
    for (auto _ : state)
        if (const auto store = img_store_open(path).store; !store || file_list_nth(*store->list, 1) != 1)
            abort();
}

void check_100000_pages(benchmark::State &state, bool older_version)
{
    const auto store = img_store_open(many_pages()).store;
    for (auto _ : state) {
        // The head is set back before each check, within the time, so that no iteration depends on
        // what an earlier check made of it.
        if (older_version) {
            img_list_head head = store->head();
            head.version = 0;
            head.flags |= VIRTUAL_RESCAN_RUNNING;
            file_list_set_head_data(*store->list, img_list_data(head));
        }
        if (!img_list_check(store).empty() ||
            !file_list_check_files_presence(*store, IMAGE_PRESENT | PREVIEW_PRESENT | SPECIAL_PRESENT)
                 .empty())
            abort();
    }
}

// 1,000 Group 4 pages in one file.
struct fax_file {
    // Has to stay ahead of `all`, whose initial value uses the folder in it.
    a4_pages pages;
    std::string all = pages.folder / "all.tif";

    fax_file()
    {
        std::vector<std::string> command = {"tiffcp"};
        // Names the same page 1,000 times, and tiffcp appends it once for each.
        command.insert(command.end(), FAX_PAGES, pages.fax);
        command.push_back(all);
        if (!process_run(command, {"", ""}).ok())
            abort(); // tiffcp is in the package libtiff-tools
    }
};

const fax_file &fax()
{
    static const fax_file file;
    return file;
}

// 1,000 small JPEG files in a folder.
const std::vector<std::string> &small_files()
{
    // Declared before the list, as its folder holds the files that the list names.
    static const a4_pages pages;
    static const std::vector<std::string> files = [] {
        std::vector<std::string> names;
        const std::string small = pages.folder / "small.jpg";
        if (!process_run({"convert", pages.jpeg, "-resize", "20%", small}).ok())
            abort();
        for (int i = 0; i < FAX_PAGES; ++i) {
            // Counting from 10000 gives all names the same length, scan-10000 to scan-10999, so
            // that they sort in the order of the pages.
            names.push_back(pages.folder / ("scan-" + std::to_string(10000 + i) + ".jpg"));
            std::filesystem::copy_file(small, names.back());
        }
        return names;
    }();
    return files;
}

// From the user's click until the pages are on the disk; what was written before is there already, and what
// is removed behind it costs nobody's time.
void wait_for_pages(benchmark::State &state, const std::function<bool(const std::string &folder)> &bring)
{
    keep_memory(); // as every program with windows does
    for (auto _ : state) {
        // The inner block ends while the clock stands still, so deleting the folder is not timed.
        // The sync clears the disk of earlier writes before the clock starts. The clock has to run
        // again at the end of the iteration, as the library expects.
        state.PauseTiming();
        {
            const temp_folder folder;
            sync();
            state.ResumeTiming();
            if (!bring(folder.path()))
                abort();
            state.PauseTiming();
        }
        state.ResumeTiming();
    }
}

bool import_all(const std::string &folder, const std::vector<std::string> &files)
{
    // A partial import counts as a failure: exactly 1,000 pages must have arrived, from one file
    // or from as many.
    return img_import(img_store_open(folder + "/job").store, {.files = files}).pages == FAX_PAGES;
}

void import_1000_fax_pages(benchmark::State &state)
{
    // Fetched before the loop, since the first call runs tiffcp to build the file.
    const std::string &file = fax().all;
    wait_for_pages(state, [&](const std::string &folder) { return import_all(folder, {file}); });
}

void split_1000_fax_pages_and_sync(benchmark::State &state)
{
    const std::string &file = fax().all;
    wait_for_pages(state, [&](const std::string &folder) {
        // tiffsplit writes into its working folder, hence the temporary one. With -f, sync flushes
        // the whole file system that holds the folder.
        return process_run({"tiffsplit", file}, {folder, ""}).ok() &&
               process_run({"sync", "-f", folder}, {"", ""}).ok();
    });
}

void import_1000_small_files(benchmark::State &state)
{
    const std::vector<std::string> &files = small_files();
    wait_for_pages(state, [&](const std::string &folder) { return import_all(folder, files); });
}

void copy_1000_small_files_and_sync(benchmark::State &state)
{
    std::vector<std::string> command = {"cp"};
    command.insert(command.end(), small_files().begin(), small_files().end());
    wait_for_pages(state, [&](const std::string &folder) {
        // A copy for each iteration, because the target folder changes and has to be the last
        // argument.
        std::vector<std::string> all = command;
        all.push_back(folder);
        return process_run(all, {"", ""}).ok() && process_run({"sync", "-f", folder}, {"", ""}).ok();
    });
}

// A job whose pages have index values, of which one goes on from page to page.
constexpr char FOLIOS[] = R"(
init { evolving int folio = 0; persistent string place = "Harbour"; local string text = ""; }
function __func_user_page_indexe__ { folio = folio + 1; }
)";

void open_with_index_values(benchmark::State &state, int pages, bool first)
{
    const temp_folder folder;
    const auto store = job_of(folder / "job", pages, true);
    std::ofstream(store->job_files + "/num-script") << FOLIOS;
    // Unless the first opening is to be measured, the values are worked out once beforehand, so
    // that the timed loads find what this one left on the disk.
    if (img_names names;
        !first && (!names.load(store, "17").empty() || file_list_calc_nth(*store->list) != pages))
        abort();
    for (auto _ : state) {
        img_names names;
        if (!names.load(store, "17").empty() || file_list_calc_nth(*store->list) != pages)
            abort();
        // For a first opening, the cmd folder is removed while the clock stands, so that the next
        // iteration has to start from nothing again.
        state.PauseTiming();
        if (first)
            std::filesystem::remove_all(store->paths.capture + "/cmd");
        state.ResumeTiming();
    }
}

// Beside the last page, or in the middle; then perhaps back to the last one.
void insert_a_page_with_index_values(benchmark::State &state, int pages, bool at_the_end, bool goes_back)
{
    const temp_folder folder;
    const auto store = job_of(folder / "job", pages, false);
    std::ofstream(store->job_files + "/num-script") << FOLIOS;
    img_names names;
    if (!names.load(store, "17").empty() || file_list_calc_nth(*store->list) != pages)
        abort();
    // With 1,000 pages the middle is position 500. The new page must turn up at 501, right behind
    // its anchor, and then serves as the anchor for the page at 502.
    int position = at_the_end ? pages : pages / 2;
    for (auto _ : state) {
        const auto page = img_transaction::begin(store, PUT_INSERT, file_list_nth(*store->list, position));
        if (!page || page->new_image(IMG_TYPE_JPEG) != 0 || page->commit() != 0 ||
            file_list_nth(*store->list, ++position) != page->slot() ||
            (goes_back && file_list_nth(*store->list, file_list_used(*store->list)) < 1))
            abort();
    }
}

// A quarter turn of an A4 page in colour: stored as a new version, and shown.
void turn_a_page(benchmark::State &state, const char *parameters)
{
    const a4_pages pages;
    const auto store = img_store_open(pages.folder / "job").store;
    const int slot = img_import(store, {.files = {pages.jpeg}}).last;
    for (auto _ : state) {
        // Both parts are timed: storing the turned page, and reading it back at the size of a
        // screen.
        if (virtual_rescan_run(store, {.slot = slot, .list = {{0, parameters, ""}}}).error !=
                VIRTUAL_RESCAN_OK ||
            !clv_load_image(store->paths.file(IMAGE_FILE, img_mng_gen_file_id(slot)).c_str(),
                            {.fit_width = 1920, .fit_height = 1080})
                 .image)
            abort();
        state.PauseTiming();
        // Undone outside the time; otherwise each turn would come on top of the one before.
        img_mng_undo_version_files(store, slot);
        state.ResumeTiming();
    }
}

void turn_a_page_with_convert(benchmark::State &state)
{
    const a4_pages pages;
    for (auto _ : state)
        if (!process_run({"convert", "-rotate", "90", pages.jpeg, pages.folder / "turned.jpg"}).ok())
            abort();
}

} // namespace

// Convert and sync work in processes of their own, which is why real time is reported from here on
// and not the CPU time of this program.
BENCHMARK(turn_a_page_with_convert)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(turn_a_page, by_a_quarter, "rotation:90")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(turn_a_page, by_a_degree, "rotation:1")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(place_a_page_with_cp_and_sync)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(place_and_commit_a_page)->Arg(0)->Arg(MANY)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(open_100000_pages_and_find_the_first)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(check_100000_pages, as_usual, false)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(check_100000_pages, of_an_older_version, true)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK_CAPTURE(open_with_index_values, of_10000_for_the_first_time, 10000, true)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK_CAPTURE(open_with_index_values, of_10000, 10000, false)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK_CAPTURE(insert_a_page_with_index_values, into_1000, 1000, false, false)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK_CAPTURE(insert_a_page_with_index_values, into_50000, 50000, false, false)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK_CAPTURE(insert_a_page_with_index_values, behind_50000, 50000, true, false)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK_CAPTURE(insert_a_page_with_index_values, into_10000_and_back, 10000, false, true)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
// Three iterations are fixed, since each one writes 1,000 pages and has untimed work around it;
// the library would otherwise choose the number itself.
BENCHMARK(split_1000_fax_pages_and_sync)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
BENCHMARK(import_1000_fax_pages)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
BENCHMARK(copy_1000_small_files_and_sync)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
BENCHMARK(import_1000_small_files)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
