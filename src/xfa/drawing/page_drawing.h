#pragma once

// Pages that a form has laid out, as PDF pages: whatever reads or draws those can then do so with these.

#include <memory>

#include "pdf/core/objects/object.h"
#include "pdf/page/page.h"
#include "xfa/drawing/item_drawing.h"
#include "xfa/drawing/pictures.h"
#include "xfa/layout/layout_item.h"
#include "xfa/text/field_parts.h"

namespace xfa {

// It stands in no page tree, and nothing of it is saved with its document.
class DrawnPage {
 public:
  DrawnPage(CJXQPDF_Document& pdf, std::unique_ptr<CJXQPDF_Dictionary> dictionary);

  CJXQPDF_Page& GetPage() { return page_; }

 private:
  std::unique_ptr<CJXQPDF_Dictionary> dictionary_;
  CJXQPDF_Page page_;
};

class PageDrawing {
 public:
  PageDrawing(CJXQPDF_Document& pdf, IJXQ_Edit_FontMap& fonts, FieldMeasure& measure)
      : pdf_(pdf), fonts_(fonts), measure_(measure), pictures_(pdf) {}

  // Returns what shows on the screen, or in print.
  std::unique_ptr<DrawnPage> DrawPage(CXFA_ContainerLayoutItem& page, LayoutStatus where = kOnScreen);
  // One box alone, without what lies in it, at its place on a page of that size.
  std::unique_ptr<DrawnPage> DrawItem(CXFA_ContentLayoutItem& item, CJXQ_PointF page_size);

 private:
  struct Content;
  void AddItem(CXFA_ContentLayoutItem& item, Content& content);
  void AddBelow(CXFA_LayoutItem& parent, Content& content);
  std::unique_ptr<DrawnPage> Finish(const Content& content);

  CJXQPDF_Document& pdf_;
  IJXQ_Edit_FontMap& fonts_;
  FieldMeasure& measure_;
  PictureStore pictures_;
  LongTexts long_texts_;
};

}  // namespace xfa
