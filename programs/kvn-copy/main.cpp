#include "finalize/kvn_copy.h"

int main(int argc, char **argv) { return main_clv_copy(arg_cursor(argc, argv)); }
