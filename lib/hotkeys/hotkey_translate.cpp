/*
 * Translates commands in words, such as "ctrl scan single;", into statements that send signals,
 * pause, loop or catch. A translation reads its command token by token: before_ gathers words as
 * long as COMMANDS has a longer command that begins with them, and send() adds a statement for
 * each row that fits. Statements with arguments of their own go through read_statement(), and
 * loop_ keeps the rounds of a repeat until close_loop() writes the until. run() moves the
 * collected statements out, so an object serves for one run. hotkey_split_cmds() only cuts a
 * command at its semicolons.
 */
#include "hotkeys/hotkey_translate.h"

#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "hotkeys/signal_hotkey.h"

#include <algorithm>
#include <utility>

namespace
{

// Rows with the same words must be neighbours: they are sent in the order of the table, and
// convert_hotkey_all_commands() leaves out a repeated command only if it directly follows its
// twin. A null signal still makes the words known, so that they are not logged as not found.
struct command_row {
    std::string_view words;
    const char *signal, *message = nullptr; // null: nothing is to be sent
};

// A command that has several rows sends them all. One that begins others, such as "ctrl img insert", is sent
// where its statement ends there.
constexpr command_row COMMANDS[] = {
    {"ctrl kvn create", "signal-kvn-job-create"},
    {"ctrl kvn create_quick", "signal-kvn-job-create-quick"},
    {"ctrl kvn exit", "signal-kvn-exit"},
    {"ctrl kvn finalize", "signal-kvn-finalize"},
    {"ctrl kvn finalize_and_delete", "signal-kvn-finalize-and-delete"},
    {"ctrl kvn finalize_marked", "signal-kvn-finalize-marked"},
    {"ctrl kvn finalize_marked_normal", "signal-kvn-finalize-marked-normal"},
    {"ctrl kvn finalize_without_placeholder", "signal-kvn-finalize-without-placeholder"},
    {"ctrl kvn help", "signal-kvn-help"},
    {"ctrl kvn info", "signal-kvn-about"},
    {"ctrl kvn setup", "signal-kvn-job-create"},
    {"ctrl img append", "signal-img-mng-set-replace-mode", "off"},
    {"ctrl img append", "signal-img-mng-set-insert-mode", "off"},
    {"ctrl img delete", "signal-img-mng-delete-image"},
    {"ctrl img insert_deleted", "signal-img-mng-insert-deleted"},
    {"ctrl img save", "signal-img-mng-save"},
    {"ctrl img windows", "signal-img-mng-window-count"},
    {"ctrl img replace", "signal-img-mng-toggle-replace-mode"},
    {"ctrl img replace on", "signal-img-mng-set-replace-mode", "on"},
    {"ctrl img replace off", "signal-img-mng-set-replace-mode", "off"},
    {"ctrl img insert", "signal-img-mng-toggle-insert-mode"},
    {"ctrl img insert on", "signal-img-mng-set-insert-mode", "on"},
    {"ctrl img insert off", "signal-img-mng-set-insert-mode", "off"},
    {"ctrl scan batch", "signal-kvn-batch-scan"},
    {"ctrl scan single", "signal-kvn-single-scan"},
    {"ctrl scan placeholder append", "signal-img-mng-append-placeholder"},
    {"ctrl scan rescan on", "signal-kvn-toggle-rescan", "on"},
    {"ctrl scan rescan off", "signal-kvn-toggle-rescan", "off"},
    {"ctrl scan scan_stop", "signal-kvn-scan-stop"},
    {"ctrl scan quickscan", "signal-kvn-quickscan"},
    {"ctrl scan scantool", "signal-kvn-scantool"},
    {"ctrl scan stop", "signal-stop"},
    {"ctrl scan wait on", "signal-script-settings-set", "scanmode:wait"},
    {"ctrl scan wait off", "signal-script-settings-set", "scanmode:direct"},
    {"ctrl tool asplit on", "signal-tool-asplit", "on"},
    {"ctrl tool asplit off", "signal-tool-asplit", "off"},
    {"ctrl tool kvn", "signal-kvn-show-kvn"},
    {"ctrl tool change", "signal-tool-change"},
    {"ctrl tool destroy", "signal-tool-remove-selected"},
    {"ctrl tool destroy_all", "signal-tool-remove-all"},
    {"ctrl tool exit", "signal-tool-exit"},
    {"ctrl tool ext_hsplit", "signal-tool-ext-h-split"},
    {"ctrl tool ext_vsplit", "signal-tool-ext-v-split"},
    {"ctrl tool help", "signal-tool-help"},
    {"ctrl tool info", "signal-tool-about"},
    {"ctrl tool move", "signal-tool-move-image"},
    {"ctrl tool rect", "signal-tool-rectangle"},
    {"ctrl tool single", "signal-tool-single-scan"},
    {"ctrl tool single_rescan", "signal-kvn-toggle-rescan", "on"},
    {"ctrl tool single_rescan", "signal-tool-single-scan"},
    {"ctrl tool save_to_kvn", "signal-tool-save-images-to-kvn"},
    {"ctrl tool rescan", "signal-kvn-toggle-rescan", "on"},
    {"ctrl tool rescan on", "signal-kvn-toggle-rescan", "on"},
    {"ctrl tool rescan off", "signal-kvn-toggle-rescan", "off"},
    {"ctrl tool stop", "signal-tool-scan-stop"},
    {"ctrl tool tool", "signal-kvn-scantool"},
    {"ctrl tool hsplit", "signal-tool-h-split"},
    {"ctrl tool vsplit", "signal-tool-v-split"},
    {"move back", "signal-img-mng-image-back"},
    {"move end", "signal-img-mng-move-end"},
    {"move forward", "signal-img-mng-image-forward"},
    {"move goto", "signal-img-mng-goto-image"},
    {"move pos1", "signal-img-mng-move-pos1"},
    {"view full_fit", "signal-img-mng-zomm-full-fit"},
    {"view x_fit", "signal-img-mng-zomm-x-fit"},
    {"view y_fit", "signal-img-mng-zomm-y-fit"},
    {"view zoom_121", "signal-img-mng-zomm-org"},
    {"view zoom_in", "signal-img-mng-zomm-plus"},
    {"view zoom_out", "signal-img-mng-zomm-minus"},
    {"save image", "signal-img-mng-save"},
    {"setting_ctrl push", "signal-script-settings-push"},
    {"setting_ctrl pop", "signal-script-settings-pop"},
    {"setting_ctrl pop_all", "signal-script-settings-pop-all"},
    {"wait scan_ready", nullptr}, // programs wait for that by themselves
    {"wait scan_stop", nullptr},
};

// The windows beside the main one have signals of their own, which begin otherwise.
constexpr struct {
    int app;
    std::string_view signal, own;
} OWN_SIGNALS[] = {
    {HOTKEY_APP_SCANTOOL, "signal-img-mng-zomm-", "signal-tool-zomm-"},
    {HOTKEY_APP_QUICKSCAN, "signal-img-mng-zomm-", "signal-pad-zomm-"},
    {HOTKEY_APP_QUICKSCAN, "signal-img-mng-save", "signal-pad-save-images-to-kvn"},
    {HOTKEY_APP_QUICKSCAN, "signal-kvn-single-scan", "signal-pad-single-scan"},
    {HOTKEY_APP_QUICKSCAN, "signal-kvn-batch-scan", "signal-pad-batch-scan"},
    {HOTKEY_APP_QUICKSCAN, "signal-kvn-scan-stop", "signal-pad-scan-stop"},
    {HOTKEY_APP_QUICKSCAN, "signal-kvn-toggle-rescan", "signal-pad-toggle-rescan"},
    {HOTKEY_APP_QUICKSCAN, "signal-kvn-about", "signal-pad-about"},
    {HOTKEY_APP_QUICKSCAN, "signal-kvn-help", "signal-pad-help"},
};

// Swaps the beginning of a signal and keeps the rest: for HOTKEY_APP_SCANTOOL,
// "signal-img-mng-zomm-plus" becomes "signal-tool-zomm-plus". The first row that fits wins, and
// without one the signal stays as it is. Only send() comes here, so a name that the user writes in
// a signal statement is passed on unchanged.
std::string signal_of(int app, std::string_view signal)
{
    for (const auto &row : OWN_SIGNALS)
        if (row.app == app && signal.starts_with(row.signal))
            return std::string(row.own) += signal.substr(row.signal.size());
    return std::string(signal);
}

// Several spellings lead to one variable: "set pause_batch 5" sends the message "batch_delay=5".
constexpr name_text VARIABLES[] = {
    {"batch_delay", "batch_delay"},
    {"batch_pause", "batch_delay"},
    {"pause_batch", "batch_delay"},
    {"pause_batch_start", "batch_start_delay"},
    {"batch_start_delay", "batch_start_delay"},
    {"pause_image", "image_delay"},
    {"image_pause", "image_delay"},
    {"finalize_flags", "finalize_flags"},
};

class translation
{
public:
    translation(std::string_view command, int app) : lex_(hotkey_lex_new({}, command)), app_(app)
    {
        // The whole command is searched beforehand, because a repeat has to know whether an until
        // comes after it.
        for (const std::string &statement : hotkey_split_cmds(command))
            ends_loops_ |= statement.starts_with("until");
    }

    std::vector<std::string> run()
    {
        while (clv_next_token(*lex_).id != LEX_END) {
            // Refers to the current token of the lexer, which changes as soon as a statement takes
            // its arguments. That is why read_word() gets a copy of the text.
            const clv_token &token = lex_->current;
            if (token.id == ';') {
                end_statement();
            } else if (is_text(token.id) && !read_word(std::string(token.text))) {
                LogPrint(LOG_TIME, "Hotkey command: >%s%s< not found\n", before_.c_str(), token.text.c_str());
                // The words before an unknown one are not sent by themselves: "ctrl img insert
                // foo" does not toggle the insert mode. Reading goes on with the next statement,
                // and what was added before stays.
                leads_on_ = false;
                clv_lex_read_until_token(*lex_, ';');
                end_statement();
            }
        }
        // The last statement may lack its ';'. It must be sent before the loop is closed, or it
        // would fall outside: "repeat 2; ctrl img insert" gives the repeat, the signal and then
        // until 2.
        end_statement();
        close_loop();
        return std::move(statements_);
    }

private:
    const std::unique_ptr<clv_lex> lex_;
    const int app_;
    std::vector<std::string> statements_;
    std::string before_;      // the words of the statement that the next one belongs to, each with a blank
    bool leads_on_ = false;   // nothing was sent since the last of them
    std::string loop_;        // rounds of the open loop; empty: none
    bool ends_loops_ = false; // it is a program already, whose loops end where it says so

    static bool is_text(int id) { return id == LEX_ID || id == LEX_STRING; }

    // False: there is no such command.
    bool read_word(const std::string &word)
    {
        // Tried only while no words are gathered, so a word such as "set" after "ctrl " is looked
        // up as part of a command.
        if (before_.empty() && read_statement(word))
            return true;
        // The blank at the end makes whole words count: "ctrl img insert " leads on to "ctrl img
        // insert on", but not to "ctrl img insert_deleted".
        const std::string words = before_ + word, further = words + " ";
        const auto begins = [&](const command_row &row) { return row.words.starts_with(further); };
        if (std::any_of(std::begin(COMMANDS), std::end(COMMANDS), begins)) {
            // Held back even if the words are a command already, since "ctrl img insert on" must
            // not toggle the mode before it is set.
            before_ = further;
            leads_on_ = true;
            return true;
        }
        leads_on_ = false;
        // before_ is left alone, so that in the example "stop" is looked up as "ctrl scan stop".
        return send(words); // another one may follow: "ctrl scan single stop"
    }

    void end_statement()
    {
        // Words still held back are sent now, without their last blank, as send() compares
        // exactly. With leads_on_ set, before_ has at least one word, so the size cannot wrap. A
        // mere beginning such as "ctrl scan;" has no row and adds nothing.
        if (std::exchange(leads_on_, false))
            send(std::string_view(before_).substr(0, before_.size() - 1));
        before_.clear();
    }

    // Those that take more than words. False: it is none.
    bool read_statement(const std::string &word)
    {
        // A known word counts as read even if it adds nothing, as a signal without a name does;
        // otherwise it would be logged as not found.
        if (word == "signal") {
            const std::string name = take_text();
            if (!name.empty())
                add(CMD_SIGNAL, name, take_text());
        } else if (word == "pause") {
            add(CMD_PAUSE, word, take_text());
        } else if (word == "interuptable") {
            add(CMD_INTERUPTABLE, word, take_text());
        } else if (word == "repeat") {
            // The number is taken in either case. "repeat 3; ctrl scan single;" becomes repeat,
            // the signal and until 3, and without a number the loop gets HOTKEY_ENDLESS. If the
            // command has an until of its own, the number there decides and this one is dropped.
            const std::string rounds = take_number();
            if (!ends_loops_)
                loop_ = rounds.empty() ? std::to_string(HOTKEY_ENDLESS) : rounds;
            add(CMD_REPEAT, word);
        } else if (word == "until" || word == "catch_break") {
            add(word == "until" ? CMD_UNTIL : CMD_CATCH_BREAK, word, take_number());
        } else if (word == "try" || word == "catch") {
            // An open loop is closed first, so that its repeat and until do not end up on two
            // sides of a try or catch.
            close_loop();
            add(word == "try" ? CMD_TRY : CMD_CATCH, word);
        } else if (word == "setting") {
            add_if_any("signal-script-settings-set", take_settings());
        } else if (word == "setting_list") {
            add_if_any("signal-script-settings-set", take_text());
        } else if (word == "setting_file") {
            add_if_any("signal-script-settings-file", take_text());
        } else if (word == "set") {
            // Name and number are both taken before they are checked. An unknown variable or a
            // missing number drops the statement without a log entry.
            const char *variable = trans_str_str(VARIABLES, take_text().c_str(), nullptr);
            const std::string number = take_number();
            if (variable && !number.empty())
                add(CMD_SIGNAL, "signal-set-variable", std::string(variable) + "=" + number);
        } else {
            return false;
        }
        return true;
    }

    void close_loop()
    {
        // Emptying loop_ here keeps the call at the end of run() from adding a second until after
        // a try or catch has closed the loop.
        if (!loop_.empty())
            add(CMD_UNTIL, "until", std::exchange(loop_, {}));
    }

    bool send(std::string_view words)
    {
        bool found = false;
        // Does not stop at the first match: "ctrl img append" has two rows, which switch off the
        // replace mode and the insert mode.
        for (const command_row &row : COMMANDS)
            if (row.words == words) {
                found = true;
                if (row.signal)
                    add(CMD_SIGNAL, signal_of(app_, row.signal), row.message ? row.message : "");
            }
        return found;
    }

    void add(hotkey_cmd_typ typ, std::string command, std::string argument = {})
    {
        statements_.push_back(hotkey_cmd_print({typ, std::move(command), std::move(argument)}));
    }
    void add_if_any(const char *signal, std::string message)
    {
        if (!message.empty())
            add(CMD_SIGNAL, signal, std::move(message));
    }

    std::string take_text()
    {
        // Looks before it takes, so a ';' or a number stays for the next reader, and a missing
        // argument is an empty string.
        return is_text(clv_token_look_ahead(*lex_).id) ? clv_next_token(*lex_).text : std::string();
    }
    std::string take_number()
    {
        return clv_token_look_ahead(*lex_).id == LEX_NUMBER ? clv_next_token(*lex_).text : std::string();
    }
    std::string take_settings() // dpi:300 + duplex:on
    {
        // Joined from tokens without blanks: the example gives "dpi:300+duplex:on". Any other
        // token, such as ';' or the end, stops the loop and is left unread.
        std::string text;
        while (true) {
            const int next = clv_token_look_ahead(*lex_).id;
            if (next == '+' || next == ':')
                text += static_cast<char>(next);
            else if (is_text(next) || next == LEX_NUMBER)
                text += clv_token_look_ahead(*lex_).text;
            else
                return text;
            clv_next_token(*lex_);
        }
    }
};

} // namespace

std::vector<std::string> convert_hotkey_to_signal(std::string_view command, int app)
{
    return translation(command, app).run();
}

std::string convert_hotkey_gen_str(std::string_view command, int app)
{
    std::string text;
    // Nothing is put between the statements, so each has to bring its own end.
    for (const std::string &statement : convert_hotkey_to_signal(command, app))
        text += statement;
    return text;
}

std::vector<std::string> convert_hotkey_all_commands()
{
    std::vector<std::string> all;
    for (const command_row &row : COMMANDS)
        if (all.empty() || all.back() != row.words)
            all.emplace_back(row.words);
    return all;
}

// Each statement comes back trimmed and with a ';', the last one too; empty ones are left out, and
// line breaks become blanks. A ';' in quotes does not cut: signal "a;b"; pause gives signal "a;b";
// and pause; as two statements.
std::vector<std::string> hotkey_split_cmds(std::string_view command)
{
    std::vector<std::string> all;
    std::string one;
    bool in_text = false, escaped = false;
    const auto end = [&] {
        one = clv_str_trim(one);
        if (!one.empty())
            all.push_back(one + ";");
        one.clear();
    };
    for (char c : command) {
        if (c == ';' && !in_text) {
            end();
            continue;
        }
        one += c == '\n' || c == '\r' ? ' ' : c;
        // The quote is judged by the character before it, so `escaped` may change only afterwards.
        // After one backslash a quote stays part of the text; after two it ends the text, because
        // the second backslash is itself escaped.
        in_text ^= c == '"' && !escaped;
        escaped = c == '\\' && !escaped;
    }
    end();
    return all;
}
