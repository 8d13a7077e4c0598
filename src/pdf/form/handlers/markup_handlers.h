#pragma once

// Annotations that are only shown, and links and redactions, which also feel the mouse.

#include <vector>

#include "pdf/form/handlers/annotation_handler.h"

class CPDFSDK_AnnotBaseHandler : public IPDFSDK_AnnotHandler {
 public:
  CPDFSDK_AnnotBaseHandler(std::string_view type, std::string_view name) : type_(type), name_(name) {}

  std::string_view GetType() const override { return type_; }
  std::string_view GetName() const override { return name_; }
  std::unique_ptr<CPDFSDK_Annot> NewAnnot(const pdf::AnnotPtr& annot, CPDFSDK_ViewPage& view) override;
  // What has no appearance is drawn from its entries.
  void OnDraw(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot, CJXQ_RenderDevice& device,
              const CJXQ_Matrix& matrix, const CJXQPDF_RenderOptions* options) override;

 private:
  const std::string_view type_, name_;
};

class CPDFSDK_LinkAnnotHandler final : public CPDFSDK_AnnotBaseHandler {
 public:
  explicit CPDFSDK_LinkAnnotHandler(CPDFDoc_Environment& environment)
      : CPDFSDK_AnnotBaseHandler("Link", "LinkHandler"), environment_(environment) {}

  bool CanAnswer(CPDFSDK_Annot&) override { return true; }
  CJXQ_FloatRect GetViewBBox(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot) override;
  bool HitTest(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot, CJXQ_PointF point) override;
  void OnDraw(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot, CJXQ_RenderDevice& device,
              const CJXQ_Matrix& matrix, const CJXQPDF_RenderOptions* options) override;
  bool OnPointer(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot, const pdf::PointerEvent& event) override;

 private:
  CPDFDoc_Environment& environment_;
};

// Shows another appearance while the mouse is over it.
class CPDFSDK_RedactAnnotHandler final : public CPDFSDK_AnnotBaseHandler {
 public:
  CPDFSDK_RedactAnnotHandler() : CPDFSDK_AnnotBaseHandler("Redact", "RedactHandler") {}

  bool CanAnswer(CPDFSDK_Annot&) override { return true; }
  void OnRelease(CPDFSDK_Annot& annot) override { std::erase(hovered_, &annot); }
  CJXQ_FloatRect GetViewBBox(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot) override;
  bool HitTest(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot, CJXQ_PointF point) override;
  void OnDraw(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot, CJXQ_RenderDevice& device,
              const CJXQ_Matrix& matrix, const CJXQPDF_RenderOptions* options) override;
  bool OnPointer(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot, const pdf::PointerEvent& event) override;

 private:
  std::vector<const CPDFSDK_Annot*> hovered_;
};

namespace pdf {

// All kinds that need no more than CPDFSDK_AnnotBaseHandler.
std::vector<std::unique_ptr<IPDFSDK_AnnotHandler>> MakePlainHandlers();

}  // namespace pdf
