#include "commands/activity.h"
#include "config/global_prop.h"
#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "foundation/min_lex.h"
#include "script/script_record.h"
#include "script/signal_call.h"
#include "script/signal_properties.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <memory>
#include <optional>
#include <random>
#include <utility>

namespace
{

// The file that plays. One line a tick: windows get their time between two signals.
struct signal_player {
    std::string text;
    const char *cursor;
    int passes = 1;            // this one included
    bool passes_known = false; // the first "loops" counts, also when it comes by again
    int pause = 0;             // ticks to wait
    bool stop = false;

    bool play_line();
};
std::unique_ptr<signal_player> playing;

constexpr guint TICK = 100, TICKS_A_SECOND = 1000 / TICK;
constexpr size_t LONGEST_LINE = 1022;

int number_of(const std::string &text, int most)
{
    return static_cast<int>(std::clamp(strtol(text.c_str(), nullptr, 10), 0L, static_cast<long>(most)));
}

// False: the file has been played.
bool signal_player::play_line()
{
    const std::optional<std::string> line = clv_min_lex_mget_line(cursor);
    if (!line || line->size() > LONGEST_LINE) {
        cursor = text.c_str();
        return --passes > 0;
    }
    const char *rest = line->c_str();
    std::string command, argument;
    if (clv_min_lex_get_str(rest, command) != MIN_LEX_WORD)
        return true;
    const bool has_argument = clv_min_lex_get_str(rest, argument) == MIN_LEX_WORD;

    if (command.starts_with("exit"))
        return false;
    if (command.starts_with("again")) {
        cursor = text.c_str();
    } else if (has_argument && command.starts_with("loops")) {
        if (!std::exchange(passes_known, true))
            passes = number_of(argument, INT_MAX);
    } else if (has_argument && command.starts_with("pause")) {
        pause = number_of(argument, INT_MAX / TICKS_A_SECOND) * TICKS_A_SECOND;
    } else if (has_argument && command.starts_with("wait")) {
        LogPrint(LOG_TIME, "Signal test: wait %s\n", argument.c_str());
    } else {
        kvn_script_signal_send({.name = command.c_str(),
                                .message = has_argument ? argument.c_str() : nullptr,
                                .origin = SIGNAL_FROM_OUTSIDE});
    }
    return true;
}

gboolean play(gpointer)
{
    bool goes_on = !playing->stop && !global_prop.exiting;
    if (goes_on) {
        kvn_script_signal_set_hotkey_active(true);
        if (kvn_script_signal_get_current_state() & STATE_SCAN_ACTIVE && !(activities() & ACTIVE_PUTTING))
            return TRUE; // pages that the file itself puts need its next line
        if (playing->pause > 0)
            return --playing->pause, TRUE;
        goes_on = playing->play_line();
    }
    if (!goes_on) {
        kvn_script_signal_set_hotkey_active(false);
        LogPrint(LOG_TIME, "Signal test: end\n");
        playing = nullptr;
    }
    return goes_on;
}

} // namespace

int kvn_script_signal_file_test(const char *path)
{
    if (playing)
        return 0;
    std::optional<std::string> text = clv_read_file(path);
    if (!text) {
        LogPrint(LOG_TIME, "Signal test: ERROR open >%s<\n", path ? path : "");
        return 1;
    }
    playing = std::make_unique<signal_player>();
    playing->text = std::move(*text);
    playing->cursor = playing->text.c_str();
    g_timeout_add(TICK, play, nullptr);
    return 0;
}

void kvn_script_signal_file_test_stop()
{
    if (playing)
        playing->stop = true;
}

void kvn_script_signal_random_test()
{
    const auto send_one = [](gpointer) -> gboolean {
        static std::mt19937 random{std::random_device{}()};
        static const std::vector<const char *> names = [] {
            std::vector<const char *> all;
            for (const signal_properties &row : script_signal_get_properties_table())
                if (row.flags & SIGNAL_TEST)
                    all.push_back(row.name);
            return all;
        }();
        if (global_prop.exiting)
            return FALSE;
        const char *name = names[random() % names.size()];
        const int result = kvn_script_signal_send(name);
        LogPrint(LOG_TIME, "Random signal test: >%s< gave %d\n", name, result);
        return TRUE;
    };
    g_timeout_add(200, send_one, nullptr);
}
