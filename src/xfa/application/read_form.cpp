#include "xfa/application/read_form.h"

#include "pdf/form/fonts/widget_font_map.h"
#include "xfa/application/pdf_packets.h"
#include "xfa/data/merge.h"
#include "xfa/drawing/page_drawing.h"
#include "xfa/fields/property_views.h"
#include "xfa/locale/locale_manager.h"
#include "xfa/model/document.h"
#include "xfa/model/packet_parser.h"
#include "xfa/pages/layout_processor.h"
#include "xfa/som/plain_names.h"
#include "xfa/text/reading_host.h"

namespace xfa {

struct ReadForm::Parts {
  explicit Parts(CJXQPDF_Document& pdf)
      : fonts(pdf),
        host(fonts),
        drawing(pdf, fonts, host.GetMeasure()),
        form(&host, {.scripts = MakeNamesOnlyContext,
                     .layout = MakeLayoutProcessor,
                     .merge = MakeDataMerge,
                     .locales = MakeLocaleMgr}) {}

  CPWL_FontMap fonts;
  ReadingHost host;
  PageDrawing drawing;
  std::string xml;  // which the nodes refer to
  XfaDocument form;
};

ReadForm::ReadForm(CJXQPDF_Document& document) : parts_(std::make_unique<Parts>(document)) {}
ReadForm::~ReadForm() = default;

XfaDocument& ReadForm::GetXfaDocument() { return parts_->form; }
const IXFA_DocLayout& ReadForm::GetLayout() { return *parts_->form.EnsureLayoutProcessor(); }

std::unique_ptr<DrawnPage> ReadForm::DrawPage(int index) {
  IXFA_LayoutPage* const page = GetLayout().GetPageAt(index);
  return page ? parts_->drawing.DrawPage(static_cast<CXFA_ContainerLayoutItem&>(*page)) : nullptr;
}

std::unique_ptr<ReadForm> ReadForm::Open(CJXQPDF_Document& document) {
  std::string xml = ReadXfaPackets(document);
  if (xml.empty()) return nullptr;
  std::unique_ptr<ReadForm> form(new ReadForm(document));
  Parts& parts = *form->parts_;
  parts.xml = std::move(xml);
  CXFA_SimpleParser parser(parts.form);
  parser.BeginParse(parts.xml);
  if (parser.ContinueParse() != kLoaded) return nullptr;
  parts.form.GetMerge()->MergeFormData();
  parts.form.EnsureLayoutProcessor()->RelayoutChanged();
  return form;
}

std::vector<ReadForm::Widget> ReadForm::GetWidgets(CXFA_Node& field) {
  std::vector<Widget> widgets;
  if (field.Is(XfaElement::kExclGroup)) {
    for (CXFA_Node& member : field.Children()) {
      if (!member.Is(XfaElement::kField)) continue;
      const std::vector<Widget> more = GetWidgets(member);
      widgets.insert(widgets.end(), more.begin(), more.end());
    }
    return widgets;
  }
  CXFA_LayoutItem* const item = field.GetLayoutItem();
  for (CXFA_ContentLayoutItem* piece = item ? item->AsContent() : nullptr; piece;
       piece = piece->GetNextPiece()) {
    const IXFA_LayoutPage* const page = piece->GetPageOfItem();
    if (!page) continue;
    const Box whole = piece->GetItemRect(false);
    const int turns = QuarterTurns(field);
    const bool lies_on_side = turns % 2 == 1;
    const Size size = lies_on_side ? Size{whole.height, whole.width} : Size{whole.width, whole.height};
    const Box value = parts_->host.GetMeasure().GetParts(field, size).value;
    // "rotate" turns against the clock.
    Box box{.width = value.width, .height = value.height};
    switch (turns) {
      case 0:
        box = value;
        break;
      case 1:
        box = {.x = value.y, .y = size.width - value.Right(), .width = value.height, .height = value.width};
        break;
      case 2:
        box.x = size.width - value.Right();
        box.y = size.height - value.Bottom();
        break;
      default:
        box = {.x = size.height - value.Bottom(), .y = value.x, .width = value.height, .height = value.width};
    }
    box.x += whole.x;
    box.y += whole.y;
    widgets.push_back({.page = page->IndexOfPage(), .box = box});
  }
  return widgets;
}

}  // namespace xfa
