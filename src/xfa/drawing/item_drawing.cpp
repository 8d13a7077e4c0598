/*
 * Draws one field or fixed drawing of a form onto the canvas. Draw paints the border of the whole
 * item and then branches by element; the field branch picks a way to draw by the kind of its user
 * interface element. Boxes from measure_ are relative to the item with y growing downwards, while
 * the canvas has y upwards, so OnCanvas or a subtraction from size_.height stands between the two.
 * Fixed and shown text is laid out, goes through DrawLines, which places and cuts it, and reaches
 * the canvas in DrawLine; typed text brings its own origin and goes to DrawLine directly.
 */
#include "xfa/drawing/item_drawing.h"

#include <algorithm>
#include <cmath>

#include "base/utf8.h"
#include "pdf/core/objects/object.h"
#include "pdf/edit/edit_provider.h"
#include "pdf/font/fonts/font_types.h"
#include "pdf/form/appearance/marks.h"
#include "xfa/drawing/borders.h"
#include "xfa/fields/field_data.h"
#include "xfa/model/document.h"

using enum XfaElement;

namespace xfa {
namespace {

// Slack added to the width of a layout, so that text which just fits is not broken by a rounding
// difference.
constexpr float kRounding = 0.05f;
constexpr Color kChosen = 0xFFCCDDFF;

// Whether a line ends within a word of Latin letters or a number.
bool BreaksWords(const TextBox& text) {
  // Counts anything above the blank and below 0x250, digits and most punctuation included. After a
  // hyphen or slash a break is ordinary: "Amo" and "unt" on two lines is a broken word, "A-" and
  // "B" is not.
  const auto is_in_word = [](char16_t unit) {
    return unit > u' ' && unit < 0x250 && unit != u'-' && unit != u'/';
  };
  for (size_t i = 0; i + 1 < text.lines.size(); ++i) {
    const std::vector<TextPiece>&line = text.lines[i].pieces, &next = text.lines[i + 1].pieces;
    // The end of a paragraph breaks no word, whatever letters stand on either side. Lines without
    // pieces have no letters to compare.
    if (line.empty() || next.empty() || text.lines[i].ends_paragraph) continue;
    if (is_in_word(line.back().text.back()) && is_in_word(next.front().text.front())) return true;
  }
  return false;
}

// Passes null through, so that calls can be nested without a check at each level.
CXFA_Node* Below(const CXFA_Node* node, XfaElement element) {
  return node ? node->FindChildByElement(element) : nullptr;
}

void StrokeLevel(pdf::Canvas& canvas, float left, float right, float y, float width, Color color) {
  CJXQ_PathData path;
  path.MoveTo(left, y);
  path.LineTo(right, y);
  canvas.Stroke(path, ToCanvasColor(color), {.width = width});
}

// Without a user interface node or a known mark, the shape decides: a circle in a round box, a
// cross in any other.
CPWL_GlyphStyle MarkOf(const CXFA_Node* ui, bool is_round) {
  switch (ui ? ui->GetEnumOrUnknown(XfaAttribute::kMark) : XfaEnum::kDefault) {
    case XfaEnum::kCheck:
      return CPWL_GlyphStyle::Check;
    case XfaEnum::kCircle:
      return CPWL_GlyphStyle::Circle;
    case XfaEnum::kCross:
      return CPWL_GlyphStyle::Cross;
    case XfaEnum::kDiamond:
      return CPWL_GlyphStyle::Diamond;
    case XfaEnum::kSquare:
      return CPWL_GlyphStyle::Square;
    case XfaEnum::kStar:
      return CPWL_GlyphStyle::Star;
    default:
      return is_round ? CPWL_GlyphStyle::Circle : CPWL_GlyphStyle::Cross;
  }
}

}  // namespace

void ItemDrawing::Draw() {
  // The frame spans the whole item, and it comes first so that the content lies over its ground.
  const CJXQ_FloatRect all = OnCanvas({.width = size_.width, .height = size_.height});
  DrawBorder(canvas_, Below(&node_, kBorder), all);
  if (node_.Is(kDraw)) DrawDrawing();
  if (node_.Is(kField)) DrawField();
}

void ItemDrawing::DrawDrawing() {
  const FieldParts parts = measure_.GetParts(node_, size_);
  const CXFA_Node* const value = Below(&node_, kValue);
  // The first child of the value alone decides what kind of drawing this is.
  CXFA_Node* const content = value ? value->GetFirstChild() : nullptr;
  if (!content) return;
  const CJXQ_FloatRect box = OnCanvas(parts.value);
  switch (content->GetElementId()) {
    case kLine:
      // The qualification is needed: within the class, the member DrawLine for text hides the free
      // function of that name.
      return xfa::DrawLine(canvas_, *content, box);
    case kRectangle:
      return DrawBorder(canvas_, content, box);
    case kArc:
      return DrawArc(canvas_, *content, box);
    case kImage:
      return DrawPicture(*content, parts.value);
    default:
      // Text is read from the item and not from the content node, and it goes into the content box
      // where shapes and pictures get the value box.
      return DrawFixedText(node_, parts.content);
  }
}

void ItemDrawing::DrawField() {
  CXFA_FieldData data(node_);
  const FieldParts parts = measure_.GetParts(node_, size_);
  // A field without a user interface element is treated as a text field.
  const XfaElement kind = data.GetUiElement().value_or(kTextEdit);
  const CXFA_Node* const ui = data.GetUiNode();
  // Comes before the branches on the kind, because buttons and check buttons have captions too.
  // The presence must be exactly visible here.
  if (CXFA_Node* const caption = Below(&node_, kCaption);
      caption && caption->GetEnumOrUnknown(XfaAttribute::kPresence) == XfaEnum::kVisible) {
    const Insets insets = GetInsets(*caption);
    const Box room{.x = parts.caption.x + insets.left,
                   .y = parts.caption.y + insets.top,
                   .width = parts.caption.width - insets.Width(),
                   .height = parts.caption.height - insets.Height()};
    DrawFixedText(*caption, room);
  }
  // A button shows nothing beyond the item's border and its caption.
  if (kind == kButton) return;
  // Leaves before the border below, since a check button draws its own, which may be round.
  if (kind == kCheckButton) return DrawCheckButton(parts.value);
  DrawBorder(canvas_, Below(ui, kBorder), OnCanvas(parts.value));
  if (kind == kImageEdit || kind == kImage) {
    if (CXFA_Node* const image = Below(Below(&node_, kValue), kImage)) DrawPicture(*image, parts.content);
    return;
  }
  if (kind == kSignature) return;
  if (kind == kChoiceList && data.IsListBoxMode()) return DrawList(parts.content);
  if (const CXFA_Node* const comb = Below(ui, kComb)) {
    // A comb without a positive number of cells is passed over, and the field is drawn like one
    // without a comb. This also keeps DrawComb from dividing by zero.
    const int cells = comb->GetIntegerOrZero(XfaAttribute::kNumberOfCells);
    if (cells > 0) return DrawComb(parts.content, cells);
  }
  // Typed text takes the place of the stored value for as long as the field has any.
  if (const TypedText* const typed = measure_.GetTypedText(node_))
    return DrawTypedText(*typed, parts.content);
  if (kind == kPasswordEdit) {
    const CJXQ_WideString sign = ui ? ui->GetTextOrEmpty(XfaAttribute::kPasswordChar) : CJXQ_WideString();
    // One sign for each unit of the value, so five units show as "*****" if no sign is given. Of a
    // longer sign only the first unit is used.
    const CJXQ_WideString hidden(std::u16string(data.GetRawValue().size(), sign.empty() ? u'*' : sign[0]));
    return DrawText(MakeShownText(node_, hidden), parts.content, /*wraps=*/false);
  }
  const bool wraps =
      kind == kTextEdit && ui && ui->ReadBooleanValue(XfaAttribute::kMultiLine).value_or(false);
  // An empty value goes on to the shown value below, which is then drawn with wrapping.
  if (wraps && !data.GetRawValue().empty()) {
    const CXFA_Node* const para = Below(&node_, kPara);
    const XfaEnum alignment = para ? para->GetEnumOrUnknown(XfaAttribute::kVAlign) : XfaEnum::kTop;
    return DrawLines(measure_.LayOutValue(node_, parts.content.width), alignment, parts.content, 0);
  }
  DrawText(measure_.GetShownValue(node_), parts.content, wraps);
}

void ItemDrawing::DrawCheckButton(const Box& place) {
  CXFA_FieldData data(node_);
  const CXFA_Node* const ui = data.GetUiNode();
  const CJXQ_FloatRect box = OnCanvas(place);
  const bool is_round = ui && ui->GetEnumOrUnknown(XfaAttribute::kShape) == XfaEnum::kRound;
  // The border gets the same roundness as the mark and is drawn first, as its ground would cover
  // the mark.
  DrawBorder(canvas_, Below(ui, kBorder), box, is_round);
  // Any state other than on leaves the box empty.
  if (data.GetCheckIndex() != CheckState::kOn) return;
  const CXFA_Node* const font = Below(&node_, kFont);
  const Color color = GetBoxFillColor(font);
  pdf::DrawMark(canvas_, box, MarkOf(ui, is_round), ToCanvasColor(color), is_round);
}

void ItemDrawing::DrawList(const Box& box) {
  CXFA_FieldData data(node_);
  const std::vector<CJXQ_WideString> items = data.GetListItems(false);
  // The last row may begin inside the box and end below it. With rows of 12 in a box of 30, the
  // third starts at 24 and is cut at 30.
  const auto clip = canvas_.Clip(OnCanvas(box));
  float y = box.y;
  for (size_t i = 0; i < items.size() && y < box.Bottom(); ++i) {
    const ShownText text = MakeShownText(node_, items[i]);
    // Measured without a width, so a long item is not wrapped into a taller row.
    const float height = measure_.GetTextLayout().Layout(text, std::nullopt).height;
    // Rows without height would all land on the same spot.
    if (height <= 0) break;
    const Box row{.x = box.x, .y = y, .width = box.width, .height = height};
    // Filled before the text, which would otherwise be covered.
    if (data.IsItemSelected(static_cast<int>(i))) canvas_.FillRect(OnCanvas(row), ToCanvasColor(kChosen));
    DrawText(text, row, /*wraps=*/false);
    y += height;
  }
}

void ItemDrawing::DrawComb(const Box& box, int cells) {
  constexpr int kMaxCells = 1000;
  // Bounds the number of strokes, as the count comes straight from the form.
  cells = std::min(cells, kMaxCells);
  const float width = box.width / static_cast<float>(cells);
  const CXFA_Node* const border = Below(CXFA_FieldData(node_).GetUiNode(), kBorder);
  if (CXFA_Node* const edge = Below(border, kEdge);
      edge && edge->GetEnumOrUnknown(XfaAttribute::kPresence) == XfaEnum::kVisible) {
    const CXFA_StrokeData stroke(edge);
    const CJXQ_FloatRect all = OnCanvas(box);
    // Only the inner dividers: five cells need four lines, and the outer ones belong to the
    // field's border.
    for (int i = 1; i < cells; ++i) {
      CJXQ_PathData path;
      path.MoveTo(all.left + static_cast<float>(i) * width, all.bottom);
      path.LineTo(all.left + static_cast<float>(i) * width, all.top);
      canvas_.Stroke(path, ToCanvasColor(stroke.GetStrokeColor()),
                     {.width = stroke.GetThickness().ToPoints()});
    }
  }
  if (const TypedText* const typed = measure_.GetTypedText(node_)) return DrawTypedText(*typed, box);
  const CJXQ_WideString value = CXFA_FieldData(node_).GetValue(ValueKind::kDisplay);
  // Counts code points and not units, so that a character made of a surrogate pair takes one cell.
  int used = 0;
  for (size_t i = 0; i < value.size();) {
    base::NextCodePoint(value, i);
    ++used;
  }
  const CXFA_Node* const para = Below(&node_, kPara);
  const XfaEnum alignment = para ? para->GetEnumOrUnknown(XfaAttribute::kHAlign) : XfaEnum::kLeft;
  // Four characters in ten cells start at cell 6 if aligned right and at cell 3 if centred. With
  // twelve characters the first cell is -2 or -1.
  int cell = alignment == XfaEnum::kRight    ? cells - used
             : alignment == XfaEnum::kCenter ? (cells - used) / 2
                                             : 0;
  for (size_t i = 0; i < value.size(); ++cell) {
    const size_t begin = i;
    base::NextCodePoint(value, i);
    ShownText sign = MakeShownText(node_, CJXQ_WideView(value).substr(begin, i - begin));
    // The field's alignment has already chosen the cells; within its cell each character is
    // centred.
    for (TextParagraph& paragraph : sign.paragraphs) paragraph.alignment = XfaEnum::kCenter;
    const float x = box.x + static_cast<float>(cell) * width;
    // Characters that fall outside the comb are skipped on either side, so right-aligned text that
    // is too long loses its beginning.
    if (cell >= 0 && cell < cells)
      DrawText(sign, {.x = x, .y = box.y, .width = width, .height = box.height}, /*wraps=*/false);
  }
}

void ItemDrawing::DrawTypedText(const TypedText& typed, const Box& box) {
  const TypedTextBox text(measure_.GetTextLayout(), node_, typed, box);
  CJXQ_FloatRect window = OnCanvas(box);
  // One unit of margin keeps the edges of letters at the border of the box from being cut.
  window.Inflate(1, 1);
  const auto clip = canvas_.Clip(window);
  // The selection lies beneath the letters, so it is filled before them.
  for (const Box& part : text.GetSelection()) canvas_.FillRect(OnCanvas(part), ToCanvasColor(kChosen));
  const CJXQ_PointF origin = text.GetOrigin();
  // Origin and baseline are measured downwards from the top of the item, so their sum is taken off
  // its height.
  for (const TextLineBox& line : text.GetLines().lines)
    DrawLine(line, {origin.x, size_.height - origin.y - line.baseline});
}

void ItemDrawing::DrawPicture(CXFA_Node& image, const Box& place) {
  const Picture picture = pictures_.Get(image);
  // The sizes are divisors below, and a missing stream could not be drawn or asked for its number.
  if (!picture.stream || picture.width <= 0 || picture.height <= 0 || place.width <= 0 || place.height <= 0)
    return;
  const float width = static_cast<float>(picture.width), height = static_cast<float>(picture.height);
  // Stretches to the whole place unless one of the aspects below replaces the size.
  Size size{place.width, place.height};
  const XfaEnum aspect = image.GetEnumOrUnknown(XfaAttribute::kAspect);
  const auto scale_by = [&](float scale) { size = {width * scale, height * scale}; };
  // The smaller ratio wins: a picture of 400 by 100 in a place of 200 by 100 is scaled by 0.5 to
  // 200 by 50.
  if (aspect == XfaEnum::kFit) scale_by(std::min(place.width / width, place.height / height));
  if (aspect == XfaEnum::kActual) scale_by(picture.points_per_pixel);
  if (aspect == XfaEnum::kWidth) scale_by(place.width / width);
  if (aspect == XfaEnum::kHeight) scale_by(place.height / height);
  const CXFA_Node* const para = Below(&node_, kPara);
  const XfaEnum across = para ? para->GetEnumOrUnknown(XfaAttribute::kHAlign) : XfaEnum::kLeft;
  const XfaEnum down = para ? para->GetEnumOrUnknown(XfaAttribute::kVAlign) : XfaEnum::kTop;
  // The part of the spare room that goes before the picture: none, half or all of it. If the
  // picture is larger than its place the room is negative, so a centred one sticks out equally on
  // both sides and is cut by the clip.
  const auto share = [](XfaEnum alignment, XfaEnum middle, XfaEnum end) {
    return alignment == middle ? 0.5f : alignment == end ? 1.0f : 0.0f;
  };
  const CJXQ_FloatRect box = OnCanvas(place);
  const float x = box.left + (place.width - size.width) * share(across, XfaEnum::kCenter, XfaEnum::kRight);
  const float top = box.top - (place.height - size.height) * share(down, XfaEnum::kMiddle, XfaEnum::kBottom);
  const auto clip = canvas_.Clip(box);
  const std::string name = "Im" + std::to_string(picture.stream->GetObjNum());
  // The matrix scales a unit square to the size and puts its lower left corner at x and top -
  // height. The name follows the object number, so the same picture gets the same name each time.
  canvas_.Form(name, *picture.stream, {size.width, 0, 0, size.height, x, top - size.height});
}

// ---- Text ----

void ItemDrawing::DrawFixedText(CXFA_Node& owner, const Box& box) {
  const ShownText text = ReadShownText(owner);
  if (text.IsEmpty() || box.width <= 0) return;
  // The window shows the whole item, so its text is fitted and drawn without being kept.
  if (window_.top <= 0 && window_.bottom >= size_.height)
    return DrawLines(FitFixedText(text, box), text.vertical_alignment, box, 0);
  // An item that reaches beyond the window is drawn once for each window, and fitting can take
  // several layouts, so the result is kept per owner. Any edit of the document changes the count
  // and empties the store. The key holds no box, so the box of an owner must stay the same between
  // edits.
  const uint64_t edit_count = owner.GetDocument().GetEditCount();
  if (std::exchange(long_texts_.edit_count, edit_count) != edit_count) long_texts_.by_owner.clear();
  const auto [known, is_new] = long_texts_.by_owner.try_emplace(&owner);
  if (is_new) known->second = FitFixedText(text, box);
  DrawLines(known->second, text.vertical_alignment, box, 0);
}

// A font that stands in for one that is not installed may be wider. Then letters are narrower rather than
// lines lost.
TextBox ItemDrawing::FitFixedText(const ShownText& text, const Box& box) {
  // Tries at most eight widths, from 100 down to 65 percent. Each starts again from a copy of the
  // given text, so the factors do not multiply up: a scale of 80 becomes 76 at 95 percent.
  constexpr int kNarrowest = 65, kStep = 5;
  for (int scale = 100; scale >= kNarrowest; scale -= kStep) {
    ShownText narrowed = text;
    for (TextParagraph& paragraph : narrowed.paragraphs) {
      for (TextSpan& span : paragraph.spans)
        span.look.horizontal_scale = span.look.horizontal_scale * scale / 100;
    }
    TextBox laid_out = measure_.GetTextLayout().Layout(narrowed, box.width + kRounding);
    // Text with no more lines than paragraphs has not been wrapped, so narrower letters could not
    // save a line, and its height is accepted as it is.
    const bool fits = laid_out.height <= box.height + 1 || laid_out.lines.size() <= text.paragraphs.size();
    if (fits && !BreaksWords(laid_out)) return laid_out;
  }
  // If even the narrowest letters do not fit, the text keeps its full width and DrawLines cuts
  // what is too much.
  return measure_.GetTextLayout().Layout(text, box.width + kRounding);
}

void ItemDrawing::DrawText(const ShownText& text, const Box& box, bool wraps) {
  if (text.IsEmpty() || box.width <= 0) return;
  TextLayout& layout = measure_.GetTextLayout();
  float shift = 0;
  TextBox laid_out = layout.Layout(text, box.width + kRounding);
  // More lines than paragraphs means that something was wrapped.
  if (!wraps && laid_out.lines.size() > text.paragraphs.size()) {
    // One long line, of which the beginning shows, or the end.
    laid_out = layout.Layout(text, std::nullopt);
    const XfaEnum alignment = text.paragraphs[0].alignment;
    // The line is wider than the box, so the shift is negative: 130 in a box of 100 moves by -30
    // if aligned right, which shows the end, and by -15 if centred. Aligned left it stays at 0 and
    // shows the beginning. The first paragraph decides for all.
    if (alignment == XfaEnum::kRight) shift = box.width - laid_out.width;
    if (alignment == XfaEnum::kCenter) shift = (box.width - laid_out.width) / 2;
  }
  DrawLines(laid_out, text.vertical_alignment, box, shift);
}

void ItemDrawing::DrawLines(const TextBox& laid_out, XfaEnum vertical_alignment, const Box& box,
                            float shift) {
  // Never negative, so text that is too tall starts at the top whatever its alignment, and its
  // first lines are the ones that stay.
  const float room = std::max(box.height - laid_out.height, 0.0f);
  float top = box.y;
  if (vertical_alignment == XfaEnum::kMiddle) top += room / 2;
  if (vertical_alignment == XfaEnum::kBottom) top += room;

  // Letters may reach a little out of their lines.
  const bool is_cut =
      laid_out.height > box.height + 1 || laid_out.width > box.width * (1 + kMostOverhang) + 1;
  CJXQ_FloatRect window = OnCanvas(box);
  window.Inflate(1, 1);
  const auto draw = [&] {
    for (const TextLineBox& line : laid_out.lines) {
      const float baseline = top + line.baseline;
      // Leaves out lines whose baseline is above the box and, if the text is cut, those that begin
      // below it.
      if (baseline < box.y || (is_cut && top + line.top > box.Bottom())) continue;
      // Pages end between lines: one that only touches the window stands on the page before or behind.
      constexpr float kTouch = 0.5f;
      // Compared in the item's own coordinates, downwards from its top. With a window that starts
      // at 700, a line ending at 700.2 is skipped, since it overlaps by less than half a unit.
      if (top + line.top + line.height < window_.top + kTouch || top + line.top > window_.bottom - kTouch)
        continue;
      DrawLine(line, {box.x + shift, size_.height - baseline});
    }
  };
  // Text that fits is drawn without a clip, so that overhanging letters stay whole.
  if (!is_cut) return draw();
  const auto clip = canvas_.Clip(window);
  draw();
}

// Draws a laid out line piece by piece, each with a single look: characters become codes and
// widths, these become runs, and rules are stroked last. `origin` is the start of the baseline on
// the canvas.
void ItemDrawing::DrawLine(const TextLineBox& line, CJXQ_PointF origin) {
  CJXQ_Edit_Provider widths(fonts_);
  for (const TextPiece& piece : line.pieces) {
    const CharLook& look = piece.look;
    const CJXQ_PointF start = origin + CJXQ_PointF{piece.x, look.baseline_shift};
    // The position is relative to the start of the piece; all else is the same for its runs.
    const auto new_run = [&](float x) {
      return pdf::TextRun{.font_index = piece.font_index,
                          .font_size = look.size,
                          .horz_scale = look.horizontal_scale,
                          .char_space = look.letter_spacing,
                          .origin = start + CJXQ_PointF{x, 0},
                          .codes = {}};
    };
    struct Sign {
      char32_t character;
      uint32_t code;
      float width;
    };
    std::vector<Sign> signs;
    float natural_width = 0;
    int blanks = 0;
    for (size_t i = 0; i < piece.text.size();) {
      const char32_t character = base::NextCodePoint(piece.text, i);
      const uint32_t code = fonts_.GetCharCodeInFont(piece.font_index, character);
      // Glyph widths are in thousandths of the font size: 500 at size 12 and full scale gives 6.
      // Letter spacing is added after scaling and is not narrowed with the letters.
      const float width = static_cast<float>(widths.GetCharWidth(piece.font_index, character, code)) *
                              look.size / 1000 * static_cast<float>(look.horizontal_scale) / 100 +
                          look.letter_spacing;
      signs.push_back({character, code, width});
      natural_width += width;
      blanks += character == U' ';
    }
    // What a justified line has beyond its text lies between its words.
    const float spare = blanks > 0 ? (piece.width - natural_width) / static_cast<float>(blanks) : 0;
    // Less than a hundredth of the font size per blank is treated as rounding, and the piece stays
    // a single run. A piece 110 wide with 100 of text and four blanks has 2.5 to spare at each,
    // well over the 0.12 of size 12.
    const bool is_spread = spare > 0.01f * look.size;
    std::vector<pdf::TextRun> runs{new_run(0)};
    struct Stretch {
      float left, right;
    };
    std::vector<Stretch> words;
    bool is_in_word = false;
    float x = 0;
    for (const Sign& sign : signs) {
      // A character without a code in the font adds nothing to the run, but its width still moves
      // x.
      if (sign.code != pdf::kNoCharCode) runs.back().codes.push_back(sign.code);
      const bool was_in_word = std::exchange(is_in_word, sign.character != U' ');
      if (is_in_word && !was_in_word) words.push_back({x, x});
      x += sign.width;
      if (is_in_word) words.back().right = x;
      // Moves x itself and not just the new run, so that later words and the rules under them
      // shift along. The blank's own width has been added already.
      if (is_spread && sign.character == U' ') runs.push_back(new_run(x += spare));
    }
    // A blank at the end of a spread piece opens a run that gets no codes.
    std::erase_if(runs, [](const pdf::TextRun& run) { return run.codes.empty(); });
    canvas_.Text(runs, fonts_, ToCanvasColor(look.color));
    const float thickness = look.size / 18;
    const auto draw_rules = [&](TextRules rules, float height) {
      // By word, the rules leave out the blanks; otherwise one stretch covers the full width of
      // the piece, widened gaps included.
      for (const Stretch& part : rules.by_word ? words : std::vector<Stretch>{{0, piece.width}}) {
        for (int i = 0; i < rules.count; ++i) {
          // Each further rule lies two thicknesses lower, which leaves a gap of one between them.
          // At size 18 the thickness is 1, and a double underline has its strokes at 2 and 4 below
          // the baseline.
          StrokeLevel(canvas_, start.x + part.left, start.x + part.right,
                      start.y + height - 2 * thickness * static_cast<float>(i), thickness, look.color);
        }
      }
    };
    draw_rules(look.underline, -look.size / 9);
    // Positive heights lie above the baseline, so at size 18 this rule crosses the letters at 4.5.
    draw_rules(look.line_through, look.size / 4);
  }
}

}  // namespace xfa
