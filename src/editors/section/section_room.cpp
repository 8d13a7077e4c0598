// What stands around a text on its page, and how the text keeps clear of it.

#include <algorithm>
#include <cmath>
#include <utility>

#include "editors/section/annotations_on_text.h"
#include "editors/section/controller/page_items.h"
#include "editors/section/controller/section_controller.h"
#include "editors/section/lone_lines.h"
#include "editors/section/room_below/box_relations.h"
#include "editors/section/room_below/find_room.h"
#include "editors/section/room_below/neighbours.h"
#include "editors/section/room_below/table_around.h"
#include "editors/section/room_beside.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/edit/row_texts.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_turns.h"
#include "pdf/sdk/page_view.h"

using Section = CJXQPDF_PageSectionEdit;
using editors::Neighbour;

editors::TextsAround Section::GetTextsAround() const {
  editors::TextsAround around = controller_ ? controller_->GetTextsAround(*this)
                                : observer_ ? observer_->GetTextsAround(*this)
                                            : editors::TextsAround{};
  for (const CJXQPDF_PageObject* const object : loan_.GetAll()) around.objects.insert(object);
  return around;
}

std::vector<Neighbour> Section::GetNeighbours() const {
  std::vector<Neighbour> neighbours = editors::NeighboursOn(*page_view_, GetTextsAround());
  std::erase_if(neighbours, [&](const Neighbour& neighbour) {
    return bullets_.Has(neighbour.key) || lines_on_words_.Has(neighbour.key) || TakesAlong(neighbour.key);
  });
  // A frame or ground that also holds this text follows none of the others in it.
  CJXQ_FloatRect text = GetTurnedBox().ToPage().TransformRect(GetOldBox());
  text.Inflate(-editors::kTouching, -editors::kTouching);
  for (Neighbour& neighbour : neighbours)
    if (neighbour.path && neighbour.on_page.ContainsRect(text))
      neighbour.is_shared = std::exchange(neighbour.follows, nullptr) != nullptr;
  std::ranges::stable_partition(neighbours, [](const Neighbour& neighbour) { return !neighbour.follows; });
  return neighbours;
}

// ---- What belongs to the text ----

void Section::FindCompanions() {
  if (!page_view_ || !GetPDFPage() || GetAnnot() || is_vertical_ || edit_.GetTotalWords() <= 0) return;
  // Once the words were changed or dragged elsewhere, they may have reached those of others.
  const bool may_reach_others =
      edit_.CanUndo() || edit_.CanRedo() || (knows_companions_ && (modified_ || WasMoved()));
  if (!may_reach_others) {
    knows_companions_ = true;
    const editors::TurnedBox box = GetTurnedBox();
    bullets_.Find(edit_.GetVariableText(), box, *GetPDFPage(), loan_.GetAll(), word_marks_);
    lines_on_words_.Find(edit_.GetVariableText(), box, *GetPDFPage(), GetTextsAround().objects, word_marks_);
  }
  FindAnnotationsOnText();
}

std::vector<pdf::AnnotPtr> Section::GetAnnotationsOnText() const {
  std::vector<pdf::AnnotPtr> found;
  if (!page_view_ || !GetPDFPage() || GetAnnot() || is_vertical_ || edit_.GetTotalWords() <= 0) return found;
  const CJXQPDF_AnnotList* const annotations = page_view_->GetAnnotList();
  if (!annotations) return found;
  const Neighbour text{
      .key = this, .on_page = GetTurnedBox().ToPage().TransformRect(GetContentRect()), .move = {}};
  std::ranges::copy_if(annotations->GetAnnots(), std::back_inserter(found), [&](const pdf::AnnotPtr& annot) {
    const CJXQ_ByteString kind = AnnotGetSubtype(*annot);
    return kind != "Popup" && kind != "Widget" &&
           editors::TextUnder(AnnotGetRectFromDict(*annot), {&text, 1});
  });
  return found;
}

void Section::FindAnnotationsOnText() {
  // While a change is undone, what stands around may have moved back already, and the text not yet.
  if (page_view_ && page_view_->GetEnvironment().GetPageTurns().PlaysUndo()) return;
  for (const pdf::AnnotPtr& annot : GetAnnotationsOnText()) {
    if (reached_.contains(&annot->GetDict()) || (observer_ && observer_->BelongsToOther(*this, *annot)))
      continue;
    if (!annotations_on_text_)
      annotations_on_text_ =
          std::make_unique<editors::AnnotationsOnText>(edit_.GetVariableText(), word_marks_);
    annotations_on_text_->Add(annot, GetTurnedBox());
  }
}

bool Section::TakesAlong(const void* annotation) const {
  return annotations_on_text_ && annotations_on_text_->Has(annotation);
}

void Section::TakeCompanionsAlong() {
  if (!GetPDFPage()) return;
  const bool have_bullets_moved =
      bullets_.Follow(edit_.GetVariableText(), GetTurnedBox(), *GetPDFPage(), word_marks_);
  const bool have_lines_changed =
      lines_on_words_.Follow(edit_.GetVariableText(), GetTurnedBox(), *GetPDFPage());
  if (have_bullets_moved || have_lines_changed) RepaintPageArea(page_view_, {}, 0);
  if (annotations_on_text_) {
    annotations_on_text_->Follow(GetTurnedBox(), [&](CJXQPDF_Annot& annot, const CJXQ_FloatRect& area) {
      editors::TellAnnotationMoved(*page_view_, annot);
      RepaintPageArea(page_view_, area, 0);  // it may reach beyond the text
    });
  }
  reached_.clear();
  for (const pdf::AnnotPtr& annot : GetAnnotationsOnText())
    if (!TakesAlong(&annot->GetDict())) reached_.insert(&annot->GetDict());
}

int Section::CountLines() const { return edit_.GetVariableText().CountRows(); }

// ---- Room below ----

float Section::GetOutgrowth() const {
  constexpr float kRounding = 1;
  const float growth = edit_.GetPlateRect().bottom - edit_.GetContentRect().bottom;
  return !IsDeleted() && growth > kRounding ? growth : 0;
}

// The box that the text has had, with its present width.
CJXQ_FloatRect Section::GetOldBox() const {
  const CJXQ_FloatRect content = GetContentRect(), plate = edit_.GetPlateRect();
  return {content.left, content.right, plate.bottom, plate.top};
}

editors::Surroundings Section::GetSurroundings(std::span<const Neighbour> neighbours) const {
  editors::Surroundings around = room_below_.GetSurroundings(
      neighbours, GetOldBox(), GetTurnedBox().FromPage(), GetPDFPage()->GetBBox());
  around.line_height = GetContentRect().Height() / static_cast<float>(std::max(CountLines(), 1));
  return around;
}

// Returns whether a line that has become longer than `old_right` has reached something beside the text.
bool Section::CoversNeighbour(float old_right) {
  constexpr float kTouching = 1, kSharedHeight = 0.25f;
  const CJXQ_FloatRect plate = edit_.GetPlateRect();
  const float right = GetContentRect().right;
  if (right < old_right + kTouching || right < std::min(plate.right, plate.left + free_width_) + kTouching)
    return false;
  const std::vector<CJXQPVT_Line> lines = pdf::LinesOf(edit_.GetVariableText());
  const CJXQ_Matrix from_page = GetTurnedBox().FromPage();
  return std::ranges::any_of(GetNeighbours(), [&](const Neighbour& neighbour) {
    const CJXQ_FloatRect rect = neighbour.BoxIn(from_page);
    return !neighbour.follows && rect.left > old_right - kTouching &&
           std::ranges::any_of(lines, [&](const CJXQPVT_Line& line) {
             const CJXQ_FloatRect box = {line.x, line.x + line.width, line.y + line.descent,
                                         line.y + line.ascent};
             return box.right > rect.left + kTouching && box.VerticalOverlapAtLeast(rect, kSharedHeight);
           });
  });
}

// Letters that stand in from another font may be taller. A new line of them stands around the place where it
// was begun all the same, as between the rules of a form.
static void CentreNewLine(Section& section, float growth) {
  CJXQ_Edit& edit = section.GetEdit();
  CJXQ_FloatRect plate = edit.GetPlateRect();
  const bool is_new = !section.GetAnnot() && section.GetOpenedFrom().lines.empty();
  const auto is_larger = [&](const CJXQPVT_Word& word) { return word.font_size > plate.Height(); };
  if (!is_new || growth == 0 || edit.GetVariableText().CountRows() > 1 ||
      std::ranges::any_of(edit.GetAllWords(), is_larger))
    return;
  plate.Inflate(0, growth / 2);
  edit.SetPlateRect(plate, /*paint=*/true);
}

void Section::MakeRoomBelow() {
  TakeCompanionsAlong();
  const CJXQPDF_Page* const page = GetPDFPage();
  if (!page || GetAnnot() || IsComposing() || !pushes_) return;
  CentreNewLine(*this, GetOutgrowth());
  const float old_right = std::exchange(right_, GetContentRect().right);
  const bool covers_neighbour = CoversNeighbour(old_right);
  if (MakeRoomFor(GetOutgrowth()) && !covers_neighbour) return;
  environment_->GetHost().HostTextLacksRoom(page_view_->PageViewGetPageIndex());
}

// In a row, the rules to write on stay beside their texts, unless new lines run over them. Those of a table
// touch others that stand upright.
static void KeepRulesOfRow(CJXQPDF_VariableText& text, const CJXQ_FloatRect& box,
                           std::span<const CJXQ_FloatRect> neighbours, editors::PushedDown& down) {
  constexpr float kBelowLetters = 3;
  const auto is_crossed = [&](const CJXQ_FloatRect& rule) {
    auto it = text.GetIterator();
    do {
      const std::optional<CJXQPVT_Line> line = it.GetLine();
      if (line && line->y < box.bottom && line->x < rule.right && box.left + line->width > rule.left)
        return true;
    } while (it.NextLine());
    return false;
  };
  const auto is_of_table = [&](CJXQ_FloatRect rule) {
    rule.Inflate(editors::kRuleReach, editors::kRuleReach);
    return std::ranges::any_of(neighbours, [&](const CJXQ_FloatRect& other) {
      return other.Width() < editors::kThickestRule && other.Height() > editors::kThickestRule &&
             other.Overlaps(rule);
    });
  };
  for (size_t i = 0; i < neighbours.size(); ++i) {
    const CJXQ_FloatRect& rule = neighbours[i];
    const bool is_in_row = rule.Height() < editors::kThickestRule && rule.left > box.left &&
                           rule.right < box.right && rule.top > box.bottom - kBelowLetters;
    if (down.distances[i] > 0 && is_in_row && !is_crossed(rule) && !is_of_table(rule)) down.distances[i] = 0;
  }
}

// Returns whether there is enough.
bool Section::MakeRoomFor(float growth) {
  const float old_growth = std::exchange(room_below_.growth, growth);
  if (growth == old_growth) return true;

  const CJXQ_FloatRect& page = GetPDFPage()->GetBBox();
  const std::vector<Neighbour> neighbours = GetNeighbours();
  const CJXQ_Matrix from_page = GetTurnedBox().FromPage();
  const editors::Surroundings around = GetSurroundings(neighbours);
  const std::optional<editors::DrawnTable> table = editors::FindGrowingTable(around);
  const editors::DrawnTable* const growing = table ? &*table : nullptr;
  editors::PushedDown down = editors::FindRoomBelow(around, growing, growth);
  if (!growing) KeepRulesOfRow(edit_.GetVariableText(), around.text, around.rects, down);
  if (room_below_.Move(neighbours, down, growing, around.text, GetTurnedBox().ToPage(), *pushes_))
    RepaintPageArea(page_view_, {}, 0);
  return growth < old_growth ||
         (down.has_room && GetContentRect().bottom >= from_page.TransformRect(page).bottom);
}

void Section::RepeatPushes(const editors::Pushes& pushes, bool back) {
  TakeCompanionsAlong();
  if (!is_in_cell_) CentreNewLine(*this, GetOutgrowth());
  room_below_.growth = GetOutgrowth();
  if (pushes.empty() || !GetPDFPage()) return;
  room_below_.Repeat(GetNeighbours(), pushes, back);
  RepaintPageArea(page_view_, {}, 0);
}

// ---- Room beside ----

// Whether another text or a drawing stands in a gap of a line, such as the sign of a formula. Rules, frames
// and fields are there in forms and tables, too.
bool Section::IsFilled(const CJXQ_FloatRect& gap) const {
  if (is_vertical_ || GetAnnot() || !GetPDFPage()) return false;
  const float overlap = gap.Height() / 4;
  const auto is_in_gap = [&](const CJXQ_FloatRect& rect) {
    return rect.left > gap.left - overlap && rect.right < gap.right + overlap &&
           rect.bottom < gap.top - overlap && rect.top > gap.bottom + overlap;
  };
  const std::vector<Neighbour> neighbours = GetNeighbours();
  const editors::Surroundings around = GetSurroundings(neighbours);
  for (size_t i = 0; i < around.rects.size(); ++i) {
    const bool may_fill = neighbours[i].is_text || neighbours[i].is_image;
    if (may_fill && neighbours[i].has_ink && is_in_gap(around.rects[i])) return true;
  }
  return std::ranges::any_of(around.drawings, is_in_gap);
}

// Text that has no room on its page, above what follows it, draws its lines closer.
void Section::StayOnPage() {
  if (is_vertical_ || is_in_cell_ || GetAnnot() || !GetPDFPage()) return;
  const CJXQ_FloatRect plate = edit_.GetPlateRect();
  const CJXQ_Matrix from_page = GetTurnedBox().FromPage();
  const CJXQ_FloatRect page = from_page.TransformRect(GetPDFPage()->GetBBox());
  const std::vector<Neighbour> drawings = editors::DrawingsOn(*GetPDFPage());
  const std::optional<float> bar = editors::FindFootBar(drawings, plate, from_page, page);
  float lowest = std::max(page.bottom + editors::kLeastMargin, bar.value_or(page.bottom));
  editors::Surroundings around = GetSurroundings(GetNeighbours());
  if (!editors::FindGrowingTable(around)) {
    // Text may run over ornaments in the corners of the paper.
    for (size_t i = around.text_count; i < around.rects.size(); ++i)
      if (editors::RisesFromPaperEdge(around.rects[i], around.floors)) around.rects[i] = around.text;
    // What follows goes to the edge of the paper only if that is not enough.
    const float most = page.Height();
    const float room =
        most - editors::FindRoomBelow(around, nullptr, most, editors::Depth::LeastMargin).missing;
    lowest = std::max(lowest, plate.bottom - room);
  }
  edit_.GetVariableText().SetDepth(plate.top - std::min(plate.bottom, lowest));
}

editors::TextOnPage Section::LookAround(RunsOn runs_on) {
  const CJXQ_FloatRect plate = edit_.GetPlateRect();
  const bool is_new = edit_.GetTotalWords() <= 0;
  const CJXQ_FloatRect box =
      is_new ? CJXQ_FloatRect{plate.left, plate.left, plate.bottom, plate.top} : edit_.GetContentRect();
  const int line_count = is_new ? 1 : CountLines();
  const CJXQ_Matrix from_page = GetTurnedBox().FromPage();
  std::vector<Neighbour> neighbours = GetNeighbours();
  editors::Surroundings around = GetSurroundings(neighbours);
  editors::TextOnPage text = {.edit = edit_,
                              .runs_on = runs_on,
                              .plate = plate,
                              .is_new = is_new,
                              .box = box,
                              .line_count = line_count,
                              .line_height = box.Height() / static_cast<float>(line_count),
                              .page = *GetPDFPage(),
                              .from_page = from_page,
                              .page_box = from_page.TransformRect(GetPDFPage()->GetBBox()),
                              .own_objects = loan_.GetAll(),
                              .neighbours = std::move(neighbours),
                              .around = std::move(around)};
  text.margins = editors::MarginsOf(box, TextsOf(text.around), text.page_box);
  text.table = editors::FindTableAround(text.around);
  if (text.IsSingleLineInCell() && editors::EndsUnseen(*text.table, box, text.neighbours, from_page)) {
    // Nobody sees these grounds, so the line may run over them.
    for (const size_t i : text.table->paths) {
      if (!text.neighbours[i].IsWhiteGround()) continue;
      text.neighbours[i].has_ink = false;
      text.around.edges[i].clear();
    }
    text.table = editors::FindTableAround(text.around);
  }
  return text;
}

void Section::EndBeforeNeighbours() {
  right_ = GetContentRect().right;
  const RunsOn runs_on = std::exchange(runs_on_, RunsOn::Nothing);
  if (runs_on == RunsOn::Nothing || opening_ || is_vertical_ || GetAnnot() || !GetPDFPage()) return;
  const editors::TextOnPage text = LookAround(runs_on);
  edit_.GetVariableText().SetRoomAbove(editors::FindRoomAbove(text.around, text.page_box));

  const std::optional<pdf::TextAlignment> on_page = editors::AlignmentOnPage(text);
  const editors::RoomBeside room = editors::FindRoomBeside(text, on_page);
  if (!editors::AlignInRoom(text, room, on_page)) RunOnIn(room, text);
}

std::optional<CJXQ_FloatRect> Section::GetColumn(const CJXQ_FloatRect& box) {
  if (is_in_cell_ || is_vertical_ || !opened_from_.lines.empty() || !GetPDFPage()) return std::nullopt;
  editors::TextOnPage text = LookAround(RunsOn::Lines);
  text.plate.right = text.page_box.right;
  const editors::RoomBeside room = editors::FindRoomBeside(text, std::nullopt);
  const editors::Margins margins = editors::MarginsOf(box, {}, {room.begin, room.end, box.bottom, box.top});
  return editors::ColumnAround(box, {margins.left, room.end});
}

// Returns by how much the letters of a line stand closer than their font sets them, as kerning has it. What
// is typed in their place is wider by that.
static float WidthLostToKerning(CJXQ_Edit& edit) {
  constexpr float kMost = 0.02f;  // of the font size, for each letter; tighter ones are meant to be
  float width = 0;
  for (const CJXQPVT_Word& word : edit.GetAllWords()) {
    const float lost = -word.props.extra_advance;
    if (word.character != u' ') width += std::clamp(lost, 0.0f, kMost * word.font_size);
  }
  return width;
}

// Lines that run on get a plate that ends with their room.
void Section::RunOnIn(const editors::RoomBeside& room, const editors::TextOnPage& text) {
  const CJXQ_FloatRect& plate = text.plate;
  free_width_ = room.end - plate.left;
  if (text.runs_on == RunsOn::Words) return edit_.SetWordRoom(free_width_);
  // A long word may run over a rule, but not over the next text.
  edit_.SetWordRoom(text.line_count > 1 ? 0 : room.next_text - plate.left);
  if (text.runs_on == RunsOn::LinesToTheLeft) {
    if (room.begin < plate.left)
      edit_.SetPlateRect({room.begin, plate.right, plate.bottom, plate.top}, /*paint=*/true);
    return;
  }
  // Where no second line fits either, a single one may as well run on.
  const bool can_grow = text.table && !editors::IsFrameOfPage(text.table->cell, text.page_box);
  const float lowest = editors::FloorUnder(text.box, text.around.floors, {}, editors::Depth::LeastMargin).y;
  const bool has_room =
      text.box.bottom - text.line_height / 2 >= lowest &&  // it may draw closer
      editors::FindRoomBelow(text.around, can_grow ? &*text.table : nullptr, text.line_height).has_room;
  if (room.end == plate.right || (text.line_count == 1 && !has_room)) return;
  constexpr float kLeastNewLine = 4;  // in heights of the line
  const float kerned = text.line_count == 1 ? WidthLostToKerning(edit_) : 0;
  const float least_end = text.is_new ? text.box.left + kLeastNewLine * text.line_height
                                      : text.box.right + kerned + editors::kRoundedPlaces;
  const float end = std::max(room.end, least_end);
  if (end < plate.right) edit_.SetPlateRect({plate.left, end, plate.bottom, plate.top}, /*paint=*/true);
}
