#include "editors/section/room_beside.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <limits>
#include <numeric>
#include <ranges>

#include "editors/section/moving.h"
#include "editors/section/room_below/box_relations.h"
#include "pdf/edit/row_texts.h"
#include "pdf/edit/text_slice.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"

namespace editors {
namespace {

constexpr float kBlank = 0.25f;  // its width, in heights of a line

// ---- In a cell ----

// Of a striped table only the row may be known: then all texts between its sides are of the column.
bool IsRow(const DrawnTable& table) { return table.rect.Height() < table.cell.Height() + kRuleReach; }

// How close the texts of a column come to the rules at its sides. Those that only stand in a wide column tell
// nothing.
float MarginOfColumn(const Surroundings& around, const DrawnTable& table, float widest, float usual) {
  constexpr float kTouching = 0.5f;
  float margin = widest;
  const auto measure = [&](const CJXQ_FloatRect& text) {
    const float room = std::min(text.left - table.cell.left, table.cell.right - text.right);
    if (room >= kTouching) margin = std::min(margin, room);
  };
  const bool is_row = IsRow(table);
  measure(around.text);
  for (const CJXQ_FloatRect& text : TextsOf(around)) {
    if (is_row || (text.bottom > table.rect.bottom && text.top < table.rect.top)) measure(text);
  }
  return margin < widest ? margin : usual;
}

// Whether a number stands in the middle of a narrow cell, rather than behind a usual padding.
bool IsCentredNumber(const CJXQ_FloatRect& cell, const CJXQ_FloatRect& line) {
  constexpr float kSame = 1, kWidestPadding = 0.67f;  // the latter in heights of the line
  const float before = line.left - cell.left, behind = cell.right - line.right;
  return std::abs(before - behind) < kSame && before > kWidestPadding * line.Height() &&
         before + behind > line.Width();
}

// Whether a line stands in the middle of something. Many programs centre it with a blank behind its last
// word.
bool HasMiddleAt(float x, const CJXQ_FloatRect& line) {
  constexpr float kSame = 1.5f;
  const float offset = x - line.Center().x;
  return offset > -kSame && offset < kSame + kBlank * line.Height() / 2;
}

// Whether two lines only share their middle.
bool AreCentred(const CJXQ_FloatRect& line, const CJXQ_FloatRect& other) {
  constexpr float kSameInk = 1.5f;
  return HasMiddleAt(other.Center().x, line) && std::abs(other.left - line.left) > kSameInk &&
         std::abs(other.Center().x - line.Center().x) < std::abs(other.right - line.right);
}

// How a single line stands in the room that its cell has. `column` holds the texts above and below it there.
pdf::TextAlignment AlignmentIn(float begin, float end, const CJXQ_FloatRect& cell, const CJXQ_FloatRect& line,
                               std::span<const CJXQ_FloatRect> column) {
  constexpr float kSame = 1, kSameInk = 1.5f;
  constexpr int kFewestInColumn = 2;
  const float before = line.left - begin, behind = end - line.right;
  const bool is_in_middle = std::abs(before - behind) < kSame;
  // Long lines stand in the middle by chance, and numbers are too short for their margins to tell.
  int begin_there = 0, are_centred = 0;
  for (const CJXQ_FloatRect& other : column) {
    const bool begins = std::abs(other.left - line.left) < kSameInk;
    const bool is_centred = HasMiddleAt(other.Center().x, line);
    begin_there += begins && !is_centred;
    are_centred += is_centred && !begins;
  }
  if (is_in_middle && begin_there != are_centred && std::max(begin_there, are_centred) >= kFewestInColumn)
    return begin_there > are_centred ? pdf::TextAlignment::Left : pdf::TextAlignment::Centre;
  if (IsCentredNumber(cell, line)) return pdf::TextAlignment::Centre;
  if (before < line.Height()) return pdf::TextAlignment::Left;
  const auto is_centred_with = [&](const CJXQ_FloatRect& other) { return AreCentred(line, other); };
  if (begin_there == 0 && std::ranges::count_if(column, is_centred_with) >= kFewestInColumn)
    return pdf::TextAlignment::Centre;
  if (is_in_middle) return pdf::TextAlignment::Centre;
  return behind < kSame ? pdf::TextAlignment::Right : pdf::TextAlignment::Left;
}

// Lines that fill their plate are aligned to the left even if the others are not.
pdf::TextAlignment AlignmentOf(const CJXQPDF_VariableText& text) {
  pdf::TextAlignment alignment = pdf::TextAlignment::Left;
  for (int i = 0; i < text.GetSectionCount() && alignment == pdf::TextAlignment::Left; ++i)
    alignment = text.GetSecProps(i).value_or(CJXQPVT_SecProps{}).alignment;
  return alignment;
}

// How wide a line can be that is aligned as the text is.
float WidthBetween(float begin, float end, const CJXQ_FloatRect& text, pdf::TextAlignment alignment) {
  const float centre = text.Center().x;
  return alignment == pdf::TextAlignment::Centre  ? 2 * std::min(centre - begin, end - centre)
         : alignment == pdf::TextAlignment::Right ? text.right - begin
                                                  : end - text.left;
}

// Gives centred text, or that set to the right, the room between `begin` and `end`. Its lines stay where they
// are. Returns false, and nothing happens, if they would end elsewhere.
bool FillCell(CJXQ_Edit& edit, float begin, float end, pdf::TextAlignment alignment) {
  using enum pdf::TextAlignment;
  const bool is_centred = alignment == Centre;
  CJXQPDF_VariableText& content = edit.GetVariableText();
  std::vector<pdf::SectionLook> looks;
  for (int i = 0; i < content.GetSectionCount(); ++i) looks.push_back(content.GetSectionLook(i));
  const std::vector<CJXQPVT_Line> lines = pdf::LinesOf(content);
  const auto props_of = [](const CJXQPVT_Line& line, std::vector<pdf::SectionLook>& all) {
    pdf::SectionLook& look = all[line.line_place.section];
    const bool has_props = look.info.sec_props && line.line_place.line < std::ssize(look.line_props);
    return has_props ? &look.line_props[line.line_place.line] : nullptr;
  };
  const auto end_of = [&](const CJXQPVT_Line& line) {
    const CJXQPVT_LineProps* const props = props_of(line, looks);
    if (!props) return line.x + line.width;
    const bool was_right = looks[line.line_place.section].info.sec_props->alignment == Right;
    return line.x + line.width - props->indent - (was_right ? props->offset : 0);
  };

  const CJXQ_FloatRect text = edit.GetContentRect(), old_plate = edit.GetPlateRect();
  const float before = std::max(text.left - begin, 0.0f), behind = std::max(end - text.right, 0.0f);
  CJXQ_FloatRect plate = {text.left - before, text.right, old_plate.bottom, old_plate.top};
  if (is_centred) {
    plate.left = text.left - std::min(before, behind);
    plate.right = text.right + std::min(before, behind);
  }
  plate.Inflate(kRoundedPlaces, 0);
  // Where all lines end at one place, that is the end of the box.
  if (!is_centred && !lines.empty()) plate.right = std::ranges::max(lines | std::views::transform(end_of));

  std::vector<pdf::SectionLook> new_looks = looks;
  for (const CJXQPVT_Line& line : lines) {
    CJXQPVT_LineProps* const props = props_of(line, new_looks);
    if (!props) continue;
    const float line_end = end_of(line);
    new_looks[line.line_place.section].info.sec_props->alignment = alignment;
    props->indent = 0;
    props->offset = is_centred ? plate.Center().x - std::midpoint(line.x, line_end) : plate.right - line_end;
  }
  const auto set = [&](const CJXQ_FloatRect& rect, const std::vector<pdf::SectionLook>& all) {
    for (int i = 0; i < std::ssize(all); ++i) content.SetSectionLook(i, all[i]);
    edit.SetPlateRect(rect, /*paint=*/true);
  };
  set(plate, new_looks);
  if (std::ranges::equal(pdf::LinesOf(content), lines, {}, &CJXQPVT_Line::line_end, &CJXQPVT_Line::line_end))
    return true;
  set(old_plate, looks);
  return false;
}

// ---- On the page ----

constexpr float kSeveralLines = 1.7f;  // is higher than a line by so much
constexpr float kSameMargin = 1.5f;    // margins are those of texts, by their ink

// Two justified paragraphs tell where the column of a line ends; infinite without them.
float EndOfColumn(const CJXQ_FloatRect& line, const Surroundings& around) {
  std::vector<float> ends;
  for (const CJXQ_FloatRect& other : TextsOf(around)) {
    if (std::abs(other.left - line.left) < kSameMargin && other.right > line.right &&
        other.Height() > kSeveralLines * line.Height())
      ends.push_back(other.right);
  }
  std::ranges::sort(ends, std::greater());
  const bool is_justified = ends.size() > 1 && ends[0] - ends[1] < kSameMargin;
  return is_justified ? ends[0] : std::numeric_limits<float>::infinity();
}

bool StandsFurtherIn(const Margins& margins, const CJXQ_FloatRect& line) {
  return line.left - margins.left > line.Height();
}

// Whether others begin where a line does, and end elsewhere.
bool OnlyBeginsWithOthers(const CJXQ_FloatRect& line, std::span<const CJXQ_FloatRect> texts) {
  return std::ranges::any_of(texts, [&](const CJXQ_FloatRect& other) {
    return std::abs(other.left - line.left) < kSameMargin && std::abs(other.right - line.right) > kSameMargin;
  });
}

// The next texts above and below that share some of the width, unless they are far away. Those of the same
// place and width tell nothing about their alignment, such as the same word in a column.
std::vector<CJXQ_FloatRect> NextTexts(const CJXQ_FloatRect& line, std::span<const CJXQ_FloatRect> texts) {
  constexpr float kFarthest = 10;  // in heights of the line
  std::optional<CJXQ_FloatRect> above, below;
  for (const CJXQ_FloatRect& text : texts) {
    if (text.right <= line.left || text.left >= line.right) continue;
    if (std::abs(text.left - line.left) < kSameMargin && std::abs(text.right - line.right) < kSameMargin)
      continue;
    if (text.Center().y > line.top && (!above || text.bottom < above->bottom)) above = text;
    if (text.Center().y < line.bottom && (!below || text.top > below->top)) below = text;
  }
  std::vector<CJXQ_FloatRect> next;
  if (above && above->bottom - line.top < kFarthest * line.Height()) next.push_back(*above);
  if (below && line.bottom - below->top < kFarthest * line.Height()) next.push_back(*below);
  return next;
}

// A title in the middle of the page, of its text, or of what stands above or below it, rather than a line
// that begins at the left.
bool IsCentredBetween(const Margins& margins, const CJXQ_FloatRect& page, const CJXQ_FloatRect& line,
                      const Surroundings& around) {
  // Long lines, and those at the margin, stand nearly in the middle by chance.
  constexpr float kLong = 0.85f;  // of the width between the margins
  const bool has_to_be_exact =
      !StandsFurtherIn(margins, line) || line.Width() > kLong * (margins.right - margins.left);
  const auto is_apart = [&](float x) {
    return has_to_be_exact && std::abs(x - line.Center().x) > kSameMargin;
  };
  const auto is_centred_with = [&](const CJXQ_FloatRect& next) {
    return AreCentred(line, next) && !is_apart(next.Center().x);
  };
  const auto is_middle = [&](float x) { return HasMiddleAt(x, line) && !is_apart(x); };
  // Both margins may be wide, and differ.
  const auto is_middle_of_texts = [&] {
    Margins ends = {page.right, page.left};
    for (const CJXQ_FloatRect& text : TextsOf(around))
      ends = {std::min(ends.left, text.left), std::max(ends.right, text.right)};
    return StandsFurtherIn(ends, line) && line.Width() < kLong * (ends.right - ends.left) &&
           is_middle(std::midpoint(ends.left, ends.right)) && !OnlyBeginsWithOthers(line, TextsOf(around));
  };
  return (StandsFurtherIn(margins, line) &&
          (is_middle(std::midpoint(margins.left, margins.right)) || is_middle(page.Center().x))) ||
         is_middle_of_texts() || std::ranges::any_of(NextTexts(line, TextsOf(around)), is_centred_with);
}

// Where the letters of a page end. Blanks at the ends of lines hang over.
float EndOfLetters(const CJXQPDF_Page& page, const CJXQ_Matrix& from_page) {
  float last = from_page.TransformRect(page.GetBBox()).left;
  for (const PlacedObject& placed : ContentOf(page)) {
    const CJXQPDF_TextObject* const text = placed.object->AsText();
    if (!text || !text->GetFont() || !HaveInk({placed.object})) continue;
    float end = from_page.TransformRect(placed.GetShownBox()).right;
    const CJXQ_Matrix to_row = text->GetTextMatrix() * placed.forms.ToPage() * from_page;
    for (const pdf::TextItem& item : std::views::reverse(text->GetItems())) {
      if (item.IsKerning()) continue;
      if (std::u16string_view(text->GetFont()->UnicodeFromCharCode(item.code)) != u" ") break;
      end = std::min(end, to_row.Transform({item.position, 0}).x);
    }
    last = std::max(last, end);
  }
  return last;
}

// A date or an amount at the right margin, or a label above or below others that end there, rather than the
// longest line of a column. The margin is where the texts end that come closest to the edge of the page.
// The boxes of texts may reach further than their letters.
bool EndsAtMargin(const Margins& margins, const CJXQ_FloatRect& page, const CJXQ_FloatRect& line,
                  float end_of_letters, const Surroundings& around) {
  const std::span<const CJXQ_FloatRect> texts = TextsOf(around);
  if (!StandsFurtherIn(margins, line) || OnlyBeginsWithOthers(line, texts)) return false;
  const float margin = page.right - (margins.left - page.left);
  float last = 0;
  for (const CJXQ_FloatRect& other : texts) last = std::max(last, other.right);
  last = std::min(last, end_of_letters);
  const bool is_last = std::abs(last - line.right) < line.Height() && last < line.right + kSameMargin;
  const auto only_ends_there = [&](const CJXQ_FloatRect& next) {
    // A justified paragraph may begin further in than it goes on.
    constexpr float kNarrowestColumn = 12,
                    kMostIndent = 0.25f;  // heights of a line, and widths of the column
    const bool is_paragraph =
        next.Height() > kSeveralLines * line.Height() && next.Width() > kNarrowestColumn * line.Height();
    return std::abs(next.right - line.right) < kSameMargin &&
           std::abs(next.left - line.left) > (is_paragraph ? kMostIndent * next.Width() : kSameMargin);
  };
  // Where lines are ragged, the right margin is as wide as the left one. A blank may stand before it.
  return line.right > margins.right - kSameMargin || is_last ||
         std::abs(line.right + kBlank * line.Height() - margin) < kSameMargin ||
         std::ranges::any_of(NextTexts(line, texts), only_ends_there);
}

// ---- What ends the room ----

// Whether two grounds of one row touch behind the text.
bool RunsOverGrounds(const CJXQ_FloatRect& text, std::span<const CJXQ_FloatRect> grounds) {
  return std::ranges::any_of(grounds, [&](const CJXQ_FloatRect& ground) {
    return ground.right > text.left + kSameMargin && ground.right < text.right - kSameMargin &&
           std::ranges::any_of(grounds, [&](const CJXQ_FloatRect& next) {
             return std::abs(next.left - ground.right) < kRuleReach &&
                    std::abs(next.top - ground.top) < kSameHeight;
           });
  });
}

// A ground that changes its colour may be drawn as thin strips that touch. Returns those that touch others on
// both sides; the outer ones still end the ground.
std::vector<CJXQ_FloatRect> StripsAmong(std::vector<CJXQ_FloatRect> thin) {
  constexpr float kTouching = 0.1f;
  std::ranges::sort(thin, {}, &CJXQ_FloatRect::left);
  const auto touch = [](const CJXQ_FloatRect& strip, const CJXQ_FloatRect& next) {
    return std::abs(strip.right - next.left) < kTouching && std::abs(strip.top - next.top) < kTouching &&
           std::abs(strip.bottom - next.bottom) < kTouching;
  };
  std::vector<CJXQ_FloatRect> strips;
  for (size_t i = 1; i + 1 < thin.size(); ++i) {
    if (touch(thin[i - 1], thin[i]) && touch(thin[i], thin[i + 1])) strips.push_back(thin[i]);
  }
  return strips;
}

// Where lines could reach if nothing stood beside them.
RoomBeside RoomOnPage(const TextOnPage& text, bool is_aligned_on_page) {
  using enum TextOnPage::RunsOn;
  const bool is_line = text.runs_on == Lines;
  RoomBeside room = {.begin = text.page_box.left,
                     .end = is_line ? text.plate.right : std::max(text.plate.right, text.page_box.right)};
  if (is_aligned_on_page || (text.runs_on == LinesToTheLeft && !text.table))
    room.begin = std::min(text.margins.left, text.box.left);
  if (is_aligned_on_page || (is_line && !text.table)) room.end = std::min(room.end, text.margins.right);
  if (is_line && !text.table && text.IsSingleLine() && !is_aligned_on_page)
    room.end = std::min(room.end, EndOfColumn(text.box, text.around));
  return room;
}

// Whether something reaches into the height of the text by more than so much, in heights of a line.
bool IsBeside(const CJXQ_FloatRect& rect, const TextOnPage& text, float overlap = 0.25f) {
  return rect.bottom < text.box.top - overlap * text.line_height &&
         rect.top > text.box.bottom + overlap * text.line_height;
}

// What stands beside a text may touch it, and overlap it by so much.
constexpr float kTouchingText = 1;

bool IsBehind(float left, const TextOnPage& text) { return left > text.box.right - kTouchingText; }

// Ends the room before what reaches from `left` to `right`, with a blank in between.
void StopAt(float left, float right, const TextOnPage& text, RoomBeside& room) {
  const auto blank_before = [&](float x) {
    const bool is_side = text.table && (std::abs(x - text.table->cell.left) < kRuleReach ||
                                        std::abs(x - text.table->cell.right) < kRuleReach);
    return is_side ? room.cell_margin : kBlank * text.line_height;
  };
  if (IsBehind(left, text)) room.end = std::min(room.end, left - blank_before(left));
  if (right < text.box.left + kTouchingText) room.begin = std::max(room.begin, right + blank_before(right));
}

void StopAtText(const CJXQ_FloatRect& rect, const TextOnPage& text, RoomBeside& room) {
  StopAt(rect.left, rect.right, text, room);
  if (IsBehind(rect.left, text)) room.next_text = std::min(room.next_text, rect.left);
}

// The rules that lead up to a title from both sides may come closer than what has to stay apart from it.
void StopAtDrawing(const CJXQ_FloatRect& rect, const TextOnPage& text, bool is_title, RoomBeside& room) {
  constexpr float kBlankAtDash = 0.1f;  // in heights of a line
  const bool is_dash = is_title && rect.Height() < kThickestRule && rect.Width() > text.line_height;
  const float closer = is_dash ? (kBlank - kBlankAtDash) * text.line_height : 0;
  StopAt(rect.left + closer, rect.right - closer, text, room);
}

void StopAtNeighbours(const TextOnPage& text, bool is_title, RoomBeside& room) {
  const Surroundings& around = text.around;
  const auto is_filled = [&](size_t i) {
    const CJXQPDF_PathObject* const path = text.neighbours[i].path;
    return path && path->IsFilled() && !path->stroke && IsBeside(around.rects[i], text);
  };
  const auto is_ground = [&](size_t i) {
    return is_filled(i) && std::min(around.rects[i].Width(), around.rects[i].Height()) > kThickestRule;
  };
  std::vector<CJXQ_FloatRect> grounds, thin;
  for (size_t i = around.text_count; i < around.rects.size(); ++i) {
    if (is_filled(i)) (is_ground(i) ? grounds : thin).push_back(around.rects[i]);
  }
  const std::vector<CJXQ_FloatRect> strips = StripsAmong(std::move(thin));
  // Spreadsheets colour each cell by itself, and a text may run over several.
  const bool runs_over_grounds = !text.is_new && RunsOverGrounds(text.box, grounds);

  constexpr float kLeastOfRule = 0.5f;  // beside the text, in heights of a line
  for (size_t i = 0; i < around.rects.size(); ++i) {
    const CJXQ_FloatRect& rect = around.rects[i];
    if (!text.neighbours[i].has_ink || !IsBeside(rect, text)) continue;
    if ((runs_over_grounds && is_ground(i)) || std::ranges::find(strips, rect) != strips.end()) continue;
    i < around.text_count ? StopAtText(rect, text, room) : StopAtDrawing(rect, text, is_title, room);
    // A frame around the text ends its room with the rules at both sides.
    for (const CJXQ_FloatRect& edge : around.edges[i]) {
      const bool is_upright = edge.Width() < 1;
      if (is_upright && IsBeside(edge, text, kLeastOfRule)) StopAt(edge.left, edge.right, text, room);
    }
  }
}

// A paragraph may run around a picture and its caption. Its box holds the caption then, which has to end
// before the lines themselves.
void StopAtLinesAround(const TextOnPage& text, RoomBeside& room) {
  const auto runs_around = [&](const CJXQ_FloatRect& other) { return other.ContainsRect(text.box); };
  if (std::ranges::none_of(TextsOf(text.around), runs_around)) return;
  // The numbers of a matrix stand closer to its brackets, and may come to touch them.
  constexpr float kLeastApart = 0.5f;  // in heights of a line
  const auto is_apart = [&](const CJXQ_FloatRect& rect) {
    return std::max(rect.left - text.box.right, text.box.left - rect.right) > kLeastApart * text.line_height;
  };
  for (const PlacedObject& placed : ContentOf(text.page)) {
    const CJXQ_FloatRect rect = placed.GetBoxIn(text.from_page);
    if (placed.object->IsText() && IsBeside(rect, text) && is_apart(rect) && HaveInk({placed.object}) &&
        std::ranges::find(text.own_objects, placed.object) == text.own_objects.end())
      StopAtText(rect, text, room);
  }
}

// The texts above and below a line that has a cell, in the column of that.
std::vector<CJXQ_FloatRect> ColumnOf(const TextOnPage& text, const RoomBeside& room) {
  std::vector<CJXQ_FloatRect> column;
  const bool is_row = IsRow(*text.table);
  std::ranges::copy_if(TextsOf(text.around), std::back_inserter(column), [&](const CJXQ_FloatRect& other) {
    const CJXQ_PointF centre = other.Center();
    return (is_row || text.table->rect.ContainsPoint(centre.x, centre.y)) &&
           other.left > room.begin - room.cell_margin && other.right < room.end + room.cell_margin;
  });
  return column;
}

}  // namespace

bool EndsUnseen(const DrawnTable& table, const CJXQ_FloatRect& line, std::span<const Neighbour> neighbours,
                const CJXQ_Matrix& from_page) {
  const auto lies_on_paper = [&](size_t ground) {
    return std::ranges::none_of(neighbours.first(ground), [&](const Neighbour& below) {
      return !below.is_text && below.has_ink && !below.IsWhiteGround() &&
             below.on_page.Overlaps(neighbours[ground].on_page);
    });
  };
  const auto is_unseen = [&](size_t i) {
    return from_page.TransformRect(neighbours[i].on_page).right < line.left ||
           (neighbours[i].IsWhiteGround() && lies_on_paper(i));
  };
  return table.rect.Width() < table.cell.Width() + kRuleReach && std::ranges::all_of(table.paths, is_unseen);
}

std::optional<pdf::TextAlignment> AlignmentOnPage(const TextOnPage& text) {
  using enum TextOnPage::RunsOn;
  if (text.table || text.is_new) return std::nullopt;
  CJXQPDF_VariableText& content = text.edit.GetVariableText();
  if (!text.IsSingleLine()) {
    // Centred lines, or those set to the right, of which none goes on in the next.
    const bool stand_alone = text.runs_on == LinesInCell && text.line_count == text.edit.GetSectionCount();
    return stand_alone ? std::optional(AlignmentOf(content)) : std::nullopt;
  }
  if (text.runs_on != Lines && text.runs_on != LinesInCell) return std::nullopt;
  if (IsCentredBetween(text.margins, text.page_box, text.box, text.around)) return pdf::TextAlignment::Centre;
  const bool is_row = !pdf::FindTextsBeforeGaps(content, {0, 0, -1}).empty();
  const bool ends_at_margin = text.runs_on == Lines && !is_row &&
                              EndsAtMargin(text.margins, text.page_box, text.box,
                                           EndOfLetters(text.page, text.from_page), text.around);
  return ends_at_margin ? std::optional(pdf::TextAlignment::Right) : std::nullopt;
}

RoomBeside FindRoomBeside(const TextOnPage& text, std::optional<pdf::TextAlignment> on_page) {
  RoomBeside room = RoomOnPage(text, on_page.has_value());
  if (text.table) {
    room.cell_margin = MarginOfColumn(text.around, *text.table, text.line_height, kBlank * text.line_height);
  }
  const bool is_title = text.IsSingleLine() && on_page == pdf::TextAlignment::Centre;
  StopAtNeighbours(text, is_title, room);
  StopAtLinesAround(text, room);
  if (text.table) {
    StopAt(text.page_box.left, text.table->cell.left, text, room);
    StopAt(text.table->cell.right, text.page_box.right, text, room);
  }
  return room;
}

CJXQ_FloatRect ColumnAround(const CJXQ_FloatRect& box, const Margins& margins) {
  const float near = (margins.right - margins.left) / 6;  // people don't click exactly at the margin
  return {box.left < margins.left + near ? box.left : margins.left,
          std::max(margins.right, std::min(box.right, box.left + near)), box.bottom, box.top};
}

bool AlignInRoom(const TextOnPage& text, const RoomBeside& room, std::optional<pdf::TextAlignment> on_page) {
  const bool is_in_cell = text.IsSingleLineInCell();
  if (text.runs_on != TextOnPage::RunsOn::LinesInCell && !is_in_cell && !on_page) return false;
  const pdf::TextAlignment alignment =
      on_page      ? *on_page
      : is_in_cell ? AlignmentIn(room.begin, room.end, text.table->cell, text.box, ColumnOf(text, room))
                   : AlignmentOf(text.edit.GetVariableText());
  const bool is_aligned = alignment == pdf::TextAlignment::Centre || alignment == pdf::TextAlignment::Right;
  const bool fills_room =
      (text.table || on_page) && is_aligned && FillCell(text.edit, room.begin, room.end, alignment);
  if (is_in_cell && !fills_room) return false;

  // In a narrow cell, a long word may run over a rule, but not over the next text.
  if (is_in_cell && text.box.left - room.begin < text.box.Height()) {
    text.edit.SetWordRoom(room.next_text - text.edit.GetPlateRect().left);
    return true;
  }
  // A word may come closer to the rules than the texts of its column do.
  const float blank = kBlank * text.line_height;
  const float begin = text.table ? text.table->cell.left + blank : room.begin;
  const float end = text.table ? text.table->cell.right - blank : room.end;
  text.edit.SetWordRoom(WidthBetween(begin, end, text.box, alignment));
  return true;
}

}  // namespace editors
