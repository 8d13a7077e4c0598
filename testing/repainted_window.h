/*
 * Checks that the engine's repaint notices cover all that has changed on the pages. The callback
 * merely collects the named areas in told_; FindStale paints them into the kept pictures, draws
 * every kept page anew and compares the two. A page with a CJXQPDF_Page is rendered here, form
 * fields included, while any other comes from the host's own Draw.
 */
#pragma once

// An application's window: it draws the pages once, and then only the areas that the engine names.
//
//   test::RepaintedWindow window(host, 2.5f);
//   host.Type(u"Zebu");
//   EXPECT_EQ(window.FindStale(), "");

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "graphics/device/render_device.h"
#include "host/session/scripted_host.h"
#include "pdf/render/page/optional_content.h"
#include "pdf/render/page/render_context.h"
#include "pdf/render/page/render_options.h"
#include "pdf/sdk/form_fill.h"
#include "pdf/sdk/page_view.h"

namespace test {

// Must go before its host.
class RepaintedWindow {
 public:
  // Shows all pages. A scale of 1 makes a point a pixel.
  explicit RepaintedWindow(host::ScriptedHost& host, float scale = 1) : host_(host), scale_(scale) {
    Refresh();
    // The callback holds `this`, so the object must stay where it is: copying is deleted, and the
    // destructor takes the callback out of the host.
    host_.on_repaint = [this](int page, const CJXQ_FloatRect& area) { told_[page].push_back(area); };
  }
  RepaintedWindow(const RepaintedWindow&) = delete;
  RepaintedWindow& operator=(const RepaintedWindow&) = delete;
  ~RepaintedWindow() { host_.on_repaint = nullptr; }

  // Draws everything, as after the application itself has chosen another tool.
  void Refresh() {
    pictures_.clear();
    for (int page = 0; page < host_.CountPages(); ++page) pictures_.push_back(Fresh(page));
    // Comes last, since the new pictures already show whatever was named until now.
    told_.clear();
  }

  // Repaints what was named since the last call. Returns where the window then differs from a fresh picture:
  // nothing, if all is well.
  std::string FindStale() {
    std::string stale;
    for (int page = 0; page < std::ssize(pictures_); ++page) {
      CJXQ_DIBitmap& picture = pictures_[page];
      // The list is taken out before painting, so a notice that arrives meanwhile goes into a new
      // list for the next call and does not disturb this loop.
      for (const CJXQ_FloatRect& area : std::exchange(told_[page], {}))
        Paint(page, picture, ToPicture(page).TransformRect(area));
      CJXQ_DIBitmap fresh = Fresh(page);
      stale += Compare(page, picture, fresh);
      // The window goes on from the fresh picture, so a stale spot is reported once and not again
      // by later calls.
      picture = std::move(fresh);
    }
    return stale;
  }

 private:
  static CJXQ_FloatRect BoxOf(const CJXQ_DIBitmap& picture) {
    return CJXQ_FloatRect::FromIntRect({0, 0, picture.width(), picture.height()});
  }
  CJXQPDF_Page* PageOf(int page) { return host_.OpenPage(page).PageViewGetPDFPage(); }

  // From what the engine names, in points.
  CJXQ_Matrix ToPicture(int page) {
    CJXQPDF_Page* const content = PageOf(page);
    // The kept picture's height is already in pixels and needs no scale. Only this branch reads
    // pictures_, so Refresh can draw pages with content while the vector is still being filled.
    if (!content) return {scale_, 0, 0, -scale_, 0, static_cast<float>(pictures_[page].height())};
    // Turns y upside down, as rows count from the top: with a page height of 800 and a scale of 2,
    // y = 800 falls on row 0 and y = 0 on row 1600.
    return content->GetPageMatrix() *
           CJXQ_Matrix{scale_, 0, 0, -scale_, 0, content->GetPageHeight() * scale_};
  }

  CJXQ_DIBitmap Fresh(int page) {
    CJXQPDF_Page* const content = PageOf(page);
    if (!content) return host_.Draw(page, scale_);  // an XFA form lays it out
    CJXQ_DIBitmap picture;
    // Rounded up, so that a broken last point still gets its pixel: 595.5 points at a scale of 1
    // make 596 columns.
    picture.Create(static_cast<int>(std::ceil(content->GetPageWidth() * scale_)),
                   static_cast<int>(std::ceil(content->GetPageHeight() * scale_)), DIB_Rgb32);
    Paint(page, picture, BoxOf(picture));
    return picture;
  }

  void Paint(int page, CJXQ_DIBitmap& picture, const CJXQ_FloatRect& area) {
    // Grown to whole pixels, so that those an area covers only in part are repainted too.
    const CJXQ_IntRect clip = area.Intersected(BoxOf(picture)).GetOuterRect();
    CJXQPDF_Page* const content = PageOf(page);
    const CJXQ_DIBitmap laid_out = content ? CJXQ_DIBitmap() : host_.Draw(page, scale_);
    for (int y = clip.top; y < clip.bottom; ++y) {
      // Wipes the old pixels to white before rendering, or copies the finished ones of a page that
      // the host has drawn.
      for (int x = clip.left; x < clip.right; ++x)
        picture.SetPixel(x, y, content ? 0xFFFFFFFF : laid_out.GetPixel(x, y));
    }
    if (!content || clip.left >= clip.right || clip.top >= clip.bottom) return;
    CJXQ_GeDevice device;
    device.Attach(&picture);
    // Keeps the rendering inside the named area. Without this clip a repaint would also refresh
    // places nobody named, and FindStale could not find them.
    device.SetClipRect(clip);
    CJXQPDF_OCContext layers(*content->GetDocument());
    CJXQPDF_RenderOptions options;
    options.flags = 0;
    options.OptionalContent = &layers;
    content->ParseContent();
    CJXQPDF_RenderContext(*content).AppendLayerAndRender(device, *content, ToPicture(page), &options);
    device.set_render_options(&options);
    // After the page's content, so that the fields lie on top of it.
    FormFillDraw(host_.ShareEnvironment(), device, content, nullptr, clip, ToPicture(page));
  }

  std::string Compare(int page, const CJXQ_DIBitmap& window, const CJXQ_DIBitmap& fresh) {
    constexpr int kVisible = 40, kMaxPixels = 3;  // edges of letters vary with the clip
    int pixels = 0;
    CJXQ_FloatRect box;
    for (int y = 0; y < fresh.height(); ++y) {
      for (int x = 0; x < fresh.width(); ++x) {
        const uint32_t a = window.GetPixel(x, y), b = fresh.GetPixel(x, y);
        // Compares one color channel, for shifts of 0, 8 and 16; the top byte is ignored. Values
        // of 100 and 140 still count as equal, 100 and 141 do not.
        const auto differs = [&](int shift) {
          return std::abs(static_cast<int>(a >> shift & 0xFF) - static_cast<int>(b >> shift & 0xFF)) >
                 kVisible;
        };
        if (a == b || (!differs(0) && !differs(8) && !differs(16))) continue;
        box.UnionNonEmpty(CJXQ_FloatRect::FromCorners(x + 0.f, y + 0.f, x + 1.f, y + 1.f));
        ++pixels;
      }
    }
    if (pixels <= kMaxPixels) return {};
    // Back to page units, so that the message can be held against the coordinates in the test.
    const CJXQ_FloatRect area = ToPicture(page).InverseOrIdentity().TransformRect(box);
    std::ostringstream text;
    text << pixels << " pixels of page " << page + 1 << " between (" << std::lround(area.left) << ", "
         << std::lround(area.bottom) << ") and (" << std::lround(area.right) << ", " << std::lround(area.top)
         << ")\n";
    return text.str();
  }

  host::ScriptedHost& host_;
  const float scale_;
  // By page index. Pages added later are not looked at until Refresh is called.
  std::vector<CJXQ_DIBitmap> pictures_;
  std::map<int, std::vector<CJXQ_FloatRect>> told_;
};

}  // namespace test
