/*
 * Records what the user inserts and deletes in a text buffer, and plays it backwards or forwards.
 * The buffer's user-action signals mark off the actions, and its change signals pass each edit to
 * record(). `done_` divides `actions_` into those in effect and those taken back; undo() and
 * redo() move it and apply the edits through change(), while `undoing_` keeps record() from taking
 * these for new ones.
 */
#include "editors/text_undo.h"

#include "dialog/widget_class.h"

#include <gdk/gdkkeysyms.h>

#include <ranges>

namespace
{

// True for one character of UTF-8 that is not ASCII white space, so digits and punctuation count
// too. "é" passes with its two bytes; "ab", " " and an empty text do not.
bool is_letter(const std::string &text)
{
    return g_utf8_next_char(text.c_str()) == text.c_str() + text.size() && !g_ascii_isspace(text[0]);
}

} // namespace

text_undo::text_undo(GtkTextView *view) : view_(view), buffer_(gtk_text_view_get_buffer(view))
{
    // Only flags are set here. The action itself is made by its first edit, so one without edits
    // leaves no empty entry.
    on_signal(buffer_, "begin-user-action", [this] { by_user_ = begins_ = true; });
    on_signal(buffer_, "end-user-action", [this] { by_user_ = false; });
    g_signal_connect_swapped(buffer_, "insert-text",
                             G_CALLBACK(+[](text_undo *self, GtkTextIter *at, const char *text, int length) {
                                 // The handler runs before the buffer's own, so the offset is the
                                 // one before the change. The text need not end in a null, hence
                                 // the length.
                                 self->record({true, gtk_text_iter_get_offset(at),
                                               std::string(text, static_cast<size_t>(length))});
                             }),
                             this);
    g_signal_connect_swapped(buffer_, "delete-range",
                             G_CALLBACK(+[](text_undo *self, GtkTextIter *start, GtkTextIter *end) {
                                 // The text is still in the buffer at this point. A slice keeps a
                                 // character for each embedded object, so its length agrees with
                                 // the offsets.
                                 g_autofree char *text = gtk_text_iter_get_slice(start, end);
                                 self->record({false, gtk_text_iter_get_offset(start), text});
                             }),
                             this);

    on_event(view, "key-press-event", [this](GdkEvent *event) {
        // With Shift or Caps Lock the key arrives as "Z", so it is compared in lower case.
        const guint key = gdk_keyval_to_lower(event->key.keyval), modifiers = event->key.state;
        if (!(modifiers & GDK_CONTROL_MASK) || (key != GDK_KEY_z && key != GDK_KEY_y))
            return false;
        if (key == GDK_KEY_y || modifiers & GDK_SHIFT_MASK)
            redo();
        else
            undo();
        // The key is taken even when there is nothing to undo or redo.
        return true;
    });
    g_signal_connect_swapped(
        view, "populate-popup", G_CALLBACK(+[](text_undo *self, GtkMenuShell *menu) {
            const bool editable = gtk_text_view_get_editable(self->view_);
            const auto add = [&](GtkWidget *item, bool possible) {
                gtk_widget_set_sensitive(item, possible && editable);
                gtk_menu_shell_prepend(menu, item);
                gtk_widget_show(item);
                return item;
            };
            // Each item is put at the top, so they are added from the last to the first: the menu
            // begins with undo, redo and the separator.
            add(gtk_separator_menu_item_new(), false);
            on_signal(add(gtk_image_menu_item_new_from_stock(GTK_STOCK_REDO, nullptr),
                          self->done_ < self->actions_.size()),
                      "activate", [self] { self->redo(); });
            on_signal(add(gtk_image_menu_item_new_from_stock(GTK_STOCK_UNDO, nullptr), self->done_ > 0),
                      "activate", [self] { self->undo(); });
        }),
        this);
}

void text_undo::record(edit done)
{
    if (undoing_)
        return;
    // The stored offsets fit only the text that the recorded edits led to; after a change from
    // elsewhere they would point to wrong places.
    if (!by_user_) {
        actions_.clear();
        done_ = 0;
        return;
    }
    if (begins_) {
        // A new action after an undo drops those that could be redone: with 5 actions and 2 taken
        // back, 3 remain.
        actions_.resize(done_);
        const edit *last = actions_.empty() ? nullptr : &actions_.back().back();
        // A letter joins the action before it when it directly follows the letter inserted last:
        // "b" at 5 after "a" at 4. A space, a pasted text or a letter elsewhere begins a new
        // action, and so does the letter after a space.
        const bool same_word = last && last->insert && done.insert && is_letter(last->text) &&
                               is_letter(done.text) && last->at + 1 == done.at;
        if (!same_word)
            actions_.emplace_back();
        done_ = actions_.size();
        begins_ = false;
    }
    // Later edits of the same user action come here too, so typing over a selection, a deletion
    // and an insertion, is undone in one step.
    actions_.back().push_back(std::move(done));
}

void text_undo::change(const edit &wanted, bool insert)
{
    GtkTextIter start, end;
    gtk_text_buffer_get_iter_at_offset(buffer_, &start, wanted.at);
    if (insert) {
        gtk_text_buffer_insert(buffer_, &start, wanted.text.c_str(), -1);
    } else {
        end = start;
        // Offsets count characters and not bytes, so the length has to as well.
        gtk_text_iter_forward_chars(&end, static_cast<int>(g_utf8_strlen(wanted.text.c_str(), -1)));
        gtk_text_buffer_delete(buffer_, &start, &end);
    }
    // Both calls above leave `start` valid, behind the inserted text or where the deleted text
    // was.
    gtk_text_buffer_place_cursor(buffer_, &start);
}

void text_undo::undo()
{
    if (done_ == 0 || !gtk_text_view_get_editable(view_))
        return;
    undoing_ = true;
    --done_;
    // Backwards, since each offset holds for the text as it was at that edit. If "x" replaced
    // "ab", the "x" is removed first and "ab" is inserted after that.
    for (const edit &one : std::views::reverse(actions_[done_]))
        change(one, !one.insert);
    undoing_ = false;
    gtk_text_view_scroll_mark_onscreen(view_, gtk_text_buffer_get_insert(buffer_));
}

void text_undo::redo()
{
    if (done_ == actions_.size() || !gtk_text_view_get_editable(view_))
        return;
    undoing_ = true;
    // In the order in which they were made, for the same reason that undo() goes backwards.
    for (const edit &one : actions_[done_])
        change(one, one.insert);
    ++done_;
    undoing_ = false;
    gtk_text_view_scroll_mark_onscreen(view_, gtk_text_buffer_get_insert(buffer_));
}
