/*
 * Finds out the class, font size, character count and box of elements, and from these answers
 * questions about whole groups of them. Class, size and count are worked out on first demand and
 * kept in the context's element_facts, so later calls are cheap. Classes that were changed by hand
 * are kept apart from that table and applied again after ForgetElementFacts has emptied it, unless
 * they are to be forgotten too. Functions that take a context mostly measure in its turned frame,
 * while those without one use page coordinates. Shares of paths with parts are kept for each
 * section over the whole job, not for each context.
 */
#include "layout/columnsplit/context/element_facts.h"

#include <algorithm>
#include <bit>
#include <limits>
#include <map>
#include <unordered_map>

#include "layout/columnsplit/context/column_context.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/layers/element_class.h"
#include "layout/elements/text/element_texts.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/section_neighbours.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout::ColumnSplit {
namespace {

// Text is as high as its font says, so that lines with and without capitals are alike.
CJXQDFLR_Rect PageBoxOf(const CJXQDFLR_ContentElement& element) {
  // The namespace has to be named, since the BoxOf of this namespace takes a context and turns the
  // box.
  return layout::BoxOf(element, Measure::kFontClipped);
}

struct ClassOverride {
  // An override holds only for an element whose looks still give `from`.
  ElementClass from, to;
};

struct ClassOverrides {
  std::map<std::pair<const CJXQDFLR_ContentElement*, int>, ClassOverride> of;

  static auto KeyOf(const ColumnContext& context, const CJXQDFLR_ContentElement& element) {
    // In the Lite edition all elements with the same page object index share one override;
    // otherwise each element has its own.
    return context.edition() == Edition::Lite ? std::pair(nullptr, element.GetPageObjectIndex())
                                              : std::pair(&element, 0);
  }
};

ElementClass ClassByLooks(const ColumnContext& context, const CJXQDFLR_ContentElement& element) {
  // The unit may still be zero, and then the default size is the measure for telling text from
  // rules.
  const float size = context.recipe_unit > kEpsilon ? context.recipe_unit : kDefaultFontSize;
  switch (ElementClassColor(element, size)) {
    case InkClass::kText:
      return ElementClass::kContent;
    case InkClass::kRule:
      return ElementClass::kRule;
    case InkClass::kGraphic:
      break;
  }
  return ElementClass::kGraphic;
}

// For text, the height of its line; the width of its column where it is vertical.
std::optional<float> SizeByBox(const ColumnContext& context, const CJXQDFLR_ContentElement& element) {
  if (const auto* text = ElementCast<CJXQDFLR_TextElement>(&element)) {
    const CJXQDFLR_Rect box = PageBoxOf(element);
    // A text without area has no height to go by, yet is to have a size.
    if (!box.HasArea()) return kDefaultFontSize;
    // This box is not turned, so the side that matters has to be chosen by the direction of the
    // text.
    return text->IsVertical() ? box.Width() : box.Height();
  }
  // The box in the region's frame is used here, so this is the extent along the lines. Elements
  // without parts give no size at all.
  if (HasPathOrImageParts(element)) return BoxOf(context, element).Width();
  return {};
}

bool IsPathAsHighAsText(const CJXQDFLR_ContentElement& element, float size) {
  const CJXQDFLR_Rect box = PageBoxOf(element);
  // The fixed limits take over for small text. At size 12 a path must be at least 18 long and 6 to
  // 18 wide; at size 6 it must be at least 10.5 long and 5.5 to 10.5 wide.
  return element.IsPath() && box.LongSide() >= std::max(1.5f * size, 10.5f) &&
         box.ShortSide() >= std::max(0.5f * size, 5.5f) && box.ShortSide() <= std::max(1.5f * size, 10.5f);
}

ElementClass ClassOf(const ColumnContext& context, const CJXQDFLR_ContentElement& element,
                     ElementFacts& facts) {
  if (facts.element_class == ElementClass::kUnset) {
    facts.element_class = ClassByLooks(context, element);
    const auto& overrides = context.Keep<ClassOverrides>().of;
    const auto found = overrides.find(ClassOverrides::KeyOf(context, element));
    // If the looks now give another class than the one that was overridden, for instance because
    // the unit has changed, the override is passed over.
    if (found != overrides.end() && found->second.from == facts.element_class) {
      facts.element_class = found->second.to;
    }
  }
  return facts.element_class;
}

float SizeOf(const ColumnContext& context, const CJXQDFLR_ContentElement& element, ElementFacts& facts) {
  if (facts.size > kEpsilon) return facts.size;
  const std::optional<float> stated = GetElementFontSize(element);
  // Zero means no size. It is not kept, so such an element is looked at again on each call.
  if (!stated) return 0;

  // A stated size of 1 or less says nothing about the height, so the box decides. Stated 1 with a
  // box 11 high gives 11; with a box 0.8 high it gives the default size.
  const std::optional<float> size = *stated > 1 ? stated : SizeByBox(context, element);
  if (!size) return 0;
  facts.size = *size > 1 ? *size : kDefaultFontSize;
  return facts.size;
}

int CharCountOf(const CJXQDFLR_ContentElement& element, ElementFacts& facts) {
  // Negative means not counted yet. Zero cannot serve for that, because it is a valid count.
  if (facts.char_count < 0) facts.char_count = GetElementMappedCharCount(element);
  return facts.char_count;
}

bool MayBeMainText(const CJXQDFLR_ContentElement& element) {
  switch (element.GetKind()) {
    case ElementKind::kText:
    case ElementKind::kPath:
    case ElementKind::kImage:
    case ElementKind::kFormula:
    case ElementKind::kChemFormula:
      return true;
    default:
      return false;
  }
}

// Of the page objects of all elements.
struct SortedIndices {
  // Has one entry for each element, so an index occurs as often as elements share the page object.
  std::vector<int> all;
};

// Of the page's sections, found out once for each.
struct PartedPathShares {
  std::unordered_map<const CJXQDFLR_StructureElement*, float> of;
};

}  // namespace

// Room for twice the elements, rounded up to a power of two: 10 elements get 32 entries. The 1
// that is added keeps the table from being empty when there are no elements.
ElementFactTable::ElementFactTable(size_t count) : entries_(std::bit_ceil(2 * count + 1)) {}

// To be called only for an element that is not in the table yet, as each call raises the count.
// Growing moves the entries, so references handed out earlier become invalid.
ElementFactTable::Entry& ElementFactTable::Add(const CJXQDFLR_ContentElement& element) {
  // Grows beyond three quarters full: with 32 entries the 25th element makes it 64.
  if (++count_ * 4 > entries_.size() * 3) {
    // The larger table must be in place before the loop runs, because Find searches entries_. The
    // old entries live on until the loop ends.
    for (const Entry& old : std::exchange(entries_, std::vector<Entry>(2 * entries_.size()))) {
      if (old.element) Find(*old.element) = old;
    }
  }
  Entry& entry = Find(element);
  // The pointer marks the entry as taken; entries without one are left out when the table grows.
  entry.element = &element;
  return entry;
}

CJXQDFLR_Rect BoxOf(const ColumnContext& context, const CJXQDFLR_ContentElement& element) {
  return context.frame.Turn(PageBoxOf(element));
}

CJXQDFLR_Rect BoxOf(const ColumnContext& context, ElementSpan elements) {
  return context.frame.Turn(layout::BoxOf(elements, Measure::kFontClipped));
}

CJXQDFLR_RangeList ProjectElementsOnAxis(const ColumnContext& context, ElementSpan elements, Axis axis) {
  // The Y axis is walked from its high end, so the first range is the topmost one.
  CJXQDFLR_RangeList covered(/*forward=*/axis == Axis::X);
  for (const CJXQDFLR_ContentElement* element : elements) {
    covered.InsertRange(Along(BoxOf(context, *element), axis));
  }
  return covered;
}

ElementList ElementsOver(const ColumnContext& context, ElementSpan elements, const CJXQDFLR_FloatRange& range,
                         Axis axis) {
  ElementList found;
  // A range without length finds nothing, even where it lies within an element.
  if (!range.HasLength()) return found;
  std::ranges::copy_if(elements, std::back_inserter(found), [&](const CJXQDFLR_ContentElement* element) {
    return Along(BoxOf(context, *element), axis).Intersects(range);
  });
  return found;
}

CJXQDFLR_IntRange PageObjectOf(const CJXQDFLR_ContentElement& element) {
  const int index = element.GetPageObjectIndex();
  // A negative index means that there is no page object, and gives an empty range.
  return index < 0 ? CJXQDFLR_IntRange{} : CJXQDFLR_IntRange::At(index);
}

ElementClass GetElementCacheEntry(const ColumnContext& context, const CJXQDFLR_ContentElement& element) {
  // More than a lookup: on first demand the class is found by the looks of the element and a
  // recorded override.
  return ClassOf(context, element, context.element_facts.Of(element));
}

void OverrideElementClass(const ColumnContext& context, const CJXQDFLR_ContentElement& element,
                          ElementClass element_class) {
  // The present class has to be read before it is overwritten below, as it is recorded as the one
  // the override applies to.
  const ClassOverride change{GetElementCacheEntry(context, element), element_class};
  context.Keep<ClassOverrides>().of.try_emplace(ClassOverrides::KeyOf(context, element), change);
  context.element_facts.Of(element).element_class = element_class;
}

void ForgetElementFacts(ColumnContext& context, Overrides overrides) {
  context.element_facts = ElementFactTable(context.elements.size());
  // The list of indices is otherwise renewed only when the number of elements changes. Other
  // elements in the same number would go unnoticed if it were kept.
  context.Forget<SortedIndices>();
  if (overrides == Overrides::kForget) context.Forget<ClassOverrides>();
}

bool IsContentClassElement(const ColumnContext& context, const CJXQDFLR_ContentElement& element) {
  // The kind is tested first, which spares other elements the search for their class.
  return MayBeMainText(element) && GetElementCacheEntry(context, element) == ElementClass::kContent;
}

bool IsGraphicClassElement(const ColumnContext& context, const CJXQDFLR_ContentElement& element) {
  switch (element.GetKind()) {
    case ElementKind::kFigure:
    case ElementKind::kFootNote:
    case ElementKind::kBibliography:
      // Figures, footnotes and bibliographies can count as graphics only outside the Lite edition,
      // and then by the same test of their class as the kinds below.
      if (context.edition() == Edition::Lite) return false;
      [[fallthrough]];
    case ElementKind::kImage:
    case ElementKind::kAxisChart:
    case ElementKind::kFlowChart:
    case ElementKind::kPieChart:
      return GetElementCacheEntry(context, element) == ElementClass::kGraphic;
    default:
      return false;
  }
}

float GetElementCachedValue(const ColumnContext& context, const CJXQDFLR_ContentElement& element) {
  return SizeOf(context, element, context.element_facts.Of(element));
}

int GetElementSourceInfo(const ColumnContext& context, const CJXQDFLR_ContentElement& element) {
  return CharCountOf(element, context.element_facts.Of(element));
}

ElementSummary SummariseElement(const ColumnContext& context, const CJXQDFLR_ContentElement& element) {
  // One lookup serves all three helpers. They take the facts as an argument and do not ask the
  // table again, which might grow and leave this reference dangling.
  ElementFacts& facts = context.element_facts.Of(element);
  ElementSummary summary{.element_class = ClassOf(context, element, facts)};
  summary.is_main_text = summary.element_class == ElementClass::kContent && MayBeMainText(element);
  // Size and count are filled in step by step: only main text gets a size, and only what has a
  // size gets a count. The rest keeps its defaults.
  if (summary.is_main_text) summary.size = SizeOf(context, element, facts);
  if (summary.size > kEpsilon) summary.char_count = CharCountOf(element, facts);
  return summary;
}

bool IsSoleElementOfPageObject(const ColumnContext& context, const CJXQDFLR_ContentElement& element) {
  // An element of several characters, or of none, is never the sole one, and the indices need not
  // be sorted for it.
  if (GetElementSourceInfo(context, element) != 1) return false;
  std::vector<int>& indices = context.Keep<SortedIndices>().all;
  if (indices.size() != context.elements.size()) {
    indices.clear();
    for (const CJXQDFLR_ContentElement* each : context.elements)
      indices.push_back(each->GetPageObjectIndex());
    std::ranges::sort(indices);
  }
  // A binary search for the neighbours with the same index. An element that is not among those of
  // the context finds none, and passes as well.
  return std::ranges::equal_range(indices, element.GetPageObjectIndex()).size() <= 1;
}

bool AreElementSizesUniform(const ColumnContext& context, ElementSpan elements, float reference,
                            SizeRange* sizes) {
  // Both limits must hold. Sizes 10, 10.5 and 11 against 10.5 spread by 1 and deviate by 0.33 on
  // average, which is uniform; against 9.5 they deviate by 1, which is not.
  constexpr float kSpread = 1.5f, kMeanDeviation = 0.5f;  // points
  if (reference < kEpsilon) return false;
  int count = 0;
  float smallest = std::numeric_limits<float>::max(), largest = 0, deviation = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const float size = GetElementCachedValue(context, *element);
    // Elements without a size neither help nor harm, but if there are no others the answer is no.
    if (size < kEpsilon) continue;
    ++count;
    smallest = std::min(smallest, size);
    largest = std::max(largest, size);
    deviation += std::fabs(size - reference);
  }
  if (count == 0) return false;
  // Written even if the sizes turn out not to be uniform, but left untouched when the function
  // returns earlier.
  if (sizes) *sizes = {smallest, largest};
  return largest - smallest <= kSpread && deviation / count <= kMeanDeviation;
}

float ComputeDominantElementSize(const ColumnContext& context, ElementSpan elements) {
  constexpr float kSameSize = 1;  // points
  constexpr float kDominantShare = 0.65f;

  struct Sized {
    float size;
    int chars;
  };
  std::vector<Sized> all;
  int64_t chars_in_all = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const float size = GetElementCachedValue(context, *element);
    const int chars = size < 1 ? 0 : GetElementSourceInfo(context, *element);
    if (chars == 0) continue;
    all.push_back({size, chars});
    chars_in_all += chars;
  }
  // Sorting brings sizes that are linked by small steps next to each other, so one pass finds the
  // groups.
  std::ranges::stable_sort(all, {}, &Sized::size);

  // Sizes that are linked by small steps form a group. At most one group can hold so many characters.
  for (size_t begin = 0, end = 0; begin < all.size(); begin = end) {
    int64_t chars = 0;
    float sum = 0;
    do {
      chars += all[end].chars;
      sum += all[end].size * all[end].chars;
      ++end;
    } while (end < all.size() && all[end].size - all[end - 1].size <= kSameSize);
    if (chars > kDominantShare * chars_in_all) {
      // The group with the majority settles the matter, even if it is too wide to have one size.
      // Take 30 characters of 9, 50 of 9.5 and 20 of 12: the first two sizes hold 80 of 100, and
      // the result is (270 + 475) / 80 = 9.31.
      return all[end - 1].size - all[begin].size > kSameSize ? 0 : sum / chars;
    }
  }
  return 0;
}

bool IsInlineGraphicElement(const CJXQDFLR_ContentElement& element, float size, float aspect, bool loose) {
  if (element.IsImage()) return IsImageWithParts(element);
  if (!element.IsPath()) return false;
  if (HasPathOrImageParts(element)) return true;

  // An aspect of zero leaves just the default size as the limit.
  const float limit = std::max(size * aspect, kDefaultFontSize);
  const CJXQDFLR_Rect box = PageBoxOf(element);
  if (box.LongSide() < limit) return true;
  // A longer path can still pass if it is about as high as text and has no colour. With size 12
  // and a limit of 18, one of 30 by 10 passes when loose, one of 30 by 5 does not.
  return loose && box.ShortSide() < limit && box.ShortSide() > 0.5f * size && !ElementHasColor(element);
}

ElementList CollectInlineGraphicElements(ElementSpan elements, float size, bool recognised_only) {
  ElementList found;
  if (elements.empty()) return found;
  constexpr float kUsualAspect = 1.5f;
  // Measured over all elements before any is chosen, so that one long element with parts raises
  // the limit for every path. One of 60 by 20 gives 3, and with size 12 paths shorter than 36
  // pass.
  const float aspect = recognised_only ? 0 : MaxPartedElementAspect(elements, kUsualAspect);
  // The section of the first element speaks for all of them.
  const bool loose = !recognised_only && ComputeMidPathPartShare(*elements.front(), size) > 0.5f;
  std::ranges::copy_if(elements, std::back_inserter(found), [&](const CJXQDFLR_ContentElement* element) {
    return recognised_only ? HasPathOrImageParts(*element)
                           : IsInlineGraphicElement(*element, size, aspect, loose);
  });
  return found;
}

float GraphicElementShare(ElementSpan elements, float size, bool recognised_only) {
  if (elements.empty()) return 0;
  return static_cast<float>(CollectInlineGraphicElements(elements, size, recognised_only).size()) /
         static_cast<float>(elements.size());
}

float MaxPartedElementAspect(ElementSpan elements, float least) {
  float aspect = least;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (!HasPathOrImageParts(*element)) continue;
    const CJXQDFLR_Rect box = PageBoxOf(*element);
    // A box without area is passed over, which also keeps the division from one by zero.
    if (box.HasArea()) aspect = std::max(aspect, box.LongSide() / box.ShortSide());
  }
  return aspect;
}

float ComputeMidPathPartShare(const CJXQDFLR_ContentElement& element, float size) {
  CJXQDFLR_StructureElement* owner = element.GetOwner();
  const CJXQDFLR_StructureElement* section = owner && size > 0 ? ClimbToSectionLevel(*owner) : nullptr;
  if (!section) return 0;
  auto& shares = element.GetRecognizeContext().PerJob<PartedPathShares>().of;
  // Entered as zero at first, so that a section without fitting paths is also remembered and not
  // walked again. Nothing may be added to this map before the share is written below, since a
  // rehash would make the iterator invalid.
  const auto [share, is_new] = shares.try_emplace(section, 0.0f);
  if (is_new) {
    int paths = 0, with_parts = 0;
    ForEachContentElement(*section, [&](const CJXQDFLR_ContentElement& path) {
      // Paths of another height count on neither side. If 5 of 8 fitting paths have parts the
      // share is 0.625, which callers here take as high, being over one half.
      if (!IsPathAsHighAsText(path, size)) return;
      ++paths;
      if (HasPathOrImageParts(path)) ++with_parts;
    });
    if (paths > 0) share->second = static_cast<float>(with_parts) / static_cast<float>(paths);
  }
  return share->second;
}

bool IsMidPathPartShareHigh(const ColumnContext& context) {
  // The test for emptiness must come first, because the first element is used to find the section.
  return !context.elements.empty() &&
         ComputeMidPathPartShare(*context.elements.front(), GetContextMinUnit(context)) > 0.5f;
}

}  // namespace layout::ColumnSplit
