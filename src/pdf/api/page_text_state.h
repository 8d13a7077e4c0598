#pragma once

// The text of a loaded page: for searching it, and for the addresses that it prints.

#include <memory>
#include <optional>

#include "pdf/api/document_helpers.h"
#include "pdf/text/link_extraction.h"
#include "pdf/text/text_page.h"
#include "pdf/text/text_search.h"

class PageTextState final : public pdf::PageText {
 public:
  enum class Result { Opened = 0, AlreadyOpen = -1, Failed = -3 };

  // `uses_provider`: see CJXQPDF_TextPage::SetUseMissingUnicodeProvider.
  explicit PageTextState(bool uses_provider = false) : uses_provider_(uses_provider) {}

  Result Open(CJXQPDF_Page& page);
  void Release();

  bool Load(CJXQPDF_Page& page) override;
  std::unique_ptr<pdf::PageTextFind> MakeFind() override;
  const CJXQPDF_TextPage* GetTextPage() const override { return text_.get(); }
  const CJXQPDF_LinkExtract* GetLinks() const override { return links_.get(); }

 private:
  const bool uses_provider_;
  std::unique_ptr<CJXQPDF_TextPage> text_;
  std::unique_ptr<CJXQPDF_LinkExtract> links_;
};

// A search on such a page, which must stay open.
class TextFinderHolder final : public pdf::PageTextFind {
 public:
  explicit TextFinderHolder(const CJXQPDF_TextPage& text) : text_(text) { Reset(); }

  CJXQPDF_TextPageFind* GetFinder() override { return &*finder_; }
  void Reset() { finder_.emplace(text_); }

 private:
  const CJXQPDF_TextPage& text_;
  std::optional<CJXQPDF_TextPageFind> finder_;
};
