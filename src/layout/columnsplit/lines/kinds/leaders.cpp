/*
 * Finds the marks that fill the space between a title and its page number, and the stretches they
 * cover. FindLeaders puts the content of a line together with the rules drawn in its band, from
 * left to right, and hands it to a LeaderFinder. That one goes over the elements twice: first to
 * learn which character codes of each font draw marks, then to count marks and runs with that
 * knowledge. SpansOfLeaders turns the extents found into joined stretches.
 */
#include "layout/columnsplit/lines/kinds/leaders.h"

#include <algorithm>
#include <vector>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/lines/line_building.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

bool IsSmallDotBox(const CJXQDFLR_Rect& box, float size) {
  constexpr float kLeastLength = 1.25f;  // points
  // Written as a negated comparison so that a side that is not a number is refused as well. At
  // size 10 a side of 4.9 passes and one of 5 does not.
  if (box.IsInvalid() || !(box.LongSide() < 0.5f * size)) return false;
  const CJXQDFLR_Segment diagonal{{box.left, box.top}, {box.right, box.bottom}};
  // A diagonal close to an axis belongs to a flat or upright stroke, which is no dot.
  return !diagonal.IsNearHorizontal(kSinTenDegrees, kLeastLength) &&
         !diagonal.IsNearVertical(kSinTenDegrees, kLeastLength);
}

bool IsShortRuleBox(const CJXQDFLR_Rect& box, float size) {
  return !box.IsInvalid() && box.LongSide() <= 1.2f * size && box.IsRuleLike(size);
}

bool IsLeaderPart(const CJXQDFLR_ElementPart& part, const CJXQDFLR_Rect& box, float size) {
  return IsSmallDotBox(box, size) || IsShortRuleBox(box, size) || AllCharsMatch(part.text, IsLeaderDotChar);
}

// Unlike a part of an element, a whole drawing may also be a long rule: at size 10 one longer than
// 12, if it is thinner than 5. It counts as a single mark, whatever its length.
bool IsLeaderDrawing(const CJXQDFLR_Rect& box, float size) {
  return IsSmallDotBox(box, size) || IsShortRuleBox(box, size) ||
         (box.LongSide() > 1.2f * size && box.ShortSide() < 0.5f * size && box.IsRuleLike(size));
}

// Serves for one call of Find, which moves the marks out and leaves the collected glyphs and codes
// behind. It keeps a reference to the context, which must outlive it.
class LeaderFinder {
 public:
  LeaderFinder(const ColumnContext& context, const ColumnTextLine& line)
      : context_(context), size_(line.font_size) {
    glyphs_.reserve(line.char_count);
  }

  LeaderMarks Find(ElementSpan elements) {
    // All codes are collected before anything is counted, because a glyph late in the line may be
    // the one that shows a code to be a leader.
    for (const CJXQDFLR_ContentElement* element : elements) CollectLeaderCodes(*element);
    if (context_.edition() == Edition::Lite) DropUncertainCodes();
    for (const CJXQDFLR_ContentElement* element : elements) Count(*element);
    // A run that reaches the end of the line has met nothing that would record it.
    EndRun();
    return std::move(marks_);
  }

 private:
  // Of one font. There are few, so that they are looked through.
  struct LeaderCodes {
    const CJXQPDF_Font* font;
    std::vector<int> certain;
    std::vector<int> dots;  // small marks of whatever character

    bool AreCertain(int code) const { return Holds(certain, code); }
    bool Have(int code) const { return Holds(certain, code) || Holds(dots, code); }
    static bool Holds(const std::vector<int>& codes, int code) {
      return std::ranges::find(codes, code) != codes.end();
    }
  };
  struct Glyph {
    CJXQDFLR_Rect box;
    int code;
  };

  // The pointer leads into codes_ and is void once another font is added. CollectLeaderCodes adds
  // one only while it holds no pointer.
  LeaderCodes* CodesOf(const CJXQPDF_Font* font) {
    const auto found = std::ranges::find(codes_, font, &LeaderCodes::font);
    return found == codes_.end() ? nullptr : &*found;
  }

  // A font may draw its dots with any code.
  void CollectLeaderCodes(const CJXQDFLR_ContentElement& element) {
    const CJXQDFLR_TextElement* text = AsTextElement(&element);
    if (!text) return;
    const CJXQPDF_Font* font = text->GetFont();
    LeaderCodes* codes = CodesOf(font);
    ForEachCharBox(context_, element, [&](const CJXQDFLR_Rect& box, int i) {
      const int code = text->GetCharCode(i);
      // Stored before any return, also for codes that are of no use, because Count takes as many
      // glyphs for a text as it has characters.
      glyphs_.push_back({box, code});
      if (code < 0 || !font || (codes && codes->AreCertain(code))) return;
      // A dash or a dot character settles the code by itself; a small box alone could also be a
      // letter, so its code goes to `dots`.
      const bool is_certain = IsShortRuleBox(box, size_) || IsLeaderDotChar(text->GetCharCodePoint(i));
      if (!is_certain && !IsSmallDotBox(box, size_)) return;
      // A font gets an entry only with its first leader code, so a missing entry means that none
      // of its characters are marks.
      if (!codes) codes = &codes_.emplace_back(font);
      std::vector<int>& known = is_certain ? codes->certain : codes->dots;
      if (!LeaderCodes::Holds(known, code)) known.push_back(code);
    });
  }
  // Small letters look like dots too.
  void DropUncertainCodes() {
    for (LeaderCodes& codes : codes_) {
      // A font with a single dot code keeps it; with two or more, only the certain ones remain.
      if (codes.dots.size() >= 2) codes.dots.clear();
    }
  }

  void Count(const CJXQDFLR_ContentElement& element) {
    if (const CJXQDFLR_TextElement* text = AsTextElement(&element)) {
      // Takes the next stretch of the glyphs, which is right only while both passes see the
      // elements in the same order.
      const std::span glyphs = std::span(glyphs_).subspan(counted_glyphs_, text->GetCharCount());
      // Moved on before the return below; otherwise the next text would get the glyphs of this
      // one.
      counted_glyphs_ += glyphs.size();
      const LeaderCodes* codes = CodesOf(text->GetFont());
      if (!codes) {
        marks_.considered += text->CountCodedChars();
        return;
      }
      for (const Glyph& glyph : glyphs) {
        if (!glyph.box.IsInvalid()) Count(glyph.box, codes->Have(glyph.code));
      }
    } else if (HasPathOrImageParts(element)) {
      ForEachCharBox(context_, element, [&](const CJXQDFLR_Rect& box, int i) {
        Count(box, IsLeaderPart(*element.GetPart(i), box, size_));
      });
    } else {
      const CJXQDFLR_Rect box = BoxOf(context_, element);
      Count(box, IsLeaderDrawing(box, size_));
    }
  }

  void Count(const CJXQDFLR_Rect& box, bool is_mark) {
    if (box.IsInvalid()) return;
    ++marks_.considered;
    if (!is_mark) {
      // Other content breaks the run, while an invalid box has already been passed over without
      // breaking it.
      EndRun();
      return;
    }
    ++marks_.count;
    ++run_;
    marks_.extents.InsertRange(box.Horizontal());
  }
  // Records the run and resets it in one step, so that a call without an open run changes nothing.
  void EndRun() { marks_.longest_run = std::max(marks_.longest_run, std::exchange(run_, 0)); }

  const ColumnContext& context_;
  const float size_;
  std::vector<LeaderCodes> codes_;
  std::vector<Glyph> glyphs_;  // of all texts
  size_t counted_glyphs_ = 0;
  LeaderMarks marks_;
  int run_ = 0;
};

// The widest blank of a row of marks at a steady pitch; 0 when there is no such row.
float SteadyPitch(const CJXQDFLR_RangeList& marks, float size) {
  // Counts comparisons of neighbouring gaps, so that a row needs at least five gaps of nearly the
  // same width.
  constexpr int kLeastRun = 4;
  // At size 10 two gaps may differ by just under 5; below size 6 the limit stays at 3.
  const float steady = std::max(0.5f * size, 3.0f);
  float pitch = 0, widest = 0;
  int run = 0;
  const auto end_run = [&] {
    if (run >= kLeastRun) pitch = std::max(pitch, widest);
    run = 0;
  };
  for (int i = 1; i < marks.GapCount(); ++i) {
    const float gap = marks.GapAt(i).Length(), previous = marks.GapAt(i - 1).Length();
    if (std::fabs(gap - previous) < steady) {
      ++run;
      widest = std::max({widest, gap, previous});
    } else {
      end_run();
    }
  }
  // A row that lasts to the final gap has not been closed in the loop.
  end_run();
  return pitch;
}

}  // namespace

std::optional<LeaderMarks> FindLeaders(const ColumnContext& context, const ColumnTextLine& line) {
  const ColumnBlock* band = FindSingleBlockOverlapping(context, line.extent, Axis::Y);
  if (!band) return std::nullopt;
  // A rule may lie under the whole stretch.
  ElementList elements = ElementsOver(context, band->line_elements, line.region_cross_extent, Axis::X);
  // When the band holds a single line, its rules belong to that line even if they are drawn below
  // the text. Otherwise only those at the height of this line are kept, so that it does not count
  // the rules of its neighbours.
  if (!elements.empty() && !FindSingleLineOverlappingSpan(context, band->extent)) {
    elements = ElementsOver(context, elements, line.extent, Axis::Y);
  }
  const bool has_rules = !elements.empty();
  elements.insert(elements.begin(), line.elements.begin(), line.elements.end());
  if (elements.empty()) return std::nullopt;
  if (has_rules) {
    // Runs are counted in the order of the elements, so rules must be sorted in among the texts.
    // Equal left edges keep the order of the line.
    std::ranges::stable_sort(elements, {}, [&](const CJXQDFLR_ContentElement* element) {
      const float left = BoxOf(context, *element).left;
      // A left edge that is not a number would give the sort no consistent order; such elements go
      // last.
      return std::isnan(left) ? std::numeric_limits<float>::max() : left;
    });
  }
  return LeaderFinder(context, line).Find(elements);
}

CJXQDFLR_RangeList SpansOfLeaders(const LeaderMarks& leaders, const ColumnTextLine& line) {
  const float size = line.font_size;
  float closed = std::max(0.85f * size, 1.2f * line.char_width);
  CJXQDFLR_RangeList spans = leaders.extents;
  // At size 10 and character width 8 gaps are closed up to 9.6; a steady pitch of 12 raises that
  // to 12, and no pitch takes it above 15.
  if (spans.GapCount() > 3) closed = std::min(std::max(closed, SteadyPitch(spans, size)), 1.5f * size);
  RangeListCloseGapsBelow(spans, closed);
  // Must come after the closing, as single dots are shorter than this and would be lost before
  // they could join.
  RangeListRemoveShorterThan(spans, 1.2f * size);
  return spans;
}

}  // namespace layout::ColumnSplit
