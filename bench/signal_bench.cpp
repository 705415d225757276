/*
 * Measures sending a signal by name and changing the state that bound widgets depend on. Both
 * cases first make sure that each signal of the properties table has a handler, which does nothing
 * but return 0, so the time is that of the bus itself.
 */
#include "dialog/kvn_gtk.h"
#include "foundation/log.h"
#include "script/script_signal.h"
#include "script/signal_properties.h"
#include "script/signal_widgets.h"
#include "temp_folder.h"

#include <benchmark/benchmark.h>

// The signal bus in a program as it runs: every known signal has a handler, windows are open.

namespace
{

// The statics make the setup run once for both cases; a second call adds no further handlers. The
// folder is static too, so the log's place lasts until the program ends.
void handle_all()
{
    static const temp_folder folder;
    static const bool once = [] {
        kvn_gtk_init(nullptr, nullptr);
        LogOpen((folder / "bench.log").c_str(), 0, "bench"); // every send leaves a line
        for (const signal_properties &row : script_signal_get_properties_table())
            kvn_script_signal_add(nullptr, nullptr, nullptr, row.name,
                                  [](const script_signal_call &) { return 0; });
        return true;
    }();
    benchmark::DoNotOptimize(once);
}

} // namespace

static void send(benchmark::State &state)
{
    handle_all();
    // One round is 100,000 sends, so a reported 1 ms means 10 ns for each signal.
    for (auto _ : state)
        for (int i = 0; i < 100'000; ++i)
            kvn_script_signal_send("signal-img-mng-goto-image", "image=12&viewer=1");
}
BENCHMARK(send)->Name("100,000 signals sent to a handler")->Unit(benchmark::kMillisecond);

static void change_state(benchmark::State &state)
{
    handle_all();
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *box = gtk_vbox_new(FALSE, 0);
    gtk_container_add(GTK_CONTAINER(window), box);
    const auto &table = script_signal_get_properties_table();
    for (size_t i = 0; i < 500; ++i) {
        GtkWidget *button = gtk_button_new_with_label("Button");
        gtk_container_add(GTK_CONTAINER(box), button);
        // Starts again at the table's first name when there are fewer than 500. The table must not
        // be empty, or the remainder would divide by zero.
        kvn_script_signal_add_widget(nullptr, button, nullptr, table[i % table.size()].name, UPDATE_ON);
    }
    gtk_widget_show_all(window);
    bool scans = false;
    // Flips before it chooses, so the first round goes to active, the second to ready, and each
    // call is a change.
    for (auto _ : state)
        kvn_script_change_state_by_id(nullptr, (scans = !scans) ? STATE_SCAN_ACTIVE : STATE_SCAN_READY);
    gtk_widget_destroy(window);
}
BENCHMARK(change_state)->Name("a change of state with 500 bound widgets")->Unit(benchmark::kMillisecond);
