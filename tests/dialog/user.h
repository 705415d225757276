#pragma once

#include <gdk/gdkkeysyms.h>
#include <gtk/gtk.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

// A user in front of the windows: acts once, on the next window that opens.
class user
{
public:
    explicit user(std::function<void(GtkWidget *window)> act)
        : act_(std::move(act)), timer_(g_timeout_add(10, look, this))
    {
        for (GtkWidget *window : before_)
            g_object_ref(window); // or the next one could have its address
    }
    ~user()
    {
        for (GtkWidget *window : before_)
            g_object_unref(window);
        if (timer_)
            g_source_remove(timer_);
    }
    user(const user &) = delete;
    user &operator=(const user &) = delete;

private:
    static std::vector<GtkWidget *> open_windows()
    {
        std::vector<GtkWidget *> open;
        GList *windows = gtk_window_list_toplevels();
        for (GList *window = windows; window; window = window->next)
            if (gtk_widget_get_mapped(GTK_WIDGET(window->data)) &&
                gtk_window_get_window_type(GTK_WINDOW(window->data)) == GTK_WINDOW_TOPLEVEL)
                open.push_back(GTK_WIDGET(window->data));
        g_list_free(windows);
        return open;
    }
    static gboolean look(gpointer data)
    {
        auto &self = *static_cast<user *>(data);
        for (GtkWidget *window : open_windows())
            if (std::ranges::find(self.before_, window) == self.before_.end()) {
                self.timer_ = 0;
                self.act_(window);
                return FALSE;
            }
        return TRUE;
    }

    std::function<void(GtkWidget *window)> act_;
    std::vector<GtkWidget *> before_ = open_windows();
    guint timer_;
};

inline void send_key(GdkEventType type, GtkWidget *window, guint key, guint modifiers = 0)
{
    GdkEvent *event = gdk_event_new(type);
    event->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(window)));
    event->key.keyval = key;
    event->key.state = modifiers;
    GdkKeymapKey *keys = nullptr; // bindings look at the place on the keyboard
    gint count = 0;
    if (gdk_keymap_get_entries_for_keyval(gdk_keymap_get_default(), key, &keys, &count)) {
        event->key.hardware_keycode = static_cast<guint16>(keys[0].keycode);
        event->key.group = static_cast<guint8>(keys[0].group);
        g_free(keys);
    }
    gtk_main_do_event(event);
    gdk_event_free(event);
}

inline void press(GtkWidget *window, guint key, guint modifiers = 0)
{
    send_key(GDK_KEY_RELEASE, window, key, modifiers); // it was up until now
    send_key(GDK_KEY_PRESS, window, key, modifiers);
}

// The first widget below this one for which `wanted` holds; null: none.
inline GtkWidget *find_widget(GtkWidget *widget, const std::function<bool(GtkWidget *)> &wanted)
{
    if (wanted(widget))
        return widget;
    GtkWidget *found = nullptr;
    if (GTK_IS_CONTAINER(widget)) {
        GList *children = gtk_container_get_children(GTK_CONTAINER(widget));
        for (GList *child = children; child && !found; child = child->next)
            found = find_widget(GTK_WIDGET(child->data), wanted);
        g_list_free(children);
    }
    return found;
}

// All below it that are of this type.
inline std::vector<GtkWidget *> find_all(GtkWidget *widget, GType type)
{
    std::vector<GtkWidget *> all;
    find_widget(widget, [&](GtkWidget *one) {
        if (G_TYPE_CHECK_INSTANCE_TYPE(one, type))
            all.push_back(one);
        return false;
    });
    return all;
}

inline GtkWidget *find_label(GtkWidget *widget, const char *text)
{
    return find_widget(widget, [text](GtkWidget *one) {
        return GTK_IS_LABEL(one) && !strcmp(gtk_label_get_text(GTK_LABEL(one)), text);
    });
}

inline GtkWidget *find_button(GtkWidget *widget, const char *text)
{
    return find_widget(widget,
                       [text](GtkWidget *one) { return GTK_IS_BUTTON(one) && find_label(one, text); });
}

// What a row of a table shows, a text for each column.
inline std::vector<std::string> table_row(GtkTreeView *table, int number)
{
    GtkTreeModel *rows = gtk_tree_view_get_model(table);
    GtkTreeIter place;
    std::vector<std::string> texts;
    if (!gtk_tree_model_iter_nth_child(rows, &place, nullptr, number))
        return texts;
    for (int i = 0; GtkTreeViewColumn *column = gtk_tree_view_get_column(table, i); ++i) {
        gtk_tree_view_column_cell_set_cell_data(column, rows, &place, FALSE, FALSE);
        texts.emplace_back();
        g_autoptr(GList) cells = gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(column));
        for (GList *cell = cells; cell; cell = cell->next) {
            g_autofree char *text = nullptr;
            if (GTK_IS_CELL_RENDERER_TEXT(cell->data))
                g_object_get(cell->data, "text", &text, nullptr);
            texts.back() += text ? text : "";
        }
    }
    return texts;
}

// What a column of it shows, from top to bottom.
inline std::vector<std::string> table_column(GtkTreeView *table, size_t column)
{
    std::vector<std::string> texts;
    for (int i = 0; i < gtk_tree_model_iter_n_children(gtk_tree_view_get_model(table), nullptr); ++i)
        texts.push_back(table_row(table, i)[column]);
    return texts;
}

// The main loop runs until the condition holds. It gives up after a minute.
template <class Condition>
bool wait_until(Condition condition)
{
    const gint64 end = g_get_monotonic_time() + 60 * G_USEC_PER_SEC;
    while (!condition()) { // what was so once may be over by now
        if (g_get_monotonic_time() > end)
            return false;
        if (!g_main_context_iteration(nullptr, FALSE))
            g_usleep(1000);
    }
    return true;
}

// Chooses this file (empty: what the chooser proposes) and presses the button as soon as the chooser can give
// it. Once: each press may bring a question of its own. A chooser that never answers is closed.
inline void choose_file(GtkWidget *chooser, const std::filesystem::path &path)
{
    GtkFileChooser *files = GTK_FILE_CHOOSER(chooser);
    const auto ask = [&] {
        if (gtk_file_chooser_get_action(files) != GTK_FILE_CHOOSER_ACTION_SAVE) {
            gtk_file_chooser_set_filename(files, path.c_str());
        } else if (!path.empty()) {
            gtk_file_chooser_set_current_folder(files, path.parent_path().c_str());
            gtk_file_chooser_set_current_name(files, path.filename().c_str());
        }
    };
    ask();
    // The folder that it opened with may arrive late, and take the place of the one asked for here.
    constexpr gint64 settled = G_USEC_PER_SEC / 5, late = G_USEC_PER_SEC;
    gint64 wrong = g_get_monotonic_time(), asked = wrong;
    wait_until([&] {
        const gint64 now = g_get_monotonic_time();
        gchar *chosen = gtk_file_chooser_get_filename(files);
        if (!chosen || (!path.empty() && path != chosen))
            wrong = now;
        g_free(chosen);
        if (wrong == now && now - asked > late && !path.empty()) {
            ask();
            asked = now;
        }
        return now - wrong > settled;
    });

    g_object_ref(chooser);
    const auto has_choice = [files] {
        g_autofree gchar *chosen = gtk_file_chooser_get_filename(files);
        return chosen != nullptr;
    };
    bool answered = false; // it looks at the disk first, which takes its time
    const gulong handler = g_signal_connect_swapped(chooser, "response",
                                                    G_CALLBACK(+[](bool *done) { *done = true; }), &answered);
    do {
        answered = false;
        gtk_dialog_response(GTK_DIALOG(chooser), GTK_RESPONSE_ACCEPT);
        wait_until([&] { return answered; });
        // What arrived later still may have taken the choice away again: then the chooser stays, and has
        // none.
    } while (answered && gtk_widget_get_mapped(chooser) && !has_choice() && (ask(), wait_until(has_choice)));
    g_signal_handler_disconnect(chooser, handler);
    if (!answered)
        gtk_widget_destroy(chooser);
    g_object_unref(chooser);
}
