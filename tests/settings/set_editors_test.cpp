/*
 * Runs the widgets that edit single settings through one common table of functions, and the combo
 * box for parameters through its own calls. Most tests set a text, read it back and count the
 * change signals, because setting what is already there must stay quiet. Others press the button
 * of an editor and answer its dialog from a user object that was set up before. One test destroys
 * the editors while their dialogs are open.
 */
#include "config/kvn_env.h"
#include "dialog/user.h"
#include "editors/clv_index_select.h"
#include "masks/mask_file.h"
#include "masks/mask_job.h"
#include "script/script_module.h"
#include "settings/set_editors.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

namespace
{

// An editor in no window, and how often it has told of a change.
struct edited {
    // Sinks the floating reference, so the widget lives without a container. The callback keeps
    // this, so an object must stay where it was made.
    explicit edited(GtkWidget *widget_, const char *signal = "changed") : widget(widget_)
    {
        g_object_ref_sink(widget);
        on_signal(widget, signal, [this] { ++changes; });
    }
    // Destroys first and releases after: the reference keeps the memory valid, even if a window
    // has already destroyed the widget along with itself.
    ~edited()
    {
        gtk_widget_destroy(widget);
        g_object_unref(widget);
    }
    void set(const char *text) { set_editor_functions(widget).set_text(widget, text); }
    std::string get() { return set_editor_functions(widget).get_text(widget); }

    GtkWidget *widget;
    int changes = 0;
};

TEST(set_editors, values_come_back_as_they_were_set)
{
    // Colors come back with 16 bits for each part, every byte doubled: 12 becomes 1212. Checks
    // ignore case and take unknown words as false. The path in Latin-1 is no valid UTF-8 and must
    // still return byte for byte.
    const struct {
        GtkWidget *(*make)();
        const char *set, *shown;
    } cases[] = {
        {clv_set_str_new, "Box 17", "Box 17"},
        {clv_set_str_new, nullptr, ""},
        {clv_set_text_view_new, "one\ntwo ä\n", "one\ntwo ä\n"},
        {clv_set_text_view_new, nullptr, ""},
        {clv_set_browser_new, "/scans/today", "/scans/today"},
        {clv_set_browser_new, "/old/M\xfcller", "/old/M\xfcller"}, // in Latin-1
        {clv_set_browser_new, nullptr, ""},
        {clv_set_color_new, "#123456", "#121234345656"},
        {clv_set_check_new, "YES", "true"},
        {clv_set_check_new, "1", "true"},
        {clv_set_check_new, "True", "true"},
        {clv_set_check_new, "perhaps", "false"},
        {clv_set_check_new, nullptr, "false"},
    };
    for (const auto &one : cases) {
        edited editor(one.make());
        // Gives the editor something to lose: a text editor that ignored null would still return
        // on.
        editor.set("on");
        editor.set(one.set);
        EXPECT_EQ(editor.get(), one.shown) << G_OBJECT_TYPE_NAME(editor.widget);
        const int changes = editor.changes;
        // A signal here would make the row set the value again, without end.
        editor.set(one.set); // as a row does after each change of the user
        EXPECT_EQ(editor.changes, changes) << G_OBJECT_TYPE_NAME(editor.widget);
    }
}

TEST(set_editors, a_check_gives_the_texts_of_its_setting)
{
    edited editor(clv_set_check_new());
    clv_set_check_set_false(editor.widget, "no");
    clv_set_check_set_true(editor.widget, "yes");
    EXPECT_EQ(editor.get(), "no");
    gtk_button_clicked(GTK_BUTTON(editor.widget));
    EXPECT_EQ(editor.get(), "yes");
    // Giving the two texts does not count as a change, only the click does.
    EXPECT_EQ(editor.changes, 1);
}

TEST(set_editors, languages_are_those_installed)
{
    const temp_folder tessdata;
    // Empty files will do, as the languages are taken from the file names.
    for (const char *code : {"deu", "eng", "fra"})
        tessdata.file(std::string(code) + ".traineddata", "");
    kvn_env_set_tools({.path_tesseract_tessdata = tessdata.path()});
    edited editor(clv_set_tess_lang_new());
    // Null selects eng, while a language that is not installed clears the choice instead of
    // keeping deu from the step before.
    for (const auto &[set, shown] : std::initializer_list<std::pair<const char *, const char *>>{
             {"fra", "fra"}, {nullptr, "eng"}, {"", ""}, {"deu", "deu"}, {"xyz", ""}}) {
        editor.set(set);
        EXPECT_EQ(editor.get(), shown);
    }
}

TEST(set_editors, index_strings_are_checked_and_built_with_the_variables_of_the_job)
{
    const auto variables = std::make_shared<clv_index_list>();
    clv_index_get_builtin_list(*variables);
    edited editor(clv_set_index_new());
    const set_functions &functions = set_editor_functions(editor.widget);
    functions.set_data(editor.widget, variables);
    clv_set_index_set_title(editor.widget, "Folder");
    clv_set_index_set_wise(editor.widget, INDEX_FOR_IMAGE_PATH);
    clv_set_index_set_policy(editor.widget, SET_INDEX_CHECK_PATH | SET_INDEX_CONVERT_PATH);
    editor.set("/scans/*");
    // The line counts from 1 and the column from 0: /scans/ fills columns 0 to 6, so the star is
    // at 7. The title set above leads the message.
    EXPECT_EQ(functions.get_error(editor.widget), "Folder:ERROR: at pos 1:7 not in a path: *");
    editor.set("/scans/%s(no_such)");
    EXPECT_EQ(functions.get_error(editor.widget), "Folder:ERROR: at pos 1:7 unknown variable");

    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    // The window takes a reference besides the one held by edited, so destroying the window below
    // leaves the object valid until the test ends.
    gtk_container_add(GTK_CONTAINER(window), editor.widget);
    gtk_widget_show_all(window);
    const user corrects([](GtkWidget *dialog) {
        EXPECT_STREQ(gtk_window_get_title(GTK_WINDOW(dialog)), "Index String Editor: Folder");
        clv_index_select_set_index_string(dialog, nullptr, "/scans/%s(job_name)");
        press(dialog, GDK_KEY_Return);
    });
    gtk_button_clicked(GTK_BUTTON(find_button(editor.widget, "Edit")));
    EXPECT_EQ(editor.get(), "/scans/%s(job_name)");
    EXPECT_EQ(functions.get_error(editor.widget), "");
    gtk_widget_destroy(window);
}

TEST(set_editors, masks_are_those_of_the_job)
{
    const mask_job job;
    script_module_set_job_capture_path(job.path);
    tool_misc_save_mask(job.path, "Left", "nop;", MASK_TOOL);
    edited editor(clv_set_mask_combo_new());
    // Has no effect yet: the list holds this mask only after the type is set and the list
    // refreshed.
    editor.set("Left");
    EXPECT_EQ(editor.get(), "");
    clv_set_mask_combo_set_typ(editor.widget, MASK_TOOL);
    clv_set_mask_combo_refresh(editor.widget);
    editor.set("Left");
    EXPECT_EQ(editor.get(), "Left");
    // Only the second set counts; neither the one without effect nor the refresh sends a signal.
    EXPECT_EQ(editor.changes, 1);
}

TEST(set_editors, a_browser_starts_at_its_file_and_takes_the_chosen_one)
{
    const temp_folder folder;
    const std::string before = folder.file("old.txt", ""), after = folder.file("new.txt", "");
    edited editor(clv_set_browser_new());
    clv_set_browser_set_policy(editor.widget, SET_BROWSER_FILE);
    editor.set(before.c_str());
    const user chooses([&](GtkWidget *chooser) { choose_file(chooser, after); });
    gtk_button_clicked(GTK_BUTTON(find_button(editor.widget, "Browser")));
    EXPECT_EQ(editor.get(), after);
}

TEST(set_editors, one_may_go_while_its_dialog_is_open)
{
    const temp_folder folder;
    const std::string file = folder.file("new.txt", "");
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *box = gtk_hbox_new(FALSE, 0);
    gtk_container_add(GTK_CONTAINER(window), box);
    // The click returns only when the dialog is closed, by which time the handler has destroyed
    // the editor it started from.
    const auto press_button = [&](GtkWidget *editor, const char *label) {
        gtk_box_pack_start(GTK_BOX(box), editor, TRUE, TRUE, 0);
        gtk_widget_show_all(window);
        gtk_button_clicked(GTK_BUTTON(find_button(editor, label)));
    };
    // Plain widgets, not wrapped in edited, whose extra reference would keep the objects alive and
    // hide any use after their end. There is nothing to compare; the test passes by getting
    // through.
    GtkWidget *index = clv_set_index_new(), *browser = clv_set_browser_new();
    {
        const user edits([index](GtkWidget *dialog) {
            gtk_widget_destroy(index);
            press(dialog, GDK_KEY_Return);
        });
        press_button(index, "Edit");
    }
    clv_set_browser_set_policy(browser, SET_BROWSER_FILE);
    const user chooses([&](GtkWidget *chooser) {
        gtk_widget_destroy(browser);
        choose_file(chooser, file);
    });
    press_button(browser, "Browser");
    gtk_widget_destroy(window);
}

TEST(par_combo, shows_labels_and_gives_values)
{
    edited combo(clv_par_combo_new(), "par-changed");
    EXPECT_EQ(clv_par_combo_get_active_par(combo.widget), "");
    clv_par_combo_add(combo.widget, "Schwarzweiß", "BW");
    clv_par_combo_add(combo.widget, "Farbe", "color");
    // A value is found without regard to case, an unknown one falls back to the first entry, and
    // null leaves the choice alone.
    for (const auto &[set, shown] : std::initializer_list<std::pair<const char *, const char *>>{
             {"Color", "color"}, {"gray", "BW"}, {"color", "color"}, {nullptr, "color"}}) {
        clv_par_combo_set_active_par(combo.widget, set);
        EXPECT_EQ(clv_par_combo_get_active_par(combo.widget), shown);
    }
    // From Color, gray and color; neither adding entries nor null counts.
    EXPECT_EQ(combo.changes, 3);
    // The search looks into labels, where a part is enough, as well as values.
    EXPECT_TRUE(clv_par_combo_search(combo.widget, "weiß"));
    EXPECT_TRUE(clv_par_combo_search(combo.widget, "bw"));
    EXPECT_FALSE(clv_par_combo_search(combo.widget, "gray"));
    clv_par_combo_clear(combo.widget);
    EXPECT_EQ(clv_par_combo_get_active_par(combo.widget), "");
}

} // namespace
