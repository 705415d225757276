// What the editors do at each key, with 2,000 variables; and the names of 20 pages that the index test shows,
// beside the runs of the job's script that they take.

#include "dialog/kvn_gtk.h"
#include "editors/clv_function_edit.h"
#include "editors/clv_function_name.h"
#include "editors/clv_index_text.h"
#include "naming/function_file.h"
#include "naming/index_test.h"
#include "naming/name_job.h"
#include "temp_folder.h"

#include <benchmark/benchmark.h>

namespace
{

// The names run from archive_field_0 to archive_field_1999, and each entry has the same text as
// function and as variable.
std::shared_ptr<const clv_index_list> variables()
{
    const auto list = std::make_shared<clv_index_list>();
    for (int i = 0; i < 2000; ++i) {
        clv_index_entry entry;
        entry.func = entry.var = "archive_field_" + std::to_string(i);
        entry.data_typ = INDEX_STRING;
        entry.wise = INDEX_FOR_ALL;
        list->push_back(entry);
    }
    return list;
}

// Searches depth first, a widget before its children, and returns null if there are too few
// matches. The skip count is a reference, so the whole recursion shares it: with 2, the first two
// matches are passed over wherever they stand in the tree.
GtkWidget *find(GtkWidget *widget, GType type, int &skip)
{
    // The order of the two tests matters: skip goes down only for widgets of the wanted type.
    if (G_TYPE_CHECK_INSTANCE_TYPE(widget, type) && skip-- == 0)
        return widget;
    GtkWidget *found = nullptr;
    if (GTK_IS_CONTAINER(widget)) {
        // Only the list is freed at the end of the scope; the widgets still belong to their
        // container.
        g_autoptr(GList) children = gtk_container_get_children(GTK_CONTAINER(widget));
        for (GList *child = children; child && !found; child = child->next)
            found = find(GTK_WIDGET(child->data), type, skip);
    }
    return found;
}

// The function editor with a text of ten variables, the last ones of the list.
struct editor {
    editor()
    {
        // The window exists already, because member initialisers run before this body, even when
        // they stand below it. The variables are set before the function that uses them.
        clv_function_edit_set_index_list(window, variables());
        clv_index_entry function = function_new("folio");
        for (int i = 1990; i < 2000; ++i)
            function.body += "%s(archive_field_" + std::to_string(i) + ") ";
        clv_function_edit_set_entry(window, function);
    }
    ~editor() { gtk_widget_destroy(window); }
    GtkWidget *window = clv_function_edit_new();
};

// The editor and the search for its entry stay outside the loop, so a round is one change of the
// text with all that the editor does in answer.
void typing_a_name(benchmark::State &state)
{
    const editor shown;
    int first = 0;
    GtkEntry *name = GTK_ENTRY(find(shown.window, clv_function_name_get_type(), first));
    // Two names take turns, because gtk_entry_set_text does nothing when the text is already
    // there.
    for (bool odd = false; auto _ : state)
        gtk_entry_set_text(name, (odd = !odd) ? "folio_of_deed" : "folio_of_deeds");
}

void typing_a_text(benchmark::State &state)
{
    const editor shown;
    int last = 2; // behind the help and the declarations
    GtkWidget *text = find(shown.window, clv_index_text_get_type(), last);
    for (auto _ : state) {
        // Each round adds one character. Above 1,000 the text goes back to 22 characters, so its
        // length stays bounded however many rounds are run, and the check and the reset happen
        // while the clock stands.
        clv_index_text_insert_at_cursor(text, "x");
        state.PauseTiming();
        if (clv_index_text_get_text(text).size() > 1000)
            clv_index_text_set_text(text, "%s(archive_field_1999)");
        state.ResumeTiming();
    }
}

// The functions pass values through shared variables: __func_generate_display_names__ sets
// image_name, which the functions for the log entry and the text entry then print. With image_pos
// 7, __func_text_file__ gives deed-0007.txt.
constexpr char SCRIPT[] = R"(
init { int __var_trace_log_on__ = 1; }
function __func_image_path__ { strcpy(image_path, "/archive/deeds"); }
function __func_text_path__ { strcpy(__var_text_path__, ""); }
function __func_generate_multi_page_names__ { __append_mpage_display_list__("deeds.pdf"); }
function __func_trace_log_file__ { strcpy(__var_trace_log_file__, "deeds.log"); }
function __func_trace_log_path__ { strcpy(__var_trace_log_path__, "/logs"); }
function __func_trace_log_prefix__ { strcpy(__var_trace_log_prefix__, "begin"); }
function __func_trace_log_postfix__ { strcpy(__var_trace_log_postfix__, "end"); }
function __func_trace_log_entry__ { sprintf(__var_trace_log_entry__, "%s %d", image_name, image_pos); }
function __func_text_file__ { sprintf(__var_text_file__, "deed-%04d.txt", image_pos); }
function __func_text_entry__ { sprintf(__var_text_entry__, "%s", image_name); }
function __func_generate_display_names__
{
  page_number = image_pos + numbering_offset;
  sprintf(image_name, "deed-%04d.tif", page_number);
  __append_display_list__(image_name);
}
)";

void names_of_20_pages_by_the_script(benchmark::State &state)
{
    const temp_folder folder;
    const std::string path = folder.file("num-script", SCRIPT);
    for (auto _ : state) {
        // The script is read anew in each round, so reading it is part of the time.
        const auto script = name_init_script(path.c_str(), {}).script;
        for (const char *once : {"__func_image_path__", "__func_text_path__", "__func_trace_log_file__",
                                 "__func_trace_log_path__", "__func_trace_log_prefix__", "__func_text_file__",
                                 "__func_generate_multi_page_names__", "__func_trace_log_postfix__"})
            name_exec_script(*script, once);
        // The display name comes first for each page, since the entries after it use image_name.
        // With the eight calls above, a round makes 88 calls.
        for (int i = 0; i < 20; ++i)
            for (const char *each : {"__func_generate_display_names__", "__func_trace_log_entry__",
                                     "__func_text_file__", "__func_text_entry__"})
                name_exec_script(*script, each, {.image_pos = i, .images = 20, .has_split = true});
    }
}

void names_of_20_pages_by_the_index_test(benchmark::State &state)
{
    const temp_folder folder;
    // The same script under the same file name as in the benchmark above, so that both do their
    // work from equal input.
    folder.file("num-script", SCRIPT);
    for (auto _ : state)
        benchmark::DoNotOptimize(index_test_run(folder.path()));
}

BENCHMARK(typing_a_name)->Unit(benchmark::kMicrosecond);
BENCHMARK(typing_a_text)->Unit(benchmark::kMicrosecond);
BENCHMARK(names_of_20_pages_by_the_script)->Unit(benchmark::kMicrosecond);
BENCHMARK(names_of_20_pages_by_the_index_test)->Unit(benchmark::kMicrosecond);

} // namespace

int main(int argc, char **argv)
{
    // GTK has to be ready before a benchmark makes its first window, which is why this program has
    // its own main. Without a display it ends with status 1.
    if (!kvn_gtk_init(&argc, &argv))
        return fprintf(stderr, "bench-editors: there is no display\n"), 1;
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
