#pragma once

#include <gtk/gtk.h>

#include <array>
#include <string>
#include <vector>

// Colours the XML of a text buffer. Only lines that are shown get colours. What a line begins in (a comment
// may have begun pages above) is read once, and again only where the text has changed.
class xml_highlight
{
public:
    explicit xml_highlight(GtkTextBuffer *buffer); // lives as long as the buffer's view
    xml_highlight(const xml_highlight &) = delete;
    xml_highlight &operator=(const xml_highlight &) = delete;

    void show(int first, int last); // before these lines are painted

    enum place : char { TEXT, TAG, DOUBLE_QUOTES, SINGLE_QUOTES, COMMENT, DATA, INSTRUCTION };
    enum color { NAMES, ATTRIBUTES, STRINGS, ENTITIES, COMMENTS, OTHERS, COLORS };

private:
    struct line {
        place start = TEXT;
        bool read = false; // the next line's start is right
        bool colored = false;
    };
    void changed(int last);
    std::string text(size_t number) const;
    void color_line(size_t number);

    GtkTextBuffer *buffer_;
    std::array<GtkTextTag *, COLORS> tags_;
    std::vector<line> lines_;
    size_t unread_ = 0; // all lines before it are read
};
