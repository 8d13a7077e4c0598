/*
 * Reads the graphics of a line as text, working on copies so that a failed reading can be taken
 * back. Process swaps the copies in, has them regrouped, recognized and reviewed, and then either
 * retires the originals or restores them. MergeAndFileLegends works on the line itself, without
 * such a trial.
 */
#include "layout/textrun/actual_text/actual_text_organizer.h"

#include "layout/elements/tree/tree_edit.h"
#include "layout/textrun/actual_text/actual_text_steps.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;
using Options = CJXQDFLR_RecognizeOptions;

// Puts copies into the place of a line's graphics, to be regrouped and read. Unless the result is kept, the
// line gets its own back.
class GraphicsTrial {
 public:
  // The list is saved first because the loop overwrites children in place. Children that are
  // neither marks nor readings are not copied, so both lists point to the same elements.
  explicit GraphicsTrial(LineEdit& line) : line_(line), before_(line.children) {
    for (Element*& child : line.children) {
      if (!IsMark(*child) && !IsActualText(*child)) continue;
      originals_.push_back(child);
      child = &CopyOf(*child);
    }
  }
  GraphicsTrial(const GraphicsTrial&) = delete;
  GraphicsTrial& operator=(const GraphicsTrial&) = delete;

  // The copies are in the line already; what is left is to take the content from the originals and
  // retire them.
  void Keep() {
    for (Element* original : originals_) {
      TakeContentElements(*original);
      Retire(*original);
    }
  }
  // Storing its own list again makes each original the owner of its content once more. The list is
  // copied for this, as it is read from the very element that is written.
  void Undo() {
    for (Element* original : originals_) {
      StoreChildren(*original, ElementList(Content(*original).begin(), Content(*original).end()));
    }
    line_.children = std::move(before_);
  }

 private:
  // The original lists its content still, but the copy owns it.
  static Element& CopyOf(const Element& original) {
    Element& copy = NewLeaf(original.GetRecognizeContext(), original.GetType(),
                            {Content(original).begin(), Content(original).end()}, original.GetContentsKind(),
                            original.GetOrientation());
    copy.CopyAttrsFrom(original);
    copy.SetRect(original.GetFixedRect());
    copy.marks = original.marks;
    if (original.FindPartList()) copy.GetPartList() = *original.FindPartList();
    return copy;
  }

  LineEdit& line_;
  StructureList before_, originals_;
};

// What is slanted has no level characters to read.
bool CanBeRead(const LineEdit& line) {
  return ModelsOf(line.context()).line_ocr && !(line.context().options.line_ocr & Options::kLineOcrOff) &&
         line.element.GetOrientation().GetRotation() != BlockRotation::kOblique && !line.frame.rotation();
}

bool RunsAcross(const LineEdit& line) {
  const WritingDirection direction = line.element.GetOrientation().GetWritingDirection();
  return direction == WritingDirection::kLeftToRight || direction == WritingDirection::kRightToLeft;
}

// A map or a plot, not text.
bool IsDrawing(const LineEdit& line) {
  constexpr int kMaxGraphics = 500;
  return std::ranges::count_if(line.children, [](const Element* child) { return IsMark(*child); }) >
         kMaxGraphics;
}

bool ReadGraphics(LineEdit& line) {
  RegroupSharedPageObjects(line);
  // Counted after the regrouping, so the limit applies to the groups it leaves. Exactly 500 marks
  // are still read, 501 are not.
  if (IsDrawing(line)) return false;
  DissolveDecorationActualText(line, CollectDecorationGraphics(line));
  // Collected a second time because the dissolving just before may have changed the children.
  if (!RecognizeGraphicText(line, CollectDecorationGraphics(line))) return false;

  constexpr void (*kReviews[])(LineEdit&) = {
      CheckLatinActualText,
      DissolveLeadingFullStop,
      SplitActualTextPerPart,
      SplitActualTextAtWideGaps,
      RecheckRoundGlyphs,
      RejectActualTextAmongSpans,
      DissolveActualTextBesideFigureCells,
      DissolveMinorityActualText,
  };
  for (void (*const review)(LineEdit&) : kReviews) {
    // A review may dissolve the last reading. The false returned here then makes Process undo the
    // whole trial, regrouping included.
    if (!HasActualText(line)) return false;
    review(line);
  }
  SetActualTextFontSize(line);
  return HasActualText(line);
}

}  // namespace

void CJXQDFLR_TextRun_ActualTextOrganizer::Process(LineEdit& line) {
  // The cheap checks come first: a line without marks leaves before anything is copied.
  if (!CanBeRead(line) || !RunsAcross(line) || line.Gather(IsMark).empty()) return;
  GraphicsTrial trial(line);
  ReadGraphics(line) ? trial.Keep() : trial.Undo();
}

void CJXQDFLR_TextRun_ActualTextOrganizer::MergeAndFileLegends(LineEdit& line) {
  if (!CanBeRead(line)) return;
  MergeAdjacentActualText(line);
  CaptureLegendLine(line);
}

}  // namespace layout
