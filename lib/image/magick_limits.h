#pragma once

// Lets ImageMagick, in this program and in those it starts, take pictures as large as scanners make them.
// Call it in main(), before the first thread and the first picture. A policy that the user has set comes
// first.
void magick_limits();
