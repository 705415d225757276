#include "config/kvn_cfg.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr size_t LARGE_GROUP = 16; // from here on, looking through all children costs more than an index

} // namespace

kvn_cfg_item *kvn_cfg_item::child(std::string_view name) const
{
    if (children_.size() < LARGE_GROUP) {
        auto found = std::ranges::find_if(
            children_, [name](const auto &item) { return !item->unlinked_ && item->name_ == name; });
        return found == children_.end() ? nullptr : found->get();
    }
    if (!index_) {
        index_ = std::make_unique<name_index>();
        index_->first.reserve(children_.size());
        for (const auto &item : children_)
            if (!item->unlinked_ && !index_->first.emplace(item->name_, item.get()).second)
                index_->has_doubles = true;
    }
    auto found = index_->first.find(name);
    return found == index_->first.end() ? nullptr : found->second;
}

kvn_cfg_item &kvn_cfg_item::append(std::unique_ptr<kvn_cfg_item> item)
{
    kvn_cfg_item &added = *children_.emplace_back(std::move(item));
    added.parent_ = this;
    if (index_ && !index_->first.emplace(added.name_, &added).second)
        index_->has_doubles = true;
    return added;
}

void kvn_cfg_item::rename(std::string name)
{
    if (parent_)
        parent_->index_.reset();
    name_ = std::move(name);
}

void kvn_cfg_item::unlink()
{
    if (parent_ && parent_->index_ && !unlinked_) {
        if (parent_->index_->has_doubles)
            parent_->index_.reset(); // another item may now be the first of that name
        else
            parent_->index_->first.erase(name_);
    }
    unlinked_ = true;
}

std::vector<std::unique_ptr<kvn_cfg_item>> kvn_cfg_item::clear()
{
    index_.reset();
    return std::exchange(children_, {});
}
