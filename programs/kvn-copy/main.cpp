/*
 * Copies as its arguments ask, after clean-up on signals is set.
 */
#include "foundation/app_signal.h"
#include "image/kvn_copy.h"

int main(int argc, char **argv)
{
    app_clean_on_signal();
    return main_clv_copy(arg_cursor(argc, argv));
}
