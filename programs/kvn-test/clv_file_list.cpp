/*
 * Shows the slots of an image list file as a table, and changes the version in its head. A chosen
 * path goes through load(), which first rebuilds a list if it was given a trace, and then read(),
 * which has the worker run read_list(). That collects the slots, follows the list order and then
 * the free chain to classify them, and checks the page files. The result comes back as one
 * list_content, from which the callback fills the table and the head row. save() writes the head
 * and reads the list again.
 */
#include "clv_file_list.h"

#include "dialog/clv_ask.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "dialog/record_table.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "image/img_type.h"
#include "platform/worker.h"
#include "scan/clv_log_file.h"
#include "scan/file_list.h"
#include "scan/img_list.h"

#include <cstdlib>
#include <map>

namespace
{

// The order of the states matters, since the value picks the square in the table: LOST is 0 and
// red, LISTED 1 and green, FREE 2 and blue. The members from image on are filled for listed slots
// only; the others keep empty texts and zeros.
struct list_slot {
    file_list_entry links;
    enum { LOST, LISTED, FREE } state = LOST; // neither in the list nor free: no other one leads to it
    int number = 0;                           // in list order, from 1; 0: not in it
    std::string image, format;                // the page's file id
    int format_id = 0, version = 0;
    uint32_t flags = 0;
    bool files[3] = {}; // of FOLDERS, that are there
};
// The order of FOLDERS is shared by MISSING, list_slot::files and the captions of the last three
// columns, so a change must be made in all of them.
constexpr const char *FOLDERS[] = {"images", "previews", "info"};
constexpr const char *MISSING[] = {"  image/", "preview/", "   info/"}; // of the same width

struct list_content {
    bool is_open = false;
    img_list_head head = {};
    std::vector<list_slot> slots;
};

// Prints what is missing, too.
list_content read_list(const std::string &path, const std::stop_token &stop)
{
    const auto list = clv_exists(path.c_str()) ? file_list_open(path.c_str()) : nullptr;
    if (!list)
        return {};
    list_content all = {
        .is_open = true, .head = img_list_record<img_list_head>(file_list_get_head_data(*list)), .slots = {}};
    const std::string folder = clv_split_path_file(path).directory;
    // Entry numbers start at 1, and the first one that cannot be read ends the loop. Entry n lands
    // at index n - 1, the rule on which slot_at relies.
    while (!stop.stop_requested()) {
        const auto links = file_list_read_entry(*list, static_cast<int>(all.slots.size()) + 1);
        if (!links)
            break;
        all.slots.push_back({.links = *links, .image = {}, .format = {}});
    }
    // Turns a slot number into its record, or into null for 0, negative numbers and numbers past
    // the end. With 3 slots, 1 gives index 0 and 4 gives null. The pointers stay valid because
    // all.slots grows no more from here on.
    const auto slot_at = [&all](int slot) {
        return slot > 0 && static_cast<size_t>(slot) <= all.slots.size()
                   ? &all.slots[static_cast<size_t>(slot) - 1]
                   : nullptr;
    };
    int number = 0;
    file_list_foreach(*list, 0, [&](int at, const std::string &data) {
        list_slot *const slot = slot_at(at);
        if (!slot || stop.stop_requested())
            return 1;
        const auto entry = img_list_record<img_list_entry>(data);
        slot->state = list_slot::LISTED;
        slot->number = ++number;
        slot->image = img_list_text(entry.image);
        slot->format = clv_get_img_ext(entry.format);
        slot->format_id = entry.format;
        slot->version = entry.version;
        slot->flags = entry.flags;
        // Builds one column per folder, blank where the file is there, so that the printed lines
        // stay aligned. For an id "0000012" a column is 8 + 7 + 1 = 16 characters; if only the
        // preview is missing, 16 blanks come before "preview/0000012 " and 16 after it.
        std::string missing;
        bool is_whole = true;
        for (size_t i = 0; i < std::size(FOLDERS); ++i) {
            const std::string file = gen_path({folder, FOLDERS[i], slot->image});
            // clv_exists() is asked only if img_list_is_id() accepts the text, so a damaged id
            // counts as missing without a look at the disk.
            slot->files[i] = img_list_is_id(slot->image) && clv_exists(file.c_str());
            const std::string column = MISSING[i] + slot->image + ' ';
            missing += slot->files[i] ? std::string(column.size(), ' ') : column;
            is_whole &= slot->files[i];
        }
        if (!is_whole)
            printf("MISSING: Position %5d %s\n", number, missing.c_str());
        return 0;
    });
    // Must run after the list walk, because it takes only slots that are still LOST. Each step
    // turns one of them into FREE, so even a loop ends: with a chain 2, 3, 2 the slots 2 and 3
    // become FREE, and the second visit to 2 stops it.
    list_slot *next = slot_at(file_list_get_head(*list).free);
    while (next && next->state == list_slot::LOST) { // a damaged chain may lead anywhere
        next->state = list_slot::FREE;
        next = slot_at(next->links.free);
    }
    return all;
}

// Members are built in the order of their declaration and destroyed in reverse. So the squares
// exist before slots gets its columns, and reader is destroyed first, while the table and the map
// that its callback uses are still there.
struct clv_file_list {
    explicit clv_file_list(GtkWidget *self);
    ~clv_file_list()
    {
        for (GdkPixbuf *square : squares)
            g_object_unref(square);
    }
    std::vector<record_column<list_slot>> columns();
    GtkCellRenderer *format_cell_new();
    void load(const std::string &file);
    void read();
    void save();

    GtkWidget *self;
    GdkPixbuf *squares[3]; // red, green, blue
    GtkWidget *version = gtk_entry_new(), *rescan = gtk_label_new(nullptr);
    std::map<int, std::string> formats; // chosen here, by slot: only to look at
    record_table<list_slot> slots;
    std::string path; // of the list on show
    worker reader;
};

GdkPixbuf *square_new(guint32 color)
{
    constexpr int SIDE = 12;
    GdkPixbuf *square = gdk_pixbuf_new(GDK_COLORSPACE_RGB, FALSE, 8, SIDE, SIDE);
    // gdk_pixbuf_fill() expects RRGGBBAA, so the colour moves up by one byte: 0x00ff00 becomes
    // 0x00ff00ff. The alpha byte has no effect, as the pixbuf has no alpha channel.
    gdk_pixbuf_fill(square, color << 8 | 0xff);
    return square;
}

// Offers the extensions of all formats.
GtkCellRenderer *clv_file_list::format_cell_new()
{
    constexpr int FORMATS = 19;
    GtkListStore *const list = gtk_list_store_new(1, G_TYPE_STRING);
    for (int id = 0; id < FORMATS; ++id)
        gtk_list_store_insert_with_values(list, nullptr, -1, 0, clv_get_img_ext(id), -1);
    GtkCellRenderer *const cell = gtk_cell_renderer_combo_new();
    g_object_set(cell, "model", list, "text-column", 0, "has-entry", FALSE, "editable", TRUE, nullptr);
    // The cell holds its own reference to the model, so the one from gtk_list_store_new() is given
    // back.
    g_object_unref(list);
    const auto edited = +[](GtkCellRenderer *, const char *, const char *format, clv_file_list *window) {
        // The row is taken from the selection, not from the path argument. The choice is kept
        // under the slot's number for the column's show function; it does not reach the file, and
        // the next read() drops it.
        if (const list_slot *slot = window->slots.selected()) // the user has clicked it
            window->formats[slot->links.pos] = format;
    };
    g_signal_connect(cell, "edited", G_CALLBACK(edited), this);
    return cell;
}

std::vector<record_column<list_slot>> clv_file_list::columns()
{
    std::vector<record_column<list_slot>> all;
    const auto add_number = [&](const char *name, auto value) {
        all.push_back({name, 50, [value](const list_slot &slot) { return std::to_string(value(slot)); },
                       [value](const list_slot &slot) { return double(value(slot)); }});
    };
    // The function which must return an index into squares, 0 to 2. A file's bool gives 0, red, if
    // it is missing, and 1, green, if it is there.
    const auto add_square = [&](const char *name, auto which) {
        all.push_back({name,
                       50,
                       {},
                       [which](const list_slot &slot) { return double(which(slot)); },
                       [this, which](const list_slot &slot) { return squares[which(slot)]; }});
    };
    add_number(lang_get_string("file-list", "Prev"), [](const list_slot &slot) { return slot.links.prev; });
    add_number(lang_get_string("file-list", "Position"),
               [](const list_slot &slot) { return slot.links.pos; });
    add_number(lang_get_string("file-list", "Next"), [](const list_slot &slot) { return slot.links.next; });
    add_number(lang_get_string("file-list", "Free"), [](const list_slot &slot) { return slot.links.free; });
    add_number(lang_get_string("file-list", "Real POS"), [](const list_slot &slot) { return slot.number; });
    all.push_back({lang_get_string("file-list", "ImageId"), 90, &list_slot::image});
    all.push_back({lang_get_string("file-list", "Format"), 60, &list_slot::format});
    add_number(lang_get_string("file-list", "Format ID"),
               [](const list_slot &slot) { return slot.format_id; });
    all.push_back({.title = lang_get_string("file-list", "Format"),
                   .width = 80,
                   .cell = format_cell_new(),
                   .show = [this](GtkCellRenderer *cell, const list_slot &slot) {
                       const auto chosen = formats.find(slot.links.pos);
                       g_object_set(cell, "text", chosen == formats.end() ? "" : chosen->second.c_str(),
                                    nullptr);
                   }});
    add_number(lang_get_string("file-list", "Tree Path"),
               [](const list_slot &slot) { return slot.links.pos - 1; }); // a row for each slot, from 0
    add_square(lang_get_string("file-list", "Connected"),
               [](const list_slot &slot) { return int{slot.state}; });
    add_number(lang_get_string("file-list", "Version"), [](const list_slot &slot) { return slot.version; });
    const struct {
        const char *name;
        uint32_t flag;
    } flags[] = {{lang_get_string("file-list", "Image"), IMAGE_PRESENT},
                 {lang_get_string("file-list", "Preview"), PREVIEW_PRESENT},
                 {lang_get_string("file-list", "Dst"), DST_PRESENT},
                 {lang_get_string("file-list", "Thumbnail"), THUMBNAIL_PRESENT},
                 {lang_get_string("file-list", "Info"), INFO_PRESENT},
                 {lang_get_string("file-list", "Spezial"), SPECIAL_PRESENT},
                 {lang_get_string("file-list", "CmdFile"), CMD_FILE_PRESENT},
                 {lang_get_string("file-list", "PlaceHolder"), PLACEHOLDER_PRESENT},
                 {lang_get_string("file-list", "Message"), MESSAGE_PRESENT},
                 {lang_get_string("file-list", "VR"), VIRTUAL_RESCAN_PRESENT},
                 {lang_get_string("file-list", "Todo"), TODO_PRESENT},
                 {lang_get_string("file-list", "Done"), DONE_PRESENT},
                 {lang_get_string("file-list", "Scanned"), SCANNED_IMAGE_PRESENT},
                 {lang_get_string("file-list", "Imported"), IMPORTED_IMAGE_PRESENT},
                 {lang_get_string("file-list", "Masked"), MASKED_IMAGE_PRESENT}};
    for (const auto &row : flags) {
        // The flag is copied into the lambda, because the columns outlive both row and the flags
        // array. The same test serves as the column's number and as its yes or no.
        const auto is_set = [flag = row.flag](const list_slot &slot) { return (slot.flags & flag) != 0; };
        all.push_back({row.name, 50, {}, is_set, {}, is_set});
    }
    const char *const files[] = {lang_get_string("file-list", "Image"),
                                 lang_get_string("file-list", "Preview"),
                                 lang_get_string("file-list", "Info")};
    for (size_t i = 0; i < std::size(files); ++i)
        add_square(files[i], [i](const list_slot &slot) { return int{slot.files[i]}; });
    return all;
}

clv_file_list::clv_file_list(GtkWidget *widget)
    : self(widget),
      squares{square_new(0xff0000), square_new(0x00ff00), square_new(0x0000ff)},
      slots(
          columns(), [](const list_slot &slot) { return std::to_string(slot.links.pos); }, &list_slot::image)
{
    GtkWidget *head = gtk_hbox_new(FALSE, 8), *buttons = gtk_hbox_new(FALSE, 8);
    gtk_box_set_spacing(GTK_BOX(self), 8);
    gtk_container_set_border_width(GTK_CONTAINER(self), 8);
    gtk_entry_set_width_chars(GTK_ENTRY(version), 6);
    for (GtkWidget *each : {gtk_label_new(lang_get_string("file-list", "Version")), version,
                            gtk_label_new(lang_get_string("file-list", "VR Active")), rescan})
        gtk_box_pack_start(GTK_BOX(head), each, FALSE, FALSE, 0);
    gtk_tree_view_set_rules_hint(slots.view(), TRUE);
    gtk_box_pack_start(GTK_BOX(self), head, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(self), slots.scrolled, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(self), buttons, FALSE, FALSE, 0);

    const auto add_button = [buttons](const char *label, const char *tooltip, std::function<void()> act) {
        GtkWidget *button = gtk_button_new_with_mnemonic(label);
        gtk_widget_set_tooltip_text(button, tooltip);
        gtk_widget_set_size_request(button, 160, -1);
        gtk_box_pack_start(GTK_BOX(buttons), button, FALSE, FALSE, 0);
        on_signal(button, "clicked", std::move(act));
    };
    add_button(lang_get_string("file-list", "_Load list"), lang_get_string("file-list", "Load image list"),
               [this] {
                   const std::string file =
                       file_sel_read(self, lang_get_string("file-list", "Select File List"), nullptr, nullptr,
                                     {{"file-list", "file-list;file-list-trace"}});
                   if (!file.empty())
                       load(file);
               });
    add_button(lang_get_string("file-list", "_Save list"), lang_get_string("file-list", "Save image list"),
               [this] { save(); });
    gtk_widget_show_all(head);
    gtk_widget_show_all(slots.scrolled);
    gtk_widget_show_all(buttons);
    // Ends the reading together with the widget, since its callback fills widgets that are going
    // away.
    on_signal(self, "destroy", [this] { reader.stop(); });
}

void clv_file_list::load(const std::string &file)
{
    const auto [directory, name] = clv_split_path_file(file);
    path = file;
    if (name == "file-list-trace") {
        // A trace is not a list itself, so one is made beside it: "/jobs/7/file-list-trace" leads
        // to "/jobs/7/file-list.tmp". The file must first be created with the record sizes of head
        // and entry, and only then be filled from the trace. If either step fails, the path is
        // cleared, so that read() and save() do not take up an unfinished file.
        path = gen_path({directory, "file-list.tmp"});
        if (!file_list_create(path.c_str(), sizeof(img_list_head), sizeof(img_list_entry)) ||
            clv_file_list_re_construct(file, path) != 0)
            path.clear();
    }
    if (GtkWidget *top = gtk_widget_get_toplevel(self); GTK_IS_WINDOW(top))
        gtk_window_set_title(GTK_WINDOW(top), directory.c_str());
    read();
}

void clv_file_list::read()
{
    // The earlier reading is stopped first, so that an older result does not compete for the
    // table. The worker gets a copy of the path, because load() may change the member while it
    // still reads.
    reader.stop();
    reader.run([file = path](const std::stop_token &stop) { return read_list(file, stop); },
               [this](list_content all) {
                   // The choices are kept by slot number and would otherwise show up in the rows
                   // of another list. Moving the slots out leaves head and is_open intact for the
                   // lines below.
                   formats.clear();
                   slots.set(std::move(all.slots));
                   gtk_entry_set_text(GTK_ENTRY(version),
                                      all.is_open ? std::to_string(all.head.version).c_str() : "");
                   const bool active = (all.head.flags & VIRTUAL_RESCAN_RUNNING) != 0;
                   gtk_label_set_text(GTK_LABEL(rescan), !all.is_open ? ""
                                                         : active     ? lang_get_string("common", "Yes")
                                                                      : lang_get_string("common", "No"));
                   if (!all.is_open)
                       clv_status_msg(
                           self, icon_get("dlg_error"),
                           lang_get_string("file-list", "This is no image list, or it cannot be read."));
               });
}

// Only its version can be changed here.
void clv_file_list::save()
{
    const auto list = clv_exists(path.c_str()) ? file_list_open(path.c_str()) : nullptr;
    if (!list)
        return;
    // The head is read afresh, so that its other fields go back as the file has them now, not as
    // they were when the table was filled. The version becomes 0 if the text does not begin with a
    // number.
    auto head = img_list_record<img_list_head>(file_list_get_head_data(*list));
    head.version = atoi(gtk_entry_get_text(GTK_ENTRY(version)));
    if (file_list_set_head_data(*list, img_list_data(head)) != sizeof head)
        clv_status_msg(self, icon_get("dlg_error"),
                       lang_get_string("file-list", "The image list could not be saved."));
    read();
}

} // namespace

GType clv_file_list_get_type()
{
    static const GType type = widget_class<clv_file_list>("ClvFileList", GTK_TYPE_VBOX);
    return type;
}

GtkWidget *clv_file_list_new() { return widget_new(clv_file_list_get_type()); }

void clv_file_list_set_list(GtkWidget *window, const std::string &path)
{
    members<clv_file_list>(window).load(path);
}
