#pragma once

#include <functional>
#include <memory>

#include "orientation/job_manager.h"

namespace host {

// A job manager of the page-orientation module, which was built or installed with this program.
// Throws a Failure if it is not there.
class LoadedModule {
 public:
  // The document must outlive this.
  explicit LoadedModule(IHostDocument& document);

  IZPdfAiRotateLiteMgr& manager() const { return *manager_; }

  // The manager's, with each item handed on as soon as its page is done.
  orientation::ScanResult ScanFile(const std::function<void(const RotateItem&)>& on_item,
                                   const orientation::ProgressHandler& progress) const;

 private:
  std::unique_ptr<IZPdfAiRotateLiteMgr, decltype(&DeleteAiRotateLiteMgr)> manager_;
};

}  // namespace host
