// The stages that read text from pictures. Only the full edition has them, and without models they do
// nothing.

#include <unordered_map>

#include "layout/elements/page_object_readers.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/framework/model_modules.h"
#include "layout/input/glyph_ocr/auto_ocr.h"
#include "layout/input/glyph_ocr/glyph_images.h"
#include "layout/input/glyph_ocr/image_text.h"
#include "layout/input/glyph_ocr/path_text.h"
#include "layout/input/parsing_processor.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

using Options = CJXQDFLR_RecognizeOptions;

constexpr int kBatchesBetweenPauses = 50;

bool ReadsGlyphs(const CJXQDFLR_RecognizeContext& context) {
  return context.edition() == Edition::Full && GetGlyphOcrModule(context);
}

bool ReadsLines(const CJXQDFLR_RecognizeContext& context, int off_bit) {
  return ReadsGlyphs(context) && ModelsOf(context).line_ocr &&
         !(context.options.line_ocr & (Options::kLineOcrOff | off_bit));
}

}  // namespace

// Runs before anybody asks for a character's text, since the font utilities keep the first answer.
void CJXQDFLR_ParsingProcessor::RecoverMissingUnicode() {
  const GlyphTextSource source = context().options.glyph_text;
  if (source == GlyphTextSource::kNone || !ReadsGlyphs(context())) return;

  CJXQDFLR_OCR_MissingUnicodeDataHolder& glyphs = GetOrCreateMissingUnicodeDataHolder(context());
  std::unordered_map<const CJXQPDF_Font*, std::vector<const CJXQPDF_TextObject*>> texts;
  for (const LinkRef& link : context().object_links) {
    const CJXQPDF_TextObject* text = GetTextObjectOfElement(*link);
    if (!text || !text->GetFont()) continue;
    glyphs.RegisterGlyphs(*text, link->GetMatrix());
    if (source != GlyphTextSource::kUnicodeProvider) continue;
    auto& of_font = texts[text->GetFont()];
    if (of_font.empty()) state_->ocr_fonts.push_back(text->GetFont());
    of_font.push_back(text);
  }
  if (texts.empty()) return;

  CJXQDFLR_AutoOCR& ocr = GetOrCreateAutoOCR(FontUtilsOf(context()));
  for (const CJXQPDF_Font* font : state_->ocr_fonts) ocr.CollectFontCandidates(texts[font], *font);
  ocr.ApplyPageDecision(ocr.DecidePage());
}

StageResult CJXQDFLR_ParsingProcessor::DecideFonts() {
  return ForEachItem(state_->cursor, state_->ocr_fonts, [&](const CJXQPDF_Font* font) {
    GetOrCreateAutoOCR(FontUtilsOf(context())).DecideFont(*font);
  });
}

void CJXQDFLR_ParsingProcessor::RecognizeImageText() {
  if (ReadsLines(context(), Options::kLineOcrOffForImages)) ReadTextImages(context());
}

StageResult CJXQDFLR_ParsingProcessor::RecognizePathText() {
  std::shared_ptr<PathTextReader>& reader = state_->path_reader;
  if (!reader) {
    if (!ReadsLines(context(), Options::kLineOcrOffForPaths)) return kDone;
    reader = std::make_shared<PathTextReader>(context());
  } else {
    for (int i = 0; i < kBatchesBetweenPauses && !reader->IsDone(); ++i) reader->ReadNextBatch();
  }
  if (!reader->IsDone()) return kMore;
  reader.reset();
  return kDone;
}

}  // namespace layout
