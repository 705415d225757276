/*
 * Sets up user and rights files in a temporary folder, logs in a supervisor and shows a window,
 * then offers helpers that find widgets by their visible text and work them. Tests change the
 * files through save() and read them back through saved().
 */
#pragma once

#include "config/kvn_env.h"
#include "dialog/user.h"
#include "dialog/widget_class.h"
#include "foundation/kvn_crypt.h"
#include "temp_folder.h"
#include "users/user_list.h"

#include <gtest/gtest.h>

// An installation with users, and a window of its main program.
struct installation : testing::Test {
    installation()
    {
        KVN_ENV.file_dst_user_list = folder / "user-list";
        KVN_ENV.file_dst_modes_list = folder.file(
            "modes-list", "version=1 group UserMode { group Scan { uint mask 3 string label \"Scan\" } }");
        // The order matters, because tests pick users by row or index. Ann alone has a password.
        save({true,
              {{"Ann", true, true, 6, password_hash("secret12")},
               {"Bob", true, false, MODE_NOBODY},
               {"Carl", false, false, MODE_OFFICER},
               {"Chief", true, false, MODE_SUPERVISOR}}});
        modes_set_mode(MODE_SUPERVISOR);
        // A name that is not in the list, so a login or a cancel can be told from it.
        modes_set_user("root");
        gtk_widget_show(window);
    }
    ~installation() override { gtk_widget_destroy(window); }
    void save(const user_list &list) const
    {
        // With the old file gone and an empty earlier state, the file holds exactly this list
        // afterwards.
        std::filesystem::remove(KVN_ENV.file_dst_user_list);
        user_list_write(KVN_ENV.file_dst_user_list.c_str(), {}, list);
    }
    // value() throws when no list could be read, which fails the test.
    static user_list saved() { return user_list_read(KVN_ENV.file_dst_user_list.c_str()).value(); }

    const temp_folder folder;
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    const widget_hold held = hold_widget(window); // a test may close it
};

inline void click(GtkWidget *window, const char *label)
{
    gtk_button_clicked(GTK_BUTTON(find_button(window, label)));
}

// The value widget beside a caption.
inline GtkWidget *field(GtkWidget *window, const char *caption)
{
    GtkWidget *row = gtk_widget_get_parent(find_label(window, caption));
    // Caption and value share a parent. Leaving out that parent and the labels finds an entry as
    // well as a combo box.
    return find_widget(row, [row](GtkWidget *one) { return one != row && !GTK_IS_LABEL(one); });
}

inline void type(GtkWidget *window, const char *caption, const char *text)
{
    gtk_entry_set_text(GTK_ENTRY(field(window, caption)), text);
}

// Return is not enough, and the dialog says why.
inline void expect_refusal(GtkWidget *window, const char *reason)
{
    // A message left from an earlier try would make the check below pass for nothing.
    EXPECT_FALSE(find_label(window, reason)) << reason;
    press(window, GDK_KEY_Return);
    EXPECT_TRUE(wait_until([&] { return find_label(window, reason) != nullptr; })) << reason;
}
