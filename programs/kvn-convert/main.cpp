#include "finalize/convert_image.h"
#include "image/magick_limits.h"

int main(int argc, char **argv)
{
    magick_limits();
    return main_convert_image(arg_cursor(argc, argv));
}
