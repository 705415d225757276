#pragma once

#include "remote/remote_ctrl.h"

// The remote control of this program, which its windows register with. Programs without one give 1
// everywhere.

// Once, before the first window. `known_hosts` as in remote_ctrl_hooks.
void kvn_remote_ctrl_server_init(uint16_t port, std::function<std::vector<std::string>()> known_hosts);
void kvn_remote_ctrl_deinit(); // stops it, too

int kvn_remote_ctrl_set_port(uint16_t port); // from the next start on
int kvn_remote_ctrl_start();
int kvn_remote_ctrl_stop();

int kvn_remote_ctrl_add_obj(remote_ctrl_obj object);
int kvn_remote_ctrl_rem_obj_all(const void *object);

int remote_send(std::string_view text); // as remote_ctrl_send
