/*
 * Judges whether lines of text go on below one another, from their width and the letters at their
 * ends and beginnings, and whether loose texts belong to the rows of given lines. IsRunningText
 * joins the two halves: BreaksSentence for a line and GoesOnWithSentence for the one below it.
 * HoldsWordsOf reads no letters, only boxes, baselines and font sizes. Nothing here keeps state
 * between calls.
 */
#include "pdf/text/sentences.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "base/text/unicode_classes.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/merge_geometry.h"

namespace pdf {

namespace {

// Of the last text, without blanks.
CJXQ_WideString LastLettersOf(const LinePiece& piece) {
  CJXQ_WideString last;
  float end = -INFINITY;
  // The texts may come in any order, so the farthest right edge decides, and of equal edges the
  // later text. One of mere blanks is passed over, else a space at the end would hide the last
  // letter.
  for (const PlacedText& text : piece.texts) {
    CJXQ_WideString units = text.object->GetUnicodeText();
    std::erase_if(units, [](char16_t unit) { return IsSpaceChar(unit); });
    if (units.empty() || text.Box().right < end) continue;
    last = std::move(units);
    end = text.Box().right;
  }
  return last;
}

bool IsLong(const LinePiece& line) {
  constexpr float kLeastWidth = 10;  // in font sizes
  return line.box.Width() > kLeastWidth * line.FontSize();
}

// A caption or a box may lie upon the text below it, and words may reach into their neighbours.
bool IsPaintedOver(const LinePiece& text, const LinePiece& line) {
  constexpr float kLeastShare = 0.5f;    // of the text's width
  constexpr float kLeastOverlap = 1.5f;  // in font sizes, which is enough
  // The smaller one counts: a text 40 wide at size 10 is painted over beyond 15, one 20 wide
  // beyond 10.
  const float overlap = std::min(kLeastShare * text.box.Width(), kLeastOverlap * text.FontSize());
  return std::ranges::any_of(line.texts, [&](const PlacedText& word) {
    const CJXQ_FloatRect box = word.Box();
    return ShareRow(box, text.box) && -HorizontalGap(box, text.box) > overlap;
  });
}

}  // namespace

char16_t FirstLetterOf(const LinePiece& piece) {
  // The piece must hold a text, for the result is dereferenced.
  const auto first =
      std::ranges::min_element(piece.texts, {}, [](const PlacedText& t) { return t.Box().left; });
  for (const char16_t unit : first->object->GetUnicodeText()) {
    if (!IsSpaceChar(unit)) return unit;
  }
  return 0;
}

bool GoesOnWithSentence(const LinePiece& piece) {
  const base::CharClass kind = GetCharClass(FirstLetterOf(piece));
  return kind == base::CharClass::LowerLetter || kind == base::CharClass::OtherLetter;
}

bool BreaksSentence(const LinePiece& line) {
  constexpr std::u16string_view kEnds = u".:;!?。．：；！？";
  if (!IsLong(line)) return false;
  const CJXQ_WideString letters = LastLettersOf(line);
  // A long line without any letters counts as broken off too.
  return letters.empty() || kEnds.find(letters.back()) == kEnds.npos;
}

bool EndsWithColon(const LinePiece& piece) {
  const CJXQ_WideString letters = LastLettersOf(piece);
  return letters.ends_with(u':') || letters.ends_with(u'：');
}

bool MayGoOnBelow(const LinePiece& line) {
  if (!IsLong(line)) return false;
  const CJXQ_WideString letters = LastLettersOf(line);
  // The view borrows from `letters`, which has to outlive it.
  const std::u16string_view end = letters;
  return !end.ends_with(u"..") && !end.ends_with(u':');
}

bool IsRunningText(std::span<const LinePiece> lines) {
  int broken = 0, flowing = 0;
  for (size_t i = 1; i < lines.size(); ++i) {
    if (lines[i].box.IsEmpty() || !BreaksSentence(lines[i - 1])) continue;
    ++broken;
    flowing += GoesOnWithSentence(lines[i]);
  }
  // Two of four broken lines suffice, one of three does not. Without the first condition, 0 >= 0
  // would hold for a list of short lines.
  return flowing > 0 && 2 * flowing >= broken;
}

bool HoldsWordsOf(std::span<const LinePiece> texts, std::span<const LinePiece> lines) {
  // All in font sizes.
  constexpr float kWidestGap = 0.8f, kSameRow = 0.6f, kLongestValue = 4;
  // Several are the rows of a table.
  const bool is_value = texts.size() == 1 && texts[0].box.Width() <= kLongestValue * texts[0].FontSize();
  const auto is_word = [&](const LinePiece& text, const LinePiece& line) {
    const float size = line.FontSize();
    return ShareRow(line.box, text.box) && std::abs(line.Baseline() - text.Baseline()) < kSameRow * size &&
           (is_value || HorizontalGap(line.box, text.box) < kWidestGap * size) && !IsPaintedOver(text, line);
  };
  return std::ranges::any_of(texts, [&](const LinePiece& text) {
    return !text.box.IsEmpty() &&
           std::ranges::any_of(lines, [&](const LinePiece& line) { return is_word(text, line); });
  });
}

}  // namespace pdf
