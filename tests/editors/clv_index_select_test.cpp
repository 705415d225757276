#include "dialog/user.h"
#include "editors/clv_index_build.h"
#include "editors/clv_index_entry.h"
#include "editors/clv_index_list_panel.h"
#include "editors/clv_index_select.h"

#include <gmock/gmock.h>

namespace
{

std::shared_ptr<const clv_index_list> builtin()
{
    const auto list = std::make_shared<clv_index_list>();
    clv_index_get_builtin_list(*list);
    return list;
}

// What the user sees of the editor.
struct editor {
    explicit editor(GtkWidget *window_) : window(window_) {}
    GtkWidget *find(GType type) const
    {
        return find_widget(window, [type](GtkWidget *one) { return G_TYPE_CHECK_INSTANCE_TYPE(one, type); });
    }
    GtkEntry *entry() const { return GTK_ENTRY(find(clv_index_entry_get_type())); }
    std::string text() const { return gtk_entry_get_text(entry()); }
    void click(const char *label) const { gtk_button_clicked(GTK_BUTTON(find_button(window, label))); }
    bool can(const char *label) const { return gtk_widget_is_sensitive(find_button(window, label)); }
    GtkTreeView *pieces() const
    {
        return GTK_TREE_VIEW(clv_index_build_get_view(find(clv_index_build_get_type())));
    }
    GtkTreeView *variables() const
    {
        return GTK_TREE_VIEW(clv_index_list_get_view(find(clv_index_list_get_type())));
    }
    int rows() const { return gtk_tree_model_iter_n_children(gtk_tree_view_get_model(pieces()), nullptr); }
    void select(GtkTreeView *table, int row) const
    {
        GtkTreePath *path = gtk_tree_path_new_from_indices(row, -1);
        gtk_tree_view_set_cursor(table, path, nullptr, FALSE);
        gtk_tree_path_free(path);
    }
    void type(const char *text, int place) const
    {
        gtk_editable_insert_text(GTK_EDITABLE(entry()), text, -1, &place);
        gtk_editable_set_position(GTK_EDITABLE(entry()), place);
    }

    GtkWidget *window;
};

class clv_index_select_dialog : public testing::Test
{
protected:
    clv_index_select_dialog() { clv_index_select_set_wise(dialog, INDEX_FOR_ALL); }
    ~clv_index_select_dialog() override { gtk_widget_destroy(dialog); }

    GtkWidget *dialog = clv_index_select_new();
    const editor shown{dialog};
};

} // namespace

TEST_F(clv_index_select_dialog, puts_together_what_it_took_apart)
{
    struct {
        const char *text;
        unsigned flags = 0;
        const char *again = nullptr; // null: the same
    } cases[] = {
        {"%s(job_name)-%04d(page_number)"},
        {" 100%% \\ %% of / "},
        {"%%s(job_name)"},
        {"%:xml:5s(user_text)%06x(image_pos)%R(page_number)%s(md5sum())"},
        {"/scans\\%s(job_name)", INDEX_SPLIT_PATH, "/scans/%s(job_name)"},
    };
    for (const auto &c : cases) {
        clv_index_select_set_flags(dialog, c.flags);
        clv_index_select_set_index_string(dialog, builtin(), c.text);
        EXPECT_EQ(shown.text(), c.text) << "only looked at";
        clv_index_entry more;
        more.var = "%more";
        GtkWidget *pieces = shown.find(clv_index_build_get_type());
        clv_index_build_set_index_entry(pieces, more, INDEX_BUILD_APPEND);
        const std::string again = c.again ? c.again : c.text;
        EXPECT_EQ(clv_index_select_get_index_string(dialog), again + "%%more");
        shown.select(shown.pieces(), shown.rows() - 1);
        shown.click("Remove");
        EXPECT_EQ(clv_index_select_get_index_string(dialog), again);
    }
}

TEST_F(clv_index_select_dialog, leaves_alone_what_is_being_typed)
{
    clv_index_select_set_index_string(dialog, builtin(), "a-%s(job_name)");
    EXPECT_FALSE(clv_dialog_get_changed(dialog));
    EXPECT_TRUE(shown.can("Select"));

    shown.type("%d(ima", 2);
    EXPECT_EQ(shown.text(), "a-%d(ima%s(job_name)");
    EXPECT_EQ(gtk_editable_get_position(GTK_EDITABLE(shown.entry())), 8);
    EXPECT_FALSE(shown.can("Select"));
    EXPECT_FALSE(shown.can("Append")) << "it would write the pieces over the text";
    shown.select(shown.variables(), 0);
    g_signal_emit_by_name(shown.find(clv_index_list_get_type()), "index-list-select");
    EXPECT_EQ(shown.text(), "a-%d(ima%s(job_name)");

    shown.type("ges)", 8);
    EXPECT_TRUE(shown.can("Select"));
    EXPECT_TRUE(shown.can("Append"));
    EXPECT_EQ(shown.rows(), 3);
    EXPECT_TRUE(clv_dialog_get_changed(dialog));
}

TEST_F(clv_index_select_dialog, adds_the_characters_that_were_typed)
{
    clv_index_select_set_policy(dialog, INDEX_LIST_CHARS);
    clv_index_select_set_index_string(dialog, builtin(), "%s(job_name)");
    GtkWidget *panel = shown.find(clv_index_list_get_type());
    GtkWidget *frame = gtk_widget_get_parent(gtk_widget_get_parent(find_label(panel, "Chars")));
    GtkWidget *chars = find_widget(frame, [](GtkWidget *one) { return GTK_IS_ENTRY(one); });
    for (const char *added : {" 5% \\ ", "/"}) {
        gtk_entry_set_text(GTK_ENTRY(chars), added);
        shown.click("Append");
    }
    EXPECT_EQ(clv_index_select_get_index_string(dialog), "%s(job_name) 5%% \\ /");

    clv_index_select_set_flags(dialog, INDEX_SPLIT_PATH);
    gtk_entry_set_text(GTK_ENTRY(chars), "?");
    shown.click("Append");
    EXPECT_FALSE(shown.can("Select"));
    shown.select(shown.pieces(), shown.rows() - 1);
    shown.click("Remove"); // what was added by mistake
    EXPECT_TRUE(shown.can("Select"));
}

TEST_F(clv_index_select_dialog, selects_the_piece_that_is_wrong)
{
    const auto list = std::make_shared<clv_index_list>();
    clv_index_entry job_name;
    job_name.var = "job_name";
    job_name.data_typ = INDEX_STRING;
    job_name.wise = INDEX_FOR_ALL;
    clv_index_list_append(*list, job_name);
    clv_index_select_set_index_string(dialog, list, "50%%-%s(job_nam)");
    EXPECT_FALSE(shown.can("Select"));
    EXPECT_TRUE(find_label(dialog, "ERROR: at pos 1:5 unknown variable"));
    shown.click("Replace");
    EXPECT_EQ(shown.text(), "50%%-%s(job_nam)") << "nothing is chosen yet";
    shown.select(shown.variables(), 0);
    shown.click("Replace");
    EXPECT_EQ(shown.text(), "50%%-%s(job_name)");
    EXPECT_TRUE(shown.can("Select"));
    EXPECT_FALSE(find_label(dialog, "ERROR: at pos 1:5 unknown variable"));
}

TEST(clv_index_select_edit, changes_the_field_when_the_string_is_taken)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *entry = clv_index_entry_new();
    gtk_container_add(GTK_CONTAINER(window), entry);
    gtk_widget_show_all(window);
    clv_index_entry_set_text(entry, "%s(job_name)");
    const auto edit = [&](unsigned wise, const char *title, std::function<void(const editor &)> act) {
        const user acts([&](GtkWidget *dialog) {
            EXPECT_STREQ(gtk_window_get_title(GTK_WINDOW(dialog)), title);
            EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(dialog)), GTK_WIDGET(editor(dialog).entry()));
            act(editor(dialog));
        });
        clv_index_select_edit(entry, builtin(), INDEX_LIST_CHARS, wise);
        return clv_index_entry_get_text(entry);
    };
    EXPECT_EQ(edit(INDEX_FOR_IMAGE_NAME, "Index String Editor: Image file name",
                   [](const editor &shown) {
                       shown.type("-%d(page_number)", -1);
                       press(shown.window, GDK_KEY_Return);
                   }),
              "%s(job_name)-%d(page_number)");
    EXPECT_EQ(edit(INDEX_FOR_TEXT_ENTRY | 1u << 28, "Index String Editor",
                   [](const editor &shown) { press(shown.window, GDK_KEY_Escape); }),
              "%s(job_name)-%d(page_number)");
    gtk_widget_destroy(window);
}
