/*
 * Divides a field into caption, widget and content, finds the size it needs, and finds where it
 * may be cut between two pages. MeasureField works outwards, from the text through the caption and
 * the insets to the limits; GetParts works inwards from a given size. Both rely on PlaceCaption,
 * so that what was measured also fits when it is placed. FindSplitPosition looks at the stretches
 * that FindUncutParts derives from those parts. Two caches hold one field each, for its lines and
 * its stretches, and an edit of the document makes them stale through the edit count.
 */
#include "xfa/text/field_parts.h"

#include <algorithm>
#include <cmath>

#include "xfa/fields/field_data.h"
#include "xfa/fields/property_views.h"
#include "xfa/model/document.h"

using enum XfaElement;

namespace xfa {
namespace {

// A length of zero, or one within the tolerance, counts as not given, so the field is measured
// instead.
std::optional<float> LengthOf(const CXFA_Node& node, XfaAttribute attribute) {
  const auto length = node.ReadMeasurementValue(attribute, false);
  const float points = length ? length->ToPoints() : 0;
  return points > kTolerance ? std::optional(points) : std::nullopt;
}

// Lines have a side of no length.
std::optional<float> GivenSide(const CXFA_Node& node, XfaAttribute attribute) {
  // A draw with a written height of 0 stays 0 high, while a field with the same height grows to
  // fit its text.
  const bool is_given = node.Is(kDraw) && node.ReadMeasurementValue(attribute, false);
  return is_given ? std::optional(node.GetPointsOrZero(attribute)) : LengthOf(node, attribute);
}

// The maximum is applied last and wins over a larger minimum: 30 with a minimum of 50 and a
// maximum of 40 gives 40. A maximum of 0 is no limit.
float WithinLimits(const CXFA_Node& node, float length, XfaAttribute min, XfaAttribute max) {
  length = std::max(length, LengthOf(node, min).value_or(0));
  return std::min(length, std::max(LengthOf(node, max).value_or(kNoLimit), 0.0f));
}

// Asks whether the part takes up room. An invisible one does, and so counts as shown here.
bool IsShown(const CXFA_Node& part) {
  const XfaEnum presence = part.GetEnumOrUnknown(XfaAttribute::kPresence);
  return presence != XfaEnum::kHidden && presence != XfaEnum::kInactive;
}

// Those of the widget inside the field: a text field has its own.
Insets WidgetInsets(CXFA_Node& field) {
  const CXFA_Node* const ui = CXFA_FieldData(field).GetUiNode();
  return ui ? GetInsets(*ui) : Insets();
}

// Insets larger than the box leave a size of 0, not a negative one.
Box Inside(const Box& box, const Insets& insets) {
  return {.x = box.x + insets.left,
          .y = box.y + insets.top,
          .width = std::max(box.width - insets.Width(), 0.0f),
          .height = std::max(box.height - insets.Height(), 0.0f)};
}

}  // namespace

// Without a caption the defaults hold: a reserve of 0 on the left, which adds nothing to the sums
// of the callers.
struct FieldMeasure::CaptionPlace {
  XfaEnum side = XfaEnum::kLeft;
  float reserve = 0;  // across the side on which it stands
  Size size;          // of its text

  bool IsBeside() const { return side == XfaEnum::kLeft || side == XfaEnum::kRight; }
  bool IsInline() const { return side == XfaEnum::kInline; }
};

FieldMeasure::CaptionPlace FieldMeasure::PlaceCaption(CXFA_Node& field, std::optional<float> width) {
  CaptionPlace place;
  CXFA_Node* const caption = field.Is(kDraw) ? nullptr : field.FindChildByElement(kCaption);
  if (!caption || !IsShown(*caption)) return place;
  place.side = caption->GetEnumOrUnknown(XfaAttribute::kPlacement);
  const float reserve = caption->GetPointsOrZero(XfaAttribute::kReserve);
  const Insets insets = GetInsets(*caption);
  // A caption beside the value wraps within its reserve if it has one; above or below, it has the
  // whole width.
  const std::optional<float> room = place.IsBeside() ? (reserve > 0 ? std::optional(reserve) : width) : width;
  const ShownText text = ReadShownText(*caption);
  // An empty caption with a reserve still keeps its room free.
  if (text.IsEmpty() && reserve <= 0) return place;
  // At least one point, so that insets wider than the room do not ask for lines of no or negative
  // width.
  const TextBox box =
      text_.Layout(text, room ? std::optional(std::max(*room - insets.Width(), 1.0f)) : std::nullopt);
  place.size = {box.width + insets.Width(), box.height + insets.Height()};
  // Without a reserve the text decides: by its width beside the value, by its height above or
  // below.
  place.reserve = reserve > 0 ? reserve : place.IsBeside() ? place.size.width : place.size.height;
  return place;
}

// A check box has its own size and stands next to its caption, or where that would be.
Box FieldMeasure::PlaceCheckButton(CXFA_Node& field, const Box& room, const CaptionPlace& caption) {
  const CXFA_Node* const ui = CXFA_FieldData(field).GetUiNode();
  const CXFA_Node* const para = field.FindChildByElement(kPara);
  // The same size and the same 10 without a widget as in MeasureValue, so that the box fits the
  // room that was measured for it.
  const float size = ui ? ui->GetPointsOrZero(XfaAttribute::kSize) : 10;
  Box box{
      .x = room.x, .y = room.y, .width = std::min(size, room.width), .height = std::min(size, room.height)};
  const float free_width = room.width - box.width, free_height = room.height - box.height;
  if (caption.side == XfaEnum::kLeft) {
    box.x += free_width;
  } else if (!caption.IsBeside() && para) {
    box.x += ShareBefore(*para, free_width);
  }
  const XfaEnum side = para ? para->GetEnumOrUnknown(XfaAttribute::kVAlign) : XfaEnum::kTop;
  box.y += side == XfaEnum::kBottom ? free_height : side == XfaEnum::kMiddle ? free_height / 2 : 0;
  return box;
}

// The pointer serves only for comparison in GetTypedText, and is not followed.
void FieldMeasure::SetTypedText(const CXFA_Node* field, TypedText typed) {
  typed_into_ = field;
  typed_ = std::move(typed);
}

// A draw and a field with HTML in its value are read with their own styles. Other fields show the
// display form of their value, in the font of the field.
ShownText FieldMeasure::GetShownValue(CXFA_Node& field) {
  if (field.Is(kDraw)) return ReadShownText(field);
  CXFA_FieldData data(field);
  const CXFA_Node* const value = field.FindChildByElement(kValue);
  const CXFA_Node* const rich = value ? value->FindChildByElement(kExData) : nullptr;
  if (rich && rich->GetTextOrEmpty(XfaAttribute::kContentType) == u"text/html") return ReadShownText(field);
  return MakeShownText(field, data.GetValue(ValueKind::kDisplay));
}

// The reference leads into the cache of one entry. A call with another width, or after an edit,
// overwrites it just as one for another field does, so copy what must last longer.
const TextBox& FieldMeasure::LayOutValue(CXFA_Node& field, float width) {
  const uint64_t edit_count = field.GetDocument().GetEditCount();
  if (known_value_.field == &field && known_value_.edit_count == edit_count &&
      std::abs(known_value_.width - width) < kTolerance)
    return known_value_.box;
  ShownText text = GetShownValue(field);
  // An empty field has room for a line.
  if (text.IsEmpty() && !field.Is(kDraw)) text = MakeShownText(field, u" ");
  known_value_ = {&field, edit_count, width, text_.Layout(text, width)};
  return known_value_.box;
}

Size FieldMeasure::MeasureValue(CXFA_Node& field, std::optional<float> width) {
  CXFA_FieldData data(field);
  const Insets insets = WidgetInsets(field);
  switch (data.GetUiElement().value_or(kTextEdit)) {
    case kCheckButton: {
      const CXFA_Node* const ui = data.GetUiNode();
      const float size = ui ? ui->GetPointsOrZero(XfaAttribute::kSize) : 10;
      return {size + insets.Width(), size + insets.Height()};
    }
    // These have no size of their own to measure. Unless the template gives sides or minimums,
    // only insets and caption remain.
    case kImage:
    case kImageEdit:
    case kSignature:
    case kBarcode:
    case kButton:
      return {insets.Width(), insets.Height()};
    default:
      break;
  }
  // A text edit with a single line does not wrap, whatever the width; it is measured at its
  // natural length further down.
  const bool wraps =
      data.GetUiElement() != kTextEdit || field.Is(kDraw) ||
      (data.GetUiNode() && data.GetUiNode()->ReadBooleanValue(XfaAttribute::kMultiLine).value_or(false));
  if (width && wraps) {
    const TextBox& box = LayOutValue(field, std::max(*width - insets.Width(), 1.0f));
    return {box.width + insets.Width(), box.height + insets.Height()};
  }
  ShownText text = GetShownValue(field);
  if (text.IsEmpty() && !field.Is(kDraw)) text = MakeShownText(field, u" ");
  const TextBox box = text_.Layout(text, std::nullopt);
  return {box.width + insets.Width(), box.height + insets.Height()};
}

// A side comes from the argument, else from the template, else from the contents. Minimum and
// maximum apply only in the last case: a given side is not cut to them.
Size FieldMeasure::MeasureField(CXFA_Node& field, std::optional<float> width, std::optional<float> height) {
  if (!width) width = GivenSide(field, XfaAttribute::kW);
  if (!height) height = GivenSide(field, XfaAttribute::kH);
  // Nothing depends on the text now, so the costly layout is left out.
  if (width && height) return {*width, *height};

  const Insets insets = GetInsets(field);
  const std::optional<float> inner = width ? std::optional(std::max(*width - insets.Width(), 0.0f)) : width;
  const CaptionPlace caption = PlaceCaption(field, inner);
  std::optional<float> value_width = inner;
  // A width of 200 with insets of 5 on each side leaves 190; a caption of 50 beside the value
  // leaves it 140 to wrap in. A caption above or below takes no width.
  if (inner && caption.IsBeside()) value_width = std::max(*inner - caption.reserve, 0.0f);
  const Size value = MeasureValue(field, value_width);
  Size needed;
  if (caption.IsBeside()) {
    // Along the side where the caption stands, its reserve is added to the value; across it, the
    // larger of the two counts.
    needed = {caption.reserve + value.width, std::max(caption.size.height, value.height)};
  } else {
    needed = {std::max(caption.size.width, value.width), caption.reserve + value.height};
  }
  return {width.value_or(
              WithinLimits(field, needed.width + insets.Width(), XfaAttribute::kMinW, XfaAttribute::kMaxW)),
          height.value_or(WithinLimits(field, needed.height + insets.Height(), XfaAttribute::kMinH,
                                       XfaAttribute::kMaxH))};
}

bool FieldMeasure::HasRoomFor(CXFA_Node& field, Size size, CJXQ_WideView text) {
  const CXFA_Node* const ui = CXFA_FieldData(field).GetUiNode();
  const bool has_lines = ui && ui->ReadBooleanValue(XfaAttribute::kMultiLine).value_or(false);
  const XfaAttribute policy = has_lines ? XfaAttribute::kVScrollPolicy : XfaAttribute::kHScrollPolicy;
  const bool is_fixed = GivenSide(field, has_lines ? XfaAttribute::kH : XfaAttribute::kW).has_value();
  // Only a field whose side is fixed and whose scrolling is off can refuse a text.
  if (!is_fixed || !ui || ui->GetEnumOrUnknown(policy) != XfaEnum::kOff) return true;
  const Box room = GetParts(field, size).content;
  const TextBox box =
      text_.Layout(MakeShownText(field, text), has_lines ? std::optional(room.width) : std::nullopt);
  // A single line is taken even if it is higher than the room, or a low field could not be typed
  // into at all. In a field of one line, the text may exceed the width by a small share.
  return has_lines ? box.lines.size() <= 1 || box.height <= room.height + kTolerance
                   : box.width <= room.width * (1 + kMostOverhang);
}

// With 190 by 20 points inside the insets and a left caption of 50, the caption gets the first 50
// and the value the 140 to the right of it.
FieldParts FieldMeasure::GetParts(CXFA_Node& field, Size size) {
  const Box inner = Inside({.width = size.width, .height = size.height}, GetInsets(field));
  FieldParts parts{.caption = {}, .value = inner, .content = {}};
  const CaptionPlace caption = PlaceCaption(field, inner.width);
  if (CXFA_FieldData(field).GetUiElement() == kButton) {  // its caption stands on it
    parts.caption = parts.content = parts.value;
    return parts;
  }
  // An inline caption takes nothing away from the value.
  if (caption.reserve > 0 && !caption.IsInline()) {
    // Held to the room there is, so that the value does not get a negative size.
    const float reserve = std::min(caption.reserve, caption.IsBeside() ? inner.width : inner.height);
    parts.caption = inner;
    (caption.IsBeside() ? parts.caption.width : parts.caption.height) = reserve;
    (caption.IsBeside() ? parts.value.width : parts.value.height) -= reserve;
    if (caption.side == XfaEnum::kLeft) parts.value.x += reserve;
    if (caption.side == XfaEnum::kTop) parts.value.y += reserve;
    if (caption.side == XfaEnum::kRight) parts.caption.x = inner.Right() - reserve;
    if (caption.side == XfaEnum::kBottom) parts.caption.y = inner.Bottom() - reserve;
  }
  if (CXFA_FieldData(field).GetUiElement() == kCheckButton)
    parts.value = PlaceCheckButton(field, parts.value, caption);
  parts.content = Inside(parts.value, WidgetInsets(field));
  return parts;
}

// Lines of text, and widgets that are one picture. Frames and free space may be cut anywhere.
std::vector<FieldMeasure::Span> FieldMeasure::FindUncutParts(CXFA_Node& field, Size size) {
  // In a turned field the lines do not lie as they do here, so it is kept whole.
  if (QuarterTurns(field) != 0) return {{0, size.height}};
  const FieldParts parts = GetParts(field, size);
  std::vector<Span> spans;
  const auto add_lines = [&](const TextBox& text, XfaEnum alignment, const Box& room) {
    // Text that is higher than its room starts at the top and runs out below, whatever its
    // alignment.
    const float free = std::max(room.height - text.height, 0.0f);
    const float top = room.y + (alignment == XfaEnum::kBottom   ? free
                                : alignment == XfaEnum::kMiddle ? free / 2
                                                                : 0);
    for (const TextLineBox& line : text.lines)
      spans.push_back({top + line.top, top + line.top + line.height});
  };

  CXFA_Node* const caption = field.Is(kDraw) ? nullptr : field.FindChildByElement(kCaption);
  if (caption && parts.caption.width > 0) {
    const ShownText text = ReadShownText(*caption);
    const Box room = Inside(parts.caption, GetInsets(*caption));
    if (!text.IsEmpty()) add_lines(text_.Layout(text, room.width), text.vertical_alignment, room);
  }
  // Spans before this index belong to the caption, those from it on to the value. The joining at
  // the end depends on this order.
  const size_t caption_lines = spans.size();
  CXFA_FieldData data(field);
  const CXFA_Node* const ui = data.GetUiNode();
  switch (data.GetUiElement().value_or(kTextEdit)) {
    case kCheckButton:
    case kImage:
    case kImageEdit:
    case kSignature:
    case kBarcode:
    case kButton:
      spans.push_back({parts.value.y, parts.value.Bottom()});
      break;
    default: {
      const ShownText text = GetShownValue(field);
      if (text.IsEmpty()) break;
      const bool wraps = field.Is(kDraw) || (ui && ui->Is(kTextEdit) &&
                                             ui->ReadBooleanValue(XfaAttribute::kMultiLine).value_or(false));
      add_lines(wraps ? LayOutValue(field, parts.content.width) : text_.Layout(text, std::nullopt),
                text.vertical_alignment, parts.content);
    }
  }
  // Past this point there are lines of a caption, so the caption is not null, and there is at
  // least one span of the value.
  if (caption_lines == 0 || spans.size() == caption_lines) return spans;
  // A caption above or below stays with the line next to it.
  const XfaEnum side = caption->GetEnumOrUnknown(XfaAttribute::kPlacement);
  // With two caption lines at 0 to 24 and a first value line at 24 to 36, the new span is 0 to 36,
  // and no cut falls between them.
  if (side == XfaEnum::kTop) spans.push_back({spans.front().top, spans[caption_lines].bottom});
  if (side == XfaEnum::kBottom) spans.push_back({spans.back().top, spans[caption_lines - 1].bottom});
  return spans;
}

const std::vector<FieldMeasure::Span>& FieldMeasure::GetUncutParts(CXFA_Node& field, Size size) {
  const uint64_t edit_count = field.GetDocument().GetEditCount();
  constexpr float kSumError = 0.01f;  // the height adds up that of many pieces
  // Pieces of one field add up to slightly different heights. An exact comparison would lay out
  // the whole text again for each page.
  const bool is_known = known_uncut_.field == &field && known_uncut_.edit_count == edit_count &&
                        std::abs(known_uncut_.size.width - size.width) < kSumError &&
                        std::abs(known_uncut_.size.height - size.height) < kSumError;
  if (!is_known) known_uncut_ = {&field, edit_count, size, FindUncutParts(field, size)};
  return known_uncut_.parts;
}

SplitPosition FieldMeasure::FindSplitPosition(CXFA_Node& field, Size size, float above, float height) {
  const std::vector<Span>& spans = GetUncutParts(field, size);
  SplitPosition position;
  // The cut counts from the top of the field, as the spans do; it is turned back into a height of
  // the piece at the end.
  float cut = above + height;
  // Moving the cut up to the top of one span may bring it into another, so the spans are gone
  // through until it rests. It only moves up, by more than the tolerance, and so the loop ends.
  // Both flags start anew, as a line that was above the old cut may be below the new one. Lines of
  // 12 points and a height of 30: the third line, 24 to 36, moves the cut to 24.
  for (bool is_moved = true; is_moved;) {
    is_moved = position.shows_above = position.shows_below = false;
    for (const Span& span : spans) {
      if (span.bottom <= above + kTolerance) continue;  // it stands on an earlier page
      if (span.bottom <= cut + kTolerance) {
        position.shows_above = true;
      } else {
        position.shows_below = true;
        if (span.top < cut - kTolerance) {
          cut = span.top;
          is_moved = true;
        }
      }
    }
  }
  // A span that began before this piece can pull the cut above it. The height is then 0: nothing
  // more fits here.
  position.height = std::max(cut - above, 0.0f);
  return position;
}

}  // namespace xfa
