/*
 * Packs a page's drawing area into a frame with side boxes, a status line and a row for the user's
 * buttons, and keeps these in step with settings, grid size, active state and fullscreen. The
 * constructor makes the widgets, has build() pack them, and then connects signals and callbacks
 * that lead back into the object. Functions that take the widget find that object with view_of()
 * and change its members. Which side boxes are seen is worked out afresh from those members in
 * show_side_boxes(), so a change that bears on it has to be followed by that call. destroy() cuts
 * the callbacks and clears widget pointers, which is why later code tests them for null.
 */
#include "view/clv_view_members.h"

#include "config/kvn_env.h"
#include "foundation/lang.h"
#include "script/clv_script.h"
#include "script/clv_var_box.h"
#include "script/script_signal.h"
#include "script/signal_command.h"
#include "script/signal_properties.h"

#include <algorithm>

// ---- the layer that the page and its magnifiers lie on ----

namespace
{

// With a window of its own the layer is the origin for its children's coordinates, and they are
// clipped at its edge. place_children relies on this.
struct view_layer {
    explicit view_layer(GtkWidget *self) { gtk_fixed_set_has_window(GTK_FIXED(self), TRUE); }
};

// The page comes first, and fills it.
void place_children(GtkWidget *layer, GtkAllocation *place)
{
    // This replaces the size_allocate of GtkFixed altogether, so the allocation has to be stored
    // here and the window moved by hand.
    layer->allocation = *place;
    // Before it is realized the layer has no window to move; the stored allocation is enough until
    // then.
    if (gtk_widget_get_realized(layer))
        gdk_window_move_resize(gtk_widget_get_window(layer), place->x, place->y, place->width, place->height);
    // GtkFixed keeps its children in the order in which they were put, so the head of the list is
    // the drawing area that build() puts first.
    for (GList *each = GTK_FIXED(layer)->children; each; each = each->next) {
        const auto *const child = static_cast<GtkFixedChild *>(each->data);
        GtkRequisition wanted; // with the size that was set for it
        gtk_widget_get_child_requisition(child->widget, &wanted);
        // The position is not offset by place->x and place->y, because the layer has its own
        // window: with the layer at (200, 40), a child put at (10, 10) still gets (10, 10).
        GtkAllocation there{child->x, child->y, wanted.width, wanted.height};
        // The page takes the whole layer whatever size it asks for, while the children after it
        // keep their own position and requested size.
        if (each == GTK_FIXED(layer)->children)
            there = {0, 0, place->width, place->height};
        gtk_widget_size_allocate(child->widget, &there);
    }
}

GtkWidget *view_layer_new()
{
    // The type is registered once and kept in the static. The override goes into the class of this
    // type, so other GtkFixed widgets keep their usual layout.
    static const GType type = widget_class<view_layer>(
        "ClvViewLayer", GTK_TYPE_FIXED, [](GtkWidgetClass *klass) { klass->size_allocate = place_children; });
    return widget_new(type);
}

constexpr int LEAST_PAGE = 300; // a side box that would leave it less closes

GtkWidget *side_box_new(const char *tooltip, clv_var_box_pos position)
{
    GtkWidget *const box = clv_var_hbox_new();
    clv_var_box_set_tooltip(box, tooltip);
    clv_var_box_set_pos(box, position);
    clv_var_box_set_hide(box, true); // until there is something in it
    return box;
}

} // namespace

// ---- construction ----

clv_view::clv_view(GtkWidget *its_self)
    : self(its_self),
      group(kvn_script_get_signal_group_id("View")),
      content(gtk_vbox_new(FALSE, 0)),
      top_place(gtk_event_box_new()),
      main_row(clv_var_row_new(LEAST_PAGE)),
      sidebar_box(side_box_new(lang_get_string("kvn", "Open/Close Sidebar"), VAR_BOX_BUTTON_LAST)),
      left_box(side_box_new(lang_get_string("view", "Open/Close Tools"), VAR_BOX_BUTTON_LAST)),
      color_frame(gtk_event_box_new()),
      inside(gtk_alignment_new(0, 0, 1, 1)),
      layer(view_layer_new()),
      draw(clv_draw_new()),
      held_draw(hold_widget(draw)),
      hotkey_row(gtk_hbox_new(TRUE, 0)),
      page(draw)
{
    // The widgets are packed before any handler is connected, so that no handler meets a
    // half-built view.
    build();
    page.changed = [this](view_page_event event) { page_changed(event); };

    listen_to_group();
    kvn_script_signal_follow(self, {{"signal-kvn-properties-changed", [this] { read_settings(); }},
                                    {"signal-view-destroy-fullscreen", [this] { close_fullscreen(); }},
                                    {"signal-kvn-load-user-view", [this] { load_user_view(); }}});
    on_signal(self, "show", [this] { read_settings(); });
    // show_active() takes its colour from the widget's style, which is attached to the screen by
    // the time of "realize".
    on_signal(self, "realize", [this] { show_active(); });
    on_signal(self, "destroy", [this] { destroy(); });

    // The view takes the focus before the menu opens, so the window has already turned to this
    // page. That callback belongs to the window and may close the view, hence the test with
    // is_gone(). A double click also sends GDK_2BUTTON_PRESS, which the test of the type keeps
    // from opening a menu. Returning false lets the drawing area handle the click as well.
    on_event(draw, "button-press-event", [this](GdkEvent *event) {
        clv_view_set_focus(self);
        if (event->type == GDK_BUTTON_PRESS && event->button.button == 3 && !is_gone(self))
            open_menu(event->button);
        return false;
    });
    clv_draw_set_mode_func(draw, [this](unsigned mode) { show_mode(mode); });
    // `this` is the key of the listener; destroy() has to pass the same one to remove it.
    tool_root_listen(clv_draw_get_tool_root(draw), this, [this](tool_event event, tool *) {
        if (event == TOOL_ADDED || event == TOOL_REMOVED)
            show_drawn();
    });
    on_event(draw, "scroll-event", [this](GdkEvent *event) { return scroll(event->scroll); });
    clv_draw_set_active_tool(draw, SELECT_MOVE);
    clv_draw_set_magnifier_func(draw, [this](screen_point at) { open_magnifier(at); });
    clv_draw_set_followed_func(draw, [this] { show_zoom(); });
}

// From top to bottom the content holds top_place, main_row, the status line and hotkey_row, and
// main_row alone takes spare height. Within main_row the two side boxes stand left of the page,
// which takes the spare width.
void clv_view::build()
{
    gtk_frame_set_shadow_type(GTK_FRAME(self), GTK_SHADOW_NONE);
    gtk_container_add(GTK_CONTAINER(self), content);
    gtk_box_pack_start(GTK_BOX(content), top_place, FALSE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(content), main_row, TRUE, TRUE, 0);

    gtk_widget_set_name(top_place, "view_top_frame");
    clv_var_box_set_cfg_name(sidebar_box, "ViewSidebar");
    clv_var_box_set_word(left_box, lang_get_string("view", "Tools"));
    gtk_box_pack_start(GTK_BOX(main_row), sidebar_box, FALSE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(main_row), left_box, FALSE, TRUE, 0);

    gtk_widget_set_name(color_frame, "view_color_frame");
    // These 3 pixels let color_frame show as a border around the page, and show_active() colours
    // it for the active view. clv_view_set_place() sets them to 0.
    gtk_alignment_set_padding(GTK_ALIGNMENT(inside), 3, 3, 3, 3);
    gtk_container_add(GTK_CONTAINER(color_frame), inside);
    gtk_container_add(GTK_CONTAINER(inside), layer);
    // This has to stay the first child put into the layer, since place_children stretches the
    // first one over all of it.
    gtk_fixed_put(GTK_FIXED(layer), draw, 0, 0);
    gtk_box_pack_start(GTK_BOX(main_row), color_frame, TRUE, TRUE, 0);

    // build_status() packs its box into content itself, so the place of this call puts the line
    // between the page and the hotkeys.
    build_status();
    gtk_box_pack_start(GTK_BOX(content), hotkey_row, FALSE, TRUE, 0);
    gtk_widget_show_all(content);
}

void clv_view::build_status()
{
    status = gtk_vbox_new(FALSE, 2);
    name_row = gtk_hbox_new(FALSE, 0);
    gtk_box_pack_start(GTK_BOX(name_row), counter = gtk_label_new(nullptr), FALSE, TRUE, 4);
    gtk_box_pack_start(GTK_BOX(name_row), name_label = gtk_label_new(nullptr), TRUE, TRUE, 4);
    gtk_label_set_ellipsize(GTK_LABEL(name_label), PANGO_ELLIPSIZE_MIDDLE);
    // The labels are shown first and the row is hidden after them, so showing the row alone is
    // enough later. Without the no-show-all flag, the gtk_widget_show_all() at the end of build()
    // would bring the empty row up.
    gtk_widget_show_all(name_row);
    gtk_widget_hide(name_row); // until it has something to say
    gtk_widget_set_no_show_all(name_row, TRUE);
    gtk_box_pack_start(GTK_BOX(status), name_row, FALSE, TRUE, 0);

    edit = gtk_entry_new();
    gtk_widget_set_tooltip_text(edit,
                                lang_get_string("view", "User defined image name (variable user_name)"));
    on_signal(edit, "changed", [this] { g_signal_emit_by_name(self, "edit_name_changed"); });
    gtk_box_pack_start(GTK_BOX(status), edit, FALSE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(content), status, FALSE, TRUE, 2);
}

// GTK may emit "destroy" more than once for a widget, so what is released here must bear a second
// run: ids and pointers are cleared as they are used.
void clv_view::destroy()
{
    // The callback goes first, so that nothing that happens while the page stops can reach
    // page_changed() in a view that is being taken apart.
    page.changed = nullptr;
    page.stop();
    if (busy_timer)
        g_source_remove(std::exchange(busy_timer, 0));
    // A pop-up menu is not a child of the view, so it does not go with the view's own widgets.
    if (menu)
        gtk_widget_destroy(menu);
    // The pointer is cleared before the window is destroyed, so handlers that run meanwhile find
    // no fullscreen window.
    if (fullscreen)
        gtk_widget_destroy(std::exchange(fullscreen, nullptr)); // and all that is in it
    clv_draw_set_mode_func(draw, nullptr);
    tool_root_unlisten(clv_draw_get_tool_root(draw), this);
    // The object can still be called after its widgets have gone; show_side_boxes(),
    // name_side_boxes() and the var box functions skip a box that is null.
    for (GtkWidget **const each : {&top, &top_row, &sidebar_box, &sidebar, &left_box, &left, &tool_box_side,
                                   &tool_box, &mask_combo, &status, &edit, &hotkeys, &menu})
        *each = nullptr;
}

// ---- its window ----

void clv_view::read_settings()
{
    only_active_has_tools = kvn_env_cfg_get_int("KvnProperties.DisplayToolsInActiveViewer", 0) != 0;
    // A window that has called clv_view_set_display_preview() has decided for itself, and the
    // user's setting no longer changes it.
    if (!preview_is_fixed)
        set_display_preview(kvn_env_cfg_get_int("KvnProperties.DisplayPreviewImage", 0) != 0);
    show_side_boxes();
}

void clv_view::set_display_preview(bool on)
{
    const bool fits = !on || clv_draw_get_fit(draw) != FIT_ZOOM; // zoomed, a preview has too few pixels
    // The exchange stands left of && so that the new value is stored even when nothing is
    // reloaded. Switching on while zoomed keeps the picture and just sets the flag; switching off
    // reloads the image, whatever the fit.
    if (std::exchange(page.display_preview, on) != on && fits)
        page.reload(on ? VIEW_PREVIEW : VIEW_IMAGE);
}

// Tools need room: a grid of small pages has none. Fullscreen mode shows what the user opens there.
void clv_view::show_side_boxes()
{
    // Without fullscreen or APP_TOOL, a grid of 2 by 1 has room, but 3 by 1 and 2 by 2 have none.
    // With only_active_has_tools set, an inactive view has none either.
    const bool has_room =
        fullscreen || app == APP_TOOL || (columns <= 2 && rows <= 1 && (is_active || !only_active_has_tools));
    // The hide flag of the box serves as the record of its last state: a box already as wanted is
    // left alone, and otherwise flag and visibility change together.
    const auto show = [](GtkWidget *box, bool on) {
        if (!box || clv_var_box_get_hide(box) == !on)
            return;
        clv_var_box_set_hide(box, !on);
        gtk_widget_set_visible(box, on);
    };
    show(left_box, has_room && left);
    show(tool_box_side, has_room);
    show(sidebar_box, fullscreen && sidebar);
}

// Has to run again when the name or fullscreen changes. With cfg_name "MyWindow" the boxes are
// called "MyWindow.Tools" and "MyWindow.ToolBox"; in fullscreen the names are the same for all
// views, which thus share one state there.
void clv_view::name_side_boxes()
{
    const auto rename = [this](GtkWidget *box, const char *ending, const char *in_fullscreen) {
        if (!box || (cfg_name.empty() && !fullscreen))
            return;
        // The joined string is a temporary, so its pointer holds just for the length of this call.
        clv_var_box_set_cfg_name(box, fullscreen ? in_fullscreen : (cfg_name + ending).c_str());
        // The name selects what is stored, so loading has to come after the renaming.
        clv_var_box_workspace_load(box);
    };
    rename(left_box, ".Tools", "FullscreenLeft");
    rename(tool_box_side, ".ToolBox", "FullscreenRight");
}

void clv_view::show_active()
{
    if (is_gone(self))
        return;
    // A null colour takes the override away and brings back the theme's background.
    gtk_widget_modify_bg(color_frame, GTK_STATE_NORMAL,
                         is_active ? &gtk_widget_get_style(self)->bg[GTK_STATE_SELECTED] : nullptr);
    show_name();
    show_side_boxes();
}

// What the user's own view of the program has for pages.
void clv_view::load_user_view()
{
    if (!(policy & VIEW_OF_JOB))
        return;
    // The new widget comes without a parent and is packed here; if there is no script to show,
    // hotkeys is null and the row stays empty.
    clv_script_replace(hotkeys, kvn_env_check_view_file("scripte", "view.kvn-scr"), "script-view-hotkey");
    if (hotkeys)
        gtk_box_pack_start(GTK_BOX(hotkey_row), hotkeys, TRUE, FALSE, 0);
    clv_script_replace(sidebar, kvn_env_check_view_file("scripte", "kvn-view-sidebar.kvn-scr"),
                       "script-view-sidebar");
    if (sidebar)
        clv_var_box_pack_start(sidebar_box, sidebar, true, true, 0);
    show_side_boxes();
}

GType clv_view_get_type()
{
    // The static initializer runs once, which keeps the signal from being registered twice for the
    // type.
    static const GType type = [] {
        const GType made = widget_class<clv_view>("ClvView", GTK_TYPE_FRAME);
        g_signal_new("edit_name_changed", made, G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                     g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
        return made;
    }();
    return type;
}

GtkWidget *clv_view_new(const char *cfg_name, unsigned tools)
{
    GtkWidget *const view = widget_new(clv_view_get_type());
    clv_draw_set_tools(view_of(view).draw, tools);
    clv_view_set_cfg_name(view, cfg_name);
    return view;
}

void clv_view_set_policy(GtkWidget *view, unsigned bits)
{
    // Bits are added and not taken back: 0x1 followed by 0x4 gives 0x5. Synchron mode is therefore
    // set from the sum, while the user's scripts are loaded when this very call names VIEW_OF_JOB,
    // again on a repeated call.
    view_of(view).policy |= bits;
    clv_draw_set_synchron(view_of(view).draw, view_of(view).policy & VIEW_SYNCHRON);
    if (bits & VIEW_OF_JOB)
        view_of(view).load_user_view();
}

// In its window's row, but on the whole screen above the page.
void clv_view::place_top()
{
    // Both the window's row and fullscreen decide the place, so this has to be called after a
    // change of either.
    GtkWidget *const place = top_row && !fullscreen ? top_row : content;
    if (gtk_widget_get_parent(top_place) == place)
        return;
    gtk_widget_reparent(top_place, place);
    // Reparenting adds the bar with the default packing of the box, at its end. So the packing is
    // set afterwards, expanding just in the window's row, and in content the bar is moved back
    // above the page.
    gtk_box_set_child_packing(GTK_BOX(place), top_place, place == top_row, TRUE, 0, GTK_PACK_START);
    if (place == content)
        gtk_box_reorder_child(GTK_BOX(place), top_place, 0);
}

void clv_view_set_place(GtkWidget *view, GtkWidget *top_row)
{
    clv_view &self = view_of(view);
    self.top_row = top_row;
    gtk_alignment_set_padding(GTK_ALIGNMENT(self.inside), 0, 0, 0, 0);
    self.place_top();
}

void clv_view_set_cfg_name(GtkWidget *view, const char *name)
{
    view_of(view).cfg_name = name ? name : "";
    view_of(view).name_side_boxes();
}

void clv_view_set_x_y(GtkWidget *view, int columns, int rows)
{
    view_of(view).columns = columns;
    view_of(view).rows = rows;
    view_of(view).show_side_boxes();
}

GdkRectangle clv_view_get_place_on_screen(GtkWidget *view)
{
    GtkWidget *const draw = view_of(view).draw;
    const view_space &space = clv_draw_get_space(draw);
    // A margin is negative when the page begins outside the area; the visible part then starts at
    // 0.
    const int left = std::max(space.left, 0), top = std::max(space.top, 0);
    int x = 0, y = 0;
    // An unrealized area has no window to ask, and the result is then relative to the area itself.
    if (gtk_widget_get_realized(draw))
        gdk_window_get_origin(gtk_widget_get_window(draw), &x, &y);
    // The scale is full-image pixels per screen pixel. A page 2400 wide at scale 4 covers 600; in
    // an area 500 wide with a left margin of 20, the width is cut to 480.
    return {
        x + left, y + top,
        static_cast<int>(std::min<double>(space.full.width / space.scale, draw->allocation.width - left)),
        static_cast<int>(std::min<double>(space.full.height / space.scale, draw->allocation.height - top))};
}

void clv_view_set_display_preview(GtkWidget *view, bool on)
{
    view_of(view).preview_is_fixed = true;
    view_of(view).set_display_preview(on);
}

void clv_view_set_lock_reload(GtkWidget *view, bool on) { view_of(view).page.lock_reload = on; }
void clv_view_set_scan_active(GtkWidget *view, bool on) { view_of(view).scan_active = on; }

void clv_view_set_status_func(GtkWidget *view, clv_status_func status)
{
    view_of(view).tell_status = std::move(status);
}

void clv_view_set_active(GtkWidget *view, bool active)
{
    clv_view &self = view_of(view);
    // Setting the same state again does nothing, so it cannot pull the keyboard focus back to the
    // name entry.
    if (std::exchange(self.is_active, active) == active)
        return;
    self.show_active();
    if (active && self.classic && self.edit && gtk_widget_get_mapped(self.edit))
        gtk_widget_grab_focus(self.edit); // a name may be typed at once
}

void clv_view_set_focus_cb(GtkWidget *view, std::function<void(int image_pos)> focus)
{
    view_of(view).focus = std::move(focus);
}

void clv_view_set_focus(GtkWidget *view)
{
    const clv_view &self = view_of(view);
    if (self.focus && self.image_pos >= 0)
        self.focus(self.image_pos);
}

void clv_view_set_image_pos(GtkWidget *view, int position) { view_of(view).image_pos = position; }

// `boxes` is a bit mask, and a box that is not chosen or does not exist enters the list as null.
// The state is saved at once, so the next workspace load finds it.
void clv_view_var_box_set_open(GtkWidget *view, int boxes, bool open)
{
    for (GtkWidget *const box :
         {boxes & 1 ? view_of(view).left_box : nullptr, boxes & 2 ? view_of(view).tool_box_side : nullptr})
        if (box) {
            clv_var_box_set_close(box, !open);
            clv_var_box_workspace_save(box);
        }
}

void clv_view_var_box_keep(GtkWidget *view)
{
    for (GtkWidget *const box : {view_of(view).left_box, view_of(view).tool_box_side})
        if (box && !view_of(view).cfg_name.empty())
            clv_var_box_workspace_save(box);
}

// ---- its drawing area and tools ----

GtkWidget *clv_view_get_draw_widget(GtkWidget *view) { return view_of(view).draw; }
tool_root &clv_view_get_tool_root(GtkWidget *view) { return clv_draw_get_tool_root(view_of(view).draw); }

void clv_view_remove_all_tools(GtkWidget *view)
{
    // The window hears of the turn to this view before its tools go.
    clv_view_set_focus(view);
    clv_tool_remove_all(clv_view_get_tool_root(view));
}

namespace
{

void add_rectangle(GtkWidget *view, tool_kind kind, tool_place place)
{
    // `place` is the function's own copy, so the caller's rectangle stays as it was. A size of 0.5
    // by 30 becomes 4 by 30, and a side of exactly 1 is kept; the position does not move.
    for (double *const side : {&place.rect.width, &place.rect.height})
        if (*side < 1)
            *side = 4;
    tool_rect_new(clv_view_get_tool_root(view), kind, place);
}

} // namespace

void clv_view_tool_rect_new(GtkWidget *view, tool_place place)
{
    add_rectangle(view, TOOL_RECT, std::move(place));
}
void clv_view_tool_fill_rect_new(GtkWidget *view, tool_place place)
{
    add_rectangle(view, TOOL_FILL, std::move(place));
}
void clv_view_tool_fill_border_new(GtkWidget *view, tool_place place)
{
    add_rectangle(view, TOOL_FILL_BORDER, std::move(place));
}
