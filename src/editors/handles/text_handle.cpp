// The handle through which text of a page is edited.

#include <algorithm>
#include <cmath>

#include "editors/handles/edit_handle.h"
#include "editors/section/moving.h"
#include "editors/section/section_edit.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"

namespace {

// Smaller angles count as upright, which spares turning the rect.
constexpr float kNoRotation = 0.0001f;

}  // namespace

CJXQ_FloatRect editors::WidenTextRect(CJXQ_FloatRect rect) {
  // An empty rect stays empty; the margin would otherwise give a frame to text that is not there.
  if (rect.IsEmpty()) return rect;
  rect.Inflate(kFrameMargin.x, kFrameMargin.y);
  return rect;
}

CJXQPDF_PageSectionEdit* editors::SectionOf(const CJXQPDF_EditHandle& handle) {
  // The cast relies on IsTextHandle being true for nothing but handles derived from
  // CJXQPDF_TextEditHandle.
  return handle.IsTextHandle() ? static_cast<const CJXQPDF_TextEditHandle&>(handle).section.get() : nullptr;
}

CJXQPDF_TextEditHandle::~CJXQPDF_TextEditHandle() = default;

// While a section is being edited its own record is the valid one, and `record_` serves when there
// is none.
const TextBoxBlock& CJXQPDF_TextEditHandle::GetTextBoxRecord() const {
  return section ? section->GetSourceSection() : record_;
}

void CJXQPDF_TextEditHandle::SetTextBoxRecord(TextBoxBlock record) {
  // Both copies are set, so the handle has the same record once the section is gone. The section
  // comes first because `record` is moved from afterwards.
  if (section) section->SetSourceSection(record);
  record_ = std::move(record);
}

CJXQ_FloatRect CJXQPDF_TextEditHandle::GetOwnerRect() const {
  const auto table = owner.lock();
  return table ? table->GetBoundingRect() : CJXQ_FloatRect{};
}

CJXQ_FloatRect CJXQPDF_TextEditHandle::GetTextRect() const {
  return (section ? section->GetRect() : record_.rect).Normalized();
}

void CJXQPDF_TextEditHandle::SetPage(CPDFSDK_ViewPage* new_page) {
  page = new_page;
  if (section) section->SetPageView(new_page);
}

// Without a section the first object of the first line speaks for the whole text. A record without
// any gives 0.
float CJXQPDF_TextEditHandle::GetRotation() const {
  if (section) return section->GetAngle();
  if (record_.lines.empty() || record_.lines.front().objects.empty()) return 0;
  return record_.lines.front().objects.front()->angle;
}

CJXQPDF_EditHandle::Hit CJXQPDF_TextEditHandle::HitTest(CJXQ_PointF point, float) const {
  const CJXQPDF_Page* const pdf_page = GetPDFPage();
  if (!pdf_page) return {};
  // The text's rect is kept upright, so the point is turned back instead, about the centre of the
  // page's box. GetBoundingRect turns the rect about the same centre, and the two have to match.
  const CJXQ_Matrix upright =
      MakeRectCenterRotationMatrix(pdf_page->GetBBox(), GetRotation(), /*reverse=*/true);
  return HitRect(GetObjectRect(), upright.Transform(point), kFrameBand);
}

// Text without a section is never empty in this sense, whatever its record holds.
bool CJXQPDF_TextEditHandle::IsEmpty() const { return section && section->GetTotalWords() == 0; }

CJXQ_FloatRect CJXQPDF_TextEditHandle::GetObjectRect(bool expand) const {
  return expand ? editors::WidenTextRect(GetTextRect()) : GetTextRect();
}

CJXQ_FloatRect CJXQPDF_TextEditHandle::GetBoundingRect(bool with_owner) const {
  const CJXQPDF_Page* const pdf_page = GetPDFPage();
  // Without a page there is no centre to turn about, so the upright rect is returned, with neither
  // rotation nor owner.
  if (!pdf_page) return GetObjectRect();
  const auto table = owner.lock();
  // The frame of text in a cell has no margin.
  CJXQ_FloatRect rect = GetObjectRect(!table || !table->IsTableHandle());
  if (std::abs(GetRotation()) >= kNoRotation)
    rect.Transform(MakeRectCenterRotationMatrix(pdf_page->GetBBox(), GetRotation()));
  // Added after the turn, because the owner's rect is already in page space.
  if (with_owner) rect.UnionNonEmpty(GetOwnerRect());
  return rect;
}

// Clears the record alone; a section stays as it is.
void CJXQPDF_TextEditHandle::Reset() { record_ = {}; }

// With the part of a scan that lies behind them.
std::vector<CJXQPDF_PageObject*> CJXQPDF_TextEditHandle::GetObjects() const {
  std::vector<CJXQPDF_PageObject*> objects = editors::ObjectsOf(record_);
  if (section) {
    const std::vector<CJXQPDF_PageObject*> lent = section->GetLoan().GetAll();
    objects.insert(objects.end(), lent.begin(), lent.end());
  }
  if (CJXQPDF_PageObject* const behind = GetPageObject()) objects.push_back(behind);
  // Sorted by address to bring duplicates together for `unique`, since one object can be in the
  // record and on loan at once. The order of the result therefore says nothing about the order on
  // the page.
  std::ranges::sort(objects);
  objects.erase(std::ranges::unique(objects).begin(), objects.end());
  return objects;
}

void CJXQPDF_TextEditHandle::MoveBy(CJXQ_PointF by) {
  const CJXQPDF_Page* const pdf_page = GetPDFPage();
  if (!pdf_page) return;
  const std::vector<CJXQPDF_PageObject*> lent =
      section ? section->GetLoan().GetAll() : std::vector<CJXQPDF_PageObject*>{};
  for (CJXQPDF_PageObject* const object : GetObjects()) {
    // Objects on loan are left to the section, which is moved as a whole below; the others are
    // moved here if they are still on the page.
    if (pdf_page->GetObjectIndex(object) && !std::ranges::count(lent, object))
      editors::MoveObject(*object, by);
  }
  if (section) section->MoveBy(by);
  // The record is moved along even when there is a section, so that it fits the objects' new
  // places.
  editors::MoveRecord(record_, *pdf_page, by);
}

// Where none is left on the page the lowest is -1, and the highest 0.
int CJXQPDF_TextEditHandle::GetObjectIndex(bool lowest) const {
  const CJXQPDF_Page* const pdf_page = GetPDFPage();
  if (!pdf_page) return 0;
  std::optional<int> least;
  int greatest = 0;
  for (const TextBoxLine& line : GetTextBoxRecord().lines) {
    for (const auto& text : line.objects) {
      const std::optional<size_t> found = pdf_page->GetObjectIndex(text->object);
      const int index = found ? static_cast<int>(*found) : -1;
      // A single object that is missing from the page is enough for a lowest index of -1: indexes
      // 4, missing and 7 give -1 and 7. Without any text both results are 0.
      least = std::min(least.value_or(index), index);
      greatest = std::max(greatest, index);
    }
  }
  return lowest ? least.value_or(0) : greatest;
}

void CJXQPDF_TextEditHandle::SetModified(bool modified) {
  // False has no effect: a change that the section has been told of is not taken back here.
  if (modified && section) section->NotifyChanged();
}

bool CJXQPDF_TextEditHandle::IsModified() const { return section && section->IsModified(); }

// ---- Text over a scan ----

CJXQPDF_PageObject* CJXQPDF_ScannedTextEditHandle::GetPageObject() const { return background; }

CJXQ_FloatRect CJXQPDF_ScannedTextEditHandle::GetBackgroundRect() const {
  if (!IsValid() || !background) return {};
  return editors::WidenTextRect(background->GetPaintedBox().Normalized());
}

CJXQ_FloatRect CJXQPDF_ScannedTextEditHandle::GetObjectRect(bool expand) const {
  using namespace editors::handle_flag;
  // A cell lays out its texts by their own size.
  const bool is_in_table = !owner.expired();
  // Outside of a table the margin is added whatever the caller asks for.
  const CJXQ_FloatRect text = CJXQPDF_TextEditHandle::GetObjectRect(expand || !is_in_table);
  const CJXQ_FloatRect behind = GetBackgroundRect();
  // The background decides the frame only if both flags are set and it has a box; in the other
  // cases the text does.
  if (!Has(kWrittenBack) || !Has(kRebuildOnDeselect) || behind.IsEmpty()) return text;
  const CJXQPDF_Page* const pdf_page = GetPDFPage();
  if (!pdf_page) return behind;
  // The background's box in the frame in which the text stands upright.
  const float rotation = GetRotation();
  const CJXQ_Matrix turned_back = MakeRectCenterRotationMatrix(behind, rotation, /*reverse=*/true);
  // The matrix of an image maps the unit square onto the page. Turning it back first gives the box
  // of the upright image, which is tighter than the box around the slanted one.
  const CJXQ_FloatRect upright = editors::WidenTextRect((background->matrix * turned_back).GetUnitRect());
  // Two opposite turns about different centres amount to a shift. It moves the box to where the
  // turn about the page's centre, made by GetBoundingRect, brings it back onto the background.
  // With half a turn, a page centre of (300, 400) and a background centred at (100, 400), the box
  // goes to (500, 400), and the later turn returns it to (100, 400).
  return (MakeRectCenterRotationMatrix(behind, rotation) *
          MakeRectCenterRotationMatrix(pdf_page->GetBBox(), rotation, /*reverse=*/true))
      .TransformRect(upright);
}

CJXQ_FloatRect CJXQPDF_ScannedTextEditHandle::GetBoundingRect(bool with_owner) const {
  CJXQ_FloatRect rect = CJXQPDF_TextEditHandle::GetBoundingRect(with_owner);
  // While the handle is active its frame follows the text; otherwise the whole background belongs
  // to it.
  if (!Has(editors::handle_flag::kActive)) rect.UnionNonEmpty(GetBackgroundRect());
  return rect;
}

void CJXQPDF_ScannedTextEditHandle::Reset() {
  CJXQPDF_TextEditHandle::Reset();
  background = nullptr;
}
