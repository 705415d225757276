/*
 * Checks the tree that a parsed script leaves in memory: finding items, taking them out, reading
 * and writing their numbers, and storing values in declared variables. Each test loads a short
 * text and works on the resulting script directly. Items know their parent and are owned by it
 * until they are unlinked, and variables are found by type and id together.
 */
#include "script/kvn_script.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

kvn_script_ptr load(const char *text) { return kvn_script_load_from_mem(text, "test"); }

} // namespace

TEST(kvn_script, an_item_is_found_by_its_id_parents_first)
{
    const kvn_script_ptr script = load("item vbox { item hbox \"a\" { item label \"b\" { x = 1; } } }"
                                       "item label \"b\" { x = 2; }");
    kvn_script_item *found = kvn_script_search_item(script->root, "b");
    ASSERT_TRUE(found);
    // The nested b has x = 1 and the outer one x = 2, so 1 shows that the search goes down into
    // the first item before it turns to the second.
    EXPECT_EQ(kvn_script_get_int(*found, "x", 0), 1);
    EXPECT_EQ(kvn_script_item_search_parent_by_id(*found, "a")->element, "hbox");
    EXPECT_FALSE(kvn_script_item_search_parent_by_id(*found, "c"));
    // A search from an item leaves its neighbours out.
    EXPECT_FALSE(kvn_script_search_item(*script->root.children[1], "a"));
}

TEST(kvn_script, an_item_taken_out_leaves_its_neighbours)
{
    const kvn_script_ptr script = load("item a { } item b { item c { } } item d { }");
    // The item passes to the caller together with its children and loses its parent. Its neighbour
    // moves up, so d is found at index 1 afterwards.
    const std::unique_ptr<kvn_script_item> out = kvn_script_item_unlink(*script->root.children[1]);
    EXPECT_EQ(out->children.size(), 1u);
    EXPECT_FALSE(out->parent);
    ASSERT_EQ(script->root.children.size(), 2u);
    EXPECT_EQ(script->root.children[1]->id, "d");
}

TEST(kvn_script, numbers_are_read_from_any_text)
{
    // Digits at the start of a text count and the rest is ignored, so "12mm" reads as 12 and "mm"
    // as 0. The default 7 is for a missing attribute, not for one without digits.
    const kvn_script_ptr script = load("item a { n = \"12mm\"; word = mm; half = 0.5; n = 13; }");
    kvn_script_item &item = *script->root.children[0];
    EXPECT_EQ(kvn_script_get_int(item, "n", 7), 12);
    EXPECT_EQ(kvn_script_get_int(item, "word", 7), 0);
    EXPECT_EQ(kvn_script_get_int(item, "none", 7), 7);
    EXPECT_EQ(kvn_script_get_double(item, "half", 7), 0.5);
    kvn_script_set_int(item, "n", 5); // the first of that name counts
    EXPECT_EQ(kvn_script_get_int(item, "n", 7), 5);
}

TEST(kvn_script, a_variable_holds_what_its_declaration_allows)
{
    const kvn_script_ptr script = load("variable \"string-t\" \"x\"; variable \"kvn-cfg-t\" \"x\";");
    EXPECT_EQ(kvn_script_var_set(*script, "string-t", "x", std::make_shared<std::string>("new")), 0);
    EXPECT_EQ(*kvn_script_var_as<std::string>(*script, "string-t", "x"), "new");

    // The first declaration of an id decides what it holds.
    EXPECT_EQ(kvn_script_var_set(*script, "kvn-cfg-t", "x", std::make_shared<int>()), 0);
    // The id x was first declared as a string, so the int cannot be read back under the other
    // type, although setting it returned 0 and left no error.
    EXPECT_FALSE(kvn_script_var_get(*script, "kvn-cfg-t", "x"));
    EXPECT_TRUE(script->errors.empty());
    // An id is not enough: x exists, but not with this type, so the call returns 1 and notes an
    // error in the script.
    EXPECT_EQ(kvn_script_var_set(*script, "drx-par-t", "x", nullptr), 1);
    EXPECT_THAT(script->errors, ElementsAre("ERROR: set var >x< typ >drx-par-t< not found"));
}
