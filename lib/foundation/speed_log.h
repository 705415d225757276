#pragma once

// How long the scanner takes: the timing lines of a process log as a report, with the pauses between the
// calls and the average of each.
//     speed-log [log, else "scan.log"] [report, else standard output]
// 0, or 1 when the log cannot be read or the report not written.
int main_speed_log(int argc, char *const *argv);
