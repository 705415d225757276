#include "parameters/drx_script.h"

#include "foundation/clv_args.h"
#include "foundation/clv_file.h"
#include "foundation/clv_time.h"
#include "foundation/log.h"
#include "parameters/drx_script_cmd.h"
#include "platform/stop.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <thread>

namespace
{

// "drx exec:        DRX_CMD_SET: >dpi:300<"
void trace(const drx_script_cmd_rec &command)
{
    std::string name = command.word->name;
    std::ranges::transform(name, name.begin(),
                           [](char c) { return char(c >= 'a' && c <= 'z' ? c - 32 : c); });
    printf("drx exec:        DRX_CMD_%s:", name.c_str());
    if (!command.argument.empty())
        printf(*command.word->arguments == 'N' ? " %s ms" : " >%s<", command.argument.c_str());
    if (!command.second_argument.empty())
        printf(" >%s<", command.second_argument.c_str());
    printf("\n");
}

int run(drx_script &script, const drx_script_cmd_rec &command)
{
    dbg_printf("%8d ", command.line);
    if (script.verbose)
        trace(command);
    drx_req &req = *script.req;
    req.status1.clear();
    req.status2.clear();
    req.result = command.word->run(script, command);
    int result = drx_script_check_err(req);
    if (script.verbose && result != DRX_OK)
        printf("         drx exec: error %d\n", result);
    return result;
}

// Once through the commands.
int run_all(drx_script &script, const std::stop_token &stop, int &finished)
{
    for (const drx_script_cmd_rec &command : script.commands) {
        if (stop.stop_requested())
            return DRX_API_ERR_INTERUPTED;
        clv_time watch;
        int result = run(script, command);
        printf("         drx_script_exec: runtime %12.3lfms", clv_time_get_runtime_msec(watch));
        if (result == DRX_OK)
            printf(" lpt %d", ++finished);
        printf("\n\n");
        fflush(stdout);
        if (result != DRX_OK || command.word->ends)
            return result;
    }
    return DRX_OK;
}

// Before anything is scanned: afterwards the page would have no place.
bool has_room(const drx_script &script)
{
    for (const drx_script_cmd_rec &command : script.commands)
        if (command.word->makes_file() && clv_exists(command.argument.c_str())) {
            fprintf(stderr, "drx_script_exec: ERROR line %d: there is a file >%s< already\n", command.line,
                    command.argument.c_str());
            return false;
        }
    return true;
}

} // namespace

std::shared_ptr<drx_script> drx_script_new(const char *host, const char *proxy)
{
    auto script = std::make_shared<drx_script>();
    if (host)
        drx_set_host(*script->req, host);
    if (proxy)
        drx_set_proxy(*script->req, proxy);
    return script;
}

std::shared_ptr<drx_script> drx_script_mem(const char *host, const char *proxy, std::string_view text)
{
    auto script = drx_script_new(host, proxy);
    return drx_script_parse(*script, text) ? script : nullptr;
}

std::shared_ptr<drx_script> drx_script_file(const char *host, const char *proxy, const char *file)
{
    std::optional<std::string> text = argv_read_file(file);
    if (!text) {
        fprintf(stderr, "drx_script_file: ERROR open >%s<: %s\n", file, strerror(errno));
        return nullptr;
    }
    return drx_script_mem(host, proxy, *text);
}

int drx_script_exec(drx_script &script, std::stop_token stop)
{
    if (!has_room(script))
        return DRX_API_ERR_WRITE_FILE;
    drx_req &req = *script.req;
    const drx_host start = drx_get_host(req);
    clv_time watch;
    int result = DRX_OK, loops = 0, finished = 0;
    {
        std::stop_callback at_stop(stop, [&] { drx_stop(req); });
        do { // each time from the same address, whatever the commands have made of it
            if (drx_get_host(req).address != start.address)
                drx_set_host(req, start.address.c_str());
            if (drx_get_host(req).proxy != start.proxy)
                drx_set_proxy(req, start.proxy.c_str());
            result = run_all(script, stop, finished);
        } while (++loops < script.loops && result == DRX_OK);
    }
    drx_set_stop(req, false); // the session can still be closed, and the next run begins afresh
    if (result != DRX_OK)
        printf("         drx_script_exec: ERROR exit\n");
    if (stop.stop_requested() && script.has_sheet)
        printf("         The image of the last sheet was not fetched. Scan it again.\n");
    printf("         drx_script_exec: runtime total %12.3lfms\n         drx_script_exec: loops %d (%d) \n\n",
           clv_time_get_runtime_msec(watch), loops, std::max(script.loops, 1));
    fflush(stdout);
    return result;
}

int drx_script_close(drx_script &script)
{
    std::jthread limit([&](const std::stop_token &closed) {
        if (!stop_wait(closed, std::chrono::seconds(5)))
            drx_stop(*script.req);
    });
    int result = drx_close(*script.req);
    if (result != DRX_OK)
        printf("drx_close: ERROR %d %s: the session may still be open\n", result, drx_err_str(result));
    return result;
}
