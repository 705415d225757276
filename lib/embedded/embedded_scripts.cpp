/*
 * Starts Lua scripts for the main window and reports how they end. embedded_init ties the signals
 * to execute, select and lua_kvn_load, which each find a path and pass it to lua_kvn_exec_file.
 * That runs the file on a lua_kvn_thread: if another program waits for the command, the runner is
 * kept in of_other_programs and the call returns, else a modal loop turns until the script has
 * ended. Entries of settings forms go another way, with new_job_program giving each its own runner
 * that can be started again and again.
 */
#include "embedded/embedded_scripts.h"

#include "commands/activity.h"
#include "commands/app_running.h"
#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_select.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "dialog/modal_loop.h"
#include "embedded/embedded_kvn.h"
#include "embedded/lua_kvn_thread.h"
#include "embedded/view_tools.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_path.h"
#include "foundation/clv_status_flag.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "hotkeys/hotkey_message.h"
#include "scanner/drx_encode.h"
#include "script-widgets/scr_cfg.h"
#include "script/script_module.h"
#include "script/signal_command.h"
#include "windows/embedded_dialog.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <filesystem>
#include <utility>

namespace
{

constexpr char EXECUTE[] = "signal-kvn-embedded-execute";

// ---- where scripts lie ----

struct script_folders {
    std::string built_in, user, job; // the last one is empty without a job
};

// Put together anew at each call, because the open job may have changed since the last one.
script_folders folders()
{
    const std::string job = script_module_get_job_capture_path();
    return {gen_path({KVN_ENV.path_share, "embedded"}), gen_path({KVN_ENV.path_drx_share, "embedded"}),
            job.empty() ? "" : kvn_cfg_gen_job_files_path(job.c_str(), "embedded")};
}

bool is_lua(const std::string &path) { return clv_str_same(clv_split_ext(path), "lua"); }

// Messages come from other programs, too: only what lies in the folder is run.
bool leads_out(const std::string &name)
{
    // The parts of the path are compared whole: "../a.lua" and "sub/../a.lua" are refused, while
    // "sub/a..lua" passes.
    const std::filesystem::path path(name);
    return path.is_absolute() || std::ranges::find(path, "..") != path.end();
}

int execute(const script_signal_call &call)
{
    std::string name, location = "builtin";
    call.read({msg_request::str("name", name), msg_request::str("location", location)});
    // A name of three characters or fewer has no room for ".lua", and "job", the shortest
    // location, has three.
    if (name.size() <= strlen("lua") || location.size() <= 2)
        return signal_fails("its message names a script: name=import.lua&location=user");
    const script_folders all = folders();
    // An unknown location gives an empty folder, just as "job" does without an open job, and both
    // are refused below.
    const std::string folder = clv_str_same(location, "builtin") ? all.built_in
                               : clv_str_same(location, "user")  ? all.user
                               : clv_str_same(location, "job")   ? all.job
                                                                 : "";
    // Must come before the name is joined to the folder, since the joined path is run as it is.
    if (folder.empty() || leads_out(name)) {
        clv_status_msg(
            embedded_dialog_window(), icon_get("dlg_error"),
            clv_strdup_printf("ERROR: Read embedded script: >%s< >%s<", name.c_str(), location.c_str())
                .c_str());
        return 1;
    }
    if (!is_lua(name)) {
        clv_status_msg(embedded_dialog_window(), icon_get("dlg_error"),
                       clv_strdup_printf(lang_get_string_fmt("hotkey", "%s is no Lua script, and cannot run"),
                                         name.c_str())
                           .c_str());
        return 1;
    }
    return lua_kvn_exec_file(gen_path({folder, name}).c_str());
}

// Builds the list for both uses, to run a script and to pick one for a hotkey; `policy` tells them
// apart. The caller runs the dialog and destroys it.
GtkWidget *list_new(int policy)
{
    GtkWidget *dialog = clv_list_embedded_new();
    const script_folders all = folders();
    clv_select_set_policy(dialog, policy);
    clv_select_set_path(dialog, all.built_in.c_str(), all.user.c_str(),
                        all.job.empty() ? nullptr : all.job.c_str(), ".lua"); // what runs
    // The hint is shown only if none of the folders has a script. An empty path counts as having
    // none and is not listed.
    if (std::ranges::all_of(std::array{all.built_in, all.user, all.job}, [](const std::string &each) {
            return each.empty() || dir_list(each.c_str(), ".lua").empty();
        }))
        clv_dialog_set_hint(
            dialog, clv_strdup_printf(
                        lang_get_string_fmt("embedded", "There are no scripts yet. They belong into %s"),
                        clv_str_valid(all.user).c_str())
                        .c_str());
    return dialog;
}

int select(GtkWidget *window)
{
    GtkWidget *dialog = list_new(SELECT_EXECUTE_BUTTON);
    const int result = clv_dialog_run_with_toplevel(dialog, window, false);
    // Copied out before the dialog is destroyed. The script starts afterwards, so the list is gone
    // while it runs.
    const std::string path = clv_select_get_file(dialog);
    gtk_widget_destroy(dialog);
    return result == SELECT_EXECUTE && !path.empty() ? lua_kvn_exec_file(path.c_str()) : SIGNAL_GIVEN_UP;
}

// ---- what is told while one runs ----

void put_status(const char *text, uint32_t flags)
{
    const std::string bits = std::to_string(flags);
    kvn_script_signal_send("signal-kvn-status-line",
                           drx_encode_querry_fmt_strdup('&', {{"msg", text}, {"flags", bits}}).c_str());
}

// Destroying a runner stops its script, so one that goes on after lua_kvn_exec_file has returned
// needs an owner here.
std::vector<std::shared_ptr<lua_kvn_thread>> of_other_programs; // which wait for their end

// ---- the program of an entry in a settings form ----

struct job_program {
    std::shared_ptr<lua_kvn_thread> runner;
    bool once_more = false; // it was edited while its program ran

    void start()
    {
        // Holds a bare `this`: the runner is a member, and its destructor stops the token with
        // which this callback is handed to the GUI thread.
        const auto ended = [this](const std::string &error) {
            // The flag is cleared before start() sets it anew. Three edits during one run thus
            // lead to one further run, not to three.
            if (std::exchange(once_more, false))
                start();
            lua_kvn_tell(error); // the last thing: the form may be closed meanwhile
        };
        // Only LUA_BUSY asks for a repetition. Where no thread was to be had, nothing is tried
        // again until the next start().
        once_more = lua_kvn_thread_exec(*runner, "job", ended) == LUA_BUSY;
    }
};

std::function<void()> new_job_program(int kind, const std::string &text)
{
    if (kind != LUA_FILE && kind != LUA_TEXT) // languages that this system does not have
        return [] {};
    const auto program = std::make_shared<job_program>();
    program->runner = lua_kvn_thread_new(text, static_cast<lua_source>(kind));
    // The returned function is the only owner of the program: when its last copy goes, the runner
    // goes too and stops the script. Nothing runs before it is called.
    return [program] { program->start(); };
}

} // namespace

void embedded_init(GtkWidget *window)
{
    if (embedded_dialog_init(window) != 0)
        return;
    view_tools_init();
    scr_cfg_exec_new = new_job_program;
    // Shared by both ways in which a job ends: another one takes its place, or the window goes.
    const auto end_job = [] {
        embedded_job_vars_close();
        view_tools_forget();
    };
    kvn_script_signal_follow(window, {{"signal-kvn-job-changed", end_job}});
    constexpr unsigned ASKS_FOR_EACH_COMMAND = FINDS_ITS_MOMENT;
    kvn_script_signal_listen(
        window, {{"signal-kvn-lua-load", ASKS_FOR_EACH_COMMAND, [window] { return lua_kvn_load(window); }},
                 {"signal-kvn-embedded-select", ASKS_FOR_EACH_COMMAND, [window] { return select(window); }},
                 {EXECUTE, ASKS_FOR_EACH_COMMAND, execute}});
    on_signal(window, "destroy", [end_job] {
        // The scripts go first. While their runners are destroyed they may still save variables,
        // and these are written only if end_job comes later. The window's own part ends last, as
        // the scripts' calls look for it.
        of_other_programs.clear();
        end_job();
        embedded_dialog_deinit();
    });
}

int lua_kvn_exec_file(const char *path, const char *function)
{
    put_status(lang_get_string("hotkey", "Lua script active"), CLV_STATUS_DISPLAY | CLV_STATUS_WORK);
    const auto runner = lua_kvn_thread_new(path, LUA_FILE);
    // Another script may still be running when this one ends, and then the line must not say
    // "Ready". The thread gives up its own mark before it reports its end, so it does not count
    // itself.
    const auto is_ready = [] {
        if (!(activities() & ACTIVE_LUA)) // else that stays in the line
            put_status(lang_get_string("status", "Ready"), CLV_STATUS_DISPLAY | CLV_STATUS_IDLE);
    };
    const char *const no_start = lang_get_string("hotkey", "The script cannot be started");
    if (const auto tell = app_command_end()) { // no loop for it: two scripts would wait for each other
        // `its` is only compared, never followed. A shared pointer here would be held by the
        // thread, and clearing of_other_programs would no longer stop the script.
        const auto ended = [=, its = runner.get()](const std::string &error) {
            tell(error);
            is_ready();
            // Comes last, as it may destroy the runner, which waits for the interpreter's
            // clean-up.
            std::erase_if(of_other_programs, [its](const auto &each) { return each.get() == its; });
        };
        if (lua_kvn_thread_exec(*runner, function, ended) == LUA_STARTED)
            of_other_programs.push_back(runner);
        else
            tell(no_start);
        // Also 0 when the script could not be started: the waiting program has the outcome from
        // `tell`.
        return 0;
    }
    std::optional<std::string> why;                       // nothing: the program has ended first
    GtkWidget *nobody = gtk_window_new(GTK_WINDOW_POPUP); // never shown; the loop wants a window
    {
        // The inner block ends the loop before the window it was given is destroyed.
        modal_loop loop(nobody, nullptr);
        const auto ended = [&](const std::string &error) {
            why = error;
            if (error.empty())
                is_ready();
            loop.quit();
        };
        // The loop is entered only when a thread has started, since `ended` is what quits it.
        if (lua_kvn_thread_exec(*runner, function, ended) == LUA_STARTED)
            loop.run();
        else
            why = no_start;
    }
    gtk_widget_destroy(nobody);
    lua_kvn_tell(why.value_or(""));
    // An empty text is success and gives 0. An error text gives 1, and so does nullopt, which
    // differs from "" as well; lua_kvn_tell was silent about that one.
    return why != "";
}

int lua_kvn_load(GtkWidget *parent)
{
    const std::string path =
        file_sel_read(parent, lang_get_string("common", "Select lua file"), nullptr, nullptr,
                      {{lang_get_string("common", "Lua script (*.lua)"), "*.lua"}});
    if (path.empty())
        return 4;
    return lua_kvn_exec_file(path.c_str());
}

GtkWidget *clv_list_embedded_new()
{
    GtkWidget *dialog = clv_select_new();
    gtk_widget_set_name(dialog, "list-embedded");
    clv_dialog_set_title(dialog, lang_get_string("embedded", "Embedded Function"));
    clv_select_set_files(dialog);
    // This is the signal that execute listens to, so what is chosen in this list is run there.
    clv_select_set_signal(dialog, EXECUTE);
    return dialog;
}

// Runs nothing: the choice comes back as a message for the hotkey, with the bare file name beside
// it.
std::optional<hotkey_message> hotkey_message_ask_script(const hotkey_question &question)
{
    GtkWidget *dialog = list_new(SELECT_SELECT_BUTTON);
    const int result = clv_dialog_run_with_toplevel(dialog, question.parent, false);
    const std::string file = clv_select_get_file(dialog), message = clv_select_get_msg(dialog);
    gtk_widget_destroy(dialog);
    // Either button counts as a choice here. Without a message there is nothing a hotkey could
    // send, so that is taken as none.
    if ((result != SELECT_DONE && result != SELECT_EXECUTE) || message.empty())
        return {};
    return hotkey_message{message, clv_split_path_file(file).file};
}
