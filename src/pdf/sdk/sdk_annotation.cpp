/*
 * Reads and changes the entries of one annotation on a viewed page, draws its appearance and
 * writes new appearance streams. A wrapper may also stand for an XFA field; it then has no
 * annotation, and the methods that test for this return an empty, zero or false result or do
 * nothing. Whatever changes an entry also marks the dictionary as changed. The border functions
 * take a plain dictionary, so they work without a wrapper. Dates pass through a DateRecord, which
 * is filled from the system clock and formatted in one place.
 */
#include "pdf/sdk/sdk_annotation.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <iterator>

#include "graphics/device/render_device.h"
#include "pdf/annot/annotation_border.h"
#include "pdf/annot/annotation_display.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/page.h"
#include "pdf/render/page/render_options.h"
#include "pdf/sdk/page_view.h"

namespace {

// In the order of CPWL_BorderStyle.
constexpr std::string_view kBorderStyleNames[] = {"S", "D", "B", "I", "U"};

// The zone is given in minutes and split without its sign, which is written once in front: -210
// becomes "-03'30'". Dividing the negative number would put a second minus sign before the
// minutes.
CJXQ_ByteString FormatDate(int year, int month, int day, int hour, int minute, int second, int zone_minutes) {
  const int zone = std::abs(zone_minutes);
  char text[64];
  std::snprintf(text, sizeof text, "D:%04d%02d%02d%02d%02d%02d%c%02d'%02d'", year, month, day, hour, minute,
                second, zone_minutes < 0 ? '-' : '+', zone / 60, zone % 60);
  return text;
}

}  // namespace

// The subtype is read from annot_, since the parameter has already been moved from. This needs
// annot_ to be declared before subtype_ in the class, as members are initialized in that order.
CPDFSDK_Annot::CPDFSDK_Annot(pdf::AnnotPtr annot, CPDFSDK_ViewPage& view)
    : annot_(std::move(annot)),
      view_(view),
      subtype_(annot_ ? AnnotGetSubtype(*annot_) : CJXQ_ByteString("XFAWidget")) {}

// The annotation is shared and may outlive this wrapper, so its cached appearance is dropped here
// and not left to the annotation's own end.
CPDFSDK_Annot::~CPDFSDK_Annot() { ClearAppearanceCache(); }

IJXQ_Page* CPDFSDK_Annot::SDKPageObjectGetPage() const { return view_.page; }
CJXQPDF_Page* CPDFSDK_Annot::SDKAnnotGetPDFPage() const { return view_.PageViewGetPDFPage(); }

CJXQ_FloatRect CPDFSDK_Annot::GetRect() const {
  return annot_ ? AnnotGetRectFromDict(*annot_) : CJXQ_FloatRect();
}

// "A" is what a click does, unless there is an action for the released button.
CJXQPDF_Dictionary* CPDFSDK_Annot::GetAAction(pdf::Trigger trigger) const {
  // Has to come first, because the lines below use the annotation's dictionary without a test.
  if (!annot_) return nullptr;
  const CJXQPDF_AdditionalActions actions(GetAnnotDict()->GetDictFor("AA"));
  if (actions.HasAction(trigger)) return actions.GetAction(trigger);
  return trigger == pdf::Trigger::ButtonUp ? GetAction() : nullptr;
}

// ---- Entries ----

CJXQPDF_Dictionary* CPDFSDK_Annot::GetAction() const { return GetAnnotDict()->GetDictFor("A"); }
CJXQ_WideString CPDFSDK_Annot::GetAnnotName() const { return GetAnnotDict()->GetUnicodeTextFor("NM"); }
CJXQ_ByteString CPDFSDK_Annot::GetAppState() const { return GetAnnotDict()->GetStringFor("AS"); }

// For an empty name, a null pointer is passed on in place of a name object.
void CPDFSDK_Annot::SetAppState(std::string_view name) {
  if (!GetAnnotDict()) return;
  GetAnnotDict()->SetFor("AS", name.empty() ? nullptr : NewPdfName(name));
  GetAnnotDict()->MarkChanged();
}

// "BS" is asked first. Its style name is looked up in the table, and the position found is the
// enum value: "B" is at 2. A "BS" without "S" counts as solid, even if "Border" has dashes. Only
// an unknown name or a missing "BS" leads on to "Border", where a dash array that isn't empty
// decides: [0 0 1 [3]] is dashed, [0 0 1] is solid.
CPWL_BorderStyle pdf::GetBorderStyle(const CJXQPDF_Dictionary& annotation) {
  if (const CJXQPDF_Dictionary* const style = annotation.GetDictFor("BS")) {
    const auto known = std::ranges::find(kBorderStyleNames, style->GetConstStringForOr("S", "S"));
    if (known != std::end(kBorderStyleNames))
      return static_cast<CPWL_BorderStyle>(known - std::begin(kBorderStyleNames));
  }
  const CJXQPDF_Array* const border = annotation.GetArrayFor("Border");
  const CJXQPDF_Array* const dashes = border ? border->GetArrayAt(3) : nullptr;
  return dashes && !dashes->empty() ? CPWL_BorderStyle::Dashed : CPWL_BorderStyle::Solid;
}

// The style is used as an index into the table without a check, so it must be one of the five. An
// old dash array in "Border" may stay, since GetBorderStyle() asks "BS" first.
void pdf::SetBorderStyle(CJXQPDF_Dictionary& annotation, CPWL_BorderStyle style) {
  CJXQPDF_Dictionary* const border = annotation.GetOrCreateDictFor("BS");
  if (!border) return;
  border->SetNameFor("S", kBorderStyleNames[static_cast<size_t>(style)]);
  // Both are marked, because "BS" may be an object of its own in the file.
  border->MarkChanged();
  annotation.MarkChanged();
}

// A "BS" without "W" gives 1, and "Border" is then not asked. With no "BS", the third item of
// "Border" is the width: [0 0 2] gives 2. With neither, the width is 1.
int pdf::GetBorderWidth(const CJXQPDF_Dictionary& annotation) {
  if (const CJXQPDF_Dictionary* const style = annotation.GetDictFor("BS"))
    return style->GetIntegerForOr("W", 1);
  const CJXQPDF_Array* const border = annotation.GetArrayFor("Border");
  return border ? border->GetIntegerAt(2) : 1;
}

void pdf::SetBorderWidth(CJXQPDF_Dictionary& annotation, int width) {
  annotation.MarkChanged();
  if (CJXQPDF_Array* const border = annotation.GetArrayFor("Border")) {
    while (border->size() < 3) border->AddInteger(0);
    // The width is the third item, after the two corner radii. The loop above has filled up a
    // short array, so there is an item to replace: with a width of 4, [5] becomes [5 0 0] and then
    // [5 0 4].
    border->SetAt(2, std::make_unique<CJXQPDF_Number>(width));
    border->MarkChanged();
  } else if (CJXQPDF_Dictionary* const style = annotation.GetOrCreateDictFor("BS")) {
    style->SetIntegerFor("W", width);
    style->MarkChanged();
  }
}

int CPDFSDK_Annot::GetAnnotFlags() const { return annot_ ? ::AnnotGetFlags(*annot_) : 0; }

void CPDFSDK_Annot::SDKAnnotSetFlags(int flags) {
  GetAnnotDict()->SetIntegerFor("F", flags);
  GetAnnotDict()->MarkChanged();
}

// Any one of the three flags is enough to hide it. A wrapper without an annotation has no flags
// and so counts as visible.
bool CPDFSDK_Annot::SDKAnnotIsVisible() const {
  return (GetAnnotFlags() & (pdf::kAnnotInvisible | pdf::kAnnotHidden | pdf::kAnnotNoView)) == 0;
}

// Tells only that there is an "AP" dictionary, not that it has a stream for the current state.
bool CPDFSDK_Annot::HasAppearance() const { return GetAnnotDict() && GetAnnotDict()->GetDictFor("AP"); }

// Empty text removes the entry, so no empty string is left behind in the dictionary.
void CPDFSDK_Annot::SetContents(std::u16string_view text) {
  if (text.empty()) {
    GetAnnotDict()->RemoveFor("Contents");
  } else {
    GetAnnotDict()->SetUnicodeTextFor("Contents", text);
  }
  GetAnnotDict()->MarkChanged();
}

// Changes the entry alone. The appearance streams and the cache stay as they are.
void CPDFSDK_Annot::SDKPageObjectSetRect(const CJXQ_FloatRect& rect) {
  if (!GetAnnotDict()) return;
  GetAnnotDict()->SetRectFor("Rect", rect);
  GetAnnotDict()->MarkChanged();
}

void CPDFSDK_Annot::SDKAnnotSetModifiedDate(const pdf::LocalTime& time) {
  // The system's record is needed even if the application gives a time, because the zone is taken
  // from it. The application's time is thus written as one in the system's zone.
  pdf::DateRecord date = GetLocalDateRecord();
  if (time.year != 0) {  // else the application has no clock
    date = {time.year, time.month, time.day, time.hour, time.minute, time.second, date.zone_minutes};
  }
  GetAnnotDict()->SetStringFor("M", DateRecordToPDFString(date));
  GetAnnotDict()->MarkChanged();
}

// ---- Appearances ----

bool CPDFSDK_Annot::DrawAppearance(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix,
                                   pdf::AppearanceMode mode, const CJXQPDF_RenderOptions* options) {
  // False means that nothing was drawn because the annotation or the PDF page is missing;
  // otherwise the result is that of the rendering call.
  CJXQPDF_Page* const page = SDKAnnotGetPDFPage();
  if (!annot_ || !page) return false;
  return AnnotRenderAppearance(*annot_, *page, device, mode, {.user_matrix = matrix, .options = options});
}

// The options may be null, and the border is then drawn as for the screen.
void CPDFSDK_Annot::DrawBorder(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix,
                               const CJXQPDF_RenderOptions* options) {
  if (annot_)
    AnnotDrawBorder(*annot_, device, matrix, options, options && options->Has(pdf::render_flag::kPrinting));
}

void CPDFSDK_Annot::ClearAppearanceCache() {
  if (annot_) AnnotClearAppearanceCache(*annot_);
}

// Without a state, the stream goes directly under the kind; with one, the kind holds a dictionary
// of states. Kind "N" with state "Yes" is written to AP/N/Yes, and without a state to AP/N. An
// annotation is required, as it keeps the list of streams made here.
void CPDFSDK_Annot::WriteAppearance(std::string_view kind, const CJXQ_FloatRect& box,
                                    const CJXQ_Matrix& matrix, std::string_view content,
                                    std::string_view state) {
  CJXQPDF_Document& document = view_.PageViewGetPDFPage()->GetDocument()
                                   ? *view_.PageViewGetPDFPage()->GetDocument()
                                   : *annot_->GetDocument();
  CJXQPDF_Dictionary* holder = GetAnnotDict()->GetOrCreateDictFor("AP");
  if (holder && !state.empty()) holder = holder->GetOrCreateDictFor(kind);
  if (!holder) return;
  const std::string_view key = state.empty() ? kind : state;

  // Others may show a stream that came with the file.
  std::vector<const CJXQPDF_Stream*>& own = annot_->appearances.own_streams;
  CJXQPDF_Stream* stream = holder->GetStreamFor(key);
  // Only a stream from the list is overwritten. The first call for an entry that came with the
  // file adds a new stream and points the entry to it; the next call finds that one in the list
  // and reuses it, so repeated edits don't add more objects.
  if (!stream || std::ranges::find(own, stream) == own.end()) {
    stream = document.AddIndirectObject(NewPdfStream());
    own.push_back(stream);
    holder->SetReferenceFor(key, &document, stream->GetObjNum());
  }
  CJXQPDF_Dictionary& form = *stream->GetDict();
  form.SetNameFor("Type", "XObject");
  form.SetNameFor("Subtype", "Form");
  form.SetIntegerFor("FormType", 1);
  // Set on each call, since a reused stream still has the matrix and box of the last one.
  form.SetMatrixFor("Matrix", matrix);
  form.SetRectFor("BBox", box);
  stream->SetData(base::ToBytes(base::AsBytes(content)));
  for (CJXQPDF_Object* const changed :
       {static_cast<CJXQPDF_Object*>(stream), static_cast<CJXQPDF_Object*>(holder),
        static_cast<CJXQPDF_Object*>(GetAnnotDict())}) {
    changed->MarkChanged();
  }
  // Comes after the new data is in place, so that nothing made from the former content is kept.
  ClearAppearanceCache();
}

// ---- Dates ----

pdf::DateRecord GetLocalDateRecord() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  // The C library counts years from 1900 and months from 0, so both are adjusted. Its offset is in
  // seconds east of UTC: 19800 becomes 330 minutes, which is written as "+05'30'".
  return {local.tm_year + 1900,
          local.tm_mon + 1,
          local.tm_mday,
          local.tm_hour,
          local.tm_min,
          local.tm_sec,
          static_cast<int>(local.tm_gmtoff / 60)};
}

// A zone of 0 is written as "+00'00'", not as "Z".
CJXQ_ByteString DateRecordToPDFString(const pdf::DateRecord& date) {
  return FormatDate(date.year, date.month, date.day, date.hour, date.minute, date.second, date.zone_minutes);
}
