#pragma once

// The way into page rendering: bind a context to a page, give it layers, render them onto a device.
//
//   CJXQPDF_RenderContext context;
//   context.Init(page);
//   context.AppendLayerAndRender(device, page, page_to_device, &options);

#include <functional>
#include <mutex>
#include <unordered_set>
#include <vector>

#include "base/geometry.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/page/fwd.h"
#include "pdf/render/page/fwd.h"

class CJXQ_DIBitmap;
class CJXQ_RenderDevice;
class CJXQPDF_PageImageCache;

// A list of objects with its place on the device: a page's content, an annotation's appearance.
struct CJXQPDF_RenderLayer {
  std::unique_lock<std::recursive_mutex> LockGuard() const;
  void ReportDrawn(CJXQ_RenderDevice& device) const;

  CJXQPDF_PageObjects* objects = nullptr;  // borrowed; null when there is only the callback
  CJXQ_Matrix matrix;                      // from the objects' space to the device
  std::function<void()> on_drawn;          // may be empty
  std::recursive_mutex* guard = nullptr;   // if given, held while the objects are drawn
};

// Borrows everything: document, objects and guards must outlive the last rendering.
class CJXQPDF_RenderContext {
 public:
  CJXQPDF_RenderContext() = default;
  explicit CJXQPDF_RenderContext(CJXQPDF_Page& page) { Init(page); }

  void Init(CJXQPDF_Page& page);
  void InitForDocument(CJXQPDF_Document* document, CJXQPDF_Dictionary* page_resources,
                       CJXQPDF_PageImageCache* image_cache);

  void AddLayer(CJXQPDF_PageObjects& objects, const CJXQ_Matrix& matrix, std::function<void()> on_drawn = {},
                std::recursive_mutex* guard = nullptr);
  void AddCallbackLayer(std::function<void()> on_drawn);

  // Draws all layers in order, up to but without `stop_object`. Options that the device carries win
  // over `options`. `extra_matrix` is applied after each layer's own.
  void Render(CJXQ_RenderDevice& device, const CJXQPDF_PageObject* stop_object = nullptr,
              const CJXQPDF_RenderOptions* options = nullptr, const CJXQ_Matrix* extra_matrix = nullptr);
  void AppendLayerAndRender(CJXQ_RenderDevice& device, CJXQPDF_PageObjects& objects,
                            const CJXQ_Matrix& matrix, const CJXQPDF_RenderOptions* options = nullptr);
  // Does what Render does, into a bitmap that is made white first.
  void RenderIntoBitmap(CJXQ_DIBitmap& bitmap, const CJXQPDF_PageObject* stop_object = nullptr,
                        const CJXQPDF_RenderOptions* options = nullptr,
                        const CJXQ_Matrix* extra_matrix = nullptr);

  // Returns whether anything is missing from what was drawn so far, because it asked for too much work or
  // memory.
  bool HasLostContent() const { return has_lost_content_; }

  CJXQPDF_Document* document() const { return document_; }
  CJXQPDF_Dictionary* page_resources() const { return page_resources_; }
  CJXQPDF_PageImageCache* image_cache() const { return image_cache_; }

 private:
  friend class CJXQPDF_IncrementalRender;
  friend class CJXQPDF_RenderStatus;

  CJXQ_Matrix PageToDevice() const { return layers_.empty() ? CJXQ_Matrix{} : layers_.front().matrix; }

  CJXQPDF_Document* document_ = nullptr;
  CJXQPDF_Dictionary* page_resources_ = nullptr;
  CJXQPDF_PageImageCache* image_cache_ = nullptr;
  std::recursive_mutex mutex_;  // a layer's callback may add layers or render again
  std::vector<CJXQPDF_RenderLayer> layers_;
  std::unordered_set<const CJXQPDF_PageObject*> hidden_artifacts_;
  bool has_lost_content_ = false;
};
