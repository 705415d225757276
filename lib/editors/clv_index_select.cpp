/*
 * Edits an index string in a dialog that holds it twice, as text in an entry and as pieces in a
 * table, beside a panel of variables to add. A change of the text runs text_changed(), which
 * splits it, reports the first error and rebuilds the table; a change of the table runs
 * pieces_changed(), which writes the string back to the entry. The flag `following` keeps one
 * update from setting off the other. Masks, flags and policy must be set before the string is
 * given, because that step filters the variables and checks the text. clv_index_select_run does
 * the rest, up to destroying the dialog.
 */
#include "editors/clv_index_select.h"

#include "config/kvn_cfg.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "editors/clv_index_build.h"
#include "editors/clv_index_entry.h"
#include "editors/clv_index_list_panel.h"
#include "foundation/lang.h"

#include <algorithm>

namespace
{

// The string is in the entry, and the table shows its pieces. Whichever the user changes, the other follows.
struct index_select {
    explicit index_select(GtkWidget *self);
    GtkWidget *add_actions();
    GtkWidget *add_string();
    void place(index_build_mode mode) const;
    void text_changed();
    void pieces_changed();
    GtkTreeSelection *selection() const // of the table
    {
        return gtk_tree_view_get_selection(GTK_TREE_VIEW(clv_index_build_get_view(pieces)));
    }
    // GTK allows this call with a null model and iterator as a plain test, but not on a selection
    // in multiple mode.
    bool piece_selected() const { return gtk_tree_selection_get_selected(selection(), nullptr, nullptr); }

    GtkWidget *self;
    GtkWidget *pieces = clv_index_build_new(), *variables = clv_index_list_new(),
              *entry = clv_index_entry_new();
    GtkWidget *editing; // the table and what acts on it: not while the string breaks off
    GtkWidget *select;
    // Used to check the text. The panel has its own copy of `wise` for choosing its rows, and both
    // must be the same.
    unsigned wise = 0, flags = 0;
    bool following = false; // one of them shows what the other has just become
};

void tab_order(GtkWidget *box, GtkWidget *first, GtkWidget *second)
{
    // The chain takes over the widgets, not the list, so the list is freed here and the widgets
    // are left alone.
    g_autoptr(GList) order = g_list_append(g_list_append(nullptr, first), second);
    gtk_container_set_focus_chain(GTK_CONTAINER(box), order);
}

// The three widgets with initializers exist before the body runs, but `select` is set only near
// its end. text_changed() uses it, so nothing before that may change the entry's text, whose
// signal add_string() connects.
index_select::index_select(GtkWidget *self_) : self(self_), editing(gtk_hbox_new(FALSE, 10))
{
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(self), 1240, 720);
    clv_dialog_set_title(self, lang_get_string("index-select", "Index String Editor"));

    GtkWidget *frame = gtk_frame_new(lang_get_string("index-select", "Index build")),
              *paned = gtk_hpaned_new(), *area = clv_dialog_get_user_area(self);
    gtk_container_set_border_width(GTK_CONTAINER(pieces), 4);
    gtk_container_add(GTK_CONTAINER(frame), pieces);
    gtk_box_pack_start(GTK_BOX(editing), frame, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(editing), add_actions(), FALSE, FALSE, 0);
    // The pieces take the extra width when the window grows; the variables keep theirs.
    gtk_paned_pack1(GTK_PANED(paned), editing, TRUE, FALSE);
    gtk_paned_pack2(GTK_PANED(paned), variables, FALSE, FALSE);
    gtk_widget_set_size_request(variables, 460, -1);
    gtk_box_pack_start(GTK_BOX(area), paned, TRUE, TRUE, 0);
    gtk_widget_show_all(paned);
    // add_string() packs its row after the paned area, yet the Tab key is to reach it first, hence
    // the explicit order.
    tab_order(area, add_string(), paned); // from the string to the search for a variable
    tab_order(paned, variables, editing);

    // The result 0 is what clv_index_select_run takes as consent; only then is the caller's entry
    // written.
    select = clv_dialog_add_button(self, nullptr, lang_get_string("index-select", "_Select"),
                                   lang_get_string("index-select", "Select index string"), [this] {
                                       gtk_widget_grab_focus(select); // a cell being edited takes its value
                                       clv_dialog_quit(self, 0);
                                   });
    clv_dialog_set_default_button(select);
    clv_dialog_add_button(self, nullptr, lang_get_string("index-select", "_Cancel"),
                          lang_get_string("index-select", "Close dialog box"),
                          [this] { clv_dialog_cancel(self); });
}

GtkWidget *add_button(GtkWidget *box, const char *label, std::function<void()> clicked)
{
    GtkWidget *button = gtk_button_new_with_label(label);
    on_signal(button, "clicked", std::move(clicked));
    gtk_box_pack_start(GTK_BOX(box), button, FALSE, FALSE, 0);
    return button;
}

GtkWidget *index_select::add_actions()
{
    GtkWidget *frame = gtk_frame_new(lang_get_string("index-select", "Action")),
              *box = gtk_vbox_new(FALSE, 8);
    gtk_container_set_border_width(GTK_CONTAINER(box), 8);
    gtk_container_add(GTK_CONTAINER(frame), box);

    // Ties a signal of the panel to place() and hands back the same action for a button, so that
    // the context menu and the button cannot drift apart.
    const auto adds = [this](const char *signal, index_build_mode mode) {
        const auto act = [this, mode] { place(mode); };
        on_signal(variables, signal, act);
        return act;
    };
    add_button(box, lang_get_string("index-select", "Prepend"),
               adds("index-list-prepend", INDEX_BUILD_PREPEND));
    add_button(box, lang_get_string("index-select", "Insert"), adds("index-list-insert", INDEX_BUILD_INSERT));
    add_button(box, lang_get_string("index-select", "Append"), adds("index-list-append", INDEX_BUILD_APPEND));
    // A double click or Return in the panel appends; there is no button for it, so the returned
    // action is dropped.
    adds("index-list-select", INDEX_BUILD_APPEND);
    GtkWidget *replace = add_button(box, lang_get_string("index-select", "Replace"),
                                    adds("index-list-replace", INDEX_BUILD_REPLACE)),
              *remove = add_button(box, lang_get_string("index-select", "Remove"),
                                   [this] { clv_index_build_remove_curr_entry(pieces); });

    // Replace and Remove need a selected piece. The button pointers are captured by value, since
    // the handler runs long after this method has returned. It is called once by hand for the
    // state at the start.
    const auto piece_changed = [this, replace, remove] {
        for (GtkWidget *button : {replace, remove})
            gtk_widget_set_sensitive(button, piece_selected());
    };
    piece_changed();
    on_signal(selection(), "changed", piece_changed);
    on_signal(pieces, "index-string-changed", [this] { pieces_changed(); });
    return frame;
}

// -1 stands for the place after the last character. Setting the position also drops a selection,
// which is what the handler of "grab-focus" relies on: it is connected to run after GTK's own,
// which selects the text.
void go_to_end(GtkWidget *entry) { gtk_editable_set_position(GTK_EDITABLE(entry), -1); }

GtkWidget *index_select::add_string()
{
    GtkWidget *row = gtk_hbox_new(FALSE, 10);
    gtk_box_pack_start(GTK_BOX(row), gtk_label_new(lang_get_string("index-select", "Index string")), FALSE,
                       FALSE, 0);
    gtk_box_pack_start(GTK_BOX(row), entry, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), row, FALSE, FALSE, 0);
    gtk_widget_show_all(row);
    clv_index_entry_set_policy(entry, INDEX_ENTRY_KEEP_BLANKS); // the field itself knows whether they count
    on_signal(entry, "changed", [this] { text_changed(); });
    // Who comes back to the string goes on writing: all of it selected, the next key would replace it.
    g_signal_connect_after(entry, "grab-focus", G_CALLBACK(go_to_end), nullptr);
    gtk_widget_grab_focus(entry);
    return row;
}

void index_select::place(index_build_mode mode) const
{
    // The buttons are greyed along with the table, but the panel lies outside `editing` and can
    // still send its signals, so the state is tested again. Likewise its menu offers Replace when
    // no piece is selected.
    if (!gtk_widget_get_sensitive(editing) || (mode == INDEX_BUILD_REPLACE && !piece_selected()))
        return; // before the panel gives away what was typed there
    // Empty when no row is selected and nothing is typed; the pieces stay as they are.
    if (std::optional<clv_index_entry> chosen = clv_index_list_get_entry(variables))
        clv_index_build_set_index_entry(pieces, std::move(*chosen), mode);
}

void index_select::pieces_changed()
{
    // Set while text_changed() fills the table. Otherwise the first piece added would replace the
    // whole text by itself, and the rest of what the user typed would be gone.
    if (following)
        return;
    // Setting the text brings text_changed() into play, which still checks the new string but
    // leaves the table, where the change came from, alone.
    following = true;
    clv_index_entry_set_text(entry, clv_index_build_get_string(pieces).c_str());
    go_to_end(entry);
    following = false;
}

// A text breaks at each percent sign.
std::vector<clv_index_part> join_texts(const std::vector<clv_index_part> &parts)
{
    // Neighbouring texts become one, so that the user sees one row for them: the parts "50", "%"
    // and " off" before a variable give two pieces, "50% off" and the variable. Texts with a
    // variable between them stay apart.
    std::vector<clv_index_part> joined;
    for (const clv_index_part &part : parts)
        if (part.data_typ == INDEX_TEXT && !joined.empty() && joined.back().data_typ == INDEX_TEXT)
            joined.back().var += part.var;
        else
            joined.push_back(part);
    return joined;
}

// Runs for typing, for text written by the table and for a newly given string. Two kinds of error
// are told apart: a split that breaks off blocks the table, while a single wrong part is still
// shown there, so that it can be replaced. Both keep the select button greyed.
void index_select::text_changed()
{
    clv_dialog_set_changed(self, true);
    const std::string text = clv_index_entry_get_text(entry);
    // The panel's list is the one checked against, so it must be set before the text.
    const clv_index_split split =
        clv_index_string_split(clv_index_list_get_list(variables).get(), text.c_str(), wise, flags);
    const std::string error = index_select_first_error(split);
    gtk_widget_set_sensitive(select, error.empty());
    clv_dialog_set_status_line(self, error.empty() ? LINE_DEFAULT : LINE_ERROR, error.c_str());

    // Comes after the check, so that a string built from pieces also updates the button and the
    // status line.
    if (following)
        return;
    // A string that breaks off has not all its pieces. The table waits with the last ones: written back, they
    // would cost the user what he is typing.
    gtk_widget_set_sensitive(editing, !split.error);
    if (split.error)
        return;
    // Cleaning and appending may report a changed string at each step; pieces_changed() ignores
    // these until the table is complete.
    following = true;
    clv_index_build_clean(pieces);
    const std::vector<clv_index_part> parts = join_texts(split.parts);
    for (const clv_index_part &part : parts)
        clv_index_build_set_index_entry(pieces, part, INDEX_BUILD_APPEND);
    following = false;

    const auto wrong = std::ranges::find_if(parts, &clv_index_part::error);
    if (wrong == parts.end())
        return;
    // The position is counted in the joined parts, which were appended one by one, and not in
    // split.parts: there a text in pieces would shift the row. If the second part is wrong, the
    // path is 1; the -1 ends the list of indices. The selection also enables Replace.
    GtkTreePath *row = gtk_tree_path_new_from_indices(static_cast<int>(wrong - parts.begin()), -1);
    gtk_tree_selection_select_path(selection(), row); // to be replaced
    gtk_tree_path_free(row);
}

index_select &self_of(GtkWidget *dialog) { return members<index_select>(dialog); }

} // namespace

GType clv_index_select_get_type()
{
    static const GType type = widget_class<index_select>("ClvIndexSelect", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_index_select_new() { return widget_new(clv_index_select_get_type()); }

void clv_index_select_set_policy(GtkWidget *dialog, int bits)
{
    clv_index_list_set_policy(self_of(dialog).variables, bits);
}

void clv_index_select_set_wise(GtkWidget *dialog, unsigned mask)
{
    // Kept here for the check and passed on for the rows. Neither is done again now; both follow
    // with clv_index_select_set_index_string.
    self_of(dialog).wise = mask;
    clv_index_list_set_wise(self_of(dialog).variables, mask);
}

void clv_index_select_set_wise_rem(GtkWidget *dialog, unsigned mask)
{
    clv_index_list_set_wise_rem(self_of(dialog).variables, mask);
}

void clv_index_select_set_flags(GtkWidget *dialog, unsigned flags)
{
    index_select &self = self_of(dialog);
    // The entry's path policy goes with the flag, so that the field and the split read a backslash
    // in the same way. Clearing it matters as well, as the flags may be set more than once.
    self.flags = flags;
    // A '\' in any other text is one.
    (flags & INDEX_SPLIT_PATH ? clv_index_entry_set_policy : clv_index_entry_clr_policy)(self.entry,
                                                                                         INDEX_ENTRY_PATH);
}

void clv_index_select_set_title(GtkWidget *dialog, const char *text, bool plain)
{
    // Without a text the title stays as it was.
    if (!text)
        return;
    const std::string editor = lang_get_string("index-select", "Index String Editor");
    // With "Image path" and plain false the title is "Index String Editor: Image path", in the
    // user's language. The joined string lives until the call has ended, so its c_str() may be
    // passed on.
    clv_dialog_set_title(dialog, plain ? text : (editor + ": " + text).c_str());
}

void clv_index_select_set_index_string(GtkWidget *dialog, std::shared_ptr<const clv_index_list> variables,
                                       const char *text)
{
    index_select &self = self_of(dialog);
    // The list goes first: setting the text may already call text_changed(), which would otherwise
    // check it against the old variables.
    clv_index_list_set_list(self.variables, std::move(variables));
    clv_index_entry_set_text(self.entry, text);
    go_to_end(self.entry);
    self.text_changed(); // the same text in another list of variables may be wrong
    // Must come last, because text_changed() marks the dialog as changed, and nothing has been
    // edited yet.
    clv_dialog_set_changed(dialog, false);
}

std::string clv_index_select_get_index_string(GtkWidget *dialog)
{
    return clv_index_entry_get_text(self_of(dialog).entry);
}

void clv_index_select_run(GtkWidget *dialog, GtkWidget *entry,
                          std::shared_ptr<const clv_index_list> variables)
{
    const char *window = gtk_widget_get_name(gtk_widget_get_toplevel(entry));
    gtk_widget_set_name(dialog, kvn_cfg_build_name({window, "ClvIndexListEdit"}).c_str());
    // Added to the bits set before, such as those from clv_index_select_edit.
    clv_index_select_set_policy(dialog, INDEX_LIST_PREPEND | INDEX_LIST_INSERT | INDEX_LIST_APPEND |
                                            INDEX_LIST_REPLACE);
    clv_index_select_set_index_string(dialog, std::move(variables), clv_index_entry_get_text(entry).c_str());

    // With any other result the caller's entry is not touched.
    if (clv_dialog_run_with_toplevel(dialog, entry, false) == 0)
        clv_index_entry_set_text(entry, clv_index_select_get_index_string(dialog).c_str());
    // The dialog is gone after this call whatever the user chose, so the caller must not use it
    // again.
    gtk_widget_destroy(dialog);
}

void clv_index_select_edit(GtkWidget *entry, std::shared_ptr<const clv_index_list> variables, int policy,
                           unsigned wise)
{
    // Title and flags for each use of an index string. Those with INDEX_SPLIT_PATH are handled as
    // paths; in the others a backslash is an ordinary character.
    const struct {
        unsigned wise;
        const char *title;
        unsigned flags;
    } fields[] = {
        {INDEX_FOR_IMAGE_PATH, lang_get_string("common", "Image path"), INDEX_SPLIT_PATH},
        {INDEX_FOR_IMAGE_NAME, lang_get_string("job", "Image file name"), INDEX_SPLIT_PATH},
        {INDEX_FOR_TRACE_PATH, lang_get_string("job", "Trace log path"), INDEX_SPLIT_PATH},
        {INDEX_FOR_TRACE_FILE, lang_get_string("job", "Trace log file name"), INDEX_SPLIT_PATH},
        {INDEX_FOR_TRACE_ENTRY, lang_get_string("job", "Trace log entry"), 0},
        {INDEX_FOR_TRACE_PREFIX, lang_get_string("job", "Trace log prefix"), 0},
        {INDEX_FOR_TRACE_POSTFIX, lang_get_string("job", "Trace log postfix"), 0},
        {INDEX_FOR_FINALIZE_BATCH, lang_get_string("job", "Finalize batch cmd"), INDEX_SPLIT_PATH},
        {INDEX_FOR_TEXT_PATH, lang_get_string("job", "Text file path"), INDEX_SPLIT_PATH},
        {INDEX_FOR_TEXT_FILE, lang_get_string("job", "Text file name"), 0},
        {INDEX_FOR_TEXT_ENTRY, lang_get_string("job", "Text entry"), 0},
        {INDEX_FOR_MPAGE_NAME, lang_get_string("job", "Multi page file name"), INDEX_SPLIT_PATH},
        {INDEX_FOR_TRACE_ENTRY_PREFIX, lang_get_string("job", "Trace log entry prefix"), 0},
        {INDEX_FOR_TRACE_ENTRY_POSTFIX, lang_get_string("job", "Trace log entry postfix"), 0},
    };
    GtkWidget *dialog = clv_index_select_new();
    // The mask is compared as a whole: one with two bits, or one not in the table, matches nothing
    // and leaves the general title and flags of 0.
    for (const auto &field : fields)
        if (field.wise == wise) {
            clv_index_select_set_title(dialog, field.title);
            clv_index_select_set_flags(dialog, field.flags);
        }
    // Mask and policy must be in place before the run, which hands over the list and the string at
    // its start.
    clv_index_select_set_wise(dialog, wise);
    clv_index_select_set_policy(dialog, policy);
    clv_index_select_run(dialog, entry, std::move(variables));
}
