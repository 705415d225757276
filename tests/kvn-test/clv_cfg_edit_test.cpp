#include "clv_cfg_edit.h"

#include "config/kvn_cfg_text.h"
#include "dialog/clv_dialog.h"
#include "dialog/user.h"
#include "finalize/finalize_job_request.h"
#include "temp_folder.h"
#include "clv_dialog_cfg_edit.h"

#include <gmock/gmock.h>

namespace
{

// Every type of item, the words that people write before them, and names and values that need quotes.
constexpr char ALL_TYPES[] = R"(/* do not edit */
version=1
content_version=7
int Count -5
rw persistent int Port 8080
editable wo local uint Most 4294967295
int64 Far -9007199254740993
uint64 Farther 18446744073709551615
double Exact 0.1234567890123
group  "Job {1}" {
  string "na-me"   "line 1\n"
                   "line 2 \"x\" \\ ä"
  string Empty  ""
  lang Title  lang_get( "jobs",  "common",  "Ready")
  group  "Nothing" {
  }  /*  "Nothing" */
  void Later
}  /*  "Job {1}" */
enable "Fast mode"
disable "Test mode"
)";

struct editor {
    editor() : edit(clv_cfg_edit_new()), window(clv_dialog_new())
    {
        gtk_container_add(GTK_CONTAINER(clv_dialog_get_user_area(window)), edit);
        gtk_widget_show(edit);
        gtk_widget_show(window);
    }
    ~editor() { gtk_widget_destroy(window); }

    GtkTreeView *view() const
    {
        return GTK_TREE_VIEW(find_widget(edit, [](GtkWidget *one) { return GTK_IS_TREE_VIEW(one); }));
    }
    void select(const char *path) const
    {
        GtkTreePath *at = gtk_tree_path_new_from_string(path);
        gtk_tree_view_expand_to_path(view(), at);
        gtk_tree_view_set_cursor(view(), at, nullptr, FALSE);
        gtk_tree_path_free(at);
    }
    // The widget beside that caption.
    GtkWidget *field(const char *caption) const
    {
        GtkWidget *label = find_widget(edit, [caption](GtkWidget *one) {
            return GTK_IS_LABEL(one) && gtk_widget_get_mapped(one) &&
                   !strcmp(gtk_label_get_text(GTK_LABEL(one)), caption);
        });
        return label ? gtk_label_get_mnemonic_widget(GTK_LABEL(label)) : nullptr;
    }
    void type(const char *caption, const char *text) const
    {
        ASSERT_TRUE(field(caption)) << caption;
        GtkEditable *entry = GTK_EDITABLE(field(caption));
        gtk_editable_delete_text(entry, 0, -1);
        for (int at = 0; text[at];) // a key at a time
            gtk_editable_insert_text(entry, text + at, 1, &at);
    }
    void choose(const char *caption, const char *row) const
    {
        GtkComboBox *combo = GTK_COMBO_BOX(field(caption));
        for (int i = 0; i < 20; ++i) {
            gtk_combo_box_set_active(combo, i);
            char *text = gtk_combo_box_text_get_active_text(GTK_COMBO_BOX_TEXT(combo));
            const bool found = text && !strcmp(text, row);
            g_free(text);
            if (found)
                return;
        }
        ADD_FAILURE() << row;
    }

    GtkWidget *edit, *window;
};

std::string replaced(std::string text, const std::string &old, const std::string &with)
{
    return text.replace(text.find(old), old.size(), with);
}

} // namespace

TEST(clv_cfg_edit, changes_what_was_changed_and_nothing_else)
{
    const temp_folder folder;
    const std::string file = folder.file("all.kvn-cfg", ALL_TYPES);
    const struct {
        const char *row, *field, *typed, *old_text, *new_text;
    } cases[] = {
        {"0", "Identifier", "Number", "int Count", "int Number"},
        {"1", "Value", "8081", "Port 8080", "Port 8081"},
        {"2", "Identifier", "Max", "Most", "Max"},
        {"3", "Value", "-9007199254740995", "-9007199254740993", "-9007199254740995"},
        {"4", "Value", "18446744073709551614", "551615", "551614"},
        {"4", "Value", "18446744073709551616", "551615", "551615"}, // too large: not taken
        {"5", "Value", "2.5", "0.1234567890123", "2.500000"},
        {"5", "Value", "much", "much", "much"},
        {"1", "Value", "99999999999", "8080", "8080"}, // too large, though its first digits are not
        {"6:2", "Text", "Done", "Ready", "Done"},
        {"7", "Type", "disable", "enable", "disable"},
    };
    for (const auto &row : cases) {
        SCOPED_TRACE(std::string(row.row) + " " + row.typed);
        const editor shown;
        ASSERT_TRUE(clv_cfg_edit_load(shown.edit, file.c_str()));
        EXPECT_FALSE(clv_dialog_get_changed(shown.window));
        for (const char *other : {"0", "1", "2", "3", "4", "5", "6", "6:0", "6:1", "6:2", "6:3", "7"})
            shown.select(other); // looking at an item leaves it as it is
        EXPECT_FALSE(clv_dialog_get_changed(shown.window));
        shown.select(row.row);
        if (GTK_IS_COMBO_BOX(shown.field(row.field)))
            shown.choose(row.field, row.typed);
        else
            shown.type(row.field, row.typed);
        EXPECT_EQ(clv_cfg_edit_is_valid(shown.edit), strcmp(row.old_text, row.new_text) != 0);
        ASSERT_EQ(clv_cfg_edit_save(shown.edit, (folder / "saved").c_str()), 0);
        std::string expected = ALL_TYPES;
        if (expected.find(row.old_text) != std::string::npos)
            expected = replaced(expected, row.old_text, row.new_text);
        EXPECT_EQ(read_text(folder / "saved"), expected);
    }
}

TEST(clv_cfg_edit, a_job_stays_whole)
{
    const temp_folder folder;
    const std::string file = folder / "book.finalize-job";
    finalize_job_request job;
    job.job_id = "17";
    job.job_name = "Book \"1\"\n\xE4";
    job.capture_path = "/archive/book 1";
    job.flags = -1;
    job.dst_paths = {"/out/a", "/out/b"};
    ASSERT_EQ(finalize_request_write(file, job), 0);
    const std::string before = read_text(file);

    const editor shown;
    ASSERT_TRUE(clv_cfg_edit_load(shown.edit, file.c_str()));
    for (const char *row : {"0:0", "0:1", "0:2"}) // a text without UTF-8 is among them
        shown.select(row);
    ASSERT_EQ(clv_cfg_edit_save(shown.edit, file.c_str()), 0);
    EXPECT_EQ(read_text(file), before);
}

TEST(clv_cfg_edit, a_value_follows_its_type_where_it_can)
{
    const temp_folder folder;
    const std::string file =
        folder.file("a", "string Width  \"300\"\nstring Name  \"Book\"\nstring Title  \"Book\"\n");
    const editor shown;
    ASSERT_TRUE(clv_cfg_edit_load(shown.edit, file.c_str()));
    for (const char *row : {"0", "1"}) {
        shown.select(row);
        gtk_combo_box_set_active(GTK_COMBO_BOX(shown.field("Type")), 2); // int
    }
    shown.select("2");
    for (const char *type : {"double", "string"}) // a key too many, and back
        shown.choose("Type", type);
    ASSERT_EQ(clv_cfg_edit_save(shown.edit, file.c_str()), 0);
    EXPECT_EQ(read_text(file),
              "/* do not edit */\nversion=1\nint Width 300\nint Name 0\nstring Title   \"Book\"\n");
}

TEST(clv_cfg_edit, arrow_keys_open_and_close_groups)
{
    const temp_folder folder;
    const editor shown;
    ASSERT_TRUE(clv_cfg_edit_load(shown.edit, folder.file("a", "group g { void b }\n").c_str()));
    const auto is_open = [&] {
        GtkTreePath *first = gtk_tree_path_new_first();
        const bool open = gtk_tree_view_row_expanded(shown.view(), first);
        gtk_tree_path_free(first);
        return open;
    };
    press(shown.window, GDK_KEY_Right);
    EXPECT_TRUE(is_open());
    shown.select("0:0");
    press(shown.window, GDK_KEY_Left);
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(shown.field("Identifier"))), "g");
    EXPECT_TRUE(is_open());
    press(shown.window, GDK_KEY_Left);
    EXPECT_FALSE(is_open());
}

TEST(clv_cfg_edit, inserts_and_moves_items_by_keys)
{
    const temp_folder folder;
    const std::string file = folder.file("a", "void a\ngroup g { void b }\nvoid c\n");
    const editor shown;
    const auto text = [&] {
        EXPECT_EQ(clv_cfg_edit_save(shown.edit, file.c_str()), 0);
        std::string names;
        kvn_cfg_foreach(kvn_cfg_read(file.c_str())->root, [&](kvn_cfg_item &item) {
            names += item.name() + (item.type == KVN_CFG_TYP_GROUP ? "{" : " ");
        });
        return names;
    };
    ASSERT_TRUE(clv_cfg_edit_load(shown.edit, file.c_str()));
    const struct {
        const char *row;
        guint key;
        const char *result;
    } cases[] = {
        {"0", GDK_KEY_Down, "g{b a c "},  {"1", GDK_KEY_Right, "g{b a c "}, // a is in the group now
        {"0:1", GDK_KEY_Up, "g{a b c "},  {"0:0", GDK_KEY_Left, "g{b a c "},
        {"2", GDK_KEY_Right, "g{b a c "}, // a is no group
        {"1", GDK_KEY_Up, "a g{b c "},
    };
    gtk_widget_grab_focus(GTK_WIDGET(shown.view()));
    for (const auto &row : cases) {
        shown.select(row.row);
        press(shown.window, row.key, GDK_MOD1_MASK);
        EXPECT_EQ(text(), row.result);
    }
    EXPECT_TRUE(clv_dialog_get_changed(shown.window));

    shown.select("1:0");
    clv_cfg_edit_insert(shown.edit);
    shown.type("Identifier", "first");
    EXPECT_EQ(text(), "a g{first b c ");
    shown.select("1");
    EXPECT_FALSE(gtk_widget_is_sensitive(shown.field("Type"))) << "its items would be lost";
}

TEST(clv_cfg_edit, leaves_files_alone_that_it_cannot_read)
{
    const temp_folder folder;
    const std::string damaged = folder.file("damaged", "group a { int b 1 } int x y\n");
    const editor shown;
    EXPECT_FALSE(clv_cfg_edit_load(shown.edit, damaged.c_str()));
    EXPECT_TRUE(clv_cfg_edit_is_empty(shown.edit));
    EXPECT_EQ(clv_cfg_edit_save(shown.edit, (folder / "none").c_str()), 0);
    EXPECT_FALSE(std::filesystem::exists(folder / "none")) << "an empty tree";
    clv_cfg_edit_insert(shown.edit);
    EXPECT_NE(clv_cfg_edit_save(shown.edit, damaged.c_str()), 0);
    EXPECT_EQ(read_text(damaged), "group a { int b 1 } int x y\n");
}

TEST(clv_dialog_cfg_edit, asks_for_a_name_once_and_tells_what_failed)
{
    const temp_folder folder;
    const std::string file = folder / "new.kvn-cfg";
    GtkWidget *dialog = clv_dialog_cfg_edit_new();
    gtk_window_set_modal(GTK_WINDOW(dialog), TRUE);
    const auto click = [](GtkWidget *window, const char *label) {
        gtk_button_clicked(GTK_BUTTON(find_button(window, label)));
    };
    user works([&](GtkWidget *window) {
        GtkWidget *edit = find_widget(window, [](GtkWidget *one) { return CLV_IS_CFG_EDIT(one); });
        clv_cfg_edit_insert(edit);
        {
            const user names([&](GtkWidget *chooser) { choose_file(chooser, file); });
            click(window, "Save");
        }
        EXPECT_THAT(read_text(file), testing::HasSubstr("void NewItem"));
        EXPECT_FALSE(clv_dialog_get_changed(window));

        clv_cfg_edit_insert(edit);
        click(window, "Save");
        EXPECT_THAT(read_text(file), testing::HasSubstr("void NewItem\nvoid NewItem"));

        clv_cfg_edit_insert(edit);
        folder.file("new.kvn-cfg", "int Pages 500\n"); // by a program that runs
        {
            const user keeps([](GtkWidget *question) { press(question, GDK_KEY_Return); });
            click(window, "Save");
        }
        EXPECT_EQ(read_text(file), "int Pages 500\n");
        {
            const user drops([&](GtkWidget *question) { click(question, "Yes"); });
            click(window, "Close");
        }
    });
    EXPECT_EQ(clv_dialog_run(dialog), 1);
    gtk_widget_destroy(dialog);
}
