/*
 * Tests the editing of index functions at three levels: the field for the name, the editor of one
 * function, and the panel with the functions of a job. The tests find widgets by their captions
 * and types, fill them in, and read back entries, error labels and which buttons are enabled. The
 * panel and its test share one index list, which shows what other fields can use, and the panel
 * tests also go through files in the folder of the settings.
 */
#include "editors/clv_function.h"

#include "dialog/clv_dialog.h"
#include "dialog/settings.h"
#include "dialog/user.h"
#include "editors/clv_function_edit.h"
#include "editors/clv_function_name.h"
#include "editors/clv_index_text.h"
#include "naming/function_file.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

std::shared_ptr<clv_index_list> builtin()
{
    const auto list = std::make_shared<clv_index_list>();
    clv_index_get_builtin_list(*list);
    return list;
}

// What the user sees of the "Function Editor".
struct editor {
    explicit editor(GtkWidget *window_) : window(window_) {}
    GtkWidget *find(GType type) const
    {
        return find_widget(window, [type](GtkWidget *one) { return G_TYPE_CHECK_INSTANCE_TYPE(one, type); });
    }
    // The editor has more than one index text. The title picks the frame and the search stays
    // inside it, so "Init section" is not taken for "Function".
    GtkWidget *in_frame(const char *title) const
    {
        GtkWidget *frame = gtk_widget_get_ancestor(find_label(window, title), GTK_TYPE_FRAME);
        return find_widget(frame, [](GtkWidget *one) { return CLV_IS_INDEX_TEXT(one); });
    }
    void name(const char *text) const
    {
        gtk_entry_set_text(GTK_ENTRY(find(clv_function_name_get_type())), text);
    }
    void body(const char *text) const { clv_index_text_set_text(in_frame("Function"), text); }
    bool can_save() const { return gtk_widget_is_sensitive(find_button(window, "Save")); }
    bool shows(const char *error) const { return find_label(window, error); }
    // id is a row of the combo box, counted from 0.
    void choose(const char *caption, int id) const
    {
        GtkWidget *row = gtk_widget_get_parent(find_label(window, caption));
        gtk_combo_box_set_active(
            GTK_COMBO_BOX(find_widget(row, [](GtkWidget *one) { return GTK_IS_COMBO_BOX(one); })), id);
    }
    void save() const { press(window, GDK_KEY_s, GDK_CONTROL_MASK); }
    void close() const { clv_dialog_quit(window, 1); }

    GtkWidget *window;
};

class function_editor : public testing::Test
{
protected:
    function_editor()
    {
        clv_function_edit_set_index_list(dialog, builtin());
        clv_function_edit_set_wise(dialog, FUNCTION_NEW_WISE);
    }
    ~function_editor() override { gtk_widget_destroy(dialog); }

    // Members are built in this order: the settings, the property, the dialog, and then shown,
    // which needs the dialog. As a member the property is set before clv_function_edit_new runs;
    // the value kept here is not read.
    const settings own;
    const int both_types = kvn_env_cfg_set_int("KvnProperties.NameFunctionEditTest", 1);
    GtkWidget *dialog = clv_function_edit_new();
    const editor shown{dialog};
};

// The panel in its window, with the functions of a job.
struct function_panel : testing::Test {
    // The panel is made in here and not with the members, so that the property is set before
    // clv_function_new runs. The window holds the panel, so destroying the window is enough.
    function_panel()
    {
        kvn_env_cfg_set_int("KvnProperties.FunctionImportExport", 1);
        panel = clv_function_new();
        clv_function_set_index_list(panel, variables);
        gtk_container_add(GTK_CONTAINER(window), panel);
        gtk_widget_show_all(window);
    }
    ~function_panel() override { gtk_widget_destroy(window); }

    GtkTreeView *table() const
    {
        return GTK_TREE_VIEW(find_widget(panel, [](GtkWidget *one) { return GTK_IS_TREE_VIEW(one); }));
    }
    std::vector<std::string> names() const { return table_column(table(), 0); }
    void select(int row) const
    {
        GtkTreePath *path = gtk_tree_path_new_from_indices(row, -1);
        gtk_tree_view_set_cursor(table(), path, nullptr, FALSE);
        gtk_tree_path_free(path);
    }
    bool can(const char *button) const { return gtk_widget_is_sensitive(find_button(panel, button)); }
    void click(const char *button) const { gtk_button_clicked(GTK_BUTTON(find_button(panel, button))); }
    // The dialog comes up and is dealt with while click() runs, so the user has to be there
    // beforehand, and act has to close the editor.
    void edit(const char *button, const std::function<void(const editor &)> &act) const
    {
        const user acts([&act](GtkWidget *dialog) { act(editor(dialog)); });
        click(button);
    }
    // Takes a label that has text and skips empty ones. The text is copied before the message is
    // destroyed, because it belongs to the label. The result is empty if no message comes.
    std::string told(const std::function<void()> &act) const // the message that it brings
    {
        std::string text;
        const user reads([&text](GtkWidget *message) {
            text = gtk_label_get_text(GTK_LABEL(find_widget(message, [](GtkWidget *one) {
                return GTK_IS_LABEL(one) && *gtk_label_get_text(GTK_LABEL(one));
            })));
            gtk_widget_destroy(message);
        });
        act();
        return text;
    }
    std::string told(const char *button) const
    {
        return told([&] { click(button); });
    }
    // Asks the list that is shared with the panel, not the table: a function that is in there can
    // be used by other fields.
    bool knows(const char *name) const { return index_list_search_entry_by_id(*variables, name, ~0u); }

    const settings own;
    std::shared_ptr<clv_index_list> variables = builtin();
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *panel = nullptr;
};

} // namespace

TEST(clv_function_name, knows_which_names_are_free)
{
    GtkWidget *entry = clv_function_name_new();
    g_object_ref_sink(entry);
    const auto list = builtin();
    clv_index_entry numbering = function_new("by_sheet");
    numbering.wise = INDEX_COMBO_NUMBERING_ORDER;
    list->push_back(numbering);
    clv_function_name_set_index_list(entry, list);
    clv_function_name_set_counter_list(entry, {"Box", "if"});
    clv_function_name_set_own_name(entry, "mine");
    // Case matters for counters but not for variables: "box" is free beside the counter "Box",
    // while "JOB_Name" is taken. "if" is a counter too, but is reported as a reserved word.
    // "by_sheet" is taken although it serves only as a numbering order.
    const struct {
        const char *name;
        function_name_error error;
    } cases[] = {
        {"folio", FUNCTION_NAME_OK},         {"a.b-c", FUNCTION_NAME_ILLEGAL},
        {"it's", FUNCTION_NAME_ILLEGAL},     {"a^b", FUNCTION_NAME_ILLEGAL},
        {"JOB_Name", FUNCTION_NAME_DEFINED}, {"by_sheet", FUNCTION_NAME_DEFINED},
        {"if", FUNCTION_NAME_RESERVED},      {"Box", FUNCTION_NAME_COUNTER},
        {"box", FUNCTION_NAME_OK},           {"", FUNCTION_NAME_OK},
    };
    for (const auto &c : cases) {
        gtk_entry_set_text(GTK_ENTRY(entry), c.name);
        EXPECT_EQ(clv_function_name_get_error(entry), c.error) << c.name;
    }
    // A function may keep its own name, also in other case: BY_SHEET frees by_sheet, which was
    // taken above.
    clv_function_name_set_own_name(entry, "BY_SHEET");
    gtk_entry_set_text(GTK_ENTRY(entry), "by_sheet");
    EXPECT_EQ(clv_function_name_get_error(entry), FUNCTION_NAME_OK);
    g_object_unref(entry);
}

TEST_F(function_editor, tells_what_is_wrong_while_it_is_typed)
{
    // Lines count from 1 and columns from 0. In "%d(page_number" the three characters of "%d(" and
    // the eleven of the name make 14, so 1:14 is the end, where the bracket is missing. If both
    // name and body are wrong, as with "if" and page_nu, the error of the body is shown.
    const struct {
        const char *name, *body, *error;
    } cases[] = {
        {"", "%04d(page_number)", ""},
        {"folio", "", ""},
        {"if", "x", "ERROR: Reserved word"},
        {"a b", "x", "ERROR: Illegal character -> <-"},
        {"Job_Name", "x", "ERROR: Variable already defined"},
        {"side", "x", "ERROR: Variable already defined"}, // of every script
        {"if", "%d(page_nu)", "ERROR: at pos 1:0 unknown variable"},
        {"folio", "%d(page_number", "ERROR: at pos 1:14 missing ')'"},
    };
    for (const auto &c : cases) {
        shown.name(c.name);
        shown.body(c.body);
        EXPECT_FALSE(shown.can_save()) << c.name << " " << c.body;
        EXPECT_TRUE(shown.shows(c.error)) << c.error;
    }
    shown.body("%d(page_number)");
    EXPECT_TRUE(shown.can_save());
    EXPECT_FALSE(shown.shows(cases[7].error));

    shown.choose("Function typ", 1);
    shown.body("return(\"%d(\");"); // statements are not read as an index string
    EXPECT_TRUE(shown.can_save());
    clv_index_text_set_text(shown.in_frame("Init section"), "int folios;");
    const clv_index_entry script = clv_function_edit_get_entry(dialog);
    EXPECT_EQ(script.call_typ, INDEX_CALL_NONE);
    EXPECT_EQ(script.init, "int folios;");
}

TEST_F(function_editor, puts_a_function_into_the_choosers_of_its_use)
{
    enum { TEXT, SCRIPT };
    // The rows of "Function for" depend on the type. Text has no 0x100000, the first use of
    // scripts, so 0x20000 is row 2 for a script but row 1 for text, and the type has to be chosen
    // before the row. Row 0 is the general use, for which the prompt is hidden.
    const struct {
        int type, row; // of those offered
        unsigned wise;
    } cases[] = {
        {SCRIPT, 1, 0x100000},  {SCRIPT, 2, 0x20000},   {SCRIPT, 3, 0x1000000},
        {SCRIPT, 4, 0x4000000}, {SCRIPT, 5, 0x8000000}, {SCRIPT, 0, 0x406dffff},
        {TEXT, 1, 0x20000},     {TEXT, 2, 0x1000000},   {TEXT, 0, 0x406dffff},
    };
    GtkWidget *prompt = gtk_widget_get_ancestor(find_label(dialog, "Function prompt"), GTK_TYPE_FRAME);
    for (const auto &c : cases) {
        shown.choose("Function typ", c.type);
        shown.choose("Function for", c.row);
        EXPECT_EQ(clv_function_edit_get_entry(dialog).wise, c.wise) << c.type << " " << c.row;
        EXPECT_EQ(gtk_widget_get_visible(prompt), c.row != 0);
    }
    shown.choose("Function typ", SCRIPT);
    shown.choose("Function for", 1);
    // The choice must fall back to the general use. Keeping row 1 would turn the function into one
    // for 0x20000.
    shown.choose("Function typ", TEXT); // which has no numbering order
    EXPECT_EQ(clv_function_edit_get_entry(dialog).wise, 0x406dffffu);

    // The choices above count as changes, so the mark is cleared first. Two different uses follow,
    // so that the second call has something to alter as well.
    clv_dialog_set_changed(dialog, false);
    clv_function_edit_set_wise(dialog, INDEX_COMBO_PDF_META_DATA_SET);
    clv_function_edit_set_wise(dialog, FUNCTION_NEW_WISE);
    EXPECT_FALSE(clv_dialog_get_changed(dialog)) << "the user did nothing";
    GtkWidget *names = find_widget(gtk_widget_get_parent(find_label(dialog, "Use for File names")),
                                   [](GtkWidget *one) { return GTK_IS_CHECK_BUTTON(one); });
    // The box adds the bits 0x480a and takes them away again when it is cleared.
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(names), TRUE);
    EXPECT_EQ(clv_function_edit_get_entry(dialog).wise, FUNCTION_NEW_WISE | 0x480a);
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(names), FALSE);
    EXPECT_EQ(clv_function_edit_get_entry(dialog).wise, FUNCTION_NEW_WISE);
}

TEST_F(function_panel, writes_functions_into_the_job)
{
    GtkWidget *job = clv_dialog_new();
    clv_function_set_dialog(panel, job);
    EXPECT_FALSE(clv_function_read_file(panel, own.folder.path(), false));
    // Follows one function through several saves in the same editor. Case is ignored, so Folio()
    // is a call of itself. A name that begins with a digit gets an underscore in front, and a save
    // under a new name replaces the old entry: one row is left, and folio is gone from the list.
    edit("New", [this](const editor &shown) {
        shown.name("folio");
        shown.body("%04d(page_number)");
        shown.save();
        EXPECT_TRUE(knows("folio")) << "other fields can use it";
        shown.body("%05d(page_number)"); // its own name is no other's
        shown.save();
        shown.body("%s(Folio())");
        EXPECT_FALSE(shown.can_save()) << "it would never end";
        shown.body("%05d(page_number)");
        shown.name("1st_folio");
        shown.save();
        shown.close();
    });
    EXPECT_THAT(names(), ElementsAre("_1st_folio"));
    EXPECT_FALSE(knows("folio"));
    EXPECT_TRUE(clv_function_is_changed(panel));
    EXPECT_TRUE(clv_dialog_get_changed(job));
    edit("New", [](const editor &shown) {
        shown.name("_1ST_FOLIO");
        shown.body("x");
        EXPECT_TRUE(shown.shows("ERROR: Variable already defined"));
        shown.close();
    });
    EXPECT_THAT(names(), ElementsAre("_1st_folio")) << "nothing was saved";
    function_file_write({function_new("more")}, own.folder / "more");
    // With true the path is that of a file, and its functions join those in the panel.
    EXPECT_TRUE(clv_function_read_file(panel, own.folder / "more", true));
    EXPECT_THAT(names(), ElementsAre("_1st_folio", "more"));
    EXPECT_TRUE(clv_function_is_changed(panel)) << "the first one is in no file yet";

    ASSERT_TRUE(clv_function_write_file(panel, own.folder.path()));
    EXPECT_FALSE(clv_function_is_changed(panel));
    clv_function_clr(panel);
    EXPECT_THAT(names(), ElementsAre());
    ASSERT_TRUE(clv_function_read_file(panel, own.folder.path(), false));
    EXPECT_THAT(names(), ElementsAre("_1st_folio", "more"));
    // The panel outlives job, so it has to let go of it before job is destroyed.
    clv_function_set_dialog(panel, nullptr);
    gtk_widget_destroy(job);
}

TEST_F(function_panel, protects_what_the_job_uses_and_templates_lock)
{
    clv_index_entry locked = function_new("locked"), used = function_new("used"), free = function_new("free");
    locked.locked = 1;
    for (clv_index_entry *function : {&locked, &used, &free})
        function->body = "x";
    ASSERT_EQ(function_file_write({locked, used, free}, own.folder / "functions"), 0);
    // Tells how often the job uses a function. One use keeps "used" from being removed, but not
    // from being edited.
    own.folder.file("used-var", "version=1\nUsedVariables { used { int used 1 } }\n");
    ASSERT_TRUE(clv_function_read_file(panel, own.folder.path(), false));
    ASSERT_THAT(names(), ElementsAre("free", "locked", "used"));
    EXPECT_FALSE(can("Edit"));
    // In the order of the table, which is sorted by name: free, locked, used. The file has them in
    // another order.
    const struct {
        bool edit, remove;
    } rights[] = {{true, true}, {false, false}, {true, false}};
    for (int row = 0; row < 3; ++row) {
        select(row);
        EXPECT_EQ(can("Edit"), rights[row].edit) << row;
        EXPECT_EQ(can("Remove"), rights[row].remove) << row;
    }
    edit("Edit", [](const editor &shown) {
        EXPECT_FALSE(gtk_editable_get_editable(GTK_EDITABLE(shown.find(clv_function_name_get_type()))));
        shown.body("%s(job_name)");
        shown.save();
        shown.close();
    });
    // The edited entry must take over the count, or Remove would be enabled for a function in use.
    EXPECT_EQ(table_row(table(), 2).back(), "1") << "it is still in use";
    EXPECT_FALSE(can("Remove"));
    select(0);
    click("Remove");
    EXPECT_THAT(names(), ElementsAre("locked", "used"));
    EXPECT_FALSE(knows("free"));

    // A list of uses that is cut short brings a message, but the functions are still read, so the
    // call returns true.
    own.folder.file("used-var", "version=1\nUsedVariables { used { int");
    EXPECT_EQ(told([this] { EXPECT_TRUE(clv_function_read_file(panel, own.folder.path(), false)); }),
              "ERROR: open used var list file");
}

TEST_F(function_panel, carries_functions_to_other_jobs)
{
    KVN_ENV.path_custom_functions = own.folder.path();
    // The file of an export is named after the function, so "../folio" would land outside the
    // folder and is refused. It sorts first: row 0 is "../folio" and row 1 is "folio".
    clv_index_entry folio = function_new("folio"), outside = function_new("../folio");
    folio.body = outside.body = "%04d(page_number)";
    function_file_write({folio, outside}, own.folder / "functions");
    clv_function_read_file(panel, own.folder.path(), false);
    select(0);
    EXPECT_EQ(told("Export"), "ERROR: Export function");
    select(1);
    EXPECT_EQ(told("Export"), "Export succesfull");

    clv_function_clr(panel);
    // Two windows come one after the other. The user for the second is made only when the chooser
    // is there, so that it does not take the chooser for the editor. It is held outside the
    // callback to live on until click() is done.
    const auto import_folio = [this](const std::function<void(const editor &)> &act) {
        std::unique_ptr<user> edits;
        const user chooses([&](GtkWidget *chooser) {
            edits = std::make_unique<user>([&act](GtkWidget *dialog) { act(editor(dialog)); });
            choose_file(chooser, own.folder / "folio.kvn-function");
        });
        click("Import");
    };
    import_folio([](const editor &shown) {
        EXPECT_TRUE(shown.can_save());
        shown.save();
        shown.close();
    });
    EXPECT_THAT(names(), ElementsAre("folio"));
    import_folio([](const editor &shown) {
        EXPECT_TRUE(shown.shows("ERROR: Variable already defined"));
        EXPECT_FALSE(shown.can_save());
        shown.close();
    });
    EXPECT_THAT(names(), ElementsAre("folio"));

    own.folder.file("folio.kvn-function", "version=1\n");
    bool told = false;
    // A message comes here in place of the editor. The flag is checked after the import, so the
    // test also fails if no window comes at all.
    import_folio([&told](const editor &message) {
        told = message.shows("ERROR: open functions file");
        gtk_widget_destroy(message.window);
    });
    EXPECT_TRUE(told) << "there was none in it";
}

TEST_F(function_panel, never_writes_over_functions_that_it_could_not_read)
{
    const std::string damaged = "version=1\nFunctionList { folio { string body \"x";
    own.folder.file("functions", damaged);
    const std::string other = own.folder.file("other", damaged), message = "ERROR: open functions file";
    const std::string directory = own.folder.path();
    EXPECT_EQ(told([&] { EXPECT_FALSE(clv_function_read_file(panel, directory, false)); }), message);
    EXPECT_EQ(told([&] { EXPECT_FALSE(clv_function_read_file(panel, other, true)); }), message);
    // After the failed read the panel lacks what the file holds. Writing would replace text that
    // might still be mended by hand, so it must fail and leave the file as it is.
    EXPECT_EQ(told([&] { EXPECT_FALSE(clv_function_write_file(panel, directory)); }), message);
    EXPECT_EQ(read_text(own.folder / "functions"), damaged);
}
