/*
 * Binds signal names to handlers that act on one image manager window. Themed methods each build
 * rows of a signal name, the activities beside which it may run and a lambda, and commands() joins
 * the rows and wraps each lambda in the same checks before it runs. Handlers read their arguments
 * from the call's message or record, act on the window and give back 0 for success, which is why
 * results that are true on success are negated. The handlers share the window's store, its views
 * and the stack of put modes. A handler that has waited or asked the user looks again at whether
 * the window or job is still the same.
 */
#include "img-window/clv_img_mng_members.h"

#include "commands/errand.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "hotkeys/hotkey_misc.h"
#include "img-window/clv_img_view.h"
#include "scanner/drx_encode.h"
#include "script-widgets/scr_img_select.h"
#include "script/script_module.h"
#include "script/signal_command.h"
#include "script/signal_properties.h"
#include "view/clv_view.h"
#include "view/view_commands.h"

// All that buttons, keys, scripts and other programs can ask of the image manager.

namespace
{

constexpr struct {
    const char *name;
    int mode;
} MODES[] = {{"append", PUT_APPEND},
             {"insert", PUT_INSERT},
             {"replace", PUT_REPLACE},
             {"insert_deleted", PUT_INSERT_DELETED},
             {"virtual_rescan", PUT_VIRTUAL_RESCAN}};

// The caller decides what an unknown name means. signal-img-mng-set-mode passes PUT_APPEND, so a
// misspelt mode appends, while do_internal passes 0 and then leaves the mode as it is. Names must
// match exactly, including case.
int mode_of(const std::string &name, int otherwise)
{
    for (const auto &row : MODES)
        if (name == row.name)
            return row.mode;
    return otherwise;
}

// One search that a signal can start. The text in none also decides how a failed search ends: with
// a text the user is told and the handler returns 1, without one the handler returns the result of
// signal_fails.
struct search_row {
    const char *signal;
    img_search_kind kind;
    img_search_way way;
    const char *none; // for the user; null: nothing
};

const std::vector<search_row> &searches()
{
    // Built at the first call, so the texts are looked up then and not during static
    // initialization. The vector is static because the handlers in move_commands keep references
    // to its rows; a local copy would leave them dangling.
    static const std::vector<search_row> rows = {
        {"signal-img-mng-goto-first-image", SEARCH_IMAGE, GO_FIRST,
         lang_get_string("img_mng", "No image present")},
        {"signal-img-mng-goto-next-image", SEARCH_IMAGE, GO_NEXT, nullptr},
        {"signal-img-mng-goto-first-marked-image", SEARCH_MARKED, GO_FIRST,
         lang_get_string("img_mng", "No marked image present")},
        {"signal-img-mng-goto-next-marked-image", SEARCH_MARKED, GO_NEXT,
         lang_get_string("img_mng", "No more marked images present")},
        {"signal-img-mng-goto-first-placeholder", SEARCH_PLACE_HOLDER, GO_FIRST,
         lang_get_string("img_mng", "No placeholder present")},
        {"signal-img-mng-goto-next-placeholder", SEARCH_PLACE_HOLDER, GO_NEXT,
         lang_get_string("img_mng", "No more placeholder present")},
        {"signal-img-mng-goto-first-message", SEARCH_MESSAGE, GO_FIRST,
         lang_get_string("img_mng", "No message present")},
        {"signal-img-mng-goto-last-message", SEARCH_MESSAGE, GO_LAST,
         lang_get_string("img_mng", "No message present")},
        {"signal-img-mng-goto-next-message", SEARCH_MESSAGE, GO_NEXT,
         lang_get_string("img_mng", "No more messages present")},
        {"signal-img-mng-goto-previous-message", SEARCH_MESSAGE, GO_PREVIOUS,
         lang_get_string("img_mng", "No more messages present")},
    };
    return rows;
}

// Read in two ways: set_tab finds a row by its name, and show_commands makes a signal of each row.
// Those handlers hold references to the rows, so the table needs static storage.
constexpr struct {
    const char *signal, *name;
    img_view_tab tab;
} TABS[] = {{"signal-img-mng-display-viewer", "viewer", TAB_VIEWER},
            {"signal-img-mng-display-properties", "properties", TAB_PROPERTIES},
            {"signal-img-mng-display-text", "text", TAB_TEXT},
            {"signal-img-mng-display-message", "msg", TAB_MESSAGE}};

void set_tab(clv_img_mng &self, const script_signal_call &call)
{
    // The viewer number counts from 1, while views counts from 0: viewer=2 reaches views[1]. 0
    // means all views and a negative number the active one. A number beyond the last view matches
    // nothing and changes nothing.
    int viewer = 1;
    std::string name;
    call.read({msg_request::integer("viewer", viewer, 1), msg_request::str("tab", name, "viewer")});
    // Stays in force when the name matches no row, so an unknown tab shows the viewer.
    int tab = TAB_VIEWER;
    for (const auto &row : TABS)
        if (name == row.name)
            tab = row.tab;
    for (int view = 0; view < static_cast<int>(self.views.size()); ++view)
        if (viewer == 0 || viewer == view + 1 || (viewer < 0 && view == self.active))
            clv_img_view_set_tab(self.views[static_cast<size_t>(view)].page, tab);
}

// ---- modes, rotations and tools, from the parts of the program ----

int do_internal(clv_img_mng &self, const script_signal_call &call)
{
    // One message may carry several keys, and they are worked off in the order of the code, not of
    // the message. So "set-mode-str=insert&push-mode" first saves the present mode and then sets
    // insert, which a later pop-mode takes back.
    const msg_list list = min_lex_split_msg(call.message, '&', '=');
    const auto has = [&list](const char *key) { return min_lex_split_msg_find(list, key) != nullptr; };
    const auto push = [&self] { self.mode_stack.push_back(self.where->mode()); };
    // Popping an empty stack does nothing, so a pop without its push leaves the present mode
    // alone.
    const auto pop = [&self] {
        if (self.mode_stack.empty())
            return;
        self.where->restore_mode(self.mode_stack.back());
        self.mode_stack.pop_back();
    };
    if (has("push-mode"))
        push();
    if (has("pop-mode"))
        pop();
    // The front is the mode from before the first push, so all nested pushes are undone in one
    // step. With append pushed first and insert pushed on top, append comes back and insert is
    // dropped.
    if (has("pop-mode-all") && !self.mode_stack.empty()) {
        self.where->restore_mode(self.mode_stack.front());
        self.mode_stack.clear();
    }
    if (has("push-pop-mode")) {
        const std::string how = min_lex_split_msg_get_str(list, "push-pop-mode", "push-mode");
        if (how == "push-mode")
            push();
        else if (how == "pop-mode")
            pop();
        else if (how == "pop-mode-all")
            self.mode_stack.clear();
    }
    // A number from outside is brought into the range of modes instead of being refused: one below
    // PUT_APPEND becomes PUT_APPEND, one above PUT_VIRTUAL_RESCAN becomes that. This relies on the
    // two being the lowest and the highest mode. A value that is no number is left to the parser.
    if (has("set-mode-int"))
        self.where->restore_mode(std::clamp(min_lex_split_msg_get_int(list, "set-mode-int", PUT_APPEND),
                                            int{PUT_APPEND}, int{PUT_VIRTUAL_RESCAN}));
    // The 0 stands for a name that is not in MODES; set_mode is skipped then and the present mode
    // stays.
    if (has("set-mode-str"))
        if (const int mode = mode_of(min_lex_split_msg_get_str(list, "set-mode-str", "append"), 0))
            self.set_mode(mode);
    // Comes after all the steps above, so that one message with several of them shows just the
    // mode that it ends with.
    self.show_modes();

    GtkWidget *const view = self.current_view();
    // Without "rotate" the angle is 0, and the return below then leaves the view unturned.
    // "rotate_mult" may be left out, as 1 stands in for it; 0 or a negative value of either key
    // also means no rotation.
    const int angle = min_lex_split_msg_get_int(list, "rotate", 0),
              scale = min_lex_split_msg_get_int(list, "rotate_mult", 1);
    // The value comes percent-encoded, because a bare '&' or '=' in it would be taken for a
    // separator when the message is split. It is decoded only after the split for that reason.
    if (view && has("tool"))
        clv_view_set_save_str(
            view, min_lex_convert_percent_to_chars(min_lex_split_msg_get_str(list, "tool", "")).c_str(),
            false);
    return view && angle > 0 && scale > 0 ? clv_view_rotate(view, angle, scale) : 0;
}

int debug(clv_img_mng &self, const script_signal_call &call)
{
    // A message without cmd gives "default", which no branch below knows, so the call ends with 0
    // and no effect.
    std::string command;
    bool is_on = false;
    call.read({msg_request::str("cmd", command, "default"), msg_request::yes("OnOff", is_on)});
    GtkWidget *const view = self.current_view();
    if (command == "get-save-list" && view)
        dbg_printf("DEBUG START: get-save-list\n%s\nDEBUG END:   get-save-list\n",
                   clv_view_get_save_str(view).c_str());
    if (command == "set-save-list" && view)
        clv_view_set_save_str(view, nullptr, true);
    if (command == "visible-img-cmd" && self.has_index)
        gtk_widget_set_visible(self.index_box, is_on);
    // Tries the way of an answer through the signal system: the signal is sent again under its own
    // name with another command, the branch for "get-data-test-srv" writes "Test" into the result,
    // and that text is printed here.
    if (command == "get-data-test") {
        std::string data;
        kvn_script_signal_send(
            {.name = "signal-img-mng-debug", .message = "cmd=get-data-test-srv", .result = &data});
        dbg_printf("signal_img_mng_debug: data >%s<\n", data.c_str());
    }
    // The result is optional for a sender, so it is tested before anything is written to it.
    if (call.result && command == "get-data-test-srv")
        *call.result = "Test";
    if (call.result && command == "kvn-script-msg-ret")
        *call.result = "OK";
    return 0;
}

// ---- the current page, for panels and scripts ----

int tell_current(clv_img_mng &self, const script_signal_call &call)
{
    // With "tell-list" the list and the current page are announced again before the answer is
    // made. What was told last is emptied first, so that show_current starts as if nothing had
    // been told.
    if (min_lex_split_msg_find(min_lex_split_msg(call.message, '&', '='), "tell-list")) {
        self.tell_list(); // to a panel that came later than the job
        self.told_current.clear();
        self.show_current(self.current());
    }
    // Slot and position are two numbers: the slot names the page's entry in the job's list, the
    // position is its place in the order of pages. After pages were moved, the entry in slot 7 may
    // stand at position 3. A slot of 0 means that there is no page, and the result is left
    // untouched.
    const img_shown &page = self.current();
    if (call.result && page.slot)
        *call.result = drx_encode_querry_fmt_strdup('&', {{"image_name", page.name.name},
                                                          {"image_list_pos", std::to_string(page.slot)},
                                                          {"image_pos", std::to_string(page.position)}});
    return 0;
}

int go_to_image(clv_img_mng &self, const script_signal_call &call)
{
    // Marks that no position was given. A sender can also write pos=-1 to have the user asked.
    constexpr int ASK = -1;
    int wanted = ASK;
    call.read({msg_request::integer("pos", wanted, ASK)});
    // An entry picked from a selection goes before "pos". It names a slot, which is turned into a
    // position first, since leaf() and the comparison with count() work with positions.
    if (const auto *const entry = call.record.get<img_select_entry>(); entry && self.store)
        wanted = file_list_position(*self.store->list, entry->list_pos);
    else if (wanted == ASK && self.count() > 0)
        wanted =
            clv_hotkey_misc_get_integer(self.self, lang_get_string("hotkey", "Please enter image position"),
                                        1, self.count(), self.position)
                .value_or(0);
    // Catches several cases at once: the dialog was cancelled, which gives 0, the job has no
    // pages, so that -1 was left over, or the sender gave 0 or a negative position.
    if (wanted <= 0)
        return SIGNAL_GIVEN_UP;
    if (!self.leaf(wanted))
        return 1;
    // The last one is on show then, which a script must not take for the one that it has meant.
    return wanted > self.count() ? signal_fails("there are not so many pages") : 0;
}

int move_list(clv_img_mng &self, const script_signal_call &call)
{
    // The first entry is the page beside which the others go, and the rest are the pages to move.
    // Fewer than two entries therefore leave nothing to do.
    auto *const wanted = call.record.get<scr_img_select_list>();
    if (!wanted || wanted->size() < 2 || !self.store)
        return 1;
    // Held across the question below. As long as this pointer lives, no other job can get the same
    // address, so comparing it with store afterwards shows reliably whether the job was changed.
    const std::shared_ptr<img_store> job = self.store;
    const int beside = wanted->front().list_pos;
    // Pages go behind the chosen one unless the user says otherwise. Any place but the very front
    // can be named as "behind some page", so the question is needed only when the chosen page is
    // the first.
    bool before = false;
    if (file_list_position(*job->list, beside) == 1) {
        if (!self.ask_side(before))
            return SIGNAL_GIVEN_UP;
        // While the user was answering, another job may have been opened or the present one may
        // have begun to refuse changes. The slots would then belong to the wrong list.
        if (self.store != job || self.refuses())
            return 1;
    }
    std::vector<int> slots;
    // The exchange empties the sender's list, so the same request cannot be carried out a second
    // time from it. Slots 5, 8, 9 become 8, 9 once the target is taken off, and these two go
    // beside 5.
    for (const img_select_entry &entry : std::exchange(*wanted, {}))
        slots.push_back(entry.list_pos);
    slots.erase(slots.begin());
    self.move_pages(slots, beside, before);
    return 0;
}

int change_grid(clv_img_mng &self, const script_signal_call &call)
{
    bool dialog = false;
    int columns = 0, rows = 0;
    call.read({msg_request::yes("dialog", dialog), msg_request::integer("x", columns),
               msg_request::integer("y", rows)});
    // A call without any message opens the dialog, as does one that asks for it. Otherwise x and y
    // go to set_grid, with 0 for the one that was left out.
    if (!call.message || dialog)
        return !clv_img_mng_change_windows(self.self);
    return !self.set_grid(columns, rows);
}

// When they may be sent, of signals that only this window has.
void describe_signals()
{
    // Both signals take over the states of signal-img-mng-save, so a change to the states of
    // saving applies to them too when the commands are next built.
    signal_properties own;
    own.states = script_signal_get_properties("signal-img-mng-save").states;
    for (const char *name : {"signal-img-mng-print", "signal-img-mng-delete-message"})
        script_signal_add_properties(name, &own);
}

} // namespace

std::vector<signal_command> clv_img_mng::job_commands()
{
    return {
        {"signal-kvn-job-changed", BESIDE_ANYTHING,
         [this] { return !open_job(script_module_get_job_capture_path()); }},
        {"signal-img-mng-refresh-all",
         [this] {
             // The first lambda captures nothing of the window and gets the job as a shared
             // pointer, so the job stays alive while its values are worked out. The window is
             // touched only in the second lambda, which follows when the first is done.
             if (store) // index values are made anew, which takes a while in a large job
                 start(
                     [](const std::shared_ptr<img_store> &job, const std::stop_token &) {
                         file_list_clr_nth(*job->list);
                         return file_list_nth(*job->list, file_list_used(*job->list));
                     },
                     [this](int) {
                         leave_job(); // so that all pages are filled again
                         refresh();
                     });
         }},
        {"signal-kvn-properties-changed", BESIDE_ANYTHING,
         [this] {
             if (grid)
                 read_properties();
         }},
        {"signal-kvn-load-user-view", BESIDE_ANYTHING, [this] { load_user_view(); }},
        {"signal-kvn-exit", BESIDE_ANYTHING,
         [this] {
             if (move_dialog)
                 gtk_widget_destroy(move_dialog);
         }},
        {"signal-stop", BESIDE_ANYTHING,
         [this] {
             // The running work is asked to stop, not broken off. Loading is stopped as well if
             // the job is being checked, and its display is taken away. During a scan it ends
             // there, so that end() is not called while the scan still has a step to go.
             work_stop.request_stop();
             if (is_checking) {
                 loader.stop();
                 show_checking(false);
             }
             if (!(activities() & ACTIVE_ANY_SCAN)) // whose next step ends it
                 end(false);
         }},
        {"signal-script-settings-init", BESIDE_ANYTHING,
         [this] { take_settings(script_module_get_drx_par(SLOT_MAIN)); }},
    };
}

std::vector<signal_command> clv_img_mng::move_commands()
{
    // The last argument of the forward and back calls separates the two kinds of step: 1 for the
    // image signals, 0 for the page signals.
    std::vector<signal_command> all = {
        {"signal-img-mng-move-pos1", ACTIVE_WORK, [this] { return !clv_img_mng_move_pos1(self); }},
        {"signal-img-mng-move-end", ACTIVE_WORK, [this] { return !clv_img_mng_move_end(self); }},
        {"signal-img-mng-image-forward", ACTIVE_WORK, [this] { return !clv_img_mng_move_forward(self, 1); }},
        {"signal-img-mng-image-back", ACTIVE_WORK, [this] { return !clv_img_mng_move_back(self, 1); }},
        {"signal-img-mng-page-forward", ACTIVE_WORK, [this] { return !clv_img_mng_move_forward(self, 0); }},
        {"signal-img-mng-page-back", ACTIVE_WORK, [this] { return !clv_img_mng_move_back(self, 0); }},
        {"signal-img-mng-goto-image", ACTIVE_WORK,
         [this](const auto &call) { return go_to_image(*this, call); }},
        {"signal-img-mng-set-focus",
         [this](const auto &call) {
             // A missing viewer stays 0, which lies outside the range tested below, so the focus
             // does not move.
             int viewer = 0;
             call.read({msg_request::integer("viewer", viewer)});
             if (viewer >= 1 && viewer <= static_cast<int>(views.size()))
                 clv_view_set_focus(clv_img_view_get_view(views[static_cast<size_t>(viewer - 1)].page));
         }},
    };
    for (const search_row &row : searches())
        all.push_back({row.signal, row.kind == SEARCH_MARKED ? unsigned{ACTIVE_WORK} : 0u,
                       [this, &row](const auto &call) {
                           // The search gives the position of the page, or 0 if there is none.
                           // Only the search for the next image reports it to the sender, and it
                           // does so for 0 too, so a script can step through the pages until it
                           // reads "0".
                           const int found_at = search(row.kind, row.way);
                           if (call.result && row.way == GO_NEXT && row.kind == SEARCH_IMAGE)
                               *call.result = std::to_string(found_at);
                           if (!found_at && row.none)
                               tell_info(row.none);
                           return found_at ? 0 : row.none ? 1 : signal_fails("there is no further page");
                       }});
    return all;
}

std::vector<signal_command> clv_img_mng::show_commands()
{
    const auto set_tool = [this](const auto &call) {
        GtkWidget *const view = current_view();
        return view ? clv_view_cmd_do_msg(view, call.message) : signal_fails("there is no page");
    };
    std::vector<signal_command> all = {
        {"signal-img-mng-set-viewer-x-y",
         [this](const auto &call) {
             // Takes both "3x2", which gives 3 columns and 2 rows, and "x=3&y=2". Without a
             // message this signal sets 1x2, whereas signal-img-mng-window-count opens the dialog.
             // Text that cannot be read as a size returns 1 and leaves the grid alone.
             const std::string_view wanted = call.message ? call.message : "1x2";
             if (wanted.find('=') != std::string_view::npos) // "x=1&y=2"
                 return change_grid(*this, call);
             const auto size = clv_str_get_width_height(call.message ? call.message : "1x2");
             return size ? !set_grid(size->width, size->height) : 1;
         }},
        {"signal-img-mng-window-count", [this](const auto &call) { return change_grid(*this, call); }},
        {"signal-img-mng-fullscreen", BESIDE_ANYTHING, [this] { open_fullscreen(); }},
        {"signal-img-mng-show-view-page", BESIDE_ANYTHING,
         [this](const auto &call) { set_tab(*this, call); }},
        {"signal-img-mng-set-tool", FINDS_ITS_MOMENT, set_tool},
        {"signal-view-set-tool", FINDS_ITS_MOMENT, set_tool}, // of a view that nobody names
        {"signal-img-mng-external-viewer", [this] { return view_outside(); }},
        {"signal-img-mng-save", [this] { return save_image(); }},
        {"signal-img-mng-save-support", [this] { return save_package(); }},
        {"signal-img-mng-print", [this] { return print(); }},
        {"signal-img-mng-intern-set", BESIDE_ANYTHING,
         [] { LogPrint(LOG_TIME, "signal-img-mng-intern-set\n"); }},
        {"signal-img-mng-intern-get", BESIDE_ANYTHING,
         [this](const auto &call) { return tell_current(*this, call); }},
        {"signal-img-mng-debug", [this](const auto &call) { return debug(*this, call); }},
    };
    all.push_back({"signal-img-mng-view-fullscreen", [this] {
                       GtkWidget *const view = current_view();
                       return view && clv_view_fullscreen_open(view) ? 0 : 1;
                   }});
    // The commands get a function instead of a widget, so each looks up the current view when its
    // signal comes. A widget taken here would be the one from the time of building.
    for (signal_command &command : view_commands("signal-img-mng", [this] { return current_view(); }))
        all.push_back(std::move(command));
    // These signals switch the tab in all views, unlike signal-img-mng-show-view-page, which can
    // pick one.
    for (const auto &row : TABS)
        all.push_back({row.signal, BESIDE_ANYTHING, [this, &row] {
                           for (const view_place &view : views)
                               clv_img_view_set_tab(view.page, row.tab);
                       }});
    return all;
}

std::vector<signal_command> clv_img_mng::mark_commands()
{
    // Makes the handler for marking or for unmarking. The comma expression marks first and then
    // turns the slot into the result: 0 when there is a current page, 1 when there is none.
    const auto mark = [this](bool on) {
        return [this, on] { return mark_page(current(), on, false), !current().slot; };
    };
    return {
        {"signal-img-mng-mark-image", ACTIVE_SCAN, mark(true)},
        {"signal-img-mng-unmark-image", ACTIVE_SCAN, mark(false)},
        {"signal-img-mng-mark-all-images",
         [this] {
             if (store)
                 mark_pages(1, count(), true);
         }},
        {"signal-img-mng-unmark-all-images",
         [this] {
             if (store)
                 mark_pages(1, count(), false);
         }},
    };
}

std::vector<signal_command> clv_img_mng::change_commands()
{
    // Another program goes on with the page that it has asked for, and a person with what he likes.
    const auto make_page = [this](int (clv_img_mng::*make)()) {
        return [this, make] {
            // Asked before the page is begun, so that the answer belongs to the moment of the
            // request and not to whatever the making has changed. When unattended, the result is
            // that of the finished page; otherwise it is that of the start alone.
            const bool waits = is_unattended();
            const int begun = (this->*make)();
            return waits ? end_of(begun) : begun;
        };
    };
    return {
        {"signal-img-mng-delete-image",
         [this](const auto &call) {
             // The question is the default; a sender must write ask=0 to delete without one.
             int ask = 1;
             call.read({msg_request::integer("ask", ask, 1)});
             return !remove(ask != 0);
         }},
        {"signal-img-mng-insert-deleted",
         [this](const auto &call) {
             int side = 0;
             call.read({msg_request::integer("pos", side)});
             return !bring_back(side);
         }},
        {"signal-img-mng-delete-all-messages",
         [this] {
             if (store)
                 img_job_delete_messages(*store);
             refresh();
         }},
        {"signal-img-mng-delete-message",
         [this] {
             // The slot limits the deletion to the page on show, while the call without a slot
             // above takes the messages of the whole job. The test keeps a slot of 0 from being
             // passed on.
             if (store && current().slot)
                 img_job_delete_messages(*store, current().slot);
             refresh();
         }},
        {"signal-img-mng-append-placeholder", [this] { return put_place_holder(place()); }},
        {"signal-img-mng-insert-placeholder", [this] { return put_place_holder(place(PUT_INSERT)); }},
        {"signal-img-mng-replace-with-placeholder",
         [this] {
             // Built by hand because the placeholder must hit the page on show, whatever the put
             // mode is; slot and brought_by are both taken from that page.
             return put_place_holder(
                 {.mode = PUT_REPLACE, .slot = current().slot, .brought_by = current().brought_by});
         }},
        {"signal-img-mng-import-images", [this] { return choose_import(); }},
        {"signal-img-mng-move-images", [this] { open_move_dialog(); }},
        {"signal-img-mng-intern-exec-move-list", [this](const auto &call) { return move_list(*this, call); }},
        {"signal-img-mng-cmd",
         [this](const auto &call) {
             std::string command;
             // Other commands, and a message without cmd, are accepted and do nothing.
             call.read({msg_request::str("cmd", command, "default")});
             if (command == "list-missing-files")
                 list_missing();
         }},
        {"signal-img-mng-duplicate-image", make_page(&clv_img_mng::duplicate)},
        {"signal-kvn-virtual-rescan", FINDS_ITS_MOMENT, make_page(&clv_img_mng::apply_tools)},
        {"signal-kvn-virtual-rescan-confirm", FINDS_ITS_MOMENT, make_page(&clv_img_mng::apply_tools)},
        {"signal-kvn-virtual-rescan-undo", [this] { return take_back(false); }},
        {"signal-kvn-virtual-rescan-undo-all", [this] { return take_back(true); }},
        {"signal-img-mng-purge-version-files", [this] { return purge_versions(); }},
    };
}

// Where the next pages go.
std::vector<signal_command> clv_img_mng::place_commands()
{
    return {
        {"signal-img-mng-set-mode",
         [this](const auto &call) {
             std::string name;
             call.read({msg_request::str("mode", name, "append")});
             return !set_mode(mode_of(name, PUT_APPEND));
         }},
        {"signal-img-mng-toggle-insert-mode", [this] { return toggle_mode(PUT_INSERT); }},
        {"signal-img-mng-toggle-replace-mode", [this] { return toggle_mode(PUT_REPLACE); }},
        {"signal-img-mng-set-insert-mode",
         [this](const auto &call) {
             // Switching off goes to append and not to the mode from before. Switching insert off
             // while replace is in force therefore ends in append as well; the replace signal
             // below works the same way.
             return !set_mode(script_signal_check_on_off(call.message) ? PUT_INSERT : PUT_APPEND);
         }},
        {"signal-img-mng-set-replace-mode",
         [this](const auto &call) {
             return !set_mode(script_signal_check_on_off(call.message) ? PUT_REPLACE : PUT_APPEND);
         }},
        {"signal-intern-img-mng-cmd", FINDS_ITS_MOMENT,
         [this](const auto &call) { return do_internal(*this, call); }},
    };
}

std::vector<signal_command> clv_img_mng::commands()
{
    // Run before the rows are handed out, so that the properties of these signals are set by the
    // time the commands can be used.
    describe_signals();
    std::vector<signal_command> all;
    for (const auto &theme : {job_commands(), move_commands(), show_commands(), mark_commands(),
                              change_commands(), place_commands(), put_commands(), page_mask_commands()})
        all.insert(all.end(), theme.begin(), theme.end());
    for (signal_command &command : all) {
        // Added before the comparison with FINDS_ITS_MOMENT in the next statement. That constant
        // must contain both bits, or the comparison would not match and a program's call would no
        // longer wait.
        command.beside |= ACTIVE_HOTKEY | ACTIVE_LUA; // each of their commands waits for its turn
        // The old handler is moved into the new lambda before the assignment replaces it, so the
        // wrapper owns what it calls. Both captures are set here because command is only a loop
        // variable and is gone when the signal comes.
        command.handler = [this, finds_its_moment = command.beside == FINDS_ITS_MOMENT,
                           act = std::move(command.handler)](const auto &call) {
            if (finds_its_moment && call.own) // a program means the page that is still being made
                signal_wait_for_turn(~unsigned{ACTIVE_PAGES});
            // The window may have been closed during the wait above, and again during catch_up, so
            // it is asked after each of them. A handler that ran for a closed window would work on
            // widgets that no longer exist.
            if (is_gone(self))
                return 1;
            catch_up(call.own ? activity_program() : 0);
            return is_gone(self) ? 1 : act(call);
        };
    }
    return all;
}
