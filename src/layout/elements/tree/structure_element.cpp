/*
 * Works out an element's boxes and keeps the links, titles, parts and private data that few
 * elements have. A box is the fixed rectangle where that applies, else the union of the items'
 * boxes, asked for recursively down the tree; page boxes are stored until an edit. The rare data
 * lives in one block that GetRarities makes on first demand, while the const readers answer with
 * nothing if there is no block.
 */
#include "layout/elements/tree/structure_element.h"

#include <atomic>

#include "base/private_data.h"
#include "layout/elements/content_element.h"

namespace layout {
namespace {

// Relaxed order is enough: the increment alone makes the numbers distinct across threads, and no
// other data is published through them.
int NextSerial() {
  static std::atomic<int> next = 0;
  return next.fetch_add(1, std::memory_order_relaxed);
}

// Both lists are walked because a leaf can have leading children beside its content. Boxes that
// are practically zero are nulled first: {10, 20, 10, 20} united with a box at the origin would
// otherwise grow to {0, 20, 0, 20}. Without items the result stays null.
template <class BoxOfItem>
CJXQDFLR_Rect BoxAroundItems(const CJXQDFLR_StructureElement& element, BoxOfItem box_of) {
  CJXQDFLR_Rect all;
  for (const CJXQDFLR_StructureElement* child : Children(element)) all.Union(box_of(*child).NullIfZero());
  for (const CJXQDFLR_ContentElement* content : Content(element)) all.Union(box_of(*content).NullIfZero());
  return all;
}

std::vector<LinkEntry> Joined(std::vector<LinkEntry> first, const std::vector<LinkEntry>& second) {
  first.insert(first.end(), second.begin(), second.end());
  return first;
}

}  // namespace

// What few elements have.
struct CJXQDFLR_StructureElement::Rarities {
  std::vector<LinkEntry> links, outline_links, contents_links, contents_outline_links;
  std::vector<CJXQ_WideString> outline_titles;
  CJXQDFLR_ElementPartList parts;
  CJXQ_PrivateData private_data;
};

CJXQDFLR_StructureElement::CJXQDFLR_StructureElement(CJXQDFLR_RecognizeContext& context, StructureType type,
                                                     CJXQDFLR_StructureElement* owner)
    : IJXQDFLR_Element(context, owner), type_(type), serial_(NextSerial()) {}

// Defined here because the unique_ptr needs the complete Rarities, which the header only declares.
CJXQDFLR_StructureElement::~CJXQDFLR_StructureElement() = default;

void CJXQDFLR_StructureElement::SetType(StructureType type) {
  type_ = type;
  NoteEdit();
}

void CJXQDFLR_StructureElement::SetRect(const CJXQDFLR_Rect& rect) {
  fixed_rect_ = rect;
  NoteEdit();
}

CJXQDFLR_Rect CJXQDFLR_StructureElement::GetBox(Measure measure, Space space) const {
  // In object space the fixed rectangle answers for kFontClipped alone; another measure is still
  // computed from the items.
  if (!fixed_rect_.IsEmpty() && (space == Space::kPage || measure == Measure::kFontClipped))
    return fixed_rect_;
  const auto compute = [&] {
    return BoxAroundItems(*this, [&](const auto& item) { return item.GetBox(measure, space); });
  };
  // Not stored, since page_boxes_ has one slot for each measure and couldn't tell the spaces
  // apart.
  if (space == Space::kObject) return compute();
  return page_boxes_[static_cast<size_t>(measure)].Get(GetRecognizeContext(), compute);
}

CJXQDFLR_Rect CJXQDFLR_StructureElement::GetTurnedBox(Measure measure,
                                                      const ElementRectRotation& rotation) const {
  // Half a turn about its own centre maps a box onto itself, so the stored page box will do. With
  // a given centre the box would move.
  if (rotation.angle == 0 || (rotation.angle == 180 && !rotation.centre))
    return GetBox(measure, Space::kPage);
  if (!fixed_rect_.IsEmpty()) {
    return RotatedBBox(fixed_rect_, rotation.centre.value_or(fixed_rect_.Center()), rotation.angle);
  }
  // The rotation goes down unchanged, so without a given centre each fixed box below turns about
  // its own. The result isn't stored, as the slots know nothing of angles.
  return BoxAroundItems(*this, [&](const auto& item) { return item.GetTurnedBox(measure, rotation); });
}

CJXQDFLR_StructureElement::Rarities& CJXQDFLR_StructureElement::GetRarities() {
  if (!rarities_) rarities_ = std::make_unique<Rarities>();
  return *rarities_;
}

std::vector<LinkEntry> CJXQDFLR_StructureElement::GetDestLinks() const {
  return rarities_ ? Joined(rarities_->contents_links, rarities_->links) : std::vector<LinkEntry>();
}

std::vector<LinkEntry> CJXQDFLR_StructureElement::GetOutlineLinks() const {
  return rarities_ ? Joined(rarities_->contents_outline_links, rarities_->outline_links)
                   : std::vector<LinkEntry>();
}

// The span points into the block, so a later AppendContentsLink may invalidate it; GetDestLinks
// returns a copy instead.
std::span<const LinkEntry> CJXQDFLR_StructureElement::GetContentsDestLinks() const {
  return rarities_ ? rarities_->contents_links : std::span<const LinkEntry>();
}

std::span<const LinkEntry> CJXQDFLR_StructureElement::GetContentsOutlineLinks() const {
  return rarities_ ? rarities_->contents_outline_links : std::span<const LinkEntry>();
}

std::span<const CJXQ_WideString> CJXQDFLR_StructureElement::GetOutlineTitles() const {
  return rarities_ ? rarities_->outline_titles : std::span<const CJXQ_WideString>();
}

// Entries are kept in order of arrival and duplicates aren't filtered. No edit is noted, as boxes
// don't depend on links.
void CJXQDFLR_StructureElement::AppendLink(LinkEntry entry) {
  GetRarities().links.push_back(std::move(entry));
}

void CJXQDFLR_StructureElement::AppendOutlineLink(LinkEntry entry) {
  GetRarities().outline_links.push_back(std::move(entry));
}

void CJXQDFLR_StructureElement::AppendContentsLink(LinkEntry entry) {
  GetRarities().contents_links.push_back(std::move(entry));
}

void CJXQDFLR_StructureElement::AppendContentsOutlineLink(LinkEntry entry) {
  GetRarities().contents_outline_links.push_back(std::move(entry));
}

void CJXQDFLR_StructureElement::AppendOutlineTitle(CJXQ_WideString title) {
  GetRarities().outline_titles.push_back(std::move(title));
}

// The block is shared by all the rare data, so once a link has been added this is non-null even if
// the list has no parts.
const CJXQDFLR_ElementPartList* CJXQDFLR_StructureElement::FindPartList() const {
  return rarities_ ? &rarities_->parts : nullptr;
}

CJXQDFLR_ElementPartList& CJXQDFLR_StructureElement::GetPartList() { return GetRarities().parts; }

int CJXQDFLR_StructureElement::GetPartCount() const { return rarities_ ? rarities_->parts.Count() : 0; }

std::optional<CJXQDFLR_ElementPart> CJXQDFLR_StructureElement::GetPart(int index) const {
  return rarities_ ? rarities_->parts.GetPart(index, GetBBox()) : std::nullopt;
}

CJXQ_PrivateData& CJXQDFLR_StructureElement::GetPrivateData() { return GetRarities().private_data; }

}  // namespace layout
