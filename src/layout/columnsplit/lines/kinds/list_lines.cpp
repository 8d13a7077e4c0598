/*
 * Decides whether a line belongs to a list and whether it is the title of a table. For a list,
 * ListLineTest cuts the line into pieces, reads their labels with one pattern after the other, and
 * accepts a pattern when the labels count on within the line or together with an aligned line
 * above or below; bullets have to be equal instead. What it learns about the labels is left in the
 * line. A title is recognised from the pieces of SplitIntoTitles, by font size, words and place.
 */
#include "layout/columnsplit/lines/kinds/list_lines.h"

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/kinds/labels.h"
#include "layout/columnsplit/lines/kinds/line_pieces.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

// Tried in this order, and the first pattern that is accepted decides what is noted in the line.
constexpr LabelPattern* kNumberLabels[] = {ReadBracketedLetter, ReadMarkedLabel, ReadClosedLabel,
                                           ReadSubsectionNumber, ReadChapterNumber};
constexpr LabelPattern* kBullets[] = {ReadBullet};

using Segments = std::vector<TextSegment>;

Segments Joined(const Segments& first, const Segments& second) {
  Segments both = first;
  both.insert(both.end(), second.begin(), second.end());
  return both;
}

bool HaveSameSymbolLabel(const Segments& segments) {
  // Longer labels do not count as symbols, even if they are equal.
  return segments.size() >= 2 && std::ranges::all_of(segments, [&](const TextSegment& segment) {
           return segment.text.size() == 1 && segment.text == segments.front().text;
         });
}

// Whether the labels of two lines count on from the upper to the lower one, in most of their columns.
bool LabelsContinueByColumn(const Segments& upper, const Segments& lower, Edition edition) {
  int continued = 0;
  size_t next = 0;
  std::vector<bool> is_taken(lower.size());
  for (const TextSegment& segment : upper) {
    bool is_paired = false;
    for (; next < lower.size() && lower[next].extent.lo < segment.extent.hi; ++next) {
      // This label ends before the column of the upper one begins, so it has no partner here.
      if (lower[next].extent.hi <= segment.extent.lo) continue;
      // Two lower labels under one upper label, or one lower label under two, leave the columns
      // unclear, and the whole comparison fails.
      if (is_paired || is_taken[next]) return false;
      is_paired = is_taken[next] = true;
      const TextSegment pair[] = {segment, lower[next]};
      continued += AreLabelsConsecutive(pair, edition);
      // Stops without moving on, so that the next upper label sees this one again and notices when
      // it reaches into its column too.
      if (lower[next].extent.hi > segment.extent.hi) break;
    }
  }
  // With 4 upper and 3 lower labels at least 2 pairs must count on, half of the smaller number
  // rounded up.
  return continued > 0 && continued >= std::ceil(0.5f * std::min(upper.size(), lower.size()));
}

// Looks up the neighbours at most once for all its attempts, and writes to the labels of the line
// when a pattern is accepted.
class ListLineTest {
 public:
  ListLineTest(const ColumnContext& context, const ColumnTextLine& line) : context_(context), line_(line) {}

  bool operator()() {
    // Numbers come before bullets, and pieces before the whole line. A whole line has only one
    // label, so it can pass only with the help of a neighbour.
    return AnyPatternFits(kNumberLabels, SplitAtLabels, &ListLineTest::AcceptLabels) ||
           AnyPatternFits(kNumberLabels, WholeLine, &ListLineTest::AcceptLabels) ||
           AnyPatternFits(kBullets, SplitAtLabels, &ListLineTest::AcceptBullets) ||
           AnyPatternFits(kBullets, WholeLine, &ListLineTest::AcceptBullets);
  }

 private:
  using Split = std::vector<LineItem>(const ColumnTextLine&);

  static std::vector<LineItem> SplitAtLabels(const ColumnTextLine& line) {
    std::vector<LineItem> pieces = SplitAtWideGaps(line);
    // A single piece is left to WholeLine; no pieces means no labels, and so no pattern fits.
    if (pieces.size() < 2) pieces.clear();
    return pieces;
  }
  static std::vector<LineItem> WholeLine(const ColumnTextLine& line) {
    std::optional<LineItem> whole = MergeLineItemsInSpan(line, line.cross_extent);
    if (!whole) return {};
    return {std::move(*whole)};
  }

  // The next line on that side that begins or ends with this one.
  const ColumnTextLine* AlignedLine(Neighbour side) {
    std::optional<const ColumnTextLine*>& known = side == Neighbour::kBefore ? above_ : below_;
    // An empty optional means not yet searched, a null pointer that the search found no line.
    if (!known) known = FindAlignedLine(side);
    return *known;
  }
  const ColumnTextLine* FindAlignedLine(Neighbour side) const {
    constexpr float kInLine = 16;  // points
    const ColumnTextLine* other = NeighbourLine(context_, line_, side);
    // Lines that are not aligned are passed over, up to a fixed number of steps.
    for (int visited = 0; other && visited < kFarthestLine; ++visited) {
      if (RangesWithinDistance(other->cross_extent, line_.cross_extent, kInLine, Align::StartsOrEnds)) {
        return other;
      }
      other = NeighbourLine(context_, *other, side);
    }
    return nullptr;
  }

  using Accept = bool (ListLineTest::*)(const Segments& own, const Segments& above,
                                        const Segments& below) const;

  bool AnyPatternFits(std::span<LabelPattern* const> patterns, Split* split, Accept accept) {
    const std::vector<LineItem> pieces = split(line_);
    // Filled only when a pattern has read labels in this line, as most of the work for the
    // neighbours is needless otherwise.
    std::optional<std::vector<LineItem>> pieces_above, pieces_below;
    const auto pieces_of = [&](Neighbour side) {
      const ColumnTextLine* other = AlignedLine(side);
      return other ? split(*other) : std::vector<LineItem>();
    };
    for (LabelPattern* pattern : patterns) {
      const Segments own = ReadLabels(pieces, pattern);
      if (own.empty()) continue;
      if (!pieces_above) pieces_above = pieces_of(Neighbour::kBefore);
      if (!pieces_below) pieces_below = pieces_of(Neighbour::kAfter);
      // The neighbours are read with the same pattern, so labels of different shapes are not
      // compared. A missing neighbour gives no labels.
      if ((this->*accept)(own, ReadLabels(*pieces_above, pattern), ReadLabels(*pieces_below, pattern))) {
        line_.labels.are_several |= own.size() >= 2;
        // Bullets never have marks in this sense. Of 3 labels at least 2 need a delimiter, of 2
        // both.
        line_.labels.have_marks =
            accept == &ListLineTest::AcceptLabels &&
            std::ranges::count_if(own, &TextSegment::has_delimiter) >= std::ceil(0.66f * own.size());
        return true;
      }
    }
    return false;
  }

  bool AcceptLabels(const Segments& own, const Segments& above, const Segments& below) const {
    const Edition edition = context_.edition();
    if (AreLabelsConsecutive(own, edition)) {
      // Set only here, so it tells labels that count on within the line from those that need a
      // neighbour.
      line_.labels.count_on = true;
      return true;
    }
    // The labels of the own line do not count on by themselves at this point, so joining helps
    // only when it has a single one, such as C below "A B". Lists that run down the columns, such
    // as "2 5" below "1 4", are found by column.
    const auto go_on = [&](const Segments& upper, const Segments& lower) {
      return !upper.empty() && !lower.empty() &&
             (AreLabelsConsecutive(Joined(upper, lower), edition) ||
              LabelsContinueByColumn(upper, lower, edition));
    };
    return go_on(above, own) || go_on(own, below);
  }

  bool AcceptBullets(const Segments& own, const Segments& above, const Segments& below) const {
    // A lone bullet passes only with the same one in an aligned line; one differing symbol among
    // the joined labels is enough to fail.
    return HaveSameSymbolLabel(own) || (!above.empty() && HaveSameSymbolLabel(Joined(own, above))) ||
           (!below.empty() && HaveSameSymbolLabel(Joined(own, below)));
  }

  const ColumnContext& context_;
  const ColumnTextLine& line_;
  std::optional<const ColumnTextLine*> above_, below_;
};

// ---- Titles of tables

// "单位：元": the first word that occurs must have a colon behind it.
bool HasColonWord(std::u16string_view text) {
  for (const std::u16string_view word : {u"注", u"單位", u"单位", u"如下"}) {
    const size_t at = text.find(word);
    // The order of the list counts, not that of the text: in "注意 单位：元" 注 is found first, has no
    // colon behind it, and the answer is false.
    if (at != text.npos) return at + word.size() < text.size() && IsBasicColonChar(text[at + word.size()]);
  }
  return false;
}

// "表3"
bool HasTableNumber(std::u16string_view text) {
  // Only the first 表 is looked at, so a later one with a number does not help.
  const size_t at = text.find(u'表');
  return at != text.npos && at + 1 < text.size() && IsDigitOrChineseNumeral(text[at + 1]);
}

// "三 …", "(12) …"
bool StartsWithListNumber(std::u16string_view text) {
  if (text.empty()) return false;
  // A Chinese numeral at the start is enough, with or without a mark behind it.
  if (IsChineseNumeralChar(text.front())) return true;
  if (text.size() < 3 || !IsOpenPunctuation(text.front())) return false;
  const auto end = std::ranges::find_if_not(
      text.substr(1), [](char32_t c) { return IsDigitOrChineseNumeral(c) || IsListMarkerLeadChar(c); });
  // The search ran over a part of the same text, so its end is that of the text; "(12" without a
  // closing bracket stops there and fails.
  return end != text.end() && IsClosePunctuation(*end);
}

bool IsTableTitle(const TextSegment& title) {
  constexpr std::u16string_view kWords[] = {u"续表", u"書目名單"};
  const std::u16string_view text = title.text;
  // The words for notes and units count only at the end of the column, and list numbers only at
  // its start; the other signs hold anywhere.
  return title.font_size_lead > 1.5f || (text.size() > 1 && ContainsAny(text, kWords)) ||
         (title.placement == TextSegment::Placement::kAtEnd && HasColonWord(text)) || HasTableNumber(text) ||
         (title.placement == TextSegment::Placement::kAtStart && StartsWithListNumber(text));
}

}  // namespace

bool IsListLine(const ColumnContext& context, const ColumnTextLine& line) {
  // The test fills the labels of the line when it succeeds, so they tell something only after this
  // question has been asked.
  return AskOnce(context, line.kinds, LineKind::kListItem, ListLineTest(context, line));
}

bool IsTableTitleLine(const ColumnContext& context, const ColumnTextLine& line) {
  return AskOnce(context, line.kinds, LineKind::kTableTitle, [&] {
    const std::vector<TextSegment> titles = SplitIntoTitles(context, line);
    // A line cut into three or more pieces is no title, whatever they say; otherwise one fitting
    // piece is enough.
    return titles.size() <= 2 && std::ranges::any_of(titles, IsTableTitle);
  });
}

}  // namespace layout::ColumnSplit
