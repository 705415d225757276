// The texts of this project collected, and twenty thousand of them compiled and searched. Run it from the
// project's folder, with a display.

#include "check.h"
#include "compile.h"
#include "dialog/kvn_gtk.h"
#include "dialog/user.h"
#include "edit.h"
#include "foundation/clv_dir.h"
#include "lang_src.h"
#include "platform/process.h"
#include "temp_folder.h"

#include <benchmark/benchmark.h>
#include <gtk/gtk.h>
#include <unistd.h>

#include <algorithm>

namespace
{

constexpr const char *LANGUAGES[] = {"english", "german", "french", "italian", "polish"};

// Paths come out relative to the project's folder, and sorted, so that the order does not hang on
// how the directories are read.
std::vector<std::string> sources()
{
    std::vector<std::string> files;
    for (const std::string folder : {"lib", "programs"})
        for (const std::string &file : dir_list_rec(folder.c_str()))
            if (file.ends_with(".cpp") || file.ends_with(".h"))
                files.push_back(folder + '/' + file);
    std::ranges::sort(files);
    return files;
}

// What the collecting tells goes nowhere.
struct silence {
    // The real standard output is duplicated before freopen takes its place; the destructor needs
    // the duplicate to put it back.
    silence() : before(dup(1)) { (void)!freopen("/dev/null", "w", stdout); }
    ~silence()
    {
        // What is still in the buffer has to go to /dev/null now, or it would turn up in the
        // restored output among the results.
        fflush(stdout);
        dup2(before, 1);
        close(before);
    }
    int before;
};

void collect(benchmark::State &state)
{
    const std::vector<std::string> files = sources();
    const silence no_output;
    for (auto _ : state) {
        group_t table;
        source_checker checker(table);
        for (const std::string &file : files)
            checker.check(file);
        benchmark::DoNotOptimize(table.groups.size());
    }
}
BENCHMARK(collect)->Unit(benchmark::kMillisecond);

void run(benchmark::State &state, const std::vector<std::string> &arguments)
{
    for (auto _ : state)
        if (process_run(arguments, {"", "/dev/null"}).status != 0)
            return state.SkipWithError("gettext is not installed");
}

void collect_xgettext(benchmark::State &state)
{
    // The keyword says that lang_get_string has the context as its first argument and the text as
    // its second.
    std::vector<std::string> arguments = {
        "xgettext", "-C", "-o", "/dev/null", "--from-code=UTF-8", "-klang_get_string:1c,2"};
    std::ranges::copy(sources(), std::back_inserter(arguments));
    run(state, arguments);
}
BENCHMARK(collect_xgettext)->Unit(benchmark::kMillisecond)->UseRealTime();

// 100003 is a prime, so numbers from 0 up to it give different texts, in scattered order: 1 gives
// page 7919, and 13 gives 102947 % 100003 = 2944.
std::string text_of(int number)
{
    return "The page " + std::to_string(number * 7919 % 100003) + " could not be read";
}

// 20000 used texts in 40 groups of 500, text 41 being in group 1. Each language but the default
// one gets a translation made of its name, a space and the text.
group_t many_texts()
{
    group_t table;
    item_index index(table);
    for (const char *language : LANGUAGES)
        table.langs.push_back({.language = language, .file = language, .edit = true});
    for (int i = 0; i < 20000; ++i) {
        item_t &item = index.insert_group_item("group " + std::to_string(i % 40), text_of(i));
        item.used = true;
        for (const char *language : LANGUAGES)
            if (language != table.default_lang)
                item.langs.push_back({language, {language + (' ' + item.name)}});
    }
    return table;
}

// The source file is written once, outside the loop; each round reads it again and splits it into
// the same folder.
void compile(benchmark::State &state)
{
    const temp_folder folder;
    group_t table = many_texts();
    const std::string path = folder / "a.lang-src";
    const silence no_output;
    lang_write_file(path.c_str(), table);
    for (auto _ : state)
        split_file(*lang_read_file(path.c_str()), {.dst_dir = folder / "out"});
}
BENCHMARK(compile)->Unit(benchmark::kMillisecond)->UseRealTime();

void compile_msgfmt(benchmark::State &state)
{
    const temp_folder folder;
    // set -e ends the shell at the first msgfmt that fails; without it only the status of the last
    // one would count.
    std::string all = "set -e;";
    for (const std::string language : LANGUAGES) {
        std::string text = "msgid \"\"\nmsgstr \"Content-Type: text/plain; charset=UTF-8\\n\"\n";
        for (int i = 0; i < 20000; ++i)
            text += "msgid \"" + text_of(i) + "\"\nmsgstr \"" + language + ' ' + text_of(i) + "\"\n";
        const std::string path = folder.file(language + ".po", text);
        all += "msgfmt -o " + path + ".mo " + path + ';';
    }
    run(state, {"sh", "-c", all});
}
BENCHMARK(compile_msgfmt)->Unit(benchmark::kMillisecond)->UseRealTime();

// One key more or less, until the window has been drawn.
void search(benchmark::State &state)
{
    const temp_folder folder;
    const std::string path = folder / "a.lang-src";
    group_t table = many_texts();
    lang_write_file(path.c_str(), table);
    GtkWidget *window = edit_window_new();
    edit_window_load(window, path);
    gtk_widget_show(window);
    GtkWidget *entry =
        find_widget(window, [](GtkWidget *one) { return !strcmp(gtk_widget_get_name(one), "lang-search"); });
    const std::string typed = "77"; // a third of all, and few
    size_t keys = 0;
    const auto draw = [] {
        while (gtk_events_pending())
            gtk_main_iteration();
    };
    // The first drawing of the window is over before the clock runs.
    draw();
    for (auto _ : state) {
        // keys goes 1, 2, 3, 4 and back to 1, which makes size 1, 2, 1, 0: the entry holds 7, then
        // 77, then 7, then nothing.
        keys = keys % (2 * typed.size()) + 1;
        const size_t size = keys <= typed.size() ? keys : 2 * typed.size() - keys;
        gtk_entry_set_text(GTK_ENTRY(entry), typed.substr(0, size).c_str());
        draw();
    }
    gtk_widget_destroy(window);
}
BENCHMARK(search)->Unit(benchmark::kMillisecond);

} // namespace

// Without a display nothing is run, not even the benchmarks that open no window, and the exit
// status is 1.
int main(int argc, char **argv)
{
    if (!kvn_gtk_init(&argc, &argv))
        return fprintf(stderr, "bench-lang: there is no display\n"), 1;
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
