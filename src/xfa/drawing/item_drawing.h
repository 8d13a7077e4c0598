#pragma once

// Draws what one node of the form shows: its frame, and of fields and drawings their text, mark or picture.

#include <map>

#include "pdf/form/appearance/canvas.h"
#include "xfa/drawing/pictures.h"
#include "xfa/text/field_parts.h"

namespace xfa {

// The lines of the form's own texts that go on over several pages, each of which shows some of them.
struct LongTexts {
  uint64_t edit_count = 0;  // of the form
  std::map<const CXFA_Node*, TextBox> by_owner;
};

class ItemDrawing {
 public:
  // `size` is that of the node before it is turned. The canvas has its origin at the lower left corner.
  // Only what lies in `window`, a part of its height from the top, has to be drawn.
  struct Window {
    float top = 0, bottom = kNoLimit;
  };
  ItemDrawing(pdf::ContentCanvas& canvas, CXFA_Node& node, Size size, Window window, FieldMeasure& measure,
              IJXQ_Edit_FontMap& fonts, PictureStore& pictures, LongTexts& long_texts)
      : canvas_(canvas),
        node_(node),
        size_(size),
        window_(window),
        measure_(measure),
        fonts_(fonts),
        pictures_(pictures),
        long_texts_(long_texts) {}

  void Draw();

 private:
  CJXQ_FloatRect OnCanvas(const Box& box) const {
    return {box.x, box.Right(), size_.height - box.Bottom(), size_.height - box.y};
  }

  void DrawDrawing();
  void DrawField();
  void DrawCheckButton(const Box& box);
  void DrawList(const Box& box);
  void DrawComb(const Box& box, int cells);
  void DrawTypedText(const TypedText& typed, const Box& box);
  void DrawPicture(CXFA_Node& image, const Box& box);
  // Draws text of the form's own, which its author has seen fit: that of a draw or a caption.
  void DrawFixedText(CXFA_Node& owner, const Box& box);
  TextBox FitFixedText(const ShownText& text, const Box& box);
  // Goes on in as many lines as it takes if it `wraps`.
  void DrawText(const ShownText& text, const Box& box, bool wraps);
  void DrawLines(const TextBox& text, XfaEnum vertical_alignment, const Box& box, float shift);
  void DrawLine(const TextLineBox& line, CJXQ_PointF origin);

  pdf::ContentCanvas& canvas_;
  CXFA_Node& node_;
  const Size size_;
  const Window window_;
  FieldMeasure& measure_;
  IJXQ_Edit_FontMap& fonts_;
  PictureStore& pictures_;
  LongTexts& long_texts_;
};

}  // namespace xfa
