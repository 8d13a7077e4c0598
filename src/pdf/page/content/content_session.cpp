/*
 * Decodes content streams once per session and charges their bytes to the page's budgets and to
 * the borrowed charge, if there is one. A refused read marks the session as having lost content,
 * so callers can tell an incomplete page from an empty one.
 */
#include "pdf/page/content/content_session.h"

#include "base/limits.h"
#include "pdf/core/objects/document.h"

namespace pdf {

ContentSession::ContentSession(const CJXQPDF_Document& document, ContentCharge* charge)
    : charge_(charge),
      content_(base::limits::kContentBytesPerPage),
      memory_(base::limits::kObjectMemoryPerPage +
              base::limits::kObjectMemoryPerFileByte * document.GetFileSize()),
      work_(base::limits::kContentWork + base::limits::kWorkPerFileByte * document.GetFileSize()),
      undecodable_images_(base::limits::kMaxUndecodableInlineImages) {}

std::optional<std::string_view> ContentSession::ReadContent(const CJXQPDF_Stream* stream) {
  // Checked before decoding, so that a spent budget costs no more work, and again below, since
  // this stream may have used up the rest.
  if (IsOutOfContent()) return RefuseContent();
  const std::string_view content = readers_.try_emplace(stream, stream).first->second.GetText();
  SpendContent(content.size());
  if (IsOutOfContent()) return RefuseContent();
  return content;
}

std::optional<std::string_view> ContentSession::ReadPageContent(const CJXQPDF_Stream* stream) {
  // Asked before ReadContent, which adds the stream to readers_ and would make each one look
  // repeated.
  const bool is_repeated = readers_.contains(stream);
  const std::optional<std::string_view> content = ReadContent(stream);
  if (content && is_repeated) SpendContent(content->size() * base::limits::kRepeatedContentsWeight);
  return content;
}

void ContentSession::SpendContent(size_t bytes) {
  content_.Spend(static_cast<int64_t>(bytes));
  if (charge_) charge_->AddContent(static_cast<int64_t>(bytes));
}

std::nullopt_t ContentSession::RefuseContent() {
  NoteLostContent();
  return std::nullopt;
}

ContentSession::FormVisit ContentSession::EnterForm(const CJXQPDF_Stream* stream) {
  // A refusal at a lesser depth, for a form already open or after SkipInnerForms, is not noted
  // here.
  if (open_forms_.Depth() >= base::limits::kMaxOpenForms) NoteLostContent();
  return open_forms_.Enter(stream, most_open_forms_);
}

}  // namespace pdf
