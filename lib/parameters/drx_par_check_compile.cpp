#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "parameters/drx_par_check_prog.h"
#include "parameters/drx_par_entry.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace
{

using action = par_check_action;

enum check_word : int {
    W_VERSION = 20001,
    W_NOP,
    W_INIT_PARAMETER_CHECK,
    W_PARAMETER_CHECK,
    W_SAVE_PAR,
    W_SAVE_LIST,
    W_AVAIL_REMOVE,
    W_REMOVE_SETTING,
    W_ENUM,
    W_RANGE,
    W_IF,
    W_ELSE,
    W_SWITCH,
    W_CASE,
    W_DEFAULT,
    W_BREAK,
    W_FUNCTION,
    W_CALL,
    W_RETURN,
    W_EXIT,
    W_PRINT,
    FIRST_ACTION, // and the others after it, in their order
};
constexpr name_id WORDS[] = {
    {"version", W_VERSION},
    {"nop", W_NOP},
    {"init_parameter_check", W_INIT_PARAMETER_CHECK},
    {"parameter_check", W_PARAMETER_CHECK},
    {"save_par", W_SAVE_PAR},
    {"save_list", W_SAVE_LIST},
    {"avail_remove", W_AVAIL_REMOVE},
    {"remove_setting", W_REMOVE_SETTING},
    {"enum", W_ENUM},
    {"range", W_RANGE},
    {"if", W_IF},
    {"else", W_ELSE},
    {"switch", W_SWITCH},
    {"case", W_CASE},
    {"default", W_DEFAULT},
    {"break", W_BREAK},
    {"function", W_FUNCTION},
    {"call", W_CALL},
    {"return", W_RETURN},
    {"exit", W_EXIT},
    {"print", W_PRINT},
};

// In older programs there is nothing to hide.
constexpr name_text BEFORE_VERSION_2[] = {{"hide", "insensitive"}, {"show", "sensitive"}};

std::vector<name_id> keywords(bool built_in)
{
    std::vector<name_id> words(std::begin(WORDS), std::end(WORDS));
    int id = FIRST_ACTION;
    for (const action &each : par_check_actions()) {
        if (built_in || each.how != action::BUILT_IN)
            words.push_back({each.name, id});
        ++id;
    }
    return words;
}

constexpr int DEEPEST_NESTING = 1000; // of blocks and conditions: the compiler's own stack is finite

struct syntax_error {
};

class compiler
{
public:
    compiler(drx_par &par, std::shared_ptr<clv_lex_buf> source, std::span<const name_id> words)
        : par_(par), lex_(words, LEX_ONE_NUMBER | LEX_NEWLINE_BLANK | LEX_LINE_MARKERS)
    {
        clv_lex_set_buf(lex_, std::move(source));
    }

    drx_par_check_prog compile()
    {
        while (ahead() != LEX_END)
            statement();
        for (int call : calls_)
            code(call).target = function_address(code(call).text);
        return std::move(prog_);
    }

private:
    int ahead() { return clv_token_look_ahead(lex_).id; }
    const clv_token &next() { return clv_next_token(lex_); }

    [[noreturn]] void fail(const clv_token &token, const char *expected)
    {
        LogPrint(LOG_TIME | LOG_STDOUT, "drx_par_check: ERROR: %s: %s expected at %s\n", place(token).c_str(),
                 expected, shown(token).c_str());
        throw syntax_error();
    }
    static std::string shown(const clv_token &token)
    {
        if (token.id == LEX_END)
            return "the end";
        bool is_character = token.text.empty() && token.id > 0 && token.id < LEX_ID;
        return '>' + (is_character ? std::string(1, static_cast<char>(token.id)) : token.text) + '<';
    }
    std::string place(const clv_token &token) const
    {
        return clv_lex_get_file_name(lex_) + ":" + clv_lex_linemarker_info(lex_, token);
    }

    void expect(int id, const char *what)
    {
        if (next().id != id)
            fail(lex_.current, what);
    }
    std::string name()
    {
        if (next().id != LEX_ID && lex_.current.id != LEX_STRING)
            fail(lex_.current, "a name");
        return lex_.current.text;
    }
    std::string value() { return lex_take(lex_, LEX_NUMBER) ? lex_.current.text : name(); }

    int address() const { return static_cast<int>(prog_.code.size()); }
    int add(par_check_entry code)
    {
        prog_.code.push_back(std::move(code));
        return address() - 1;
    }
    par_check_entry &code(int at) { return prog_.code[at]; }

    int setting(const std::string &name)
    {
        auto same = [&](const std::string &each) { return clv_str_same(each, name); };
        auto known = std::ranges::find_if(prog_.settings, same);
        if (known == prog_.settings.end())
            known = prog_.settings.insert(known, name);
        return static_cast<int>(known - prog_.settings.begin());
    }

    // ---- statements: outside of blocks ----

    void statement()
    {
        int word = ahead();
        if (const action *known = find_action(word); known && known->how == action::DESCRIBES) {
            next();
            drx_par_entry *entry = described(name());
            std::string value = name();
            if (entry)
                known->run(*entry, value);
        } else if (word == W_EXIT) { // only in blocks
            fail(next(), "a statement");
        } else if (!describe(word) && !act(NO_SWITCH)) {
            fail(lex_.current, "a statement");
        }
    }

    // What a program says about itself and about the settings. False for another word.
    bool describe(int word)
    {
        switch (word) {
        case W_NOP:
        case W_INIT_PARAMETER_CHECK: next(); return true;
        case W_PARAMETER_CHECK:
            next();
            if (!std::exchange(has_start_, true))
                prog_.start = address();
            return true;
        case W_VERSION:
            next();
            expect(LEX_NUMBER, "a number");
            version_ = atoi(lex_.current.text.c_str());
            return true;
        case W_SAVE_PAR: next(); return save_par();
        case W_SAVE_LIST: next(); return save_list();
        case W_AVAIL_REMOVE: next(); return remove_if_available();
        case W_REMOVE_SETTING: next(); return remove_setting();
        default: return false;
        }
    }

    bool save_par()
    {
        drx_par_entry *entry = described(name());
        expect(':', "\":\"");
        std::string key = value();
        std::string settings = text();
        if (entry)
            drx_par_entry_put_saved_par(*entry, key, settings);
        return true;
    }

    bool save_list()
    {
        drx_par_entry *entry = described(name());
        std::string list = text();
        if (entry)
            entry->set_list = list;
        return true;
    }

    bool remove_if_available()
    {
        bool is_available = described(name());
        std::string other = name();
        if (is_available)
            drx_par_list_remove_setting(par_, other);
        return true;
    }

    bool remove_setting()
    {
        if (drx_par_entry *entry = described(name()))
            drx_par_list_remove_setting(par_, entry->name);
        return true;
    }

    std::string text()
    {
        expect(LEX_STRING, "a text in quotes");
        return lex_.current.text;
    }

    drx_par_entry *described(const std::string &name)
    {
        drx_par_entry *entry = drx_par_get_entry(par_, name);
        if (!entry)
            LogPrint(LOG_TIME, "drx_par_check: %s: unknown setting >%s<\n", place(lex_.current).c_str(),
                     name.c_str());
        return entry;
    }

    // ---- actions: everywhere ----

    static const action *find_action(int word)
    {
        return word >= FIRST_ACTION ? &par_check_actions()[word - FIRST_ACTION] : nullptr;
    }

    // False when the next token, which is taken, begins none.
    bool act(int leave)
    {
        int word = next().id;
        if (const action *known = find_action(word)) {
            act_on_setting(*known);
            return true;
        }
        switch (word) {
        case W_IF: condition_block(leave); return true;
        case W_SWITCH: switch_block(); return true;
        case W_BREAK:
            if (leave == NO_SWITCH)
                fail(lex_.current, "a switch around it");
            lex_take(lex_, ';');
            add({.opcode = PAR_JUMP, .target = leave});
            return true;
        case W_FUNCTION:
            add({.opcode = PAR_RETURN}); // what stands above it does not run on into the function
            define_function(name());
            return true;
        case W_CALL: calls_.push_back(add({.opcode = PAR_CALL, .text = name()})); return true;
        case W_RETURN: add({.opcode = PAR_RETURN}); return true;
        case W_EXIT: add({.opcode = PAR_EXIT}); return true;
        case W_PRINT: add({.opcode = PAR_PRINT, .text = name()}); return true;
        default: return false;
        }
    }

    void act_on_setting(const action &word)
    {
        const char *older = version_ == 2 ? nullptr : trans_str_str(BEFORE_VERSION_2, word.name, nullptr);
        const action *known = older ? find_action(lex_.keyword(older)) : &word;
        do {
            par_check_entry line{.opcode = PAR_ACTION, .setting = setting(name()), .action = known};
            if (known->takes == action::SETTING_VALUE)
                line.text = value();
            else if (known->takes == action::SETTING_TYPE)
                line.text = type();
            add(std::move(line));
        } while (known->takes == action::SETTING_LIST && lex_take(lex_, ','));
    }

    std::string type()
    {
        if (next().id != W_ENUM && lex_.current.id != W_RANGE)
            fail(lex_.current, "\"enum\" or \"range\"");
        return lex_.current.text;
    }

    void begin_nested()
    {
        if (++nesting_ > DEEPEST_NESTING)
            fail(next(), "an end of blocks and conditions in one another");
    }

    void condition_block(int leave)
    {
        begin_nested();
        int section = add({.opcode = PAR_SECTION});
        condition();
        int jump = add({.opcode = PAR_JUMP_FALSE});
        block(leave);
        if (lex_take(lex_, W_ELSE)) {
            int end = add({.opcode = PAR_JUMP});
            code(jump).target = address();
            block(leave);
            jump = end;
        }
        code(jump).target = code(section).target = address();
        --nesting_;
    }

    void block(int leave)
    {
        expect('{', "\"{\"");
        while (ahead() != '}') {
            if (ahead() == LEX_END)
                fail(next(), "\"}\"");
            if (!act(leave))
                break; // programs close a block with "; }" or "nop }"
        }
        next();
    }

    void condition()
    {
        begin_nested();
        comparison();
        int word = ahead();
        if (word == LEX_AND || word == LEX_OR) {
            next();
            condition();
            add({.opcode = word == LEX_AND ? PAR_AND : PAR_OR});
        }
        --nesting_;
    }

    void comparison()
    {
        if (lex_take(lex_, '(')) {
            condition();
            expect(')', "\")\"");
        } else {
            add({.opcode = PAR_PUSH, .setting = setting(value())});
        }
        while (lex_take(lex_, LEX_EQ) || lex_take(lex_, LEX_NE)) {
            par_check_opcode opcode = lex_.current.id == LEX_EQ ? PAR_EQUAL : PAR_NOT_EQUAL;
            add({.opcode = opcode, .text = value()});
        }
    }

    // The value, the way to the choice and the way out; the bodies; the choice.
    void switch_block()
    {
        begin_nested();
        int section = add({.opcode = PAR_SECTION});
        expect('(', "\"(\"");
        add({.opcode = PAR_PUSH, .setting = setting(name())});
        expect(')', "\")\"");
        expect('{', "\"{\"");
        int choice = add({.opcode = PAR_JUMP}), leave = add({.opcode = PAR_JUMP});
        std::vector<par_check_entry> cases = case_bodies(leave);
        add({.opcode = PAR_JUMP, .target = leave});
        code(choice).target = address();
        std::ranges::move(cases, std::back_inserter(prog_.code));
        code(leave).target = address();
        add({.opcode = PAR_POP});
        code(section).target = address();
        --nesting_;
    }

    // Up to the closing brace. The jumps to them, the default's last.
    std::vector<par_check_entry> case_bodies(int leave)
    {
        std::vector<par_check_entry> cases;
        std::optional<par_check_entry> otherwise;
        while (next().id != '}') {
            if (lex_.current.id == W_CASE) {
                std::string label = name();
                if (std::ranges::any_of(cases, [&](auto &each) { return clv_str_same(each.text, label); }))
                    fail(lex_.current, "another case");
                cases.push_back({.opcode = PAR_JUMP_CASE, .text = label, .target = address()});
            } else if (lex_.current.id == W_DEFAULT && !otherwise) {
                otherwise = {.opcode = PAR_JUMP, .target = address()};
            } else if (lex_.current.id == W_BREAK) {
                lex_take(lex_, ';');
                add({.opcode = PAR_JUMP, .target = leave});
                continue;
            } else {
                fail(lex_.current, "a case");
            }
            next(); // the colon
            case_body(leave);
        }
        if (otherwise)
            cases.push_back(*otherwise);
        return cases;
    }

    void case_body(int leave)
    {
        constexpr int ENDS[] = {'}', W_CASE, W_DEFAULT, W_BREAK};
        while (std::ranges::find(ENDS, ahead()) == std::end(ENDS)) {
            if (ahead() == LEX_END)
                fail(next(), "\"}\"");
            if (!act(leave))
                return;
        }
    }

    // -1: there is none.
    int function_address(const std::string &name) const
    {
        auto same = [&](const function &each) { return clv_str_same(each.name, name); };
        auto known = std::ranges::find_if(functions_, same);
        return known != functions_.end() ? known->address : -1;
    }

    void define_function(const std::string &name)
    {
        if (function_address(name) < 0)
            functions_.push_back({name, address()});
        else
            LogPrint(LOG_TIME | LOG_STDOUT, "drx_par_check: ERROR: %s: another function >%s<\n",
                     place(lex_.current).c_str(), name.c_str());
    }

    static constexpr int NO_SWITCH = -1;
    struct function {
        std::string name;
        int address;
    };

    drx_par &par_;
    clv_lex lex_;
    drx_par_check_prog prog_;
    int version_ = 0;
    int nesting_ = 0;
    bool has_start_ = false;
    std::vector<function> functions_;
    std::vector<int> calls_; // addresses
};

} // namespace

std::shared_ptr<const drx_par_check_prog> par_check_compile(drx_par &par, std::shared_ptr<clv_lex_buf> source,
                                                            bool built_in)
{
    const std::vector<name_id> words = keywords(built_in);
    try {
        return std::make_shared<drx_par_check_prog>(compiler(par, std::move(source), words).compile());
    } catch (const syntax_error &) {
        return nullptr;
    }
}
