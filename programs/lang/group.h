#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// All texts of the programs with their translations, as one language source file (lang_src.h) holds them.
// Groups and items keep their address as long as the table lives.

// The text of an item in one language. Each line has its own line break, so that they make up the text as
// they are.
struct lang_entry_t {
    std::string language;
    std::vector<std::string> lines;
    bool operator==(const lang_entry_t &) const = default;
};

struct item_t {
    std::string name; // the English text as the programs have it
    std::string description;
    int rowheight = 20;
    bool used = false; // the last check has found it in the sources
    bool changed = false;
    bool ready = false;
    int typ = 0; // 1 text, 2 tooltip
    int visible = 1;
    int pos = 0; // the number that the editor shows; 0: none
    int64_t ctime = 0;
    std::vector<lang_entry_t> langs, comments;
    std::vector<std::string> refs; // where it is used: "00012:lib/dialog/clv_ask.cpp"
};

struct edit_t {
    std::string name;
    std::string screen_shot;
    int visible = 1;
    std::deque<item_t> items;
};

struct lang_t {
    std::string language;
    std::string file; // that of its compiled texts
    int value_a = 200, value_b = 200;
    bool edit = false; // one of the two that the editor shows
};

struct group_t {
    enum text_format { UNKNOWN, ASCII, UTF8 };

    int version = 0;
    int format = UNKNOWN;
    int colwidth_group = 200, colwidth_item = 200, colwidth_ctrl = 300;
    int64_t whatsnew = 0, ctime = 0, mtime = 0;
    std::string app = "unknown";
    std::string default_lang = "english"; // stands in for what has no translation
    std::string create_date;
    std::vector<lang_t> langs;
    std::deque<edit_t> groups;
};

// Finds items by group and English text: the first of two. A group may stand in the table twice, as after two
// files were joined by hand.
class item_index
{
public:
    explicit item_index(group_t &table);
    item_t *get_item_ptr(std::string_view group, std::string_view text) const; // null: none
    // A new one, whose text in the default language is its name. It must not be there yet.
    item_t &insert_group_item(std::string_view group, std::string_view text);

private:
    group_t &table_;
    std::unordered_map<std::string, edit_t *> groups_;
    std::unordered_map<std::string, item_t *> items_;
};

// The two languages that the editor shows. Empty: not chosen.
struct edit_langs {
    std::string first, second;
};
edit_langs misc_select_edit_lang(const group_t &table);

// The first entry of that language; null: none.
const lang_entry_t *misc_select_lang_entry(const std::vector<lang_entry_t> &entries,
                                           std::string_view language);

// The lines without the white space at their end; lines that become empty stay.
void misc_remove_empty_lines(std::vector<std::string> &lines);
// A translation ends as its English text does, with the same blanks and line breaks: what programs write
// behind it would run into it, or stand on another line.
std::vector<std::string> misc_end_as(std::vector<std::string> lines, std::string_view english);

// Ends as the English text does. One without anything in it is none: the default language stands in.
void misc_set_lang_text(std::vector<lang_entry_t> &entries, const std::string &language,
                        std::string_view text, std::string_view english);

// Lines that are no UTF-8 stay in the file, but are neither shown nor compiled.
bool misc_is_utf8(const std::string &line);
// The text as a user sees it.
std::string misc_text_of(const lang_entry_t *entry);

// Languages and files give names to what is written: none may lead out of its folder.
bool misc_is_lang_name(const std::string &language); // also no part of a path
bool misc_stays_in_folder(const std::string &file);

// A language of the table, and all its texts. False: there is no new name, or another language has it; texts
// go by it.
bool misc_rename_lang(group_t &table, lang_t &lang, const std::string &to);
