/*
 * Fills a custom and a system view folder, opens the browser with a view preselected and checks
 * that the table lists views from both and that Select returns the preselected one.
 */
#include "windows/clv_view_browser.h"

#include "dialog/settings.h"
#include "dialog/user.h"

#include <gmock/gmock.h>

using testing::UnorderedElementsAre;

TEST(clv_view_browser, offers_the_views_of_the_user_and_of_the_programs)
{
    const settings program;
    const temp_folder &folder = program.folder;
    KVN_ENV.view.custom = folder / "own";
    KVN_ENV.view.system = folder / "shipped";
    // Just plain and wide may be listed: CVS, the hidden folder and the ordinary file notes are to
    // be left out.
    for (const char *const view : {"own/plain", "own/CVS", "own/.hidden", "shipped/wide"})
        std::filesystem::create_directories(folder / view);
    folder.file("own/notes", "no view");
    folder.file(
        "shipped/wide/info.kvn-cfg",
        "version=1 group \"Info\" { string Name \"Wide screen\" string ShortInfo \"For large pages\" }");
    GtkWidget *const browser = clv_view_browser_new();
    clv_view_browser_set_view_name(browser, "wide");
    const user chooses([browser](GtkWidget *) {
        auto *const table = GTK_TREE_VIEW(find_all(browser, GTK_TYPE_TREE_VIEW).front());
        // Column 0 holds the folder name and column 1 the name to show, which is the folder name
        // again for plain because it has no info.kvn-cfg.
        EXPECT_THAT(table_column(table, 0), UnorderedElementsAre("plain", "wide"));
        EXPECT_THAT(table_column(table, 1), UnorderedElementsAre("plain", "Wide screen"));
        gtk_button_clicked(GTK_BUTTON(find_button(browser, "Select")));
    });
    EXPECT_EQ(clv_dialog_run(browser), 0);
    EXPECT_EQ(clv_view_browser_get_view_name(browser), "wide");
    gtk_widget_destroy(browser);
}
