/*
 * Plays the job window from outside: tests type into the form, press buttons by their labels and
 * then read the job's files to see what was saved. The fixture makes a window for a new job; a
 * test about an existing job makes that first, loads it and only then calls show(). Dialogs are
 * answered by a `user` set up before the click that opens them. After close() the window pointer
 * is null, and a new window must be made before the helpers work again. Counters, templates and
 * configuration live in the home folder and in KVN_ENV, which is how one window affects the next.
 */
#include "job/job_list.h"
#include "jobs/clv_job.h"

#include "commands/user_talk.h"
#include "config/kvn_cfg.h"
#include "config/kvn_cfg_job_dir.h"
#include "dialog/user.h"
#include "foundation/clv_sym_file.h"
#include "job/job_template.h"
#include "jobs/clv_index.h"
#include "jobs/clv_job_name.h"
#include "jobs/clv_job_usr_var.h"
#include "jobs/embedded_job.h"
#include "jobs_home.h"
#include "platform/gui_call.h"
#include "script/kvn_script.h"
#include "script/signal_call.h"

#include <thread>

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

class clv_job_window : public jobs_home
{
protected:
    clv_job_window() { clv_job_set_job_state(window, JOB_STATE_NEW); }
    ~clv_job_window() override { close(); }
    // The pointer is cleared before the window is destroyed, so code that runs during the
    // destruction finds it null. A second call, such as the one from the destructor, does nothing.
    void close()
    {
        if (window)
            gtk_widget_destroy(std::exchange(window, nullptr));
    }

    void show() { gtk_widget_show(window); }
    GtkWidget *button(const char *label) const { return find_button(window, label); }
    bool can(const char *label) const { return gtk_widget_is_sensitive(button(label)); }
    void click(const char *label) const { gtk_button_clicked(GTK_BUTTON(button(label))); }
    // Goes by the name of the variable, unlike entry(), which goes by the caption on the screen.
    void type(const char *field, const char *text) const
    {
        clv_job_usr_var_set_val(clv_job_get_usr_var(window), field, text);
    }
    // The entry behind a caption.
    GtkWidget *entry(const char *caption) const
    {
        GtkWidget *const row = gtk_widget_get_parent(find_label(window, caption));
        return find_widget(row, [](GtkWidget *one) { return GTK_IS_ENTRY(one); });
    }
    // The folder comes from the window, so this works only while the window is open and has a job.
    std::string job_text(const char *file) const
    {
        return read_text(kvn_cfg_gen_job_files_path(clv_job_get_job_capture_path(window).c_str(), file));
    }

    // The number of a box, before the job's name.
    void add_field() const
    {
        // The new item goes in front of the first entry of the default form, which makes it the
        // first field. The result is saved in the template, so tests call this before show().
        std::string form = clv_get_default_job_index_script();
        form.insert(
            form.find("item cfg_entry"),
            R"(item cfg_entry { data_typ = 1; element = 1; label = "Box"; var = "box_nr"; typ = "int"; } )");
        std::ofstream(home / "job-templates/default/job-index-script") << form;
    }

    GtkWidget *window = clv_job_new();
};

TEST_F(clv_job_window, makes_a_job_from_a_name_and_return)
{
    const user types([this](GtkWidget *) {
        // Runs while the dialog waits for its answer. Without a name there is nothing to create
        // yet; the name must switch the button on, as Return presses the default button.
        EXPECT_FALSE(can("Create"));
        type("job_name", "Letters");
        gtk_window_activate_default(GTK_WINDOW(window));
    });
    ASSERT_EQ(clv_dialog_run(window), JOB_EXIT_CREATE);
    const std::string file = clv_job_get_job_file(window);
    clv_sym_file pointer;
    ASSERT_TRUE(clv_sym_file_read(pointer, file.c_str()));
    EXPECT_EQ(pointer.entries.size(), 3);
    const job_row row = job_row_read(file, 600);
    EXPECT_EQ(row.name, "Letters");
    EXPECT_EQ(row.template_id, "default");
    EXPECT_EQ(row.place.capture, clv_job_get_job_capture_path(window));
}

TEST_F(clv_job_window, leaves_nothing_behind_when_it_is_closed)
{
    const user changes_his_mind([this](GtkWidget *) {
        type("job_name", "Letters");
        // Lives inside the answer to the outer dialog: "Cancel" asks back because something was
        // typed, and that question needs its own answer before the click returns.
        const user is_sure(
            [](GtkWidget *question) { gtk_button_clicked(GTK_BUTTON(find_button(question, "Yes"))); });
        click("Cancel");
    });
    EXPECT_EQ(clv_dialog_run(window), JOB_EXIT_CANCEL);
    // The list of jobs is looked at only after the window has gone, so that whatever it tidies up
    // on closing is done.
    close();
    EXPECT_TRUE(list().empty());
}

TEST_F(clv_job_window, changes_an_open_job_and_only_that)
{
    const job_place made = make("default", "Letters");
    // Set after the job was made. Saving the job again must not move its images to this new
    // folder.
    kvn_env_volatile_set(SYM_PATH, "KVN_PATH_FINALIZED_IMAGES", (home / "elsewhere").c_str());
    ASSERT_TRUE(clv_job_load_job(window, made.pointer, JOB_PAGE_IMAGE_FILES));
    show();
    // Loading fills in many inputs, and none of that may count as a change by the user.
    EXPECT_FALSE(clv_dialog_get_changed(window));
    type("job_name", "Bills");
    // The quotes must survive the file, where strings are quoted as well.
    gtk_entry_set_text(GTK_ENTRY(entry("Job info")), "of \"1900\"");
    EXPECT_TRUE(clv_dialog_get_changed(window));
    gtk_entry_set_text(GTK_ENTRY(entry("Image file name")), "%s(job_name)_%d(page_number)");
    click("Open");
    const job_row row = job_row_read(made.pointer, 600);
    EXPECT_EQ(row.name, "Bills");
    EXPECT_EQ(row.info, "of \"1900\"");
    EXPECT_EQ(list().size(), 1);
    EXPECT_THAT(job_text("image-names"), HasSubstr("%s(job_name)_%d(page_number)"));
    EXPECT_THAT(job_text("job-index"), HasSubstr(home / "images")); // its files go where they went
    // On closing, the window notes its job in the configuration. One must be in place before
    // close(), and the check afterwards reads from it.
    KVN_ENV.cfg = kvn_cfg_new((home / "cfg/test.cfg").c_str(), LOCK_MODE_NONE);
    close();
    EXPECT_EQ(kvn_env_cfg_get_str("ClvJob.JobFile", ""), made.pointer);
}

// Breaks one name at a time. The error has to block all three buttons and show its caption in the
// status line, and putting the old text back has to lift the block before the next one is tried.
TEST_F(clv_job_window, goes_nowhere_with_a_name_that_has_an_error)
{
    ASSERT_TRUE(clv_job_load_job(window, make("default", "Letters").pointer, JOB_PAGE_JOB));
    show();
    for (const char *const caption : {"Image file name", "Image path", "Trace log path", "Text file name"}) {
        const std::string right = gtk_entry_get_text(GTK_ENTRY(entry(caption)));
        gtk_entry_set_text(GTK_ENTRY(entry(caption)), "%s(nobody_knows)");
        EXPECT_FALSE(can("Open") || can("Create") || can("Delete")) << caption;
        EXPECT_TRUE(find_widget(clv_dialog_get_status_line_widget(window), [&](GtkWidget *one) {
            return GTK_IS_LABEL(one) && std::string(gtk_label_get_text(GTK_LABEL(one))).starts_with(caption);
        })) << caption;
        EXPECT_TRUE(gtk_widget_is_sensitive(entry(caption))) << caption; // to be mended
        gtk_entry_set_text(GTK_ENTRY(entry(caption)), right.c_str());
        EXPECT_TRUE(can("Open"));
    }
}

TEST_F(clv_job_window, refuses_changes_with_which_a_job_could_not_be_finalized)
{
    const job_place made = make("default", "Letters");
    ASSERT_TRUE(clv_job_load_job(window, made.pointer, JOB_PAGE_JOB));
    show();
    // The name has no syntax error, so the buttons stay on; the path is refused only on saving,
    // when it expands to "/Letters/..".
    gtk_entry_set_text(GTK_ENTRY(entry("Image path")), "/%s(job_name)/..");
    std::string told;
    {
        const user reads([&](GtkWidget *message) {
            // Collects the text of all labels, so the check does not depend on how the message is
            // laid out.
            for (GtkWidget *label : find_all(message, GTK_TYPE_LABEL))
                told += gtk_label_get_text(GTK_LABEL(label));
            press(message, GDK_KEY_Return);
        });
        click("Open");
    }
    EXPECT_THAT(told, HasSubstr("Invalid path: /Letters"));
    EXPECT_TRUE(clv_dialog_get_changed(window)) << "to be mended";
    gtk_entry_set_text(GTK_ENTRY(entry("Image path")), (home / "%s(job_name)").c_str());
    // The same window must be able to save after the refusal. The file keeps the pattern with the
    // variable, not the finished path.
    click("Open");
    EXPECT_THAT(job_text("index-strings"), HasSubstr(home / "%s(job_name)"));
}

TEST_F(clv_job_window, keeps_all_when_the_job_cannot_be_saved)
{
    const job_place made = make("default", "Letters");
    ASSERT_TRUE(clv_job_load_job(window, made.pointer, JOB_PAGE_JOB));
    show();
    type("job_name", "Bills");
    const std::string folder = made.capture + "/job";
    std::filesystem::rename(folder, folder + "-");
    // A plain file where the folder should be makes every write below it fail, whatever rights the
    // user has.
    std::ofstream(folder) << "no folder";
    bool was_told = false;
    const user reads([&](GtkWidget *message) {
        was_told = true;
        gtk_widget_destroy(message);
    });
    click("Open");
    EXPECT_TRUE(was_told);
    // With the folder back, a second click must save "Bills" without typing it again. That works
    // only if the failed save has kept the input.
    std::filesystem::remove(folder);
    std::filesystem::rename(folder + "-", folder);
    click("Open");
    EXPECT_EQ(job_row_read(made.pointer, 600).name, "Bills");
}

// Adds a field on the page of the index editor and goes back to the form, which must then show it,
// keep the name typed earlier and let the image name use the new variable.
TEST_F(clv_job_window, shows_new_fields_beside_the_name)
{
    show();
    type("job_name", "Letters");
    // The window has more than one notebook inside; the first one found is the outer one with the
    // pages.
    GtkNotebook *const tabs = GTK_NOTEBOOK(find_all(window, GTK_TYPE_NOTEBOOK).front());
    gtk_notebook_set_current_page(tabs, 2);
    GtkWidget *const page = gtk_notebook_get_nth_page(tabs, 2);
    const user makes_one([](GtkWidget *editor) {
        GtkWidget *const variable = find_widget(gtk_widget_get_parent(find_label(editor, "Variable")),
                                                [](GtkWidget *one) { return GTK_IS_ENTRY(one); });
        gtk_entry_set_text(GTK_ENTRY(variable), "writer");
        // Ends the editor with 0, which confirms it just as a button would.
        clv_dialog_quit(editor, 0);
    });
    gtk_button_clicked(GTK_BUTTON(find_button(page, "New")));
    gtk_notebook_set_current_page(tabs, 0);
    EXPECT_EQ(clv_job_usr_var_get_val(clv_job_get_usr_var(window), "job_name"), "Letters");
    type("writer", "Anna");
    gtk_entry_set_text(GTK_ENTRY(entry("Image file name")), "%s(writer)-%d(page_number)");
    ASSERT_TRUE(can("Create"));
    click("Create");
    EXPECT_THAT(job_text("job-index"), HasSubstr("writer   \"Anna\""));
    EXPECT_THAT(job_text("num-script"), HasSubstr("writer"));
}

// Saving a template is no way to make a job: the list stays empty, and the job made afterwards
// still names "default" as its origin. The template takes its name from the job's name, and the
// three that exist become four.
TEST_F(clv_job_window, keeps_what_was_set_up_as_a_template)
{
    show();
    type("job_name", "Letters");
    gtk_entry_set_text(GTK_ENTRY(entry("Image file name")), "%s(job_name)_%d(page_number)");
    const user names_it(
        [](GtkWidget *dialog) { gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Save"))); });
    click("Save as templ.");
    EXPECT_EQ(job_template_list().size(), 4);
    EXPECT_THAT(read_text(home / "job-templates/Letters/image-names"),
                HasSubstr("%s(job_name)_%d(page_number)"));
    EXPECT_TRUE(list().empty());
    click("Create");
    EXPECT_EQ(job_row_read(clv_job_get_job_file(window), 600).template_id, "default");
}

TEST_F(clv_job_window, return_saves_the_job_that_was_changed)
{
    const job_place made = make("default", "Letters");
    ASSERT_TRUE(clv_job_load_job(window, made.pointer, JOB_PAGE_JOB));
    show();
    type("job_name", "Deeds");
    // For a loaded job the default button has to save it. If it were still "Create", a second job
    // would turn up in the list.
    gtk_window_activate_default(GTK_WINDOW(window));
    EXPECT_TRUE(wait_until([&] { return job_row_read(made.pointer, 600).name == "Deeds"; }));
    EXPECT_EQ(list().size(), 1) << "it makes no second one";
}

TEST_F(clv_job_window, changes_the_hotkeys_of_a_job_only_when_it_is_saved)
{
    const job_place made = make("default", "Letters");
    const std::string file = kvn_cfg_gen_job_files_path(made.capture.c_str(), "kvn-hotkeys");
    std::ofstream(file) << "version 1 app app_kvn hotkey \"Next\" 0x0061 0x00000000 \"ctrl scan single;\"";
    const std::string before = read_text(file);
    // Finds the entry by the command that it shows, so it works only until the text is changed. It
    // is called anew for the second window.
    const auto command = [this] {
        return find_widget(window, [](GtkWidget *one) {
            return GTK_IS_ENTRY(one) &&
                   gtk_entry_get_text(GTK_ENTRY(one)) == std::string("ctrl scan single;");
        });
    };
    ASSERT_TRUE(clv_job_load_job(window, made.pointer, JOB_PAGE_HOTKEYS));
    show();
    EXPECT_FALSE(clv_dialog_get_changed(window));
    gtk_entry_set_text(GTK_ENTRY(command()), "ctrl scan batch;");
    EXPECT_TRUE(clv_dialog_get_changed(window));
    // Closing without saving throws the change away.
    close();
    EXPECT_EQ(read_text(file), before);

    window = clv_job_new();
    ASSERT_TRUE(clv_job_load_job(window, made.pointer, JOB_PAGE_JOB));
    show();
    // The added newline is a trace: if saving wrote the hotkeys although nobody had changed them
    // in this window, it would be lost.
    std::ofstream(file) << before << "\n"; // by the main window, meanwhile
    click("Open");
    EXPECT_EQ(read_text(file), before + "\n");
    gtk_entry_set_text(GTK_ENTRY(command()), "ctrl scan batch;");
    click("Open");
    // Once they are changed here, they are written, and the rest of the entry stays with the new
    // command.
    EXPECT_THAT(read_text(file), AllOf(HasSubstr("ctrl scan batch;"), HasSubstr("\"Next\"")));

    const user names_it(
        [](GtkWidget *dialog) { gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Save"))); });
    click("Save as templ.");
    EXPECT_THAT(read_text(home / "job-templates/Letters/kvn-hotkeys"), HasSubstr("ctrl scan batch;"));
}

// A layout script can build the window too, given variables of the right types. "bad" names the
// parameter variable where the job belongs, so it must fail with an error that tells the place.
TEST_F(clv_job_window, is_an_element_of_layouts)
{
    close();
    const kvn_script_ptr script =
        kvn_script_load_from_mem(R"(variable "kvn-job-t" "job"; variable "drx-par-t" "par";
item job "good" { signal_setup = "signal-setup"; var_kvn_job = "job"; var_drx_par = "par"; }
item job "bad" { signal_setup = "signal-setup"; var_kvn_job = "par"; var_drx_par = "par"; })",
                                 "test");
    ASSERT_TRUE(script);
    user_talk_set({}); // errors would wait for somebody to read them
    EXPECT_FALSE(kvn_script_exec(*script, "bad", nullptr));
    EXPECT_THAT(script->errors, testing::Contains(HasSubstr("near line")));
    const widget_hold shown = hold_widget(kvn_script_exec(*script, "good", nullptr));
    ASSERT_TRUE(shown);
    gtk_widget_show(shown.get());
    clv_job_usr_var_set_val(clv_job_get_usr_var(shown.get()), "job_name", "Letters");
    // Queued, so the click happens when wait_until() turns the main loop. The captured reference
    // stays valid, because the wait is in the same scope.
    gui_post([&] { gtk_button_clicked(GTK_BUTTON(find_button(shown.get(), "Create"))); });
    EXPECT_TRUE(wait_until([&] { return !gtk_bin_get_child(GTK_BIN(shown.get())); })); // it ends by itself
    EXPECT_EQ(list().size(), 1);
}

TEST_F(clv_job_window, takes_a_number_only_for_a_job_that_is_made)
{
    KVN_ENV.path_cfg_job_counter = home / "cfg";
    KVN_ENV.cfg = kvn_cfg_from_mem("group \"ClvJob\" { string JobTemplateId \"Number\" }");
    show();
    // The window only shows which number would come next. If it shows 5, testing names, saving a
    // template and closing must all leave it there, and the two jobs made below are called 5 and
    // 6.
    const int first = atoi(clv_job_usr_var_get_job_name(clv_job_get_usr_var(window)).c_str());
    const user looks([](GtkWidget *names) { clv_dialog_quit(names, 1); });
    gtk_button_clicked(GTK_BUTTON(
        find_button(gtk_widget_get_ancestor(entry("Image file name"), GTK_TYPE_NOTEBOOK), "Test")));
    {
        const user names_it(
            [](GtkWidget *dialog) { gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Save"))); });
        click("Save as templ.");
        EXPECT_EQ(job_template_list().size(), 4);
    }
    close();
    for (const int number : {first, first + 1}) {
        window = clv_job_new();
        show();
        click("Create");
        EXPECT_EQ(job_row_read(clv_job_get_job_file(window), 600).name, std::to_string(number));
        close();
    }
}

// The first round refuses the name with 1, the second accepts it with 0. The number must outlast
// the refusal: the job gets the one shown at the start, and only then does the next window show
// one more.
TEST_F(clv_job_window, takes_no_number_until_the_name_is_confirmed)
{
    KVN_ENV.path_cfg_job_counter = home / "cfg";
    KVN_ENV.cfg = kvn_cfg_from_mem("group \"ClvJob\" { string JobTemplateId \"Number\" }");
    // Makes this template ask for the name. It has to be written before show(), when the window
    // takes up the template.
    std::ofstream(home / "job-templates/Number/job-properties")
        << "version=1\ngroup \"JobProperties\" { int ConfirmJobName 1 }";
    show();
    const int first = atoi(clv_job_usr_var_get_job_name(clv_job_get_usr_var(window)).c_str());
    for (const int answer : {1, 0}) {
        const user confirms([answer](GtkWidget *names) { clv_dialog_quit(names, answer); });
        click("Create");
        EXPECT_EQ(list().size(), answer ? 0u : 1u);
        close();
        window = clv_job_new();
        show();
    }
    EXPECT_EQ(list().at(0).name, std::to_string(first));
    EXPECT_EQ(clv_job_usr_var_get_job_name(clv_job_get_usr_var(window)), std::to_string(first + 1));
}

TEST_F(clv_job_window, confirms_the_folder_that_it_shows)
{
    std::ofstream(home / "job-templates/default/job-properties")
        << "version=1\ngroup \"JobProperties\" { int ConfirmJobName 1 }";
    const job_place first = make("default", "Letters");
    // The environment now names another folder than the loaded job. The copy must go where the
    // window says, and that is still "images".
    kvn_env_volatile_set(SYM_PATH, "KVN_PATH_FINALIZED_IMAGES", (home / "elsewhere").c_str());
    ASSERT_TRUE(clv_job_load_job(window, first.pointer, JOB_PAGE_JOB));
    show();
    // The names dialog follows the question, so its helper is made only when the question is
    // there. The optional lies outside the callback and keeps the helper alive after the callback
    // has returned.
    std::optional<user> confirms;
    const user agrees([&](GtkWidget *question) {
        confirms.emplace([](GtkWidget *names) { clv_dialog_quit(names, 0); });
        gtk_button_clicked(GTK_BUTTON(find_button(question, "Yes")));
    });
    click("Create");
    ASSERT_EQ(list().size(), 2u);
    EXPECT_THAT(job_text("job-index"), HasSubstr("\"" + home / "images" + "\""));
}

// Other fields of the form are no name for a job.
TEST_F(clv_job_window, makes_no_job_without_a_name)
{
    add_field();
    show();
    type("box_nr", "7");
    EXPECT_FALSE(can("Create"));
    type("job_name", "Letters");
    EXPECT_TRUE(can("Create"));
}

// What the names on show use counts, not those of the last save.
TEST_F(clv_job_window, removes_a_field_that_no_name_uses)
{
    add_field();
    show();
    // The box number is the first field and so the one selected in the index panel; the checks
    // below are about its "Remove" button.
    type("job_name", "Letters");
    for (const auto &[name, may_remove] : {std::pair{"%s(job_name)-%d(page_number)", true},
                                           {"%d(box_nr)-%d(page_number)", false},
                                           {"%s(job_name)-%04d(page_number)", true}}) {
        gtk_entry_set_text(GTK_ENTRY(entry("Image file name")), name);
        // Goes to another page and back, so the panel comes into view again and looks at the names
        // as they are now. The third name shows that a field is released once nothing uses it.
        kvn_script_signal_send("signal-job-show-view-page", "tab=image_names");
        kvn_script_signal_send("signal-job-show-view-page", "tab=job_index");
        GtkWidget *const panel = find_all(window, clv_index_get_type()).at(0);
        EXPECT_EQ(gtk_widget_is_sensitive(find_button(panel, "Remove")), may_remove) << name;
    }
}

TEST_F(clv_job_window, is_not_needed_for_a_new_job)
{
    close();
    KVN_ENV.cfg = kvn_cfg_from_mem("");
    job_place made;
    // The name is typed in either case; only the result differs. After 1 there may be neither a
    // job nor a capture folder, after 0 there is one.
    const auto answer = [&](int result) {
        const user types([result](GtkWidget *names) {
            GtkWidget *const form = find_all(names, clv_job_usr_var_get_type()).at(0);
            clv_job_usr_var_set_val(form, "job_name", "Letters");
            clv_dialog_quit(names, result);
        });
        return clv_job_create_job_quick(nullptr, "PDF", false, made);
    };
    EXPECT_EQ(answer(1), 1);
    EXPECT_TRUE(list().empty());
    EXPECT_FALSE(std::filesystem::exists(home / "capture"));
    ASSERT_EQ(answer(0), 0);
    EXPECT_EQ(job_row_read(made.pointer, 600).name, "Letters");

    // Without a question the job takes the name of its template.
    ASSERT_EQ(clv_job_create_job_quick(nullptr, "PDF", true, made), 0); // nobody is asked
    EXPECT_EQ(job_row_read(made.pointer, 600).name, "PDF");
    EXPECT_THAT(read_text(kvn_cfg_gen_job_files_path(made.capture.c_str(), "job-index")),
                HasSubstr("\"" + home / "images/PDF" + "\""));
    EXPECT_EQ(kvn_env_cfg_get_str("LastJobQuick", ""), made.pointer);
}

// If the first job gets number 5, the refused one gets none and the third gets 6. Had the refusal
// used up a number, it would be 7.
TEST_F(clv_job_window, takes_no_number_for_a_new_job_that_is_refused)
{
    close();
    KVN_ENV.path_cfg_job_counter = home / "cfg";
    KVN_ENV.cfg = kvn_cfg_from_mem("");
    std::vector<std::string> names;
    for (const char *const folder : {"images", "capture", "images"}) { // not where pages are captured
        kvn_env_cfg_set_str("KvnProperties.FinalizePath", (home / folder).c_str());
        // The message about the folder comes after the names dialog, so it gets its helper from
        // inside that dialog's callback. In the accepted rounds no message comes and the helper
        // has nothing to do.
        std::optional<user> reads;
        const user confirms([&](GtkWidget *dialog) {
            reads.emplace([](GtkWidget *message) { press(message, GDK_KEY_Return); });
            clv_dialog_quit(dialog, 0);
        });
        job_place made;
        const int result = clv_job_create_job_quick(nullptr, "Number", false, made);
        // An empty string stands for the job that was refused.
        names.push_back(result == 0 ? job_row_read(made.pointer, 600).name : "");
    }
    EXPECT_EQ(names.at(1), "");
    EXPECT_EQ(atoi(names.at(2).c_str()), atoi(names.at(0).c_str()) + 1);
}

TEST_F(clv_job_window, has_no_other_number_in_place_of_what_a_script_gives_it)
{
    add_field();
    show();
    type("box_nr", "1890");
    // None of these is a whole number that fits: one has a slash, one a letter, one is empty, and
    // the last is above 2147483647, the limit of a 32-bit int. Each leaves 1890 as it was, neither
    // cut short nor replaced.
    for (const char *const other : {"1890/91", "A 13", "", "4006381333931"})
        type("box_nr", other);
    EXPECT_EQ(clv_job_usr_var_get_val(clv_job_get_usr_var(window), "box_nr"), "1890");
    // The leading zero is kept and does not turn the text into an octal number, in which 8 would
    // be no digit.
    type("box_nr", "0815");
    EXPECT_EQ(clv_job_usr_var_get_val(clv_job_get_usr_var(window), "box_nr"), "0815");
}

TEST_F(clv_job_window, is_open_to_scripts)
{
    // The window counts as open from the moment it exists, even before it is shown.
    EXPECT_TRUE(IfJobWidgetOpen());
    show();
    std::atomic<bool> is_over = false;
    // The functions are called from a thread of their own, as by a running script. An unknown
    // field gives 1 when set and no value when read.
    std::thread script([&] {
        EXPECT_EQ(JobSetJobIndexStr("job_name", "Letters"), 0);
        EXPECT_EQ(JobSetJobIndexStr("nobody_knows", "x"), 1);
        EXPECT_EQ(GetJobIndexStr("job_name"), "Letters");
        EXPECT_EQ(GetJobIndexStr("nobody_knows"), std::nullopt);
        EXPECT_EQ(SetJobMsg(3, "ready"), 0);
        is_over = true;
    });
    // The main loop has to turn while the thread talks to the window, so the test waits here
    // first. The flag is atomic because the two threads share it; join() then only picks up a
    // thread that is done.
    EXPECT_TRUE(wait_until([&] { return is_over.load(); }));
    script.join();
    EXPECT_TRUE(find_label(window, "ready"));
    // The signal does its work before it returns, so the job can be read at once.
    kvn_script_signal_send("signal-job-cmd", "job-create");
    EXPECT_EQ(job_row_read(clv_job_get_job_file(window), 600).name, "Letters");
    close();
    // After closing, the functions answer that there is no window instead of reaching for the old
    // one.
    EXPECT_FALSE(IfJobWidgetOpen());
    EXPECT_EQ(GetJobIndexStr("job_name"), std::nullopt);
}
