// Searching and replacing.

#include "pdf/edit/edit.h"

namespace {

struct PlacedChar {
  char16_t character;
  CJXQPVT_WordPlace place;
};

std::vector<PlacedChar> CharactersBehind(const CJXQPDF_VariableText& text, CJXQPVT_WordPlace place) {
  std::vector<PlacedChar> characters;
  for (const CJXQPVT_WordPlace end = text.GetEndWordPlace(); place != end;) {
    place = text.GetNextWordPlace(place);
    if (place.word >= 0) characters.push_back({text.GetCharacter(place), place});
  }
  return characters;
}

// How many characters from `begin` on are the pattern; 0 if they are not. The text may have more hyphens:
// lines end with them.
size_t MatchLength(const std::vector<PlacedChar>& text, size_t begin, std::u16string_view pattern,
                   int options, bool skip_hyphens) {
  size_t at = begin;
  for (size_t i = 0; i < pattern.size(); ++at) {
    if (at == text.size()) return 0;
    const char16_t unit = text[at].character;
    if (CJXQ_Edit::IsSameChar(options, pattern[i], unit)) {
      ++i;
    } else if (skip_hyphens && i > 0 && CJXQ_Edit::IsHyphenChar(unit)) {
      if (CJXQ_Edit::IsHyphenChar(pattern[i])) ++i;
    } else {
      return 0;
    }
  }
  return at - begin;
}

}  // namespace

std::vector<pdf::TextMatch> CJXQ_Edit::FindAll(std::u16string_view pattern, int options) {
  std::vector<pdf::TextMatch> matches;
  if (!IsReady() || pattern.empty()) return matches;
  const std::vector<PlacedChar> text = CharactersBehind(text_, text_.GetBeginWordPlace());
  for (size_t i = 0; i < text.size();) {
    const size_t length = MatchLength(text, i, pattern, options, /*skip_hyphens=*/true);
    if (length == 0) {
      ++i;
      continue;
    }
    pdf::TextMatch match{.begin = text[i].place, .end = text[i + length - 1].place, .rects = {}};
    if (IsWordIsolated(options, pattern, match.begin, match.end)) {
      constexpr float kSameLine = 0.9f;  // of the smaller height
      for (size_t k = i; k < i + length; ++k) {
        const CJXQ_FloatRect rect = TextToEditRect(GetWordRect(text[k].place));
        if (rect.IsEmpty()) continue;
        if (!match.rects.empty() && match.rects.back().VerticalOverlapAtLeast(rect, kSameLine)) {
          match.rects.back().Union(rect);
        } else {
          match.rects.push_back(rect);
        }
      }
      matches.push_back(std::move(match));
    }
    i += length;
  }
  return matches;
}

bool CJXQ_Edit::ReplaceRange(const Place& first, const Place& last, const std::vector<CJXQPVT_Word>& words,
                             CJXQ_Edit_GroupUndoItem* group) {
  if (!IsReady()) return false;
  SetSel({first.section, first.line, first.word - 1}, last);
  caller_group_ = group;
  const auto done = Replace(
      GetSelectWordRange(), [&](const Place& at) { return InsertRecords(at, words); }, Fit::Shrink);
  caller_group_ = nullptr;
  if (!done) return false;
  ReportReplacement(*done);
  if (group) SetSel(done->begin, caret_);
  return true;
}
