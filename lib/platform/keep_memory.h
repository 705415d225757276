#pragma once

// For a program that handles one picture after another: the memory of one serves the next. Giving it back to
// the system and fetching it anew takes longer than copying a page. What is kept for that is bounded.
void keep_memory();
