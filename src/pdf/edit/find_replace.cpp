// Searching and replacing.

#include <algorithm>
#include <span>

#include "pdf/edit/edit.h"
#include "pdf/edit/text/search_rules.h"

namespace {

struct PlacedChar {
  char16_t character;
  CJXQPVT_WordPlace place;
};

// All letters of a ligature stand at its place.
std::vector<PlacedChar> CharactersBehind(const CJXQPDF_VariableText& text, CJXQPVT_WordPlace place) {
  // stored and places grow in step, so one index serves both. The word at the starting place is
  // not included, and places with a negative word index carry no character.
  std::u16string stored;
  std::vector<CJXQPVT_WordPlace> places;
  for (const CJXQPVT_WordPlace end = text.GetEndWordPlace(); place != end;) {
    place = text.GetNextWordPlace(place);
    if (place.word < 0) continue;
    stored += text.GetCharacter(place);
    places.push_back(place);
  }
  std::vector<size_t> indices;
  std::vector<PlacedChar> characters;
  // indices names the stored character that each typed one came from. A ligature "fi" followed by
  // "n" gives f, i, n with indices 0, 0, 1, so f and i share the first place. characters.size() is
  // the index of the character being added.
  for (const char16_t character : pdf::AsTyped(stored, &indices))
    characters.push_back({character, places[indices[characters.size()]]});
  return characters;
}

// How many characters from `begin` on are the pattern; 0 if they are not. The text may have more hyphens:
// lines end with them.
size_t MatchLength(const std::vector<PlacedChar>& text, size_t begin, std::u16string_view pattern,
                   int options, bool skip_hyphens) {
  const auto parts_ligature = [&](size_t i) {
    return 0 < i && i < text.size() && text[i - 1].place == text[i].place;
  };
  // A place cannot be split, so a match may neither begin nor end inside a ligature: "in" is not
  // found in "fin" if its "fi" is one.
  if (parts_ligature(begin)) return 0;
  size_t at = begin;
  // at moves on every round, i only when a pattern character is used up. "word" against "wo-rd"
  // passes over the hyphen and returns 5, so callers must step by the result and not by the
  // pattern's length.
  for (size_t i = 0; i < pattern.size(); ++at) {
    if (at == text.size()) return 0;
    const char16_t unit = text[at].character;
    if (CJXQ_Edit::IsSameChar(options, pattern[i], unit)) {
      ++i;
    } else if (skip_hyphens && i > 0 && CJXQ_Edit::IsHyphenChar(unit)) {
      // Two different hyphen characters count as equal here; any other pattern character waits for
      // the next unit.
      if (CJXQ_Edit::IsHyphenChar(pattern[i])) ++i;
    } else {
      return 0;
    }
  }
  return parts_ligature(at) ? 0 : at - begin;
}

}  // namespace

std::vector<pdf::TextMatch> CJXQ_Edit::FindAll(std::u16string_view pattern, int options) {
  std::vector<pdf::TextMatch> matches;
  if (!IsReady() || pattern.empty()) return matches;
  const std::vector<PlacedChar> text = CharactersBehind(text_, text_.GetBeginWordPlace());
  const std::u16string wanted = pdf::AsTyped(pattern);
  for (size_t i = 0; i < text.size();) {
    const size_t length = MatchLength(text, i, wanted, options, /*skip_hyphens=*/true);
    if (length == 0) {
      ++i;
      continue;
    }
    pdf::TextMatch match{.begin = text[i].place, .end = text[i + length - 1].place, .rects = {}};
    if (IsWordIsolated(options, match.begin, match.end)) {
      constexpr float kSameLine = 0.9f;  // of the smaller height
      for (size_t k = i; k < i + length; ++k) {
        const CJXQ_FloatRect rect = TextToEditRect(GetWordRect(text[k].place));
        if (rect.IsEmpty()) continue;
        // Neighbours on one line are merged into a single rectangle; a match that wraps gets a
        // further one for the next line.
        if (!match.rects.empty() && match.rects.back().VerticalOverlapAtLeast(rect, kSameLine)) {
          match.rects.back().Union(rect);
        } else {
          match.rects.push_back(rect);
        }
      }
      matches.push_back(std::move(match));
    }
    // Matches do not overlap: "aa" is found once in "aaa".
    i += length;
  }
  return matches;
}

std::optional<pdf::TextMatch> CJXQ_Edit::FindNext(const Place& start, const CJXQ_FloatRect& area,
                                                  std::u16string_view pattern, int options) {
  if (!IsReady() || pattern.empty()) return {};
  const std::vector<PlacedChar> text = CharactersBehind(text_, start);
  const std::u16string wanted = pdf::AsTyped(pattern);
  for (size_t i = 0; i < text.size();) {
    const size_t length = MatchLength(text, i, wanted, options, /*skip_hyphens=*/false);
    // The span is empty when nothing matched, and all_of is then true, so the length has to be
    // tested as well before front() and back() are used.
    const auto found = std::span(text).subspan(i, length);
    const bool is_inside = std::ranges::all_of(
        found, [&](const PlacedChar& word) { return area.ContainsRect(GetWordRect(word.place)); });
    if (length == 0 || !is_inside) {
      ++i;
      continue;
    }
    const Place first = found.front().place, last = found.back().place;
    if (IsWordIsolated(options, first, last)) return pdf::TextMatch{.begin = first, .end = last, .rects = {}};
    i += length;
  }
  return {};
}

bool CJXQ_Edit::FindAndReplaceNext(Place& start, const CJXQ_FloatRect& area, std::u16string_view pattern,
                                   std::u16string_view replacement, int options,
                                   CJXQ_Edit_GroupUndoItem* group) {
  const std::optional<pdf::TextMatch> match = FindNext(start, area, pattern, options);
  if (!match || !ReplaceRange(match->begin, match->end, replacement, group)) return false;
  // Moved only after a successful replacement, to the end of the selection it leaves. With a group
  // that selection runs from the start of the change to the caret, so a loop does not search its
  // own replacement again.
  start = GetSelectWordRange().end;
  return true;
}

bool CJXQ_Edit::ReplaceWith(const Place& first, const Place& last, const Insert& insert,
                            CJXQ_Edit_GroupUndoItem* group) {
  // A selection starts behind its first place, hence the step back: to replace words 4 to 6 it
  // runs from 3 to 6. For word 0 this gives -1, the place before the first word.
  SetSel({first.section, first.line, first.word - 1}, last);
  // Set only while Replace() records, so that its undo items go to this group. Left in place, it
  // would catch later edits and could outlive the caller's group. A null group leaves the usual
  // route.
  caller_group_ = group;
  const auto done = Replace(GetSelectWordRange(), insert, Fit::Shrink);
  caller_group_ = nullptr;
  if (!done) return false;
  ReportReplacement(*done);
  if (group) SetSel(done->begin, caret_);
  return true;
}

bool CJXQ_Edit::ReplaceRange(const Place& first, const Place& last, const std::vector<CJXQPVT_Word>& words,
                             CJXQ_Edit_GroupUndoItem* group) {
  return IsReady() && ReplaceWith(
                          first, last, [&](const Place& at) { return InsertRecords(at, words); }, group);
}

bool CJXQ_Edit::ReplaceRange(const Place& first, const Place& last, std::u16string_view text,
                             CJXQ_Edit_GroupUndoItem* group) {
  IJXQ_Edit_FontMap* const fonts = GetFontMap();
  // The first replaced word lends its look to the new text; without a word there, nothing is
  // replaced.
  const std::optional<CJXQPVT_Word> look = IsReady() ? GetWordAt(first) : std::nullopt;
  if (!look || !fonts) return false;
  CJXQPVT_WordProps props = look->props;
  // A negative advance that pulled the old word together is dropped, while added spacing is kept.
  props.extra_advance = std::max(props.extra_advance, 0.0f);
  props.font_index = fonts->GetTextFontIndex(text, look->font_index);
  const auto insert = [&](const Place& at) {
    return InsertTextAt(at, text, Charset::kDefault, nullptr, IsRichText() ? &props : nullptr);
  };
  return ReplaceWith(first, last, insert, group);
}
