#pragma once

// What is a block of graphics beside, under or over text? All that the answers share is measured here once.

#include <map>

#include "layout/textrun/decorations/decorated_text.h"

namespace layout {

// A bracket in the text of the runs.
struct Bracket {
  bool opens;
  CJXQDFLR_Rect box;
};

// The line during the classification: its runs in order, and what is known of all of them.
class DecorationContext {
 public:
  DecorationContext(DecoratedLine& line, StructureList runs);

  DecoratedLine& line;
  const RunGroup runs;

  std::span<const CJXQDFLR_Rect> run_boxes() const { return run_boxes_; }
  // Returns those that the rectangle overlaps along the line by more than 3 units; null when there is none.
  const RunGroup* FindRunsNear(const CJXQDFLR_Rect& rect);
  // Returns all brackets in the text; nothing where there is more than text, or one has no partner.
  std::span<const Bracket> Brackets();
  // The boxes of all blocks that only hold paths.
  std::span<const std::pair<const CJXQDFLR_StructureElement*, CJXQDFLR_Rect>> Drawings();

 private:
  std::vector<CJXQDFLR_Rect> run_boxes_;
  std::map<std::pair<int, int>, RunGroup> groups_;
  std::optional<std::vector<Bracket>> brackets_;
  std::optional<std::vector<std::pair<const CJXQDFLR_StructureElement*, CJXQDFLR_Rect>>> drawings_;
};

// A block, and the text that it is compared with, from far to near: `context.runs`, all of the line; those of
// them beside the block; what the block covers of these.
struct Candidate {
  Candidate(CJXQDFLR_StructureElement& element, DecorationContext& context);

  CJXQDFLR_StructureElement& element;
  DecorationContext& context;
  const ElementList content;
  const CJXQDFLR_Rect box;
  const RunGroup* const near_runs;  // null when the block lies along none
  const DecoratedTextSpan covered;
  const CJXQDFLR_Rect text_box;  // around the covered text, or around the near runs if there is none

  const DecoratedLine& line() const { return context.line; }
  CJXQDFLR_FloatRange Along() const { return line().Along(box); }
  CJXQDFLR_FloatRange Across() const { return line().Across(box); }
};

// The indices of the runs, which stand in order, that the rectangle spans; empty when there is none.
CJXQDFLR_IntRange FindRunsNearRect(std::span<const CJXQDFLR_Rect> runs, const CJXQDFLR_Rect& rect,
                                   const ReadingFrame& frame);

// ---- Tests by shape and place

// Returns whether any part of the block lies along text, and not only in the gaps between words.
bool RunsAlongText(const RunGroup& runs, const Candidate& mark);
// Returns whether it is next to nothing, or a compact mark, for the size of the text.
bool IsSmallMark(const RunGroup& runs, const Candidate& mark);
// Returns whether it is thin and long, for the size of the text.
bool IsSmallRule(const RunGroup& runs, const Candidate& mark);
// Returns whether it is a rule at the foot of the line, among runs that are as thin, such as dashes.
bool IsUnderlineOfRuns(const Candidate& mark);
// Returns whether it is part of a larger drawing in the line.
bool IsInsideOtherGraphic(const Candidate& mark);

// Returns whether it is rules of dots or dashes beside text: they lead to a page number.
bool IsDotLeaderPath(const Candidate& mark);   // of one path
bool IsDotLeaderPaths(const Candidate& mark);  // of several
// Returns whether it stands between brackets around text: it is part of a formula.
bool LiesBetweenBrackets(const Candidate& mark);

// ---- Annotations

struct AnnotDecoration {
  Decoration code = Decoration::kSolid;  // for all that mark no text
  bool is_link = false;
};
AnnotDecoration GetAnnotDecorationCode(const CJXQDFLR_StructureElement& element);
// Returns the annotation of the element's first item, or of the appearance that this belongs to; null when
// there is none.
CJXQPDF_Annot* FindAnnotationOf(const CJXQDFLR_StructureElement& element);

// ---- The verdict

// Returns what the block is to the runs near it, of which there are some.
Decoration ClassifyDecorationCandidate(const Candidate& mark);

struct Judgement {
  Decoration code = Decoration::kNone;  // none for a block that decorates no text
  std::optional<Argb> color{};          // of a fill
  bool is_dot_leader = false;
};
Judgement JudgeCandidate(const Candidate& mark);

}  // namespace layout
