/*
 * Puts the same work on two stores of pages. Each benchmark is a template over a type that offers
 * begin, commit, append, find_middle, insert_in_the_middle, nth and walk, so page_list and the
 * SQLite table run the same steps. Changes stand between begin and commit, and find_middle must
 * come before the first insertion in the middle. A failed commit or a wrong result aborts the
 * program, so that no time is reported for work that was not done.
 */
#include "scan/file_list.h"

#include "temp_folder.h"

#include <benchmark/benchmark.h>

#ifdef KVN_SQLITE
#include <sqlite3.h>
#endif

// A job's page list beside a table in SQLite with its default safety: the pages with their order, on the disk
// when the commit returns. Each page has as much data as a job keeps for it.

namespace
{

constexpr int HEAD_SIZE = 1236, PAGE_SIZE = 996;
// Every page holds these same bytes, so the result of walk can be checked by multiplication.
const std::string PAGE(PAGE_SIZE, 'p');

struct page_list {
    std::shared_ptr<file_list> list;
    // The page at which the next insertion is made; find_middle sets it.
    int middle = 0;

    page_list(const std::string &path, bool create)
        : list(create ? file_list_create(path.c_str(), HEAD_SIZE, PAGE_SIZE) : file_list_open(path.c_str()))
    {
    }
    void begin() { file_list_begin(*list); }
    void commit()
    {
        if (file_list_commit(*list) != FILE_LIST_COMMITTED)
            abort();
    }
    void append() { file_list_append(*list, PAGE); }
    void find_middle(int count) { middle = file_list_nth(*list, count / 2); }
    // The new page becomes the anchor for the next one, so successive insertions follow on from
    // each other.
    void insert_in_the_middle() { middle = file_list_insert(*list, middle, false, PAGE); }
    int nth(int n) { return file_list_nth(*list, n); }
    size_t walk()
    {
        size_t bytes = 0;
        file_list_foreach(*list, 0, [&](int, const std::string &data) {
            bytes += data.size();
            return 0;
        });
        return bytes;
    }
};

#ifdef KVN_SQLITE
struct table {
    sqlite3 *db = nullptr;
    sqlite3_stmt *insert = nullptr;
    // Rows are ordered by the number in place. An insertion first adds step to it, so step decides
    // whether new rows go behind the last one or between two old ones.
    double place = 0, step = 1;

    void run(const char *sql)
    {
        if (sqlite3_exec(db, sql, nullptr, nullptr, nullptr) != SQLITE_OK)
            abort();
    }
    table(const std::string &path, bool create)
    {
        sqlite3_open(path.c_str(), &db);
        if (create)
            run("CREATE TABLE page (id INTEGER PRIMARY KEY, place REAL, data BLOB); CREATE INDEX o ON page "
                "(place)");
        sqlite3_prepare_v2(db, "INSERT INTO page (place, data) VALUES (?, ?)", -1, &insert, nullptr);
        sqlite3_stmt *last = nullptr;
        // Appending goes on behind the highest place. In an empty table max is NULL, which reads
        // as 0, so the first page gets place 1.
        sqlite3_prepare_v2(db, "SELECT max(place) FROM page", -1, &last, nullptr);
        sqlite3_step(last);
        place = sqlite3_column_double(last, 0);
        sqlite3_finalize(last);
    }
    ~table()
    {
        // The statement goes first, because sqlite3_close refuses to close a database that still
        // has one.
        sqlite3_finalize(insert);
        sqlite3_close(db);
    }
    // A copy would finalize the same statement and close the same database a second time.
    table(const table &) = delete;
    table &operator=(const table &) = delete;

    void begin() { run("BEGIN"); }
    void commit() { run("COMMIT"); }
    void append()
    {
        place += step;
        sqlite3_bind_double(insert, 1, place);
        // SQLITE_STATIC makes SQLite use the bytes where they are, which is allowed since PAGE
        // outlives every table.
        sqlite3_bind_blob(insert, 2, PAGE.data(), PAGE_SIZE, SQLITE_STATIC);
        if (sqlite3_step(insert) != SQLITE_DONE)
            abort();
        // Without the reset the statement cannot take new values for the next row.
        sqlite3_reset(insert);
    }
    void find_middle(int count)
    {
        // Filled rows have the places 1 to count. With 1,000 of them, insertions start behind 500
        // in steps of 1/1001, so even the thousandth stays just below 501.
        place = count / 2;
        step = 1.0 / (count + 1);
    }
    void insert_in_the_middle() { append(); }
    int nth(int n)
    {
        sqlite3_stmt *page = nullptr;
        // n counts from 1 and OFFSET from 0. A position behind the end gives no row and so the id
        // 0.
        sqlite3_prepare_v2(db, "SELECT id FROM page ORDER BY place LIMIT 1 OFFSET ?", -1, &page, nullptr);
        sqlite3_bind_int(page, 1, n - 1);
        const int id = sqlite3_step(page) == SQLITE_ROW ? sqlite3_column_int(page, 0) : 0;
        sqlite3_finalize(page);
        return id;
    }
    size_t walk()
    {
        size_t bytes = 0;
        sqlite3_stmt *pages = nullptr;
        sqlite3_prepare_v2(db, "SELECT data FROM page ORDER BY place", -1, &pages, nullptr);
        // Each blob is copied into a string, as page_list hands out its pages as strings.
        while (sqlite3_step(pages) == SQLITE_ROW)
            bytes += std::string(static_cast<const char *>(sqlite3_column_blob(pages, 0)),
                                 static_cast<size_t>(sqlite3_column_bytes(pages, 0)))
                         .size();
        sqlite3_finalize(pages);
        return bytes;
    }
};
#endif

// A list of that many pages, as a job leaves it.
template <class List>
void fill(const std::string &path, int count)
{
    // One transaction covers all pages, and the list is closed on return, so the caller can open
    // the file again.
    List list(path, true);
    list.begin();
    for (int i = 0; i < count; ++i)
        list.append();
    list.commit();
}

void per_page(benchmark::State &state, int64_t pages)
{
    // The inverted rate is time divided by pages: 10 iterations of 1,000 pages in 2 seconds show
    // as 200 microseconds.
    state.counters["per page"] =
        benchmark::Counter(static_cast<double>(state.iterations() * pages),
                           benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

template <class List>
void append_in_one_transaction(benchmark::State &state)
{
    auto count = static_cast<int>(state.range(0));
    for (auto _ : state) {
        state.PauseTiming();
        // Each round needs an empty folder. Holding it by pointer lets its removal happen while
        // the clock stands.
        auto folder = std::make_unique<temp_folder>();
        state.ResumeTiming();
        fill<List>(*folder / "list", count);
        state.PauseTiming();
        folder.reset();
        state.ResumeTiming();
    }
    per_page(state, count);
}

template <class List>
void insert_in_the_middle(benchmark::State &state)
{
    auto count = static_cast<int>(state.range(0));
    for (auto _ : state) {
        state.PauseTiming();
        auto folder = std::make_unique<temp_folder>();
        // Filling is not timed; opening the list, finding the middle and the insertions are.
        fill<List>(*folder / "list", count);
        state.ResumeTiming();
        {
            // The inner scope closes the list while the clock still runs, and before the folder is
            // removed.
            List list(*folder / "list", false);
            list.find_middle(count);
            list.begin();
            // As many pages again as the list had, so it ends at twice its length.
            for (int i = 0; i < count; ++i)
                list.insert_in_the_middle();
            list.commit();
        }
        state.PauseTiming();
        folder.reset();
        state.ResumeTiming();
    }
    per_page(state, count);
}

template <class List>
void open_and_walk(benchmark::State &state)
{
    temp_folder folder;
    fill<List>(folder / "list", static_cast<int>(state.range(0)));
    // Opening and closing count too. 1,000 pages must add up to 996,000 bytes.
    for (auto _ : state)
        if (List(folder / "list", false).walk() != static_cast<size_t>(state.range(0)) * PAGE_SIZE)
            abort();
    per_page(state, state.range(0));
}

// What a scan does: each page is on the disk before the next one comes.
template <class List>
void commit_each_page(benchmark::State &state)
{
    temp_folder folder;
    fill<List>(folder / "list", static_cast<int>(state.range(0)));
    // Opened once for all rounds, and declared after the folder so that it closes before the
    // folder goes. The list grows by one page a round.
    List list(folder / "list", false);
    for (auto _ : state) {
        list.begin();
        list.append();
        list.commit();
    }
    per_page(state, 1);
}

// Pages that are scanned into the middle of a job: after each, the image manager shows its last page.
template <class List>
void insert_and_look_up(benchmark::State &state)
{
    auto count = static_cast<int>(state.range(0));
    temp_folder folder;
    fill<List>(folder / "list", count);
    List list(folder / "list", false);
    list.find_middle(count);
    for (auto _ : state) {
        list.begin();
        list.insert_in_the_middle();
        list.commit();
        // The list is now one page longer, so the raised count is the position of its last page.
        // An answer of 0 or less means that there is none.
        if (list.nth(++count) <= 0)
            abort();
    }
    per_page(state, 1);
}

// Positions, as the image manager asks for them.
void find_the_last_position(benchmark::State &state)
{
    temp_folder folder;
    fill<page_list>(folder / "list", static_cast<int>(state.range(0)));
    page_list pages(folder / "list", false);
    // Called without a page, it must give the last position, which equals the number of pages.
    for (auto _ : state)
        if (file_list_calc_nth(*pages.list) != state.range(0))
            abort();
    per_page(state, state.range(0));
}

} // namespace

#ifdef KVN_SQLITE
// Registers both stores at 1,000, 10,000 and 100,000 pages. Wall time is used because waiting for
// the disk costs no CPU time. The last semicolon is left to the line that uses the macro.
#define BESIDE_SQLITE(name)                                                                                  \
    BENCHMARK(name<page_list>)                                                                               \
        ->RangeMultiplier(10)                                                                                \
        ->Range(1000, 100000)                                                                                \
        ->Unit(benchmark::kMillisecond)                                                                      \
        ->UseRealTime();                                                                                     \
    BENCHMARK(name<table>)                                                                                   \
        ->RangeMultiplier(10)                                                                                \
        ->Range(1000, 100000)                                                                                \
        ->Unit(benchmark::kMillisecond)                                                                      \
        ->UseRealTime()
#else
// Without SQLite the same macro registers page_list alone, so the lines below serve both builds.
#define BESIDE_SQLITE(name)                                                                                  \
    BENCHMARK(name<page_list>)                                                                               \
        ->RangeMultiplier(10)                                                                                \
        ->Range(1000, 100000)                                                                                \
        ->Unit(benchmark::kMillisecond)                                                                      \
        ->UseRealTime()
#endif

BESIDE_SQLITE(append_in_one_transaction);
BESIDE_SQLITE(insert_in_the_middle);
BESIDE_SQLITE(open_and_walk);
BESIDE_SQLITE(commit_each_page);
BESIDE_SQLITE(insert_and_look_up);
BENCHMARK(find_the_last_position)->RangeMultiplier(10)->Range(1000, 100000)->Unit(benchmark::kMillisecond);
