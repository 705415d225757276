/*
 * Checks the settings tree in memory, where an id such as A.B leads through group A to item B.
 * Getters are not mere readers: they create a missing item from the default and may change an
 * item's type, so the order of calls within a test matters. Results come back as codes, and the
 * tests look at the type and value left in the tree as well as at what was returned.
 */
#include "config/kvn_cfg.h"

#include <gtest/gtest.h>

TEST(kvn_cfg, reading_a_missing_item_creates_it_with_the_default)
{
    kvn_cfg cfg;
    // No expected code is -1, so the check below proves that the getter sets the result.
    int result = -1;
    EXPECT_EQ(kvn_cfg_id_get_int(cfg.root, "A.B", 7, &result), 7);
    EXPECT_EQ(result, KVN_CFG_OK);
    // The first call stored its default 7, so the 8 no longer counts.
    EXPECT_EQ(kvn_cfg_id_get_int(cfg.root, "A.B", 8), 7);
    EXPECT_EQ(kvn_cfg_search_item(cfg.root, "A.B")->type, KVN_CFG_TYP_INT);

    // With no default the item is created as a string without a value. The later call finds it
    // still empty and fills it with "later".
    EXPECT_EQ(kvn_cfg_id_get_str(cfg.root, "A.S", nullptr, &result), "");
    EXPECT_EQ(result, KVN_CFG_NO_VALUE);
    EXPECT_EQ(kvn_cfg_search_item(cfg.root, "A.S")->type, KVN_CFG_TYP_STRING);
    EXPECT_EQ(kvn_cfg_id_get_str(cfg.root, "A.S", "later", &result), "later");
    EXPECT_EQ(result, KVN_CFG_OK);

    EXPECT_TRUE(kvn_cfg_id_get_enabled(cfg.root, "A.On", true));
    EXPECT_EQ(kvn_cfg_search_item(cfg.root, "A.On")->type, KVN_CFG_TYP_VOID);
    // Names are case-sensitive, and a search, unlike a getter, creates nothing.
    EXPECT_EQ(kvn_cfg_search_item(cfg.root, "a.b"), nullptr);
    EXPECT_EQ(kvn_cfg_search_item(cfg.root, ""), nullptr);
}

TEST(kvn_cfg, an_item_of_another_type_keeps_its_value)
{
    kvn_cfg cfg;
    int result = 0;
    kvn_cfg_id_set_int(cfg.root, "A", -1);
    // The same 32 bits are read without a sign, so -1 becomes 4294967295.
    EXPECT_EQ(kvn_cfg_id_get_uint(cfg.root, "A", 0), UINT32_MAX);
    // int and uint may take each other's place, and the item changes its type to match. The 64-bit
    // setter below is refused.
    EXPECT_EQ(kvn_cfg_id_set_uint(cfg.root, "A", 5), KVN_CFG_OK);
    EXPECT_EQ(kvn_cfg_search_item(cfg.root, "A")->type, KVN_CFG_TYP_UINT);
    EXPECT_EQ(kvn_cfg_id_set_int64(cfg.root, "A", 6), KVN_CFG_WRONG_TYPE);
    EXPECT_EQ(kvn_cfg_id_set_str(cfg.root, "A", "6"), KVN_CFG_WRONG_TYPE);
    // On a wrong type the caller gets its default, and the item keeps its 5.
    EXPECT_EQ(kvn_cfg_id_get_str(cfg.root, "A", "none", &result), "none");
    EXPECT_EQ(result, KVN_CFG_WRONG_TYPE);
    EXPECT_EQ(kvn_cfg_id_get_int(cfg.root, "A", 0), 5);

    // An id never leads through an item that is no group.
    EXPECT_EQ(kvn_cfg_id_set_str(cfg.root, "A.B", "x"), KVN_CFG_NO_ITEM);
    EXPECT_EQ(kvn_cfg_id_get_str(cfg.root, "A.B", "x", &result), "x");
    EXPECT_EQ(result, KVN_CFG_NO_ITEM);
    // Here the int item itself is the starting point, which gives another code than an id that
    // leads through it.
    EXPECT_EQ(kvn_cfg_id_set_int(*cfg.root.child("A"), "B", 1), KVN_CFG_NO_GROUP_ITEM);
    EXPECT_EQ(kvn_cfg_id_get_int(cfg.root, "A", 0), 5);
}

TEST(kvn_cfg, a_password_stays_enciphered_from_its_first_reading_on)
{
    kvn_cfg cfg;
    int result = 0;
    kvn_cfg_id_set_str(cfg.root, "Password", "abc");
    // Reading the plain string as a password is what turns the item into the crypt type. From then
    // on the string getter and setter are both refused.
    EXPECT_EQ(kvn_cfg_id_get_crypt(cfg.root, "Password", nullptr), "abc");
    EXPECT_EQ(kvn_cfg_search_item(cfg.root, "Password")->type, KVN_CFG_TYP_CRYPT);
    EXPECT_EQ(kvn_cfg_id_get_str(cfg.root, "Password", "", &result), "");
    EXPECT_EQ(result, KVN_CFG_WRONG_TYPE);
    EXPECT_EQ(kvn_cfg_id_set_str(cfg.root, "Password", "x"), KVN_CFG_WRONG_TYPE);
}

TEST(kvn_cfg, translated_texts_read_as_strings)
{
    kvn_cfg cfg;
    kvn_cfg_id_set_lang(cfg.root, "Title", {"menu", "job", "Scan"});
    // As a string the item gives the last of its three parts.
    EXPECT_EQ(kvn_cfg_id_get_str(cfg.root, "Title", nullptr), "Scan");
    EXPECT_EQ(kvn_cfg_id_get_lang(cfg.root, "Title")->group, "job");
    // There is no default to create this item from, so the answer is a null pointer.
    EXPECT_EQ(kvn_cfg_id_get_lang(cfg.root, "Other"), nullptr);
}

// In a small group and in one large enough for its index.
TEST(kvn_cfg, an_unlinked_item_is_gone_and_its_id_free)
{
    for (int size : {1, 1000}) {
        kvn_cfg cfg;
        for (int i = 0; i < size; ++i)
            kvn_cfg_id_set_int(cfg.root, "Group.Item" + std::to_string(i), i);
        kvn_cfg_item &group = *cfg.root.child("Group");
        // Appending directly makes a second Item0, which the setters would not do, as they change
        // the item they find.
        group.append(std::make_unique<kvn_cfg_item>(KVN_CFG_TYP_INT, "Item0")).value = 77;

        std::string last = "Group.Item" + std::to_string(size - 1);
        // With size 1 the last item is Item0 itself, so this also shows that the first of two
        // equal names is found: 0 and not 77.
        EXPECT_EQ(kvn_cfg_id_get_int(cfg.root, last, -1), size - 1);
        EXPECT_EQ(kvn_cfg_unlink_item_by_id(cfg.root, "Group.Item0"), KVN_CFG_OK);
        EXPECT_EQ(kvn_cfg_id_get_int(cfg.root, "Group.Item0", -1), 77); // the next of that name
        EXPECT_EQ(kvn_cfg_unlink_item_by_id(cfg.root, "Group.Item0"), KVN_CFG_OK);
        EXPECT_EQ(kvn_cfg_unlink_item_by_id(cfg.root, "Group.Item0"), KVN_CFG_NO_ITEM);
        EXPECT_EQ(kvn_cfg_id_get_int(cfg.root, "Group.Item0", 5), 5);
        // One item was appended, two were unlinked and the getter above created one again, so the
        // count is back at size.
        EXPECT_EQ(kvn_cfg_group_count(cfg.root, "Group"), static_cast<size_t>(size));

        // A lookup by the old name must fail after this, also where it goes through the index.
        kvn_cfg_search_item(cfg.root, "Group.Item0")->rename("New");
        EXPECT_EQ(kvn_cfg_search_item(cfg.root, "Group.Item0"), nullptr);
        EXPECT_EQ(kvn_cfg_id_get_int(cfg.root, "Group.New", 0), 5);
    }
}

TEST(kvn_cfg, walks_in_the_order_of_the_file)
{
    auto cfg = kvn_cfg_from_mem("int A 1 group B { int C 2 group D { int E 3 } int F 4 } int G 5");
    std::string all, items, groups;
    kvn_cfg_unlink_item_by_id(cfg->root, "G");
    // This walk goes into the groups, giving ABCDEF. The other two stay on one level: the
    // variables of B are C and F without E, and the only group at the top is B.
    kvn_cfg_foreach(cfg->root, [&](kvn_cfg_item &item) { all += item.name(); });
    EXPECT_EQ(kvn_cfg_var_foreach(cfg->root, "B", [&](kvn_cfg_item &item) { items += item.name(); }), 0);
    EXPECT_EQ(kvn_cfg_group_foreach(cfg->root, "", [&](kvn_cfg_item &item) { groups += item.name(); }), 0);
    EXPECT_EQ(all + " " + items + " " + groups, "ABCDEF CF B");
    // The error is found before there is an item to visit, so no function is needed.
    EXPECT_EQ(kvn_cfg_var_foreach(cfg->root, "X", nullptr), KVN_CFG_GROUP_MISSING);
    EXPECT_EQ(kvn_cfg_var_foreach(cfg->root, "A", nullptr), KVN_CFG_NO_GROUP_ITEM);
}
