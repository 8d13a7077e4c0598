/*
 * Hands out the text of content streams and tracks open forms, within budgets set at construction.
 */
#include "pdf/core/content/content_session.h"

#include "base/limits.h"

namespace pdf {

ContentSession::ContentSession()
    : content_(base::limits::kContentBytesPerPage),
      memory_(base::limits::kObjectMemoryPerPage),
      undecodable_images_(base::limits::kMaxUndecodableInlineImages) {}

std::optional<std::string_view> ContentSession::ReadContent(const CJXQPDF_Stream* stream) {
  if (content_.IsExhausted()) return std::nullopt;
  // A stream read twice reuses its reader, but its size is spent each time. The text that exhausts
  // the budget is withheld too.
  const std::string_view content = readers_.try_emplace(stream, stream).first->second.GetText();
  SpendContent(content.size());
  if (content_.IsExhausted()) return std::nullopt;
  return content;
}

ContentSession::FormVisit ContentSession::EnterForm(const CJXQPDF_Stream* stream) {
  return open_forms_.Enter(stream, base::limits::kMaxOpenForms);
}

}  // namespace pdf
