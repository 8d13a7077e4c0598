/*
 * Moves drawings that do not belong to the text of a line into lines of their own. A first stage
 * gathers the sections that consist of lines, and a second one edits them, so the tree is not
 * changed while it is being searched. In each section TrySplitLine separates the leading children
 * of every line, and if any were taken out, the section turns into a group with one half for the
 * old lines and one for the new.
 */
#include "layout/processors/split_lines/split_line_processor.h"

#include "layout/elements/element_boxes.h"
#include "layout/elements/ink/element_ink.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/split_lines/line_decorations.h"
#include "layout/textrun/decorations/candidate.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// The search ends at a section, whether it qualifies or not, so sections nested in another one are
// not collected. Those with no children, or with any child that is not a line, are left alone.
void CollectSplitLineCandidates(Element& element, StructureList& found) {
  if (element.Is(StructureType::kSection)) {
    const auto is_line = [](const Element* child) { return child->Is(StructureType::kLine); };
    if (!element.IsLeaf() && std::ranges::all_of(Children(element), is_line)) found.push_back(&element);
    return;
  }
  for (Element* child : Children(element)) {
    if (!child->Is(StructureType::kArtifacts) && !child->Is(StructureType::kFigure))
      CollectSplitLineCandidates(*child, found);
  }
}

// A line without text gives false, since there is nothing to be clear of.
bool IsClearOfLineText(const Element& mark, const Element& line) {
  CJXQDFLR_Rect text;
  ForEachContentElement(line, [&](const CJXQDFLR_ContentElement& element) {
    if (element.IsText()) text.Union(BoxOf(element));
  });
  return text.HasArea() && !BoxOf(mark).Intersects(text);
}

// The four sides of one path.
bool IsDrawnRectangle(const Element& mark) {
  const ElementSpan content = Content(mark);
  const CJXQDFLR_PathElement* path = content.size() == 4 ? AsPathElement(content[0]) : nullptr;
  return path && path->GetPartCounts().straight == 4 && path->GetPartCounts().curved == 0 &&
         ContentFromSinglePageObject(mark);
}

bool OverlapsLineAlongReadingAxis(const Element& mark, const Element& line) {
  const ReadingFrame frame(line.GetOrientation());
  return std::ranges::any_of(MainChildren(line), [&](const Element* child) {
    return frame.Along(BoxOf(*child)).Intersection(frame.Along(BoxOf(mark))).HasLength();
  });
}

bool IsApartFromLine(const Element& mark, const Element& line) {
  // Decorations already classified as something else, such as an underline, stay on the line.
  if (mark.GetContents().Count() == 0 || !HasCode(mark, attr::kDecoration, Decoration::kSolid)) return false;
  if (GetAnnotDecorationCode(mark).is_link) return false;  // it goes with its words
  // A mark with a colour is judged by its geometry alone and never reaches KeepDecorationInLine.
  if (mark.HasAttr(attr::kColor)) return IsClearOfLineText(mark, line) || IsDrawnRectangle(mark);
  // A mark beside all the words, which shares no extent with them along the line, stays.
  return OverlapsLineAlongReadingAxis(mark, line) && !KeepDecorationInLine(mark, line);
}

// The line of the drawings that were taken out; null when all belong to the text.
Element* TrySplitLine(Element& line) {
  StructureList kept, apart;
  if (MainChildren(line).empty()) return nullptr;
  for (Element* mark : LeadingChildren(line)) (IsApartFromLine(*mark, line) ? apart : kept).push_back(mark);
  if (apart.empty()) return nullptr;
  // The marks must leave this line before NewGroup below gives them a new owner.
  line.GetContents().SetLeadingChildren(kept);
  for (Element* mark : apart) {
    mark->RemoveAttr(attr::kDecoration);
    if (Content(*mark).size() != 1 || !Content(*mark)[0]->IsImage()) continue;
    // A single picture takes the box of its visible ink, if there is any. This precedes the
    // sorting, which orders the marks for the new line.
    if (const std::optional<CJXQDFLR_Rect> ink = GetElementInkBox(*Content(*mark)[0])) mark->SetRect(*ink);
  }
  SortElementsByOrientation(apart, ReadingFrame(line.GetOrientation()), kLineStart);
  return &NewGroup(line.GetRecognizeContext(), StructureType::kLine, apart, ContentsKind::kFlow);
}

Element& NewHalf(Element& block, StructureList lines, SplitLine which) {
  Element& half = NewGroup(block.GetRecognizeContext(), StructureType::kSection, std::move(lines),
                           block.GetContentsKind(), block.GetOrientation());
  // The copy has to come first, or it would bring the span back and could replace the mark of the
  // half.
  half.CopyAttrsFrom(block);
  half.RemoveAttr(attr::kRowColSpan);
  half.SetAttr(attr::kSplitLine, which);
  return half;
}

void SplitLinesOfElement(Element& block) {
  StructureList new_lines;
  for (Element* line : Children(block)) {
    Element* drawings = TrySplitLine(*line);
    if (!drawings) continue;
    // Each line refers to the other, so that either can be found from its counterpart.
    line->SetAttr(attr::kSplitLineRef, drawings);
    drawings->SetAttr(attr::kSplitLineRef, line);
    new_lines.push_back(drawings);
  }
  if (new_lines.empty()) return;
  Element& apart = NewHalf(block, std::move(new_lines), SplitLine::kNewLines);
  // Takes the old lines out of the block, which is then free to receive the two halves as its
  // children.
  Element& kept = NewHalf(block, TakeChildren(block), SplitLine::kKeptLines);
  block.SetType(StructureType::kGroup);
  block.GetContents().SetStructureChildren({&kept, &apart}, ContentsKind::kBlocks);
  // Both halves have copied the attributes by now, so they keep the rotation and do not inherit
  // the mode set below.
  block.RemoveAttr(attr::kRotation);
  block.SetAttr(attr::kLRMode, LRMode::kSplitLine);
}

}  // namespace

Status CJXQDFLR_SplitLineProcessor::Run(IJXQDFLR_CallBack* callback) {
  // The cursor and the gathered blocks live in the state, so the work can go on after a pause.
  return RunStages(state_->cursor,
                   {[&] {
                      if (context().result_root)
                        CollectSplitLineCandidates(*context().result_root, state_->blocks);
                    },
                    [&] {
                      return ForEachItem(state_->cursor, state_->blocks,
                                         [](Element* block) { SplitLinesOfElement(*block); });
                    }},
                   callback);
}

}  // namespace layout
