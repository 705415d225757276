/*
 * Shows the rights as a table with a check box column for each group and saves what was ticked.
 * clv_modes_set_files reads the file into rights, and the table shows that copy. A click runs
 * through the column's handler into toggle, which changes the copy, refreshes the table and calls
 * notify; the file is untouched until clv_modes_write_modes. After saving, the list is read back
 * from the file.
 */
#include "user-windows/clv_modes.h"

#include "dialog/clv_ask.h"
#include "dialog/icon.h"
#include "dialog/record_table.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "users/modes.h"
#include "users/modes_list.h"

#include <algorithm>

namespace
{

struct clv_modes {
    explicit clv_modes(GtkWidget *self);
    record_column<mode_record> group_column(const char *title, uint32_t group);
    void toggle(const mode_record &right, uint32_t group);

    // group_column is called here while the members further down are not yet constructed. That
    // works because its handlers merely capture this and use those members later, on a click.
    record_table<mode_record> table{{{.title = lang_get_string("modes-list", "Function"),
                                      .width = 260,
                                      .text = &mode_record::label,
                                      .expands = true},
                                     group_column(lang_get_string("common", "Supervisior"), MODE_SUPERVISOR),
                                     group_column(lang_get_string("common", "Officer"), MODE_OFFICER),
                                     group_column(lang_get_string("common", "Operator"), MODE_OPERATOR)},
                                    &mode_record::name,
                                    &mode_record::label};
    GtkWidget *const help = gtk_label_new(nullptr);
    // Set by clv_modes_new right after the widget is made; toggle calls it without a test.
    std::function<void()> notify;
    std::string file;
    std::optional<std::vector<mode_record>> rights; // nothing: not read, and nothing is written
};

clv_modes &self_of(GtkWidget *modes) { return members<clv_modes>(modes); }

clv_modes::clv_modes(GtkWidget *self)
{
    GtkWidget *below = gtk_frame_new(nullptr), *row = gtk_hbox_new(FALSE, 0);
    gtk_misc_set_alignment(GTK_MISC(help), 0, 0);
    gtk_label_set_line_wrap(GTK_LABEL(help), TRUE);
    gtk_container_set_border_width(GTK_CONTAINER(row), 6);
    gtk_box_pack_start(GTK_BOX(row), help, TRUE, TRUE, 0);
    gtk_container_add(GTK_CONTAINER(below), row);
    gtk_box_set_spacing(GTK_BOX(self), 6);
    gtk_box_pack_start(GTK_BOX(self), table.scrolled, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(self), below, FALSE, FALSE, 0);
    gtk_widget_show_all(table.scrolled);
    gtk_widget_show_all(below);
    // The text below the table follows the selected row and is empty when there is none.
    on_signal(table.selection(), "changed", [this] {
        const mode_record *right = table.selected();
        gtk_label_set_text(GTK_LABEL(help), right ? clv_str_valid(right->help).c_str() : "");
    });
}

// The mask of a right holds one bit per group, and a column looks at its own bit alone. The
// supervisor's column gets no toggled handler, so a click there changes nothing.
record_column<mode_record> clv_modes::group_column(const char *title, uint32_t group)
{
    record_column<mode_record> column{.title = title, .width = 110};
    column.checked = [group](const mode_record &right) { return (right.mask & group) != 0; };
    if (group != MODE_SUPERVISOR) // who holds every right
        column.toggled = [this, group](const mode_record &right) { toggle(right, group); };
    return column;
}

void clv_modes::toggle(const mode_record &right, uint32_t group)
{
    // The rows come from rights, so there is a list and the name is found in it.
    const auto changed = std::ranges::find(*rights, right.name, &mode_record::name);
    // The first line flips the bit, the second marks it as touched. Two clicks bring the mask back
    // to what it was, for example 6 to 4 to 6 with a group bit of 2, while the mark stays set.
    changed->mask ^= group;
    changed->changed |= group;
    table.set(*rights);
    notify();
}

} // namespace

GtkWidget *clv_modes_new(std::function<void()> changed)
{
    static const GType type = widget_class<clv_modes>("ClvModes", GTK_TYPE_VBOX);
    GtkWidget *modes = widget_new(type);
    self_of(modes).notify = std::move(changed);
    return modes;
}

bool clv_modes_set_files(GtkWidget *modes, const char *shipped, const char *file)
{
    clv_modes &self = self_of(modes);
    // Runs before the file is read, so that added rights show at once.
    if (shipped)
        modes_list_update(shipped, file);
    self.file = file;
    self.rights = modes_list_read(file);
    self.table.set(self.rights.value_or(std::vector<mode_record>()));
    // A selection that is still there is kept; otherwise the first right is selected, so that its
    // help text shows.
    if (!self.table.selected() && self.rights && !self.rights->empty())
        self.table.select(self.rights->front().name);
    return self.rights.has_value();
}

bool clv_modes_write_modes(GtkWidget *modes)
{
    const clv_modes &self = self_of(modes);
    // A copy of the path, because clv_modes_set_files assigns to the field while it uses its
    // argument.
    const std::string file = self.file;
    // Without a list that was read, nothing is written and the user gets the same message as after
    // a failed write.
    if (self.rights && modes_list_write(file.c_str(), *self.rights) == 0) {
        clv_modes_set_files(modes, nullptr, file.c_str()); // shows what others have saved meanwhile
        return true;
    }
    clv_status_msg(modes, icon_get("dlg_error"),
                   clv_strdup_printf(lang_get_string_fmt("modes-list", "The rights cannot be saved:\n%s"),
                                     clv_str_valid(file).c_str())
                       .c_str());
    return false;
}
