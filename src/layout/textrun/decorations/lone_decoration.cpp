/*
 * Turns a line whose only content is one mark into a decoration or a link. The one element is
 * picked out first and its reading direction checked against the line; then a link or markup
 * annotation can decide by its own kind, while other marks must pass as a rule along the line. On
 * success the line's child is changed in place. Underlines then get their colour and, when they
 * run along the line, a fitted box.
 */
#include "layout/textrun/decorations/lone_decoration.h"

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/text/lone_underline.h"
#include "layout/elements/tree/structure_checks.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/leader_chars.h"
#include "layout/textrun/decorations/decoration_steps.h"
#include "layout/textrun/decorations/rule_position.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

bool ReadsTheSameWay(const Element& a, const Element& b) {
  // Rotations may differ as long as neither is oblique; the writing directions must agree.
  const BlockOrientation first = a.GetOrientation(), second = b.GetOrientation();
  return first.GetRotation() != BlockRotation::kOblique && second.GetRotation() != BlockRotation::kOblique &&
         first.GetWritingDirection() == second.GetWritingDirection();
}

// The content of a line that has one element, unless that is text to be read.
CJXQDFLR_ContentElement* FindLoneMark(const LineEdit& line) {
  if (line.children.size() != 1 || !line.decorations.empty() ||
      line.children[0]->Is(StructureType::kActualText))
    return nullptr;
  const ElementList content = GetContentElementsDeep(*line.children[0]);
  if (content.size() != 1) return nullptr;
  // Content that is not text gives an empty string, for which all_of is true, so paths, images and
  // annotations pass as marks.
  const CJXQ_WideString text = content[0]->IsText() ? content[0]->GetText() : CJXQ_WideString();
  const bool is_mark =
      std::ranges::all_of(text, [](char32_t c) { return IsSpaceChar(c) || IsLeaderChar(c); });
  return is_mark ? content[0] : nullptr;
}

// A rule along the line. In a cell, a single dash says that there is nothing.
bool IsLoneRule(const LineEdit& line, const CJXQDFLR_ContentElement& mark) {
  const BlockOrientation orientation = line.element.GetOrientation();
  const WritingDirection direction = orientation.GetWritingDirection();
  const CJXQDFLR_Rect box = BoxOf(mark);
  if ((direction != WritingDirection::kLeftToRight && direction != WritingDirection::kVerticalRightToLeft) ||
      !box.IsRuleLike(-1) || GetRectLineDirection(box) != orientation.LineAxis() || !GetElementColor(mark)) {
    return false;
  }
  const Element* cell = FindAncestorIf(line.element, IsTableCell);
  // A drawn rule passes here outright, also in a cell. A typed one in a cell must lie where an
  // underline would, and "-" fails even there, while "----" may pass.
  return !mark.IsText() || !cell ||
         (ClassifyRulePosition(BoxOf(*cell), box, orientation) == Decoration::kUnderline &&
          mark.GetText() != u"-");
}

}  // namespace

bool MarkSingleDecorationContainer(LineEdit& line) {
  CJXQDFLR_ContentElement* mark = FindLoneMark(line);
  if (!mark || !ReadsTheSameWay(line.element, *line.children[0])) return false;
  Element& block = *line.children[0];

  Decoration code = Decoration::kNone;
  if (mark->IsAnnotation() && IsLinkOrMarkupAnnotElement(*mark) && block.IsLeaf()) {
    const AnnotDecoration annotation = GetAnnotDecorationCode(block);
    if (annotation.is_link) {
      const BlockOrientation orientation = block.GetOrientation();
      // The block keeps its place as the link, and the annotation moves into a new leaf below it.
      Element& link = NewLeaf(line.context(), StructureType::kAnnotation, TakeContentElements(block),
                              ContentsKind::kTextRun, orientation);
      block.GetContents().SetStructureChildren({&link}, ContentsKind::kDecorated, orientation);
      block.SetType(StructureType::kLink);
      return true;
    }
    // Without text there is nothing to strike out.
    if (annotation.code != Decoration::kSolid)
      code = annotation.code == Decoration::kHighlight ? annotation.code : Decoration::kUnderline;
  }
  // Still without a code are marks that are no link or markup annotation in a leaf, and
  // annotations of the plain kind. These must pass as a rule, or the block keeps its type.
  if (code == Decoration::kNone) {
    if (!IsLoneRule(line, *mark)) return false;
    code = Decoration::kUnderline;
  }
  block.SetAttr(attr::kDecoration, code);
  block.SetType(StructureType::kDecoration);
  const std::optional<Axis> axis = GetRectLineDirection(BoxOf(block));
  if (code == Decoration::kUnderline && axis) {
    AssignDecorationColors({&block});
    const BlockOrientation orientation = line.element.GetOrientation();
    // An underline whose box runs across the line has got its colour above, but its box is not
    // fitted.
    if (axis == orientation.LineAxis()) FitLoneUnderlineBox(block, BoxOf(line.AsItWas()), orientation);
  }
  return true;
}

}  // namespace layout
