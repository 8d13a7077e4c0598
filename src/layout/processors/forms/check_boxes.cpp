#include "layout/elements/text_element.h"
#include "layout/processors/forms/form_field.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

constexpr char16_t kSquare = u'□';

void MarkCheckBox(Element& element) {
  element.SetAttr(attr::kFormType, FormType::kCheckBox);
  SetFieldBox(element, BoxOf(element));
}

std::vector<FieldCharacter> FindSquares(const Element& span) {
  std::vector<FieldCharacter> squares;
  for (CJXQDFLR_ContentElement* element : Content(span)) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) continue;
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    for (int i = range.begin; i < range.end; ++i) {
      if (text->GetCharCodePoint(i) == kSquare) squares.push_back({element, i});
    }
  }
  return squares;
}

// The middle fifth of its height.
CJXQDFLR_FloatRange MiddleOf(const CJXQDFLR_Rect& box) { return box.Vertical().Subrange(0.6f); }

// Just before the line and level with it.
bool IsTickedFor(const CJXQDFLR_Rect& frame, const Element& line) {
  constexpr float kFarthest = 5;  // widths of the frame
  const CJXQDFLR_Rect text = BoxOf(line);
  const float blank = text.left - frame.right;
  return TextDirection(line) == PageDirection::kRight && blank >= 0 && blank <= kFarthest * frame.Width() &&
         text.Vertical().Contains(MiddleOf(frame)) && frame.Vertical().Contains(MiddleOf(text));
}

void MarkCheckBoxFramesIn(Element& parent, std::span<Element* const> lines) {
  for (Element* child : Children(parent)) {
    if (!child->Is(StructureType::kFrame)) {
      MarkCheckBoxFrames(*child);
    } else if (!child->HasAttr(attr::kFormType) && std::ranges::any_of(lines, [&](const Element* line) {
                 return IsTickedFor(BoxOf(*child), *line);
               })) {
      child->SetAttr(attr::kFormType, FormType::kCheckBox);
    }
  }
}

}  // namespace

void MarkCheckBoxGlyphs(Element& lines) {
  for (const Element* line : CollectLineElements(lines)) {
    const StructureSpan current = MainChildren(*line);
    for (Element* part : StructureList(current.begin(), current.end())) {
      if (part->HasAttr(attr::kFormType) || !part->IsLeaf()) continue;
      if (part->Is(StructureType::kSpan)) {
        const std::vector<FieldCharacter> squares = FindSquares(*part);
        if (squares.empty()) continue;
        for (Element* box : CutOutCharacters(*part, squares)) {
          if (box) MarkCheckBox(*box);
        }
      } else if (part->Is(StructureType::kActualText) && part->FindPartList() &&
                 part->FindPartList()->CollectEntryTexts() == std::u16string_view(&kSquare, 1)) {
        MarkCheckBox(*part);
      }
    }
  }
}

void MarkCheckBoxFrames(Element& element) {
  const bool has_frames = std::ranges::any_of(
      Children(element), [](const Element* child) { return child->Is(StructureType::kFrame); });
  MarkCheckBoxFramesIn(element, has_frames ? CollectLineElements(element) : StructureList());
}

}  // namespace layout
