/*
 * Helpers for the table of texts: an index that finds or adds items by group and text, the choice
 * of the languages being edited, storing a translation as lines, checks of names and paths, and
 * renaming a language. Languages are referred to by name throughout, so lookups compare strings
 * and a rename has to visit each entry. The functions work directly on the table or lists passed
 * in, and the pointers they return point into those.
 */
#include "group.h"

#include "foundation/clv_path.h"

#include <algorithm>
#include <filesystem>
#include <glib.h>
#include <utility>

namespace
{

constexpr std::string_view WHITE = " \t\n\v\f\r";

std::string key_of(std::string_view group, std::string_view text)
{
    // The zero byte keeps the two parts apart: without it, group "ab" with text "c" and group "a"
    // with text "bc" would share one key.
    return std::string(group) + '\0' + std::string(text);
}

} // namespace

item_index::item_index(group_t &table) : table_(table)
{
    // emplace keeps what is there, so of two items with the same group and text the first one is
    // found.
    for (edit_t &group : table.groups) {
        groups_.emplace(group.name, &group);
        for (item_t &item : group.items)
            items_.emplace(key_of(group.name, item.name), &item);
    }
}

item_t *item_index::get_item_ptr(std::string_view group, std::string_view text) const
{
    const auto found = items_.find(key_of(group, text));
    return found == items_.end() ? nullptr : found->second;
}

item_t &item_index::insert_group_item(std::string_view group, std::string_view text)
{
    // A reference into the map: a group that is new gives null here, and the assignment below also
    // enters it in the index.
    edit_t *&its = groups_[std::string(group)];
    if (!its) {
        its = &table_.groups.emplace_back();
        its->name = group;
    }
    // Does not look for an existing item. Callers ask get_item_ptr first, or the table gets a
    // second one and the index points to that.
    item_t &item = its->items.emplace_back();
    item.name = text;
    item.langs.push_back({table_.default_lang, {item.name}});
    items_[key_of(group, text)] = &item;
    return item;
}

edit_langs misc_select_edit_lang(const group_t &table)
{
    // Takes the first two in table order, so en, de and fr all marked give en and de. What is not
    // found stays empty.
    edit_langs chosen;
    for (const lang_t &lang : table.langs)
        if (!lang.edit || lang.language.empty())
            continue;
        else if (chosen.first.empty())
            chosen.first = lang.language;
        else if (chosen.second.empty())
            chosen.second = lang.language;
    return chosen;
}

const lang_entry_t *misc_select_lang_entry(const std::vector<lang_entry_t> &entries,
                                           std::string_view language)
{
    const auto found = std::ranges::find(entries, language, &lang_entry_t::language);
    return found == entries.end() ? nullptr : &*found;
}

void misc_remove_empty_lines(std::vector<std::string> &lines)
{
    // Lines are emptied, not removed, and the last one with content loses its trailing white
    // space: "a\n" and "  \n" become "a" and "".
    for (auto line = lines.rbegin(); line != lines.rend(); ++line) {
        line->resize(line->find_last_not_of(WHITE) + 1); // npos + 1: 0
        if (!line->empty())
            return;
    }
}

std::vector<std::string> misc_end_as(std::vector<std::string> lines, std::string_view english)
{
    misc_remove_empty_lines(lines);
    const auto last =
        std::find_if(lines.rbegin(), lines.rend(), [](const auto &line) { return !line.empty(); });
    // The text ends as the English one does: with "Save \n" in English, "Speichern" becomes
    // "Speichern \n". If no line has content, nothing is added.
    if (last != lines.rend())
        last->append(english.substr(english.find_last_not_of(WHITE) + 1));
    return lines;
}

void misc_set_lang_text(std::vector<lang_entry_t> &entries, const std::string &language,
                        std::string_view text, std::string_view english)
{
    std::vector<std::string> lines;
    for (size_t at = 0, end; at < text.size(); at = end) {
        // Each line keeps its line break. Without another one, npos is cut down to the last
        // position: "a\nb" gives "a\n" and "b".
        end = std::min(text.find('\n', at), text.size() - 1) + 1;
        lines.emplace_back(text.substr(at, end - at));
    }
    lines = misc_end_as(std::move(lines), english);
    while (!lines.empty() && lines.back().empty())
        lines.pop_back();

    auto entry = std::ranges::find(entries, language, &lang_entry_t::language);
    // An empty translation is stored as no entry at all, so a lookup gives null for it.
    if (lines.empty()) {
        if (entry != entries.end())
            entries.erase(entry);
        return;
    }
    if (entry == entries.end())
        entry = entries.insert(entry, {language, {}});
    entry->lines = std::move(lines);
}

bool misc_is_utf8(const std::string &line)
{
    return g_utf8_validate(line.data(), static_cast<gssize>(line.size()), nullptr);
}

std::string misc_text_of(const lang_entry_t *entry)
{
    std::string text;
    if (entry)
        for (const std::string &line : entry->lines)
            if (misc_is_utf8(line))
                text += line;
    return text;
}

bool misc_is_lang_name(const std::string &language)
{
    // The length is given because the zero byte would otherwise end the string early.
    return !language.empty() && language.find_first_of(std::string_view("/\\\0", 3)) == language.npos;
}

bool misc_stays_in_folder(const std::string &file)
{
    const std::filesystem::path path(clv_path_to_unix(file));
    // Only a whole component counts: "a/../b" is refused, "a..b" is not.
    return !path.is_absolute() && std::ranges::find(path, "..") == path.end() && file.find('\0') == file.npos;
}

bool misc_rename_lang(group_t &table, lang_t &lang, const std::string &to)
{
    // The present name also counts as taken, so renaming a language to itself gives false and
    // changes nothing.
    if (to.empty() || std::ranges::find(table.langs, to, &lang_t::language) != table.langs.end())
        return false;
    const std::string old = std::exchange(lang.language, to);
    if (old.empty()) // has only just been added
        return true;
    if (table.default_lang == old)
        table.default_lang = to;
    for (edit_t &group : table.groups)
        for (item_t &item : group.items)
            for (auto *entries : {&item.langs, &item.comments})
                for (lang_entry_t &entry : *entries)
                    if (entry.language == old)
                        entry.language = to;
    return true;
}
