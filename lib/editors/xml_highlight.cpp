/*
 * Colours XML in a text buffer, one line at a time and only when it is shown. `lines_` keeps for
 * each line the place it starts in, such as within a comment, and whether it has been read and
 * coloured. changed() marks the lines that an edit touched; show() reads on from `unread_` to
 * carry the start places forward, then colours the wanted lines. Both steps scan with pieces_of(),
 * so they agree on where a line ends up.
 */
#include "editors/xml_highlight.h"

#include <algorithm>
#include <cstring>
#include <string_view>

namespace
{

using highlight = xml_highlight;

// Indexed by highlight::color, as are the tags made from it, so the order has to be that of the
// enumerators.
constexpr const char *const COLOR[highlight::COLORS] = {
    "#1f5c99", // names of elements
    "#7b3f8c", // attributes
    "#2b7a3d", // strings
    "#a8500f", // entities
    "#6b7780", // comments
    "#8a6d00", // data and instructions
};

// What reaches from one mark to another, whatever lies between.
struct region {
    // A region opens only in the place `around` and returns to it at its closing mark, so quotes
    // count within a tag but not in plain text.
    highlight::place inside, around;
    std::string_view open, close;
    highlight::color color;
};
constexpr region REGIONS[] = {
    {highlight::COMMENT, highlight::TEXT, "<!--", "-->", highlight::COMMENTS},
    {highlight::DATA, highlight::TEXT, "<![CDATA[", "]]>", highlight::OTHERS},
    {highlight::INSTRUCTION, highlight::TEXT, "<?", "?>", highlight::OTHERS},
    {highlight::DOUBLE_QUOTES, highlight::TAG, "\"", "\"", highlight::STRINGS},
    {highlight::SINGLE_QUOTES, highlight::TAG, "'", "'", highlight::STRINGS},
};

struct piece {
    size_t begin, end;
    highlight::color color;
};

// The coloured pieces of a line that begins in `now`, which becomes the place where the next one begins.
std::vector<piece> pieces_of(std::string_view line, highlight::place &now)
{
    const auto in_name = [&](size_t at) {
        return at < line.size() && (g_ascii_isalnum(line[at]) || strchr("_:-.", line[at]) ||
                                    static_cast<unsigned char>(line[at]) >= 0x80);
    };
    const auto end_of_name = [&](size_t at) {
        while (in_name(at))
            ++at;
        return at;
    };
    std::vector<piece> pieces;
    size_t at = 0;
    // Each piece begins at `at` and moves it on, so the pieces are in order and do not overlap.
    const auto take = [&](size_t end, highlight::color color) {
        pieces.push_back({at, end, color});
        at = end;
    };

    while (at < line.size()) {
        if (const auto *in = std::ranges::find(REGIONS, now, &region::inside); in != std::end(REGIONS)) {
            // Without the closing mark the rest of the line is taken and `now` stays, so the next
            // line begins in the same region. For "a --> b" within a comment the mark is at 2, the
            // piece is 0 to 5, and plain text follows.
            const size_t close = line.find(in->close, at);
            if (close != line.npos)
                now = in->around;
            take(close == line.npos ? line.size() : close + in->close.size(), in->color);
            continue;
        }
        // Tried before the plain "<" below, where "<!--" would pass for a tag, since "-" may stand
        // in a name.
        const auto *opened = std::ranges::find_if(REGIONS, [&](const region &one) {
            return one.around == now && line.substr(at).starts_with(one.open);
        });
        if (opened != std::end(REGIONS)) {
            now = opened->inside;
            // The opening mark is a piece of its own. The search for the closing one then starts
            // behind it; otherwise a quote would close itself.
            take(at + opened->open.size(), opened->color);
        } else if (now == highlight::TAG) {
            if (line[at] == '>')
                now = highlight::TEXT;
            if (line[at] == '>' || line[at] == '/')
                take(at + 1, highlight::NAMES);
            else if (in_name(at))
                take(end_of_name(at), highlight::ATTRIBUTES);
            else
                ++at;
        } else if (line[at] == '<') {
            // Skips a "/" or "!" after the "<": in "</a>" the name starts at 2. The "<" of "a < b"
            // has no name behind it and stays plain text.
            const size_t name = at + 1 + (at + 1 < line.size() && strchr("/!", line[at + 1]));
            if (in_name(name)) {
                now = highlight::TAG;
                take(end_of_name(name), highlight::NAMES);
            } else {
                ++at;
            }
        } else if (line[at] == '&') {
            // For "&#38;" the name starts at 2 and ends at 4, where the ";" is, so the piece is 0
            // to 5. Without the ";" nothing is coloured.
            const size_t end = end_of_name(at + 1 + (at + 1 < line.size() && line[at + 1] == '#'));
            if (end < line.size() && line[end] == ';')
                take(end + 1, highlight::ENTITIES);
            else
                ++at;
        } else {
            // With no further mark find_first_of() gives npos, which becomes the end of the line
            // and ends the loop.
            at = std::min(line.find_first_of("<&", at), line.size());
        }
    }
    return pieces;
}

} // namespace

xml_highlight::xml_highlight(GtkTextBuffer *buffer)
    : buffer_(buffer), lines_(static_cast<size_t>(gtk_text_buffer_get_line_count(buffer)))
{
    for (size_t i = 0; i < COLORS; ++i)
        tags_[i] = gtk_text_buffer_create_tag(buffer, nullptr, "foreground", COLOR[i], nullptr);
    // After the change, when the first place given is that of its end.
    for (const char *signal : {"insert-text", "delete-range"})
        g_signal_connect_data(buffer, signal, G_CALLBACK(+[](highlight *self, GtkTextIter *end) {
                                  self->changed(gtk_text_iter_get_line(end));
                              }),
                              this, nullptr, GConnectFlags(G_CONNECT_AFTER | G_CONNECT_SWAPPED));
}

void xml_highlight::changed(int last)
{
    const int more = gtk_text_buffer_get_line_count(buffer_) - static_cast<int>(lines_.size());
    const int first = last - std::max(more, 0);
    const auto behind = lines_.begin() + first + 1;
    if (more > 0)
        lines_.insert(behind, static_cast<size_t>(more), {});
    else
        lines_.erase(behind, behind - more);
    // The line before, too: its end may have changed from "\r" to "\r\n".
    const size_t from = static_cast<size_t>(std::max(first - 1, 0));
    for (size_t i = from; i <= static_cast<size_t>(last); ++i)
        lines_[i].read = lines_[i].colored = false;
    // All lines before `unread_` have been read, so it may only move back here.
    unread_ = std::min(unread_, from);
}

std::string xml_highlight::text(size_t number) const
{
    GtkTextIter start, end;
    gtk_text_buffer_get_iter_at_line(buffer_, &start, static_cast<int>(number));
    end = start;
    // At the end of a line, as in an empty one, gtk_text_iter_forward_to_line_end() would go on to
    // the end of the next.
    if (!gtk_text_iter_ends_line(&end))
        gtk_text_iter_forward_to_line_end(&end);
    g_autofree char *text = gtk_text_iter_get_slice(&start, &end);
    return text;
}

void xml_highlight::show(int first, int last)
{
    const size_t behind = std::min(static_cast<size_t>(last) + 1, lines_.size());
    for (; unread_ < behind; ++unread_) {
        line &now = lines_[unread_];
        // A line that is still marked as read starts in the same place as before, so what follows
        // from it still holds.
        if (now.read)
            continue;
        place next = now.start;
        pieces_of(text(unread_), next);
        now.read = true;
        if (unread_ + 1 < lines_.size() && lines_[unread_ + 1].start != next)
            lines_[unread_ + 1] = {next};
    }
    for (size_t i = static_cast<size_t>(first); i < behind; ++i)
        if (!lines_[i].colored)
            color_line(i);
}

void xml_highlight::color_line(size_t number)
{
    GtkTextIter start, end;
    gtk_text_buffer_get_iter_at_line(buffer_, &start, static_cast<int>(number));
    end = start;
    gtk_text_iter_forward_line(&end);
    // Colours from an earlier state of the line would otherwise stay beneath the new ones.
    for (GtkTextTag *tag : tags_)
        gtk_text_buffer_remove_tag(buffer_, tag, &start, &end);
    // A copy, since pieces_of() changes it and the line's own start place has to stay.
    place at = lines_[number].start;
    for (const piece &one : pieces_of(text(number), at)) {
        // The pieces are counted in bytes from the start of the line, as
        // gtk_text_iter_set_line_index() expects.
        gtk_text_iter_set_line_index(&start, static_cast<int>(one.begin));
        end = start;
        gtk_text_iter_set_line_index(&end, static_cast<int>(one.end));
        gtk_text_buffer_apply_tag(buffer_, tags_[one.color], &start, &end);
    }
    lines_[number].colored = true;
}
