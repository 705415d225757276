#pragma once

// The command "file-list": creates, edits, prints and repairs page lists. argv[0] is the command's own name.
// 0; 1 when a list could not be opened or created.
int main_file_list(int argc, char **argv);
