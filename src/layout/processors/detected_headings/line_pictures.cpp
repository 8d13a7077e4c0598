/*
 * Renders lines, or parts of them, as small level bitmaps on white from which the type of a line
 * can be judged. Each way first finds the quarter turn that nearly all elements share, scales the
 * text to about the same pixel height and turns upright what runs up or down. Whole lines are
 * rendered in one go, while groups of one font and lines without their label are rendered piece by
 * piece and joined side by side. Where the direction is unclear or nothing can be rendered, there
 * is no picture, and callers must expect that.
 */
#include "layout/processors/detected_headings/line_pictures.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_rendering.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/input/glyph_ocr/ocr_pictures.h"
#include "pdf/font/fonts/pdf_font.h"

namespace layout {
namespace {

constexpr int kPictureHeight = 32;     // pixels
// Just under kPictureHeight, which leaves about one of the 32 rows spare.
constexpr float kPixelsHigh = 30.99f;  // of the text in it
constexpr float kLeastSide = 2.5f;     // of what can be read at all

struct TextPiece {
  CJXQDFLR_ContentElement* element;
  CJXQDFLR_IntRange range;
};

// Counter-clockwise quarter turns, if nearly all elements agree.
std::optional<int> DominantQuarterTurn(ElementSpan elements) {
  std::array<int, 4> votes{};
  for (const CJXQDFLR_ContentElement* element : elements) {
    const int angle = MatrixQuarterTurnAngle(element->GetMatrix()) % 360;
    // Slanted elements get no vote but still count in the total below. An angle of 10 goes to turn
    // 0 and 80 to turn 1; 350 rounds to 4, which wraps to 0.
    if (angle % 90 > 15 && angle % 90 <= 74) continue;
    ++votes[static_cast<size_t>(std::lround(static_cast<float>(angle) / 90)) % 4];
  }
  const int least = static_cast<int>(0.9f * static_cast<float>(elements.size()));
  for (int turn = 0; turn < 4; ++turn) {
    // The limit is cut to a whole number: 5 elements need 4 votes. For a single element it is 0,
    // so the test for a vote is what keeps an empty turn from winning.
    if (votes[turn] > 0 && votes[turn] >= least) return turn;
  }
  return {};
}

bool RunsUpOrDown(int quarter_turns) { return quarter_turns % 2 == 1; }

std::optional<CJXQ_DIBitmap> LevelOnWhite(const ElementPicture& picture, int quarter_turns) {
  if (!RunsUpOrDown(quarter_turns)) return ConvertSourceToBitmap(picture.bitmap);
  const bool runs_up = quarter_turns == 1;
  // Swapping the axes alone would mirror the text. The one flip added makes it a rotation, and
  // which axis is flipped decides its direction.
  const auto level = picture.bitmap.SwapXY(/*flip_x=*/runs_up, /*flip_y=*/!runs_up);
  return level ? ConvertSourceToBitmap(*level) : std::nullopt;
}

std::optional<CJXQ_DIBitmap> JoinSideBySide(const std::vector<CJXQ_DIBitmap>& pictures) {
  int width = 0, height = 0;
  for (const CJXQ_DIBitmap& picture : pictures) {
    width += picture.width();
    height = std::max(height, picture.height());
  }
  CJXQ_DIBitmap joined;
  if (pictures.empty() || !joined.Create(width, height, DIB_Argb32)) return {};
  // A picture lower than the tallest one fills only the upper rows, and the rest must be white
  // already.
  joined.Clear(0xFFFFFFFF);
  int x = 0;
  for (const CJXQ_DIBitmap& picture : pictures) {
    joined.CopyRectFrom(x, 0, picture.width(), picture.height(), picture, 0, 0);
    x += picture.width();
  }
  return joined;
}

// A few words are enough to tell the type. `size` is the height of the line.
std::optional<CJXQ_DIBitmap> RenderCharacterRangesImage(const std::vector<TextPiece>& pieces, float size) {
  constexpr int kEnoughPixels = 127;
  constexpr float kGlyphPixels = 28;
  ElementList elements;
  for (const TextPiece& piece : pieces) elements.push_back(piece.element);
  const std::optional<int> turns = DominantQuarterTurn(elements);
  if (!turns) return {};

  std::vector<CJXQ_DIBitmap> pictures;
  int width = 0;
  for (const TextPiece& piece : pieces) {
    const CJXQDFLR_Rect box = BoxOf(*piece.element);
    // Written as a negation so that a side that is not a number is skipped too.
    if (!(box.ShortSide() >= kLeastSide)) continue;
    // A box can be higher than its line, so the line height limits it. A height of 14 gives a
    // scale of 2. For text that runs up or down, the width of the box is the height of the
    // letters.
    const float height = std::min(box.Height(), size);
    const float scale = RunsUpOrDown(*turns) ? kPixelsHigh / box.Width()
                        : height < kEpsilon  ? 1
                                             : kGlyphPixels / height;
    const auto picture = RenderElementToBitmap(*piece.element, piece.range, box, scale);
    std::optional<CJXQ_DIBitmap> level = picture ? LevelOnWhite(*picture, *turns) : std::nullopt;
    // Lower pictures are filled up to 32 rows; higher ones stay as they are.
    if (level && level->height() <= kPictureHeight) {
      level = PadSourceToBitmap(*level, level->width(), kPictureHeight);
    }
    // A piece that fails is left out, and the others still make a picture.
    if (!level) continue;
    width += level->width();
    pictures.push_back(std::move(*level));
    // Pieces of 60 and 70 pixels make 130, so a third is not rendered.
    if (width > kEnoughPixels) break;
  }
  return JoinSideBySide(pictures);
}

float LineHeightOf(const HeadingCandidate& candidate) {
  const float height = BoxOf(*candidate.element).Height();
  const bool is_line = candidate.element->Is(StructureType::kLine);
  // A block of 3 lines that is 60 high gives 20. `max` keeps a count of 0 from dividing.
  return is_line ? height : height / static_cast<float>(std::max(candidate.line_count, 1));
}

}  // namespace

std::optional<CJXQ_DIBitmap> RenderLineImage(const CJXQDFLR_StructureElement& line) {
  const CJXQDFLR_Rect box = BoxOf(line);
  if (!(box.ShortSide() >= kLeastSide)) return {};
  const std::optional<int> turns = DominantQuarterTurn(CollectChildContentElementsNoForm(line));
  if (!turns) return {};
  // The test of the short side above has made sure that neither side is near zero, so the division
  // below holds.
  const float height = RunsUpOrDown(*turns) ? box.Width() : box.Height();
  const auto picture = RenderStructureElementToBitmap(line, box, kPixelsHigh / height);
  return picture ? LevelOnWhite(*picture, *turns) : std::nullopt;
}

// Gives one picture for each font of the candidate, in the order in which the fonts first appear.
// More than three fonts give no pictures at all.
std::vector<FontPicture> BuildGlyphGroupImages(const HeadingCandidate& candidate) {
  constexpr size_t kMaxFonts = 3;
  struct Group {
    CJXQ_WideString font;  // drawn text has none
    ElementList elements;
    int characters = 0;
  };
  std::vector<Group> groups;
  for (CJXQDFLR_ContentElement* element : CollectChildContentElementsNoForm(*candidate.element)) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    const CJXQDFLR_StructureElement* holder = element->GetOwner();
    if (!text && !(holder && holder->Is(StructureType::kActualText))) continue;
    const CJXQ_WideString font =
        text && text->GetFont() ? text->GetFont()->GetDisplayFontName() : CJXQ_WideString();
    auto group = std::ranges::find(groups, font, &Group::font);
    if (group == groups.end()) group = groups.insert(groups.end(), Group{font, {}, 0});
    group->elements.push_back(element);
    // Drawn text adds no characters, so its group can end up with a count of 0.
    group->characters += text ? text->GetText().GetLength() : 0;
  }
  std::vector<FontPicture> pictures;
  if (groups.size() > kMaxFonts) return pictures;
  const ReadingFrame frame(candidate.element->GetOrientation());
  for (Group& group : groups) {
    // Must come before the pieces are made: they are joined in this order, and rendering stops
    // once the picture is wide enough.
    SortElementsByOrientation(group.elements, frame, kLineStart);
    std::vector<TextPiece> pieces;
    for (CJXQDFLR_ContentElement* element : group.elements) {
      pieces.push_back({element, element->GetCharIntRange()});
    }
    if (auto picture = RenderCharacterRangesImage(pieces, LineHeightOf(candidate))) {
      pictures.push_back({std::move(*picture), group.characters});
    }
  }
  return pictures;
}

std::optional<CJXQ_DIBitmap> PickRepresentativeImage(const HeadingCandidate& candidate) {
  std::vector<FontPicture> pictures = BuildGlyphGroupImages(candidate);
  FontPicture* best = nullptr;
  for (FontPicture& picture : pictures) {
    // A later picture wins only if it has at least as many characters and is also wider. With 10
    // characters on 100 pixels first, 12 characters on 90 pixels do not replace it.
    if (!best || (picture.characters >= best->characters && picture.bitmap.width() > best->bitmap.width())) {
      best = &picture;
    }
  }
  return best ? std::optional(std::move(best->bitmap)) : std::nullopt;
}

std::optional<CJXQ_DIBitmap> BuildUnlabelledLineImage(const HeadingCandidate& candidate) {
  if (!candidate.IsNumbered()) return {};
  const CJXQDFLR_StructureElement* line = candidate.element;
  if (!line->Is(StructureType::kLine)) {
    const StructureList lines = CollectDescendants(*line, StructureType::kLine);
    if (lines.empty()) return {};
    // The label stands at the start, so of several lines only the first is shown.
    line = lines.front();
  }
  int label = candidate.LabelLength();  // what is left of it
  std::vector<TextPiece> pieces;
  for (CJXQDFLR_ContentElement* element : CollectChildContentElementsNoForm(*line)) {
    CJXQDFLR_IntRange range = element->GetCharIntRange();
    if (const CJXQDFLR_TextElement* text = AsTextElement(element)) {
      // The label may spread over several elements, and `label` carries the rest of it to the
      // next. Characters without a code point are stepped over but not counted. With a label of 3,
      // an element "1.2" is used up and gives no piece, and the next one is taken whole.
      for (; label > 0 && range.HasLength(); ++range.begin) {
        if (text->GetCharCodePoint(range.begin) != 0) --label;
      }
      range = text->GetFontUtils().TrimIgnorableChars(text->GetTextObject(), range);
    } else if (label > 0) {
      // What is not text and comes before the end of the label is left out with it.
      continue;
    }
    if (range.HasLength()) pieces.push_back({element, range});
  }
  // If the label takes up the whole line there are no pieces, no direction gets a vote, and the
  // result is empty.
  return RenderCharacterRangesImage(pieces, LineHeightOf(candidate));
}

}  // namespace layout
