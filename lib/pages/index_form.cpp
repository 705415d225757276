/*
 * Builds an index form from a layout script and exchanges values with it through script variables
 * and signals. Both setters clear the old form, load a script and end in show_script, which builds
 * the form or puts a label with the error in its place. Afterwards show, renew and store first
 * point the script's settings variable at the values, then send the signal on which the form reads
 * or writes them. Signals that come from the form reach `changed` and `refresh`, except while a
 * send is under way.
 */
#include "pages/index_form.h"

#include "commands/user_talk.h"
#include "config/kvn_cfg.h"
#include "foundation/clv_file.h"
#include "script/kvn_script.h"
#include "script/signal_command.h"

#include <algorithm>
#include <utility>

index_form::index_form(const index_form_kind &kind)
    : widget(widget_new(widget_subclass("ClvIndexForm", GTK_TYPE_ALIGNMENT))), kind_(kind)
{
    // Without this a show_all on the window around it would also show the empty widget of a job
    // that has no form.
    gtk_widget_set_no_show_all(widget, TRUE);
    gtk_alignment_set(GTK_ALIGNMENT(widget), 0, 0, 1, 0);
}

void index_form::clear()
{
    if (GtkWidget *old = gtk_bin_get_child(GTK_BIN(widget)))
        gtk_widget_destroy(old);
    form_ = nullptr;
    script_ = nullptr;
}

bool index_form::set_script(const char *path, const index_form_look &look)
{
    clear();
    std::vector<std::string> errors;
    if (path && clv_exists(path)) // not every job has one
        script_ = kvn_script_load_from_file(path, {}, &errors);
    return show_script(path, std::move(errors), look);
}

bool index_form::set_text(std::string_view script, const char *source, const index_form_look &look)
{
    clear();
    std::vector<std::string> errors;
    script_ = kvn_script_load_from_mem(script, source, {}, &errors);
    return show_script(source, std::move(errors), look);
}

bool index_form::show_script(const char *source, std::vector<std::string> errors, const index_form_look &look)
{
    const user_messages_kept messages; // the form's place tells them, and whoever shows many such forms
    if (script_ && !kvn_script_search_item(script_->root, kind_.item))
        errors = {std::string("ERROR: no item >") + kind_.item + '<'};
    else if (script_)
        build(look);
    // A missing item already stands in errors. If the build itself failed, the messages collected
    // meanwhile come first and the script's own errors second. With no script and no load error
    // the list stays empty: the widget is hidden and the result is true.
    if (script_ && !form_ && errors.empty())
        errors = messages.texts.empty() ? script_->errors : messages.texts;
    error_ = errors.empty() ? "" : source + ("\n" + errors.back());
    if (!errors.empty()) {
        GtkWidget *message = gtk_label_new(error_.c_str());
        gtk_label_set_line_wrap(GTK_LABEL(message), TRUE);
        gtk_container_add(GTK_CONTAINER(widget), message);
        gtk_widget_show(message);
    }
    gtk_widget_set_visible(widget, form_ || !errors.empty());
    return errors.empty();
}

void index_form::build(const index_form_look &look)
{
    kvn_script_setenv(*script_, "cfg_box_orientation", look.vertical ? "2" : "1");
    if (look.label_x > 0)
        kvn_script_setenv(*script_, "cfg_box_label_x", std::to_string(look.label_x).c_str());
    if (look.entry_x > 0)
        kvn_script_setenv(*script_, "cfg_box_entry_x", std::to_string(look.entry_x).c_str());
    if (look.init)
        kvn_script_setenv(*script_, "page_indexe_init", "1");
    form_ = kvn_script_exec(*script_, kind_.item, look.parent);
    if (!form_)
        return;
    // Stacked rows need the wider column, rows side by side the sum: 120 and 200 give 200 or 320.
    // Both at -1 give -1 or -2, and both end as -1, GTK's natural width.
    const int width = look.vertical ? std::max(look.label_x, look.entry_x) : look.label_x + look.entry_x;
    gtk_widget_set_size_request(form_, width > 0 ? width : -1, -1);
    gtk_container_add(GTK_CONTAINER(widget), form_);
    gtk_widget_show(form_);

    const std::string signals = kind_.signals;
    // A call that carries no number counts as complete.
    const auto edited = [this](const script_signal_call &call) {
        const int *complete = call.record.get<int>();
        if (!is_sending_ && changed)
            changed(!complete || *complete != 0);
    };
    const auto outdated = [this] {
        if (!is_sending_ && refresh)
            refresh();
    };
    // Forms of one kind share their signal names, so the script goes along as the owner here and
    // in send.
    kvn_script_signal_follow(form_, {{signals + "changed", edited}, {signals + "refresh", outdated}},
                             {.owner = script_.get()});
}

int index_form::get_int(const char *attribute) const
{
    const kvn_script_item *item = script_ ? kvn_script_search_item(script_->root, kind_.item) : nullptr;
    return item ? kvn_script_get_int(*item, attribute, 0) : 0;
}

int index_form::send(const char *signal, const char *message)
{
    if (!form_)
        return 0;
    const kvn_script_ptr script = script_; // it may be replaced meanwhile
    // The former value is put back rather than false, so a send within a send does not end the
    // outer one's silence.
    const bool was_sending = std::exchange(is_sending_, true);
    const int result = kvn_script_signal_send({.name = (std::string(kind_.signals) + signal).c_str(),
                                               .message = message,
                                               .owner = script.get(),
                                               .is_frequent = true});
    is_sending_ = was_sending;
    return result;
}

void index_form::show(std::shared_ptr<kvn_cfg> values)
{
    if (!form_)
        return;
    kvn_script_var_set(*script_, "kvn-cfg-t", kind_.settings, std::move(values));
    send("get-cfg");
}

void index_form::renew(std::shared_ptr<kvn_cfg> values)
{
    if (!form_)
        return;
    kvn_script_var_set(*script_, "kvn-cfg-t", kind_.settings, std::move(values));
    send("get-cfg", "renew");
}

bool index_form::store(std::shared_ptr<kvn_cfg> values)
{
    if (!form_)
        return true;
    kvn_script_var_set(*script_, "kvn-cfg-t", kind_.settings, std::move(values));
    // A result other than 0 is the form's refusal.
    return send("set-cfg") == 0;
}
