#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// Lets another program, or the scanner's own touch panel, work the windows of this one over a TCP connection.
// The peer sends statements such as
//
//     set toggle "duplex" on;   set button "scan";   get range "brightness" minmax;   stop;
//
// and each changes or reads what a window has registered under that id. A client is the other end: it sends
// such statements. A server talks with one peer at a time; the next one waits until that has gone.

enum remote_ctrl_kind {
    REMOTE_ENTRY = 1, // takes a value
    REMOTE_RANGE = 2, // a value
    REMOTE_COMBO = 3, // a value
    REMOTE_BUTTON = 4,
    REMOTE_TOGGLE = 5,    // "on" or "off"
    REMOTE_CHECKMARK = 6, // the same
    REMOTE_RADIO = 7,     // the same
    REMOTE_EVENT = 8,     // a value
};

enum remote_ctrl_code {
    REMOTE_SET_VALUE = 0,
    REMOTE_SET_UP = 1,
    REMOTE_SET_DOWN = 2,
    REMOTE_SET_ON = 3,
    REMOTE_SET_OFF = 4,
    REMOTE_SET_CLICK = 5,
    REMOTE_GET_VALUE = 6,
    REMOTE_GET_LIST = 7,
    REMOTE_GET_MINMAX = 8,
    REMOTE_GET_STATE = 9,
};

enum remote_ctrl_err {
    REMOTE_NOT_SET = 1,
    REMOTE_NO_VALUE = 2,
    REMOTE_NO_FUNCTION = 3,
    REMOTE_NO_ID = 4,
    REMOTE_LOST = 5,
    REMOTE_NOT_SENT = 6,
};
const char *remote_ctrl_get_err_str(int code); // for the user

// What a peer can work. The functions run on the GUI thread. What they return goes to the peer as it is, in
// place of an empty text "RET default OK;".
struct remote_ctrl_obj {
    std::string id;
    int kind = REMOTE_ENTRY;
    const void *object = nullptr;                                // by which it is removed
    std::function<std::string(int code, const char *value)> set; // null: it cannot be set
    std::function<std::string(int code)> get;                    // null: it cannot be read
    std::string value; // of several with the same id, a value goes to the one that has it here
};

// All of these run on the GUI thread, too. Each may be null.
struct remote_ctrl_hooks {
    // The machines that may connect, by address or name. Who runs this program always may from this one, and
    // nobody else without this function.
    std::function<std::vector<std::string>()> known_hosts;
    std::function<void()> stop; // the peer wants what runs to be stopped
    std::function<void(int code, const char *text)>
        error; // told by the peer, or a remote_ctrl_err of the line
};

class remote_ctrl; // stops with its last holder

std::shared_ptr<remote_ctrl> remote_ctrl_server_new(uint16_t port, remote_ctrl_hooks hooks);
std::shared_ptr<remote_ctrl> remote_ctrl_client_new(const char *host, uint16_t port, remote_ctrl_hooks hooks);
void remote_ctrl_set_port(remote_ctrl &ctrl, uint16_t port); // from the next start on

// Any thread may add and remove, at any time.
void remote_ctrl_add_obj(remote_ctrl &ctrl, remote_ctrl_obj object);
void remote_ctrl_rem_obj_all(remote_ctrl &ctrl, const void *object);

// A server listens until it is stopped, and a client talks until the connection is lost. 4: it runs already.
int remote_ctrl_start(remote_ctrl &ctrl);
void remote_ctrl_stop(remote_ctrl &ctrl);
bool remote_ctrl_active(const remote_ctrl &ctrl);

// 0; 1: nobody is connected; 7: the connection failed, which `error` has been told.
int remote_ctrl_send(remote_ctrl &ctrl, std::string_view text);
