/*
 * Pages arrive here inside one transaction, held in `producer`: begin() opens it at the place the
 * user wants, the steps add an image and then its data, and end() commits it or drops it. Two ways
 * lead in: scripts send messages, which new_image() and put_data() read field by field, while a
 * layout sends records that take_step() passes on. Both share `producer` and `puts_before`, so a
 * step without a begin before it fails with 1 or a message. `producing` marks the job as busy
 * between begin() and end(), and a watch gives the transaction up when its sender ends early.
 */
#include "img-window/clv_img_mng_members.h"

#include "commands/app_running.h"
#include "commands/errand.h"
#include "dialog/wait_for.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/stop.h"
#include "script/clv_status_signal.h"
#include "script/elements.h"
#include "script/signal_command.h"

// Pages that scripts, other programs and the scanner of a layout put here, a signal for each step.

int clv_img_mng::begin()
{
    constexpr unsigned OTHERS = ACTIVE_WORK | ACTIVE_LOADING;
    img_place wanted = place();
    if (!store)
        return signal_fails("no job is open");
    if (activity() & OTHERS)
        return 1;
    if (!ask_place(wanted))
        return SIGNAL_GIVEN_UP;
    // Asked a second time, because ask_place() may have put a question to the user, and the job
    // may have become busy while it was open.
    if (activity() & OTHERS)
        return 1;
    store_edits();
    producer = img_transaction::begin(store, wanted);
    puts_before = wanted.before;
    if (!producer)
        return 1;
    producing = running(ACTIVE_PUTTING, store->paths.capture);
    // Counted before give_up_producer() is called below, since that one captures the number: taken
    // earlier, it would hold that of the transaction before, and the pages of this one would stay
    // open.
    ++produced;
    if (const auto program = program_now())
        program->at_end(give_up_producer());
    await_next_step();
    return 0;
}

// A script may fail before its commit. Then all others would wait for a person.
std::function<void()> clv_img_mng::give_up_producer()
{
    // Such a call can come late, so it compares numbers. If transaction 1 was committed and 2 has
    // begun, the call made for 1 finds `produced` at 2 and leaves the new pages alone. After a
    // normal end `producer` is null, and nothing is told either.
    return unless_gone(self, [this, number = produced] {
        if (!producer || produced != number)
            return;
        end(false);
        tell(lang_get_string("img_mng",
                             "A script has ended before its pages were complete: they were taken back"),
             CLV_STATUS_DISPLAY | CLV_STATUS_INFO);
    });
}

void clv_img_mng::await_next_step()
{
    // Each step by message renews the watch for whoever has sent that step. The old watch is
    // handed to the new one and is deleted only by the assignment, after the new one has been
    // built.
    producing_script =
        std::make_unique<script_watch>(app_command_sender(), give_up_producer(), producing_script.get());
}

int clv_img_mng::end(bool commit)
{
    // Moved out first: whatever looks at `producer` during the commit finds null, so
    // give_up_producer() cannot end the same transaction twice.
    const std::unique_ptr<img_transaction> done = std::move(producer);
    const int error = !commit ? 0 : done ? done->commit() : 1; // 1: a stop has taken the pages back
    producing = {};
    producing_script.reset();
    return error;
}

namespace
{

using call = const script_signal_call &;

int not_begun() { return signal_fails("signal-img-mng-begin comes first, or its pages were taken back"); }

int new_image(clv_img_mng &self, call now)
{
    // These values stand when the signal comes without a message: a JPEG that is neither scanned
    // nor imported, with ZONES_UNREAD as its only flag.
    int format = IMG_TYPE_JPEG, scanned = 0, imported = 0;
    if (now.message)
        now.read({msg_request::integer("format", format), msg_request::integer("scanned", scanned),
                  msg_request::integer("imported", imported)});
    const uint32_t flags =
        ZONES_UNREAD | (scanned ? SCANNED_IMAGE_PRESENT : 0u) | (imported ? IMPORTED_IMAGE_PRESENT : 0u);
    if (!self.producer)
        return not_begun();
    self.await_next_step();
    // The exchange clears `puts_before` with the first image: of three pages put before the
    // current one, the first call passes true and the next two pass false.
    return self.producer->new_image(format, flags, std::exchange(self.puts_before, false));
}

int put_data(clv_img_mng &self, call now)
{
    img_put put{.typ = PUT_PLACEHOLDER};
    int scan_time = 0;
    now.read({msg_request::str("file", put.file), msg_request::integer("format", put.format),
              msg_request::integer("split_count", put.split_count),
              msg_request::integer("split_page", put.split_page), msg_request::integer("side", put.side),
              msg_request::integer("scan_time", scan_time),
              msg_request::integer("typ", put.typ, PUT_PLACEHOLDER),
              msg_request::integer("action", put.action, ACTION_MOVE)});
    put.scan_time = static_cast<uint32_t>(scan_time);
    // A missing file name is told and gives 1, but the transaction stays open, unlike after a
    // failed put below.
    if (put.file.empty())
        return self.tell_info(lang_get_string("img_mng", "Internal ERROR: No src file")), 1;
    if (!self.producer)
        return not_begun();
    self.await_next_step();
    const bool is_known = put.action >= ACTION_MOVE && put.action <= ACTION_IN_PLACE; // others are our own
    if (is_known && self.producer->put_data(put) == 0)
        return 0;
    // From here on `producer` is null: further images, data or a commit from the same script get
    // not_begun() until it begins again.
    self.end(false); // else its commit would add a page without a picture
    // The script goes on: no question waits for a user.
    self.tell(lang_get_string("img_mng", "ERROR: copy or rename file"),
              CLV_STATUS_DISPLAY | CLV_STATUS_ERROR);
    return 1;
}

// ---- in a layout, which names the signals itself ----

// A scanner waits for its turn; who clicks does not.
int begin_in_turn(clv_img_mng &self, call now)
{
    // A shared_ptr of its own keeps this job alive during the wait, even if the manager closes it
    // or opens another. Without a job nothing is taken, and begin() gives the error.
    const std::shared_ptr<img_store> job = self.store;
    const auto is_taken = [&job] {
        return job && (!job->idle() || activities(job->paths.capture) & ACTIVE_LOADING);
    };
    const auto wait = [&is_taken](const std::stop_token &stop) {
        constexpr std::chrono::milliseconds PAUSE{10};
        while (is_taken() && !stop_wait(stop, PAUSE))
            ;
    };
    // Only a call from a thread waits, looking again every 10 ms. A click goes straight on to
    // begin(), which returns 1 by itself when the job is busy.
    if (is_taken() && now.from_thread && !wait_for(wait))
        return 1;
    return is_gone(self.self) ? 1 : self.begin();
}

int take_step(clv_img_mng &self, call now, bool is_new)
{
    // Both signals carry an img_put; for a new image only its `format` is used, and the page
    // counts as scanned.
    const auto *const step = now.record.get<img_put>();
    if (!step || !self.producer)
        return 1;
    return is_new ? self.producer->new_image(step->format, SCANNED_IMAGE_PRESENT,
                                             std::exchange(self.puts_before, false))
                  : self.producer->put_data(*step);
}

// By radio buttons, each of which also tells when it goes off.
int choose_mode(clv_img_mng &self, call now, int mode)
{
    // Going from append to insert sends two signals: append with 0, which returns 0 and changes
    // nothing, and insert with 1, which sets the mode. A signal without an int gives 1.
    const int *const is_on = now.record.get<int>();
    return is_on && !*is_on ? 0 : !is_on || !self.set_mode(mode);
}

// `act` returns 0 for success, as all signals here do, so functions that return true for success
// are negated in the table.
struct layout_signal {
    const char *attribute, *usual; // the script may give another name
    int (*act)(clv_img_mng &self, call now);
};
constexpr layout_signal LAYOUT_SIGNALS[] = {
    {"signal_move_pos1", "img-mng-signal-move-pos1",
     [](clv_img_mng &self, call) { return int{!clv_img_mng_move_pos1(self.self)}; }},
    {"signal_move_end", "img-mng-signal-move-end",
     [](clv_img_mng &self, call) { return int{!clv_img_mng_move_end(self.self)}; }},
    {"signal_move_forward", "img-mng-signal-move-forward",
     [](clv_img_mng &self, call) { return int{!clv_img_mng_move_forward(self.self, 1)}; }},
    {"signal_move_back", "img-mng-signal-move-back",
     [](clv_img_mng &self, call) { return int{!clv_img_mng_move_back(self.self, 1)}; }},
    {"signal_del", "img-mng-signal-del", [](clv_img_mng &self, call) { return int{!self.remove(true)}; }},
    {"signal_insert_deleted", "signal-img-mng-insert-deleted", nullptr}, // every image manager hears this one
    {"signal_insert", "signal-img-mng-insert",
     [](clv_img_mng &self, call now) { return choose_mode(self, now, PUT_INSERT); }},
    {"signal_replace", "img-mng-signal-replace",
     [](clv_img_mng &self, call now) { return choose_mode(self, now, PUT_REPLACE); }},
    {"signal_append", "img-mng-signal-append",
     [](clv_img_mng &self, call now) { return choose_mode(self, now, PUT_APPEND); }},
    {"signal_begin", "img-mng-signal-begin", begin_in_turn},
    {"signal_new_image", "img-mng-signal-new-image",
     [](clv_img_mng &self, call now) { return take_step(self, now, true); }},
    {"signal_data", "img-mng-signal-data",
     [](clv_img_mng &self, call now) { return take_step(self, now, false); }},
    {"signal_commit", "img-mng-signal-commit", [](clv_img_mng &self, call) { return self.end(true); }},
    {"signal_abort", "img-mng-signal-abort", [](clv_img_mng &self, call) { return self.end(false); }},
};

GtkWidget *clv_img_mng_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *const manager =
        clv_img_mng_new(kvn_script_get_int(item, "views_x", 2), kvn_script_get_int(item, "views_y", 1));
    clv_img_mng &self = manager_of(manager);
    std::vector<signal_command> commands;
    for (const layout_signal &row : LAYOUT_SIGNALS) {
        const std::string name = kvn_script_get_str(item, row.attribute, row.usual);
        // A row without `act` gets a command only under a name of the layout's own; the usual name
        // is heard already. It brings the page back behind the current one.
        if (row.act)
            commands.push_back({name, [&self, act = row.act](call now) { return act(self, now); }});
        else if (name != row.usual)
            commands.push_back({name, [&self] { return int{!self.bring_back(0)}; }});
    }
    kvn_script_signal_follow(manager, std::move(commands));
    const std::string tells = kvn_script_get_str(item, "signal_status", "signal-kvn-status-put");
    // `tells` is copied, since the function outlives this call. The record lies on the stack and
    // points to `text`, so a receiver has to copy what it wants to keep after the send.
    clv_img_mng_set_status_func(manager, [tells](const char *text, uint32_t flags) {
        clv_status_record record = {text, flags};
        return kvn_script_signal_send({.name = tells.c_str(), .record = &record});
    });
    return scr_pack(script, item, parent, manager);
}

} // namespace

std::span<const kvn_script_element> scr_img_mng_elements()
{
    // Static, because the span that is returned only points to these rows.
    static constexpr kvn_script_element rows[] = {{"img_mng", clv_img_mng_script}};
    return rows;
}

// The steps after begin have to run while their own transaction keeps the job busy, hence
// BESIDE_ANYTHING. A commit without a transaction is an error, but an abort without one gives 0,
// so a script can abort after a failed put-data has already ended it.
std::vector<signal_command> clv_img_mng::put_commands()
{
    return {
        {"signal-img-mng-begin", [this] { return begin(); }},
        {"signal-img-mng-new-image", BESIDE_ANYTHING, [this](call now) { return new_image(*this, now); }},
        {"signal-img-mng-put-data", BESIDE_ANYTHING, [this](call now) { return put_data(*this, now); }},
        {"signal-img-mng-commit", BESIDE_ANYTHING, [this] { return producer ? end(true) : not_begun(); }},
        {"signal-img-mng-abort", BESIDE_ANYTHING, [this] { return end(false); }},
        {"signal-img-mng-image-start", BESIDE_ANYTHING,
         [] { LogPrint(LOG_TIME, "signal-img-mng-image-start\n"); }},
        {"signal-img-mng-image-ready", BESIDE_ANYTHING,
         [] { LogPrint(LOG_TIME, "signal-img-mng-image-ready\n"); }}, // it was looked at as it came
    };
}
