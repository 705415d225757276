/*
 * Sends one command text to the running main program and tells how it went, on the streams and in
 * a log if -log has opened one. run() goes through the words from left to right and ends at the
 * first that is not -log, so -log has to stand before send-to-kvn. The exit status is 0 for a
 * command with result 0, and 1 for errors and for the usage text.
 */
#include "commands/app_running.h"
#include "foundation/clv_args.h"
#include "foundation/log.h"
#include "foundation/name_table.h"

#include <cstdio>
#include <glib.h>

// Hands a command text to the running main program, for batch files and other programs.

namespace
{

enum option { OTHER, HELP, LOG, SEND_TO_KVN };

constexpr name_id OPTIONS[] = {
    {"-help", HELP}, {"-h", HELP}, {"-?", HELP}, {"-log", LOG}, {"send-to-kvn", SEND_TO_KVN},
};

constexpr const char *USAGE = "kvn-remote: options\n"
                              "Hands a command to the running main program, for scripts and other programs.\n"
                              "Usage:\n"
                              "kvn-remote send-to-kvn string - send string to kvn\n"
                              "kvn-remote -log send-to-kvn string - the same, told in kvn-remote.log, too\n";

// On the stream, and in the log when there is one.
void say(FILE *stream, const std::string &line)
{
    fprintf(stream, "%s\n", line.c_str());
    LogPrint(0, "%s\n", line.c_str());
}

int send_to_kvn(arg_cursor &arguments)
{
    std::string text;
    if (argv_get_str(arguments, text) != ARGV_OK || text.empty()) {
        say(stderr, "send to kvn result ERROR parameter: no command");
        return 1;
    }
    if (arguments.left()) { // the message would get lost, and the command do something else
        say(stderr, "kvn-remote: ERROR: the signal and its message are one argument: quote them together");
        return 1;
    }
    if (!g_utf8_validate(text.c_str(), -1, nullptr)) {
        say(stderr, "send to kvn result ERROR: the text is not UTF-8");
        return 1;
    }
    // app_command_send() may give a reason of its own. Three results get a fixed text instead, and
    // the last branch fills in when the reason is empty; for COMMAND_DONE that text is made but
    // not shown.
    std::string why;
    const int result = app_command_send("ClvKorvane", text, &why);
    if (result == COMMAND_NO_PROGRAM)
        why = "Korvane does not run";
    else if (result == COMMAND_NO_WINDOW)
        why = "Korvane is still starting";
    else if (result == COMMAND_NOT_HEARD)
        why = "nothing takes this command now: it is unknown, its window is closed, or its button cannot be "
              "pressed. A message with blanks stands in double quotes within the text";
    else if (why.empty())
        why =
            "the command was not carried out: it needs an open job, or a page, or somebody has cancelled it";
    if (result != COMMAND_DONE)
        say(stderr, "kvn-remote: ERROR: " + why);
    // Told after a failure, too. Result 0 for the text abc gives: send to kvn result=0 >abc<
    say(stdout, "send to kvn result=" + std::to_string(result) + " >" + text + "<");
    return result != 0;
}

int usage(const std::string &error)
{
    fputs(error.c_str(), stderr);
    fputs(USAGE, stdout);
    return 1;
}

int run(arg_cursor arguments)
{
    while (arguments.left())
        switch (check_argv_str_to_num(arguments, OPTIONS, OTHER)) {
        case LOG:
            // A log that cannot be written is reported, but does not keep the command from being
            // sent.
            LogOpen("kvn-remote.log", LOG_ROTATE, "Kvn Remote");
            if (LogGetFile().empty())
                fprintf(stderr, "kvn-remote: ERROR: cannot write kvn-remote.log here\n");
            break;
        case SEND_TO_KVN: return send_to_kvn(arguments);
        case HELP: return usage("");
        default: return usage("kvn-remote: ERROR: unknown option >" + arguments.last + "<\n");
        }
    return usage("kvn-remote: ERROR: nothing to send\n");
}

} // namespace

int main(int argc, char **argv)
{
    const int status = run(arg_cursor(argc, argv));
    // Reached after errors as well, since run() hands back a status instead of leaving the
    // program.
    LogClose();
    return status;
}
