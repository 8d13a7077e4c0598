#pragma once

// Draws a page of a form piece by piece, so that it can pause:
//
//   CJXQ_Graphics graphics;
//   graphics.Create(device);
//   CXFA_RenderContext context;
//   context.StartRender(form, page, graphics, page_to_device);
//   while (context.DoRender(pause) != xfa::RenderStatus::kDone) …

#include <functional>
#include <optional>
#include <vector>

#include "base/geometry.h"
#include "base/pause.h"
#include "xfa/layout/layout_item.h"

class CJXQ_RenderDevice;

namespace xfa {

class ReadForm;

enum class RenderStatus { kPaused = 2, kDone = 3 };

}  // namespace xfa

// A device and the part of it that is drawn to. The device is borrowed.
class CJXQ_Graphics {
 public:
  bool Create(CJXQ_RenderDevice& device);  // false if it has a device already
  CJXQ_RenderDevice* GetDevice() const { return device_; }
  std::optional<xfa::Box> GetClipRect() const;  // nothing before Create
  bool SetClipRect(const xfa::Box& rect);       // in whole pixels

 private:
  CJXQ_RenderDevice* device_ = nullptr;
};

class CXFA_RenderContext {
 public:
  using Highlight = std::function<void(const CXFA_ContentLayoutItem& field)>;

  // `matrix` leads from the page, whose y grows downwards, to the device.
  // `highlight` is called for each field once it is drawn, to show that it can be filled in.
  void StartRender(xfa::ReadForm& form, int page, CJXQ_Graphics& graphics, const CJXQ_Matrix& matrix,
                   xfa::LayoutStatus where = xfa::kOnScreen, Highlight highlight = {});
  xfa::RenderStatus DoRender(IJXQ_Pause* pause);
  void StopRender() { items_.clear(); }

 private:
  bool IsInClip(CXFA_ContentLayoutItem& item) const;

  xfa::ReadForm* form_ = nullptr;
  CJXQ_Graphics* graphics_ = nullptr;
  CJXQ_Matrix matrix_;
  Highlight highlight_;
  xfa::Box clip_;  // on the page
  std::vector<CXFA_ContentLayoutItem*> items_;
  size_t next_ = 0;
};
