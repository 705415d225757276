/*
 * Keeps one remote control server for the whole program and passes calls on to it, so that a
 * window needs no handle of its own. kvn_remote_ctrl_server_init has to come first: before it, and
 * again after kvn_remote_ctrl_deinit, nothing is registered or sent.
 */
#include "remote/kvn_remote_ctrl.h"

#include "commands/signal_hook.h"
#include "foundation/log.h"

namespace
{

std::shared_ptr<remote_ctrl> remote; // of the GUI thread

void stop_received()
{
    LogPrint(LOG_TIME, "kvn_remote_ctrl_stop: stop received\n");
    signal_hook_send("signal-stop", nullptr, SIGNAL_FROM_PROGRAM);
}

} // namespace

void kvn_remote_ctrl_server_init(uint16_t port, std::function<std::vector<std::string>()> known_hosts)
{
    // A second call keeps the first server, with its port, its hooks and the objects registered
    // there.
    if (!remote)
        remote = remote_ctrl_server_new(port, {std::move(known_hosts), stop_received, nullptr});
}

void kvn_remote_ctrl_deinit() { remote.reset(); }

int kvn_remote_ctrl_set_port(uint16_t port)
{
    if (remote)
        remote_ctrl_set_port(*remote, port);
    return !remote;
}

// Also 4 from remote_ctrl_start, when it runs already.
int kvn_remote_ctrl_start() { return remote ? remote_ctrl_start(*remote) : 1; }

int kvn_remote_ctrl_stop()
{
    if (remote)
        remote_ctrl_stop(*remote);
    return !remote;
}

int kvn_remote_ctrl_add_obj(remote_ctrl_obj object)
{
    if (remote)
        remote_ctrl_add_obj(*remote, std::move(object));
    return !remote;
}

int kvn_remote_ctrl_rem_obj_all(const void *object)
{
    if (remote)
        remote_ctrl_rem_obj_all(*remote, object);
    return !remote;
}

int remote_send(std::string_view text) { return remote ? remote_ctrl_send(*remote, text) : 1; }
