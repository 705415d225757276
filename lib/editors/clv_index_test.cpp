/*
 * Shows the result of one index_test_run() in a dialog: labels for the paths above a notebook of
 * read-only text pages. The constructor makes all widgets with empty values;
 * clv_index_test_set_path() runs the test, lets show() fill in everything and notes in `warns`
 * whether a double name was found. The message about that comes from warn(), at once when the
 * window is mapped already, else from its "map-event".
 */
#include "editors/clv_index_test.h"

#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "editors/source_view.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "naming/index_test.h"

#include <utility>

namespace
{

struct clv_index_test {
    explicit clv_index_test(GtkWidget *self);
    GtkWidget *add_label(const char *caption) const;
    void add_separator() const;
    GtkWidget *add_page(const char *title) const;
    void show(const index_test &test) const;
    void warn();

    GtkWidget *self;
    GtkWidget *image_path, *documents, *trace_log, *trace_log_file, *text_files, *text_path;
    GtkWidget *book = gtk_notebook_new();
    // The text views themselves. The notebook's children are the scrolled windows around them, so
    // show() takes the parent of a view when it needs the page.
    GtkWidget *images, *trace_log_page, *text_page;
    bool warns = false; // as soon as the window is there
};

// Every line gets its "\n", the last one too: {"a", "b"} becomes "a\nb\n", and an empty list an
// empty text.
std::string joined(const std::vector<std::string> &lines)
{
    std::string text;
    for (const std::string &line : lines)
        text += line + "\n";
    return text;
}

clv_index_test::clv_index_test(GtkWidget *self_) : self(self_)
{
    clv_dialog_set_title(self, lang_get_string("index-test", "Index Test"));
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(self), 900, 720);

    image_path = add_label(lang_get_string("common", "Image path"));
    documents = add_label(lang_get_string("job", "Multi page name(s)"));
    add_separator();
    trace_log = add_label(lang_get_string("index-test", "Trace log"));
    trace_log_file = add_label(lang_get_string("job", "Trace log path/file"));
    add_separator();
    text_files = add_label(lang_get_string("index-test", "Text file"));
    text_path = add_label(lang_get_string("job", "Text file path"));
    add_separator();

    g_object_set(book, "homogeneous", TRUE, "scrollable", TRUE, "enable-popup", TRUE, nullptr);
    images = add_page(lang_get_string("index-test", "Image path/name"));
    trace_log_page = add_page(lang_get_string("index-test", "Trace log file"));
    text_page = add_page(lang_get_string("index-test", "Text files"));
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), book, TRUE, TRUE, 0);
    // Widgets begin hidden. This shows the book with its scrolled windows and views, but neither
    // the window nor what is packed beside the book.
    gtk_widget_show_all(book);

    clv_dialog_set_default_button(clv_dialog_add_button(
        self, nullptr, lang_get_string("index-test", "_Close"),
        lang_get_string("index-test", "Close this window"), [this] { clv_dialog_quit(self, 0); }));
    gtk_widget_grab_focus(images);
    // The handler returns false so that the event goes on to the other handlers after warn().
    on_event(self, "map-event", [this](GdkEvent *) { return warn(), false; });
}

// A path may be longer than the window is wide.
GtkWidget *clv_index_test::add_label(const char *caption) const
{
    GtkWidget *label = clv_dialog_add_label(self, nullptr, caption, nullptr);
    gtk_label_set_line_wrap(GTK_LABEL(label), TRUE);
    gtk_label_set_line_wrap_mode(GTK_LABEL(label), PANGO_WRAP_WORD_CHAR);
    gtk_widget_set_size_request(label, 600, -1);
    return label;
}

// The line is shown here by itself, since the constructor's gtk_widget_show_all() covers the book
// only.
void clv_index_test::add_separator() const
{
    GtkWidget *line = gtk_hseparator_new();
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), line, FALSE, FALSE, 0);
    gtk_widget_show(line);
}

// Returns the view and not the scrolled window that is added to the book, because the callers need
// the view for its text and for the focus.
GtkWidget *clv_index_test::add_page(const char *title) const
{
    GtkWidget *view = clv_source_view_new(), *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_text_view_set_editable(GTK_TEXT_VIEW(view), FALSE);
    gtk_text_view_set_cursor_visible(GTK_TEXT_VIEW(view), FALSE);
    // Tab moves the focus on to the next widget instead of going to the text.
    gtk_text_view_set_accepts_tab(GTK_TEXT_VIEW(view), FALSE);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_container_set_border_width(GTK_CONTAINER(scrolled), 4);
    gtk_container_add(GTK_CONTAINER(scrolled), view);
    gtk_notebook_append_page(GTK_NOTEBOOK(book), scrolled, gtk_label_new(title));
    return view;
}

// Replaces everything that an earlier run has left in the window, so it can be called again for
// another directory.
void clv_index_test::show(const index_test &test) const
{
    const auto on_or_off = [](bool on) {
        return on ? lang_get_string("index-test", "Enabled") : lang_get_string("index-test", "Disabled");
    };
    // GTK takes UTF-8 only, while a path may hold any bytes, so each text goes through
    // clv_str_valid() first.
    const auto set = [](GtkWidget *label, const std::string &text) {
        gtk_label_set_text(GTK_LABEL(label), clv_str_valid(text).c_str());
    };
    set(image_path, test.image_path);
    // The label gets the names without the last "\n", which would add an empty line:
    // "a.pdf\nb.pdf\n" is cut at 11. Without names rfind() gives npos, and substr() then returns
    // the empty text as it is.
    std::string names = joined(test.documents);
    set(documents, names.substr(0, names.rfind('\n')));
    set(trace_log, on_or_off(test.trace_log_on));
    set(trace_log_file, test.trace_log);
    set(text_files, on_or_off(test.text_files_on));
    set(text_path, test.text_path);

    const std::string error = lang_get_string("index-test", "ERROR: init num script\n");
    // The string that joined() returns lives until the whole call has ended, so its c_str() can be
    // passed on directly. When the script did not compile, the error takes the place of the names.
    clv_source_view_set_text(images, test.compiled ? joined(test.images).c_str() : error.c_str());
    clv_source_view_set_text(trace_log_page, joined(test.trace_log_lines).c_str());
    clv_source_view_set_text(text_page, joined(test.text_lines).c_str());
    // A page can be used only when its output is turned on and has lines. Its text is set in any
    // case.
    for (const auto &[page, has] :
         {std::pair(trace_log_page, test.trace_log_on && !test.trace_log_lines.empty()),
          {text_page, test.text_files_on && !test.text_lines.empty()}}) {
        gtk_widget_set_sensitive(gtk_widget_get_parent(page), has);
        // The tab's label is not a child of the page, so it has to be greyed separately.
        gtk_widget_set_sensitive(gtk_notebook_get_tab_label(GTK_NOTEBOOK(book), gtk_widget_get_parent(page)),
                                 has);
    }

    // A double name goes before `why_not` when there are both, as the line has room for one
    // message.
    std::string wrong = test.why_not;
    if (!test.double_name.empty())
        wrong = lang_get_string("index-test", "ERROR double filenames") + (": " + test.double_name);
    // Set without an error as well, so that a good run replaces the message of an earlier one.
    clv_dialog_set_status_line(self, wrong.empty() ? LINE_DEFAULT : LINE_ERROR, clv_str_valid(wrong).c_str());
}

// Gives the message once for each run that found a double name. The flag is cleared before the
// message is shown, so a "map-event" that comes meanwhile or later finds nothing to do.
void clv_index_test::warn()
{
    if (!std::exchange(warns, false))
        return;
    clv_status_msg(self, icon_get("dlg_error"), lang_get_string("index-test", "ERROR double filenames"));
}

} // namespace

GType clv_index_test_get_type()
{
    // A type name can be registered only once in a process; the static does it at the first call
    // and keeps the result for the later ones.
    static const GType type = widget_class<clv_index_test>("ClvIndexTest", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_index_test_new() { return widget_new(clv_index_test_get_type()); }

void clv_index_test_set_path(GtkWidget *window, const std::string &directory)
{
    clv_index_test &self = members<clv_index_test>(window);
    const index_test test = index_test_run(directory);
    self.show(test);
    // Set anew by each run: one without double names also cancels a warning that has not been
    // shown yet.
    self.warns = !test.double_name.empty();
    // A window that is mapped already gets no "map-event" from this, so the warning has to be
    // given here.
    if (gtk_widget_get_mapped(window))
        self.warn();
}
