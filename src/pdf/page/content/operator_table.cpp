// Which operator does what. Those without an effect are missing: "BX", "EX", "MP", "DP", "ID" and "EI".

#include <array>

#include "pdf/page/content/interpreter.h"

namespace {

// Find turns away longer keywords before it hashes them, so an operator of four letters would
// enter the table and never be found.
constexpr size_t kLongestOperator = 3;
constexpr size_t kSlotCount = 256;

// Packs the letters into one number, the first highest: "BT" is 0x4254. Up to four letters fit, so
// distinct operators get distinct codes.
constexpr uint32_t CodeOf(std::string_view keyword) {
  uint32_t code = 0;
  // Without the cast, a byte above 0x7F would be negative where char is signed and would set all
  // the bits above it.
  for (const char letter : keyword) code = code << 8 | static_cast<uint8_t>(letter);
  return code;
}

template <class Handler>
struct Operator {
  std::string_view keyword;
  Handler handler;
};

// A hash table made by the compiler. It is mostly empty, so a search takes one step or two.
template <class Handler>
class OperatorTable {
 public:
  // A keyword listed twice finds its own slot again, and the later handler replaces the earlier.
  constexpr OperatorTable(std::initializer_list<Operator<Handler>> operators) {
    for (const auto& [keyword, handler] : operators)
      slots_[SlotOf(CodeOf(keyword))] = {CodeOf(keyword), handler};
  }

  // Needs no test for a miss: the search then ends at a free slot, whose handler is null. An empty
  // keyword has code 0, the mark of a free slot, and ends there too.
  constexpr Handler Find(std::string_view keyword) const {
    return keyword.size() <= kLongestOperator ? slots_[SlotOf(CodeOf(keyword))].handler : nullptr;
  }

 private:
  struct Slot {
    uint32_t code = 0;
    Handler handler = nullptr;
  };

  // Where the code is, or the free slot where it would be.
  constexpr size_t SlotOf(uint32_t code) const {
    // The multiplication spreads codes that differ in a letter or two over the upper bits, and the
    // shift keeps the top eight. For "q", code 0x71, they give slot 214. Eight bits reach exactly
    // 256 slots, so a change of kSlotCount needs another shift.
    constexpr uint32_t kGoldenRatio = 0x9E3779B1;
    size_t slot = (code * kGoldenRatio >> 24) % kSlotCount;
    while (slots_[slot].code != code && slots_[slot].code != 0) slot = (slot + 1) % kSlotCount;
    // The loop ends only at the code or at a free slot, so the table must never be full: an
    // unknown keyword would then circle for ever.
    return slot;
  }

  std::array<Slot, kSlotCount> slots_{};
};

}  // namespace

CJXQPDF_ContentInterpreter::Handler CJXQPDF_ContentInterpreter::FindHandler(std::string_view keyword) {
  using Self = CJXQPDF_ContentInterpreter;
  // Built at compile time, so a lookup costs no set-up at run time. The handlers are private
  // members, which is why the table stands inside a member function.
  static constexpr OperatorTable<Handler> kOperators{
      // Graphics state
      {"q", &Self::SaveState},
      {"Q", &Self::RestoreState},
      {"cm", &Self::ConcatMatrix},
      {"w", &Self::SetLineWidth},
      {"J", &Self::SetLineCap},
      {"j", &Self::SetLineJoin},
      {"M", &Self::SetMiterLimit},
      {"d", &Self::SetDash},
      {"ri", &Self::SetRenderingIntent},
      {"i", &Self::SetFlatness},
      {"gs", &Self::SetExtGState},
      // Colour
      {"cs", &Self::SetFillColorSpace},
      {"CS", &Self::SetStrokeColorSpace},
      {"sc", &Self::SetFillColor},
      {"SC", &Self::SetStrokeColor},
      {"scn", &Self::SetFillColorN},
      {"SCN", &Self::SetStrokeColorN},
      {"g", &Self::SetFillGray},
      {"G", &Self::SetStrokeGray},
      {"rg", &Self::SetFillRGB},
      {"RG", &Self::SetStrokeRGB},
      {"k", &Self::SetFillCMYK},
      {"K", &Self::SetStrokeCMYK},
      // Paths
      {"m", &Self::MoveTo},
      {"l", &Self::LineTo},
      {"c", &Self::CurveTo},
      {"v", &Self::CurveToV},
      {"y", &Self::CurveToY},
      {"re", &Self::Rectangle},
      {"h", &Self::ClosePath},
      {"n", &Self::EndPath},
      {"S", &Self::StrokePath},
      {"s", &Self::CloseStrokePath},
      {"f", &Self::FillPath},
      {"F", &Self::FillPath},
      {"f*", &Self::EvenOddFillPath},
      {"B", &Self::FillStrokePath},
      {"B*", &Self::EvenOddFillStrokePath},
      {"b", &Self::CloseFillStrokePath},
      {"b*", &Self::CloseEvenOddFillStrokePath},
      {"W", &Self::ClipNonZero},
      {"W*", &Self::ClipEvenOdd},
      // Text
      {"BT", &Self::BeginText},
      {"ET", &Self::EndText},
      {"Tc", &Self::SetCharSpacing},
      {"Tw", &Self::SetWordSpacing},
      {"Tz", &Self::SetHorizontalScale},
      {"TL", &Self::SetTextLeading},
      {"Ts", &Self::SetTextRise},
      {"Tr", &Self::SetTextRenderMode},
      {"Tf", &Self::SetTextFont},
      {"Td", &Self::MoveTextPoint},
      {"TD", &Self::MoveTextPointSetLeading},
      {"Tm", &Self::SetTextMatrix},
      {"T*", &Self::NextLine},
      {"Tj", &Self::ShowText},
      {"'", &Self::NextLineShowText},
      {"\"", &Self::ShowTextWithSpacing},
      {"TJ", &Self::ShowTextPositioned},
      // Other objects, marks and Type 3 glyphs
      {"Do", &Self::ExecuteXObject},
      {"BI", &Self::BeginInlineImage},
      {"sh", &Self::ShadeFill},
      {"BMC", &Self::BeginMarkedContent},
      {"BDC", &Self::BeginMarkedContentWithProperties},
      {"EMC", &Self::EndMarkedContent},
      {"d0", &Self::SetCharWidth},
      {"d1", &Self::SetCachedDevice},
  };
  return kOperators.Find(keyword);
}
