#pragma once

#include "pdf/form/controls/control.h"

// How far the content of a control reaches, from the bottom to the top, and how much of it shows.
struct CPWL_ScrollInfo {
  float content_min = 0, content_max = 0;
  float plate_width = 0;
  float big_step = 0, small_step = 0;

  bool operator==(const CPWL_ScrollInfo&) const = default;
};

// The vertical scroll bar of a control: thin, without arrow buttons. A press beside its thumb turns a page.
class CPWL_ScrollBar final : public CPWL_Wnd {
 public:
  static constexpr float kWidth = 4.511278f;
  static constexpr uint8_t kIdleTransparency = 150;

  const char* GetClassName() const override { return "CPWL_ScrollBar"; }
  bool OnPointer(const PointerEvent& event) override;

  // The owner tells what there is to scroll; y counts upwards, as in the content.
  void SetScrollInfo(const CPWL_ScrollInfo& info);
  void SetScrollPosition(float y);
  float GetBarWidth() const { return IsVisible() ? kWidth : 0; }
  CPWL_Wnd* GetThumb() const { return thumb_; }

  // Presses between these x, too, are for the scroll bar. Nothing at first.
  struct Strip {
    float left = 0, right = -1;
  };
  Strip press_strip;

  // Starts a drag of the thumb.
  void BeginDrag(CJXQ_PointF point);
  void Drag(CJXQ_PointF point);
  void EndDrag() { dragging_ = false; }

 protected:
  void CreateChildren(const CPWL_CreateParams& params) override;
  void RepositionChildren() override;
  void Draw(pdf::Canvas& canvas) override;

 private:
  float Length() const;
  float PositionToCoordinate(float position) const;
  float CoordinateToPosition(float y) const;
  bool SetPosition(float position);  // false if there is no such position
  void PlaceThumb(bool repaint);
  void NotifyOwnerOfPosition();
  void SetOpacity(uint8_t transparency);

  CPWL_ScrollInfo info_;
  CPWL_Wnd* thumb_ = nullptr;
  float maximum_ = 0;   // of the position
  float position_ = 0;  // how far the content's top lies above what shows
  float plate_width_ = 0;
  float big_step_ = 10;
  bool dragging_ = false;
  float drag_y_ = 0, drag_top_ = 0;  // of the pointer and of the thumb when it was pressed
};
