/*
 * Does page operations on a job's store from the command line, and has two smaller commands that
 * rebuild or check a page list. main_img_store opens the store and then takes word after word from
 * argv through the cursor in run. act looks the word up in COMMANDS, and the function found there
 * takes its own arguments from the same cursor, so what one command reads decides where the next
 * one begins. Results are joined into the exit code, and a failed word does not stop the later
 * ones.
 */
#include "test_row.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/min_lex.h"
#include "image/img_type.h"
#include "imgmng/after_scan.h"
#include "imgmng/img_check.h"
#include "imgmng/img_edit.h"
#include "imgmng/img_import.h"
#include "imgmng/img_rebuild.h"
#include "imgmng/virtual_rescan.h"

#include <cstdio>
#include <cstdlib>
#include <functional>
#include <string>
#include <string_view>
#include <unistd.h>
#include <utility>

// Works on the pages of a job without its window, for trying and for the tests that end it at any moment.

namespace
{

constexpr char USAGE[] = R"(usage: img-store DIR WORD...
opens the job in the folder DIR, made when missing, with all checks, and does its words:
  append F            insert POS F        replace POS F       rescan POS F
  import F            duplicate POS       delete POS          insert-deleted POS
  undo POS            purge POS           mark POS            move POS BEHIND
  read POS ZONE       reads a bar code or a text, as tools describe it, and prints it
  change POS PARAMETERS                   does what tools ask for, a line for each page that comes of it
POS counts from 1; new pages go behind it. "abort" before a word aborts where it would commit.
After each it prints the word and 0, or 1 when it failed.
)";

// The state that the commands share. word walks along argv and relies on the null pointer that
// ends it. aborts holds for one command, since the loop in main_img_store resets it, and put is
// the function that reads it.
struct run {
    std::shared_ptr<img_store> store;
    char **word;
    bool aborts = false;

    // At the end of argv this gives an empty text and stays where it is, so a command with too few
    // arguments does not read beyond the array.
    const char *text() { return *word ? *word++ : ""; }
    // Turns the next word from a position, counted from 1, into a slot of the list. A missing
    // word, one that is no number, a position below 1 and a negative answer of file_list_nth all
    // become 0. The list is asked anew on each call, so after a delete the same position can mean
    // another page.
    int slot()
    {
        const int position = atoi(text());
        return position > 0 ? std::max(file_list_nth(*store->list, position), 0) : 0;
    }
};

// Begins a transaction, announces the image, copies the same file in as preview and as image, and
// commits. Each failure returns 1 before the commit. With aborts set it returns 0 there instead,
// and the transaction goes out of scope uncommitted. The default stop_token can never ask for a
// stop.
int put(run &now, int mode, int slot)
{
    const std::string file = now.text();
    const int format = clv_read_img_format(file.c_str());
    const auto page = img_transaction::begin(now.store, mode, slot, std::stop_token());
    if (!page || page->new_image(format, SCANNED_IMAGE_PRESENT) != 0)
        return 1;
    for (const int typ : {PUT_PREVIEW, PUT_IMAGE})
        if (page->put_data({.typ = typ, .file = file, .action = ACTION_COPY, .format = format}) != 0)
            return 1;
    return now.aborts ? 0 : page->commit();
}

// Joins prefix and field name before padding, so "embedded_" gives embedded_x, embedded_y,
// embedded_w and embedded_h in a column 15 wide.
void print_area(FILE *file, const std::string &prefix, const drx_area &area)
{
    const std::pair<const char *, int> numbers[] = {
        {"x", area.x}, {"y", area.y}, {"w", area.w}, {"h", area.h}};
    for (const auto &[end, number] : numbers)
        fprintf(file, "  %-15s %d\n", (prefix + end).c_str(), number);
}

void drx_set_print(const drx_set &set, FILE *file)
{
    fputs("Settings start\n", file);
    print_area(file, "embedded_", set.embedded);
    print_area(file, "image_", set.crop);
    fprintf(file, "  %-15s %d\n  %-15s %s\n  %-15s %s\n", "preview_scale", set.preview_scale, "rotation",
            clv_ftoa(set.rotation).c_str(), "rotation_mult", clv_ftoa(set.rotation_mult).c_str());
    // The last element of fill is left out of the count and of the lines below: with 3 elements
    // fill_cnt is 2 and two lines follow.
    fprintf(file, "  %-15s %zu\n", "fill_cnt", set.fill.size() - 1);
    for (size_t i = 0; i + 1 < set.fill.size(); ++i) {
        const auto &[area, color] = set.fill[i];
        fprintf(file, "    %d, %d, %d, %d, %s\n", area.x, area.y, area.w, area.h, color.c_str());
    }
    // rectify_count decides how many corners are valid, and the loop goes by it, not by the size
    // of rectify.
    fprintf(file, "  %-15s %zu\n", "rectify_cnt", set.rectify_count);
    for (size_t i = 0; i < set.rectify_count; ++i) {
        const drx_corner &corner = set.rectify[i];
        fprintf(file, "    %d, %d, %d, %d\n", corner.x1, corner.y1, corner.x2, corner.y2);
    }
    fputs("Settings end\n\n", file);
}

// Reads POS first and then the parameters, where each piece between newlines is added to
// rescan.image. The settings of the entries are printed before the rescan runs, so they can be
// seen even when it fails. Each entry is parsed into a fresh drx_set, so no value carries over
// from the one before.
int change(run &now)
{
    virtual_rescan rescan{.slot = now.slot()};
    for (const std::string &line : min_lex_split_str_by_sep(now.text(), '\n'))
        drx_scan_par_add_par_str(rescan.image, line.c_str(), 0);
    for (const drx_scan_par_entry &entry : rescan.image) {
        drx_set set;
        drx_set_parse(set, entry.settings);
        drx_set_print(set, stdout);
    }
    return virtual_rescan_run(now.store, rescan).error;
}

void after_scan_print(const after_scan_zone &zone, FILE *file)
{
    fputs("After scan settings start\n", file);
    const std::pair<const char *, int> numbers[] = {
        {"typ", zone.typ}, {"x", zone.x}, {"y", zone.y}, {"w", zone.w}, {"h", zone.h}};
    for (const auto &[name, value] : numbers)
        fprintf(file, "  %-12s %d\n", name, value);
    fputs("\nAfter scan settings end\n\n", file);
}

// The slot gets its own statement because C++ does not fix the order in which the arguments of one
// call are evaluated, and POS must leave the cursor before ZONE. A failed zone is still printed,
// then ends the loop with 1. No zones at all count as success.
int read(run &now)
{
    const int slot = now.slot();
    for (const after_scan_zone &zone : clv_do_after_scan(*now.store, slot, {now.text()})) {
        after_scan_print(zone, stdout);
        printf("%s >%s<\n", zone.variable.c_str(), zone.text.c_str());
        if (zone.failed)
            return 1;
    }
    return 0;
}

struct command {
    const char *word;
    int (*act)(run &now);
};
// Where a row calls put with now.slot(), POS is read while the arguments are evaluated, so before
// put reads F. That is the order the usage promises.
constexpr command COMMANDS[] = {
    {"append", [](run &now) { return put(now, PUT_APPEND, 0); }},
    {"insert", [](run &now) { return put(now, PUT_INSERT, now.slot()); }},
    {"replace", [](run &now) { return put(now, PUT_REPLACE, now.slot()); }},
    {"rescan", [](run &now) { return put(now, PUT_VIRTUAL_RESCAN, now.slot()); }},
    {"import",
     [](run &now) {
         // An import that brings no page counts as failed, even if no file is reported as such.
         const img_import_result result = img_import(now.store, {.files = {now.text()}});
         return result.pages > 0 && result.failed.empty() ? 0 : 1;
     }},
    {"duplicate", [](run &now) { return img_duplicate(now.store, now.slot()) > 0 ? 0 : 1; }},
    {"delete", [](run &now) { return img_mng_del(now.store, now.slot()); }},
    {"insert-deleted", [](run &now) { return img_mng_insert_deleted(now.store, now.slot(), false); }},
    {"undo", [](run &now) { return img_mng_undo_version_files(now.store, now.slot()); }},
    {"purge", [](run &now) { return img_mng_purge_version_files(now.store, now.slot()); }},
    {"mark", [](run &now) { return img_mng_mark(now.store, now.slot(), true); }},
    {"read", read},
    {"change", change},
    {"move",
     [](run &now) {
         // Declarators are evaluated from left to right, so POS is read before BEHIND. A moved
         // slot of 0 means no page and fails, while beside is passed on even when it is 0.
         const int moved = now.slot(), beside = now.slot();
         return moved ? img_mng_move(now.store, {moved}, beside, false) : 1;
     }},
};

// An unknown word gives 1 and takes none of its arguments. The loop then reads those as words of
// their own.
int act(run &now, std::string_view word)
{
    for (const command &row : COMMANDS)
        if (word == row.word)
            return row.act(now);
    return 1;
}

} // namespace

int main_img_store(int argc, char **argv)
{
    if (argc < 2) {
        fputs(USAGE, stdout);
        return 1;
    }
    img_store_result opened = img_store_open(argv[1]);
    // An error text alone does not end the run. It is printed, and the work goes on if there is a
    // store.
    if (!opened.error.empty())
        fprintf(stderr, "%s\n", opened.error.c_str());
    if (!opened.store)
        return 1;
    // Lost pages are reported but do not change the exit code.
    for (const img_check_entry &problem : img_list_check(opened.store))
        fprintf(stderr, "page %d is lost\n", problem.slot);
    int failed = 0;
    for (run now{opened.store, argv + 2}; *now.word; now.aborts = false) {
        std::string word = now.text();
        // "abort" takes the next word along, so the two print one result line. With nothing behind
        // it the word is empty, matches no row and gives 1.
        if (word == "abort") {
            now.aborts = true;
            word = now.text();
        }
        const int result = act(now, word);
        printf("%s %d\n", word.c_str(), result);
        // Output to a pipe is buffered in blocks. The flush lets a reader see each finished word
        // even if the process is ended right after.
        fflush(stdout);
        failed |= result;
    }
    return failed;
}

// Begins with the error and replaces it only if DIR has a folder "images". The rebuild then runs
// if that folder can be both read and written. A null error means success.
int main_list_recovery(int argc, char **argv)
{
    img_rebuild_result result = {"ERROR: Path does not exist"}; // no other folder becomes a job's
    if (const std::string images = argc > 1 ? gen_path({argv[1], "images"}) : ""; clv_is_dir(images.c_str()))
        result = access(images.c_str(), R_OK | W_OK) == 0
                     ? img_list_rebuild(argv[1])
                     : img_rebuild_result{"ERROR: No read or write permission"};
    if (result.error)
        printf("main_list_recovery: ERROR >%s<\n", result.error);
    return result.error ? 1 : 0;
}

// Puts a store together from the list and the folder its file lies in, without img_store_open. The
// findings are in the output alone: missing files, a missing argument and a list that does not
// open all give exit code 0.
int main_file_list_check(int argc, char **argv)
{
    const auto list = argc > 1 ? file_list_open(argv[1]) : nullptr;
    if (!list)
        return 0;
    printf("check start >%s<\n", argv[1]);
    for (const dir_check_entry &missing :
         file_list_check_files_presence(img_store(clv_split_path_file(argv[1]).directory, "", list),
                                        IMAGE_PRESENT | PREVIEW_PRESENT | SPECIAL_PRESENT))
        printf("check >%s<\n", missing.path.c_str());
    printf("check end");
    return 0;
}
