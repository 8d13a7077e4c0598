// Finds the underlines, strike-outs and highlights of a line among the page's paths.

#include "pdf/text/merge/decorations.h"

#include <algorithm>
#include <cmath>

#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/merge_geometry.h"
#include "pdf/text/merge/text_box_merge.h"

using pdf::Decoration;

namespace {

constexpr float kMatchingShare = 0.8f;   // of a width or height
constexpr float kGreatestLength = 1.1f;  // in widths of the line
constexpr float kThinPerFontSize = 0.2f;
constexpr float kThinSlack = 0.1f;  // points
constexpr float kUnderlineSlack = 1;

// Alpha goes above the 24 bits of the colour: alpha 255 and colour 0x102030 give 0xFF102030.
// Without a colour state the result is 0, whatever the alpha.
uint32_t FillArgb(const CJXQPDF_PageObject& object, int alpha) {
  if (object.color_state.IsNull()) return 0;
  return static_cast<uint32_t>(alpha) << 24 |
         object.color_state->fill_color.GetRGB().value_or(pdf::Rgb8{}).AsRgbWord();
}

bool RunsAlong(const CJXQ_FloatRect& path, const CJXQ_FloatRect& band) {
  return path.Overlaps(band) && band.HorizontalOverlapAtLeast(path, kMatchingShare);
}

// These tests need only the path and the line as a whole, so they come before the texts are looked
// at one by one. The line must have a width and at least one object, which ClaimDecorations has
// checked. A path that has a kind already belongs to a line and is not given away twice.
bool MayDecorate(const MergePathRect& record, const TextBoxLine& line) {
  const CJXQPDF_PathObject& path = *record.path;
  if (record.kind != Decoration::None || record.form || !RunsAlong(record.rect, line.rect)) return false;
  if (record.rect.Width() / line.rect.Width() > kGreatestLength || path.color_state.IsNull()) return false;
  if (!path.general_state.IsNull() && path.general_state->soft_mask) return false;
  return AnglesNearlyEqual(line.objects[0]->angle, VectorAngleDegrees({path.matrix.a, path.matrix.b}));
}

// A short stroke in the middle of a text must belong to some character of it.
bool MeetsCharacters(const CJXQ_FloatRect& path, const TextObjAttr& attr) {
  // A path that reaches either end of the text needs no single character to match.
  if (pdf::AtMost(path.left, attr.box.left) || pdf::AtMost(attr.box.right, path.right)) return true;
  for (int i = 0; i < attr.object->CountItems(); ++i) {
    if (attr.object->GetCharBox(i, &attr.upright_matrix)->box.HorizontalOverlapAtLeast(path, kMatchingShare))
      return true;
  }
  return false;
}

// Some fonts claim a multiple of their height, and a rule above their text would seem to strike it out. The
// corner of a frame is no line.
bool IsLineOf(const CJXQ_FloatRect& path, Decoration kind, const TextObjAttr& attr) {
  if (kind == Decoration::Highlight) return true;
  const CJXQ_FloatRect& ink = attr.ink_box;
  // A text without an ink box cannot be missed, so its strike-out stands.
  const bool misses = !ink.IsEmpty() && (path.bottom > ink.top || path.top < ink.bottom);
  // A path 3 wide and 2 high is refused here, since 3 is not more than 4.
  return path.Width() > 2 * path.Height() && (kind != Decoration::Strikeout || !misses);
}

// None also where the line's objects disagree.
Decoration DecorationOfLine(const MergePathRect& record, const TextBoxLine& line) {
  const CJXQPDF_PathObject& path = *record.path;
  const uint32_t path_color = FillArgb(path, base::RoundToInt(path.general_state.GetFillAlpha() * 255));
  Decoration found = Decoration::None;
  for (const auto& attr : line.objects) {
    const int alpha = base::ToIntClamped(attr->object->general_state.GetFillAlpha() * 255);
    const Decoration kind =
        ClassifyDecoration(path_color, FillArgb(*attr->object, alpha), record.rect, attr->box,
                           base::ToIntClamped(attr->font_size), path.IsFilled());
    // A text that the path does not decorate is passed over and has no veto: only two different
    // kinds cancel each other.
    if (kind == Decoration::None || !MeetsCharacters(record.rect, *attr)) continue;
    if (!IsLineOf(record.rect, kind, *attr)) continue;
    if (kind == Decoration::Highlight && !path.path.AsRect()) continue;
    if (found != Decoration::None && found != kind) return Decoration::None;
    found = kind;
  }
  return found;
}

}  // namespace

Decoration ClassifyDecoration(uint32_t path_color, uint32_t text_color, const CJXQ_FloatRect& path,
                              const CJXQ_FloatRect& text, int font_size, bool is_filled) {
  if (path.IsEmpty() || text.IsEmpty()) return Decoration::None;
  // The height decides first what a path can be. At font size 10 the limit is about 2.1: a path 3
  // high can only be a highlight, one 1 high only a strike-out or underline. A highlight 10 high
  // fits a text 12 high (0.83), one 9 high does not (0.75).
  if (path.Height() >= static_cast<float>(font_size) * kThinPerFontSize + kThinSlack) {
    const float likeness = std::min(path.Height(), text.Height()) / std::max(path.Height(), text.Height());
    const bool highlights =
        is_filled && pdf::OverlapBothWays(path, text, kMatchingShare) && likeness > kMatchingShare;
    return highlights ? Decoration::Highlight : Decoration::None;
  }
  // Only rules must have the colour of their text, alpha included; highlights were settled above
  // without it.
  if (path_color != text_color) return Decoration::None;

  // For a text from 0 to 12, the strike-out band is 3 to 9 and the underline band, with its slack,
  // -1 to 4. The two overlap, so the order of the tests matters: a rule at 3.5 counts as a
  // strike-out.
  const float quarter = text.Height() / 4;
  if (RunsAlong(path, {text.left, text.right, text.bottom + quarter, text.top - quarter}))
    return Decoration::Strikeout;
  CJXQ_FloatRect lower_band{text.left, text.right, text.bottom, text.bottom + quarter};
  lower_band.Inflate(kUnderlineSlack, kUnderlineSlack);
  return RunsAlong(path, lower_band) ? Decoration::Underline : Decoration::None;
}

void CPDFSDK_TextBoxMerge::ClaimDecorations(TextBoxLine& line) {
  if (HasMode(pdf::merge_mode::kReading) || line.rect.IsEmpty() || line.objects.empty()) return;
  // The upper rule of a table may look like an underline, but column rules hang from it.
  const auto carries_rules = [&](const CJXQ_FloatRect& rule) {
    // Under a rule from 100 to 101, a path 1 wide from 80 to 101 hangs: it reaches 20 below the
    // rule and is more than four times as high as wide.
    constexpr float kTouching = 1, kLeastLength = 6;
    CJXQ_FloatRect reach = rule;
    reach.Inflate(kTouching, kTouching);
    const auto hangs = [&](size_t i) {
      // The numbers of path_index_ are used as positions in paths_, so both must keep the same
      // order.
      const CJXQ_FloatRect& other = paths_[i].rect;
      return other.Overlaps(reach) && rule.bottom - other.bottom > kLeastLength &&
             other.top < rule.top + kTouching && other.Width() < other.Height() / 4;
    };
    return path_index_ && path_index_->FindFirst(reach, 0, hangs);
  };
  // Many programs paint the ground of a paragraph line by line. A white one may go with its text: nobody sees
  // the hole.
  const auto is_part_of_ground = [&](const MergePathRect& strip) {
    constexpr uint32_t kWhite = 0xFFFFFF;
    // Alpha is passed as 0 so that colours compare by RGB alone, here and with the neighbours
    // below.
    const uint32_t color = FillArgb(*strip.path, 0);
    constexpr float kSameEdge = 0.1f, kTouching = 0.5f;
    const auto touch = [](float a, float b) { return std::abs(a - b) < kTouching; };
    CJXQ_FloatRect reach = strip.rect;
    reach.Inflate(kTouching, kTouching);
    const auto goes_on = [&](size_t i) {
      const MergePathRect& other = paths_[i];
      // The ground goes on where a filled path of the same colour and the same left and right
      // edges adjoins above or below.
      return other.path->IsFilled() &&
             (touch(other.rect.top, strip.rect.bottom) || touch(other.rect.bottom, strip.rect.top)) &&
             std::abs(other.rect.left - strip.rect.left) < kSameEdge &&
             std::abs(other.rect.right - strip.rect.right) < kSameEdge && FillArgb(*other.path, 0) == color;
    };
    return color != kWhite && path_index_ && path_index_->FindFirst(reach, 0, goes_on);
  };
  for (MergePathRect& record : paths_) {
    if (!MayDecorate(record, line)) continue;
    const Decoration kind = DecorationOfLine(record, line);
    if (kind == Decoration::None || (kind == Decoration::Underline && carries_rules(record.rect)) ||
        (kind == Decoration::Highlight && is_part_of_ground(record)))
      continue;
    // The kind is set before the record is copied, so the line's copy carries it, and MayDecorate
    // refuses the path to later lines. A path skipped above stays free for them.
    record.kind = kind;
    claimed_paths_.insert(record.path);
    line.decorations.push_back(record);
  }
}
