#include "foundation/checksum.h"
#include "foundation/clv_lex.h"
#include "foundation/min_lex.h"
#include "foundation/name_table.h"
#include "platform/process.h"
#include "temp_folder.h"

#include <benchmark/benchmark.h>
#include <cstring>
#include <glib.h>

namespace
{

constexpr name_id KEYWORDS[] = {{"version", 20001}, {"group", 20002},  {"int", 20003},
                                {"string", 20004},  {"double", 20005}, {"editable", 20006},
                                {"lang", 20007},    {"uint", 20008},   {"persistent", 20009}};

// 50 MB as settings files hold them.
const std::string &settings_text()
{
    static const std::string text = [] {
        std::string all = "/* do not edit */\nversion=1\n";
        for (int i = 0; all.size() < 50'000'000; ++i) {
            std::string n = std::to_string(i);
            all += "group  \"Job" + n + "\" {\n  int ScanWidth " + n +
                   "\n  string Name \"Invoices of the year " + n +
                   "\"\n  editable double Gamma 1.8\n}  /*  \"Job" + n + "\" */\n";
        }
        return all;
    }();
    return text;
}

void lexing_clv_lex(benchmark::State &state)
{
    const std::string &text = settings_text();
    for (auto _ : state) {
        auto lex = clv_lex_new(KEYWORDS, LEX_ESCAPES | LEX_NEWLINE_BLANK | LEX_LINE_MARKERS);
        clv_lex_set_buf(*lex, clv_lex_buf_mem_new(text));
        size_t tokens = 0;
        while (clv_next_token(*lex).id >= 0)
            ++tokens;
        state.counters["tokens"] = static_cast<double>(tokens);
    }
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * text.size()));
}

void lexing_g_scanner(benchmark::State &state)
{
    const std::string &text = settings_text();
    for (auto _ : state) {
        GScanner *scanner = g_scanner_new(nullptr);
        scanner->config->scope_0_fallback = TRUE;
        scanner->config->scan_identifier_1char = TRUE;
        for (const name_id &row : KEYWORDS)
            g_scanner_scope_add_symbol(scanner, 0, row.name, GINT_TO_POINTER(row.id));
        g_scanner_input_text(scanner, text.data(), static_cast<guint>(text.size()));
        size_t tokens = 0;
        while (g_scanner_get_next_token(scanner) != G_TOKEN_EOF)
            ++tokens;
        state.counters["tokens"] = static_cast<double>(tokens);
        g_scanner_destroy(scanner);
    }
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * text.size()));
}

constexpr char MESSAGE[] =
    "cmd=set&file=/jobs/invoices/000123.tif&format=2&Quality=75&OnOff=on&comment=first%20page";

// What a user would write: the keys and values of a message as texts of their own.
void splitting_min_lex(benchmark::State &state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(min_lex_split_msg(MESSAGE, '&', '='));
}

void splitting_g_strsplit(benchmark::State &state)
{
    for (auto _ : state) {
        char **entries = g_strsplit(MESSAGE, "&", -1);
        for (char **entry = entries; *entry; ++entry) {
            char **key_value = g_strsplit(*entry, "=", 2);
            benchmark::DoNotOptimize(key_value);
            g_strfreev(key_value);
        }
        g_strfreev(entries);
    }
}

void splitting_strtok_r(benchmark::State &state)
{
    for (auto _ : state) {
        std::vector<std::pair<std::string, std::string>> list;
        std::string copy = MESSAGE;
        char *at = nullptr;
        for (char *entry = strtok_r(copy.data(), "&", &at); entry; entry = strtok_r(nullptr, "&", &at)) {
            char *value = strchr(entry, '=');
            list.emplace_back(std::string(entry, value), value + 1);
        }
        benchmark::DoNotOptimize(list);
    }
}

// A scan of 200 MB, as large ones are: what kvn-convert and the tool of the system need for its checksum.
constexpr size_t SCAN = 200'000'000;
std::string scan_in(temp_folder &folder) { return folder.file("scan.tif", std::string(SCAN, 'x')); }

template <std::string (*CHECKSUM)(const char *path)>
void checksum(benchmark::State &state)
{
    temp_folder folder;
    const std::string scan = scan_in(folder);
    for (auto _ : state)
        benchmark::DoNotOptimize(CHECKSUM(scan.c_str()));
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * SCAN));
}

void checksum_by(benchmark::State &state, const char *tool)
{
    temp_folder folder;
    const std::string scan = scan_in(folder);
    for (auto _ : state)
        process_run({tool, scan}, {.directory = "", .log_file = "/dev/null"});
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * SCAN));
}

} // namespace

BENCHMARK(checksum<clv_md5sum>)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(checksum_by, md5sum, "md5sum")->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(checksum<clv_sha256sum>)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(checksum_by, sha256sum, "sha256sum")->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(checksum<clv_sha512sum>)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(checksum_by, sha512sum, "sha512sum")->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(splitting_min_lex);
BENCHMARK(splitting_g_strsplit);
BENCHMARK(splitting_strtok_r);
BENCHMARK(lexing_clv_lex)->Unit(benchmark::kMillisecond);
BENCHMARK(lexing_g_scanner)->Unit(benchmark::kMillisecond);
