#include "config/kvn_cfg.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace
{

constexpr size_t LARGE_GROUP = 16; // from here on, looking through all children costs more than an index

size_t hash_of(std::string_view name) { return std::hash<std::string_view>()(name); }

} // namespace

void kvn_cfg_item::name_index::add(kvn_cfg_item &item)
{
    size_t hash = hash_of(item.name_), at = hash;
    while (slots[at & (slots.size() - 1)].item)
        ++at;
    slots[at & (slots.size() - 1)] = {hash, &item};
    ++used;
}

const kvn_cfg_item::name_index &kvn_cfg_item::index() const
{
    if (!index_) {
        index_ = std::make_unique<name_index>();
        index_->slots.resize(std::bit_ceil(2 * children_.size()));
        for (const auto &item : children_)
            if (!item->unlinked_)
                index_->add(*item);
    }
    return *index_;
}

kvn_cfg_item *kvn_cfg_item::child(std::string_view name) const
{
    if (children_.size() < LARGE_GROUP) {
        auto found = std::ranges::find_if(
            children_, [name](const auto &item) { return !item->unlinked_ && item->name_ == name; });
        return found == children_.end() ? nullptr : found->get();
    }
    const std::vector<name_index::slot> &slots = index().slots;
    size_t hash = hash_of(name);
    for (size_t at = hash;; ++at) {
        const auto &[its_hash, item] = slots[at & (slots.size() - 1)];
        if (!item || (its_hash == hash && !item->unlinked_ && item->name_ == name))
            return item;
    }
}

kvn_cfg_item &kvn_cfg_item::append(std::unique_ptr<kvn_cfg_item> item)
{
    kvn_cfg_item &added = *children_.emplace_back(std::move(item));
    added.parent_ = this;
    if (index_ && index_->used * 2 < index_->slots.size())
        index_->add(added);
    else
        index_.reset(); // half full: a larger one is made when it is needed
    return added;
}

void kvn_cfg_item::rename(std::string name)
{
    if (parent_)
        parent_->index_.reset();
    name_ = std::move(name);
}

std::vector<std::unique_ptr<kvn_cfg_item>> kvn_cfg_item::clear()
{
    index_.reset();
    return std::exchange(children_, {});
}
