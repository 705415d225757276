#include "merge.h"

#include "foundation/lang.h"

#include <algorithm>

namespace
{

using entries_of = std::vector<lang_entry_t> item_t::*;

// One language as each of the three calls it; empty: it has none.
struct lang_names {
    std::string before, mine, now;
    bool has_new_texts;
};

std::string text_of(const std::vector<lang_entry_t> &entries, const std::string &language,
                    std::string_view english)
{
    const lang_entry_t *entry = language.empty() ? nullptr : misc_select_lang_entry(entries, language);
    std::string text;
    if (entry)
        for (const std::string &line : misc_end_as(entry->lines, english)) // as files have it
            text += line;
    return text;
}

template <class Table> // const or not; null: none
auto find_lang(Table &table, const std::string &language)
{
    const auto found = std::ranges::find(table.langs, language, &lang_t::language);
    return found == table.langs.end() ? nullptr : &*found;
}

class source_merge
{
public:
    source_merge(const group_t &before, const group_t &mine, group_t &now)
        : before_(before), mine_(mine), now_(now)
    {
    }

    std::vector<std::string> run()
    {
        if (mine_.whatsnew != before_.whatsnew)
            now_.whatsnew = mine_.whatsnew;
        for (size_t i = 0; i < mine_.langs.size(); ++i)
            merge_lang(i);
        merge_items();
        for (size_t i = 0; i < names_.size(); ++i) // new ones, and those that others have taken out
            if ((names_[i].before.empty() || names_[i].has_new_texts) && !find_lang(now_, names_[i].now))
                now_.langs.push_back(mine_.langs[i]);
        merge_pair();
        return std::move(written_by_both_);
    }

private:
    const group_t &before_, &mine_;
    group_t &now_;
    std::vector<lang_names> names_; // as the languages of `mine_`
    std::vector<std::string> written_by_both_;

    // The editor adds languages behind the others, and leaves each in its place.
    lang_t before_of(size_t place) const
    {
        return place < before_.langs.size() ? before_.langs[place] : lang_t();
    }

    // One that others have renamed still has its file, or its place.
    lang_t *find_now(const lang_t &was, size_t place)
    {
        if (lang_t *same = find_lang(now_, was.language))
            return same;
        const auto is_new = [this](const lang_t &lang) {
            return !find_lang(before_, lang.language) && !find_lang(mine_, lang.language);
        };
        for (lang_t &lang : now_.langs)
            if (is_new(lang) && !lang.file.empty() && lang.file == was.file)
                return &lang;
        return place < now_.langs.size() && is_new(now_.langs[place]) ? &now_.langs[place] : nullptr;
    }

    void merge_lang(size_t place)
    {
        const lang_t &mine = mine_.langs[place], was = before_of(place);
        lang_t *const now = was.language.empty() ? find_lang(now_, mine.language) : find_now(was, place);
        if (now && !was.language.empty()) {
            if (mine.language != was.language)
                misc_rename_lang(now_, *now, mine.language);
            if (mine.file != was.file)
                now->file = mine.file;
        }
        names_.push_back({was.language, mine.language, now ? now->language : mine.language, false});
    }

    // The two that are shown belong together.
    void merge_pair()
    {
        bool is_other = false;
        for (size_t i = 0; i < mine_.langs.size(); ++i)
            is_other |= mine_.langs[i].edit != before_of(i).edit;
        if (!is_other)
            return;
        for (lang_t &lang : now_.langs)
            lang.edit = false;
        for (size_t i = 0; i < names_.size(); ++i)
            if (lang_t *now = find_lang(now_, names_[i].now))
                now->edit = mine_.langs[i].edit;
    }

    // The editor leaves groups and items in their places, too.
    void merge_items()
    {
        item_index items(now_);
        const item_t none;
        for (size_t i = 0; i < mine_.groups.size(); ++i) {
            const edit_t &group = mine_.groups[i];
            for (size_t j = 0; j < group.items.size(); ++j) {
                const bool is_new = i >= before_.groups.size() || j >= before_.groups[i].items.size();
                merge_item(items, group, is_new ? none : before_.groups[i].items[j], group.items[j]);
            }
        }
    }

    void merge_item(item_index &items, const edit_t &group, const item_t &was, const item_t &mine)
    {
        if (mine.ready == was.ready && mine.langs == was.langs && mine.comments == was.comments)
            return;
        // Texts of one that others have taken out wait there, as those of all that are no longer used.
        item_t gone;
        gone.name = mine.name;
        item_t *const found = items.get_item_ptr(group.name, mine.name), &now = found ? *found : gone;
        if (mine.ready != was.ready)
            now.ready = mine.ready;
        now.changed |= mine.changed;
        for (lang_names &lang : names_) {
            merge_text(&item_t::comments, lang, was, mine, now);
            merge_text(&item_t::langs, lang, was, mine, now);
        }
        if (!found && !(gone.langs.empty() && gone.comments.empty()))
            items.insert_group_item(group.name, mine.name) = gone;
    }

    void merge_text(entries_of entries, lang_names &lang, const item_t &was, const item_t &mine, item_t &now)
    {
        const bool is_comment = entries == &item_t::comments;
        const std::string_view english = is_comment ? "" : std::string_view(mine.name);
        const std::string before = text_of(was.*entries, lang.before, english),
                          theirs = text_of(now.*entries, lang.now, english);
        std::string text = text_of(mine.*entries, lang.mine, english);
        if (text == before || text == theirs || (text.empty() && theirs != before))
            return;
        if (theirs != before && !theirs.empty()) {
            if (is_comment) {
                text += '\n' + theirs;
            } else {
                std::string comment = text_of(now.comments, lang.now, "");
                comment += comment.empty() ? "" : "\n";
                comment += lang_get_string("text", "Others have written:") + (' ' + theirs);
                misc_set_lang_text(now.comments, lang.now, comment, "");
                written_by_both_.push_back(mine.name);
            }
        }
        misc_set_lang_text(now.*entries, lang.now, text, english);
        lang.has_new_texts = true;
    }
};

} // namespace

std::vector<std::string> lang_merge(const group_t &before, const group_t &mine, group_t &now)
{
    return source_merge(before, mine, now).run();
}
