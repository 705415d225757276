#include "imgmng/img_current.h"

#include "scan/img_list.h"
#include "temp_folder.h"

#include <gtest/gtest.h>
#include <sstream>

namespace
{

// Pages are letters, and steps are words:
//
//     +x +xy +-   a page, a sheet or a place holder comes, where it was told to go
//     !x          a single scan takes the place of the current page, whatever is set
//     @x ~x       somebody turns to that page, or to its name
//     >xe *xe     another program puts page e behind x, or in place of it
//     types       he is at work, while others come; "clicks": for a moment
//     asks        somebody asks for the next page; "asks:7": program 7 does
//     :7          program 7 gives a command
//     delete back insert replace append
class story
{
public:
    explicit story(const std::string &pages)
    {
        for (const char name : pages)
            put({}, {name});
    }

    void step(const std::string &word)
    {
        using namespace std::chrono_literals;
        const std::string names = word.substr(1);
        if (word[0] == '+' || word[0] == '!')
            put(current_.next(word[0] == '!' ? PUT_REPLACE : 0), names);
        else if (word[0] == '@' || word[0] == '~')
            current_.turn(slot_of(names), word[0] == '~');
        else if (word[0] == '>')
            file_list_insert(*list_, slot_of(names.substr(0, 1)), false, new_page(names[1]));
        else if (word[0] == '*')
            file_list_set_data(*list_, slot_of(names.substr(0, 1)), new_page(names[1]));
        else if (word[0] == ':')
            current_.follow(unsigned(names[0] - '0'));
        else if (word == "types" || word == "clicks")
            current_.work(word == "types" ? 100s : 0s);
        else if (word.starts_with("asks"))
            current_.expect(word.size() > 4 ? unsigned(word[5] - '0') : 0);
        else if (word == "delete")
            remove();
        else if (word == "back")
            put(current_.deleted(), deleted_);
        else
            current_.set_mode(word == "insert" ? PUT_INSERT : word == "replace" ? PUT_REPLACE : PUT_APPEND);
    }

    std::string pages() const // the current one in brackets
    {
        std::string all;
        file_list_foreach(*list_, 0, [&](int slot, const std::string &data) {
            all += slot == current_.page() ? '[' + name_of(data) + ']' : name_of(data);
            return 0;
        });
        return all;
    }

private:
    const temp_folder folder_;
    const std::shared_ptr<file_list> list_ =
        file_list_create((folder_ / "list").c_str(), sizeof(img_list_entry), sizeof(img_list_head));
    img_current current_{list_};
    std::string deleted_;

    static std::string name_of(const std::string &data)
    {
        return img_list_text(img_list_record<img_list_entry>(data).image);
    }

    std::string new_page(char name) const
    {
        auto head = img_list_record<img_list_head>(file_list_get_head_data(*list_));
        img_list_entry entry = {};
        entry.brought_by = ++head.trans_count;
        entry.image[0] = name;
        file_list_set_head_data(*list_, img_list_data(head));
        return std::string(img_list_data(entry));
    }

    int slot_of(const std::string &name) const
    {
        int found = 0;
        file_list_foreach(*list_, 0, [&](int slot, const std::string &data) {
            found = name_of(data) == name ? slot : 0;
            return found;
        });
        return found;
    }

    void put(img_place to, const std::string &names)
    {
        const int mode = names == "-" ? 0 : to.mode; // as img_store tells it
        for (const char name : names) {
            const std::string data = new_page(name);
            if (to.mode == PUT_REPLACE && to.slot)
                file_list_set_data(*list_, to.slot, data);
            else if (to.mode == PUT_INSERT && to.slot)
                to.slot = file_list_insert(*list_, to.slot, to.before, data);
            else
                to.slot = file_list_append(*list_, data);
            to.mode = PUT_INSERT;
            to.before = false;
        }
        current_.changed(to.slot, mode, int(names.size()));
    }

    void remove()
    {
        const int slot = current_.page(), behind = file_list_prev(*list_, slot);
        deleted_ = name_of(file_list_get_data(*list_, slot));
        file_list_del(*list_, slot);
        current_.changed(0, 0, 0);
        current_.remove(slot, behind);
    }
};

} // namespace

TEST(img_current, knows_the_current_page_and_where_the_next_one_goes)
{
    static constexpr struct {
        const char *pages, *steps, *end;
    } STORIES[] = {
        // what has come is the current page, at once
        {"", "+a", "[a]"},
        {"abc", "@a +d", "abc[d]"},
        {"abc", "@a +-", "abc[-]"},
        {"abc", "@b +d delete", "ab[c]"},
        // one behind the other, until somebody turns to another page
        {"abc", "insert @a +d +ef", "ade[f]bc"},
        {"abc", "insert @a +d @c +e", "adbc[e]"},
        {"abc", "insert @a +d delete +e", "a[e]bc"},
        {"abc", "insert @a +- delete +-", "a[-]bc"},
        {"abc", "insert @a delete +d", "b[d]c"},
        // each takes the place of the next one, and none that has just come goes for it
        {"abcd", "replace @b +x +y +z", "axy[z]"},
        {"abcd", "replace @c +x +y +z", "abxy[z]"},
        {"abcd", "replace @b +x @a @x +y", "a[y]cd"},
        {"abcd", "replace @b +x @x +y", "ax[y]d"},
        {"abcd", "replace @a +x +y @x +z", "[z]ycd"},
        {"abcd", "replace @a +x +y ~x +z", "xy[z]d"},
        {"abcd", "replace @b +- +x", "a[x]cd"},
        {"abcd", "replace @b +x append +y", "axcd[y]"},
        {"abcd", "@b !x !y", "a[y]cd"},
        {"abcd", "replace @b +x >xe +y +z", "axey[z]"},
        {"ab", "replace @b +x >xe +y", "axe[y]"},
        {"abc", "replace @b >ce +x +y +z", "axye[z]"},
        {"abcd", "replace @b +x *de +y +z", "axye[z]"},
        // nor does a good one for a page that was deleted
        {"abcd", "replace @b delete +x +y", "ax[y]d"},
        {"abcd", "replace @a delete +x", "[x]bcd"},
        {"abcd", "replace @d delete +x", "abc[x]"},
        {"abcd", "replace @b delete @d +x", "ac[x]"},
        {"abcd", "@b delete replace +x", "a[x]d"},
        // it comes back to its place, unless he has gone elsewhere
        {"abc", "@b delete back", "a[b]c"},
        {"abc", "@a delete back", "[a]bc"},
        {"abc", "@c delete back", "ab[c]"},
        {"abc", "@a delete @c back", "bc[a]"},
        {"abcd", "replace @b delete back +x", "ab[x]d"},
        // who types keeps his page; who asks for the next one has done with it
        {"abc", "@b types +d clicks +e", "a[b]cde"},
        {"abc", "@b types asks +d", "abc[d]"},
        {"abc", "insert @b types +d +e @c asks +f", "abdec[f]"},
        {"abcd", "@b types +e !x", "a[x]cde"},
        // and a program works on the page that it has asked for
        {"abc", "@b asks:7 types +d :7 delete", "ab[c]"},
        {"abc", "@b asks:7 types +d :8 delete", "a[c]d"},
        {"abc", "@b asks:7 types +d @a :7 delete", "[b]cd"},
    };
    for (const auto &[pages, steps, end] : STORIES) {
        story told(pages);
        std::istringstream words(steps);
        for (std::string word; words >> word;)
            told.step(word);
        EXPECT_EQ(told.pages(), end) << pages << ": " << steps;
    }
}
