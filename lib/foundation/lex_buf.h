#pragma once

#include "foundation/clv_lex.h"

#include <array>

// The inside of a lexer's input: a block of bytes at a time and the position in it. Only the standard
// token function needs more than clv_lex.h offers, to read whole runs of characters at once.

enum lex_class : uint8_t {
    LEX_DIGIT = 1,
    LEX_OCTAL_DIGIT = 2,
    LEX_HEX_DIGIT = 4,
    LEX_POINT = 8,
    LEX_WORD = 16,        // goes on with an identifier
    LEX_WORD_START = 32,  // begins one
    LEX_STRING_TEXT = 64, // stands for itself in a string, whatever the flags
    LEX_BLANK = 128,
};

// No class holds a line end or a carriage return, which the buffer has to see.
constexpr std::array<uint8_t, 256> LEX_CLASSES = [] {
    std::array<uint8_t, 256> classes = {};
    for (int c = 0; c < 256; ++c) {
        bool digit = c >= '0' && c <= '9';
        bool letter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
        bool word = digit || letter || c == '_' || c >= 0x80;
        bool single =
            std::string_view("!\"#$%&'()*+,-./:;<=>?[\\]{|}~ \t\n\r").find(char(c)) != std::string_view::npos;
        classes[c] = (digit ? LEX_DIGIT : 0) | (c >= '0' && c <= '7' ? LEX_OCTAL_DIGIT : 0) |
                     (digit || (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F') ? LEX_HEX_DIGIT : 0) |
                     (c == '.' ? LEX_POINT : 0) | (word ? LEX_WORD : 0) |
                     (!digit && !single ? LEX_WORD_START : 0) |
                     (c != '"' && c != '\\' && c != '\n' && c != '\r' ? LEX_STRING_TEXT : 0) |
                     (c == ' ' || c == '\t' ? LEX_BLANK : 0);
    }
    return classes;
}();

// `character` may be -1, the end of the input, which belongs to no class.
inline bool lex_is(int character, int classes) { return character >= 0 && LEX_CLASSES[character] & classes; }

class clv_lex_buf
{
public:
    explicit clv_lex_buf(const char *its_name) : name(its_name ? its_name : "") {}
    virtual ~clv_lex_buf() = default;

    const std::string name;
    int file_index = 0;
    int marker_line = 1;

    // The next character, not taken. Carriage returns before it are passed over.
    int peek()
    {
        for (;; ++at_) {
            if (at_ == end_ && (is_ended_ || !next_block()))
                return -1;
            if (*at_ != '\r')
                return static_cast<unsigned char>(*at_);
        }
    }

    int next()
    {
        int character = peek();
        if (character >= 0)
            ++at_;
        else
            is_ended_ = false;
        if (character == '\n') {
            ++line_;
            ++marker_line;
            line_start_ = column_0_ = offset();
        }
        return character;
    }

    // Takes the characters of these classes that come next.
    void take(std::string &text, int classes)
    {
        do {
            const char *from = at_;
            at_ = run_end(classes);
            text.append(from, static_cast<size_t>(at_ - from));
        } while (lex_is(peek(), classes)); // after a carriage return or in the next block
    }
    void skip(int classes)
    {
        do
            at_ = run_end(classes);
        while (lex_is(peek(), classes));
    }

    lex_position position() const
    {
        return {offset(),   line_start_, line_, static_cast<int>(offset() - column_0_),
                file_index, marker_line};
    }

protected:
    virtual std::string_view read() = 0; // the next bytes; empty at the end
    virtual bool go_to(int64_t) { return false; }

private:
    const char *block_ = nullptr, *at_ = nullptr, *end_ = nullptr;
    int64_t block_offset_ = 0;
    int64_t line_start_ = 0;
    int64_t column_0_ = 0; // where column 0 would be; differs from the line's start after a seek
    int line_ = 1;
    bool is_ended_ = false; // the end was looked at and not yet taken; after that the input may go on

    int64_t offset() const { return block_offset_ + (at_ - block_); }

    const char *run_end(int classes) const
    {
        const char *at = at_;
        while (at != end_ && LEX_CLASSES[static_cast<unsigned char>(*at)] & classes)
            ++at;
        return at;
    }

    bool next_block()
    {
        block_offset_ = offset();
        std::string_view bytes = read();
        block_ = at_ = bytes.data();
        end_ = at_ + bytes.size();
        is_ended_ = bytes.empty();
        return !is_ended_;
    }
};
