/*
 * Lays out the image manager and its grid of page views, and moves it to full screen and back.
 * build() makes the lasting parts once: side bar, index box, navigator, page area and hotkey bar.
 * set_grid() later replaces the grid inside page_area whenever its size or layout changes. The
 * views made by build_page() report focus, drawing and typed values to the manager, and
 * is_refreshing keeps the manager from taking its own updates for the user's work. The navigator
 * has to exist before the first grid, since the grid's scroll bar shares its adjustment with it.
 */
#include "img-window/clv_img_mng_members.h"

#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "dialog/full_screen.h"
#include "dialog/modal_loop.h"
#include "dialog/scrolled.h"
#include "dialog/window_front.h"
#include "dialog/window_place.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "image/clv_img_load.h"
#include "img-window/clv_img_nav.h"
#include "img-window/clv_img_view.h"
#include "imgmng/img_edit.h"
#include "pages/clv_img_cmd.h"
#include "script-widgets/scr_binding.h"
#include "script/clv_script.h"
#include "script/clv_var_box.h"
#include "script/signal_command.h"
#include "view/clv_view.h"

namespace
{

// choose_grid() packs a choice as ten times the columns plus the rows, so MOST_ROWS must stay
// below 10.
constexpr int MOST_COLUMNS = 5, MOST_ROWS = 3;
constexpr int LEAST_PAGES = 700; // the width of all of them; what is beside them closes before it gets less

// Pictures above words would take their height from the pages.
void lay_beside(GtkWidget *widget, gpointer)
{
    // Buttons are containers in GTK, too, so they are tested first; otherwise the walk would go on
    // into their labels.
    if (GTK_IS_BUTTON(widget))
        gtk_button_set_image_position(GTK_BUTTON(widget), GTK_POS_LEFT);
    else if (GTK_IS_CONTAINER(widget))
        gtk_container_foreach(GTK_CONTAINER(widget), lay_beside, nullptr);
}

// The button that makes this grid looks pressed; themes know it by its name.
void show_grid(GtkWidget *widget, gpointer grid)
{
    // A button is where the walk ends, whatever signal it sends.
    if (GTK_IS_BUTTON(widget)) {
        const scr_binding &binding = scr_binding_get(widget);
        // Stays empty for buttons with another signal, or whose message is not a width and a
        // height. Those keep their name.
        const auto makes = binding.signal == "signal-img-mng-set-viewer-x-y"
                               ? clv_str_get_width_height(binding.message.c_str())
                               : std::nullopt;
        const auto &now = *static_cast<const std::pair<int, int> *>(grid);
        if (makes)
            gtk_widget_set_name(widget,
                                now == std::pair(makes->width, makes->height) ? "grid-chosen" : "grid");
    } else if (GTK_IS_CONTAINER(widget)) {
        gtk_container_foreach(GTK_CONTAINER(widget), show_grid, grid);
    }
}

// Compared with the plain number in KVN_ENV.scrollbar_gravity, so the order of the names must not
// change.
enum scrollbar_gravity { GRAVITY_TOP, GRAVITY_BOTTOM, GRAVITY_LEFT, GRAVITY_RIGHT };

// Who works at a page uses its fields, buttons and tabs; a click on the page itself chooses it.
bool is_click_on_page()
{
    // GTK hands out a copy of the event, which has to be freed here, or null if the focus moved
    // without one. A null widget fails the type tests below without harm.
    GdkEvent *const event = gtk_get_current_event();
    GtkWidget *const widget = event ? gtk_get_event_widget(event) : nullptr;
    const bool is_click = event && event->type == GDK_BUTTON_PRESS && !GTK_IS_EDITABLE(widget) &&
                          !GTK_IS_TEXT_VIEW(widget) && !GTK_IS_BUTTON(widget) && !GTK_IS_NOTEBOOK(widget);
    if (event)
        gdk_event_free(event);
    return is_click;
}

} // namespace

void clv_img_mng::build()
{
    main_box = gtk_vbox_new(FALSE, 0);
    // The row closes the boxes beside the pages when the pages would get less than LEAST_PAGES.
    GtkWidget *const work_box = gtk_hbox_new(FALSE, 0), *const row = clv_var_row_new(LEAST_PAGES);
    side_bar = clv_var_hbox_new();
    clv_var_box_set_tooltip(side_bar, lang_get_string("kvn", "Open/Close Sidebar"));
    clv_var_box_set_cfg_name(side_bar, "ImgMngSideBar", false);
    clv_var_box_set_pos(side_bar, VAR_BOX_BUTTON_LAST);
    clv_var_box_set_hide(side_bar, true); // only full screen has no other place for it
    build_index_box();
    build_navigator();
    page_area = gtk_vbox_new(TRUE, 0);
    hotkey_bar = gtk_hbox_new(TRUE, 0);
    // Everything hangs below main_box, so full screen can move the whole content with a single
    // reparent.
    gtk_box_pack_start(GTK_BOX(self), main_box, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(main_box), work_box, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(work_box), side_bar, FALSE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(work_box), row, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(row), index_box, FALSE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(row), page_area, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(row), navigator_box, FALSE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(main_box), hotkey_bar, FALSE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(main_box), place_line, FALSE, TRUE, 0);
    // Shown one by one: the side bar, the index box and the line for the place appear when they
    // have something to show.
    for (GtkWidget *const widget : {page_area, hotkey_bar, row, work_box, main_box})
        gtk_widget_show(widget);

    static constexpr GtkTargetEntry FILES[] = {{const_cast<char *>("text/uri-list"), 0, 0}};
    // With GTK_DEST_DEFAULT_ALL, GTK does the highlighting and asks for the data itself, so a
    // handler for the received data is enough.
    gtk_drag_dest_set(self, GTK_DEST_DEFAULT_ALL, FILES, G_N_ELEMENTS(FILES), GDK_ACTION_COPY);
    g_signal_connect(
        self, "drag-data-received",
        G_CALLBACK(+[](GtkWidget *, GdkDragContext *drag, int, int, GtkSelectionData *data, guint, guint time,
                       clv_img_mng *manager) { manager->drop_files(drag, data, time); }),
        this);
}

// Must run before a grid is built, since build_scroll_bar() hands the navigator its adjustment.
void clv_img_mng::build_navigator()
{
    navigator_box = clv_var_vbox_new();
    clv_var_box_set_tooltip(navigator_box, lang_get_string("img_nav", "Open/Close the names of the pages"));
    clv_var_box_set_cfg_name(navigator_box, "ImgMngNavigator");
    clv_var_box_set_kept(navigator_box);
    clv_var_box_set_word(navigator_box, lang_get_string("img_nav", "Pages"));
    clv_var_box_set_pos(navigator_box, VAR_BOX_BUTTON_FIRST);
    navigator = clv_img_nav_new(self);
    clv_var_box_pack_start(navigator_box, navigator, true, true, 0);
    gtk_widget_show(navigator);
    gtk_widget_show(navigator_box);
}

// ---- index values of the current page ----

void clv_img_mng::build_index_box()
{
    index_box = clv_var_vbox_new();
    clv_var_box_set_tooltip(index_box, lang_get_string("img_mng", "Open/Close Page indexe"));
    clv_var_box_set_cfg_name(index_box, "ImgMngIndexe", false); // a job that has them wants them
    clv_var_box_set_word(index_box, lang_get_string("img_mng", "Index"));
    clv_var_box_set_hide(index_box, true);
    index_form = clv_img_cmd_new();
    // Notes whose values were typed, as the form may show another page by the time they are
    // stored.
    on_signal(index_form, "img-cmd-changed", [this] { index_changed = current().slot; });
    on_signal(index_form, "img-cmd-refresh", [this] {
        // refresh() fills the form, which may send signals of its own. Without the test for
        // is_refreshing, one refresh could start the next.
        if (!is_refreshing && clv_img_cmd_write(index_form))
            refresh();
    });
    GtkWidget *const scrolled = scrolled_new(index_form, 0);
    index_label = gtk_label_new(nullptr);
    gtk_label_set_ellipsize(GTK_LABEL(index_label), PANGO_ELLIPSIZE_START); // no name moves the pictures
    gtk_misc_set_padding(GTK_MISC(index_label), 4, 4);
    gtk_container_set_border_width(GTK_CONTAINER(index_form), 6);
    GtkWidget *const frame = gtk_frame_new(nullptr);
    gtk_container_add(GTK_CONTAINER(frame), index_label);
    clv_var_box_pack_start(index_box, scrolled, true, true, 0);
    clv_var_box_pack_start(index_box, frame, false, true, 0);
    gtk_widget_show_all(frame);
}

void clv_img_mng::show_index_box()
{
    // The box is for pages that are too small to show a form of their own. If the grid leaves room
    // for one in the page, the box stays hidden.
    const bool on = has_index && !clv_img_view_cmd_has_room(columns, rows);
    if (!on && gtk_widget_get_visible(index_box))
        clv_var_box_workspace_save(index_box); // so it comes back
    clv_var_box_set_hide(index_box, !on);
    gtk_widget_set_visible(index_box, on);
    if (on)
        clv_img_cmd_set_index_file(index_form, current().index, current().slot);
}

// ---- the pages side by side ----

bool clv_img_mng::set_grid(int new_columns, int new_rows)
{
    // A size below 1 changes nothing and counts as done, not as a failure.
    if (new_columns < 1 || new_rows < 1)
        return true;
    // False leaves the old grid standing, with what was typed in it. The first grid has nothing to
    // lose and skips this.
    if (grid && !leave_job()) // they go, with all that is typed in them
        return false;
    // Larger wishes are cut, not refused: 8 by 4 becomes 5 by 3.
    columns = std::min(new_columns, MOST_COLUMNS);
    rows = std::min(new_rows, MOST_ROWS);
    // Must happen while the views still exist; the grid is destroyed further down.
    for (const view_place &place : views)
        clv_view_var_box_keep(clv_img_view_get_view(place.page));
    // The entries point to widgets that go with the grid. They are dropped first, so that nothing
    // called while it is destroyed finds them.
    views.clear();
    active = -1;
    for (GtkWidget *const box : {side_bar, index_box, navigator_box})
        if (gtk_widget_get_visible(box))
            clv_var_box_workspace_save(box); // they stay as they are
    if (grid)
        gtk_widget_destroy(grid);
    build_pages();
    clv_var_row_set_bare(grid, fullscreen != nullptr);
    show_chosen_grid();
    set_index_forms();
    // Sent after the new widgets are built, so that they can take up their saved places.
    kvn_script_signal_send("signal-workspace-load");
    // The sizes after cutting are stored, and read_properties() starts from them next time.
    kvn_env_cfg_set_int((settings + ".x_views").c_str(), columns);
    kvn_env_cfg_set_int((settings + ".y_views").c_str(), rows);
    return refresh();
}

void clv_img_mng::show_chosen_grid()
{
    // show_grid() gets this as a bare pointer and reads it as a pair of int, so the type must stay
    // exactly that.
    std::pair now(columns, rows);
    if (hotkey_script)
        show_grid(hotkey_script, &now);
}

void clv_img_mng::build_pages()
{
    // Remembered as built, so that read_properties() can tell whether the user has changed the
    // layout since.
    direction = KVN_ENV.display_direction;
    gravity = KVN_ENV.scrollbar_gravity;
    grid = gtk_vbox_new(FALSE, 0);
    GtkWidget *const row = gtk_hbox_new(FALSE, 0);
    GtkWidget *const table = gtk_table_new(static_cast<guint>(rows), static_cast<guint>(columns), TRUE);
    gtk_table_set_row_spacings(GTK_TABLE(table), 4);
    gtk_table_set_col_spacings(GTK_TABLE(table), 4);
    gtk_container_set_border_width(GTK_CONTAINER(table), 2);
    gtk_box_pack_start(GTK_BOX(grid), row, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(row), table, TRUE, TRUE, 0);

    // The logo fills the pages while no job is open. It is loaded once and shared by all views.
    const std::string logo_file = gen_path({KVN_ENV.path_scripte, "logo.jpg"});
    const view_picture_ptr logo = store || !clv_exists(logo_file.c_str())
                                      ? nullptr
                                      : view_picture_new(clv_load_image(logo_file.c_str()).image);
    for (int i = 0; i < columns * rows; ++i) {
        GtkWidget *const page = build_page(i);
        if (logo)
            clv_view_set_logo(clv_img_view_get_view(page), logo);
        // From right to left, the rows go upwards, too.
        const guint column = static_cast<guint>(direction ? columns - 1 - i % columns : i % columns),
                    line = static_cast<guint>(direction ? rows - 1 - i / columns : i / columns);
        gtk_table_attach_defaults(GTK_TABLE(table), page, column, column + 1, line, line + 1);
    }

    const bool is_vertical = gravity == GRAVITY_LEFT || gravity == GRAVITY_RIGHT;
    // A vertical bar stands beside the table in row, a horizontal one above or below it in grid.
    GtkWidget *const bar = build_scroll_bar(is_vertical), *const box = is_vertical ? row : grid;
    gtk_box_pack_start(GTK_BOX(box), bar, FALSE, TRUE, 1);
    // Packed last, the bar would be below or on the right; for top and left it moves to the front.
    if (gravity == GRAVITY_TOP || gravity == GRAVITY_LEFT)
        gtk_box_reorder_child(GTK_BOX(box), bar, 0);
    gtk_box_pack_start(GTK_BOX(page_area), grid, TRUE, TRUE, 0);
    for (GtkWidget *const widget : {table, row, grid})
        gtk_widget_show(widget);
}

GtkWidget *clv_img_mng::build_page(int number)
{
    // The number makes the name, so view 3 is img_mng.view03 in every grid that has one.
    GtkWidget *const page = clv_img_view_new(clv_strdup_printf("img_mng.view%02d", number).c_str());
    // Entered before any callback is connected, so that they find the page in views.
    views.push_back({page, {}, {}});
    clv_img_view_set_x_y(page, columns, rows);
    GtkWidget *const view = clv_img_view_get_view(page);
    clv_view_set_drx_par(view, settings_of_scanner);
    clv_view_set_status_func(view, [this](const char *text, uint32_t flags) { return tell(text, flags); });
    clv_view_set_focus_cb(view, [this](int image_pos) { page_focused(image_pos); });
    // Who draws on a page, or looks closely, stays there while a scan brings others.
    on_event(clv_view_get_draw_widget(view), "event", [this](GdkEvent *event) {
        // Moving the pointer counts as work only with the first button held; merely passing over a
        // page does not keep the user there.
        const bool is_drag = event->type == GDK_MOTION_NOTIFY && event->motion.state & GDK_BUTTON1_MASK;
        if (activity() & ACTIVE_SCAN &&
            (is_drag || event->type == GDK_BUTTON_PRESS || event->type == GDK_SCROLL))
            where->work(IS_AT_WORK);
        // False lets the event go on to the view, which still has to handle it.
        return false;
    });
    tool_root_listen(clv_view_get_tool_root(view), self, [this, page](tool_event event, const tool *which) {
        // Selecting a tool changes nothing on the page, and what a refresh loads is stored
        // already. Neither may start storing.
        if (!which || event == TOOL_SELECTED || !store || is_refreshing)
            return;
        // Looked up by its widget, because a reference into views would not survive its growth
        // while the grid is built.
        for (view_place &place : views)
            place.is_drawn |= place.page == page;
        store_soon();
    });
    on_signal(page, "user-name-changed", [this, page] { page_edited(page); });
    on_signal(page, "usr-msg-todo-changed", [this, page] {
        // Job and slot are copied, since the view may show another page before the task runs.
        if (store && !is_refreshing)
            tasks.run([job = store, slot = clv_img_view_get_shown(page).slot](
                          const std::stop_token &stop) { return img_mng_check_notes(job, slot, stop); },
                      [](int) {});
    });
    on_signal(page, "img-cmd-changed", [this, page] { index_changed = clv_img_view_get_shown(page).slot; });
    on_signal(page, "img-cmd-refresh", [this, page] {
        // A page without room has no form, and then there is nothing to write.
        if (GtkWidget *const form = clv_img_view_cmd_get_form(page);
            !is_refreshing && form && clv_img_cmd_write(form))
            refresh();
    });
    gtk_widget_show(page);
    return page;
}

void clv_img_mng::page_focused(int image_pos)
{
    // Focus also moves while pages are refreshed or loaded, and a view without a page reports no
    // position. None of these is the user going somewhere.
    if (is_refreshing || is_loading || image_pos <= 0)
        return;
    // A click on the picture chooses the page. Focus that came by keyboard, or by a field or
    // button, goes to the page without choosing it.
    const bool is_chosen = is_click_on_page();
    // A click on the page that is current already still counts as a choice, so the place for the
    // next pages is told anew.
    if (image_pos != position)
        go_to(image_pos, !is_chosen);
    else if (is_chosen) {
        where->choose();
        tell_place();
    }
}

// Through all pages of the job.
GtkWidget *clv_img_mng::build_scroll_bar(bool is_vertical)
{
    // Positions run from 1, and GTK stops at the upper end less the page size: 2 - 1 leaves just
    // position 1 until the bar is synchronised. A click beside the slider moves by a whole grid,
    // which is 6 for 3 by 2.
    adjustment = GTK_ADJUSTMENT(gtk_adjustment_new(1, 1, 2, 1, columns * rows, 1));
    on_signal(adjustment, "value-changed", [this] {
        // The manager moves the bar itself, too, and that must not lead back into go_to().
        if (is_setting)
            return;
        const int wanted = static_cast<int>(gtk_adjustment_get_value(adjustment));
        // The slider has moved already, so if the page does not change, the bar is put back to
        // where it was.
        if (refuses() || !go_to(wanted))
            sync_scroll_bar();
    });
    clv_img_nav_set_adj(navigator, adjustment);
    GtkWidget *const bar = is_vertical ? gtk_vscrollbar_new(adjustment) : gtk_hscrollbar_new(adjustment);
    gtk_range_set_inverted(GTK_RANGE(bar), direction);
    // Dragging reports after a pause, so the pages in between are not loaded one after the other.
    gtk_range_set_update_policy(GTK_RANGE(bar), GTK_UPDATE_DELAYED);
    gtk_widget_set_name(bar, "page-scroll-bar");
    gtk_widget_show(bar);
    return bar;
}

// Gives ten times the columns plus the rows, so 3 columns and 2 rows are 32, and 0 if the user
// chose nothing.
int clv_img_mng::choose_grid()
{
    GtkWidget *const dialog = gtk_dialog_new();
    gtk_window_set_title(GTK_WINDOW(dialog), lang_get_string("toolbar 0", "Change Window Count"));
    window_place_at_user(dialog);
    GtkWidget *const table = gtk_table_new(MOST_ROWS, MOST_COLUMNS, TRUE);
    gtk_box_pack_start(GTK_BOX(gtk_dialog_get_content_area(GTK_DIALOG(dialog))), table, TRUE, TRUE, 0);
    int chosen = 0;
    modal_loop loop(dialog, self);
    for (int y = 1; y <= MOST_ROWS; ++y)
        for (int x = 1; x <= MOST_COLUMNS; ++x) {
            GtkWidget *const button = gtk_button_new_with_label(clv_strdup_printf("%d/%d", x, y).c_str());
            gtk_table_attach_defaults(GTK_TABLE(table), button, static_cast<guint>(x - 1),
                                      static_cast<guint>(x), static_cast<guint>(y - 1),
                                      static_cast<guint>(y));
            // x and y are copied, as they change with the loops. chosen and loop may be
            // references, since the dialog runs within this call.
            on_signal(button, "clicked", [&, x, y] {
                chosen = 10 * x + y;
                loop.quit();
            });
            // The present grid has the focus, so Enter keeps it.
            if (x == columns && y == rows)
                gtk_widget_grab_focus(button);
        }
    on_signal(dialog, "close", [&] { loop.quit(); }); // Escape
    gtk_widget_show_all(dialog);
    // Hidden after gtk_widget_show_all(), which would show the empty row for buttons again.
    gtk_widget_hide(gtk_dialog_get_action_area(GTK_DIALOG(dialog)));
    const bool counts = loop.run();
    // If the dialog was closed from outside, its widget is gone already and must not be destroyed
    // twice.
    if (!loop.window_gone())
        gtk_widget_destroy(dialog);
    return counts ? chosen : 0;
}

// ---- how the user wants to have them ----

void clv_img_mng::read_properties()
{
    if (names)
        names->shows_extensions = kvn_env_cfg_get_int("KvnProperties.DisplayImageExtensions", 1) != 0;
    // Done once, while no name is set. Later calls keep the columns and rows that are in use and
    // just look at the other properties.
    if (settings.empty()) {
        settings = kvn_cfg_build_name(
            {gtk_widget_get_name(gtk_widget_get_toplevel(self)), gtk_widget_get_name(self)});
        columns = kvn_env_cfg_get_int((settings + ".x_views").c_str(), columns);
        rows = kvn_env_cfg_get_int((settings + ".y_views").c_str(), rows);
        // Without a usable stored size the grid starts with 2 columns and 1 row.
        columns = columns < 1 ? 2 : columns;
        rows = rows < 1 ? 1 : rows;
    }
    show_index_box();
    // Direction and scroll bar are built into the grid, so a change in either needs a new one,
    // while a refresh does for the rest.
    const bool is_laid_out = direction == KVN_ENV.display_direction && gravity == KVN_ENV.scrollbar_gravity;
    if (grid && (is_laid_out || activity())) // who is busy gets the new layout with the next grid
        refresh();
    else
        set_grid(columns, rows);
}

// What the user's own view of the program has for the image manager.
void clv_img_mng::load_user_view()
{
    clv_script_replace(hotkey_script, kvn_env_check_view_file("scripte", "kvn-img-mng.kvn-scr"),
                       "script-img-mng-hotkey");
    if (hotkey_script) {
        gtk_box_pack_start(GTK_BOX(hotkey_bar), hotkey_script, TRUE, TRUE, 0);
        // Comes after the script is replaced, since new buttons start with their pictures where
        // GTK puts them.
        lay_beside(hotkey_script, nullptr);
        clv_script_keep_focus(hotkey_script);
        // The new buttons do not know the grid yet, so the one that fits is marked again.
        show_chosen_grid();
    }
    clv_script_replace(side_bar_script, kvn_env_check_view_file("scripte", "img-mng-sidebar.kvn-scr"),
                       "script-img-mng-sidebar");
    if (side_bar_script) {
        clv_var_box_pack_start(side_bar, side_bar_script, true, true, 0);
        clv_script_keep_focus(side_bar_script);
    }
    if (grid)
        refresh(); // the new buttons show where we are
}

// ---- the whole screen ----

void clv_img_mng::tell_next(const std::string &text)
{
    // Kept, so that opening and closing full screen can call this again with the same text.
    // Assigning the string to itself does no harm.
    place_text = text;
    clv_status_line_set_text(place_line, LINE_WARNING, place_text.c_str());
    // Outside full screen the line stays hidden, whatever the text is.
    gtk_widget_set_visible(place_line, fullscreen && !place_text.empty());
}

void clv_img_mng::open_fullscreen()
{
    if (fullscreen)
        return;
    fullscreen = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    full_screen_keys(fullscreen, self, [this] { close_fullscreen(); });
    // The widgets move as they are, so pages, typed values and open boxes stay.
    gtk_widget_reparent(main_box, fullscreen);
    clv_var_row_set_bare(main_box, true);
    kvn_script_signal_follow(fullscreen,
                             {{"signal-img-mng-destroy-fullscreen", [this] { close_fullscreen(); }}});
    // The side bar appears only if the user's view has a script for it.
    clv_var_box_set_hide(side_bar, side_bar_script == nullptr);
    gtk_widget_set_visible(side_bar, side_bar_script != nullptr);
    // Called again with the old text because fullscreen is set now, which decides whether the line
    // shows.
    tell_next(place_text);
    window_fill_screen(fullscreen, self);
}

void clv_img_mng::close_fullscreen()
{
    if (!fullscreen)
        return;
    kvn_script_signal_send("signal-view-destroy-fullscreen"); // a single page may cover this one
    clv_var_box_set_hide(side_bar, true);
    gtk_widget_hide(side_bar);
    // Must come before the window is destroyed, or main_box and all pages would go with it.
    gtk_widget_reparent(main_box, self);
    clv_var_row_set_bare(main_box, false);
    // The member is null before the destruction begins, so a call to this method from within it
    // returns at once. The text below is then set as outside full screen.
    gtk_widget_destroy(std::exchange(fullscreen, nullptr));
    tell_next(place_text);
}
