// After each step, a window shows what has changed, though it repaints only what the engine has named.

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "editors/page_objects/shape_object.h"
#include "host/session/object_edits.h"
#include "host/session/scripted_host.h"
#include "pdf/form/controls/keys.h"
#include "pdf/sdk/sdk_document.h"
#include "testing/files.h"
#include "testing/growing_text.h"
#include "testing/picture_files.h"
#include "testing/repainted_window.h"
#include "testing/test_document.h"

namespace {

using Host = host::ScriptedHost;
using Steps = std::vector<std::function<void(Host&)>>;

// Near the upper edge, where the box of a page that is shown sideways does not reach.
constexpr const char* kPage =
    "BT /F 12 Tf 50 560 Td (Over the hills and far away) Tj 0 -14 Td (the zebus graze in the sun.) Tj ET "
    "BT /F 12 Tf 50 525 Td (They sleep at night,) Tj 0 -14 Td (but not for long.) Tj 0 -14 Td (Some of them) "
    "Tj "
    "0 -14 Td (dream of grass.) Tj ET "
    "50 400 m 250 400 l 50 420 m 250 420 l 50 440 m 250 440 l 50 400 m 50 440 l 150 400 m 150 440 l "
    "250 400 m 250 440 l S BT /F 10 Tf 55 426 Td (North) Tj 100 0 Td (12) Tj -100 -20 Td (South) Tj "
    "100 0 Td (34) Tj ET BT /F 12 Tf 50 375 Td (And in winter?) Tj 0 -14 Td (There is hay,) Tj 0 -14 Td (and "
    "some) Tj "
    "0 -14 Td (carrots.) Tj ET q 1 0 0 rg 50 200 80 60 re f Q BT /F 12 Tf 50 150 Td (Or blanks            ) "
    "Tj ET";

// Every point is given on the first page, in the same coordinates that kPage draws with, also when
// the page is shown turned.
void Click(Host& host, CJXQ_PointF at, pdf::EventFlags flags = 0) { host.Click(0, at, flags); }

// Every case runs in every view. The preparing steps come first, then the steps under test, then
// undoing until nothing is left, then doing it all again; from the steps under test on, the window
// is asked for stale places each time.
TEST(Repaints, ShowEachStepAndItsUndoing) {
  const test::ScratchFolder folder;
  const std::string picture = folder.Path("picture.png");
  test::WriteFile(picture, test::TinyPng{.color_type = 2, .row = "FF00000000FF"}.Build());
  const auto edit = [](Host& host) { host::SetContentEditing(host, true); };
  const auto stop = [](Host& host) { host::SetContentEditing(host, false); };
  const struct {
    const char* what;
    Steps before, steps;
  } cases[] = {
      {"typed with the text tool until it pushes",
       {[](Host& host) {
         // The first line starts at x 50 on the baseline 560, so this lands just inside its first
         // letter, and the line break typed next pushes the rest of the text down.
         host.ChooseTextTool(), Click(host, {51, 563});
       }},
       {[](Host& host) { host.Type(u"a\n"); },
        [](Host& host) {
          // North stands here in the table, away from the edited paragraph, so the text tool is
          // taken from one text to another.
          Click(host, {60, 426});
        },
        [](Host& host) { host.Commit(); }}},
      {"typed into the content until it pushes",
       {edit,
        [](Host& host) {
          Click(host, {51, 563});
        }},
       {[](Host& host) { host.Type(u"a\n"); }, stop}},
      {"typed into a cell until its row grows",
       {edit,
        [](Host& host) {
          // South has its baseline at 426 - 20 = 406, in the lower row, which is 20 points high,
          // from 400 to 420. A second line in it needs a taller row.
          Click(host, {62, 409});
        },
        [](Host& host) {
          Click(host, {62, 409});
        }},
       {[](Host& host) { host.Type(u"a\n"); }, stop}},
      {"pasted, and left",
       {edit,
        [](Host& host) {
          // The filled rectangle spans 50 to 130 and 200 to 260, and this is its middle.
          Click(host, {90, 230}), host.Press('C', pdf::kCtrlKey);
        },
        [](Host& host) {
          // kPage draws nothing here, so the paste follows a click on an empty place.
          Click(host, {300, 100});
        }},
       {[](Host& host) { host.Press('V', pdf::kCtrlKey); }, stop}},
      {"put there while something is selected",
       {edit,
        [](Host& host) {
          // The rectangle stays selected while the ellipse and the picture are put elsewhere.
          Click(host, {90, 230}, pdf::kCtrlKey);
        }},
       {[](Host& host) {
          host::AddShape(host, 0, editors::Shape::Ellipse, {200, 300, 100, 200});
        },
        [&](Host& host) {
          host::AddPicture(host, 0, picture, {200, 300, 250, 300});
        }}},
      {"typed into a single line",
       {[](Host& host) {
         host.GetEnvironment().EnvGetSDKDocument().SetEditMode(pdf::EditMode::PageObjects);
         Click(host, {60, 528});
       }},
       {[](Host& host) { host.Type(u"ay"); },
        [](Host& host) {
          Click(host, {60, 378});
        }}},
      {"selected with the blanks at its end",
       {[](Host& host) {
         // Blanks leave no ink, so beyond the last word only the selection made by Ctrl+A can
         // show.
         host.ChooseTextTool(), Click(host, {51, 378}), host.Press(pdf::key::kEnd), host.Type(u"        ");
       }},
       {[](Host& host) { host.Press('A', pdf::kCtrlKey); },
        [](Host& host) {
          Click(host, {60, 563});
        }}},
      {"left unchanged, with blanks behind it",
       {[](Host& host) {
         // This line of kPage ends in blanks of its own, so the case need not type them.
         host.ChooseTextTool(), Click(host, {51, 153});
       }},
       {[](Host& host) {
          Click(host, {300, 100});
        },
        [](Host& host) {
          // The steps before this one change nothing; this letter gives the undo loop below
          // something to take back.
          Click(host, {51, 563}), host.Type(u"a");
        }}},
      {"pressed where the mouse has not moved before",
       {[](Host& host) {
         host.ChooseTextTool(), Click(host, {51, 563}), host.Type(u"a"), host.Press(pdf::key::kEscape);
       }},
       {[](Host& host) {
         host.Drag(0, {60, 378}, {70, 378});
       }}},
      {"given up with an input method's text",
       {[](Host& host) {
         // The two letters are still being composed, with the caret behind them, when Escape
         // comes.
         host.ChooseTextTool(), Click(host, {51, 563}), host.Type(u"a"), host.Compose(u"zh", 2);
       }},
       {[](Host& host) { host.Press(pdf::key::kEscape); },
        [](Host& host) {
          Click(host, {60, 378});
        }}},
      {"changed while something else is selected",
       {edit,
        [](Host& host) {
          Click(host, {60, 378}, pdf::kCtrlKey);
        }},
       {[](Host& host) {
         // The change names its objects by kind instead of using the selection, which rests on the
         // text at 378.
         host::EditObjects(host, 0, "path", {.move_by = CJXQ_PointF{60, -40}});
       }}},
      {"drawn by clicks",
       {[](Host& host) { host.ChooseDrawingTool(static_cast<int>(pdf::ShapeTool::Polygon)); }},
       {[](Host& host) {
          Click(host, {300, 100});
        },
        [](Host& host) {
          Click(host, {350, 150});
        },
        [](Host& host) {
          host.Click(0, {320, 180}, 0, 1, Host::Button::Right);
        }}},
  };
  // Scale matters because edges fall between pixels: at 2.5, an edge at 51 points lies at pixel
  // 127.5, and a repaint that is rounded inwards leaves a stale rim.
  const struct {
    float scale;
    int rotate;
  } views[] = {{1, 0}, {2.5f, 0}, {1, 90}};
  for (const auto& c : cases) {
    for (const auto& view : views) {
      SCOPED_TRACE(std::string(c.what) + ", scale " + std::to_string(view.scale) + ", turned by " +
                   std::to_string(view.rotate));
      // A new document for each run keeps the edits and the undo steps of one case out of the
      // next.
      const test::TestDocument document(test::PageOfText(kPage, "", view.rotate).bytes);
      Host host(*document);
      for (const auto& step : c.before) step(host);
      // Made after the preparing steps, so the window is not checked while they run, though the
      // undo loop takes back whatever they recorded.
      test::RepaintedWindow window(host, view.scale);
      for (size_t i = 0; i < c.steps.size(); ++i) {
        c.steps[i](host);
        // The sum is worked out before it is streamed, so the first step is reported as 1.
        EXPECT_EQ(window.FindStale(), "") << "after step " << i + 1;
      }
      // Undo returns false once nothing is left, which ends the loop. The check is made after each
      // single undo, since a later repaint could cover a place that an earlier one missed.
      int count = 0;
      for (; host.Undo(); ++count) EXPECT_EQ(window.FindStale(), "") << "undone";
      // Without this, a case whose input went nowhere would pass, as a window in which nothing
      // changes is never stale.
      EXPECT_TRUE(count > 0 || view.rotate != 0) << "only tables of turned pages can't be edited";
      while (host.Redo()) EXPECT_EQ(window.FindStale(), "") << "done again";
    }
  }
}

}  // namespace
