/*
 * Keeps each charge's own counts beside atomic totals shared by the whole document, so that a
 * charge can take back exactly what it added when it ends.
 */
#include "pdf/page/content/content_charge.h"

#include <atomic>

#include "base/limits.h"
#include "pdf/core/objects/document.h"

namespace pdf {

struct ContentCharge::Account {
  std::atomic<int64_t> content = 0;
  std::atomic<int64_t> memory = 0;
};

ContentCharge::ContentCharge(CJXQPDF_Document& document) {
  struct Service {
    std::shared_ptr<Account> account = std::make_shared<Account>();
  };
  // The copied pointer keeps the totals alive for the destructor, even once the service is gone.
  account_ = document.GetService<Service>().account;
}

ContentCharge::~ContentCharge() {
  account_->content -= content_;
  account_->memory -= memory_;
}

void ContentCharge::AddContent(int64_t bytes) {
  content_ += bytes;
  account_->content += bytes;
}

void ContentCharge::AddMemory(int64_t bytes) {
  memory_ += bytes;
  account_->memory += bytes;
}

bool ContentCharge::IsAccountOverdrawn() const {
  // Either total alone is enough; one that just reaches its limit still passes.
  return account_->content > base::limits::kResourceContentBytes ||
         account_->memory > base::limits::kResourceObjectMemory;
}

}  // namespace pdf
