#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "base/wide_string.h"
#include "pdf/core/objects/fwd.h"

class CJXQ_XMLElement;

// What a document's XMP metadata says about the things that its Info dictionary also tells.
class CJXQPDF_Metadata {
 public:
  CJXQPDF_Metadata();
  ~CJXQPDF_Metadata();

  // Missing or unreadable metadata tells nothing.
  void LoadDoc(const CJXQPDF_Document& document);

  // `key` is one of the Info dictionary's, such as "Title", or "MetadataDate". Of a list, the first entry.
  std::optional<CJXQ_WideString> GetString(std::string_view key) const;

 private:
  std::unique_ptr<CJXQ_XMLElement> root_;
  const CJXQ_XMLElement* rdf_ = nullptr;
};
