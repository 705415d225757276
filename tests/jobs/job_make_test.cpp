/*
 * Runs jobs from a template to their finished files, in real folders below a temporary home. The
 * fixtures make a job and write its scripts by hand, add_pages or a scan fills it, job_make_change
 * or job_make_save applies an edited form, and finalize works through the queue and returns the
 * file names, which show what values the pages had. A renameat2 of its own lets tests refuse the
 * exchange of two folders or end the process right behind it. The later tests store, export,
 * import, move and convert jobs and handle templates.
 */
#include "../imgmng/bar_code_page.h"
#include "config/global_prop.h"
#include "config/kvn_cfg_job_dir.h"
#include "dialog/wait_for.h"
#include "finalize/clv_finalize_job.h"
#include "finalize/finalize_marker.h"
#include "finalize/finalize_queue.h"
#include "foundation/clv_sym_file.h"
#include "foundation/sprintf_date.h"
#include "image/img_files.h"
#include "imgmng/img_check.h"
#include "imgmng/img_edit.h"
#include "imgmng/img_names.h"
#include "imgmng/img_page.h"
#include "imgmng/img_transaction.h"
#include "imgmng/scan_to_job.h"
#include "job/convert_job.h"
#include "job/job_exchange.h"
#include "job/job_list.h"
#include "job/job_store.h"
#include "job/job_template.h"
#include "jobs/index_element.h"
#include "jobs/index_script.h"
#include "jobs_home.h"
#include "naming/function_file.h"
#include "naming/index_test.h"
#include "naming/name_job.h"
#include "naming/name_sym_cfg.h"
#include "pages/page_zones.h"
#include "scan/img_msg.h"

#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <deque>
#include <glib.h>
#include <random>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace
{

// A disk that cannot exchange two names, such as one of another computer.
std::atomic<bool> is_simple_disk = false;
// Set only in a forked child, just before its save, so the process that runs the tests does not
// end through it.
bool is_killed = false; // as soon as a job has its new files

} // namespace

// Stands in for the C library's function of this name and hands the call to the kernel. On a
// simple disk an exchange fails with EINVAL, as it does on a file system that does not support it,
// so the code under test has to replace the folder in another way.
extern "C" int renameat2(int from_folder, const char *from, int to_folder, const char *to,
                         unsigned flags) noexcept
{
    if (is_simple_disk && flags == RENAME_EXCHANGE) {
        errno = EINVAL;
        return -1;
    }
    const int result = static_cast<int>(syscall(SYS_renameat2, from_folder, from, to_folder, to, flags));
    // _exit runs no destructors and no exit handlers, much like a kill. The status is the result
    // of the system call, so the parent sees 0 only when the exchange has really happened.
    if (is_killed && flags == RENAME_EXCHANGE)
        _exit(result);
    return result;
}

namespace
{

// Appends the pages one by one, each in a transaction of its own: begin, new_image, preview and
// image, commit. An ASSERT that fails leaves this function but not the test that called it, so the
// test goes on with fewer pages.
void add_pages(const job_place &job, const temp_folder &folder, int pages)
{
    const auto store = img_store_open(job.capture).store;
    ASSERT_TRUE(store);
    for (int i = 0; i < pages; ++i) {
        // The same file serves as preview and as image, and the next round writes it anew.
        const std::string file = folder / "page.jpg";
        write_jpeg(file, {.width = 30, .height = 20});
        const auto page = img_transaction::begin(store, PUT_APPEND, 0, std::stop_token());
        ASSERT_TRUE(page && page->new_image(IMG_TYPE_JPEG, SCANNED_IMAGE_PRESENT) == 0);
        for (const int typ : {PUT_PREVIEW, PUT_IMAGE})
            ASSERT_EQ(
                page->put_data({.typ = typ, .file = file, .action = ACTION_COPY, .format = IMG_TYPE_JPEG}),
                0);
        ASSERT_EQ(page->commit(), 0);
    }
}

// The files of a finished job, by their paths below its finalize folder.
std::vector<std::string> finalize(const job_place &job, const std::string &images,
                                  finalize_status end_status = FINALIZE_STATUS_READY,
                                  decltype(&clv_finalize_job) request = clv_finalize_job)
{
    // The request only puts the job into the queue. The work goes on while the loop below runs.
    EXPECT_EQ(request(job.pointer.c_str(), 0, false), FINALIZE_JOB_QUEUED);
    finalize_queue queue;
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    // No main loop runs in a test, so it is turned by hand until the first row has ended, the
    // queue is empty or 60 seconds are over. The short sleep keeps the loop from using a whole
    // processor while nothing is pending.
    while (!queue.rows().empty() && !queue.rows()[0].has_ended() && std::chrono::steady_clock::now() < end)
        if (!g_main_context_iteration(nullptr, FALSE))
            g_usleep(1000);
    // An empty queue counts as a failure, and is asked for first because rows()[0] would not exist
    // then. The job's logs are printed with the failure.
    EXPECT_FALSE(queue.rows().empty() || queue.rows()[0].status != end_status)
        << read_text(job.capture + "/log/exec.log") << read_text(job.capture + "/log/create.log");
    std::vector<std::string> names;
    // Folders are left out, so a job that made its folder but no file gives an empty result. The
    // tests of failing jobs count on that. The order is that of the directory, hence the matchers
    // that ignore it.
    for (const auto &entry : std::filesystem::recursive_directory_iterator(images))
        if (entry.is_regular_file())
            names.push_back(entry.path().lexically_relative(images).string());
    return names;
}

} // namespace

class job_templates : public jobs_home
{
};

TEST_F(job_templates, make_the_files_that_they_promise)
{
    const job_place letters = make("default", "Letters");
    add_pages(letters, home, 3);
    EXPECT_THAT(finalize(letters, home / "images"),
                UnorderedElementsAre("Letters/Letters-0001.jpg", "Letters/Letters-0002.jpg",
                                     "Letters/Letters-0003.jpg", "Letters/Letters.pdf"));
    // Works out the names for three pages without making files. Index 2 is the third page, so its
    // name has 0003.
    const index_test names = index_test_run(kvn_cfg_gen_job_files_path(letters.capture.c_str()), 3);
    EXPECT_THAT(names.documents, ElementsAre(home / "images/Letters/Letters.pdf"));
    EXPECT_THAT(names.images.at(2), HasSubstr(home / "images/Letters/Letters-0003.")); // of any kind yet
    const std::string document = read_text(home / "images/Letters/Letters.pdf");
    EXPECT_THAT(document, HasSubstr("x-default\">Letters</rdf:li>"));
    // Compared by year and month only, as the clock has moved on since the document was written.
    EXPECT_THAT(document, HasSubstr(sprintf_date("<xmp:CreateDate>%Y-%m", time(nullptr))));
}

TEST_F(job_templates, with_one_document_have_no_other_file)
{
    const job_place deeds = make("PDF", "Deeds");
    add_pages(deeds, home, 2);
    EXPECT_THAT(finalize(deeds, home / "images"), ElementsAre("Deeds/Deeds.pdf"));
}

// The script takes them as the editors show them.
TEST_F(job_templates, name_pages_by_the_functions_of_their_users)
{
    const job_place made = make("default", "Letters");
    const std::string directory = kvn_cfg_gen_job_files_path(made.capture.c_str());
    const auto write = [&](const char *text) { std::ofstream(directory + "/functions") << text; };
    // The body turns the page number into three digits behind an f, so the second page is called
    // f002.
    write("version=1\nFunctionList { folio { string func \"folio\" string body \"f%03d(page_number)\" } }\n");
    std::ofstream(directory + "/image-names")
        << "version=1\nImageNames { image { int active 1 string name \"%s(folio())\" } }\n";
    // A change without values is enough: it makes num-script and used-var anew from the files that
    // were just written by hand.
    ASSERT_EQ(job_make_change(made, {}), "");
    EXPECT_THAT(index_test_run(directory, 2).images, Contains(HasSubstr("/f002")));
    EXPECT_THAT(read_text(directory + "/used-var"), HasSubstr("folio"));

    // This function sets page_number itself and is chosen as the numbering order. image_pos begins
    // at 0, so three pages get 0 * 2 + 1 = 1, then 3, then 5, and the last name ends in /5.
    write("version=1\nFunctionList { odd { string prompt \"Odd\" int call_typ 0 uint wise 0x100000\n"
          "string body \"page_number = image_pos * 2 + 1;\" } }\n");
    std::ofstream(directory + "/kvn-finalize") << "version=1\nFinalize { string NumberingOrder \"odd\" }\n";
    std::ofstream(directory + "/image-names")
        << "version=1\nImageNames { image { int active 1 string name \"%d(page_number)\" } }\n";
    ASSERT_EQ(job_make_change(made, {}), "");
    EXPECT_THAT(index_test_run(directory, 3).images, Contains(HasSubstr("/5.")));
    // operator[] gives 0 for a function that is not in the file, so a missing entry fails the
    // comparison instead of going unnoticed.
    std::map<std::string, int> used;
    function_file_read_used(used, directory + "/used-var");
    EXPECT_EQ(used["odd"], 1);

    // What no page could be named by is no job.
    const std::string script = read_text(directory + "/num-script");
    // The first text lacks a bracket, the second breaks off in the middle. Both saves must fail
    // with their own message, and num-script must still be what it was before them.
    write("version=1\nFunctionList { odd { int call_typ 0 string body \"return(1;\" } }\n");
    EXPECT_EQ(job_make_change(made, {}),
              "ERROR: init num script: ERROR syntax: function:odd:3:8 expected  )");
    write("version=1\nFunctionList { folio { string bo");
    EXPECT_EQ(job_make_change(made, {}), "ERROR: open functions file");
    EXPECT_EQ(read_text(directory + "/num-script"), script);
}

// From the field that counts, by the pages' values, into the files.
TEST_F(job_templates, count_from_page_to_page)
{
    const job_place made = make("default", "Letters");
    const std::string directory = kvn_cfg_gen_job_files_path(made.capture.c_str());
    const kvn_script_ptr form = index_script_new(true);
    // sheet begins at 1 and goes up after two pages, which gives 1, 1, 2. letter begins at 7 and
    // stays there for these three pages. With the page number at the end the files are 1-7-1,
    // 1-7-2 and 2-7-3.
    const struct {
        const char *variable;
        int element;
        index_count count;
    } fields[] = {{"sheet", 17, {.start = 1, .pages = 2}}, {"letter", 10, {.start = 7, .steps = 2}}};
    for (const auto &field : fields) {
        auto item = std::make_unique<kvn_script_item>();
        item->element = index_element_get(field.element).widget;
        kvn_script_item_add_attr(*item, ATTR_STRING, "var", field.variable);
        kvn_script_set_int(*item, "data_typ", INDEX_INT);
        kvn_script_set_int(*item, "storage_class", 3);
        index_element_add_code(*item, field.element, field.variable, INDEX_INT, field.count);
        // The form takes over the item and leaves the pointer null, so its attributes and its code
        // have to be added before this line.
        kvn_script_item_add_child(*index_script_get_fields(*form, true), std::move(item));
    }
    ASSERT_TRUE(index_script_write(*form, true, directory + "/page-index-script"));
    std::ofstream(directory + "/image-names") << "version=1\nImageNames { image { int active 1 string name "
                                                 "\"%d(sheet)-%d(letter)-%d(page_number)\" } }\n";
    ASSERT_EQ(job_make_change(made, {}), "");

    add_pages(made, home, 3);
    {
        // The names are loaded before the pages are counted and live as long as the store is used.
        // The block lets go of both before finalize works on the job.
        const auto store = img_store_open(made.capture).store;
        img_names names;
        ASSERT_EQ(names.load(store, made.id), "");
        EXPECT_EQ(file_list_calc_nth(*store->list), 3);
    }
    EXPECT_THAT(finalize(made, home / "images"),
                UnorderedElementsAre("Letters/1-7-1.jpg", "Letters/1-7-2.jpg", "Letters/2-7-3.jpg"));
}

// A job with a form for its pages.
class indexed_job : public jobs_home
{
protected:
    // One field of a form. The id is what stays when a field is renamed, the variable is its
    // present name. Both are bare pointers, so their text has to outlive the field. The tests find
    // values of storage 1 below default.persistent and those of storage 2 below default.local.
    struct field {
        const char *id, *variable;
        int type = INDEX_STRING, element = ELEMENT_ENTRY, storage = 2;
    };
    // Writes the form from scratch, so a field that is not in the list is gone from it. Fields of
    // pages go into page-index-script and get the code of their element; fields of the whole job
    // go into job-index-script without it.
    static void set_fields(const std::string &files, const std::vector<field> &fields, bool of_pages = true)
    {
        const kvn_script_ptr form = index_script_new(of_pages);
        for (const auto &[id, variable, type, element, storage] : fields) {
            auto item = std::make_unique<kvn_script_item>();
            item->element = index_element_get(element).widget;
            kvn_script_item_add_attr(*item, ATTR_STRING, "var", variable);
            kvn_script_item_add_attr(*item, ATTR_STRING, "remote_id", id);
            kvn_script_set_int(*item, "data_typ", type);
            kvn_script_set_int(*item, "storage_class", storage);
            if (of_pages)
                index_element_add_code(*item, element, variable, type, {});
            kvn_script_item_add_child(*index_script_get_fields(*form, of_pages), std::move(item));
        }
        EXPECT_TRUE(index_script_write(*form, of_pages,
                                       files + (of_pages ? "/page-index-script" : "/job-index-script")));
    }
};

// From the bar codes of cover sheets into the folders of those who are meant.
TEST_F(indexed_job, has_a_stack_where_its_cover_sheets_say_also_when_they_are_corrected)
{
    const job_place made = make("default", "Letters");
    const std::string directory = kvn_cfg_gen_job_files_path(made.capture.c_str());
    std::ofstream(directory + "/image-names")
        << "version=1\nImageNames { image { int active 1 string name \"%s(barcode_3)/%d(page_number)\" } }\n";
    // Storage 1 is what hands a value on: a page without a bar code of its own has that of the
    // cover sheet before it.
    set_fields(directory, {{"1", "barcode_3", INDEX_STRING, ELEMENT_ENTRY, 1}});
    ASSERT_EQ(job_make_change(made, {}), "");
    const auto scan = [&](const img_place &place, const std::vector<std::string> &codes) {
        const auto store = img_store_open(made.capture).store;
        // Every page put through this store gets a mask with one bar code zone for barcode_3, so
        // it has to be set before the scan.
        store->new_page_mask = [] {
            return "size fit=2 w=1200 h=120;tool barcode variable=\"barcode_3\" x=0 y=0 w=1000 h=60;";
        };
        std::vector<scanned_page> pages;
        for (const std::string &code : codes) {
            // An empty code gives a page without a bar code, as the sheets behind a cover sheet
            // are. The files are numbered from 0 within one scan.
            const std::string file =
                home.file(std::to_string(pages.size()) + ".pgm",
                          page_with(code.empty() ? std::vector<std::string>() : std::vector{code}));
            pages.emplace_back();
            for (const int typ : {PUT_PREVIEW, PUT_IMAGE})
                pages.back().push_back(
                    {.typ = typ, .file = file, .action = ACTION_COPY, .format = IMG_TYPE_PNM_P5});
        }
        EXPECT_EQ(scan_to_job_put(store, place, pages), codes.size());
        // Starts with a text that is not empty, so the check below also fails if the function was
        // never run.
        std::string error = "not run";
        wait_for(
            [&](const std::stop_token &stop) { error = page_zones_finish(made.capture, stop, [](int) {}); });
        EXPECT_EQ(error, "");
    };
    scan({}, {"Anna", "", "", "", "Carl", "", "", "Emil", "Emil", ""}); // Bert's is spoilt, Dora's missing
    {
        const auto store = img_store_open(made.capture).store;
        img_names names;
        ASSERT_EQ(names.load(store, made.id), "");
        file_list_calc_nth(*store->list);
        // Slots are still the same as positions here. Typing Bert at page 3 takes pages 3 and 4
        // away from Anna, and the next cover sheet, Carl at 5, ends his stack. Of the two sheets
        // of Emil at 8 and 9 the first one goes.
        EXPECT_EQ(img_page_set_results(*store, 3, {{"barcode_3", "Bert"}}), 0);
        EXPECT_EQ(img_mng_del(store, 8), 0); // one of the two
    }
    // Dora's sheet comes behind page 6, so the last page of Carl's stack, the old page 7, becomes
    // hers. One page less and one more leaves ten: two for each of the five persons.
    scan({PUT_INSERT, 6}, {"Dora"});
    EXPECT_THAT(finalize(made, home / "images"),
                UnorderedElementsAre("Letters/Anna/1.pgm", "Letters/Anna/2.pgm", "Letters/Bert/3.pgm",
                                     "Letters/Bert/4.pgm", "Letters/Carl/5.pgm", "Letters/Carl/6.pgm",
                                     "Letters/Dora/7.pgm", "Letters/Dora/8.pgm", "Letters/Emil/9.pgm",
                                     "Letters/Emil/10.pgm"));
}

// Each page has the person of the cover sheet before it.
class job_of_persons : public indexed_job
{
protected:
    // Makes a job of six pages whose folder is the person and whose file is the page number. The
    // store and its names stay open for the whole test, so corrections and deletions work on the
    // same list in memory.
    job_of_persons()
    {
        const std::string directory = kvn_cfg_gen_job_files_path(made.capture.c_str());
        std::ofstream(directory + "/image-names") << "version=1\nImageNames { image { int active 1 string "
                                                     "name \"%s(person)/%d(page_number)\" } }\n";
        set_fields(directory, {{"1", "person", INDEX_STRING, ELEMENT_ENTRY, 1}});
        EXPECT_EQ(job_make_change(made, {}), "");
        add_pages(made, home, 6);
        store = img_store_open(made.capture).store;
        EXPECT_EQ(names.load(store, made.id), "");
        file_list_calc_nth(*store->list);
    }
    void correct(int slot, const char *person) const
    {
        EXPECT_EQ(img_page_set_results(*store, slot, {{"person", person}}), 0);
        file_list_set_nth_by_pos(*store->list, slot);
    }

    const job_place made = make("default", "Letters");
    std::shared_ptr<img_store> store;
    img_names names;
};

// Who has typed what could not be read needs the sheet no more.
TEST_F(job_of_persons, keeps_what_was_corrected_at_a_cover_sheet_that_goes)
{
    // Page 1 goes, but pages 2 and 3 keep Anna. Bert is typed at page 4 and holds for 4, 5 and 6.
    // Moving page 4 behind page 6 gives the order 2, 3, 5, 6, 4, so 5 and 6 must have Bert
    // although his page now comes after them.
    correct(1, "Anna");
    EXPECT_EQ(img_mng_del(store, 1), 0);
    correct(4, "Bert");
    EXPECT_EQ(img_mng_move(store, {4}, 6, false, {}), 0);
    EXPECT_THAT(finalize(made, home / "images"),
                UnorderedElementsAre("Letters/Anna/1.jpg", "Letters/Anna/2.jpg", "Letters/Bert/3.jpg",
                                     "Letters/Bert/4.jpg", "Letters/Bert/5.jpg"));
}

TEST_F(job_of_persons, has_marked_pages_with_those_whose_cover_sheets_are_not_marked)
{
    correct(1, "Anna");
    correct(4, "Bert");
    // Neither page with a typed name is marked. Page 3 still belongs to Anna and pages 5 and 6 to
    // Bert, and the page number counts the marked pages alone, from 1 to 3.
    for (const int slot : {3, 5, 6})
        EXPECT_EQ(img_mng_mark(store, slot, true), 0);
    EXPECT_THAT(finalize(made, home / "images", FINALIZE_STATUS_READY, clv_finalize_marked_images),
                UnorderedElementsAre("Letters/Anna/1.jpg", "Letters/Bert/2.jpg", "Letters/Bert/3.jpg"));
    correct(1, "Emil"); // they still follow
    file_list_calc_nth(*store->list);
    // Nobody has typed anything at page 3. That Emil is in its stored values shows that finalizing
    // the marked pages has not fixed Anna there, and that it still takes what is typed at page 1.
    EXPECT_THAT(read_text(made.capture + "/cmd/0000/0003"), HasSubstr("Emil"));
}

// A job whose pages have a title.
class titled_job : public indexed_job
{
protected:
    // Gives the job one text field with id 1 and a document named by it. Omega is typed at the
    // first page only, the second one stays without a title, which several tests rely on.
    titled_job()
    {
        set_fields(directory, {{"1", "title"}});
        std::ofstream(directory + "/image-names")
            << "version=1\nImageNames { pdfassemble { int active 1 string name \"%s(title)\" } }\n";
        EXPECT_EQ(job_make_change(job, {}), "");
        add_pages(job, home, 2);
        value("title", "Omega");
    }
    // Opens the job, types a value at page 1 if there is one, and reads the variable from the
    // stored file of that page. A variable that the page does not have gives none, which differs
    // from one that is empty. It looks below default.local, so it suits fields of storage 2. Some
    // tests call it just to have the job opened and its pages brought up to date.
    std::string value(const char *variable, const char *typed = nullptr) const // of the first page
    {
        const auto store = img_store_open(job.capture).store;
        img_names names;
        EXPECT_EQ(names.load(store, job.id), "");
        file_list_calc_nth(*store->list);
        if (typed) {
            EXPECT_EQ(img_page_set_results(*store, 1, {{variable, typed}}), 0);
        }
        const auto values = kvn_cfg_read((job.capture + "/cmd/0000/0001").c_str());
        const kvn_cfg_item *const item =
            kvn_cfg_search_item(values->root, std::string("default.local.") + variable);
        return item ? name_cfg_text(*item) : "none";
    }

    // The directory is worked out from the job, and members are made in the order in which they
    // are declared, so the job has to come first.
    const job_place job = make("default", "Letters");
    const std::string directory = kvn_cfg_gen_job_files_path(job.capture.c_str());
};

TEST_F(titled_job, keeps_what_was_typed_whatever_becomes_of_its_fields)
{
    constexpr int COUNTS = ELEMENT_CHAPTER_PAGES;
    job_files files;
    ASSERT_TRUE(files.load(directory));
    // The form is written into the working copy, and job_make_save carries it into the job. The
    // ids tell which field is which, so the ids in the calls below matter more than the names.
    const auto save = [&](const std::vector<field> &fields) {
        set_fields(files.path(), fields);
        ASSERT_EQ(job_make_save(files, job), "");
    };
    save({{"1", "title"}, {"2", "year"}, {"3", "leaf", INDEX_INT, COUNTS}});
    value("year", "1842");
    value("__leaf_on__", "1");
    // Ids 1 and 2 swap their names, so Omega is now found under year and 1842 under title. Id 3 is
    // renamed as well, and its switch has to move from __leaf_on__ to __folio_on__.
    save({{"1", "year"}, {"2", "title"}, {"3", "folio", INDEX_INT, COUNTS}}); // they change their names
    EXPECT_EQ(value("year") + ' ' + value("title") + ' ' + value("__folio_on__"), "Omega 1842 1");
    // Id 2 keeps 1842, which is a number anyway, and id 1 takes Omega along to subject. Id 4 is
    // new and must be empty, although an earlier field was called year, too.
    save({{"2", "title", INDEX_INT, ELEMENT_SPIN}, {"1", "subject"}, {"4", "year"}}); // one is a number now
    EXPECT_EQ(value("title") + ' ' + value("subject") + ' ' + value("year"), "1842 Omega ");
    value("title", "1843");
    // Id 1 takes Omega back to title, and id 2 takes 1843 to year. Values must not be overwritten
    // on the way, as the name that one field gets is still in use by another.
    save({{"1", "title"}, {"2", "year"}, {"4", "place"}}); // each gets the name of the next one
    EXPECT_EQ(value("title") + ' ' + value("year") + ' ' + value("place"), "Omega 1843 ");
    // Omega is no number, yet it must not be lost while the field is one. The job is opened once
    // in this state before the field becomes text again and has to show Omega.
    save({{"1", "title", INDEX_INT, ELEMENT_SPIN}}); // that was a mistake
    value("title");
    save({{"1", "title"}});
    EXPECT_EQ(value("title"), "Omega");
}

// Who builds the form changes his mind, and saves it at any moment.
TEST_F(titled_job, keeps_what_was_typed_in_whatever_order_its_fields_change)
{
    // Kinds of field between which the test changes. Just the type, the element and the storage
    // are taken from them, so their ids and names can stay empty.
    constexpr field TEXT{}, NUMBER{"", "", INDEX_INT, ELEMENT_SPIN},
        COUNTER{"", "", INDEX_INT, ELEMENT_COUNTER, 3};
    constexpr const char *NAMES[] = {"title", "year", "place", "box", "writer", "folio"};
    // Adds to a field what the test expects to read at pages 1 and 2. This is the test's own
    // account, kept apart from the job's files.
    struct typed_field : field {
        std::string typed[2]; // at each page
        bool is_new = false;
    };
    std::vector<typed_field> fields = {{{"1", "title"}, {"Omega", ""}}};
    // The fields point to the text of these strings. A deque leaves its elements in place when it
    // grows at its end, while a vector would move them and with them the characters of short
    // strings. None is removed, so an id is not used twice.
    std::deque<std::string> ids;
    // With a fixed seed the generator gives the same numbers in each run, so a failure can be
    // repeated. Another call of any changes all that follows it.
    std::mt19937 dice(1);
    const auto any = [&dice](size_t count) { return dice() % count; };
    // There are six names and at most five fields, so the search always finds one and its result
    // can be read without asking for the end.
    const auto free_name = [&] {
        return *std::ranges::find_if(NAMES, [&](const std::string_view name) {
            return std::ranges::find(fields, name, &typed_field::variable) == fields.end();
        });
    };
    std::string done;
    const auto change = [&] {
        // Without fields nothing can be picked, and any(0) would divide by zero, so both are 0
        // then and a field is added. With five fields a 0 adds nothing and falls through to the
        // last branch, which makes one a number or a counter.
        const size_t what = fields.empty() ? 0 : any(6), which = fields.empty() ? 0 : any(fields.size());
        if (what == 0 && fields.size() < std::size(NAMES) - 1) {
            // Id 1 is taken by the title, so the first new field gets 0 + 2 = 2.
            ids.push_back(std::to_string(ids.size() + 2));
            fields.push_back({{ids.back().c_str(), free_name()}, {}, true});
            done += "add " + std::string(fields.back().variable) + '\n';
            return;
        }
        typed_field &one = fields[which];
        done += one.variable;
        if (what == 1) {
            fields.erase(fields.begin() + static_cast<long>(which));
            done += " goes\n";
        } else if (what == 2) {
            one.variable = free_name();
            done += std::string(" is called ") + one.variable + '\n';
        } else if (what == 3) {
            // The other field can be the same one, and then nothing changes.
            std::swap(one.variable, fields[any(fields.size())].variable);
            done += std::string(" changes its name with ") + one.variable + '\n';
        } else {
            const field &kind = what == 4 ? TEXT : any(2) ? NUMBER : COUNTER;
            one.type = kind.type;
            one.element = kind.element;
            // A counter keeps its storage 3. The other kinds get 1 or 2 by chance, so a value also
            // has to move between default.persistent and default.local.
            one.storage = kind.storage == 3 ? 3 : 1 + static_cast<int>(any(2));
            done += " is element " + std::to_string(one.element) + ", kept as " +
                    std::to_string(one.storage) + '\n';
        }
    };
    // Reads a page's file directly from where the field's storage puts it. A 0 is taken for empty,
    // as a number field without input may hold it; the numbers typed below are at least 2, so none
    // of them is mistaken for it.
    const auto value_at = [this](int page, const field &one) {
        const auto values = kvn_cfg_read((job.capture + "/cmd/" + img_mng_gen_file_id(page)).c_str());
        const kvn_cfg_item *const item = kvn_cfg_search_item(
            values->root,
            std::string("default.") + (one.storage == 1 ? "persistent." : "local.") + one.variable);
        return !item ? "none" : name_cfg_text(*item) == "0" ? "" : name_cfg_text(*item);
    };

    std::filesystem::remove(directory + "/image-names"); // which uses one
    // Each round makes one to three changes and saves them together, then compares the fields with
    // the account of what was typed. It stops after the first round that fails, and done tells all
    // the steps up to there.
    for (int i = 0; i < 40 && !HasFailure(); ++i) {
        for (size_t changes = 1 + any(3); changes; --changes)
            change();
        job_files files;
        ASSERT_TRUE(files.load(directory));
        // The braces copy only the field part of each entry, which is what the form is written
        // from.
        set_fields(files.path(), {fields.begin(), fields.end()});
        ASSERT_EQ(job_make_save(files, job), "") << done;
        // Opening the store, loading the names and counting come after the save and before the
        // comparison, since value_at reads the files of the pages without opening the job itself.
        const auto store = img_store_open(job.capture).store;
        img_names names;
        ASSERT_EQ(names.load(store, job.id), "");
        file_list_calc_nth(*store->list);
        for (typed_field &one : fields) {
            // Nothing is typed into a counter and nothing is compared. What was typed before stays
            // in the account, though, and is checked when the field becomes a text or a number
            // again. is_new is left as it is for that moment, too.
            if (one.element == ELEMENT_COUNTER)
                continue;
            // The flag is read and cleared once for both pages. Clearing it inside the inner loop
            // would make the second page compare itself with an empty text.
            const bool is_new = std::exchange(one.is_new, false), is_typed = any(3) == 0;
            const int number = static_cast<int>(any(1000)) + 1;
            for (const int page : {1, 2}) {
                std::string &typed = one.typed[page - 1];
                if (is_new) // it has what one of its name had that has gone
                    typed = value_at(page, one);
                EXPECT_EQ(value_at(page, one), typed) << done << one.variable << " of page " << page;
                if (!is_typed)
                    continue;
                // Numbers stay plain; a text gets the prefix in about half of the cases, so that
                // some texts fit a number field later and some do not. With number 41, page 1 gets
                // 42 and page 2 gets 43, which would show values that have changed pages.
                typed = (one.type == INDEX_INT || any(2) ? "" : "No. ") + std::to_string(number + page);
                ASSERT_EQ(img_page_set_results(*store, page, {{one.variable, typed}}), 0);
                done += typed + " is typed into " + one.variable + '\n';
            }
        }
    }
}

// The form of new pages begins with the first choice of a list, and shows it at the others, too.
TEST_F(titled_job, has_what_its_form_shows_at_pages_that_were_there_before_a_field)
{
    job_files files;
    ASSERT_TRUE(files.load(directory));
    set_fields(files.path(), {{"1", "title"}, {"2", "paper"}});
    // The values with which a new page begins. The two pages are older than the field, and must
    // get white from here all the same, while the title that was typed stays.
    std::ofstream(files.file("page-index"))
        << "version=1\ngroup default { group local { string paper \"white\" } }\n";
    ASSERT_EQ(job_make_save(files, job), "");
    EXPECT_EQ(value("paper") + ' ' + value("title"), "white Omega");
}

TEST_F(titled_job, has_no_file_with_another_value_than_the_one_that_was_typed)
{
    job_files files;
    ASSERT_TRUE(files.load(directory));
    const auto save_names = [&](const char *format, const char *name) {
        std::ofstream(files.file("image-names"))
            << "version=1\nImageNames { " << format << " { int active 1 string name \"" << name << "\" } }\n";
        ASSERT_EQ(job_make_save(files, job), "");
    };
    set_fields(files.path(), {{"1", "title", INDEX_INT, ELEMENT_SPIN}});
    // Omega at page 1 does not fit %d, so no file may be made, not even that of page 2. The
    // message belongs to page 1 alone: page 2 has no title, and an empty one is no error.
    for (const char *const format : {"image", "shipyard_01"}) {
        save_names(format, "%d(title)-%d(page_number)");
        EXPECT_THAT(finalize(job, home / "images", FINALIZE_STATUS_ERROR), IsEmpty());
        const auto told = img_msg_check(job.capture, "0000/0001").messages;
        ASSERT_EQ(told.size(), 1);
        EXPECT_EQ(told[0].text, "Does not fit: Omega");
        EXPECT_TRUE(img_msg_check(job.capture, "0000/0002").messages.empty());
    }
    // The value is stored while year is no number yet, and the form makes it one afterwards. As it
    // belongs to the whole job and not to a page, the complaint is looked for in create.log.
    ASSERT_EQ(job_make_set_values(files, {{"year", "1890/91"}}), ""); // of the whole job
    set_fields(files.path(), {{"1", "year", INDEX_INT, ELEMENT_SPIN}}, false);
    save_names("image", "%d(year)-%d(page_number)");
    EXPECT_THAT(finalize(job, home / "images", FINALIZE_STATUS_ERROR), IsEmpty());
    EXPECT_THAT(read_text(job.capture + "/log/create.log"), HasSubstr("year: Does not fit: 1890/91"));

    // Neither value fits its field even now, but no name uses them, so the job must be finished.
    save_names("image", "%d(page_number)"); // which no field can spoil
    EXPECT_THAT(finalize(job, home / "images"), UnorderedElementsAre("Letters/1.jpg", "Letters/2.jpg"));
}

// Where bar codes are numbers, names can fill them up with zeros.
TEST_F(titled_job, can_have_a_number_where_bar_codes_are_read)
{
    job_files files;
    ASSERT_TRUE(files.load(directory));
    set_fields(files.path(), {{"1", "barcode_1", INDEX_INT, ELEMENT_SPIN}});
    std::ofstream(files.file("image-names")) << "version=1\nImageNames { image { int active 1 string name "
                                                "\"%05d(barcode_1)-%d(page_number)\" } }\n";
    ASSERT_EQ(job_make_save(files, job), "");
    // Only page 1 has a code. With five digits 815 becomes 00815, and the missing one of page 2
    // counts as 0 and becomes 00000.
    value("barcode_1", "815");
    EXPECT_THAT(finalize(job, home / "images"),
                UnorderedElementsAre("Letters/00815-1.jpg", "Letters/00000-2.jpg"));
}

TEST_F(titled_job, goes_on_with_the_fields_of_its_pages_when_their_first_values_are_damaged)
{
    job_files files;
    ASSERT_TRUE(files.load(directory));
    set_fields(files.path(), {{"1", "title"}, {"2", "paper"}});
    ASSERT_EQ(job_make_save(files, job), "");
    // Damages the file of the job itself, not the working copy. The next line opens the job, and
    // page 2 must then have the new field although its first value cannot be read.
    std::ofstream(directory + "/page-index") << "version=1\ngroup default { group lo";
    value("title");
    EXPECT_THAT(read_text(job.capture + "/cmd/0000/0002"), HasSubstr("paper"));
}

TEST_F(titled_job, never_has_the_values_of_its_pages_under_the_name_of_another_field)
{
    job_files files;
    ASSERT_TRUE(files.load(directory));
    const auto save = [&](const char *first, const char *second) {
        // The ids stay in place while the names change, so saving them the other way round swaps
        // the names of two fields that both have a value.
        set_fields(files.path(), {{"1", first}, {"2", second}});
        return job_make_save(files, job);
    };
    ASSERT_EQ(save("title", "place"), "");
    value("place", "Wien");
    // The child works on the same files on disk but has its own copy of is_killed. Its save should
    // end inside renameat2 with status 0, between the exchange of the folders and whatever
    // follows. If it gets past the save, it ends with 1, and the parent's check of the status
    // fails.
    const pid_t killed = fork();
    if (killed == 0) {
        is_killed = true;
        save("place", "title");
        _exit(1); // it should be dead
    }
    int status = 0;
    ASSERT_EQ(waitpid(killed, &status, 0), killed);
    ASSERT_EQ(status, 0);
    const std::string text = value("title") + ' ' + value("place");
    // Either form may be in place after the kill, but the values have to agree with it. If id 1 is
    // still the title, title and place are Omega and Wien; if the new names hold, they are Wien
    // and Omega.
    EXPECT_EQ(text, index_script_variables(directory, true).at("1") == "title" ? "Omega Wien" : "Wien Omega");
    // The save that was cut off is done again and must end with the new names, without swapping
    // the values twice.
    ASSERT_EQ(save("place", "title"), "");
    EXPECT_EQ(value("title") + ' ' + value("place"), "Wien Omega");
}

TEST_F(titled_job, keeps_the_titles_when_their_variable_gets_another_name)
{
    job_files files;
    ASSERT_TRUE(files.load(directory));
    // The form and the names of the files both use the variable, so both are changed before the
    // save. The id in the form stays, and by it the value is found again. If a file did not have
    // the word, replace would throw.
    for (const char *const file : {"page-index-script", "image-names"}) {
        std::string text = read_text(files.file(file));
        text.replace(text.find("title"), 5, "subject");
        std::ofstream(files.file(file)) << text;
    }
    ASSERT_EQ(job_make_save(files, job), "");
    EXPECT_EQ(value("subject"), "Omega");
    EXPECT_EQ(value("title"), "none");
}

TEST_F(titled_job, calls_its_document_by_the_title_of_the_first_page)
{
    EXPECT_THAT(finalize(job, home / "images"), UnorderedElementsAre("Letters/Omega.pdf"));
    // Three pages share the one document, and its name must not be reported as a double one for
    // that.
    EXPECT_EQ(index_test_run(directory, 3).double_name, "");
}

class job_store : public jobs_home
{
};

TEST_F(job_store, a_new_job_is_listed_with_all_that_it_needs)
{
    // Quotes, a percent sign and a letter outside ASCII must come back unchanged, so the name may
    // neither end a quoted text early nor be taken for a format.
    const job_place made = make("default", "Über \"x\" %d");
    ASSERT_EQ(list().size(), 1);
    const job_row row = list()[0];
    EXPECT_EQ(row.name, "Über \"x\" %d");
    EXPECT_EQ(row.state, JOB_READABLE);
    EXPECT_EQ(row.template_id, "default");
    EXPECT_EQ(row.place.capture, made.capture);
    EXPECT_EQ(clv_job_check_version(made.capture), 0);
    EXPECT_THAT(read_text(made.pointer), HasSubstr("JOB_VERSION = \"600\""));
    EXPECT_TRUE(std::filesystem::is_empty(home / "tmp")); // no working copy stays
}

// The main program keeps masks and settings of the open job beside what the job window edits.
TEST_F(job_store, what_could_not_be_finalized_is_refused_before_it_has_a_page)
{
    job_place made;
    std::string long_name;
    // Each character takes four bytes in UTF-8, so 60 of them make 240 bytes.
    for (int i = 0; i < 60; ++i)
        long_name += "\U0001F4C1";
    EXPECT_THAT(job_make("default", {{"job_name", long_name}}, made), HasSubstr("too long"));
    EXPECT_THAT(job_make("default", {{"finalize_path", home / "Nachlass \"Meier\""}}, made),
                HasSubstr(": \""));
    EXPECT_THAT(job_make("default", {{"finalize_path", home / "a\nb"}}, made), HasSubstr(": \\n"));
    EXPECT_THAT(job_make("default", {{"finalize_path", home / "a\\b"}}, made), HasSubstr(": \\"));

    const std::string path = home / "job-templates/default/index-strings";
    const auto strings = kvn_cfg_new(path.c_str(), LOCK_MODE_NONE);
    // Switches on the trace log in the template itself. The name of 200 letters is then refused
    // with a message about the trace log.
    kvn_cfg_id_set_str(strings->root, "IndexStrings.Default.__var_trace_log_on__.def", "1");
    ASSERT_EQ(kvn_cfg_write(*strings), 0);
    EXPECT_THAT(job_make("default", {{"job_name", std::string(200, 'n')}}, made), HasSubstr("Trace log"));
    // Each refusal has to come before something is made: there is no job in the list and not even
    // the folder for captures.
    EXPECT_TRUE(list().empty());
    EXPECT_FALSE(std::filesystem::exists(home / "capture"));
}

TEST_F(job_store, saving_keeps_what_others_have_changed_meanwhile)
{
    const job_place made = make("default", "Letters");
    const std::string directory = kvn_cfg_gen_job_files_path(made.capture.c_str());
    const auto write = [&](const std::string &name, const std::string &text) {
        std::ofstream(directory + '/' + name) << text;
    };
    write("gone", "1");
    write("edited", "1");
    job_files files;
    ASSERT_TRUE(files.load(directory));
    // These changes come after the load, so the store must tell them from its own. What only the
    // others touched stays theirs: kvn-mask is kept and gone is not brought back. Where both
    // wrote, in edited, the one who stores last wins.
    write("kvn-mask", "new");
    write("edited", "theirs");
    std::filesystem::remove(directory + "/gone");
    std::ofstream(files.file("edited")) << "ours";
    std::ofstream(files.file("added")) << "ours";
    ASSERT_TRUE(files.store(directory));
    EXPECT_EQ(read_text(directory + "/kvn-mask"), "new");
    EXPECT_EQ(read_text(directory + "/edited"), "ours");
    EXPECT_EQ(read_text(directory + "/added"), "ours");
    EXPECT_FALSE(std::filesystem::exists(directory + "/gone"));
}

// Whoever looks while a job is changed sees it as it was, or as it will be.
TEST_F(job_store, a_job_is_whole_at_every_moment)
{
    const job_place made = make("default", "name 0");
    // The second round makes the exchange fail, so the other way of replacing a folder is held to
    // the same rule. It starts with name 20 from the first round.
    for (const bool simple : {false, true}) {
        is_simple_disk = simple;
        std::atomic<bool> is_over = false;
        std::thread changes([&] {
            for (int i = 1; i <= 20; ++i)
                EXPECT_EQ(job_make_change(made, {{"job_name", "name " + std::to_string(i)}}), "");
            is_over = true;
        });
        int looks = 0, broken = 0;
        // Reads the job as fast as it can while the thread changes it. A row that is not readable
        // or has no proper name counts as broken, and a single one fails the test.
        for (; !is_over; ++looks) {
            const job_row row = job_row_read(made.pointer, 600);
            broken += row.state != JOB_READABLE || !row.name.starts_with("name ");
        }
        changes.join();
        is_simple_disk = false;
        // Without enough looks the zero below would prove little, as the reader might have missed
        // the changes.
        EXPECT_GT(looks, 20);
        EXPECT_EQ(broken, 0);
        EXPECT_EQ(job_row_read(made.pointer, 600).name, "name 20");
    }
}

TEST_F(job_store, two_who_change_a_job_at_once_lose_nothing)
{
    const std::string directory = kvn_cfg_gen_job_files_path(make("default", "x").capture.c_str());
    const auto change = [&](const char *name) {
        for (int i = 1; i <= 20; ++i) {
            // Loads the job anew in each round and touches just its own file. The other thread
            // stores between this load and this store at times, and its number must not fall back
            // to the one that was loaded here.
            job_files files;
            EXPECT_TRUE(files.load(directory));
            EXPECT_TRUE(std::filesystem::exists(files.file("image-names")));
            std::ofstream(files.file(name)) << i;
            EXPECT_TRUE(files.store(directory));
        }
    };
    std::thread other([&] { change("other"); });
    change("one");
    other.join();
    EXPECT_EQ(read_text(directory + "/one"), "20");
    EXPECT_EQ(read_text(directory + "/other"), "20");
}

// A program that tidies up has taken the working copy away.
TEST_F(job_store, nothing_takes_the_place_of_what_cannot_be_read)
{
    const job_place made = make("default", "x");
    const std::string directory = kvn_cfg_gen_job_files_path(made.capture.c_str());
    job_files files;
    ASSERT_TRUE(files.load(directory));
    // The working copy is gone, so storing it would empty the job. Storing, making a job and
    // making a template from it must all fail, and the calls below show that the job and the
    // default template still work.
    std::filesystem::remove_all(files.path());
    EXPECT_FALSE(files.store(directory));
    job_place none;
    EXPECT_NE(job_store_create(files, job_record(), home / "capture", none), "");
    EXPECT_NE(job_store_save_template(files, job_record(), "default"), "");
    EXPECT_EQ(list().size(), 1);
    EXPECT_EQ(job_make_change(made, {}), "");
    EXPECT_EQ(job_make_change(make("default", "z"), {}), "");

    // The text breaks off inside a quoted value. A change must be refused, because writing the job
    // anew would lose the folder that can still be read in it.
    std::ofstream(directory + "/job-index") << "version=1 string finalize_path \"/scans";
    EXPECT_NE(job_make_change(made, {{"job_name", "new"}}), "");
    EXPECT_THAT(read_text(directory + "/job-index"), HasSubstr("/scans"));
}

// Programs with other homes number their jobs by the same clock.
TEST_F(job_store, a_capture_directory_is_never_shared)
{
    const long last = std::stol(make("default", "x").id);
    // Occupies the next nine ids as if other programs had made jobs there. The new job has to pass
    // over them and gets last + 10 or a later one.
    for (long id = last + 1; id < last + 10; ++id)
        std::filesystem::create_directories(home / "capture/" + std::to_string(id) + "/job");
    const job_place made = make("default", "y");
    EXPECT_GE(std::stol(made.id), last + 10);
    std::filesystem::remove(home / "capture/" + std::to_string(last + 11));
    // Without this folder the job's own file cannot be written, so making the job fails after ids
    // were tried. Tidying up afterwards must not remove a directory that was there before, which
    // the last loop checks.
    std::filesystem::remove_all(home / "jobs"); // no job can be made
    for (long id = last + 11; id < last + 20; ++id)
        std::filesystem::create_directories(home / "capture/" + std::to_string(id) + "/job");
    job_place none;
    EXPECT_NE(job_make("default", {}, none), "");
    for (long id = last + 1; id < last + 20; ++id)
        EXPECT_TRUE(std::filesystem::exists(home / "capture/" + std::to_string(id) + "/job")) << id - last;
}

TEST_F(job_store, jobs_travel_to_other_machines)
{
    const job_place made = make("default", "Letters");
    add_pages(made, home, 1);
    EXPECT_EQ(job_export(made, home / "stick"), "");
    EXPECT_EQ(job_export(made, home / "stick"), ""); // again, in place of the first
    EXPECT_NE(job_export(made, made.capture + "/inside"), "");

    job_place copy;
    EXPECT_NE(job_import(home / "jobs", home / "capture", copy), ""); // no job
    ASSERT_EQ(job_import(home / "stick/" + made.id, home / "capture", copy), "");
    EXPECT_NE(copy.id, made.id);
    EXPECT_EQ(list().size(), 2);
    // Not every program says with which version it has written a job.
    for (const char *file : {"job/job", "job/default/job"}) {
        std::string text = read_text(copy.capture + '/' + file);
        // Erases from the line break before the word up to the one behind it, so one break stays
        // and the neighbouring lines do not run together.
        for (size_t at; (at = text.find("VersionId")) != text.npos;)
            text.erase(text.rfind('\n', at), text.find('\n', at) - text.rfind('\n', at));
        std::ofstream(copy.capture + '/' + file) << text;
    }
    for (const job_row &row : list())
        EXPECT_EQ(row.state, JOB_READABLE) << row.info;
    // Finalize knows a job of an older version by its id, too.
    KVN_ENV.path_jobs_510 = home / "older";
    std::filesystem::create_directory(home / "older");
    // The id is now in use only in the folder of the older version. The import has to look there
    // as well and give the job another id.
    std::filesystem::rename(made.pointer, home / "older/" + made.id + ".kvn-job");
    job_place third;
    ASSERT_EQ(job_import(home / "stick/" + made.id, home / "other", third), "");
    EXPECT_NE(third.id, made.id);
    std::filesystem::remove(third.pointer);
    // It was deleted here, and comes back.
    std::filesystem::remove(home / "older/" + made.id + ".kvn-job");
    // This file marks the old id as deleted. The job that comes back must not be taken for the
    // deleted one, so its status has to be none.
    home.file("finalize/" + made.id + ".finalize-deleted", "");
    ASSERT_EQ(job_import(home / "stick/" + made.id, home / "other", third), "");
    EXPECT_EQ(finalize_get_status(third.id), FINALIZE_STATUS_NONE);
    EXPECT_EQ(read_text(copy.capture + "/images/0000/0001"), read_text(made.capture + "/images/0000/0001"));
    EXPECT_THAT(read_text(copy.capture + "/job/job-info"), HasSubstr(copy.id));

    // The stop is asked for at the first report of progress. A stopped import returns an empty
    // text, just like a successful one, so the caller has to look at copy.id, which is empty here.
    std::stop_source stop; // in the middle: nothing is left
    EXPECT_EQ(job_import(home / "stick/" + made.id, home / "capture", copy,
                         {.stop = stop.get_token(), .progress = [&](int) { stop.request_stop(); }}),
              "");
    EXPECT_EQ(copy.id, "");
    EXPECT_EQ(list().size(), 2);
}

TEST_F(job_store, an_export_has_every_page_of_its_list_while_others_scan_and_delete)
{
    const job_place made = make("default", "Letters");
    add_pages(made, home, 30);
    // Adds a page before it deletes the first one, so the list never has fewer than the 30 pages
    // it began with. The thread is asked to stop and joined when it goes out of scope, and that
    // happens before made is destroyed.
    const std::jthread others([&](const std::stop_token &stop) {
        const auto store = img_store_open(made.capture).store;
        while (!stop.stop_requested()) {
            add_pages(made, home, 1);
            EXPECT_EQ(img_mng_del(store, file_list_first(*store->list)), 0);
        }
    });
    for (int number = 0; number < 10; ++number) {
        ASSERT_EQ(job_export(made, home / "stick"), "") << number;
        const auto exported = img_store_open(home / "stick/" + made.id).store;
        ASSERT_TRUE(exported);
        EXPECT_GE(file_list_used(*exported->list), 30);
        // Looks for the image and the preview of each page in the exported list. A list copied at
        // another moment than its files would name pages that are missing.
        EXPECT_THAT(file_list_check_files_presence(*exported, IMAGE_PRESENT | PREVIEW_PRESENT),
                    testing::IsEmpty());
        std::filesystem::remove_all(home / "stick");
    }
}

TEST_F(job_store, jobs_on_a_removable_drive_are_found_under_its_new_name)
{
    global_prop.portable = true;
    const std::string before = home / "yesterday", now = home / "today";
    KVN_ENV.home = before + "/Dravex";
    job_place made;
    ASSERT_EQ(job_make("default", {{"job_name", "Letters"}, {"finalize_path", before + "/Scans"}}, made), "");
    add_pages(made, home, 1);
    // Moves the job, its pages and the target folder at once, as a drive with a new name does. The
    // old path is then made again, so writing to it would succeed. The files must come to Scans
    // below today, and the old folder must stay empty.
    std::filesystem::rename(before, now);
    std::filesystem::create_directories(before + "/Scans"); // a folder of this computer
    KVN_ENV.home = now + "/Dravex";
    ASSERT_EQ(list().size(), 1u);
    EXPECT_EQ(list()[0].name, "Letters");
    EXPECT_EQ(list()[0].place.capture, now + "/Dravex/Dravex/capture/" + made.id);
    EXPECT_THAT(finalize(made, now), Contains("Scans/Letters/Letters-0001.jpg"));
    EXPECT_TRUE(std::filesystem::is_empty(before + "/Scans"));
    global_prop.portable = false;
}

// Renamed with its user, or on another disk now; some move it by copying, and remove the old one later.
TEST_F(job_store, jobs_move_with_their_home)
{
    // The last value tells where the job is expected: in the new home, or still in the old one
    // because the work went on there.
    const struct {
        const char *how;
        bool is_copied, is_newer_there, is_found_here;
    } cases[] = {{"renamed", false, false, true},
                 {"copied", true, false, true},
                 {"copied, and worked on in the old place since", true, true, false}};
    // Sets the home, the folder of jobs and the path for images as they would be for this user.
    // The paths change with each call, so what is needed from the old home is kept in done and
    // made.
    const auto use = [this](const std::string &user) {
        KVN_ENV.home = home / (user + "/Dravex 6.00");
        KVN_ENV.path_drx_jobs = KVN_ENV.home + "/jobs";
        std::filesystem::create_directories(KVN_ENV.path_drx_jobs);
        kvn_env_set(SYM_PATH, "DEFAULT_IMAGE_PATH", (KVN_ENV.home + "/capture").c_str());
    };
    for (const auto &c : cases) {
        const std::string name = c.how, before = name + " before", now = name + " now";
        use(before);
        job_place made;
        const std::string done = KVN_ENV.home + "/images";
        ASSERT_EQ(job_make("default", {{"job_name", "Letters"}, {"finalize_path", done}}, made), "");
        add_pages(made, home, 1);
        std::filesystem::copy(home / before, home / now, std::filesystem::copy_options::recursive);
        if (!c.is_copied)
            std::filesystem::remove_all(home / before);
        else
            std::filesystem::last_write_time(made.capture + "/file-list",
                                             std::filesystem::file_time_type::clock::now() +
                                                 std::chrono::seconds(c.is_newer_there ? 9 : -9));
        use(now);
        const std::vector<job_row> rows = list();
        ASSERT_EQ(rows.size(), 1u) << c.how;
        EXPECT_EQ(rows[0].name, "Letters") << c.how;
        EXPECT_EQ(rows[0].place.capture,
                  c.is_found_here ? KVN_ENV.home + "/capture/" + made.id : made.capture)
            << c.how;
        const std::string index = kvn_cfg_gen_job_files_path(rows[0].place.capture.c_str(), "job-index");
        // The folder for finished files lay inside the old home, so its path has to change
        // together with the job, or stay as it was where the job is used in the old place.
        EXPECT_THAT(read_text(index), HasSubstr(c.is_found_here ? KVN_ENV.home + "/images" : done)) << c.how;
    }
}

TEST_F(job_store, an_export_has_all_pages_or_fails)
{
    const job_place made = make("default", "Letters");
    add_pages(made, home, 1);
    // The pages now lie elsewhere and are reached by a link. The export has to follow it and hold
    // the pages themselves, not a link that leads nowhere on another machine.
    std::filesystem::rename(made.capture + "/images", home / "other-disk");
    std::filesystem::create_directory_symlink(home / "other-disk", made.capture + "/images");
    ASSERT_EQ(job_export(made, home / "stick"), "");
    const std::string page = "/images/0000/0001", exported = home / "stick/" + made.id + page;
    EXPECT_EQ(read_text(exported), read_text(made.capture + page));

    // The second page is a link without a target. The export must fail, and as the earlier one is
    // still complete afterwards, it may not be removed before the new one has succeeded.
    std::filesystem::create_symlink(home / "not-mounted", made.capture + "/images/0000/0002");
    EXPECT_NE(job_export(made, home / "stick"), "");
    EXPECT_TRUE(std::filesystem::exists(exported)); // the last one stays
}

TEST_F(job_store, an_export_replaces_nothing_but_an_older_one_of_the_same_job)
{
    const job_place made = make("default", "Letters");
    add_pages(made, home, 1);
    ASSERT_EQ(job_export(made, home / "stick"), "");
    // The id is the same but the capture folder and one page are not, so the folder on the stick
    // has the name this job would use and yet belongs to another.
    job_place others = made; // two homes have imported it, and each works on
    others.capture = home / "others";
    std::filesystem::copy(home / "stick/" + made.id, others.capture,
                          std::filesystem::copy_options::recursive);
    home.file("others/images/0000/0001", "another page");

    const std::string page = "/images/0000/0001", first = home / "stick/" + made.id, next = first + ".2";
    // The first export is left alone, and this one goes beside it with .2 at its end. Exported
    // again, it finds its own older export there and replaces that, so no .3 appears.
    ASSERT_EQ(job_export(others, home / "stick"), "");
    EXPECT_EQ(read_text(first + page), read_text(made.capture + page));
    EXPECT_EQ(read_text(next + page), "another page");
    home.file("others/images/0000/0001", "a corrected page");
    ASSERT_EQ(job_export(others, home / "stick"), "");
    EXPECT_EQ(read_text(next + page), "a corrected page");
    EXPECT_FALSE(std::filesystem::exists(first + ".3"));

    // Somebody works in the export itself.
    std::filesystem::last_write_time(home.file("stick/" + made.id + page, "a new page"),
                                     std::filesystem::file_time_type::clock::now() + std::chrono::seconds(2));
    // The page in the export is newer than the job's own. Replacing it would lose that work, and
    // .2 belongs to the other job, so the export goes to .3.
    ASSERT_EQ(job_export(made, home / "stick"), "");
    EXPECT_EQ(read_text(first + page), "a new page");
    EXPECT_TRUE(std::filesystem::exists(first + ".3"));

    // In the parent folder the export would get the name of the capture folder itself, so the job
    // would be replaced by its own copy. It has to be refused with its pages untouched.
    EXPECT_NE(job_export(made, std::filesystem::path(made.capture).parent_path()), "");
    EXPECT_TRUE(std::filesystem::exists(made.capture + page));
    // A link that leads to itself, first as the target and then among the images. Both must end in
    // an error and not in an endless walk.
    std::filesystem::create_symlink("loop", home / "loop");
    EXPECT_NE(job_export(made, home / "loop"), "");
    std::filesystem::create_symlink("loop", made.capture + "/images/loop");
    EXPECT_NE(job_export(made, home / "stick"), "");
}

TEST_F(job_store, a_template_of_the_users_own_is_used_again)
{
    const job_place made = make("PDF", "Deeds");
    // The name becomes a folder below the templates, so one that leads out of them is refused.
    EXPECT_NE(job_make_template(made, "../outside"), "");
    ASSERT_EQ(job_make_template(made, "My deeds"), "");
    const job_place next = make("My deeds", "More");
    EXPECT_EQ(job_row_read(next.pointer, 600).template_id, "My deeds");
    EXPECT_THAT(read_text(kvn_cfg_gen_job_files_path(next.capture.c_str(), "image-names")),
                HasSubstr("pdfassemble"));
    EXPECT_EQ(job_row_read(make("none of that name", "x").pointer, 600).template_id, "default");

    job_place unnamed; // its files must not go where those of the first one are
    // Without a name in the call the job is called by its own id, not by the name of the job from
    // which the template was made.
    ASSERT_EQ(job_make("My deeds", {}, unnamed), "");
    EXPECT_EQ(job_row_read(unnamed.pointer, 600).name, unnamed.id);
    EXPECT_THAT(read_text(kvn_cfg_gen_job_files_path(unnamed.capture.c_str(), "job-index")),
                HasSubstr("job_name   \"" + unnamed.id));
}

TEST_F(job_store, a_template_ships_only_when_its_maker_says_so)
{
    const job_place made = make("default", "Letters"); // from one that does
    // The first round leaves the record as it is, and the template must not ship, although the job
    // came from one that does. The second round sets the flag and saves under the same name,
    // replacing the first.
    for (const bool ships : {false, true}) {
        job_files files;
        ASSERT_TRUE(files.load(kvn_cfg_gen_job_files_path(made.capture.c_str())));
        const auto record = kvn_cfg_open(files.file("job").c_str(), LOCK_MODE_NONE);
        if (ships) // as the box in the dialog stores it
            kvn_cfg_id_set_int(record->root, "Job.DefaultTemplate", 1);
        ASSERT_EQ(kvn_cfg_write(*record), 0);
        ASSERT_EQ(job_make_save_template(files, "Letters"), "");
        const auto all = job_template_list();
        const auto letters = std::ranges::find(all, "Letters", &job_template::id);
        ASSERT_NE(letters, all.end());
        EXPECT_EQ(letters->ships, ships);
    }
}

TEST_F(job_store, a_job_of_version_4_becomes_one_of_today)
{
    const job_place pages = make("default", "x"); // the pages are as they were
    add_pages(pages, home, 2);
    std::filesystem::create_directory(home / "old");
    std::filesystem::create_directory(KVN_ENV.path_jobs_500 = home / "older");
    std::filesystem::copy(pages.capture + "/file-list", home / "old/Deeds.file-list");
    // The script counts from 7 in steps of 1. The check further down asks for image_pos 2, so the
    // name has to be 7 + 1 * 2 = 9, that is p9.
    const std::string script =
        home.file("names.drx-num-script", "def { int step = 1; }\ninit { int count = 7; }\n"
                                          "exec { sprintf(image_name, \"p%d\", count + step * image_pos); }");
    const std::string old =
        home.file("older/17.drx-kvn-job", "version 1\nstring JOB_NAME = \"Deeds\"\npath JOB_PATH = "
                                          "\"$(DEFAULT_IMAGE_PATH)/../old\"\npath NUM_SCRIPT = \"" +
                                              script + "\"\n");
    // The list shows today's job and the old one, which can be seen but has to be converted before
    // it is used.
    ASSERT_EQ(list().size(), 2);
    EXPECT_EQ(list().back().state, JOB_OLD_FORMAT);
    ASSERT_EQ(convert_job(old), 0);
    const job_place now = job_place_of(convert_job_new_file(old));
    EXPECT_EQ(job_make_change(now, {}), "");
    const job_row row = job_row_read(now.pointer, 510);
    EXPECT_EQ(row.name, "Deeds");
    EXPECT_EQ(row.state, JOB_READABLE);
    const auto names = name_new_from_file(kvn_gen_num_script_path(now.capture.c_str()).c_str());
    ASSERT_EQ(names->error, NAME_ERR_NONE) << name_get_error_str(*names, "");
    name_exec_script(*names, "converted_image_name", {.image_pos = 2, .images = 3});
    EXPECT_EQ(name_symtab_get(names->symtab, "image_name")->text, "p9");

    // Another one in its directory would take its pages.
    const std::string other = home.file("older/18.drx-kvn-job", "version 1\nstring JOB_NAME = \"Wills\"\n"
                                                                "path JOB_PATH = \"" +
                                                                    home / "old" + "\"\n");
    // Gives the second job a list of its own in the directory of the first. Converting it must
    // fail, and the job that was converted before keeps its name.
    std::ofstream(home / "old/Wills.file-list") << "pages";
    EXPECT_NE(convert_job(other), 0);
    EXPECT_EQ(job_row_read(now.pointer, 510).name, "Deeds");

    std::filesystem::remove(now.pointer);
    // Returns 0 again because the old job has been converted already. The new one was removed
    // since, and must not come back by that.
    EXPECT_EQ(convert_job(old), 0); // it was before
    EXPECT_FALSE(std::filesystem::exists(now.pointer));
}

TEST_F(job_store, a_job_of_version_4_without_a_script_leaves_its_images)
{
    const job_place pages = make("default", "x");
    add_pages(pages, home, 2);
    // Turns a job of today into what an old one leaves behind: the list has the job's name in
    // front, and neither the job folder nor the file that points to it exists. The apostrophe has
    // to survive the conversion and the names of the finished files.
    std::filesystem::rename(pages.capture + "/file-list", pages.capture + "/L'Aquila.file-list");
    std::filesystem::remove_all(pages.capture + "/job");
    std::filesystem::remove(pages.pointer);
    const std::string old =
        home.file("L'Aquila.drx-kvn-job",
                  "version 1\nstring JOB_NAME = \"L'Aquila\"\nstring JOB_PATH = \"" + pages.capture + "\"\n");
    ASSERT_EQ(convert_job(old), 0);
    const job_place now = job_place_of(convert_job_new_file(old));
    ASSERT_EQ(job_make_change(now, {}), "");
    EXPECT_THAT(finalize(now, home / "images"),
                UnorderedElementsAre("L'Aquila/L'Aquila-0001.jpg", "L'Aquila/L'Aquila-0002.jpg"));
}

// As a colleague's old server has it. GTK reads beyond the end of such a text.
TEST_F(job_store, a_template_whose_folder_is_named_in_latin_1_can_be_shown_and_used)
{
    // A lone byte fc is no valid UTF-8. The id keeps it, because the folder is found by just these
    // bytes, while the name to be shown has the replacement character U+FFFD in its place.
    const std::string id = "Depot M\xfc";
    const std::filesystem::path templates = KVN_ENV.path_drx_job_templates;
    std::filesystem::copy(templates / "PDF", templates / id, std::filesystem::copy_options::recursive);
    const auto record = kvn_cfg_open((templates / id / "job").c_str(), LOCK_MODE_NONE);
    kvn_cfg_id_set_str(record->root, "Job.JobTemplateName", id.c_str());
    ASSERT_EQ(kvn_cfg_write(*record), 0);
    const auto all = job_template_list();
    const auto found = std::ranges::find(all, id, &job_template::id);
    ASSERT_NE(found, all.end());
    EXPECT_EQ(found->name, "Depot M\uFFFD");
    EXPECT_FALSE(make(id.c_str(), "Letters").capture.empty());
}

TEST_F(job_store, a_removed_template_comes_back_as_it_was)
{
    // Lists the ids with a plus for those offered for quick selection and a minus for the others,
    // so one comparison covers both.
    const auto names = [] {
        std::vector<std::string> all;
        for (const job_template &row : job_template_list())
            all.push_back(row.id + (row.quick_select ? "+" : "-"));
        return all;
    };
    ASSERT_THAT(names(), UnorderedElementsAre("default+", "Number+", "PDF+"));
    const auto all = job_template_list();
    const job_template pdf = *std::ranges::find(all, "PDF", &job_template::id);
    // The choice is changed before the template is removed. When it comes back it has a minus, so
    // removing it has kept this setting. The row in pdf still says what was true when it was read.
    EXPECT_TRUE(job_template_set_quick_select(pdf, false));
    EXPECT_TRUE(job_template_remove(pdf));
    EXPECT_THAT(names(), UnorderedElementsAre("default+", "Number+"));
    EXPECT_TRUE(job_template_bring_back(pdf));
    EXPECT_THAT(names(), UnorderedElementsAre("default+", "Number+", "PDF-"));

    // Every new job window begins with this one.
    EXPECT_FALSE(job_template_remove(*std::ranges::find(all, "default", &job_template::id)));
    // Even if its folder is deleted by hand, a job can be made from default once path_share leads
    // to the data that has it.
    std::filesystem::remove_all(home / "job-templates/default");
    KVN_ENV.path_share = data_path("");
    EXPECT_EQ(job_row_read(make("default", "Letters").pointer, 600).template_id, "default");
}

TEST_F(job_store, what_is_wrong_with_a_job_is_said_in_its_row)
{
    // Makes a fresh job for each kind of damage, so one does not cover up another, and returns the
    // state that its row shows.
    const auto state = [&](auto damage) {
        const job_place made = make("default", "x");
        damage(made);
        return job_row_read(made.pointer, 600).state;
    };
    const auto remove = [](const char *what) {
        return [what](const job_place &made) { std::filesystem::remove_all(made.capture + what); };
    };
    const auto append = [](const char *what, const char *text) {
        // The stream is opened without append, so the text replaces what the file had. The copies
        // caught here are pointers to literals, which stay valid.
        return [=](const job_place &made) { std::ofstream(made.capture + what) << text; };
    };
    // An empty path removes the whole capture folder. The next two lines take away less and less:
    // the folder with the job's files, then a single file in it. Both of these are reported alike.
    EXPECT_EQ(state(remove("")), JOB_NO_CAPTURE);
    EXPECT_EQ(state(remove("/job")), JOB_NO_FILES);
    EXPECT_EQ(state(remove("/job/job-dir-info")), JOB_NO_FILES);
    // The row is read for version 600, so a job written by 660 is reported as newer and not as
    // damaged. The next line has a file that cannot be read at all.
    EXPECT_EQ(state(append("/job/job", "version=1 group \"Job\" { int KvnVersionId 660 }")), JOB_NEWER);
    EXPECT_EQ(state(append("/job/default/job", "{")), JOB_UNKNOWN);
    // The file of the job is there but no longer says where its capture folder is, which is shown
    // like a folder that is missing.
    EXPECT_EQ(state([](const job_place &made) { std::ofstream(made.pointer) << "version 1\n"; }),
              JOB_NO_CAPTURE);
}
