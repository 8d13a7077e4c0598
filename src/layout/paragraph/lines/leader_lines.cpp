// Leaders: the rows of dots and the rules that join an entry of a table of contents to its page number.

#include "layout/basics/range_gaps.h"
#include "layout/elements/tree/structure_checks.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/leader_chars.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {

// The longer side of the character's box decides, so both width and height must stay under the
// limit for its kind. With the default limit a hyphen 4 points wide becomes a dot and one 7 points
// wide stays a hyphen, unless the caller passes 8.5.
char32_t AsLeader(const LineChar& c, float longest_hyphen) {
  constexpr float kLongestUnderscore = 8.5f, kLargestQuote = 5, kLargestDoubleQuote = 15;  // points
  const char32_t code = c.code_point;
  const auto is_within = [&](float limit) {
    const CJXQDFLR_Rect box = c.Box();
    return std::max(box.Width(), box.Height()) < limit;
  };
  if (code == U'-') return is_within(longest_hyphen) ? U'.' : code;
  if (code == U'_') return is_within(kLongestUnderscore) ? U'.' : code;
  if (base::InRange(code, U'‘', U'‛')) return is_within(kLargestQuote) ? U'.' : code;
  if (base::InRange(code, U'“', U'‟')) return is_within(kLargestDoubleQuote) ? U'‥' : code;
  return code;
}

namespace {

// Adds up the dots of a line, item by item. Other signs that stand for dots must be more of them.
class LeaderCounter {
 public:
  // Each returns whether a leader has been found.
  bool Take(const LineChar& c) {
    constexpr float kLongestHyphen = 8.5f;  // points
    constexpr int kUnderscores = 7, kStrokes = 10, kDoubleStrokes = 11;
    const char32_t sign = c.text ? AsLeader(c, kLongestHyphen) : AsLeader(c);
    // The need changes only when a sign was turned into dots, and stays changed until a character
    // without weight ends the run. Plain dots alone keep the eight of kDots.
    if (sign != c.code_point)
      needed_ = c.code_point == U'_' ? kUnderscores : sign == U'‥' ? kDoubleStrokes : kStrokes;

    // Two breaks in a row end the run, one does not, so ". . . ." adds up as one leader.
    if (breaks_ > 1 && EndRun()) return true;
    breaks_ = 0;
    if (const int weight = LeaderWeight(sign); weight > 0) {
      run_ += weight;
      // Recognised signs can settle the matter at once. Dots in text only add up here; whether
      // they are enough is asked when the run or the caller's walk item ends.
      return !c.text && IsLong();
    }
    if (EndRun()) return true;
    needed_ = kDots;
    return false;
  }
  // A single break is often the space between two dots.
  void TakeBreak() { ++breaks_; }
  bool EndRun() {
    if (IsLong()) return true;
    // Only runs that were too short get here. A run that is still open is not yet part of
    // longest().
    longest_ = std::max(longest_, std::exchange(run_, 0));
    return false;
  }
  bool IsLong() const { return run_ >= needed_; }
  int longest() const { return longest_; }

 private:
  static constexpr int kDots = 8;

  int run_ = 0, longest_ = 0, needed_ = kDots, breaks_ = 0;
};

size_t CountEndingDigits(std::u16string_view text) {
  return std::find_if_not(text.rbegin(), text.rend(), IsUnicodeDigit) - text.rbegin();
}

// "Title.......12", "Title.......3-12": fewer dots will do before a page number.
bool EndsWithShortLeader(std::u16string_view text, size_t dots) {
  constexpr size_t kFewestDots = 6, kMaxDigits = 4;
  // The digits must be fewer than a quarter of the text: two need at least nine characters, four
  // at least seventeen.
  const auto is_small = [&](size_t digits) { return digits >= 1 && 4 * digits < text.size(); };
  size_t digits = CountEndingDigits(text);
  if (dots < kFewestDots || !is_small(digits) || digits > kMaxDigits) return false;

  std::u16string_view rest = text;
  if (IsDashLeaderChar(text[text.size() - digits - 1])) {
    rest.remove_suffix(digits + 1);
    const size_t of_chapter = CountEndingDigits(rest);
    if (!is_small(of_chapter) || of_chapter > digits) return false;
    // In "Title.......3-12" the dots stand before the 3, so from here on rest is "Title.......3"
    // and digits is 1.
    digits = of_chapter;
  }
  // Keeps the unsigned subtraction below from wrapping, and refuses a text that is only dots and
  // one number.
  if (dots + digits >= text.size() || dots + digits > rest.size()) return false;
  return std::ranges::all_of(rest.substr(rest.size() - dots - digits, dots), IsDotLeaderChar);
}

// The length of the longest leader that is drawn dot by dot. Several groups of dots may follow each other.
float LengthOfDrawnDots(const CJXQDFLR_StructureElement& line) {
  const BlockOrientation orientation = line.GetOrientation().WithDefaults();
  const auto length_of = [&](const CJXQDFLR_StructureElement& dots) {
    return orientation.SelectAxisPair(BoxOf(dots)).Length();
  };
  const StructureSpan children = MainChildren(line);
  float longest = 0, row = 0;
  bool has_row = false;
  for (const CJXQDFLR_StructureElement* child : children) {
    const CJXQDFLR_ContentElement* first =
        IsDottedLeader(*child) ? GetFirstLeafContentElement(*child) : nullptr;
    // An empty leader is passed over and does not interrupt the row. Any other child that is not a
    // drawn leader sets the row back to nothing: groups of 20 and 30 make 50 side by side, but 30
    // with a word between them.
    if (IsDottedLeader(*child) && !first) continue;
    const bool is_drawn = first && first->IsPath();
    row = is_drawn ? row + length_of(*child) : 0;
    has_row |= is_drawn;
    longest = std::max(longest, row);
  }
  if (has_row || children.size() != 1 || !children[0]->Is(StructureType::kLink)) return longest;
  const StructureSpan of_link = Children(*children[0]);
  const auto dots = std::ranges::find_if(of_link, [](const auto* child) { return IsDottedLeader(*child); });
  return dots == of_link.end() ? 0 : length_of(**dots);
}

// What stands in a line beside its decorations, or in the link that is all of it.
CJXQDFLR_RangeList RangesBesideRules(const CJXQDFLR_StructureElement& line, const ReadingFrame& frame) {
  CJXQDFLR_RangeList ranges(frame.Sign(kLineStart) > 0);
  const StructureSpan children = MainChildren(line);
  if (children.size() > 1) {
    for (const auto* child : children) ranges.InsertRange(frame.Along(BoxOf(*child)));
  } else if (!children.empty() && children[0]->Is(StructureType::kLink)) {
    for (const CJXQDFLR_StructureElement* part : MainChildren(*children[0])) {
      if (part->Is(StructureType::kAnnotation)) continue;
      ForEachContentElement(*part, [&](const CJXQDFLR_ContentElement& content) {
        ranges.InsertRange(frame.Along(BoxOf(content)));
      });
    }
  }
  return ranges;
}

// Whether rules fill the last wide gap.
bool HasRuleForLeader(const CJXQDFLR_StructureElement& line, const ReadingFrame& frame, float font_size) {
  constexpr float kWordGap = 0.6f, kShortestLeader = 3.5f, kLongUnderline = 5;  // in font sizes
  constexpr float kMostOfGap = 0.8f, kInside = 0.9f;
  constexpr int kMaxLongUnderlines = 2;
  if (LeadingChildren(line).empty()) return false;
  // With a font size of 10, gaps below 6 close up as word spaces, the last one left must be at
  // least 35 long, and the rules in it must then fill 28 of those 35.
  const CJXQDFLR_RangeList text = WithoutGapsBelow(RangesBesideRules(line, frame), kWordGap * font_size);
  const CJXQDFLR_FloatRange gap = text.GapAt(text.GapCount() - 1);
  if (!(gap.Length() >= kShortestLeader * font_size)) return false;

  int long_underlines = 0;
  float filled = 0;
  CJXQDFLR_FloatRange all;
  for (const CJXQDFLR_StructureElement* rule : LeadingChildren(line)) {
    const Decoration kind = rule->GetAttr(attr::kDecoration);
    if (kind != Decoration::kUnderline && kind != Decoration::kOverline && kind != Decoration::kLineThrough)
      continue;
    const CJXQDFLR_FloatRange along = frame.Along(BoxOf(*rule));
    // Counted before the overlap test, so long underlines anywhere in the line add up. More than
    // two of them speak against a leader.
    long_underlines += kind == Decoration::kUnderline && along.Length() > kLongUnderline * font_size;
    if (!FloatRangesOverlapByRatio(gap, along, kInside)) continue;
    filled += along.Length();
    all.Union(along);
  }
  const float least = kMostOfGap * gap.Length();
  // Both measures are needed. In a gap of 100, two rules of 45 on the same spot sum to 90 but
  // reach over 45 only, and two short ones at its ends reach far but fill little.
  return long_underlines <= kMaxLongUnderlines && filled >= least && all.Length() >= least;
}

bool HasTypedLeader(const LineWording& line) {
  LeaderCounter counter;
  const std::span<const LineChar> characters = line.content().Chars();
  size_t next = 0;
  StructureList told;
  for (int run = 0; run < std::ssize(line.text_runs); ++run) {
    const CJXQDFLR_TextWalkItem& item = line.text_runs[run];
    const GraphicText graphic = CollectAltTextElement(item, told);
    for (const char16_t c : graphic.text) {
      if (counter.Take({.code_point = c, .run = run, .part_box = BoxOf(*item.element)})) return true;
    }
    const size_t begin = next;
    // The index moves past the run's characters even when the graphic's text was counted in their
    // place, so that later runs find their own.
    for (; next < characters.size() && characters[next].run == run; ++next) {
      if (graphic.text.empty() && counter.Take(characters[next])) return true;
    }
    // A later piece of a graphic already told must neither add a break nor end the run.
    if (graphic.was_told || !graphic.text.empty()) continue;
    if (item.kind == WalkItemKind::kBackStep) {
      if (counter.EndRun()) return true;
    } else if (item.kind == WalkItemKind::kCharRun) {
      // Dots may go on in the next run of text, so the count is looked at here but not ended.
      if (counter.IsLong()) return true;
    } else if (next == begin) {
      counter.TakeBreak();
    }
  }
  return counter.IsLong() || EndsWithShortLeader(line.text, counter.longest());
}

}  // namespace

void LineEntry::DetectLeaderLine() {
  constexpr float kShortestDrawnLeader = 4.5f;  // in font sizes
  has_leader = HasTypedLeader(*this) || LengthOfDrawnDots(*element) >= kShortestDrawnLeader * font_size;
  if (has_leader) return;
  has_drawn_leader = HasRuleForLeader(*element, content_->frame(), font_size);
  has_leader = has_drawn_leader;
}

}  // namespace layout
