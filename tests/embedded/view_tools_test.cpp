/*
 * Writes four Lua files as the view tools of a temporary job and checks when they are loaded,
 * which names are listed and what a call brings back. A call goes through embedded_exec_view_tool
 * on a second thread while the test thread waits in wait_until, and its answer is an error text,
 * empty on success. The scripts leave their traces by appending to files, so the contents tell how
 * often something ran.
 */
#include "embedded/view_tools.h"

#include "dialog/user.h"
#include "imgmng/virtual_rescan.h"
#include "masks/mask_job.h"
#include "script/script_module.h"
#include "script/signal_call.h"
#include "view/tool.h"

#include <gmock/gmock.h>

#include <future>

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

std::string call(const std::string &job_files, const char *function, const std::string &result,
                 const std::stop_token &stop = {})
{
    // The lambda captures by reference, which holds because error.get() waits for the thread
    // before call returns.
    auto error = std::async(std::launch::async, [&] {
        return embedded_exec_view_tool(job_files, function, {1, 2, 3, 4}, "page.tif", result, stop);
    });
    EXPECT_TRUE(
        wait_until([&] { return error.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }));
    return error.get();
}

} // namespace

TEST(view_tools, of_a_job_run_when_somebody_asks_for_them)
{
    const mask_job job;
    std::filesystem::create_directories(job.folder / "job/default/embedded/view-tools");
    const auto tool = [&](const char *name, const std::string &text) {
        job.folder.file(std::string("job/default/embedded/view-tools/") + name, text);
    };
    const std::string loaded =
        "function write(path, text) local f = io.open(path, 'a') f:write(text) f:close() end\n"
        "write('" +
        (job.folder / "loaded") + "', 'x')\n";
    tool("a.lua", loaded + "function ViewToolCopy(x, y, w, h, from, to)\n"
                           "  write(to, x .. y .. w .. h .. from)\nend");
    tool("b.lua", "function ViewToolFail() error('no') end function ViewTool() end");
    tool("c.lua", "function ViewToolBad( end");
    // The inner loop runs inside pcall, so an interruption raised as an ordinary Lua error would
    // be caught there and the outer loop would begin anew. A stop has to get past that.
    tool("d.lua", "function ViewToolEver() while true do pcall(function() while true do end end) end end");

    view_tools_init();
    script_module_set_job_capture_path(job.path);
    view_tools_forget();
    EXPECT_EQ(read_text(job.folder / "loaded"), "") << "a job that is only opened runs nothing";
    EXPECT_THAT(tool_embedded_functions(), ElementsAre("Copy", "Fail", "Ever"));
    // The second question must be answered without loading again: a.lua appends an x to the file
    // "loaded" when it is run, and there is one x afterwards.
    EXPECT_THAT(tool_embedded_functions(), ElementsAre("Copy", "Fail", "Ever"));
    EXPECT_EQ(read_text(job.folder / "loaded"), "x");

    const std::string result = job.folder / "result", files = job.folder / "job/default";
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(call(files, "Copy", result), "");
    EXPECT_EQ(read_text(result), "1234page.tif1234page.tif");
    EXPECT_THAT(call(files, "Fail", result), HasSubstr("b.lua:1: no"));
    EXPECT_THAT(call(files, "Bad", result), HasSubstr("There is no function ViewToolBad"));

    std::stop_source stop;
    stop.request_stop();
    EXPECT_THAT(call(files, "Ever", result, stop.get_token()), HasSubstr("interrupted"));

    // Another job may be opened while one runs.
    g_timeout_add(
        50,
        [](gpointer) -> gboolean {
            script_module_set_job_capture_path(nullptr);
            view_tools_forget();
            kvn_script_signal_send("signal-stop");
            return FALSE;
        },
        nullptr);
    EXPECT_THAT(call(files, "Ever", result), HasSubstr("interrupted"));
    EXPECT_THAT(view_tools_get_list(), ElementsAre());
    EXPECT_EQ(call(files, "Copy", result), "") << "finalize works on a job that no window has open";
}
