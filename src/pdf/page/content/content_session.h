#pragma once

#include <cstddef>
#include <optional>
#include <string_view>
#include <unordered_map>

#include "base/limits.h"
#include "base/work_limits.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/page/content/content_charge.h"

namespace pdf {

// What the parsing of a page shares with that of all forms on it: the budgets that end hostile content, and
// the streams decoded so far, since one form may be shown thousands of times.
class ContentSession {
 public:
  using FormVisit = base::ActivePath<const CJXQPDF_Stream*>::Visit;

  // `charge` is borrowed, and given for content that is not a page's.
  explicit ContentSession(const CJXQPDF_Document& document, ContentCharge* charge = nullptr);

  // The decoded data, valid as long as the session. Nothing once the page has had too much.
  std::optional<std::string_view> ReadContent(const CJXQPDF_Stream* stream);
  // The same for an entry of a page's "Contents". Honest pages repeat only tiny streams, such as a lone "q",
  // so others count for much more when they come again.
  std::optional<std::string_view> ReadPageContent(const CJXQPDF_Stream* stream);
  // The visit is refused for a form that is open already or lies too deep.
  FormVisit EnterForm(const CJXQPDF_Stream* stream);
  // From now on, the forms within a form are shown without their content.
  void SkipInnerForms() { most_open_forms_ = 1; }

  // The operators' computing is paid from this.
  base::WorkBudget& work() { return work_; }
  // Returns whether any of these limits has kept content from becoming objects.
  bool HasLostContent() const { return has_lost_content_ || work_.HasRefused(); }
  void NoteLostContent() { has_lost_content_ = true; }

  void SpendMemory(size_t bytes) {
    memory_.Spend(static_cast<int64_t>(bytes));
    if (charge_) charge_->AddMemory(static_cast<int64_t>(bytes));
  }
  void SpendContent(size_t bytes);
  bool IsOutOfMemory() const { return memory_.IsExhausted() || IsOverdrawn(); }

  // A decoder may search far before it gives up, so this may not happen without end.
  void NoteUndecodableImage() { undecodable_images_.Spend(); }
  bool MayDecodeImages() const { return !undecodable_images_.IsExhausted() && !IsOutOfContent(); }

 private:
  std::nullopt_t RefuseContent();
  bool IsOverdrawn() const { return charge_ && charge_->IsAccountOverdrawn(); }
  bool IsOutOfContent() const { return content_.IsExhausted() || IsOverdrawn(); }

  ContentCharge* charge_;
  base::WorkBudget content_;
  base::WorkBudget memory_;
  base::PartialBudget work_;
  base::WorkBudget undecodable_images_;
  base::ActivePath<const CJXQPDF_Stream*> open_forms_;
  size_t most_open_forms_ = base::limits::kMaxOpenForms;
  std::unordered_map<const CJXQPDF_Stream*, CJXQPDF_StreamReader> readers_;
  bool has_lost_content_ = false;
};

}  // namespace pdf
