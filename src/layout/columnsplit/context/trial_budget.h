#pragma once

// Trials that a page may ask for only so often. What is left then stays as it is, and the job tells its
// caller.

#include "base/work_limits.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/framework/recognize_context.h"

namespace layout::ColumnSplit {

// `Budget` is a type of its own for each kind of trial, with a WorkBudget `left`.
template <class Budget>
bool SpendOnTrial(const ColumnContext& context, int64_t units) {
  CJXQDFLR_RecognizeContext& job = context.job();
  if (job.PerJob<Budget>().left.Spend(units)) return true;
  job.budget.NoteRefusal();
  return false;
}

}  // namespace layout::ColumnSplit
