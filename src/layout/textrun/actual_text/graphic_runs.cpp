// Which graphics of a line look like characters, and what does the line model make of them?

#include <algorithm>
#include <numeric>
#include <set>

#include "layout/elements/ink/dominant_color.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/lookalike_characters.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/input/glyph_ocr/character_cells.h"
#include "layout/input/glyph_ocr/glyph_recognition.h"
#include "layout/input/glyph_ocr/ocr_pictures.h"
#include "layout/textrun/actual_text/actual_text_steps.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;
using Options = CJXQDFLR_RecognizeOptions;
using Boxes = std::vector<CJXQDFLR_Rect>;

// Graphics that are read together. The words right beside them are read along with them: only what stands
// between their text is the graphics' own.
struct GraphicRun {
  // Left word, graphics, right word: the whole content is drawn as one picture, from which ReadRun
  // later cuts out what belongs to the graphics. Missing words are skipped.
  ElementList Content() const {
    ElementList content;
    const auto add = [&](const Element* member) {
      if (member) std::ranges::copy(GetContentElementsDeep(*member), std::back_inserter(content));
    };
    add(left_word);
    std::ranges::for_each(graphics, add);
    add(right_word);
    return content;
  }
  bool HasWords() const { return left_word || right_word; }

  // These are replaced if the reading succeeds. The words merely help to read and stay in the
  // line.
  StructureList graphics;
  // Left as seen in the picture, not first in reading order: GatherGraphicRun swaps the two for a
  // line that starts on the right.
  const Element* left_word = nullptr;
  const Element* right_word = nullptr;
};

// ---- Candidates

bool MayBeRead(const LineEdit& line, const CJXQDFLR_ContentElement& element) {
  // The bits switch reading off, so 0 permits both kinds. Text elements are neither path nor image
  // and give false.
  const int switches = line.context().options.line_ocr;
  return (element.IsPath() && !(switches & Options::kLineOcrOffForPaths)) ||
         (element.IsImage() && !(switches & Options::kLineOcrOffForImages));
}

// Logos and the like stand in the margins.
bool IsNearPageEdge(const LineEdit& line, const CJXQDFLR_Rect& box) {
  constexpr float kHeights = 2.5f;
  const CJXQDFLR_Rect page = line.context().GetPageRect();
  // Measured on the page as it is, to its top and bottom alone. A box 20 high counts as near when
  // it is less than 50 away, on either side of the edge.
  return std::min(std::fabs(box.top - page.top), std::fabs(box.bottom - page.bottom)) <
         kHeights * box.Height();
}

// The strokes of one word, painted one after the other.
bool AreConsecutivePaths(ElementSpan content) {
  constexpr size_t kLeast = 3;
  if (content.size() < kLeast || !std::ranges::all_of(content, &CJXQDFLR_ContentElement::IsPath))
    return false;
  std::vector<int> indices;
  for (const CJXQDFLR_ContentElement* path : content) indices.push_back(path->GetPageObjectIndex());
  // The order of the content need not be that of painting, so the indices are sorted first. 7, 8,
  // 8, 9 passes, since several paths may share an index; 7, 8, 10 has a hole and fails.
  std::ranges::sort(indices);
  return std::ranges::adjacent_find(indices, [](int a, int b) { return b > a + 1; }) == indices.end();
}

// What is of one colour throughout is a patch or a rule, not a character on its ground.
bool HasSeveralColors(const LineEdit& line, const Element& graphic) {
  constexpr float kPixelsHigh = 23;
  const float scale = kPixelsHigh / line.OldHeight();
  const auto picture = RenderElementsToBitmap(Content(graphic), BoxOf(graphic), scale);
  // No estimate means that no single colour prevails. If the picture cannot be drawn, the answer
  // is no, so the graphic is not taken for a character on these grounds.
  return picture && !EstimateBackgroundColor(picture->bitmap, {.scale = scale}, line.edition());
}

bool IsGlyphLikeGraphic(const LineEdit& line, const Element& graphic) {
  // The tests go from cheap to costly: shape, permission and colour come first, and drawing the
  // graphic is left for large ones that nothing else has settled.
  constexpr float kMostOblong = 15, kThickestRule = 5, kFullHeight = 0.8f, kWide = 0.5f;
  constexpr float kLeastPatch = 5;  // smaller ones of one colour may be dots of the text
  if (!IsMark(graphic)) return false;
  const CJXQDFLR_Rect box = BoxOf(graphic);
  const ElementSpan content = Content(graphic);
  // The negated comparison also turns away a side that is not a number. Past this point the box
  // has a real extent in both directions.
  if (content.empty() || !(box.ShortSide() >= kEpsilon)) return false;
  // Both conditions must hold: 80 by 4 is taken for a rule, while 100 by 6 is as oblong but high
  // enough to go on.
  if (box.LongSide() > kMostOblong * box.ShortSide() && box.Height() < kThickestRule) return false;
  const bool may_be_read = std::ranges::all_of(content, [&](const CJXQDFLR_ContentElement* element) {
    return MayBeRead(line, *element) && !(element->IsImage() && IsNearPageEdge(line, box));
  });
  if (!may_be_read) return false;
  if (content.size() == 1 && box.ShortSide() > kLeastPatch && GetElementColor(*content[0])) return false;

  const CJXQDFLR_Rect turned = line.frame.Turn(box);
  if (turned.Height() <= kFullHeight * line.OldHeight() || turned.Width() <= kWide * line.OldHeight())
    return true;
  return AreConsecutivePaths(content) || HasSeveralColors(line, graphic);
}

// Whether the elements stand beside each other like letters.
bool CandidatesSideBySide(const LineEdit& line, const ElementList& elements) {
  // Compares the sum of the widths with the width covered. Two letters from 0 to 10 and 10 to 20
  // give 20 against 20 and pass; two shapes both at 0 to 10 give 20 against 10 and fail. Without a
  // valid range the answer is no.
  constexpr float kLittleOverlap = 1.3f;
  CJXQDFLR_RangeList covered;
  float sum = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_FloatRange range = TurnedBox(line, *element).Horizontal();
    if (!range.IsValid()) continue;
    covered.InsertRange(range);
    sum += range.Length();
  }
  return covered.TotalLength() > 0 && sum <= kLittleOverlap * covered.TotalLength();
}

// A shape that covers another one is no letter, nor is the one below it.
bool LiesOverAnother(const LineEdit& line, const Element& candidate, const StructureList& candidates) {
  // Both shapes of such a pair are reported, as each is tested as the outer and as the inner one.
  // An inner box without area does not count as covered.
  constexpr float kMostOfIt = 0.85f;
  const auto covers = [](const CJXQDFLR_Rect& outer, const CJXQDFLR_Rect& inner) {
    return FitsInto(inner, outer) && outer.Intersection(inner).Area() > kMostOfIt * inner.Area();
  };
  const CJXQDFLR_Rect box = TurnedBox(line, candidate);
  return std::ranges::any_of(candidates, [&](const Element* other) {
    if (other == &candidate) return false;
    const CJXQDFLR_Rect other_box = TurnedBox(line, *other);
    return covers(box, other_box) || covers(other_box, box);
  });
}

// ---- Runs

// What the child says; empty if it is a graphic that nobody has read.
CJXQ_WideString OwnTextOf(const Element& child) {
  // GatherGraphicRun takes an empty result as the sign to go on and any other as a word to stop
  // at. A leaf span that mixes text with graphics is therefore treated as a graphic.
  if (IsActualText(child)) return TextOfParts(child);
  if (!child.Is(StructureType::kSpan) || !child.IsLeaf()) return {};
  ElementSpan content = Content(child);
  if (!std::ranges::all_of(content, &CJXQDFLR_ContentElement::IsText)) return {};
  // In unified contents the last element alone provides the text; adding up all of them would give
  // another string than the one meant to be matched.
  if (child.GetContentsKind() == ContentsKind::kUnified && !content.empty()) content = content.last(1);
  CJXQ_WideString text;
  for (const CJXQDFLR_ContentElement* element : content) text += element->GetText();
  return text;
}

bool IsRunMember(const LineEdit& line, const Element& child) {
  if (!IsMark(child) && !IsActualText(child) && !(child.Is(StructureType::kSpan) && child.IsLeaf()))
    return false;
  // One element that must not be read excludes the whole child, since the run is drawn as a single
  // picture.
  return std::ranges::all_of(Content(child), [&](const CJXQDFLR_ContentElement* element) {
    return element->IsText() || MayBeRead(line, *element);
  });
}

// The graphics around one that may be letters of the same word.
GraphicRun GatherGraphicRun(const LineEdit& line, size_t anchor) {
  constexpr float kReach = 2;  // in heights of the line
  const CJXQDFLR_Rect anchor_box = TurnedBox(line, *line.children[anchor]);
  // Both edges must be near those of the anchor, which also bars wide neighbours. With a height of
  // 10 and an anchor from 100 to 110, a child from 85 to 98 belongs, but one from 60 to 98 does
  // not.
  const auto belongs = [&](const Element& child) {
    const CJXQDFLR_Rect box = TurnedBox(line, child);
    return IsRunMember(line, child) && std::fabs(box.left - anchor_box.left) <= kReach * line.OldHeight() &&
           std::fabs(box.right - anchor_box.right) <= kReach * line.OldHeight();
  };
  GraphicRun run;
  size_t begin = anchor, end = anchor + 1;
  // `continue` moves `begin` past a graphic without text. `break` leaves it right behind the word,
  // so the word ends the run without being one of its graphics.
  for (; begin > 0 && belongs(*line.children[begin - 1]); --begin) {
    if (OwnTextOf(*line.children[begin - 1]).empty()) continue;
    run.left_word = line.children[begin - 1];
    break;
  }
  // Here `end` stops at the word, which the half-open range again leaves out.
  for (; end < line.children.size() && belongs(*line.children[end]); ++end) {
    if (OwnTextOf(*line.children[end]).empty()) continue;
    run.right_word = line.children[end];
    break;
  }
  if (line.frame.SideOf(kLineStart) == Side::Right) std::swap(run.left_word, run.right_word);
  // The run is an unbroken stretch of the children and contains the anchor. It may take in marks
  // that were not candidates by themselves.
  run.graphics.assign(line.children.begin() + begin, line.children.begin() + end);
  return run;
}

// ---- Reading

// Where the word stands in a reading that shows it too. If its text occurs several times, the place of its
// characters tells which one it is.
std::optional<size_t> FindWord(const LineReading& reading, const Boxes& boxes, const Element& word,
                               bool last_one) {
  constexpr float kAsGood = 0.9f;
  const CJXQ_WideString text = OwnTextOf(word);
  const CJXQDFLR_Rect place = BoxOf(word);
  std::vector<std::pair<float, size_t>> found;  // the area in common, and where
  // The sum on the left avoids a subtraction that would wrap around when the word is longer than
  // the reading.
  for (size_t begin = 0; begin + text.size() <= reading.text.size(); ++begin) {
    CJXQDFLR_Rect box;
    size_t length = 0;
    for (; length < text.size(); ++length) {
      const char16_t expected = text[length], read = reading.text[begin + length];
      // Characters that look alike count as equal, since the model may well confuse them. The
      // boxes of the matched ones are united to give the place of the match.
      if (!FirstCharsMatchFolded({&expected, 1}, {&read, 1})) break;
      box.Union(boxes[begin + length]);
    }
    if (length < text.size() || !box.Intersection(place).HasArea()) continue;
    found.push_back({box.Intersection(place).Area(), begin});
  }
  if (found.empty()) return std::nullopt;
  const float best = std::ranges::max(found).first;
  // Drops matches that share clearly less area with the word. The best one survives, because its
  // area is above zero.
  std::erase_if(found, [&](const auto& match) { return match.first <= kAsGood * best; });
  // Among equally good matches the left word takes the last and the right word the first, which
  // keeps the characters between them to the fewest.
  return last_one ? found.back().second : found.front().second;
}

std::optional<CJXQDFLR_IntRange> FindOwnText(const GraphicRun& run, const LineReading& reading,
                                             const Boxes& boxes) {
  // If "abXYcd" is read with "ab" on the left and "cd" on the right, the range is 2 to 4, which is
  // "XY". Without words it is the whole reading.
  size_t begin = 0, end = reading.text.size();
  if (run.left_word) {
    const std::optional<size_t> place = FindWord(reading, boxes, *run.left_word, /*last_one=*/true);
    // If the word cannot be found again, nothing tells its characters from those of the graphics,
    // so the reading is given up.
    if (!place) return std::nullopt;
    begin = *place + OwnTextOf(*run.left_word).size();
  }
  if (run.right_word) {
    const std::optional<size_t> place = FindWord(reading, boxes, *run.right_word, /*last_one=*/false);
    if (!place) return std::nullopt;
    end = *place;
  }
  // The words meet or overlap in the reading, so nothing is left for the graphics. Callers can
  // rely on a range that is not empty.
  if (begin >= end) return std::nullopt;
  return CJXQDFLR_IntRange{static_cast<int>(begin), static_cast<int>(end)};
}

// Strokes and hatchings are read as "mnum".
bool IsImplausibleOcrText(const LineReading& reading) {
  constexpr size_t kLeast = 3, kLong = 8;
  constexpr float kSure = 0.85f;
  // Short readings are spared, as are those in which each character is sure.
  if (reading.text.size() < kLeast || reading.confidences.size() != reading.text.size() ||
      std::ranges::min(reading.confidences) >= kSure) {
    return false;
  }
  const std::set<char16_t> characters(reading.text.begin(), reading.text.end());
  const auto strokes =
      std::ranges::count_if(characters, [](char16_t c) { return c == 'm' || c == 'n' || c == 'u'; });
  // Counts different characters, not occurrences. "minimum" contains all three and is refused
  // unless each confidence reaches 0.85; "nnnnmmmmm" has 9 characters and nothing but strokes, and
  // is refused too.
  return strokes == 3 || (reading.text.size() > kLong && strokes == std::ssize(characters));
}

bool IsSureEnough(const LineReading& reading, CJXQDFLR_IntRange own, bool is_one_graphic) {
  constexpr float kLeast = 0.45f;
  constexpr size_t kLong = 5;
  const std::span confidences = std::span(reading.confidences).subspan(own.begin, own.Length());
  // Looks at the graphics' own characters; an unknown one within a neighbouring word does no harm.
  if (reading.text.substr(own.begin, own.Length()).find(CJXQDF_LineOCR_Module::kUnknown) !=
      std::u16string::npos)
    return false;
  const double mean = std::accumulate(confidences.begin(), confidences.end(), 0.0) / own.Length();
  const float least = std::ranges::min(confidences);
  // The lower the mean, the better the weakest character has to be. A mean of 0.75 passes with a
  // least of 0.36 but not with 0.34; a mean of 0.69 needs 0.45.
  if (mean < 0.685 || (mean < 0.7 && least < kLeast) || (mean < 0.8 && least < 0.35f)) return false;
  // A single graphic with 5 characters or more has to convince in each of them, because a picture
  // can yield a long chance reading with a fair mean.
  return !is_one_graphic || reading.text.size() < kLong || std::ranges::min(reading.confidences) >= kLeast;
}

// One box for each character. Where each has been drawn by itself, that is its box.
std::optional<Boxes> CharacterBoxes(const LineEdit& line, ElementList content, const LineReading& reading,
                                    const ElementPicture& picture, float scale) {
  const bool is_drawn = std::ranges::none_of(content, &CJXQDFLR_ContentElement::IsText);
  // The count alone is not enough: four strokes lying over each other are not the boxes of four
  // letters.
  if (is_drawn && content.size() == reading.text.size() && CandidatesSideBySide(line, content)) {
    // The model reads from left to right, also in a Hebrew line.
    SortElementsByOrientation(content, ReadingFrame(), kLineStart);
    return BoxesOf(content);
  }
  std::optional<Boxes> boxes = SplitGlyphBitmapIntoCells(picture, scale, reading.spans);
  // The code that follows uses the position of a character as index into the boxes, so a different
  // count makes them useless.
  if (boxes && boxes->size() != reading.text.size()) boxes.reset();
  return boxes;
}

// The characters that the graphics show. Nothing if they are more likely no text.
std::optional<ElementParts> ReadRun(const LineEdit& line, const GraphicRun& run, bool is_whole_line,
                                    CJXQDF_OCRV2_Module* glyph_model) {
  constexpr float kPixelsHigh = 25, kOblongForOne = 2.5f;
  constexpr float kWidestCharacter = 4.8f;  // in heights of the line
  const ElementList content = run.Content();
  const bool only_images = std::ranges::all_of(content, &CJXQDFLR_ContentElement::IsImage);
  const CJXQDFLR_Rect box = BoxOf(content);
  // A graphic lower than the line is scaled by the height of the line, so it keeps its size in
  // relation to the text. A height near zero gives the scale 1 instead of a huge one.
  const float height = std::max(box.Height(), line.OldHeight());
  const float scale = CappedScale(box, height < kEpsilon ? 1 : kPixelsHigh / height);
  const std::optional<ElementPicture> picture = RenderElementsToBitmap(content, box, scale);
  std::optional<CJXQ_DIBitmap> on_white = picture ? ConvertSourceToBitmap(picture->bitmap) : std::nullopt;
  if (!on_white) return std::nullopt;

  std::optional<LineReading> reading =
      RecognizeTextLineWithBoxes(*on_white, *ModelsOf(line.context()).line_ocr);
  // Each character needs its confidence, since IsSureEnough cuts both lists with the same range.
  if (!reading || reading->text.empty() || reading->confidences.size() != reading->text.size())
    return std::nullopt;
  // One character in a picture more than 2.5 times as wide as high is doubtful, unless it is a
  // long thin one that was read with confidence.
  if (reading->text.size() == 1 && !IsConfidentLineLikeChar(*reading) &&
      on_white->width() > kOblongForOne * on_white->height()) {
    return std::nullopt;
  }
  // The white picture is moved away here and must not be used through `on_white` any more. Its
  // offset is that of the picture it was made from.
  const ElementPicture for_cells{std::move(*on_white), picture->x, picture->y};
  const std::optional<Boxes> boxes = CharacterBoxes(line, content, *reading, for_cells, scale);
  if (!boxes) return std::nullopt;
  if (only_images || is_whole_line) {
    float width = 0;
    for (const CJXQDFLR_Rect& character : *boxes) width += character.Width();
    if (width > kWidestCharacter * line.OldHeight() * reading->text.size()) return std::nullopt;
  }

  const std::optional<CJXQDFLR_IntRange> own = FindOwnText(run, *reading, *boxes);
  if (!own || (only_images && IsImplausibleOcrText(*reading))) return std::nullopt;
  if (glyph_model && !AcceptSingleGlyphOcr(for_cells.bitmap, *reading, *glyph_model)) return std::nullopt;
  if (!IsSureEnough(*reading, *own, content.size() == 1)) return std::nullopt;

  ElementList graphics;
  // The words are left out here, although the reading and the boxes still cover them.
  for (const Element* graphic : run.graphics)
    std::ranges::copy(Content(*graphic), std::back_inserter(graphics));
  std::optional<ElementParts> parts = BuildOcrCharItems(picture->bitmap, graphics, reading->text, *boxes);
  // The items are built for the full reading, so the positions in `own` fit them. Cutting the text
  // earlier would make it disagree with the boxes.
  if (parts) *parts = ElementParts(parts->begin() + own->begin, parts->begin() + own->end);
  return parts;
}

// Puts the text into the place of the graphics that show it, and returns that place.
size_t ReplaceByText(LineEdit& line, const StructureList& graphics, ElementParts parts) {
  ElementList content;
  for (Element* graphic : graphics) {
    std::ranges::copy(TakeContentElements(*graphic), std::back_inserter(content));
    Retire(*graphic);
  }
  // The new text goes into the place of the first graphic before the others are erased. It is not
  // in `graphics` itself, so it survives the erasing.
  const auto place = std::ranges::find(line.children, graphics.front());
  *place = &NewActualText(line, std::move(content), std::move(parts));
  // Taken before the erasing, which makes the iterator invalid. The index stays right as long as
  // the first graphic in the list is also the first in the line.
  const size_t index = place - line.children.begin();
  std::erase_if(line.children, [&](const Element* child) { return std::ranges::count(graphics, child) > 0; });
  return index;
}

bool ReadOneByOne(LineEdit& line, const StructureList& candidates, CJXQDF_OCRV2_Module* glyph_model_for_few) {
  constexpr float kOneLetter = 2;  // in heights of the line
  CJXQDF_OCRV2_Module* const glyph_model = GetGlyphOcrModule(line.context());
  bool has_read = false;
  // Counted by index, because the list shrinks whenever several graphics turn into one text.
  for (size_t i = 0; i < line.children.size(); ++i) {
    Element& child = *line.children[i];
    // Candidates that an earlier run has used up are no longer among the children, so they do not
    // come up again.
    if (std::ranges::count(candidates, &child) == 0) continue;
    GraphicRun run{.graphics = {&child}};
    // A narrow graphic may be one letter of a word and is read with its surroundings. One at least
    // two heights wide is taken to hold a word by itself.
    if (TurnedBox(line, child).Width() < kOneLetter * line.OldHeight()) run = GatherGraphicRun(line, i);
    const bool is_alone = run.graphics.size() == 1 && !run.HasWords();
    std::optional<ElementParts> parts =
        ReadRun(line, run, run.graphics.size() == line.children.size(), glyph_model_for_few);
    // If the run as a whole gives nothing, the graphic gets a second chance without its
    // neighbours, now with the single-glyph model whenever there is one. A graphic that was
    // already alone is not tried again.
    if (!parts && !is_alone) {
      run = {.graphics = {&child}};
      parts = ReadRun(line, run, /*is_whole_line=*/false, glyph_model);
    }
    if (!parts) continue;
    // The run may have begun before `i`, so the index goes back to the new text and the loop goes
    // on right behind it. The next graphic can then use this text as its neighbouring word.
    i = ReplaceByText(line, run.graphics, std::move(*parts));
    has_read = true;
  }
  return has_read;
}

}  // namespace

// The decorations have to be children of the line: they are set aside for the reading and then
// added again without a check. True means that at least one text was made.
bool RecognizeGraphicText(LineEdit& line, const StructureList& decorations) {
  constexpr size_t kFewGraphics = 3;
  line.Sort();
  StructureList glyph_like, candidates;
  ElementList graphics;
  for (Element* child : line.children) {
    if (std::ranges::count(decorations, child) > 0) continue;
    const bool is_new = IsGlyphLikeGraphic(line, *child);
    if (is_new) glyph_like.push_back(child);
    // Texts from an earlier reading join in as candidates, so they can be read again together with
    // new graphics. They do not start a reading themselves.
    if (!is_new && !IsActualText(*child)) continue;
    candidates.push_back(child);
    std::ranges::copy(Content(*child), std::back_inserter(graphics));
  }
  // Without a new graphic there is no reason to read again; so far the line has merely been
  // sorted.
  if (glyph_like.empty()) return false;
  CJXQDF_OCRV2_Module* const glyph_model = GetGlyphOcrModule(line.context());

  // Graphics that overlap cannot be told apart letter by letter, so all candidates are drawn and
  // read as one picture. If this fails, the children stay as they are.
  if (!CandidatesSideBySide(line, graphics)) {
    std::optional<ElementParts> parts =
        ReadRun(line, {.graphics = candidates}, /*is_whole_line=*/true, glyph_model);
    if (parts) ReplaceByText(line, candidates, std::move(*parts));
    return parts.has_value();
  }

  // What takes no part must not stand between the letters either.
  StructureList apart = decorations;
  // The list is completed before anything is removed, so both shapes of a covering pair are still
  // there to be compared.
  for (Element* candidate : candidates) {
    if (LiesOverAnother(line, *candidate, candidates)) apart.push_back(candidate);
  }
  const auto is_apart = [&](const Element* child) { return std::ranges::count(apart, child) > 0; };
  std::erase_if(line.children, is_apart);
  // They must go from this list as well, so that it names just what is still in the line.
  std::erase_if(glyph_like, is_apart);
  const bool has_read =
      ReadOneByOne(line, glyph_like, graphics.size() < kFewGraphics ? glyph_model : nullptr);
  // What was set aside has taken no part in a run and returns unchanged. It is added at the end,
  // so the line has to be sorted again.
  line.children.insert(line.children.end(), apart.begin(), apart.end());
  line.Sort();
  return has_read;
}

}  // namespace layout
