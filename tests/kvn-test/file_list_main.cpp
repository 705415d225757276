/*
 * Makes main_file_list a program of its own, its result the exit status.
 */
#include "main_file_list.h"

int main(int argc, char **argv) { return main_file_list(argc, argv); }
