#pragma once

// Unicode for fonts that lack it, from a service that a host hangs on its document:
//
//   document.GetService<pdf::MissingUnicodeService>().provider = provider;
//   text_page.SetUseMissingUnicodeProvider(true);

#include <map>
#include <memory>

#include "base/geometry.h"
#include "base/wide_string.h"
#include "pdf/font/fonts/fwd.h"
#include "pdf/page/fwd.h"

namespace pdf {

// Says what the codes of fonts mean.
class CharacterMapper {
 public:
  virtual ~CharacterMapper() = default;
  // Returns an empty text for a code without a meaning.
  virtual CJXQ_WideString GetUnicode(const CJXQPDF_Font& font, uint32_t code) = 0;
};

// A page's texts by their fonts, each with the matrix that leads from its text space to the page.
using TextsByFont = std::map<const CJXQPDF_Font*, std::multimap<const CJXQPDF_TextObject*, CJXQ_Matrix>>;

class MissingUnicodeProvider {
 public:
  virtual ~MissingUnicodeProvider() = default;
  // Makes the mapper for one extraction of the page's text. Null leaves it to the fonts.
  virtual std::unique_ptr<CharacterMapper> MakeMapper(const CJXQPDF_Page& page, const TextsByFont& texts) = 0;
};

struct MissingUnicodeService {
  std::shared_ptr<MissingUnicodeProvider> provider;
};

// Returns null if the document has no provider, or the page no text.
std::unique_ptr<CharacterMapper> MakeCharacterMapper(const CJXQPDF_Page& page);

}  // namespace pdf
