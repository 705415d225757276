#pragma once

#include "group.h"

// Brings what one user has changed in a source into the same source as others have left it since. `before` is
// the one that his is made of. All that he did not touch stays as the others have it.
//
// Where both have written the same text, his stands and theirs goes into its comment: the English texts where
// that is so. A text counts more than one that was taken out.
std::vector<std::string> lang_merge(const group_t &before, const group_t &mine, group_t &now);
