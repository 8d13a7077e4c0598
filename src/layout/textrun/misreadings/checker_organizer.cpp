/*
 * Gathers the characters of a line from drawings and fonts into one list, has them corrected
 * together, and takes each result back to where its character came from. Boxes are turned into the
 * line's frame on the way in, so gaps and heights are measured alike for upright and rotated
 * lines. The words must be found before CorrectMisreadings runs, as the checks go through them.
 * Report comes last: it writes to drawings directly, while for fonts it only counts votes.
 */
#include "layout/textrun/misreadings/checker_organizer.h"

#include <map>

#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/textrun/misreadings/checked_line.h"
#include "layout/textrun/misreadings/part_text.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

bool MayCheck(const LineEdit& line) {
  const BlockOrientation orientation = line.element.GetOrientation();
  if (orientation.GetRotation() == BlockRotation::kOblique) return false;
  switch (orientation.GetWritingDirection()) {
    case WritingDirection::kLeftToRight:
    case WritingDirection::kRightToLeft:
    case WritingDirection::kVerticalRightToLeft:
      return true;
    default:
      return false;
  }
}

void AddParts(const LineEdit& line, Element& drawing, std::vector<CheckedChar>& characters) {
  const CJXQDFLR_ElementPartList* parts = drawing.FindPartList();
  for (int i = 0; parts && i < parts->Count(); ++i) {
    const CJXQDFLR_ElementPart& part = parts->parts()[i];
    // A longer text has one box for all its characters, so none of them has a place of its own;
    // the part is left out and keeps its text. The index stays that of the part list, since Report
    // writes back by it.
    if (part.text.size() != 1) continue;
    characters.push_back({.character = part.text[0],
                          .box = line.frame.Turn(part.box),
                          .may_be_misread = true,
                          .drawing = &drawing,
                          .index = i});
  }
}

void AddText(const LineEdit& line, const CJXQDFLR_TextElement& text, std::vector<CheckedChar>& characters) {
  CJXQDFLR_FontUtils& fonts = text.GetFontUtils();
  const CJXQPDF_Font* font = text.GetFont();
  if (!font) return;
  const std::optional<ElementRectRotation>& rotation = line.frame.rotation();
  const CJXQDFLR_IntRange range = text.GetCharIntRange();
  for (int i = range.begin; i < range.end; ++i) {
    const int code = text.GetCharCode(i);
    if (code == kNoCharCode) continue;
    const CJXQ_WideString& character = fonts.GetCodeText(font, code);
    // A code that stands for several characters, such as a ligature that gives "fi", is left out.
    // Index i still counts within the text element, and Report finds the code again by it.
    if (character.size() != 1) continue;
    const CJXQDFLR_Rect box =
        rotation ? text.GetCharRotatedFontClippedBBox(i, *rotation) : text.GetCharFontClippedBBox(i);
    characters.push_back({.character = character[0],
                          .box = line.frame.Turn(box),
                          .may_be_misread = MayBeMisread(text, i),
                          .text = &text,
                          .index = i});
  }
}

std::vector<CheckedChar> CollectCheckerChars(const LineEdit& line) {
  std::vector<CheckedChar> characters;
  StructureList children = line.children;
  SortElementsByOrientation(children, line.frame, kLineStart);
  for (Element* child : children) {
    if (child->Is(StructureType::kActualText)) AddParts(line, *child, characters);
    if (!child->Is(StructureType::kSpan)) continue;
    ElementList content = CollectChildContentElementsFrom(*child);
    SortElementsByOrientation(content, line.frame, kLineStart);
    for (const CJXQDFLR_ContentElement* element : content) {
      if (const CJXQDFLR_TextElement* text = AsTextElement(element)) AddText(line, *text, characters);
    }
  }
  return characters;
}

// A gap wider than 0.4 of the taller neighbour parts two words: between heights of 10 and 8, a gap
// of 3 joins and one of 5 parts. Overlapping boxes give a negative gap and stay together. The
// words follow each other without holes, and an empty list gives one empty word.
std::vector<CJXQDFLR_IntRange> FindWords(const std::vector<CheckedChar>& characters) {
  constexpr float kWidestGap = 0.4f;  // of the taller character
  std::vector<CJXQDFLR_IntRange> words{{0, 0}};
  for (int i = 0; i < std::ssize(characters); ++i) {
    if (i > 0) {
      const CJXQDFLR_Rect &last = characters[i - 1].box, &box = characters[i].box;
      if (box.left - last.right > kWidestGap * std::max(last.Height(), box.Height())) words.push_back({i, i});
    }
    words.back().end = i + 1;
  }
  return words;
}

void Report(const CheckedLine& line) {
  std::map<Element*, PartTexts> of_drawings;
  for (const CheckedChar& c : line.characters) {
    // What a font says by itself would only vote for what it is.
    if (!c.may_be_misread) continue;
    if (c.drawing) {
      of_drawings[c.drawing].emplace_back(c.index, c.character);
    } else {
      // A character that the checks left as it was votes too, so right readings count against a
      // wrong correction of the same code.
      c.text->GetFontUtils().CountCharUse(c.text->GetFont(), c.text->GetCharCode(c.index), c.character);
    }
  }
  for (const auto& [drawing, texts] : of_drawings) SetPartTexts(*drawing, texts);
}

}  // namespace

void CJXQDFLR_TextRun_CheckerOrganizer::Process(LineEdit& line) {
  if (!MayCheck(line)) return;
  CheckedLine checked{.characters = CollectCheckerChars(line),
                      .box = line.frame.Turn(BoxOf(line.AsItWas(), line.frame))};
  // This also ends the work for a line without characters, as none_of is true for an empty list.
  if (std::ranges::none_of(checked.characters, &CheckedChar::may_be_misread)) return;
  checked.words = FindWords(checked.characters);
  CorrectMisreadings(checked);

  Report(checked);
}

}  // namespace layout
