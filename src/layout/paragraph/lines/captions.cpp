// Captions, titles of contents, and the page numbers of contents entries that stand far from their titles.

#include "base/utf8.h"
#include "layout/basics/range_gaps.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/path_shapes.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/keywords.h"
#include "layout/paragraph/lines/contents_entries.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {

// ---- Captions

namespace {

// These words serve both as beginnings and, through IsIn, as whole words. The forms with a full
// stop matter for the second use, where "Fig." is not equal to "Fig".
constexpr std::u16string_view kCaptionWords[] = {u"Figure", u"figure", u"Fig",   u"fig",   u"Fig.",
                                                 u"fig.",   u"Table",  u"TABLE", u"table", u"Tab",
                                                 u"tab",    u"Tab.",   u"tab.",  u"图",    u"表"};
constexpr std::u16string_view kListWords[] = {u"Listing",  u"listing", u"Contents",
                                              u"contents", u"Index",   u"index"};
// Compared with the line's letters after blanks are dropped, so a title set with spaces between
// its characters is still found.
constexpr std::u16string_view kChineseListWords[] = {u"目录",   u"目錄",   u"目次",       u"列表",
                                                     u"表目录", u"图目录", u"注意事项：", u"注意事项:"};

bool IsIn(WordList words, std::u16string_view text) { return std::ranges::find(words, text) != words.end(); }

// Collects the first word of a line, without blanks.
class FirstWordReader final : public CJXQDFLR_TextRecognizer {
 public:
  // Grows with each character read and is never cleared, so a reader is good for one line only.
  CJXQ_WideString word;

  int FeedElement(const IJXQDFLR_Element& element) override { return words_.FeedElement(element); }

 private:
  // The word breaker sees the character first, because its answer tells whether the character
  // still belongs to the word. The one that ends the word is left out, but the answer is passed on
  // so that the feeding can react to it.
  int Read(char32_t c) override {
    const int answer = words_.FeedChar(c);
    if (answer != words_.kWordEnded && c != ' ') base::AppendUtf16CodePoint(word, c);
    return answer;
  }

  CJXQDFLR_TxtRcgr_Wordbreak words_;
};

}  // namespace

// Tries the first word, then the letters without blanks, then two spans far apart. Later steps
// only add to the flags that the first one assigns.
void LineHead::DetectCaptionKeyword() {
  constexpr size_t kLongestTitle = 9;
  constexpr float kWideGap = 3, kHalf = 0.5f;  // of the line's shorter and its longer side
  FirstWordReader head;
  content_->Feed(head);
  has_caption_keyword = StartsWithAny(head.word, kCaptionWords) || StartsWithAny(head.word, kListWords);
  has_caption_number = IsNumberedCaption(text);
  // A contents title needs the whole first word, while the keyword flag above is content with its
  // beginning. The longer titles are compared with `text` in small letters and without blanks.
  is_contents_title = head.word == u"Contents" || head.word == u"contents" || text == u"tableofcontents" ||
                      text == u"listoffiguresandtables";

  CJXQ_WideString letters;
  for (const LineChar& c : content_->Chars()) {
    if (c.text && !IsSpaceChar(c.code_point)) base::AppendUtf16CodePoint(letters, c.code_point);
  }
  // A longer line that merely begins with such a word gets the keyword but is no title: "目录" has 2
  // UTF-16 units, and up to 9 are allowed.
  if (StartsWithAny(letters, kChineseListWords)) {
    has_caption_keyword = true;
    is_contents_title |= letters.size() <= kLongestTitle;
    return;
  }

  // A title whose halves stand far apart.
  const StructureSpan children = Children(*element);
  const float gap = child_ranges.GapAt(0).Length();
  if (child_ranges.Count() != 2 || children.size() != 2 || !(gap > kWideGap * bbox.ShortSide()) ||
      !(gap > kHalf * bbox.LongSide())) {
    return;
  }
  // The first half that is a known word decides. Only the Chinese list words make it a contents
  // title; "Figure" or "Index" sets the keyword alone.
  for (const CJXQDFLR_StructureElement* child : children) {
    if (!child->Is(StructureType::kSpan)) return;
    const CJXQ_WideString word = GetInlineElementText(*child);
    const bool is_list_title = IsIn(kChineseListWords, word);
    if (!is_list_title && !IsIn(kCaptionWords, word) && !IsIn(kListWords, word)) continue;
    has_caption_keyword = true;
    is_contents_title |= is_list_title;
    return;
  }
}

// "Figure 3.1 Title", centred or far out.
void LineHead::DetectCaptionNumberLine() {
  constexpr float kFarIn = 5, kSameMargins = 2.5f, kWideMargin = 10;  // in line heights
  const auto number = std::ranges::find_if(run_text, IsDigitOfAnyWidth);
  if (run_text.size() <= 2 || number == run_text.end()) return;
  const std::u16string_view before(run_text.begin(), number), rest(number, run_text.end());
  // "Figure 3.1 Title" splits into "Figure " and "3.1 Title", and the blank at 3 bounds the number
  // "3.1". Without a blank after the number there is no title, and the line is refused.
  const size_t end = rest.find(u' ');
  const auto is_in_number = [](char32_t c) { return IsDigitOfAnyWidth(c) || IsLeaderChar(c); };
  if (!StartsWithAny(before, kCaptionWords) || end == rest.npos || end == 0 ||
      !std::ranges::all_of(rest.substr(0, end), is_in_number)) {
    return;
  }
  const ReadingFrame& frame = content_->frame();
  const CJXQDFLR_Rect page = content_->block().context->GetPageRect();
  const float margin = (frame.Edge(page, kLineEnd) - line_end) * frame.Sign(kLineStart);
  // Any one of three positions is enough: centred between the indents, centred on the page, or
  // ending far before the page's edge. At a line height of 12, indents of 70 and 65 pass the
  // first, as they differ by less than 12 and 70 is more than 60; the last needs a margin of 120.
  is_caption_number_line =
      (std::fabs(start_indent - end_indent) < line_height && start_indent > kFarIn * line_height) ||
      (std::fabs(line_start - margin) < kSameMargins * line_height && line_start > kFarIn * line_height) ||
      margin >= kWideMargin * line_height;
}

// ---- "Title                    12"

namespace {

// Runs of text without a break between them.
struct TextGroup {
  CJXQDFLR_FloatRange along;
  size_t first, end;  // of `text_runs`
};

// Text, text, break, text gives the groups [0, 2) and [3, 4). The extents come from each run's own
// range, so an element split over several runs is not counted whole.
std::vector<TextGroup> GroupTextRuns(const LineWording& line, const ReadingFrame& frame) {
  std::vector<TextGroup> groups;
  bool goes_on = false;
  for (size_t i = 0; i < line.text_runs.size(); ++i) {
    const CJXQDFLR_TextWalkItem& item = line.text_runs[i];
    const bool is_text = item.kind == WalkItemKind::kCharRun;
    // The exchange opens a group only at the first text run after a break; later runs find the
    // flag set and widen that group.
    if (is_text && !std::exchange(goes_on, true)) groups.push_back({.along = {}, .first = i, .end = i});
    goes_on = is_text;
    if (!is_text) continue;
    const auto* text = AsTextElement(item.element->AsContentElement());
    groups.back().along.Union(frame.Along(text->GetRangeBBox(item.range)));
    groups.back().end = i + 1;
  }
  return groups;
}

// A drawn leader: a long path that ends under the number.
bool IsDrawnLeaderTo(const CJXQDFLR_ContentElement& content, CJXQDFLR_FloatRange number,
                     CJXQDFLR_FloatRange along, Edition edition) {
  constexpr float kInside = 0.9f;
  const CJXQDFLR_PathElement* path = AsPathElement(&content);
  if (!path || path->GetAnatomy()->IsSplittablePath() || BoxOf(content).IsRuleLike()) return false;
  // Outside the full edition a path that contains the whole number is enough, and the ratio takes
  // its two ranges in the other order. Keep both differences when changing either branch.
  return edition == Edition::Full
             ? FloatRangesOverlapByRatio(along, number, kInside)
             : along.Contains(number) || FloatRangesOverlapByRatio(number, along, kInside);
}

}  // namespace

void LineEntry::DetectTrailingPageNumber() {
  constexpr float kWordGap = 0.5f, kLongestNumber = 4;  // in line heights
  constexpr float kWideGap = 10.5f;                     // in lengths of the number
  constexpr float kLongLeader = 0.4f, kMostOfGap = 0.75f;
  constexpr size_t kMaxDigits = 4;
  // If only one of the two flags is known, the other is still looked for.
  if (has_leader && is_contents_entry) return;
  const ReadingFrame& frame = content_->frame();
  CJXQDFLR_RangeList groups(frame.Sign(kLineStart) > 0);
  const std::vector<TextGroup> of_runs = GroupTextRuns(*this, frame);
  for (const TextGroup& group : of_runs) groups.InsertRange(group.along);
  // Gaps below half a line height are closed, so that word spaces don't split the title or the
  // number. Fewer than two groups left means that nothing stands apart.
  groups = WithoutGapsBelow(groups, kWordGap * line_height);
  if (groups.Count() < 2) return;
  const CJXQDFLR_FloatRange number = groups.Back();
  const float gap = groups.GapAt(groups.GapCount() - 1).Length();
  // A number 12 long needs a gap of at least 126, and at a line height of 12 it may be 48 long at
  // most.
  if (number.Length() > kLongestNumber * line_height || gap < kWideGap * number.Length()) return;

  if (!is_contents_entry) {
    size_t first = text_runs.size();
    // The number may have been merged from several groups, so this walks back to its first run. If
    // not even the last group lies inside it, `first` stays past the last run and no digits are
    // found below.
    for (auto group = of_runs.rbegin(); group != of_runs.rend() && number.Contains(group->along); ++group)
      first = group->first;
    const std::span<const LineChar> characters = content_->Chars();
    // The binary search relies on the characters being in the order of their runs.
    const auto begin = std::ranges::lower_bound(characters, static_cast<int>(first), {}, &LineChar::run);
    const auto is_digit = [](const LineChar& c) { return IsUnicodeDigit(c.code_point); };
    const size_t digits = characters.end() - begin;
    if (digits == 0 || digits > kMaxDigits || !std::all_of(begin, characters.end(), is_digit)) return;
    // "Total :        12" is no entry.
    if (begin != characters.begin()) {
      const int run_before = std::prev(begin)->run;
      const auto first_before = std::ranges::lower_bound(characters, run_before, {}, &LineChar::run);
      if (IsOneOf(first_before->code_point, U":：")) return;
    }
    // This stays set even if no leader is found below: an entry may have only white space before
    // its page number.
    is_contents_entry = true;
  }

  const float least = kLongLeader * frame.Along(bbox).Length();
  if (least > gap) return;
  has_leader |= std::ranges::any_of(content_->Elements(), [&](const CJXQDFLR_ContentElement* content) {
    const CJXQDFLR_FloatRange along = frame.Along(BoxOf(*content));
    return along.Length() >= least && kMostOfGap * gap <= along.Length() &&
           IsDrawnLeaderTo(*content, number, along, content_->block().edition());
  });
}

// Answers false only for a clear gap that the first part doesn't account for. Whatever can't be
// judged, such as a run without an element, passes.
bool IsLeaderGapBetweenParts(const LineWording& line, int first, int second) {
  constexpr float kClearGap = 0.8f;    // of the second part's height
  constexpr float kLongLeader = 0.4f;  // of the line
  const auto element_of = [&](int run) {
    const IJXQDFLR_Element* element = line.text_runs[run].element;
    return element ? element->AsContentElement() : nullptr;
  };
  const CJXQDFLR_ContentElement *a = element_of(first), *b = element_of(second);
  if (!a || !b || (a == b && !a->IsText())) return true;
  const auto box_of = [&](const CJXQDFLR_ContentElement& content, int run) {
    // Two runs of one text element need the boxes of their ranges; the element's own box would
    // cover both and leave no gap.
    return a == b ? AsTextElement(&content)->GetRangeBBox(line.text_runs[run].range) : BoxOf(content);
  };
  const ReadingFrame& frame = line.content().frame();
  const CJXQDFLR_Rect box_a = box_of(*a, first), box_b = box_of(*b, second);
  const float gap = frame.GapAlong(box_a, box_b);
  if (gap <= 0 || gap < kClearGap * frame.Across(box_b).Length()) return true;

  if (a->IsText()) {
    const std::span<const LineChar> characters = line.content().Chars();
    // Characters of other runs are skipped, so "....." before the gap passes and a plain word
    // fails.
    return std::ranges::all_of(characters, [first](const LineChar& c) {
      return c.run != first || IsOneOf(AsLeader(c), U".·•․‥…‧∙┅┉・﮲﮳﹒．･");
    });
  }
  // A path passes only if the gap takes at least 40% of the line, 160 of 400; other content that
  // is not text passes at once.
  return !a->IsPath() || kLongLeader * frame.Along(line.bbox).Length() <= gap;
}

}  // namespace layout
