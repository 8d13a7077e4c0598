/*
 * Finds pages by index and indices by object number. Construction settles the page count, taking
 * plausible stated counts as they are and counting kids elsewhere. A search then goes down from
 * the root, and each level turns the index into one within the chosen kid. Found object numbers
 * and running totals are kept for later searches, while depth limits and one budget for counting
 * and deep searches bound the work on circular or tangled trees.
 */
#include "pdf/core/objects/page_tree.h"

#include <algorithm>

#include "base/limits.h"
#include "pdf/core/objects/document.h"

namespace pdf {
namespace {

using base::limits::kMaxPageCount;

// No sound tree is deeper, so only deeper searches draw on the budget.
constexpr int kUsualDepth = 16;

}  // namespace

PageTree::PageTree(CJXQPDF_Document& document) : document_(document), budget_(base::limits::kPageTreeSteps) {
  page_numbers_.resize(CountPages());
}

CJXQPDF_Dictionary* PageTree::RootNode() const {
  return document_.GetRoot() ? document_.GetRoot()->GetDictFor("Pages") : nullptr;
}

int PageTree::CountPages() {
  CJXQPDF_Dictionary* root = RootNode();
  if (!root) return 0;
  if (!root->KeyExist("Kids")) {
    if (root->GetIntegerFor("Count") == 0) return 1;  // "Pages" is itself the page
    // The empty array marks the root as a branch. Without it FindPageInTree() would take the root
    // for page 0.
    root->GetOrCreateArrayFor("Kids", &document_);
  }
  return CountPagesInTree(*root, 0);
}

int PageTree::CountPagesInTree(CJXQPDF_Dictionary& node, int depth) {
  if (depth > base::limits::kMaxPageCountDepth) return 0;
  if (const int stated = node.GetIntegerFor("Count"); stated > 0 && stated <= kMaxPageCount) return stated;

  const CJXQPDF_Array* kids = node.GetArrayFor("Kids");
  // A node is gone through once, so a circle adds nothing and ends here. A branch already counted
  // with pages answers by its "Count" above.
  if (!kids || !counted_.insert(&node).second) return 0;
  int count = 0;
  for (size_t i = 0; i < kids->size() && budget_.Spend(); ++i) {
    CJXQPDF_Dictionary* kid = kids->GetDictAt(i);
    if (!kid || kid == &node) continue;
    count = std::min(count + (kid->KeyExist("Kids") ? CountPagesInTree(*kid, depth + 1) : 1), kMaxPageCount);
  }
  // Stored so that FindKid() gets the same number later without counting again.
  node.SetIntegerFor("Count", count);
  return count;
}

CJXQPDF_Dictionary* PageTree::GetPage(int index) {
  if (index < 0 || index >= GetPageCount()) return nullptr;
  if (page_numbers_[index] != 0) {
    return As<CJXQPDF_Dictionary>(document_.GetIndirectObject(page_numbers_[index]));
  }
  CJXQPDF_Dictionary* page = FindPageInTree(index);
  // A page without an object number leaves 0 here, so it is searched for each time.
  if (page) page_numbers_[index] = page->GetObjNum();
  return page;
}

CJXQPDF_Dictionary* PageTree::FindPageInTree(int index) {
  CJXQPDF_Dictionary* node = RootNode();
  for (int depth = 0; node; ++depth) {
    const CJXQPDF_Array* kids = node->GetArrayFor("Kids");
    // A node without kids is a page, and the index must have come down to 0 by now.
    if (!kids) return index == 0 ? node : nullptr;
    if (depth >= base::limits::kMaxPageSearchDepth || (depth > kUsualDepth && !budget_.Spend())) break;
    node = FindKid(*node, *kids, index);
  }
  return nullptr;
}

// The kid that has the node's page `index`, which becomes the index within that kid.
CJXQPDF_Dictionary* PageTree::FindKid(const CJXQPDF_Dictionary& node, const CJXQPDF_Array& kids, int& index) {
  std::vector<int>& counts = running_counts_[&kids];
  // Stops at the first total beyond the index, so the kids behind it are not loaded.
  while (counts.size() < kids.size() && (counts.empty() || counts.back() <= index)) {
    CJXQPDF_Dictionary* kid = kids.GetDictAt(counts.size());
    int pages = 1;  // also for a kid that is lost: the pages behind it keep their places
    if (kid == &node) {
      pages = 0;
    } else if (kid && kid->KeyExist("Kids")) {
      pages = CountPagesInTree(*kid, 1);
    }
    counts.push_back((counts.empty() ? 0 : counts.back()) + pages);
  }

  // Kids with 2, 0 and 3 pages have the totals 2, 2, 5. Index 3 finds position 2 and becomes 3 - 2
  // = 1. Index 2 also lands there, past the empty kid.
  const size_t position = std::ranges::upper_bound(counts, index) - counts.begin();
  if (position == counts.size()) return nullptr;
  if (position > 0) index -= counts[position - 1];
  return kids.GetDictAt(position);
}

int PageTree::GetPageIndex(uint32_t object_number) {
  if (object_number == 0) return -1;
  if (const auto known = indices_.find(object_number); known != indices_.end()) return known->second;
  while (indexed_ < GetPageCount()) {
    // Moves on before the page is looked at, so a later call resumes behind it. Pages passed on
    // the way go into `indices_`, where emplace keeps the first index of a page that occurs twice.
    const int index = indexed_++;
    const CJXQPDF_Dictionary* page = GetPage(index);
    if (!page) continue;
    indices_.emplace(page->GetObjNum(), index);
    if (page->GetObjNum() == object_number) return index;
  }
  return -1;
}

}  // namespace pdf
