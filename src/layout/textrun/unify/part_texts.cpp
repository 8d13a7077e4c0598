// Joins text with the drawing that shows the same characters.

#include "base/text/unicode_classes.h"
#include "layout/elements/lookalike_characters.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/textrun/unify/character_units.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// The text whose characters a run shows; null for a run of several.
const CJXQDFLR_TextElement* ShownText(const Element& run) {
  if (!run.IsLeaf() || !(run.Is(StructureType::kActualText) || run.Is(StructureType::kSpan))) return nullptr;
  const ElementSpan content = Content(run);
  const bool is_one =
      content.size() == 1 || (!content.empty() && run.GetContentsKind() == ContentsKind::kUnified);
  return is_one ? AsTextElement(content[0]) : nullptr;
}

bool LieOverEachOther(const LineEdit& line, const CJXQDFLR_Rect& drawn, const CJXQDFLR_Rect& text) {
  constexpr float kLeastAlong = 0.75f, kLeastAcross = 0.5f;  // of the smaller one
  const auto share = [](CJXQDFLR_FloatRange a, CJXQDFLR_FloatRange b) {
    return a.Intersection(b).Length() / std::min(a.Length(), b.Length());
  };
  return drawn.Intersection(text).HasArea() &&
         share(line.frame.Along(drawn), line.frame.Along(text)) >= kLeastAlong &&
         share(line.frame.Across(drawn), line.frame.Across(text)) >= kLeastAcross;
}

// Whether each character finds its like in the part of the drawing at which it lies. The part's text is
// spread evenly over its width.
bool PieceCharactersMatch(const CJXQDFLR_ElementPart& part, const CJXQDFLR_TextElement& text) {
  const float slot_width = part.box.Width() / static_cast<float>(part.text.size());
  const CJXQDFLR_IntRange range = text.GetCharIntRange();
  for (int i = range.begin; i < range.end; ++i) {
    const char32_t c = text.GetCharCodePoint(i);
    if (text.GetCharCode(i) == -1 || IsSpaceChar(c)) continue;
    const CJXQDFLR_Rect box = text.GetCharBBox(i);
    if (!part.box.Meets(box)) return false;
    bool is_found = false;
    for (size_t slot = 0; slot < part.text.size() && !is_found; ++slot) {
      const float left = part.box.left + static_cast<float>(slot) * slot_width;
      is_found = CharsMatchFolded(part.text[slot], static_cast<char16_t>(c)) &&
                 CJXQDFLR_FloatRange{left, left + slot_width}.Intersects(box.Horizontal());
    }
    if (!is_found) return false;
  }
  return true;
}

// Whether the drawing says what the text says. What was recognised less surely is corrected by the text.
bool SaysTheSame(const LineEdit& line, Element& drawing, const CJXQDFLR_TextElement& text) {
  const CJXQDFLR_Rect box = BoxOf(text);
  CJXQDFLR_ElementPartList& list = drawing.GetPartList();
  if (LieOverEachOther(line, BoxOf(drawing), box) && list.CollectEntryTexts().Find(text.GetText()) >= 0) {
    return true;
  }
  std::vector<CJXQDFLR_ElementPart> parts = list.parts();
  const auto found = std::ranges::find_if(parts, [&](const CJXQDFLR_ElementPart& part) {
    return LieOverEachOther(line, part.box, box) && PieceCharactersMatch(part, text);
  });
  if (found == parts.end()) return false;
  found->text = text.GetAllText();
  list.Clear();
  for (CJXQDFLR_ElementPart& part : parts) list.Add(std::move(part));
  return true;
}

// A run that has gone over into a drawing, or null.
Element* MergeOneRun(const LineEdit& line) {
  for (Element* drawing : line.children) {
    if (!drawing->Is(StructureType::kActualText) || !drawing->IsLeaf()) continue;
    for (Element* run : line.children) {
      const CJXQDFLR_TextElement* text = run == drawing ? nullptr : ShownText(*run);
      if (!text || !SaysTheSame(line, *drawing, *text)) continue;
      ElementList content(Content(*drawing).begin(), Content(*drawing).end());
      const ElementList added = TakeContentElements(*run);
      content.insert(content.end(), added.begin(), added.end());
      drawing->GetContents().SetChildren(std::move(content), ContentsKind::kUnified,
                                         drawing->GetOrientation());
      return run;
    }
  }
  return nullptr;
}

}  // namespace

void MergeTextPieceRuns(LineEdit& line) {
  while (Element* merged = MergeOneRun(line)) {
    std::erase(line.children, merged);
    Retire(*merged);
  }
}

}  // namespace layout
