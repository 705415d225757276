/*
 * Runs the built console programs as a user would and checks what they load, print, leave behind
 * and return. output_of gives what a command says, while tests that need the exit status or a stop
 * call process_run themselves. The sample files are small and made on the spot, except for one
 * picture that has to be large.
 */
#include "bin_path.h"
#include "image/icc_profile.h"
#include "image/img_files.h"
#include "platform/process.h"
#include "temp_folder.h"

#include <gmock/gmock.h>
#include <regex>
#include <sys/stat.h>
#include <thread>

using testing::HasSubstr;
using testing::Not;

// Every program that programs/CMakeLists.txt calls a console program.
constexpr const char *PROGRAMS[] = {KVN_CONSOLE_PROGRAMS};

// Compares only how the program ended, not its status. The text is read before the folder with the
// log goes away.
static std::string output_of(const std::vector<std::string> &command)
{
    temp_folder folder;
    process_options options;
    options.directory = folder.path();
    options.log_file = folder / "output";
    options.timeout = std::chrono::seconds(200);
    EXPECT_EQ(process_run(command, options).end, process_end::exited);
    return read_text(options.log_file);
}

TEST(console_programs, load_only_what_all_of_them_need)
{
    for (std::string program : PROGRAMS) {
        std::string libraries = output_of({"ldd", bin_path(program)});
        // Shows that ldd has understood the program. Without it, an empty answer would pass the
        // checks below.
        EXPECT_THAT(libraries, HasSubstr("libc.so")) << program;
        for (const char *other : {"libgtk", "libgdk", "libcurl"})
            EXPECT_THAT(libraries, Not(HasSubstr(other))) << program;
    }
}

// Where ImageMagick has no memory, it keeps the pixels in files, and those can be gigabytes.
TEST(console_programs, what_a_signal_ends_leaves_no_temporary_files)
{
    temp_folder folder, temporary;
    // 4000 * 4000 points of one byte each are the 16,000,000 that follow the header.
    const std::string picture = folder.file("a.pgm", "P5 4000 4000 255\n" + std::string(16000000, 'x'));
    const std::string never_ends = folder / "pipe";
    // Nobody ever writes into the pipe, so joinfiles is still waiting for its second input, with
    // the first one's pixels on disk, when the stop comes.
    mkfifo(never_ends.c_str(), 0600);
    setenv("MAGICK_MEMORY_LIMIT", "1", 1);
    setenv("MAGICK_MAP_LIMIT", "1", 1);
    // The programs inherit these settings, so their temporary files land in a folder that can be
    // watched.
    setenv("TMPDIR", temporary.path().c_str(), 1);
    const std::vector<std::string> commands[] = {
        {bin_path("joinfiles"), "-dst-file", temporary / "out", picture, never_ends},
        {bin_path("kvn-convert"), picture, "-resample", "1200", temporary / "out.tif"},
    };
    for (const std::vector<std::string> &command : commands) {
        std::stop_source stop;
        const auto is_clean = [&] { return std::filesystem::is_empty(temporary.path()); };
        const auto has_much = [&] {
            const std::filesystem::directory_iterator files(temporary.path());
            return std::any_of(begin(files), end(files), [](const auto &file) {
                // A file may vanish between being listed and being measured; the error code makes
                // that a "no" instead of an exception.
                std::error_code gone;
                const auto size = file.file_size(gone);
                return !gone && size > 1'000'000;
            });
        };
        // Stops the program once a file has passed a megabyte, when there is surely something to
        // clean up. If the program ends sooner, the jthread's destructor sets `end`, without which
        // the loop would never finish.
        std::jthread user([&](const std::stop_token &end) {
            while (!has_much() && !end.stop_requested())
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            stop.request_stop();
        });
        EXPECT_EQ(process_run(command, {"", "/dev/null", stop.get_token()}).end, process_end::stopped);
        EXPECT_TRUE(is_clean()) << command[0];
    }
}

TEST(console_programs, explain_themselves_without_a_display)
{
    unsetenv("DISPLAY");
    unsetenv("WAYLAND_DISPLAY");
    for (std::string program : PROGRAMS)
        EXPECT_THAT(output_of({bin_path(program), "-h"}),
                    AllOf(HasSubstr(program), Not(HasSubstr("option '-")), Not(HasSubstr("option --")),
                          Not(HasSubstr("Option Not Found"))));
}

// Values for the options that have one, each before the names of its options.
constexpr std::pair<const char *, std::string_view> VALUES[] = {
    {"text", " -title -serial -version -marker -devicename -author -subject -description -rights -copyright "
             "-keywords -webstatement -creator -mac -producer -fw-version -xmp -z "},
    {"True", " -marked "},
    {"yes", " -patch -v-1-7 -compr "},
    {"off", " -checksum-file "},
    {"MD5", " -checksum -checksum-only "},
    {"100", " -resample -watermark-opacity "},
    {"16", " -r -w -l -T "},
    {"0", " -o "},
    {"contig", " -p "},
    {"lsb2msb", " -f "},
    {"lzw:2", " -c "},
    {".", " -src-path -capturepath -capturepath-tmp -images -infos -D -d -u "},
    {"new", " -dst-file -outfile -S "},
    {"a.tif", " -b -watermark "},
    {"a.pdf", " -pdf-file "},
    {"names", " -cmd-file -par-file "},
    {"xmp", " -xmp-file -X "},
    {"settings", " -parameterfile -I "},
    {"srgb.icc", " -profile "},
};

TEST(console_programs, every_option_that_the_help_shows_can_be_used)
{
    // The rest is what each program needs for a complete command; the option under test is put in
    // front of it.
    const struct {
        const char *program;
        std::vector<std::string> rest;
    } COMMANDS[] = {
        {"joinfiles", {"-dst-file", "out", "a.tif"}},
        {"kvn-convert", {"a.tif", "out.png"}},
        {"kvn-copy", {"a.tif", "out"}},
        {"pdfassemble", {"-outfile", "a.pdf", "-title", "A", "a.tif"}},
        {"tiffassemble", {"a.tif", "out"}},
        {"xmp-rewrite", {"-pdf-file", "a.pdf", "-title", "A"}},
    };
    const temp_folder folder;
    std::filesystem::create_directory(folder / "images");
    for (const char *file : {"a.tif", "images/a.tif"})
        write_tiff(folder / file, {});
    folder.file("names", "-dst-file new a.tif"); // of joinfiles; kvn-copy gets its own below
    folder.file("settings", "version=2\n");
    folder.file("srgb.icc", icc_srgb());
    folder.file("xmp", "<?xpacket begin=''?><x:xmpmeta/><?xpacket end='w'?>");
    // Finds names at the start of a line or after a comma, and skips those with two dashes. The
    // look-ahead leaves the comma for the next match, so a line "  -r, -w 16" gives -r and then
    // -w.
    const std::regex option(R"((?:\n *|, )(-[^-\s]\S*?)(?=,?\s))");
    for (const auto &[program, rest] : COMMANDS) {
        if (program == std::string("kvn-copy"))
            folder.file("names", "a.tif new");
        const std::string help = output_of({bin_path(program), "-h"});
        const std::sregex_iterator shown(help.begin(), help.end(), option);
        // If the layout of the help changed and nothing matched, the loop below would pass without
        // having tried anything.
        EXPECT_GT(std::distance(shown, {}), 3) << help;
        for (const std::smatch &match : std::ranges::subrange(shown, std::sregex_iterator())) {
            const std::string name = match[1];
            std::vector<std::string> command = {bin_path(program), name};
            for (const auto &[value, names] : VALUES)
                if (names.find(" " + name + " ") != names.npos)
                    command.emplace_back(value);
            command.insert(command.end(), rest.begin(), rest.end());
            EXPECT_TRUE(process_run(command, {.directory = folder.path(), .log_file = folder / "log"}).ok())
                << program << " " << name << "\n"
                << read_text(folder / "log");
        }
    }
}

TEST(console_programs, a_checksum_that_reaches_nobody_is_no_success)
{
    const temp_folder folder;
    const auto run = [&](const std::string &rest) {
        // A shell is needed for the redirections in `rest`; the quotes keep a path with blanks in
        // one piece.
        const std::string command = "'" + bin_path("kvn-convert") + "' -checksum-only SHA256 a " + rest;
        return process_run({"sh", "-c", command}, {.directory = folder.path(), .log_file = folder / "log"})
            .status;
    };
    folder.file("a", "page");
    EXPECT_EQ(run("> sum"), 0);
    // Each write to /dev/full fails as on a full disk, often only when the buffer is flushed at
    // the end, so the program has to look at that result too.
    EXPECT_EQ(run("> /dev/full"), 1);
    // Here the checksum goes into a file, so nothing is lost with the output.
    EXPECT_EQ(run("-checksum-file on > /dev/full"), 0);
}
