/*
 * Edits a path as text in an entry, with a button that opens a dialog and writes the choice back
 * into that entry. The entry's text is the whole value: the set functions and the dialog all read
 * and write it, and no copy is kept. The policy bits are looked at on each click, so they may be
 * set after the editor is made.
 */
#include "dialog/entry_text.h"
#include "dialog/file_sel.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "settings/set_editor_class.h"

namespace
{

struct clv_set_browser {
    explicit clv_set_browser(GtkWidget *self);
    void browse() const;

    GtkWidget *entry = gtk_entry_new();
    int policy = 0;
};

clv_set_browser::clv_set_browser(GtkWidget *self)
{
    set_editor_add_entry(self, entry, lang_get_string("common", "_Browser"), [this] { browse(); });
}

void clv_set_browser::browse() const
{
    const std::string now = entry_text(entry);
    std::string chosen;
    if (policy & SET_BROWSER_FILE) {
        // An empty entry gives empty parts; otherwise the dialog starts from the directory and
        // file name of the present path.
        const path_parts parts = now.empty() ? path_parts{} : clv_split_path_file(now);
        chosen = file_sel_read(entry, nullptr, parts.directory.c_str(), parts.file.c_str());
    } else {
        chosen = dir_sel(entry, nullptr, now.c_str());
    }
    // An empty answer means that nothing was chosen, and the old path stays.
    if (!chosen.empty())
        entry_set_text(entry, chosen);
}

void set_text(GtkWidget *self, const char *text)
{
    entry_set_text(members<clv_set_browser>(self).entry, text ? text : "");
}

std::string get_text(GtkWidget *self) { return entry_text(members<clv_set_browser>(self).entry); }

constexpr set_functions FUNCTIONS = {.set_text = set_text, .get_text = get_text};

} // namespace

GtkWidget *clv_set_browser_new()
{
    static const GType type = set_editor_class<clv_set_browser>("ClvSetBrowser", GTK_TYPE_HBOX, FUNCTIONS);
    return widget_new(type);
}

void clv_set_browser_set_policy(GtkWidget *editor, int bits)
{
    members<clv_set_browser>(editor).policy |= bits;
}
