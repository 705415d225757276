/*
 * Runs the scan tool: a preview of the document in one or two views, on which the user draws
 * regions that are then scanned into files or added to the request of another scan. The settings
 * come from the main slot, and callbacks of the engine bring pictures into the views and messages
 * into the status line. scan notes the settings it asked with; once a picture has come and the
 * scan is over, they become those of the preview. find_scan measures later settings against these,
 * to tell whether and how the regions still fit.
 */
#include "scan-tool/clv_scan_tool_members.h"

#include "config/kvn_env.h"
#include "dialog/clv_status.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "hotkeys/clv_hotkey_box.h"
#include "hotkeys/clv_hotkey_dialog.h"
#include "hotkeys/signal_hotkey_run.h"
#include "parameters/drx_par_entry.h"
#include "parameters/drx_par_str.h"
#include "platform/gui_call.h"
#include "platform/stop.h"
#include "scan-tool/clv_scan_tool_view.h"
#include "scan-tool/clv_tool_ctrl.h"
#include "scan/scan_message.h"
#include "script/clv_script.h"
#include "script/clv_status_signal.h"
#include "script/script_module.h"
#include "script/signal_command.h"
#include "script/signal_widgets.h"
#include "settings/clv_settings.h"
#include "users/modes.h"
#include "view/clv_view.h"
#include "view/scan_view.h"
#include "view/tool_signals.h"

namespace
{

constexpr std::chrono::milliseconds PAUSE(1); // between two looks at a view that loads

clv_scan_tool &tool_of(GtkWidget *tool) { return members<clv_scan_tool>(tool); }

} // namespace

clv_scan_tool::clv_scan_tool(GtkWidget *its_self) : self(its_self), engine(drx_scan_new(nullptr, nullptr))
{
    // First, because the callbacks and listeners below and hold use the views and the controls
    // that it makes.
    build();
    follow_engine();
    kvn_script_signal_listen(self, commands(), {.refuse = [this](const char *why) { tell_info(why); }});
    // The last function is asked anew each time, as the active view changes.
    tool_signals_listen(self, {clv_view_get_draw_widget(front), clv_view_get_draw_widget(back)},
                        [this] { return clv_view_get_draw_widget(active); });
    hold(script_module_get_drx_par(SLOT_MAIN));
    select_tool(SELECT_CHANGE);
    on_signal(self, "destroy", [this] { destroy(); });
}

GType clv_scan_tool_get_type()
{
    static const GType type = widget_class<clv_scan_tool>("ClvScanTool", GTK_TYPE_VBOX);
    return type;
}

GtkWidget *clv_scan_tool_new(GtkWindow *top)
{
    GtkWidget *const tool = widget_new(clv_scan_tool_get_type());
    tool_of(tool).set_top(top);
    return tool;
}

void clv_scan_tool::build()
{
    const std::string menu_file = gen_path({KVN_ENV.path_scripte, "tool-menu.kvn-scr"});
    // The menu puts its shortcuts into `keys`; they work once set_top has added that group to the
    // window.
    GtkWidget *const menu = clv_script_from_file(menu_file.c_str(), nullptr, "tool-menu", keys),
                     *const views = gtk_hbox_new(TRUE, 2);
    ctrl = clv_tool_ctrl_new(~0u);
    settings = clv_settings_new(0);
    front = active = clv_scan_tool_view_new("ClvViewScanTool01");
    back = clv_scan_tool_view_new("ClvViewScanTool02");
    page_size = gtk_label_new(nullptr);
    gtk_misc_set_alignment(GTK_MISC(page_size), 0, 0.5);
    gtk_misc_set_padding(GTK_MISC(page_size), 4, 0);
    hotkey_row = gtk_hbox_new(TRUE, 2);
    status = clv_status_new();
    clv_status_set_app(status, STATUS_APP_SCAN_TOOL);
    clv_status_follow_signal(status);

    for (GtkWidget *const each : {menu, ctrl, settings, views, page_size, hotkey_row, status}) {
        // The views alone expand, so they get the height that the other rows leave.
        gtk_box_pack_start(GTK_BOX(self), each, each == views, TRUE, 0);
        if (each != settings) // it shows itself with a scanner
            gtk_widget_show(each);
    }
    int position = 0; // by which a view tells that the user turns to it
    for (GtkWidget *const view : {front, back}) {
        gtk_box_pack_start(GTK_BOX(views), view, TRUE, TRUE, 0);
        // The front gets 1 and the back 2. The focus callback ignores the number, as it has
        // captured its view.
        clv_view_set_image_pos(view, ++position);
        clv_view_set_focus_cb(view, [this, view](int) { set_active(view); });
        on_event(clv_view_get_draw_widget(view), "button-release-event", [this, view](GdkEvent *) {
            select_tool(clv_draw_get_active_tool(clv_view_get_draw_widget(view))); // a split is drawn once
            return false;
        });
        // A change that names a single tool leaves the page size alone; one without a tool
        // refreshes it.
        tool_root_listen(clv_view_get_tool_root(view), self, [this](tool_event event, const tool *which) {
            if (event == TOOL_CHANGED && !which)
                show_page_size();
        });
        clv_view_set_status_func(view,
                                 [this](const char *text, uint32_t flags) { return tell(text, flags); });
    }
    on_signal(front, "map", [this] { // else the keyboard begins at a button, and Return switches duplex
        if (top && !gtk_window_get_focus(top))
            gtk_widget_grab_focus(clv_view_get_draw_widget(front));
    });
    clv_settings_set_slot(settings, SLOT_MAIN);
    tell(lang_get_string("scantool", "Scan a preview, click \"Rectangle\" and draw a frame around each part"),
         CLV_STATUS_READY);
}

void clv_scan_tool::set_top(GtkWindow *window)
{
    top = window;
    gtk_window_add_accel_group(top, keys);
    hotkeys = std::make_unique<hotkey_table>(GTK_WIDGET(top));
    set_title();
}

void clv_scan_tool::set_title()
{
    const char *const title = lang_get_string("scantool", "Scan Tool");
    // There is no window any more after destroy, though the host may still be set. With a host
    // "scanner1" the title is "Scan Tool - scanner1".
    if (top)
        gtk_window_set_title(top, host.empty() ? title : (std::string(title) + " - " + host).c_str());
}

void clv_scan_tool::destroy()
{
    // The engine goes first, since its callbacks use the views and the members that are let go
    // below.
    engine = nullptr; // waits for its end
    // Has to come before the binding lets go of the settings, through which it writes. Otherwise
    // splitting would stay held for whoever uses them next.
    hold_splitting(false);
    binding.hold(nullptr);
    hotkeys = nullptr;
    top = nullptr;
}

clv_scan_tool::~clv_scan_tool() { g_object_unref(keys); }

// ---- the settings ----

void clv_scan_tool::hold(const std::shared_ptr<drx_par> &par)
{
    // Releases splitting in the old settings before the binding changes and holds it in the new
    // ones. Called again with the same settings, this leaves the hold as it is, while the widgets
    // below are still given them.
    if (par != binding.par()) {
        hold_splitting(false);
        binding.hold(par);
        hold_splitting(true);
    }
    clv_tool_ctrl_set_drx_par(ctrl, par);
    for (GtkWidget *const view : {front, back})
        clv_view_set_drx_par(view, par);
    // Before show_sides, which goes by it. Without settings it is false.
    is_duplex = scans_both();
    show_sides();
}

void clv_scan_tool::hold_splitting(bool on)
{
    binding.write([on](drx_par &par) {
        drx_par_entry *const splitting = drx_par_get_entry(par, "splitting", DRX_PAR_ALL);
        if (!splitting)
            return;
        // Splitting is fixed at "off" and its control is disabled as long as this tool has the
        // settings. Each hold needs its release, with the same settings still bound.
        on ? drx_par_entry_hold(*splitting, "off", DRX_PAR_HELD) : drx_par_entry_release(*splitting);
        drx_par_entry_set_sensitive(*splitting, !on);
    });
}

void clv_scan_tool::settings_changed()
{
    const bool now = scans_both();
    // After the widget has gone, is_duplex is not even updated. Other changes than that of duplex
    // stop here, because show_sides would turn the user back to the front view.
    if (!is_gone(self) && std::exchange(is_duplex, now) != now)
        show_sides();
}

bool clv_scan_tool::scans_both() const
{
    const std::shared_ptr<drx_par> &par = binding.par();
    const drx_par_entry *const duplex = par ? drx_par_get_entry(*par, "duplex") : nullptr;
    // A scanner without such an entry counts as one that scans a single side.
    return duplex && duplex->value == "on";
}

void clv_scan_tool::show_sides()
{
    kvn_script_signal_set_sensitive(nullptr, "signal-tool-set-duplex-view", is_duplex);
    // duplex_view itself is not changed here, so the user's choice is still known when duplex is
    // switched off and on again.
    kvn_script_signal_update(nullptr, "signal-tool-set-duplex-view", UPDATE_OFF, duplex_view ? "1" : "0");
    gtk_widget_show(front);
    gtk_widget_set_visible(back, shows_both());
    // The back may just have been hidden and must not stay the active view.
    set_active(front);
}

void clv_scan_tool::set_duplex_view(bool on)
{
    const std::shared_ptr<drx_par> &par = binding.par();
    // Asks whether the scanner has a duplex entry, not whether that is on: the choice may be made
    // before duplex is switched on.
    duplex_view = on && par && drx_par_get_entry(*par, "duplex");
    show_sides();
}

// ---- the views ----

void clv_scan_tool::set_active(GtkWidget *view)
{
    // Set before the calls below, which read it for the names, the page size and the tools.
    active = view;
    // A front view that is alone gets no mark, as there is nothing to tell it from.
    clv_view_set_active(front, view == front && shows_both());
    clv_view_set_active(back, view == back);
    show_names();
    show_page_size();
    tool_signals_show(clv_view_get_draw_widget(active));
    clv_view_edit_active(active, true);
}

void clv_scan_tool::show_names()
{
    const bool both = shows_both();
    clv_view_set_selected(
        front,
        both        ? lang_get_string("scantool", "Front side")
        : is_duplex ? lang_get_string("scantool", "Front side. The back gets the same regions, mirrored")
                    : nullptr,
        both && active == front);
    clv_view_set_selected(back, lang_get_string("scantool", "Back side"), active == back);
}

void clv_scan_tool::show_page_size()
{
    // A view can report a change while the window is being taken down, and the label may be gone
    // by then.
    if (is_gone(self))
        return;
    const tool_root &root = clv_view_get_tool_root(active);
    const std::string text = root.has_picture ? tool_root_display_image_size(root) : "";
    gtk_label_set_text(GTK_LABEL(page_size), text.c_str());
}

void clv_scan_tool::switch_tool(unsigned tool, bool on)
{
    for (GtkWidget *const view : {front, back}) {
        GtkWidget *const draw = clv_view_get_draw_widget(view);
        // Has to be read before the next call, which makes `tool` the active one.
        const unsigned before = clv_draw_get_active_tool(draw);
        clv_draw_set_active_tool(draw, tool, on);
        clv_draw_set_active_tool(draw, before); // what a press does stays the same
    }
}

// The regions lie on the document as it was scanned for this window, perhaps with another resolution.
std::optional<sheet_scan> clv_scan_tool::find_scan(const std::string &next) const
{
    // A missing setting reads as an empty text, so one that both lack does not count as a
    // difference.
    const auto get = [](const std::string &from, const char *name) {
        return drx_par_str_get_par(from.c_str(), name).value_or("");
    };
    const auto number = [&](const std::string &from, const char *name) {
        return drx_par_to_int(get(from, name)).value_or(0);
    };
    const auto differs = [&](const char *name) { return get(next, name) != get(shown, name); };
    // These say which part of the glass a picture shows.
    constexpr std::array PART{"docsize", "docmode", "mirror"};
    constexpr std::array OWN_SIZE{"user_unit", "user_x", "user_y", "user_w", "user_h"};
    // The sizes of the user's own format matter just when that format is chosen; changed under
    // another docsize, they leave the regions valid.
    if (std::ranges::any_of(PART, differs) ||
        (get(next, "docsize") == "user" && std::ranges::any_of(OWN_SIZE, differs)))
        return {};
    // A preview of 100 dpi and a scan of 300 give a scale of 3. If either resolution is missing or
    // no number, the scale is 1.
    const int dpi = number(next, "dpi"), shown_dpi = number(shown, "dpi"),
              turn = number(next, "rotation") - number(shown, "rotation");
    if (turn % 90 != 0)
        return {};
    // From 270 degrees to 0 the turn is -270, which is -3 quarters. The remainder by 4 stays -3 in
    // C++, so 4 is added and the result is 1. A preview at 90 or 270 degrees lies on its side, one
    // at 180 does not.
    return sheet_scan{.scale = dpi > 0 && shown_dpi > 0 ? double(dpi) / shown_dpi : 1,
                      .quarter_turns = (turn / 90 % 4 + 4) % 4,
                      .is_on_side = number(shown, "rotation") % 180 != 0};
}

// A text for each region. With one view, the back has those of the front, as they lie when the sheet is
// turned.
tool_parlist clv_scan_tool::regions(int side, const sheet_scan &scan) const
{
    // Without duplex nothing is scanned there, whatever was drawn in the back view earlier.
    if (side == DRX_BACK && !is_duplex)
        return {};
    GtkWidget *const view = side == DRX_BACK && duplex_view ? back : front;
    const std::string name = clv_view_edit_get(view);
    std::string text = " ";
    // The name stands in a string within a string, so it is escaped once for the inner one and
    // then again with the whole text.
    if (!name.empty())
        text = "info_file \"" + lex_esc_str("string user_name \"" + lex_esc_str(name) + '"') + '"';
    return tool_gen_parlist(clv_view_get_tool_root(view), {.flags = TOOL_PARLIST_FLAG_IMAGE,
                                                           .mirror = side == DRX_BACK && !duplex_view,
                                                           .side = side,
                                                           .scan = scan,
                                                           .text = text});
}

std::string clv_scan_tool_get_refusal(GtkWidget *tool)
{
    const clv_scan_tool &self = tool_of(tool);
    // Asked before the settings are compared: without a preview there is nothing to measure them
    // against.
    if (!clv_scan_tool_if_image_present(tool))
        return lang_get_string("scan_status", "ScanTool: no image present");
    if (!self.find_scan(clv_settings_get_par_str(self.settings)))
        return lang_get_string("scantool",
                               "Settings such as the document size have changed since the preview in the "
                               "scan tool. Scan it again, or close the scan tool.");
    return "";
}

void clv_scan_tool_add_regions(GtkWidget *tool, scan_request &request)
{
    const clv_scan_tool &self = tool_of(tool);
    // The regions have to fit the settings that the scan will have, so the changes for its scans
    // are put on top, one after the other.
    std::string next = request.settings;
    for (const std::string &more : request.for_scans)
        next = drx_par_str_change_settings(next.c_str(), more.c_str());
    // Settings that do not fit the preview lead to a plain sheet_scan here, without a message.
    // clv_scan_tool_get_refusal gives the user the reason, and is to be asked beforehand.
    const sheet_scan scan = self.find_scan(next).value_or(sheet_scan());
    const tool_parlist front = self.regions(DRX_FRONT, scan), back = self.regions(DRX_BACK, scan);
    if (self.is_duplex && !self.duplex_view) { // each part of the front, then what is behind it
        request.front = front;
        request.back = back;
        return;
    }
    // With two views each side has regions of its own, and those of the back follow all of the
    // front. Without duplex the second list is empty.
    request.regions = front;
    request.regions.insert(request.regions.end(), back.begin(), back.end());
}

// ---- scans ----

void clv_scan_tool::follow_engine()
{
    scan_message_follow(*engine, [this](const scan_message &message) {
        if (message.scan == scan_message::ENDS)
            signal_hotkey_set_stop();
        clv_status_put(status, message.text.c_str(), message.flags, message.stop);
    });
    scan_pictures_follow(*engine, [this](const drx_scan_engine &now) -> GtkWidget * {
        if (scans_regions) // the document stays on show, with its regions
            return nullptr;
        // The end of the scan looks at this: one that brought no picture leaves the earlier
        // preview with the settings it was made with.
        has_picture = true;
        return now.side == DRX_BACK ? back : front;
    });
    // Makes a callback for either end of a scan, so that the stop command can be used just in
    // between. `on` is copied, as it is gone when the callback runs.
    const auto can_stop = [](bool on) {
        return [on](drx_scan_engine &) {
            kvn_script_signal_set_sensitive(nullptr, "signal-tool-scan-stop", on);
            return 0;
        };
    };
    drx_scan_set_callback(*engine, DRX_SCAN_BEFORE_SCAN, can_stop(true));
    drx_scan_set_callback(*engine, DRX_SCAN_AFTER_SCAN, can_stop(false));
    // The document is on show when the scan ends: the next command may be for its regions.
    drx_scan_set_callback(*engine, DRX_SCAN_SEQ_END_FUNC, [this](drx_scan_engine &now) {
        const std::stop_token stop = drx_scan_stop_token(now);
        // A stop ends the wait, too. Otherwise a view that does not finish would hold up the
        // engine, and with it destroy.
        while ((clv_view_busy(front) || clv_view_busy(back)) && !stop_wait(stop, PAUSE))
            ;
        return 0;
    });
    drx_scan_set_callback(*engine, DRX_STOP_FUNC, [this](drx_scan_engine &now) {
        const std::string place =
            lang_get_string("scantool", "The images are in the folder") + (' ' + now.config.tmp_dir);
        // Files of the preview are not worth a message; those of regions are, if there are any.
        const bool has_files = scans_regions && now.image_count > 0;
        gui_call([&] {
            if (has_picture) {
                // On the GUI thread, where find_scan and why_outdated are used, and ahead of
                // drx_scan_over, so that whatever this sets off finds the new values.
                shown = asked;
                shown_sheet = drx_scan_newest(drx_get_host(*now.drx).address);
            }
            drx_scan_over(now);
            // The window may have been closed while the scan was coming to its end.
            if (has_files && !is_gone(self))
                tell(place.c_str(), CLV_STATUS_DISPLAY | CLV_STATUS_INFO);
        });
        return 0;
    });
    kvn_script_signal_set_sensitive(nullptr, "signal-tool-scan-stop", false);
}

// The whole document for the views; or its regions, which nobody but the user takes, into files.
int clv_scan_tool::scan(bool of_regions)
{
    const std::shared_ptr<drx_par> &par = binding.par();
    scan_request request = {.host = host,
                            .proxy = proxy,
                            .settings = clv_settings_get_par_str(settings),
                            .directory = of_regions ? KVN_ENV.path_drx_tmp : files.path(),
                            .prefix = of_regions ? "scan-tool-region-" : "scan-tool-",
                            .first_number = of_regions ? -1 : 0,
                            .application = "Korvane",
                            .user = modes_get_user(),
                            .activity = ACTIVE_SCAN_TOOL};
    if (of_regions)
        clv_scan_tool_add_regions(self, request);
    // Overrides a frame that the settings may contain: the preview has to show the whole document,
    // and for regions the frames come from the lists in the request.
    std::string whole = "image_x:0+image_y:0+image_w:0+image_h:0";
    if (!is_duplex)
        whole += "+duplex:off";
    request.settings = drx_par_str_change_settings(request.settings.c_str(), whole.c_str());
    // Takes away the scan bit alone; the other bits of the mode stay as they are.
    if (of_regions || (par && (par->active_mode & DRX_PAR_DEBUG) == DRX_PAR_IMAGE))
        request.mode &= ~unsigned{DRX_SCAN}; // of the document that was scanned last
    // Both have to be set before scan_start, as the callbacks read them while the scan runs.
    scans_regions = of_regions;
    has_picture = false;
    if (!of_regions && !is_duplex)
        clv_view_put_none(back); // that of an earlier document
    const int result = scan_start(*engine, request);
    if (result == DRX_SCAN_OK) {
        // Not before the scan has been accepted: a refused one leaves the settings of the last
        // accepted scan. They become `shown` when a picture has come.
        asked = request.settings;
        return 0;
    }
    const scan_message refused = scan_message_refused(result);
    return tell(refused.text.c_str(), refused.flags), 1;
}

const char *clv_scan_tool::why_outdated() const
{
    // Null means that nothing is wrong, also where there is no preview that could be out of date.
    if (!clv_scan_tool_if_image_present(self) || drx_scan_newest(host) == shown_sheet)
        return nullptr;
    return lang_get_string("scantool",
                           "The scanner has another document than this preview. Scan the preview again.");
}

void clv_scan_tool::show_activity()
{
    const unsigned scans = activities() & ACTIVE_ANY_SCAN;
    // Called again with the same scans under way, it does nothing, so a message in the status line
    // is not overwritten without need.
    if (is_gone(self) || std::exchange(shown_scans, scans) == scans)
        return;
    gtk_widget_set_sensitive(settings, !scans);
    clv_tool_ctrl_set_scan_active(ctrl, scans != 0);
    const char *const why = why_outdated();
    kvn_script_signal_set_sensitive(nullptr, "signal-tool-save-images-to-kvn", !why);
    // A scan under way comes first, then the warning about an old preview, then the news of pages
    // taken. The news is emptied when told, so it appears once; while a warning goes before it, it
    // is kept for later.
    if (scans)
        tell_working(scans & ACTIVE_SCAN ? lang_get_string("scan_status", "Save image/s")
                                         : lang_get_string("scan_status", "Working"));
    else if (why)
        tell(why, CLV_STATUS_READY);
    else if (const std::string news = std::exchange(taken, ""); !news.empty())
        tell(news.c_str(), CLV_STATUS_READY);
    else
        tell_ready();
}

// ---- for its window and the main window ----

void clv_scan_tool_set_host(GtkWidget *tool, const char *host, const char *proxy)
{
    // Must not be null, as it is assigned to a std::string.
    tool_of(tool).host = host;
    tool_of(tool).proxy = proxy;
    tool_of(tool).set_title();
}

void clv_scan_tool_set_hotkey_file(GtkWidget *tool, const std::string &file)
{
    clv_scan_tool &self = tool_of(tool);
    self.hotkey_file = file;
    // After destroy there is no table to fill; the name of the file is remembered all the same.
    if (!self.hotkeys)
        return;
    auto keys = hotkey_read_file(file.c_str());
    // A file that cannot be read gives an empty list, so the hotkeys of the file before it do not
    // stay in use.
    self.hotkeys->set(keys ? *keys : decltype(keys)::value_type{HOTKEY_APP_SCANTOOL, {}});
    self.show_hotkeys();
}

// Hands over the box shown so far and keeps the one it gets back, which the next call needs.
void clv_scan_tool::show_hotkeys() { hotkey_box = init_hotkey_box(hotkey_row, hotkey_box, *hotkeys); }

void clv_scan_tool_set_save_func(GtkWidget *tool, std::function<int()> save)
{
    tool_of(tool).save_into_job = std::move(save);
}

GtkWidget *clv_scan_tool_get_settings(GtkWidget *tool) { return tool_of(tool).settings; }

bool clv_scan_tool_exit(GtkWidget *tool)
{
    const clv_scan_tool &self = tool_of(tool);
    const int answer = self.tell(lang_get_string("common", "Close Scan Tool Y/N ?"), CLV_STATUS_ASK);
    // The second question comes just after a yes to the first. Either may take a while, in which
    // the window can disappear, so is_gone is asked last. The result is true when the tool is
    // gone, whoever closed it.
    if (answer != ANSWER_YES || !clv_hotkey_dialog_leave(GTK_WIDGET(self.top)) || is_gone(self.self))
        return is_gone(self.self);
    gtk_widget_destroy(self.top ? GTK_WIDGET(self.top) : tool);
    return true;
}

bool clv_scan_tool_if_image_present(GtkWidget *tool)
{
    const clv_scan_tool &self = tool_of(tool);
    // A missing back counts just when its view is on show; with a single view the front is enough.
    return clv_view_if_image_present(self.front) &&
           (!self.shows_both() || clv_view_if_image_present(self.back));
}

int clv_scan_tool_tell(GtkWidget *tool, const char *text) { return tool_of(tool).tell_info(text); }
void clv_scan_tool_set_taken(GtkWidget *tool, size_t pages, int all_pages)
{
    // Kept until show_activity has seen the scans end, since the status line shows their progress
    // until then.
    tool_of(tool).taken = clv_status_ready_text(pages, all_pages);
}

std::string clv_scan_tool_get_save_str(GtkWidget *tool, int side)
{
    return clv_view_get_save_str(side == DRX_BACK ? tool_of(tool).back : tool_of(tool).front);
}

void clv_scan_tool_set_save_str(GtkWidget *tool, const char *mask, int side)
{
    clv_view_set_save_str(side == DRX_BACK ? tool_of(tool).back : tool_of(tool).front, mask, true);
}

void clv_scan_tool_set_duplex_view(GtkWidget *tool, bool on) { tool_of(tool).set_duplex_view(on); }
bool clv_scan_tool_get_duplex_view(GtkWidget *tool) { return tool_of(tool).duplex_view; }
