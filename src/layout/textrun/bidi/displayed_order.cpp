// Sorts the runs of a line in which both directions meet by how the line is displayed.

#include <algorithm>
#include <numeric>
#include <optional>
#include <unordered_map>

#include "base/text/bidi_runs.h"
#include "base/utf8.h"
#include "layout/elements/text/span_text.h"
#include "layout/input/text_element_walker.h"
#include "layout/textrun/bidi/direction.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;
using base::BidiDirection;
using base::BidiRun;

constexpr char32_t kRightToLeftMark = 0x200F;  // stands in wide gaps of lines that are read from the right

// What the line shows, from left to right when it stands upright.
class DisplayedText {
 public:
  struct Origin {
    Element* child;  // null for a gap
    size_t unit;     // in the text of the child
  };

  explicit DisplayedText(const LineEdit& line) : line_(line), is_leftwards_(IsReadLeftwards(line.element)) {
    StructureList children = line.children;
    SortElementsByOrientation(children, line.frame, kLineStart);
    if (is_leftwards_) std::ranges::reverse(children);
    for (Element* child : children) Add(*child, *child);
    runs_ = base::FindDisplayedRuns(text_,
                                    is_leftwards_ ? BidiDirection::RightToLeft : BidiDirection::LeftToRight);
  }

  const std::u32string& text() const { return text_; }
  const std::vector<Origin>& origins() const { return origins_; }
  // Returns whether each character is read from the right.
  std::vector<bool> FindLeftward() const {
    std::vector<bool> leftward(text_.size());
    for (const BidiRun& run : runs_)
      std::fill_n(leftward.begin() + run.start, run.length, run.direction == BidiDirection::RightToLeft);
    return leftward;
  }
  // Returns the characters in the order in which they are read.
  std::vector<size_t> ReadingOrder() const {
    std::vector<size_t> order(text_.size());
    std::iota(order.begin(), order.end(), 0);
    if (is_leftwards_) std::ranges::reverse(order);
    for (const BidiRun& run : runs_) {
      if ((run.direction == BidiDirection::RightToLeft) == is_leftwards_) continue;
      const auto begin = is_leftwards_ ? order.end() - run.start - run.length : order.begin() + run.start;
      std::reverse(begin, begin + run.length);
    }
    return order;
  }

 private:
  void Add(Element& child, Element& part) {
    if (!part.IsLeaf()) {
      StructureList inner(Children(part).begin(), Children(part).end());
      SortElementsByOrientation(inner, line_.frame, kLineStart);
      if (is_leftwards_) std::ranges::reverse(inner);
      for (Element* element : inner) Add(child, *element);
      return;
    }
    struct Piece {
      CJXQDFLR_ContentElement* element;
      size_t unit;
    };
    std::vector<Piece> pieces;
    size_t unit = 0;
    for (CJXQDFLR_ContentElement* element : Content(part)) {
      pieces.push_back({element, unit});
      unit += TextOf(ElementSpan(&element, 1)).size();
    }
    const bool is_leftwards = IsReadLeftwards(part);
    if (is_leftwards) std::ranges::reverse(pieces);
    for (const Piece& piece : pieces) {
      AddText(child, *piece.element, piece.unit, is_leftwards);
    }
  }

  void AddText(Element& child, CJXQDFLR_ContentElement& element, size_t unit, bool is_leftwards) {
    constexpr float kLeastGap = 0.12f, kLeastWideGap = 2.0f;  // of the line's height
    const CJXQDFLR_FloatRange place = line_.Along(element);
    if (end_) {
      const float gap = std::max(place.lo - end_->hi, end_->lo - place.hi);
      const bool is_wide = gap > kLeastWideGap * height_;
      if (gap > kLeastGap * height_) AddGap(is_wide ? kWideGap : U' ');
      // What stands apart follows each other as the line does.
      if (is_wide && is_leftwards_) {
        AddGap(kRightToLeftMark);
        AddGap(U' ');
      }
    }
    end_ = place;
    const size_t begin = text_.size();
    CJXQDFLR_ContentElement* const elements[] = {&element};
    const auto [text, places] = SpanText(elements);
    const std::vector<int> word_starts = FindWordStarts(element, is_leftwards);
    for (size_t i = 0; i < text.size(); ++i) {
      const size_t first = i;
      if (std::ranges::binary_search(word_starts, places[i].index) && !text_.ends_with(U' ')) AddGap(U' ');
      char32_t c = text[i];
      if (base::IsHighSurrogate(text[i]) && i + 1 < text.size()) c = base::CombineSurrogates(c, text[++i]);
      text_ += c;
      origins_.push_back({&child, unit + first});
    }
    if (!is_leftwards) return;
    std::reverse(text_.begin() + begin, text_.end());
    std::reverse(origins_.begin() + begin, origins_.end());
  }

  // Returns the characters before which the element leaves a gap; many programs paint no blanks.
  static std::vector<int> FindWordStarts(CJXQDFLR_ContentElement& element, bool is_leftwards) {
    std::vector<int> starts;
    bool follows_gap = false;
    const PageDirection direction = is_leftwards ? PageDirection::kLeft : PageDirection::kRight;
    for (const auto& item : CreateTextElementWalker(ElementList{&element}, direction).WalkToEnd()) {
      if (follows_gap && item.kind == WalkItemKind::kCharRun) starts.push_back(item.range.begin);
      follows_gap = item.kind == WalkItemKind::kWordGap;
    }
    return starts;
  }

  void AddGap(char32_t c) {
    text_ += c;
    origins_.push_back({nullptr, 0});
  }

  const LineEdit& line_;
  const bool is_leftwards_;
  const float height_ = line_.OldHeight();
  std::u32string text_;
  std::vector<Origin> origins_;
  std::vector<BidiRun> runs_;
  std::optional<CJXQDFLR_FloatRange> end_;
};

// Punctuation at the ends of Latin words may belong to the text around them, as the colon does in "V2: אבג".
void CutOffPunctuation(LineEdit& line) {
  const DisplayedText displayed(line);
  const std::vector<bool> leftward = displayed.FindLeftward();
  std::vector<std::pair<Element*, std::vector<size_t>>> cuts;
  const Element* last_child = nullptr;
  bool was_leftward = false;
  for (size_t i = 0; i < leftward.size(); ++i) {
    const auto [child, unit] = displayed.origins()[i];
    if (!child) continue;
    if (std::exchange(last_child, child) != child) cuts.push_back({child, {}});
    if (unit > 0 && (leftward[i] || was_leftward)) cuts.back().second.push_back(unit);
    was_leftward = leftward[i];
  }
  for (const auto& [child, units] : cuts) {
    if (child->Is(StructureType::kSpan) && child->IsLeaf() && !IsReadLeftwards(*child))
      line.Cut(*child, units);
  }
}

}  // namespace

std::u32string DisplayedTextOf(const LineEdit& line) {
  std::u32string text = DisplayedText(line).text();
  std::erase(text, kRightToLeftMark);  // it is no word
  return text;
}

void SortAsRead(LineEdit& line) {
  for (Element* child : line.children) {
    if (!child->Is(StructureType::kLink) && !child->Is(StructureType::kSpan)) continue;
    const ContentsKind kind = child->GetContentsKind();
    if (kind != ContentsKind::kFlow && kind != ContentsKind::kDecorated) continue;
    LineEdit group(*child, {.rotation = line.frame.rotation()});
    SortAsRead(group);
  }
  if (IsReadLeftwards(line.element)) CutOffPunctuation(line);
  const DisplayedText displayed(line);
  std::unordered_map<const Element*, size_t> places;
  for (const size_t index : displayed.ReadingOrder()) {
    if (const Element* child = displayed.origins()[index].child) places.try_emplace(child, places.size());
  }
  // What has no text stays behind the one before it.
  size_t last = 0;
  for (const Element* child : line.children) last = places.try_emplace(child, last).first->second;
  std::ranges::stable_sort(line.children, {}, [&](const Element* child) { return places.at(child); });
}

}  // namespace layout
