/*
 * Looks up one name in a name tree or lists all its entries. Both walks go down through "Kids" to
 * leaves whose "Names" arrays alternate name and value. They stop at a maximum depth and remember
 * where they have been, so damaged trees with circles come to an end.
 */
#include "pdf/core/navigation/name_tree.h"

#include <algorithm>
#include <unordered_set>

#include "base/limits.h"
#include "pdf/core/objects/document.h"

namespace {

bool IsWithinLimits(const CJXQPDF_Dictionary& node, std::string_view key) {
  const CJXQPDF_Array* limits = node.GetArrayFor("Limits");
  if (!limits) return true;
  // Limits in reverse order are accepted. The braces select the overload of minmax that returns
  // copies, so nothing refers to the temporaries afterwards.
  const auto [lowest, highest] = std::minmax({limits->GetConstStringAt(0), limits->GetConstStringAt(1)});
  return key >= lowest && key <= highest;
}

// The index in match adds up over the leaves searched: after a leaf of 4 entries without the key,
// a hit on the second entry of the next gives 4 + 1 = 5. Subtrees skipped by their limits add
// nothing.
struct NameSearch {
  void Search(const CJXQPDF_Dictionary* node, int depth) {
    if (!node || depth > base::limits::kMaxNameTreeDepth || !IsWithinLimits(*node, key)) return;
    CJXQPDF_Array* names = node->GetArrayFor("Names");
    const CJXQPDF_Array* list = names ? names : node->GetArrayFor("Kids");
    if (!list || !visited.insert(list).second) return;
    if (names) return SearchLeaf(*names);
    for (size_t i = 0; i < list->size() && !match.value; ++i) Search(list->GetDictAt(i), depth + 1);
  }

  void SearchLeaf(CJXQPDF_Array& names) {
    const size_t count = names.size() / 2;
    // Counts on sorted names and stops at the first one above the key. A last name without a value
    // is not looked at.
    for (size_t i = 0; i < count && names.GetConstStringAt(2 * i) <= key; ++i) {
      match.names = &names;
      if (names.GetConstStringAt(2 * i) == key) {
        match.index += i;
        match.value = names.GetDirectObjectAt(2 * i + 1);
        return;
      }
    }
    match.index += count;
  }

  std::string_view key;
  pdf::NameTreeMatch match{};
  std::unordered_set<const CJXQPDF_Array*> visited{};
};

// Collects entries in the order of the walk and sorts nothing. A node reached twice is listed
// once. The names are views, valid only as long as the text they point to.
struct NameList {
  void Add(const CJXQPDF_Dictionary* node, int depth) {
    if (!node || depth > base::limits::kMaxNameTreeDepth || !visited.insert(node).second) return;
    if (const CJXQPDF_Array* const names = node->GetArrayFor("Names")) {
      for (size_t i = 0; i + 1 < names->size(); i += 2) {
        if (CJXQPDF_Object* const value = names->GetDirectObjectAt(i + 1))
          entries.emplace_back(names->GetConstStringAt(i), value);
      }
    }
    const CJXQPDF_Array* const kids = node->GetArrayFor("Kids");
    for (size_t i = 0; kids && i < kids->size(); ++i) Add(kids->GetDictAt(i), depth + 1);
  }

  std::vector<std::pair<std::string_view, CJXQPDF_Object*>> entries{};
  std::unordered_set<const CJXQPDF_Dictionary*> visited{};
};

}  // namespace

CJXQPDF_Dictionary* NameTreeOpen(const CJXQPDF_Document& document, std::string_view category) {
  const CJXQPDF_Dictionary* trees = document.GetRoot() ? document.GetRoot()->GetDictFor("Names") : nullptr;
  return trees ? trees->GetDictFor(category) : nullptr;
}

std::vector<std::pair<std::string_view, CJXQPDF_Object*>> NameTreeList(const CJXQPDF_Dictionary* node) {
  NameList list;
  list.Add(node, 0);
  // The entries are a member, not a local variable, so without the move they would be copied.
  return std::move(list.entries);
}

pdf::NameTreeMatch NameTreeSearchNode(const CJXQPDF_Dictionary* node, std::string_view key) {
  NameSearch search{key};
  search.Search(node, 0);
  return search.match;
}
