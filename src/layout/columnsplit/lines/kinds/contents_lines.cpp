/*
 * Tests text lines for the shape of an entry in a table of contents and writes the findings into
 * `line.contents`. IsContentsLine keeps its answer with the line; behind it a ContentsLineTest
 * looks up the leaders, then tries the layouts in turn until one holds: leaders, a bare number
 * below an entry, a number at one end or both, the heading. Pieces joins a line's items over
 * narrow gaps for these layouts. A line that passes is then cut at its best gap, and where both
 * halves pass too it counts as two entries, not as one.
 */
#include "layout/columnsplit/lines/kinds/contents_lines.h"

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/kinds/leaders.h"
#include "layout/columnsplit/lines/kinds/line_pieces.h"
#include "layout/columnsplit/lines/kinds/list_lines.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/keywords.h"
#include "layout/framework/characters/page_numbers.h"

namespace layout::ColumnSplit {
namespace {

// Entries side by side are found by cutting a line in two, again and again.
constexpr int kMaxCuts = 4;

// A chapter label counts as a page number here, which lets Roman numbers such as "xii" pass beside
// digits.
bool ReadsAsPageNumber(std::u16string_view text) { return IsChapterLabelText(text); }

// The number that ends a text, or begins it, with the bracket on either side.
std::u16string_view TrailingNumber(std::u16string_view text) {
  // A lone bracket is returned as well, so the result may hold no number at all. Callers still
  // have to put it to ReadsAsPageNumber.
  if (text.size() == 1) {
    const bool counts = IsOpenPunctuation(text[0]) || IsNumberingChar(text[0]) || IsClosePunctuation(text[0]);
    return counts ? text : std::u16string_view();
  }
  // Steps back from the end over one closing bracket, the number and one opening bracket: "Boats
  // (12)" gives "(12)". Text that ends otherwise gives an empty view. The view points into `text`,
  // which must outlive it.
  size_t begin = text.size();
  if (begin > 0 && IsClosePunctuation(text[begin - 1])) --begin;
  while (begin > 0 && IsNumberingChar(text[begin - 1])) --begin;
  if (begin > 0 && IsOpenPunctuation(text[begin - 1])) --begin;
  return text.substr(begin);
}
std::u16string_view LeadingNumber(std::u16string_view text) {
  if (text.size() == 1) return TrailingNumber(text);
  // The same walk from the front: "(3)Boats" gives "(3)".
  size_t end = 0;
  if (!text.empty() && IsOpenPunctuation(text[0])) ++end;
  while (end < text.size() && IsNumberingChar(text[end])) ++end;
  if (end < text.size() && IsClosePunctuation(text[end])) ++end;
  return text.substr(0, end);
}

// Looks at the outermost characters alone, so "3 to 12" passes too.
bool BeginsAndEndsWithNumber(const LineItem& item) {
  return IsNumberingChar(item.FirstChar()) && IsNumberingChar(item.LastChar());
}

// The items of a line, joined over all gaps narrower than `width`. Most lines are one piece, whose text
// nobody asks for.
class Pieces {
 public:
  // Keeps a reference to the line, so it must not outlive it. A larger `width` closes more gaps
  // and leaves fewer pieces.
  Pieces(const ColumnTextLine& line, float width)
      : line_(line), width_(width), ranges_(WithoutGapsBelow(line.item_ranges, width)) {}

  const CJXQDFLR_RangeList& Ranges() const { return ranges_; }
  const std::vector<LineItem>& Items() const {  // one for each range
    if (items_.empty()) {
      // Regroups copies, because the line's own items must stay as they are for the other tests.
      // It takes the same width as `ranges_`, since callers rely on gap i lying between Items()[i]
      // and Items()[i + 1].
      CJXQDFLR_RangeList ranges = line_.item_ranges;
      items_ = line_.items;
      RegroupLineItems(ranges, items_, width_);
    }
    return items_;
  }

 private:
  const ColumnTextLine& line_;
  const float width_;
  const CJXQDFLR_RangeList ranges_;
  mutable std::vector<LineItem> items_;
};

// The numbers with which the lines of a region end. They count on from row to row, or go up and down, in
// tables.
struct NumbersAtEnds {
  explicit NumbersAtEnds(const ColumnContext& context) {
    std::vector<int> numbers;
    for (const ColumnTextLine& line : context.lines) {
      if (line.items.empty()) continue;
      if (const std::optional<int> number = NumberAtEnd(line.items.back().text)) numbers.push_back(*number);
    }
    int next = 0;
    // Counts the steps of exactly one. The numbers 1, 2, 3 have two such steps, and 2 * 2 >= 3
    // makes them row numbers; 5, 12, 13, 20 have one, and 2 < 4 leaves them as possible pages.
    // Without `next > 0` a region with no numbers would count as numbered rows, as 0 >= 0.
    for (size_t i = 1; i < numbers.size(); ++i) next += numbers[i] == numbers[i - 1] + 1;
    const bool counts_rows = next > 0 && 2 * next >= std::ssize(numbers);
    may_be_pages = !counts_rows && !DoNumbersGoUpAndDown(numbers);
  }

  bool may_be_pages;
};

// Made for one question about one line. It writes its findings through the const line, and `cuts`
// tells how many times the line has been halved already.
class ContentsLineTest {
 public:
  ContentsLineTest(const ColumnContext& context, const ColumnTextLine& line, int cuts)
      : context_(context), line_(line), cuts_(cuts), size_(line.font_size), char_width_(line.char_width) {}

  bool operator()() {
    if (HasMisalignedLineItems(line_)) return false;
    // Must come before IsEntry, since the leader layout reads `leaders_`. IsDoubleContentsLine
    // comes last because it builds on the flags that IsEntry has set, and it is asked for entries
    // alone.
    leaders_ = FindLeaders(context_, line_);
    return IsEntry() && !IsDoubleContentsLine();
  }

  // Asks no other line.
  bool IsEntryWithLeaders() {
    if (HasMisalignedLineItems(line_)) return false;
    leaders_ = FindLeaders(context_, line_);
    return TestLeaderLayout(Pieces(line_, NarrowGap()));
  }

 private:
  // Half the font size at least: with size 10 and a smallest gap of 3, gaps below 5 are closed.
  // With a smallest gap of 8 the limit is 8, and no gap is closed.
  float NarrowGap() const { return std::max(line_.profile.ExtremeGap(Extreme::kSmallest), 0.5f * size_); }

  bool IsEntry() {
    const float narrow = NarrowGap();
    const Pieces pieces(line_, narrow);
    if (TestLeaderLayout(pieces) || IsNumberUnderEntry(pieces) || TestEndPageNumber(pieces) ||
        TestPageNumbersAtBothEnds(pieces) || IsContentsHeading()) {
      return true;
    }
    // Second try with coarser pieces, for titles whose words stand so far apart that they make too
    // many pieces. With size 10 and a largest gap of 60 the limit is 15, so word gaps of 12 close
    // while the blank before the number stays. If the limit isn't wider than the first one, the
    // pieces would be no coarser, and the try is left out.
    const float wide = std::max(0.25f * line_.profile.ExtremeGap(Extreme::kLargest), size_);
    return wide > narrow && TestEndPageNumber(Pieces(line_, wide));
  }

  // Few lines have so many marks that anybody asks for it.
  const CJXQDFLR_RangeList& LeaderSpans() {
    // Dereferences `leaders_`, so callers check first that leaders were found. The result is kept
    // for the later steps.
    if (!leader_spans_) leader_spans_ = SpansOfLeaders(*leaders_, line_);
    return *leader_spans_;
  }

  // ---- Title, leaders, number

  bool TestLeaderLayout(const Pieces& pieces) {
    if (!leaders_ || leaders_->extents.IsEmpty()) return false;
    const CJXQDFLR_FloatRange extent = leaders_->extents.Extent();
    const float blank = std::max(1.5f * char_width_, size_);
    // With 30 marks 12 of them must stand in a row; with 12 marks or fewer, 5 are enough.
    const float enough = std::max(0.4f * leaders_->count, 5.0f);  // in a row

    const NumberBehind number = NumberBehindLeaders(extent);
    if (!AreLeadersStrong(number, enough)) return false;
    // With no number right behind the leaders, at most three font sizes of the line may follow
    // them. Otherwise the dots stand in the middle of text.
    const float rest = line_.cross_extent.hi - extent.hi;
    if (!number.is_found && rest > 3 * size_) return false;

    bool has_number = number.is_found;
    const CJXQDFLR_RangeList& spans = LeaderSpans();
    // Without spans there is no tail to look at, and the number found right behind the marks has
    // to carry the entry alone.
    if (spans.IsEmpty()) {
      if (!has_number) return false;
    } else {
      // An empty answer rejects the line, while `false` merely says that no number was found in
      // the tail. The two must not be mixed up.
      const std::optional<bool> number_in_tail = CheckTail(pieces, blank, enough);
      if (!number_in_tail) return false;
      has_number |= *number_in_tail;
    }
    // Written after the last check, so a line that fails this layout gets no flags from it.
    // `leaders_to_end` is for leaders that run up to the end of the line with no number behind
    // them.
    line_.contents.leaders = true;
    line_.contents.number_last |= has_number;
    line_.contents.leaders_to_end |= !has_number && rest < kEpsilon;
    return true;
  }

  struct NumberBehind {
    bool is_found = false;
    bool is_all = false;  // that stands behind the leaders
  };
  NumberBehind NumberBehindLeaders(const CJXQDFLR_FloatRange& leaders) const {
    CJXQDFLR_RangeList tail;
    CJXQ_WideString text;
    // Goes from the last item back to the leaders and puts each text in front of those collected,
    // which keeps the reading order. It stops at the first item that touches the leaders or lies
    // before them.
    for (size_t i = line_.items.size(); i-- > 0;) {
      const LineItem& item = line_.items[i];
      if (RangesOverlap(item.extent, leaders, Touching::Counts) || item.extent.hi < leaders.lo) break;
      tail.InsertRange(item.extent);
      text = item.text + text;
    }
    // Measures the gaps between the items behind the leaders, not the gap in front of them. A wide
    // one means that several things stand there, not one number.
    if (tail.IsEmpty() || tail.ExtremeGap(Extreme::kLargest) > std::max(char_width_, 0.75f * size_))
      return {};
    const std::u16string_view number = TrailingNumber(text);
    if (!ReadsAsPageNumber(number)) return {};
    return {.is_found = true, .is_all = number.size() == text.size()};
  }

  // Text has dots too: there must be many in a row, or a number right behind a few.
  bool AreLeadersStrong(const NumberBehind& number, float enough) const {
    // With size and character width 10, a number that is all there is behind the leaders needs a
    // stretch of marks of 7.5, or three marks in a row. If other text stands with the number, the
    // stretch must be longer than 45.
    constexpr int kManyMarks = 8;
    if (leaders_->longest_run >= enough && leaders_->count >= kManyMarks &&
        leaders_->count != leaders_->considered) {
      return true;
    }
    const float longest = leaders_->extents.ExtremeLength(Extreme::kLargest);
    if (number.is_all &&
        (longest >= std::max(0.5f * size_, 0.75f * char_width_) || leaders_->longest_run > 2)) {
      return true;
    }
    return number.is_found && longest > std::max(3 * size_, 4.5f * char_width_);
  }

  // Whether what stands behind the leaders ends in a page number. Nothing when it can't belong to an entry.
  std::optional<bool> CheckTail(const Pieces& pieces, float blank, float enough) {
    const CJXQDFLR_RangeList& spans = LeaderSpans();
    const CJXQDFLR_FloatRange extent = spans.Extent(), tail{extent.hi, line_.cross_extent.hi};
    const float gap_in_leaders = spans.ExtremeGap(Extreme::kLargest);
    // Leaders that end the line and have a wide hole in them lead to nothing.
    if (!tail.HasLength() && gap_in_leaders > blank) return std::nullopt;

    const CJXQDFLR_RangeList all = UniteRangeLists(line_.item_ranges, spans);
    const float widest_gap = all.ExtremeGap(Extreme::kLargest);
    const CJXQ_WideString text = CollectLineItemsInSpan(line_, tail);
    const std::u16string_view number = TrailingNumber(text);
    const bool has_number = ReadsAsPageNumber(number);

    // One leader longer than three font sizes settles it, whatever the tail holds. With a `blank`
    // of 15 the gaps in the line must stay below 15, or below 30 if the marks run on long enough.
    const bool is_one_long_leader =
        spans.Count() == 1 && extent.Length() > 3 * size_ &&
        (widest_gap < blank || (leaders_->longest_run > enough && widest_gap < 2 * blank));
    if (is_one_long_leader) return has_number;

    const bool is_long_tail = tail.Length() > 3 * size_;
    if (has_number) {
      // Behind the leaders a long tail has to be the number and nothing else; with more text in
      // it, the dots belong to running text. A short tail may have other text beside its number.
      if (is_long_tail && number.size() != text.size()) return std::nullopt;
      return true;
    }
    if (gap_in_leaders > blank || is_long_tail) return std::nullopt;
    // The cells of a table, with a rule behind them.
    if (context_.edition() == Edition::Full && widest_gap > blank && !tail.HasLength() &&
        extent.Length() < 0.5f * all.Extent().Length() && pieces.Ranges().Count() >= 4) {
      // Looks at the pieces in front of the leaders: four or more with a wide gap among them are
      // cells, not the words of one title.
      const CJXQDFLR_RangeList title = RangesMeeting(pieces.Ranges(), {line_.cross_extent.lo, extent.lo});
      if (title.Count() >= 4 && title.ExtremeGap(Extreme::kLargest) > blank) return std::nullopt;
    }
    return false;
  }

  // ---- Numbers without leaders

  // The number of a title that takes two lines.
  bool IsNumberUnderEntry(const Pieces& pieces) const {
    // The first line of a region has no line above and fails here. The line above is tested by
    // IsEntryWithLeaders and not by IsContentsLine, so that a column of bare numbers doesn't send
    // the question up from line to line.
    const ColumnTextLine* above = NeighbourLine(context_, line_, Neighbour::kBefore);
    return pieces.Ranges().Count() == 1 && above && pieces.Items()[0].extent.Length() <= 3 * size_ &&
           ReadsAsPageNumber(pieces.Items()[0].text) &&
           ContentsLineTest(context_, *above, cuts_).IsEntryWithLeaders();
  }

  bool TestEndPageNumber(const Pieces& pieces) {
    // One to four gaps make two to five pieces. With a number at both ends the front one is taken
    // and the other stays among the texts, where HoldsTitle refuses it; such lines are left to
    // TestPageNumbersAtBothEnds.
    const int gaps = pieces.Ranges().GapCount();
    if (gaps < 1 || gaps > 4) return false;
    const std::span<const LineItem> items = pieces.Items();
    const bool is_first = IsPageNumberItem(items.front());
    if (!is_first && !IsPageNumberItem(items.back())) return false;
    const std::span<const LineItem> texts = is_first ? items.subspan(1) : items.first(gaps);
    if (!HoldsTitle(texts)) return false;
    if (!HasLetters(texts)) {
      // Ticks and numbers of a table. Where no table is built of them, their rows hold together as entries.
      if (context_.edition() != Edition::Lite) return false;
    } else if (HasColumnsOfTexts(texts) && !context_.Keep<NumbersAtEnds>().may_be_pages) {
      return false;
    }
    (is_first ? line_.contents.number_first : line_.contents.number_last) = true;
    return true;
  }

  bool IsPageNumberItem(const LineItem& item) const {
    if (!ReadsAsPageNumber(item.text)) return false;
    const float length = item.extent.Length(), near = 3 * size_;
    if (length < near) return true;
    // Longer numbers pass if they begin with a CJK character and have no wide gap inside. With
    // size 10 and a line of 200 they must stay below 50; on a line of 100 the limit falls back to
    // 30, and none of them passes.
    const float far = std::max(near, std::min(6 * size_, 0.25f * line_.cross_extent.Length()));
    if (length >= far || !IsCjkScriptChar(item.FirstChar())) return false;
    const CJXQDFLR_FloatRange gap =
        RangeListGapOverlapping(line_.item_ranges, item.extent, Extreme::kLargest);
    return !gap.HasLength() || gap.Length() < std::min(size_, 1.2f * char_width_);
  }

  // At most two long texts, and no further number.
  bool HoldsTitle(std::span<const LineItem> items) const {
    // Counts items longer than six font sizes, and the third one fails the line. An item that
    // begins with a leader dot is let through even if it reads as a number.
    int long_texts = 0;
    return std::ranges::all_of(items, [&](const LineItem& item) {
      long_texts += item.extent.Length() > 6 * size_;
      return long_texts <= 2 && (!ReadsAsPageNumber(item.text) || IsLeaderDotChar(item.FirstChar()));
    });
  }

  static bool HasLetters(std::span<const LineItem> texts) {
    return std::ranges::any_of(texts, [](const LineItem& item) {
      return std::ranges::any_of(
          item.text, [](char32_t c) { return base::MajorClassOf(c) == base::MajorClass::Letter; });
    });
  }

  // Two texts in front of the number, none of them a numbered label. They may be title and author, or cells:
  //
  //   Anna Berg    Pilot    12
  //   Per Dahl     Clerk     7
  bool HasColumnsOfTexts(std::span<const LineItem> texts) const {
    const auto has_number = [](const LineItem& item) {
      return std::ranges::any_of(item.text, IsUnicodeDigit);
    };
    for (size_t i = 1; i < texts.size(); ++i) {
      const CJXQDFLR_FloatRange gap{texts[i - 1].extent.hi, texts[i].extent.lo};
      // A digit in the texts before the gap marks them as a label: in "Chapter 1   Harbours   12"
      // the gap behind "1" doesn't count as one between columns.
      if (gap.Length() > size_ && std::ranges::none_of(texts.first(i), has_number) && GoesOnBeside(gap))
        return true;
    }
    return false;
  }

  // Whether the line above or below has a wide blank there too, behind which its text begins straight below.
  bool GoesOnBeside(const CJXQDFLR_FloatRange& gap) const {
    // Either neighbour may be missing at the edge of the region. Only the right end of the blank
    // is compared, since cells begin at the same place but end where their text does. At size 10
    // they may be just under 3 apart.
    const ColumnTextLine* lines[] = {NeighbourLine(context_, line_, Neighbour::kBefore),
                                     NeighbourLine(context_, line_, Neighbour::kAfter)};
    return std::ranges::any_of(lines, [&](const ColumnTextLine* line) {
      return line && std::ranges::any_of(Gaps(line->item_ranges), [&](const RangeGap& other) {
               return other.Width() > size_ && std::fabs(other.range.hi - gap.hi) < 0.3f * size_;
             });
    });
  }

  // "1  Introduction  5"
  bool TestPageNumbersAtBothEnds(const Pieces& pieces) {
    const int gaps = pieces.Ranges().GapCount();
    // Needs three pieces, a number on either side and something between them. A line higher than
    // 1.2 font sizes is refused.
    if (gaps < 2 || line_.extent.Length() > 1.2f * size_) return false;
    const bool is_framed =
        context_.edition() == Edition::Lite ? HasNumbersBesideTexts(pieces) : HasNumbersAroundTitle(pieces);
    if (is_framed) line_.contents.number_first = line_.contents.number_last = true;
    return is_framed;
  }

  bool HasNumbersAroundTitle(const Pieces& pieces) {
    const auto is_short_number = [&](const LineItem& item) {
      return item.extent.Length() <= 2.5f * size_ && ReadsAsPageNumber(item.text);
    };
    const int gaps = pieces.Ranges().GapCount();
    if (!is_short_number(pieces.Items().front()) || !is_short_number(pieces.Items().back())) return false;

    // Inner gaps narrower than the narrower outer gap belong to one text. With a character width
    // of 10 and gaps of 30, 6 and 40, the limit is 30, and the gap of 6 is closed.
    const float wide = std::max(1.2f * char_width_, std::min(pieces.Ranges().GapAt(0).Length(),
                                                             pieces.Ranges().GapAt(gaps - 1).Length()));
    int texts = 1;
    CJXQ_WideString text = pieces.Items()[1].text;
    // Leaves out the first and last gap, which lead to the two numbers. With just two gaps the
    // loop doesn't run, and the one text is checked behind it.
    for (int gap = 1; gap < gaps - 1; ++gap) {
      const CJXQ_WideString& next = pieces.Items()[gap + 1].text;
      if (pieces.Ranges().GapAt(gap).Length() < wide) {
        text.append(next);
        continue;
      }
      if (ReadsAsPageNumber(text)) return false;
      ++texts;
      text = next;
    }
    // The last text has not been checked in the loop, as no wide gap follows it.
    return texts <= 2 && !ReadsAsPageNumber(text) && IsListLine(context_, line_);
  }

  bool HasNumbersBesideTexts(const Pieces& pieces) const {
    const auto is_short_number = [&](const LineItem& item) {
      return item.extent.Length() <= 2.5f * size_ && BeginsAndEndsWithNumber(item);
    };
    if (!is_short_number(pieces.Items().front()) || !is_short_number(pieces.Items().back())) return false;

    int wide_gaps = 0;
    for (const RangeGap& gap : Gaps(pieces.Ranges())) {
      // At each wide gap the shorter neighbour must be a number and the longer one a text. In "1
      // Introduction   5" that is "1" at the first gap and "5" at the second. Of two equally long
      // neighbours the one in front counts as the shorter.
      if (gap.Width() <= size_) continue;
      const LineItem &before = pieces.Items()[gap.index], &after = pieces.Items()[gap.index + 1];
      const bool after_is_shorter = after.extent.Length() < before.extent.Length();
      const LineItem &shorter = after_is_shorter ? after : before,
                     &longer = after_is_shorter ? before : after;
      if (++wide_gaps > 2 || !BeginsAndEndsWithNumber(shorter) || BeginsAndEndsWithNumber(longer)) {
        return false;
      }
    }
    // Without a wide gap the line itself must be long: six font sizes and a fifth of the region.
    return wide_gaps > 0 ||
           line_.cross_extent.Length() >= std::max(6 * size_, 0.2f * RegionLengthAlong(context_, Axis::X));
  }

  // "目  录"
  bool IsContentsHeading() {
    // A heading has at most two parts, and they cover between 1.5 and 4.5 character widths. The
    // text is put together after these checks, so that it isn't done for every line.
    if (line_.profile.Count() > 2 || line_.items.size() > 2 ||
        !IsBelowOneAndQuarterOf(size_, line_.extent.Length()) || line_.covered_length < 1.5f * char_width_ ||
        line_.covered_length > 4.5f * char_width_) {
      return false;
    }
    line_.contents.is_heading = IsContentsHeadingText(CollectLineItemsInSpan(line_, line_.cross_extent));
    return line_.contents.is_heading;
  }

  // ---- Entries side by side

  bool IsDoubleContentsLine() {
    // `leaders_` is checked first because LeaderSpans dereferences it. The limit on cuts ends the
    // recursion through HoldsEntry.
    if (!leaders_ || LeaderSpans().IsEmpty() || cuts_ >= kMaxCuts ||
        !FindSingleLineOverlappingSpan(context_, line_.extent)) {
      return false;
    }
    const CJXQDFLR_FloatRange gap = FindContentsSplitGap();
    const float middle = gap.Center();
    // The cut must fall between items, or it would go through a text.
    if (!gap.IsValid() || line_.item_ranges.FindContainingGap({middle, middle}) < 0) return false;
    line_.contents.two_entries = HoldsEntry({line_.cross_extent.lo, middle}) &&
                                 HoldsEntry({middle, line_.cross_extent.hi}) && ConfirmContentsSplit(gap);
    return line_.contents.two_entries;
  }

  bool HoldsEntry(const CJXQDFLR_FloatRange& span) const {
    // The half is a line of its own, with its own findings. `cuts_ + 1` carries the depth on,
    // which a call of IsContentsLine would lose. A half that is double itself is no entry, but
    // still counts, so a line may hold four; its flag can be read once the test has run.
    std::optional<ColumnTextLine> part = ExtractSubLine(context_, line_, span);
    return part && (ContentsLineTest(context_, *part, cuts_ + 1)() || part->contents.two_entries);
  }

  // Where two entries would part: best between leaders, and behind a number.
  CJXQDFLR_FloatRange FindContentsSplitGap() {
    const CJXQDFLR_RangeList& spans = LeaderSpans();
    CJXQDFLR_RangeList pieces = UniteRangeLists(spans, GetLinePieces(context_, line_));
    if (pieces.Count() == 2) return pieces.GapAt(0);
    if (pieces.Count() < 2) pieces = UniteRangeLists(line_.item_ranges, spans);
    // With several leaders the cut is sought between the first and the last, so the blank before
    // the first leader is out of the question.
    if (spans.Count() >= 2) pieces = RangesMeeting(pieces, spans.Extent());

    using Rank = std::tuple<bool, bool, float>;
    Rank best;
    CJXQDFLR_FloatRange found;
    for (const RangeGap& gap : Gaps(pieces)) {
      // Compared from left to right: lying between leaders outweighs a number in front, and that
      // outweighs the width. In "Preface .... 5    Results .... 45" the gap behind "5" wins over
      // the one before it. Of equal gaps the first stays.
      const Rank rank{spans.FindContainingGap(gap.range) >= 0,
                      ReadsAsPageNumber(CollectLineItemsInSpan(line_, gap.before)), gap.Width()};
      if (found.IsValid() && rank <= best) continue;
      best = rank;
      found = gap.range;
    }
    return found;
  }

  // One leader ends at the gap: then it leads to the number behind it, unless the title has its number in
  // front.
  bool ConfirmContentsSplit(const CJXQDFLR_FloatRange& gap) {
    const CJXQDFLR_RangeList& spans = LeaderSpans();
    if (!line_.contents.leaders || !line_.contents.number_last || spans.Count() != 1 ||
        !RangesTouch(gap, spans.At(0)) || gap.lo <= spans.At(0).lo) {
      return true;
    }
    const CJXQDFLR_RangeList& phrases = GetLinePhraseSegments(context_, line_);
    if (phrases.IsEmpty()) return true;
    constexpr PerEdition<std::u16string_view (*)(std::u16string_view)> kNumberOf{.full = LeadingNumber,
                                                                                 .lite = TrailingNumber};
    const CJXQ_WideString title = CollectLineItemsInSpan(line_, phrases.At(0));
    return !ReadsAsPageNumber(kNumberOf[context_.edition()](title));
  }

  const ColumnContext& context_;
  const ColumnTextLine& line_;
  const int cuts_;
  const float size_, char_width_;
  std::optional<LeaderMarks> leaders_;
  std::optional<CJXQDFLR_RangeList> leader_spans_;
};

}  // namespace

bool HasMisalignedLineItems(const ColumnTextLine& line) {
  return line.kinds.Ask(LineKind::kUnevenItems, [&] {
    if (line.items.empty()) return false;
    // Each item is compared with the rows of all items before it, not just with its neighbour, so
    // `rows` has to grow as the loop goes on.
    CJXQDFLR_RangeList rows = line.items.front().profile;
    for (size_t i = 1; i < line.items.size(); ++i) {
      const CJXQDFLR_RangeList& profile = line.items[i].profile;
      if (!RangeListsCorrespond(rows, profile, Counts::kMayDiffer, 0.55f, Unmatched::kAllowed)) return true;
      rows.AddAll(profile);
    }
    return false;
  });
}

bool IsContentsLine(const ColumnContext& context, const ColumnTextLine& line) {
  // The test starts with no cuts made. Its answer is kept, so `line.contents` is filled when the
  // first question comes; whoever reads the flags must have asked before.
  return AskOnce(context, line.kinds, LineKind::kContentsEntry,
                 [&] { return ContentsLineTest(context, line, 0)(); });
}

float ContentsLineShare(const ColumnContext& context, std::span<const ColumnTextLine> lines) {
  return ShareWhere(lines, [&](const ColumnTextLine& line) { return IsContentsLine(context, line); });
}

}  // namespace layout::ColumnSplit
