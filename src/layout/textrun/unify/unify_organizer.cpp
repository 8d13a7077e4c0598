/*
 * Splits the text runs of a line so that characters printed over each other stand in runs of their
 * own. For each leaf run the non-blank characters are gathered in reading order, overlapping ones
 * are formed into units, and the run is replaced by one leaf for each unit. Characters hidden in
 * the ground's colour are set aside before the units are formed and put back afterwards. A run
 * that needs no split may still be marked as a plain text run that has the line's rotation.
 * Merging of pieces comes last, when every run has been handled.
 */
#include "layout/textrun/unify/unify_organizer.h"

#include <unordered_map>

#include "layout/elements/text/text_cuts.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/textrun/unify/character_units.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// In reading order. None when the run holds anything but text.
std::vector<RunChar> CollectRunChars(const Element& run, const ReadingFrame& frame) {
  // An upper bound, since blanks are counted here and skipped below; it lets the vector allocate
  // once.
  size_t most = 0;
  for (CJXQDFLR_ContentElement* element : Content(run)) {
    // One element that is not text empties the whole result, which UnifyTextRun takes as a sign to
    // leave the run alone.
    if (!AsTextElement(element)) return {};
    most += element->GetCharIntRange().Length();
  }
  std::vector<RunChar> characters;
  characters.reserve(most);
  for (CJXQDFLR_ContentElement* element : Content(run)) {
    CJXQDFLR_TextElement* text = AsTextElement(element);
    CJXQDFLR_FontUtils& fonts = text->GetFontUtils();
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    for (int i = range.begin; i < range.end; ++i) {
      const int code = text->GetCharCode(i);
      if (fonts.IsBlank(text->GetTextObject(), i)) continue;
      const CJXQDFLR_Rect box =
          frame.rotation() ? text->GetCharRotatedBBox(i, *frame.rotation()) : text->GetCharBBox(i);
      characters.push_back(
          {text, i, code, text->GetCharCodePoint(i), text->GetPageObjectIndex(), frame.Turn(box)});
    }
  }
  const auto left = [](const RunChar& c) { return c.box.left; };
  // The sort is stable, so characters with the same left edge keep the order of the run's
  // contents.
  if (!std::ranges::is_sorted(characters, {}, left)) std::ranges::stable_sort(characters, {}, left);
  return characters;
}

bool AnyOverlap(const std::vector<RunChar>& characters) {
  // Needs characters ordered by left edge. Starting at minus infinity, the first character never
  // overlaps. Boxes that merely touch do not count: 0 to 5 followed by 5 to 9 is no overlap, 0 to
  // 5 followed by 4 to 9 is.
  float end = -std::numeric_limits<float>::infinity();
  return std::ranges::any_of(characters, [&](const RunChar& c) {
    const bool overlaps = c.box.left < end;
    end = std::fmax(end, c.box.right);
    return overlaps;
  });
}

// One run for each unit. Blanks between two units go.
void RebuildRunFromUnits(LineEdit& line, Element& run, const std::vector<CharUnit>& units) {
  struct Placed {
    int index;
    size_t unit;
  };
  // Turns the units inside out: for each text, which of its characters went to which unit.
  std::unordered_map<const CJXQDFLR_ContentElement*, std::vector<Placed>> places;
  for (size_t unit = 0; unit < units.size(); ++unit) {
    for (const RunChar& c : units[unit].characters) places[c.text].push_back({c.index, unit});
  }
  std::vector<ElementList> contents(units.size());
  // Kept across elements, so a piece with no placed character at or after its start joins the unit
  // that was filled last.
  size_t last = 0;
  for (CJXQDFLR_ContentElement* element : ElementList(Content(run).begin(), Content(run).end())) {
    std::vector<Placed>& in_text = places[element];
    std::ranges::sort(in_text, {}, &Placed::index);
    std::vector<int> cuts;
    for (size_t i = 1; i < in_text.size(); ++i) {
      // Characters of a unified unit are cut out one by one, others only where the unit changes.
      // If indices 0 and 1 are in a normal unit, 2 in a unified one and 3 in the next, the cuts
      // are 2 and 3.
      const bool is_unified = units[in_text[i].unit].kind == UnitKind::kUnify;
      if (is_unified || in_text[i].unit != in_text[i - 1].unit) cuts.push_back(in_text[i].index);
    }
    for (CJXQDFLR_ContentElement* piece : CutTextAt(*AsTextElement(element), cuts)) {
      // A piece may begin with a blank, which has no place; the first placed character from there
      // on decides its unit.
      const auto found =
          std::ranges::lower_bound(in_text, piece->GetCharIntRange().begin, {}, &Placed::index);
      if (found != in_text.end()) last = found->unit;
      contents[last].push_back(piece);
    }
  }

  // Indexed by the value of UnitKind, so the two must keep the same order.
  constexpr ContentsKind kKinds[] = {ContentsKind::kUnified, ContentsKind::kContent, ContentsKind::kTextRun};
  StructureList runs;
  for (size_t unit = 0; unit < units.size(); ++unit) {
    if (contents[unit].empty()) continue;
    // Readers take the last element of a unified run, so there it has to be the one painted last.
    // Normal units keep the order of the old run.
    if (units[unit].kind != UnitKind::kNormal) SortInPaintingOrder(contents[unit]);
    runs.push_back(&NewLeaf(line.context(), run.GetType(), std::move(contents[unit]),
                            kKinds[static_cast<int>(units[unit].kind)], run.GetOrientation()));
    runs.back()->CopyAttrsFrom(run);
  }
  line.Replace(run, runs);
  // The new leaves hold these elements now, so the old run gives them up before it is retired.
  TakeContentElements(run);
  Retire(run);
}

// Each character may become an element of its own, which takes as much memory as many visits take time.
bool MayCutIntoCharacters(LineEdit& line, size_t count) {
  // Fifty characters cost 10000 units of the budget. When it does not allow that, the run stays
  // unsplit.
  constexpr int64_t kWorkPerCharacter = 200;
  return line.context().budget.Spend(kWorkPerCharacter * static_cast<int64_t>(count));
}

void UnifyTextRun(LineEdit& line, Element& run) {
  const BlockOrientation orientation{line.element.GetOrientation().GetRotation(),
                                     run.GetOrientation().GetWritingDirection()};
  if (run.GetOrientation() == BlockOrientation(BlockRotation::kUpright, WritingDirection::kRightToLeft))
    return;
  const ReadingFrame frame(line.frame.rotation() ? orientation.Unturned() : orientation,
                           line.frame.rotation());
  std::vector<RunChar> characters = CollectRunChars(run, frame);
  if (characters.empty()) return;

  std::vector<CharUnit> units;
  // Without an overlap the units stay empty, so no kind is found below and the run can at most be
  // marked anew.
  if (AnyOverlap(characters)) {
    const std::vector<RunChar> hidden = TakeHiddenCharacters(line, BoxOf(run), characters);
    units = FormUnits(characters, frame);
    if (!hidden.empty()) PlaceHiddenCharacters(hidden, units);
  }
  const auto has = [&](UnitKind kind) { return std::ranges::count(units, kind, &CharUnit::kind) > 0; };
  // Packed characters are split off only when normal ones share the run. A run of packed units
  // alone matches neither branch and stays as it is.
  if (has(UnitKind::kUnify) || (has(UnitKind::kRawPacked) && has(UnitKind::kNormal))) {
    if (MayCutIntoCharacters(line, characters.size())) RebuildRunFromUnits(line, run, units);
  } else if (!has(UnitKind::kRawPacked) &&
             (run.GetContentsKind() != ContentsKind::kTextRun || run.GetOrientation() != orientation)) {
    run.GetContents().SetChildren(TakeContentElements(run), ContentsKind::kTextRun, orientation);
  }
}

}  // namespace

void CJXQDFLR_TextRun_UnifyOrganizer::Process(LineEdit& line) {
  if (line.element.GetOrientation().GetRotation() == BlockRotation::kOblique) return;
  const size_t count = line.children.size();
  const bool has_scripts = line.OldTraits() & (kClusterScripts | kRightToLeft);
  // A copy of the list, because UnifyTextRun replaces children of the line while the loop runs.
  for (Element* run : StructureList(line.children)) {
    if (!run->IsLeaf() || run->Is(StructureType::kFormula) || run->Is(StructureType::kCluster)) continue;
    if (has_scripts && (IsThaiTextBlock(*run) || IsArabicTextBlock(*run))) continue;
    UnifyTextRun(line, *run);
  }
  // More children than before means that a run was split, and the new ones have to be put in
  // order.
  if (line.children.size() > count) line.Sort();
  MergeTextPieceRuns(line);
}

}  // namespace layout
