/*
 * Builds a row of developer controls, chosen by two debug flags. The entries start with the texts
 * kept in the configuration; pressing Send reads them, keeps them there again and passes them to
 * the scripts as a signal. The callbacks hold bare pointers to widgets of the same row.
 */
#include "mainwin/developer_row.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/widget_class.h"
#include "script/signal_call.h"
#include "script/signal_properties.h"
#include "windows/clv_kvn_debug.h"

namespace
{

constexpr char SIGNAL[] = "TestProperties.Signal", MESSAGE[] = "TestProperties.SignalMsg";

GtkEntry *add_entry(GtkWidget *row, const char *kept)
{
    GtkWidget *const entry = gtk_entry_new();
    gtk_entry_set_text(GTK_ENTRY(entry), kvn_env_cfg_get_str(kept, "").c_str());
    gtk_widget_set_size_request(entry, 240, -1);
    gtk_box_pack_start(GTK_BOX(row), entry, FALSE, FALSE, 0);
    return GTK_ENTRY(entry);
}

void send(const std::string &signal, const std::string &message)
{
    // Leaves before anything is stored, so the kept texts survive a press with an empty name.
    if (signal.empty())
        return;
    kvn_env_cfg_set_str(SIGNAL, signal.c_str());
    kvn_env_cfg_set_str(MESSAGE, message.c_str());
    printf("send >%s< >%s<\n", signal.c_str(), message.c_str());
    // An empty entry goes out as null, so an empty text cannot be sent as a message.
    kvn_script_signal_send(signal.c_str(), message.empty() ? nullptr : message.c_str());
}

} // namespace

GtkWidget *developer_row_new()
{
    // Either flag is enough: with DEBUG_LUA alone the row has just the "Lua" button.
    if (!(global_prop.debug_flags & (DEBUG_SIGNAL_TEST | DEBUG_LUA)))
        return nullptr;
    GtkWidget *const row = gtk_hbox_new(FALSE, 2);
    const auto add_button = [row](const char *label, std::function<void()> pressed) {
        GtkWidget *const button = gtk_button_new_with_label(label);
        on_signal(button, "clicked", std::move(pressed));
        gtk_box_pack_start(GTK_BOX(row), button, FALSE, FALSE, 0);
    };
    if (global_prop.debug_flags & DEBUG_SIGNAL_TEST) {
        GtkEntry *const signal = add_entry(row, SIGNAL), *const message = add_entry(row, MESSAGE);
        // Copies the two pointers, not the texts, which are read at the press.
        add_button("Send", [=] { send(gtk_entry_get_text(signal), gtk_entry_get_text(message)); });
        add_button("Load", kvn_signal_entry_load);
        add_button("Dbg", [row] { kvn_debug_dialog(row); });
        add_button("Signal list", [] { kvn_script_print_signal_list(stdout); });
    }
    if (global_prop.debug_flags & DEBUG_LUA)
        add_button("Lua", [] { kvn_script_signal_send("signal-kvn-lua-load"); });
    gtk_widget_show_all(row);
    return row;
}
