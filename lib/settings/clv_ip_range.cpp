/*
 * Lets the user edit a list of IP address ranges with their ports, one row of two entries for
 * each. A new dialog has no rows: clv_ip_range_read_file fills it, and has to be called before the
 * dialog is run if the user is to find any. The buttons only add rows or quit, with 0 for Ok and 1
 * for Cancel, and write nothing. After Ok the caller fetches the rows with clv_ip_range_get or
 * stores them with clv_ip_range_save_file, while the dialog still exists.
 */
#include "settings/clv_ip_range.h"

#include "dialog/clv_ask.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "dialog/kvn_gtk.h"
#include "dialog/scrolled.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "platform/gui_call.h"

namespace
{

// With 17 rows, the Add button shows a message instead of adding an 18th.
constexpr size_t MOST_ROWS = 17;
constexpr int ADDRESS_WIDTH = 260, PORT_WIDTH = 120;

struct clv_ip_range {
    explicit clv_ip_range(GtkWidget *self);
    void add_row(const std::string &ip, const std::string &port);

    // The box holds both entries, so destroying it removes them as well.
    struct range_row {
        GtkWidget *box, *ip, *port;
    };
    GtkWidget *box = gtk_vbox_new(FALSE, 4);
    std::vector<range_row> rows;
};

// Returns the cell, so that add_row can create, pack and remember an entry in one expression.
GtkWidget *add_cell(GtkWidget *row, GtkWidget *cell, int width)
{
    gtk_widget_set_size_request(cell, width, -1);
    gtk_box_pack_start(GTK_BOX(row), cell, FALSE, FALSE, 0);
    return cell;
}

GtkWidget *title_new(const char *text)
{
    GtkWidget *label = gtk_label_new(text);
    gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
    return label;
}

GtkWidget *entry_new(const std::string &text, const std::string &tooltip)
{
    GtkWidget *entry = gtk_entry_new();
    // GTK takes only valid UTF-8, and the text may come from a file.
    gtk_entry_set_text(GTK_ENTRY(entry), clv_str_valid(text).c_str());
    gtk_widget_set_tooltip_text(entry, tooltip.c_str());
    PangoFontDescription *font = kvn_pango_font_description_from_string("Monospace 10");
    gtk_widget_modify_font(entry, font);
    // gtk_widget_modify_font keeps a copy, so the description is still ours to free.
    pango_font_description_free(font);
    return entry;
}

clv_ip_range::clv_ip_range(GtkWidget *self)
{
    gtk_widget_set_name(self, "ip_range");
    clv_dialog_set_title(self, lang_get_string("ip-range", "IP Address range"));
    GtkWidget *titles = gtk_hbox_new(FALSE, 6);
    add_cell(titles, title_new(lang_get_string("ip-range", "IP Address range")), ADDRESS_WIDTH);
    add_cell(titles, title_new(lang_get_string("ip-range", "Port")), PORT_WIDTH);
    gtk_box_pack_start(GTK_BOX(box), titles, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), scrolled_new(box, 400), TRUE, TRUE, 0);

    clv_dialog_set_default_button(clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Ok"),
                                                        nullptr, [self] { clv_dialog_quit(self, 0); }));
    clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Add"), nullptr, [this, self] {
        if (rows.size() == MOST_ROWS)
            return clv_status_msg(self, icon_get("dlg_info"), lang_get_string("ip-range", "To much entries"));
        add_row("", "80");
        // The entry may be destroyed before the idle call comes, for instance when a file is read
        // again. The pointer is captured by value because the vector may move its rows meanwhile.
        const auto go_there =
            unless_gone(rows.back().ip, [added = rows.back().ip] { gtk_widget_grab_focus(added); });
        // Idle priority is 200, after GTK's resizing at 110.
        gui_post(go_there, G_PRIORITY_DEFAULT_IDLE); // once it has its place: the rows scroll to it
    });
    clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Cancel"), nullptr,
                          [self] { clv_dialog_quit(self, 1); });
}

void clv_ip_range::add_row(const std::string &ip, const std::string &port)
{
    const std::string example = lang_get_string("ip-range", "Example: ");
    GtkWidget *row = gtk_hbox_new(FALSE, 6);
    rows.push_back({row, add_cell(row, entry_new(ip, example + "192.168.1.1 - 254\n"), ADDRESS_WIDTH),
                    add_cell(row, entry_new(port, lang_get_string("ip-range", "Example:\n80\n8080-8090\n")),
                             PORT_WIDTH)});
    gtk_box_pack_start(GTK_BOX(box), row, FALSE, FALSE, 0);
    // The dialog may already be on screen, where a new row would otherwise stay hidden.
    gtk_widget_show_all(row);
}

clv_ip_range &self_of(GtkWidget *dialog) { return members<clv_ip_range>(dialog); }

} // namespace

GtkWidget *clv_ip_range_new()
{
    static const GType type = widget_class<clv_ip_range>("ClvIpRange", clv_dialog_get_type());
    return widget_new(type);
}

// Replaces all rows, including what the user has typed. When the file yields no range, one blank
// row with port 80 is offered, so there is always something to fill in.
void clv_ip_range_read_file(GtkWidget *dialog, const char *path)
{
    clv_ip_range &self = self_of(dialog);
    // Has to come before the clear, which would lose the pointers and leave the old rows on
    // screen.
    for (const clv_ip_range::range_row &row : self.rows)
        gtk_widget_destroy(row.box);
    self.rows.clear();
    for (const ip_range &range : ip_range_read_file(path))
        self.add_row(range.ip, range.port);
    if (self.rows.empty())
        self.add_row("", "80");
}

// Rows keep their order. One whose address is blank after trimming is skipped, whatever its port
// says: "  " with "80" gives nothing.
std::vector<ip_range> clv_ip_range_get(GtkWidget *dialog)
{
    std::vector<ip_range> ranges;
    for (const clv_ip_range::range_row &row : self_of(dialog).rows)
        if (const std::string ip = clv_str_trim(gtk_entry_get_text(GTK_ENTRY(row.ip))); !ip.empty())
            ranges.push_back(ip_range_get_ip_entry(ip, gtk_entry_get_text(GTK_ENTRY(row.port))));
    return ranges;
}

int clv_ip_range_save_file(GtkWidget *dialog, const char *path)
{
    const std::vector<ip_range> ranges = clv_ip_range_get(dialog);
    // Without a single address, 0 is returned and the file is not written.
    return ranges.empty() ? 0 : ip_range_save_file(path, ranges);
}
