#include "orientation/page_orientation.h"

#include <cstdlib>
#include <new>

#include "graphics/bitmap/bitmap.h"
#include "layout/job/page_context.h"
#include "orientation/page_image.h"
#include "orientation/page_statistics.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/page.h"

namespace orientation {
namespace {

constexpr float kPictureScale = 0.5f;

// The probabilities above which the classifier is believed.
constexpr float kCertain = 0.99f;          // whatever it says of a scan
constexpr float kOverrulesText = 0.98f;    // against the direction of real text
constexpr float kUndoesRotation = 0.3f;    // when it only takes back the page's own rotation
constexpr float kConfirms = 0.5f;          // when it says the same of the half-turned picture
constexpr float kConfirmsHalfTurn = 0.9f;  // and that is "upside down", which is easily mistaken

bool AsksLayout(Mode mode, bool scanned) {
  return mode == Mode::Both || mode == Mode::LayoutOnly || (mode == Mode::Either && !scanned);
}

bool AsksClassifier(Mode mode, bool scanned) {
  return mode == Mode::Both || mode == Mode::ClassifierOnly || (mode == Mode::Either && scanned);
}

// A doubtful answer is held against the one for the same picture upside down.
Classification Recheck(Classification first, Classifier classify) {
  const std::optional<Classification> second = classify(View::HalfTurned);
  if (!second) return first;
  if (std::abs(second->turns - first.turns) == 2) {
    const bool confirmed = second->probability > (first.turns == 2 ? kConfirmsHalfTurn : kConfirms);
    return confirmed ? Classification{first.turns, 1.0f} : first;
  }
  return second->probability > kCertain ? Classification{(second->turns + 2) % 4, second->probability}
                                        : first;
}

// Runs the layout engine only as far as its vote on the direction of the text.
int TurnsByLayout(CJXQPDF_Page& page) {
  const layout::CJXQDFLR_RecognizeOptions options{.glyph_text = layout::GlyphTextSource::kNone,
                                                  .line_ocr = layout::CJXQDFLR_RecognizeOptions::kLineOcrOff,
                                                  .language_model = 0,
                                                  .detection_model = 0,
                                                  .heading_model = 0,
                                                  .continue_tables = false,
                                                  .clip = {}};
  const std::unique_ptr<layout::IJXQDFLR_Context> job = layout::CreatePageContext();
  if (job->Start(&page, &options) != layout::kToBeContinued) return 0;
  CJXQDFAIRoate_CallBack stop_at_report;
  job->Continue(&stop_at_report);
  return (job->GetOrientation() + 4 - page.GetRotation()) % 4;
}

}  // namespace

int DecideTurns(const PageEvidence& evidence, Classifier classify) {
  const auto leaves_unrotated = [&](int turns) { return (evidence.rotation + turns) % 4 == 0; };
  const bool picture_leads = evidence.scanned || evidence.mode == Mode::ClassifierOnly;
  if (!AsksClassifier(evidence.mode, evidence.scanned)) return evidence.layout_turns;
  // Text that runs level in the page's own space is beyond doubt.
  if (!picture_leads && leaves_unrotated(evidence.layout_turns)) return evidence.layout_turns;

  std::optional<Classification> seen = classify(View::AsItIs);
  if (!seen) return evidence.layout_turns;
  if (evidence.scanned && seen->probability < kCertain) seen = Recheck(*seen, classify);

  const int turns = (4 - seen->turns) % 4;
  const float needed = !picture_leads ? kOverrulesText : leaves_unrotated(turns) ? kUndoesRotation : kCertain;
  return seen->probability > needed ? turns : evidence.layout_turns;
}

layout::Status CJXQDFAIRotate_Context::Start(CJXQPDF_Page* page, std::optional<Mode> mode) {
  if (!page) return layout::kFailure;
  page_ = page;
  mode_ = mode.value_or(mode_);
  return layout::kToBeContinued;
}

layout::Status CJXQDFAIRotate_Context::Continue(layout::IJXQDFLR_CallBack*) {
  if (!page_) return layout::kFailure;
  turns_ = 0;
  if (page_->CountObjects() == 0) return layout::kFinished;
  page_->ContinueParse();  // if it was left half done

  PageEvidence evidence{
      .mode = mode_, .scanned = IsScannedImagePage(*page_), .rotation = page_->GetRotation()};
  if (AsksLayout(mode_, evidence.scanned)) evidence.layout_turns = TurnsByLayout(*page_);

  std::unique_ptr<CJXQ_DIBitmap> picture;
  bool certain = false;
  turns_ = DecideTurns(evidence, [&](View view) -> std::optional<Classification> {
    if (!picture) picture = RenderPageForModel(*page_, kPictureScale);
    if (!picture) return std::nullopt;
    const std::optional<Classification> seen =
        CJXQDF_Rotate_Module::GetInstance().Run(BitmapToModelImage(*picture), view);
    certain |= seen && seen->probability > kCertain;
    return seen;
  });
  // A blank page stays as it is. But one that only looks blank has not been judged.
  const bool unread = evidence.scanned && picture && !certain && LacksMostOfItsImages(*page_);
  return unread ? layout::kFailure : layout::kFinished;
}

int CJXQDFAIRotate_Context::GetAngle() const { return page_ ? (page_->GetRotation() + turns_) % 4 : -1; }

std::optional<int> CheckPage(CJXQPDF_Document& document, int index, CJXQDFAIRoate_CallBack& callback) try {
  CJXQPDF_Dictionary* const dictionary = document.GetPage(index);
  if (!dictionary) return std::nullopt;
  CJXQPDF_Page page;
  page.Load(&document, dictionary);
  page.ParseContent({.measure_texts = false});

  callback.Clear();
  CJXQDFAIRotate_Context context;
  layout::Status status = context.Start(&page, Mode::Both);
  while (status == layout::kToBeContinued && !callback.NeedToPauseNow()) {
    status = context.Continue(&callback);
  }
  if (status == layout::kFailure) return std::nullopt;
  return (context.GetAngle() - page.GetRotation() + 4) % 4;
} catch (const std::exception&) {
  return std::nullopt;  // one monstrous page does not end the scan
}

}  // namespace orientation
