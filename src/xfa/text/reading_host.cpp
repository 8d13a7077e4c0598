/*
 * Answers the layout's questions about fields by passing them on to FieldMeasure.
 */
#include "xfa/text/reading_host.h"

#include "xfa/model/node.h"

namespace xfa {

CXFA_ContentLayoutItem* ReadingHost::CreateLayoutItem(CXFA_Node& node) {
  return new CXFA_ContentLayoutItem(node);
}

Size ReadingHost::MeasureField(CXFA_Node& node, std::optional<float> width, std::optional<float> height) {
  return measure_.MeasureField(node, width, height);
}

// The pieces are added up again to the whole field, whose lines are measured as one: 100 points
// before, 200 here and 50 after make 350.
SplitPosition ReadingHost::FindSplitPosition(const CXFA_ContentLayoutItem& piece, float height) {
  const float above = piece.GetHeightOfEarlierPieces();
  Size size{.width = piece.box.width, .height = above};  // of the whole field
  for (const CXFA_ContentLayoutItem* part = &piece; part; part = part->GetNextPiece()) {
    size.width = part->box.width;
    size.height += part->box.height;
  }
  return measure_.FindSplitPosition(piece.GetFormNode(), size, above, height);
}

}  // namespace xfa
