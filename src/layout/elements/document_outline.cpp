/*
 * Reads the document's outline into a flat list of entries, and turns levels and font sizes into
 * heading types. The sizes met so far are kept with their levels in the outline data of
 * DocumentMemory, and the functions that reach them through the memory hold its mutex. An unknown
 * size gets its level from the sizes already known, so the order of calls affects the result.
 */
#include "layout/elements/document_outline.h"

#include <cmath>
#include <limits>
#include <unordered_set>

#include "layout/framework/document_memory.h"
#include "layout/framework/fonts/font_name.h"
#include "pdf/core/objects/document.h"

namespace layout {
namespace {

using Items = std::vector<const CJXQPDF_Dictionary*>;

// No book has more headings; the rest of such an outline is not read.
constexpr size_t kMaxItemsPerPage = 250;

// `visited` serves the whole read and holds the root from the start, so a link back to an earlier
// item ends the chain instead of looping for ever.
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
  // The item's own destination goes before that of its action.
  if (!target && action) target = action->GetDirectObjectFor("D");
  const CJXQPDF_Array* destination = pdf::ResolveDestination(document, target);
  if (!destination) return std::nullopt;

  CJXQDFLR_OutlineEntry entry{item.GetObjNum(), level, item.GetUnicodeTextFor("Title"),
                              ReadDestInfo(document, *destination)};
  if (entry.destination.page_index < 0) return std::nullopt;
  // Titles are kept in this reduced form, so text compared with them must be reduced the same way.
  LowerCaseWithoutSpaces(entry.title);
  return entry;
}

StructureType HeadingOfSizeAlone(float size) {
  if (size >= 21.8f) return StructureType::kHeading1;
  if (size >= 15.8f) return StructureType::kHeading2;
  if (size >= 13.8f) return StructureType::kHeading3;
  return size >= 11.8f ? StructureType::kHeading4 : StructureType::kHeading5;
}

constexpr float kSameHeadingSize = 0.5f;

// The level below the next larger headings, where no heading of this size has been seen.
int LevelOfSize(CJXQDFLR_OutlineData& outline, float size) {
  // With 20 at level 1 and 14 at level 2, size 12 gets level 3. Size 16 gets level 2, the same as
  // 14, because known levels are not moved. The caller must hold the mutex, as a new size is
  // added.
  int level = 1;
  float next_larger = std::numeric_limits<float>::infinity();
  for (const auto& [known_size, known_level] : outline.heading_sizes) {
    if (std::fabs(known_size - size) < kSameHeadingSize) return known_level;
    if (known_size < size || known_size > next_larger) continue;
    next_larger = known_size;
    level = known_level + 1;
  }
  outline.heading_sizes.emplace_back(size, level);
  return level;
}

}  // namespace

StructureType HeadingOfLevel(int level) {
  if (level < 1 || level > 6) return StructureType::kHeading;
  // Relies on the six numbered headings following kHeading directly in the enumeration.
  return static_cast<StructureType>(static_cast<int>(StructureType::kHeading) + level);
}

StructureType HeadingOfOutline(const DocumentMemory* memory, std::optional<float> size, int level) {
  if (memory && memory->outline && size) {
    const std::scoped_lock lock(memory->outline->mutex);
    auto& sizes = memory->outline->heading_sizes;
    const auto is_same = [&](const auto& known) { return std::fabs(known.first - *size) < kSameHeadingSize; };
    // The first level noted for a size stays; the type returned depends on `level` alone.
    if (std::ranges::none_of(sizes, is_same)) sizes.emplace_back(*size, level);
  }
  return HeadingOfLevel(level);
}

StructureType HeadingOfSize(const DocumentMemory* memory, std::optional<float> size) {
  // Written as a negation so that NaN is caught too.
  if (!size || !(*size > 0)) return StructureType::kHeading;
  if (!memory || !memory->outline) return HeadingOfSizeAlone(*size);
  const std::scoped_lock lock(memory->outline->mutex);
  return HeadingOfLevel(LevelOfSize(*memory->outline, *size));
}

void LowerHeadingsBelowTitle(const DocumentMemory* memory, float size) {
  if (!memory || !memory->outline) return;
  const std::scoped_lock lock(memory->outline->mutex);
  for (auto& [known_size, level] : memory->outline->heading_sizes) {
    // For a title of 18, a heading of 17.5 drops a level and one of 17.6 stays. Each call lowers
    // them once more.
    if (known_size + kSameHeadingSize <= size) ++level;
  }
}

void ReadDocumentOutlines(CJXQPDF_Document& document, CJXQDFLR_OutlineData& outline) {
  outline.entries.clear();
  outline.is_frozen = false;
  const CJXQPDF_Dictionary* root = document.GetRoot() ? document.GetRoot()->GetDictFor("Outlines") : nullptr;
  if (!root) return;

  // The root counts as well: 2 pages allow 500 dictionaries. Without pages the limit is 0 and no
  // item is read.
  const size_t limit = kMaxItemsPerPage * document.GetPageCount();
  std::unordered_set<const CJXQPDF_Dictionary*> visited{root};
  Items parents{root};
  for (int level = 1; !parents.empty(); ++level) {
    Items items;
    for (const CJXQPDF_Dictionary* parent : parents) CollectOutlineChildren(*parent, limit, visited, items);
    for (const CJXQPDF_Dictionary* item : items) {
      if (auto entry = ReadOutlineItem(document, *item, level)) outline.entries.push_back(std::move(*entry));
    }
    // Items that gave no entry are still parents here, so the children of a bookmark without a
    // destination are read. Entries come out level by level, not in the order of the outline.
    parents = std::move(items);
  }
  outline.is_frozen = !outline.entries.empty();
}

}  // namespace layout
