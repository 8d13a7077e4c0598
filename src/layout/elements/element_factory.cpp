/*
 * Makes the content element that fits a page object, or measures the object through a short-lived
 * element of the same class, and answers questions about an element's annotation, enclosing forms,
 * core box and neighbours in painting order. Creation and measuring share one switch over the link
 * type, so a box measured beforehand comes from the same class as the element made later. The
 * annotation tests climb from the element's link through its parents, and the neighbour tests all
 * end in AdjacentBut.
 */
#include "layout/elements/element_factory.h"

#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/region_elements.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/fonts/font_utils.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/core/objects/object.h"

namespace layout {
namespace {

// Calls `use` with the element class for the link, as a std::type_identity, and its constructor's arguments.
template <class Result>
Result WithElementClass(CJXQDFLR_PageObjectElement& link, CJXQDFLR_StructureElement* owner, auto use) {
  // Only the text and path classes are built from a range, so `use` must accept argument lists of
  // different lengths.
  constexpr CJXQDFLR_IntRange kAll;
  switch (link.GetType()) {
    case LinkType::kText:
      return use(std::type_identity<CJXQDFLR_TextElement>(), LinkRef(&link), kAll, owner);
    case LinkType::kPath:
      return use(std::type_identity<CJXQDFLR_PathElement>(), LinkRef(&link), kAll, owner);
    case LinkType::kImage:
      return use(std::type_identity<CJXQDFLR_ImageElement>(), LinkRef(&link), owner);
    case LinkType::kShading:
      return use(std::type_identity<CJXQDFLR_ShadingElement>(), LinkRef(&link), owner);
    case LinkType::kAnnotation:
      return use(std::type_identity<CJXQDFLR_AnnotElement>(), LinkRef(&link), owner);
    default:
      // Types without an element class, such as forms, give a null pointer or a null box,
      // depending on the Result. It has to be named by the caller, as it cannot be deduced.
      return {};
  }
}

// The climb starts at the element's own link and stops at the innermost annotation. An element
// without a link has none.
const CJXQPDF_Dictionary* OwnOrEnclosingAnnot(const CJXQDFLR_ContentElement& element) {
  for (const CJXQDFLR_PageObjectElement* link = element.link().Get(); link; link = link->GetParent()) {
    if (link->GetType() == LinkType::kAnnotation) return link->GetDictionary();
  }
  return nullptr;
}

// Without an annotation, the result equals none of the subtype names that the callers compare it
// with.
std::string_view SubtypeOfOwnOrEnclosingAnnot(const CJXQDFLR_ContentElement& element) {
  const CJXQPDF_Dictionary* annotation = OwnOrEnclosingAnnot(element);
  return annotation ? annotation->GetConstStringFor("Subtype") : std::string_view();
}

// Indices 3 and 7 are adjacent only if 4, 5 and 6 are all passed over; 3 and 4 have nothing
// between them and always are. A negative index is adjacent to nothing.
bool AdjacentBut(int a, int b, const CJXQDFLR_IntRangeSet& passed_over) {
  if (a < 0 || b < 0) return false;
  const CJXQDFLR_IntRange between{std::min(a, b) + 1, std::max(a, b)};
  return !between.HasLength() || passed_over.ContainsRange(between);
}

}  // namespace

// Returns null for a link type that has no element class, so callers have to check.
CJXQDFLR_ContentElement* CreateContentElementForPageObject(CJXQDFLR_PageObjectElement& link,
                                                           CJXQDFLR_StructureElement* owner) {
  return WithElementClass<CJXQDFLR_ContentElement*>(
      link, owner, [&]<class Element>(std::type_identity<Element>, auto... arguments) {
        return &link.GetRecognizeContext().New<Element>(std::move(arguments)...);
      });
}

CJXQDFLR_Rect GetPageObjectBox(CJXQDFLR_PageObjectElement& link, Measure measure, Space space) {
  const auto compute = [&] {
    return WithElementClass<CJXQDFLR_Rect>(
        link, nullptr, [&]<class Element>(std::type_identity<Element>, auto... arguments) {
          // The element lives only for this expression and has no owner, so the tree does not
          // change. Its constructor still uses up a creation index.
          return Element(std::move(arguments)...).GetBox(measure, space);
        });
  };
  // The cache is asked by measure alone, without a space, so a box in object space must not get
  // into it.
  if (space == Space::kObject) return compute();
  // Only text has two measures, and an image may have to be rendered for its one.
  return link.CachedElementBox(link.GetType() == LinkType::kText ? measure : Measure::kGlyphs, compute);
}

// ---- Annotations

bool IsLinkOrMarkupAnnotElement(const CJXQDFLR_ContentElement& element) {
  constexpr std::string_view kSubtypes[] = {"Link", "Highlight", "Underline", "Squiggly", "StrikeOut"};
  return std::ranges::count(kSubtypes, SubtypeOfOwnOrEnclosingAnnot(element)) > 0;
}

// Content drawn inside a link annotation counts as well, at any depth, unless another annotation
// encloses it more closely.
bool IsLinkAnnotElement(const CJXQDFLR_ContentElement& element) {
  return SubtypeOfOwnOrEnclosingAnnot(element) == "Link";
}

bool IsLinkAnnotationItself(const CJXQDFLR_ContentElement& element) {
  return GetAnnotSubtypeString(element) == "Link";
}

bool IsUnderlineAnnotElement(const CJXQDFLR_ContentElement& element) {
  return SubtypeOfOwnOrEnclosingAnnot(element) == "Underline";
}

bool IsAnnotElementHidden(const CJXQDFLR_ContentElement& element) {
  const CJXQPDF_Dictionary* annotation = OwnOrEnclosingAnnot(element);
  // Either flag is enough to hide the element. One that belongs to no annotation is not hidden.
  return annotation && (annotation->GetIntegerFor("F") & (pdf::kAnnotHidden | pdf::kAnnotNoView));
}

bool HasPopupAnnot(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_AnnotElement* annotation = AsAnnotElement(&element);
  return annotation && annotation->GetPopupAnnot();
}

// ---- Recognised characters

bool HasPathOrImageParts(const CJXQDFLR_ContentElement& element) { return element.GetPartCount() > 0; }

bool IsImageWithParts(const CJXQDFLR_ContentElement& element) {
  return element.IsImage() && HasPathOrImageParts(element);
}

bool IsPathWithParts(const CJXQDFLR_ContentElement& element) {
  return element.IsPath() && HasPathOrImageParts(element);
}

// ---- Surroundings

CJXQPDF_TextObject* GetElementTextObject(const CJXQDFLR_ContentElement& element) {
  return element.link() ? GetTextObjectOfElement(*element.link()) : nullptr;
}

// The innermost form comes first. The element's own link is not considered, and neither `stop` nor
// anything above it is listed; a null `stop` lets the climb go on to the topmost parent.
std::vector<CJXQDFLR_PageObjectElement*> CollectEnclosingForms(const CJXQDFLR_ContentElement& element,
                                                               const CJXQDFLR_PageObjectElement* stop) {
  std::vector<CJXQDFLR_PageObjectElement*> forms;
  if (!element.link()) return forms;
  for (auto* link = element.link()->GetParent(); link && link != stop; link = link->GetParent()) {
    if (link->GetType() == LinkType::kForm) forms.push_back(link);
  }
  return forms;
}

// For text, the core rectangle is brought onto the page by the text's matrix, or by one that also
// levels the slant. Other elements have a core box only if they have parts and the band of these
// is already cached; otherwise the result is the null box.
CJXQDFLR_Rect GetElementCoreBox(const CJXQDFLR_ContentElement& element,
                                const std::optional<ElementRectRotation>& rotation, bool whole_advance) {
  if (const CJXQDFLR_TextElement* text = AsTextElement(&element)) {
    const CJXQDFLR_Rect& core = whole_advance ? text->GetCoreRectInObject() : text->GetCoreRect();
    return core.Transformed(rotation ? text->GetRotationMatrix(*rotation) : text->GetMatrix());
  }
  if (!HasPathOrImageParts(element)) return {};
  const CJXQDFLR_Rect band = element.FindPartList()->GetCachedBand().value_or(CJXQDFLR_Rect{});
  if (!rotation) return band;
  CJXQ_Matrix onto_turned;
  // Scales and shifts the band so that it keeps its relative place. In a box from 0 to 40, a band
  // from 0 to 10 fills the lowest quarter; if the turned box runs from 100 to 120, the band
  // becomes 100 to 105.
  onto_turned.MatchRect(element.GetTurnedBox(Measure::kGlyphs, *rotation).ToFloatRect(),
                        element.GetBBox().ToFloatRect());
  return band.Transformed(onto_turned);
}

// ---- Painting order

bool ElementIndicesAdjacentInSet(const CJXQDFLR_ContentElement& a, const CJXQDFLR_ContentElement& b,
                                 const CJXQDFLR_IntRangeSet& passed_over) {
  return AdjacentBut(a.GetPageObjectIndex(), b.GetPageObjectIndex(), passed_over);
}

// Page objects listed by ArtifactIndices may lie between the two without separating them.
bool AreIndicesContiguousInContent(const CJXQDFLR_ContentElement& a, const CJXQDFLR_ContentElement& b) {
  // Neighbours need no look at the tree.
  return ElementIndicesAdjacentInSet(a, b, {}) ||
         ElementIndicesAdjacentInSet(a, b, ArtifactIndices(a.GetRecognizeContext()));
}

// Take the ranges 2 to 5 and 9 to 12, ends excluded. Index 3 lies inside the first and index 5
// directly follows it, so both join. Index 6 joins if 5 is a bridge, or if 7 and 8 both are.
bool IndexJoinsRangeSet(const CJXQDFLR_ContentElement& element, const CJXQDFLR_IntRangeSet& ranges,
                        const CJXQDFLR_IntRangeSet& bridges) {
  const int index = element.GetPageObjectIndex();
  if (index < 0) return false;
  const std::span<const CJXQDFLR_IntRange> stored = ranges.Stored();
  // Needs the ranges sorted by their beginnings. Only the nearest range on each side matters,
  // since any farther one lies beyond it. An index equal to a beginning finds its own range at
  // after[-1].
  const auto after = std::ranges::upper_bound(stored, index, {}, &CJXQDFLR_IntRange::begin);
  if (after != stored.end() && AdjacentBut(index, after->begin, bridges)) return true;
  // The end is exclusive, so the last index that the range holds is one less.
  return after != stored.begin() && (index < after[-1].end || AdjacentBut(after[-1].end - 1, index, bridges));
}

}  // namespace layout
