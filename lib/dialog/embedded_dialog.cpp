/*
 * Looks up values by key in a text of pairs such as "a=1&b=2"; the first match wins.
 */
#include "dialog/embedded_dialog.h"

#include "foundation/clv_str.h"
#include "scanner/drx_par_str.h"

#include <cstdlib>
#include <glib.h>

std::optional<std::string> DialogRetGetStr(const char *result, const char *key)
{
    drx_par_list_entry pair;
    while (result && drx_par_str_get_next(result, pair, '&', '='))
        if (clv_str_same(pair.name, key))
            return pair.value;
    return {};
}

// A missing key gives 0, as does a value that is no number.
int DialogRetGetInt(const char *result, const char *key)
{
    return atoi(DialogRetGetStr(result, key).value_or("").c_str());
}
