#include "korvane_options.h"

#include "config/global_prop.h"
#include "config/kvn_home.h"
#include "foundation/clv_args.h"
#include "foundation/log.h"
#include "scanner/drx_req.h"

#include <algorithm>
#include <functional>
#include <vector>

const char KORVANE_USAGE[] =
    R"(Korvane - scans jobs, shows and corrects their pages, and hands them over to finalize

Usage: Korvane [options]
------------------------------------------------
-job file        - Open this job: its file in the folder "jobs"
-home folder     - The folder with jobs, pages and templates
-cfg folder      - The folder with scanners, users and rights, in place of ALLUSERSPROFILE
-server          - Listen on port 8117 for programs that press buttons here
-theme file      - A gtkrc file
-user-view name, -user-icon name, -user-theme name, -user-language name
                 - Another look or language, for this time
-icon-size 36x36
-dialog-scale 1.5
-numbering-offset-in-job-page
                 - Numbering offset editable in Job Page
-error-collection-mode
                 - Finalize goes on after the error of a page, and reports all at the end
-no-finalize     - Leave the finalize queue to another program
-use-curl-https  - Talk with scanners by https only
-use-curl-http   - Enable curl lib for http transfer
-log-stdout      - Show the log, too

Lists for manuals, on the screen or, behind "-out-file file", in that file:
------------------------------------------------
-print-index-list, -print-signal-list, -print-icon-list, -print-err-msg, -print-tesseract-lang-list
)";

namespace
{

struct option_row {
    std::vector<const char *> names;
    std::function<void(arg_cursor &arguments)> act;
};

std::string text_of(arg_cursor &arguments)
{
    std::string text;
    argv_get_str(arguments, text);
    return text;
}

option_row turns(std::vector<const char *> names, bool global_properties::*which, bool on = true)
{
    return {std::move(names), [which, on](arg_cursor &) { global_prop.*which = on; }};
}

option_row debugs(std::vector<const char *> names, uint32_t bits)
{
    return {std::move(names), [bits](arg_cursor &) { global_prop.debug_flags |= bits; }};
}

std::vector<option_row> rows(korvane_options &options)
{
    using P = global_properties;
    const auto prints = [&options](std::vector<const char *> names, decltype(options.print) what) {
        return option_row{std::move(names), [&options, what](arg_cursor &arguments) {
                              options.print = what;
                              arguments.next = arguments.arguments.size(); // what follows is not read
                          }};
    };
    const auto names_look = [](std::vector<const char *> names, std::vector<std::string P::*> looks) {
        return option_row{std::move(names), [looks](arg_cursor &arguments) {
                              const std::string name = text_of(arguments);
                              for (const auto look : looks)
                                  global_prop.*look = name;
                          }};
    };
    const auto without_size_check = [](arg_cursor &) { global_prop.check_image_sizes = false; };
    return {
        prints({"-?", "-h", "-help", "/?", "/h", "/help"}, korvane_options::HELP),
        prints({"-print-err-msg"}, korvane_options::STATUS_TEXTS),
        prints({"-print-index-list"}, korvane_options::INDEX_LIST),
        prints({"-print-signal-list"}, korvane_options::SIGNALS),
        prints({"-print-icon-list"}, korvane_options::ICONS),
        prints({"-print-tesseract-lang-list", "-generate-tesseract-lang-list"},
               korvane_options::TESSERACT_LANGUAGES),
        {{"-out-file"}, [&](arg_cursor &arguments) { options.output = text_of(arguments); }},

        {{"-job"}, [&](arg_cursor &arguments) { options.job = text_of(arguments); }},
        {{"-client"}, text_of},
        {{"-home", "-dravex"}, [](arg_cursor &arguments) { kvn_set_home(text_of(arguments).c_str()); }},
        {{"-dravex-drive"}, [](arg_cursor &arguments) { kvn_set_dravex_drive(text_of(arguments).c_str()); }},
        {{"-root", "-program-files"},
         [](arg_cursor &arguments) { kvn_set_exe_path(text_of(arguments).c_str()); }},
        {{"-cfg", "-program-data"},
         [](arg_cursor &arguments) { kvn_set_cfg_path(text_of(arguments).c_str()); }},

        names_look({"-user-icon-view", "-user-view-icon"}, {&P::user_icon_set, &P::user_view}),
        names_look({"-user-view"}, {&P::user_view}),
        names_look({"-user-icon"}, {&P::user_icon_set}),
        names_look({"-user-theme"}, {&P::user_theme}),
        names_look({"-user-language"}, {&P::user_language}),
        {{"-theme"}, [&](arg_cursor &arguments) { options.theme = text_of(arguments); }},
        {{"-icon-size"},
         [](arg_cursor &arguments) {
             argv_get_width_height(arguments, global_prop.icon_width, global_prop.icon_height);
         }},
        {{"-dialog-scale"},
         [](arg_cursor &arguments) {
             argv_get_double(arguments, global_prop.dialog_scale);
             for (int *const size : {&global_prop.icon_width, &global_prop.icon_height})
                 *size = static_cast<int>(*size * global_prop.dialog_scale);
         }},

        {{"-signal-test", "-script-signal"}, [&](arg_cursor &) { ++options.signal_tests; }},
        {{"-signal-test-file", "-signal-script"},
         [&](arg_cursor &arguments) { options.signal_file = text_of(arguments); }},
        {{"-stress-test-random"},
         [&](arg_cursor &) {
             options.random_test = options.log_to_stdout = true;
             dbg_printf_on(true);
         }},
        {{"-log-stdout"}, [&](arg_cursor &) { options.log_to_stdout = true; }},
        {{"-v", "-verbose", "-dbg-printf"}, [](arg_cursor &) { dbg_printf_on(true); }},
        {{"-clv"},
         [](arg_cursor &) {
             dbg_printf_on(true);
             global_prop.debug_flags = ~0u;
         }},
        {{"-crash", "-core", "-dump"}, [&](arg_cursor &) { options.crash = true; }},

        {{"-use-curl-http"}, [](arg_cursor &) { drx_set_use_curl_global(true); }},
        {{"-use-curl-https"},
         [](arg_cursor &) {
             drx_set_use_curl_global(true);
             drx_set_use_https_global(true);
         }},
        {{"-disable-par-check"},
         [](arg_cursor &) { global_prop.par_check = global_prop.check_image_sizes = false; }},
        {{"-disable-check-image-size"}, without_size_check},
        {{"-disable-all"}, [](arg_cursor &) { global_prop.disable_mask = ~0u; }},
        {{"-disable-settings"}, [](arg_cursor &) { global_prop.disable_mask |= HIDE_SETTINGS; }},
        {{"-numbering-offset-in-job-page"},
         [](arg_cursor &) { global_prop.numbering_offset_in_job_page = 1; }},

        turns({"-server"}, &P::start_remote_ctrl_server),
        turns({"-pedantic", "-erbsen-zaehlen", "-erbsen-zaehler-modus", "-korinthen-kacken",
               "-korinthen-kacker-modus"},
              &P::pedantic),
        turns({"-batch-scan-test"}, &P::korva_test),
        turns({"-test-scan"}, &P::test_scan),
        turns({"-no-job-index-dialog"}, &P::no_job_index_dialog),
        turns({"-no-ask"}, &P::no_ask),
        turns({"-asplit", "-asplit-debug"}, &P::asplit),
        turns({"-msplit", "-msplit-debug"}, &P::msplit),
        turns({"-no-finalize"}, &P::finalize_enabled, false),
        turns({"-edip"}, &P::edip_user_script),
        turns({"-scanner-wakeup"}, &P::scanner_wakeup),
        turns({"-error-collection-mode"}, &P::error_collection_mode),
        turns({"-start-finalize-auto-off"}, &P::start_finalize_auto, false),
        turns({"-old-user-cfg"}, &P::cfg_under_home),
        turns({"-enable-events"}, &P::scanner_events),
        turns({"-enable-color-depth"}, &P::offer_color_depth),

        debugs({"-job-version-control-off"}, DEBUG_NO_JOB_VERSION_CONTROL),
        debugs({"-file-name-select-name-changed-even-on"}, DEBUG_SHIPPED_TEMPLATES),
        {{"-script-signal-test-on"},
         [](arg_cursor &) {
             dbg_printf_on(true); // its reports need the times in the log
             global_prop.debug_flags |= DEBUG_SIGNAL_TEST;
         }},
        debugs({"-function-editor-on"}, DEBUG_FUNCTION_EDITOR),
        debugs({"-export-job-on"}, DEBUG_JOB_EXPORT),
        debugs({"-login-off"}, DEBUG_NO_LOGIN),
        debugs({"-extended-device-finder"}, DEBUG_EXTENDED_FINDER),
        debugs({"-lua"}, DEBUG_LUA),
    };
}

} // namespace

korvane_options korvane_options_read(int argc, char **argv)
{
    korvane_options options;
    const std::vector<option_row> all = rows(options);
    arg_cursor arguments(argc, argv);
    while (arguments.left()) { // one that nobody knows is passed over
        const std::string name = arguments.arguments[arguments.next++];
        for (const option_row &row : all)
            if (std::ranges::any_of(row.names, [&name](const char *each) { return name == each; }))
                row.act(arguments);
    }
    return options;
}
