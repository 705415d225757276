/*
 * Extends a text entry so that it normalises what is typed and marks errors in index strings with
 * a warning icon. The policy bits decide on both, and the variable list is what the text is
 * checked against. The check runs again after each change of text, policy or list, so the icon
 * matches the current state. Callers can also run a check of their own, with other settings, and
 * get a message that names the field.
 */
#include "editors/clv_index_entry.h"

#include "dialog/dialog_rows.h"
#include "dialog/entry_text.h"
#include "foundation/clv_str.h"

namespace
{

struct index_entry {
    explicit index_entry(GtkWidget *self_) : self(self_)
    {
        on_signal(self, "changed", [this] { mark_error(); });
    }
    std::string text() const;
    std::string error() const;
    void mark_error();

    GtkWidget *self;
    int policy = 0;
    // Shared with the caller, so the list stays alive while the entry checks against it. It is
    // null until one is set.
    std::shared_ptr<const clv_index_list> variables;
};

std::string first_error(const std::string &text, const clv_index_list *variables, unsigned wise,
                        unsigned flags)
{
    return index_select_first_error(clv_index_string_split(variables, text.c_str(), wise, flags));
}

std::string index_entry::text() const
{
    // The field itself keeps what was typed; only the result is changed. With INDEX_ENTRY_PATH and
    // blanks not kept, " a\b " is returned as "a/b".
    std::string text = entry_text(self);
    if (!(policy & INDEX_ENTRY_KEEP_BLANKS))
        text = clv_str_trim(text);
    if (policy & INDEX_ENTRY_PATH)
        clv_str_replace_char(text, '\\', '/');
    return text;
}

std::string index_entry::error() const
{
    return first_error(text(), variables.get(), INDEX_FOR_IMAGE_NAME, 0);
}

// Without INDEX_ENTRY_CHECK the message is empty, which also removes an icon left from before.
void index_entry::mark_error() { clv_index_entry_set_error(self, policy & INDEX_ENTRY_CHECK ? error() : ""); }

index_entry &self_of(GtkWidget *entry) { return members<index_entry>(entry); }

} // namespace

GType clv_index_entry_get_type()
{
    static const GType type = widget_class<index_entry>("ClvIndexEntry", GTK_TYPE_ENTRY);
    return type;
}

GtkWidget *clv_index_entry_new() { return widget_new(clv_index_entry_get_type()); }

void clv_index_entry_set_policy(GtkWidget *entry, int bits)
{
    // Adds bits to those already set; taking some away needs clv_index_entry_clr_policy().
    self_of(entry).policy |= bits;
    self_of(entry).mark_error();
}

void clv_index_entry_clr_policy(GtkWidget *entry, int bits)
{
    self_of(entry).policy &= ~bits;
    self_of(entry).mark_error();
}

void clv_index_entry_set_text(GtkWidget *entry, const char *text) { entry_set_text(entry, text ? text : ""); }

std::string clv_index_entry_get_text(GtkWidget *entry) { return self_of(entry).text(); }

void clv_index_entry_set_index_list(GtkWidget *entry, std::shared_ptr<const clv_index_list> variables)
{
    self_of(entry).variables = std::move(variables);
    self_of(entry).mark_error();
}

GtkWidget *clv_box_add_index_entry(GtkWidget *box, const char *caption, int policy)
{
    GtkWidget *entry = clv_index_entry_new();
    clv_index_entry_set_policy(entry, policy);
    return clv_box_add_widget(box, caption, entry);
}

GtkWidget *clv_dialog_add_index_entry(GtkWidget *dialog, GtkWidget *box, const char *caption, int policy)
{
    // Without a box the entry goes into the user area of the dialog.
    GtkWidget *entry = clv_box_add_index_entry(box ? box : clv_dialog_get_user_area(dialog), caption, policy);
    on_signal(entry, "changed", [dialog] { clv_dialog_set_changed(dialog, true); });
    return entry;
}

void clv_index_entry_set_error(GtkWidget *widget, const std::string &message)
{
    // Uses nothing but GtkEntry, so it works for plain entries too. On an index entry the next
    // change of text sets the icon anew.
    GtkEntry *entry = GTK_ENTRY(widget);
    gtk_entry_set_icon_from_stock(entry, GTK_ENTRY_ICON_SECONDARY,
                                  message.empty() ? nullptr : GTK_STOCK_DIALOG_WARNING);
    if (!message.empty())
        gtk_entry_set_icon_tooltip_text(entry, GTK_ENTRY_ICON_SECONDARY, message.c_str());
}

std::string clv_index_entry_changed(GtkWidget *entry, const clv_index_list *variables, unsigned wise,
                                    const char *label, unsigned flags)
{
    // Checks the text as the policy returns it, not the raw contents. For the label "Name" and the
    // error "x" the result is "Name:x"; without an error it is empty.
    const std::string error = first_error(clv_index_entry_get_text(entry), variables, wise, flags);
    return error.empty() ? "" : std::string(label) + ':' + error;
}
