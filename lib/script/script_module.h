#pragma once

#include <gtk/gtk.h>

#include <cstdio>
#include <functional>
#include <memory>
#include <string>

struct drx_par;
struct kvn_script;

// What all layout scripts share: the parameters of the connected scanners, the open job, and the ids by which
// keys, MIDI devices and other programs press buttons.

enum script_slot { SLOT_MAIN = 0, SLOT_QUICK_SCAN = 1, SLOT_SCAN_TOOL = 2, SLOT_COUNT };
void script_module_set_drx_par(std::shared_ptr<drx_par> par, int slot); // null: none
std::shared_ptr<drx_par> script_module_get_drx_par(int slot);
void script_module_set_job_capture_path(const char *path); // null: no job is open
std::string script_module_get_job_capture_path();          // empty: none
void kvn_script_deinit_module();

// Several may have one id, such as the same bar around each page: whichever can be used is pressed. Gone with
// the widget.
void kvn_script_remote_id_add(const char *id, GtkWidget *widget);
GtkWidget *kvn_script_remote_id_get(const char *id); // that can be pressed now; null: none
bool kvn_script_remote_id_call(const char *id); // presses it, from any thread; false: it cannot be pressed
void kvn_script_script_remote_ids(FILE *file);  // lists them, and which can be pressed now
// Which keys and devices press it, for its tooltip; empty: none. The hotkeys fill it.
inline std::function<std::string(const std::string &id)> kvn_script_remote_id_keys;

// ---- widgets that follow a scanner parameter: the attribute "update_list_id" names it ----

// `kinds` as signal_update_kind; `value` is null unless they hold one.
using kvn_script_update_id_func = std::function<void(int kinds, const char *value)>;
void kvn_script_update_id_add(kvn_script &script, const char *group, const char *id, GtkWidget *widget,
                              kvn_script_update_id_func update);
void kvn_script_update_id_list_do(kvn_script &script, const char *group, const char *id, int kinds);
void kvn_script_update_list_prepare_drx_par(kvn_script &script); // from now on they follow script.par
void kvn_script_update_list_set_drx_par(kvn_script &script, const char *parameters);
void kvn_script_update_list_drx_par_update(kvn_script &script);
void kvn_script_update_list_set_drx_val(kvn_script &script, unsigned flags, const char *name,
                                        const char *value);
