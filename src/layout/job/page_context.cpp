/*
 * Runs the recognition of one page as a pipeline that the caller moves on step by step. Start
 * makes a context and builds the pipeline around it; Continue runs that pipeline under a budget
 * for loading, and the getters read what it has left in the context. Lack of memory in either
 * comes back as kFailure.
 */
#include "layout/job/page_context.h"

#include <new>
#include <optional>

#include "base/limits.h"
#include "base/work_limits.h"
#include "layout/basics/turns.h"
#include "layout/framework/model_modules.h"
#include "layout/job/pipelines.h"
#include "layout/job/user_task.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/page.h"

namespace layout {
namespace {

class CJXQDFLR_PageContext final : public IJXQDFLR_Context {
 public:
  Status Start(CJXQPDF_Page* page, const CJXQDFLR_RecognizeOptions* options) override {
    pipeline_.ReleaseState();  // also for a Start that is refused: Continue must not go on with the old job
    if (!page) return kFailure;
    try {
      context_ =
          MakeCounted<CJXQDFLR_RecognizeContext>(*page, options ? *options : CJXQDFLR_RecognizeOptions{});
      if (context_->edition() != Edition::Full && context_->edition() != Edition::Lite) return kFailure;
      const CJXQPDF_Document* document = page->GetDocument();
      // Each job gets a new budget that grows with the size of the file; without a document only
      // the fixed part is left.
      loading_work_.emplace(base::limits::kContentWork +
                            base::limits::kWorkPerFileByte * (document ? document->GetFileSize() : 0));
      // Has to come before the pipeline is built, so that the options are settled by then.
      if (!IsModelAvailable(*context_)) context_->options.glyph_text = GlyphTextSource::kNone;
      BuildTreePipeline(context_, pipeline_);
      return kToBeContinued;
    } catch (const std::bad_alloc&) {
      return kFailure;
    }
  }

  Status Continue(IJXQDFLR_CallBack* callback) override {
    std::optional<base::BudgetScope> scope;
    // The scope ends with this call, but the budget is a member and stays for the whole job.
    if (loading_work_) scope.emplace(*loading_work_);
    try {
      return pipeline_.Continue(callback);
    } catch (const std::bad_alloc&) {
      return kFailure;
    }
  }

  void AddUserTask(std::unique_ptr<IJXQDFLR_UserTask> task) override {
    // Goes behind the steps that Start has put in. A null task is dropped.
    if (task) pipeline_.Append(std::make_unique<CJXQDFLR_UserTaskProcessor>(std::move(task)));
  }

  CJXQDFLR_StructureElement* GetResult() const override { return context_ ? context_->result_root : nullptr; }
  int GetOrientation() const override { return context_ ? context_->rotation : 0; }

  CJXQ_Matrix GetRotationMatrix(int quarter_turns) const override {
    return context_ ? UprightPageMatrix(context_->page.GetBBox(), quarter_turns) : CJXQ_Matrix{};
  }

 private:
  // Declared before the pipeline and so destroyed after it.
  ContextRef context_;
  CJXQDFLR_CompositeProcessor pipeline_;
  std::optional<base::PartialBudget> loading_work_;  // for fonts and images that are loaded on the way
};

}  // namespace

std::unique_ptr<IJXQDFLR_Context> CreatePageContext() { return std::make_unique<CJXQDFLR_PageContext>(); }

}  // namespace layout
