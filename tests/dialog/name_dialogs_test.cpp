/*
 * Drives the dialogs that ask for a name as a user would, and checks which button they offer and
 * what they return. Text goes in through the helpers at the top. Where a dialog has to run, a user
 * object is made first: its timer acts once on a window that opens later, and may prepare a second
 * user for the question that follows. KVN_ENV is shared by the whole process, so the first two
 * tests put settings of their own into it before they make a dialog.
 */
#include "dialog/clv_name_entry.h"
#include "dialog/clv_select_name.h"
#include "windows/clv_file_name_select.h"

#include "settings.h"
#include "user.h"

#include <gmock/gmock.h>

#include <optional>

namespace
{

GtkWidget *entry_of(GtkWidget *dialog)
{
    return find_widget(dialog, [](GtkWidget *one) { return GTK_IS_ENTRY(one); });
}

void type(GtkWidget *dialog, const char *text) { gtk_entry_set_text(GTK_ENTRY(entry_of(dialog)), text); }

// The only one of these buttons that the dialog has; with "-": it cannot be pressed.
std::string shown_button(GtkWidget *dialog)
{
    // The minus reflects the button's own sensitive flag, so a disabled Save reads "-Save". Labels
    // are compared as a whole, and the first one found in this order wins.
    for (const char *label : {"Save", "Overwrite", "Select"})
        if (GtkWidget *button = find_button(dialog, label))
            return (gtk_widget_get_sensitive(button) ? "" : "-") + std::string(label);
    return "none";
}

} // namespace

TEST(clv_file_name_select, tells_while_typing_what_a_name_would_do)
{
    const settings program;
    // Makes "Shipped" a builtin name, while "Letters" lies in the folder that the dialog saves to.
    KVN_ENV.path_share = program.folder / "share";
    for (const char *folder : {"share/job-templates/Shipped", "own/Letters"})
        std::filesystem::create_directories(program.folder / folder);
    // Blanks at both ends do not count: "  Letters " meets the existing folder, and "   " is like
    // no name at all. A path is refused even where it exists, as "../own" does seen from own.
    const struct {
        const char *name, *button, *status;
    } cases[] = {
        {"", "-Save", ""},
        {"Letters 2", "Save", ""},
        {"Letters", "Overwrite", "WARNING: File exist!"},
        {"  Letters ", "Overwrite", "WARNING: File exist!"},
        {"   ", "-Save", ""},
        {"Shipped", "-Save", "INFO: Builtin template!"},
        {"../own", "-Save", "ERROR: Invalid character in name!"},
        {"a/b", "-Save", "ERROR: Invalid character in name!"},
        {"..", "-Save", "ERROR: Invalid character in name!"},
    };
    GtkWidget *dialog = clv_file_name_select_new();
    clv_file_name_select_set_path(dialog, (program.folder / "own").c_str());
    for (const auto &row : cases) {
        type(dialog, row.name);
        EXPECT_EQ(shown_button(dialog), row.button) << row.name;
        EXPECT_NE(find_label(dialog, row.status), nullptr) << row.name;
    }
    gtk_widget_destroy(dialog);
}

TEST(clv_file_name_select, overwrites_only_when_the_user_agrees)
{
    const settings program;
    std::filesystem::create_directories(program.folder / "Letters");
    const struct {
        const char *answer;
        int result;
    } cases[] = {{"Overwrite", 0}, {"Cancel", 1}};
    for (const auto &row : cases) {
        GtkWidget *dialog = clv_file_name_select_new();
        clv_file_name_select_set_path(dialog, program.folder.path().c_str());
        std::optional<user> answers;
        const user saves([&](GtkWidget *window) {
            type(window, "Letters ");
            // Has to be there before Return is pressed: a user notes the windows open when it is
            // made and acts on one that comes after. "Back" leaves the dialog open with its text
            // untouched, trailing blank included, so the second Return asks again.
            answers.emplace(
                [](GtkWidget *question) { gtk_button_clicked(GTK_BUTTON(find_button(question, "Back"))); });
            press(window, GDK_KEY_Return);
            EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(entry_of(window))), "Letters ");
            answers.emplace([&](GtkWidget *question) {
                gtk_button_clicked(GTK_BUTTON(find_button(question, row.answer)));
            });
            press(window, GDK_KEY_Return);
        });
        EXPECT_EQ(clv_dialog_run(dialog), row.result) << row.answer;
        EXPECT_EQ(clv_file_name_select_get_name(dialog), "Letters");
        gtk_widget_destroy(dialog);
    }
}

TEST(clv_file_name_select, writes_the_job_file_of_a_template)
{
    const temp_folder folder;
    // The 7 has to survive next to what saving adds: the flag true becomes DefaultTemplate 1, the
    // comment ShortInfo and the name JobTemplateId.
    folder.file("job", "group Job { int Pages 7 }");
    GtkWidget *dialog = clv_file_name_select_new();
    clv_file_name_select_set_short_comment(dialog, "A4, both sides");
    EXPECT_EQ(clv_file_name_select_save_job_file(dialog, folder.path().c_str(), "Letters", true), 0);
    const auto job = kvn_cfg_read((folder / "job").c_str());
    ASSERT_TRUE(job);
    EXPECT_EQ(kvn_cfg_id_get_int(job->root, "Job.Pages", 0), 7);
    EXPECT_EQ(kvn_cfg_id_get_int(job->root, "Job.DefaultTemplate", 0), 1);
    EXPECT_EQ(kvn_cfg_id_get_str(job->root, "Job.ShortInfo", ""), "A4, both sides");
    EXPECT_EQ(kvn_cfg_id_get_str(job->root, "Job.JobTemplateId", ""), "Letters");
    gtk_widget_destroy(dialog);
}

TEST(clv_file_name_select, keeps_the_values_of_the_job_index)
{
    const temp_folder folder;
    const std::string script = folder.file("job-index-script", R"(version 1 no_check
        variable "kvn-cfg-t" "kvn-cfg-job";
        item vbox "job_usr_var_vbox" { top = 1;
            item cfg_box "job_usr_var_box" {
                signal_set_cfg = "signal-usr-var-set-cfg"; signal_get_cfg = "signal-usr-var-get-cfg";
                kvn_cfg = "kvn-cfg-job";
                item cfg_entry "customer" { label = "Customer"; var = "customer"; use_previous = 0; }
            }
        })");
    const auto from = kvn_cfg_from_mem("string customer \"Smith & Sons\"");
    ASSERT_TRUE(from);
    const auto to = kvn_cfg_new((folder / "job-index").c_str(), LOCK_MODE_NONE);
    GtkWidget *dialog = clv_file_name_select_new();
    clv_file_name_select_set_script(dialog, script.c_str());
    // Seen from the dialog: get_cfg takes the values of `from` into the form, set_cfg puts those
    // of the form into `to`. The file is read right afterwards, so the value must be on disk by
    // then, with its ampersand unchanged.
    clv_file_name_select_get_cfg(dialog, from);
    clv_file_name_select_set_cfg(dialog, to);
    EXPECT_THAT(read_text(folder / "job-index"), testing::HasSubstr("Smith & Sons"));

    // A script that cannot be parsed must leave a label that names its path, whatever text stands
    // around it.
    const std::string broken = folder.file("broken", "item {{");
    clv_file_name_select_set_script(dialog, broken.c_str());
    EXPECT_NE(find_widget(dialog,
                          [&](GtkWidget *one) {
                              return GTK_IS_LABEL(one) &&
                                     strstr(gtk_label_get_text(GTK_LABEL(one)), broken.c_str());
                          }),
              nullptr)
        << "the user sees why there is no form";
    gtk_widget_destroy(dialog);
}

TEST(clv_file_name_select, many_variables_leave_the_buttons_on_the_screen)
{
    std::string form = "item vbox \"job_usr_var_vbox\" { top = 1; item cfg_box \"box\" {";
    for (int i = 0; i < 40; ++i)
        form += "item cfg_entry \"v" + std::to_string(i) + "\" { use_previous = 0; }";
    const temp_folder folder;
    GtkWidget *dialog = clv_file_name_select_new();
    clv_file_name_select_set_script(dialog, folder.file("job-index-script", form + "}}").c_str());
    GtkRequisition size;
    gtk_widget_size_request(dialog, &size);
    // Forty entries of 19 pixels would already take up 760, so the height stays below that only if
    // the form does not claim all it needs.
    EXPECT_GT(size.height, 500) << "the form is there";
    EXPECT_LT(size.height, 760);
    gtk_widget_destroy(dialog);
}

TEST(clv_select_name, takes_a_new_name_or_asks_before_it_overwrites)
{
    GtkWidget *dialog = clv_select_name_new();
    // The first row is the one taken: an empty one leaves nothing to save yet, while with the next
    // list A4 is there to overwrite.
    clv_select_name_set_list(dialog, {{}, {"A4", "A4"}}, false);
    EXPECT_EQ(shown_button(dialog), "-Save") << "a new name comes first";
    const std::vector<clv_combo_row> names = {{"A4", "A4"}, {"Plan, große", "Plan, große"}};
    clv_select_name_set_list(dialog, names, false);
    EXPECT_EQ(clv_select_name_get_name(dialog), "A4");
    EXPECT_EQ(shown_button(dialog), "Overwrite");
    // Case and outer blanks make no difference: " plan, GROßE" is the existing "Plan, große".
    for (const auto &[name, button] :
         {std::pair("A5", "Save"), {" plan, GROßE", "Overwrite"}, {" ", "-Save"}}) {
        type(dialog, name);
        EXPECT_EQ(shown_button(dialog), button) << name;
    }
    GtkWidget *combo = find_widget(dialog, [](GtkWidget *one) { return GTK_IS_COMBO_BOX(one); });
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo), 0); // the same row again
    EXPECT_EQ(clv_select_name_get_name(dialog), "A4");

    std::optional<user> answers;
    const user saves([&](GtkWidget *window) {
        type(window, "a4");
        // Escape on the question leads back to the dialog, where the second Return asks again and
        // "Yes" ends it. "a4" meets the existing "A4" but is returned as typed.
        for (const guint answer : {GDK_KEY_Escape, GDK_KEY_y}) {
            answers.emplace([answer](GtkWidget *question) {
                if (answer == GDK_KEY_Escape)
                    press(question, answer);
                else
                    gtk_button_clicked(GTK_BUTTON(find_button(question, "Yes")));
            });
            press(window, GDK_KEY_Return);
        }
    });
    EXPECT_EQ(clv_dialog_run(dialog), 0);
    EXPECT_EQ(clv_select_name_get_name(dialog), "a4");

    // A user ignores windows that are mapped when it is made. Were the dialog still visible,
    // `selects` would not act on it and the run would go on waiting.
    gtk_widget_hide(dialog);
    clv_select_name_set_list(dialog, names, true);
    clv_select_name_set_name(dialog, "Plan, große");
    EXPECT_EQ(clv_select_name_get_name(dialog), "Plan, große");
    EXPECT_EQ(shown_button(dialog), "Select");
    const user selects(
        [](GtkWidget *window) { gtk_button_clicked(GTK_BUTTON(find_button(window, "Select"))); });
    EXPECT_EQ(clv_dialog_run(dialog), 0);
    gtk_widget_destroy(dialog);
}

TEST(clv_name_entry, keeps_return_to_itself)
{
    GtkWidget *dialog = clv_dialog_new(), *entry = clv_name_entry_new();
    clv_dialog_add_widget(dialog, nullptr, entry, "Name");
    clv_dialog_add_ok_cancel(dialog);
    const user types([&](GtkWidget *window) {
        gtk_widget_grab_focus(entry);
        // Were Return or the keypad's Enter to press OK, the dialog would end before "b" is typed,
        // and not with 5.
        for (const guint key : {GDK_KEY_a, GDK_KEY_Return, GDK_KEY_KP_Enter, GDK_KEY_b})
            press(window, key);
        EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(entry)), "ab");
        clv_dialog_quit(window, 5);
    });
    EXPECT_EQ(clv_dialog_run(dialog), 5);
    gtk_widget_destroy(dialog);
}
