#include "xfa/text/reading_host.h"

#include "xfa/model/node.h"

namespace xfa {

CXFA_ContentLayoutItem* ReadingHost::CreateLayoutItem(CXFA_Node& node) {
  return new CXFA_ContentLayoutItem(node);
}

Size ReadingHost::MeasureField(CXFA_Node& node, std::optional<float> width, std::optional<float> height) {
  return measure_.MeasureField(node, width, height);
}

SplitPosition ReadingHost::FindSplitPosition(CXFA_Node& node, int piece, float height) {
  CXFA_LayoutItem* const item = node.GetLayoutItem();
  const CXFA_ContentLayoutItem* part = item ? item->AsContent() : nullptr;
  Size size;
  float above = 0;  // of the field, on earlier pages
  for (int i = 0; part; part = part->GetNextPiece(), ++i) {
    size.width = part->box.width;
    size.height += part->box.height;
    if (i < piece) above += part->box.height;
  }
  return measure_.FindSplitPosition(node, size, above, height);
}

}  // namespace xfa
