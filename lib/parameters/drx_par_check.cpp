#include "parameters/drx_par_check.h"

#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "parameters/drx_par_check_prog.h"
#include "parameters/drx_par_undo.h"
#include "scanner/drx_req.h"

#include <algorithm>

namespace
{

constexpr size_t MAX_CALLS = 1000; // one in another
constexpr int MAX_PASSES = 8;

constexpr name_id OPCODES[] = {
    {"section", PAR_SECTION},
    {"push", PAR_PUSH},
    {"pop", PAR_POP},
    {"equal", PAR_EQUAL},
    {"not_equal", PAR_NOT_EQUAL},
    {"and", PAR_AND},
    {"or", PAR_OR},
    {"jump", PAR_JUMP},
    {"jump_false", PAR_JUMP_FALSE},
    {"jump_case", PAR_JUMP_CASE},
    {"call", PAR_CALL},
    {"return", PAR_RETURN},
    {"exit", PAR_EXIT},
    {"print", PAR_PRINT},
};

// A session that the program needs on the way. One that was not open before is closed again.
class scanner_session
{
public:
    explicit scanner_session(const drx_par &par) : req_(par.req) {}
    ~scanner_session()
    {
        if (is_ours_)
            drx_close(*req_);
    }
    scanner_session(const scanner_session &) = delete;
    scanner_session &operator=(const scanner_session &) = delete;

    explicit operator bool() const { return req_ != nullptr; }
    int open()
    {
        if (drx_get_host(*req_).is_open)
            return 0;
        int result = drx_open(*req_);
        is_ours_ = result == 0;
        return result;
    }

private:
    std::shared_ptr<drx_req> req_;
    bool is_ours_ = false;
};

class machine
{
public:
    // `all`: every setting counts as changed.
    machine(const drx_par &par, const drx_par_check_prog &prog, std::vector<drx_par_entry *> entries,
            bool all)
        : prog_(prog), entries_(std::move(entries)), all_(all), is_traced_(par.check_debug), session_(par)
    {
    }

    int run()
    {
        size_t at = static_cast<size_t>(prog_.start);
        while (at < prog_.code.size() && !result_) {
            if (is_traced_)
                puts(par_check_code_line(prog_, static_cast<int>(at)).c_str());
            at = execute(at);
        }
        return result_;
    }

private:
    static constexpr size_t END = ~size_t{0};

    struct slot {
        const std::string *value;
        bool is_true;
    };
    struct call {
        size_t back, depth; // of the stack
    };

    drx_par_entry *entry(const par_check_entry &code) const { return entries_[code.setting]; }

    // The address that comes next.
    size_t execute(size_t at)
    {
        const par_check_entry &code = prog_.code[at];
        const size_t target = static_cast<size_t>(code.target), next = at + 1;
        switch (code.opcode) {
        case PAR_SECTION: return has_all_settings(next) ? next : target;
        case PAR_PUSH: stack_.push_back({&entry(code)->value, all_ || entry(code)->dirty}); return next;
        case PAR_POP:
            if (stack_.empty()) // a function within a switch that nobody has entered
                return END;
            stack_.pop_back();
            return next;
        case PAR_EQUAL: stack_.back().is_true = *stack_.back().value == code.text; return next;
        case PAR_NOT_EQUAL: stack_.back().is_true = *stack_.back().value != code.text; return next;
        case PAR_AND:
        case PAR_OR: {
            bool right = pop().is_true;
            bool &left = stack_.back().is_true;
            left = code.opcode == PAR_AND ? left && right : left || right;
            return next;
        }
        case PAR_JUMP: return target;
        case PAR_JUMP_FALSE: return pop().is_true ? next : target;
        case PAR_JUMP_CASE: return clv_str_same(*stack_.back().value, code.text) ? target : next;
        case PAR_ACTION: result_ = act(code); return next;
        case PAR_CALL:
            if (code.target < 0 || calls_.size() == MAX_CALLS) {
                LogPrint(LOG_TIME, "drx_par_check: ERROR: call %s\n", code.text.c_str());
                return END;
            }
            calls_.push_back({next, stack_.size()});
            return target;
        case PAR_RETURN: return leave_function();
        case PAR_PRINT:
            puts(code.text.c_str());
            fflush(stdout);
            return next;
        case PAR_EXIT: break;
        }
        return END;
    }

    slot pop()
    {
        slot top = stack_.back();
        stack_.pop_back();
        return top;
    }

    // Those of the condition that begins there.
    bool has_all_settings(size_t at) const
    {
        for (; prog_.code[at].opcode >= PAR_PUSH && prog_.code[at].opcode <= PAR_OR; ++at)
            if (prog_.code[at].opcode == PAR_PUSH && !entry(prog_.code[at]))
                return false;
        return true;
    }

    int act(const par_check_entry &code)
    {
        bool needs_scanner = code.action->how == par_check_action::ONLINE;
        if (!entry(code) || (needs_scanner && !session_))
            return 0;
        if (int error = needs_scanner ? session_.open() : 0)
            return error;
        code.action->run(*entry(code), code.text);
        return 0;
    }

    size_t leave_function()
    {
        if (calls_.empty())
            return END;
        call last = calls_.back();
        calls_.pop_back();
        stack_.resize(last.depth); // it may have left from inside a switch
        return last.back;
    }

    const drx_par_check_prog &prog_;
    const std::vector<drx_par_entry *> entries_;
    const bool all_, is_traced_;
    scanner_session session_;
    std::vector<slot> stack_;
    std::vector<call> calls_;
    int result_ = 0;
};

int run_once(drx_par &par, drx_par_check_mode mode)
{
    if (auto prog = par.check_prog)
        return machine(par, *prog, par.check_entries, false).run();
    const drx_par_check_prog &rules = par_check_built_in_rules();
    return machine(par, rules, par_check_bind(par, rules), mode == DRX_PAR_CHECK_ALL).run();
}

int compile(drx_par &par, std::shared_ptr<clv_lex_buf> source)
{
    auto prog = par_check_compile(par, std::move(source));
    if (!prog)
        return DRX_PAR_CHECK_SYNTAX;
    par.check_prog = prog;
    par.check_entries = par_check_bind(par, *prog);
    for (size_t i = 0; i < prog->settings.size(); ++i)
        if (!par.check_entries[i])
            LogPrint(LOG_TIME, "drx_par_check: setting >%s< not found\n", prog->settings[i].c_str());
    if (par.check_debug)
        drx_par_check_print_code(par);
    return DRX_PAR_CHECK_OK;
}

} // namespace

int drx_par_check(drx_par &par, drx_par_check_mode mode)
{
    // A value that the program sets can bring others back, which ask for a check.
    par.is_check_wanted = true;
    if (par.is_checking)
        return 0;
    drx_par_no_history guard(par);
    par.is_checking = true;
    int result = 0;
    for (int pass = 0; par.is_check_wanted && !result && pass < MAX_PASSES; ++pass) {
        par.is_check_wanted = false;
        result = run_once(par, pass ? DRX_PAR_CHECK_CHANGED : mode);
    }
    par.is_checking = false;
    return result;
}

std::vector<drx_par_entry *> par_check_bind(const drx_par &par, const drx_par_check_prog &prog)
{
    std::vector<drx_par_entry *> entries;
    for (const std::string &name : prog.settings)
        entries.push_back(drx_par_get_entry(par, name, DRX_PAR_ALL));
    return entries;
}

int drx_par_check_parse_mem(drx_par &par, const char *text)
{
    return compile(par, clv_lex_buf_mem_new(text));
}

int drx_par_check_parse_file(drx_par &par, const char *path, const std::string &home_path)
{
    constexpr char DEFAULT[] = "/default.par-check";
    for (const std::string &each :
         {std::string(path ? path : ""), home_path + DEFAULT, std::string("../drx") + DEFAULT})
        if (clv_access(each.c_str()) & CLV_READ)
            if (auto source = clv_lex_buf_file_new(each.c_str()))
                return compile(par, source);
    LogPrint(LOG_TIME, "drx_par_check: no program; the built-in rules apply\n");
    return DRX_PAR_CHECK_NO_SOURCE;
}

std::string par_check_code_line(const drx_par_check_prog &prog, int address)
{
    const par_check_entry &code = prog.code[address];
    std::string line = clv_strdup_printf(
        "%4d - %-19s", address, code.action ? code.action->name : trans_id_str(OPCODES, code.opcode, ""));
    if (code.setting >= 0)
        line += " " + prog.settings[code.setting];
    if (!code.text.empty())
        line += " >" + code.text + "<";
    if (code.target)
        line += " " + std::to_string(code.target);
    return line;
}

void drx_par_check_print_code(const drx_par &par)
{
    if (!par.check_prog)
        return;
    printf("Prg check %d\n", par.check_prog->start);
    for (size_t at = 0; at < par.check_prog->code.size(); ++at)
        puts(par_check_code_line(*par.check_prog, static_cast<int>(at)).c_str());
}
