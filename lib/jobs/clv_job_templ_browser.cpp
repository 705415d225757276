/*
 * Runs a dialog that lists job templates in a table, where the user can pick, remove, restore or
 * mark them. The mode decides which rows fill() keeps and whether Save or Select is visible,
 * though both buttons end in choose(). The choice is copied into the browser, so the getters can
 * still read it after the run, until the widget is destroyed. A removed template can come back
 * until another one is removed or the dialog goes. The function at the end runs the dialog for a
 * hotkey and turns the choice into a message.
 */
#include "jobs/clv_job_templ_browser.h"

#include "dialog/clv_ask.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "dialog/record_table.h"
#include "dialog/table_menu.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/sprintf_date.h"
#include "hotkeys/hotkey_message.h"
#include "job/job_template.h"
#include "scanner/drx_encode.h"
#include "script/signal_call.h"

#include <algorithm>
#include <optional>

namespace
{

struct clv_job_templ_browser {
    explicit clv_job_templ_browser(GtkWidget *self);

    GtkWidget *self;
    clv_job_templ_browser_mode mode = TEMPL_BROWSER_CHOOSE;
    // Used when the dialog is shown, so it has to be set before the run.
    std::string wanted_id;
    // A copy and not a pointer into the table, whose rows fill() replaces. It stays empty unless
    // choose() ran with a row selected.
    std::optional<job_template> chosen;
    std::optional<job_template> removed; // the last one: it can come back
    record_table<job_template> table{
        {{lang_get_string("job-browser", "Job Template name"), 200, &job_template::name},
         {.title = lang_get_string("job-browser", "Info"),
          .width = 260,
          .text = &job_template::info,
          .expands = true},
         {lang_get_string("job-browser", "Create date"), 130,
          [](const job_template &row) {
              // A time of 0 or less gives an empty cell instead of a date in 1970.
              return row.created > 0 ? sprintf_date("%Y-%m-%d %H:%M", row.created) : "";
          },
          [](const job_template &row) { return double(row.created); }},
         {.title = lang_get_string("file-list", "Quick select combo"),
          .width = 130,
          .checked = &job_template::quick_select,
          .toggled = [this](const job_template &row) { toggle(row); }}},
        &job_template::id,
        &job_template::name};
    // Null until the constructor has made them. update() uses all four, so nothing may call it
    // earlier.
    GtkWidget *select = nullptr, *remove_button = nullptr, *undo = nullptr, *save = nullptr;

    void fill();
    void update();
    void choose();
    void toggle(const job_template &row);
    void remove();
    void bring_back();
    // Loading settings does not count: that mode shows Select, as choosing does.
    bool saves() const { return mode == TEMPL_BROWSER_SAVE_SETTINGS; }
    void tell(const char *text) { clv_status_msg(self, icon_get("dlg_error"), text); }
};

clv_job_templ_browser &get(GtkWidget *browser) { return members<clv_job_templ_browser>(browser); }

clv_job_templ_browser::clv_job_templ_browser(GtkWidget *its_self) : self(its_self)
{
    GtkWidget *const area = clv_dialog_get_user_area(self);
    widget_at_least(table.scrolled, 760, 320);
    gtk_box_pack_start(GTK_BOX(area), table.scrolled, TRUE, TRUE, 2);
    gtk_widget_show_all(area);
    select =
        clv_dialog_add_button(self, nullptr, lang_get_string("job-browser", "_Select"),
                              lang_get_string("job-browser", "Select job template"), [this] { choose(); });
    remove_button =
        clv_dialog_add_button(self, nullptr, lang_get_string("job-browser", "_Remove"),
                              lang_get_string("job-browser", "Remove job template"), [this] { remove(); });
    undo = clv_dialog_add_button(self, nullptr, lang_get_string("job-browser", "_Undo"),
                                 lang_get_string("job-browser", "Undo delete job template"),
                                 [this] { bring_back(); });
    save = clv_dialog_add_button(self, nullptr, lang_get_string("job-browser", "_Save"),
                                 lang_get_string("job-browser", "Save changes"), [this] { choose(); });
    clv_dialog_add_button(self, nullptr, lang_get_string("job-browser", "_Cancel"),
                          lang_get_string("job-browser", "Close this window"),
                          [this] { clv_dialog_cancel(self); });
    // Connected after the buttons are made, because update() sets the state of each of them.
    on_signal(table.selection(), "changed", [this] { update(); });
    on_signal(table.view(), "row-activated", [this] { choose(); });
    // The menu follows the buttons: an entry is added only while its button is sensitive, and
    // activating it clicks that button. The rules for what is allowed thus stay in update() alone.
    on_table_menu(table.view(), [this](GtkMenuShell *menu) {
        const auto add = [&](const char *label, GtkWidget *button) {
            if (!gtk_widget_get_sensitive(button))
                return;
            GtkWidget *const item = gtk_menu_item_new_with_label(label);
            // The item is activated after this function has returned, so its handler holds a copy
            // of the button pointer, not a reference to the local one.
            on_signal(item, "activate", [button] { gtk_button_clicked(GTK_BUTTON(button)); });
            gtk_menu_shell_append(menu, item);
        };
        add(lang_get_string("job-templ-browser", "Select"), saves() ? save : select);
        add(lang_get_string("job-templ-browser", "Remove"), remove_button);
        add(lang_get_string("job-templ-browser", "Undo"), undo);
    });
    // The list is read here and not in the constructor, since the mode and the wanted id are set
    // only after construction. The row can be selected only once fill() has put it into the table.
    on_signal(self, "show", [this] {
        fill();
        table.select(wanted_id);
        gtk_widget_grab_focus(GTK_WIDGET(table.view()));
    });
    // With the widget the chance to undo ends, so the last removed template is given up for good.
    // GTK may emit "destroy" more than once; after the reset a second one finds nothing to forget.
    on_signal(self, "destroy", [this] {
        if (removed)
            job_template_forget(*removed);
        removed.reset();
    });
    update();
}

void clv_job_templ_browser::fill()
{
    std::vector<job_template> rows = job_template_list();
    // Both settings modes leave out the templates that ship. Of five templates, three of them
    // shipped, choosing lists five, loading or saving settings two.
    if (mode != TEMPL_BROWSER_CHOOSE)
        std::erase_if(rows, &job_template::ships);
    clv_dialog_set_hint(self, rows.empty()
                                  ? lang_get_string("job-templ-browser",
                                                    "There are no templates of your own yet. \"Save as "
                                                    "template\" in the menu Job makes one.")
                                  : nullptr);
    // The rows are moved away here, so the hint has to test them for emptiness before.
    table.set(std::move(rows));
    update();
}

// Derives the state of all buttons from the mode, the selection and the removed template. Whatever
// changes one of these has to call it, directly or through fill().
void clv_job_templ_browser::update()
{
    const job_template *const selected = table.selected();
    const bool has_one = selected != nullptr;
    gtk_widget_set_visible(select, !saves());
    gtk_widget_set_visible(save, saves());
    // Only the visible one of the two is set; a change of mode runs update() again and so brings
    // the other up to date.
    gtk_widget_set_sensitive(saves() ? save : select, has_one);
    // may_go() is asked only when there is a row, as the pointer is null without a selection.
    gtk_widget_set_sensitive(remove_button, has_one && selected->may_go());
    gtk_widget_set_sensitive(undo, removed.has_value());
}

// Serves Select, Save and the activation of a row alike. Without a selection it does nothing and
// the dialog stays open; otherwise the copy is made before the run ends with 0.
void clv_job_templ_browser::choose()
{
    if (const job_template *row = table.selected()) {
        chosen = *row;
        clv_dialog_quit(self, 0);
    }
}

// At once: the combos of the main window follow.
void clv_job_templ_browser::toggle(const job_template &row)
{
    // The row still holds the state from before the click, so its negation is what the user wants.
    if (!job_template_set_quick_select(row, !row.quick_select))
        tell(lang_get_string("job", "ERROR: open job file"));
    else
        kvn_script_signal_send("signal-script-templ-list-changed");
    // Also after an error: the table then shows again what job_template_list() reports, not what
    // was clicked. Nothing reads the row after this.
    fill();
}

void clv_job_templ_browser::remove()
{
    const job_template *const selected = table.selected();
    if (!selected)
        return;
    // A copy, because the pointer leads into the table: the question comes in between, and fill()
    // replaces the rows before the work is done.
    const job_template row = *selected;
    const std::string question =
        clv_strdup_printf(lang_get_string_fmt("job-template-browser", "Remove the template %s?"),
                          clv_str_valid(row.name).c_str());
    if (!clv_yes_no(self, question.c_str()))
        return;
    if (!job_template_remove(row)) {
        tell(lang_get_string("job-browser", "Permission denied"));
        return;
    }
    // Removing A and then B gives up A and leaves B to be undone. If the same id is removed again,
    // the entry is merely replaced, without forgetting it.
    if (removed && removed->id != row.id)
        job_template_forget(*removed); // only the last one comes back
    removed = row;
    fill();
    kvn_script_signal_send("signal-script-templ-list-changed");
}

void clv_job_templ_browser::bring_back()
{
    // On failure the removed template is kept, so Undo stays available for another try.
    if (!removed || !job_template_bring_back(*removed)) {
        tell(lang_get_string("job-browser", "Permission denied"));
        return;
    }
    // Copied first, since the reset destroys the template that holds the id. The selection needs
    // it after fill(), when the row is back in the table.
    const std::string id = removed->id;
    removed.reset();
    fill();
    table.select(id);
    kvn_script_signal_send("signal-script-templ-list-changed");
}

} // namespace

GType clv_job_templ_browser_get_type()
{
    // The type is registered at the first call; later calls return the same one.
    static const GType type =
        widget_class<clv_job_templ_browser>("ClvJobTemplBrowser", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_job_templ_browser_new()
{
    GtkWidget *const browser = widget_new(clv_job_templ_browser_get_type());
    // The mode has this value already; the call is there for the title.
    clv_job_templ_browser_set_mode(browser, TEMPL_BROWSER_CHOOSE);
    return browser;
}

// Changes the title and the buttons but not the rows, which follow at the next fill(). So the mode
// belongs before the run.
void clv_job_templ_browser_set_mode(GtkWidget *browser, clv_job_templ_browser_mode mode)
{
    get(browser).mode = mode;
    clv_dialog_set_title(browser, mode == TEMPL_BROWSER_CHOOSE
                                      ? lang_get_string("job-templ-browser", "Job Template Browser")
                                  : mode == TEMPL_BROWSER_LOAD_SETTINGS
                                      ? lang_get_string("job-templ-browser", "Load Job Template Settings")
                                      : lang_get_string("job-templ-browser", "Save Job Template Settings"));
    get(browser).update();
}

void clv_job_templ_browser_set_templ_id(GtkWidget *browser, const char *id)
{
    get(browser).wanted_id = id ? id : "";
}

std::string clv_job_templ_browser_get_templ_path(GtkWidget *browser)
{
    return get(browser).chosen ? get(browser).chosen->path() : "";
}
std::string clv_job_templ_browser_get_templ_name(GtkWidget *browser)
{
    return get(browser).chosen ? get(browser).chosen->name : "";
}
std::string clv_job_templ_browser_get_templ_id(GtkWidget *browser)
{
    return get(browser).chosen ? get(browser).chosen->id : "";
}

// An argument "template=abc" opens the browser with abc selected. Choosing xyz then returns a
// message with xyz under the same key, together with the template's name; cancelling returns no
// value.
std::optional<hotkey_message> hotkey_message_ask_template(const hotkey_question &question)
{
    std::string present;
    min_lex_split_msg_get_ext(question.command.argument.c_str(), '&', '=',
                              {msg_request::str("template", present)});
    GtkWidget *browser = clv_job_templ_browser_new();
    clv_job_templ_browser_set_templ_id(browser, present.empty() ? nullptr : present.c_str());
    std::optional<hotkey_message> result;
    if (clv_dialog_run_with_toplevel(browser, question.parent, false) == 0) {
        // Id and name are read while the browser still exists. An empty id counts as no choice.
        const std::string id = clv_job_templ_browser_get_templ_id(browser);
        if (!id.empty())
            result = {drx_encode_querry_fmt_strdup('&', {{"template", id}}),
                      clv_job_templ_browser_get_templ_name(browser)};
    }
    gtk_widget_destroy(browser);
    return result;
}
