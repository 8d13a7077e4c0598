/*
 * Judges by punctuation whether a sentence runs on from one text into the next. The variant for
 * bands first cuts out the text of both parts, turns away those whose length or position speaks
 * against it, and may put blanks between words. It then leaves the decision to the variant for
 * plain text.
 */
#include "layout/generators/tables/fill/text/sentences.h"

#include "layout/generators/tables/fill/border_info.h"
#include "layout/generators/tables/fill/gaps/gap_places.h"
#include "layout/generators/tables/fill/text/cell_texts.h"
#include "layout/generators/tables/fill/text/line_text.h"
#include "layout/generators/tables/fill/text/word_joining.h"

namespace layout {
namespace {

constexpr size_t kShortText = 4;

}  // namespace

bool IsSentenceContinued(std::u16string_view first, std::u16string_view second) {
  constexpr CharSet kPauses = GetCjkPausePunctuationSet(), kStops = GetCjkStopPunctuationSet();
  if (second.empty() || first.size() <= kShortText) return false;
  if (kPauses(first.back())) return true;

  // Searches from the end. The text behind the last pause must hold no stop, or the sentence has
  // ended there.
  const auto last_pause = std::find_if(first.rbegin(), first.rend(), kPauses);
  if (last_pause == first.rend() || std::any_of(first.rbegin(), last_pause, kStops)) return false;
  const auto stop = std::ranges::find_if(second, kStops);
  // With P for a pause and S for a stop, "abPcdef" runs on into "ghijS", but not into "ghPijS".
  return second.size() > kShortText && stop != second.end() && std::none_of(second.begin(), stop, kPauses);
}

bool AreBandsTextContinuous(const CJXQDFLR_BorderInfoData& lines, const TableGridBand& first,
                            const TableGridBand& second, std::optional<CJXQDFLR_FloatRange> first_part,
                            std::optional<CJXQDFLR_FloatRange> second_part) {
  const CJXQDFLR_FloatRange upper = first_part.value_or(first.cross_extents.Extent()),
                            lower = second_part.value_or(second.cross_extents.Extent());
  CJXQ_WideString text = GetBandTextInRange(first, upper), next = GetBandTextInRange(second, lower);
  if (text.size() <= kShortText || next.empty()) return false;
  const float unit = lines.section_pixel();
  // With a unit of 10, lines from 50 to 300 and from 52 to 340 do not belong together.
  if (std::fabs(upper.lo - lower.lo) < unit && lower.hi - upper.hi > unit) return false;

  if (ExceedsRatio135(first.char_height, first.char_width) &&
      ExceedsRatio135(second.char_height, second.char_width)) {
    const CJXQDFLR_RecognizeContext& context = lines.region().context();
    // The blanks count as characters in the test that follows, but the least length of the first
    // text was tested before they came in.
    text = SegmentTextWithLanguageModel(context, std::move(text), /*only_known=*/true);
    next = SegmentTextWithLanguageModel(context, std::move(next), /*only_known=*/true);
  }
  return AreTextsContinuous(text, next);
}

}  // namespace layout
