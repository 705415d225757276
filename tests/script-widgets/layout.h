#pragma once

#include "commands/user_talk.h"
#include "script/kvn_script.h"
#include "script/script_signal.h"

#include <gtest/gtest.h>

// A window built of a few items, and what its widgets send.
class layout
{
public:
    explicit layout(const std::string &items, const char *name = nullptr)
        : script(kvn_script_load_from_mem("item vbox \"r\" { " + items + " }", "test", {.name = name}))
    {
        user_talk_set({}); // errors would wait for somebody to read them
        kvn_script_exec(*script, "r", window);
    }
    ~layout()
    {
        kvn_script_signal_rem_obj(this);
        gtk_widget_destroy(window);
    }
    layout(const layout &) = delete;
    layout &operator=(const layout &) = delete;

    GtkWidget *at(const char *id) { return kvn_script_search_widget_by_id(*script, id); }
    void listen(const char *signal, const char *group = nullptr, const signal_properties *row = nullptr)
    {
        kvn_script_signal_add(
            this, this, group, signal,
            [this](const script_signal_call &call) {
                heard += (heard.empty() ? "" : " ") + std::string(call.message ? call.message : "-");
                return result;
            },
            row);
    }
    std::string take() { return std::exchange(heard, {}); }

    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    kvn_script_ptr script;
    std::string heard; // the messages
    int result = 0;    // of every signal
};

// As the user does it.
inline void click(GtkWidget *widget)
{
    if (GTK_IS_MENU_ITEM(widget))
        gtk_menu_item_activate(GTK_MENU_ITEM(widget));
    else
        gtk_button_clicked(
            GTK_BUTTON(GTK_IS_TOOL_ITEM(widget) ? gtk_bin_get_child(GTK_BIN(widget)) : widget));
}

inline bool is_active(GtkWidget *widget)
{
    gboolean on;
    g_object_get(widget, "active", &on, nullptr);
    return on;
}
