#include "pdf/sdk/form_fill.h"

#include "base/scope_exit.h"
#include "base/work_limits.h"
#include "graphics/device/render_device.h"
#include "pdf/core/navigation/destinations.h"
#include "pdf/core/navigation/name_tree.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/name_and_text_codec.h"
#include "pdf/form/actions/action_handler.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/render/page/optional_content.h"
#include "pdf/render/page/render_options.h"
#include "pdf/render/page/render_setup.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/xfa_application.h"

using pdf::WeakEnvironment;

namespace {

// Calls `use` with the SDK document while the environment is kept alive and locked.
template <class Result, class Use>
Result WithSdkDocument(const WeakEnvironment& weak, Result without, Use use) {
  const std::shared_ptr<CPDFDoc_Environment> environment = weak.lock();
  if (!environment) return without;
  const std::scoped_lock lock(environment->GetMutex());
  const pdf::EventScope scope;
  return use(environment->EnvGetSDKDocument());
}

template <class Use>
void WithForm(const WeakEnvironment& weak, Use use) {
  WithSdkDocument(weak, 0, [&](CPDFSDK_FormFillDoc& document) {
    use(document.FormFillGetOrCreateInterForm());
    return 0;
  });
}

// An XFA form has events of its own for what happens to its document.
void RunXfaEvent(const CPDFXFA_Document& form, pdf::Trigger trigger) {
  using pdf::XfaDocumentEvent;
  constexpr std::pair<pdf::Trigger, XfaDocumentEvent> kEvents[] = {
      {pdf::Trigger::SaveDocument, XfaDocumentEvent::PreSave},
      {pdf::Trigger::DocumentSaved, XfaDocumentEvent::PostSave},
      {pdf::Trigger::PrintDocument, XfaDocumentEvent::PrePrint},
      {pdf::Trigger::DocumentPrinted, XfaDocumentEvent::PostPrint}};
  for (const auto& [action, event] : kEvents) {
    if (action == trigger && form.GetDocView()) form.GetDocView()->RunDocumentEvent(event);
  }
}

}  // namespace

void FormFillOpenDocument(const WeakEnvironment& environment) {
  WithSdkDocument(environment, 0, [&](CPDFSDK_FormFillDoc& document) {
    CPDFSDK_ActionHandler& actions = document.GetEnvironment().EnvGetActionHandler();
    CJXQPDF_Document& pdf_document = document.GetPDFDocument();
    for (const auto& [name, action] : NameTreeList(NameTreeOpen(pdf_document, "JavaScript"))) {
      actions.DoActionJavaScript(action->GetDict(), DecodePdfTextString(name));
    }
    const CJXQPDF_Object* const action = pdf_document.GetRoot()->GetDirectObjectFor("OpenAction");
    if (action && action->IsDictionary()) actions.DoActionDocOpen(action->AsDictionary());
    if (action && action->IsArray()) actions.GoTo(action->AsArray());
    return 0;
  });
}

void FormFillRunDocumentAction(const WeakEnvironment& environment, pdf::Trigger trigger) {
  WithSdkDocument(environment, 0, [&](CPDFSDK_FormFillDoc& document) {
    const CJXQPDF_AdditionalActions actions(document.GetPDFDocument().GetRoot()->GetDictFor("AA"));
    document.GetEnvironment().EnvGetActionHandler().DoActionDocument(actions.GetAction(trigger), trigger);
    if (document.GetXFADocument()) RunXfaEvent(*document.GetXFADocument(), trigger);
    return 0;
  });
}

// Annotations come after their page when it opens, and before it when it closes (ISO 32000-1, 12.6.3).
void FormFillRunPageAction(const WeakEnvironment& environment, IJXQ_Page* page, pdf::Trigger trigger) {
  WithSdkDocument(environment, 0, [&](CPDFSDK_FormFillDoc& document) {
    const CJXQPDF_Page* const pdf_page = page ? page->GetPDFPage() : nullptr;
    const CJXQPDF_Dictionary* const dictionary = pdf_page ? pdf_page->GetDict() : nullptr;
    if (!dictionary) return 0;
    const auto run = [&](const CJXQPDF_Dictionary* owner, pdf::Trigger event) {
      const CJXQPDF_AdditionalActions actions(owner->GetDictFor("AA"));
      document.GetEnvironment().EnvGetActionHandler().DoActionPage(actions.GetAction(event), event);
    };
    const auto run_for_annotations = [&](pdf::Trigger event) {
      const CJXQPDF_Array* const annotations = dictionary->GetArrayFor("Annots");
      for (size_t i = 0; annotations && i < annotations->size(); ++i) {  // scripts may remove some
        if (const CJXQPDF_Dictionary* const annotation = annotations->GetDictAt(i)) run(annotation, event);
      }
    };
    if (trigger == pdf::Trigger::ClosePage) {
      run_for_annotations(pdf::Trigger::PageInvisible);
      run_for_annotations(pdf::Trigger::PageClose);
    }
    run(dictionary, trigger);
    if (trigger == pdf::Trigger::OpenPage) {
      run_for_annotations(pdf::Trigger::PageOpen);
      run_for_annotations(pdf::Trigger::PageVisible);
    }
    return 0;
  });
}

bool FormFillFollowBookmark(const WeakEnvironment& environment, const CJXQPDF_Dictionary& bookmark) {
  return WithSdkDocument(environment, false, [&](CPDFSDK_FormFillDoc& document) {
    CPDFSDK_ActionHandler& actions = document.GetEnvironment().EnvGetActionHandler();
    if (const CJXQPDF_Dictionary* const action = bookmark.GetDictFor("A"))
      return actions.DoActionBookmark(bookmark, action);
    return actions.GoTo(pdf::ResolveDestination(document.GetPDFDocument(), bookmark.GetObjectFor("Dest")));
  });
}

bool FormFillLoadPage(const WeakEnvironment& environment, IJXQ_Page* page, CJXQPDF_AnnotList* annotations) {
  return WithSdkDocument(environment, false, [&](CPDFSDK_FormFillDoc& document) {
    return document.FormFillEnvGetPageView(page, /*create=*/true, annotations) != nullptr;
  });
}

void FormFillClosePage(const WeakEnvironment& environment, IJXQ_Page* page) {
  WithSdkDocument(environment, 0, [&](CPDFSDK_FormFillDoc& document) {
    document.RemovePageView(page);
    return 0;
  });
}

void FormFillReleaseDocumentState(const WeakEnvironment& environment) {
  WithSdkDocument(environment, 0, [&](CPDFSDK_FormFillDoc& document) {
    document.KillFocusAnnot();
    document.RemoveAllPageViews();
    return 0;
  });
}

void FormFillExit(const WeakEnvironment& environment) {
  GetXFAApp().RemoveEnvironment(environment.lock().get());
}

void FormFillDraw(const WeakEnvironment& environment, CJXQ_RenderDevice& device, IJXQ_Page* page,
                  CJXQPDF_AnnotList* annotations, const CJXQ_IntRect& clip, const CJXQ_Matrix& page_to_device,
                  const pdf::FormDrawing& drawing) {
  constexpr uint32_t kNightBackground = 0x313131, kNightForeground = 0xA3A3A3;
  WithSdkDocument(environment, 0, [&](CPDFSDK_FormFillDoc& document) {
    CPDFSDK_ViewPage* const view = document.FormFillEnvGetPageView(page, /*create=*/true, annotations);
    if (!view) return 0;
    const bool printing = (drawing.option_flags & pdf::render_flag::kPrinting) != 0;
    CJXQPDF_OCContext layers(document.GetPDFDocument(), printing ? OCUsage::Print : OCUsage::View);
    CJXQPDF_RenderOptions options;
    options.flags = drawing.option_flags | (drawing.for_lcd ? pdf::render_flag::kSubpixelText : 0);
    options.OptionalContent = &layers;
    if (drawing.in_night_colors) {
      options.ColorScheme = CJXQPDF_ColorScheme::MirroredLightness;
      options.BackgroundColor = kNightBackground;
      options.ForegroundColor = kNightForeground;
    }
    // Each annotation is a rendering of its own, and a page may have thousands.
    base::PartialBudget work(pdf::RenderWorkFor(document.GetPDFDocument(), device, page_to_device));
    const base::BudgetScope scope(work);
    device.SaveState();
    // What is being edited asks the device for its colours.
    const CJXQPDF_RenderOptions* const own_options = device.render_options();
    if (!own_options) device.set_render_options(&options);
    const base::ScopeExit restored([&device, own_options] {
      device.set_render_options(own_options);
      device.RestoreState();
    });
    device.SetClipRect(clip);
    view->PageViewDraw(device, page_to_device, options, drawing.hides_text_notes);
    return 0;
  });
}

void FormFillEnableHighlightAll(const WeakEnvironment& environment) {
  WithForm(environment, [](CPDFSDK_InterForm& form) { form.EnableAllHighlights(); });
}

void FormFillSetHighlightAlpha(const WeakEnvironment& environment, uint8_t alpha) {
  WithForm(environment, [=](CPDFSDK_InterForm& form) { form.SetHighlightAlpha(alpha); });
}

void FormFillSetHighlightColor(const WeakEnvironment& environment, uint32_t color, pdf::FieldType type) {
  WithForm(environment, [=](CPDFSDK_InterForm& form) { form.SetFieldHighlightColor(color, type); });
}

void FormFillSetRequiredHighlightColor(const WeakEnvironment& environment, uint32_t color,
                                       pdf::FieldType type) {
  WithForm(environment, [=](CPDFSDK_InterForm& form) { form.SetRequiredHighlightColor(color, type); });
}

pdf::EditMode FormFillGetEditState(const WeakEnvironment& environment) {
  return WithSdkDocument(environment, pdf::EditMode::Annotations,
                         [](const CPDFSDK_FormFillDoc& document) { return document.GetEditMode(); });
}

CPDFSDK_Annot* FormFillAnnotQuery(const WeakEnvironment& environment, IJXQ_Page* page,
                                  CJXQPDF_AnnotList* annotations, const CJXQPDF_Annot& annot) {
  return WithSdkDocument(environment, static_cast<CPDFSDK_Annot*>(nullptr),
                         [&](CPDFSDK_FormFillDoc& document) {
                           const CPDFSDK_ViewPage* const view =
                               document.FormFillEnvGetPageView(page, /*create=*/true, annotations);
                           return view ? view->FindAnnotByAnnot(&annot) : nullptr;
                         });
}
