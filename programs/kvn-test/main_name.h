#pragma once

// Two commands that try a naming script from the console. The arguments begin with the command's own word;
// without any it explains itself.

// "name -script file -func function": compiles the script with the built-in functions only, and runs one of
// its functions. 0, or why not.
int main_name_comp(int argc, char **argv);

// "name [options] -script file": with the variables that every job's script has, for one page or for many.
// 0; 1 when a page got no name.
int main_name(int argc, char **argv);
