#pragma once

// The characters and words by which labels, captions and names are known.

#include <cstdint>

#include "layout/framework/characters/text_checks.h"

namespace layout {

// An opening and a closing bracket match when their kinds are equal.
enum class BracketKind : uint8_t {
  kRound = 1,
  kFullwidthRound,
  kSmallRound,
  kSquare,
  kFullwidthSquare,
  kAngle,
  kGuillemet,
  kSmallAngle,
};
CharMap<BracketKind> GetOpenBracketMap();
CharMap<BracketKind> GetCloseBracketMap();

// Leads from numerals to their values: 0 to 10, 100 and 1000.
CharMap<int> GetChineseNumeralMap();
CharMap<int> GetFormalChineseNumeralMap();

// What is counted in 第三章.
enum class OrdinalUnit : uint8_t {
  kChapter = 1,
  kPiece,
  kSection,
  kEpisode,
  kArticle,
  kCollection,
  kLecture,
  kPart,
};
inline constexpr char16_t kOrdinalPrefix = u'第';
CharMap<OrdinalUnit> GetOrdinalUnitMap();

// The commas and full stops that end a label, or part its levels.
constexpr CharSet GetLabelPunctuationSet() {
  return U",.\u00B7\u201A\u2024\u3001\u3002\uFE50\uFE51\uFE52\uFF0C\uFF0E\uFF64";
}

// The words are in lower case.
WordList GetFigureCaptionWords();
WordList GetTableCaptionWords();

// Returns whether it begins as "Fig.3" or "图1" do. The number must follow the word at once: callers take the
// blanks out first.
bool StartsWithFigureCaption(std::u16string_view text);
bool StartsWithTableCaption(std::u16string_view text);

// Returns whether it is one. It may have one character, or two.
bool IsChineseSurname(char16_t first, char16_t second = 0);

// ---- Classes that consist of whole ranges

class CharClassSet {
 public:
  struct Range {
    char32_t first, last = first;
  };

  constexpr explicit CharClassSet(std::span<const Range> ascending) : ranges_(ascending) {}

  int CountRanges() const { return static_cast<int>(ranges_.size()); }
  int IndexOfChar(char32_t c) const;  // of its range; -1 when it is in none
  bool Contains(char32_t c) const { return IndexOfChar(c) >= 0; }

 private:
  std::span<const Range> ranges_;
};

enum class CharClassType : uint8_t { kBullets, kBrackets, kNumbering, kNumberTerminators, kSentenceEnds };
CharClassSet GetCharClassSet(CharClassType type);

}  // namespace layout
