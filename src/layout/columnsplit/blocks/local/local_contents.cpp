#include "layout/columnsplit/blocks/local/local_contents.h"

#include "layout/columnsplit/blocks/local/shared_baselines.h"
#include "layout/columnsplit/context/column_block.h"

namespace layout::ColumnSplit {

bool Recognize(ColumnContext& context, ColumnBlock& block, LocalQuestion question,
               const CJXQDFLR_FloatRange& range) {
  return AskAt(block, question, range, [&](const CJXQDFLR_FloatRange& probe) {
    switch (question) {
      case LocalQuestion::kSharedBaselines:
        return FindSharedBaselines(context, block, probe);
      default:
        return LocalAnswer();  // the other questions have no test yet
    }
  });
}

}  // namespace layout::ColumnSplit
