#include "drx_script_shell.h"

#include "foundation/app_signal.h"
#include "foundation/clv_args.h"
#include "foundation/name_table.h"
#include "parameters/drx_script.h"

#include <cstdio>

namespace
{

enum option { OTHER, HELP, IP, PROXY, SCRIPT, SHELL };

constexpr name_id OPTIONS[] = {
    {"-help", HELP},       {"help", HELP},
    {"-h", HELP},          {"-?", HELP},
    {"-proxy", PROXY},     {"-ip", IP},
    {"-host", IP},         {"-drx-script", SCRIPT},
    {"-shell", SHELL},     {"-interactive", SHELL},
    {"-drx-shell", SHELL},
};

constexpr const char *USAGE =
    R"(drx-script - drives a scanner by hand or by a script: sessions, settings, scans, images into files

Usage:
----------------------------------------------
drx-script                      - Interactive mode

drx-script -ip address[:port] [-proxy adresse[:port]] -interactive
drx-script -ip address[:port] [-proxy adresse[:port]] -drx-script script-file
drx-script -drx-script script-file

)";

// 0, or 1 when anything went wrong.
int run_script(const std::string &host, const std::string &proxy, const std::string &file,
               const std::stop_token &stop)
{
    auto script = drx_script_file(host.c_str(), proxy.c_str(), file.c_str());
    if (!script) {
        fprintf(stderr, "drx_script: ERROR parse script file >%s<\n", file.c_str());
        return 1;
    }
    int result = drx_script_exec(*script, stop), closed = drx_script_close(*script);
    return result != DRX_OK || closed != DRX_OK;
}

int run(arg_cursor arguments, const std::stop_token &stop)
{
    std::string host, proxy, file;
    if (!arguments.left())
        drx_script_shell(nullptr, nullptr, false, stop);
    while (arguments.left()) {
        argv_result read = ARGV_OK;
        switch (check_argv_str_to_num(arguments, OPTIONS, OTHER)) {
        case IP: read = argv_get_str(arguments, host); break;
        case PROXY: read = argv_get_str(arguments, proxy); break;
        case SHELL: drx_script_shell(host.c_str(), proxy.c_str(), false, stop); break;
        case SCRIPT:
            if (argv_get_str(arguments, file) == ARGV_OK)
                return run_script(host, proxy, file, stop);
            fputs(USAGE, stdout);
            return 1;
        default: read = ARGV_NO_STRING;
        }
        if (read != ARGV_OK) {
            fputs(USAGE, stdout);
            return 0;
        }
    }
    return 0;
}

} // namespace

int main(int argc, char **argv)
{
    const std::stop_token stop = app_stop_on_signal();
    drx_init("DRX Check Agent (Calvora)/0.4");
    const int result = run(arg_cursor(argc, argv), stop);
    if (stop.stop_requested()) // a scanner that is silent is waited for, or its session would stay open
        app_next_signal_ends();
    drx_end_sessions();
    return result;
}
