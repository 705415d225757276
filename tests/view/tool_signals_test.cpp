/*
 * Checks that buttons follow the tools of a drawing area: they are usable only while their signal
 * can do something, and toggles show what is active. The buttons know just the names of signals;
 * tool_signals_listen links these to the tools. Tools are changed both by clicks and directly, and
 * the buttons must keep up either way.
 */
#include "view/tool_signals.h"

#include "script-widgets/layout.h"
#include "script/script_signal.h"
#include "script/script_state.h"
#include "view/clv_draw.h"

namespace
{

view_picture_ptr page() { return view_picture_new(clv_img_new(600, 800, CLV_IMG_GRAY)); }

} // namespace

TEST(tool_signals, each_can_be_used_while_it_has_something_to_do)
{
    kvn_script_change_state(nullptr, "state-scan-ready");
    GtkWidget *draw = clv_draw_new();
    // Nothing contains this widget, so the test takes the floating reference; the pointer stays
    // valid after gtk_widget_destroy until the unref at the end.
    g_object_ref_sink(draw);
    tool_root &root = clv_draw_get_tool_root(draw);
    tool_signals_listen(draw, {draw}, [draw] { return draw; });
    clv_draw_put_image(draw, {page()});
    layout bar(R"(item button "dup" { signal = "signal-tool-dup-rect-horizontal"; }
                  item button "del" { signal = "signal-tool-remove-selected"; }
                  item button "all" { signal = "signal-tool-remove-all"; }
                  item button "undo" { signal = "signal-tool-undo"; }
                  item toggle_button "vsplit" { signal = "signal-tool-set-one-vsplit"; }
                  item toggle_button "asplit" { signal = "signal-tool-asplit"; })");
    const auto usable = [&] {
        std::string ids;
        for (const char *id : {"dup", "del", "all", "undo", "vsplit"})
            if (gtk_widget_get_sensitive(bar.at(id)))
                ids += (ids.empty() ? "" : " ") + std::string(id);
        return ids;
    };
    EXPECT_EQ(usable(), "vsplit");
    tool_rect_new(root, TOOL_RECT, {{100, 200, 300, 400}});
    EXPECT_EQ(usable(), "dup del all vsplit");
    click(bar.at("dup"));
    EXPECT_EQ(root.tools.size(), 2);
    // The new split is selected: it cannot be duplicated like a rectangle, and a second one is not
    // offered.
    tool_split_new(root, TOOL_VSPLIT, 300);
    EXPECT_EQ(usable(), "del all");
    click(bar.at("all"));
    EXPECT_EQ(usable(), "undo vsplit");
    // Three tools went with one click, but each undo brings back one.
    for (int i = 0; i < 3; ++i)
        click(bar.at("undo"));
    EXPECT_EQ(root.tools.size(), 3);
    EXPECT_EQ(usable().find("undo"), std::string::npos);

    kvn_script_signal_add(&bar, &bar, nullptr, "signal-tool-asplit",
                          [](const auto &) { return 0; }); // the window
    // The toggle follows the tool, although nobody clicked it.
    tool_asplit_new(root);
    EXPECT_TRUE(is_active(bar.at("asplit")));
    clv_tool_remove_all(root);
    EXPECT_FALSE(is_active(bar.at("asplit")));

    click(bar.at("vsplit")); // for the next press only
    EXPECT_TRUE(is_active(bar.at("vsplit")));
    // Choosing another tool for the next press releases the first choice.
    kvn_script_signal_send("signal-tool-set-one-rectangle");
    EXPECT_FALSE(is_active(bar.at("vsplit")));
    gtk_widget_destroy(draw);
    g_object_unref(draw);
    // Without the drawing area no signal has a target, so nothing is usable.
    EXPECT_EQ(usable(), "");
}
