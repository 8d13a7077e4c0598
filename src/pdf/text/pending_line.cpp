#include "pdf/text/pending_line.h"

#include <algorithm>

#include "base/text/bidi_runs.h"
#include "base/text/displayed_line.h"
#include "base/text/presentation_forms.h"
#include "base/text/unicode_properties.h"
#include "base/text/writing_habits.h"
#include "base/utf8.h"

using base::BidiDirection;
using base::BidiRun;

namespace pdf {

namespace {

constexpr char16_t kFirstRightToLeft = 0x590;
constexpr int kMaxTrailingSpaces = 200;  // after a hyphen; the line is asked once for every object

bool HasText(const PageCharRecord& record) {
  constexpr char16_t kControls[] = {0, 2, 3, 0x93, 0x94, 0x96, 0x97, 0x98, 0xFFFE};
  return record.flag == CharFlag::HyphenMarker || std::ranges::count(kControls, record.unicode) == 0;
}

bool IsLatinLigature(char16_t unit) { return base::InRange(unit, 0xFB00, 0xFB06); }

bool IsCasedLetter(char16_t unit) { return base::HasCase(GetCharClass(unit)); }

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
    if (base::IsHighSurrogate(c) && i + 1 < glyph.size()) c = base::CombineSurrogates(c, glyph[++i].unicode);
  }
  return c;
}

// The line with the deciding character of its glyph for each record, so that no run ends within a glyph.
// Empty for a text without any right-to-left character.
std::u32string DecidingChars(std::span<const PageCharRecord> records) {
  const auto may_run_backwards = [](const PageCharRecord& record) {
    return record.unicode >= kFirstRightToLeft;
  };
  std::u32string shown;
  if (std::ranges::none_of(records, may_run_backwards)) return shown;
  for (size_t i = 0; i < records.size(); i = shown.size()) {
    const size_t end = EndOfGlyph(records, i);
    shown.append(end - i, DecidingCharOf(records.subspan(i, end - i)));
  }
  const auto runs_backwards = [](char32_t c) { return base::DirectionOf(c) == BidiDirection::RightToLeft; };
  if (std::ranges::none_of(shown, runs_backwards)) shown.clear();
  return shown;
}

}  // namespace

bool IsHyphen(char16_t unit) { return unit == u'-' || unit == u'\u00AD'; }

bool IsMostlyRightToLeft(std::span<const PageCharRecord> records) {
  const std::u32string shown = DecidingChars(records);
  return !shown.empty() && base::CountLeftwardMajority(shown) >= 0;
}

void ReverseGlyphs(std::span<PageCharRecord> records) {
  for (size_t start = 0, end = 0; start < records.size(); start = end) {
    end = EndOfGlyph(records, start);
    std::ranges::reverse(records.subspan(start, end - start));
  }
  std::ranges::reverse(records);
}

const PageCharRecord* PendingLine::LastRecord() const {
  return !records_.empty() ? &records_.back() : last_flushed_ ? &*last_flushed_ : nullptr;
}

bool PendingLine::EndsWithJoinHyphen(char16_t next) const {
  auto last = records_.rbegin();
  while (last != records_.rend() && last->unicode == u' ' && last - records_.rbegin() < kMaxTrailingSpaces)
    ++last;
  if (last == records_.rend() || !IsHyphen(last->unicode)) return false;
  if (last == records_.rbegin() && last->flag == CharFlag::Piece) return true;  // the producer says so
  return last + 1 != records_.rend() && IsCasedLetter(last[1].unicode) && IsCasedLetter(next);
}

void PendingLine::MarkHyphen() {
  while (records_.back().unicode == u' ') records_.pop_back();
  records_.back().unicode = kHyphenMarkerUnicode;
  records_.back().flag = CharFlag::HyphenMarker;
}

BidiDirection PendingLine::DirectionOf(std::u32string_view shown) {
  if (!shown.empty() && !letters_) letters_ = count_letters_();
  const bool is_leftward =
      !shown.empty() && base::ReadsFromRight(shown, {.is_from_left = letters_->AreMostlyFromLeft(),
                                                     .is_from_right = letters_->AreMostlyFromRight(),
                                                     .follows_leftward_line = follows_leftward_line_});
  follows_leftward_line_ = is_leftward;
  return is_leftward ? BidiDirection::RightToLeft : BidiDirection::LeftToRight;
}

void PendingLine::FlushPendingLine() {
  if (records_.empty()) return;
  if (options_.compact_mode) {
    const auto both_spaces = [](const auto& a, const auto& b) {
      return a.unicode == u' ' && b.unicode == u' ';
    };
    records_.erase(std::unique(records_.begin(), records_.end(), both_spaces), records_.end());
  }
  last_flushed_ = records_.back();

  const std::u32string shown = DecidingChars(records_);
  const BidiDirection direction = DirectionOf(shown);
  std::vector<BidiRun> runs = base::FindReadingOrder(shown, direction);
  if (runs.empty()) runs = {{BidiDirection::LeftToRight, 0, static_cast<int>(records_.size())}};

  const std::vector<bool> named_as_meant = base::FindNamedAsMeant(shown);
  for (const BidiRun& run : runs) {
    const std::span<PageCharRecord> records = std::span(records_).subspan(run.start, run.length);
    if (run.direction == BidiDirection::RightToLeft) {
      ReverseGlyphs(records);
      auto as_meant = named_as_meant.begin() + run.start + run.length;
      for (const PageCharRecord& record : records) AppendCharMirrored(record, !*--as_meant);
    } else {
      for (const PageCharRecord& record : records) AppendCharForward(record);
    }
  }
  records_.clear();
}

void PendingLine::AppendCharForward(const PageCharRecord& record) {
  IsLatinLigature(record.unicode) ? CommitPieces(record) : Commit(record);
}

void PendingLine::AppendCharMirrored(PageCharRecord record, bool mirrors) {
  if (!HasText(record) || record.IsGenerated() || record.flag == CharFlag::HyphenMarker)
    return Commit(record);
  // An "ActualText" already says what is meant, not what is seen.
  if (record.flag != CharFlag::Piece)
    record.unicode = GetUnicodeCharProps(record.unicode, mirrors, /*vertical=*/false);
  record.flag = CharFlag::Piece;
  base::IsPresentationForm(record.unicode) ? CommitPieces(record) : Commit(record);
}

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
    page_.records.back().text_index = page_.text.GetLength();
    page_.record_of_text.push_back(static_cast<int>(page_.records.size()) - 1);
  }
  page_.text += record.flag == CharFlag::HyphenMarker ? kHyphenMarkerText : record.unicode;
}

}  // namespace pdf
