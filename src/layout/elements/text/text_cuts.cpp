/*
 * Cuts spans and text elements by narrowing character ranges over the same text object. CutSpan
 * and CutTextAt change the element they are given, which becomes the first piece. CutText and
 * CutIntoCharacters leave it alone and note in CutOriginals, kept per job, which whole element a
 * new piece came from; JoinPieces reads these notes to unite pieces again. All of them go by
 * HasInk to leave out pieces that hold only blanks.
 */
#include "layout/elements/text/text_cuts.h"

#include <unordered_map>

#include "layout/elements/text/span_text.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/fonts/font_utils.h"

namespace layout {
namespace {

bool HasInk(const CJXQDFLR_TextElement& text, CJXQDFLR_IntRange range) {
  return text.GetFontUtils().TrimIgnorableChars(text.GetTextObject(), range).HasLength();
}

// Null where there are only blanks.
CJXQDFLR_TextElement* NewPiece(const CJXQDFLR_TextElement& text, CJXQDFLR_IntRange range) {
  if (!HasInk(text, range)) return nullptr;
  // The piece knows its owner, but the owner's list is left for the caller to change.
  return &text.GetRecognizeContext().New<CJXQDFLR_TextElement>(text.link(), range, text.GetOwner());
}

// ---- Spans

// Where a piece begins.
struct Cut {
  SpanText::Origin origin;
  StructureType type;
};

std::optional<std::vector<Cut>> FindCuts(const SpanText& text, std::span<const SpanPiece> pieces) {
  std::vector<Cut> cuts;
  size_t position = 0;
  for (const auto [length, type] : pieces) {
    if (length == 0) continue;
    // Since position is at most the size, this difference cannot wrap, as the sum of position and
    // a huge length could.
    if (length > text.origins.size() - position) return std::nullopt;
    // Equal origins on both sides mean the halves of a surrogate pair, or the text of one graphic;
    // neither can be parted.
    if (position > 0 && text.origins[position] == text.origins[position - 1]) return std::nullopt;
    cuts.push_back({text.origins[position], type});
    position += length;
  }
  if (cuts.empty() || position != text.origins.size()) return std::nullopt;
  return cuts;
}

// One list for each cut. A text that is cut keeps its first piece.
std::vector<ElementList> ShareOut(ElementSpan content, std::span<const Cut> cuts) {
  // The first share is open from the start, so the first cut is not looked for, and shares.size()
  // is the number of the cut that comes next.
  std::vector<ElementList> shares(1);
  const auto next_cut_is_in = [&](const CJXQDFLR_ContentElement* element) {
    return shares.size() < cuts.size() && cuts[shares.size()].origin.element == element;
  };
  for (CJXQDFLR_ContentElement* element : content) {
    const CJXQDFLR_IntRange whole = element->GetCharIntRange();
    // A cut at the start of an element needs no new piece: the element moves whole into the next
    // share.
    if (next_cut_is_in(element) && cuts[shares.size()].origin.index <= whole.begin) shares.emplace_back();
    shares.back().push_back(element);
    if (!next_cut_is_in(element)) continue;

    CJXQDFLR_TextElement& text = *AsTextElement(element);
    text.SetCharRange({whole.begin, cuts[shares.size()].origin.index});
    // With cuts at 5, 6 and 7 in a text of 9 characters, the element keeps 0 to 5, and the pieces
    // are 5 to 6, 6 to 7 and 7 to 9. A piece of blanks leaves its share empty but still counted,
    // or the later shares would get the wrong types.
    while (next_cut_is_in(element)) {
      const int begin = cuts[shares.size()].origin.index;
      shares.emplace_back();
      const int end = next_cut_is_in(element) ? cuts[shares.size()].origin.index : whole.end;
      if (CJXQDFLR_TextElement* piece = NewPiece(text, {begin, end})) shares.back().push_back(piece);
    }
  }
  return shares;
}

// ---- Text elements

// For each piece that CutText has made, the element that was whole.
class CutOriginals {
 public:
  CJXQDFLR_TextElement* Find(const CJXQDFLR_ContentElement* piece) const {
    const auto found = originals_.find(piece);
    return found == originals_.end() ? nullptr : found->second;
  }

  CJXQDFLR_TextElement* NewPieceOf(CJXQDFLR_TextElement& original, CJXQDFLR_IntRange range) {
    // This is how the original comes back from JoinPieces. It holds only while the original still
    // has the range it had when it was cut.
    if (range == original.GetCharIntRange()) return &original;
    CJXQDFLR_TextElement* piece = NewPiece(original, range);
    if (piece) originals_[piece] = &original;
    return piece;
  }

 private:
  std::unordered_map<const CJXQDFLR_ContentElement*, CJXQDFLR_TextElement*> originals_;
};

}  // namespace

StructureList CutSpan(CJXQDFLR_StructureElement& span, std::span<const SpanPiece> pieces) {
  // All checks are done before the first change, so a refusal leaves the span as it was.
  const std::optional<std::vector<Cut>> cuts = FindCuts(SpanText(Content(span)), pieces);
  if (!cuts) return {};
  std::vector<ElementList> shares = ShareOut(Content(span), *cuts);

  span.SetType(cuts->front().type);
  StructureList spans = {&span};
  if (shares.size() == 1) return spans;
  // The old box was that of the whole text, and the span now holds only the first piece.
  span.SetRect({});
  StoreChildren(span, std::move(shares.front()));
  for (size_t i = 1; i < shares.size(); ++i) {
    // Skipped here and not in ShareOut, so that i is still the number of the cut.
    if (shares[i].empty()) continue;
    spans.push_back(&NewLeaf(span.GetRecognizeContext(), (*cuts)[i].type, std::move(shares[i]),
                             span.GetContentsKind(), span.GetOrientation()));
    spans.back()->CopyAttrsFrom(span);
  }
  if (span.GetOwner()) ChildEdit(*span.GetOwner()).Replace(span, spans);
  return spans;
}

ElementList CutTextAt(CJXQDFLR_TextElement& text, std::span<const int> characters) {
  const CJXQDFLR_IntRange whole = text.GetCharIntRange();
  ElementList pieces;
  CJXQDFLR_IntRange first = whole;
  int begin = whole.begin;
  const auto add_piece = [&](int end) {
    const CJXQDFLR_IntRange piece{begin, end};
    // `text` becomes the first piece with ink; blanks before it are dropped. Its range is only
    // noted here and set at the end.
    if (pieces.empty() && HasInk(text, piece)) {
      first = piece;
      pieces.push_back(&text);
    } else if (CJXQDFLR_TextElement* made = pieces.empty() ? nullptr : NewPiece(text, piece)) {
      pieces.push_back(made);
    }
    begin = end;
  };
  for (const int character : characters) {
    // Repeated places fail the first test: in a text from 0 to 9, the places 5, 5 and 20 give 0 to
    // 5 and 5 to 9.
    if (character > begin && character < whole.end) add_piece(character);
  }
  // Either no place lay inside the text, or only blanks came before the last one. The text then
  // keeps its full range.
  if (pieces.empty()) return {&text};
  add_piece(whole.end);
  text.SetCharRange(first);
  return pieces;
}

ElementList CutIntoCharacters(CJXQDFLR_TextElement& text) {
  auto& originals = text.GetRecognizeContext().PerJob<CutOriginals>();
  // A piece of a piece is noted under the element that was whole at first, so pieces from repeated
  // cuts can still be united.
  CJXQDFLR_TextElement& original = originals.Find(&text) ? *originals.Find(&text) : text;
  const CJXQDFLR_IntRange range = text.GetCharIntRange();
  if (range.Length() <= 1) return {&text};
  ElementList pieces;
  for (int i = range.begin; i < range.end; ++i) {
    if (auto* piece = originals.NewPieceOf(original, CJXQDFLR_IntRange::At(i))) pieces.push_back(piece);
  }
  return pieces.empty() ? ElementList{&text} : pieces;
}

std::optional<TextPieces> CutText(CJXQDFLR_TextElement& text, const CJXQDFLR_Rect& rect, float share) {
  const std::optional<CJXQDFLR_IntRange> inside = text.FindCharRangeInRect(rect, share);
  if (!inside || !HasInk(text, *inside)) return std::nullopt;
  const CJXQDFLR_IntRange whole = text.GetCharIntRange();
  if (*inside == whole) return TextPieces{.inside = &text};

  auto& originals = text.GetRecognizeContext().PerJob<CutOriginals>();
  CJXQDFLR_TextElement& original = originals.Find(&text) ? *originals.Find(&text) : text;
  return TextPieces{originals.NewPieceOf(original, {whole.begin, inside->begin}),
                    originals.NewPieceOf(original, *inside),
                    originals.NewPieceOf(original, {inside->end, whole.end})};
}

void JoinPieces(ElementList& elements) {
  if (elements.empty()) return;
  auto& originals = elements.front()->GetRecognizeContext().PerJob<CutOriginals>();
  ElementList joined;
  // Each round takes one run, from `first` up to `next`. The step then starts the next run where
  // this one ended.
  for (size_t first = 0, next = 1; first < elements.size(); first = next++) {
    CJXQDFLR_TextElement* original = originals.Find(elements[first]);
    CJXQDFLR_IntRange range = elements[first]->GetCharIntRange();
    for (; original && next < elements.size() && originals.Find(elements[next]) == original; ++next) {
      const CJXQDFLR_IntRange following = elements[next]->GetCharIntRange();
      // Pieces out of order or overlapping stay apart, as do those with ink missing between them.
      // Blanks in the gap are taken into the united range.
      if (following.begin < range.end || HasInk(*original, {range.end, following.begin})) break;
      range.end = following.end;
    }
    // An element that is alone in its run stays the same object. A united piece is noted in its
    // turn, so it can be joined again later.
    CJXQDFLR_TextElement* united = next - first > 1 ? originals.NewPieceOf(*original, range) : nullptr;
    joined.push_back(united ? united : elements[first]);
  }
  elements = std::move(joined);
}

}  // namespace layout
