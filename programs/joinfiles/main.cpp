#include "foundation/joinfiles.h"

int main(int argc, char **argv) { return main_joinfiles(arg_cursor(argc, argv)); }
