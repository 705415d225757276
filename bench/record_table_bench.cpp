// A list of ten thousand jobs in its window, each time until the window has been drawn.

#include "dialog/kvn_gtk.h"
#include "dialog/record_table.h"

#include <benchmark/benchmark.h>

namespace
{

// Row type of the tables below. The id and name are strings that the table reaches through member
// pointers, while the image count stays a number.
struct job {
    std::string id, name;
    int images;
};

// Builds 10,000 jobs whose ids rise one by one and are therefore unique and already in order. Only
// the image count depends on the argument, so two calls give lists with the same ids and names.
std::vector<job> jobs(int images)
{
    std::vector<job> all;
    // 7919 and 10000 share no factor, so i * 7919 % 10000 reaches each number from 0 to 9999 once,
    // in scattered order: i = 1 gives "Deeds 7919", i = 2 gives "Deeds 5838". Sorting by name thus
    // has real work to do. The largest product, about 79 million, still fits an int.
    for (int i = 0; i < 10000; ++i)
        all.push_back({std::to_string(1767225600 + i), "Deeds " + std::to_string(i * 7919 % 10000), images});
    return all;
}

// The destructor's body destroys the window while table still exists, because members end after
// the body has run.
struct job_window {
    job_window()
    {
        gtk_container_add(GTK_CONTAINER(window), table.scrolled);
        gtk_window_set_default_size(GTK_WINDOW(window), 900, 600);
        gtk_widget_show_all(window);
        draw();
    }
    ~job_window() { gtk_widget_destroy(window); }
    static void draw()
    {
        // Repaints wait as sources of the main loop, so running it until nothing is pending also
        // draws the window.
        while (gtk_events_pending())
            gtk_main_iteration();
    }

    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    record_table<job> table{
        {{"Job id", 120, &job::id},
         {"Job name", 200, &job::name},
         {"Images", 80, [](const job &one) { return std::to_string(one.images); }, &job::images}},
        &job::id,
        &job::name};
};

// Each round fills a new, empty window. Making the records and opening and closing the window are
// kept off the clock.
void first_fill(benchmark::State &state)
{
    for (auto _ : state) {
        state.PauseTiming();
        {
            // This block ends the window's life while the timer is paused. The timer must run
            // again before the next round begins.
            job_window all;
            std::vector<job> records = jobs(1);
            state.ResumeTiming();
            all.table.set(std::move(records));
            job_window::draw();
            state.PauseTiming();
        }
        state.ResumeTiming();
    }
}
BENCHMARK(first_fill)->Unit(benchmark::kMillisecond);

// Keeps one window over all rounds and replaces its list each time, once per registered argument
// for sort_by.
void refresh(benchmark::State &state)
{
    job_window all;
    all.table.sort_by(static_cast<int>(state.range(0)));
    all.table.set(jobs(0));
    job_window::draw();
    int images = 0;
    for (auto _ : state) {
        state.PauseTiming();
        std::vector<job> records = jobs(++images);
        // Counts from the front: the first round drops the record at index 1, the hundredth the
        // one at index 0. The record missing in one round is back in the next, so a row comes and
        // a row goes.
        records.erase(records.begin() + images % 100); // one has ended
        state.ResumeTiming();
        all.table.set(std::move(records));
        job_window::draw();
    }
}
BENCHMARK(refresh)->ArgName("sorted_by")->Arg(-1)->Arg(1)->Unit(benchmark::kMillisecond);

// A letter more, and one less.
void search(benchmark::State &state)
{
    job_window all;
    // The search row is not put into the window, so it has to be destroyed by hand at the end.
    GtkWidget *row = all.table.search_new();
    GList *parts = gtk_container_get_children(GTK_CONTAINER(row));
    auto *entry = GTK_ENTRY(g_list_nth_data(parts, 1));
    // Frees the list's links alone; the entry still belongs to the row.
    g_list_free(parts);
    // Both lists carry the same ids and names, so the table gets 20,000 records with each id
    // twice, differing in the image count.
    std::vector<job> records = jobs(1), more = jobs(2);
    records.insert(records.end(), more.begin(), more.end());
    all.table.set(std::move(records));
    job_window::draw();
    bool found = false;
    for (auto _ : state) {
        // The flag flips before it is tested: the first round types "77", the second clears it.
        // The text therefore changes in each round.
        gtk_entry_set_text(entry, (found = !found) ? "77" : "");
        job_window::draw();
    }
    gtk_widget_destroy(row);
}
BENCHMARK(search)->Unit(benchmark::kMillisecond);

// Beside it, GTK's own list, cleared and filled again: selection and scroll position are lost.
void gtk_list_store(benchmark::State &state)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL),
              *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    GtkListStore *list = gtk_list_store_new(3, G_TYPE_STRING, G_TYPE_STRING, G_TYPE_INT);
    GtkWidget *view = gtk_tree_view_new_with_model(GTK_TREE_MODEL(list));
    for (int column = 0; column < 3; ++column)
        gtk_tree_view_insert_column_with_attributes(GTK_TREE_VIEW(view), -1, "Job",
                                                    gtk_cell_renderer_text_new(), "text", column, nullptr);
    // With a sort column set, the store puts each inserted row at its sorted place, whatever
    // position is asked for.
    gtk_tree_sortable_set_sort_column_id(GTK_TREE_SORTABLE(list), 1, GTK_SORT_ASCENDING);
    gtk_container_add(GTK_CONTAINER(scrolled), view);
    gtk_container_add(GTK_CONTAINER(window), scrolled);
    gtk_window_set_default_size(GTK_WINDOW(window), 900, 600);
    gtk_widget_show_all(window);
    for (auto _ : state) {
        state.PauseTiming();
        const std::vector<job> records = jobs(1);
        state.ResumeTiming();
        gtk_list_store_clear(list);
        for (const job &one : records)
            gtk_list_store_insert_with_values(list, nullptr, -1, 0, one.id.c_str(), 1, one.name.c_str(), 2,
                                              one.images, -1);
        job_window::draw();
    }
    // The view holds a reference of its own, so the list lives until the window is destroyed.
    g_object_unref(list);
    gtk_widget_destroy(window);
}
BENCHMARK(gtk_list_store)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char **argv)
{
    // The comma makes this print the message and then return 1.
    if (!kvn_gtk_init(&argc, &argv))
        return fprintf(stderr, "bench-dialog: there is no display\n"), 1;
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
