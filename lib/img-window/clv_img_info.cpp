/*
 * Shows the values of an image_info as a table with description, content, unit and variable. One
 * static list of rows drives both halves: the constructor makes a label for each row, and
 * clv_img_info_set_img_info() later walks the same list to fill these labels. The widgets are
 * built once, and afterwards only their texts and the visibility of the whole table change.
 */
#include "img-window/clv_img_info.h"

#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/sprintf_date.h"

#include <iterator>

namespace
{

// The texts are kept as bare pointers, so they must live as long as the program uses the list. The
// value is a plain function pointer: a lambda given for it cannot capture anything and must return
// exactly a std::string.
struct info_row {
    const char *description, *unit, *variable;
    std::string (*value)(const image_info &info);
};

// Zero stands for "not known" and leaves the cell empty: 1654 gives "1654", 0 gives no text.
constexpr auto number = [](int value) { return value ? std::to_string(value) : std::string(); };

// The list is built at the first call, and its translations stay as they were then. The order here
// is the order on the screen. A new value needs only a new row, since labels and texts both follow
// from it.
const std::vector<info_row> &rows()
{
    static const char *const bytes = lang_get_string("img_info", "Bytes"), *const pixel = lang_get_string(
                                                                               "img_info", "Pixel");
    // Two rows choose their text: the file format falls back to the plain format when the fuller
    // one is empty, and the scan date stays empty when the time is 0.
    static const std::vector<info_row> all = {
        {lang_get_string("img_info", "Color mode"), "", "colormode",
         [](auto &info) { return info.colormode; }},
        {lang_get_string("img_info", "Dpi"), "", "dpi", [](auto &info) { return info.dpi; }},
        {lang_get_string("img_info", "Fileformat"), "", "fileformat",
         [](auto &info) { return info.fileformat.empty() ? info.format : info.fileformat; }},
        {lang_get_string("img_info", "Jpeg quality"), lang_get_string("img_info", "Percent"), "",
         [](auto &info) { return info.jpeg_quality; }},
        {lang_get_string("img_info", "Tiff compression"), "", "", [](auto &info) { return info.tiff_compr; }},
        {lang_get_string("img_info", "Login name"), "", "login_name",
         [](auto &info) { return info.capture_user; }},
        {lang_get_string("img_info", "KVN login name"), "", "kvn_login_name",
         [](auto &info) { return info.kvn_capture_user; }},
        {lang_get_string("img_info", "Scanner host name"), "", "scanner_host_name",
         [](auto &info) { return info.scanner_host_name; }},
        {lang_get_string("img_info", "Scanner device name"), "", "scanner_device_name",
         [](auto &info) { return info.scanner_device_name; }},
        {lang_get_string("img_info", "Firmware version"), "", "firmware_version",
         [](auto &info) { return info.firmware_version; }},
        {lang_get_string("img_info", "Scanner address"), "", "scanner_address",
         [](auto &info) { return info.scanner_address; }},
        {lang_get_string("img_info", "Proxy"), "", "", [](auto &info) { return info.proxy; }},
        {lang_get_string("img_info", "Local host"), "", "local_host",
         [](auto &info) { return info.local_host; }},
        {lang_get_string("img_info", "Scan date"), "", "",
         [](auto &info) { return info.scan_time ? sprintf_date("%Y-%m-%d %H:%M", info.scan_time) : ""; }},
        {lang_get_string("img_info", "Image size"), bytes, "image_size",
         [](auto &info) { return number(info.image_size); }},
        {lang_get_string("img_info", "Image width"), pixel, "image_width",
         [](auto &info) { return number(info.image_width); }},
        {lang_get_string("img_info", "Image height"), pixel, "image_height",
         [](auto &info) { return number(info.image_height); }},
        {lang_get_string("img_info", "Preview size"), bytes, "preview_size",
         [](auto &info) { return number(info.preview_size); }},
        {lang_get_string("img_info", "Preview width"), pixel, "preview_width",
         [](auto &info) { return number(info.preview_width); }},
        {lang_get_string("img_info", "Preview height"), pixel, "preview_height",
         [](auto &info) { return number(info.preview_height); }},
        {lang_get_string("img_info", "Workstation id"), "", "workstation_id",
         [](auto &info) { return info.workstation_id; }},
        {lang_get_string("img_info", "File id"), "", "file_id", [](auto &info) { return info.file_id; }},
    };
    return all;
}

// These are plain pointers to widgets that their GTK containers own, so nothing is freed here. The
// labels in `values` stand in the order of rows(), one for each row, and the setter relies on
// that.
struct clv_img_info {
    explicit clv_img_info(GtkWidget *self);
    GtkWidget *const scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    std::vector<GtkWidget *> values;
};

// A side of 0 puts the text at the left, 1 at the right. GTK_FILL gives the label the full width
// of its column; without it the alignment would have no room to show.
void attach(GtkWidget *table, GtkWidget *label, guint column, guint row, double side)
{
    gtk_misc_set_alignment(GTK_MISC(label), static_cast<gfloat>(side), 0.5);
    gtk_table_attach(GTK_TABLE(table), label, column, column + 1, row, row + 1, GTK_FILL, GTK_SHRINK, 6, 4);
}

clv_img_info::clv_img_info(GtkWidget *self)
{
    // One row is enough to start with, because gtk_table_attach() enlarges the table when a label
    // goes below its end.
    GtkWidget *const table = gtk_table_new(1, 4, FALSE);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_add_with_viewport(GTK_SCROLLED_WINDOW(scrolled), table);
    gtk_box_pack_start(GTK_BOX(self), scrolled, TRUE, TRUE, 0);

    const char *const titles[] = {lang_get_string("img_info", "Description"),
                                  lang_get_string("img_info", "Content"), lang_get_string("img_info", "Unit"),
                                  lang_get_string("img_info", "Variable")};
    // The comparison gives 1 for the first column and 0 for the others, so the titles are aligned
    // like the cells under them.
    for (guint column = 0; column < std::size(titles); ++column) {
        GtkWidget *const title = gtk_label_new(nullptr);
        gtk_label_set_markup(GTK_LABEL(title), clv_strdup_printf("<b>%s</b>", titles[column]).c_str());
        attach(table, title, column, 0, column == 0);
    }
    // Row 0 holds the titles.
    guint line = 1;
    for (const info_row &row : rows()) {
        values.push_back(gtk_label_new(nullptr));
        // This lets the user mark and copy the content; the other labels are fixed text.
        gtk_label_set_selectable(GTK_LABEL(values.back()), TRUE);
        attach(table, gtk_label_new(row.description), 0, line, 1);
        attach(table, values.back(), 1, line, 0);
        attach(table, gtk_label_new(row.unit), 2, line, 0);
        attach(table, gtk_label_new(row.variable), 3, line, 0);
        ++line;
    }
    // Only the scrolled window and what is in it are shown here. The setter can then hide or show
    // the table as a whole by this one widget.
    gtk_widget_show_all(scrolled);
}

} // namespace

GType clv_img_info_get_type()
{
    static const GType type = widget_class<clv_img_info>("ClvImgInfo", GTK_TYPE_VBOX);
    return type;
}

GtkWidget *clv_img_info_new() { return widget_new(clv_img_info_get_type()); }

// The info is read during the call and not kept, so a later change of it needs another call. With
// null, the old texts stay in the hidden labels until the next info replaces them.
void clv_img_info_set_img_info(GtkWidget *table, const image_info *info)
{
    gtk_widget_set_visible(members<clv_img_info>(table).scrolled, info != nullptr);
    if (!info)
        return;
    // The index runs along with the labels, so each gets the value of the row it was made for.
    size_t row = 0;
    for (GtkWidget *const value : members<clv_img_info>(table).values)
        gtk_label_set_text(GTK_LABEL(value), clv_str_valid(rows()[row++].value(*info)).c_str());
}
