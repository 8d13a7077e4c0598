/*
 * Loads a page from its dictionary, starts the parsing of its content and maps its coordinates to
 * a display area. Load settles the box, the size and the matrix that turns the page upright;
 * GetDisplayMatrix builds on these, so it needs Load to have run. Resources, boxes and rotation
 * may stand in a parent node, which is why they are read through GetInheritableAttr.
 */
#include "pdf/page/page.h"

#include <array>
#include <cmath>

#include "base/limits.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/cache/page_image_cache.h"
#include "pdf/page/content/content_parser.h"
#include "pdf/page/upright_matrix.h"

namespace {

constexpr CJXQ_FloatRect kLetterPaper = CJXQ_FloatRect::FromCorners(0, 0, 612, 792);
constexpr float kSmallestPageSide = 0.00001f;

CJXQ_FloatRect ReadRect(const CJXQPDF_Object* object) {
  const CJXQPDF_Array* array = ToArray(object);
  return array ? array->GetRect() : CJXQ_FloatRect{};
}

CJXQ_FloatRect VisibleBox(CJXQ_FloatRect media_box, const CJXQ_FloatRect& crop_box) {
  // A page without a usable media box counts as Letter paper, and the crop box is cut to whichever
  // box applies.
  if (media_box.IsEmpty()) media_box = kLetterPaper;
  return crop_box.IsEmpty() ? media_box : crop_box.Intersected(media_box);
}

}  // namespace

CJXQPDF_Page::CJXQPDF_Page() = default;

CJXQPDF_Page::~CJXQPDF_Page() = default;

void CJXQPDF_Page::Load(CJXQPDF_Document* document, CJXQPDF_Dictionary* dictionary,
                        bool create_render_cache) {
  document_ = document;
  dictionary_ = dictionary;
  if (create_render_cache) render_cache_ = std::make_unique<CJXQPDF_PageImageCache>(*this);

  const CJXQPDF_Object* resources = GetInheritableAttr("Resources");
  resources_ = page_resources_ = resources ? resources->GetDict() : nullptr;
  if (!dictionary) {
    width_ = height_ = kUnloadedSize;
    return;
  }

  const int rotation = GetRotation();
  bbox_ = VisibleBox(GetMediaBox().Normalized(), ReadRect(GetInheritableAttr("CropBox")).Normalized());
  width_ = bbox_.Width();
  height_ = bbox_.Height();
  // An odd number of quarter turns lays the page on its side, so width and height are those of the
  // upright page.
  if (rotation % 2 != 0) std::swap(width_, height_);
  page_matrix_ = pdf::UprightPageMatrix(bbox_, rotation);

  transparency_ = {.isolated = true};
  LoadTransparencyInfo();
}

void CJXQPDF_Page::StartParse(const CJXQPDF_ContentParseOptions& options, bool reparse) {
  if (reparse) ClearContent();
  // Without reparse, content that is parsed or being parsed is kept.
  if (parse_state_ != pdf::ParseState::NotParsed) return;
  auto parser = std::make_unique<CJXQPDF_ContentParser>();
  parser->StartPage(*this, options);
  BeginParsing(std::move(parser));
}

void CJXQPDF_Page::ParseContent(const CJXQPDF_ContentParseOptions& options, bool reparse) {
  StartParse(options, reparse);
  ContinueParse();
}

CJXQPDF_Object* CJXQPDF_Page::GetInheritableAttr(CJXQPDF_Dictionary* dictionary, std::string_view key) {
  // The limit on steps ends the walk if the parents form a loop.
  for (int steps = 0; dictionary && steps <= base::limits::kMaxInheritanceSteps; ++steps) {
    if (CJXQPDF_Object* value = dictionary->GetDirectObjectFor(key)) return value;
    dictionary = dictionary->GetDictFor("Parent");
  }
  return nullptr;
}

CJXQPDF_Object* CJXQPDF_Page::GetInheritableAttr(std::string_view key) const {
  return GetInheritableAttr(dictionary_, key);
}

int CJXQPDF_Page::GetRotation() const {
  const CJXQPDF_Object* degrees = GetInheritableAttr("Rotate");
  // Quarter turns from 0 to 3, also for negative angles: -90 gives -1, then 3, and 450 gives 5,
  // then 1.
  return degrees ? (degrees->GetInteger() / 90 % 4 + 4) % 4 : 0;
}

float CJXQPDF_Page::GetRotateValue() const {
  const CJXQPDF_Object* degrees = GetInheritableAttr("Rotate");
  return degrees ? degrees->GetNumber() : 0;
}

CJXQ_FloatRect CJXQPDF_Page::GetMediaBox() const { return ReadRect(GetInheritableAttr("MediaBox")); }

CJXQ_Matrix CJXQPDF_Page::GetDisplayMatrix(int x, int y, int width, int height, int rotate) const {
  // The sides are divisors below.
  if (std::abs(width_) < kSmallestPageSide || std::abs(height_) < kSmallestPageSide) return {};

  const auto left = static_cast<float>(x);
  const auto top = static_cast<float>(y);
  // Added in 64 bits, as x + width may exceed an int.
  const auto right = static_cast<float>(int64_t{x} + width);
  const auto bottom = static_cast<float>(int64_t{y} + height);
  const std::array<CJXQ_PointF, 4> clockwise{{{left, bottom}, {left, top}, {right, top}, {right, bottom}}};

  const int turns = (rotate % 4 + 4) % 4;
  // The corner where the page's lower left lands. The next corner clockwise lies up the page and
  // the one before it lies across, so a turn merely shifts the starting index.
  const CJXQ_PointF origin = clockwise[turns];
  const CJXQ_PointF up = clockwise[(turns + 1) % 4] - origin;
  const CJXQ_PointF across = clockwise[(turns + 3) % 4] - origin;
  // A page of 612 by 792 shown at 306 by 396 without a turn gets the factors 0.5 and -0.5 and the
  // origin (0, 396), so its upper left corner (0, 792) lands on (0, 0).
  return page_matrix_ * CJXQ_Matrix{across.x / width_, across.y / width_, up.x / height_,
                                    up.y / height_,    origin.x,          origin.y};
}

void CJXQPDF_Page::SetKindEdited(pdf::EditedKind kind, bool edited) {
  const auto bit = static_cast<uint32_t>(kind);
  edited_kinds = edited ? edited_kinds | bit : edited_kinds & ~bit;
}

bool CJXQPDF_Page::IsKindEdited(pdf::EditedKind kind) const {
  return (edited_kinds & static_cast<uint32_t>(kind)) != 0;
}
