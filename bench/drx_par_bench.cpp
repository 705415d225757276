/*
 * Times a change of one setting together with the check and the update functions that follow, once
 * with the built-in rules alone and once with a parsed program of rules on top. A third benchmark
 * times building the set itself.
 */
#include "foundation/log.h"
#include "parameters/drx_par_update.h"

#include <benchmark/benchmark.h>

// What happens at every click in a settings window: a value changes, the whole set is checked, and every
// row shows its state. Large scanners offer some 300 settings.

namespace
{

constexpr char SCANNER[] = R"(
dpi_mode: fixed [enum] fixed flexible
colormode: truecolor [enum] truecolor indexed8 grayscale photo lineart
fileformat: jpeg [enum] jpeg tiff pdf pnm
tiff_compr: jpeg [enum] none g4 jpeg lzw
pdf_compr: jpeg [enum] none g4 jpeg
jpeg_quality: 85 [range] 1 100
docsize: a4 [enum] auto user a4 maxl maxp
docmode: 0 [enum] 0 1 3 5
invert: on [enum] on off
despeckle: on [enum] on off
)";

std::shared_ptr<drx_par> large_set()
{
    std::string text = SCANNER;
    // Ten settings are described above, so numbers 10 to 299 make 300 in all. Number 11 becomes
    // "setting_11: 1 [range] 0 100", number 12 an enum of 1 to 6.
    for (int i = 10; i < 300; ++i)
        text += "setting_" + std::to_string(i) + ": 1 [" + (i % 2 ? "range] 0 100\n" : "enum] 1 2 3 4 5 6\n");
    auto par = drx_par_parse_mem(text.c_str(), true, DRX_PAR_SCAN);
    for (auto &entry : par->entries) {
        entry->undo_mask = 1;
        // The capture binds to the entry itself and not to the loop's variable, which is gone when
        // the function is called later.
        drx_par_set_update_func(*par, entry.get(), [&entry = *entry](drx_par &) {
            benchmark::DoNotOptimize(drx_par_entry_check_sensitive(entry, 0));
        });
    }
    par->undo = true;
    return par;
}

// A rule for every setting.
std::string large_program()
{
    std::string text = "parameter_check\n";
    for (int i = 10; i < 300; ++i) {
        std::string name = "setting_" + std::to_string(i);
        // Every generated setting starts at 1, so the condition depends on colormode alone, and
        // each switch to or from lineart turns all 290 rules.
        text += "if (colormode == lineart && " + name + " != 2) { insensitive " + name +
                " } else { sensitive " + name + " }\n";
    }
    return text;
}

void change(benchmark::State &state, drx_par &par)
{
    LogOpen("/tmp/drx_par_bench.log", LOG_APPEND, "bench"); // as every program has it
    bool is_line_art = false;
    for (auto _ : state) {
        // The set starts with truecolor and the first round picks lineart, so no round sets the
        // value that is already there.
        drx_par_set_par(par, "colormode", (is_line_art = !is_line_art) ? "lineart" : "truecolor");
        drx_par_do_update(par, DRX_PAR_CHECK_ALL);
        drx_par_reset_undo(par);
    }
    LogClose();
    remove("/tmp/drx_par_bench.log");
}

// The temporary pointer lives until change returns, and keeps the set alive.
void change_with_built_in_rules(benchmark::State &state) { change(state, *large_set()); }
BENCHMARK(change_with_built_in_rules)->Unit(benchmark::kMicrosecond);

void change_with_a_program(benchmark::State &state)
{
    auto par = large_set();
    // A result other than 0 means failure; after the error is set, the timed loop in change does
    // not run.
    if (drx_par_check_parse_mem(*par, large_program().c_str()))
        state.SkipWithError("the program has a fault");
    change(state, *par);
}
BENCHMARK(change_with_a_program)->Unit(benchmark::kMicrosecond);

void read_the_description(benchmark::State &state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(large_set());
}
BENCHMARK(read_the_description)->Unit(benchmark::kMicrosecond);

} // namespace
