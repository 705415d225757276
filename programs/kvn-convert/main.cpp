/*
 * Converts images as the arguments ask, once limits and clean-up on signals are set.
 */
#include "foundation/app_signal.h"
#include "image/magick.h"
#include "image/magick_limits.h"
#include "job/convert_image.h"

int main(int argc, char **argv)
{
    magick_limits();
    app_clean_on_signal(magick_clean);
    return main_convert_image(arg_cursor(argc, argv));
}
