#include "config/kvn_version.h"

#include "foundation/clv_str.h"

kvn_version kvn_split_version(int id)
{
    return {std::to_string(id / 100000), clv_strdup_printf("%02d", id / 1000 % 100),
            clv_strdup_printf("%02d", id % 1000)};
}
