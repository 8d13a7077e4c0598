#pragma once

// Text blocks drawn as typewriter lines, measured and ready for the recognisers:
//
//   TestBlock block;
//   block.Type({"  A paragraph that begins with", "an indent."});
//   block->lines[1]->startIndent;
//
// A character is 6 units wide, and lines are 12 apart. Type may be called again for lines further down.

#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/verdicts.h"
#include "layout/paragraph/text_block_state.h"
#include "testing/test_page.h"

namespace test {

class TestBlock {
 public:
  explicit TestBlock(layout::Edition edition = layout::Edition::Full,
                     layout::BlockOrientation orientation = {})
      : page_(800, 800, edition) {
    state_.frame = layout::ReadingFrame(orientation);
    // All lines are as high as the font says, whatever letters stand in them.
    for (const std::string name : {"Courier", "Courier-Bold"}) {
      page_.AddFont(name,
                    "<</Type/Font/Subtype/Type1/Encoding/WinAnsiEncoding/BaseFont/" + name +
                        "/FontDescriptor<</Type/FontDescriptor/Flags 33/FontBBox[0 -250 600 750]/FontName/" +
                        name + ">>>>");
    }
  }

  // Returns the place of the next line, one line pitch further down.
  float Type(std::initializer_list<std::string_view> lines, const TextStyle& style = {.x = 50, .y = 700}) {
    page_.Typewriter(lines, style);
    return style.y - 1.2f * style.size * static_cast<float>(lines.size());
  }
  TestPage& page() { return page_; }

  // The first question measures the block.
  layout::CJXQDFLR_TextBlockProcessorState& operator*() {
    if (!state_.context) Measure();
    return state_;
  }
  layout::CJXQDFLR_TextBlockProcessorState* operator->() { return &**this; }

 private:
  void Measure() {
    using namespace layout;
    CJXQDFLR_RecognizeContext& context = page_.context();
    const BlockOrientation orientation = state_.frame.orientation();
    const auto is_in_next_line = [&](const CJXQDFLR_ContentElement* above,
                                     const CJXQDFLR_ContentElement* element) {
      return !CentresAcrossLinesClose(BoxOf(*above), BoxOf(*element), orientation);
    };
    StructureList lines;
    for (const ElementList& texts : SplitWhere(page_.Elements(), is_in_next_line)) {
      StructureList spans;
      for (CJXQDFLR_ContentElement* text : texts) {
        spans.push_back(&NewLeaf(context, StructureType::kSpan, {text}, ContentsKind::kTextRun, orientation));
      }
      lines.push_back(&NewGroup(context, StructureType::kLine, spans, ContentsKind::kFlow, orientation));
    }

    state_.Bind({ContextRef(&context),
                 &NewGroup(context, StructureType::kSection, lines, ContentsKind::kFlow, orientation)});
    state_.block_rect = BoxOf(*state_.element);
    for (CJXQDFLR_StructureElement* element : lines) {
      auto line = std::make_unique<CJXQDFLR_StatisticLine>(element);
      line->ComputeFeatures(state_);
      state_.lines.push_back(std::move(line));
    }
    const CJXQDFLR_IntRange all{0, state_.StateGetItemCount()};
    state_.segment_lines = all;
    state_.block_mean_line_height = state_.MeanLineHeight(all);
    state_.block_mean_line_gap = state_.MeanLineGap(all);
  }

  TestPage page_;
  layout::CJXQDFLR_TextBlockProcessorState state_;
};

}  // namespace test
