#include "config/kvn_cfg_text.h"

#include "config/settings_key.h"
#include "temp_folder.h"
#include "user_locale.h"

#include <gtest/gtest.h>
#include <random>

namespace
{

// Everything that a file keeps of a tree, one item a line.
std::string listing(const kvn_cfg_item &group, const std::string &indent = "")
{
    std::string out;
    for (const auto &item : group.children())
        if (!item->unlinked())
            out += indent + std::to_string(item->type) + " >" + item->name() + "< " +
                   kvn_cfg_get_val_str(*item) + "\n" + listing(*item, indent + "  ");
    return out;
}

std::string read(const char *text)
{
    auto cfg = kvn_cfg_from_mem(text);
    return cfg ? listing(cfg->root) : "syntax error";
}

} // namespace

TEST(kvn_cfg_text, writes_the_layout_that_other_programs_read)
{
    kvn_cfg cfg;
    kvn_cfg_id_set_int(cfg.root, "A.B", 5);
    kvn_cfg_id_set_double(cfg.root, "A.Half", -2.5);
    kvn_cfg_id_set_str(cfg.root, "A.My Group.Text", "a\nb\n\"c\"");
    kvn_cfg_id_set_str(cfg.root, "A.Long", std::string(1100, 'x').c_str());
    kvn_cfg_id_set_str(cfg.root, "A.Empty", nullptr);
    kvn_cfg_id_set_lang(cfg.root, "Title", {"", "job", "Scan"});
    kvn_cfg_id_set_lang(cfg.root, "Title2", {"menu", "job", "Scan"});
    kvn_cfg_add_handle(cfg.root, "Quick mode", KVN_CFG_TYP_ENABLE);
    kvn_cfg_get_handle(cfg.root, "item-a");
    kvn_cfg_id_set_uint64(cfg.root, "int", UINT64_MAX);
    EXPECT_EQ(kvn_cfg_write_text(cfg), "/* do not edit */\n"
                                       "version=1\n"
                                       "group  \"A\" {\n"
                                       "  int B 5\n"
                                       "  double Half -2.500000\n"
                                       "  group  \"My Group\" {\n"
                                       "    string Text   \"a\\n\"\n"
                                       "                  \"b\\n\"\n"
                                       "                  \"\\\"c\\\"\"\n"
                                       "  }  /*  \"My Group\" */\n"
                                       "  string Long   \"" +
                                           std::string(1024, 'x') +
                                           "\"\n"
                                           "                \"" +
                                           std::string(76, 'x') +
                                           "\"\n"
                                           "  string Empty  \"\"\n"
                                           "}  /*  \"A\" */\n"
                                           "lang Title  lang_get_string( \"job\",  \"Scan\")\n"
                                           "lang Title2  lang_get( \"menu\",  \"job\",  \"Scan\")\n"
                                           "enable \"Quick mode\"\n"
                                           "void \"item-a\"\n"
                                           "uint64 \"int\" 18446744073709551615\n");
    EXPECT_EQ(cfg.groups, 2u);
    EXPECT_EQ(cfg.elements, 12u);
}

TEST(kvn_cfg_text, reads_what_people_write)
{
    struct {
        const char *text, *items;
    } cases[] = {
        {"/* do not edit */\nversion=1\n", ""},
        {"int A -0x10 int B -010 uint C -5 int D string int64 E -9223372036854775808",
         "2 >A< 16\n2 >B< -8\n3 >C< 5\n2 >D< 6\n4 >E< -9223372036854775808\n"},
        {"double A -2.5 // half\nstr B \"one \" \n \"two\"", "7 >A< -2.500000\n6 >B< \"one two\"\n"},
        {"My { group \"Own one\" { int enable 1 } } disable X", "8 >My< group\n  8 >Own one< group\n"
                                                                "    2 >enable< 1\n12 >X< unknown\n"},
        {"lang T lang_get_string(\"g\", \"t\") int A 1 # 10 \"x.c\" 1\r\nint B 2",
         "10 >T< lang_get(\"\", \"g\", \"t\")\n2 >A< 1\n2 >B< 2\n"},
        {"group A { int B 1", "8 >A< group\n  2 >B< 1\n"},
        // A brace too many costs nothing of what follows it.
        {"group A { int B 1 } }\n int C 2", "8 >A< group\n  2 >B< 1\n2 >C< 2\n"},
        {"double A 2", "syntax error"},
        {"persistent ro int A 5", "syntax error"},
        {"string A", "syntax error"},
        {"int A 5 /* never closed\nint B 6", "syntax error"},
        {"string A \"cut", "syntax error"},
        {"version 1", "syntax error"},
        {"int A 5; int B 6", "syntax error"},
    };
    for (const auto &[text, items] : cases)
        EXPECT_EQ(read(text), items) << text;
    EXPECT_EQ(read(std::string(100'000, '{').insert(0, "a").c_str()), "syntax error");
    std::string deep;
    for (int i = 0; i < 100'000; ++i)
        deep += "a{";
    EXPECT_EQ(read(deep.c_str()), "syntax error");
}

TEST(kvn_cfg_text, numbers_keep_their_point_in_every_country)
{
    temp_folder folder;
    ASSERT_TRUE(use_locale(folder, "de_DE"));
    EXPECT_EQ(read("double A 1234567.5 int B 1234567"), "7 >A< 1234567.500000\n2 >B< 1234567\n");
}

TEST(kvn_cfg_text, keeps_the_marks_of_a_declaration_for_its_readers)
{
    auto cfg =
        kvn_cfg_from_mem("version=2 content_version=3 ro persistent int A 5 editable int B 5 rw int C 5");
    EXPECT_EQ(cfg->version, 2);
    EXPECT_EQ(cfg->content_version, 3);
    const kvn_cfg_item &a = *cfg->root.child("A"), &b = *cfg->root.child("B");
    EXPECT_EQ(a.access, 4);
    EXPECT_EQ(a.storage_class, 1);
    EXPECT_EQ(a.mask, 0u);
    EXPECT_EQ(b.mask, 2u);
    EXPECT_EQ(cfg->root.child("C")->access, 6);
    EXPECT_EQ(kvn_cfg_write_text(*cfg),
              "/* do not edit */\nversion=2\ncontent_version=3\nint A 5\nint B 5\nint C 5\n");
}

TEST(kvn_cfg_text, whatever_is_typed_reads_back_the_same)
{
    temp_folder folder;
    settings_key_set_file((folder / "key").c_str());
    std::mt19937_64 random(7);
    const std::string characters = "aZ09 _-+.=\"\\/*#'\n\r\t$({},;\a\x01\x7f\xc3\xa4";
    auto text = [&](size_t most) {
        std::string out(random() % (most + 1), ' ');
        for (char &c : out)
            c = characters[random() % characters.size()];
        return out;
    };
    auto name = [&] {
        const char *special[] = {"int", "version", "enable", "lang_get", "group",
                                 "*/",  "/*",      "rw",     "local",    ""};
        return random() % 4 ? text(8) : special[random() % std::size(special)];
    };
    auto value = [&](KVN_CFG_TYP type) -> kvn_cfg_item::value_type {
        switch (type) {
        case KVN_CFG_TYP_CHAR: return static_cast<char>(random());
        case KVN_CFG_TYP_INT: return static_cast<int32_t>(random());
        case KVN_CFG_TYP_UINT: return static_cast<uint32_t>(random());
        case KVN_CFG_TYP_INT64: return static_cast<int64_t>(random());
        case KVN_CFG_TYP_UINT64: return static_cast<uint64_t>(random());
        case KVN_CFG_TYP_DOUBLE:
            return static_cast<double>(static_cast<int64_t>(random())) / (random() >> (random() % 60));
        case KVN_CFG_TYP_STRING:
        case KVN_CFG_TYP_CRYPT: return text(random() % 20 ? 30 : 5000);
        case KVN_CFG_TYP_LANG: return kvn_cfg_lang_text{text(5), text(5), text(50)};
        default: return {};
        }
    };
    for (int tree = 0; tree < 100; ++tree) {
        kvn_cfg cfg;
        std::vector<kvn_cfg_item *> groups = {&cfg.root};
        for (int i = 0; i < 100; ++i) {
            auto type = static_cast<KVN_CFG_TYP>(random() % 13);
            auto item = std::make_unique<kvn_cfg_item>(type, name());
            item->value = value(type);
            kvn_cfg_item &added = groups[random() % groups.size()]->append(std::move(item));
            if (type == KVN_CFG_TYP_GROUP)
                groups.push_back(&added);
        }
        std::string written = kvn_cfg_write_text(cfg);
        auto again = kvn_cfg_from_mem(written);
        ASSERT_TRUE(again) << written;
        EXPECT_EQ(listing(again->root), listing(cfg.root));
        EXPECT_EQ(kvn_cfg_write_text(*again), written);
    }
}
