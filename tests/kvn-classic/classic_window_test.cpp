/*
 * Plays whole sessions with the program's window. run() hands a list of steps to operator_at_work,
 * whose timer looks for the window with the text awaited and acts on it, while window_scan runs
 * the program and returns when that ends. The steps must therefore lead to an end, as F11 does;
 * otherwise a timer ends the session after 30 seconds and the check of the steps fails. Afterwards
 * the tests read what the session has left in the home folder.
 */
#include "classic_window.h"

#include "classic_job.h"
#include "dialog/kvn_gtk.h"
#include "dialog/settings.h"
#include "dialog/user.h"
#include "foundation/clv_sym_file.h"
#include "scanner_sim.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::StartsWith;

namespace
{

// A user who does one thing after the other, each as soon as he can.
class operator_at_work
{
public:
    struct step {
        std::function<GtkWidget *()> ready; // the window to act on; null: not yet
        std::function<void(GtkWidget *window)> act;
    };
    // The timer keeps the address of this object, so it must stay where it is until the destructor
    // has removed the timer.
    explicit operator_at_work(std::vector<step> steps)
        : steps_(std::move(steps)), timer_(g_timeout_add(20, look, this))
    {
    }
    ~operator_at_work() { g_source_remove(timer_); }
    bool is_done() const { return next_ == steps_.size(); }
    size_t steps_done() const { return next_; }

private:
    static gboolean look(gpointer data)
    {
        auto &self = *static_cast<operator_at_work *>(data);
        // GLib does not call a source again while it is still running. A step that opens a dialog
        // stays in its own main loop, so without a new timer nobody would answer there. This timer
        // ends by returning FALSE, and timer_ holds the id of the new one for the destructor.
        self.timer_ = g_timeout_add(20, look, data); // another one: what is done here may wait for an answer
        if (self.is_done())
            return FALSE;
        const step &now = self.steps_[self.next_];
        if (GtkWidget *window = now.ready()) {
            // Counted before the act: act() may run a main loop in which look() is called again,
            // and the same step would be done twice.
            ++self.next_;
            now.act(window);
        }
        return FALSE;
    }
    std::vector<step> steps_;
    size_t next_ = 0;
    guint timer_;
};

// The window that shows this text, once no other one is in front of it.
std::function<GtkWidget *()> window_with(const char *text)
{
    // The function keeps the pointer and not the text, so the text has to outlive the run, as a
    // literal does.
    return [text]() -> GtkWidget * {
        g_autoptr(GList) windows = gtk_window_list_toplevels();
        // While a dialog has the grab, a window behind it does not count, even if it shows the
        // text.
        GtkWidget *front = gtk_grab_get_current();
        for (GList *each = windows; each; each = each->next)
            if (GtkWidget *window = GTK_WIDGET(each->data);
                gtk_widget_get_mapped(window) && (!front || gtk_widget_get_toplevel(front) == window) &&
                find_label(window, text))
                return window;
        return nullptr;
    };
}

std::function<void(GtkWidget *)> key(guint value)
{
    return [value](GtkWidget *window) { press(window, value); };
}

std::function<void(GtkWidget *)> name(const char *text)
{
    // The first entry of the job dialog is the job's name.
    return [text](GtkWidget *window) {
        gtk_entry_set_text(GTK_ENTRY(find_all(window, GTK_TYPE_ENTRY).front()), text);
        press(window, GDK_KEY_Return);
    };
}

class classic_window_test : public testing::Test
{
protected:
    // run() does not pass the home on; the program finds it by this variable.
    classic_window_test() { kvn_env_volatile_set(SYM_PATH, "KVN_HOME", home.path().c_str()); }
    void run(std::vector<operator_at_work::step> steps, classic_options options = {})
    {
        // Must exist before window_scan, which does not return until the program has ended.
        operator_at_work user(std::move(steps));
        // Returns TRUE to keep the timer alive, so that g_source_remove still finds it after it
        // has gone off.
        const guint late = g_timeout_add_seconds(
            30, [](gpointer) -> gboolean { return misc_destroy(), TRUE; }, nullptr);
        window_scan(options);
        g_source_remove(late);
        EXPECT_TRUE(user.is_done()) << "after step " << user.steps_done();
    }
    settings variables;
    temp_folder home;
    scanner_sim scanner;
};

} // namespace

TEST_F(classic_window_test, a_new_name_and_return_make_a_job_that_the_next_start_proposes)
{
    run({{window_with("Job name"), name("books")},
         {window_with("Job does not exist. Create?"), key(GDK_KEY_Return)},
         {window_with("Start timeout"), [](GtkWidget *) {}}, // all settings
         {window_with("Ready"), key(GDK_KEY_F2)},
         {window_with(" books00001.jpg "), key(GDK_KEY_F11)}},
        {.addresse = scanner.address()});
    EXPECT_TRUE(std::filesystem::exists(home / "images/books/books00001.jpg"));
    EXPECT_THAT(read_text(home / "cfg/books.kvn-ini"), HasSubstr("\n[winCount]\nx=2\ny=1\n"));
    EXPECT_THAT(read_text(home / "jobs/books.kvn-job"), StartsWith("version=6.02.43\n"));
    EXPECT_THAT(read_text(home / "jobs/books.kvn-job"), HasSubstr("\nsettings="));

    std::ofstream(home / "cfg/books.kvn-ini", std::ios::app) << "kept=1\n"; // a later release's
    // Escape leaves the dialog without a job but not the program, and F8 brings the dialog back.
    // F4 asks before it deletes the page, and F7 is what changes y in winCount from 1 to 2.
    run({{window_with("Select"), key(GDK_KEY_Escape)},
         {window_with("No image"), key(GDK_KEY_F8)},
         {window_with("Select"), key(GDK_KEY_Return)},
         {window_with(" books00001.jpg "), key(GDK_KEY_F7)},
         {window_with(" books00001.jpg "), key(GDK_KEY_F4)},
         {window_with("Yes"),
          [](GtkWidget *question) { gtk_button_clicked(GTK_BUTTON(find_button(question, "Yes"))); }},
         {window_with("Ready"), key(GDK_KEY_F11)}});
    EXPECT_FALSE(std::filesystem::exists(home / "images/books/books00001.jpg"));
    EXPECT_THAT(read_text(home / "cfg/books.kvn-ini"), HasSubstr("\n[winCount]\nx=2\ny=2\n"));
    // The new y shows that the file was written again in this run, and the line unknown to the
    // program has to survive that.
    EXPECT_THAT(read_text(home / "cfg/books.kvn-ini"), HasSubstr("kept=1\n"));

    run({{window_with("Select"), name("maps")},
         {window_with("Job does not exist. Create?"), key(GDK_KEY_Return)},
         {window_with("Ready"), key(GDK_KEY_F11)}});
    // No address was given for maps, so it has to come from the job before it.
    EXPECT_THAT(read_text(home / "jobs/maps.kvn-job"), HasSubstr("addresse=" + scanner.address() + "\n"));
}

TEST_F(classic_window_test, the_scanners_stop_button_ends_the_scan_and_not_the_program)
{
    // Works the scanner as well as looking: it is called every 20 ms and presses stop as long as
    // the wait is on show, until the window is ready.
    const auto stopped = [this]() -> GtkWidget * {
        if (window_with("Press START button or insert document")())
            scanner.press("stop"); // it hears that only while it waits
        return window_with("Ready")();
    };
    // The first F5 makes the scan wait for the start button and the second takes that back, so F2
    // brings a page at the end with nobody at the scanner.
    run({{window_with("Job name"), name("books")},
         {window_with("Job does not exist. Create?"), key(GDK_KEY_Return)},
         {window_with("Ready"), key(GDK_KEY_F5)},
         {window_with("Ready"), key(GDK_KEY_F1)},
         {window_with("Press START button or insert document"), [](GtkWidget *) {}},
         {stopped, key(GDK_KEY_F5)},
         {window_with("Ready"), key(GDK_KEY_F2)},
         {window_with(" books00001.jpg "), key(GDK_KEY_F11)}},
        {.addresse = scanner.address()});
    EXPECT_TRUE(std::filesystem::exists(home / "images/books/books00001.jpg"));
}

TEST_F(classic_window_test, a_new_name_can_be_corrected_after_the_address_was_typed)
{
    // Sends no Return, so the dialog stays open for the next step. Entry 0 is the job's name and
    // entry 3 the scanner's address.
    const auto type = [](size_t entry, const std::string &text) {
        return [=](GtkWidget *dialog) {
            gtk_entry_set_text(GTK_ENTRY(find_all(dialog, GTK_TYPE_ENTRY)[entry]), text.c_str());
        };
    };
    const auto choose_folder = [this](GtkWidget *dialog) {
        // Lives just for this call, so it has to be made before the click that opens the chooser.
        const user chooses([this](GtkWidget *chooser) { choose_file(chooser, home.path()); });
        gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Browse")));
    };
    run({{window_with("Job name"), type(0, "boks")},
         {window_with("Job name"), type(3, scanner.address())},
         {window_with("Job name"), type(0, "books")},
         {window_with("Job name"), choose_folder},
         {window_with("Job name"), key(GDK_KEY_Return)},
         {window_with("Job does not exist. Create?"), key(GDK_KEY_Return)},
         {window_with("Ready"), key(GDK_KEY_F11)}});
    // The folder chosen was the home itself. The job adds its name to it, and that must be the
    // corrected one, not "boks".
    EXPECT_TRUE(std::filesystem::is_directory(home / "books/previews")) << "beside those of other jobs";
}

TEST_F(classic_window_test, pages_can_be_looked_at_without_a_scanner_and_a_job_be_taken_afterwards)
{
    classic_job job = {.home = home.path(), .job = "books", .valid = true};
    misc_gen_default_dirs(job);
    job.addresse = "127.0.0.1:9"; // nobody answers
    std::filesystem::create_directories(job.scan_dir);
    // The content is no image, and the viewer must say so and go on. The number 00000 is taken by
    // this file, so the page scanned at the end is books00001.
    std::ofstream(job.scan_dir + "/books00000.jpg") << "no picture";
    cfg_write_job(job);
    // Viewer shows the pages in spite of the failed connection. F2 can then not scan and asks for
    // a scanner, and F8 leads back to the dialog, where a working address is typed in.
    run({{window_with("Select"), key(GDK_KEY_Return)},
         {window_with("API Error 01012: Network connection failed"),
          [](GtkWidget *dialog) { gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Viewer"))); }},
         {window_with("books00000.jpg Unknown format"), key(GDK_KEY_F2)},
         {window_with("Please select scanner"), key(GDK_KEY_Return)},
         {window_with("books00000.jpg Unknown format"), key(GDK_KEY_F8)},
         {window_with("Select"),
          [this](GtkWidget *dialog) {
              gtk_entry_set_text(GTK_ENTRY(find_all(dialog, GTK_TYPE_ENTRY)[3]), scanner.address().c_str());
              press(dialog, GDK_KEY_Return);
          }},
         {window_with("Ready"), key(GDK_KEY_F2)},
         {window_with(" books00001.jpg "), key(GDK_KEY_F11)}});
    EXPECT_THAT(read_text(home / "jobs/books.kvn-job"), HasSubstr(scanner.address()));
}

TEST_F(classic_window_test, a_job_without_a_proxy_has_none)
{
    std::filesystem::create_directory(home / "jobs");
    home.file("jobs/far.kvn-job", "addresse=a\nproxy=127.0.0.1:8080\n");
    home.file("jobs/near.kvn-job", "addresse=a\nproxy=\n");
    // Makes far the job that the dialog proposes.
    home.file("jobs/job.last", "far\n");
    std::string far, near;
    // Entry 4 is the proxy. Typing another name into entry 0 loads that job at once. Reading a job
    // file leaves the proxy alone if the value there is empty, so the dialog has to see to it that
    // the one of far does not stay.
    run({{window_with("Select"), [&](GtkWidget *dialog) {
              const auto entry = [dialog](size_t at) {
                  return GTK_ENTRY(find_all(dialog, GTK_TYPE_ENTRY).at(at));
              };
              far = gtk_entry_get_text(entry(4));
              gtk_entry_set_text(entry(0), "near");
              near = gtk_entry_get_text(entry(4));
              press(dialog, GDK_KEY_Escape);
              // Escape closes just the dialog, and no step follows that would end the program.
              misc_destroy();
          }}});
    EXPECT_EQ(far, "127.0.0.1:8080");
    EXPECT_EQ(near, "");
}
