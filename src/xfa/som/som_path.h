#pragma once

// SOM expressions, the names by which forms and scripts call nodes: "form1.Row[2].Price", "$data..Item[*]".

#include <vector>

#include "base/wide_string.h"

namespace xfa {

struct SomStep {
  enum class Kind {
    kName,        // "Price"; also "$form", "!data" and "$" alone, at the beginning
    kClass,       // "#field"
    kAnyDepth,    // "..Price": at any depth below
    kAllChildren  // "*"
  };
  // Which of the nodes found. A script runs for each of them.
  enum class Pick { kImplied, kIndex, kRelativeIndex, kAll, kFormCalcPredicate, kJavaScriptPredicate };

  Kind kind = Kind::kName;
  CJXQ_WideString name = {};
  bool by_class = false;  // of kAnyDepth: "..#field"
  Pick pick = Pick::kImplied;
  int index = 0;
  CJXQ_WideString predicate = {};

  bool operator==(const SomStep&) const = default;
};

using SomPath = std::vector<SomStep>;

// Where brackets or quotes are not balanced, the path ends before that step.
SomPath ParseSomPath(CJXQ_WideView expression);

}  // namespace xfa
