// Takes underlines that were typed, as in "____", out of the text above them.

#include "layout/elements/text/measured_chars.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/leader_chars.h"
#include "layout/textrun/decorations/decoration_steps.h"
#include "layout/textrun/decorations/rule_position.h"

namespace layout {
namespace {

using UnderlineKind = UnderlineValues::Kind;

// Counts the characters of a possible rule by sort. The first test that fits wins, so a character
// is counted once.
struct RuleCharacters {
  int lines = 0, dots = 0, tildes = 0, others = 0;
  bool has_minus = false;

  void Count(ElementSpan elements) {
    for (const MeasuredChar& c : MeasuredChars(elements)) {
      ++(IsDotLeaderChar(c.code_point)    ? dots
         : IsDashLeaderChar(c.code_point) ? lines
         : IsTildeChar(c.code_point)      ? tildes
                                          : others);
      // Noted beside the count, because a single hyphen or minus is no rule while a single other
      // dash may be one.
      has_minus |= c.code_point == U'-' || c.code_point == U'−';
    }
  }
  // Nothing for a single dot, for a minus in a denominator, and for a mixture.
  std::optional<UnderlineKind> Kind() const {
    // Other characters are not looked at here, so the caller has to rule them out first. Four
    // underscores give a plain line, two dots give dots, and an underscore with a dot gives
    // nothing. Neither does an empty count.
    if (lines == 1 && has_minus) return std::nullopt;
    if (lines > 0 && dots + tildes == 0) return UnderlineKind::kNone;
    if (dots > 1 && lines + tildes == 0) return UnderlineKind::kDots;
    if (tildes > 0 && lines + dots == 0) return UnderlineKind::kTildes;
    return std::nullopt;
  }
};

// Looks at the element alone: flat ink, nothing but rule characters, and a place at the foot of
// the line. Whether its characters add up to a rule is left to Kind, which sees the neighbours as
// well.
bool MayBeTypedUnderline(CJXQDFLR_ContentElement* element, DecoratedLine& line) {
  constexpr float kMostHeight = 2;
  if (!element->IsText()) return false;
  const CJXQDFLR_Rect box = BoxOf(*element, line.frame, Measure::kFontClipped);
  RuleCharacters characters;
  characters.Count({&element, 1});
  return line.Across(box).Length() <= kMostHeight && characters.others == 0 &&
         ClassifyRulePosition(box, line.InkBox(), line.frame.orientation()) == Decoration::kUnderline;
}

std::optional<DecorationParts> CutLeaf(CJXQDFLR_StructureElement& run, DecoratedLine& line) {
  struct Segment {
    bool is_rule;
    ElementList content;
  };
  // Neighbours of the same sort share a segment, so an underline typed in several text elements
  // comes out as one.
  std::vector<Segment> segments;
  for (CJXQDFLR_ContentElement* element : Content(run)) {
    const bool is_rule = MayBeTypedUnderline(element, line);
    if (segments.empty() || segments.back().is_rule != is_rule) segments.push_back({is_rule, {}});
    segments.back().content.push_back(element);
  }
  DecorationParts parts;
  std::vector<ElementList> texts;
  for (Segment& segment : segments) {
    RuleCharacters characters;
    if (segment.is_rule) characters.Count(segment.content);
    // For a segment of text nothing was counted, so it has no kind and stays text. A low "____"
    // followed by a low "." falls into one segment too, and as a mixture also stays text.
    const std::optional<UnderlineKind> kind = characters.Kind();
    if (!kind) {
      texts.push_back(std::move(segment.content));
      continue;
    }
    CJXQDFLR_StructureElement& underline =
        NewLeaf(line.context(), StructureType::kDecoration, segment.content, ContentsKind::kTextRun,
                line.element().GetOrientation());
    underline.SetAttr(attr::kDecoration, Decoration::kUnderline);
    // Dots and tildes record their extent along the line and their kind; a plain line goes without
    // these values.
    if (*kind != UnderlineKind::kNone) {
      const CJXQDFLR_FloatRange extent = line.Along(BoxOf(segment.content, line.frame));
      underline.SetAttr(attr::kUnderlineValues, {.extents = {extent}, .kind = *kind});
    }
    parts.decorations.push_back(&underline);
  }
  // No leaf has been made by now if there is no underline, and the run is still untouched.
  if (parts.decorations.empty()) return std::nullopt;
  // The kind is read before the run is emptied, and the run is retired after its attributes have
  // been copied to the pieces. A run of nothing but underlines leaves no pieces.
  const ContentsKind kind = run.GetContentsKind();
  TakeContentElements(run);
  for (ElementList& text : texts) {
    CJXQDFLR_StructureElement& piece =
        NewLeaf(line.context(), StructureType::kSpan, std::move(text), kind, line.element().GetOrientation());
    piece.CopyAttrsFrom(run);
    parts.runs.push_back(&piece);
  }
  Retire(run);
  return parts;
}

// What is left of a row without its underlines.
CJXQDFLR_StructureElement& JoinPieces(const StructureList& pieces) {
  // Needs at least one piece. The first takes over the content of the others in their order, and
  // the others are retired.
  CJXQDFLR_StructureElement& first = *pieces[0];
  if (pieces.size() == 1) return first;
  const ContentsKind kind = first.GetContentsKind();
  ElementList content;
  for (CJXQDFLR_StructureElement* piece : pieces) {
    const ElementList own = TakeContentElements(*piece);
    content.insert(content.end(), own.begin(), own.end());
    if (piece != &first) Retire(*piece);
  }
  first.GetContents().SetChildren(std::move(content), kind, first.GetOrientation());
  return first;
}

}  // namespace

// Goes by exclusion: a leaf of a type not named here counts as a decoration.
bool IsLeafDecorationBlock(const CJXQDFLR_StructureElement& element) {
  return element.IsLeaf() &&
         !IsAnyOf(element, {StructureType::kSpan, StructureType::kLink, StructureType::kActualText,
                            StructureType::kCluster, StructureType::kFormula});
}

// Sorts the child's items without moving them; the child keeps its children. A leaf decoration
// comes back by itself, with no runs.
std::optional<DecorationParts> SeparateDecorationBlocks(CJXQDFLR_StructureElement& child) {
  if (child.IsLeaf()) {
    return IsLeafDecorationBlock(child) ? std::optional<DecorationParts>({{&child}, {}}) : std::nullopt;
  }
  DecorationParts parts;
  for (CJXQDFLR_StructureElement* item : Children(child)) {
    (IsLeafDecorationBlock(*item) ? parts.decorations : parts.runs).push_back(item);
  }
  const auto run_count =
      std::ranges::count_if(parts.runs, [](const auto* item) { return item->Is(StructureType::kSpan); });
  // Exactly one span must remain, so that it is clear which text the decorations belong to. Items
  // of other types may stand beside it among the runs.
  return run_count == 1 && !parts.decorations.empty() ? std::optional(std::move(parts)) : std::nullopt;
}

// Works down through nested rows to the leaves. An empty result means that nothing was cut and the
// run is as before.
std::optional<DecorationParts> CutTextUnderlines(CJXQDFLR_StructureElement& run, DecoratedLine& line) {
  if (!run.Is(StructureType::kSpan)) return std::nullopt;
  if (run.IsLeaf()) return CutLeaf(run, line);
  DecorationParts parts;
  // A copy, because cutting a row may retire it while the loop is still going.
  const StructureList rows(Children(run).begin(), Children(run).end());
  for (CJXQDFLR_StructureElement* row : rows) {
    if (const std::optional<DecorationParts> of_row = CutTextUnderlines(*row, line)) {
      Append(parts.decorations, of_row->decorations);
      // A row of nothing but underlines leaves no text behind and drops out here.
      if (!of_row->runs.empty()) parts.runs.push_back(&JoinPieces(of_row->runs));
    } else {
      parts.runs.push_back(row);
    }
  }
  if (parts.decorations.empty()) return std::nullopt;
  // The old rows are detached first, since some have been retired or replaced by their pieces.
  TakeChildren(run);
  if (parts.runs.size() > 1) {  // rows of text, one of which ends in dots
    // The run takes the remaining rows as its children and becomes the one run returned.
    run.GetContents().SetStructureChildren(std::exchange(parts.runs, {&run}), ContentsKind::kStacked,
                                           run.GetOrientation());
  } else {
    // One row at most is left. It stands as a run by itself: "Total" above "____" gives the row
    // "Total" and one underline.
    Retire(run);
  }
  return parts;
}

}  // namespace layout
