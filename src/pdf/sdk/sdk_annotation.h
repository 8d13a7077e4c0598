#pragma once

// An annotation on a page view. Forms and editors derive their own kinds from it.

#include <string_view>

#include "pdf/annot/annotation_list.h"
#include "pdf/core/navigation/actions.h"
#include "pdf/form/appearance/borders.h"
#include "pdf/interaction/event_scope.h"
#include "pdf/interaction/host_entries.h"
#include "pdf/sdk/fwd.h"

class CJXQ_RenderDevice;
struct CJXQPDF_RenderOptions;

namespace pdf {

// These read and write the border in an annotation's dictionary.
CPWL_BorderStyle GetBorderStyle(const CJXQPDF_Dictionary& annotation);
void SetBorderStyle(CJXQPDF_Dictionary& annotation, CPWL_BorderStyle style);
int GetBorderWidth(const CJXQPDF_Dictionary& annotation);
void SetBorderWidth(CJXQPDF_Dictionary& annotation, int width);

}  // namespace pdf

class CPDFSDK_Annot : public pdf::Removable {
 public:
  // `annot` is null for the widget of an XFA form only.
  CPDFSDK_Annot(pdf::AnnotPtr annot, CPDFSDK_ViewPage& view);
  CPDFSDK_Annot(const CPDFSDK_Annot&) = delete;
  CPDFSDK_Annot& operator=(const CPDFSDK_Annot&) = delete;
  virtual ~CPDFSDK_Annot();

  CJXQPDF_Annot* GetPDFAnnot() const { return annot_.get(); }
  const pdf::AnnotPtr& ShareAnnot() const { return annot_; }
  CJXQPDF_Dictionary* GetAnnotDict() const { return annot_ ? &annot_->GetDict() : nullptr; }
  CPDFSDK_ViewPage& GetPageView() const { return view_; }
  IJXQ_Page* SDKPageObjectGetPage() const;
  CJXQPDF_Page* SDKAnnotGetPDFPage() const;

  virtual CPDFSDK_Widget* AsWidget() { return nullptr; }
  virtual bool IsXFAField() const { return false; }
  virtual IXFA_Widget* GetXFAWidgetNode() const { return nullptr; }
  // What lies on top of others has the smaller order.
  virtual int GetLayoutOrder() const { return 5; }
  virtual CJXQ_ByteString GetType() const { return subtype_; }
  virtual CJXQ_ByteString GetSubType() const { return subtype_; }  // "Signature" for a signature's widget
  virtual CJXQ_FloatRect GetRect() const;
  virtual CJXQPDF_Dictionary* GetAAction(pdf::Trigger trigger) const;

  // ---- Entries ----
  CJXQPDF_Dictionary* GetAction() const;
  CJXQ_WideString GetAnnotName() const;
  CJXQ_ByteString GetAppState() const;
  void SetAppState(std::string_view name);  // empty: none
  CPWL_BorderStyle SDKAnnotGetBorderStyle() const { return pdf::GetBorderStyle(*GetAnnotDict()); }
  void SetBorderStyle(CPWL_BorderStyle style) { pdf::SetBorderStyle(*GetAnnotDict(), style); }
  int SDKAnnotGetBorderWidth() const { return pdf::GetBorderWidth(*GetAnnotDict()); }
  void SetBorderWidth(int width) { pdf::SetBorderWidth(*GetAnnotDict(), width); }
  bool HasAppearance() const;
  void SDKPageObjectSetRect(const CJXQ_FloatRect& rect);
  int GetAnnotFlags() const;
  void SDKAnnotSetFlags(int flags);
  bool SDKAnnotIsVisible() const;
  void SetContents(std::u16string_view text);  // empty: none
  void SDKAnnotSetModifiedDate(const pdf::LocalTime& time);

  // ---- Appearances ----
  // False if there is none to draw.
  bool DrawAppearance(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix, pdf::AppearanceMode mode,
                      const CJXQPDF_RenderOptions* options);
  void DrawBorder(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix, const CJXQPDF_RenderOptions* options);
  void ClearAppearanceCache();
  // Stores the content of a form. `state` is empty except for check boxes and radio buttons.
  void WriteAppearance(std::string_view kind, const CJXQ_FloatRect& box, const CJXQ_Matrix& matrix,
                       std::string_view content, std::string_view state = {});

 private:
  const pdf::AnnotPtr annot_;
  CPDFSDK_ViewPage& view_;
  const CJXQ_ByteString subtype_;
};

// Free text lies over fields, until its editor marks it.
class CPDFSDK_FreeText final : public CPDFSDK_Annot {
 public:
  using CPDFSDK_Annot::CPDFSDK_Annot;
  int GetLayoutOrder() const override { return is_marked ? CPDFSDK_Annot::GetLayoutOrder() : 1; }

  bool is_marked = false;
};

namespace pdf {

// Local time, and how far it is ahead of UTC.
struct DateRecord {
  int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
  int zone_minutes = 0;
};

}  // namespace pdf

pdf::DateRecord GetLocalDateRecord();
// "D:20250131235959+01'00'"
CJXQ_ByteString DateRecordToPDFString(const pdf::DateRecord& date);
