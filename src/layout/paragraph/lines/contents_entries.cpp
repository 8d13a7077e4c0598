// Finds the page number at the end of a line, as in a table of contents, and what it means.

#include "layout/paragraph/lines/contents_entries.h"

#include <mutex>
#include <unordered_map>

#include "base/ascii.h"
#include "base/utf8.h"
#include "layout/elements/page_labels.h"
#include "layout/framework/characters/char_direction.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/numerals.h"
#include "layout/framework/document_memory.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/text_block_state.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/page.h"

namespace layout {

// ---- Pages that the document names

namespace {

// The labels that are not just the page's number, for one look-up a line.
class NamedPages {
 public:
  explicit NamedPages(CJXQDFLR_RecognizeContext& context) {
    const DocumentMemory* memory = context.options.memory;
    if (!memory || !memory->page_labels) return;
    CJXQDFLR_PageLabelData& labels = *memory->page_labels;
    const std::scoped_lock lock(labels.mutex);
    if (!labels.has_custom_labels) return;
    longest_ = labels.longest_label;
    for (size_t i = 0; i < labels.entries.size(); ++i) {
      const CJXQDFLR_PageLabelEntry& entry = labels.entries[i];
      if (!entry.label.empty() && entry.label != entry.index && entry.label != entry.number)
        pages_[entry.label] = static_cast<int>(i) + 1;
    }
  }

  struct Match {
    int page;  // from 1
    std::u16string_view label;
  };
  // The longest label with which a text ends; of equal ones that of the last page.
  std::optional<Match> FindAtEndOf(std::u16string_view text) const {
    if (text.size() > longest_ || pages_.empty()) return std::nullopt;
    const auto letter = std::find_if_not(text.rbegin(), text.rend(), base::IsAsciiDigit);
    const size_t digits = letter - text.rbegin();
    for (size_t begin = 0; begin < text.size(); ++begin) {
      const std::u16string_view end = text.substr(begin);
      // "12" is not the end of "112".
      const bool is_part_of_number = begin > 0 && digits > 1 && end.size() < digits;
      const auto page = is_part_of_number ? pages_.end() : pages_.find(end);
      if (page != pages_.end() && text.find(end) == begin) return Match{page->second, end};
    }
    return std::nullopt;
  }

 private:
  size_t longest_ = 0;
  std::unordered_map<CJXQ_WideString, int, base::StringHash, std::equal_to<>> pages_;
};

}  // namespace

void LineEntry::MatchOutlineTitle() {
  constexpr float kWideGap = 0.25f;  // of the line
  const bool has_parts = part_ranges.Count() >= 2;
  const CJXQ_WideString end = has_parts ? content_->TextIn(part_ranges.Back()) : text;
  const auto match = content_->block().context->PerJob<NamedPages>().FindAtEndOf(end);
  if (!match) return;
  const float least = kWideGap * content_->frame().Along(bbox).Length();
  const bool stands_apart = has_parts && match->label == std::u16string_view(end) &&
                            part_ranges.GapAt(part_ranges.GapCount() - 1).Length() >= least;
  if (!is_link && !has_leader && !stands_apart) return;
  is_contents_entry = true;
  contents_info.number = match->page;
}

// ---- The number at the end

namespace {

using Reader = CJXQDFLR_TxtRcgr_TOC_PageNumber;

// Reads a line backwards until it is clear what stands before its number.
class NumberScan {
 public:
  explicit NumberScan(const LineEntry& line)
      : line_(line), characters_(line.content().Chars()), next_(static_cast<int>(characters_.size()) - 1) {}

  TrailingNumber Read() {
    if (line_.text_runs.empty()) found_.verdict = reader_.Finish();
    for (int run = static_cast<int>(line_.text_runs.size()) - 1; run >= 0; --run) {
      if (!ReadItem(run)) continue;
      found_.stop_run = run;
      found_.stop_character = stops_in_graphic_ ? -1 : next_;
      break;
    }
    return std::move(found_);
  }

 private:
  static constexpr int kTooManyDigits = 5;

  // Each returns whether the scan ends here.
  bool ReadItem(int run) {
    constexpr float kWideGap = 1390;                    // in thousandths of the font size
    constexpr float kWideBoxGap = 2.2f, kLongRule = 2;  // in line heights
    const CJXQDFLR_TextWalkItem& item = line_.text_runs[run];
    const bool is_last = run + 1 == std::ssize(line_.text_runs);
    const GraphicText graphic = CollectAltTextElement(item, told_);
    if (graphic.was_told) return false;
    if (!graphic.text.empty()) return ReadGraphic(graphic.text, run);
    const bool has_characters = next_ >= 0 && characters_[next_].run == run;
    for (; next_ >= 0 && characters_[next_].run == run; --next_) {
      if (ReadCharacter(characters_[next_], item, is_last && &characters_[next_] == &characters_.back()))
        return true;
    }
    if (item.kind == WalkItemKind::kWholeElement && !has_characters) {
      const CJXQDFLR_ContentElement* content = item.element->AsContentElement();
      const float length = line_.content().frame().Along(BoxOf(*item.element)).Length();
      const bool is_rule = content && content->IsPath() && length >= kLongRule * line_.line_height;
      return Settles(is_rule ? reader_.FeedWideGap() : reader_.FeedElement(*item.element));
    }
    if (!IsGap(item)) return false;
    const bool is_box_gap = item.kind == WalkItemKind::kBoxGap;
    if (Settles(is_box_gap && found_.in_link ? reader_.FeedGap() : reader_.FeedChar(' '))) return true;
    found_.after_wide_gap = is_box_gap ? item.distance >= kWideBoxGap * line_.line_height
                                       : item.kind == WalkItemKind::kElementGap && item.distance >= kWideGap;
    if (found_.after_wide_gap) found_.verdict = reader_.FeedChar(' ');
    return found_.after_wide_gap;
  }

  bool ReadGraphic(std::u16string_view text, int run) {
    const CJXQDFLR_TextWalkItem& item = line_.text_runs[run];
    while (next_ >= 0 && characters_[next_].run == run) --next_;
    for (size_t i = text.size(); i-- > 0;) {
      const LineChar c{.code_point = text[i], .run = run, .part_box = BoxOf(*item.element)};
      const bool is_last = i + 1 == text.size() && run + 1 == std::ssize(line_.text_runs);
      stops_in_graphic_ = ReadCharacter(c, item, is_last);
      if (stops_in_graphic_) return true;
    }
    return false;
  }

  bool ReadCharacter(const LineChar& c, const CJXQDFLR_TextWalkItem& item, bool is_last) {
    if (is_last && (c.code_point == U'页' || (c.text && c.code_point == '-'))) return false;
    const bool may_be_dots = line_.has_leader && base::InRange(c.code_point, U'‘', U'‟');
    const char32_t code = may_be_dots ? AsLeader(c) : c.code_point;
    has_dot_ |= line_.has_leader && c.text && code == '.';
    found_.after_dash |= IsDashLeaderChar(code);
    if (Settles(reader_.FeedChar(code))) return true;

    if (!has_dot_) Collect(c, code);
    const CJXQDFLR_StructureElement* span = item.element->GetOwner();
    found_.in_link = span && span->Is(StructureType::kSpan) && span->GetOwner() &&
                     span->GetOwner()->Is(StructureType::kLink);
    return found_.digit_count >= kTooManyDigits;
  }

  void Collect(const LineChar& c, char32_t code) {
    const bool is_digit = IsUnicodeDigit(code);
    if (!is_digit && !RomanNumeralDigitValue(code)) return;
    found_.text.insert(0, 1, static_cast<char16_t>(code));
    if (!is_digit) {
      found_.roman.insert(0, 1, static_cast<char16_t>(code));
      return;
    }
    found_.leading_digit = FullwidthDigitToAscii(code);
    found_.value += DecimalValue(code) * weight_;
    weight_ *= 10;
    ++found_.digit_count;
    found_.run = c.run;
    found_.character = c.index;
  }

  bool Settles(int answer) {
    found_.verdict = answer;
    return answer != reader_.kMore;
  }

  const LineEntry& line_;
  const std::span<const LineChar> characters_;
  int next_;
  StructureList told_;
  bool stops_in_graphic_ = false;
  Reader reader_;
  TrailingNumber found_;
  bool has_dot_ = false;  // what stands before a leader does not belong to the number
  int weight_ = 1;
};

int ValueOfDigits(std::u16string_view digits) {
  int value = 0;
  for (const char16_t c : digits) value = AppendDigit(value, DecimalValue(c));
  return value;
}

// The longest end of a text whose characters all pass.
template <class Test>
CJXQ_WideString EndOf(std::u16string_view text, Test test) {
  const auto other = std::find_if_not(text.rbegin(), text.rend(), test);
  return CJXQ_WideString(text.substr(text.size() - (other - text.rbegin())));
}

// A letter stood right before the number: in a line with a leader or a link, the text tells where it begins.
void RereadNumber(std::u16string_view text, TrailingNumber& number) {
  constexpr size_t kLongest = 4, kShareOfText = 5;
  const auto is_roman = [](char32_t c) { return !IsUnicodeDigit(c) && RomanNumeralDigitValue(c); };
  const bool has_digits = !text.empty() && IsUnicodeDigit(text.back());
  const CJXQ_WideString end = has_digits ? EndOf(text, IsUnicodeDigit) : EndOf(text, is_roman);
  if (end.empty() || end.size() > kLongest || kShareOfText * end.size() >= text.size()) return;
  number.value = has_digits ? ValueOfDigits(end) : 0;
  number.text = end;
  number.roman = has_digits ? CJXQ_WideString() : end;
  number.digit_count = end.GetLength();
  number.leading_digit = has_digits ? end.front() : 0;
  number.verdict = Reader::kAfterLeader;
}

// "Title ..... 3-12": the chapter's number is the one to go by.
void TakeNumberBeforeDash(std::u16string_view text, TrailingNumber& number) {
  constexpr int kLongest = 4;
  const auto is_small = [&](size_t digits) { return digits >= 1 && 4 * digits < text.size(); };
  if (!number.after_dash || number.digit_count > kLongest || !is_small(number.digit_count) ||
      number.text.size() >= text.size()) {
    return;
  }
  const std::u16string_view before = text.substr(0, text.size() - number.text.size() - 1);
  const CJXQ_WideString digits = EndOf(before, IsUnicodeDigit);
  if (!is_small(digits.size()) || digits.GetLength() > number.digit_count || digits.size() == before.size() ||
      !IsDotLeaderChar(before[before.size() - digits.size() - 1])) {
    return;
  }
  number.text = digits;
  number.value = ValueOfDigits(digits);
  number.digit_count = digits.GetLength();
}

// Roman page numbers count from the page itself on. False for one that can't be meant. A small one behind a
// leader may be that of a page which is not in the file.
bool ResolveRomanNumber(const LineEntry& line, const CJXQDFLR_RecognizeContext& context,
                        TrailingNumber& number, bool& is_roman) {
  constexpr int kGreatestWithoutLeader = 99, kGreatestBeyondFile = 39;
  if (number.roman.empty()) return true;
  const CJXQPDF_Document* document = context.page.GetDocument();
  const int page_count = document ? document->GetPageCount() : 0;
  const std::optional<int> value = ParseRomanNumeral(number.roman);
  const bool is_sure = line.has_leader || line.is_link;
  const bool exists =
      value && *value < (line.has_leader ? std::max(page_count, kGreatestBeyondFile + 1) : page_count);
  if (number.value < 1) {
    const auto is_digit = [](char32_t c) { return RomanNumeralDigitValue(c).has_value(); };
    const bool has_title = !std::ranges::all_of(line.text, is_digit);
    if (exists && (is_sure || (has_title && *value <= kGreatestWithoutLeader))) {
      number.value = *value + context.GetPageIndex();
      is_roman = true;
    } else {
      number.verdict = Reader::kRejected;
    }
  }
  return exists && is_sure;
}

// Whether the number is near enough to what stands before it, or far enough for a column of numbers.
bool HasPageNumber(const LineEntry& line, const TrailingNumber& number) {
  constexpr int kMaxDigits = 4;
  constexpr float kWideGap = 6.5f;  // in lengths of the last part
  if (number.verdict == Reader::kRejected || number.digit_count > kMaxDigits) return false;
  if (number.verdict == Reader::kMore) {
    if (number.digit_count == 0) return false;
    if (line.has_leader || number.in_link || line.is_link) {
      if (!line.has_leader || number.stop_run <= 0) return true;
      const auto has_element = [](const CJXQDFLR_TextWalkItem& item) { return item.element != nullptr; };
      const auto stop = line.text_runs.begin() + number.stop_run;
      const auto before = std::find_if(std::make_reverse_iterator(stop), line.text_runs.rend(), has_element);
      const auto after = std::find_if(stop + 1, line.text_runs.end(), has_element);
      return before == line.text_runs.rend() || after == line.text_runs.end() ||
             IsLeaderGapBetweenParts(line, static_cast<int>(before.base() - line.text_runs.begin()) - 1,
                                     static_cast<int>(after - line.text_runs.begin()));
    }
    return number.after_wide_gap && line.part_ranges.Count() >= 2 &&
           line.part_ranges.GapAt(line.part_ranges.GapCount() - 1).Length() >
               kWideGap * line.part_ranges.Back().Length();
  }
  if (number.digit_count == kMaxDigits && number.leading_digit == '0') return false;
  if (number.verdict != Reader::kAfterWord || number.after_wide_gap || number.stop_character < 0) return true;

  // "12 3" are two numbers. Anything but text between them ends the search.
  const LineChar& before = line.content().Chars()[number.stop_character];
  const bool has_element_between =
      std::any_of(line.text_runs.begin() + before.run + 1, line.text_runs.begin() + number.stop_run + 1,
                  [](const CJXQDFLR_TextWalkItem& item) {
                    return item.kind == WalkItemKind::kWholeElement || item.kind == WalkItemKind::kBackStep;
                  });
  return has_element_between || !before.text || !base::IsAsciiDigit(before.code_point);
}

}  // namespace

void LineEntry::DetectContentsPageNumber() {
  constexpr std::u16string_view kBrokenReferences[] = {u"错误！未定义书签。", u"错误！未找到目录项。",
                                                       u"错误！未找到索引项。"};
  MatchOutlineTitle();
  if (is_contents_entry) return;
  const bool is_broken = std::ranges::any_of(kBrokenReferences, [&](std::u16string_view message) {
    const size_t found = text.find(message);
    return found != text.npos && found > 0 && found + message.size() == text.size();
  });
  if (is_broken && (is_link || has_leader)) {
    is_contents_entry = true;
    return;
  }

  TrailingNumber number = NumberScan(*this).Read();
  if (IsNoContentsEntry(*this, number)) {
    number.verdict = Reader::kRejected;
  } else if (number.verdict == Reader::kAfterWord && (has_leader || is_link)) {
    RereadNumber(text, number);
  } else if (number.verdict == Reader::kAfterHyphen && has_leader) {
    TakeNumberBeforeDash(text, number);
  }
  bool is_roman = false;
  if (!ResolveRomanNumber(*this, *content_->block().context, number, is_roman)) return;
  is_contents_entry = HasPageNumber(*this, number);
  if (!is_contents_entry) return;
  contents_info.number = number.value;
  contents_info.number_run = number.run;
  contents_info.number_char = number.character;
  contents_info.number_text = std::move(number.text);
  contents_info.is_roman = is_roman;
}

void LineEntry::TakeRomanPageNumber(const CJXQ_WideString& number) {
  const CJXQDFLR_RecognizeContext& context = *content_->block().context;
  const CJXQPDF_Document* document = context.page.GetDocument();
  const int value = ParseRomanNumeral(number).value_or(0);
  is_contents_entry = true;
  if (!document || value >= document->GetPageCount()) return;
  contents_info.number = value + context.GetPageIndex();
  contents_info.number_text = number;
  contents_info.is_roman = true;
  StoreContentsInfo();
}

void FindRomanPageNumbers(const CJXQDFLR_TextBlockProcessorState& block) {
  constexpr int kFewestEntries = 5, kGreatest = 99;
  constexpr float kWideGap = 2, kSameEnd = 0.5f;  // in type sizes
  std::vector<float> ends;
  for (const auto& line : block.lines) {
    if (line->is_contents_entry) ends.push_back(line->line_end);
  }
  if (std::ssize(ends) < kFewestEntries) return;
  for (const auto& line : block.lines) {
    const CJXQDFLR_RangeList& parts = line->part_ranges;
    if (line->is_contents_entry || parts.Count() < 2 ||
        parts.GapAt(parts.GapCount() - 1).Length() < kWideGap * line->font_size) {
      continue;
    }
    const CJXQ_WideString number = line->content().TextIn(parts.Back());
    const auto ends_there = [&](float end) {
      return std::fabs(end - line->line_end) < kSameEnd * line->font_size;
    };
    const std::optional<int> value = ParseRomanNumeral(number);
    if (value && *value <= kGreatest && std::ranges::count_if(ends, ends_there) >= kFewestEntries)
      line->TakeRomanPageNumber(number);
  }
}

// ---- Arabic and Hebrew contents, where the number comes first

void LineEntry::MatchContentsEntry() {
  constexpr float kLeastShare = 0.45f, kFewestLetters = 5;
  if (!has_leader || is_contents_entry || text.empty()) return;
  std::u32string codes;
  for (const LineChar& c : content_->Chars()) {
    if (!c.text) continue;
    const char32_t sign = AsLeader(c);
    const int dots = LeaderWeight(sign);
    codes.append(std::max(dots, 1), dots > 0 ? U'.' : sign);
  }

  // The longest leader with something on both sides.
  size_t leader = 0, length = 0;
  for (size_t begin = codes.find_first_not_of(U'.'); begin != codes.npos;) {
    const size_t dots = codes.find(U'.', begin);
    begin = dots == codes.npos ? dots : codes.find_first_not_of(U'.', dots);
    if (begin == codes.npos || begin - dots <= length) continue;
    leader = dots;
    length = begin - dots;
  }
  if (length == 0) return;

  const std::u32string_view title = std::u32string_view(codes).substr(leader + length);
  const auto letters =
      std::ranges::count_if(title, [](char32_t c) { return CharOrientationCode(c) == PageDirection::kLeft; });
  if (static_cast<float>(letters) < std::max(kLeastShare * static_cast<float>(title.size()), kFewestLetters))
    return;

  int value = 0;
  bool has_roman = false;
  for (const char32_t c : std::u32string_view(codes).substr(0, leader)) {
    const bool is_digit = IsUnicodeDigit(c);
    if (!is_digit && !RomanNumeralDigitValue(c)) continue;
    if (is_digit) value = AppendDigit(value, DecimalValue(c));
    has_roman |= !is_digit;
    base::AppendUtf16CodePoint(contents_info.number_text, c);
  }
  contents_info.number = value;
  contents_info.is_roman = has_roman && value == 0;
  for (const char32_t c : title) base::AppendUtf16CodePoint(contents_info.title, c);
  is_known_contents_entry = true;
}

}  // namespace layout
