// From words to text objects, and to rectangles for what marks them.

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <map>
#include <unordered_map>
#include <unordered_set>

#include "base/utf8.h"
#include "editors/section/actual_text.h"
#include "editors/section/kept_text.h"
#include "editors/section/text_converter.h"
#include "editors/section/turned_box.h"
#include "editors/section/word_runs.h"
#include "pdf/core/objects/object.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/form/controls/text_painting.h"
#include "pdf/form/fonts/added_fonts.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_metrics.h"
#include "pdf/page/text_object.h"

namespace word_style = pdf::word_style;
using Converter = CJXQPDF_SectionTextConverter;

namespace {

using Section = CJXQPDF_PageSectionEdit;
using Run = std::span<const CJXQPVT_Word>;

constexpr size_t kMaxWordsInRun = 2000;
constexpr float kAroundText = 3;  // that a clip may leave or cut off without being noticed

bool IsNear(float a, float b) { return std::abs(a - b) < 0.0005f; }

bool AreOnOneLine(const CJXQPVT_Word& a, const CJXQPVT_Word& b) {
  const CJXQPVT_WordPlace &p = a.props.laid_out, &q = b.props.laid_out;
  return p.section == q.section && p.line == q.line;
}

bool LooksAlike(const CJXQPVT_Word& a, const CJXQPVT_Word& b) {
  const CJXQPVT_WordProps &p = a.props, &q = b.props;
  const CJXQ_Matrix &m = p.text_matrix, &n = q.text_matrix;
  return AreOnOneLine(a, b) && IsNear(m.a, n.a) && IsNear(m.b, n.b) && IsNear(m.c, n.c) && IsNear(m.d, n.d) &&
         IsNear(p.font_size, q.font_size) && IsNear(p.stroke_width, q.stroke_width) && IsNear(a.y, b.y) &&
         p.font_index == q.font_index && p.fill_color == q.fill_color && p.horz_scale == q.horz_scale &&
         p.render_mode == q.render_mode &&
         ((p.style_flags ^ q.style_flags) & ~(word_style::kYields | word_style::kEndedParagraph)) == 0 &&
         p.script_kind == q.script_kind && p.char_space == q.char_space && p.extra_space == q.extra_space &&
         (!p.HasStyle(word_style::kHighlight) || p.highlight_color == q.highlight_color);
}

// The width that text has beyond its matrix, after somebody has changed its horizontal scale.
float AddedScale(const CJXQPVT_WordProps& props) {
  const bool is_in_matrix = std::abs(props.style_matrix.a - props.style_matrix.d) > FLT_EPSILON;
  return is_in_matrix || props.horz_scale == 0 ? 1 : static_cast<float>(std::abs(props.horz_scale)) / 100;
}

float LengthOf(float component, float other) {
  return std::abs(std::abs(component) < FLT_EPSILON ? other : component);
}

void SetColor(CJXQPDF_PageObject& object, uint32_t argb) {
  const auto channel = [&](int shift) { return static_cast<float>((argb >> shift) & 0xFF) / 255; };
  const std::array<float, 3> rgb{channel(16), channel(8), channel(0)};
  const pdf::ColorSpacePtr space = GetStockColorSpace(ColorSpaceFamily::DeviceRGB);
  object.color_state.SetFillColor(space, rgb);
  object.color_state.SetStrokeColor(space, rgb);
  if (const float alpha = channel(24); alpha < 1) {
    object.general_state.GetModify().fill_alpha = alpha;
    object.general_state.GetModify().stroke_alpha = alpha;
  }
}

// What stands for the old text is clipped as that was, and belongs to the same layer and structure.
struct Inherited {
  CJXQPDF_ClipPath clip_path;
  CJXQPDF_ContentMarks marks;
  bool is_hidden = false;                         // the clip holds nothing of the old text
  std::vector<CJXQ_PointF> origins;               // of the old text objects
  std::vector<CJXQPDF_ColorState> outlined;       // the colours of those whose letters have two
  std::map<uint32_t, CJXQPDF_ColorState> filled;  // of all, by what is seen

  void GiveTo(CJXQPDF_PageObject& object) const {
    object.clip_path = clip_path;
    object.content_marks = marks;
  }

  static bool IsSamePlace(float a, float b) {
    constexpr float kSamePlace = 0.06f;  // the spacing of lines is a mean
    return std::abs(a - b) < kSamePlace;
  }
  bool HasTextAt(CJXQ_PointF point) const {
    return std::ranges::any_of(origins, [&](CJXQ_PointF origin) {
      return IsSamePlace(origin.x, point.x) && IsSamePlace(origin.y, point.y);
    });
  }
  // Text that has not moved stands where it stood, to the last digit: the pixels depend on it.
  CJXQ_PointF SamePlace(CJXQ_PointF point) const {
    CJXQ_PointF same = point;
    for (const CJXQ_PointF origin : origins) {
      const bool is_same_x = IsSamePlace(origin.x, point.x), is_same_y = IsSamePlace(origin.y, point.y);
      if (is_same_x && is_same_y) return origin;
      if (is_same_x) same.x = origin.x;
      if (is_same_y) same.y = origin.y;
    }
    return same;
  }
};

// A text that is given instead would be the old one.
CJXQPDF_ContentMarks MarksWithoutText(const CJXQPDF_PageObject& object) {
  const std::vector<const CJXQPDF_Dictionary*> texts = editors::ActualTextsOf(object);
  CJXQPDF_ContentMarks marks;
  for (const CJXQPDF_MarkedContentItem& mark : object.content_marks.GetItems())
    if (std::ranges::find(texts, mark.GetProperties()) == texts.end()) marks.AddMark(mark);
  return marks;
}

// The texts that the page has printed several times.
using Reprinted = std::unordered_map<const CJXQPDF_TextObject*, std::vector<CJXQPDF_TextObject*>>;

Reprinted FindReprinted(const Section& section) {
  std::unordered_set<const CJXQPDF_PageObject*> replaced;  // the others may have gone
  for (const auto& object : section.GetReplacedObjects()) replaced.insert(object.get());
  const auto is_replaced = [&](const CJXQPDF_PageObject* object) { return replaced.contains(object); };
  Reprinted reprinted;
  for (const TextBoxLine& line : section.GetOpenedFrom().lines) {
    for (const auto& attr : line.objects) {
      if (!attr->reprints.empty() && is_replaced(attr->object) &&
          std::ranges::all_of(attr->reprints, is_replaced))
        reprinted.emplace(attr->object, attr->reprints);
    }
  }
  return reprinted;
}

const CJXQPDF_TextObject* FirstTextOf(const TextBoxBlock& block) {
  return block.lines.empty() || block.lines[0].objects.empty() ? nullptr : block.lines[0].objects[0]->object;
}

// Whether a text is printed in strips, each with a clip to a part of its height.
bool IsInStrips(const Reprinted::value_type& text) {
  const auto clip_of = [](const CJXQPDF_PageObject& object) {
    return object.clip_path.IsNull() ? CJXQ_FloatRect{} : object.clip_path.GetClipBox();
  };
  return std::ranges::any_of(text.second, [&](const CJXQPDF_TextObject* reprint) {
    return clip_of(*reprint) != clip_of(*text.first);
  });
}

Inherited InheritedFrom(std::span<const std::unique_ptr<CJXQPDF_PageObject>> replaced,
                        const Reprinted& reprinted) {
  Inherited inherited;
  const auto source =
      std::ranges::find_if(replaced, &CJXQPDF_PageObject::IsText, &std::unique_ptr<CJXQPDF_PageObject>::get);
  if (source == replaced.end()) return inherited;
  for (const auto& object : replaced) {
    if (!object->IsText()) continue;
    inherited.origins.push_back(object->AsText()->GetPosition());
    if (object->color_state.IsNull()) continue;
    const std::optional<pdf::Rgb8> fill = object->color_state->fill_color.GetRGB(),
                                   stroke = object->color_state->stroke_color.GetRGB();
    if (fill) inherited.filled.emplace(fill->AsRgbWord(), object->color_state);
    if (object->AsText()->text_state->render_mode == pdf::TextRenderMode::Fill) continue;
    if (fill && stroke && fill != stroke) inherited.outlined.push_back(object->color_state);
  }
  // Words see a pattern as black.
  for (const auto& object : replaced) {
    if (object->IsText() && !object->color_state.IsNull() && object->color_state->fill_color.IsPattern())
      inherited.filled.emplace(0, object->color_state);
  }
  inherited.marks = MarksWithoutText(**source);
  // A clip that has cut off nothing would only hide what is typed beyond it, and one around the first line
  // all others.
  const CJXQPDF_ClipPath& clip = (*source)->clip_path;
  if (clip.IsNull() || std::ranges::any_of(reprinted, IsInStrips)) return inherited;
  CJXQ_FloatRect around = clip.GetClipBox();
  around.Inflate(kAroundText, kAroundText);
  bool cuts = !clip->text_groups.empty(), holds_all = true, holds_none = true;
  for (const auto& object : replaced) {
    const CJXQ_PointF centre = object->GetPaintedBox().Center();
    cuts = cuts || !around.ContainsRect(object->GetPaintedBox());
    const bool is_held = around.ContainsPoint(centre.x, centre.y);
    holds_all = holds_all && is_held;
    holds_none = holds_none && !is_held;
  }
  // Text that the page hides stays hidden.
  if (cuts && (holds_all || holds_none)) inherited.clip_path = clip;
  inherited.is_hidden = holds_none;
  return inherited;
}

void MarkWithText(Run run, CJXQPDF_TextObject& text) {
  std::u16string letters;
  for (const CJXQPVT_Word& word : run) {
    if (base::IsSurrogate(word.character)) {
      base::AppendUtf16CodePoint(letters, word.code_point);
    } else if (!pdf::IsBreakUnit(word.character)) {
      letters += word.character;
    }
  }
  const std::shared_ptr<CJXQPDF_Dictionary> properties = NewPdfDictionary();
  properties->SetUnicodeTextFor("ActualText", letters);
  text.content_marks.AddMark({.name = "Span", .direct = properties});
}

// Where the text object stands on the page.
CJXQ_PointF OriginOnPage(const Section& section, const CJXQPDF_Font& font, const CJXQPVT_Word& word) {
  const auto [ascent, descent] = section.GetWordAscentDescent(word);
  CJXQ_PointF origin{word.x, word.y};
  if (font.IsVerticalCIDFont()) {  // it hangs from the middle of its column
    origin.y += (ascent + descent) / 2;
  } else if (section.IsVertical() && word.props.HasStyle(word_style::kVertical)) {
    const CJXQ_FloatRect box{word.x, word.x + word.width, word.y + descent, word.y + ascent};
    origin = MakeRectCenterRotationMatrix(box, 270, /*reverse=*/true).Transform(origin);
  }
  return MakeRectCenterRotationMatrix(section.GetPDFPage()->GetBBox(), section.GetAngle()).Transform(origin);
}

std::unique_ptr<CJXQPDF_TextObject> CreateTextObjectFromRun(const Section& section, CPWL_FontMap& fonts,
                                                            editors::WidthFractions& fractions,
                                                            const Inherited& inherited, Run run) {
  constexpr int kFillAndStroke = 2;
  const CJXQPVT_Word& first = run[0];
  const CJXQPVT_WordProps& props = first.props;
  pdf::FontPtr font = fonts.GetFontByIndex(props.font_index);
  if (!font) font = fonts.GetFontByIndex(fonts.DefaultFontIndex());
  if (!font) return nullptr;
  auto text = std::make_unique<CJXQPDF_TextObject>();
  text->text_state.SetFont(font);
  CJXQPDF_TextStateData& state = text->text_state.GetModify();
  const CJXQ_Matrix& style = props.style_matrix;
  const float added_scale = AddedScale(props);
  const bool runs_down = font->IsVerticalCIDFont();
  // Of text space along the line, on the page.
  const float x_unit = runs_down ? LengthOf(style.d, style.b) : LengthOf(style.a, style.b) * added_scale;
  state.font_size = props.EffectiveSize() / LengthOf(style.d, style.b);
  state.char_spacing = props.char_space;
  state.matrix = pdf::LinearMap::Of(props.text_matrix);
  state.matrix.a *= added_scale;
  state.matrix.b *= added_scale;
  int mode = props.render_mode;
  if (props.HasStyle(word_style::kSyntheticBold) && !font->GetFace().IsBold()) {
    mode = kFillAndStroke;
  } else if (mode == kFillAndStroke) {
    mode = 0;
  }
  state.render_mode = static_cast<pdf::TextRenderMode>(mode);
  text->stroke_style.GetModify().line_width = props.stroke_width;
  SetColor(*text, props.fill_color);
  if (const auto old = inherited.filled.find(props.fill_color & 0xFFFFFF); old != inherited.filled.end()) {
    text->color_state.GetModify().fill_color = old->second->fill_color;  // a printer may need its inks
    text->color_state.GetModify().stroke_color = old->second->fill_color;
  }
  const auto outlined = std::ranges::find_if(inherited.outlined, [&](const CJXQPDF_ColorState& colors) {
    return colors->fill_color.GetRGB()->AsRgbWord() == (props.fill_color & 0xFFFFFF);
  });
  if (props.render_mode != 0 && outlined != inherited.outlined.end()) text->color_state = *outlined;

  // Words stand where the engine has set them; a kerning makes up for what their advances leave.
  std::vector<pdf::TextItem> items;
  for (const CJXQPVT_Word& word : run) items.push_back({word.props.char_code});
  const float correction = AverageWidthCorrection(*font, state.font_size, items);
  constexpr float kLeastKerning = 0.05f;
  std::vector<uint32_t> codes;
  std::vector<float> kernings;  // kernings[i - 1] belongs to codes[i]
  std::vector<pdf::TextItemAdjustment> adjustments;
  bool is_adjusted = false;
  float drift = 0;  // of what is shown against the places of the words, in thousandths
  for (size_t i = 0; i < run.size(); ++i) {
    const CJXQPVT_Word& word = run[i];
    codes.push_back(word.props.char_code);
    kernings.push_back(0);
    adjustments.push_back(
        {{word.glyph_offset_x / x_unit, word.glyph_offset_y / x_unit}, word.continues_cluster});
    is_adjusted |= word.glyph_offset_x != 0 || word.glyph_offset_y != 0 || word.continues_cluster;
    if (i + 1 == run.size()) break;
    const float distance = (run[i + 1].x - word.x) / x_unit * (runs_down ? -1.0f : 1.0f);
    const float advance =
        CharWidth(*font, state.font_size, word.props.char_code, correction) + state.char_spacing;
    float kerning = (advance - distance) * 1000 / state.font_size;
    drift += fractions.Of(*font, word.props.char_code);
    if (std::abs(drift) > kLeastKerning && inherited.HasTextAt(OriginOnPage(section, *font, run[i + 1])))
      kerning += std::exchange(drift, 0);
    if (std::abs(kerning) < kLeastKerning) continue;
    codes.push_back(pdf::kKerningCode);
    kernings.back() = kerning;
    kernings.push_back(0);
    adjustments.push_back({});
  }
  text->SetPosition(OriginOnPage(section, *font, first));
  text->SetCharCodes(codes, kernings);
  if (is_adjusted) text->SetItemAdjustments(std::move(adjustments));
  text->CalcPositions();
  return text;
}

std::unique_ptr<CJXQPDF_PathObject> CreateRectPathObject(const Section& section, uint32_t argb,
                                                         const CJXQ_FloatRect& rect) {
  auto path = std::make_unique<CJXQPDF_PathObject>();
  path->path = CJXQPDF_Path::FromRect(rect);
  path->matrix = MakeRectCenterRotationMatrix(section.GetPDFPage()->GetBBox(), section.GetAngle());
  path->fill_rule = pdf::FillRule::Winding;
  SetColor(*path, argb);
  path->stroke_style.GetModify().line_width = 1;
  path->CalcBoundingBox();
  return path;
}

std::shared_ptr<TextObjAttr> MakeTextObjAttr(const Section& section, CJXQPDF_TextObject& text) {
  auto attr = std::make_shared<TextObjAttr>();
  const CJXQ_FloatRect& page = section.GetPDFPage()->GetBBox();
  const auto upright = [&](float degrees) {
    return text.GetTextMatrix() * MakeRectCenterRotationMatrix(page, degrees, /*reverse=*/true);
  };
  attr->object = &text;
  attr->angle = section.GetAngle();
  attr->vertical = section.IsVertical();
  const CJXQ_Matrix to_row = upright(attr->angle);
  attr->box = text.CalcTextBox(&to_row, pdf::CharExtent::Font);
  attr->ink_box = text.CalcTextBox(&to_row, pdf::CharExtent::Glyph);
  for (int i = 0; i < text.CountItems(); ++i)
    attr->char_origins.push_back(text.GetCharBox(i, &to_row)->origin);
  constexpr float kWritingTurn = 270;
  const bool runs_down = attr->vertical && text.GetFont()->AsCIDFont();
  attr->upright_matrix = runs_down ? upright(std::fmod(attr->angle - kWritingTurn + 360, 360.0f)) : to_row;
  attr->font_size = std::abs(attr->upright_matrix.d * text.GetFontSize());
  return attr;
}

// A line or ground that the page had with its words, at the place where these stand now.
struct PageMark {
  pdf::Decoration kind;
  CJXQ_FloatRect rect;
  CJXQ_FloatRect line;  // of the text
  float baseline = 0;
  float font_size = 0;  // 0 if no word of it is left
};

std::vector<PageMark> FindPageMarks(const Section& section, Run words) {
  const editors::PageGlyphs& glyphs = section.GetPageGlyphs();
  std::unordered_map<uint32_t, const CJXQPVT_Word*> word_of;
  if (!glyphs.GetMarks().empty()) {
    for (const CJXQPVT_Word& word : words)
      if (word.props.page_glyph != 0) word_of.emplace(word.props.page_glyph, &word);
  }
  std::unordered_map<const CJXQPDF_PathObject*, std::vector<const CJXQPVT_Word*>> words_of;
  for (const editors::PageGlyphs::Mark& mark : glyphs.GetMarks()) {
    if (const auto word = word_of.find(mark.glyph); word != word_of.end())
      words_of[mark.path].push_back(word->second);
  }
  std::vector<PageMark> marks;
  for (const TextBoxLine& line : section.GetOpenedFrom().lines) {
    for (const MergePathRect& record : line.decorations) {
      const size_t old_count = marks.size();
      for (const CJXQPVT_Word* const word : words_of[record.path]) {
        const editors::PageGlyph* const glyph = glyphs.Find(*word);
        if (!glyph || (marks.size() > old_count && marks.back().baseline == word->y)) continue;
        const CJXQ_PointF way{word->x - glyph->opened.x, word->y - glyph->opened.y};
        PageMark mark{record.kind, record.rect, line.rect, word->y, word->font_size};
        mark.rect.Translate(way.x, way.y);
        mark.line.Translate(way.x, way.y);
        marks.push_back(mark);
      }
      if (marks.size() == old_count) marks.push_back({record.kind, record.rect, line.rect});
    }
  }
  return marks;
}

// Returns the line under or through the nearest text that is about as large, or null. Letters that another
// font has to show may be a little smaller, but share the line of their neighbours.
const PageMark* FindModel(std::span<const PageMark> page_marks, const CJXQPVT_Word& word,
                          pdf::Decoration kind) {
  constexpr float kSameSize = 0.2f;  // of the larger one
  if (kind == pdf::Decoration::Highlight) return nullptr;
  const PageMark* model = nullptr;
  const auto distance_to = [&](const PageMark& mark) { return std::abs(mark.baseline - word.y); };
  for (const PageMark& mark : page_marks) {
    const float larger = std::max(mark.font_size, word.font_size);
    if (mark.kind != kind || std::abs(mark.font_size - word.font_size) > kSameSize * larger) continue;
    if (!model || distance_to(mark) < distance_to(*model)) model = &mark;
  }
  return model;
}

// One rectangle around the marks of a run's words; empty if they are not marked so. A line that the page had
// keeps its height and thickness, and new ones look like those of the same text.
CJXQ_FloatRect MarkOf(std::span<const PageMark> page_marks, Run run, pdf::Decoration kind, uint32_t style,
                      CJXQ_FloatRect (*rect_of)(const CJXQPVT_Word&)) {
  constexpr float kReach = 0.2f;  // of the font size
  CJXQ_FloatRect mark;
  if (!run[0].props.HasStyle(style)) return mark;
  for (const CJXQPVT_Word& word : run) mark.UnionNonEmpty(rect_of(word));
  const CJXQ_FloatRect words = mark;
  CJXQ_FloatRect near = mark;
  near.Inflate(0, kReach * run[0].font_size);
  // Neighbours with letters of another size have lines of their own, which may touch this one's.
  float widest = 0;
  for (const PageMark& old : page_marks) {
    CJXQ_FloatRect shared = near;
    shared.Intersect(old.rect);
    if (old.kind != kind || shared.Width() <= widest) continue;
    widest = shared.Width();
    mark = old.rect;
    // Where the text ends as it did, so does its mark; a rule of a table may go on a little.
    constexpr float kSameEnd = 0.5f;
    if (std::abs(words.left - old.line.left) > kSameEnd) mark.left = words.left;
    if (std::abs(words.right - old.line.right) > kSameEnd) mark.right = words.right;
  }
  if (const PageMark* const model = widest == 0 ? FindModel(page_marks, run[0], kind) : nullptr) {
    mark.bottom = model->rect.bottom + run[0].y - model->baseline;
    mark.top = model->rect.top + run[0].y - model->baseline;
  }
  return mark;
}

bool AreLevel(const CJXQPDF_PageObject& a, const CJXQPDF_PageObject& b) {
  const CJXQ_FloatRect &p = a.GetPaintedBox(), &q = b.GetPaintedBox();
  return (std::min(p.top, q.top) - std::max(p.bottom, q.bottom)) * 2 > std::min(p.Height(), q.Height());
}

constexpr size_t kNoNeighbour = SIZE_MAX;

// Returns for each object, in the order of reading, the kept text next to which it is drawn, by its index in
// `texts`; that may hold null. New text goes with the one before it, or with the next if only this is on its
// line. Lines and marks stay with the text that they belong to, and so do its `shadows`, which come before
// it.
std::vector<size_t> FindNeighbours(const Converter::Objects& objects,
                                   const std::vector<const CJXQPDF_PageObject*>& texts,
                                   const std::unordered_set<const CJXQPDF_PageObject*>& shadows) {
  std::unordered_map<const CJXQPDF_PageObject*, size_t> kept;
  for (size_t i = 0; i < texts.size(); ++i)
    if (texts[i]) kept.emplace(texts[i], i);
  std::vector<size_t> neighbours(objects.size(), kNoNeighbour);
  const CJXQPDF_PageObject* next = nullptr;
  for (size_t i = objects.size(); i-- > 0;) {
    const auto text = kept.find(objects[i].get());
    if (text != kept.end()) next = text->first;
    if (text != kept.end() || (next && objects[i]->IsText() && AreLevel(*objects[i], *next)))
      neighbours[i] = kept.at(next);
  }
  const CJXQPDF_PageObject* last = nullptr;
  for (size_t i = 0; i < objects.size(); ++i) {
    if (kept.contains(objects[i].get())) {
      last = objects[i].get();
    } else if (!objects[i]->IsText()) {
      neighbours[i] = i > 0 ? neighbours[i - 1] : kNoNeighbour;
    } else if (last && (neighbours[i] == kNoNeighbour || AreLevel(*objects[i], *last))) {
      neighbours[i] = kept.at(last);
    }
  }
  for (size_t i = objects.size(); i-- > 0;) {
    if (shadows.contains(objects[i].get())) neighbours[i] = neighbours[i + 1];
  }
  // What stands before all that is left.
  const auto first = std::ranges::find_if(neighbours, [](size_t text) { return text != kNoNeighbour; });
  if (first != neighbours.end()) std::fill(neighbours.begin(), first, *first);
  return neighbours;
}

// The texts of which nothing is left, and what now stands in their place.
class GoneTexts {
 public:
  GoneTexts(const Section& section, const std::vector<editors::KeptText>& kept) {
    std::unordered_set<const CJXQPDF_PageObject*> left;
    for (const editors::KeptText& text : kept) left.insert(text.source);
    for (const auto& object : section.GetReplacedObjects())
      if (object->IsText() && !left.contains(object.get())) texts_.push_back(object.get());
  }
  // Returns null if the text stands where there was none, or where some of it is left.
  const CJXQPDF_PageObject* Below(const CJXQPDF_PageObject& text) const {
    const CJXQ_FloatRect& box = text.GetPaintedBox();
    const CJXQPDF_PageObject* below = nullptr;
    float widest = 0;
    for (const CJXQPDF_PageObject* const gone : texts_) {
      CJXQ_FloatRect shared = gone->GetPaintedBox();
      const float height = std::min(shared.Height(), box.Height());
      shared.Intersect(box);
      if (shared.Height() * 2 < height || shared.Width() <= widest) continue;
      widest = shared.Width();
      below = gone;
    }
    return below;
  }

 private:
  std::vector<const CJXQPDF_PageObject*> texts_;
};

// Brings the objects into the order in which the page has drawn their neighbours: texts that lie over each
// other, such as letters and their marks, are read in it. Returns their places there. What is left of a text
// stays where that was, and new text comes where the old stood, or next to its neighbour: others may lie over
// both.
editors::ObjectLoan::Places OrderAsDrawn(const Section& section,
                                         const std::vector<const CJXQPDF_PageObject*>& texts,
                                         const std::vector<editors::KeptText>& kept,
                                         const std::unordered_set<const CJXQPDF_PageObject*>& shadows,
                                         Converter::Objects& objects) {
  struct Drawn {
    size_t neighbour;
    std::unique_ptr<CJXQPDF_PageObject> object;
  };
  const std::vector<size_t> neighbours = FindNeighbours(objects, texts, shadows);
  std::vector<Drawn> order;
  for (size_t i = 0; i < objects.size(); ++i) order.push_back({neighbours[i], std::move(objects[i])});
  std::ranges::stable_sort(order, {}, &Drawn::neighbour);

  const GoneTexts gone(section, kept);
  editors::ObjectLoan::Places places;
  const CJXQPDF_PageObject* place = nullptr;
  for (size_t i = 0; i < order.size(); ++i) {
    const auto& [neighbour, object] = order[i];
    const bool is_kept = neighbour != kNoNeighbour && texts[neighbour] == object.get();
    if (neighbour != kNoNeighbour && (is_kept || object->IsText())) place = kept[neighbour].source;
    // Once its neighbour has moved, something else may have stood here.
    if (object->IsText() && !is_kept && (neighbour == kNoNeighbour || !kept[neighbour].has_moved)) {
      if (const CJXQPDF_PageObject* const old = gone.Below(*object)) place = old;
    }
    if (place) std::ranges::replace(places, nullptr, place);
    places.push_back(place);
  }
  if (!place) places.clear();
  for (size_t i = 0; i < order.size(); ++i) objects[i] = std::move(order[i].object);
  return places;
}

CJXQ_FloatRect UnderlineOf(const CJXQPVT_Word& word) { return pdf::GetUnderlineRect(word, 0.05f); }

// Makes the page objects of a section's words, line by line.
class PageTextMaker {
 public:
  PageTextMaker(const Section& section, Run words, CPWL_FontMap& fonts, editors::WidthFractions& fractions,
                Converter::Objects& objects)
      : section_(section),
        words_(words),
        fonts_(fonts),
        fractions_(fractions),
        objects_(objects),
        reprinted_(FindReprinted(section)),
        inherited_(InheritedFrom(section.GetReplacedObjects(), reprinted_)),
        kept_(section, words, fractions),
        page_marks_(FindPageMarks(section, words)),
        shown_texts_(kept_.GetTexts().size()) {
    PlaceClip();
  }

  void MakeLines(TextBoxBlock& layout) {
    const CJXQPVT_Word* last = nullptr;
    const auto is_run = [&](const CJXQPVT_Word& a, const CJXQPVT_Word& b) { return IsRun(a, b); };
    for (const Run run : editors::RunsOf(words_, is_run)) {
      if (last && !AreOnOneLine(*last, run[0])) FinishLine(last->place, layout);
      last = &run.back();
      for (size_t begin = 0; begin < run.size(); begin += kMaxWordsInRun)
        MakePart(run.subspan(begin, std::min(kMaxWordsInRun, run.size() - begin)));
    }
    FinishLine(last->place, layout);
  }

  // To be called last. Brings all objects into the order in which they are drawn: the marks that the page
  // had, new highlights, and the text with its other marks. Returns the places that the first of them had
  // there.
  editors::ObjectLoan::Places Arrange() {
    for (editors::KeptMark& mark : kept_.GetMarks()) TakeMark(mark);  // those below no word
    editors::ObjectLoan::Places places =
        OrderAsDrawn(section_, shown_texts_, kept_.GetTexts(), shadows_, objects_);
    const auto put_below = [&](Converter::Objects& below) {
      objects_.insert(objects_.begin(), std::move_iterator(below.begin()), std::move_iterator(below.end()));
    };
    if (!places.empty()) places.insert(places.begin(), highlights_.size(), places[0]);
    put_below(highlights_);
    std::ranges::copy(places, std::back_inserter(places_));
    put_below(marks_);
    return std::move(places_);
  }

 private:
  // The clip goes where the text goes. Around changed text of its width, it would only cut off new lines.
  void PlaceClip() {
    if (inherited_.clip_path.IsNull()) return;
    if (const int first = kept_.TextOf(0); first >= 0) {
      const CJXQ_PointF way = kept_.GetTexts()[first].way;
      inherited_.clip_path.Transform({1, 0, 0, 1, way.x, way.y});
    }
    if (kept_.MoveAsOne() || inherited_.is_hidden) return;
    const CJXQ_FloatRect text = section_.GetContentRect(),
                         clip = section_.GetTurnedBox().FromPage().TransformRect(
                             inherited_.clip_path.GetClipBox());
    if (clip.left - kAroundText < text.left && text.right < clip.right + kAroundText)
      inherited_.clip_path = {};
  }

  size_t IndexOf(const CJXQPVT_Word& word) const { return static_cast<size_t>(&word - words_.data()); }

  // Characters that stand in a text that runs down, but have a font that runs to the right, are set one by
  // one.
  bool IsRun(const CJXQPVT_Word& a, const CJXQPVT_Word& b) const {
    const pdf::FontPtr font = section_.IsVertical() ? fonts_.GetFontByIndex(a.props.font_index) : nullptr;
    const bool stands_alone = font && a.props.HasStyle(word_style::kVertical) && !font->IsVerticalCIDFont();
    return !stands_alone && LooksAlike(a, b);
  }

  void FinishLine(const CJXQPVT_WordPlace& place, TextBoxBlock& layout) {
    if (line_.objects.empty()) return;
    line_.alignment = static_cast<pdf::BlockAlignment>(section_.GetAlignmentAt(place));
    layout.AppendLine(std::exchange(line_, {}));
  }

  // Words that look alike, with what marks them.
  void MakePart(Run part) {
    Converter::Objects texts;
    if (!MakeTexts(part, texts)) return;
    for (const CJXQPVT_Word& word : part) {
      for (const size_t index : kept_.MarksOf(IndexOf(word))) {
        editors::KeptMark& mark = kept_.GetMarks()[index];
        if (mark.path) line_.decorations.push_back(mark.record);
        TakeMark(mark);
      }
    }
    const CJXQPVT_WordProps& props = part[0].props;
    AddMark(part, pdf::Decoration::Highlight, word_style::kHighlight, props.highlight_color,
            pdf::GetHighlightRect);
    std::ranges::move(texts, std::back_inserter(objects_));
    AddMark(part, pdf::Decoration::Underline, word_style::kUnderline, props.fill_color, UnderlineOf);
    AddMark(part, pdf::Decoration::Strikeout, word_style::kStrikeOut, props.fill_color,
            pdf::GetStrikeOutRect);
  }

  // Takes the text that the page had, as far as it is kept. Returns whether anything shows the words.
  bool MakeTexts(Run part, Converter::Objects& texts) {
    bool is_shown = false;
    const auto have_same_text = [&](const CJXQPVT_Word& a, const CJXQPVT_Word& b) {
      return kept_.TextOf(IndexOf(a)) == kept_.TextOf(IndexOf(b));
    };
    for (const Run piece : editors::RunsOf(part, have_same_text)) {
      const int known = kept_.TextOf(IndexOf(piece[0]));
      if (known == editors::KeptTexts::kNothing) continue;
      std::unique_ptr<CJXQPDF_TextObject> text =
          known >= 0 ? std::move(kept_.GetTexts()[known].text) : MakeNewText(piece);
      is_shown = is_shown || text || known >= 0;
      if (!text) continue;  // or another piece has brought it
      bool is_unchanged = false;
      if (known >= 0) {
        const editors::KeptText& kept = kept_.GetTexts()[known];
        is_unchanged = !kept.has_moved && text->CountItems() == kept.source->CountItems();
        model_ = reprinted_.find(kept.source);
        const bool is_reprinted = model_ != reprinted_.end();
        if ((kept.has_moved && !kept_.MoveAsOne()) || (!is_unchanged && is_reprinted))
          text->clip_path = inherited_.clip_path;
        inherited_.marks = MarksWithoutText(*text);
        shown_texts_[known] = text.get();
      }
      line_.objects.push_back(MakeTextObjAttr(section_, *text));
      line_.rect.UnionNonEmpty(line_.objects.back()->box);
      texts.push_back(std::move(text));
      PrintAgain(is_unchanged, texts);
    }
    return is_shown;
  }

  // Prints the last text as often as the page did. Strips are only needed where they were.
  void PrintAgain(bool is_unchanged, Converter::Objects& texts) {
    constexpr float kSamePlace = 0.01f;
    if (model_ == reprinted_.end()) return;
    const auto& [model, reprints] = *model_;
    const CJXQPDF_TextObject& text = *texts.back()->AsText();
    for (const CJXQPDF_TextObject* const reprint : reprints) {
      const CJXQ_PointF way = reprint->GetPosition() - model->GetPosition();
      std::unique_ptr<CJXQPDF_PageObject> again;
      if (is_unchanged) {
        again = reprint->Clone();
      } else if (reprint->CountChars() == model->CountChars() && std::hypot(way.x, way.y) > kSamePlace) {
        again = text.Clone();
        again->AsText()->SetPosition(text.GetPosition() + way);
        again->color_state = reprint->color_state;  // it may be a shadow
      } else {
        continue;
      }
      line_.objects.back()->reprints.push_back(again->AsText());
      if (is_unchanged) {
        places_.push_back(reprint);
        marks_.push_back(std::move(again));
      } else {
        shadows_.insert(again.get());
        texts.insert(texts.end() - 1, std::move(again));  // below the text, which is the topmost print
      }
    }
  }

  std::unique_ptr<CJXQPDF_TextObject> MakeNewText(Run piece) {
    // Line ends, and characters that no font has, draw nothing.
    std::vector<CJXQPVT_Word> run(piece.begin(), piece.end());
    const float shift = kept_.ShiftOf(IndexOf(piece[0]));
    for (CJXQPVT_Word& word : run) {
      word.x += shift;
      const bool is_drawn = word.code_point != ' ' && !Section::IsLineBreakOrTab(word.code_point);
      if (word.props.char_code != pdf::kNoCharCode || !is_drawn) continue;
      const char32_t shown = word.right_to_left ? MirroredChar(word.code_point) : word.code_point;
      word.props.char_code = fonts_.GetCharCodeInFont(word.props.font_index, shown);
    }
    std::erase_if(run, [](const CJXQPVT_Word& word) { return word.props.char_code == pdf::kNoCharCode; });
    if (run.empty()) return nullptr;
    std::unique_ptr<CJXQPDF_TextObject> text =
        CreateTextObjectFromRun(section_, fonts_, fractions_, inherited_, run);
    if (!text) return nullptr;
    TeachFont(run, text->text_state->font);
    inherited_.GiveTo(*text);
    if (piece[0].props.HasStyle(word_style::kOtherText)) MarkWithText(piece, *text);
    text->SetPosition(inherited_.SamePlace(text->GetPosition()));
    return text;
  }

  // What was typed is to be found in the saved file, too.
  void TeachFont(Run run, const pdf::FontPtr& font) {
    CJXQPDF_Document* const document = fonts_.OwnerDocument();
    if (!document) return;
    for (const CJXQPVT_Word& word : run) {
      const bool is_typed = word.props.page_glyph == 0 && word.code_point != 0;
      if (!is_typed || word.props.HasStyle(word_style::kOtherText) || word.continues_cluster) continue;
      std::u16string letter;
      base::AppendUtf16CodePoint(letter,
                                 word.right_to_left ? MirroredChar(word.code_point) : word.code_point);
      pdf::AddedFonts::Of(*document).Teach(font, word.props.char_code, letter);
    }
  }

  // Underlines, strikes out or highlights those of the words whose mark the page no longer has.
  void AddMark(Run part, pdf::Decoration kind, uint32_t style, uint32_t color,
               CJXQ_FloatRect (*rect_of)(const CJXQPVT_Word&)) {
    std::vector<CJXQPVT_Word> marked;
    for (const CJXQPVT_Word& word : part)
      if (!kept_.HasMark(IndexOf(word), kind)) marked.push_back(word);
    if (marked.empty()) return;
    CJXQ_FloatRect rect = MarkOf(page_marks_, marked, kind, style, rect_of);
    if (rect.IsEmpty()) return;
    const bool is_blank =
        std::ranges::all_of(marked, [](const CJXQPVT_Word& word) { return word.character == u' '; });
    // The small blank that joins two lines is marked as the word before it is.
    const auto before = std::find_if(line_.decorations.rbegin(), line_.decorations.rend(),
                                     [kind](const MergePathRect& mark) { return mark.kind == kind; });
    if (is_blank && before != line_.decorations.rend()) {
      rect.bottom = before->rect.bottom;
      rect.top = before->rect.top;
    }
    std::unique_ptr<CJXQPDF_PathObject> path = CreateRectPathObject(section_, color, rect);
    inherited_.GiveTo(*path);
    line_.decorations.push_back({.kind = kind, .rect = rect, .path = path.get()});
    // A text may go on behind the words that are highlighted alike.
    (kind == pdf::Decoration::Highlight ? highlights_ : objects_).push_back(std::move(path));
  }

  // A mark that the page had, unless it was taken before.
  void TakeMark(editors::KeptMark& mark) {
    if (!mark.path) return;
    marks_.push_back(std::move(mark.path));
    places_.push_back(mark.source);
  }

  const Section& section_;
  const Run words_;
  CPWL_FontMap& fonts_;
  editors::WidthFractions& fractions_;
  Converter::Objects& objects_;
  const Reprinted reprinted_;
  Reprinted::const_iterator model_ = reprinted_.find(FirstTextOf(section_.GetOpenedFrom()));  // for new text
  Inherited inherited_;
  editors::KeptTexts kept_;
  const std::vector<PageMark> page_marks_;
  std::vector<const CJXQPDF_PageObject*> shown_texts_;  // of the kept ones
  std::unordered_set<const CJXQPDF_PageObject*> shadows_;
  Converter::Objects highlights_, marks_;  // new ones, and those of the page
  editors::ObjectLoan::Places places_;
  TextBoxLine line_;  // the present one
};

}  // namespace

bool Converter::ConvertSectionToObjects(Section& section, TextBoxBlock& layout, Objects& objects,
                                        bool set_plate) {
  Words words = section.GetWords(/*selected_only=*/false, /*in_page_order=*/true);
  std::erase_if(words, [](const CJXQPVT_Word& word) { return !editors::HasOwnGlyph(word); });
  return WordsToPageObjects(section, words, layout, objects, set_plate);
}

bool Converter::WordsToPageObjects(Section& section, const Words& words, TextBoxBlock& layout,
                                   Objects& objects, bool set_plate) {
  layout = {};
  if (words.empty() || !section.GetPDFPage()) return false;
  PageTextMaker maker(section, words, fonts_, fractions_, objects);
  maker.MakeLines(layout);
  places_ = maker.Arrange();
  if (set_plate) {
    section.SetPlateRect(layout.rect, /*refresh=*/false);
  } else {
    layout.rect = section.GetRect();
  }
  return true;
}
