/*
 * Builds a form from script text, opens a settings file in it and sends it the signals a dialog
 * would, so that tests can compare rows, widgets and the written file. The constructor only
 * builds; open() writes the file and sets the path that stored() reads, so it has to come before
 * stored(). The listener for "changed" counts the edits in changes and keeps the last verdict in
 * ok.
 */
#pragma once

#include "config/kvn_env.h"
#include "script-widgets/scr_cfg_box.h"
#include "script/script_signal.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

// A settings form in a window of its own, bound to a settings file, as a dialog shows it. Its items are
// named after their variables.
class cfg_form
{
public:
    explicit cfg_form(const std::string &items, const std::string &attributes = "")
    {
        script = kvn_script_load_from_mem("variable \"kvn-cfg-t\" \"cfg\"; item cfg_box \"form\" { "
                                          "kvn_cfg = \"cfg\"; signal_changed = \"changed\"; "
                                          "signal_length_ok = \"length\"; signal_focus = \"focus\"; " +
                                              attributes + items + "}",
                                          "test");
        box = kvn_script_exec(*script, "form", window);
        kvn_script_signal_add(script.get(), this, nullptr, "changed", [this](const script_signal_call &call) {
            ++changes;
            ok = *call.record.get<int>() != 0;
            return 0;
        });
    }
    ~cfg_form()
    {
        // The listener captures this object, so it is removed first. The window goes while script
        // and cfg still exist, as members are released only after this body.
        kvn_script_signal_rem_obj(this);
        gtk_widget_destroy(window);
    }

    void open(const std::string &text)
    {
        path = folder.file("form.cfg", "version=1 " + text);
        cfg = kvn_cfg_new(path.c_str(), LOCK_MODE_NONE);
        // The variable must hold the new settings before the signal makes the box read them.
        kvn_script_var_set(*script, "kvn-cfg-t", "cfg", cfg);
        send("cfg-box-signal-get-cfg");
    }
    int store() { return send("cfg-box-signal-set-cfg"); }
    int send(const char *signal, const char *message = nullptr)
    {
        return kvn_script_signal_send({.name = signal, .message = message, .owner = script.get()});
    }
    void show()
    {
        gtk_widget_show(window);
        serve();
    }
    static void serve()
    {
        while (gtk_events_pending())
            gtk_main_iteration();
    }
    GtkWidget *row(const char *id) { return kvn_script_search_widget_by_id(*script, id); }
    scr_cfg &at(const char *id) { return scr_cfg_get(row(id)); }
    std::string stored(const char *id)
    {
        // Reads the file anew instead of asking cfg, so it gives what was really written. An item
        // that is not an int has to hold a string, or std::get throws.
        const auto file = kvn_cfg_read(path.c_str());
        const kvn_cfg_item *item = file ? kvn_cfg_search_item(file->root, id) : nullptr;
        if (!item)
            return "none";
        return item->type == KVN_CFG_TYP_INT ? std::to_string(std::get<int32_t>(item->value))
                                             : std::get<std::string>(item->value);
    }

    temp_folder folder;
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *box = nullptr;
    kvn_script_ptr script;
    std::shared_ptr<kvn_cfg> cfg;
    std::string path;
    int changes = 0;
    bool ok = true;
};
