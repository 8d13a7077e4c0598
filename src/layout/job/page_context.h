#pragma once

// The one door into the layout engine.
//
//   const std::unique_ptr<IJXQDFLR_Context> job = CreatePageContext();
//   Status status = job->Start(&page, &options);
//   while (status == kToBeContinued) status = job->Continue(&callback);
//   if (status == kFinished) Use(*job->GetResult());

#include <memory>

#include "base/geometry.h"
#include "layout/basics/callback.h"
#include "layout/elements/fwd.h"
#include "layout/framework/recognize_options.h"

namespace layout {

// One thread at a time may use it; jobs on different pages need no lock.
class IJXQDFLR_Context {
 public:
  virtual ~IJXQDFLR_Context() = default;

  // Ends any earlier job. The page must outlive this one; null options are the defaults. Fails without a page
  // and for an unknown edition.
  virtual Status Start(CJXQPDF_Page* page, const CJXQDFLR_RecognizeOptions* options) = 0;
  // Without a callback it runs to the end.
  virtual Status Continue(IJXQDFLR_CallBack* callback) = 0;
  // May be called between Start and the first Continue. Tasks run last, in the order in which they were
  // added.
  virtual void AddUserTask(std::unique_ptr<IJXQDFLR_UserTask> task) = 0;

  // The root of the structure tree, or null while there is none. It lives until the next Start.
  virtual CJXQDFLR_StructureElement* GetResult() const = 0;
  // The clockwise quarter turns that make the page upright, its "Rotate" included.
  virtual int GetOrientation() const = 0;
  // Leads from the page's user space to the page so turned, with its lower left corner at the origin.
  virtual CJXQ_Matrix GetRotationMatrix(int quarter_turns) const = 0;
};

std::unique_ptr<IJXQDFLR_Context> CreatePageContext();

}  // namespace layout
