/*
 * Gives a test a temporary home and points the global KVN_ENV at it, so that finalize works on
 * files there. job() writes what a request consists of: the command file, the job file and the
 * marker that asks for it. A test then builds a finalize_queue and calls wait_for(), which serves
 * the default GLib main context in the test's own thread until a condition holds. Without that
 * serving a queue gets no events, so a status has to be waited for, not just read.
 */
#pragma once

#include "config/kvn_env.h"
#include "finalize/finalize_marker.h"
#include "finalize/finalize_queue.h"
#include "temp_folder.h"

#include <chrono>
#include <glib.h>
#include <gmock/gmock.h>

// A home with its finalize directory, and the requests in it.
class finalize_home : public testing::Test
{
protected:
    finalize_home()
    {
        for (const char *directory : {"finalize", "tmp", "cfg"})
            std::filesystem::create_directory(home / directory);
        KVN_ENV.home = home.path();
        KVN_ENV.path_drx_finalize = home / "finalize";
        KVN_ENV.path_drx_tmp = home / "tmp";
        KVN_ENV.path_user_cfg = home / "cfg";
        power_needed_file = home / "works"; // tests run beside each other
    }

    // A job "<id>" with a command file, as if it had been generated before. "@" in it is the home.
    void job(const std::string &id, std::string commands, int version = 1) const
    {
        std::filesystem::create_directories(home / (id + "/c"));
        commands = "finalize_job_file_version " + std::to_string(version) +
                   "\nhead { delete_only capture_path \"@/" + id + "/c\" image_path \"@/" + id +
                   "/o\" kvn_tmp_dir \"@/tmp\" }\n" + commands + "\neof";
        // Stepping on by the length of the inserted path keeps an "@" within that path from being
        // replaced again, which would never end.
        for (size_t at = 0; (at = commands.find('@', at)) != commands.npos; at += home.path().size())
            commands.replace(at, 1, home.path());
        home.file(id + "/c/finalize.job", commands);
        home.file(id + ".kvn-job", "");
        // The marker comes last: a queue that is already running can take the request as soon as
        // it appears, and then needs the other two files.
        home.file("finalize/" + id + ".finalize-new",
                  "version=1 group \"FinalizeJob\" { string JobId \"" + id + "\" string JobCapturePath \"" +
                      home / (id + "/c") + "\" string KvnJobFile \"" + home / (id + ".kvn-job") +
                      "\" int DeleteJob 0 string FinalizeUser \"" + g_get_user_name() +
                      "\" string KvnFinalizeUser \"u\" }");
    }

    // Serves the main loop until `done`. False: it took too long.
    template <typename condition>
    static bool wait_for(condition done)
    {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
        while (!done()) {
            if (std::chrono::steady_clock::now() > end)
                return false;
            // The iteration does not block, so the time limit is checked even when no event comes.
            // The test sleeps for 1 ms only when nothing was dispatched.
            if (!g_main_context_iteration(nullptr, FALSE))
                g_usleep(1000);
        }
        return true;
    }
    static bool wait_for(const finalize_queue &queue, const std::string &id, int status)
    {
        return wait_for([&] {
            // A request that has no row yet counts as not there, so waiting can begin before the
            // queue has noticed it.
            const finalize_row *row = queue.find(id);
            return row && row->status == status;
        });
    }

    bool exists(const std::string &name) const { return std::filesystem::exists(home / name); }

    temp_folder home;
};
