#pragma once

#include "dialog/widget_class.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class kvn_cfg;
struct kvn_script;

// A form for index values. What it asks for, a layout script of the job says; where the values lie, a
// settings file. The widgets that show one hold it as a member and put its `widget` into themselves.

struct index_form_kind {
    const char *item;     // of the script, which is built
    const char *settings; // the script's variable for the settings file
    const char *signals;  // what the names of its signals begin with
};
inline constexpr index_form_kind PAGE_INDEX_FORM = {"img_event_vbox", "kvn-cfg-img-event",
                                                    "signal-img-event-"},
                                 JOB_INDEX_FORM = {"job_usr_var_vbox", "kvn-cfg-job", "signal-usr-var-"};

// How the rows are laid out, in place of what the script says.
struct index_form_look {
    bool vertical = true;           // labels above the entries
    int label_x = -1, entry_x = -1; // widths in pixels; -1: natural
    bool init = false;              // what new pages begin with: counters also store their own value
    GtkWidget *parent = nullptr;    // of the script's dialogs
};

class index_form
{
public:
    explicit index_form(const index_form_kind &kind);
    index_form(const index_form &) = delete;
    index_form &operator=(const index_form &) = delete;

    GtkWidget *const widget; // hidden as long as there is no form

    // Shows the form of that file; without one none. False: it is no such script, which stands in the form's
    // place.
    bool set_script(const char *path, const index_form_look &look = {});
    // The same with the script itself; `source` says where it comes from.
    bool set_text(std::string_view script, const char *source, const index_form_look &look = {});
    bool is_there() const { return form_ != nullptr; }
    int get_int(const char *attribute) const; // of the form; 0: it has none

    const std::string &error() const { return error_; } // why there is none, for the user

    void show(std::shared_ptr<kvn_cfg> values); // null: none
    // Others may have changed them. What the user is editing stays as it is.
    void renew(std::shared_ptr<kvn_cfg> values);
    // Writes the file, too. False: it does not hold all values, and the user has been told.
    bool store(std::shared_ptr<kvn_cfg> values);
    // One of the script's signals, such as "focus". The result is the form's.
    int send(const char *signal, const char *message = nullptr);

    // By the user; what the functions above do is no edit. `complete`: each value is as long as it has to be.
    std::function<void(bool complete)> changed;
    std::function<void()> refresh; // the form wants to be shown anew

private:
    void clear();
    void build(const index_form_look &look);
    bool show_script(const char *source, std::vector<std::string> errors, const index_form_look &look);

    const index_form_kind kind_;
    std::shared_ptr<kvn_script> script_;
    GtkWidget *form_ = nullptr; // the built one
    bool is_sending_ = false;
    std::string error_;
};
