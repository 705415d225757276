/*
 * Reads statements from a TCP peer on a thread of its own and has them carried out on the GUI
 * thread. remote_ctrl_start launches that thread, which listens or connects and hands a connection
 * to talk; there a conversation splits the bytes into statements, finds the registered object by
 * its id and sends the answer back. The thread and the holder of the control share one `shared`,
 * with one lock for the objects and another for the connection. Both own it, so the thread may
 * outlive the control that started it.
 */
#include "remote/remote_ctrl.h"

#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "net/clv_inet.h"
#include "platform/gui_call.h"
#include "platform/stop.h"

#include <algorithm>
#include <arpa/inet.h>
#include <atomic>
#include <glib.h>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>
#include <vector>

namespace
{

using namespace std::chrono_literals;
constexpr auto RETRY = 500ms;                 // after a port was taken, or a server not there
constexpr size_t LONGEST_STATEMENT = 1 << 20; // a longer one ends the connection

// The order counts: read_object takes the ids from RANGE to EVENT for kinds of objects, so a new
// kind belongs between them and another word after them. The numbers begin far above the character
// codes, since a token such as ';' has its character as its id.
enum word {
    RANGE = 20000,
    COMBO,
    TOGGLE,
    CHECKMARK,
    RADIO,
    ENTRY,
    BUTTON,
    EVENT,
    SET,
    GET,
    STOP,
    RET,
    MINMAX,
    LIST,
    TYP,
    STATE,
    UP,
    DOWN,
    ERROR,
    OK,
    ON,
    OFF,
    NOP,
};

constexpr name_id WORDS[] = {
    {"range", RANGE},   {"combo", COMBO}, {"toggle", TOGGLE}, {"checkmark", CHECKMARK},
    {"radio", RADIO},   {"entry", ENTRY}, {"button", BUTTON}, {"event", EVENT},
    {"set", SET},       {"get", GET},     {"stop", STOP},     {"ret", RET},
    {"minmax", MINMAX}, {"list", LIST},   {"typ", TYP},       {"state", STATE},
    {"up", UP},         {"down", DOWN},   {"error", ERROR},   {"ok", OK},
    {"on", ON},         {"off", OFF},     {"nop", NOP},
};

// Any web page can have this machine's browser send statements here, but only behind such a word, or behind a
// binary head.
constexpr std::string_view HTTP_METHODS[] = {"CONNECT", "DELETE", "GET", "HEAD", "OPTIONS",
                                             "PATCH",   "POST",   "PUT", "TRACE"};

// How encrypted connections and calls between browsers begin.
bool is_binary(char first) { return g_ascii_iscntrl(first) && !g_ascii_isspace(first); }

// What the thread of a remote control shares with its holders.
struct shared {
    // These three are const, so both threads read them without a lock.
    const bool is_server;
    const std::string host;
    const remote_ctrl_hooks hooks;

    shared(bool server, std::string its_host, remote_ctrl_hooks its_hooks)
        : is_server(server), host(std::move(its_host)), hooks(std::move(its_hooks))
    {
    }

    // Held just to look up, add or remove. The functions of an object run without it and may
    // therefore register or remove objects themselves.
    std::mutex objects_lock;
    std::vector<remote_ctrl_obj> objects;

    // Guards `peer` and the sending itself: two threads cannot mix their texts, and talk cannot
    // take the connection away in the middle of one.
    std::mutex sending;
    clv_inet *peer = nullptr; // while there is a connection

    // remote_ctrl_stop compares it with its own thread, to see whether it was called from within
    // such a function.
    std::atomic<std::thread::id> handler; // who runs a function for our thread just now

    bool send(std::string_view text)
    {
        std::lock_guard lock(sending);
        return peer && clv_inet_snd(*peer, text) == CLV_INET_OK;
    }

    // For our own thread, which goes on whatever a function makes of a peer's value.
    void on_gui(const std::stop_token &stop, const std::function<void()> &work)
    {
        // The mark is set inside the function that gui_call runs, so it names the thread that does
        // the work and not the one that asked for it.
        auto marked = [&] {
            handler = std::this_thread::get_id();
            try {
                work();
            } catch (const std::exception &fault) {
                // The exception ends here, so that the mark below is still cleared and the
                // connection goes on.
                LogPrint(LOG_TIME, "remote_ctrl: ERROR %s\n", fault.what());
            }
            handler = std::thread::id();
        };
        if (work)
            gui_call(marked, stop);
    }

    // The object with that id; of several the one with that value, else the first.
    std::optional<remote_ctrl_obj> find(const std::string &id, const char *value = nullptr)
    {
        std::lock_guard lock(objects_lock);
        const remote_ctrl_obj *found = nullptr;
        // With objects "a4" and "a5" under one id and the value "a5", the first is found, then
        // gives way to the second, whose value fits. A third with "a5" changes nothing, as the one
        // found fits already. Without a value the first stays.
        for (const remote_ctrl_obj &each : objects)
            if (each.id == id && (!found || (value && each.value == value && found->value != value)))
                found = &each;
        // A copy, since the object may be removed as soon as the lock is gone.
        return found ? std::optional(*found) : std::nullopt;
    }
};

// Word, text, number, semicolon: the order in which read_error takes such a statement apart.
std::string error_text(const char *word, std::string_view text, int code)
{
    std::string out = word;
    lex_write_strh(out, text);
    return out + " " + std::to_string(code) + ";";
}

// One connection, from its first statement to its end.
class conversation
{
public:
    conversation(shared &its_ctrl, clv_inet &inet) : ctrl_(its_ctrl), stop_(inet.stop)
    {
        // The lexer draws its bytes from here one by one. The lambda keeps the rest of the
        // received block between calls and refers to `inet`, which must outlive the conversation.
        // An empty block counts as the end of the connection.
        auto next_byte = [this, &inet, block = std::string_view(), begins = true]() mutable {
            if (block.empty())
                block = clv_inet_rec(inet);
            if (std::exchange(begins, false) && !block.empty() && is_binary(block.front())) {
                LogPrint(LOG_TIME, "remote_ctrl: WARNING: no peer begins like this\n");
                return -1;
            }
            // run sets the count back to 0 for each statement, so 1048576 bytes may pass for one
            // and the next byte ends the input.
            if (block.empty() || ++statement_size_ > LONGEST_STATEMENT)
                return -1;
            // Without the cast a byte of 0xFF could become -1 where char is signed, and look like
            // the end.
            const int byte = static_cast<unsigned char>(block.front());
            block.remove_prefix(1);
            return byte;
        };
        clv_lex_set_buf(*lex_, clv_lex_buf_set_read_char(next_byte, "remote control"));
    }

    void run()
    {
        // Just a look: the word stays for the loop below. The comparison is exact, so GET is
        // turned away and a peer's get passes.
        if (std::ranges::count(HTTP_METHODS, clv_token_look_ahead(*lex_).text)) {
            LogPrint(LOG_TIME, "remote_ctrl: WARNING: a browser is no peer\n");
            return;
        }
        for (;; statement_size_ = 0) {
            const int begin = clv_token_look_ahead(*lex_).id;
            if (begin == LEX_END)
                return;
            // A lone semicolon stays unread here: read_statement lets it pass and lex_take takes
            // it, as an empty statement. Other unknown tokens are left to skip.
            if (is_statement(begin))
                clv_next_token(*lex_);
            // What was not understood, or has more words than expected, is passed over, and the
            // conversation goes on behind it.
            if (!read_statement(begin) || !lex_take(*lex_, ';'))
                skip();
        }
    }

private:
    static bool is_statement(int id)
    {
        return id == SET || id == GET || id == STOP || id == RET || id == ERROR || id == NOP;
    }

    // To the end of the statement, or to the next one where that is missing.
    void skip()
    {
        // In `set button "scan" get range "brightness";` the first semicolon is missing. This
        // stops at once before get, and both statements are carried out.
        for (int id; (id = clv_token_look_ahead(*lex_).id) != LEX_END && !is_statement(id);) {
            clv_next_token(*lex_);
            if (id == ';')
                return;
        }
    }

    // Up to its semicolon. False: it is none of ours.
    bool read_statement(int begin)
    {
        switch (begin) {
        case ';': return true;
        case SET:
        case GET: return read_object(begin);
        // False although it was understood: skip then reads to the semicolon, whatever else stands
        // before it.
        case STOP: ctrl_.on_gui(stop_, ctrl_.hooks.stop); return false;
        case ERROR: return read_error();
        default: return false; // an answer, or what keeps the line alive
        }
    }

    bool read_error()
    {
        const auto text = lex_get_str(*lex_);
        const auto code = text ? lex_get_int(*lex_) : std::nullopt;
        if (!code)
            return false;
        LogPrint(LOG_TIME, "remote_ctrl: the peer reports >%s< %u\n", clv_str_one_line(*text).c_str(), *code);
        // on_gui passes over an empty function, but this lambda is not empty even when the hook
        // is, hence the test here.
        if (ctrl_.hooks.error)
            ctrl_.on_gui(stop_, [&] { ctrl_.hooks.error(static_cast<int>(*code), text->c_str()); });
        return true;
    }

    // The kind is that of the registered object, whatever the peer calls it.
    bool read_object(int begin)
    {
        const int type = clv_token_look_ahead(*lex_).id;
        if (type < RANGE || type > EVENT)
            return false;
        clv_next_token(*lex_);
        const auto id = lex_get_str(*lex_);
        if (!id)
            return false;
        // This first search gives the kind, and answers an unknown id at once. Of several objects
        // with the same id the first decides here how the value is read; call looks for the one
        // that has the value.
        const auto object = ctrl_.find(*id);
        if (!object) {
            ctrl_.send(error_text("error", *id, REMOTE_NO_ID));
            return false;
        }
        if (begin == GET)
            return read_get(*id);
        return read_set(*id, object->kind);
    }

    bool read_set(const std::string &id, int kind)
    {
        switch (kind) {
        case REMOTE_BUTTON: return set(id, REMOTE_SET_CLICK);
        case REMOTE_TOGGLE:
        case REMOTE_CHECKMARK:
        case REMOTE_RADIO:
            return lex_take(*lex_, ON) ? set(id, REMOTE_SET_ON)
                                       : lex_take(*lex_, OFF) && set(id, REMOTE_SET_OFF);
        // `set range "brightness" up;` has no string here, so lex_get_str gives nothing and must
        // leave the word for the two lex_take calls. With neither a string nor such a word nothing
        // is set or answered.
        default:
            if (const auto value = lex_get_str(*lex_))
                return set(id, REMOTE_SET_VALUE, value->c_str());
            return lex_take(*lex_, UP) ? set(id, REMOTE_SET_UP)
                                       : lex_take(*lex_, DOWN) && set(id, REMOTE_SET_DOWN);
        }
    }

    bool read_get(const std::string &id)
    {
        // Stays when the semicolon follows the id directly. An unknown word gets no answer.
        int code = REMOTE_GET_VALUE;
        if (lex_take(*lex_, MINMAX))
            code = REMOTE_GET_MINMAX;
        else if (lex_take(*lex_, LIST))
            code = REMOTE_GET_LIST;
        else if (lex_take(*lex_, STATE))
            code = REMOTE_GET_STATE;
        else if (clv_token_look_ahead(*lex_).id != ';')
            return false;
        return call(id, nullptr, "", [&](const remote_ctrl_obj &object) {
            return object.get ? object.get(code) : error_text("ERROR", "no function", REMOTE_NO_FUNCTION);
        });
    }

    bool set(const std::string &id, int code, const char *value = nullptr)
    {
        return call(id, value, id, [&](const remote_ctrl_obj &object) {
            return object.set ? object.set(code, value)
                              : error_text("ERROR", value ? value : "", REMOTE_NO_FUNCTION);
        });
    }

    // Looks the object up where it is used: its window may have gone since its id was read. Answers with
    // `begin` and what the function says.
    bool call(const std::string &id, const char *value, const std::string &begin,
              const std::function<std::string(const remote_ctrl_obj &)> &function)
    {
        // on_gui swallows the exception of such a function, and then this text is still there to
        // be sent.
        std::string answer = error_text("ERROR", id, REMOTE_NOT_SET); // for a function that fails
        ctrl_.on_gui(stop_, [&] {
            if (const auto object = ctrl_.find(id, value)) {
                answer = function(*object);
                answer = begin + (answer.empty() ? "RET default OK;" : answer);
            } else
                answer = error_text("error", id, REMOTE_NO_ID);
        });
        ctrl_.send(answer);
        // True after an error answer, too: the statement has been read, and run now expects its
        // semicolon.
        return true;
    }

    shared &ctrl_;
    const std::stop_token stop_;
    size_t statement_size_ = 0;
    std::unique_ptr<clv_lex> lex_ = clv_lex_new(WORDS, LEX_ESCAPES | LEX_NEWLINE_BLANK);
};

// The addresses of the known machines. They are remembered for a while, so that a stranger who tries again
// and again costs the name servers nothing.
class known_addresses
{
public:
    bool hold(uint32_t address, const std::vector<std::string> &hosts, const std::stop_token &stop)
    {
        constexpr auto KEPT = 60s, LONGEST_SEARCH = 5s;
        const auto now = std::chrono::steady_clock::now();
        // What a search finds is kept even if it is nothing, so a machine whose name could not be
        // resolved may have to wait until the 60 seconds are over or the list changes.
        if (hosts != hosts_ || now >= stale_) {
            addresses_ = clv_inet_resolve(hosts, stop, LONGEST_SEARCH);
            hosts_ = hosts;
            // Counted from before the search: after one of 5 seconds, 55 are left.
            stale_ = now + KEPT;
        }
        return std::ranges::find(addresses_, address) != addresses_.end();
    }

private:
    std::vector<std::string> hosts_;
    std::vector<uint32_t> addresses_;
    std::chrono::steady_clock::time_point stale_;
};

bool may_connect(shared &ctrl, const clv_inet &inet, known_addresses &known)
{
    constexpr uint32_t LOOPBACK_NET = 127;
    const bool is_here =
        inet.peer_address == inet.local_address || ntohl(inet.peer_address) >> 24 == LOOPBACK_NET;
    // Another user of this machine is not let in here and has to be covered by the known hosts,
    // like a stranger.
    if (is_here && clv_inet_is_own_user(inet))
        return true;
    std::vector<std::string> hosts;
    if (ctrl.hooks.known_hosts)
        ctrl.on_gui(inet.stop, [&] { hosts = ctrl.hooks.known_hosts(); });
    if (known.hold(inet.peer_address, hosts, inet.stop))
        return true;
    LogPrint(LOG_TIME, "remote_ctrl: WARNING: %s may not connect\n", inet_ntoa(in_addr{inet.peer_address}));
    return false;
}

void talk(shared &ctrl, clv_inet &inet)
{
    {
        std::lock_guard lock(ctrl.sending);
        ctrl.peer = &inet;
    }
    // Runs without the lock, which send takes for every answer: the mutex is not recursive. The
    // pointer is cleared afterwards, before the caller's connection object goes.
    conversation(ctrl, inet).run();
    std::lock_guard lock(ctrl.sending);
    if (ctrl.peer == &inet) // else a function of this peer has started the control anew
        ctrl.peer = nullptr;
}

void serve(shared &ctrl, uint16_t port, const std::stop_token &stop)
{
    clv_inet inet("", port, stop);
    known_addresses known;
    // When listening or accepting fails, the loop waits a moment and listens anew, until a stop is
    // requested. The next accept comes after talk has returned, hence one peer at a time.
    do {
        const bool listens = clv_inet_listen(inet, port) == CLV_INET_OK;
        inet.silent = !listens; // that the port is taken is in the log once
        while (listens && clv_inet_accept(inet) == CLV_INET_OK)
            if (may_connect(ctrl, inet, known))
                talk(ctrl, inet);
    } while (!stop_wait(stop, RETRY));
}

void be_client(shared &ctrl, uint16_t port, const std::stop_token &stop)
{
    clv_inet inet(ctrl.host, port, stop);
    while (clv_inet_connect(inet) != CLV_INET_OK) {
        inet.silent = true; // that there is no server is in the log once
        if (stop_wait(stop, RETRY))
            return;
    }
    inet.silent = false;
    talk(ctrl, inet);
    // Told when the line ended by itself, not after remote_ctrl_stop. There is no second attempt
    // to connect: the thread ends here.
    if (ctrl.hooks.error && !stop.stop_requested())
        ctrl.on_gui(stop, [&] { ctrl.hooks.error(REMOTE_LOST, remote_ctrl_get_err_str(REMOTE_LOST)); });
}

} // namespace

class remote_ctrl
{
public:
    remote_ctrl(bool is_server, std::string host, uint16_t its_port, remote_ctrl_hooks hooks)
        : common(new shared(is_server, std::move(host), std::move(hooks))), port(its_port)
    {
    }
    // Left to itself, the jthread would join without gui_call_while, and the thread may be waiting
    // for the GUI thread just then.
    ~remote_ctrl() { remote_ctrl_stop(*this); }

    const std::shared_ptr<shared> common;
    uint16_t port;
    std::jthread thread;
    // Each start makes a new flag. A detached thread that ends late clears its own and not that of
    // its successor.
    std::shared_ptr<std::atomic<bool>> runs; // of the last start
};

std::shared_ptr<remote_ctrl> remote_ctrl_server_new(uint16_t port, remote_ctrl_hooks hooks)
{
    return std::make_shared<remote_ctrl>(true, "", port, std::move(hooks));
}

std::shared_ptr<remote_ctrl> remote_ctrl_client_new(const char *host, uint16_t port, remote_ctrl_hooks hooks)
{
    return std::make_shared<remote_ctrl>(false, host ? host : "", port, std::move(hooks));
}

void remote_ctrl_set_port(remote_ctrl &ctrl, uint16_t port) { ctrl.port = port; }

void remote_ctrl_add_obj(remote_ctrl &ctrl, remote_ctrl_obj object)
{
    std::lock_guard lock(ctrl.common->objects_lock);
    ctrl.common->objects.push_back(std::move(object));
}

void remote_ctrl_rem_obj_all(remote_ctrl &ctrl, const void *object)
{
    std::lock_guard lock(ctrl.common->objects_lock);
    // An object removed on the GUI thread is not called afterwards, as call looks it up and runs
    // it there in one go. Removed from another thread, its function may still be running.
    std::erase_if(ctrl.common->objects, [&](const remote_ctrl_obj &each) { return each.object == object; });
}

int remote_ctrl_start(remote_ctrl &ctrl)
{
    if (remote_ctrl_active(ctrl))
        return 4;
    ctrl.runs = std::make_shared<std::atomic<bool>>(true);
    // A client's thread that ended by itself is still joinable; the assignment joins it first. The
    // port is copied, so a later remote_ctrl_set_port does not touch the running thread.
    ctrl.thread =
        std::jthread([common = ctrl.common, port = ctrl.port, runs = ctrl.runs](std::stop_token stop) {
            const gui_caller its(common.get());
            (common->is_server ? serve : be_client)(*common, port, stop);
            *runs = false;
        });
    return 0;
}

void remote_ctrl_stop(remote_ctrl &ctrl)
{
    if (!ctrl.thread.joinable())
        return;
    ctrl.thread.request_stop();
    // A function that the thread waits for cannot wait for the thread: that ends right after it.
    if (ctrl.common->handler.load() == std::this_thread::get_id())
        ctrl.thread.detach();
    else
        gui_call_while(ctrl.common.get(), [&] { ctrl.thread.join(); });
    // From here on remote_ctrl_active gives false, even while a detached thread is still
    // finishing, so a new start is possible at once.
    ctrl.runs.reset();
}

bool remote_ctrl_active(const remote_ctrl &ctrl) { return ctrl.runs && *ctrl.runs; }

int remote_ctrl_send(remote_ctrl &ctrl, std::string_view text)
{
    {
        // The lock ends with this block, before the hook is told: the hook may send something
        // itself.
        std::lock_guard lock(ctrl.common->sending);
        if (text.empty() || !ctrl.common->peer)
            return text.empty() ? 0 : 1;
        if (clv_inet_snd(*ctrl.common->peer, text) == CLV_INET_OK)
            return 0;
    }
    if (ctrl.common->hooks.error)
        gui_call(
            [&] { ctrl.common->hooks.error(REMOTE_NOT_SENT, remote_ctrl_get_err_str(REMOTE_NOT_SENT)); });
    return 7;
}

const char *remote_ctrl_get_err_str(int code)
{
    switch (code) {
    case REMOTE_NOT_SET: return lang_get_string("remote_ctrl", "value not set");
    case REMOTE_NO_VALUE: return lang_get_string("remote_ctrl", "value not found");
    case REMOTE_NO_FUNCTION: return lang_get_string("remote_ctrl", "no function defined");
    case REMOTE_NO_ID: return lang_get_string("remote_ctrl", "id not found");
    case REMOTE_LOST: return lang_get_string("remote_ctrl", "connection lost");
    case REMOTE_NOT_SENT: return lang_get_string("remote_ctrl", "send command");
    default: return lang_get_string("remote_ctrl", "Unknown error code");
    }
}
