/*
 * Plays a user in front of a dialog that is built from a script, and checks when typed text
 * reaches the settings behind it. Each test builds the dialog from FORM, hands it a cfg, and then
 * sets up a user whose callback acts on the window while clv_dialog_run_with_toplevel is running.
 * The value returned by the run tells how the dialog was closed, and the cfg or the count of
 * messages tells what came of it.
 */
#include "script/clv_dialog_cfg.h"

#include "commands/user_talk.h"
#include "dialog/settings.h"
#include "dialog/user.h"

#include <gtest/gtest.h>

namespace
{

constexpr char FORM[] = R"(
    variable "kvn-cfg-t" "cfg-test";
    item vbox "script-test" {
        item cfg_box "box" {
            signal_set_cfg = "signal-test-set-cfg"; signal_get_cfg = "signal-test-get-cfg";
            signal_changed = "signal-test-changed"; kvn_cfg = "cfg-test";
            item cfg_entry "author" { label = "Author"; var = "Author"; typ = "string"; }
        }
    })";

GtkWidget *entry_of(GtkWidget *dialog)
{
    return find_widget(dialog, [](GtkWidget *one) { return GTK_IS_ENTRY(one); });
}

} // namespace

TEST(clv_dialog_cfg, ok_keeps_what_was_typed_and_cancel_drops_it)
{
    const settings kept;
    const std::string file = kept.folder.file("form.cfg", "");
    const auto cfg = kvn_cfg_new(file.c_str(), LOCK_MODE_NONE);
    kvn_cfg_id_set_str(cfg->root, "Author", "Mara");
    // Both rows share one cfg, so their order counts: Escape must leave "Mara" in it, because the
    // second dialog expects to start with that name too. Return comes last since it overwrites the
    // value with "Jonas".
    const struct {
        guint key;
        const char *kept;
    } cases[] = {{GDK_KEY_Escape, "Mara"}, {GDK_KEY_Return, "Jonas"}};
    for (const auto &row : cases) {
        GtkWidget *dialog = clv_dialog_new_from_cfg_script_data(FORM, "test");
        clv_dialog_set_cfg_var(dialog, cfg);
        user acts([&](GtkWidget *window) {
            EXPECT_FALSE(clv_dialog_get_changed(window));
            EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(entry_of(window))), "Mara");
            gtk_entry_set_text(GTK_ENTRY(entry_of(window)), "Jonas");
            EXPECT_TRUE(clv_dialog_get_changed(window));
            // Has to stand ready before the key is pressed, since leaving with an unsaved change
            // asks a question, and this answers it with Yes.
            user drops(
                [](GtkWidget *question) { gtk_button_clicked(GTK_BUTTON(find_button(question, "Yes"))); });
            press(window, row.key);
        });
        EXPECT_EQ(clv_dialog_run_with_toplevel(dialog, nullptr, true), row.key == GDK_KEY_Escape);
        EXPECT_EQ(kvn_cfg_id_get_str(cfg->root, "Author", ""), row.kept);
    }
}

TEST(clv_dialog_cfg, what_cannot_be_stored_does_not_close_it)
{
    const settings kept;
    GtkWidget *dialog = clv_dialog_new_from_cfg_script_data(FORM, "test");
    // No folder "gone" is made here, so the file cannot be written, and Ok has to leave the dialog
    // open with its change still pending.
    clv_dialog_set_cfg_var(dialog, kvn_cfg_new((kept.folder / "gone/form.cfg").c_str(), LOCK_MODE_NONE));
    int told = 0;
    user_talk_set({.message = [&](const char *) { ++told; }, .ask = {}});
    user acts([](GtkWidget *window) {
        gtk_entry_set_text(GTK_ENTRY(entry_of(window)), "Jonas");
        gtk_button_clicked(GTK_BUTTON(find_button(window, "Ok")));
        EXPECT_TRUE(clv_dialog_get_changed(window));
        // With the change flag cleared, Cancel closes without a question that somebody would have
        // to answer.
        clv_dialog_set_changed(window, false);
        gtk_button_clicked(GTK_BUTTON(find_button(window, "Cancel")));
    });
    // The result 1 is that of Cancel; had Ok closed the dialog, it would be 0 as for Return in the
    // test above.
    EXPECT_EQ(clv_dialog_run_with_toplevel(dialog, nullptr, true), 1);
    EXPECT_EQ(told, 1);
}
