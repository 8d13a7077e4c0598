#pragma once

#include <string>

#include "pdf/form/controls/caption_text.h"
#include "pdf/form/controls/control.h"

// The lists of years and months above a calendar. A closed list shows what is chosen; an open one hangs its
// rows below. The years run through three centuries, ten rows at a time, with a scroll bar.
class CPWL_DropList final : public CPWL_Wnd {
 public:
  explicit CPWL_DropList(pdf::CaptionText& captions) : captions_(captions) {}

  // One row for each value from the first to the last; of more than `rows` the others are scrolled to.
  void SetValues(int first, int last, int rows, std::u16string_view suffix);
  void SelectValue(int value);  // and scrolls there
  int GetValue() const { return value_; }

  bool IsOpen() const { return open_; }
  void SetOpen(bool open);
  bool TakesPoint(CJXQ_PointF point) const;  // the box, and the rows of an open list

  bool OnPointer(const PointerEvent& event) override;

 protected:
  void Draw(pdf::Canvas& canvas) override;

 private:
  bool Press(CJXQ_PointF point);
  void MoveTo(CJXQ_PointF point);
  int LastOffset() const { return last_ - first_ + 1 - rows_; }
  CJXQ_FloatRect RowsRect() const;
  CJXQ_FloatRect RowRect(int row) const;
  int ItemAtPoint(CJXQ_PointF point) const;  // -1: none
  CJXQ_FloatRect TrackRect() const;
  CJXQ_FloatRect ThumbRect() const;
  void ScrollTo(int offset);
  std::u16string TextOf(int value) const;

  pdf::CaptionText& captions_;
  int first_ = 0, last_ = 0, rows_ = 0;
  std::u16string suffix_;
  int value_ = 0;
  int offset_ = 0;  // of the first row that shows
  int hot_row_ = -1;
  bool open_ = false;
  bool dragging_ = false;
  float drag_offset_ = 0;  // from the thumb's top to the pointer
};
