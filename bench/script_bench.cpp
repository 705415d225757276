/*
 * Measures how long it takes to turn a text description of a window into widgets. Two generators
 * write rows of ten buttons, one as a layout script and one as GtkBuilder XML. Each text is made
 * once before its loop, then loaded in each round into a new window. A third case stops after
 * parsing, so its distance from the full script case shows what building the widgets costs.
 */
#include "dialog/kvn_gtk.h"
#include "script/kvn_script.h"

#include <benchmark/benchmark.h>

// Windows of layout scripts, from the text to the widgets, beside GtkBuilder with the same widgets. The rows
// of 10 buttons are as many as given; the largest windows have some 30. Wants a display: xvfb-run
// bench-script.

namespace
{

// Button names count through all rows: button 3 of row 2 is "button-23". The box around the rows
// is "main", the name that the exec call asks for.
std::string script_text(int64_t rows)
{
    std::string text = "version 1\nno_check\nitem vbox \"main\" {\n";
    for (int64_t row = 0; row < rows; ++row) {
        text += "  item hbox {\n    expand = 1;\n    spacing = 4;\n";
        for (int i = 0; i < 10; ++i)
            text += "    item button \"button-" + std::to_string(row * 10 + i) +
                    "\" {\n      label = lang_get_string(\"main\", \"Scan\");\n      tooltip = \"Scan the "
                    "next page\";\n"
                    "      signal = \"signal-start-scan\";\n      icon = \"exit\";\n    }\n";
        text += "  }\n";
    }
    return text + "}\n";
}

// Names and numbers follow the script's scheme, and translatable takes the place of
// lang_get_string. The signal and icon lines have no counterpart here.
std::string builder_text(int64_t rows)
{
    std::string text = "<interface><object class=\"GtkVBox\" id=\"main\">\n";
    for (int64_t row = 0; row < rows; ++row) {
        text += "<child><object class=\"GtkHBox\" id=\"row-" + std::to_string(row) +
                "\"><property name=\"spacing\">4</property>\n";
        for (int i = 0; i < 10; ++i)
            text += "<child><object class=\"GtkButton\" id=\"button-" + std::to_string(row * 10 + i) +
                    "\"><property name=\"visible\">True</property>"
                    "<property name=\"label\" translatable=\"yes\">Scan</property>"
                    "<property name=\"tooltip-text\">Scan the next page</property></object></child>\n";
        text += "</object></child>\n";
    }
    return text + "</object></interface>\n";
}

// Creating the window is timed, destroying it is not. The script object is released at the end of
// the round, after the timer has resumed.
void layout_script(benchmark::State &state)
{
    const std::string text = script_text(state.range(0));
    for (auto _ : state) {
        GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        const kvn_script_ptr script = kvn_script_load_from_mem(text, "bench");
        if (!kvn_script_exec(*script, "main", window))
            state.SkipWithError("not built");
        state.PauseTiming();
        gtk_widget_destroy(window);
        state.ResumeTiming();
    }
}
// The arguments are rows, so these are windows with 30 and 300 buttons.
BENCHMARK(layout_script)->Arg(3)->Arg(30)->Unit(benchmark::kMillisecond);

void layout_script_parse(benchmark::State &state)
{
    const std::string text = script_text(state.range(0));
    // The result is a temporary, so freeing the parsed script is timed as well.
    for (auto _ : state)
        benchmark::DoNotOptimize(kvn_script_load_from_mem(text, "bench"));
}
BENCHMARK(layout_script_parse)->Arg(3)->Arg(30)->Unit(benchmark::kMillisecond);

void gtk_builder(benchmark::State &state)
{
    const std::string text = builder_text(state.range(0));
    for (auto _ : state) {
        GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        GtkBuilder *builder = gtk_builder_new();
        if (!gtk_builder_add_from_string(builder, text.c_str(), text.size(), nullptr))
            state.SkipWithError("not built");
        // The builder only lends the object. The container has to take its own reference before
        // the builder is released on the next line.
        gtk_container_add(GTK_CONTAINER(window), GTK_WIDGET(gtk_builder_get_object(builder, "main")));
        g_object_unref(builder);
        state.PauseTiming();
        gtk_widget_destroy(window);
        state.ResumeTiming();
    }
}
BENCHMARK(gtk_builder)->Arg(3)->Arg(30)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char **argv)
{
    // The display is needed before any case runs, since they create windows; without one the
    // program ends with 1.
    if (!kvn_gtk_init(&argc, &argv))
        return fprintf(stderr, "bench-script: there is no display\n"), 1;
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
