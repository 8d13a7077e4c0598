#include "pdf/text/object_order.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <ranges>
#include <span>
#include <unordered_map>
#include <utility>

#include "base/text/list_label.h"
#include "base/text/unicode_classes.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/thai_forms.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/text/column_order.h"
#include "pdf/text/line_pieces.h"
#include "pdf/text/merge/box_index.h"
#include "pdf/text/merge/merge_geometry.h"
#include "pdf/text/merge/text_box_merge.h"
#include "pdf/text/page_cuts.h"
#include "pdf/text/upright_turn.h"

namespace pdf {

namespace {

// From so many text objects on, a page gets no lines and blocks, or is not merged at all.
constexpr size_t kObjectsWithoutLines = 20000;
constexpr size_t kObjectsWithoutMerge = 100000;

constexpr size_t kDuplicateReach = 5;  // how far apart twins may be drawn on a page that is not merged

// How far a twin may be moved sideways: in widths of its last character, and of itself.
constexpr float kTwinShift = 0.9f;
constexpr float kTwinOverlap = 0.6f;

CJXQ_FloatRect LevelBox(const PlacedText& text, const CJXQ_Matrix& to_level) {
  const CJXQ_Matrix matrix = text.ToPage() * to_level;
  return text.object->CalcTextBox(&matrix);
}

bool IsDuplicateTextObject(const PlacedText& first, const PlacedText& second) {
  const std::span<const TextItem> items = second.object->GetItems();
  if (items.empty() || first.object->GetFontSize() != second.object->GetFontSize() ||
      !std::ranges::equal(first.object->GetItems(), items, {}, &TextItem::code, &TextItem::code))
    return false;

  const CJXQ_Matrix to_page = second.ToPage();
  const CJXQ_Matrix to_level =
      MakeRectCenterRotationMatrix({}, VectorAngleDegrees({to_page.a, to_page.b}), true);
  const CJXQ_PointF shift = to_level.Transform(second.Position() - first.Position());
  const float last_width =
      to_page.TransformXDistance(std::abs(second.object->GetCharAdvance(items.back().code)));
  if (std::abs(shift.x) > kTwinShift * last_width) return false;

  const CJXQ_FloatRect box = LevelBox(first, to_level), other_box = LevelBox(second, to_level);
  return box.HorizontalOverlapAtLeast(other_box, kTwinOverlap) &&
         box.VerticalOverlapAtLeast(other_box, kCoveringOverlap);
}

std::vector<PlacedText> CollectTurned(const CJXQPDF_Page& page, const CJXQ_Matrix& turn) {
  std::vector<PlacedText> texts = CollectTextObjects(page);
  Turn(texts, turn);
  return texts;
}

// The direction in which the objects of a line follow each other. `shown` leads to the screen.
CJXQ_PointF LineDirection(const PlacedText& text, const CJXQ_Matrix& shown) {
  const CJXQ_Matrix m = text.ToPage();
  if (m.a * m.d - m.b * m.c < 0) return {shown.a, shown.c};  // mirrored: as the reader sees it
  const CJXQ_PointF forwards =
      text.object->GetFont()->IsVerticalCIDFont() ? CJXQ_PointF{-m.c, -m.d} : CJXQ_PointF{m.a, m.b};
  return text.object->GetFontSize() < 0 ? forwards * -1 : forwards;
}

// Accents and vowel signs that were placed by a font's rules are often texts of their own.
bool IsLoneMark(const CJXQPDF_TextObject& text) {
  constexpr size_t kMostItems = 5;
  if (text.GetItems().size() > kMostItems) return false;
  const CJXQ_WideString marks = text.GetUnicodeText();
  return !marks.empty() && std::ranges::all_of(marks, [](char16_t unit) {
    return GetCharClass(unit) == base::CharClass::NonSpacingMark;
  });
}

struct MarkedText {
  PlacedText text;
  int marks_before = 0;  // on the same text
};

// Leads from each lone mark to the text that it was drawn after, if that runs to the right.
std::unordered_map<const CJXQPDF_TextObject*, MarkedText> FindMarkedTexts(const OrderedTexts& texts,
                                                                          const CJXQPDF_Page& page,
                                                                          const CJXQ_Matrix& turn) {
  std::unordered_map<const CJXQPDF_TextObject*, MarkedText> found;
  const auto is_mark = [](const PlacedText& text) { return IsLoneMark(*text.object); };
  if (std::ranges::none_of(texts.objects, is_mark)) return found;
  const auto is_leftward = [](char16_t unit) {
    return base::DirectionOf(unit) == base::BidiDirection::RightToLeft;
  };
  MarkedText last;
  for (const PlacedText& text : CollectTurned(page, turn)) {
    if (!is_mark(text)) {
      last = {text};
    } else if (last.text.object && std::ranges::none_of(last.text.object->GetUnicodeText(), is_leftward)) {
      found[text.object] = last;
      ++last.marks_before;
    }
  }
  return found;
}

// Whether the middle of the mark lies above or below the text. A Thai sign stands on the end of its letter,
// and may lie mostly behind it.
bool StandsOn(const PlacedText& mark, const PlacedText& text, CJXQ_PointF direction) {
  const CJXQ_FloatRect a = mark.Box(), b = text.Box();
  const auto along = [&](float x, float y) { return x * direction.x + y * direction.y; };
  const float middle = along((a.left + a.right) / 2, (a.bottom + a.top) / 2);
  const float half = (a.Width() * std::abs(direction.x) + a.Height() * std::abs(direction.y)) / 2;
  const CJXQ_WideString signs = mark.object->GetUnicodeText();
  const bool is_thai = !signs.empty() && IsThaiCombiningChar(signs[0]);
  const auto [from_x, to_x] = std::minmax({b.left * direction.x, b.right * direction.x});
  const auto [from_y, to_y] = std::minmax({b.bottom * direction.y, b.top * direction.y});
  return from_x + from_y <= middle && middle - (is_thai ? half : 0) <= to_x + to_y;
}

// By their origins; a mark, whose own may lie behind that of the next text, follows the text it stands on.
void SortLineObjects(OrderedTexts& texts, const CJXQPDF_Page& page, const CJXQ_Matrix& turn) {
  constexpr int kWithoutWidth = -1;  // such as a joiner, which ends where the next text begins
  const CJXQ_Matrix shown = turn.InverseOrIdentity() * page.GetPageMatrix();
  const auto marked_texts = FindMarkedTexts(texts, page, turn);
  for (auto begin = texts.objects.begin(), end = begin; begin != texts.objects.end(); begin = end) {
    end = std::find_if(begin, texts.objects.end(), [&](const PlacedText& text) {
      return !texts.lines.OnSameLine(begin->object, text.object);
    });
    const CJXQ_PointF direction = LineDirection(*begin, shown);
    const auto progress = [&](const PlacedText& text) {
      const CJXQ_PointF position = text.Position();
      return double{position.x} * direction.x + double{position.y} * direction.y;
    };
    const auto place = [&](const PlacedText& text) {
      const auto marked = marked_texts.find(text.object);
      if (marked == marked_texts.end() || !StandsOn(text, marked->second.text, direction) ||
          !texts.lines.OnSameLine(text.object, marked->second.text.object))
        return std::pair(progress(text), text.Box().Width() > 0 ? 0 : kWithoutWidth);
      return std::pair(progress(marked->second.text), 1 + marked->second.marks_before);
    };
    if (!std::ranges::is_sorted(begin, end, {}, place)) std::ranges::stable_sort(begin, end, {}, place);
  }
}

// A bullet or tick, and blanks. Dashes, stars and signs of formulas stay where they are painted.
bool IsLoneBullet(const CJXQPDF_TextObject& text) {
  constexpr std::u16string_view kTicks = u"✓✔\uF0FC";
  constexpr size_t kMostItems = 4;
  if (text.GetItems().size() > kMostItems) return false;
  int bullets = 0;
  for (const char16_t unit : text.GetUnicodeText()) {
    if (base::IsBulletOrBox(unit) || kTicks.find(unit) != kTicks.npos) {
      ++bullets;
    } else if (MajorOf(GetCharClass(unit)) != base::MajorClass::Separator) {
      return false;
    }
  }
  return bullets == 1;
}

// By their places in the present order.
using Places = std::unordered_map<const CJXQPDF_TextObject*, double>;

void Move(OrderedTexts& texts, const Places& new_places) {
  if (new_places.empty()) return;
  std::vector<std::pair<double, PlacedText>> placed;
  for (const PlacedText& text : texts.objects) {
    const auto place = new_places.find(text.object);
    placed.emplace_back(place == new_places.end() ? static_cast<double>(placed.size()) : place->second, text);
  }
  std::ranges::stable_sort(placed, {}, &std::pair<double, PlacedText>::first);
  std::ranges::copy(placed | std::views::values, texts.objects.begin());
}

// Some programs paint the bullets of a page after all its texts. They are read before the line that they
// begin.
void BringBulletsToTheirLines(OrderedTexts& texts) {
  Places places, new_places;
  std::vector<std::pair<const CJXQPDF_TextObject*, const CJXQPDF_TextObject*>>
      strays;  // with their neighbours
  for (size_t i = 0; i < texts.objects.size(); ++i) {
    const CJXQPDF_TextObject* const object = texts.objects[i].object;
    places[object] = static_cast<double>(i);
    const auto is_beside = [&](size_t other) {
      return other < texts.objects.size() && texts.lines.OnSameLine(object, texts.objects[other].object);
    };
    if (is_beside(i - 1) || is_beside(i + 1) || !IsLoneBullet(*object)) continue;
    const std::vector<PlacedText>* const line = texts.lines.GetLineTexts(object);
    if (line && line->size() > 1 && line->front().object == object)
      strays.emplace_back(object, (*line)[1].object);
  }
  for (const auto& [bullet, neighbour] : strays) {
    if (const auto place = places.find(neighbour); place != places.end())
      new_places[bullet] = place->second - 0.5;
  }
  Move(texts, new_places);
}

// Labels of charts and heads of narrow columns may run up or down the page. They are read where they were
// painted; notes in the margin come last.
void BringTurnedLabelsBack(OrderedTexts& texts, const CJXQPDF_Page& page, const CJXQ_Matrix& turn) {
  constexpr int kFewestLetters = 3;  // single signs are often arrows, or part of a logo
  const auto is_turned = [](const PlacedText& text) {
    const CJXQ_Matrix m = text.ToPage();
    return std::abs(m.a) < kSinFiveDegrees * std::abs(m.b) && !text.object->GetFont()->IsVerticalCIDFont();
  };
  const int64_t turned = std::ranges::count_if(texts.objects, is_turned);
  if (turned == 0 || 2 * turned > std::ssize(texts.objects)) return;

  CJXQ_FloatRect body;
  Places places, labels;
  for (size_t i = 0; i < texts.objects.size(); ++i) {
    if (!IsUpright(texts.objects[i])) continue;
    body.UnionNonEmpty(texts.objects[i].Box());
    places[texts.objects[i].object] = static_cast<double>(i);
  }
  const auto is_label = [&](const PlacedText& text) {
    const std::vector<PlacedText>* const line = texts.lines.GetLineTexts(text.object);
    if (!line || !is_turned(text)) return false;
    CJXQ_FloatRect box;
    int letters = 0;
    for (const PlacedText& part : *line) {
      box.UnionNonEmpty(turn.TransformRect(part.Box()));
      letters += part.object->CountChars();
    }
    const bool is_word =
        letters >= kFewestLetters && box.Height() < static_cast<float>(letters) * box.Width();
    return is_word && box.left > body.left && box.right < body.right;
  };
  std::optional<double> last_place;
  for (const PlacedText& text : CollectTurned(page, turn)) {
    if (const auto place = places.find(text.object); place != places.end()) {
      last_place = place->second;
    } else if (last_place && is_label(text)) {
      labels[text.object] = *last_place + 0.5;
    }
  }
  Move(texts, labels);
}

bool MayBeLabelOrRow(const LinePiece& piece) {
  const auto is_leftward = [](char16_t unit) {
    return base::DirectionOf(unit) == base::BidiDirection::RightToLeft;
  };
  return std::ranges::all_of(piece.texts, [&](const PlacedText& text) {
    return IsUpright(text) && !IsLoneBullet(*text.object) &&
           std::ranges::none_of(text.object->GetUnicodeText(), is_leftward);
  });
}

// A label stands halfway between the rows it belongs to, or was painted after its row. It is read before
// them.
void BringLabelsBeforeTheirRows(OrderedTexts& texts) {
  constexpr float kMaxRise = 0.75f;  // between their baselines, in font sizes
  constexpr size_t kMaxPieces = 8;   // of a row
  std::vector<LinePiece> pieces = CutIntoPieces(texts);
  const auto share_row = [](const LinePiece& a, const LinePiece& b) {
    return std::abs(a.Baseline() - b.Baseline()) < kMaxRise * std::min(a.FontSize(), b.FontSize());
  };
  bool moved = false;
  for (size_t i = 1; i < pieces.size(); ++i) {
    const LinePiece& label = pieces[i];
    const auto passes = [&](const LinePiece& row) {
      // Blanks without a box stand nowhere, on turned pages as on others.
      return !label.box.IsEmpty() && !row.box.IsEmpty() && label.box.right <= row.box.left &&
             share_row(label, row) && MayBeLabelOrRow(label) && MayBeLabelOrRow(row);
    };
    size_t place = i;
    while (place > 0 && i - place < kMaxPieces && passes(pieces[place - 1])) --place;
    if (place == i) continue;
    // It goes behind what stands on its left in the same row.
    if (place > 0 && share_row(label, pieces[place - 1])) {
      const CJXQ_FloatRect& left = pieces[place - 1].box;
      if (left.IsEmpty() || left.right > label.box.left) continue;
    }
    std::rotate(pieces.begin() + place, pieces.begin() + i, pieces.begin() + i + 1);
    moved = true;
  }
  if (moved) SetOrder(texts, std::move(pieces));
}

// A shadow may have been painted long before its text, letter by letter.
void LeaveOutTwins(std::vector<PlacedText>& texts) {
  std::vector<CJXQ_FloatRect> boxes;
  for (const PlacedText& text : texts) boxes.push_back(text.Box());
  const BoxIndex index(boxes);
  std::vector<PlacedText> kept;
  for (size_t i = 0; i < texts.size(); ++i) {
    const auto is_twin = [&](size_t later) { return IsDuplicateTextObject(texts[i], texts[later]); };
    if (!index.FindFirst(boxes[i], i + 1, is_twin)) kept.push_back(texts[i]);
  }
  texts = std::move(kept);
}

std::vector<PlacedText> InContentOrder(const CJXQPDF_Page& page, const CJXQ_Matrix& turn) {
  std::vector<PlacedText> kept;
  for (const PlacedText& text : CollectTurned(page, turn)) {
    const auto is_twin = [&](const PlacedText& earlier) { return IsDuplicateTextObject(earlier, text); };
    if (std::ranges::none_of(std::span(kept).last(std::min(kept.size(), kDuplicateReach)), is_twin))
      kept.push_back(text);
  }
  return kept;
}

size_t CountTextObjects(const CJXQPDF_Page& page) {
  size_t count = 0;
  VisitObjects(page, [&](CJXQPDF_PageObject& object, CJXQPDF_FormObject*, const CJXQ_Matrix&) {
    count += object.IsText();
  });
  return count;
}

}  // namespace

OrderedTexts OrderTextObjects(CJXQPDF_Page& page, const CJXQ_Matrix& turn, bool sort_line_objects) {
  const size_t count = CountTextObjects(page);
  if (count >= kObjectsWithoutMerge) return {InContentOrder(page, turn), {}};

  CPDFSDK_TextBoxMerge merge;
  merge.Merge(&page, merge_mode::kReading | (count < kObjectsWithoutLines ? merge_mode::kBlocks : 0));
  OrderedTexts texts{{}, merge.BuildTextPageBoxTable()};
  std::unordered_map<const CJXQPDF_TextObject*, float> rises;  // levelled until all are in order
  for (const auto& attr : merge.GetOrderedTextObjects()) {
    PlacedText text{attr->object, attr->parent_matrix * turn};
    if (attr->rise != 0) rises[attr->object] = attr->rise;
    text.form_matrix.f -= attr->rise;
    // Those without a box, such as joiners, are known as twins here only.
    if (!texts.objects.empty() && IsDuplicateTextObject(texts.objects.back(), text)) texts.objects.pop_back();
    texts.objects.push_back(text);
  }
  LeaveOutTwins(texts.objects);
  // The merge begins with what runs along the x axis, which may be the notes in the margin.
  if (!turn.IsIdentity()) std::ranges::stable_partition(texts.objects, IsUpright);
  BringTurnedLabelsBack(texts, page, turn);
  BringBulletsToTheirLines(texts);
  ReadPartsInOrder(texts);
  BringLabelsBeforeTheirRows(texts);
  ReadColumnsOneByOne(texts);
  for (PlacedText& text : texts.objects) {
    if (const auto rise = rises.find(text.object); rise != rises.end()) text.form_matrix.f += rise->second;
  }
  std::vector<PlacedText> watermarks;
  for (const auto& [angle, group] : merge.GetWatermarks()) {
    for (const auto& attr : group) watermarks.push_back({attr->object, attr->parent_matrix * turn});
  }
  LeaveOutTwins(watermarks);
  std::ranges::move(watermarks, std::back_inserter(texts.objects));
  if (sort_line_objects && !merge.HasThaiText()) SortLineObjects(texts, page, turn);
  return texts;
}

}  // namespace pdf
