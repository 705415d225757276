#pragma once

// Two sub-commands of the test driver that work on settings files from the console. The arguments begin
// with the sub-command's own word. Always 0: what went wrong is printed.

int main_kvn_cfg(int argc, char **argv); // "kvn-cfg": reads, sets, prints, merges and lists settings by id
int main_kvn_cfg_debug(int argc, char **argv); // "kvn-cfg-debug": takes double items out of files
