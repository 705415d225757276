/*
 * Builds a complete job in a temporary home and runs it through a real finalize_queue. The
 * constructor lays out the capture directory "c" and links the folder of job_script into it as the
 * active template, so a naming script made there belongs to job 17. make_pages() or add_page()
 * then fill the image list, and finalize() serves the main loop until the job has ended. After
 * that logs(), count() and exists() look at what it left. KVN_ENV and name_get_host are global and
 * are changed for the test.
 */
#pragma once

#include "bin_path.h"
#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "finalize/clv_finalize_job.h"
#include "finalize/finalize_home.h"
#include "image/img_files.h"
#include "job/job_script.h"
#include "naming/name_predefined.h"
#include "scan/file_list.h"
#include "scan/img_list.h"
#include "users/modes.h"

// A job from its pages to its files: scanned from a simulated scanner, with the naming script that the job
// window builds, given to finalize as the main window does.
class finalize_job : public job_script
{
protected:
    finalize_job()
    {
        // The directory of the built programs goes in front, so they are found before installed
        // ones of the same name.
        setenv("PATH", (bin_path() + ":" + getenv("PATH")).c_str(), 1);
        for (const char *directory :
             {"finalize", "tmp", "cfg", "c/job", "c/images/0000", "c/previews/0000", "c/info/0000", "c/log"})
            std::filesystem::create_directories(home / directory);
        std::filesystem::create_directory_symlink(folder.path(), home / "c/job/default");
        home.file("c/job/job-dir-info", "group \"JobDirInfo\" { string ActiveTemplate \"default\" }");
        folder.file("job-index",
                    "group \"NameVariables\" { string job_name \"Deeds\" string finalize_path \"" +
                        home / "out" + "\" string job_id \"17\" }");
        home.file("17.kvn-job", "version 1\nstring JOB_PATH = \"" + home / "c" + "\"\n");

        KVN_ENV.home = home.path();
        KVN_ENV.path_drx_finalize = home / "finalize";
        KVN_ENV.path_drx_tmp = home / "tmp";
        KVN_ENV.path_user_cfg = home / "cfg";
        modes_enable_user_management(false);
        // The lambda holds this and asks the earlier hook first, changing only the temporary
        // directory. The destructor has to put the earlier hook back, or later calls would reach
        // into a fixture that is gone.
        name_get_host = [this] {
            name_host host = host_before_();
            host.dravex_tmp_dir = home / "tmp";
            return host;
        };
    }
    ~finalize_job() override { name_get_host = host_before_; }

    // Pages without a scanner.
    void make_pages(int number, int marked = 0)
    {
        auto list =
            file_list_create((home / "c/file-list").c_str(), sizeof(img_list_head), sizeof(img_list_entry));
        file_list_set_head_data(*list, img_list_data(img_list_head{}));
        file_list_begin(*list);
        // Pages count from 1, so the default of 0 for marked marks none. Page 1 becomes
        // "0000/0001", below the directories that the constructor has made.
        for (int page = 1; page <= number; ++page) {
            write_jpeg(home / ("c/images/" + id_of(page)), {.width = 30, .height = 20});
            home.file("c/info/" + id_of(page), "version=2\nstring format \"jpg\"\n");
            add_page(*list, id_of(page), IMAGE_PRESENT | INFO_PRESENT, page == marked);
        }
        file_list_commit(*list);
    }

    static std::string id_of(int page) { return clv_strdup_printf("0000/%04d", page); }
    static void add_page(file_list &list, const std::string &id, uint32_t flags, bool marked = false)
    {
        // The entry must start zeroed: copy() below writes no terminating zero, and an id is cut
        // after 127 characters.
        img_list_entry entry = {};
        entry.mark = marked;
        entry.flags = flags;
        for (char *field : {entry.image, entry.preview, entry.info_file})
            id.copy(field, 127);
        file_list_append(list, img_list_data(entry));
    }

    std::string job() const { return home / "17.kvn-job"; }
    bool exists(const std::string &name) const { return std::filesystem::exists(home / name); }

    // The status that the job ends with.
    int finalize()
    {
        finalize_queue queue;
        finalize_home_wait(queue);
        // An empty queue gives 0. After a timeout this is the status of a job still under way, so
        // a test should compare with the exact status it expects.
        return queue.rows().empty() ? 0 : queue.rows()[0].status;
    }
    static void finalize_home_wait(const finalize_queue &queue)
    {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(240); // under the sanitizers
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
        // Empty files are left out, so a result that was only created does not count. The
        // extension includes its dot, as in ".pdf", and subdirectories are not searched.
        size_t found = 0;
        for (auto &file : std::filesystem::directory_iterator(home / directory))
            found += file.path().extension() == extension && file.file_size() > 0;
        return found;
    }

    temp_folder home;

private:
    // Initialised before the constructor's body runs, so it holds the hook from before the
    // replacement.
    const std::function<name_host()> host_before_ = name_get_host;
};
