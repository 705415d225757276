/*
 * Edits an index string in an entry of its own kind, with a button that opens a dialog for putting
 * the string together. The entry holds the text; the struct holds what checking and the dialog
 * need besides: the variables, the title, the split flags and two masks. The variables come in
 * through the set functions, the rest through the setters below. Both the error check and the
 * dialog read these fields when they run, so a later change counts from the next use.
 */
#include "editors/clv_index_entry.h"
#include "editors/clv_index_select.h"
#include "foundation/lang.h"
#include "settings/set_editor_class.h"

namespace
{

struct clv_set_index {
    explicit clv_set_index(GtkWidget *self);
    void edit() const;

    GtkWidget *entry = clv_index_entry_new();
    // Shared with whoever handed it over, and null until set_data has been called; the check then
    // gets a null pointer.
    std::shared_ptr<const clv_index_list> variables;
    std::string title = "Index";
    unsigned split_flags = 0, wise = 0, wise_rem = 0;
};

clv_set_index::clv_set_index(GtkWidget *self)
{
    set_editor_add_entry(self, entry, lang_get_string("job", "_Edit"), [this] { edit(); });
}

void clv_set_index::edit() const
{
    GtkWidget *dialog = clv_index_select_new();
    // The title starts as "Index"; a null or empty one set later makes the dialog fall back to the
    // general word, while the error check gets the empty title as it is.
    clv_index_select_set_title(dialog, title.empty() ? lang_get_string("common", "Edit") : title.c_str());
    clv_index_select_set_flags(dialog, split_flags);
    clv_index_select_set_wise(dialog, wise);
    clv_index_select_set_wise_rem(dialog, wise_rem);
    // The dialog gets the entry itself and not a copy of its text.
    clv_index_select_run(dialog, entry, variables);
}

std::string get_error(GtkWidget *self)
{
    const clv_set_index &editor = members<clv_set_index>(self);
    return clv_index_entry_changed(editor.entry, editor.variables.get(), editor.wise, editor.title.c_str(),
                                   editor.split_flags);
}

std::string get_text(GtkWidget *self) { return clv_index_entry_get_text(members<clv_set_index>(self).entry); }

void set_text(GtkWidget *self, const char *text)
{
    if (get_text(self) != (text ? text : "")) // a "\\" that means "/" may stay, and the cursor too
        clv_index_entry_set_text(members<clv_set_index>(self).entry, text);
}

void set_variables(GtkWidget *self, std::shared_ptr<const clv_index_list> variables)
{
    members<clv_set_index>(self).variables = std::move(variables);
}

constexpr set_functions FUNCTIONS = {
    .set_text = set_text, .get_text = get_text, .get_error = get_error, .set_data = set_variables};

} // namespace

GtkWidget *clv_set_index_new()
{
    static const GType type = set_editor_class<clv_set_index>("ClvSetIndex", GTK_TYPE_HBOX, FUNCTIONS);
    return widget_new(type);
}

void clv_set_index_set_title(GtkWidget *editor, const char *title)
{
    members<clv_set_index>(editor).title = title ? title : "";
}

void clv_set_index_set_policy(GtkWidget *editor, int bits)
{
    clv_set_index &self = members<clv_set_index>(editor);
    // Bits without the path check leave split_flags as an earlier call set them, while the entry's
    // bits are worked out anew and handed on in each call.
    if (bits & SET_INDEX_CHECK_PATH)
        self.split_flags = INDEX_SPLIT_PATH;
    const int entry_bits = (bits & SET_INDEX_CONVERT_PATH ? INDEX_ENTRY_PATH : 0) |
                           (bits & SET_INDEX_CHECK_SYNTAX ? INDEX_ENTRY_CHECK : 0) |
                           (bits & SET_INDEX_KEEP_BLANKS ? INDEX_ENTRY_KEEP_BLANKS : 0);
    clv_index_entry_set_policy(self.entry, entry_bits);
}

void clv_set_index_set_wise(GtkWidget *editor, unsigned mask) { members<clv_set_index>(editor).wise = mask; }

void clv_set_index_set_wise_rem(GtkWidget *editor, unsigned mask)
{
    members<clv_set_index>(editor).wise_rem = mask;
}
