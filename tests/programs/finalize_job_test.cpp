#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "config/user_talk.h"
#include "finalize/clv_finalize_job.h"
#include "finalize/finalize_home.h"
#include "job/job_script.h"
#include "job/modes.h"
#include "naming/name_predefined.h"
#include "platform/process.h"
#include "scan/drx_scan.h"
#include "scan/file_list.h"
#include "scan/img_list.h"
#include "scanner_sim.h"

#include <semaphore>
#include <set>

using testing::HasSubstr;

namespace
{

// A job from its pages to its files: scanned from a simulated scanner, with the naming script that the job
// window builds, given to finalize as the main window does.
class finalize_job : public job_script
{
protected:
    finalize_job()
    {
        setenv("PATH", (std::string(KVN_BIN_DIR ":") + getenv("PATH")).c_str(), 1);
        for (const char *directory :
             {"finalize", "tmp", "cfg", "c/job", "c/images/0000", "c/previews/0000", "c/info/0000", "c/log"})
            std::filesystem::create_directories(home / directory);
        std::filesystem::create_directory_symlink(folder.path(), home / "c/job/default");
        home.file("c/job/job-dir-info", "group \"JobDirInfo\" { string ActiveTemplate \"default\" }");
        folder.file("job-index",
                    "group \"NameVariables\" { string job_name \"Deeds\" string finalize_path \"" +
                        home / "out" + "\" string job_id \"17\" }");
        home.file("17.kvn-job", "version 1\nstring JOB_PATH = \"" + home / "c" + "\"\n");

        KVN_ENV = std::make_unique<kvn_env>();
        KVN_ENV->home = home.path();
        KVN_ENV->path_drx_finalize = home / "finalize";
        KVN_ENV->path_drx_tmp = home / "tmp";
        KVN_ENV->path_user_cfg = home / "cfg";
        modes_enable_user_management(false);
        name_get_host = [this, before = name_get_host] {
            name_host host = before();
            host.dravex_tmp_dir = home / "tmp";
            return host;
        };
    }
    ~finalize_job() override { KVN_ENV = nullptr; }

    void scan(int number)
    {
        const scanner_sim scanner;
        const temp_folder captured;
        auto engine = drx_scan_new(scanner.address().c_str(), nullptr);
        std::binary_semaphore ended{0};
        drx_scan_set_tmp_dir(*engine, captured.path().c_str());
        drx_scan_set_callback(*engine, DRX_STOP_FUNC, [&](drx_scan_engine &) {
            ended.release();
            return 0;
        });
        drx_scan_add_par_scan(*engine, "dpi:100+fileformat:jpeg");
        for (int page = 1; page <= number; ++page) {
            constexpr unsigned MODE = DRX_SCAN | DRX_SCAN_IMAGE | DRX_SCAN_PREVIEW | DRX_SCAN_INFO;
            ASSERT_EQ(drx_scan_start(*engine, page, MODE), 0);
            ended.acquire();
        }

        auto list =
            file_list_create((home / "c/file-list").c_str(), sizeof(img_list_head), sizeof(img_list_entry));
        file_list_set_head_data(*list, img_list_data(img_list_head{}));
        for (const auto &[extension, to] :
             {std::pair(".image", "images"), std::pair(".preview", "previews"), std::pair(".info", "info")}) {
            int page = 0;
            std::set<std::filesystem::path> scanned;
            for (auto &file : std::filesystem::directory_iterator(captured.path()))
                if (file.path().extension() == extension)
                    scanned.insert(file.path());
            for (auto &file : scanned)
                std::filesystem::copy(file, home / ("c/" + std::string(to) + "/" + id_of(++page)));
            ASSERT_EQ(page, number);
        }
        for (int page = 1; page <= number; ++page)
            add_page(*list, id_of(page), IMAGE_PRESENT | PREVIEW_PRESENT | INFO_PRESENT);
    }

    static std::string id_of(int page) { return clv_strdup_printf("0000/%04d", page); }
    static void add_page(file_list &list, const std::string &id, uint32_t flags)
    {
        img_list_entry entry = {};
        entry.flags = flags;
        for (char *field : {entry.image, entry.preview, entry.info_file})
            id.copy(field, 127);
        file_list_append(list, img_list_data(entry));
    }

    int finalize()
    {
        finalize_queue queue;
        finalize_home_wait(queue);
        return queue.rows().empty() ? 0 : queue.rows()[0].status;
    }
    static void finalize_home_wait(const finalize_queue &queue)
    {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
        while (!queue.rows().empty() && !queue.rows()[0].has_ended() &&
               std::chrono::steady_clock::now() < end)
            if (!g_main_context_iteration(nullptr, FALSE))
                g_usleep(1000);
    }
    std::string logs() const
    {
        return read_text(home / "c/log/create.log") + read_text(home / "c/log/exec.log");
    }
    size_t count(const std::string &directory, const std::string &extension) const
    {
        size_t found = 0;
        for (auto &file : std::filesystem::directory_iterator(home / directory))
            found += file.path().extension() == extension && file.file_size() > 0;
        return found;
    }

    temp_folder home;
};

} // namespace

TEST_F(finalize_job, scanned_pages_become_a_pdf_and_tiff_files_with_metadata)
{
    scan(3);
    clv_index_entry metadata;
    metadata.func = metadata.var = "metadata";
    metadata.wise = INDEX_COMBO_PDF_META_DATA_SET;
    metadata.hide = 1; // only its copy becomes a function
    metadata.body = "<title>Deed %d(page_number)</title>";
    clv_index_list_append(files.index_list, metadata);
    trace.on = paths.text_files = true;
    trace.text[TRACE_LOG_PREFIX] = "begin";
    trace.text[TRACE_LOG_ENTRY] = "page %d(page_number)";
    trace.text[TRACE_LOG_POSTFIX] = "end";
    activate({"tif", "pdfassemble"});
    build();
    ASSERT_EQ(clv_finalize_job((home / "17.kvn-job").c_str(), 0, true), FINALIZE_JOB_QUEUED);
    ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs() << read_text(home / "c/finalize.job");

    EXPECT_EQ(count("out/Deeds", ".tif"), 3u);
    EXPECT_EQ(count("out/Deeds", ".txt"), 3u);
    EXPECT_THAT(read_text(home / "out/Deeds/Deeds-0002.tif"), HasSubstr("<title>Deed 2</title>"));
    process_run({"qpdf", "--show-npages", home / "out/Deeds/Deeds-multi-page.pdf"}, {"", home / "pages"});
    EXPECT_EQ(read_text(home / "pages"), "3\n");
    EXPECT_EQ(read_text(home / "out/Deeds/Deeds.idx"), "begin\npage 1\npage 2\npage 3\nend\n");
    EXPECT_TRUE(std::filesystem::exists(home / "c/images/0000/0003"));
}
