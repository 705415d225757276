/*
 * Drives an image manager widget the way a user, a script, a scanner thread or a second program
 * would, and compares the current page, the views and the store with what should be left. The
 * image_manager fixtures start at the last of seven pages; pages keep their slot number for life,
 * while their position changes with insertions, moves and deletions. A user object answers dialogs
 * for as long as it lives, so it has to exist before the call that asks. Much of the work finishes
 * after the triggering call has returned, so tests wait for a visible sign of it before they read
 * results.
 */
#include "commands/user_talk.h"
#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/wait_for.h"
#include "editors/source_view.h"
#include "image/clv_img_check.h"
#include "image/clv_img_load.h"
#include "image/img_bmp.h"
#include "image_manager.h"
#include "img-window/clv_img_nav.h"
#include "img-window/embedded_img_mng.h"
#include "img-window/embedded_mask.h"
#include "imgmng/img_edit.h"
#include "imgmng/virtual_rescan.h"
#include "masks/mask_file.h"
#include "pages/clv_img_msg.h"
#include "parameters/drx_par_update.h"
#include "scan/img_msg.h"
#include "script-widgets/scr_img_list.h"
#include "script-widgets/scr_img_select.h"
#include "script/kvn_script.h"
#include "script/script_module.h"
#include "script/signal_call.h"

#include <atomic>
#include <thread>

using testing::ElementsAre;

// Seven pages in four views make the blocks 1 to 4 and 5 to 7. The view left over in the second
// block has no page and is reported as slot 0.
TEST_F(image_manager, leafs_in_blocks)
{
    EXPECT_THAT(shown(), ElementsAre(0, 5, 6, 7));
    EXPECT_FALSE(gtk_widget_is_sensitive(name_entry(0))) << "nobody types where there is no page";
    EXPECT_TRUE(gtk_widget_is_sensitive(name_entry(7)));
    // A distance of 0 means one whole block, here four pages: 7 - 4 = 3 backwards, and further
    // down 1 + 4 = 5 forwards. Other tests pass 1 to move by a single page.
    clv_img_mng_move_back(manager, 0);
    EXPECT_EQ(at(), 3);
    EXPECT_THAT(shown(), ElementsAre(1, 2, 3, 4));
    clv_img_mng_move_pos1(manager);
    clv_img_mng_move_forward(manager, 0);
    EXPECT_EQ(at(), 5);
    // A position behind the end is not refused but brought down to the last page, 7.
    clv_img_mng_move_goto(manager, 100);
    EXPECT_EQ(at(), 7);
    // 81 views are asked for and 15 exist afterwards, yet the call succeeds. A column count of 0
    // succeeds too and leaves those 15 in place.
    EXPECT_TRUE(clv_img_mng_set_x_y(manager, 9, 9));
    EXPECT_EQ(views().size(), 15u);
    EXPECT_EQ(at(), 7) << "the current page stays";
    EXPECT_TRUE(clv_img_mng_set_x_y(manager, 0, 2));
    EXPECT_EQ(views().size(), 15u);
}

TEST_F(image_manager, its_pages_come_to_rest_at_any_width)
{
    for (const int width : {800, 1280, 1920}) { // their bars need a menu, some do, and none
        gtk_window_resize(GTK_WINDOW(window), width, 700);
        // The width alone proves little, because it is right as soon as the window has been
        // resized. An empty event queue shows that the pages have stopped asking for new sizes; a
        // layout that flips between two states would never get there and the wait would fail.
        EXPECT_TRUE(wait_until([&] { return window->allocation.width == width && !gtk_events_pending(); }));
    }
}

TEST_F(image_manager, goes_to_a_page_by_its_number)
{
    // The signal without a position asks for one and does not return before the answer, so the
    // handler is installed first. It fills in the number and confirms with Return, and the new
    // page can be checked straight after the call.
    const user types([](GtkWidget *question) {
        gtk_spin_button_set_value(GTK_SPIN_BUTTON(find_all(question, GTK_TYPE_SPIN_BUTTON).at(0)), 3);
        press(question, GDK_KEY_Return);
    });
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-goto-image"), 0);
    EXPECT_EQ(at(), 3);
    // A position that does not exist is reported by a non-zero result, but the manager still
    // moves, as far as it can: from 3 to 7.
    EXPECT_NE(kvn_script_signal_send("signal-img-mng-goto-image", "pos=8"), 0) << "there are seven";
    EXPECT_EQ(at(), 7);
}

TEST_F(image_manager, goes_to_the_pages_of_its_strip)
{
    GtkWidget *const strip = find_all(manager, clv_img_nav_get_type()).at(0),
                     *const names = find_all(strip, GTK_TYPE_DRAWING_AREA).at(0),
                     *const position = find_all(strip, GTK_TYPE_ENTRY).at(0);
    // The strip sits in a box that can be closed. It is opened here, and the height is awaited,
    // because the clicks below need a drawing area that is on the screen and large enough to have
    // rows.
    clv_var_box_set_close(gtk_widget_get_ancestor(strip, clv_var_box_get_type()), false);
    EXPECT_TRUE(wait_until([&] { return names->allocation.height > 100; }));
    // "4" is taken as a position, "first" is no number and ends at page 1, and "99" is brought
    // down to 7. That last entry also leaves the manager away from page 1, so the first click
    // below has to move it.
    for (const auto &[typed, there] : {std::pair("4", 4), {"first", 1}, {"99", 7}}) {
        gtk_entry_set_text(GTK_ENTRY(position), typed);
        gtk_widget_activate(position);
        EXPECT_EQ(at(), there);
    }
    for (const auto &[y, there] :
         {std::pair(2.0, 1), {1000.0, 1}}) { // the first name, and below the last one
        GdkEvent *const click = gdk_event_new(GDK_BUTTON_PRESS);
        // gdk_event_free releases the window of the event, so the event needs a reference of its
        // own. Without g_object_ref the widget would lose its window one reference too early.
        click->button.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(names)));
        click->button.button = 1;
        click->button.y = y;
        gtk_widget_event(names, click);
        gdk_event_free(click);
        EXPECT_EQ(at(), there);
    }
}

// Names are typed in two pieces while pages arrive in between. The list at the end shows each
// piece with the page it was typed at: "-An" and "na" make "page-Anna" at 5, "-Bea" goes to 8, and
// the others keep "page".
TEST_F(image_manager, a_name_is_stored_with_its_own_page)
{
    type(name_entry(5), "-An");
    EXPECT_EQ(at(), 5) << "who types at a page turns to it";
    const delivery scanner(*this, 8); // a scanner delivers meanwhile
    EXPECT_TRUE(wait_until([this] { return page_of(8) != nullptr; }));
    EXPECT_EQ(focus(), name_entry(5)) << "the rest of the name belongs to the same page";
    // The letters go to whatever has the focus, not to a field picked by the test. Had the
    // delivery taken the focus away, "na" would turn up in another name below.
    type(focus(), "na");

    type(name_entry(8), "-Bea");
    // Asking for the name of the next page stores the one being typed first. The check that
    // follows reads the store without waiting, so this has to happen within the call.
    clv_img_mng_get_next_user_name(manager, {.mode = PUT_REPLACE}); // as a scan does
    EXPECT_EQ(img_page_get_texts(*store(), 8).user_name, "page-Bea") << "at once";
    const delivery another(*this, 9); // does not fit beside it
    // The page count known to the view of page 8 is the sign that the delivery has been dealt
    // with. Checking the current page earlier would pass even if the manager were about to turn to
    // page 9.
    EXPECT_TRUE(wait_until([this] { return clv_img_view_get_shown(page_of(8)).pages == 9; }));
    EXPECT_EQ(at(), 8) << "the page whose name is typed stays";
    clv_img_mng_move_pos1(manager);
    std::string names;
    for (int slot = 1; slot <= 9; ++slot)
        names += img_page_get_texts(*store(), slot).user_name + ',';
    EXPECT_EQ(names, "page,page,page,page,page-Anna,page,page,page-Bea,page,");
}

// Each of them moves the page on, into another view or block.
TEST_F(image_manager, a_name_goes_on_while_pages_are_inserted_before_it)
{
    // One page is inserted after each of the seven letters. The page with slot 5 therefore wanders
    // from position 5 to 5 + 7 = 12, while its slot stays 5 and the new pages get the slots 8 to
    // 14.
    const std::string file = folder.file("new.pgm", "P5 2 2 255 aaaa"), name = "ABCDEFG";
    EXPECT_TRUE(clv_img_mng_set_x_y(manager, 2, 1));
    clv_img_mng_move_goto(manager, 5);
    const running scan(ACTIVE_SCAN, store()->paths.capture);
    gtk_widget_grab_focus(name_entry(5));
    // The cursor is put between "pa" and "ge". Text, focus and cursor all have to survive each
    // change of view, or the letters would not end up together as "paABCDEFGge".
    gtk_editable_set_position(GTK_EDITABLE(name_entry(5)), 2);
    for (const char letter : name) {
        press(window, static_cast<guint>(letter));
        const int pages = clv_img_mng_images_avail(manager);
        // The import runs in a thread of its own, as a scanner would, while this thread goes on in
        // wait_until. The wait needs both conditions: the import has ended, and the view of page 5
        // has learnt of the additional page.
        const auto scanner = std::async(std::launch::async, [&] {
            EXPECT_EQ(img_import(store(), {.files = {file}, .place = {.mode = PUT_INSERT, .slot = 2}}).pages,
                      1);
        });
        EXPECT_TRUE(wait_until([&] {
            return scanner.wait_for(std::chrono::seconds(0)) == std::future_status::ready && page_of(5) &&
                   clv_img_view_get_shown(page_of(5)).pages > pages;
        }));
        // The field is looked up by slot again in each round, because the page may be shown by
        // another view after the insertion.
        EXPECT_EQ(focus(), name_entry(5));
    }
    EXPECT_EQ(at(), 12);
    // Leaving stores the name still being typed. The loop below reads the store and would
    // otherwise miss the last letters.
    EXPECT_TRUE(clv_img_mng_leave(manager));
    for (int slot = 1; slot <= 14; ++slot)
        EXPECT_EQ(img_page_get_texts(*store(), slot).user_name, slot == 5  ? "pa" + name + "ge"
                                                                : slot > 7 ? "new"
                                                                           : "page");
}

TEST_F(image_manager, who_scans_after_a_name_goes_on_in_the_same_field)
{
    type(name_entry(5), "-An");
    // This call makes the difference to a plain delivery, which leaves someone who types at his
    // page. Once a page is expected, its arrival turns the manager to it, and the focus goes to
    // the same kind of field there.
    clv_img_mng_expect_page(manager);
    const delivery scanner(*this, 8);
    EXPECT_TRUE(wait_until([this] { return at() == 8; }));
    EXPECT_EQ(focus(), name_entry(8));
}

TEST_F(image_manager, who_draws_on_a_page_stays_there_while_others_arrive)
{
    const running scan(ACTIVE_SCAN, store()->paths.capture);
    GtkWidget *const draw = clv_view_get_draw_widget(clv_img_view_get_view(page_of(7)));
    // A press without a release or a stroke is sent: touching the page is enough to hold it, even
    // before anything has been drawn.
    GdkEvent *const click = gdk_event_new(GDK_BUTTON_PRESS);
    click->button.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(draw)));
    click->button.button = 1;
    gtk_widget_event(draw, click);
    gdk_event_free(click);
    const delivery scanner(*this, 8);
    // Page 7 is current before the delivery as well, so the result counts only after the view has
    // heard of the eighth page.
    EXPECT_TRUE(wait_until([this] { return clv_img_view_get_shown(page_of(7)).pages == 8; }));
    EXPECT_EQ(at(), 7);
}

TEST_F(image_manager, who_leafs_back_in_a_scan_stays_there)
{
    const running scan(ACTIVE_SCAN, store()->paths.capture);
    // Going back from 7 to 6 during the scan is taken as a wish to stay. The arrival of page 8
    // does not undo it, and going to the end afterwards shows that the new page can be reached.
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-image-back"), 0);
    EXPECT_EQ(at(), 6);
    const delivery scanner(*this, 8);
    EXPECT_TRUE(wait_until([this] { return clv_img_view_get_shown(page_of(6)).pages == 8; }));
    EXPECT_EQ(at(), 6);
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-move-end"), 0);
    EXPECT_EQ(at(), 8);
}

TEST_F(image_manager, the_keyboard_goes_on_at_the_next_page)
{
    // With two views the blocks are 5 and 6, then 7 alone. The step from 6 to 7 thus changes the
    // block, and the focus has to follow the current page instead of staying with the view it was
    // in.
    EXPECT_TRUE(clv_img_mng_set_x_y(manager, 2, 1));
    clv_img_mng_move_goto(manager, 6);
    gtk_widget_grab_focus(name_entry(6));
    clv_img_mng_move_forward(manager, 1); // beside which there is none
    EXPECT_EQ(focus(), name_entry(7));
}

TEST_F(image_manager, the_whole_screen_goes_on_with_the_current_page)
{
    // Full screen moves the drawing area of the page into another toplevel window, so a toplevel
    // other than the test window is the sign of it. Checking 6 and 7 afterwards proves that one
    // came and the other went back.
    const auto fills_screen = [this](int slot) {
        GtkWidget *const draw = clv_view_get_draw_widget(clv_img_view_get_view(page_of(slot)));
        return gtk_widget_get_toplevel(draw) != window;
    };
    kvn_script_signal_send("signal-img-mng-view-fullscreen");
    EXPECT_TRUE(fills_screen(7));
    clv_img_mng_move_back(manager, 1);
    EXPECT_EQ(at(), 6);
    EXPECT_TRUE(fills_screen(6)) << "else who deletes deletes another page than he sees";
    EXPECT_FALSE(fills_screen(7));
}

TEST_F(image_manager, deletes_and_brings_back)
{
    clv_img_mng_move_goto(manager, 3);
    // The snapshot below is compared for equality later. Taken before the naming of the seven
    // pages has finished, it would differ from the final state for reasons that have nothing to do
    // with deleting.
    EXPECT_TRUE(wait_until([this] { return names_told == 7; })); // naming brings old info files up to date
    const auto before = pages_of(*store());
    {
        // Return takes the default answer, which keeps the page, and "y" agrees. Each user lives
        // in its own block so that the first answer cannot reach the second question.
        user keeps([](GtkWidget *question) { press(question, GDK_KEY_Return); });
        EXPECT_FALSE(clv_img_mng_del(manager, true));
    }
    EXPECT_EQ(pages_of(*store()), before);
    {
        user agrees([](GtkWidget *question) { press(question, GDK_KEY_y); });
        EXPECT_TRUE(clv_img_mng_del(manager, true));
    }
    EXPECT_THAT(shown(), ElementsAre(1, 2, 4, 5));
    // Page 3 comes back in front of page 4, which took over position 3, and becomes the current
    // page again.
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-insert-deleted", "pos=-1"), 0);
    EXPECT_EQ(at(), 3);
    EXPECT_EQ(clv_img_mng_images_avail(manager), 7);
    EXPECT_EQ(pages_of(*store()), before) << "the same page in the same place";
}

// Whoever has gone to another page meanwhile wants it there.
TEST_F(image_manager, brings_a_page_back_to_its_place_unless_the_user_has_moved)
{
    EXPECT_TRUE(wait_until([this] { return names_told == 7; }));
    const auto before = pages_of(*store());
    // The first, a middle and the last position are tried. The last is the odd one: after its
    // deletion no page is left at position 7, so the page has to come back behind the sixth
    // instead of in front of a follower.
    for (const int position : {1, 3, 7}) {
        clv_img_mng_move_goto(manager, position);
        EXPECT_TRUE(clv_img_mng_del(manager, false));
        EXPECT_EQ(kvn_script_signal_send("signal-img-mng-insert-deleted", ""), 0);
        EXPECT_EQ(pages_of(*store()), before) << position;
        EXPECT_EQ(at(), position);
    }
    clv_img_mng_move_goto(manager, 3);
    EXPECT_TRUE(clv_img_mng_del(manager, false));
    // Six pages are left after the deletion. From position 5 the page comes back right behind it,
    // at 6, and no longer at its old position 3.
    clv_img_mng_move_goto(manager, 5);
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-insert-deleted", ""), 0);
    EXPECT_EQ(at(), 6);
}

TEST_F(image_manager, pages_can_be_moved_to_the_front)
{
    // The first entry of the list is the target, and the others are the pages to move, in the
    // order given. Each pair holds position and slot: {1, 6} further down means slot 6, which
    // stands at position 1 by then.
    const auto move = [](scr_img_select_list list) {
        return kvn_script_signal_send({.name = "signal-img-mng-intern-exec-move-list", .record = &list});
    };
    const auto order = [this] {
        std::vector<int> slots;
        for (int position = 1; position <= 7; ++position)
            slots.push_back(file_list_nth(*store()->list, position));
        return slots;
    };
    {
        // Escape leaves the order alone. The same list is sent again below, and the order expected
        // there follows from the untouched job: 6 and 4 go in front of 1, the rest keeps its
        // sequence.
        const user gives_up([](GtkWidget *question) { press(question, GDK_KEY_Escape); });
        EXPECT_EQ(move({{1, 1}, {6, 6}, {4, 4}}), SIGNAL_GIVEN_UP);
    }
    {
        const user answers(
            [](GtkWidget *question) { gtk_button_clicked(GTK_BUTTON(find_button(question, "Before"))); });
        EXPECT_EQ(move({{1, 1}, {6, 6}, {4, 4}}), 0);
    }
    // The signal returns before the pages have been moved, so the order may be read only when the
    // manager is no longer busy.
    EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(manager); }));
    EXPECT_THAT(order(), ElementsAre(6, 4, 1, 2, 3, 5, 7));
    EXPECT_EQ(move({{7, 7}, {1, 6}}), 0) << "behind any other one, without a question";
    EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(manager); }));
    EXPECT_THAT(order(), ElementsAre(4, 1, 2, 3, 5, 7, 6));
}

TEST_F(image_manager, a_panel_that_comes_later_lists_all_pages_and_follows_their_order)
{
    // The panel is created when the manager already has its job, so it has missed whatever was
    // announced at the opening and must fetch the present list itself. Later changes have to reach
    // it as they happen.
    GtkWidget *const panel = scr_img_list_new();
    gtk_box_pack_start(GTK_BOX(gtk_widget_get_parent(manager)), panel, FALSE, FALSE, 0);
    const auto listed = [panel] { // the slots, in the order of the job
        GtkTreeModel *const model =
            gtk_tree_view_get_model(GTK_TREE_VIEW(find_all(panel, GTK_TYPE_TREE_VIEW).at(0)));
        std::string slots;
        GtkTreeIter row;
        for (gboolean on = gtk_tree_model_get_iter_first(model, &row); on;
             on = gtk_tree_model_iter_next(model, &row)) {
            int position = 0, slot = 0;
            gtk_tree_model_get(model, &row, 1, &position, 2, &slot, -1);
            slots += std::to_string(position) + ':' + std::to_string(slot) + ' ';
        }
        return slots;
    };
    EXPECT_TRUE(wait_until([&] { return listed() == "1:1 2:2 3:3 4:4 5:5 6:6 7:7 "; })) << listed();
    // Slots 7 and 5 go behind slot 2, in that order: 1 2 7 5 3 4 6. Position 3 then belongs to
    // slot 7, which is the page deleted below, and the followers close up from 5 at position 3 to
    // 6 at position 6.
    scr_img_select_list moved = {{2, 2}, {7, 7}, {5, 5}};
    EXPECT_EQ(kvn_script_signal_send({.name = "signal-img-mng-intern-exec-move-list", .record = &moved}), 0);
    EXPECT_TRUE(wait_until([&] { return listed() == "1:1 2:2 3:7 4:5 5:3 6:4 7:6 "; })) << listed();
    clv_img_mng_move_goto(manager, 3);
    const user agrees([](GtkWidget *question) { press(question, GDK_KEY_y); });
    EXPECT_TRUE(clv_img_mng_del(manager, true));
    EXPECT_TRUE(wait_until([&] { return listed() == "1:1 2:2 3:5 4:3 5:4 6:6 "; })) << listed();
}

TEST_F(image_manager, a_region_of_a_page_does_not_cut_the_one_that_replaces_it)
{
    GtkWidget *const view = clv_img_view_get_view(page_of(7));
    // The string of the untouched view serves as the yardstick. The region is set on a small
    // picture, and after the replacement by one of 9 by 1 pixels the string has to equal this one
    // again, or the old region would cut the new picture.
    const std::string none = clv_view_get_save_str(view);
    clv_view_set_save_str(view, "size fit=2 w=7 h=1;tool rect x=0 y=0 w=3 h=1;", true);
    EXPECT_NE(clv_view_get_save_str(view), none);
    const std::string file = folder.file("new.pgm", "P5 9 1 255 aaaaaaaaa");
    EXPECT_EQ(img_import(store(), {.files = {file}, .place = {.mode = PUT_REPLACE, .slot = 7}}).pages, 1);
    EXPECT_TRUE(wait_until([&] { return clv_view_get_save_str(view) == none; }))
        << clv_view_get_save_str(view);
}

// Whoever puts pages there: none could go first otherwise.
TEST_F(image_manager, asks_once_on_which_side_of_the_first_page_others_are_inserted)
{
    // Three ways of inserting and two answers make six rounds, and the page count grows by one in
    // each, from 7 to 13.
    const std::string file = folder.file("letter.pgm", "P5 2 2 255 aaaa");
    const std::function<void()> WAYS[] = {[&] {
                                              ImgMngImportAddImage(file.c_str());
                                              ImgMngImportImages(0);
                                          },
                                          [] { kvn_script_signal_send("signal-img-mng-insert-placeholder"); },
                                          [&] {
                                              // Four signals make up a single insertion here. The
                                              // question belongs to the insertion as a whole, so
                                              // the counter must not rise with each signal.
                                              kvn_script_signal_send("signal-img-mng-begin");
                                              kvn_script_signal_send("signal-img-mng-new-image", "format=2");
                                              kvn_script_signal_send("signal-img-mng-put-data",
                                                                     ("typ=3&action=2&file=" + file).c_str());
                                              kvn_script_signal_send("signal-img-mng-commit");
                                          }};
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-set-insert-mode", "on"), 0);
    int pages = 7;
    for (const auto &insert : WAYS)
        for (const char *const side : {"Before", "After"}) {
            // Each round starts at the first page again, since an insertion may have moved the
            // current one and the question is about the first page.
            clv_img_mng_move_pos1(manager);
            const int first = file_list_first(*store()->list);
            int asked = 0;
            const user answers([&](GtkWidget *question) {
                ++asked;
                gtk_button_clicked(GTK_BUTTON(find_button(question, side)));
            });
            insert();
            EXPECT_TRUE(wait_until([&] {
                return !clv_img_mng_busy(manager) && clv_img_mng_images_avail(manager) == pages + 1;
            }));
            ++pages;
            EXPECT_EQ(asked, 1);
            // "After" leaves the same slot in front, while "Before" puts the new page there.
            // Comparing the first letter of the answer with 'A' gives the expected result for
            // both.
            EXPECT_EQ(file_list_first(*store()->list) == first, *side == 'A');
        }
}

// Nobody tells what other programs do: a page on show may long have gone, or have another picture.
TEST_F(image_manager, only_a_picture_that_was_on_show_is_replaced)
{
    const std::string file = folder.file("letter.pgm", "P5 9 1 255 aaaaaaaaa");
    // A second store on the same folder plays the other program. Its changes reach the job without
    // the manager being told directly.
    const auto colleague = img_store_open(folder / "job").store;
    const auto put = [&](int at, const std::function<void()> &act, int pages) {
        clv_img_mng_move_goto(manager, at);
        EXPECT_EQ(kvn_script_signal_send("signal-img-mng-set-replace-mode", "on"), 0);
        act();
        EXPECT_TRUE(wait_until(
            [&] { return !clv_img_mng_busy(manager) && clv_img_mng_images_avail(manager) == pages; }));
        EXPECT_EQ(kvn_script_signal_send("signal-img-mng-set-replace-mode", "off"), 0);
    };
    const auto import_now = [&] {
        // The colleague replaces slot 3 while the manager still shows the old picture, and the own
        // import follows at once. It must not overwrite a picture nobody has seen, so it adds slot
        // 8 at position 4 and slot 3 stays at position 3.
        EXPECT_EQ(img_import(colleague, {.files = {file}, .place = {.mode = PUT_REPLACE, .slot = 3}}).pages,
                  1);
        ImgMngImportAddImage(file.c_str());
        ImgMngImportImages(0);
    };
    put(3, import_now, 8);
    EXPECT_EQ(file_list_nth(*store()->list, 3), 3);
    EXPECT_EQ(file_list_nth(*store()->list, 4), 8);

    // The order is now 1 2 3 8 4 5 6 7, so position 6 is slot 5. The colleague deletes it while
    // the file chooser is open; the new page, slot 9, takes position 6 and slot 6 follows at 7.
    // Replacing whatever had moved to position 6 would have destroyed slot 6.
    const user chooses([&](GtkWidget *chooser) {
        EXPECT_EQ(img_mng_del(colleague, 5), 0);
        kvn_script_signal_send("signal-img-mng-image-forward"); // shows the job as it is now
        choose_file(chooser, file);
    });
    put(
        6, [] { EXPECT_EQ(kvn_script_signal_send("signal-img-mng-import-images"), 0); }, 8);
    EXPECT_EQ(file_list_nth(*store()->list, 6), 9);
    EXPECT_EQ(file_list_nth(*store()->list, 7), 6);
}

TEST_F(image_manager, goes_to_pages_that_a_colleague_has_brought)
{
    import(img_store_open(folder / "job").store, 8);
    // The page was added through another store, so the manager may not know of it yet. The command
    // has to read the list afresh before it decides whether position 8 exists.
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-goto-image", "pos=8"), 0);
    EXPECT_EQ(at(), 8);

    const auto colleague = img_store_open(folder / "new").store;
    std::ofstream(colleague->job_files + "/num-script") << "function __func_image_name__ { }";
    // Without the regular check of the list, nothing but the command itself can discover the page
    // that is imported below.
    KVN_ENV.check_file_list = false; // nobody reads the list meanwhile
    EXPECT_TRUE(clv_img_mng_set_capture_path(manager, (folder / "new").c_str()));
    EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(manager); }));
    import(colleague, 1);
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-goto-image", "pos=1"), 0);
    EXPECT_NE(page_of(1), nullptr) << "though the job was empty when it was opened";
}

TEST_F(image_manager, nobody_changes_a_picture_that_he_has_not_seen)
{
    const std::string file = folder.file("letter.pgm", "P5 9 1 255 aaaaaaaaa");
    const auto colleague = img_store_open(folder / "job").store;
    std::string told;
    // The text may be null, which would be undefined for a string, so it is replaced by an empty
    // one.
    clv_img_mng_set_status_func(manager, [&told](const char *text, uint32_t) {
        told += text ? text : "";
        return 0;
    });
    KVN_ENV.check_file_list = false; // it may change the job itself
    // The empty entry stands for null and closes the job; the second one opens it again. The
    // manager thus starts from a fresh view of the job, with the regular check switched off.
    for (const char *const job : {"", "/job"})
        EXPECT_TRUE(clv_img_mng_set_capture_path(manager, *job ? (folder.path() + job).c_str() : nullptr));
    EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(manager) && at() == 7; }));
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-goto-image", "pos=3"), 0);
    for (const auto &[command, message] : {std::pair("signal-img-mng-set-tool", "tool=rot90"),
                                           {"signal-img-mng-duplicate-image", nullptr},
                                           {"signal-kvn-virtual-rescan-undo", nullptr},
                                           {"signal-kvn-virtual-rescan-undo-all", nullptr}}) {
        SCOPED_TRACE(command);
        EXPECT_EQ(img_import(colleague, {.files = {file}, .place = {.mode = PUT_REPLACE, .slot = 3}}).pages,
                  1);
        // The rescan gives the two undo commands something they could take back. It also leaves
        // slot 3 at version 1 in each round, because the import before it starts the count afresh.
        EXPECT_EQ(virtual_rescan_make(colleague, {.slot = 3, .picture = file}).error, VIRTUAL_RESCAN_OK);
        told.clear();
        kvn_script_signal_send(command, message);
        EXPECT_TRUE(wait_until([&] { return !clv_img_mng_busy(manager) && !told.empty(); }));
        EXPECT_THAT(told, testing::HasSubstr("replaced this page"));
        // A command that had gone through would show here: a turn or an undo would change the
        // version from 1, and a duplicate would make an eighth page.
        EXPECT_EQ(store()->entry(3).version, 1);
        EXPECT_EQ(clv_img_mng_images_avail(manager), 7);
    }
}

TEST_F(image_manager, an_import_names_at_its_end_what_it_left_out)
{
    const std::string text = folder.file("text.txt", "no picture");
    // This file has a bitmap header with compression set, followed by filler, so it fails
    // differently from the text file, which has no header whatsoever.
    const std::string packed =
        folder.file("packed.bmp", clv_bmp_gen_header({.width = 8, .height = 8, .bits = 8, .compression = 1}) +
                                      std::string(2000, 'x'));
    const std::string letter = folder.file("letter.pgm", "P5 2 2 255 aaaa");
    // Of the two entries for the letter, "No" lets one in, 7 + 1 = 8, and "Yes" both, 8 + 2 = 10.
    // The unreadable files add nothing either way.
    for (const auto &[answer, pages] : {std::pair("No", 8), {"Yes", 10}}) {
        std::optional<user> reads;
        std::string told;
        const user answers([&, button = answer](GtkWidget *question) {
            gtk_button_clicked(GTK_BUTTON(find_button(question, button)));
            // The reader of the final message is installed only when the question has been
            // answered. Both dialogs would otherwise compete for one handler, and the question
            // could be taken for the message.
            reads.emplace([&](GtkWidget *message) {
                for (GtkWidget *label : find_all(message, GTK_TYPE_LABEL))
                    told += gtk_label_get_text(GTK_LABEL(label));
                press(message, GDK_KEY_Return);
            });
        });
        for (const std::string &file : {text, letter, packed, letter})
            ImgMngImportAddImage(file.c_str());
        EXPECT_EQ(ImgMngImportImages(0), 0);
        EXPECT_TRUE(wait_until([&] { return !told.empty(); }));
        // The files left out are named together, one to a line and in the order in which they were
        // added, although a good file stood between them.
        EXPECT_THAT(told, testing::HasSubstr(text + '\n' + packed));
        EXPECT_TRUE(wait_until(
            [&] { return !clv_img_mng_busy(manager) && clv_img_mng_images_avail(manager) == pages; }));
    }
}

TEST_F(image_manager, puts_place_holders_and_finds_them)
{
    clv_img_mng_move_goto(manager, 3);
    const user reads([](GtkWidget *message) { press(message, GDK_KEY_Return); });
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-goto-first-place-holder"), 1) << "there is none";
    for (const char *signal :
         {"signal-img-mng-append-placeholder", "signal-img-mng-replace-with-place-holder"}) {
        EXPECT_EQ(kvn_script_signal_send(signal), 0);
        // Each command may change the current page, so the test returns to 3. The first one
        // appends a page at 8, and the second must then replace 3 and not the new page.
        clv_img_mng_move_goto(manager, 3);
    }
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-goto-first-placeholder"), 0);
    EXPECT_EQ(at(), 3);
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-goto-next-placeholder"), 0);
    EXPECT_EQ(at(), 8);
}

TEST_F(image_manager, searches_begin_at_the_current_page)
{
    const user reads([](GtkWidget *message) { press(message, GDK_KEY_Return); });
    // From 3 the search finds 4, and from 4 it finds 6, so the current page itself does not count.
    // The last pair repeats the first one after a search without result, which shows that a search
    // starts from the current page and not from an earlier hit.
    for (const int slot : {1, 4, 6})
        EXPECT_EQ(img_mng_mark(store(), slot, true), 0);
    for (const auto &[from, there] : {std::pair(3, 4), {4, 6}, {6, 6}, {3, 4}}) { // behind 6 there is none
        clv_img_mng_move_goto(manager, from);
        kvn_script_signal_send("signal-img-mng-goto-next-marked-image");
        EXPECT_EQ(at(), there);
    }
}

TEST_F(image_manager, lists_the_files_that_are_missing_now)
{
    const std::string file = store()->paths.file(IMAGE_FILE, img_mng_gen_file_id(3));
    const auto list = [] {
        std::string told;
        const user reads([&told](GtkWidget *dialog) {
            for (GtkWidget *const each : find_all(dialog, GTK_TYPE_LABEL))
                told += gtk_label_get_text(GTK_LABEL(each));
            press(dialog, GDK_KEY_Escape);
        });
        EXPECT_EQ(kvn_script_signal_send("signal-img-mng-cmd", "cmd=list-missing-files"), 0);
        return told;
    };
    // The file is moved away and back again. The second list has to say that nothing is missing,
    // so an answer remembered from the first look would be found out.
    std::filesystem::rename(file, folder / "elsewhere");
    EXPECT_THAT(list(), testing::HasSubstr("images/0000/0003"));
    std::filesystem::rename(folder / "elsewhere", file);
    EXPECT_THAT(list(), testing::HasSubstr("No files are missing"));
}

// Whoever waited below GTK's dialog kept the program from ending.
TEST_F(image_manager, nobody_waits_while_the_user_looks_for_a_printer)
{
    // The flag is set right after the signal has returned. When the dialog finds it set, the
    // signal cannot have been waiting for the answer.
    bool has_returned = false, is_closed = false;
    const user closes([&](GtkWidget *asks) {
        EXPECT_TRUE(has_returned);
        // The manager goes while the dialog is still open, and the answer comes afterwards.
        // Whatever handles the response has to cope with a manager that no longer exists.
        gtk_widget_destroy(manager);
        gtk_dialog_response(GTK_DIALOG(asks), GTK_RESPONSE_CANCEL);
        is_closed = true;
    });
    kvn_script_signal_send("signal-img-mng-print");
    has_returned = true;
    EXPECT_TRUE(wait_until([&] { return is_closed; }));
}

TEST_F(image_manager, a_scan_keeps_others_out)
{
    running scan(ACTIVE_SCAN, store()->paths.capture);
    {
        user reads([](GtkWidget *message) { press(message, GDK_KEY_Return); });
        EXPECT_FALSE(clv_img_mng_del(manager, false));
    }
    // A plain click marks 5, and a click with Shift marks 7 and the pages since the last one. Page
    // 6 is never clicked, so its mark proves the range.
    for (const auto &[slot, modifiers] : {std::pair(5, 0u), {7, unsigned{GDK_SHIFT_MASK}}}) {
        GtkWidget *const star =
            find_all(find_all(page_of(slot), clv_img_status_get_type()).at(0), GTK_TYPE_BUTTON).at(0);
        GdkEvent *const click = gdk_event_new(GDK_BUTTON_PRESS);
        click->button.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(star)));
        click->button.state = modifiers;
        // The press is sent for its modifier state, which gtk_button_clicked cannot carry. The
        // latter then performs the click itself.
        gtk_widget_event(star, click);
        gdk_event_free(click);
        gtk_button_clicked(GTK_BUTTON(star));
    }
    EXPECT_TRUE(wait_until([this] {
        return store()->entry(5).mark && store()->entry(6).mark && store()->entry(7).mark;
    })) << "marks are made all the same";
    // The scan ends before the job is closed. The deletion refused above has left seven pages, and
    // a manager without a job reports position 0 and four views without a page.
    scan = {};
    EXPECT_EQ(clv_img_mng_images_avail(manager), 7);
    clv_img_mng_set_capture_path(manager, nullptr);
    EXPECT_EQ(at(), 0);
    EXPECT_THAT(shown(), ElementsAre(0, 0, 0, 0));
}

TEST_F(image_manager, turns_a_page_and_takes_it_back)
{
    clv_img_mng_move_goto(manager, 3);
    const std::string picture = store()->paths.file(IMAGE_FILE, "0000/0003"), before = read_text(picture);
    // The turn is asked of the view itself, so its picture has to be loaded first.
    EXPECT_TRUE(wait_until([this] { return clv_view_if_image_present(clv_img_view_get_view(page_of(3))); }));
    kvn_script_signal_send("signal-stop"); // of something else, which is over
    {
        // While pages are being imported the turn is refused with a message. The confirmation
        // after the block would carry out a tool left waiting in the view, so an unchanged file
        // proves that the refusal has discarded it.
        const running import(ACTIVE_PAGES, store()->paths.capture);
        user reads([](GtkWidget *message) { press(message, GDK_KEY_Return); });
        clv_view_rotate(clv_img_view_get_view(page_of(3)), 90, 1);
    }
    EXPECT_EQ(kvn_script_signal_send("signal-kvn-virtual-rescan-confirm"), 0);
    EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(manager); }));
    EXPECT_EQ(read_text(picture), before) << "a turn that was refused does not come later";

    kvn_script_signal_send("signal-intern-img-mng-cmd", "rotate=90&rotate_mult=1");
    EXPECT_TRUE(wait_until([this] { return clv_img_view_get_shown(page_of(3)).version == 1; }));
    EXPECT_NE(read_text(picture), before);
    // The turn writes a new picture and keeps the former one beside it with the suffix "-00". The
    // undo below brings those bytes back, and it has finished when its signal returns.
    EXPECT_EQ(read_text(picture + "-00"), before);
    EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(manager); }));
    EXPECT_EQ(kvn_script_signal_send("signal-kvn-virtual-rescan-undo"), 0);
    EXPECT_EQ(read_text(picture), before);
}

// As a key does that goes to the next page and cuts it.
TEST_F(scanned_pages, tools_lie_on_the_page_that_was_asked_for_a_moment_ago)
{
    // Twelve pages follow the seven of the fixture, and three layouts with four steps each use up
    // the positions 8 to 19. The two formats are mixed, so a cut reckoned from the size of a
    // neighbour gives wrong numbers.
    constexpr view_size A4{800, 1000}, WIDE{1000, 700};
    ASSERT_EQ(put({A4, A4, WIDE, A4, WIDE, WIDE, A4, A4, WIDE, A4, A4, WIDE}), 12u);
    kvn_cfg_set_active_template((folder / "job").c_str(), "default");
    // The mask is made for 400 by 500 and scales with the page: x = 20/400 is a twentieth of the
    // width, y = 50/500 a tenth of the height, and both sides are halves. A page of 1000 by 700 is
    // cut at 50, 70 to 500 by 350.
    EXPECT_EQ(tool_misc_save_mask((folder / "job").c_str(), "part",
                                  "size fit=2 w=400 h=500;tool rect masking_name=\"\" x=20 y=50 w=200 h=250;",
                                  MASK_MAIN),
              0);
    int position = 7;
    for (const auto &[columns, rows] : {std::pair(1, 1), {2, 1}, {2, 2}}) {
        EXPECT_TRUE(clv_img_mng_set_x_y(manager, columns, rows));
        clv_img_mng_move_goto(manager, position);
        settle();
        for (int i = 0; i < 4; ++i) {
            // Nothing is awaited between this step and the tool below, which is the point of the
            // test: the tool may arrive before the new page has been loaded, and must lie on that
            // page all the same.
            EXPECT_EQ(kvn_script_signal_send("signal-img-mng-image-forward"), 0);
            const int slot = file_list_nth(*store()->list, ++position);
            // The size is read before the cut, since the file will hold the smaller picture
            // afterwards and the expected values derive from the original.
            const clv_img_header before = clv_img_check_get_wh(picture_file(slot).c_str());
            // Odd steps use a rectangle in pixels of the page, and even ones the stored mask. On a
            // page of 800 by 1000 both give 400 by 500 at 40, 100; the wide pages tell them apart.
            EXPECT_EQ(i % 2 ? MaskRectangle("", 40, 100, 400, 500) : MaskRestore("part", 1), 0);
            EXPECT_EQ(kvn_script_signal_send("signal-kvn-virtual-rescan-confirm"), 0);
            settle();
            const auto now = clv_load_image(picture_file(slot).c_str()).image;
            ASSERT_TRUE(now);
            const int x = i % 2 ? 40 : before.width / 20, y = i % 2 ? 100 : before.height / 10;
            EXPECT_EQ(now->width, i % 2 ? 400 : before.width / 2) << columns << rows << position;
            EXPECT_EQ(now->height, i % 2 ? 500 : before.height / 2) << columns << rows << position;
            // The right size could also come from the wrong place. The first pixel of the result
            // has to be the one that the original had at the corner of the cut.
            EXPECT_EQ(static_cast<char>(now->row(0)[0]), pixel(x, y)) << columns << rows << position;
        }
    }
}

TEST_F(scanned_pages, a_tool_that_searches_for_papers_has_seen_the_page_when_it_is_applied)
{
    // A bright sheet lies on a dark ground. The strict comparisons leave columns 301 to 899 and
    // rows 201 to 999, that is 599 by 799 pixels, which the check below allows for with its
    // tolerance of 10.
    std::string text = "P5 1600 1200 255\n";
    for (int y = 0; y < 1200; ++y)
        for (int x = 0; x < 1600; ++x)
            text += x > 300 && x < 900 && y > 200 && y < 1000 ? '\xe6' : '\x28';
    ASSERT_EQ(put({{800, 1000}}), 1u);
    EXPECT_EQ(img_import(store(), {.files = {folder.file("paper.pgm", text)}}).pages, 1);
    settle();
    clv_img_mng_move_goto(manager, 8);
    settle();
    // The step to page 9 and the tool follow each other without a wait. The search needs the
    // pixels, so a tool applied before the picture was there would find no sheet and leave 1600 by
    // 1200.
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-image-forward"), 0);
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-set-tool", "tool=msplit&OnOff=on"), 0);
    EXPECT_EQ(kvn_script_signal_send("signal-kvn-virtual-rescan-confirm"), 0);
    settle();
    const clv_img_header now = clv_img_check_get_wh(picture_file(9).c_str());
    EXPECT_NEAR(now.width, 600, 10);
    EXPECT_NEAR(now.height, 800, 10);
}

TEST_F(image_manager, two_programs_may_type_at_one_page)
{
    clv_img_mng_move_goto(manager, 7);
    type(name_entry(7), "let");
    // The colleague writes the whole set of texts, with the old name in it, between two halves of
    // a word. Neither side may win completely: the typed name survives as "pageletter", and the
    // colleague's "torn" is not overwritten by the older text known here.
    EXPECT_EQ(img_page_set_texts(*img_store_open(folder / "job").store, 7, {"page", "torn", ""}), 0);
    for (const char letter : {'t', 'e', 'r'})
        press(window, static_cast<guint>(letter));
    EXPECT_TRUE(wait_until([this] { return img_page_get_texts(*store(), 7).user_name == "pageletter"; }));
    EXPECT_EQ(img_page_get_texts(*store(), 7).user_text, "torn");
}

TEST_F(scanned_pages, tools_that_were_taken_back_do_not_cut_the_page_later)
{
    ASSERT_EQ(put({{800, 1000}}), 1u);
    settle();
    const auto confirm = [this] {
        EXPECT_EQ(kvn_script_signal_send("signal-kvn-virtual-rescan-confirm"), 0);
        settle();
    };
    // Two cuts are stacked, first to 600 and then to 300 pixels a side, so two undo steps are
    // needed to get back to the full page.
    for (const int side : {600, 300}) {
        EXPECT_EQ(MaskRectangle("", 10, 10, side, side), 0);
        confirm();
    }
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(kvn_script_signal_send("signal-kvn-virtual-rescan-undo"), 0);
    settle();
    EXPECT_EQ(MaskClear(), 0);
    // Two quarter turns swap width and height twice, so the page ends with its 800 by 1000 again.
    // A cut left over from before would be applied along with a turn and show in the size.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(kvn_script_signal_send("signal-img-mng-set-tool", "tool=rot90"), 0);
        settle();
    }
    EXPECT_EQ(clv_img_check_get_wh(picture_file(8).c_str()).width, 800);
    EXPECT_EQ(clv_img_check_get_wh(picture_file(8).c_str()).height, 1000);
}

TEST_F(image_manager, who_cancels_the_choice_of_a_mask_keeps_the_one_for_new_pages)
{
    const std::string job = folder / "job";
    kvn_cfg_set_active_template(job.c_str(), "default");
    EXPECT_EQ(tool_misc_save_mask(job.c_str(), "part", "tool rect x=20 y=50 w=200 h=250;", MASK_MAIN), 0);
    // A mask is chosen beforehand, so that a cancelled choice has something to lose. The result
    // tells the caller that the user gave up, and the stored name is still "part".
    EXPECT_EQ(img_job_set_after_scan_mask(*store(), "part"), 0);
    const user cancels([](GtkWidget *browser) { press(browser, GDK_KEY_Escape); });
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-set-after-scan-mask", "cmd=__BROWSER__"),
              SIGNAL_GIVEN_UP);
    EXPECT_EQ(img_job_get_after_scan_mask(*store()), "part");
}

// It may cover the same line of each form.
TEST_F(image_manager, tells_that_the_mask_for_new_pages_is_damaged)
{
    const std::string job = folder / "job";
    kvn_cfg_set_active_template(job.c_str(), "default");
    EXPECT_EQ(
        tool_misc_save_mask(job.c_str(), "form", "tool fill x=2 y=5 w=20 h=5 color=#000000;", MASK_MAIN), 0);
    EXPECT_EQ(img_job_set_after_scan_mask(*store(), "form"), 0);
    std::string told;
    clv_img_mng_set_status_func(manager, [&told](const char *text, uint32_t) {
        told += text ? text : "";
        return 0;
    });
    // The intact mask comes first and must raise no message. The text is never cleared, so the
    // other order would let the message of the damaged round spoil the check.
    for (const bool is_damaged : {false, true}) {
        EXPECT_TRUE(clv_img_mng_set_capture_path(manager, nullptr));
        // The mask file is replaced by one that breaks off within a string. This happens while no
        // job is open, and the temporary stream is closed at the end of the statement, so the next
        // opening reads the damaged file.
        if (is_damaged)
            std::ofstream(tool_misc_save_restore_mask_gen_file(job.c_str(), MASK_MAIN)) << "group \"Kv";
        EXPECT_TRUE(clv_img_mng_set_capture_path(manager, job.c_str()));
        EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(manager) && at() == 7; }));
        EXPECT_EQ(told.find("cannot be loaded") != told.npos, is_damaged);
    }
}

TEST_F(image_manager, stays_with_what_cannot_be_stored)
{
    const std::string info = folder / "job/info/0000/0007";
    // A directory in place of the info file makes the writing of the name fail. Unlike withdrawn
    // permissions, this also works for a user who may write everywhere.
    std::filesystem::remove(info);
    std::filesystem::create_directory(info); // a disk that takes nothing any more
    gtk_entry_set_text(GTK_ENTRY(name_entry(7)), "Zoe");
    {
        // Return chooses to stay, so the job is not closed and the typed name remains in its
        // field. As soon as the obstacle is gone, leaving succeeds and stores the same text.
        user stays([](GtkWidget *question) { press(question, GDK_KEY_Return); });
        EXPECT_FALSE(clv_img_mng_set_capture_path(manager, nullptr));
    }
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(name_entry(7))), "Zoe");
    std::filesystem::remove(info);
    EXPECT_TRUE(clv_img_mng_leave(manager));
    EXPECT_EQ(img_page_get_texts(*store(), 7).user_name, "Zoe");
}

TEST_F(indexed_pages, one_form_serves_all_where_pages_have_no_room)
{
    // Four views share a single form that belongs to the current page. On the step from 7 to 6 it
    // has to store "A 7" with the page it was typed at, and then show the empty value of page 6.
    ASSERT_EQ(entries().size(), 1u);
    gtk_entry_set_text(entries().at(0), "A 7");
    clv_img_mng_move_back(manager, 1);
    EXPECT_STREQ(gtk_entry_get_text(entries().at(0)), "");
    EXPECT_EQ(value_of(7), "A 7");
    EXPECT_EQ(value_of(6), "");

    EXPECT_TRUE(clv_img_mng_set_x_y(manager, 2, 1));
    ASSERT_EQ(entries().size(), 2u) << "each has its own";
    gtk_entry_set_text(entries().at(1), "B 1");
    // The new layout replaces the views and their forms, so the typed value must be stored first.
    // One entry was written, yet both 5 and 6 hold "B 1" afterwards, while 7 keeps its own "A 7".
    EXPECT_TRUE(clv_img_mng_set_x_y(manager, 3, 1));
    EXPECT_EQ(value_of(5) + ' ' + value_of(6) + ' ' + value_of(7), "B 1 B 1 A 7") << "6 goes on from 5";
}

TEST_F(indexed_pages, what_the_numbering_script_does_not_know_is_told_once_and_stays)
{
    std::string told;
    clv_img_mng_set_status_func(manager, [&told](const char *text, uint32_t flags) {
        // Of the status texts, those flagged as a popup are collected; ordinary progress messages
        // would make the checks for an empty text useless.
        told += flags & CLV_STATUS_POPUP_OK ? text : "";
        return 0;
    });
    std::string form = FORM;
    // The form gets a field name unknown to the numbering script. It is written before the job is
    // closed and opened again, since the open manager would go on with the form it has already
    // read.
    folder.file("job/job/default/page-index-script", form.replace(form.find("barcode_3"), 9, "harbour"));
    EXPECT_TRUE(clv_img_mng_set_capture_path(manager, nullptr));
    EXPECT_TRUE(clv_img_mng_set_capture_path(manager, (folder / "job").c_str()));
    EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(manager) && at() == 7; }));
    for (const int page : {7, 6}) {
        clv_img_mng_move_goto(manager, page);
        gtk_widget_grab_focus(GTK_WIDGET(entries().at(0)));
        gtk_entry_set_text(entries().at(0), "B");
        kvn_script_signal_send("signal-img-mng-mark-image"); // stores what was typed so far
        const std::string values = store()->paths.file(IMG_FILE_KINDS[9], img_mng_gen_file_id(page));
        EXPECT_TRUE(wait_until([&] { return read_text(values).find("\"B\"") != std::string::npos; }));
        // The pending events are worked off, so that a message on its way has had its chance to
        // appear. Without this, an empty text would prove little.
        while (g_main_context_iteration(nullptr, FALSE)) {
        }
        // At page 7 a half-typed value is stored without a message, which comes only when the page
        // is left. At page 6 the text is already filled by the first round, hence the comparison
        // with the page.
        EXPECT_EQ(told.empty(), page == 7) << "the next letter is his, too";
        gtk_entry_set_text(entries().at(0), "Bay");
        clv_img_mng_move_pos1(manager);
        EXPECT_TRUE(wait_until([&] { return !told.empty(); }));
        EXPECT_THAT(told, testing::EndsWith("\nharbour"));
    }
    // The first and the last occurrence are the same one, so leaving page 6 with the same unknown
    // name has not repeated the message.
    EXPECT_EQ(told.find("harbour"), told.rfind("harbour"));
    EXPECT_TRUE(clv_img_mng_set_capture_path(manager, nullptr));
    EXPECT_TRUE(clv_img_mng_set_capture_path(manager, (folder / "job").c_str()));
    EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(manager) && at() == 7; }));
    EXPECT_STREQ(gtk_entry_get_text(entries().at(0)), "Bay");
}

TEST_F(indexed_pages, who_types_at_a_page_that_a_colleague_deletes_types_at_no_other_one)
{
    std::string told;
    clv_img_mng_set_status_func(manager, [&told](const char *text, uint32_t) {
        told += text ? text : "";
        return 0;
    });
    const auto colleague = img_store_open(folder / "job").store;
    EXPECT_TRUE(clv_img_mng_set_x_y(manager, 1, 1));
    for (const int page : {3, 5}) { // its value, and its name
        // The second argument is a position. Slot 3 has gone after the first round, so the job
        // reads 1 2 4 5 6 7 and slot 5 stands at position 4.
        clv_img_mng_move_goto(manager, page == 3 ? 3 : 4);
        ASSERT_EQ(shown(), std::vector{page});
        type(page == 3 ? GTK_WIDGET(entries().at(0)) : name_entry(page), "Bre");
        EXPECT_EQ(img_mng_del(colleague, page), 0);
        told.clear();
        EXPECT_TRUE(wait_until([&] { return shown() == std::vector{page + 1}; })) << "and nothing is asked";
        // The keys go to the window, as from a keyboard, and "men" arrives when the next page is
        // already on show. The string object matters too: looping over the literal would also send
        // its closing zero byte.
        for (const char letter : std::string("men"))
            press(window, static_cast<guint>(letter));
        EXPECT_TRUE(wait_until([&] { return told.find("deleted or replaced this page") != told.npos; }));
        EXPECT_TRUE(clv_img_mng_leave(manager));
        // The page that moved up must have neither the value nor the name. Leaving comes first,
        // because letters wrongly accepted would reach the store by then at the latest.
        EXPECT_EQ(value_of(page + 1), "");
        EXPECT_EQ(img_page_get_texts(*store(), page + 1).user_name, "page");
    }
}

TEST_F(indexed_pages, values_go_and_come_back_with_their_page)
{
    clv_var_box_set_close(gtk_widget_get_ancestor(GTK_WIDGET(entries().at(0)), clv_var_box_get_type()),
                          false);
    type(GTK_WIDGET(entries().at(0)), "A 7");
    EXPECT_TRUE(clv_img_mng_del(manager, false));
    // The values leave the store together with the page, so slot 7 has none while it is deleted.
    EXPECT_EQ(value_of(7), "none");
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-insert-deleted", "pos=1"), 0);
    // The slot is looked up at the current position instead of being taken for 7, so the check
    // holds whatever number the page gets on its return.
    EXPECT_EQ(value_of(file_list_nth(*store()->list, at())), "A 7");
}

TEST_F(indexed_pages, a_broken_form_is_told_once)
{
    int told = 0;
    // The first message waits until the manager is idle and then changes the layout from within
    // the message. This builds new views with the same broken form, which must not report it
    // again; the counter also keeps this handler from changing the layout twice.
    const auto tell = [&] { // a pedal changes the pages while the message stands there
        if (++told == 1 && wait_until([this] { return !clv_img_mng_busy(manager); }))
            clv_img_mng_set_x_y(manager, 2, 1);
    };
    // A message can come through the user talk or as a popup status, so both are counted by the
    // same function.
    user_talk_set({.message = [&](const char *) { tell(); }, .ask = {}});
    clv_img_mng_set_status_func(manager, [&](const char *, uint32_t flags) {
        if (flags & CLV_STATUS_POPUP_OK)
            tell();
        return 0;
    });
    std::string form = FORM;
    folder.file("job/job/default/page-index-script", form.replace(form.find("cfg_entry"), 9, "cfg_nothing"));
    EXPECT_TRUE(clv_img_mng_set_capture_path(manager, nullptr));
    EXPECT_TRUE(clv_img_mng_set_capture_path(manager, (folder / "job").c_str()));
    EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(manager) && at() == 7; }));
    EXPECT_TRUE(wait_until([&] { return told > 0; }));
    // A second message might still be under way, so the events are worked off before the count is
    // read. The two views show that the layout changed during the message has stayed.
    while (g_main_context_iteration(nullptr, FALSE))
        ;
    EXPECT_EQ(told, 1);
    EXPECT_EQ(views().size(), 2u);
}

TEST_F(image_manager, notes_are_written_one_after_the_other)
{
    global_prop.error_collection_mode = 1;
    EXPECT_TRUE(clv_img_mng_set_x_y(manager, 1, 1));
    clv_img_view_set_tab(page_of(7), TAB_MESSAGE);
    GtkWidget *const notes = find_all(manager, clv_img_msg_get_type()).at(0);
    // The last text view is the empty field for the next note. It is searched for at each call,
    // because adding a note can rebuild the list and an old pointer would then lead nowhere.
    const auto text = [notes] { return find_all(notes, GTK_TYPE_TEXT_VIEW).back(); };
    gtk_widget_grab_focus(text());
    press(window, 'a');
    gtk_button_clicked(GTK_BUTTON(find_button(notes, "Add")));
    EXPECT_TRUE(wait_until([this] { return clv_img_view_get_shown(page_of(7)).sign == 3; }));
    EXPECT_EQ(focus(), text()) << "the next one";
    EXPECT_TRUE(store()->entry(7).flags & TODO_PRESENT);
}

TEST_F(image_manager, shows_what_is_said_about_a_page_now_to_who_writes_there)
{
    global_prop.error_collection_mode = 1;
    EXPECT_TRUE(clv_img_mng_set_x_y(manager, 1, 1));
    const std::string id = clv_img_view_get_shown(page_of(7)).id;
    // The text views are searched afresh each time, so the check does not depend on which of them
    // shows a note.
    const auto shows = [this](const char *text) {
        for (GtkWidget *const each : find_all(manager, GTK_TYPE_TEXT_VIEW))
            if (clv_source_view_get_text(each).find(text) != std::string::npos)
                return true;
        return false;
    };
    for (const char *const program : {"one", "other"})
        img_msg_create(store()->paths.capture, id, program, 3, "check", program);
    store()->changed(7, 0, 0); // as a scan into the job says it
    EXPECT_TRUE(wait_until([&shows] { return shows("one") && shows("other"); }));
    clv_img_view_set_tab(page_of(7), TAB_MESSAGE);
    GtkWidget *const notes = find_all(manager, clv_img_msg_get_type()).at(0);
    const auto text = [notes] { return find_all(notes, GTK_TYPE_TEXT_VIEW).back(); };
    gtk_widget_grab_focus(text());
    press(window, 'a');
    press(window, ' ');
    img_msg_delete(store()->paths.capture, id, "one");
    // The notes are shown again while a new one is half written. The last letter goes in after
    // this, and "a b" proves that the draft, its closing space, the cursor and the focus have
    // survived.
    store()->changed(7, 0, 0);
    EXPECT_TRUE(wait_until([&shows] { return !shows("one"); }));
    EXPECT_TRUE(shows("other"));
    press(window, 'b');
    EXPECT_EQ(clv_source_view_get_text(text()), "a b");
}

TEST_F(image_manager, looks_for_its_files_until_it_is_stopped)
{
    // One picture is missing, so a complete check has something to report: its last line is then
    // "Missing files: 1". A check that was stopped must not claim a number, and ends with "Ready".
    std::filesystem::remove(folder / "job/images/0000/0001");
    for (const bool is_stopped : {true, false}) {
        std::string told;
        clv_img_mng_set_status_func(manager, [&](const char *text, uint32_t) {
            told += std::string(text) + '\n';
            if (is_stopped && std::string_view(text).starts_with("Check job files"))
                kvn_script_signal_send("signal-stop");
            return 0;
        });
        EXPECT_TRUE(clv_img_mng_set_capture_path(manager, nullptr));
        EXPECT_TRUE(clv_img_mng_set_capture_path(manager, (folder / "job").c_str()));
        const std::string end =
            is_stopped ? "(Abort ESC)\nReady\n" : "(Abort ESC)\nReady\nMissing files: 1\n";
        EXPECT_TRUE(wait_until([&] { return told.ends_with(end); })) << told;
    }
}

TEST_F(image_manager, names_pages_as_the_settings_say)
{
    const settings own;
    folder.file("job/job/default/num-script", "function __func_generate_display_names__ "
                                              "{ __append_display_list__(\"deed.jpg\"); }");
    EXPECT_TRUE(clv_img_mng_set_capture_path(manager, (folder / "job").c_str()));
    EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(manager) && at() == 7; }));
    const auto name = [this] { return clv_img_view_get_shown(page_of(7)).name.name; };
    EXPECT_EQ(name(), "deed.jpg");
    // The setting changes during a scan, and the names have to follow nevertheless. They are read
    // right after the signal, without a wait, so the new name must be there when it returns.
    const running scan(ACTIVE_SCAN, store()->paths.capture);
    kvn_env_cfg_set_int("KvnProperties.DisplayImageExtensions", 0);
    kvn_script_signal_send("signal-kvn-properties-changed");
    EXPECT_EQ(name(), "deed");
}

TEST_F(image_manager, fixes_the_settings_that_its_job_needs)
{
    folder.file("job/job/default/num-script",
                "init { string settings_fixed = \"duplex:on\"; } function __func_image_name__ { }");
    std::ofstream(img_store_open(folder / "other").store->job_files + "/num-script")
        << "function __func_image_name__ { }";
    const auto par = drx_par_parse_mem("duplex:set:off:on\n", false, DRX_PAR_ALL);
    ASSERT_TRUE(par && drx_par_get_entry(*par, "duplex"));
    script_module_set_drx_par(par, SLOT_MAIN);
    // The job that fixes "duplex" comes first and the one without such a rule second. The attempt
    // to set it to "off" fails in the first and succeeds in the second, which shows that the rule
    // went with its job.
    for (const auto &[job, value] : {std::pair("job", "on"), {"other", "off"}}) {
        EXPECT_TRUE(clv_img_mng_set_capture_path(manager, (folder / job).c_str()));
        kvn_script_signal_send("signal-script-settings-init");
        drx_par_merge_par_str(*par, "duplex:off"); // somebody tries to change it
        EXPECT_EQ(drx_par_get_entry(*par, "duplex")->value, value);
    }
    // The parameters are taken out of the main slot again, so that later tests do not find them
    // there.
    script_module_set_drx_par(nullptr, SLOT_MAIN);
}

TEST(img_mng_element, a_layout_scans_into_its_pages)
{
    const temp_folder folder;
    // The layout gives the manager 3 by 2 views, which makes the six counted below, and "go" as
    // its own name for the signal that begins a scan. The other signals keep their usual names.
    const auto script = kvn_script_load_from_mem(
        R"(item img_mng "m" { views_x = 3; views_y = 2; signal_begin = "go"; })", "test");
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const manager =
                                                                       kvn_script_exec(*script, "m", window);
    gtk_widget_show_all(window);
    ASSERT_TRUE(manager);
    EXPECT_EQ(find_all(manager, clv_img_view_get_type()).size(), 6u);
    EXPECT_TRUE(clv_img_mng_set_capture_path(manager, (folder / "job").c_str()));
    EXPECT_TRUE(wait_until([&] { return !clv_img_mng_busy(manager); }));

    // This transaction holds the job. The same signal then gets two treatments: on the main thread
    // it returns 1 at once, since waiting would freeze the window, while the scanner thread waits
    // for its turn.
    auto other = img_transaction::begin(clv_img_mng_get_store(manager), PUT_APPEND);
    img_put page{
        .typ = PUT_IMAGE, .file = folder.file("page.pnm", "P5 1 1 255 x"), .format = IMG_TYPE_PNM_P5};
    const auto send = [&page](const char *signal) {
        return kvn_script_signal_send({.name = signal, .record = &page});
    };
    EXPECT_EQ(send("go"), 1) << "who clicks does not wait";
    std::atomic<int> result = -1;
    std::jthread scanner([&] {
        // The chain stops at the first signal that fails, so the result is 0 only if begin, new
        // image, data and commit all succeeded in this order. The initial -1 means that the thread
        // has not finished.
        result = send("go") || send("img-mng-signal-new-image") || send("img-mng-signal-data") ||
                 send("img-mng-signal-commit");
    });
    // After 100 ms the main loop ends the other transaction, and the scanner can go on. The timer
    // runs once, because FALSE removes it, and its pointer to the local variable stays valid: the
    // wait below cannot succeed before it has fired.
    g_timeout_add(
        100, [](gpointer data) -> gboolean { return static_cast<decltype(other) *>(data)->reset(), FALSE; },
        &other);
    EXPECT_TRUE(wait_until([&] { return result >= 0 && clv_img_mng_get_image_pos(manager) == 1; }));
    EXPECT_EQ(result, 0);
    EXPECT_EQ(ImgMngIfImageAvail(), 1);
    gtk_widget_destroy(window);
    // With the window gone there is no manager to ask, and the script function answers with an
    // empty name.
    EXPECT_EQ(ImgMngGetImageFile(), "") << "scripts may outlive the window";
}
