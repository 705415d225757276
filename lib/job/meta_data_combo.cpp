#include "job/meta_data_combo.h"

#include <algorithm>

namespace
{

// Finalize and the image manager call the functions by these names.
struct kind_row {
    unsigned kind;
    int call_typ;
    const char *name, *mpage_name;
};
constexpr kind_row KINDS[] = {
    {INDEX_COMBO_PDF_META_DATA_SET, PRINTF_META_DATA_FILE, "meta_data_set__", "mpage_meta_data_set__"},
    {INDEX_COMBO_TIF_META_DATA_SET, PRINTF_TAG_DATA_FILE, "tag_data_set__", "mpage_tag_data_set__"},
    {INDEX_COMBO_TESS_META_DATA_SET, INDEX_CALL_PRINTF_DATA_FILE, "tesseract_data_set__",
     "tesseract_data_set__"},
    {INDEX_COMBO_TESS_MPAGE_META_DATA_SET, INDEX_CALL_PRINTF_DATA_FILE, "mpage_tesseract_data_set__",
     "mpage_tesseract_data_set__"},
};

const kind_row &row_of(const meta_data_combo &combo)
{
    auto row = std::find_if(std::begin(KINDS), std::end(KINDS),
                            [&](const kind_row &other) { return combo.kind & other.kind; });
    return row == std::end(KINDS) ? KINDS[0] : *row;
}

std::string stored(kvn_cfg *finalize, const char *id)
{
    kvn_cfg_item *item = finalize && id ? kvn_cfg_search_item(finalize->root, id) : nullptr;
    return item ? kvn_cfg_id_get_str(finalize->root, id, "") : "";
}

} // namespace

std::vector<const clv_index_entry *> clv_meta_data_combo_get_sets(const meta_data_combo &combo,
                                                                  const clv_index_list &sets)
{
    std::vector<const clv_index_entry *> found;
    for (const clv_index_entry &entry : sets)
        if (entry.wise & combo.kind && !entry.func.empty() && !entry.var.empty())
            found.push_back(&entry);
    return found;
}

const clv_index_entry *clv_meta_data_combo_get_set(const meta_data_combo &combo, const clv_index_list &sets,
                                                   kvn_cfg *finalize)
{
    std::string chosen = stored(finalize, combo.cfg_id);
    if (chosen.empty())
        chosen = stored(finalize, combo.fallback_id);
    auto found = clv_meta_data_combo_get_sets(combo, sets);
    auto entry = std::find_if(found.begin(), found.end(), [&](const clv_index_entry *other) {
        return other->func == chosen || other->var == chosen; // older jobs kept the variable
    });
    return entry != found.end() ? *entry : found.empty() ? nullptr : found[0];
}

void clv_meta_data_combo_set_entry_by_string(const meta_data_combo &combo, kvn_cfg &finalize,
                                             const std::string &function)
{
    if (combo.cfg_id)
        kvn_cfg_id_set_str(finalize.root, combo.cfg_id, function.c_str());
}

bool clv_meta_data_combo_get_function_list(const meta_data_combo &combo, const clv_index_list &sets,
                                           kvn_cfg *finalize, clv_index_list &list)
{
    const kind_row &row = row_of(combo);
    const std::string name = combo.mpage ? row.mpage_name : row.name;
    const clv_index_entry *set = clv_meta_data_combo_get_set(combo, sets, finalize);
    clv_index_entry entry;
    if (set) {
        entry = *set;
        entry.hide = 0;
        entry.wise = 0;
        if (finalize)
            clv_meta_data_combo_set_entry_by_string(combo, *finalize, set->func);
    } else {
        entry.var = "__var_" + name;
        entry.index_typ = INDEX_BUILTIN;
        entry.data_typ = INDEX_INT_FUNCTION;
        // Where the body is statements, no statement writes nothing.
        entry.body = row.call_typ == INDEX_CALL_PRINTF_DATA_FILE ? "\n" : "<NoMetaDataSet></NoMetaDataSet>";
    }
    entry.func = "__func_" + name;
    entry.call_typ = row.call_typ;
    clv_index_list_append(list, std::move(entry));
    return set;
}
