#pragma once

// Work that can be paused: Start, then Continue until the status is final. A step of a pipeline is written as
//
//   struct CJXQDFLR_TitleProcessorState : CJXQDFLR_ContextAggregateProcessorState { ...what survives a
//   pause... }; class CJXQDFLR_TitleProcessor final : public Step<CJXQDFLR_TitleProcessorState> {
//     Status Run(IJXQDFLR_CallBack* callback) override;  // mostly a call of RunStages
//   };
//
// and gets its row in pipelines.cpp.

#include <memory>
#include <vector>

#include "layout/basics/callback.h"
#include "layout/basics/run_stages.h"
#include "layout/framework/recognize_context.h"

namespace layout {

class CJXQDFLR_Processor {
 public:
  virtual ~CJXQDFLR_Processor() = default;

  // Without a callback it runs to the end. After the end it repeats its last answer; before Start it fails.
  virtual Status Continue(IJXQDFLR_CallBack* callback) = 0;
  virtual void ReleaseState() = 0;
};

template <class Parameter>
class CJXQDFLR_AggregateProcessor : public CJXQDFLR_Processor {
 public:
  // Always begins afresh, and does no work yet.
  virtual Status Start(Parameter parameter) = 0;
};

struct JXQDFLR_ParamPair_ContextAndElement {
  ContextRef context;
  CJXQDFLR_StructureElement* element;
};

// Steps that work on the whole page, and steps that work on one element.
using CJXQDFLR_ContextAggregateProcessor = CJXQDFLR_AggregateProcessor<ContextRef>;
using CJXQDFLR_ElementAggregateProcessor = CJXQDFLR_AggregateProcessor<JXQDFLR_ParamPair_ContextAndElement>;

struct CJXQDFLR_AggregateProcessorState {
  ContextRef context;  // first, so that it outlives all that a derived state holds
  Status status = kToBeContinued;
  CJXQDFLR_ItemCursor cursor;
};

struct CJXQDFLR_ContextAggregateProcessorState : CJXQDFLR_AggregateProcessorState {
  using Parameter = ContextRef;

  void Bind(Parameter parameter) { context = std::move(parameter); }
};

struct CJXQDFLR_ElementAggregateProcessorState : CJXQDFLR_AggregateProcessorState {
  using Parameter = JXQDFLR_ParamPair_ContextAndElement;

  void Bind(Parameter parameter) {
    context = std::move(parameter.context);
    element = parameter.element;
  }

  CJXQDFLR_StructureElement* element = nullptr;
};

// The protocol, once for all steps.
template <class State = CJXQDFLR_ContextAggregateProcessorState>
class Step : public CJXQDFLR_AggregateProcessor<typename State::Parameter> {
 public:
  Status Start(typename State::Parameter parameter) override {
    ReleaseState();
    state_ = std::make_unique<State>();
    state_->Bind(std::move(parameter));
    return state_->status;
  }

  Status Continue(IJXQDFLR_CallBack* callback) final {
    if (!state_) return kFailure;
    if (state_->status == kToBeContinued) {
      state_->status = kFailure;  // and so it stays if Run throws
      state_->status = Run(callback);
    }
    return state_->status;
  }

  void ReleaseState() final { state_.reset(); }
  State* GetState() const { return state_.get(); }

 protected:
  // Works on from where the state says. Not called again after a final answer.
  virtual Status Run(IJXQDFLR_CallBack* callback) = 0;

  CJXQDFLR_RecognizeContext& context() const { return *state_->context; }

  std::unique_ptr<State> state_;
};

struct CJXQDFLR_CompositeProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  std::vector<std::unique_ptr<CJXQDFLR_ContextAggregateProcessor>> children;
  bool has_begun = false;
  bool child_is_started = false;
};

// Runs its children one after the other, starting each when the one before has finished. A failure ends it,
// and without children it fails.
class CJXQDFLR_CompositeProcessor : public Step<CJXQDFLR_CompositeProcessorState> {
 public:
  // May be called between Start and the first Continue; at any other time the child is dropped.
  void Append(std::unique_ptr<CJXQDFLR_ContextAggregateProcessor> child);

 protected:
  Status Run(IJXQDFLR_CallBack* callback) final;
  // False leaves out the remaining children.
  virtual bool OnChildFinished(size_t /*index*/) { return true; }
};

}  // namespace layout
