/*
 * Drives the combo box of saved masks inside a script window and checks both what it sends and
 * what it offers. The job path is set and a mask saved before the window is built, so that the
 * first list already has it. After that, each action is followed by window.take(), which yields
 * the signal text it caused, and list changes are announced by signals to the group "view 1".
 */
#include "view/scr_mask_combo.h"

#include "dialog/user.h"
#include "masks/mask_file.h"
#include "masks/mask_job.h"
#include "script-widgets/layout.h"
#include "script/script_module.h"
#include "script/signal_call.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

// Reads the first column of the model from top to bottom; an empty model gives an empty list. GTK
// hands out a copy of each text, which g_autofree releases at the end of each round.
std::vector<std::string> rows(GtkWidget *combo)
{
    std::vector<std::string> texts;
    GtkTreeModel *model = gtk_combo_box_get_model(GTK_COMBO_BOX(combo));
    GtkTreeIter row;
    for (bool more = gtk_tree_model_get_iter_first(model, &row); more;
         more = gtk_tree_model_iter_next(model, &row)) {
        g_autofree char *text = nullptr;
        gtk_tree_model_get(model, &row, 0, &text, -1);
        texts.emplace_back(text);
    }
    return texts;
}

} // namespace

TEST(scr_mask_combo, a_choice_is_sent_and_the_next_one_offered)
{
    const mask_job job;
    script_module_set_job_capture_path(job.path);
    tool_misc_save_mask(job.path, "Plates & maps", "tool rect x=1 y=2 w=30 h=40;", MASK_TOOL);
    layout window("item mask_combo \"m\" { typ = \"Tool\"; }", "view 1");
    window.listen("signal-tool-mask-changed");
    window.listen("signal-tool-save-mask");
    window.listen("signal-img-mng-mask-changed");
    ASSERT_TRUE(window.at("m"));
    gtk_widget_show_all(window.window);
    GtkWidget *combo =
        find_widget(window.at("m"), [](GtkWidget *one) { return bool(GTK_IS_COMBO_BOX(one)); });
    EXPECT_THAT(rows(combo), ElementsAre("Select mask", "Clear mask", "Plates & maps"));

    gtk_widget_child_focus(window.at("m"), GTK_DIR_TAB_FORWARD);
    press(window.window, GDK_KEY_Down); // "Clear mask" is only on the way
    EXPECT_EQ(window.take(), "");
    gtk_combo_box_popdown(GTK_COMBO_BOX(combo));

    int activity = 0;
    on_signal(window.at("m"), "activity", [&] { ++activity; });
    // The name is sent percent-encoded, with the space as %20 and the ampersand as %26. The box
    // then returns to row 0, since GTK reports no change when the active row is chosen again and
    // the same mask could not be picked twice.
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo), 2);
    EXPECT_EQ(window.take(), "name=Plates%20%26%20maps");
    EXPECT_EQ(gtk_combo_box_get_active(GTK_COMBO_BOX(combo)), 0);
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo), 1);
    EXPECT_EQ(window.take(), "name=__clear__");
    click(find_button(window.at("m"), "Save"));
    EXPECT_EQ(window.take(), "cmd=__BROWSER__");
    // The choice, the clearing and the save count once each. The returns to row 0 in between do
    // not count.
    EXPECT_EQ(activity, 3);

    tool_misc_save_mask(job.path, "Title", "tool rect x=1 y=2 w=30 h=40;", MASK_TOOL);
    kvn_script_signal_send({.name = "signal-script-mask-list-changed", .group = "view 1"});
    EXPECT_THAT(rows(combo), ElementsAre("Select mask", "Clear mask", "Plates & maps", "Title"));
    // The path must be gone before the signal is sent, as the list is filled anew on it. Without a
    // job even the two fixed rows disappear.
    script_module_set_job_capture_path(nullptr);
    kvn_script_signal_send({.name = "signal-kvn-job-changed", .group = "view 1"});
    EXPECT_THAT(rows(combo), ElementsAre());
    EXPECT_EQ(window.take(), "");
}
