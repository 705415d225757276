#include "pages/clv_img_msg.h"

#include "dialog/clv_ask.h"
#include "dialog/icon.h"
#include "editors/source_view.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/sprintf_date.h"
#include "imgmng/img_page.h"
#include "scan/img_msg.h"
#include "scan/usr_msg.h"
#include "users/modes.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

namespace
{

// A note on the screen.
struct note {
    std::string id; // NOTE_NEW: the one that is being written
    // Tested against `filter` with a bitwise and, so each state needs a bit of its own.
    int state;
    GtkWidget *frame, *text;
    bool changed = false;
};

// The comparison covers both members, and an unreadable notes file is not equal to an empty list:
// a file that becomes readable again counts as a difference and is shown.
struct said_about_page {
    img_msg_list by_programs;
    std::optional<std::vector<usr_msg>> by_people = std::vector<usr_msg>(); // nothing: cannot be read

    bool operator==(const said_about_page &) const = default;
};

struct clv_img_msg {
    explicit clv_img_msg(GtkWidget *self);
    said_about_page read() const;
    void load();
    void show_messages();
    void add(const usr_msg &its);
    GtkWidget *add_button(GtkWidget *row, const char *label, std::function<void()> act);
    void show_chosen();
    bool save();
    void edit(note &which);
    bool write(const std::function<int()> &change) const;
    void act(const std::function<int()> &change); // of a change of the file
    void fail();

    GtkWidget *self;
    GtkWidget *messages_frame, *messages = clv_source_view_new(); // of programs
    GtkWidget *list = gtk_vbox_new(FALSE, 6);
    std::string capture_path, id; // of the page; empty: none
    std::string file;             // of its notes
    said_about_page shown;        // as it was on the disk
    // Held by pointer because the signal handlers keep references to single notes, which must stay
    // valid while the vector grows.
    std::vector<std::unique_ptr<note>> notes;
    int filter = NOTE_TODO | NOTE_DONE;
    bool shows_end = false;  // as soon as the list has its new height
    bool is_failing = false; // the user reads that something could not be stored
};

clv_img_msg &self_of(GtkWidget *page) { return members<clv_img_msg>(page); }

GtkWidget *scrolled(GtkWidget *content, bool has_window)
{
    GtkWidget *window = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(window), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    // A text view scrolls by itself. A plain box cannot, and needs a viewport around it.
    if (has_window) {
        gtk_container_add(GTK_CONTAINER(window), content);
    } else {
        gtk_scrolled_window_add_with_viewport(GTK_SCROLLED_WINDOW(window), content);
        GtkWidget *viewport = gtk_bin_get_child(GTK_BIN(window));
        gtk_viewport_set_shadow_type(GTK_VIEWPORT(viewport), GTK_SHADOW_NONE);
        // With this adjustment the list scrolls along when the focus moves to a note out of sight.
        // The constructor fetches the same adjustment from the viewport to scroll to the end.
        gtk_container_set_focus_vadjustment(GTK_CONTAINER(viewport),
                                            gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(window)));
    }
    return window;
}

bool is_blank(const std::string &text) { return text.find_first_not_of(" \t\n") == text.npos; }

void set_editable(GtkWidget *text, bool on)
{
    gtk_text_view_set_editable(GTK_TEXT_VIEW(text), on);
    gtk_text_view_set_cursor_visible(GTK_TEXT_VIEW(text), on);
}

GtkWidget *text_new()
{
    GtkWidget *text = clv_source_view_new();
    gtk_text_view_set_wrap_mode(GTK_TEXT_VIEW(text), GTK_WRAP_WORD_CHAR);
    gtk_text_view_set_accepts_tab(GTK_TEXT_VIEW(text), FALSE); // it leads to the buttons
    gtk_text_view_set_pixels_above_lines(GTK_TEXT_VIEW(text), 2);
    return text;
}

clv_img_msg::clv_img_msg(GtkWidget *widget) : self(widget)
{
    gtk_box_set_spacing(GTK_BOX(self), 6);
    gtk_container_set_border_width(GTK_CONTAINER(self), 6);

    messages_frame = gtk_frame_new(lang_get_string("img-msg", "Finalize Message"));
    gtk_text_view_set_wrap_mode(GTK_TEXT_VIEW(messages), GTK_WRAP_WORD_CHAR);
    gtk_text_view_set_accepts_tab(GTK_TEXT_VIEW(messages), FALSE);
    set_editable(messages, false);
    gtk_text_buffer_create_tag(gtk_text_view_get_buffer(GTK_TEXT_VIEW(messages)), "source", "weight",
                               PANGO_WEIGHT_BOLD, nullptr);
    GtkWidget *message_window = scrolled(messages, true);
    gtk_widget_set_size_request(message_window, -1, 96);
    gtk_container_set_border_width(GTK_CONTAINER(message_window), 4);
    gtk_container_add(GTK_CONTAINER(messages_frame), message_window);
    gtk_box_pack_start(GTK_BOX(self), messages_frame, FALSE, FALSE, 0);
    gtk_widget_show_all(messages_frame);
    // The children are shown once above; from here on a show_all from outside passes the frame by,
    // and show_messages alone decides whether it appears.
    gtk_widget_set_no_show_all(messages_frame, TRUE);

    GtkWidget *frame = gtk_frame_new(lang_get_string("img-msg", "Image Message")),
              *box = gtk_vbox_new(FALSE, 6), *filters = gtk_hbox_new(FALSE, 6);
    gtk_container_set_border_width(GTK_CONTAINER(box), 6);
    gtk_container_add(GTK_CONTAINER(frame), box);
    gtk_box_pack_start(GTK_BOX(box), filters, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(box), scrolled(list, false), TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(self), frame, TRUE, TRUE, 0);
    GtkWidget *first = nullptr;
    for (const auto &[name, bits] : {std::pair(lang_get_string("common", "All"), NOTE_TODO | NOTE_DONE),
                                     {lang_get_string("common", "Done"), int{NOTE_DONE}},
                                     {lang_get_string("common", "Todo"), int{NOTE_TODO}}}) {
        // The first button is made from a null group and so starts one; the others join it. "All"
        // is therefore the active one at the start, which agrees with the initial `filter`.
        GtkWidget *button = gtk_radio_button_new_with_label_from_widget(GTK_RADIO_BUTTON(first), name);
        first = first ? first : button;
        gtk_box_pack_start(GTK_BOX(filters), button, FALSE, FALSE, 0);
        // A switch from "All" to "Done" emits this twice, for the button that goes off and for the
        // one that goes on. Only the active one may set the filter, so the order of the two does
        // not matter.
        on_signal(button, "toggled", [this, button, chosen = bits] {
            if (gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(button)))
                filter = chosen;
            show_chosen();
        });
    }
    gtk_widget_show_all(frame);
    // When a note has just been added, the adjustment still has the old height; the end can be
    // reached only once the list has got its new size. The flag is taken back at once, so that
    // later changes of size leave the user's place alone.
    on_signal(list, "size-allocate", [this] {
        GtkAdjustment *place =
            gtk_container_get_focus_vadjustment(GTK_CONTAINER(gtk_widget_get_parent(list)));
        if (std::exchange(shows_end, false))
            gtk_adjustment_set_value(place,
                                     gtk_adjustment_get_upper(place) - gtk_adjustment_get_page_size(place));
    });
    gtk_widget_hide(messages_frame);
    gtk_widget_set_sensitive(self, FALSE);
    // The texts are read while their widgets are still there. With the notes cleared, a second
    // round finds nothing to save, and a handler that was waiting for an answer can tell by the
    // empty list that it must stop.
    on_signal(self, "destroy", [this] {
        save();
        notes.clear(); // "destroy" may come twice
    });
}

said_about_page clv_img_msg::read() const
{
    // Without a page the notes are an empty list, not an unreadable one, so that this does not
    // look like an error.
    if (id.empty())
        return {};
    return {img_msg_check(capture_path, id), clv_usr_msg_read(file)};
}

// ---- what programs say ----

void clv_img_msg::show_messages()
{
    const img_msg_list &all = shown.by_programs;
    GtkTextBuffer *buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(messages));
    gtk_text_buffer_set_text(buffer, "", -1);
    GtkTextIter end;
    gtk_text_buffer_get_end_iter(buffer, &end);
    for (const img_msg &each : all.messages) {
        // A blank line separates the messages; the first one finds an empty buffer and gets none
        // before it.
        if (gtk_text_buffer_get_char_count(buffer) > 0)
            gtk_text_buffer_insert(buffer, &end, "\n\n", -1);
        // Each insertion moves `end` behind the new text, so the same iterator serves for the
        // whole loop.
        gtk_text_buffer_insert_with_tags_by_name(buffer, &end, clv_str_valid(each.source).c_str(), -1,
                                                 "source", nullptr);
        gtk_text_buffer_insert(buffer, &end, ("\n" + clv_str_valid(each.text)).c_str(), -1);
    }
    // An error replaces even the messages that could be read. Setting the text makes `end`
    // invalid, which is why it is fetched anew below before it is used.
    if (all.error)
        gtk_text_buffer_set_text(buffer, lang_get_string("img_msg", "ERROR: open msg file"), -1);
    gtk_text_buffer_get_start_iter(buffer, &end); // what comes first is read first
    gtk_text_buffer_place_cursor(buffer, &end);
    gtk_widget_set_visible(messages_frame, all.error || !all.messages.empty());
}

// ---- notes ----

std::string heading(const usr_msg &its)
{
    if (its.id == NOTE_NEW)
        return "";
    std::string text = lang_get_string("common", "Comment by") + (": " + its.user);
    if (its.time)
        text += " - " + sprintf_date("%A %d %B %Y %H:%M", its.time);
    return text + " - " +
           (its.state == NOTE_DONE ? lang_get_string("common", "Done") : lang_get_string("common", "Todo"));
}

GtkWidget *clv_img_msg::add_button(GtkWidget *row, const char *label, std::function<void()> act)
{
    GtkWidget *button = gtk_button_new_with_label(label);
    gtk_box_pack_start(GTK_BOX(row), button, FALSE, FALSE, 0);
    on_signal(button, "clicked", std::move(act));
    return button;
}

void clv_img_msg::add(const usr_msg &its)
{
    // The vector owns the note and the handlers below refer to it. They may use it only until load
    // or the "destroy" handler clears the vector.
    note &added = *notes.emplace_back(new note{its.id, its.state, gtk_frame_new(nullptr), text_new()});
    GtkWidget *box = gtk_vbox_new(FALSE, 4), *row = gtk_hbox_new(FALSE, 4),
              *about = gtk_label_new(clv_str_valid(heading(its)).c_str());
    gtk_container_set_border_width(GTK_CONTAINER(box), 4);
    gtk_container_add(GTK_CONTAINER(added.frame), box);
    gtk_box_pack_start(GTK_BOX(box), about, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(box), added.text, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(box), row, FALSE, FALSE, 0);
    gtk_misc_set_alignment(GTK_MISC(about), 0, 0.5);
    gtk_label_set_ellipsize(GTK_LABEL(about), PANGO_ELLIPSIZE_END);
    gtk_widget_set_tooltip_text(about, clv_str_valid(heading(its)).c_str());
    // The note being written has an empty heading; this keeps the show_all at the end from giving
    // it an empty line.
    gtk_widget_set_no_show_all(about, its.id == NOTE_NEW);

    // Filled before the "changed" handler is connected, otherwise every note would count as edited
    // as soon as it is loaded.
    clv_source_view_set_text(added.text, its.text.c_str());
    on_signal(gtk_text_view_get_buffer(GTK_TEXT_VIEW(added.text)), "changed",
              [&added] { added.changed = true; });
    on_event(added.text, "focus-out-event", [this](GdkEvent *) {
        save();
        // False lets the text view handle the loss of focus as well.
        return false;
    });
    const auto set_state = [this, &added](usr_msg_state state) {
        // act rebuilds the list from the file, so typed text has to be there first; if it cannot
        // be stored, the state stays as it is.
        if (save())
            act([&] { return clv_usr_msg_set_state(file, added.id, state); });
    };
    if (its.id == NOTE_NEW) {
        gtk_widget_set_size_request(added.text, -1, 60);
        add_button(row, lang_get_string("common", "Add"), [this, &added] {
            // Taken before act, since the load in it destroys this text view.
            const std::string text = clv_source_view_get_text(added.text);
            if (is_blank(text))
                return;
            act([&] { return clv_usr_msg_add(file, text, modes_get_user()); });
            // After a successful act `added` is gone. load puts the note for writing last, so
            // back() is the fresh one; the list is empty if the file could not be read again.
            if (notes.empty())
                return;
            gtk_widget_grab_focus(notes.back()->text); // for the next one
            shows_end = true;
        });
    } else {
        // Stored notes can only be read until the user presses "Edit", which switches this on and
        // off.
        set_editable(added.text, false);
        GtkWidget *change =
            add_button(row, lang_get_string("common", "Edit"), [this, &added] { edit(added); });
        GtkWidget *done =
            add_button(row, lang_get_string("common", "Done"), [set_state] { set_state(NOTE_DONE); });
        GtkWidget *todo =
            add_button(row, lang_get_string("common", "Todo"), [set_state] { set_state(NOTE_TODO); });
        add_button(row, lang_get_string("common", "Delete"), [this, &added] {
            // Copied, because a load while the question is open would replace the notes and leave
            // `added` without an object.
            const std::string gone = added.id;
            if (!clv_yes_no(self, lang_get_string("common", "Delete Y/N ?")) || notes.empty())
                return;
            // Only the note to be deleted loses its flag; edits of the others are still stored by
            // the save below, before the list is rebuilt.
            for (const auto &each : notes)
                each->changed = each->changed && each->id != gone; // it is not saved once more
            if (save())
                act([&] { return clv_usr_msg_del(file, gone); });
        });
        // A note that is done cannot be edited until it is set back to do, and of the two state
        // buttons only the one that changes something can be pressed.
        const bool is_done = its.state == NOTE_DONE;
        gtk_widget_set_sensitive(change, !is_done);
        gtk_widget_set_sensitive(done, !is_done);
        gtk_widget_set_sensitive(todo, is_done);
    }
    gtk_box_pack_start(GTK_BOX(list), added.frame, FALSE, FALSE, 0);
    // Shows the content only. The frame itself stays hidden until show_chosen has compared the
    // note with the filter.
    gtk_widget_show_all(box);
}

void clv_img_msg::edit(note &which)
{
    // The view's own state serves as the switch: the first press opens the note for typing, the
    // next one closes and stores it.
    const bool on = !gtk_text_view_get_editable(GTK_TEXT_VIEW(which.text));
    set_editable(which.text, on);
    if (on)
        gtk_widget_grab_focus(which.text);
    else
        save();
}

void clv_img_msg::show_chosen()
{
    // With the filter at NOTE_DONE, a note in state NOTE_TODO gives 0 and is hidden. The note for
    // writing has no part in this and stays visible.
    for (const auto &each : notes)
        gtk_widget_set_visible(each->frame, each->id == NOTE_NEW || (each->state & filter) != 0);
}

void clv_img_msg::fail()
{
    is_failing = true;
    clv_status_msg(self, icon_get("dlg_error"), lang_get_string("img_msg", "ERROR: write msg file"));
    is_failing = false;
}

bool clv_img_msg::save()
{
    if (is_failing) // the message takes the focus away from the text, and that saves, too
        return false;
    if (std::ranges::none_of(notes, [](const auto &each) { return each->changed; }))
        return true;
    // Compared before anything is written, because afterwards our own changes would make the file
    // differ from `shown`.
    const bool is_as_shown = read() == shown;
    for (const auto &each : notes) {
        if (!each->changed)
            continue;
        const std::string text = clv_source_view_get_text(each->text);
        const bool has_text = !is_blank(text);
        // Blank text is not stored. For the note being written it deletes the draft; for a stored
        // note nothing is written, so the file keeps the old text, which appears again with the
        // next load.
        if ((has_text || each->id == NOTE_NEW) && !write([&] {
                return has_text ? clv_usr_msg_set_text(file, each->id, text, modes_get_user())
                                : clv_usr_msg_del(file, each->id);
            }))
            return fail(), false;
        // Cleared one by one after each write: if the third of three notes fails, the first two
        // are not written again and the third stays flagged for the next attempt.
        each->changed = false;
    }
    // Taking in our own changes here keeps clv_img_msg_load from mistaking them for somebody
    // else's and rebuilding the list under the user's hands.
    if (is_as_shown) // else somebody else has changed it, too, which is still to be shown
        shown = read();
    return true;
}

bool clv_img_msg::write(const std::function<int()> &change) const
{
    // The functions that change notes report success as 0, while img_page_write wants true from
    // its callback.
    return img_page_write(file, [&change] { return change() == 0; });
}

void clv_img_msg::act(const std::function<int()> &change)
{
    // A failed write leaves the list as it is, with what was typed, and emits no signal.
    if (!write(change))
        return fail();
    load();
    // Comes after load, so that a handler finds the list and `shown` up to date.
    g_signal_emit_by_name(self, "todo_changed");
}

void clv_img_msg::load()
{
    // The list is built from nothing each time. What must survive that is carried over by the
    // note's id: its text, the cursor and the focus.
    std::string written, text; // the note that somebody writes, and goes on with
    int cursor = 0;
    for (const auto &each : notes)
        if (gtk_widget_is_focus(each->text) && gtk_text_view_get_editable(GTK_TEXT_VIEW(each->text))) {
            written = each->id;
            text = clv_source_view_get_text(each->text);
            g_object_get(gtk_text_view_get_buffer(GTK_TEXT_VIEW(each->text)), "cursor-position", &cursor,
                         nullptr);
        }
    // Cleared before the widgets are destroyed: a text that loses its focus on the way calls save,
    // which then finds no note and writes nothing.
    notes.clear();
    gtk_container_foreach(
        GTK_CONTAINER(list), [](GtkWidget *old, gpointer) { gtk_widget_destroy(old); }, nullptr);
    shown = read();
    show_messages();
    const auto &all = shown.by_people;
    // Nothing can be typed without a page, or when its notes cannot be read.
    gtk_widget_set_sensitive(self, !id.empty() && all);
    if (id.empty())
        return;
    if (!all) {
        GtkWidget *error = gtk_label_new(lang_get_string("img_msg", "ERROR: open msg file"));
        gtk_box_pack_start(GTK_BOX(list), error, FALSE, FALSE, 0);
        return gtk_widget_show(error);
    }
    // A draft stored in the file is shown last, wherever it lies there; without one, an empty note
    // takes its place. Code that uses notes.back() relies on this order.
    usr_msg unsent;
    unsent.id = NOTE_NEW;
    for (const usr_msg &each : *all)
        if (each.id == NOTE_NEW)
            unsent = each;
        else
            add(each);
    add(unsent);
    show_chosen();
    for (const auto &each : notes)
        if (each->id == written) {
            // Typed "call back " comes back from the file as "call back"; the blank is put back so
            // that typing can go on. If the stored text differs otherwise, somebody else changed
            // it and the file's text stays.
            if (clv_source_view_get_text(each->text) == clv_str_trim(text)) // stored without its last blank
                clv_source_view_set_text(each->text, text.c_str());
            GtkTextBuffer *buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(each->text));
            GtkTextIter place;
            // An offset beyond a text that has become shorter gives the end of the buffer.
            gtk_text_buffer_get_iter_at_offset(buffer, &place, cursor);
            gtk_text_buffer_place_cursor(buffer, &place);
            set_editable(each->text, true);
            gtk_widget_grab_focus(each->text);
        }
}

} // namespace

GType clv_img_msg_get_type()
{
    static const GType type =
        widget_class<clv_img_msg>("ClvImgMsg", GTK_TYPE_VBOX, [](GtkWidgetClass *klass) {
            g_signal_new("todo_changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                         g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
        });
    return type;
}

GtkWidget *clv_img_msg_new() { return widget_new(clv_img_msg_get_type()); }

bool clv_img_msg_set_file(GtkWidget *page, const std::string &capture_path, const std::string &id)
{
    clv_img_msg &self = self_of(page);
    // Stores into the old page's file, so it has to come before the members change; if it fails,
    // none of them does.
    if (!self.save())
        return false;
    self.capture_path = capture_path;
    self.id = id;
    self.file = id.empty() ? "" : clv_usr_msg_create_file(capture_path, id);
    self.load();
    return true;
}

void clv_img_msg_load(GtkWidget *page)
{
    clv_img_msg &self = self_of(page);
    // Without a difference the widgets stay, and with them cursor and selection. Edits are stored
    // before load would drop them, and if that fails the list is left alone.
    if (self.read() != self.shown && self.save())
        self.load();
}
