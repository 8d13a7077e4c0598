#include "layout/elements/document_outline.h"

#include <unordered_set>

#include "layout/framework/fonts/font_name.h"
#include "pdf/core/objects/document.h"

namespace layout {
namespace {

using Items = std::vector<const CJXQPDF_Dictionary*>;

// No book has more headings; the rest of such an outline is not read.
constexpr size_t kMostItemsPerPage = 250;

void CollectOutlineChildren(const CJXQPDF_Dictionary& item, size_t limit,
                            std::unordered_set<const CJXQPDF_Dictionary*>& visited, Items& children) {
  for (const CJXQPDF_Dictionary* child = item.GetDictFor("First"); child; child = child->GetDictFor("Next")) {
    if (visited.size() >= limit || !visited.insert(child).second) return;
    children.push_back(child);
  }
}

std::optional<CJXQDFLR_OutlineEntry> ReadOutlineItem(CJXQPDF_Document& document,
                                                     const CJXQPDF_Dictionary& item, int level) {
  const CJXQPDF_Object* target = item.GetDirectObjectFor("Dest");
  const CJXQPDF_Dictionary* action = item.GetDictFor("A");
  if (!target && action) target = action->GetDirectObjectFor("D");
  const CJXQPDF_Array* destination = pdf::ResolveDestination(document, target);
  if (!destination) return std::nullopt;

  CJXQDFLR_OutlineEntry entry{item.GetObjNum(), level, item.GetUnicodeTextFor("Title"),
                              ReadDestInfo(document, *destination)};
  if (entry.destination.page_index < 0) return std::nullopt;
  LowerCaseWithoutSpaces(entry.title);
  return entry;
}

}  // namespace

void ReadDocumentOutlines(CJXQPDF_Document& document, CJXQDFLR_OutlineData& outline) {
  outline.entries.clear();
  outline.is_frozen = false;
  const CJXQPDF_Dictionary* root = document.GetRoot() ? document.GetRoot()->GetDictFor("Outlines") : nullptr;
  if (!root) return;

  const size_t limit = kMostItemsPerPage * document.GetPageCount();
  std::unordered_set<const CJXQPDF_Dictionary*> visited{root};
  Items parents{root};
  for (int level = 1; !parents.empty(); ++level) {
    Items items;
    for (const CJXQPDF_Dictionary* parent : parents) CollectOutlineChildren(*parent, limit, visited, items);
    for (const CJXQPDF_Dictionary* item : items) {
      if (auto entry = ReadOutlineItem(document, *item, level)) outline.entries.push_back(std::move(*entry));
    }
    parents = std::move(items);
  }
  outline.is_frozen = !outline.entries.empty();
}

}  // namespace layout
