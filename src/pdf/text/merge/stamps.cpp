/*
 * Turns the text of a watermark, header or footer under a point into ordinary page text and
 * returns its blocks. The search goes down through nested forms and hands on the form's nesting,
 * which the overlap check and the lifting both use. The page is changed only after the stamp has
 * been found and shown to overlap no other visible text. The lifted objects are then remembered by
 * address, and a merge of the whole page keeps those and drops the rest, so lifting has to come
 * before merging.
 */
#include "pdf/text/merge/stamps.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <unordered_set>

#include "pdf/core/objects/object.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/form_lifting.h"
#include "pdf/text/merge/placed_objects.h"
#include "pdf/text/merge/text_box_merge.h"

namespace {

constexpr char kArtifactTag[] = "Artifact";

using TextSet = std::unordered_set<const CJXQPDF_PageObject*>;

// A form without a dictionary is no stamp, since it cannot be told whether its maker keeps
// settings there.
bool IsStamp(const CJXQPDF_FormObject& form) {
  const CJXQPDF_Dictionary* const entries = form.form->GetDict();
  // With "PieceInfo", the program that has made the form can change it (ISO 32000-1, 14.5).
  return (form.IsWatermarkArtifact() || form.IsHeaderFooterArtifact()) && entries &&
         !entries->KeyExist("PieceInfo");
}

// In text space, where the box of turned text is no larger than the text.
CJXQ_FloatRect OwnBox(const CJXQPDF_TextObject& text) {
  const CJXQ_Matrix text_space;
  return text.CalcTextBox(&text_space, pdf::CharExtent::Glyph);
}

// The point is carried back into the space of each text, so a slanted word is hit on its letters
// and not in the corners of its upright box. Text in inner forms is left to the recursion of
// FindStamp.
bool HoldsText(const pdf::FormNesting& stamp, CJXQ_PointF point) {
  return std::ranges::any_of(stamp.form->form->GetObjects(), [&](const auto& object) {
    const CJXQPDF_TextObject* const text = object->AsText();
    if (!text || !text->GetFont() || !text->HasVisibleText()) return false;
    const CJXQ_PointF own_point = (text->GetTextMatrix() * stamp.matrix).InverseOrIdentity().Transform(point);
    return OwnBox(*text).ContainsPoint(own_point.x, own_point.y);
  });
}

// The topmost one.
std::optional<pdf::FormNesting> FindStamp(const CJXQPDF_PageObjects& list, const pdf::FormNesting& outer,
                                          CJXQ_PointF point) {
  // Later objects are painted over earlier ones, hence the reverse order. A form that is a stamp
  // itself wins over the forms inside it.
  for (const auto& object : list.GetObjects() | std::views::reverse) {
    CJXQPDF_FormObject* const form = object->AsForm();
    if (!form || !form->form || !form->IsVisible()) continue;
    if (!outer.matrix.TransformRect(form->GetPaintedBox()).ContainsPoint(point.x, point.y)) continue;
    const pdf::FormNesting nesting = pdf::EnterForm(*form, outer);
    if (IsStamp(*form) && HoldsText(nesting, point)) return nesting;
    if (auto inner = FindStamp(*form->form, nesting, point)) return inner;
  }
  return {};
}

// The page boxes are a cheap first test. A slanted watermark may share its box with a paragraph
// that its letters miss, so each text is also measured in the space of the other, and a gap in
// either direction is enough to part them.
bool Overlap(const pdf::PlacedText& a, const pdf::PlacedText& b) {
  const auto reaches_into = [](const pdf::PlacedText& text, const pdf::PlacedText& other) {
    const CJXQ_Matrix to_other = text.ToPage() * other.ToPage().InverseOrIdentity();
    return to_other.TransformRect(OwnBox(*text.object)).Overlaps(OwnBox(*other.object));
  };
  return a.Box().Overlaps(b.Box()) && reaches_into(a, b) && reaches_into(b, a);
}

bool HasPlaceToItself(const CJXQPDF_Page& page, const pdf::FormNesting& stamp) {
  std::vector<pdf::PlacedText> own, others;
  for (const pdf::PlacedText& text : pdf::CollectTextObjects(page)) {
    if (!text.object->HasVisibleText()) continue;
    (stamp.form->form->GetObjectIndex(text.object) ? own : others).push_back(text);
  }
  return std::ranges::none_of(own, [&](const pdf::PlacedText& text) {
    return std::ranges::any_of(others, [&](const pdf::PlacedText& other) { return Overlap(text, other); });
  });
}

// The text stays marked as what it is.
TextSet Lift(CJXQPDF_Page& page, const pdf::FormNesting& stamp) {
  const CJXQPDF_ContentMarks marks = stamp.form->content_marks;  // the form gets another one for its layer
  const CJXQPDF_MarkedContentItem* const artifact = marks.LookupMark(kArtifactTag);
  // Lifting takes texts out of the form's list, so they are gathered before the first one moves.
  std::vector<CJXQPDF_TextObject*> texts;
  for (const auto& object : stamp.form->form->GetObjects()) {
    if (object->IsText()) texts.push_back(object->AsText());
  }
  TextSet lifted;
  pdf::FormLifter lifter(page, stamp);
  for (CJXQPDF_TextObject* const text : texts) {
    PropagateOptionalContent(*text, *stamp.form);
    // A text that cannot be lifted stays out of the set, and so out of the result.
    if (!lifter.Lift(*text)) continue;
    if (artifact && !text->content_marks.HasMark(kArtifactTag)) text->content_marks.AddMark(*artifact);
    lifted.insert(text);
  }
  return lifted;
}

// Of the page's text, only that of the stamp.
class StampMerge final : public CPDFSDK_TextBoxMerge {
 public:
  explicit StampMerge(TextSet texts) : texts_(std::move(texts)) {}

  void AddTextObject(std::shared_ptr<TextObjAttr> attr) override {
    if (texts_.contains(attr->object)) CPDFSDK_TextBoxMerge::AddTextObject(std::move(attr));
  }

 private:
  const TextSet texts_;
};

}  // namespace

std::vector<TextBoxBlock> pdf::TakeStampAt(CJXQPDF_Page& page, CJXQ_PointF point) {
  const std::optional<FormNesting> stamp = FindStamp(page, {}, point);
  if (!stamp || !HasPlaceToItself(page, *stamp)) return {};
  // Merge collects from the page itself, where the texts lie only once Lift has run.
  StampMerge merge(Lift(page, *stamp));
  merge.Merge(&page, merge_mode::kBlocks);
  return std::move(merge.GetBlocks());
}
