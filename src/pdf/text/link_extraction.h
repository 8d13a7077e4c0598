#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "pdf/text/text_page.h"

struct CJXQPDF_LinkExt {
  pdf::CharRange range;
  CJXQ_WideString url;  // with its scheme
};

// Finds the web and mail addresses that a page prints as plain text.
class CJXQPDF_LinkExtract {
 public:
  // Returns false for a text page that is missing, not extracted or empty. It must outlive the use of the
  // links.
  bool DetectLinks(const IJXQPDF_TextPage* text_page);
  bool IsDetected() const { return is_detected_; }
  static CJXQ_WideString GetLinkText(const IJXQPDF_TextPage* text_page);

  // Returns -1 before the first detection.
  int GetLinkCount() const { return is_detected_ ? static_cast<int>(links_.size()) : -1; }
  // These return nothing for an index without a link.
  CJXQ_WideString GetLinkUrl(int index) const;
  std::optional<pdf::CharRange> GetLinkRange(int index) const;
  std::vector<CJXQ_FloatRect> GetLinkRects(int index) const;

 private:
  struct Word {
    CJXQ_WideString text;
    std::vector<int> indexes;  // of its characters on the page
  };

  void ScanForLinks();
  Word ReadWord(pdf::CharRange range) const;
  void TryCandidate(int start, Word word);

  const IJXQPDF_TextPage* text_page_ = nullptr;
  std::vector<CJXQPDF_LinkExt> links_;
  bool is_detected_ = false;
};

using IJXQPDF_LinkExtract = CJXQPDF_LinkExtract;

std::unique_ptr<IJXQPDF_LinkExtract> CJXQPDF_LinkExtractCreate();
