/*
 * Extracts the text of a page and then the links in it; text that fails to extract is not kept,
 * while missing links do not make opening fail.
 */
#include "pdf/api/page_text_state.h"

PageTextState::Result PageTextState::Open(CJXQPDF_Page& page) {
  if (text_) return Result::AlreadyOpen;
  auto text = std::make_unique<CJXQPDF_TextPage>(&page);
  text->SetUseMissingUnicodeProvider(uses_provider_);
  if (!text->ExtractPage()) return Result::Failed;
  text_ = std::move(text);
  auto links = std::make_unique<CJXQPDF_LinkExtract>();
  if (links->DetectLinks(text_.get())) links_ = std::move(links);
  return Result::Opened;
}

void PageTextState::Release() {
  // The links were detected in this text, so they go before it.
  links_.reset();
  text_.reset();
}

bool PageTextState::Load(CJXQPDF_Page& page) {
  Release();
  return Open(page) == Result::Opened;
}

std::unique_ptr<pdf::PageTextFind> PageTextState::MakeFind() {
  return text_ ? std::make_unique<TextFinderHolder>(*text_) : nullptr;
}
