#pragma once

// One line of text, and what organizers make of it:
//
//   TestLine line;
//   line.page().Text("x", {.x = 10, .y = 50});
//   line.page().Text("2", {.x = 16, .y = 54, .size = 6});
//   EXPECT_EQ(line.After(CJXQDFLR_TextRun_HeightOrganizer::Process), "x|2");
//
// Whatever is drawn stands in one run at first, in painting order. Graphics show as "#", rows above each
// other as "(upper/lower)", other groups as "[a|b]" and decorations as "{...}" before the rest.

#include <gtest/gtest.h>

#include "layout/elements/text/element_texts.h"
#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/textrun/line_edit.h"
#include "testing/test_page.h"

namespace test {

class TestLine {
 public:
  explicit TestLine(layout::Edition edition = layout::Edition::Full,
                    layout::BlockOrientation orientation = {})
      : page_(400, 400, edition), orientation_(orientation) {}

  TestPage& page() { return page_; }
  // Draw first: the first question makes the line.
  layout::CJXQDFLR_StructureElement& operator*() {
    if (!line_) SetRuns({page_.Elements()});
    return *line_;
  }
  layout::CJXQDFLR_StructureElement* operator->() { return &**this; }

  // Other runs than one for all.
  void SetRuns(const std::vector<layout::ElementList>& runs) {
    using namespace layout;
    StructureList spans;
    for (const ElementList& run : runs) {
      spans.push_back(
          &NewLeaf(page_.context(), StructureType::kSpan, run, ContentsKind::kTextRun, orientation_));
    }
    line_ = &NewGroup(page_.context(), StructureType::kLine, spans, ContentsKind::kFlow, orientation_);
  }

  std::string After(void (*process)(layout::LineEdit&)) {
    {
      layout::LineEdit edit(**this);
      process(edit);
    }
    EXPECT_EQ(CheckTree(*line_), std::nullopt);
    return Describe(*line_);
  }

  static std::string Describe(const layout::CJXQDFLR_StructureElement& element) {
    using namespace layout;
    std::string text;
    for (const CJXQDFLR_ContentElement* part : Content(element)) {
      text += part->IsText() ? GetElementText(*part).UTF8Encode() : "#";
    }
    for (const CJXQDFLR_StructureElement* mark : LeadingChildren(element))
      text += "{" + Describe(*mark) + "}";
    const bool is_stack = element.GetContentsKind() == ContentsKind::kStacked;
    const StructureSpan children = MainChildren(element);
    for (size_t i = 0; i < children.size(); ++i) {
      if (i > 0) text += is_stack ? "/" : "|";
      text += Describe(*children[i]);
    }
    if (element.Is(StructureType::kLine) || children.empty()) return text;
    return is_stack ? "(" + text + ")" : "[" + text + "]";
  }

 private:
  TestPage page_;
  const layout::BlockOrientation orientation_;
  layout::CJXQDFLR_StructureElement* line_ = nullptr;
};

}  // namespace test
