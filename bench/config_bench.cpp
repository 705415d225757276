/*
 * Times one settings format against GLib's key files at three jobs: parsing a text, writing one
 * and looking up integers. Both sides are filled by the same rule from an item's number, so they
 * hold the same groups, names and values. Building that data stays in front of each timed loop,
 * which leaves only the operation itself on the clock.
 */
#include "config/kvn_cfg_text.h"

#include <benchmark/benchmark.h>
#include <glib.h>

// Settings files of 1,000 to 100,000 items, beside GLib's reader of key files. The items per second must
// not fall with the size of the file.

namespace
{

constexpr int GROUP_SIZE = 100;

// Quotient and remainder give each item a name of its own: item 250 is Item50 in Group2.
std::string group_name(int64_t item) { return "Group" + std::to_string(item / GROUP_SIZE); }
std::string item_name(int64_t item) { return "Item" + std::to_string(item % GROUP_SIZE); }

std::shared_ptr<kvn_cfg> make_settings(int64_t items)
{
    auto cfg = std::make_shared<kvn_cfg>();
    for (int64_t i = 0; i < items; ++i) {
        std::string id = group_name(i) + "." + item_name(i);
        // Odd items are integers and even ones strings. The lookups depend on this, since they ask
        // for odd items only.
        if (i % 2)
            kvn_cfg_id_set_int(cfg->root, id, static_cast<int32_t>(i));
        else
            kvn_cfg_id_set_str(cfg->root, id, ("Invoices of " + id).c_str());
    }
    return cfg;
}

// Frees the key file at the end of its scope. A copy would free the same pointer twice, so it is
// passed by reference.
struct key_file {
    GKeyFile *file = g_key_file_new();
    ~key_file() { g_key_file_free(file); }
};

// Must follow the same rule as make_settings, or the two sides no longer do the same work.
void fill(key_file &keys, int64_t items)
{
    for (int64_t i = 0; i < items; ++i) {
        std::string group = group_name(i), name = item_name(i);
        if (i % 2)
            g_key_file_set_integer(keys.file, group.c_str(), name.c_str(), static_cast<int>(i));
        else
            g_key_file_set_string(keys.file, group.c_str(), name.c_str(),
                                  ("Invoices of " + group + "." + name).c_str());
    }
}

void reading_kvn_cfg(benchmark::State &state)
{
    std::string text = kvn_cfg_write_text(*make_settings(state.range()));
    for (auto _ : state)
        benchmark::DoNotOptimize(kvn_cfg_from_mem(text));
    state.SetItemsProcessed(state.iterations() * state.range());
}

void reading_g_key_file(benchmark::State &state)
{
    key_file keys;
    fill(keys, state.range());
    gsize size = 0;
    char *text = g_key_file_to_data(keys.file, &size, nullptr);
    for (auto _ : state) {
        // A new key file for each round, so making and freeing it are part of the time.
        key_file read;
        g_key_file_load_from_data(read.file, text, size, G_KEY_FILE_KEEP_COMMENTS, nullptr);
    }
    // The caller owns the text that g_key_file_to_data returns.
    g_free(text);
    state.SetItemsProcessed(state.iterations() * state.range());
}

void writing_kvn_cfg(benchmark::State &state)
{
    auto cfg = make_settings(state.range());
    for (auto _ : state)
        benchmark::DoNotOptimize(kvn_cfg_write_text(*cfg));
    state.SetItemsProcessed(state.iterations() * state.range());
}

void writing_g_key_file(benchmark::State &state)
{
    key_file keys;
    fill(keys, state.range());
    for (auto _ : state)
        g_free(g_key_file_to_data(keys.file, nullptr, nullptr));
    state.SetItemsProcessed(state.iterations() * state.range());
}

// Every integer once, in an order that no cache foresees.
constexpr int64_t STRIDE = 7919;

void looking_up_kvn_cfg(benchmark::State &state)
{
    auto cfg = make_settings(state.range());
    std::vector<std::string> ids;
    // STRIDE is prime and shares no factor with the sizes, which are powers of ten, so the
    // remainders meet each number below the size once. For 1,000 items they run 0, 919, 838, 757,
    // and the odd ones 919 and 757 are kept.
    for (int64_t i = 0; i < state.range(); ++i)
        if (int64_t item = i * STRIDE % state.range(); item % 2)
            ids.push_back(group_name(item) + "." + item_name(item));
    for (auto _ : state)
        for (const std::string &id : ids)
            benchmark::DoNotOptimize(kvn_cfg_id_get_int(cfg->root, id, 0));
    // Half of the items are looked up, so the number of ids counts here and not the range.
    state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(ids.size()));
}

void looking_up_g_key_file(benchmark::State &state)
{
    key_file keys;
    fill(keys, state.range());
    // GLib takes group and name apart. Both are made beforehand, so that the loop builds no
    // strings.
    std::vector<std::pair<std::string, std::string>> ids;
    for (int64_t i = 0; i < state.range(); ++i)
        if (int64_t item = i * STRIDE % state.range(); item % 2)
            ids.emplace_back(group_name(item), item_name(item));
    for (auto _ : state)
        for (const auto &[group, name] : ids)
            benchmark::DoNotOptimize(g_key_file_get_integer(keys.file, group.c_str(), name.c_str(), nullptr));
    state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(ids.size()));
}

void sizes(benchmark::internal::Benchmark *bench)
{
    bench->Arg(1'000)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
}

} // namespace

BENCHMARK(reading_kvn_cfg)->Apply(sizes);
BENCHMARK(reading_g_key_file)->Apply(sizes);
BENCHMARK(writing_kvn_cfg)->Apply(sizes);
BENCHMARK(writing_g_key_file)->Apply(sizes);
BENCHMARK(looking_up_kvn_cfg)->Apply(sizes);
BENCHMARK(looking_up_g_key_file)->Apply(sizes);
