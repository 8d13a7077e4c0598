/*
 * Fills the editor of a note with the text of its annotation. The text is taken from the stored
 * appearance if that shows any, and otherwise from an appearance built from the entries. Either
 * way the objects are gathered in page objects, merged into lines and one block, and turned into
 * words and paragraphs. If the entries turn out to hold more than is shown, the whole run is
 * repeated from them. Colours of the frame and the line are read from the stored appearance along
 * the way.
 */
#include "editors/free_text/text_from_annotation.h"

#include <algorithm>
#include <cmath>

#include "pdf/annot/annotation_display.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/free_text_entries.h"
#include "pdf/core/objects/document.h"
#include "pdf/edit/text_format.h"
#include "pdf/edit/xhtml/rich_content.h"
#include "pdf/edit/xhtml/rich_text.h"
#include "pdf/page/form.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/text/merge/line_building.h"
#include "pdf/text/merge/merge_geometry.h"
#include "pdf/text/merge/text_box_merge.h"

using Note = CJXQPDF_FreetextEdit;

namespace {

// Copies of the objects that show text, where they lie on the page.
class ShownText final : public CJXQPDF_PageObjects {
 public:
  // `box` is empty for text on the bare page.
  ShownText(const CJXQPDF_Page& page, const CJXQ_FloatRect& box) : box_(box) {
    document_ = page.GetDocument();
    bbox_ = page.GetBBox();
    parse_state_ = pdf::ParseState::Parsed;
    completely_parsed_ = true;
  }

  void Collect(const CJXQPDF_PageObjects& from, const CJXQ_Matrix& matrix) {
    for (const auto& object : from.GetObjects()) {
      if (const CJXQPDF_FormObject* const form = object->AsForm()) {
        // Forms may lie within forms. The inner matrix is applied first, then all those around it,
        // so that every copy ends up in page coordinates.
        if (form->form) Collect(*form->form, form->matrix * matrix);
      } else if (object->IsText() || (object->AsPath() && object->AsPath()->IsFilled())) {
        std::unique_ptr<CJXQPDF_PageObject> copy = object->Clone();
        copy->Transform(matrix);
        copy->clip_path = {};  // of the form; who edits the text also wants the lines that the box cuts off
        Add(std::move(copy));
      }
    }
  }

  void Add(std::unique_ptr<CJXQPDF_PageObject> object) {
    // Tested after the copy has been placed, since IsGround compares it with a box on the page.
    if (object->IsText() || !IsGround(*object)) AppendObject(std::move(object));
  }

 private:
  // Underlines and highlights belong to the text; what fills the box does not.
  bool IsGround(const CJXQPDF_PageObject& object) const {
    constexpr float kMostOfTheBox = 0.9f;
    const CJXQ_FloatRect painted = object.GetPaintedBox();
    // Both sides have to be large. In a box of 200 by 50, a fill of 200 by 50 is ground, but an
    // underline of 200 by 1 is kept. Without a box nothing counts as ground.
    return !box_.IsEmpty() && painted.Width() > kMostOfTheBox * box_.Width() &&
           painted.Height() > kMostOfTheBox * box_.Height();
  }

  const CJXQ_FloatRect box_;
};

std::vector<float> ComponentsOf(uint32_t color_value) {
  if (color_value == pdf::kNoColorValue) return {};
  // Red is in the lowest byte: 0x0000FF gives {1, 0, 0}. No colour at all gives an empty list,
  // which is not the same as black.
  const auto channel = [&](int shift) { return static_cast<float>(color_value >> shift & 0xFF) / 255; };
  return {channel(0), channel(8), channel(16)};
}

// Colours of what is drawn around the text, which "C" and "DA" need not tell.
void FindColors(const CJXQPDF_PageObjects& objects, const CJXQ_Matrix& matrix, const CJXQPDF_Annot& annot,
                pdf::FreeTextColors& colors) {
  constexpr float kMostOfTheBox = 0.9f, kAroundTheBox = 5;
  const CJXQ_FloatRect box = AnnotGetInnerRect(annot);
  CJXQ_FloatRect around = box;
  around.Inflate(kAroundTheBox, kAroundTheBox);
  for (const auto& object : objects.GetObjects()) {
    if (const CJXQPDF_FormObject* const form = object->AsForm()) {
      if (form->form) FindColors(*form->form, form->matrix * matrix, annot, colors);
      continue;
    }
    const CJXQPDF_PathObject* const path = object->AsPath();
    if (!path || !path->path || !path->color_state) continue;
    const CJXQ_FloatRect painted = matrix.TransformRect(path->GetPaintedBox());
    const bool is_wide = painted.Width() > kMostOfTheBox * box.Width();
    const bool is_high = painted.Height() > kMostOfTheBox * box.Height();
    const auto is_start = [](const auto& point) { return point.kind == pdf::PointKind::Move; };
    // A filled path with more than one start is an outline with a hole, which is a border drawn as
    // a surface.
    const bool is_ring = std::ranges::count_if(path->path.GetPoints(), is_start) > 1;
    // Objects come in the order in which they are painted, so a later one replaces the colour of
    // an earlier one.
    if (path->IsFilled() && is_wide && is_high)
      (is_ring ? colors.border : colors.ground) = ComponentsOf(path->color_state->fill_value);
    if (!path->stroke) continue;
    // In a callout, a stroke that reaches more than 5 units out of the box belongs to the line.
    // Other strokes count as border if they span nearly the whole width or height, so a border
    // drawn side by side is found too, and short strokes are passed over.
    const bool is_line = AnnotIsFreeTextCallout(annot) && !around.ContainsRect(painted);
    if (is_line || is_wide || is_high)
      (is_line ? colors.line : colors.border) = ComponentsOf(path->color_state->stroke_value);
  }
}

pdf::PlacedAppearance PlaceAppearance(CJXQPDF_Page& page, CJXQPDF_Annot& annot) {
  return AnnotGetAppearanceFormAndMatrix(page, annot, pdf::AppearanceMode::Normal, {}, pdf::NoZoom::Ignore);
}

uint32_t ArgbOf(std::span<const float> color) {
  const auto channel = [](float value) {
    // Adds a half to round to the nearest step: 0.5 gives 128, not 127.
    return static_cast<uint32_t>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f);
  };
  const auto rgb = [&](float r, float g, float b) {
    return 0xFF000000 | channel(r) << 16 | channel(g) << 8 | channel(b);
  };
  // The number of components tells the kind of colour: one is grey, three are RGB, four are CMYK.
  // Any other number, also none, gives black.
  switch (color.size()) {
    case 1:
      return rgb(color[0], color[0], color[0]);
    case 3:
      return rgb(color[0], color[1], color[2]);
    case 4:
      // Black is added to each ink and the sum is capped at 1, so the result cannot fall below 0.
      // {0, 1, 1, 0} becomes pure red, 0xFFFF0000.
      return rgb(1 - std::min(color[0] + color[3], 1.0f), 1 - std::min(color[1] + color[3], 1.0f),
                 1 - std::min(color[2] + color[3], 1.0f));
    default:
      return 0xFF000000;
  }
}

// As it will look when somebody types into a note that says nothing yet.
void SetLookOfEmptyNote(Note& note) {
  const CJXQPDF_Annot& annot = note.GetPDFAnnot();
  CJXQPDF_SectionTextFormat format = note.GetPageView()->GetSDKDocument().GetTextStyleFor();
  const pdf::DefaultStyle style = ParseDefaultStyle(annot.GetDict().GetStringFor("DS"));
  // The size in "DS" goes before the one in "DA". If neither is above 0, the size of the
  // document's text style stays.
  const float size = style.font_size > 0 ? style.font_size : AnnotGetDAFontSize(annot);
  if (size > 0) format.font_size = size;
  // The format is given the colour without its alpha byte.
  format.color = (style.color ? *style.color : ArgbOf(pdf::FreeTextColorOf(annot))) & 0xFFFFFF;
  const CJXQ_Matrix text_matrix = MakeRectCenterRotationMatrix(note.GetPDFPage()->GetBBox(), note.GetAngle()),
                    plain;
  note.SetWordFormat(format, &text_matrix, &plain);
}

// Returns whether the annotation has more text than is shown. Many programs leave out the lines for which the
// box has no room.
bool HasMoreText(std::u16string_view text, std::span<const CJXQPVT_Word> shown) {
  // Blanks are left out on both sides, because a line that was wrapped on the page has no break in
  // the entry. "one two three" with "one two" shown compares "onetwothree" with "onetwo", which is
  // a beginning and shorter, so there is more. If the shown letters differ from the entry, the
  // answer is no and the shown text counts.
  const std::u16string all = pdf::WithoutBlanks(text);
  std::u16string letters;
  for (const CJXQPVT_Word& word : shown)
    if (!pdf::IsMarkupBlank(word.character)) letters += word.character;
  return all.size() > letters.size() && all.starts_with(letters);
}

// Neither a gap in a line, as behind the label of an item, parts lines, nor a mark that goes back to its
// letter.
void JoinRows(std::vector<TextBoxLine>& lines) {
  std::vector<TextBoxLine> rows;
  for (TextBoxLine& line : lines) {
    // Looks only at the row before, so the lines must come in reading order. A piece that starts
    // no further right than that row opens a new one.
    const bool continues =
        !rows.empty() && pdf::ShareRow(rows.back().rect, line.rect) && line.rect.left > rows.back().rect.left;
    if (!continues) {
      rows.push_back(std::move(line));
      continue;
    }
    for (const auto& text : line.objects) pdf::AppendToLine(rows.back(), text);
    std::ranges::move(line.decorations, std::back_inserter(rows.back().decorations));
  }
  lines = std::move(rows);
}

}  // namespace

// `has_image` is only ever set to true, so the caller has to start it with false.
bool ContainsTextObject(const CJXQPDF_PageObjects& objects, bool* has_image) {
  return std::ranges::any_of(objects.GetObjects(), [has_image](const auto& object) {
    if (has_image && object->AsImage()) *has_image = true;
    const CJXQPDF_FormObject* const form = object->AsForm();
    return object->IsText() || (form && form->form && ContainsTextObject(*form->form, has_image));
  });
}

std::vector<std::unique_ptr<CJXQPDF_PageObject>> ConvertToTextObjects(CJXQPDF_Document& document,
                                                                      const CJXQPDF_Annot& annot) {
  std::vector<std::unique_ptr<CJXQPDF_PageObject>> objects;
  pdf::MaybeAppearance appearance = pdf::BuildFreeTextAppearance(annot, document, pdf::FontAccess::MayAdd);
  if (!appearance) return objects;
  constexpr float kFar = 1e4f;
  CJXQ_FloatRect box = AnnotGetRectFromDict(annot);
  box.Inflate(kFar, kFar);  // also the lines for which there is no room
  appearance->SetBox(box);
  const auto stream =
      NewPdfStream(base::ToBytes(base::AsBytes(appearance->content.text())), std::move(appearance->form));
  CJXQPDF_Form form(&document, stream.get());
  form.ParseContent();
  for (const auto& object : form.GetObjects()) {
    const bool may_be_underline = object->AsPath() && object->AsPath()->IsFilled();
    // Cloned, because the form and its stream end with this function.
    if (object->IsText() || may_be_underline) objects.push_back(object->Clone());
  }
  return objects;
}

pdf::FreeTextColors editors::ShownColors(const CJXQPDF_Annot& annot, const CJXQPDF_Form& appearance) {
  const CJXQPDF_Dictionary& entries = *appearance.GetDict();
  CJXQ_Matrix to_page;
  // Fits the form's box, after its own matrix, onto the annotation's rectangle. With no turn, a
  // box from (0, 0) to (200, 50) and a rectangle from (100, 700) to (300, 750) give a shift by 100
  // and 700.
  to_page.MatchRect(AnnotGetRectFromDict(annot),
                    entries.GetMatrixFor("Matrix").TransformRect(entries.GetRectFor("BBox")));
  pdf::FreeTextColors colors;
  FindColors(appearance, to_page, annot, colors);
  return colors;
}

// Returns false if the text cannot be edited as one note, for instance when it falls into several
// blocks. The angle has to be set before the box, which is reckoned in the turned coordinates, and
// the text before the box is put around it.
bool editors::FillNote(Note& note, CJXQPDF_SectionTextConverter& converter, NoteText from) {
  CJXQPDF_Page& page = *note.GetPDFPage();
  CJXQPDF_Annot& annot = note.GetPDFAnnot();
  const pdf::PlacedAppearance placed = PlaceAppearance(page, annot);
  if (placed.form && AnnotHasNormalAppearance(annot)) note.SetColors(ShownColors(annot, *placed.form));
  ShownText shown(page, note.IsTypewriter() ? CJXQ_FloatRect{} : AnnotGetInnerRect(annot));
  // What is shown for want of a stored appearance has fonts that the document lacks.
  const bool has_appearance =
      placed.form && AnnotHasNormalAppearance(annot) && ContainsTextObject(*placed.form);
  if (has_appearance && from == NoteText::Shown) {
    shown.Collect(*placed.form, placed.matrix);
  } else {
    for (auto& object : ConvertToTextObjects(*page.GetDocument(), annot)) shown.Add(std::move(object));
  }

  CPDFSDK_TextBoxMerge merge;
  merge.Merge(&shown, pdf::merge_mode::kSimpleLines);
  std::vector<TextBoxBlock>& blocks = merge.GetBlocks();
  // A block that has only lines or fills is no text. Left in, it would make a second block and the
  // note would be refused.
  std::erase_if(blocks, [](const TextBoxBlock& block) {
    return std::ranges::all_of(block.lines, [](const TextBoxLine& line) { return line.objects.empty(); });
  });
  if (blocks.size() > 1) return false;
  if (!blocks.empty()) JoinRows(blocks[0].lines);

  const bool has_text = !blocks.empty();
  // The angle of the shown letters goes before "Rotate", which is asked only when there are none.
  note.SetAngle(has_text ? blocks[0].lines[0].objects[0]->angle : annot.GetDict().GetNumberFor("Rotate"));
  if (note.GetPageView()->GetSDKDocument().IsFillInMode())
    annot.SetPrivateData(GetFillInMarkerKey(), std::make_shared<bool>(true));
  // The mark stays with the annotation, so a note once opened in fill-in mode is treated as such
  // later too, even outside that mode.
  if (annot.GetPrivateData<bool>(GetFillInMarkerKey())) {
    note.SetFillIn(true);
    note.GetEdit().SetVerticalAlignment(pdf::VerticalAlignment::Middle);
  }
  const CJXQ_FloatRect box =
      TurnedBox({}, note.GetAngle(), page).FromPage().TransformRect(AnnotGetInnerRect(annot));
  note.SetRect(box, /*notify=*/false);
  // An empty note is a success: it keeps the box of the annotation and gets the look for the first
  // letter typed.
  if (!has_text) {
    note.SetBox(box);
    SetLookOfEmptyNote(note);
    note.StayWithoutText();
    return true;
  }
  SectionContent content;
  const std::u16string text = pdf::FreeTextContentsOf(annot);
  if (!converter.BuildFreeTextContent(blocks[0], note, text, content)) return false;
  // This happens once at most, as the second run is told to read the entries and does not get past
  // this test.
  if (has_appearance && from == NoteText::Shown && HasMoreText(text, content.words))
    return FillNote(note, converter, NoteText::Entries);
  if (!note.SetRichText(content.words, content.paragraphs, content.lines)) return false;
  note.SetBoxAroundText(box);
  return true;
}
