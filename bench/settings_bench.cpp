/*
 * Measures a click on a button of a settings bar up to the finished repaint. The setup puts the
 * bar into a window, loads 300 generated settings, opens a parameter box and paints once, so that
 * the loop starts from a settled screen. Buttons are found by their tooltips.
 */
#include "dialog/kvn_gtk.h"
#include "dialog/user.h"
#include "settings/clv_settings.h"

#include <benchmark/benchmark.h>

// What an operator waits for after a click in a settings bar: all bars and an open window with 300 settings
// have been painted.

namespace
{

// Seven settings are spelled out and the loop adds numbers 7 to 299, which makes 300. Odd numbers
// become ranges and even ones enums, such as setting_7 and setting_8.
std::string many_settings()
{
    std::string text = "colormode: truecolor [enum] truecolor grayscale lineart\n"
                       "rotation: 0 [enum] 0 90 180 270\n"
                       "dpi: 300 [enum] 75 100 150 200 300 400 600\n"
                       "fileformat: jpeg [enum] jpeg tiff pdf\n"
                       "tiff_compr: none [enum] none g4 jpeg lzw\n"
                       "jpeg_quality: 75 [range] 1 100\n"
                       "bright: 50 [range] 0 100\n";
    for (int i = 7; i < 300; ++i)
        text += "setting_" + std::to_string(i) + (i % 2 ? ": 5 [range] 0 100\n" : ": a [enum] a b c d e\n");
    return text;
}

void paint()
{
    while (gtk_events_pending())
        gtk_main_iteration();
    // Draws whatever is still marked invalid, then waits until the X server has worked through all
    // requests. Without the sync the time would end when the requests are merely queued.
    gdk_window_process_all_updates();
    gdk_display_sync(gdk_display_get_default());
}

// The tooltip must match exactly. Widgets without one give null and are passed over.
GtkWidget *button(GtkWidget *bar, const char *tooltip)
{
    return find_widget(bar, [tooltip](GtkWidget *one) {
        g_autofree char *text = gtk_widget_get_tooltip_text(one);
        return text && !strcmp(text, tooltip);
    });
}

void click(benchmark::State &state, std::initializer_list<const char *> tooltips)
{
    kvn_gtk_init(nullptr, nullptr);
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *bar = clv_settings_new(0);
    gtk_container_add(GTK_CONTAINER(window), bar);
    gtk_widget_show(window);
    clv_settings_set(bar, drx_par_parse_mem(many_settings().c_str(), true, DRX_PAR_SCAN));
    clv_settings_parbox(bar, "all_settings", true);
    paint();
    // Looked up once, outside the timed loop, so these widgets have to outlive the clicks.
    std::vector<GtkWidget *> buttons;
    for (const char *tooltip : tooltips)
        buttons.push_back(button(bar, tooltip));
    size_t next = 0;
    for (auto _ : state) {
        // The remainder walks round the list: two tooltips alternate, so each click picks the
        // other mode, while a single one is clicked again and again.
        gtk_button_clicked(GTK_BUTTON(buttons[next++ % buttons.size()]));
        paint();
    }
    gtk_widget_destroy(window);
}

} // namespace

static void rotate(benchmark::State &state) { click(state, {"Scan 90 rotated"}); }
BENCHMARK(rotate)->Name("a click until 300 settings show it")->Unit(benchmark::kMillisecond);

static void change_color(benchmark::State &state) { click(state, {"Gray scale mode", "Binary mode"}); }
BENCHMARK(change_color)
    ->Name("the same for a colour mode, whose own window is open")
    ->Unit(benchmark::kMillisecond);
