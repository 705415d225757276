#include "bin_path.h"
#include "platform/process.h"

#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

// Every program that programs/CMakeLists.txt calls a console program.
constexpr const char *PROGRAMS[] = {KVN_CONSOLE_PROGRAMS};

static std::string output_of(const std::vector<std::string> &command)
{
    temp_folder folder;
    process_options options;
    options.directory = folder.path();
    options.log_file = folder / "output";
    options.timeout = std::chrono::seconds(20);
    EXPECT_EQ(process_run(command, options).end, process_end::exited);
    return read_text(options.log_file);
}

TEST(console_programs, link_no_gtk)
{
    for (std::string program : PROGRAMS) {
        std::string libraries = output_of({"ldd", bin_path(program)});
        EXPECT_THAT(libraries, HasSubstr("libc.so")) << program;
        for (const char *graphical : {"libgtk", "libgdk"})
            EXPECT_THAT(libraries, Not(HasSubstr(graphical))) << program;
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
