/*
 * Builds the page for a job's trace log: a switch, two intervals and several texts, each with an
 * edit button. A changed text goes through check(), which keeps its error; show_state() then works
 * out what can be edited and emits "trace-log-check-error". An owner that listens can fetch the
 * first error or the whole trace_log from the page. The list of variables against which the texts
 * are checked is shared with the edit dialogs.
 */
#include "jobs/clv_trace_log.h"

#include "dialog/dialog_rows.h"
#include "editors/clv_index_entry.h"
#include "editors/clv_index_list_panel.h"
#include "editors/clv_index_select.h"
#include "foundation/lang.h"

namespace
{

struct clv_trace_log {
    explicit clv_trace_log(GtkWidget *self);
    void add_text(trace_log_text text, const char *tooltip);
    GtkWidget *add_number(const char *before, const char *after, int value, int min);
    void add_line() const { gtk_box_pack_start(GTK_BOX(self), gtk_hseparator_new(), FALSE, FALSE, 4); }
    void show_state();
    void check(trace_log_text text);
    trace_log get() const;

    GtkWidget *self, *on, *schema, *entry_schema, *test;
    std::array<GtkWidget *, TRACE_LOG_TEXTS> texts, edit;
    std::array<std::string, TRACE_LOG_TEXTS> errors;
    // Not null at any time: it begins as an empty list, and a null passed in later is replaced by
    // an empty one. check() relies on that when it dereferences it.
    std::shared_ptr<const clv_index_list> variables = std::make_shared<clv_index_list>();
};

clv_trace_log::clv_trace_log(GtkWidget *its_self) : self(its_self)
{
    on = clv_box_add_check_button(self, lang_get_string("job", "Enable trace log file"));
    add_line();
    add_text(TRACE_LOG_PATH, lang_get_string("job", "Edit trace log path"));
    add_text(TRACE_LOG_FILE, lang_get_string("job", "Edit trace log file name"));
    add_line();
    schema = add_number(lang_get_string("job", "Trace entry every"), lang_get_string("job", "images"), 1, 1);
    entry_schema = add_number(lang_get_string("job", "Trace entry postfix/prefix every"),
                              lang_get_string("job", "trace log entrys"), 0, 0);
    add_line();
    add_text(TRACE_LOG_PREFIX, lang_get_string("job", "Edit trace log prefix"));
    add_text(TRACE_LOG_ENTRY_PREFIX, lang_get_string("job", "Edit trace log entry prefix"));
    add_text(TRACE_LOG_ENTRY, lang_get_string("job", "Edit trace log entry"));
    add_text(TRACE_LOG_ENTRY_POSTFIX, lang_get_string("job", "Edit trace log entry postfix"));
    add_text(TRACE_LOG_POSTFIX, lang_get_string("job", "Edit trace log postfix"));
    // The parent of the entry is the row that holds it, so this button lands beside the edit
    // button of the last text.
    test = clv_box_add_button(gtk_widget_get_parent(texts[TRACE_LOG_POSTFIX]), lang_get_string("job", "Test"),
                              lang_get_string("job", "Index test"),
                              [this] { g_signal_emit_by_name(self, "trace-log-index-test"); });
    // Connected only now, because show_state() walks through all texts and their edit buttons,
    // which have to exist by then.
    on_signal(on, "toggled", [this] { show_state(); });
    on_signal(entry_schema, "value-changed", [this] { show_state(); });
    show_state();
}

void clv_trace_log::add_text(trace_log_text text, const char *tooltip)
{
    const job_text_field &field = trace_log_get_field(text);
    GtkWidget *const entry = texts[text] =
        clv_box_add_index_entry(self, trace_log_get_label(text), field.path ? INDEX_ENTRY_PATH : 0);
    // The entry and the text are captured by value, the variables through `this`. So the button
    // works with the list that is set at the time of the click, not with the empty one from
    // construction.
    edit[text] = clv_box_add_button(
        gtk_widget_get_parent(entry), lang_get_string("job", "_Edit"), tooltip, [this, entry, text] {
            const job_text_field &its = trace_log_get_field(text);
            const int folders = text == TRACE_LOG_PATH ? INDEX_LIST_DIRECTORY : 0;
            clv_index_select_edit(entry, variables, INDEX_LIST_CHARS | folders, its.wise & INDEX_FOR_ALL);
        });
    on_signal(entry, "changed", [this, text] { check(text); });
}

// The minimum carries a meaning: images are counted from 1, while 0 for the entry interval means
// that there are no groups.
GtkWidget *clv_trace_log::add_number(const char *before, const char *after, int value, int min)
{
    GtkWidget *const spin = clv_box_add_spin_button(self, before, value, min, 1000, 0);
    GtkWidget *const unit = gtk_label_new(after);
    gtk_box_pack_start(GTK_BOX(gtk_widget_get_parent(spin)), unit, FALSE, FALSE, 2);
    gtk_widget_show(unit);
    // Enough for the interval of images; the entry interval gets a second handler in the
    // constructor, since it also decides which texts are open.
    on_signal(spin, "value-changed", [this] { g_signal_emit_by_name(self, "trace-log-check-error"); });
    return spin;
}

// Only what finalize would write can be changed, and a text with an error: the naming script has them all.
void clv_trace_log::show_state()
{
    const bool is_on = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(on));
    const bool has_groups = gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(entry_schema)) > 0;
    for (int i = 0; i < TRACE_LOG_TEXTS; ++i) {
        const bool of_group = i == TRACE_LOG_ENTRY_PREFIX || i == TRACE_LOG_ENTRY_POSTFIX;
        // With the log on and an entry interval of 0, the entry prefix and postfix are locked and
        // the other texts open. A text with an error stays open even with the log off, or the user
        // could not correct it.
        for (GtkWidget *widget : {texts[i], edit[i]})
            gtk_widget_set_sensitive(widget, (is_on && (has_groups || !of_group)) || !errors[i].empty());
    }
    for (GtkWidget *widget : {schema, entry_schema, test})
        gtk_widget_set_sensitive(widget, is_on);
    g_signal_emit_by_name(self, "trace-log-check-error");
}

void clv_trace_log::check(trace_log_text text)
{
    // The whole page is handed over, not just the one text, so the switch and the numbers have to
    // be current when a text is checked.
    errors[text] = clv_trace_log_check_error(get(), text, *variables);
    clv_index_entry_set_error(texts[text], errors[text]);
    show_state();
}

trace_log clv_trace_log::get() const
{
    trace_log log;
    log.on = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(on));
    log.schema = gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(schema));
    log.entry_schema = gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(entry_schema));
    for (int i = 0; i < TRACE_LOG_TEXTS; ++i)
        log.text[i] = clv_index_entry_get_text(texts[i]);
    return log;
}

// Runs when the class is set up, so that both names are registered before an instance emits them.
void add_signals(GtkWidgetClass *klass)
{
    for (const char *name : {"trace-log-index-test", "trace-log-check-error"})
        g_signal_new(name, G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                     g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
}

clv_trace_log &self_of(GtkWidget *page) { return members<clv_trace_log>(page); }

} // namespace

GType clv_trace_log_get_type()
{
    static const GType type = widget_class<clv_trace_log>("ClvTraceLog", GTK_TYPE_VBOX, add_signals);
    return type;
}

GtkWidget *clv_trace_log_new()
{
    GtkWidget *page = widget_new(clv_trace_log_get_type());
    // Brings the page in line with a default trace_log, whatever the widgets were created with.
    clv_trace_log_set(page, {});
    return page;
}

void clv_trace_log_set_index_list(GtkWidget *page, std::shared_ptr<const clv_index_list> variables)
{
    clv_trace_log &self = self_of(page);
    // A different list can change the verdict on any text, so all of them are checked again below,
    // not only the edited one.
    self.variables = variables ? std::move(variables) : std::make_shared<const clv_index_list>();
    for (int i = 0; i < TRACE_LOG_TEXTS; ++i)
        self.check(trace_log_text(i));
}

void clv_trace_log_set(GtkWidget *page, const trace_log &log)
{
    const clv_trace_log &self = self_of(page);
    // The switch and the numbers go first: a text is checked as soon as it reports a change, and
    // that check reads the whole page. Texts further down still hold their old content at that
    // moment.
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(self.on), log.on);
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(self.schema), log.schema);
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(self.entry_schema), log.entry_schema);
    for (int i = 0; i < TRACE_LOG_TEXTS; ++i)
        clv_index_entry_set_text(self.texts[i], log.text[i].c_str());
}

trace_log clv_trace_log_get(GtkWidget *page) { return self_of(page).get(); }

// Returns the stored result of the last checks, the first one in the order of the texts, and
// checks nothing itself. Empty means that no text has an error.
std::string clv_trace_log_check_error(GtkWidget *page)
{
    for (const std::string &error : self_of(page).errors)
        if (!error.empty())
            return error;
    return "";
}
