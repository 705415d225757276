/*
 * Builds the frame widget that shows one item with its key, description and places of use, and
 * with a translation and a comment in each of two languages. Typing only marks the field as
 * changed and calls back; the text itself stays in the view until an update takes it into the
 * item. Showing another item starts with such an update, so the previous item must still be alive
 * at that moment, unless the marks were dropped first. While the views are being filled by the
 * code, a flag keeps that from counting as typing.
 */
#include "clv_text.h"

#include "dialog/dialog_rows.h"
#include "editors/source_view.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "lang_global.h"

#include <algorithm>

namespace
{

constexpr int KEY_HEIGHT = 52, TEXT_HEIGHT = 60, COMMENT_HEIGHT = 40, REFS_WIDTH = 220;

// A translation or comment in one language.
struct text_field {
    GtkWidget *label = nullptr, *view = nullptr;
    bool is_comment = false;
    // Set while typing, cleared once the text is taken, dropped or replaced by another one.
    bool changed = false;
    std::string language; // empty: none is chosen
};

struct clv_text {
    explicit clv_text(GtkWidget *self);
    GtkWidget *language_frame_new(text_field &comment, text_field &translation);
    GtkWidget *refs_frame_new();
    void show_language(size_t number, const std::string &language);
    void show();
    void update();
    void take(text_field &field);

    GtkWidget *description, *key, *key_copy = nullptr, *refs = nullptr; // null: not in this mode
    GtkWidget *frames[2];
    // Language n has its comment at 2 * n and its translation at 2 * n + 1, so the second
    // translation is fields[3]; clv_text_focus counts on this.
    text_field fields[4]; // comment and translation of the first language, then of the second
    std::function<void()> on_changed;
    bool is_filling = false;
    // Read for its name whenever there is an item, so it may be null only together with the item.
    const edit_t *group = nullptr;
    item_t *item = nullptr;
};

GtkWidget *scrolled_view_new(GtkWidget *view, int height)
{
    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_shadow_type(GTK_SCROLLED_WINDOW(scrolled), GTK_SHADOW_IN);
    gtk_container_add(GTK_CONTAINER(scrolled), view);
    gtk_widget_set_size_request(scrolled, -1, height);
    return scrolled;
}

// To be read and copied; the keys pass it by.
GtkWidget *read_only_view_new()
{
    GtkWidget *view = gtk_text_view_new();
    gtk_text_view_set_editable(GTK_TEXT_VIEW(view), FALSE);
    gtk_text_view_set_cursor_visible(GTK_TEXT_VIEW(view), FALSE);
    gtk_text_view_set_accepts_tab(GTK_TEXT_VIEW(view), FALSE);
    gtk_text_view_set_wrap_mode(GTK_TEXT_VIEW(view), GTK_WRAP_WORD_CHAR);
    gtk_text_view_set_left_margin(GTK_TEXT_VIEW(view), 4);
    gtk_widget_set_can_focus(view, FALSE);
    return view;
}

void set_text(GtkWidget *view, const std::string &text)
{
    // GTK accepts only valid UTF-8 here, hence the detour through clv_str_valid.
    gtk_text_buffer_set_text(gtk_text_view_get_buffer(GTK_TEXT_VIEW(view)), clv_str_valid(text).c_str(), -1);
}

clv_text::clv_text(GtkWidget *self)
{
    GtkWidget *row = gtk_hbox_new(FALSE, 2), *column = gtk_vbox_new(FALSE, 2);
    gtk_frame_set_shadow_type(GTK_FRAME(self), GTK_SHADOW_NONE);
    gtk_container_add(GTK_CONTAINER(self), row);
    gtk_box_pack_start(GTK_BOX(row), column, TRUE, TRUE, 2);

    description = gtk_label_new(nullptr);
    gtk_misc_set_alignment(GTK_MISC(description), 0, 0.5);
    gtk_label_set_ellipsize(GTK_LABEL(description), PANGO_ELLIPSIZE_END);
    gtk_box_pack_start(GTK_BOX(column), description, FALSE, FALSE, 2);
    key = read_only_view_new(); // English texts can be long
    gtk_box_pack_start(GTK_BOX(column), scrolled_view_new(key, KEY_HEIGHT), FALSE, FALSE, 2);
    if (LANG_GLOBAL.mode == 2) {
        key_copy = gtk_entry_new();
        gtk_editable_set_editable(GTK_EDITABLE(key_copy), FALSE);
        gtk_box_pack_start(GTK_BOX(column), key_copy, FALSE, FALSE, 2);
    }
    for (size_t i = 0; i < 2; ++i) {
        frames[i] = language_frame_new(fields[2 * i], fields[2 * i + 1]);
        gtk_box_pack_start(GTK_BOX(column), frames[i], TRUE, TRUE, 2);
    }
    if (LANG_GLOBAL.mode)
        gtk_box_pack_start(GTK_BOX(row), refs_frame_new(), FALSE, TRUE, 2);
    gtk_widget_show_all(row);
    // This has to follow gtk_widget_show_all, which would skip these widgets and their children if
    // the flag were set already. From now on a show_all of the whole window leaves them alone, and
    // only show and show_language decide whether they are visible.
    for (GtkWidget *of_an_item : {description, frames[0], frames[1]}) {
        gtk_widget_set_no_show_all(of_an_item, TRUE);
        gtk_widget_hide(of_an_item);
    }
}

// The translation comes first: it is what most of the work is.
GtkWidget *clv_text::language_frame_new(text_field &comment, text_field &translation)
{
    GtkWidget *box = gtk_vbox_new(FALSE, 2);
    comment.is_comment = true;
    for (text_field *field : {&translation, &comment}) {
        field->label = gtk_label_new(nullptr);
        gtk_misc_set_alignment(GTK_MISC(field->label), 0, 0.5);
        field->view = clv_source_view_new();
        gtk_text_view_set_wrap_mode(GTK_TEXT_VIEW(field->view), GTK_WRAP_WORD_CHAR);
        gtk_text_view_set_accepts_tab(GTK_TEXT_VIEW(field->view), FALSE); // it leads to the next field
        // The handler keeps the address of the field, so the fields must stay where they are for
        // as long as the buffer can emit.
        on_signal(gtk_text_view_get_buffer(GTK_TEXT_VIEW(field->view)), "changed", [this, field] {
            if (is_filling)
                return;
            field->changed = true;
            if (on_changed)
                on_changed();
        });
        gtk_box_pack_start(GTK_BOX(box), field->label, FALSE, FALSE, 0);
        // Spare height goes to the translation; the comment keeps the height it asks for.
        gtk_box_pack_start(GTK_BOX(box),
                           scrolled_view_new(field->view, field->is_comment ? COMMENT_HEIGHT : TEXT_HEIGHT),
                           !field->is_comment, TRUE, 0);
    }
    return clv_frame_new(nullptr, box);
}

GtkWidget *clv_text::refs_frame_new()
{
    refs = read_only_view_new();
    GtkWidget *frame = clv_frame_new(lang_get_string("text", "Used in"), scrolled_view_new(refs, -1));
    gtk_widget_set_size_request(frame, REFS_WIDTH, -1);
    return frame;
}

// Call this with is_filling set: putting text into the views makes their buffers emit "changed",
// which would mark the fields again right after the reset here.
void clv_text::show_language(size_t number, const std::string &language)
{
    gtk_widget_set_visible(frames[number], item && !language.empty());
    // std::ref makes the loop work on the fields themselves; a list of plain fields would hold
    // constant copies.
    for (text_field &field : {std::ref(fields[2 * number]), std::ref(fields[2 * number + 1])}) {
        field.language = language;
        field.changed = false;
        const char *kind =
            field.is_comment ? lang_get_string("text", "Comment") : lang_get_string("text", "Translation");
        gtk_label_set_text(GTK_LABEL(field.label), clv_str_valid(kind + (" \"" + language + '"')).c_str());
        const lang_entry_t *entry =
            item ? misc_select_lang_entry(field.is_comment ? item->comments : item->langs, language)
                 : nullptr;
        clv_source_view_set_text(field.view, misc_text_of(entry).c_str());
    }
}

// The item's own texts.
void clv_text::show()
{
    std::string title, places;
    if (item) {
        // Position 12 of the item "Open" in the group "main" gives "(12)  main:Open".
        title = '(' + std::to_string(item->pos) + ")  " + group->name + ':' + item->name;
        for (const std::string &place : item->refs)
            places += place + '\n';
    }
    gtk_label_set_text(GTK_LABEL(description), item ? clv_str_valid(item->description).c_str() : "");
    gtk_widget_set_visible(description, item && !item->description.empty());
    set_text(key, title);
    if (key_copy)
        gtk_entry_set_text(GTK_ENTRY(key_copy), item ? clv_str_valid(item->name).c_str() : "");
    if (refs)
        set_text(refs, places);
}

// Without an item there is nowhere to put the text, and nothing happens. Otherwise only marked
// fields are written, so languages that were merely looked at leave the item as it is.
void clv_text::update()
{
    if (item)
        for (text_field &field : fields)
            if (field.changed)
                take(field);
}

// Needs an item, which update has checked. The item counts as changed even if the user typed the
// old text again, as nothing is compared here. The item's name goes along for a translation, but
// not for a comment.
void clv_text::take(text_field &field)
{
    field.changed = false;
    item->changed = true;
    misc_set_lang_text(field.is_comment ? item->comments : item->langs, field.language,
                       clv_source_view_get_text(field.view), field.is_comment ? "" : item->name);
}

clv_text &self_of(GtkWidget *text) { return members<clv_text>(text); }

} // namespace

GType clv_text_get_type()
{
    // GObject lets a type name be registered only once, so the result is kept for later calls.
    static const GType type = widget_class<clv_text>("Clvtext", GTK_TYPE_FRAME);
    return type;
}

GtkWidget *clv_text_new(std::function<void()> changed)
{
    GtkWidget *text = widget_new(clv_text_get_type());
    // The callback arrives after the constructor has connected the signals, which is why the
    // handler tests it before the call.
    self_of(text).on_changed = std::move(changed);
    return text;
}

void clv_text_set(GtkWidget *text, const edit_langs &shown, const edit_t *group, item_t *item)
{
    clv_text &self = self_of(text);
    // Comes first, while the item and the languages of the fields are still the old ones; later,
    // the typed text would land in the new item.
    self.update();
    self.group = group;
    self.item = item;
    self.is_filling = true;
    self.show();
    self.show_language(0, shown.first);
    self.show_language(1, shown.second);
    self.is_filling = false;
}

void clv_text_focus(GtkWidget *text, const group_t &table)
{
    const text_field &first = self_of(text).fields[1], &second = self_of(text).fields[3];
    // The default language is only there to be read.
    const bool is_second = !second.language.empty() && first.language == table.default_lang;
    gtk_widget_grab_focus(is_second ? second.view : first.view);
}

void clv_text_update(GtkWidget *text) { self_of(text).update(); }

void clv_text_drop(GtkWidget *text)
{
    // The views keep showing the typed text; only the marks go. Do this before clv_text_set, whose
    // update would otherwise write the old text over the new one. If the user types again without
    // a new fill, the whole content of that view is taken, including what was dropped here.
    for (text_field &field : self_of(text).fields)
        field.changed = false;
}
