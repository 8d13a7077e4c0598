/*
 * Draws the border that an annotation's entries describe, either straight onto a device or as a
 * form with a single path that is cached with the annotation's appearances. Both ways hold the
 * annotation's mutex, let ReadBorder decide whether there is a border and how it is stroked, and
 * take its shape from OutlineOf. They differ in that only direct drawing turns the underline of a
 * link with the page and translates the colour by the device's options.
 */
#include "pdf/annot/annotation_border.h"

#include <algorithm>
#include <array>
#include <optional>

#include "graphics/device/render_device.h"
#include "graphics/device/render_device_driver.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/core/objects/device_color.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/form.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"
#include "pdf/render/page/render_options.h"

namespace {

// Used for both dash and gap when a dashed style names no pattern.
constexpr float kDefaultDash = 3;
// Stands unless the annotation has a "C" array.
constexpr pdf::Argb kOpaqueBlack = 0xFF000000;

struct Border {
  CJXQ_StrokeStyleData stroke;
  bool is_underline = false;
  bool has_only_tiny_dashes = false;  // in a "Border" array, none reaches one unit
  pdf::Argb color = kOpaqueBlack;
};

std::vector<float> DashesOf(const CJXQPDF_Array* pattern) {
  if (!pattern) return {kDefaultDash, kDefaultDash};
  std::vector<float> dashes;
  // Negative lengths become 0.
  for (const pdf::ObjectPtr& length : *pattern) dashes.push_back(std::max(length->GetNumber(), 0.0f));
  // Dashes and gaps have to come in pairs, so an odd pattern repeats its last length: 3 becomes 3,
  // 3. An empty pattern has an even size and never gets to back().
  if (dashes.size() % 2 != 0) dashes.push_back(dashes.back());
  return dashes;
}

// A border of one unit is the default of "Border" for all kinds. Readers only draw it where it was written
// for what plays or shows something in its rectangle.
bool HasBorderUnasked(const CJXQPDF_Annot& annot) {
  constexpr std::string_view kKinds[] = {"Watermark", "Screen", "Movie", "Sound", "3D"};
  const CJXQ_ByteString kind = AnnotGetSubtype(annot);
  return std::ranges::find(kKinds, std::string_view(kind)) == std::end(kKinds);
}

// Returns nothing as soon as one entry rules the border out. "BS" takes precedence over "Border",
// and only without both does the kind of annotation decide.
std::optional<Border> ReadBorder(const CJXQPDF_Annot& annot, bool printing,
                                 const CJXQPDF_RenderOptions* options) {
  // Either source is enough to count as printing, and that changes which flags hide the
  // annotation.
  printing |= options && options->Has(pdf::render_flag::kPrinting);
  if (AnnotGetSubtype(annot) == "Popup" || !pdf::IsVisibleByFlags(annot, printing)) return std::nullopt;
  if (annot.appearances.unstored && annot.appearances.unstored->shows_nothing) return std::nullopt;

  const CJXQPDF_Dictionary& dictionary = annot.GetDict();
  Border border;
  if (const CJXQPDF_Dictionary* style = dictionary.GetDictFor("BS")) {
    const std::string_view kind = style->GetConstStringFor("S");
    border.stroke.line_width = style->GetNumberFor("W");
    // Only the first letter of the style counts. Styles other than underline and dashed are drawn
    // as a plain rectangle.
    border.is_underline = kind.starts_with('U');
    if (kind.starts_with('D')) border.stroke.dashes = DashesOf(style->GetArrayFor("D"));
  } else if (const CJXQPDF_Array* numbers = dictionary.GetArrayFor("Border")) {
    // The first two numbers are corner radii, which are not used: the outline has square corners.
    border.stroke.line_width = numbers->GetNumberAt(2);
    if (numbers->size() == 4) {
      // A fourth entry that is not an array means no border, not a solid one.
      if (!numbers->GetArrayAt(3)) return std::nullopt;
      border.stroke.dashes = DashesOf(numbers->GetArrayAt(3));
      border.has_only_tiny_dashes =
          std::ranges::all_of(border.stroke.dashes, [](float dash) { return dash < 1; });
    }
  } else if (!HasBorderUnasked(annot)) {
    return std::nullopt;
  }
  // Written as a negation so that a width that is not a number is refused along with zero and
  // negative ones.
  if (!(border.stroke.line_width > 0)) return std::nullopt;
  if (const CJXQPDF_Array* color = dictionary.GetArrayFor("C"))
    border.color = ColorToArgb(pdf::ReadDeviceColor(color));
  // Zero is a fully transparent colour. Black passes, as its alpha makes it 0xFF000000.
  return border.color != 0 ? std::optional(border) : std::nullopt;
}

// An underline lies on the edge that is lowest when the page is turned clockwise by `quarter_turns`.
CJXQ_PathData OutlineOf(const CJXQPDF_Annot& annot, const Border& border, int quarter_turns) {
  CJXQ_FloatRect rect = AnnotGetRectFromDict(annot);
  // A stroke lies half on each side of its path. Moving the path in by half the width keeps the
  // border inside the rectangle: with a width of 2, edges at 0 and 100 give lines at 1 and 99.
  rect.Inflate(-border.stroke.line_width / 2, -border.stroke.line_width / 2);
  CJXQ_PathData outline;
  if (border.is_underline) {
    // With no turn the line follows the bottom edge, with one the right edge from bottom to top,
    // with two the top edge, and with three the left edge.
    outline.MoveTo(quarter_turns == 1 ? rect.right : rect.left, quarter_turns == 2 ? rect.top : rect.bottom);
    outline.LineTo(quarter_turns == 3 ? rect.left : rect.right, quarter_turns == 0 ? rect.bottom : rect.top);
  } else {
    outline.AppendRect(rect.left, rect.bottom, rect.right, rect.top);
  }
  return outline;
}

}  // namespace

bool pdf::IsVisibleByFlags(const CJXQPDF_Annot& annot, bool printing) {
  const int flags = AnnotGetFlags(annot);
  if (flags & kAnnotHidden) return false;
  // Hidden wins in both cases. Beyond that each flag counts in one case only: an annotation with
  // both Print and NoView is printed but not shown on screen.
  return printing ? (flags & kAnnotPrint) != 0 : (flags & kAnnotNoView) == 0;
}

void AnnotDrawBorder(const CJXQPDF_Annot& annot, CJXQ_RenderDevice& device, const CJXQ_Matrix& user_matrix,
                     const CJXQPDF_RenderOptions* options, bool printing) {
  const std::scoped_lock lock(annot.GetMutex());
  // A printer device counts as printing even if the caller did not say so.
  printing |= device.GetDeviceCaps(pdf::DeviceCap::Class) == pdf::kPrinterDevice;
  const std::optional<Border> border = ReadBorder(annot, printing, options);
  if (!border || border->has_only_tiny_dashes) return;

  pdf::Argb color = border->color;
  // These are the device's own options, used for the colour; the ones passed in decide about
  // printing and aliased paths.
  const CJXQPDF_RenderOptions* scheme = device.render_options();
  if (scheme) color = scheme->TranslateColor(color);
  // Only links turn their underline with the page. Without a page the rotation is taken as 0.
  const bool follows_page = annot.GetPage() && AnnotGetSubtype(annot) == "Link";
  const CJXQ_PathData outline = OutlineOf(annot, *border, follows_page ? annot.GetPage()->GetRotation() : 0);
  device.DrawPath(outline, &user_matrix, &border->stroke, color, color,
                  {.aliased = options && options->Has(pdf::render_flag::kAliasedPaths)});
}

std::shared_ptr<CJXQPDF_Form> AnnotGetBorderForm(CJXQPDF_Annot& annot, bool printing,
                                                 const CJXQPDF_RenderOptions* options) {
  const std::scoped_lock lock(annot.GetMutex());
  // A reference into the cache, so the assignment below also stores the form.
  // AnnotClearAppearanceCache empties it again.
  std::shared_ptr<CJXQPDF_Form>& form = annot.appearances.border_form;
  // A form that exists is returned whatever the other arguments are; they count only while it is
  // being built. For a widget or an annotation outside a list this returns null.
  if (form || !annot.GetOwnerList() || AnnotIsWidget(annot)) return form;
  const std::optional<Border> border = ReadBorder(annot, printing, options);
  // The absence of a border is not remembered, so the entries are read again on the next call.
  if (!border) return nullptr;

  auto path = std::make_unique<CJXQPDF_PathObject>();
  // The form is laid out for the unrotated page, so an underline is on the bottom edge.
  path->path.Emplace(OutlineOf(annot, *border, 0));
  path->stroke = true;
  path->stroke_style.Emplace(border->stroke);
  // Takes one byte of the colour and scales it to the range from 0 to 1: 0xFFFF8000 gives 1, about
  // 0.5, and 0. The alpha byte is not carried over.
  const auto channel = [&](int shift) { return static_cast<float>(border->color >> shift & 0xFF) / 255.0f; };
  path->color_state.SetStrokeColor(GetStockColorSpace(ColorSpaceFamily::DeviceRGB),
                                   std::array{channel(16), channel(8), channel(0)});
  path->CalcBoundingBox();

  form = std::make_shared<CJXQPDF_Form>(
      annot.GetDocument(), nullptr,
      pdf::FormResources{.page = annot.GetOwnerList()->GetPage().GetResources()});
  form->ParseContent();
  form->AppendObject(std::move(path));
  return form;
}
