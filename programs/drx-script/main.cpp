#include "drx_script_shell.h"

#include "foundation/app_signal.h"
#include "foundation/clv_args.h"
#include "foundation/name_table.h"
#include "parameters/drx_script.h"

#include <cstdio>
#include <optional>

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

int usage(const std::string &error = "")
{
    if (!error.empty())
        fprintf(stderr, "drx-script: ERROR: %s\n", error.c_str());
    fputs(USAGE, stdout);
    return !error.empty();
}

int run(arg_cursor arguments, const std::stop_token &stop)
{
    if (!arguments.left())
        return drx_script_shell(nullptr, nullptr, false, stop);
    std::string host, proxy, file;
    std::optional<int> result;
    while (arguments.left()) {
        const int option = check_argv_str_to_num(arguments, OPTIONS, OTHER);
        if (option == HELP)
            return usage();
        if (option == OTHER)
            return usage("unknown option >" + arguments.last + "<");
        if (option == SHELL) {
            result = drx_script_shell(host.c_str(), proxy.c_str(), false, stop);
            continue;
        }
        if (argv_get_str(arguments, option == IP ? host : option == PROXY ? proxy : file) != ARGV_OK)
            return usage(arguments.last + " without a value");
        if (option == SCRIPT && arguments.left()) // such as another script
            return usage("unused: >" + std::string(arguments.peek()) + "<. The script comes last");
        if (option == SCRIPT)
            return run_script(host, proxy, file, stop);
    }
    return result ? *result : usage("neither a script nor -interactive");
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
