/*
 * Collects the characters of a line as they are drawn and writes them to the page's records and
 * text in reading order. A flush finds the line's direction, splits it into runs and turns the
 * right-to-left runs around glyph by glyph; what it writes ends in Commit, which keeps records and
 * text in step. The direction can depend on the letters of the whole page and on the line flushed
 * before, so lines have to be flushed in page order. A short label to the right of its text is set
 * aside until the flush, which writes it before a Latin text or joins it to the right end of a
 * mixed one.
 */
#include "pdf/text/pending_line.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "base/text/bidi_runs.h"
#include "base/text/displayed_line.h"
#include "base/text/presentation_forms.h"
#include "base/text/unicode_classes.h"
#include "base/text/unicode_properties.h"
#include "base/utf8.h"

using base::BidiDirection;
using base::BidiRun;

namespace pdf {

namespace {

constexpr char16_t kFirstRightToLeft = 0x590;
constexpr int kMaxTrailingSpaces = 200;  // after a hyphen; the line is asked once for every object

// Characters that fail this test still get a record but add nothing to the text. A hyphen marker
// passes whatever its code unit is, since Commit writes a character of its own for it.
bool HasText(const PageCharRecord& record) {
  constexpr char16_t kControls[] = {0, 2, 3, 0x93, 0x94, 0x96, 0x97, 0x98, 0xFFFE};
  return record.flag == CharFlag::HyphenMarker || std::ranges::count(kControls, record.unicode) == 0;
}

bool IsCasedLetter(char16_t unit) { return base::HasCase(GetCharClass(unit)); }

// `start` must lie within the records. The result is at least start + 1, so loops that step from
// glyph to glyph move on each time.
size_t EndOfGlyph(std::span<const PageCharRecord> records, size_t start) {
  size_t end = start + 1;
  while (end < records.size() && records[end].IsSameGlyph(records[start])) ++end;
  return end;
}

// The first one that has a direction.
char32_t DecidingCharOf(std::span<const PageCharRecord> glyph) {
  char32_t c = 0;
  for (size_t i = 0; i < glyph.size() && base::DirectionOf(c) == BidiDirection::Neutral; ++i) {
    c = glyph[i].unicode;
    // A surrogate half has no direction of its own, so both halves are joined and the second
    // record is used up here.
    if (base::IsHighSurrogate(c) && i + 1 < glyph.size()) c = base::CombineSurrogates(c, glyph[++i].unicode);
  }
  return c;
}

// "12 617,50", with a blank before each thousand. Other blanks may be painted around it.
bool IsGroupedNumber(std::u32string_view text) {
  constexpr size_t kGroup = 3;
  // A text of blanks only gives npos, which substr would reject; the size makes it empty instead.
  text = text.substr(std::min(text.find_first_not_of(U' '), text.size()));
  text = text.substr(0, text.find_last_not_of(U' ') + 1);
  const size_t point = std::min(text.find_first_of(U".,"), text.size());
  if (!std::ranges::all_of(text.substr(std::min(point + 1, text.size())), IsNumberChar)) return false;
  size_t digits = 0;
  bool has_blank = false;
  for (const char32_t c : text.substr(0, point)) {
    if (IsNumberChar(c)) {
      // The first group may have one to three digits, later ones exactly three. "12 617,50" meets
      // the blank after 2 digits, counts 3 more up to the comma and passes. "1234 567" fails at
      // the blank with 4 digits, "12 61" at the end with 2.
      ++digits;
    } else if (c == U' ' && 0 < digits && digits <= kGroup && (digits == kGroup || !has_blank)) {
      has_blank = true;
      digits = 0;
    } else {
      return false;
    }
  }
  return has_blank && digits == kGroup;
}

// The line with the deciding character of its glyph for each record, so that no run ends within a glyph. The
// blanks in a number that was painted by itself keep it together.
std::u32string DecidingChars(std::span<const PageCharRecord> records) {
  std::u32string shown;
  for (size_t i = 0; i < records.size(); i = shown.size()) {
    const size_t end = EndOfGlyph(records, i);
    // Adds one character for each record, so indexes into the result and into the records agree;
    // the loop and the runs found later rely on that.
    shown.append(end - i, DecidingCharOf(records.subspan(i, end - i)));
  }
  for (size_t begin = 0, end = 0; begin < records.size(); begin = end) {
    while (end < records.size() && records[end].text_object == records[begin].text_object) ++end;
    // In the Unicode bidi rules a no-break space between digits belongs to the number, while a
    // plain one would let the groups of "12 617" change places in a right-to-left line. The
    // records keep their own blanks.
    if (IsGroupedNumber(std::u32string_view(shown).substr(begin, end - begin)))
      std::replace(shown.begin() + begin, shown.begin() + end, U' ', U'\u00A0');
  }
  return shown;
}

// Empty for a text without any right-to-left character.
std::u32string MixedText(std::span<const PageCharRecord> records) {
  const auto may_run_backwards = [](const PageCharRecord& record) {
    return record.unicode >= kFirstRightToLeft;
  };
  // Hebrew begins at U+0590 and no right-to-left letter comes before it, so most plain Latin lines
  // end here. A curly quote, U+2019, gets past this test and is settled by the directions below.
  if (std::ranges::none_of(records, may_run_backwards)) return {};
  std::u32string shown = DecidingChars(records);
  const auto runs_backwards = [](char32_t c) { return base::DirectionOf(c) == BidiDirection::RightToLeft; };
  if (std::ranges::none_of(shown, runs_backwards)) shown.clear();
  return shown;
}

}  // namespace

bool IsHyphen(char16_t unit) { return unit == u'-' || unit == u'\u00AD'; }

bool IsMostlyRightToLeft(std::span<const PageCharRecord> records) {
  const std::u32string shown = MixedText(records);
  return !shown.empty() && base::CountLeftwardMajority(shown) >= 0;
}

// Turns each glyph around first and then the whole, which puts the units within a glyph back in
// order: a ligature "fi" before "x" goes from f i x to i f x and then to x f i.
void ReverseGlyphs(std::span<PageCharRecord> records) {
  for (size_t start = 0, end = 0; start < records.size(); start = end) {
    end = EndOfGlyph(records, start);
    std::ranges::reverse(records.subspan(start, end - start));
  }
  std::ranges::reverse(records);
}

// The pointer holds only until the line next changes or is flushed.
const PageCharRecord* PendingLine::LastRecord() const {
  return !records_.empty() ? &records_.back() : last_flushed_ ? &*last_flushed_ : nullptr;
}

bool PendingLine::EndsWithJoinHyphen(char16_t next) const {
  auto last = records_.rbegin();
  while (last != records_.rend() && last->unicode == u' ' && last - records_.rbegin() < kMaxTrailingSpaces)
    ++last;
  if (last == records_.rend() || !IsHyphen(last->unicode)) return false;
  if (last == records_.rbegin() && last->flag == CharFlag::Piece) return true;  // the producer says so
  // On a reverse iterator last[1] is the record before the hyphen. Both neighbors must be cased
  // letters, so "inter-" joins "national", but "1990-" does not join "1995".
  return last + 1 != records_.rend() && IsCasedLetter(last[1].unicode) && IsCasedLetter(next);
}

// The loop does not test for an empty line; it stops at the hyphen that EndsWithJoinHyphen has
// found behind the blanks.
void PendingLine::MarkHyphen() {
  while (records_.back().unicode == u' ') records_.pop_back();
  records_.back().unicode = kHyphenMarkerUnicode;
  records_.back().flag = CharFlag::HyphenMarker;
}

bool PendingLine::IsLabelFromTheRight() {
  constexpr size_t kLongestLabel = 4;  // "(12)"
  return label_.empty() && records_.size() <= kLongestLabel && MixedText(records_).empty();
}

// The line must hold at least one record. Its last one is kept as the flushed one, so that
// LastRecord still has an answer while the line is empty. The space goes before the label because
// it stands between the label and the text on its left.
void PendingLine::GoOnToTheLeft(const PageCharRecord& space) {
  last_flushed_ = records_.back();
  label_ = {space};
  std::ranges::move(records_, std::back_inserter(label_));
  records_.clear();
}

const base::LetterCounts& PendingLine::CountLetters() {
  if (!letters_) letters_ = count_letters_();
  return *letters_;
}

// Empty for a line that stands as it is read.
std::u32string PendingLine::ShownText() {
  std::u32string shown = MixedText(records_);
  if (!shown.empty()) return shown;
  // On a page that is read from the right, Latin lines may begin with the mark that ends them.
  constexpr std::u16string_view kEnds = u").:,;!?";
  const auto first = std::ranges::find_if_not(records_, [](const auto& r) { return r.unicode == u' '; });
  const bool may_end_on_the_left = first != records_.end() && kEnds.find(first->unicode) != kEnds.npos;
  // The mark is tested first, since asking about the page may have all its letters counted.
  return may_end_on_the_left && IsPageFromTheRight() ? DecidingChars(records_) : std::u32string();
}

// Also stores the answer for the next line, so it must run once for each line, in order. An empty
// `shown` is left to right and does not have the letters counted.
BidiDirection PendingLine::DirectionOf(std::u32string_view shown) {
  const bool is_leftward =
      !shown.empty() && base::ReadsFromRight(shown, {.is_from_left = CountLetters().AreMostlyFromLeft(),
                                                     .is_from_right = CountLetters().AreMostlyFromRight(),
                                                     .follows_leftward_line = follows_leftward_line_});
  follows_leftward_line_ = is_leftward;
  return is_leftward ? BidiDirection::RightToLeft : BidiDirection::LeftToRight;
}

void PendingLine::FlushPendingLine() {
  if (!label_.empty() && MixedText(records_).empty()) {
    // The number and its Latin text are in order already.
    const std::vector<PageCharRecord> text = std::exchange(records_, {label_.begin() + 1, label_.end()});
    // The label must be empty before the nested flush, or that call would enter this branch again.
    // For "Hello" drawn to the left of "(1)", the page gets "(1)", the space and then "Hello".
    const PageCharRecord space = std::exchange(label_, {}).front();
    FlushPendingLine();
    AppendToPage(space);
    records_ = text;
  }
  std::ranges::move(std::exchange(label_, {}), std::back_inserter(records_));
  if (records_.empty()) return;
  if (options_.compact_mode) {
    const auto both_spaces = [](const auto& a, const auto& b) {
      return a.unicode == u' ' && b.unicode == u' ';
    };
    // Has to come before the directions are found, as their indexes must match the records that
    // remain.
    records_.erase(std::unique(records_.begin(), records_.end(), both_spaces), records_.end());
  }
  // Taken before any run is turned around, so it is the rightmost record as drawn, not the last
  // one read.
  last_flushed_ = records_.back();

  const std::u32string shown = ShownText();
  const BidiDirection direction = DirectionOf(shown);
  std::vector<BidiRun> runs = base::FindReadingOrder(shown, direction);
  if (runs.empty()) runs = {{BidiDirection::LeftToRight, 0, static_cast<int>(records_.size())}};

  const std::vector<bool> mirrored = base::FindMirrored(shown, runs);
  for (const BidiRun& run : runs) {
    const std::span<PageCharRecord> records = std::span(records_).subspan(run.start, run.length);
    if (run.direction == BidiDirection::RightToLeft) {
      ReverseGlyphs(records);
      // The flags are still in drawn order while the records have just been reversed, so they are
      // read from the end of the run. A run at 4 with length 3 reads flags 6, 5 and 4.
      auto mirrors = mirrored.begin() + run.start + run.length;
      for (const PageCharRecord& record : records) AppendCharMirrored(record, *--mirrors);
    } else {
      for (size_t i = 0; i < records.size(); ++i) {
        const bool mirrors = !mirrored.empty() && mirrored[run.start + i];
        mirrors ? AppendCharMirrored(records[i], true) : AppendCharForward(records[i]);
      }
    }
  }
  records_.clear();
}

void PendingLine::AppendCharForward(const PageCharRecord& record) {
  base::IsLatinLigature(record.unicode) ? CommitPieces(record) : Commit(record);
}

void PendingLine::AppendCharMirrored(PageCharRecord record, bool mirrors) {
  // These go in unchanged, because the Piece flag set below would overwrite the one by which
  // Commit knows a hyphen marker.
  if (!HasText(record) || record.IsGenerated() || record.flag == CharFlag::HyphenMarker)
    return Commit(record);
  // An "ActualText" already says what is meant, not what is seen.
  if (record.flag != CharFlag::Piece)
    record.unicode = GetUnicodeCharProps(record.unicode, mirrors, /*vertical=*/false);
  record.flag = CharFlag::Piece;
  base::IsPresentationForm(record.unicode) ? CommitPieces(record) : Commit(record);
}

// Each unit gets a copy of the whole record: U+FB01 becomes "f" and "i" with the same box and
// code.
void PendingLine::CommitPieces(PageCharRecord record) {
  record.flag = CharFlag::Piece;
  for (const char16_t unit : DecomposeUnicodeChar(record.unicode)) {
    record.unicode = unit;
    Commit(record);
  }
}

void PendingLine::Commit(const PageCharRecord& record) {
  if (!options_.text_only) page_.records.push_back(record);
  if (!HasText(record)) return;
  if (!options_.text_only) {
    // Read before the character is added, so it is the index that the character will have. With 10
    // units of text and 13 records, this one included, text_index is 10 and the entry added to
    // record_of_text is 12.
    page_.records.back().text_index = page_.text.GetLength();
    page_.record_of_text.push_back(static_cast<int>(page_.records.size()) - 1);
  }
  page_.text += record.flag == CharFlag::HyphenMarker ? kHyphenMarkerText : record.unicode;
}

}  // namespace pdf
