/*
 * Plays the user of the index editor panel: buttons are pressed, dialogs filled in, and then the
 * scripts that the panel writes are read back or loaded into a real form. The fixture holds the
 * job's files, the shared list of variables and the window; open() has to come first, because it
 * makes the panel that the other helpers search. The answers to a dialog are set up as a `user`
 * before the click that brings the dialog up, and they have been given when the click returns. The
 * last two tests need no panel: one sends script items through the edit widget, the other runs the
 * generated counter code page by page.
 */
#include "jobs/clv_index.h"

#include "config/global_prop.h"
#include "dialog/user.h"
#include "job/job_names.h"
#include "jobs/clv_index_edit.h"
#include "jobs/index_element.h"
#include "jobs/index_script.h"
#include "jobs_home.h"
#include "naming/name_job.h"
#include "pages/index_form.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace
{

// Goes from the caption to its parent and takes the first widget of the type in there, so caption
// and input must share a row. Without a match at(0) throws, which ends the test instead of passing
// on a null pointer.
GtkWidget *field(GtkWidget *window, const char *caption, GType type)
{
    return find_all(gtk_widget_get_parent(find_label(window, caption)), type).at(0);
}
void write(GtkWidget *window, const char *caption, const char *text)
{
    gtk_entry_set_text(GTK_ENTRY(field(window, caption, GTK_TYPE_ENTRY)), text);
}
void click(GtkWidget *window, const char *button)
{
    gtk_button_clicked(GTK_BUTTON(find_button(window, button)));
}

// The panel, with the files of a job.
class index_panel : public jobs_home
{
protected:
    index_panel()
    {
        job_make_begin(files, "default");
        clv_index_get_builtin_list(*variables);
        gtk_widget_show(window);
    }
    // GTK holds a toplevel window until it is destroyed explicitly. The panel or form still inside
    // goes with it.
    ~index_panel() override { gtk_widget_destroy(window); }

    // The window holds a single child, so a panel or form from an earlier round must be taken out
    // before this is called again. The form is read from the job's folder here, so files that a
    // test prepares must be there before.
    void open(int index_typ)
    {
        panel = clv_index_new(index_typ);
        gtk_container_add(GTK_CONTAINER(window), panel);
        gtk_widget_show_all(panel);
        clv_index_set_index_list(panel, variables);
        clv_index_read_templ_file(panel, files.path());
    }
    // False: there are no more kinds.
    bool add(int kind, const std::string &variable)
    {
        // Set while the dialog is up and read after the click. With ten rows in the combo box,
        // kinds 0 to 9 are confirmed with "Ok", while kind 10 leaves the dialog with 1 and adds
        // nothing.
        bool found = false;
        const user user([&](GtkWidget *editor) {
            GtkComboBox *const kinds = GTK_COMBO_BOX(field(editor, "Element", GTK_TYPE_COMBO_BOX));
            found = kind < gtk_tree_model_iter_n_children(gtk_combo_box_get_model(kinds), nullptr);
            gtk_combo_box_set_active(kinds, kind);
            // The quotes belong to the test: they have to survive being written into a script,
            // where strings are quoted too, and being read again by the form.
            write(editor, "Label", ("Say \"" + variable + "\"").c_str());
            write(editor, "Variable", variable.c_str());
            found ? click(editor, "Ok") : clv_dialog_quit(editor, 1);
        });
        click(panel, "New");
        return found;
    }
    // A variable that the program knows.
    void take_over(const std::string &known)
    {
        const user user([this, known](GtkWidget *browser) {
            GtkTreeView *const offered = GTK_TREE_VIEW(find_all(browser, GTK_TYPE_TREE_VIEW).at(0));
            // Taken once, so the check for duplicates and the search for the row look at the same
            // state. A position in this vector is also the row in the tree.
            const auto variables_offered = table_column(offered, 2);
            for (const std::string &there : names()) // once is enough
                EXPECT_EQ(std::ranges::count(variables_offered, there), 0);
            const auto row =
                static_cast<int>(std::ranges::find(variables_offered, known) - variables_offered.begin());
            // The -1 ends the list of indices, which leaves a path of one level.
            GtkTreePath *const path = gtk_tree_path_new_from_indices(row, -1);
            gtk_tree_view_set_cursor(offered, path, nullptr, FALSE);
            gtk_tree_path_free(path);
            click(browser, "Select");
        });
        click(panel, "Add");
    }
    // Chooses no row itself: the editor opens for the row that the panel has selected at that
    // moment.
    void edit(const std::function<void(GtkWidget *editor)> &act)
    {
        const user user(act);
        click(panel, "Edit");
    }
    GtkTreeView *table() const { return GTK_TREE_VIEW(find_all(panel, GTK_TYPE_TREE_VIEW).at(0)); }
    std::vector<std::string> names() const { return table_column(table(), 4); }
    // Asks the shared list and not the table, which shows whether adding and removing a field gets
    // through to the variables as well.
    bool knows(const char *name) const { return index_list_search_entry_by_id(*variables, name, ~0u); }

    job_files files;
    std::shared_ptr<clv_index_list> variables = std::make_shared<clv_index_list>();
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *panel = nullptr;
};

} // namespace

// Counts up through the kinds until add() finds no more, then saves and lets the real form load
// the result. Both index types go through the same steps in the same window.
TEST_F(index_panel, every_kind_of_field_gives_a_form_and_a_script_that_work)
{
    global_prop.debug_flags = DEBUG_JOB_EXEC;
    for (const int index_typ : {INDEX_JOB, INDEX_PAGE}) {
        open(index_typ);
        int kinds = 0;
        // Both rounds share one list, in which a name can be defined only once. Index type and
        // kind are therefore part of the name: the fourth kind gives "field", the number of the
        // type and then 3.
        while (add(kinds, "field" + std::to_string(index_typ) + std::to_string(kinds)))
            ++kinds;
        EXPECT_GE(kinds, 8);
        EXPECT_TRUE(clv_index_is_changed(panel));
        EXPECT_TRUE(clv_index_write_templ_file(panel, files.path()));
        // Saving has to clear the mark that the added fields have set.
        EXPECT_FALSE(clv_index_is_changed(panel));

        const std::string file =
            files.file(index_typ == INDEX_JOB ? "job-index-script" : "page-index-script");
        index_form form(index_typ == INDEX_JOB ? JOB_INDEX_FORM : PAGE_INDEX_FORM);
        // The form needs the place of the panel. Taking the panel out gives up the window's
        // reference to it, so `panel` is not used again before open() has set it anew.
        gtk_container_remove(GTK_CONTAINER(window), panel);
        gtk_container_add(GTK_CONTAINER(window), form.widget);
        EXPECT_TRUE(form.set_script(file.c_str())) << read_text(file);
        EXPECT_TRUE(find_label(form.widget, ("Say \"field" + std::to_string(index_typ) + "0\"").c_str()));
        // Leaves the window empty for the panel of the next round.
        gtk_container_remove(GTK_CONTAINER(window), form.widget);
    }
    // The result is an error text, and empty means success. It waits for the end of the loop, when
    // the folder has the scripts of both index types.
    EXPECT_EQ(job_names_write(files.path(), index_script_read(files.path())), "");
}

// Changes a label and the order of the fields, and expects the attributes that nobody touched to
// come out of the save as they went in.
TEST_F(index_panel, keeps_order_and_what_it_does_not_know)
{
    std::filesystem::copy_file(home / "job-templates/Number/job-index-script",
                               files.file("job-index-script"));
    open(INDEX_JOB);
    ASSERT_THAT(names(), ElementsAre("job_name"));
    edit([](GtkWidget *editor) {
        write(editor, "Label", "Shelf mark");
        click(editor, "Ok");
    });
    add(0, "place");
    // The key press goes to the window, which passes it on to the widget with the focus. MOD1 is
    // Alt: Alt+Up moves the selected row, here the field just added at the end, to before
    // "job_name".
    gtk_widget_grab_focus(GTK_WIDGET(table()));
    press(GTK_WIDGET(window), GDK_KEY_Up, GDK_MOD1_MASK);
    EXPECT_THAT(names(), ElementsAre("place", "job_name"));
    EXPECT_TRUE(knows("place"));
    ASSERT_TRUE(clv_index_write_templ_file(panel, files.path()));
    const std::string script = read_text(files.file("job-index-script"));
    EXPECT_THAT(script, HasSubstr("focus = 1;")) << "it was there before";
    EXPECT_THAT(script, HasSubstr("disable_create_button = 1;"));
    EXPECT_THAT(script, HasSubstr("remote_id = \"JobIndex.job_name\";"));
    // A missing "place" would give npos, the largest value there is, and fail here too.
    EXPECT_LT(script.find("\"place\""), script.find("\"job_name\""));

    // Reading again must replace the rows. If it added to them, each name would be there twice.
    clv_index_read_templ_file(panel, files.path());
    EXPECT_THAT(names(), ElementsAre("place", "job_name"));
    // No row is chosen between the two clicks, so after the first removal the panel must have
    // selected the one that is left.
    click(panel, "Remove");
    click(panel, "Remove");
    EXPECT_FALSE(knows("place"));
    // With no field left, saving succeeds by taking away the file that the save before had made.
    EXPECT_TRUE(clv_index_write_templ_file(panel, files.path()));
    EXPECT_FALSE(std::filesystem::exists(files.file("job-index-script"))) << "a form without fields";
}

// All names of files would be empty.
TEST_F(index_panel, a_field_has_no_name_that_the_program_needs_for_something_else)
{
    open(INDEX_PAGE);
    const user user([](GtkWidget *editor) {
        // Tries a kind and a name together and reads the verdict from the "Ok" button. Nothing is
        // confirmed, so one open dialog serves for all the tries.
        const auto can_be = [editor](const char *variable, int kind) {
            gtk_combo_box_set_active(GTK_COMBO_BOX(field(editor, "Element", GTK_TYPE_COMBO_BOX)), kind);
            write(editor, "Variable", variable);
            return gtk_widget_is_sensitive(find_button(editor, "Ok")) != 0;
        };
        constexpr int TEXT = 0, NUMBER = 1;
        for (const char *const taken : {"pages", "time", "substr"})
            EXPECT_FALSE(can_be(taken, TEXT)) << taken;
        // Still on show, because the last name tried, "substr", was refused.
        EXPECT_TRUE(find_label(editor, "ERROR: Variable already defined"));
        for (const char *const free : {"title", "project", "barcode_1"})
            EXPECT_TRUE(can_be(free, TEXT)) << free;
        // The same name can be right for one kind and wrong for another: "project" was accepted as
        // text and is refused as a number. The verdict must follow a change of either input.
        EXPECT_TRUE(can_be("barcode_1", NUMBER));
        EXPECT_FALSE(can_be("project", NUMBER));
        clv_dialog_quit(editor, 1);
    });
    click(panel, "New");
}

TEST_F(index_panel, a_new_job_counter_starts_where_the_user_wants)
{
    // Keeps the counters of this test in its own home folder. It has to be set before the form
    // asks for a number.
    KVN_ENV.path_cfg_job_counter = home / "cfg";
    open(INDEX_JOB);
    {
        const user user([](GtkWidget *editor) {
            GtkComboBox *const kinds = GTK_COMBO_BOX(field(editor, "Element", GTK_TYPE_COMBO_BOX));
            gtk_combo_box_set_active(kinds, 2);
            write(editor, "Label", "Box");
            write(editor, "Variable", "box");
            write(editor, "Default", "1000");
            click(editor, "Ok");
        });
        click(panel, "New");
    }
    ASSERT_TRUE(clv_index_write_templ_file(panel, files.path()));
    index_form form(JOB_INDEX_FORM);
    gtk_container_remove(GTK_CONTAINER(window), panel);
    gtk_container_add(GTK_CONTAINER(window), form.widget);
    ASSERT_TRUE(form.set_script(files.file("job-index-script").c_str()));
    // The configuration is empty, so the 1000 is the start typed into the editor and not a value
    // remembered from another job.
    form.show(kvn_cfg_from_mem(""));
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(field(form.widget, "Box", GTK_TYPE_ENTRY))), "1000");
}

// Writes the names twice: first while no name uses the counters, which is no error, and then with
// an image name that has both of them.
TEST_F(index_panel, takes_over_counters_that_the_program_knows)
{
    open(INDEX_PAGE);
    for (const char *known : {"chapter", "sheet"})
        take_over(known);
    EXPECT_THAT(names(), ElementsAre("chapter", "sheet"));
    ASSERT_TRUE(clv_index_write_templ_file(panel, files.path()));
    EXPECT_EQ(job_names_write(files.path(), index_script_read(files.path())), "")
        << "no name has to use them";
    // The stream is a temporary and closes at the end of the statement, so the file is complete
    // when the next line reads the folder.
    std::ofstream(files.file("image-names"))
        << "version=1\nImageNames {\n  \"image\" {\n    int active 1\n"
           "    string name \"%d(chapter)/%d(sheet)-%04d(page_number)\"\n"
           "  }\n}\n";
    EXPECT_EQ(job_names_write(files.path(), index_script_read(files.path())), "");
    // The script lists the variables in the order in which the image name uses them.
    EXPECT_THAT(read_text(files.file("num-script")), HasSubstr("chapter, sheet, page_number"));
}

// Only the author is taken over. Its element must appear in the metadata, while the one for the
// rights, for which the form has no field, must be left out.
TEST_F(index_panel, the_metadata_says_what_the_job_has_a_field_for)
{
    open(INDEX_JOB);
    take_over("xmp_author");
    ASSERT_TRUE(clv_index_write_templ_file(panel, files.path()));
    EXPECT_EQ(job_names_write(files.path(), index_script_read(files.path())), "");
    EXPECT_THAT(read_text(files.file("index-strings")),
                testing::AllOf(HasSubstr("<dc:creator><rdf:Seq><rdf:li>%:xml:s(xmp_author)"),
                               Not(HasSubstr("(xmp_rights)"))));
}

TEST_F(index_panel, a_variable_in_use_stays)
{
    open(INDEX_JOB);
    add(0, "place");
    ASSERT_TRUE(clv_index_write_templ_file(panel, files.path()));
    // The panel learns what is in use when it reads the folder, so this file is written first and
    // the form is then read once more.
    std::ofstream(files.file("used-var"))
        << "version=1\nUsedVariables {\n  \"place\" {\n    int used 1\n  }\n}\n";
    clv_index_read_templ_file(panel, files.path());
    EXPECT_FALSE(gtk_widget_is_sensitive(find_button(panel, "Remove")));
    // Kind and name are locked for such a field, yet "Ok" stays available, so the rest of it can
    // still be edited.
    edit([](GtkWidget *editor) {
        EXPECT_FALSE(gtk_widget_is_sensitive(field(editor, "Element", GTK_TYPE_COMBO_BOX)));
        EXPECT_FALSE(gtk_widget_is_sensitive(field(editor, "Variable", GTK_TYPE_ENTRY)));
        EXPECT_TRUE(gtk_widget_is_sensitive(find_button(editor, "Ok")));
        clv_dialog_quit(editor, 1);
    });
}

TEST_F(index_panel, a_form_that_cannot_be_read_is_not_written_over)
{
    // The text breaks off inside an open brace, so it cannot be parsed.
    const std::string damaged = "item vbox \"job_usr_var_vbox\" { item";
    std::ofstream(files.file("job-index-script")) << damaged;
    const auto close = [](GtkWidget *message) { gtk_widget_destroy(message); };
    {
        // Reading brings one message and saving another, and each gets a `user` of its own to
        // close it. The refused save must leave the file as it was, byte for byte.
        const user reads(close);
        open(INDEX_JOB);
    }
    const user reads(close);
    EXPECT_FALSE(clv_index_write_templ_file(panel, files.path()));
    EXPECT_EQ(read_text(files.file("job-index-script")), damaged);
}

// Puts each item into the editor and takes it out again without touching an input. The texts cover
// limits, negative steps, a list of choices and an external program, since each of these has
// attributes of its own to lose.
TEST(clv_index_edit, a_field_that_is_not_changed_stays_as_it_is)
{
    const char *const fields[] = {
        "item cfg_entry a { data_typ = 2; element = 7; storage_class = 3; label = \"A\"; var = \"a\"; min = "
        "2; max = 9; }",
        "item cfg_spin a { data_typ = 1; element = 2; storage_class = 2; label = \"A\"; var = \"a\"; min = "
        "-5; max = 2000000000; default_value = \"7\"; }",
        "item cfg_counter a { data_typ = 1; element = 21; storage_class = 3; label = \"A\"; var = \"a\"; "
        "start = 4; pages = 3; }",
        "item cfg_counter a { data_typ = 1; element = 12; storage_class = 3; label = \"A\"; var = \"a\"; "
        "start = 4; steps = -1; }",
        "item cfg_combo a { data_typ = 1; element = 3; storage_class = 1; label = \"A\"; var = \"a\"; focus "
        "= 1; editable = 0; default_value = \"10\";"
        " item cfg_combo_entry b { label = \"One\"; value = 1; } item cfg_combo_entry c { label = \"Ten\"; "
        "value = 10; } }",
        "item cfg_entry a { data_typ = 2; element = 19; storage_class = 1; label = \"A\"; var = \"a\"; prg = "
        "\"x.lua\"; prg_typ = 1; }",
    };
    const auto list = std::make_shared<clv_index_list>();
    for (const char *text : fields) {
        const kvn_script_ptr script =
            kvn_script_load_from_mem(std::string("version 1\nno_check\n") + text, "test");
        // Refers into the script, which therefore has to live as long as the comparison.
        const kvn_script_item &before = *script->root.children.at(0);
        GtkWidget *const editor = clv_index_edit_new(INDEX_PAGE, list);
        clv_index_edit_set_script_item(editor, before, false);
        const auto after = clv_index_edit_get_script_item(editor);
        EXPECT_EQ(after->element, before.element);
        // Goes through the attributes of the old item only: the editor may add some, but may not
        // lose or change one. They are compared as text, so 2000000000 has to come back digit for
        // digit.
        for (const kvn_script_attr &attribute : before.attributes)
            EXPECT_STREQ(kvn_script_get_str(*after, attribute.name.c_str(), ""), attribute.value.c_str())
                << text << attribute.name;
        // Must hold before the loop, which uses the old count as index into the new children.
        ASSERT_EQ(after->children.size(), before.children.size());
        for (size_t i = 0; i < before.children.size(); ++i)
            EXPECT_STREQ(kvn_script_get_str(*after->children[i], "value"),
                         kvn_script_get_str(*before.children[i], "value"));
        gtk_widget_destroy(editor);
    }
}

// Builds a small script around the generated code of each counter and runs it for six pages,
// noting the value after each.
TEST(index_element, counters_count_from_page_to_page)
{
    const struct {
        int element;
        // Start, pages for each number, and step: {3, 1, 2} counts 3, 5, 7, and {1, 2, 1} counts
        // 1, 1, 2, 2. For element 18 the second number is instead the count of values before it
        // starts again: 1, 2, 1, 2.
        index_count count;
        const char *on; // where the operator has switched it on
        // The switch makes the difference between elements 5 and 10. Both go 3, 5, 7 while it is
        // on at positions 1 and 2; afterwards 5 falls back to 3 and 10 stays at 7. Element 13
        // starts again at 1 wherever it is on, here at positions 0 and 3.
        std::vector<int> values;
    } cases[] = {
        {5, {3, 1, 2}, "image_pos == 1 || image_pos == 2", {3, 5, 7, 3, 3, 3}},
        {10, {3, 1, 2}, "image_pos == 1 || image_pos == 2", {3, 5, 7, 7, 7, 7}},
        {13, {1, 1, 1}, "image_pos == 0 || image_pos == 3", {1, 2, 3, 1, 2, 3}},
        {17, {1, 2, 1}, "0", {1, 1, 2, 2, 3, 3}},
        {18, {1, 2, 1}, "0", {1, 2, 1, 2, 1, 2}},
        {21, {1, 2, 1}, "0", {1, 1, 2, 2, 3, 3}},
    };
    for (const auto &c : cases) {
        kvn_script_item item;
        index_element_add_code(item, c.element, "sheet", INDEX_INT, c.count);
        // Only a counter whose init code has such a variable gets the line that sets it. That line
        // stands before the body, so the counter sees the switch of the page it is working on.
        const bool has_switch = strstr(kvn_script_get_str(item, "init"), "_on__");
        const std::string on = has_switch ? std::string("__sheet_on__ = ") + c.on + ";\n" : "";
        const auto script = name_new_from_mem(std::string("init {\nint image_pos; int images; int sheet;\n") +
                                              kvn_script_get_str(item, "init") + "}\nfunction page {\n" + on +
                                              kvn_script_get_str(item, "body") + "}\n");
        ASSERT_TRUE(script) << c.element;
        std::vector<int> values;
        for (int i = 0; i < 6; ++i) {
            // All six pages run in the same script object. What the counter remembers in its init
            // variables has to last from one call to the next.
            name_exec_script(*script, "page", {.image_pos = i, .images = 6});
            values.push_back(static_cast<int>(name_symtab_get(script->symtab, "sheet")->value.number));
        }
        EXPECT_EQ(values, c.values) << c.element;
    }
}
