/*
 * Finalizes one job with real programs, kills the runs at random moments and checks that a
 * finished name holds a whole file, old or new. The sizes from two undisturbed runs, one for each
 * set of pages, are the measure for what later runs leave. A round puts the pages in place, asks,
 * which also makes the command file, and then executes. Afterwards the run is either repeated to
 * its end or given up. The second test repeats a failed run after its finished files have been
 * taken away.
 */
#include "commands/user_talk.h"
#include "finalize/finalize_create_job_file.h"
#include "finalize/finalize_hidden.h"
#include "finalize/finalize_job.h"
#include "finalize/start_exec.h"
#include "job/custom_format.h"
#include "job/job_names.h"
#include "platform/data_path.h"
#include "platform/process.h"
#include "programs/installed.h"

#include <csignal>
#include <random>
#include <sys/wait.h>

namespace
{

// A row with settings is saved by SetUp as a custom format under its name; one without is
// activated by its name alone.
constexpr struct {
    const char *name;
    const char *settings = nullptr; // of a custom format
} FORMATS[] = {
    {"tif"},
    {"tiffassemble"},
    {"pdf"},
    {"pdfassemble"},
    {"tesseract"},
    {"tesseract_mpage"},
    {"picture", "fileformat:png+checksum:sha256+checksum_file:on"},
    {"tiff", "fileformat:tiff+multi_page:yes+checksum:sha256+checksum_file:on"},
    {"gif", "fileformat:gif+multi_page:yes"},
    {"document", "fileformat:pdf+multi_page:yes"},
    {"onepage", "fileformat:pdf+pdf_metadata:on"},
    {"searchable", "fileformat:pdf+pdf_searchable:yes"},
    {"pyramid", "fileformat:vips"},
};

// One job, finalized again and again with other pages, by the programs that make its files on every
// workplace.
class killed_formats : public finalize_job
{
protected:
    using sizes = std::map<std::string, std::uintmax_t>;

    void SetUp() override
    {
        for (const char *tool : {"convert", "exiftool", "pdftk", "tesseract", "vips"})
            if (!is_installed(tool))
                GTEST_SKIP() << "no " << tool;
        setenv("OMP_THREAD_LIMIT", "1", 1);
        user_talk_set({.message = [](const char *) {}, .ask = [](const char *, bool) { return true; }});
        global_prop.no_ask = true;
        std::filesystem::create_directory(folder / "image-formats");
        for (const auto &[name, settings] : FORMATS)
            if (settings) {
                ASSERT_EQ(custom_magick_save_format(
                              (folder / ("image-formats/" + std::string(name) + ".image-format")).c_str(),
                              {.settings = settings, .prefix = name}),
                          0);
            }
        // Loaded after the custom formats have been written into the same folder.
        ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
        KVN_ENV.path_scripte = data_path("scripte");
        job_index_fields fields;
        fields.built_in = {"xmp_title"};
        files.index_list = job_names_get_list(folder.path(), fields);
        make_pages(2);
        // Two different texts, so that the files made from them can be told apart by size. The
        // names have no ending, so the prefix jpeg: tells convert what to write.
        for (const char *text : {"Deed", "Bill of sale"})
            ASSERT_TRUE(process_run({"convert", "-size", "400x100", "xc:white", "-pointsize", "40",
                                     "-gravity", "center", "-annotate", "0", text, "jpeg:" + home / text})
                            .ok());
    }

    // Both pages get the same picture. make_pages has put files there already, hence the
    // permission to overwrite.
    void put_pages(bool is_other) const
    {
        for (int page : {1, 2})
            std::filesystem::copy_file(home / (is_other ? "Bill of sale" : "Deed"),
                                       home / ("c/images/" + id_of(page)),
                                       std::filesystem::copy_options::overwrite_existing);
    }

    // Removes the marker of the last round first, so that the request starts afresh, and then goes
    // on to the command file. The pages must be in place before.
    void ask() const
    {
        finalize_marker_remove("17");
        ASSERT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_QUEUED);
        ASSERT_EQ(finalize_marker_change("17", MARKER_NEW, MARKER_JOB), 0);
        ASSERT_EQ(finalize_create_job_file("17"), 0) << logs();
    }

    // False: it was killed.
    bool execute(unsigned microseconds) const
    {
        const pid_t pid = start_exec(finalize_marker_file("17", MARKER_JOB));
        if (microseconds) {
            g_usleep(microseconds);
            kill(pid, SIGKILL);
        }
        int status = 0;
        waitpid(pid, &status, 0);
        // A killed process passes here; one that ended by itself must have succeeded.
        EXPECT_TRUE(!WIFEXITED(status) || WEXITSTATUS(status) == 0) << logs();
        return WIFEXITED(status);
    }

    // Sizes by path. Names with a leading dot are left out unless asked for, and a hidden folder
    // is not entered, so what lies in it does not count as finished. The folder out must exist, or
    // the iterator throws.
    sizes finished(bool with_hidden = false) const
    {
        sizes all;
        for (std::filesystem::recursive_directory_iterator at(home / "out"), end; at != end; ++at)
            if (!with_hidden && at->path().filename().string().starts_with('.'))
                at.disable_recursion_pending();
            else if (at->is_regular_file())
                all[at->path()] = at->file_size();
        return all;
    }
};

} // namespace

// KVN_KILLS=50 for a long run with all formats, each time a different one.
TEST_F(killed_formats, finished_names_hold_whole_files)
{
    const char *const wanted = getenv("KVN_KILLS");
    const int kills = wanted ? atoi(wanted) : 1;
    std::mt19937 random(wanted ? std::random_device()() : 1);
    for (const auto &row : FORMATS) {
        if (!wanted && row.name != std::string_view("tesseract") && row.name != std::string_view("pyramid"))
            continue; // those whose programs write bit by bit
        SCOPED_TRACE(row.name);
        // Files of the format before would otherwise be counted among those of this one.
        std::filesystem::remove_all(home / "out");
        activate({row.name});
        build();
        sizes whole[2];
        std::chrono::microseconds longest{};
        for (const bool is_other : {false, true}) {
            put_pages(is_other);
            ASSERT_NO_FATAL_FAILURE(ask());
            const auto begin = std::chrono::steady_clock::now();
            ASSERT_TRUE(execute(0));
            // The second round overwrites the time of the first, so the run that replaces finished
            // files sets the range for the kills.
            longest = std::chrono::duration_cast<std::chrono::microseconds>(std::chrono::steady_clock::now() -
                                                                            begin);
            whole[is_other] = finished();
            ASSERT_FALSE(whole[is_other].empty());
        }
        for (int killed = 0; killed < kills && !HasFailure(); ++killed) {
            // The last whole run had the other pages, so the first killed one starts with Deed
            // again. Each run thus replaces files made from different pages, unless the one before
            // was given up.
            const bool is_other = killed % 2;
            put_pages(is_other);
            ASSERT_NO_FATAL_FAILURE(ask());
            // At least 1, as 0 would mean that the run is not killed.
            const bool is_through = execute(1 + random() % static_cast<unsigned>(longest.count()));
            for (const auto &[file, size] : finished())
                EXPECT_TRUE(size == whole[0][file] || size == whole[1][file]) << file << ' ' << size;
            if (random() % 2) {
                // Runs the same command file again if it was killed. Hidden names are compared
                // too, so nothing may be left over beside the new files.
                EXPECT_TRUE(is_through || execute(0));
                EXPECT_EQ(finished(true), whole[is_other]) << logs();
            } else {
                finalize_give_up("17", home / "c");
            }
            // This holds for hidden names as well: after giving up, no half-written file may
            // remain under any name.
            for (const auto &[file, size] : finished(true))
                EXPECT_TRUE(size == whole[0][file] || size == whole[1][file]) << file << ' ' << size;
        }
    }
}

TEST_F(killed_formats, a_pyramid_that_somebody_has_taken_is_made_again)
{
    activate({"pyramid"});
    build();
    put_pages(false);
    ASSERT_NO_FATAL_FAILURE(ask());
    const std::string page = home / ("c/images/" + id_of(2));
    // The second page is moved away and replaced by a text, so the run stops with the first
    // pyramid finished. It is awaited without execute, which would expect success.
    std::filesystem::rename(page, home / "away");
    home.file("c/images/" + id_of(2), "no picture");
    waitpid(start_exec(finalize_marker_file("17", MARKER_JOB)), nullptr, 0);
    ASSERT_TRUE(exists("out/Deeds/Deeds-0001.dzi")) << logs();
    std::filesystem::remove_all(home / "out/Deeds");
    std::filesystem::rename(home / "away", page);
    // The same command file must make the first page again, although the failed run had finished
    // it already. A pyramid is a .dzi file and its folder of tiles, so both are looked for.
    EXPECT_TRUE(execute(0));
    for (const char *file : {"Deeds-0001.dzi", "Deeds-0001_files", "Deeds-0002.dzi", "Deeds-0002_files"})
        EXPECT_TRUE(exists(std::string("out/Deeds/") + file)) << file;
}
