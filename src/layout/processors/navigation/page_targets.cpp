/*
 * Finds the lines that a destination means, and remembers each answer. A printed entry is looked
 * up by its own title, other destinations by title and point. New questions are paid for from the
 * context's budget, known ones are free.
 */
#include "layout/processors/navigation/page_targets.h"

#include "layout/elements/tree/tree_walk.h"
#include "pdf/page/page.h"

namespace layout {

PageTargets::PageTargets(CJXQDFLR_RecognizeContext& context)
    : context_(context),
      page_(CJXQDFLR_Rect::FromFloatRect(context.page.GetBBox())),
      lines_(PageLines(context)) {}

TitleMatch PageTargets::Find(const CJXQDFLR_DestInfo& destination, std::u16string_view title) {
  constexpr int kVisitsPerLine = 50;  // a comparison of texts costs that much
  const bool has_page = destination.page_index >= 0, is_printed = destination.from_contents;
  CJXQDFLR_Point point{0, 0};
  if (is_printed) {
    title = destination.title;
  } else {
    point = DestinationTargetPoint(destination, context_.GetDisplayMatrix(), page_);
  }

  const auto [answer, is_new] =
      answers_.try_emplace({is_printed, has_page, point.x, point.y, std::u16string(title)});
  // A refused question leaves the empty match just inserted, so asking it again gives no lines and
  // costs nothing.
  if (!is_new || !context_.budget.Spend(kVisitsPerLine * std::ssize(PageLines(context_))))
    return answer->second;
  if (is_printed) {
    answer->second = lines_.ByTitle(title, has_page).value_or(TitleMatch{});
  } else {
    answer->second.blocks = lines_.ByPoint(title, point);
  }
  return answer->second;
}

}  // namespace layout
