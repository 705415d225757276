/*
 * Keeps boxes beside a page that the user opens and closes with an arrow button, and shares the
 * width of a row among them. A box stores what the user wants; the row decides in each allocation
 * whether there is room for it, and a box is open only if both agree. The row serves the box
 * opened last first, by a counter that all boxes share. The user's choice is kept per workspace
 * and loaded again when the box is shown or a signal asks for it.
 */
#include "script/clv_var_box.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_status.h"
#include "foundation/lang.h"
#include "platform/gui_call.h"
#include "script/signal_command.h"

#include <algorithm>
#include <functional>
#include <string>
#include <utility>
#include <vector>

namespace
{

int last_opened = 0; // by the user: a number for each time

void tell_no_room(bool on)
{
    gui_post([on] { // windows cannot open now
        const char *const text =
            lang_get_string("common", "There is no room for it. Show fewer pages at a time.");
        // The message is taken back by its text, so both ways use the same string.
        if (on)
            clv_status_put(nullptr, text, CLV_STATUS_DISPLAY | CLV_STATUS_INFO);
        else
            clv_status_take_back(text);
    });
}

struct clv_var_box {
    explicit clv_var_box(GtkWidget *self);
    ~clv_var_box()
    {
        if (is_refused) // fewer pages have boxes of their own
            tell_no_room(false);
    }

    GtkWidget *content = gtk_vbox_new(FALSE, 0), *button = gtk_button_new_with_label("<");
    std::string name = "VarBox";
    clv_var_box_pos position = VAR_BOX_BUTTON_LAST;
    bool closed = true, closed_at_first = true, hide = false, kept = false;
    bool has_room = true;
    bool is_held = false;    // it has none, but somebody types in it
    int opened = 0;          // of last_opened; 0: not by the user
    bool is_new = false;     // he has opened it just now
    bool is_refused = false; // and was told that there is none

    bool is_open() const { return !closed && has_room; }
    // For the workspace "a" and the default name this is "workspace-a.VarBoxClose". Boxes of the
    // same name share their state.
    std::string key() const { return "workspace-" + global_prop.workspace + "." + name + "Close"; }
};

clv_var_box &self_of(GtkWidget *box) { return members<clv_var_box>(box); }

// The arrow points to where the edge of the content will go.
void apply(GtkWidget *box)
{
    const clv_var_box &self = self_of(box);
    if (self.hide)
        return gtk_widget_hide(box);
    // With the button last, an open box shows "<" and a closed one ">"; with the button first it
    // is the other way round.
    gtk_button_set_label(GTK_BUTTON(self.button),
                         self.is_open() != (self.position == VAR_BOX_BUTTON_FIRST) ? "<" : ">");
    gtk_widget_set_visible(self.content, self.is_open());
    gtk_widget_set_visible(self.button, !KVN_ENV.var_box_hide_open_close);
}

clv_var_box::clv_var_box(GtkWidget *self)
{
    gtk_box_pack_start(GTK_BOX(self), content, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(self), button, FALSE, FALSE, 0);
    gtk_widget_set_tooltip_text(button, lang_get_string("common", "Open/Close"));
    gtk_button_set_relief(GTK_BUTTON(button), GTK_RELIEF_NONE);
    gtk_button_set_focus_on_click(GTK_BUTTON(button), FALSE);
    gtk_widget_show(button);

    on_signal(button, "clicked", [self] {
        clv_var_box &its = self_of(self);
        // A box that is closed only for lack of room counts as not open. A click on it gives it
        // the newest number, and so the first claim on the room.
        its.is_new = !its.is_open();
        its.opened = its.is_new ? ++last_opened : 0;
        clv_var_box_set_close(self, !its.is_new);
        if (its.kept || KVN_ENV.save_workspace_immediately)
            clv_var_box_workspace_save(self);
    });
    // Whoever shows a window with all that is in it does not mean what the user has closed.
    for (GtkWidget *part : {content, button})
        on_signal(part, "show", [self] { apply(self); });
    for (const char *shown : {"show", "realize"})
        on_signal(self, shown, [self] { clv_var_box_workspace_load(self); });

    // The child is null when the keyboard leaves the content. A box that was open only because of
    // it then has to be judged again by its row.
    g_signal_connect(content, "set-focus-child",
                     G_CALLBACK(+[](GtkWidget *, GtkWidget *child, GtkWidget *box) {
                         if (!child && self_of(box).is_held)
                             gtk_widget_queue_resize(box);
                     }),
                     self);

    const auto load = [self] { clv_var_box_workspace_load(self); };
    kvn_script_signal_follow(self, {{"signal-workspace-save", [self] { clv_var_box_workspace_save(self); }},
                                    {"signal-workspace-load", load},
                                    {"signal-kvn-properties-changed", load}});
}

} // namespace

GType clv_var_box_get_type()
{
    static const GType type = widget_class<clv_var_box>("ClvVarBox", GTK_TYPE_HBOX);
    return type;
}

// Both kinds are the same horizontal box with a vertical content; they differ in the name of their
// type.
GtkWidget *clv_var_hbox_new() { return widget_new(widget_subclass("ClvVarHBox", clv_var_box_get_type())); }

GtkWidget *clv_var_vbox_new() { return widget_new(widget_subclass("ClvVarVBox", clv_var_box_get_type())); }

void clv_var_box_pack_start(GtkWidget *box, GtkWidget *child, bool expand, bool fill, unsigned padding)
{
    gtk_box_pack_start(GTK_BOX(self_of(box).content), child, expand, fill, padding);
}

void clv_var_box_set_pos(GtkWidget *box, clv_var_box_pos position)
{
    self_of(box).position = position;
    // The position serves as the child index for GTK too.
    gtk_box_reorder_child(GTK_BOX(box), self_of(box).button, position);
    apply(box);
}

// Loads nothing: name and default count from the next load on, such as when the box is shown.
void clv_var_box_set_cfg_name(GtkWidget *box, const char *name, bool closed)
{
    self_of(box).name = name ? name : "VarBox";
    self_of(box).closed_at_first = closed;
}

void clv_var_box_set_tooltip(GtkWidget *box, const char *text)
{
    gtk_widget_set_tooltip_text(self_of(box).button, text ? text : lang_get_string("common", "Open/Close"));
}

// Takes effect with the next apply(), for instance when somebody shows the box.
void clv_var_box_set_hide(GtkWidget *box, bool hide) { self_of(box).hide = hide; }

bool clv_var_box_get_hide(GtkWidget *box) { return self_of(box).hide; }

void clv_var_box_set_close(GtkWidget *box, bool closed)
{
    self_of(box).closed = closed;
    apply(box);
}

// Opens the box if the other one is open, and never closes it. As the newest it gets room first,
// but without is_new the user is not told when there is none.
void clv_var_box_follow(GtkWidget *box, GtkWidget *other)
{
    if (!box || !other || !self_of(other).is_open())
        return;
    self_of(box).opened = ++last_opened;
    clv_var_box_set_close(box, false);
    gtk_widget_queue_resize(box); // its row finds room for it
}

void clv_var_box_set_kept(GtkWidget *box) { self_of(box).kept = true; }

void clv_var_box_set_word(GtkWidget *box, const char *word)
{
    GtkWidget *const label = gtk_label_new(word);
    gtk_label_set_angle(GTK_LABEL(label), 90);
    gtk_button_set_image(GTK_BUTTON(self_of(box).button), label);
    gtk_button_set_image_position(GTK_BUTTON(self_of(box).button), GTK_POS_BOTTOM);
}

void clv_var_box_workspace_load(GtkWidget *box)
{
    const clv_var_box &self = self_of(box);
    // The opening number stays as it is, so a box opened from the workspace alone comes after
    // those that the user has opened.
    clv_var_box_set_close(box, kvn_env_cfg_get_int(self.key().c_str(), self.closed_at_first) != 0);
}

void clv_var_box_workspace_save(GtkWidget *box)
{
    // Stores the user's choice and not is_open(): a box without room is saved as open.
    kvn_env_cfg_set_int(self_of(box).key().c_str(), self_of(box).closed);
    kvn_env_cfg_write();
}

// ---- beside a page that needs room ----

namespace
{

struct clv_var_row {
    explicit clv_var_row(GtkWidget *) {}
    // The width held back for the page before any content gets some.
    int least = 0;
    int bare_since = -1; // boxes that were opened before are closed
};

GtkWidgetClass *hbox_class() { return GTK_WIDGET_CLASS(g_type_class_peek(GTK_TYPE_HBOX)); }

// Also measures a content that is hidden, which share_out() needs before it can open it.
int width_of(GtkWidget *widget)
{
    GtkRequisition size;
    gtk_widget_size_request(widget, &size);
    return size.width;
}

std::vector<GtkWidget *> boxes_of(GtkWidget *row)
{
    std::vector<GtkWidget *> boxes;
    g_autoptr(GList) children = gtk_container_get_children(GTK_CONTAINER(row));
    for (GList *each = children; each; each = each->next)
        if (CLV_IS_VAR_BOX(each->data) && gtk_widget_get_visible(GTK_WIDGET(each->data)))
            boxes.push_back(GTK_WIDGET(each->data));
    // Newest first. Those with the same number, such as 0, keep their order in the row.
    std::ranges::stable_sort(boxes, std::greater(), [](GtkWidget *box) { return self_of(box).opened; });
    return boxes;
}

bool has_keyboard(GtkWidget *part)
{
    GtkWidget *const top = gtk_widget_get_toplevel(part);
    GtkWidget *const focus = GTK_IS_WINDOW(top) ? gtk_window_get_focus(GTK_WINDOW(top)) : nullptr;
    return focus && gtk_widget_is_ancestor(focus, part);
}

// What the boxes hold widens no window: it takes its place from the page.
void ask_for_less(GtkWidget *row, GtkRequisition *size)
{
    // With a page of 600, a button of 20 and an open content of 250, GTK's box asks for 870 and
    // the row for 620.
    hbox_class()->size_request(row, size);
    for (GtkWidget *const box : boxes_of(row))
        if (gtk_widget_get_visible(self_of(box).content))
            size->width -= width_of(self_of(box).content);
}

void share_out(GtkWidget *row, GtkAllocation *place)
{
    GtkRequisition closed, whole;
    const std::vector<GtkWidget *> boxes = boxes_of(row);
    // For 1000 wide, a least width of 600 and two buttons of 20, the contents have 360. A newest
    // one of 250 fits and leaves 110; an older one of 200 does not, but a still older one of 100
    // would.
    int room = place->width - members<clv_var_row>(row).least;
    for (GtkWidget *const box : boxes)
        room -= width_of(self_of(box).button);
    for (GtkWidget *const box : boxes) {
        clv_var_box &self = self_of(box);
        const int width = self.closed ? 0 : width_of(self.content);
        // The room may be negative in a narrow window or after a held box. Counted as 0, it still
        // lets a closed box fit, as that needs no width.
        const bool is_wanted = self.opened > members<clv_var_row>(row).bare_since,
                   fits = is_wanted && width <= std::max(room, 0);
        self.is_held = is_wanted && !fits && self.is_open() &&
                       has_keyboard(self.content); // his next letters would be lost
        // Only a change is applied, as showing or hiding a content asks GTK for a new layout.
        if (const bool stays = fits || self.is_held; std::exchange(self.has_room, stays) != stays)
            apply(box);
        // The user is told just once for each click. The message goes when the box gets room or is
        // closed.
        if (std::exchange(self.is_new, false) && width > std::max(room, 0))
            tell_no_room(self.is_refused = true);
        else if (self.is_refused && (self.has_room || self.closed))
            tell_no_room(self.is_refused = false);
        room -= self.has_room ? width : 0;
    }
    // Measured again, as contents may have come or gone. GTK's box gives its expanding children
    // the place minus the request: 1000 minus 870 is 130. With the row's own 620 it would be 380,
    // and the children would run 250 beyond the place. The smaller request is put back afterwards.
    hbox_class()->size_request(row, &whole);
    closed = std::exchange(row->requisition, whole); // by which its class shares out what there is
    hbox_class()->size_allocate(row, place);
    row->requisition = closed;
}

} // namespace

GtkWidget *clv_var_row_new(int least)
{
    static const GType type =
        widget_class<clv_var_row>("ClvVarRow", GTK_TYPE_HBOX, [](GtkWidgetClass *klass) {
            klass->size_request = ask_for_less;
            klass->size_allocate = share_out;
        });
    GtkWidget *const row = widget_new(type);
    members<clv_var_row>(row).least = least;
    return row;
}

// Goes through the whole tree below the widget. With last_opened at 3, boxes numbered 0 to 3 lose
// their room, while the next one opened gets 4 and may show. Their own closed state is not
// touched, so switching it off brings them back where they fit.
void clv_var_row_set_bare(GtkWidget *widget, bool on)
{
    // Before the first row is made the name has no type, and the test is false.
    if (g_type_is_a(G_OBJECT_TYPE(widget), g_type_from_name("ClvVarRow"))) {
        members<clv_var_row>(widget).bare_since = on ? last_opened : -1;
        gtk_widget_queue_resize(widget);
    }
    if (GTK_IS_CONTAINER(widget))
        gtk_container_foreach(
            GTK_CONTAINER(widget),
            [](GtkWidget *child, gpointer is_on) { clv_var_row_set_bare(child, is_on != nullptr); },
            GINT_TO_POINTER(on));
}
