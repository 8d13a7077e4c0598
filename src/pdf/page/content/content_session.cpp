#include "pdf/page/content/content_session.h"

#include "base/limits.h"

namespace pdf {

ContentSession::ContentSession(ContentCharge* charge)
    : charge_(charge),
      content_(base::limits::kContentBytesPerPage),
      memory_(base::limits::kObjectMemoryPerPage),
      undecodable_images_(base::limits::kMaxUndecodableInlineImages) {}

std::optional<std::string_view> ContentSession::ReadContent(const CJXQPDF_Stream* stream) {
  if (IsOutOfContent()) return std::nullopt;
  const std::string_view content = readers_.try_emplace(stream, stream).first->second.GetText();
  SpendContent(content.size());
  if (IsOutOfContent()) return std::nullopt;
  return content;
}

void ContentSession::SpendContent(size_t bytes) {
  content_.Spend(static_cast<int64_t>(bytes));
  if (charge_) charge_->AddContent(static_cast<int64_t>(bytes));
}

ContentSession::FormVisit ContentSession::EnterForm(const CJXQPDF_Stream* stream) {
  return open_forms_.Enter(stream, base::limits::kMaxOpenForms);
}

}  // namespace pdf
