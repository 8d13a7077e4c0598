/*
 * Settles the head and foot of a page from marks that are already there, so that a later search
 * need only look for what is left. One function reads the flags off decoration sections directly
 * below the root; the other works on the artifacts among the contents of a BandSearch. Artifacts
 * attached to the top or bottom leave the contents first, then each group either becomes a band or
 * goes back, so no element is lost on the way. The extent of the whole page has to be measured
 * before they are taken out, because every test of place compares with it. Heights grow upwards
 * here, while picture rows count from the top.
 */
#include "layout/generators/header_footer/tagged_bands.h"

#include "layout/elements/artifact_marks.h"
#include "layout/elements/tree/tree_walk.h"
#include "pdf/core/objects/object.h"

namespace layout {
namespace {

constexpr float kMostOfHeight = 0.3f, kEdgeOfHeight = 0.2f;

bool ContainsArtifactOfKind(const ElementList& elements, std::string_view subtype) {
  return std::ranges::any_of(elements, [&](const CJXQDFLR_ContentElement* element) {
    const CJXQPDF_Dictionary* properties = GetArtifactProperties(element->GetPageObject());
    return properties && properties->GetConstStringFor("Subtype") == subtype;
  });
}

// Only a name object counts: a string that is spelled the same gives an empty view, just as a
// missing key does.
std::string_view NameIn(const CJXQPDF_Dictionary& dictionary, std::string_view key) {
  const CJXQPDF_Object* value = dictionary.GetDirectObjectFor(key);
  return value && value->IsName() ? dictionary.GetConstStringFor(key) : std::string_view();
}

// "Top" or "Bottom", as it is written; other steps see to artifacts that are named as headers or footers.
std::string_view AttachmentOf(const CJXQDFLR_ContentElement& element) {
  const CJXQPDF_Dictionary* properties = GetArtifactProperties(element.GetPageObject());
  if (!properties || NameIn(*properties, "Type") != "Pagination") return {};
  const std::string_view subtype = NameIn(*properties, "Subtype");
  const CJXQPDF_Array* attached = properties->GetArrayFor("Attached");
  // An artifact attached to more than one edge does not tell which band it belongs to, so exactly
  // one entry is required.
  if (subtype == "Header" || subtype == "Footer" || !attached || attached->size() != 1) return {};
  return attached->GetConstStringAt(0);
}

// The outermost part of a box, at its top or at its bottom.
CJXQDFLR_Rect EdgeOf(const CJXQDFLR_Rect& box, BandSide side) {
  CJXQDFLR_Rect edge = box;
  if (side == BandSide::kHeader) {
    // The top is the larger value. Of a box from 0 to 800 the head's part is 640 to 800, and the
    // foot's part is 0 to 160.
    edge.bottom = box.top - kEdgeOfHeight * box.Height();
  } else {
    edge.top = box.bottom + kEdgeOfHeight * box.Height();
  }
  return edge;
}

struct TaggedLists {
  ElementList top, bottom;
};

// Sorts anew what was attached to the wrong edge. Nothing when an element lies at neither, or the two are not
// clearly apart from the rest of the page.
std::optional<TaggedLists> ResplitByPlace(const TaggedLists& tagged, ElementSpan contents,
                                          const CJXQDFLR_Rect& whole) {
  constexpr float kSlack = 0.2f;  // points
  // The tagged elements are sorted within their own common box first; how that box lies on the
  // page is tested only at the end.
  const CJXQDFLR_Rect both = BoxOf(tagged.top).United(BoxOf(tagged.bottom));
  const CJXQDFLR_Rect upper = EdgeOf(both, BandSide::kHeader), lower = EdgeOf(both, BandSide::kFooter);
  TaggedLists lists;
  for (const ElementList* list : {&tagged.top, &tagged.bottom}) {
    for (CJXQDFLR_ContentElement* element : *list) {
      const CJXQDFLR_Rect box = BoxOf(*element);
      if (upper.Contains(box)) {
        lists.top.push_back(element);
      } else if (lower.Contains(box)) {
        lists.bottom.push_back(element);
      } else {
        // The tagged lists are only read and copied from, so after giving up the caller can still
        // settle them as they were tagged.
        return std::nullopt;
      }
    }
  }
  // Shrunk a little, so that a band that merely touches the other contents still counts as apart
  // from them.
  const CJXQDFLR_Rect rest = BoxOf(contents).Inflated(-kSlack, -kSlack);
  const CJXQDFLR_Rect top = BoxOf(lists.top), bottom = BoxOf(lists.bottom);
  const bool is_clear = EdgeOf(whole, BandSide::kHeader).Contains(top) &&
                        EdgeOf(whole, BandSide::kFooter).Contains(bottom) && !top.Intersects(rest) &&
                        !bottom.Intersects(rest);
  return is_clear ? std::optional(std::move(lists)) : std::nullopt;
}

// The edge meant is that of the page's contents, not of the paper. With contents 700 points high,
// a band must touch their top or bottom and be less than 210 points high.
bool IsAtEdge(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& whole, BandSide side) {
  const bool touches = side == BandSide::kHeader ? FloatNearlyEqual(box.top, whole.top)
                                                 : FloatNearlyEqual(box.bottom, whole.bottom);
  return touches && box.Height() < kMostOfHeight * whole.Height();
}

// Takes the graphics that lie between a band and the edge of the page out of the contents. Nothing, and no
// change, when there is anything else.
std::optional<ElementList> TakeGraphicsBeyond(BandSearch& search, const CJXQDFLR_Rect& band,
                                              const CJXQDFLR_Rect& whole, BandSide side) {
  const bool is_header = side == BandSide::kHeader;
  const float slack = search.pixel_size();
  // The strip runs from the edge of the page to the inner side of the band, so graphics beside or
  // behind the band are taken as well as those beyond it.
  CJXQDFLR_Rect beyond = whole;
  (is_header ? beyond.bottom : beyond.top) = is_header ? band.bottom : band.top;
  ElementList taken, kept;
  for (CJXQDFLR_ContentElement* element : search.contents) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (!box.Intersects(beyond)) {
      kept.push_back(element);
      continue;
    }
    // A graphic may reach past the inner side of the band by one picture pixel at most; otherwise
    // it belongs to the body too, and the band cannot be cut off there.
    const bool stays_beyond = is_header ? !(box.bottom < band.bottom - slack) : !(box.top > band.top + slack);
    if (!(element->IsImage() || element->IsPath()) || !stays_beyond) return std::nullopt;
    taken.push_back(element);
  }
  // The contents are replaced only once every element has passed, which is what keeps them
  // unchanged on the early return above.
  search.contents = std::move(kept);
  return taken;
}

// The elements of the band; none when they go back to the contents.
ElementList SettleBand(BandSearch& search, ElementList tagged, const CJXQDFLR_Rect& rest,
                       const CJXQDFLR_Rect& whole, BandSide side) {
  const CJXQDFLR_Rect box = BoxOf(tagged);
  // The plain case: nothing but the band lies at the edge, and no graphics have to be looked for.
  if (IsAtEdge(box, whole, side) && !box.Intersects(rest)) return tagged;
  if (const std::optional<ElementList> graphics = TakeGraphicsBeyond(search, box, whole, side)) {
    // Joined before the second test, since a rule or a picture beyond the text may be what reaches
    // the edge. It also means that graphics taken in vain return to the contents with the band
    // below.
    tagged.insert(tagged.end(), graphics->begin(), graphics->end());
    if (!graphics->empty() && IsAtEdge(BoxOf(tagged), whole, side)) return tagged;
  }
  search.contents.insert(search.contents.end(), tagged.begin(), tagged.end());
  return {};
}

}  // namespace

WantedBands GetHeaderFooterSearchFlags(const CJXQDFLR_StructureElement& root) {
  WantedBands wanted;
  if (root.IsLeaf()) return wanted;
  bool header_repeats = false, footer_repeats = false;
  for (const CJXQDFLR_StructureElement* child : Children(root)) {
    if (!child->Is(StructureType::kDecoration)) continue;
    if (HasCode(*child, attr::kDecoration, Decoration::kHeader)) {
      wanted.header = false;
      header_repeats = child->HasAttr(attr::kRepeatPage);
    } else if (HasCode(*child, attr::kDecoration, Decoration::kFooter)) {
      wanted.footer = false;
      footer_repeats = child->HasAttr(attr::kRepeatPage);
    }
    if (!wanted.header && !wanted.footer) break;
  }
  // Equal flags mean that neither band or both are marked, so there is nothing to conclude from
  // one about the other, and the walk through all elements is spared.
  if (wanted.header == wanted.footer) return wanted;
  const ElementList elements = GetContentElementsDeep(root);
  if (wanted.footer) {
    wanted.footer = header_repeats || ContainsArtifactOfKind(elements, "Header");
  } else {
    wanted.header = footer_repeats || ContainsArtifactOfKind(elements, "Footer");
  }
  return wanted;
}

void DetectTaggedHeaderFooter(BandSearch& search, WantedBands& wanted) {
  if (search.contents.empty()) return;
  SortInPaintingOrder(search.contents);
  // Measured while the tagged elements are still among the contents; without them a band would lie
  // outside the extent instead of at its edge.
  const CJXQDFLR_Rect whole = BoxOf(search.contents);
  TaggedLists tagged;
  // The test also files the element, so what leaves the contents is in exactly one of the two
  // lists.
  std::erase_if(search.contents, [&](CJXQDFLR_ContentElement* element) {
    const std::string_view edge = AttachmentOf(*element);
    if (edge == "Top") tagged.top.push_back(element);
    if (edge == "Bottom") tagged.bottom.push_back(element);
    return edge == "Top" || edge == "Bottom";
  });
  const int height = search.picture.height();
  const auto settle_header = [&](ElementList elements) {
    search.header_elements = std::move(elements);
    // An empty range at the first row, as the footer's is at the last: the band is given by its
    // elements, and no picture rows are set apart for it.
    search.header_rows = {0, 0};
    wanted.header = false;
  };
  const auto settle_footer = [&](ElementList elements) {
    search.footer_elements = std::move(elements);
    search.footer_rows = {height, height};
    wanted.footer = false;
  };

  // Head and foot that overlap cannot both be right. If sorting by place fails too, each is still
  // tried by itself below.
  if (BoxOf(tagged.top).Intersects(BoxOf(tagged.bottom))) {
    if (std::optional<TaggedLists> lists = ResplitByPlace(tagged, search.contents, whole)) {
      settle_header(std::move(lists->top));
      settle_footer(std::move(lists->bottom));
      return;
    }
  }
  const CJXQDFLR_Rect rest = BoxOf(search.contents);
  if (!tagged.top.empty()) {
    ElementList header = SettleBand(search, std::move(tagged.top), rest, whole, BandSide::kHeader);
    if (!header.empty()) settle_header(std::move(header));
  }
  if (!tagged.bottom.empty()) {
    ElementList footer = SettleBand(search, std::move(tagged.bottom), rest, whole, BandSide::kFooter);
    if (!footer.empty()) settle_footer(std::move(footer));
  }
}

}  // namespace layout
