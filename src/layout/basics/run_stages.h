#pragma once

// A step is a list of stages. The runner asks for a pause between them and resumes where it was:
//
//   return RunStages(state_->cursor,
//                    {[&] { CollectBlocks(); },
//                     [&] { return ForEachItem(state_->cursor, state_->blocks, JudgeBlock); },
//                     [&] { return state_->found ? kDone : kSkipRest; },
//                     [&] { RewriteTree(); }},
//                    callback);

#include <cstddef>
#include <initializer_list>
#include <memory>
#include <type_traits>

#include "layout/basics/callback.h"

namespace layout {

enum StageResult {
  kDone,      // on to the next stage
  kMore,      // call this stage again
  kPaused,    // the same, but the stage has itself been told to pause
  kSkipRest,  // the step is done: leave out the remaining stages
  kFailed,
};

// Where a step stands.
struct CJXQDFLR_ItemCursor {
  size_t stage = 0;
  size_t item = 0;  // for the stage's own use; 0 when a stage begins
};

// A borrowed callable without arguments that answers with a StageResult, a Status, or nothing for kDone.
class Stage {
 public:
  template <std::invocable Callable>
  Stage(const Callable& callable) : callable_(std::addressof(callable)), run_(&Run<Callable>) {}

  StageResult operator()() const { return run_(callable_); }

 private:
  static StageResult ToResult(StageResult result) { return result; }
  static StageResult ToResult(Status status) {
    return status == kFinished ? kDone : status == kToBeContinued ? kPaused : kFailed;
  }

  template <class Callable>
  static StageResult Run(const void* erased) {
    const Callable& callable = *static_cast<const Callable*>(erased);
    if constexpr (std::is_void_v<decltype(callable())>) {
      callable();
      return kDone;
    } else {
      return ToResult(callable());
    }
  }

  const void* callable_;
  StageResult (*run_)(const void*);
};

// Every call runs at least one stage, so a callback that always asks for a pause still sees the end.
Status RunStages(CJXQDFLR_ItemCursor& cursor, std::initializer_list<Stage> stages, IJXQ_Pause* pause);

// A stage that takes one item of a list per call. `visit` may append to the list.
template <class List, class Visit>
StageResult ForEachItem(CJXQDFLR_ItemCursor& cursor, List& list, Visit visit) {
  if (cursor.item < list.size()) visit(list[cursor.item++]);
  return cursor.item < list.size() ? kMore : kDone;
}

}  // namespace layout
