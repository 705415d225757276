#include "platform/regular_file.h"

#include "config/kvn_cfg.h"
#include "temp_folder.h"

#include <cerrno>
#include <gtest/gtest.h>
#include <sys/stat.h>

// Somebody has put it where settings or a picture should be. The program would wait for it for ever.
TEST(regular_file, what_may_never_answer_is_refused_at_once)
{
    const temp_folder folder;
    const std::string pipe = folder / "pipe", file = folder.file("file", "text");
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    const struct {
        std::string path;
        int error;
    } CASES[] = {{file, 0}, {pipe, EINVAL}, {folder.path(), EISDIR}, {folder / "none", ENOENT}};
    for (const auto &[path, error] : CASES) {
        errno = 0;
        FILE *const opened = regular_file_open(path.c_str());
        EXPECT_EQ(errno, error) << path;
        EXPECT_EQ(opened != nullptr, error == 0) << path;
        if (opened)
            fclose(opened);
    }
    EXPECT_EQ(kvn_cfg_read(pipe.c_str()), nullptr);
    EXPECT_TRUE(answering_files({file, pipe, folder.path(), folder / "none"}).wait(3, {}));
}
