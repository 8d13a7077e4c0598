// Sorts the runs of a line in which both directions meet by how the line is displayed.

#include <algorithm>
#include <optional>
#include <unordered_map>

#include "base/text/displayed_line.h"
#include "base/text/unicode_properties.h"
#include "base/utf8.h"
#include "layout/elements/text/span_text.h"
#include "layout/input/text_element_walker.h"
#include "layout/textrun/bidi/direction.h"
#include "layout/textrun/bidi/mirrored.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;
using base::BidiDirection;
using base::BidiRun;

// What the line shows, from left to right when it stands upright.
class DisplayedText {
 public:
  // There is one origin for each character of the text, at the same index, so a place in the
  // display leads back to its run. The unit counts within one leaf; a child with nested parts
  // starts again at 0 in each of them.
  struct Origin {
    Element* child;  // null for a gap
    size_t unit;     // in the text of the child
    SpanText::Origin character = {nullptr, -1};
  };

  explicit DisplayedText(const LineEdit& line) : DisplayedText(line, IsReadLeftwards(line.element)) {}
  // The parameter only sets the base direction for FindReadingOrder. How the characters are laid
  // out depends on the line's own direction in is_leftwards_. The two can differ for a link or
  // span, which takes the direction of the line around it.
  DisplayedText(const LineEdit& line, bool is_leftwards)
      : line_(line), is_leftwards_(IsReadLeftwards(line.element)) {
    StructureList children = line.children;
    SortElementsByOrientation(children, line.frame, kLineStart);
    // In a right-to-left line the line start is on the right, so the sorted copy is reversed to
    // run from left to right. The order of line.children itself is not touched.
    if (is_leftwards_) std::ranges::reverse(children);
    for (Element* child : children) Add(*child, *child);
    runs_ =
        base::FindReadingOrder(text_, is_leftwards ? BidiDirection::RightToLeft : BidiDirection::LeftToRight);
  }

  const std::u32string& text() const { return text_; }
  const std::vector<Origin>& origins() const { return origins_; }
  const std::vector<BidiRun>& runs() const { return runs_; }
  // Returns whether each character is read from the right.
  std::vector<bool> FindLeftward() const {
    std::vector<bool> leftward(text_.size());
    for (const BidiRun& run : runs_)
      std::fill_n(leftward.begin() + run.start, run.length, run.direction == BidiDirection::RightToLeft);
    return leftward;
  }
  // Returns for each child the run of one direction that it stands in; nullopt for a child with several.
  std::unordered_map<const Element*, std::optional<size_t>> FindRunsOfChildren() const {
    std::unordered_map<const Element*, std::optional<size_t>> found;
    for (size_t run = 0; run < runs_.size(); ++run) {
      for (int i = runs_[run].start; i < runs_[run].start + runs_[run].length; ++i) {
        if (!origins_[i].child) continue;
        const auto [place, is_new] = found.try_emplace(origins_[i].child, run);
        // Once a child turns up in a second run its value is emptied and stays so: try_emplace
        // does not overwrite it, and an empty optional differs from every run number.
        if (!is_new && place->second != run) place->second.reset();
      }
    }
    return found;
  }
  // Returns whether its runs follow each other from the right.
  bool ReadsFromRight() const { return runs_.size() > 1 ? runs_.back().start == 0 : is_leftwards_; }
  bool IsReadRightwards(size_t run) const { return runs_[run].direction == BidiDirection::LeftToRight; }
  // Returns the characters in the order in which they are read.
  std::vector<size_t> ReadingOrder() const {
    std::vector<size_t> order;
    for (const BidiRun& run : runs_) {
      for (int i = 0; i < run.length; ++i) {
        const bool is_leftward = run.direction == BidiDirection::RightToLeft;
        // Runs come in reading order, but their start and length refer to the display. A
        // right-to-left run with start 3 and length 3 yields 5, 4, 3.
        order.push_back(run.start + (is_leftward ? run.length - 1 - i : i));
      }
    }
    return order;
  }

 private:
  // While `part` descends, `child` stays the direct child of the line, so text nested in a link is
  // booked to the link as a whole.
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
      // Units are counted in stored order, before the reversal below, so each piece keeps its
      // offset in the run's own text wherever it is displayed.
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
    constexpr float kLeastWideGap = 1.25f;  // of the line's height
    CJXQDFLR_ContentElement* const elements[] = {&element};
    const auto [text, places] = SpanText(elements);
    // An element without text leaves end_ alone, so the next gap is measured across it, between
    // the texts on either side.
    if (text.empty()) return;
    const CJXQDFLR_FloatRange place = line_.Along(element);
    if (end_) {
      // At most one of the two differences is positive, so this is the distance whichever way
      // positions along the line run. Overlapping elements give a negative gap and thus no blank.
      const float gap = std::max(place.lo - end_->hi, end_->lo - place.hi);
      // The leftmost character of a right-to-left text is its last one. With a height of 10, a gap
      // of 2 between letters gives a blank, the same gap between digits gives nothing, and a gap
      // of 13 gives kWideGap.
      if (gap > LeastGap(text_.back(), is_leftwards ? text.back() : text.front()) * height_)
        AddGap(gap > kLeastWideGap * height_ ? kWideGap : U' ');
    }
    end_ = place;
    const size_t begin = text_.size();
    const std::vector<int> word_starts = FindWordStarts(element, is_leftwards);
    for (size_t i = 0; i < text.size(); ++i) {
      const size_t first = i;
      // Adds the blank that is painted only as a distance. If the text already ends with a blank,
      // no second one is added. The binary search needs the starts in ascending order.
      if (std::ranges::binary_search(word_starts, places[i].index) && !text_.ends_with(U' ')) AddGap(U' ');
      char32_t c = text[i];
      // A surrogate pair becomes one character, and its origin is the unit of its first half, so a
      // cut at that unit falls before the pair and not inside it.
      if (base::IsHighSurrogate(text[i]) && i + 1 < text.size()) c = base::CombineSurrogates(c, text[++i]);
      text_ += c;
      origins_.push_back({&child, unit + first, places[first]});
    }
    if (!is_leftwards) return;
    // The characters were added in reading order, each blank before its word. Text and origins
    // must be reversed together to stay in step; the gap to the element on the left lies before
    // `begin` and keeps its place.
    std::reverse(text_.begin() + begin, text_.end());
    std::reverse(origins_.begin() + begin, origins_.end());
  }

  // What is narrower is no blank, as a share of the line's height. The digits of a number stand apart.
  static float LeastGap(char32_t before, char32_t after) {
    const auto separates = [](char32_t c) { return c == U'.' || c == U','; };
    // With a height of 10, two digits need a gap of more than 4.5, a digit and a comma more than
    // 2.5, and other pairs more than 1.6.
    if (IsNumberChar(before) && IsNumberChar(after)) return 0.45f;
    const bool is_in_number =
        (IsNumberChar(before) && separates(after)) || (separates(before) && IsNumberChar(after));
    return is_in_number ? 0.25f : 0.16f;
  }

  // Returns the characters before which the element leaves a gap; many programs paint no blanks.
  static std::vector<int> FindWordStarts(CJXQDFLR_ContentElement& element, bool is_leftwards) {
    std::vector<int> starts;
    bool follows_gap = false;
    const PageDirection direction = is_leftwards ? PageDirection::kLeft : PageDirection::kRight;
    for (const auto& item : CreateTextElementWalker(ElementList{&element}, direction).WalkToEnd()) {
      // A gap counts only if a run of characters comes directly after it, so one at the end of the
      // element yields no start.
      if (follows_gap && item.kind == WalkItemKind::kCharRun) starts.push_back(item.range.begin);
      follows_gap = item.kind == WalkItemKind::kWordGap;
    }
    return starts;
  }

  void AddGap(char32_t c) {
    text_ += c;
    // Keeps the origins as long as the text. Users of the origins have to check for the null
    // child.
    origins_.push_back({nullptr, 0});
  }

  const LineEdit& line_;
  const bool is_leftwards_;
  // Initialized from line_, which must therefore stay declared before it.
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
    const auto& [child, unit, character] = displayed.origins()[i];
    // Gaps leave was_leftward as it is, so a character behind a gap is compared with the last real
    // one before it.
    if (!child) continue;
    if (std::exchange(last_child, child) != child) cuts.push_back({child, {}});
    // Cuts before a leftward character and before the one that follows it. If "V2:" is one run and
    // only its colon is leftward, the cut is at unit 2. Unit 0 is the edge of the run and needs no
    // cut.
    if (unit > 0 && (leftward[i] || was_leftward)) cuts.back().second.push_back(unit);
    was_leftward = leftward[i];
  }
  for (const auto& [child, units] : cuts) {
    // Other children stay whole. In a leaf that is read rightwards, display and storage run the
    // same way, so its units were collected in ascending order.
    if (child->Is(StructureType::kSpan) && child->IsLeaf() && !IsReadLeftwards(*child))
      line.Cut(*child, units);
  }
}

}  // namespace

std::u32string DisplayedTextOf(const LineEdit& line) { return DisplayedText(line).text(); }

namespace {

DisplayedText SortChildrenAsRead(LineEdit& line, bool is_leftwards) {
  // Has to come before `displayed` is built, whose origins must point to the children as they are
  // after the cuts.
  if (IsReadLeftwards(line.element)) CutOffPunctuation(line);
  DisplayedText displayed(line, is_leftwards);
  for (Element* child : line.children) {
    if (!child->Is(StructureType::kLink) && !child->Is(StructureType::kSpan)) continue;
    const ContentsKind kind = child->GetContentsKind();
    if (kind != ContentsKind::kFlow && kind != ContentsKind::kDecorated) continue;
    LineEdit group(*child, {.rotation = line.frame.rotation()});
    // A link or span with inner parts is sorted like a small line, but with the direction found
    // for the line around it, not the one its own orientation gives.
    SortChildrenAsRead(group, displayed.ReadsFromRight());
  }
  std::unordered_map<const Element*, size_t> places;
  for (const size_t index : displayed.ReadingOrder()) {
    // A child ranks by whichever of its characters is read first; try_emplace ignores the later
    // ones.
    if (const Element* child = displayed.origins()[index].child) places.try_emplace(child, places.size());
  }
  // What has no text stays behind the one before it.
  size_t last = 0;
  // For the children A, image, B, where B is read before A, the ranks are A 1, image 1, B 0. The
  // stable sort then gives B, A, image.
  for (const Element* child : line.children) last = places.try_emplace(child, last).first->second;
  std::ranges::stable_sort(line.children, {}, [&](const Element* child) { return places.at(child); });
  return displayed;
}

}  // namespace

bool IsMixedLine(const LineEdit& line) {
  return IsReadLeftwards(line.element) ||
         std::ranges::any_of(line.children, [](const Element* child) { return IsReadLeftwards(*child); });
}

void SortAsRead(LineEdit& line) {
  // Without a leftward line or direct child the present order is kept.
  if (IsMixedLine(line)) SortChildrenAsRead(line, IsReadLeftwards(line.element));
}

void JoinLatinRuns(LineEdit& line) {
  if (!IsReadLeftwards(line.element)) return;
  // Sorting comes first because JoinNeighbours has to meet the pieces of a phrase side by side, in
  // the order in which they are read.
  const DisplayedText displayed = SortChildrenAsRead(line, true);
  const auto runs = displayed.FindRunsOfChildren();
  const auto run_of = [&](const Element& child) {
    const auto found = runs.find(&child);
    const bool is_text =
        child.Is(StructureType::kSpan) && child.IsLeaf() && child.GetContentsKind() == ContentsKind::kTextRun;
    return is_text && found != runs.end() ? found->second : std::nullopt;
  };
  // A link may cover one of two words only.
  const auto is_covered_alike = [&](const Element& a, const Element& b) {
    const auto covers_one = [&](const Element* mark) {
      const CJXQDFLR_FloatRange covered = line.Along(*mark);
      const auto is_covered = [&](const Element& part) {
        // The center decides, so a mark that merely touches the edge of a word does not count as
        // covering it.
        const float center = line.Along(part).Center();
        return covered.lo < center && center < covered.hi;
      };
      return mark->Is(StructureType::kAnnotation) && is_covered(a) != is_covered(b);
    };
    return std::ranges::none_of(line.decorations, covers_one) &&
           std::ranges::none_of(line.children, covers_one);
  };
  const StructureList joined = line.JoinNeighbours([&](const Element& a, const Element& b) {
    const std::optional<size_t> run = run_of(a);
    // The test for a value is needed: two children without a run would compare equal and be
    // joined.
    return run && run == run_of(b) && displayed.IsReadRightwards(*run) && is_covered_alike(a, b);
  });
  for (Element* run : joined) {
    // The pieces may have had either direction; the joined phrase is read rightwards, so its run
    // is set to that.
    ApplyBlockOrientation(*run, MakeBlockOrientation(run->GetOrientation(), PageDirection::kRight));
    line.SortContent(*run);
  }
}

std::vector<SpanText::Origin> FindMirrored(CJXQDFLR_StructureElement& line) {
  const LineEdit unchanged(line);
  if (!IsMixedLine(unchanged)) return {};
  const DisplayedText displayed(unchanged);
  const std::u32string& text = displayed.text();
  const std::vector<bool> is_mirrored = base::FindMirrored(text, displayed.runs());
  std::vector<SpanText::Origin> mirrored;
  for (size_t i = 0; i < text.size(); ++i) {
    // Only characters up to 0xFFFF are looked up, as the cast would cut off larger ones. Those
    // without a mirror image of their own are left out of the result.
    const bool has_image =
        text[i] <= 0xFFFF && GetUnicodeCharProps(static_cast<char16_t>(text[i]), true, false) != text[i];
    if (is_mirrored[i] && has_image) mirrored.push_back(displayed.origins()[i].character);
  }
  return mirrored;
}

}  // namespace layout
