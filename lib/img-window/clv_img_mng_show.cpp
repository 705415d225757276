#include "img-window/clv_img_mng_members.h"

#include "dialog/clv_ask.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "img-window/clv_img_nav.h"
#include "img-window/clv_img_view.h"
#include "imgmng/img_edit.h"
#include "pages/clv_img_cmd.h"
#include "pages/clv_img_status.h"
#include "platform/gui_call.h"
#include "scanner/drx_encode.h"
#include "script/signal_call.h"
#include "script/signal_widgets.h"
#include "view/clv_view.h"

namespace
{

bool is_same_page(const img_shown &one, const img_shown &other)
{
    return one.slot == other.slot && one.id == other.id && one.capture == other.capture;
}

// Somebody has deleted it; a disk that is away comes back.
bool has_gone(const img_store &job, int slot) { return slot && !job.has(slot) && !job.is_away(); }

// Without the zoom that they were drawn in.
std::string_view tools_in(std::string_view mask)
{
    return mask.substr(std::min(mask.find("tool "), mask.size()));
}

// Two pages are built alike: the widget at the same place in the other one.
GtkWidget *find_same(GtkWidget *from, GtkWidget *to, GtkWidget *wanted)
{
    if (from == wanted)
        return to;
    if (!GTK_IS_CONTAINER(from) || !GTK_IS_CONTAINER(to) || !gtk_widget_is_ancestor(wanted, from))
        return nullptr;
    g_autoptr(GList) own = gtk_container_get_children(GTK_CONTAINER(from));
    g_autoptr(GList) others = gtk_container_get_children(GTK_CONTAINER(to));
    for (GList *one = own, *other = others; one && other; one = one->next, other = other->next)
        if (GtkWidget *const found = find_same(GTK_WIDGET(one->data), GTK_WIDGET(other->data), wanted))
            return found;
    return nullptr;
}

// Where the next letter goes; -1: there is no text.
int cursor_in(GtkWidget *widget)
{
    if (GTK_IS_EDITABLE(widget))
        return gtk_editable_get_position(GTK_EDITABLE(widget));
    if (!GTK_IS_TEXT_VIEW(widget))
        return -1;
    int offset = 0;
    g_object_get(gtk_text_view_get_buffer(GTK_TEXT_VIEW(widget)), "cursor-position", &offset, nullptr);
    return offset;
}

void set_cursor_in(GtkWidget *widget, int offset)
{
    if (GTK_IS_EDITABLE(widget))
        return gtk_editable_set_position(GTK_EDITABLE(widget), offset);
    GtkTextBuffer *const text = gtk_text_view_get_buffer(GTK_TEXT_VIEW(widget));
    GtkTextIter place;
    gtk_text_buffer_get_iter_at_offset(text, &place, offset);
    gtk_text_buffer_place_cursor(text, &place);
}

} // namespace

const img_shown &clv_img_mng::current() const
{
    static const img_shown none;
    return active >= 0 ? clv_img_view_get_shown(views[static_cast<size_t>(active)].page) : none;
}

GtkWidget *clv_img_mng::current_view() const
{
    return active >= 0 ? clv_img_view_get_view(views[static_cast<size_t>(active)].page) : nullptr;
}

// ---- what was typed at the pages ----

std::vector<GtkWidget *> clv_img_mng::index_forms_of(int slot) const
{
    std::vector<GtkWidget *> forms;
    for (const view_place &place : views)
        if (GtkWidget *const form = clv_img_view_cmd_get_form(place.page);
            form && clv_img_view_get_shown(place.page).slot == slot)
            forms.push_back(form);
    if (current().slot == slot && gtk_widget_get_visible(index_box))
        forms.push_back(index_form);
    return forms;
}

bool clv_img_mng::store_page(size_t view)
{
    view_place &place = views[view];
    const img_shown &shown = clv_img_view_get_shown(place.page);
    if (!shown.slot || !store || shown.capture != store->paths.capture)
        return true;
    const img_page_texts texts = clv_img_view_get_texts(place.page);
    if (texts != shown.texts) {
        if (img_page_set_texts(*store, shown.slot, texts, shown.texts) != 0)
            return false;
        clv_img_view_set_stored(place.page, texts);
    }
    const std::string mask = tool_gen_page_str(clv_view_get_tool_root(clv_img_view_get_view(place.page)));
    place.is_drawn = place.is_drawn && mask != place.mask; // else it was taken away again
    if (mask == place.mask || !store->has(shown.seen()))   // or another picture is in its place
        return true;
    if (is_changed(view)) // nobody knows where it would lie now, or what it would take the place of
        return !place.is_drawn;
    if (img_page_set_mask(*store, shown.slot, shown.version, mask) != 0)
        return false;
    place.mask = place.in_job = mask;
    place.is_drawn = false;
    return true;
}

bool clv_img_mng::is_changed(size_t view) const
{
    const view_place &place = views[view];
    const img_shown &page = clv_img_view_get_shown(place.page);
    const auto drawn = img_page_get_mask(*store, page.slot, page.version);
    return store->entry(page.slot).version != page.version ||
           (drawn && tools_in(*drawn) != tools_in(place.in_job));
}

bool clv_img_mng::store_edits()
{
    bool stored = true;
    for (size_t view = 0; view < views.size(); ++view)
        stored &= store_page(view);
    return stored;
}

void clv_img_mng::page_edited(GtkWidget *page)
{
    if (is_refreshing || !store)
        return;
    const unsigned changed = clv_img_view_get_changed_mask(page);
    const img_shown shown = clv_img_view_get_shown(page);
    if (clv_img_view_get_mark(page) != shown.is_marked)
        return mark_page(shown, !shown.is_marked, changed & IMG_STATUS_MARK_RUN);
    where->work(IS_AT_WORK);
    store_soon();
}

// The next letter goes to a page.
bool clv_img_mng::is_in_text() const
{
    GtkWidget *const top = gtk_widget_get_toplevel(main_box);
    GtkWidget *const focus = GTK_IS_WINDOW(top) ? gtk_window_get_focus(GTK_WINDOW(top)) : nullptr;
    return (GTK_IS_EDITABLE(focus) || GTK_IS_TEXT_VIEW(focus)) && gtk_widget_is_ancestor(focus, main_box);
}

void clv_img_mng::key_pressed(GdkWindow *window)
{
    if (gtk_widget_get_window(gtk_widget_get_toplevel(main_box)) != gdk_window_get_toplevel(window) ||
        !is_in_text())
        return;
    if (follow_timer && !is_refreshing) // the page that has come gets the letter
        follow_job();
    where->work(IS_AT_WORK);
    store_soon();
    if (store && !told_given_up && store->is_given_up()) {
        told_given_up = true;
        tell_soon(lang_get_string("img_mng", "Another program has finalized and deleted this job. What is "
                                             "typed here now is not stored any more."));
    }
}

// Names, texts and drawings are stored soon after the last key or drag: a power failure takes no more than
// that.
void clv_img_mng::store_soon()
{
    constexpr guint SOON = 500; // ms
    if (store_timer)
        g_source_remove(store_timer);
    store_timer = g_timeout_add(
        SOON,
        [](gpointer data) -> gboolean {
            auto &manager = *static_cast<clv_img_mng *>(data);
            manager.store_timer = 0;
            manager.refresh();
            return G_SOURCE_REMOVE;
        },
        this);
}

// Pages that go have stored all that was typed. False: one could not, and the user stays there.
bool clv_img_mng::leave_pages(const std::vector<img_shown> &next)
{
    const std::shared_ptr<img_store> job = store;
    const auto may_give_up = [&](const img_shown &page) {
        if (is_gone(self)) { // nobody can be asked any more
            const img_page_texts &texts = page.texts;
            LogPrint(LOG_TIME, "img_mng: ERROR not stored at >%s<: >%s<>%s<>%s<\n", page.info.c_str(),
                     clv_str_one_line(texts.user_name).c_str(), clv_str_one_line(texts.user_text).c_str(),
                     clv_str_one_line(texts.masking_name).c_str());
            return true;
        }
        if (has_gone(*job, page.slot)) // there is nothing to go back to
            return true;
        return clv_yes_no(self, lang_get_string("img_mng", "What was typed at this page cannot be stored. "
                                                           "Go on without it?")) &&
               !is_gone(self) && store == job;
    };
    const auto stays = [&](size_t view, const img_shown &page) {
        return view < next.size() && is_same_page(page, next[view]);
    };

    const size_t now =
        next.empty() ? 0 : static_cast<size_t>(img_block_of(position, int(next.size())).current);
    if (!stays(now, current()) && !clv_img_cmd_write(index_form)) {
        if (!may_give_up(current()))
            return false;
        clv_img_cmd_set_changed(index_form, false);
    }
    for (size_t view = 0; view < views.size(); ++view) {
        GtkWidget *const page = views[view].page;
        img_shown shown = clv_img_view_get_shown(page);
        if (!shown.slot || stays(view, shown) || (store_page(view) && clv_img_view_leave(page)))
            continue;
        shown.texts = clv_img_view_get_texts(page);
        if (!may_give_up(shown))
            return false;
        clv_img_view_give_up(page);
    }
    // Later pages go on from values that have changed.
    if (index_changed && store &&
        std::ranges::none_of(index_forms_of(index_changed), clv_img_cmd_is_changed)) {
        tell_unknown_fields(index_changed);
        file_list_set_nth_by_pos(*store->list, std::exchange(index_changed, 0));
    }
    if (!stays(now, current()))
        tell_untold();
    return true;
}

bool clv_img_mng::leave_current()
{
    if (is_refreshing || active < 0)
        return false;
    std::vector<img_shown> next;
    for (const view_place &place : views)
        next.push_back(clv_img_view_get_shown(place.page));
    next[static_cast<size_t>(active)] = {};
    is_refreshing = true;
    const bool left = leave_pages(next);
    is_refreshing = false;
    return left;
}

// ---- what the pages show ----

bool clv_img_mng::go_to(int new_position, bool works)
{
    const int slot = count() ? file_list_nth(*store->list, img_position_near(new_position, count())) : 0;
    return show_page(slot, [this, slot, works] { where->turn(slot, works); });
}

bool clv_img_mng::leaf(int new_position)
{
    constexpr std::chrono::seconds LOOKS(10); // longer than who types
    if (refuses(ACTIVE_WORK))
        return false;
    if (activity() & ACTIVE_WORK)
        where->work(LOOKS);
    return go_to(new_position);
}

// False: what was typed cannot be stored, and the user stays with it. `turn`: he may go there.
bool clv_img_mng::show_page(int slot, const std::function<void()> &turn)
{
    if (views.empty() || is_refreshing || is_gone(self)) // he may be asked about the page that he would leave
        return false;
    is_refreshing = true;
    const std::shared_ptr<img_store> job = store;
    store_edits();
    const auto read = [this](int wanted) {
        // Its number changes with the pages before it. When it has gone, the one in its place is shown.
        const int there = store && !is_loading ? file_list_position(*store->list, wanted) : 0;
        position = there ? there : img_position_near(position, count());
        const img_block block = img_block_of(position, static_cast<int>(views.size()));
        std::vector<img_shown> next(views.size());
        for (size_t view = 0; store && !is_loading && view < next.size(); ++view)
            next[view] = img_show(*store, *names, block.first + static_cast<int>(view));
        return next;
    };
    const img_shown shown = current();
    const int before = shown.slot;
    std::vector<img_shown> next = read(slot);
    const bool has_new_values = index_changed != 0; // others follow from them, also at this page
    const bool left = leave_pages(next);
    if (is_gone(self) || store != job) {
        is_refreshing = false;
        return false;
    }
    if (!left || has_new_values)
        next = read(left ? slot : before);
    if (left && turn)
        turn();
    show_pages(next);
    if (current().slot != slot) {
        where->stay(current().slot);
        if (slot == before && job && has_gone(*job, slot))
            stop_typing(shown);
    }
    is_refreshing = false;
    tell_place();
    tell_missing(next);
    return left;
}

void clv_img_mng::show_pages(const std::vector<img_shown> &next)
{
    const int now = img_block_of(position, static_cast<int>(views.size())).current;
    GtkWidget *const top = gtk_widget_get_toplevel(main_box); // a view without a page loses the keyboard
    GtkWidget *const focus = GTK_IS_WINDOW(top) ? gtk_window_get_focus(GTK_WINDOW(top)) : nullptr;
    const int cursor = current().slot == next[static_cast<size_t>(now)].slot ? cursor_in(focus) : -1;
    for (size_t view = 0; view < next.size(); ++view) {
        view_place &place = views[view];
        const img_shown before = clv_img_view_get_shown(place.page);
        if (next[view].is_changing && is_same_page(before, next[view]))
            continue; // until its new picture is there, and what lies on that
        const bool is_still = is_same_page(before, next[view]) && before.brought_by == next[view].brought_by,
                   is_redrawn =
                       is_still && before.version == next[view].version && before.slot && is_changed(view),
                   is_other = !is_still || before.version != next[view].version || is_redrawn;
        tool_root &tools = clv_view_get_tool_root(clv_img_view_get_view(place.page));
        if (is_still && is_other && place.is_drawn)
            tell_soon(lang_get_string("img_mng", "This page has been changed meanwhile. What was drawn on it "
                                                 "since then has gone: please draw it again."));
        if (is_other)
            place.in_job = next[view].slot
                               ? img_page_get_mask(*store, next[view].slot, next[view].version).value_or("")
                               : "";
        clv_img_view_show(place.page, next[view], is_other ? place.in_job : place.mask);
        if (is_redrawn)
            tool_set_save_str(tools, place.in_job.c_str(), true);
        if (is_other) {
            place.mask = tool_gen_page_str(tools);
            place.is_drawn = false;
        }
    }
    if (const int before = std::exchange(active, now); before != now) {
        for (size_t view = 0; view < views.size(); ++view)
            clv_img_view_set_active(views[view].page, static_cast<int>(view) == now);
        if (before >= 0) {
            GtkWidget *const from = views[static_cast<size_t>(before)].page,
                             *const to = views[static_cast<size_t>(now)].page;
            move_keyboard(focus, cursor, from, to);
            // What is deleted or turned there is the page that fills the screen.
            clv_view_fullscreen_move(clv_img_view_get_view(from), clv_img_view_get_view(to));
        }
    }
    shown_count = count();
    sync_scroll_bar();
    clv_img_nav_set_file_list(navigator, is_loading ? nullptr : store, names, position);
    show_current(next[static_cast<size_t>(now)]);
}

// Who types a name at every page goes on in the same field of the next one. `cursor`: in the middle of a
// word, since the page itself has moved on.
void clv_img_mng::move_keyboard(GtkWidget *focus, int cursor, GtkWidget *from, GtkWidget *to)
{
    GtkWidget *const same =
        focus && gtk_widget_is_ancestor(focus, from) ? find_same(from, to, focus) : nullptr;
    if (!same || !gtk_widget_is_sensitive(same))
        return;
    gtk_widget_grab_focus(same);
    if (cursor >= 0)
        set_cursor_in(same, cursor);
}

// The page has gone under his hands: the next letters are for none that has come into its place.
void clv_img_mng::stop_typing(const img_shown &page)
{
    if (!is_in_text())
        return;
    gtk_window_set_focus(GTK_WINDOW(gtk_widget_get_toplevel(main_box)), nullptr);
    gui_post(unless_gone(self, [this, job = store, page] { is_still(*job, page); }));
}

void clv_img_mng::sync_scroll_bar()
{
    is_setting = true;
    g_object_set(adjustment, "upper", double(shown_count + 1), "page-increment", double(views.size()),
                 nullptr);
    gtk_adjustment_set_value(adjustment, position);
    is_setting = false;
}

// What others follow of the current page.
void clv_img_mng::show_current(const img_shown &page)
{
    for (const char *const signal : {"signal-kvn-virtual-rescan-undo", "signal-kvn-virtual-rescan-undo-all",
                                     "signal-img-mng-purge-version-files"})
        kvn_script_signal_set_sensitive(nullptr, signal, page.version != 0);
    kvn_script_signal_update(
        nullptr, "signal-img-mng-goto-image", UPDATE_TEXT,
        clv_strdup_printf(lang_get_string_fmt("img_mng", "%d of %d"), page.position, count()).c_str());
    for (const auto &[signal, can] :
         {std::pair("signal-img-mng-insert-deleted", store && img_mng_has_deleted(*store)),
          {"signal-img-mng-delete-image", page.slot != 0},
          {"signal-img-mng-mark-image", page.slot != 0}})
        kvn_script_signal_set_sensitive(nullptr, signal, can);
    const std::string told = drx_encode_querry_fmt_strdup('&', {{"cmd", "4"},
                                                                {"pos_list", std::to_string(page.slot)},
                                                                {"pos_image", std::to_string(page.position)},
                                                                {"image", page.preview.path},
                                                                {"reload", "0"},
                                                                {"image_name", page.name.name}});
    if (gtk_widget_get_visible(index_box)) {
        clv_img_cmd_set_index_file(index_form, page.index, page.slot);
        gtk_label_set_text(GTK_LABEL(index_label), page.name.name.c_str());
    }
    if (std::exchange(told_current, told) != told)
        kvn_script_signal_send("signal-intern-img-mng-changed", told.c_str());
}

// All pages are there first; then one message tells of all files that are not.
void clv_img_mng::tell_missing(const std::vector<img_shown> &shown)
{
    if (!store_timer && std::ranges::any_of(shown, &img_shown::is_changing))
        store_soon(); // and look again
    std::string text;
    for (const img_shown &page : shown)
        if (!page.error.empty() && told_missing.insert(page.slot).second)
            text +=
                clv_strdup_printf("%s%d: %s", text.empty() ? "" : "\n", page.position, page.error.c_str());
    if (!text.empty())
        tell_soon(text);
}

void clv_img_mng::tell_soon(const std::string &text)
{
    gui_post(unless_gone(self, [this, text] { tell_error(text.c_str()); }));
}

// Whoever has written the form has to know; who types there may type in vain. Once for each field of a job.
void clv_img_mng::tell_unknown_fields(int slot)
{
    std::string fields;
    for (const std::string &field : names->unknown_fields(slot))
        if (told_fields.insert(field).second)
            fields += '\n' + field;
    if (fields.empty())
        return;
    untold = lang_get_string("img_mng", "The numbering script of this job does not know these index values. "
                                        "They stay with their pages, but no name has them.") +
             fields;
    GtkWidget *const top = gtk_widget_get_toplevel(main_box);
    GtkWidget *const focus = GTK_IS_WINDOW(top) ? gtk_window_get_focus(GTK_WINDOW(top)) : nullptr;
    if (GTK_IS_EDITABLE(focus) || GTK_IS_TEXT_VIEW(focus)) // it would take the next letters
        on_signal(top, "set-focus", unless_gone(self, [this] { tell_untold(); }));
    else
        tell_untold();
}

void clv_img_mng::tell_untold()
{
    if (!untold.empty())
        tell_soon(std::exchange(untold, ""));
}
