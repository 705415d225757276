/*
 * Answers the web requests of a scanner's clients from state held in memory, and misbehaves when
 * told to. answer() strips the path to a command name, looks it up in COMMANDS and hands it to
 * run(), which applies the fault that is due, checks the session and calls the command. A client
 * opens a session, sets parameters, scans, and then fetches the image of the sheet that the scan
 * left on the glass. One mutex guards the state; commands that wait do so on changed_, which
 * releases it, so another thread can stop a scan or press a button meanwhile.
 */
#include "scanner.h"

#include "dialog.h"
#include "scanner_controls.h"

#include "foundation/clv_str.h"

#include <algorithm>
#include <cstring>
#include <random>
#include <sstream>
#include <utility>

using namespace std::chrono_literals;

namespace
{

// A session that has not been used for so long gives way to a new one: its client has died.
constexpr auto IDLE_SESSION = 30s;
// sendcmd takes this in place of a session's id, so the links of the panel work while no session
// is open or another client has one.
constexpr const char *NO_SESSION = "0000000000";
// run() looks for this at the very end of a reply to replace or drop it for a fault, so a command
// has to put it last.
constexpr const char *OK = "Status: OK\n";

// A printf format, filled with firmware, host name and short name in that order. The doubled
// percent sign comes out as one: Simulated%20scanner.
constexpr const char *INFO = "DeviceType: 10\n"
                             "DeviceClass: 1\n"
                             "SubDeviceType: 0\n"
                             "FirmwareVersion: %s\n"
                             "APIVersion: 1.5\n"
                             "hostname: %s\n"
                             "smbname: %s\n"
                             "devicename: Simulated%%20scanner\n"
                             "ip: 127.0.0.1\n"
                             "netmask: 255.0.0.0\n"
                             "gateway: 127.0.0.1\n"
                             "dhcp: No\n"
                             "duplex: master\n"
                             "Options: Duplex Splitting BookFold Imprint\n"
                             "Status: OK\n";

// Writes SCANNER_CONTROLS as the text from which controls_ is made. The one line that ends in
// "[enum]" gets the names of SCANNER_FAULTS as its values, so a new fault needs no second list.
std::string controls_table()
{
    std::string table;
    for (const scanner_control &each : SCANNER_CONTROLS) {
        table += std::string("d ") + each.line;
        if (table.ends_with("[enum]"))
            for (const scanner_fault &fault : SCANNER_FAULTS)
                table += std::string(" ") + fault.name;
        table += "\n";
    }
    return table;
}

http_reply text(const std::string &body)
{
    http_reply reply;
    reply.text = body;
    return reply;
}
http_reply status(std::string_view line) { return text("Status: " + std::string(line) + "\n"); }

http_reply http_error(int code)
{
    http_reply reply;
    reply.status = code;
    reply.type = "text/html";
    return reply;
}

// As one word of a reply.
std::string escape(std::string_view word)
{
    // A space becomes %20. The bytes are unsigned because isalnum() must not get a negative value,
    // and so that each gives just two hex digits.
    std::string out;
    for (unsigned char each : word)
        out += isalnum(each) || strchr("-_.", each) ? std::string(1, static_cast<char>(each))
                                                    : clv_strdup_printf("%%%02X", each);
    return out;
}

// What a client escaped for the request line. A percent sign may also stand for itself.
std::string unescape(std::string_view word)
{
    std::string out;
    // "a%20b" gives "a b", while the sign in "100%" or "5%x" lacks two hex digits after it and is
    // copied.
    for (size_t at = 0; at < word.size(); ++at)
        if (word[at] == '%' && at + 2 < word.size() && isxdigit(word[at + 1]) && isxdigit(word[at + 2])) {
            out += static_cast<char>(std::stoi(std::string(word.substr(at + 1, 2)), nullptr, 16));
            at += 2;
        } else {
            out += word[at];
        }
    return out;
}

// The spaces around both keep a word from matching inside a longer one: "scan image" has "image"
// but not "can".
bool has_word(const std::string &list, const std::string &word)
{
    return (" " + list + " ").find(" " + word + " ") != list.npos;
}

// What comes in place of a scanner's reply.
http_reply wrong_answer(const scanner_fault &fault, const http_request &request)
{
    // A silent fault comes here with http 200, and only its ending matters. A redirect repeats the
    // address with its query, so a client that follows it meets the fault again for as long as it
    // strikes.
    http_reply reply = http_error(fault.http);
    reply.end = fault.end;
    if (fault.http == 302)
        reply.location =
            "http://" + request.server + request.path + (request.query.empty() ? "" : "?" + request.query);
    if (fault.name == std::string_view("foreign"))
        reply.server = "Another Server/1.0";
    return reply;
}

// Takes "-back" off the end, and tells whether it was there.
bool take_back(std::string &word)
{
    bool back = word.ends_with("-back");
    if (back)
        word.resize(word.size() - 5);
    return back;
}

} // namespace

// Names as they stand once answer() has cut off "/cgi/" and "-back". Commands marked true find the
// session's id already taken off their argument by run(); sendcmd is marked false because it
// checks the session itself.
constexpr scanner::command scanner::COMMANDS[] = {
    {"drxopen", &scanner::open, false},
    {"drxclose", &scanner::close, true},
    {"drxinfo", &scanner::info, false},
    {"scan", &scanner::scan, true},
    {"image", &scanner::image, true},
    {"preview", &scanner::image, true},
    {"set", &scanner::set, true},
    {"get", &scanner::get, true},
    {"check", &scanner::check, true},
    {"events", &scanner::events, true},
    {"movedoc", &scanner::accept, true},
    {"sendcmd", &scanner::send_command, false},
    {"shutdown", &scanner::shut_down, true},
    {"reboot.cgi", &scanner::reboot, false},
    {"reset.cgi", &scanner::reset, false},
    {"chopt.cgi", &scanner::accept, false},
    {"srv-chopt", &scanner::accept, false},
    {"upload", &scanner::upload, false},
    {"cfg-upload", &scanner::upload, false},
    {"download", &scanner::download, false},
    {"ioshow", &scanner::show, false},
    {"setupmenu.cgi", &scanner::show, false},
    {"slogin.cgi", &scanner::show, false},
};

scanner::scanner(std::function<void()> switch_off)
    : switch_off_(std::move(switch_off)), controls_(controls_table())
{
}

http_reply scanner::answer(const http_request &request)
{
    std::unique_lock lock(mutex_);
    if (clock::now() < ready_at_) {
        http_reply booting;
        booting.end = http_reply::GONE;
        return booting;
    }
    // is_in_use() is asked before run() releases the lock for answer_time, so a drxopen that came
    // in during a session is refused even if that session closes during the wait.
    call now{request.path, request.query, false, request, lock, is_in_use()};
    if (now.name == "/")
        return show(now);
    if (now.name.starts_with("/cgi/"))
        now.name.erase(0, 5);
    // "/cgi/image-back" becomes "image" with back set, so one row of the table serves both sides.
    now.back = take_back(now.name);
    for (const command &each : COMMANDS)
        if (now.name == each.name)
            return run(each, now);
    return http_error(404);
}

http_manners scanner::manners()
{
    std::lock_guard lock(mutex_);
    return {.sends_lines = controls_["head"] == "lines", .flash_time = controls_.number("flash_time")};
}

http_reply scanner::run(const command &found, call &now)
{
    // The simulation's own controls work whatever is wrong with the scanner.
    bool controlling = now.argument.find("+DrxSim+") != now.argument.npos;
    // The wait releases the mutex, so other requests get through and the session may change. That
    // is why the fault and the session are looked at only afterwards.
    if (!controlling)
        changed_.wait_for(now.lock, std::chrono::milliseconds(controls_.number("answer_time")),
                          [this] { return ending_; });
    // A control request does not go through strike(), so it uses up none of the occasions that
    // fault_after and fault_count count.
    const scanner_fault &fault = controlling ? SCANNER_FAULTS[0] : strike(now.name);
    if (fault.http != 200 || fault.end == http_reply::SILENT)
        return wrong_answer(fault, now.request);
    if (fault.name == std::string_view("lost"))
        session_.clear();

    // "0123456789+dpi:300" gives the session "0123456789" and leaves "dpi:300". Without a plus
    // sign all of it is the session and the argument ends up empty. An empty session_ is refused
    // first, or a request without an id would match it.
    if (found.needs_session) {
        size_t end = std::min(now.argument.find('+'), now.argument.size());
        std::string session = now.argument.substr(0, end);
        now.argument.erase(0, end + 1);
        if (session_.empty() || session != session_)
            return status("ERROR 2 Unknown%20session");
        // Polling for events does not reserve a session, but it does renew last_use_, so polls
        // keep a reserved one from going idle.
        reserved_ = reserved_ || found.run != &scanner::events;
        last_use_ = clock::now();
    }
    std::string_view line = fault.status ? fault.status : "";
    // An error takes the place of the command: a paper jam leaves sheet and page numbers as they
    // were. With a warning the command runs, and only its last line is replaced below.
    if (line.starts_with("ERROR") || line.starts_with("CRITICAL"))
        return status(line);

    http_reply reply = (this->*found.run)(now);
    if (fault.status && reply.text.ends_with(OK)) { // a warning, or no status line at all
        reply.text.resize(reply.text.size() - strlen(OK));
        reply.text += line.empty() ? "" : status(line).text;
    }
    reply.end = fault.end;
    if (reply.file)
        reply.kilobytes_a_second = controls_.number("rate");
    return reply;
}

// The fault that is due when this command comes in, if only "none".
const scanner_fault &scanner::strike(const std::string &name)
{
    const scanner_fault &fault = *std::ranges::find(SCANNER_FAULTS, controls_["fault"], &scanner_fault::name);
    std::string at = controls_["fault_at"] == "default" ? fault.at : controls_["fault_at"];
    if (!at.empty() && !has_word(at, name))
        return SCANNER_FAULTS[0];
    // With fault_after 2 and fault_count 1, the first two commands give -1 and 0, the third gives
    // 1 and is struck, and the fourth gives 2, which is past the count. Commands that the fault
    // does not aim at have returned above and are not counted.
    int strikes = ++strikes_ - controls_.number("fault_after"), count = controls_.number("fault_count");
    return strikes > 0 && (count == 0 || strikes <= count) ? fault : SCANNER_FAULTS[0];
}

// An idle session is not cleared here: its client can go on using it until open() writes a new id
// over it.
bool scanner::is_in_use() const
{
    // One that only listens for events does not keep others from scanning, unless the scanner is strict.
    const bool is_kept =
        controls_["sessions"] == "strict" || (reserved_ && clock::now() - last_use_ < IDLE_SESSION);
    return !session_.empty() && is_kept;
}

http_reply scanner::open(call &now)
{
    // Both are needed: finds_in_use is the state on arrival, is_in_use() the state after
    // answer_time, when another client may have opened a session.
    if (now.finds_in_use || is_in_use())
        return status("ERROR 1 The%20scanner%20is%20in%20use");
    std::random_device random;
    // From 1 to 0xfffffffe, padded to ten digits; the largest, 4294967294, fills them all.
    session_ = clv_strdup_printf("%010u", 1 + random() % 0xfffffffeu);
    reserved_ = false;
    // A half that the last client left behind is dropped, so the first scan of this session takes
    // a new sheet.
    halves_left_ = 0;
    return text("ID: " + session_ + "\n" + OK);
}

http_reply scanner::close(call &)
{
    session_.clear();
    return text(OK);
}

http_reply scanner::info(call &now)
{
    if (now.argument == "document")
        return text("document: " + controls_["document"] + "\n" + OK);
    // The short name ends before the first hyphen: scan01-001122AABBCC gives scan01. A name
    // without a hyphen is used whole.
    std::string host = controls_["hostname"];
    return text(clv_strdup_printf(INFO, controls_["firmware"].c_str(), escape(host).c_str(),
                                  escape(host.substr(0, host.find('-'))).c_str()));
}

// Either hands out the second half of a split scan at once, or waits like a real scanner: for the
// start button if asked, then for the camera. Both waits release the mutex. Mode and splitting are
// copied before them, while resolution, speed and duplex are read later and follow changes made
// meanwhile.
http_reply scanner::scan(call &now)
{
    const parameter_set &settings = sides_[0];
    std::string mode = settings["scanmode"], splitting = settings["splitting"];
    bool halves = splitting == "auto";
    if (halves && halves_left_ > 0) { // the other half of the last scan
        halves_left_ = 0;
        sheet_.second_half = true;
    } else {
        double pace = controls_.number("delay") / 100.0;
        // The number tells this scan from a newer one that began while it waited. An old stop is
        // forgotten here, but an old press of start still counts if no poll has cleared it.
        int number = ++scans_;
        stop_ = false;
        auto over = [&] { return stop_ || ending_ || number != scans_; };
        if (mode == "wait") {
            on_glass_ = false;
            auto patience =
                pace > 0 ? std::chrono::milliseconds(settings.number("starttimeout") * 1000) : 100ms;
            // Also true when over() ended the wait. The scan then reaches the second wait, where
            // over() still holds, and leaves with ERROR 7.
            if (!changed_.wait_for(now.lock, patience, [&] { return start_ || over(); }))
                return status("ERROR 8 Waiting%20for%20the%20start%20button");
            start_ = false;
            // The press was meant for this scan; left in place, the next poll would report it as a
            // request for another.
            event_.clear();
        }
        // At speed 1, 300 dpi take 0.3 + 0.7 = 1 second and 600 dpi take 1.7; speed 2 halves
        // either.
        double seconds = (0.3 + 0.7 * settings.number("dpi") / 300) / settings.number("speed");
        moving_ = true;
        enough_ = false;
        // True if the wait ended before its time. A stop from sendcmd while the camera moves sets
        // enough_, and that picture counts; any other reason leaves none on the glass.
        bool cut = changed_.wait_for(now.lock, std::chrono::duration<double>(seconds * pace),
                                     [&] { return enough_ || over(); });
        moving_ = false;
        // send_command() may be waiting for moving_ to become false before it answers a stop.
        changed_.notify_all();
        on_glass_ = !cut || enough_;
        if (!on_glass_)
            return status("ERROR 7 Stop%20pressed");
        if (controls_["document"] == "no")
            return status("ERROR 15 No%20document");

        // A tray comes to its end once, and then somebody has filled it.
        bool from_tray = mode == "continuous" || mode == "multiframe";
        // With 5 sheets, five scans succeed, the sixth finds the tray empty, answers 0 images and
        // sets the count back, and the seventh starts a new tray. A scan in another mode sets it
        // back, too.
        on_glass_ = !from_tray || sheets_taken_ < controls_.number("sheets");
        sheets_taken_ = from_tray && on_glass_ ? sheets_taken_ + 1 : 0;
        if (!on_glass_)
            return text(std::string("Images: 0\n") + OK);
        sheet_ = {next_page_, false};
        next_page_ += pages_of_a_side(settings) * (settings["duplex"] == "on" ? 2 : 1);
        // 1 for a split scan, so the reply tells 2 images now, and 1 when the next scan fetches
        // the other half.
        halves_left_ = halves;
    }
    return text(clv_strdup_printf("Scanmode: %s\nSplitting: %s\nImages: %d\npages: %s\nside: front\n%s",
                                  mode == "wait" ? "Wait" : "Direct",
                                  splitting == "off" ? "No" : splitting.c_str(), 1 + halves_left_,
                                  scanned_pages(settings, sheet_), OK));
}

// The picture or its preview.
http_reply scanner::image(call &now)
{
    if (!on_glass_)
        return status("ERROR 33 No%20image%20available");
    // Copies, because a set or a scan may change the originals while the lock is released for
    // drawing.
    parameter_set settings = sides_[now.back];
    scanned_sheet sheet = sheet_;
    bool preview = now.name == "preview";
    now.lock.unlock(); // drawing takes its time
    picture_format format = scan_format(settings, preview);
    http_reply reply;
    reply.type = content_type(format);
    reply.file = write_picture(scan_picture(settings, sheet, now.back, preview), format);
    // run() goes on to read controls_ and needs the lock for that.
    now.lock.lock();
    return reply;
}

http_reply scanner::set(call &now)
{
    // Splitting comes before unescaping, so a separator that the client escaped stays part of its
    // value.
    value_pairs pairs = split_value_string(now.argument);
    for (value_pair &each : pairs)
        each = {unescape(each.name), unescape(each.value)};
    // A plain set reaches both sides and set-back only the back, so a client that wants them to
    // differ has to set the back last.
    value_pairs refused = sides_[1].set(pairs);
    if (!now.back)
        refused = sides_[0].set(pairs);
    // What the parameters refuse is offered to the controls; refused then holds the pairs that
    // neither took.
    refused = set_controls(refused);
    const auto known = [this](const value_pair &each) {
        return sides_[0].find(each.name) || controls_.find(each.name);
    };
    if (files_.contains("DlgPar")) // a dialog that somebody tries out has settings of its own
        std::erase_if(refused, [&](const value_pair &each) { return !known(each); });
    if (refused.empty())
        return text(OK);
    return status((known(refused[0]) ? "ERROR 11 Value%20not%20allowed " : "ERROR 10 Unknown%20setting ") +
                  escape(refused[0].name + ":" + refused[0].value));
}

http_reply scanner::get(call &now)
{
    const parameter_set &settings = sides_[now.back];
    std::string lines, name;
    // An unknown name throws away the lines gathered so far. An empty argument gives just the
    // status line.
    for (std::istringstream names(now.argument); std::getline(names, name, '+');) {
        const parameter *one = settings.find(name) ? settings.find(name) : controls_.find(name);
        if (name == "settings")
            lines += settings.describe(SCAN_LIST);
        else if (name == "image_settings")
            lines += settings.describe(IMAGE_LIST);
        else if (name == "debug")
            lines += controls_.describe(SERVICE_LIST);
        else if (one)
            lines += one->line();
        else
            return status("ERROR 10 Unknown%20setting " + escape(name));
    }
    return text(lines + OK);
}

http_reply scanner::check(call &now)
{
    // The side may stand in the command or in the argument: check-back with image, or check with
    // image-back.
    bool back = take_back(now.argument) || now.back;
    if (now.argument == "document")
        return text("document: " + controls_["document"] + "\n" + OK);
    if (now.argument == "scan")
        return text(OK);
    if (!on_glass_)
        return status("ERROR 33 No%20image%20available");
    bool preview = now.argument == "preview";
    const char *name = preview ? "preview" : "image";
    // Draws the whole picture just to measure it, with the lock held, so the sizes agree with what
    // image draws under the same settings.
    picture ready = scan_picture(sides_[back], sheet_, back, preview);
    return text(clv_strdup_printf("%s_w: %d\n%s_h: %d\ndpi: %d\nppi: %d\npages: %s\nside: %s\n%s", name,
                                  ready.width, name, ready.height, ready.dpi, ready.dpi,
                                  scanned_pages(sides_[back], sheet_), back ? "back" : "front", OK));
}

http_reply scanner::events(call &)
{
    // A poll takes the event away, so it is told once. It clears start_ as well, or a press
    // already reported would also start a later scan that waits for the button.
    std::string event = std::exchange(event_, "");
    start_ = false;
    return text((event.empty() ? "" : "scanner: " + event + "\n") + OK);
}

http_reply scanner::send_command(call &now)
{
    // The text after the session keeps its leading plus sign, which is why the commands below
    // begin with one.
    size_t end = std::min(now.argument.find('+'), now.argument.size());
    std::string session = now.argument.substr(0, end),
                what = unescape(std::string_view(now.argument).substr(end));
    if (session != NO_SESSION && (session_.empty() || session != session_))
        return status("ERROR 2 Unknown%20session");
    if (what == "+core+scanctl:stop" && moving_) { // the picture ends here
        enough_ = true;
        changed_.notify_all();
        // Releases the mutex so that scan() can wake and finish; the answer goes out once the
        // camera has stopped.
        changed_.wait(now.lock, [&] { return !moving_; });
    } else if (what == "+core+scanctl:stop") {
        stop_ = true;
        halves_left_ = 0;
        changed_.notify_all();
    }
    // 8 is the length of the prefix. The mutex is already held, hence press_locked() and not
    // press().
    if (what.starts_with("+DrxSim+") && !press_locked(what.substr(8)))
        return status("ERROR 10 Unknown%20command");
    return text(OK);
}

http_reply scanner::shut_down(call &now)
{
    if (now.argument == "reboot")
        return reboot(now);
    session_.clear();
    // Runs with mutex_ held, so the function must not call answer(), press() or end() on this
    // thread.
    switch_off_();
    return text(OK);
}

http_reply scanner::reboot(call &now)
{
    session_.clear();
    next_page_ = 1;
    sheet_ = {};
    // A delay of 100 gives 3000 milliseconds. Controls and uploaded files outlive the reboot.
    ready_at_ = clock::now() + std::chrono::milliseconds(controls_.number("delay") * 30);
    return reset(now);
}

http_reply scanner::reset(call &)
{
    sides_[0] = sides_[1] = parameter_set(SCANNER_PARAMETERS);
    return text(OK);
}

http_reply scanner::accept(call &) { return text(OK); }

// One file of a form. Its lines are marked by the first, whatever the header says about them.
http_reply scanner::upload(call &now)
{
    const std::string &body = now.request.body;
    std::string mark = body.substr(0, body.find("\r\n"));
    // The last boundary ends the file. An empty file has end equal to start + 4; a smaller end
    // means that the boundary overlaps the blank line after the header, and is refused.
    size_t name = body.find("filename=\""), start = body.find("\r\n\r\n"), end = body.rfind("\r\n" + mark);
    if (mark.empty() || name == body.npos || start == body.npos || end == body.npos || end < start + 4)
        return status("ERROR 30 No%20file%20in%20the%20upload");
    std::string path = body.substr(name + 10, body.find('"', name + 10) - name - 10);
    // Only the part after the last slash or backslash counts, and an older file of that name is
    // replaced.
    files_[path.substr(path.find_last_of("/\\") + 1)] = body.substr(start + 4, end - start - 4);
    return text(OK);
}

http_reply scanner::download(call &now)
{
    std::string name = unescape(now.argument.substr(0, now.argument.find("+-nowm")));
    auto found = files_.find(name);
    // An uploaded file goes before the built-in one of the same name.
    if (found == files_.end() && name == "DlgPar")
        return text(dialog_settings(controls_));
    if (found == files_.end() && name == "DlgScr")
        return text(DIALOG_SCRIPT);
    if (found == files_.end())
        return http_error(404);
    http_reply reply = text(found->second);
    reply.type = "application/octet-stream";
    return reply;
}

// What a browser shows: the scanner's state and its panel, each answer in a frame below.
http_reply scanner::show(call &)
{
    std::string name = controls_["hostname"];
    std::string page = "<!DOCTYPE html><meta charset=utf-8><title>" + name +
                       "</title><base target=answer><h1>" + name + "</h1><p>" +
                       (session_.empty() ? "Ready" : "In use") + ", next page " + std::to_string(next_page_) +
                       "<ul><li>";
    // Each link is a sendcmd whose answer opens in the frame, so the state shown above stays as it
    // was until the page is loaded again.
    auto link = [&page](const std::string &what, const std::string &label) {
        page += clv_strdup_printf(" <a href='/cgi/sendcmd?%s+DrxSim+%s'>%s</a>", NO_SESSION, what.c_str(),
                                  label.c_str());
    };
    for (const char *button : {"start", "stop", "pedal", "forget"})
        link(button, button);
    for (const parameter &control : controls_.all()) {
        page += "<li>" + control.name + ": <b>" + control.value + "</b>";
        for (const std::string &value : control.values)
            link(control.name + ":" + value, value);
    }
    http_reply reply = text(page + "</ul><iframe name=answer></iframe>\n");
    reply.type = "text/html; charset=utf-8";
    return reply;
}

value_pairs scanner::set_controls(const value_pairs &pairs)
{
    value_pairs refused = controls_.set(pairs);
    // Once a control has been accepted the occasions count from zero, so fault_after and
    // fault_count refer to the latest change.
    if (refused.size() < pairs.size())
        strikes_ = 0;
    return refused;
}

// For callers that do not hold the mutex. It is not recursive, so commands use press_locked().
bool scanner::press(std::string_view what)
{
    std::lock_guard lock(mutex_);
    return press_locked(what);
}

bool scanner::press_locked(std::string_view what)
{
    if (clv_str_same(what, "start")) {
        start_ = true; // for a scan that waits for it, or
        event_ = "ExternalScanRequest";
    } else if (clv_str_same(what, "pedal")) {
        event_ = "FootPedalSwitch1";
    } else if (clv_str_same(what, "stop")) {
        stop_ = true;
    } else if (clv_str_same(what, "forget") || clv_str_same(what, "ResetSessionID")) {
        session_.clear();
    } else {
        // Anything else is read as controls. One refused pair makes the result false, although the
        // others have been set.
        value_pairs pairs = split_value_string(what);
        return !pairs.empty() && set_controls(pairs).empty();
    }
    changed_.notify_all();
    return true;
}

void scanner::end()
{
    std::lock_guard lock(mutex_);
    // Stays set: from now on the waits for answer_time, the start button and the camera end at
    // once, so their threads can return.
    ending_ = true;
    changed_.notify_all();
}
