// Cuts texts where another one is printed over them.

#include <ranges>

#include "layout/elements/text_element.h"
#include "layout/framework/characters/characters.h"
#include "layout/textrun/overlap/overlap_group.h"

namespace layout {
namespace {

// A character is covered when this share of its width is.
constexpr float kCoveredShare = 0.3f;
// In characters; a line on paper has fewer.
constexpr int kLongText = 500;

// The items in the order of the line, with their boxes. Pieces that are cut off find their place among them.
class OrderedItems {
 public:
  struct Item {
    float start;  // grows along the line
    IJXQDFLR_Element* element;
    CJXQDFLR_FloatRange along, across;
    bool is_thin;  // a rule or a dot
  };

  OrderedItems(const ItemList& elements, const ReadingFrame& frame) : frame_(frame) {
    for (IJXQDFLR_Element* element : elements) items_.push_back(Measure(*element));
    std::ranges::stable_sort(items_, {}, &Item::start);
  }

  size_t size() const { return items_.size(); }
  const Item& operator[](size_t index) const { return items_[index]; }
  ItemList Elements() const {
    ItemList elements;
    for (const Item& item : items_) elements.push_back(item.element);
    return elements;
  }

  // For texts so long that cutting them off one by one would take too much time.
  void CutIntoCharacters(CJXQDFLR_TextElement& text) {
    const CJXQDFLR_IntRange range = text.GetCharIntRange();
    std::vector<int> places;
    for (int i = range.begin + 1; i < range.end; ++i) {
      // Blanks belong to neither side.
      if (text.GetCharBBox(i).HasArea() && !IsSpaceChar(text.GetCharCodePoint(i))) places.push_back(i);
    }
    // From the end, so that no cut has to look at what others leave.
    for (const int place : places | std::views::reverse) items_.push_back(Measure(text.SplitOffTail(place)));
    *std::ranges::find(items_, &text, &Item::element) = Measure(text);
    std::ranges::stable_sort(items_, {}, &Item::start);
  }

  // Leaves a text the characters before `character`, and inserts the others.
  CJXQDFLR_TextElement& CutTail(CJXQDFLR_TextElement& text, int character) {
    CJXQDFLR_TextElement& tail = text.SplitOffTail(character);
    const auto found = std::ranges::find(items_, &text, &Item::element);
    items_.erase(found);
    Insert(text);
    Insert(tail);
    return tail;
  }

 private:
  Item Measure(IJXQDFLR_Element& element) const {
    const CJXQDFLR_Rect box = BoxOf(element, frame_);
    const float start = frame_.Edge(box, kLineStart) * frame_.Sign(kLineStart);
    return {std::isnan(start) ? std::numeric_limits<float>::infinity() : start, &element, frame_.Along(box),
            frame_.Across(box), box.IsDotLike() || box.IsRuleLike()};
  }

  void Insert(IJXQDFLR_Element& element) {
    const Item item = Measure(element);
    items_.insert(std::ranges::upper_bound(items_, item.start, {}, &Item::start), item);
  }

  const ReadingFrame& frame_;
  std::vector<Item> items_;
};

bool MayCover(const IJXQDFLR_Element& element) {
  if (const CJXQDFLR_ContentElement* content = element.AsContentElement()) return content->IsText();
  const CJXQDFLR_StructureElement& structure = *element.AsStructureElement();
  return structure.Is(StructureType::kFormula) || structure.Is(StructureType::kActualText) ||
         structure.Is(StructureType::kFigure);
}

// The more two texts share of their height, the further they must overlap along the line. Texts in different
// rows need only stand above each other.
bool Covers(const OrderedItems::Item& text, const OrderedItems::Item& other) {
  if (!MayCover(*other.element) || (text.is_thin && other.is_thin)) return false;
  const CJXQDFLR_FloatRange common = text.along.Intersection(other.along);
  const CJXQDFLR_FloatRange height = text.across.United(other.across);
  if (!common.HasLength() || !height.HasLength()) return false;
  const float smallest =
      std::min({text.along.Length(), other.along.Length(), text.across.Length(), other.across.Length()});
  const float shared_height = text.across.Intersection(other.across).Length() * 0.5f / height.Length();
  return common.Length() > shared_height * smallest;
}

const OrderedItems::Item* FindCover(const OrderedItems& items, size_t index, base::WorkBudget& budget) {
  const OrderedItems::Item& text = items[index];
  for (size_t later = index + 1; later < items.size() && budget.Spend(); ++later) {
    if (Covers(text, items[later])) return &items[later];
    // All that follows starts later still.
    if (!items[later].along.Intersection(text.along).IsValid()) break;
  }
  return nullptr;
}

// The first character that ends where the cover does, if the cover lies between two characters.
std::optional<int> FindCharacterBeside(const CJXQDFLR_TextElement& text, const CJXQDFLR_Rect& cover,
                                       const ReadingFrame& frame) {
  const CJXQDFLR_IntRange range = text.GetCharIntRange();
  for (int i = range.begin + 1; i < range.end; ++i) {
    const CJXQDFLR_Rect box =
        frame.rotation() ? text.GetCharRotatedBBox(i, *frame.rotation()) : text.GetCharBBox(i);
    if (!box.HasArea() || IsSpaceChar(text.GetCharCodePoint(i))) continue;
    if (EndsNoEarlier(box, cover, frame)) return i;
  }
  return std::nullopt;
}

// Cuts a text once or twice. False when it can stay as it is.
bool SplitAt(OrderedItems& items, CJXQDFLR_TextElement& text, const OrderedItems::Item cover,
             const ReadingFrame& frame) {
  const CJXQDFLR_FloatRange along = frame.Along(BoxOf(text, frame)),
                            across = frame.Across(BoxOf(text, frame));
  const CJXQDFLR_Rect common = CJXQDFLR_Rect::FromRanges(frame.LineAxis(), along.Intersection(cover.along),
                                                         across.United(cover.across));
  const auto covered_in = [&](const CJXQDFLR_TextElement& covered) {
    return covered.FindCharRangeInRect(common, kCoveredShare, frame.rotation());
  };
  const CJXQDFLR_IntRange whole = text.GetCharIntRange();
  const std::optional<CJXQDFLR_IntRange> covered = covered_in(text);
  if (!covered) {
    const std::optional<int> beside =
        along.Contains(cover.along) ? FindCharacterBeside(text, common, frame) : std::nullopt;
    if (beside) items.CutTail(text, *beside);
    return beside.has_value();
  }

  CJXQDFLR_TextElement* other = AsTextElement(cover.element->AsContentElement());
  if (covered->begin != whole.begin) {
    const std::optional<CJXQDFLR_IntRange> other_covered = other ? covered_in(*other) : std::nullopt;
    CJXQDFLR_TextElement& tail = items.CutTail(text, covered->begin);
    if (covered->end < whole.end) items.CutTail(tail, covered->end);
    if (other_covered && other_covered->end < other->GetCharIntRange().end) {
      items.CutTail(*other, other_covered->end);
    }
    return true;
  }
  // Where all of it is covered, characters are told apart one by one: the next of them may have another
  // cover.
  const int end = covered->end < whole.end ? covered->end : whole.begin + 1;
  if (end >= whole.end) return false;
  if (covered->end == whole.end && whole.Length() > kLongText) {
    items.CutIntoCharacters(text);
    if (other) items.CutIntoCharacters(*other);
  } else {
    items.CutTail(text, end);
  }
  return true;
}

}  // namespace

void SplitOverlappedText(ItemList& items, const ReadingFrame& frame) {
  if (items.size() < 2) return;
  OrderedItems ordered(items, frame);
  for (size_t i = 0; i < ordered.size();) {
    CJXQDFLR_TextElement* text = AsTextElement(ordered[i].element->AsContentElement());
    base::WorkBudget& budget = ordered[i].element->GetRecognizeContext().budget;
    const OrderedItems::Item* cover = text ? FindCover(ordered, i, budget) : nullptr;
    // What a cut costs: it measures all characters again, and moves the other items.
    if (cover && budget.Spend(text->GetCharCount() + std::ssize(ordered)) &&
        SplitAt(ordered, *text, *cover, frame)) {
      continue;  // the pieces may be covered by others
    }
    ++i;
  }
  items = ordered.Elements();
}

}  // namespace layout
