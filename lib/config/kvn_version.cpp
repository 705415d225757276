#include "config/kvn_version.h"

#include "foundation/clv_str.h"

#include <cstdio>

kvn_version kvn_split_version(int id)
{
    return {std::to_string(id / 100000), clv_strdup_printf("%02d", id / 1000 % 100),
            clv_strdup_printf("%02d", id % 1000)};
}

void kvn_print_version_ids()
{
    printf("Kvn      Version ID %d\n", KVN_VERSION_ID);
    printf("Job      Version ID %d\n", KVN_JOB_VERSION_ID);
    printf("Embedded Version ID %d\n", KVN_EMBEDDED_VERSION_ID);
    fflush(stdout);
}
