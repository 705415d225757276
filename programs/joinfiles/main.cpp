#include "foundation/app_signal.h"
#include "foundation/joinfiles.h"

int main(int argc, char **argv)
{
    app_clean_on_signal();
    return main_joinfiles(arg_cursor(argc, argv));
}
