// Cuts records in reading order into lines.

#include "pdf/text/merge/line_building.h"

#include <algorithm>
#include <cmath>

#include "base/text/unicode_classes.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/group_scripts.h"
#include "pdf/text/merge/gutters.h"
#include "pdf/text/merge/merge_geometry.h"
#include "pdf/text/merge/stacked_rows.h"
#include "pdf/text/merge/text_box_merge.h"

namespace {

// A superscript or subscript has between these shares of its base's font size.
constexpr float kLeastScriptSize = 0.38f;
constexpr float kGreatestScriptSize = 0.77f;
constexpr float kSmallScriptSize = 0.49f;  // up to here, only figures and signs are scripts

// How far it may stay inside the top or bottom of its base, in points.
constexpr float kSuperscriptSlack = 1;
constexpr float kSubscriptSlack = 0.01f;

// Baselines of two lines lie further apart than this, in font sizes; those of accents and scripts do not.
constexpr float kLeastLineDistance = 0.5f;

bool IsScriptSize(float ratio) { return ratio > kLeastScriptSize && ratio < kGreatestScriptSize; }

bool IsLoneSpace(const TextObjAttr& attr) {
  return pdf::FirstUnitOf(attr) == u' ' && attr.object->CountItems() == 1;
}

// TeX draws an accent as a glyph of its own, over its letter.
bool IsAccent(const TextObjAttr& attr) {
  constexpr std::u16string_view kAccents = u"`^~\u00A8\u00AF\u00B4\u00B8";
  const char16_t unit = pdf::FirstUnitOf(attr);
  return attr.object->CountItems() == 1 &&
         (kAccents.find(unit) != kAccents.npos || (unit >= 0x2C6 && unit <= 0x2DD) ||
          (unit >= 0x300 && unit <= 0x36F));
}

// The figures of a formula and the marks of notes stand close to their text, off its baseline. Letters there
// may be small print, or the text beside a drop cap.
bool StandsBesideText(const TextObjAttr& text, const TextObjAttr& script) {
  constexpr float kGap = 0.25f, kLongest = 2.5f;              // all in font sizes of the text
  constexpr float kLeastRise = 0.15f, kGreatestRise = 0.65f;  // of a superscript
  constexpr float kLeastDrop = 0.08f, kGreatestDrop = 0.45f;  // of a subscript
  const float size = text.font_size, rise = script.upright_matrix.f - text.upright_matrix.f;
  if (script.vertical || script.box.Width() > kLongest * size) return false;
  if (pdf::HorizontalGap(text.box, script.box) > kGap * size) return false;
  if (base::MajorClassOf(pdf::FirstUnitOf(script)) == base::MajorClass::Letter) return false;
  return rise < 0 ? -rise > kLeastDrop * size && -rise < kGreatestDrop * size
                  : rise > kLeastRise * size && rise < kGreatestRise * size;
}

// Some fonts claim a multiple of their height, and then the boxes of two lines overlap. Their ink does not.
// Nor does that of a dash and a comma, but these have one baseline.
bool StartsNextLine(const TextObjAttr& previous, const TextObjAttr& next, const CJXQ_FloatRect& ink) {
  const float distance = std::abs(previous.upright_matrix.f - next.upright_matrix.f);
  return !next.vertical && !next.ink_box.IsEmpty() &&
         !ink.VerticalOverlapAtLeast(next.ink_box, pdf::kLeastInkOverlap) &&
         distance > kLeastLineDistance * std::min(previous.font_size, next.font_size);
}

// Blanks that have a font of their own come behind the text that stands around them. `line` ends with one.
void MoveToItsPlace(pdf::TextGroup& line) {
  const auto place = std::ranges::lower_bound(line.begin(), line.end() - 1, line.back()->box.left, {},
                                              [](const auto& attr) { return attr->box.left; });
  std::rotate(place, line.end() - 1, line.end());
}

}  // namespace

void pdf::AppendToLine(TextBoxLine& line, const std::shared_ptr<TextObjAttr>& attr) {
  line.rect = line.objects.empty() ? attr->box : United(line.rect, attr->box);
  line.objects.push_back(attr);
}

float pdf::AverageFontSize(const TextGroup& objects) {
  float sum = 0;
  for (const auto& attr : objects) sum += attr->font_size;
  return objects.empty() ? 0 : sum / static_cast<float>(objects.size());
}

pdf::ScriptPosition ScriptPositionOf(float ascent, float descent, float baseline, const CJXQ_FloatRect& box) {
  const float top = baseline + ascent, bottom = baseline + descent, middle = (top + bottom) / 2;
  if (box.top > top - kSuperscriptSlack && pdf::ShareRow({box.left, box.right, middle, top}, box))
    return pdf::ScriptPosition::Superscript;
  if (box.bottom < bottom + kSubscriptSlack && pdf::ShareRow({box.left, box.right, bottom, middle}, box))
    return pdf::ScriptPosition::Subscript;
  return pdf::ScriptPosition::None;
}

bool CPDFSDK_TextBoxMerge::IsAttachedScript(const TextObjAttr& previous, const TextObjAttr& candidate) const {
  const CJXQPDF_Font* font = previous.object ? previous.object->GetFont() : nullptr;
  const float size = candidate.font_size / previous.font_size;
  if (!font || !IsScriptSize(size)) return false;
  if (StandsBesideText(previous, candidate)) return true;
  if (size < kSmallScriptSize) return false;
  // The line beside a drop cap is none.
  constexpr float kLongestScript = 5;  // in font sizes of its base
  if (candidate.box.Width() > std::max(kLongestScript * previous.font_size, previous.box.Width()))
    return false;
  const auto first = previous.object->GetCharBox(0, &previous.upright_matrix);
  if (!first) return false;
  // Letters of Type 3 fonts may stand on their heads in text space.
  const float scale = previous.object->GetFontSize() * previous.upright_matrix.d / pdf::kGlyphUnitsPerEm;
  const auto [descent, ascent] = std::minmax(
      {scale * static_cast<float>(font->GetAscent()), scale * static_cast<float>(font->GetDescent())});
  return ScriptPositionOf(ascent, descent, first->origin.y, candidate.box) != pdf::ScriptPosition::None;
}

bool CPDFSDK_TextBoxMerge::FontSizeCompatible(const TextObjAttr& a, const TextObjAttr& b) const {
  if (std::abs(a.font_size - b.font_size) < FLT_EPSILON) return true;
  const float ratio = std::min(a.font_size, b.font_size) / std::max(a.font_size, b.font_size);
  if (IsScriptSize(ratio)) return a.attached || b.attached;
  return ratio >= kGreatestScriptSize || (KeepsForms() && (IsLoneSpace(a) || IsLoneSpace(b)));
}

bool CPDFSDK_TextBoxMerge::CanJoinLine(const TextObjAttr& previous, const TextObjAttr& next,
                                       const CJXQ_FloatRect& ink, bool has_stacked_marks) const {
  if (SeparatorBetween(ink, next.box) || ObjectBetweenInContentOrder(previous, next)) return false;
  const bool is_note_mark = previous.upright_matrix.f > next.upright_matrix.f &&
                            IsScriptSize(previous.font_size / next.font_size) &&
                            StandsBesideText(next, previous);
  if (!has_stacked_marks && (next.attached || is_note_mark)) return true;
  if (!FontSizeCompatible(previous, next) || !pdf::ContinuesRow(ink, next.box)) return false;
  if (StartsNextLine(previous, next, ink)) return false;
  // For an editor, text printed over the line is a line of its own.
  return has_stacked_marks || IsAccent(previous) || IsAccent(next) || KeepsForms() ||
         !ink.HorizontalOverlapAtLeast(next.box, pdf::kCoveringOverlap);
}

std::vector<TextBoxLine> CPDFSDK_TextBoxMerge::MergeObjectsIntoLines(const pdf::TextGroup& group) {
  const bool has_stacked_marks = GroupHasScript(
      group, pdf::script_class::kThai | pdf::script_class::kArabic | pdf::script_class::kIndic);
  std::vector<pdf::TextGroup> rows;
  for (size_t i = 0; i < group.size();) {
    pdf::TextGroup& row = rows.emplace_back();
    CJXQ_FloatRect ink = group[i]->ink_box;
    do {
      ink.Union(group[i]->ink_box);
      row.push_back(group[i]);
      ++i;
    } while (i < group.size() && CanJoinLine(*group[i - 1], *group[i], ink, has_stacked_marks));
  }
  std::vector<pdf::TextGroup> parted;
  for (pdf::TextGroup& row : rows)
    std::ranges::move(pdf::PartStackedRows(std::move(row)), std::back_inserter(parted));
  rows = std::move(parted);
  if (!KeepsForms() && !has_stacked_marks) rows = pdf::CutAtGutters(std::move(rows));

  std::vector<TextBoxLine> lines;
  for (const pdf::TextGroup& row : rows) {
    TextBoxLine& line = lines.emplace_back();
    for (const auto& attr : row) {
      pdf::AppendToLine(line, attr);
      line.fonts.insert(attr->object->GetFont());
    }
    line.average_font_size = pdf::AverageFontSize(line.objects);
    ClaimDecorations(line);
  }
  return lines;
}

std::vector<TextBoxLine> CPDFSDK_TextBoxMerge::MergeLinesSimple(const pdf::TextGroup& group) {
  const bool has_thai = GroupHasThai(group);
  std::vector<TextBoxLine> lines;
  for (const auto& attr : group) {
    const bool is_near = !lines.empty() && pdf::ContinuesRow(lines.back().rect, attr->box);
    const bool is_over =
        is_near && !has_thai && pdf::OverlapBothWays(lines.back().rect, attr->box, pdf::kCoveringOverlap);
    const bool is_blank = attr->ink_box.IsEmpty(), continues = is_near && (!is_over || is_blank);
    pdf::AppendToLine(continues ? lines.back() : lines.emplace_back(), attr);
    if (continues && is_over) MoveToItsPlace(lines.back().objects);
  }
  return lines;
}
