#pragma once

// A page object that is edited in place, object by object. Points and boxes are in page space.

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/geometry.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/interaction/change.h"
#include "pdf/interaction/pointer_event.h"
#include "pdf/page/fwd.h"
#include "pdf/page/page_object.h"
#include "pdf/sdk/fwd.h"

class CJXQ_RenderDevice;

namespace pdf {

class PageObjectEditor;

// What is not set stays as it is.
struct TextAttributes {
  std::optional<std::u16string> family;
  std::optional<float> size;           // in points, as it shows
  std::optional<std::uint32_t> color;  // 0xRRGGBB; kNoTextColor for text without one
};
inline constexpr std::uint32_t kNoTextColor = 0xFF000000;

}  // namespace pdf

// It lasts as long as its page view. Undo items hold it weakly, by its address.
class CPDFSDK_PageObject : public std::enable_shared_from_this<CPDFSDK_PageObject> {
 public:
  // The object lies on the view's page, or on none yet.
  CPDFSDK_PageObject(CJXQPDF_PageObject& object, CPDFSDK_ViewPage& view) : object_(&object), view_(view) {}
  CPDFSDK_PageObject(const CPDFSDK_PageObject&) = delete;
  CPDFSDK_PageObject& operator=(const CPDFSDK_PageObject&) = delete;
  virtual ~CPDFSDK_PageObject();

  static std::string_view GetKindName(const CJXQPDF_PageObject& object);
  std::string_view GetKindName() const { return GetKindName(*object_); }
  CJXQPDF_PageObject& GetPDFObject() const { return *object_; }
  CPDFSDK_ViewPage& GetView() const { return view_; }
  CJXQPDF_Page* GetPage() const;

  virtual int GetLayerOrder() const { return 5; }
  virtual void SetRect(const CJXQ_FloatRect& rect) { rect_ = rect; }
  virtual CJXQ_FloatRect GetRect() { return rect_; }
  virtual bool GetCachedRect(CJXQ_FloatRect&) const { return false; }
  virtual bool HitTest(CJXQ_PointF point) { return rect_.ContainsPoint(point.x, point.y); }
  virtual bool IsRemoved() const { return false; }

  // They return whether the event was used.
  virtual bool OnPointer(CPDFSDK_ViewPage&, const pdf::PointerEvent&) { return false; }
  virtual bool OnKeyDown(int /*key*/, pdf::EventFlags) { return false; }
  virtual bool OnChar(char32_t, pdf::EventFlags) { return false; }
  virtual bool OnInsertText(std::u16string_view) { return false; }
  virtual void OnTimer() {}
  virtual void OnDraw(CJXQ_RenderDevice&, const CJXQ_Matrix& /*page_to_device*/) {}

  virtual bool SetTextAttributes(const pdf::TextAttributes&) { return false; }
  virtual bool GetTextAttributes(pdf::TextAttributes&) { return false; }

  // Measures the object anew and repaints it, where it was and where it is.
  virtual bool Refresh();
  // Ends whatever is under way: typing, a drag, a selection.
  virtual void EndEditing() {}

  // These take the object off the page and back to its place in the painting order: steps of undo items. A
  // new object comes on top.
  bool RemoveFromPage();
  virtual bool InsertIntoPage();
  bool IsOnPage() const { return !off_page_; }

  bool selected = false;  // as a whole
  bool modified = false;

 protected:
  // The recorder calls Redo at once. False if there is none, and the item is gone.
  bool RecordUndo(std::unique_ptr<IJXQPDF_EditUndoRedo> item);
  // The name under which the page knows the object; it is entered if need be.
  std::string AddPageResource(std::string_view category, const CJXQPDF_Object& object);
  CPDFDoc_Environment& GetEnvironment() const;
  pdf::PageObjectEditor& GetEditor() const;
  void MarkModified();
  void Repaint(const CJXQ_FloatRect& area) const;
  virtual void OnPresenceChanged() {}

  void StartCaretTimer(int milliseconds);
  void StopCaretTimer();

  void TakeOver(std::unique_ptr<CJXQPDF_PageObject> object) {  // which is on no page yet
    object_ = object.get();
    off_page_ = std::move(object);
  }

  CJXQ_FloatRect rect_;  // all zero until it is measured

 private:
  CJXQPDF_PageObject* object_;
  CPDFSDK_ViewPage& view_;
  std::unique_ptr<CJXQPDF_PageObject> off_page_;  // the object while it is in no list
  std::optional<std::size_t> index_;              // its place when it was taken off
  std::optional<int> caret_timer_;
};
