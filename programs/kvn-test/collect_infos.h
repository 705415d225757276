#pragma once

// The command "collect-infos": gathers the blocks that a tag marks in source files, "TAG { ... }", into one
// settings file. Line markers say where each block came from. Without arguments it explains itself.
// The vector begins with the command word. 0, or 1 when anything failed; then no file is written.
int main_collect_infos(int argc, char *const *argv);
