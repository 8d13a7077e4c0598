#pragma once

// Decides how one page must be turned. There are two signals: the layout engine, which follows the
// direction of the text, and the classifier, which looks at a picture of the page.

#include <atomic>
#include <optional>

#include "base/function_ref.h"
#include "layout/basics/callback.h"
#include "orientation/classifier/orientation_model.h"

class CJXQPDF_Document;
class CJXQPDF_Page;

namespace orientation {

// Which signals are used; for any other number, none.
enum class Mode : int {
  Both = 0,
  Either = 1,  // the classifier about a scanned page, the layout engine about any other
  ClassifierOnly = 2,
  LayoutOnly = 3,
};

struct PageEvidence {
  Mode mode = Mode::Both;
  bool scanned = false;
  int rotation = 0;      // the page's own, in quarter turns
  int layout_turns = 0;  // what the layout engine would add to it
};

// Returns nothing when the page cannot be classified.
using Classifier = base::FunctionRef<std::optional<Classification>(View)>;

// The clockwise quarter turns to add to the page's rotation. The classifier, which costs a rendering, is
// asked only where its answer can count.
int DecideTurns(const PageEvidence& evidence, Classifier classify);

// Asks for a pause from the moment that a rotation is reported, or that it is stopped by any thread.
class CJXQDFAIRoate_CallBack final : public layout::IJXQDFLR_CallBack {
 public:
  bool NeedToPauseNow() override { return stopped_; }
  void Report(int) override { Stop(); }

  void Stop() { stopped_ = true; }
  void Clear() { stopped_ = false; }

 private:
  std::atomic<bool> stopped_ = false;
};

// Serves one parsed page, which must outlive it.
class CJXQDFAIRotate_Context {
 public:
  // Fails without a page. Without a mode it keeps the one that it has.
  layout::Status Start(CJXQPDF_Page* page, std::optional<Mode> mode = std::nullopt);
  // Judges the page in one go: `callback` is never asked for a pause.
  layout::Status Continue(layout::IJXQDFLR_CallBack* callback);
  // The rotation that the page should have, in quarter turns; -1 without a page.
  int GetAngle() const;

 private:
  CJXQPDF_Page* page_ = nullptr;
  Mode mode_ = Mode::Both;
  int turns_ = 0;
};

// The clockwise quarter turns that a document's page needs; nothing for a page that is lost. The callback is
// cleared once the page is parsed; stopping it after that may leave the page unjudged, with 0.
std::optional<int> CheckPage(CJXQPDF_Document& document, int index, CJXQDFAIRoate_CallBack& callback);

}  // namespace orientation

namespace JXQDFROTATE = orientation;
