#include "editors/clv_index_entry.h"

#include <gmock/gmock.h>

namespace
{

class clv_index_entry_widget : public testing::Test
{
protected:
    clv_index_entry_widget() { g_object_ref_sink(entry); }
    ~clv_index_entry_widget() override
    {
        gtk_widget_destroy(entry);
        g_object_unref(entry);
    }
    bool marked() const
    {
        return gtk_entry_get_icon_stock(GTK_ENTRY(entry), GTK_ENTRY_ICON_SECONDARY) != nullptr;
    }

    GtkWidget *entry = clv_index_entry_new();
};

std::shared_ptr<const clv_index_list> builtin()
{
    const auto list = std::make_shared<clv_index_list>();
    clv_index_get_builtin_list(*list);
    return list;
}

} // namespace

TEST_F(clv_index_entry_widget, gives_the_text_that_its_field_means)
{
    struct {
        int policy;
        const char *typed, *text;
    } cases[] = {
        {0, " \ta\\b ", "a\\b"},
        {0, "  ", ""},
        {0, nullptr, ""},
        {INDEX_ENTRY_PATH, "scans\\%s(job_name) ", "scans/%s(job_name)"},
        {INDEX_ENTRY_KEEP_BLANKS, " - ", " - "},
        {INDEX_ENTRY_PATH | INDEX_ENTRY_KEEP_BLANKS, " \\ ", " / "},
    };
    for (auto &c : cases) {
        clv_index_entry_clr_policy(entry, ~0);
        clv_index_entry_set_policy(entry, c.policy);
        clv_index_entry_set_text(entry, c.typed);
        EXPECT_EQ(clv_index_entry_get_text(entry), c.text) << (c.typed ? c.typed : "null");
    }
}

TEST_F(clv_index_entry_widget, tells_the_owner_what_is_wrong_in_its_field)
{
    const auto variables = builtin();
    const auto error = [&](const char *text, const clv_index_list *list) {
        clv_index_entry_set_text(entry, text);
        return clv_index_entry_changed(entry, list, INDEX_FOR_IMAGE_PATH, "Image path", INDEX_SPLIT_PATH);
    };
    EXPECT_EQ(error("/scans/%s(no_such)", variables.get()), "Image path:ERROR: at pos 1:7 unknown variable");
    EXPECT_EQ(error("/scans/%s(no_such)", nullptr), "");
    EXPECT_EQ(error("/scans/%s(job_name", nullptr), "Image path:ERROR: at pos 1:18 unknown variable");
    EXPECT_EQ(error("/scans/*", variables.get()), "Image path:ERROR: at pos 1:7 not in a path: *");
    EXPECT_EQ(error("", variables.get()), "");
}

TEST_F(clv_index_entry_widget, marks_an_error_while_it_is_typed)
{
    clv_index_entry_set_index_list(entry, builtin());
    clv_index_entry_set_text(entry, "%s(job_nam");
    EXPECT_FALSE(marked()) << "nobody asked for it";
    clv_index_entry_set_policy(entry, INDEX_ENTRY_CHECK);
    EXPECT_TRUE(marked());
    gint end = 10;
    gtk_editable_insert_text(GTK_EDITABLE(entry), "e)", 2, &end);
    EXPECT_FALSE(marked());
}
