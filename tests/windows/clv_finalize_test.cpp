/*
 * Puts jobs into a home folder made for the test and watches how the job window, the queue of the
 * main program and the questions before queuing present them. Tests on finalize_windows add job
 * files, wait until a row shows the expected state, and then use buttons, keys or signals. Those
 * on finalize_job build a job and answer the dialogs that clv_finalize_job opens about existing
 * output. KVN_ENV, global_prop and power_ask are global, so they are set before the code that uses
 * them runs.
 */
#include "windows/clv_finalize.h"

#include "config/kvn_sym.h"
#include "dialog/clv_status.h"
#include "dialog/user.h"
#include "finalize/finalize_home.h"
#include "finalize/finalize_job.h"
#include "finalize/finalize_maker.h"
#include "platform/data_path.h"
#include "platform/power.h"
#include "script/clv_script.h"
#include "script/signal_call.h"
#include "windows/finalize_window.h"

using testing::HasSubstr;

namespace
{

// Sleeps for 100 seconds, so the job stays in the running state while a test looks at it, pauses
// it or aborts it.
constexpr char LONG_JOB[] = "callext dstfile=\"@/never\" prg=\"/bin/sleep\" par=\"100\";";

// Sets up the surroundings of the window and reads it as a user would, by row texts and button
// labels. The helpers look up their widgets at each call and need only the toplevel.
class finalize_windows : public finalize_home
{
protected:
    // The symbols come from the configuration in the test's home. The runtime directory is moved
    // there too, replacing the one of the session, so that what is looked up there stays apart
    // from the desktop of whoever runs the tests.
    finalize_windows()
    {
        KVN_ENV.path_scripte = data_path("scripte");
        KVN_ENV.sym = kvn_sym_open((home / "cfg/environment").c_str(), LOCK_MODE_NONE);
        setenv("XDG_RUNTIME_DIR", home.path().c_str(), 1);
    }

    static GtkWidget *list_of(GtkWidget *top)
    {
        return find_widget(top, [](GtkWidget *one) { return GTK_IS_TREE_VIEW(one); });
    }
    // All texts of the row, as the user reads them.
    static std::string row(GtkWidget *top, int number)
    {
        // Bars enclose each cell, so that a search for |Wait| matches a whole cell and not a part
        // of a longer text.
        std::string all;
        for (const std::string &text : table_row(GTK_TREE_VIEW(list_of(top)), number))
            all += "|" + text;
        return all + "|";
    }
    // The row is read anew at each attempt, because its text changes while the job goes on.
    static bool wait_for_text(GtkWidget *top, int number, const char *text)
    {
        return wait_for([=] { return row(top, number).find(text) != std::string::npos; });
    }
    // Setting the cursor also selects the row, and the buttons follow the selection. GTK does not
    // take over the path, so it is freed here.
    static void choose(GtkWidget *top, int number)
    {
        GtkTreePath *path = gtk_tree_path_new_from_indices(number, -1);
        gtk_tree_view_set_cursor(GTK_TREE_VIEW(list_of(top)), path, nullptr, FALSE);
        gtk_tree_path_free(path);
    }
    static std::string buttons(GtkWidget *top) // that can be pressed
    {
        // The order is that of this list, not of the window. Comparing the whole string also
        // proves that the buttons left out cannot be pressed.
        std::string all;
        for (const char *text : {"Pause job", "Start job", "Abort job", "Remove job", "Clear list",
                                 "Show log", "Save log files", "Open"})
            if (gtk_widget_is_sensitive(find_button(top, text)))
                all += std::string(text) + ", ";
        return all;
    }
    static void click(GtkWidget *top, const char *text)
    {
        gtk_button_clicked(GTK_BUTTON(find_button(top, text)));
    }
};

} // namespace

TEST_F(finalize_windows, each_job_has_a_row_and_its_buttons)
{
    // The 2 makes this job end in an error; without it the same script ends as Ready in the tests
    // below.
    job("1", "info \"z\"", 2);
    GtkWidget *top = finalize_window_new();
    gtk_widget_show(top);
    ASSERT_TRUE(wait_for_text(top, 0, "|Error|"));
    // No row has been chosen yet, so the buttons show that the window selects the job by itself.
    EXPECT_EQ(buttons(top), "Remove job, Clear list, Show log, Save log files, ") << "the one that has ended";
    job("2", LONG_JOB);
    ASSERT_TRUE(wait_for_text(top, 1, "|Running|") && wait_for_text(top, 1, "|Execute job|"));
    job("3", LONG_JOB);
    // One job runs at a time: the third has to wait as long as the second is running.
    ASSERT_TRUE(wait_for_text(top, 2, "|Wait|"));

    choose(top, 0);
    EXPECT_EQ(buttons(top), "Remove job, Clear list, Show log, Save log files, ");
    choose(top, 2);
    EXPECT_EQ(buttons(top), "Start job, Abort job, Remove job, Clear list, Show log, Save log files, ");
    choose(top, 1);
    EXPECT_EQ(buttons(top), "Pause job, Abort job, Clear list, ");
    click(top, "Pause job");
    // A paused job gives up its turn, so the waiting one starts without being asked.
    ASSERT_TRUE(wait_for_text(top, 1, "|Pause|") && wait_for_text(top, 2, "|Running|"));
    // The log can be shown and saved now; while the job was running those two buttons were off.
    EXPECT_EQ(buttons(top), "Start job, Abort job, Clear list, Show log, Save log files, ");

    choose(top, 0);
    // Delete has to reach the list, so the list needs the focus. With job 1 removed, the paused
    // job 2 moves up to row 0.
    gtk_widget_grab_focus(list_of(top));
    press(top, GDK_KEY_Delete);
    EXPECT_THAT(row(top, 0), HasSubstr("|Pause|"));
    gtk_widget_destroy(top);
    EXPECT_FALSE(exists("finalize/1.finalize-error"));
    EXPECT_TRUE(exists("finalize/3.finalize-job")); // the next start goes on with it
}

// Who has opened the folder of the first job in the morning would find that one at each "Open" of the day.
TEST_F(finalize_windows, the_last_job_is_chosen_for_who_has_gone_on_in_another_window)
{
    GtkWidget *top = finalize_window_new();
    gtk_widget_show(top);
    for (const char *id : {"1", "2"}) {
        job(id, "info \"z\"");
        // The digit becomes the row number: "1" gives row 0 and "2" gives row 1.
        ASSERT_TRUE(wait_for_text(top, *id - '1', "|Ready|"));
    }
    choose(top, 0);
    GdkScreen *const screen =
        gtk_widget_get_screen(top); // without a window manager the pointer has the focus
    // The corner lies outside the job window, so that window loses the focus. The wait below makes
    // sure of it, since the new job is to arrive while the user is elsewhere.
    gdk_display_warp_pointer(gdk_screen_get_display(screen), screen, gdk_screen_get_width(screen) - 1,
                             gdk_screen_get_height(screen) - 1);
    ASSERT_TRUE(wait_for([=] { return !gtk_window_has_toplevel_focus(GTK_WINDOW(top)); }));
    job("3", "info \"z\"");
    // Row 2 belongs to job 3. It has to be selected although row 0 was chosen by hand.
    const auto is_chosen = [top] {
        GtkTreePath *const path = gtk_tree_path_new_from_indices(2, -1);
        const bool chosen = gtk_tree_selection_path_is_selected(
            gtk_tree_view_get_selection(GTK_TREE_VIEW(list_of(top))), path);
        gtk_tree_path_free(path);
        return chosen;
    };
    EXPECT_TRUE(wait_for(is_chosen));
    gtk_widget_destroy(top);
}

TEST_F(finalize_windows, in_the_main_program_closing_hides_the_window_until_a_job_starts)
{
    GtkWidget *main_window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_container_add(GTK_CONTAINER(main_window), clv_status_new());
    GtkWidget *queue = finalize_init();
    ASSERT_TRUE(queue);
    clv_status_put(nullptr, "To whom it may concern", CLV_STATUS_DISPLAY);
    EXPECT_TRUE(find_label(main_window, "To whom it may concern")) << "said in a hidden window";
    gtk_widget_destroy(main_window);
    // The queue outlives the main window, and asking for it again gives the same one, not a
    // second.
    EXPECT_EQ(finalize_init(), queue);
    GtkWidget *top = gtk_widget_get_toplevel(queue);
    EXPECT_FALSE(gtk_widget_get_visible(top));
    // Sends what the close button of a window manager sends, so the window's own handling decides
    // what happens. The event owns a reference to its window, which gdk_event_free drops; hence
    // the g_object_ref.
    const auto close = [top] {
        GdkEvent *event = gdk_event_new(GDK_DELETE);
        event->any.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(top)));
        gtk_main_do_event(event);
        gdk_event_free(event);
    };
    job("1", LONG_JOB);
    ASSERT_TRUE(wait_for([=] { return gtk_widget_get_visible(top); }));
    close();
    EXPECT_FALSE(gtk_widget_get_visible(top));
    // Closing only hides the window, and the job in it goes on running.
    EXPECT_EQ(clv_finalize_get_queue(queue).find("1")->status, FINALIZE_STATUS_RUNNING);
    // The signal and, further down, finalize_present are two ways to bring the hidden window back;
    // each is tried after a close of its own.
    kvn_script_signal_send("signal-finalize-present");
    EXPECT_TRUE(gtk_widget_get_visible(top));
    close();
    finalize_present();
    EXPECT_TRUE(gtk_widget_get_visible(top));
    // The queue belongs to the whole process, so it is ended here; otherwise a later finalize_init
    // would hand it out again.
    finalize_deinit();
}

// A smaller index is nearer to the front. The list belongs to GDK and is not freed. Both windows
// must be realized, as one that is not in the list gets -1 and would count as the frontmost; the
// caller checks first that the queue is visible.
bool is_above(GtkWidget *window, GtkWidget *other)
{
    GList *const from_the_top = gdk_window_peek_children(gdk_get_default_root_window());
    const auto place = [=](GtkWidget *of) { return g_list_index(from_the_top, gtk_widget_get_window(of)); };
    return place(window) < place(other);
}

TEST_F(finalize_windows, each_job_that_starts_brings_the_queue_to_the_front)
{
    GtkWidget *top = gtk_widget_get_toplevel(finalize_init());
    GtkWidget *main_window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    // The first round starts with a hidden queue window, the second with one that has been shown
    // already and only has to be raised above the main window.
    for (const char *id : {"1", "2"}) {
        gtk_window_present(GTK_WINDOW(main_window));
        job(id, LONG_JOB);
        EXPECT_TRUE(wait_for([=] { return gtk_widget_get_visible(top) && is_above(top, main_window); }))
            << id;
        // The job sleeps on until it is aborted, and the next one cannot start before that.
        clv_finalize_get_queue(finalize_init()).abort(id);
        ASSERT_TRUE(wait_for(clv_finalize_get_queue(finalize_init()), id, FINALIZE_STATUS_ABORTED));
    }
    gtk_widget_destroy(main_window);
    finalize_deinit();
}

TEST_F(finalize_windows, the_settings_decide_whether_jobs_start_by_themselves)
{
    GtkWidget *top = finalize_window_new();
    gtk_widget_show(top);
    // This waits for the settings dialog that the signal below opens, and switches off its check
    // box.
    user switches_off([](GtkWidget *dialog) {
        GtkWidget *check = find_widget(dialog, [](GtkWidget *one) { return GTK_IS_CHECK_BUTTON(one); });
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(check), FALSE);
        click(dialog, "Ok");
    });
    kvn_script_signal_send("signal-finalize-properties");
    EXPECT_THAT(read_text(home / "cfg/finalize.kvn-cfg"), HasSubstr("int FinalizeAutoStart 0"));
    job("1", "info \"z\"");
    // Makes the queue take in the new job at once, so that Wait is the state of a job it knows and
    // has not started.
    clv_finalize_get_queue(finalize_window_queue(top)).update();
    EXPECT_THAT(row(top, 0), HasSubstr("|Wait|"));
    // Starting by hand still works when jobs do not start by themselves.
    kvn_script_signal_send("signal-finalize-start");
    EXPECT_TRUE(wait_for_text(top, 0, "|Ready|"));
    gtk_widget_destroy(top);
}

TEST_F(finalize_windows, the_window_can_end_while_a_folder_for_logs_is_chosen)
{
    job("1", "info \"z\"", 2);
    GtkWidget *top = finalize_window_new();
    gtk_widget_show(top);
    ASSERT_TRUE(wait_for_text(top, 0, "|Error|"));
    choose(top, 0);
    bool is_freed = false;
    // The callback runs when the queue's memory is given up, which is later than
    // gtk_widget_destroy as long as somebody holds a reference.
    g_object_set_data_full(G_OBJECT(finalize_window_queue(top)), "freed", &is_freed,
                           [](gpointer freed) { *static_cast<bool *>(freed) = true; });
    // It starts as true, so the test also fails if the chooser never opens and nobody sets it.
    bool was_freed = true;
    user ends_it([&](GtkWidget *) {
        gtk_widget_destroy(top);
        was_freed = is_freed;
    });
    click(top, "Save log files");
    EXPECT_FALSE(was_freed) << "its action goes on after the choice";
    // The reference held during the choice must be dropped afterwards, or the queue would stay in
    // memory.
    EXPECT_TRUE(wait_for([&] { return is_freed; }));
}

TEST_F(finalize_windows, the_menu_shows_what_follows_the_last_job)
{
    std::string can = "no";
    // The answer reads can by reference, so changing the string later changes what the computer is
    // said to be able to do.
    power_ask = [&](const char *) { return power_answer{"", can}; };
    GtkWidget *top = finalize_window_new();
    gtk_widget_show(top);
    const kvn_script_ptr menu =
        clv_script_get_script(find_widget(top, [](GtkWidget *one) { return CLV_IS_SCRIPT(one); }));
    GtkWidget *hibernate = kvn_script_search_widget_by_id(*menu, "hibernate");
    const auto is_on = [=] { return gtk_check_menu_item_get_active(GTK_CHECK_MENU_ITEM(hibernate)) != 0; };
    finalize_queue &queue = clv_finalize_get_queue(finalize_window_queue(top));

    // The first attempt is refused: the message is closed by Return, the menu item goes off again
    // and the queue keeps no action.
    user reads([](GtkWidget *refusal) { press(refusal, GDK_KEY_Return); });
    gtk_menu_item_activate(GTK_MENU_ITEM(hibernate));
    EXPECT_TRUE(wait_for([=] { return !is_on(); }));
    EXPECT_EQ(queue.get_power(), POWER_NONE);
    can = "yes";
    gtk_menu_item_activate(GTK_MENU_ITEM(hibernate));
    EXPECT_EQ(queue.get_power(), POWER_HIBERNATE);
    user reads_again([](GtkWidget *message) { press(message, GDK_KEY_Return); });
    // Clearing the list also cancels the action, which is told in a message, and the menu follows.
    queue.clear(); // whoever works here wants the computer
    EXPECT_TRUE(wait_for([=] { return !is_on(); }));
    gtk_widget_destroy(top);
}

TEST_F(finalize_job, the_user_decides_about_directories_that_exist)
{
    KVN_ENV.path_scripte = data_path("scripte");
    global_prop.finalize_enabled = false; // no queue here: the requests stay
    // With finalizing switched off there is no queue to return.
    EXPECT_FALSE(finalize_init());
    make_pages(1);
    activate({"image"});
    build();
    std::filesystem::create_directories(home / "out/Deeds");
    const std::string earlier = home.file("out/Deeds/Deeds-0007.jpg", "of an earlier job");
    finalize_job_request request_before;
    request_before.job_name = "Deeds";
    // Marks the picture as output of an earlier job with the same name, so the dialog can list it
    // beside the directory.
    finalize_mark(earlier, request_before);
    // Only Merge and Delete queue the job, and each leaves its own flag in the request. Cancel and
    // Edit must leave no request file.
    const struct {
        const char *button;
        int result;
        const char *written;
    } cases[] = {
        {"Cancel", FINALIZE_JOB_FAILED, ""},
        {"Edit", FINALIZE_JOB_EDIT, ""},
        {"Merge", FINALIZE_JOB_QUEUED, "int Merge 1"},
        {"Delete", FINALIZE_JOB_QUEUED, "int DelDstDir 1"},
    };
    for (const auto &each : cases) {
        user answers([&](GtkWidget *dialog) {
            EXPECT_TRUE(find_label(dialog, (home / "out/Deeds").c_str()) &&
                        find_label(dialog, earlier.c_str()));
            gtk_button_clicked(GTK_BUTTON(find_button(dialog, each.button)));
        });
        EXPECT_EQ(clv_finalize_job(job().c_str(), 0, false), each.result) << each.button;
        const std::string request = home / "finalize/17.finalize-new";
        EXPECT_EQ(std::filesystem::exists(request), each.result == FINALIZE_JOB_QUEUED);
        EXPECT_THAT(read_text(request), HasSubstr(each.written));
        // Each round expects the same file name, so a request left over from Merge would be taken
        // for one of Delete.
        std::filesystem::remove(request);
    }
}

TEST_F(finalize_job, files_that_exist_can_be_overwritten_but_not_by_a_merge)
{
    KVN_ENV.path_scripte = data_path("scripte");
    global_prop.finalize_enabled = false;
    finalize_init();
    make_pages(1);
    activate({"image"});
    trace.on = true;
    build();
    std::filesystem::create_directories(home / "out/Deeds");
    home.file("out/Deeds/Deeds.idx", "of another job");
    for (const char *choice : {"Overwrite", "Merge"}) {
        // The second dialog opens only after the first has been answered, so its helper is made in
        // that answer. It is kept out here because it has to outlive the callback that creates it.
        std::optional<user> reads_files;
        user reads_directories([&](GtkWidget *dialog) {
            reads_files.emplace([&](GtkWidget *second) {
                EXPECT_TRUE(find_label(second, (home / "out/Deeds/Deeds.idx").c_str()));
                GtkWidget *overwrite = find_button(second, "Overwrite");
                // Overwriting is offered only when it was chosen in the first dialog; after Merge
                // the existing index file leaves no such button.
                EXPECT_EQ(overwrite && gtk_widget_get_visible(overwrite), strcmp(choice, "Overwrite") == 0);
                gtk_button_clicked(GTK_BUTTON(find_button(second, "Cancel")));
            });
            gtk_button_clicked(GTK_BUTTON(find_button(dialog, choice)));
        });
        // Cancel in the second dialog gives up the whole job, so the second round finds the same
        // files as the first.
        EXPECT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_FAILED);
    }
}
