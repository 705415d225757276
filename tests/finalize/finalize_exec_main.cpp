#include "finalize/finalize_exec.h"

#include "config/kvn_env.h"

#include <cstdio>
#include <filesystem>

// Executes the job of a request file, for the tests that kill it and for trying.
int main(int argc, char **argv)
{
    if (argc != 2) {
        fprintf(stderr, "usage: finalize-exec <job id>.finalize-job\n");
        return 2;
    }
    KVN_ENV.path_drx_finalize = std::filesystem::path(argv[1]).parent_path();
    const finalize_exec_result result = finalize_exec_job_file(std::filesystem::path(argv[1]).stem().c_str());
    printf("%d %s (status %d)\n", result.code, finalize_err_str(result.code), result.status);
    return result.code != 0;
}
