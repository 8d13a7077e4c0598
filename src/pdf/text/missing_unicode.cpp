/*
 * Groups a page's texts by font and has the provider on its document make a mapper from them.
 */
#include "pdf/text/missing_unicode.h"

#include "pdf/core/objects/document.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/placed_objects.h"

std::unique_ptr<pdf::CharacterMapper> pdf::MakeCharacterMapper(const CJXQPDF_Page& page) {
  CJXQPDF_Document* const document = page.GetDocument();
  // Sharing ownership here keeps the provider alive until MakeMapper returns.
  const std::shared_ptr<MissingUnicodeProvider> provider =
      document ? document->GetService<MissingUnicodeService>().provider : nullptr;
  if (!provider) return nullptr;

  TextsByFont texts;
  // An object that is collected twice keeps both its matrices.
  for (const PlacedText& text : CollectTextObjects(page))
    texts[text.object->GetFont()].emplace(text.object, text.ToPage());
  return texts.empty() ? nullptr : provider->MakeMapper(page, texts);
}
