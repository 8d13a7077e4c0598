#pragma once

// Bounds the content that is parsed apart from any page: appearances, glyphs, pattern cells, soft masks.
// A page may use thousands of these, and they may outlive it, so all that a document has at one time share
// one account. Each form holds its charge on the account for as long as it lives.

#include <cstdint>
#include <memory>

#include "pdf/core/objects/fwd.h"

namespace pdf {

class ContentCharge {
 public:
  explicit ContentCharge(CJXQPDF_Document& document);
  ContentCharge(const ContentCharge&) = delete;
  ContentCharge& operator=(const ContentCharge&) = delete;
  ~ContentCharge();

  void AddContent(int64_t bytes);
  void AddMemory(int64_t bytes);
  // Returns whether this charge and all others together spend too much.
  bool IsAccountOverdrawn() const;

 private:
  struct Account;

  std::shared_ptr<Account> account_;  // cached forms go after the document's services
  int64_t content_ = 0;
  int64_t memory_ = 0;
};

}  // namespace pdf
