// What models tell of short lines that fonts don't: how many words they have, and whether they look bold.

#include <algorithm>
#include <array>
#include <cmath>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_rendering.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/input/glyph_ocr/line_ocr.h"
#include "layout/input/glyph_ocr/ocr_pictures.h"
#include "layout/processors/detected_headings/heading_rules.h"
#include "layout/processors/detected_headings/line_pictures.h"

namespace layout {
namespace {

// What the model says of two lines: the first is lighter, like the other, or bolder.
enum Weight : int { kLighter, kAlike, kBolder };

// CompareWithNextLine passes over a line with all_bold, so a line marked here isn't compared
// afterwards.
void MakeBold(HeadingCandidate& line) { line.some_bold = line.all_bold = true; }

// ---- Words

// Nothing when the model fails. What it doesn't know is a word by itself.
std::optional<int> CountWords(std::u16string_view text, CJXQDF_LM_Module& model) {
  int words = 0;
  // Runs of known characters go to the model. If the question mark in "ab?cd" is unknown and the
  // model finds no break in either run, the count is 1 + 1 + 1 = 3.
  while (!text.empty()) {
    const auto end = std::ranges::find_if_not(text, [&](char16_t c) { return model.KnowsChar(c); });
    const auto known = static_cast<size_t>(end - text.begin());
    if (known == 0) {
      ++words;
      text.remove_prefix(1);
      continue;
    }
    const auto segmentation = model.Segment(text.substr(0, known));
    // One failed run voids the whole count, since a partial one would pass for that of a shorter
    // line.
    if (!segmentation) return {};
    // Breaks lie between words, so two breaks make three words.
    words += static_cast<int>(segmentation->breaks.size()) + 1;
    text.remove_prefix(known);
  }
  return words;
}

void CountWordsOf(HeadingCandidate& line, CJXQDF_LM_Module& model) {
  const bool is_near_object = line.near_table != Nearness::kApart || line.near_figure != Nearness::kApart;
  // The length is checked before the label is cut off, because substr throws when the start lies
  // beyond the end. A failed count leaves word_count as it was.
  if ((!line.IsNumbered() && !is_near_object) || line.text.GetLength() < line.LabelLength()) return;
  const std::u16string_view text = line.text;
  if (const auto words = CountWords(text.substr(line.LabelLength()), model)) line.word_count = *words;
}

// ---- Bold by outlines: the text is drawn once more as what looks like rules

bool AreAllSpansBold(const CJXQDFLR_StructureElement& line) {
  bool has_span = false;
  for (const CJXQDFLR_StructureElement* child : MainChildren(line)) {
    if (!child->Is(StructureType::kSpan)) continue;
    // A single span without this mark denies it, and so does a line without spans.
    if (child->marks.statistics == 0) return false;
    has_span = true;
  }
  return has_span;
}

ElementList CollectSolidDecorations(const CJXQDFLR_StructureElement& line) {
  ElementList elements;
  for (const CJXQDFLR_StructureElement* child : LeadingChildren(line)) {
    if (!HasCode(*child, attr::kDecoration, Decoration::kSolid) || child->HasAttr(attr::kColor)) continue;
    const ElementList more = GetContentElementsDeep(*child);
    elements.insert(elements.end(), more.begin(), more.end());
  }
  return elements;
}

bool AreReadAs(ElementSpan drawings, const CJXQDFLR_Rect& box, std::u16string_view text,
               CJXQDF_LineOCR_Module& model) {
  constexpr float kPixelsHigh = 25, kMostOfIt = 0.7f;
  // Scaled to 25 pixels high whatever the size: a box 12.5 high is drawn at 2. The box must have a
  // height, which the caller ensures with HasArea.
  const auto picture = RenderElementsToBitmap(drawings, box, kPixelsHigh / box.Height(), Drawn::kTogether);
  const auto on_white = picture ? ConvertSourceToBitmap(picture->bitmap) : std::nullopt;
  const auto reading = on_white ? RecognizeTextLine(*on_white, model) : std::nullopt;
  if (!reading) return false;
  // Counts the characters read that occur anywhere in the text; order and repetition don't matter.
  // For a text of 12, more than 8.4 are needed, so 9. An empty text never passes, as 0 > 0 is
  // false.
  const auto found =
      std::ranges::count_if(reading->text, [text](char16_t c) { return text.find(c) != text.npos; });
  return static_cast<float>(found) > kMostOfIt * static_cast<float>(text.size());
}

void DetectSolidBold(CJXQDFLR_RecognizeContext& context, HeadingCandidate& line) {
  if (line.some_bold || !line.element->Is(StructureType::kLine)) return;
  // The spans are asked first, since that needs neither a model nor a drawing.
  if (AreAllSpansBold(*line.element)) return MakeBold(line);
  CJXQDF_LineOCR_Module* model = ModelsOf(context).line_ocr;
  if (!model || context.options.line_ocr == CJXQDFLR_RecognizeOptions::kLineOcrOff) return;
  const ElementList drawings = CollectSolidDecorations(*line.element);
  const CJXQDFLR_Rect box = BoxOf(*line.element);
  if (!drawings.empty() && box.HasArea() && AreReadAs(drawings, box, line.text, *model)) MakeBold(line);
}

// ---- Bold beside the next line

struct Look {
  int weight;
  // Stays 0 when the fonts vote; CompareWithNextLine doesn't look at it in that case.
  float distance = 0;
};

// Each font of the line votes.
std::optional<Look> CompareGlyphImages(const HeadingCandidate& line, const HeadingCandidate* next,
                                       CJXQDF_Siamese_Module& model) {
  std::vector<CJXQ_DIBitmap> pictures;
  // A numbered line gives at most one picture, without its label, and so one vote; other lines can
  // give several.
  if (line.IsNumbered()) {
    if (auto picture = BuildUnlabelledLineImage(line)) pictures.push_back(std::move(*picture));
  } else {
    for (FontPicture& picture : BuildGlyphGroupImages(line)) pictures.push_back(std::move(picture.bitmap));
  }
  if (pictures.empty()) return {};
  // next_line is dereferenced without a check here; CompareWithNextLine has already returned if it
  // is null.
  const std::optional<CJXQ_DIBitmap> reference =
      next && next->changes_font ? PickRepresentativeImage(*next) : RenderLineImage(*line.next_line);
  if (!reference) return {};

  std::array<int, 3> votes{};
  for (const CJXQ_DIBitmap& picture : pictures) {
    const auto answer = model.Compare(picture, *reference);
    // The label is the index into the votes, so one out of range has to be dropped first.
    if (answer && answer->label >= kLighter && answer->label <= kBolder && std::fabs(answer->distance) <= 1) {
      ++votes[answer->label];
    }
  }
  const int total = votes[kLighter] + votes[kAlike] + votes[kBolder];
  // Votes for all three answers contradict each other and decide nothing.
  if (total == 0 || std::ranges::find(votes, 0) == votes.end()) return {};
  // Lighter counts 0, alike 1 and bolder 2. One alike and two bolder give 5 / 3 = 1.67, hence
  // bolder; one alike and one bolder give 1.5, hence alike. One lighter and one alike give 0.5,
  // which is alike as well.
  const float mean = static_cast<float>(votes[kAlike] + 2 * votes[kBolder]) / static_cast<float>(total);
  return Look{mean > 1.65f ? kBolder : mean >= 0.45f ? kAlike : kLighter};
}

std::optional<Look> CompareLines(const HeadingCandidate& line, const HeadingCandidate* next,
                                 CJXQDF_Siamese_Module& model) {
  const CJXQDFLR_StructureElement* shown = line.element;
  if (!shown->Is(StructureType::kLine)) {
    const StructureList lines = CollectDescendants(*shown, StructureType::kLine);
    if (lines.empty()) return {};
    // Of an element with several lines the last is shown, the one closest to the line that
    // follows.
    shown = lines.back();
  }
  const auto picture = RenderLineImage(*shown);
  const auto reference = next && next->changes_font && next->IsNumbered() ? BuildUnlabelledLineImage(*next)
                                                                          : RenderLineImage(*line.next_line);
  const auto answer = picture && reference ? model.Compare(*picture, *reference) : std::nullopt;
  return answer ? std::optional(Look{answer->label, answer->distance}) : std::nullopt;
}

void CompareWithNextLine(HeadingCandidate& line, const HeadingCandidates& candidates,
                         CJXQDF_Siamese_Module& model) {
  // With at most one word and a body length of at most 1, there is too little to compare.
  if (!line.next_line || line.all_bold || (line.body_length <= 1 && line.word_count <= 1)) return;
  const HeadingCandidate* next = candidates.Find(line.next_line);
  if (!next) next = candidates.Find(line.next_line->GetOwner());  // a paragraph that counts as one line
  const std::optional<Look> look =
      line.changes_font ? CompareGlyphImages(line, next, model) : CompareLines(line, next, model);
  if (!look) return;
  // Looking like a neighbour already known to be bold is as good as being bolder. Without a change
  // of font the distance must also be small, at most 0.15 either way.
  const bool is_like_bold = look->weight == kAlike && next && next->all_bold &&
                            (line.changes_font || std::fabs(look->distance) <= 0.15f);
  if (look->weight == kBolder || is_like_bold) MakeBold(line);
}

}  // namespace

// The order in the loop matters: CompareWithNextLine reads the word count set before it, and skips
// a line that DetectSolidBold has marked. A neighbour that the loop reaches later hasn't been
// marked by it yet, so what the models will say of that one doesn't count here.
void CompleteByModels(CJXQDFLR_RecognizeContext& context, const HeadingCandidates& candidates) {
  const ModelModules& models = ModelsOf(context);
  for (const auto& line : candidates) {
    if (!line->IsWorthAsking()) continue;
    if (models.language && context.options.language_model != 0) CountWordsOf(*line, *models.language);
    if (!line->IsShort()) continue;
    DetectSolidBold(context, *line);
    if (models.siamese) CompareWithNextLine(*line, candidates, *models.siamese);
  }
}

}  // namespace layout
