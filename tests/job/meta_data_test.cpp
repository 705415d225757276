/*
 * Checks how the choice in a meta data combo turns into the one function that finalize calls. The
 * choice is looked up in the finalize configuration among the sets of the combo's kind, and the
 * chosen set is copied under a fixed function name.
 */
#include "job/meta_data_combo.h"
#include "job_script.h"

namespace
{

clv_index_entry set(const char *function, const char *variable, const char *body, unsigned kind)
{
    clv_index_entry entry;
    entry.func = function;
    entry.var = variable;
    entry.body = body;
    entry.wise = kind;
    return entry;
}

} // namespace

TEST(meta_data_combo, the_jobs_choice_becomes_the_function_that_finalize_calls)
{
    clv_index_list sets{set("first", "v1", "1", INDEX_COMBO_PDF_META_DATA_SET),
                        set("other", "v2", "2", INDEX_COMBO_TIF_META_DATA_SET),
                        set("second", "v3", "3", INDEX_COMBO_PDF_META_DATA_SET)};
    // The chosen set is hidden, but its copy in the list must not be.
    sets[2].hide = 1;
    const meta_data_combo combo{INDEX_COMBO_PDF_META_DATA_SET, true, "Finalize.A", "Finalize.B"};
    auto finalize = kvn_cfg_from_mem("");

    // With nothing stored, the first set of the right kind is taken.
    EXPECT_EQ(clv_meta_data_combo_get_set(combo, sets, finalize.get()), &sets[0]);
    kvn_cfg_id_set_str(finalize->root, "Finalize.B", "v3");
    clv_index_list list;
    EXPECT_TRUE(clv_meta_data_combo_get_function_list(combo, sets, finalize.get(), list));
    EXPECT_EQ(list[0].func, "__func_mpage_meta_data_set__");
    EXPECT_EQ(list[0].body, "3");
    EXPECT_EQ(list[0].call_typ, PRINTF_META_DATA_FILE);
    EXPECT_EQ(list[0].hide, 0);
    // Found by its variable under Finalize.B, the choice is stored by function name under
    // Finalize.A.
    EXPECT_EQ(kvn_cfg_id_get_str(finalize->root, "Finalize.A", ""), "second");

    EXPECT_FALSE(clv_meta_data_combo_get_function_list(combo, {}, finalize.get(), list));
    // Without sets the result is false, yet an empty set is still appended.
    EXPECT_EQ(list[1].body, "<NoMetaDataSet></NoMetaDataSet>");
}
