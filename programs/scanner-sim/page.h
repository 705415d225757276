#pragma once

#include <cairo.h>

// Draws page `number` of a town's chronicle into the rectangle, in millimetres: articles with a picture,
// ships' registers and letters in turn, each with its own text, page number and bar code ("CHR-0007").
// `imprint` stands at the foot when it is not empty.
void draw_page(cairo_t *cairo, int number, double x, double y, double width, double height,
               const char *imprint);
