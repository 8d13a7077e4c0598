#pragma once

#include <map>
#include <tuple>

#include "layout/elements/link_destinations.h"
#include "layout/elements/order/outline_matching.h"
#include "layout/framework/recognize_context.h"

namespace layout {

// Which lines of this page does a destination on it mean? Good until the tree changes.
class PageTargets {
 public:
  explicit PageTargets(CJXQDFLR_RecognizeContext& context);

  // Looks with the title of a bookmark, which may be empty; a line of a printed table of contents has its
  // own. No lines when none fits, or when a crafted page has asked too often.
  TitleMatch Find(const CJXQDFLR_DestInfo& destination, std::u16string_view title = {});

 private:
  using Question = std::tuple<bool, bool, float, float, std::u16string>;

  CJXQDFLR_RecognizeContext& context_;
  CJXQDFLR_Rect page_;  // in user space
  OutlineMatcher lines_;
  std::map<Question, TitleMatch> answers_;  // thousands of links may lead to one place
};

}  // namespace layout
