/*
 * Tests XFA forms as an application meets them: laid out, drawn, filled in, stored, and joined
 * with the PDF fields that lie over them. DocumentWith builds a PDF around a piece of template,
 * for tests that open the form alone with ReadForm. MixedForm adds a PDF field of the same name,
 * the form-fill environment and a host that records what it is asked for; Window goes on to load
 * the page and draw it. Tests then change one side and check what the other side, the host or the
 * picture shows.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <map>
#include <stdexcept>

#include "graphics/bitmap/bitmap.h"
#include "graphics/device/render_device.h"
#include "pdf/api/form_filling.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/interaction/event_scope.h"
#include "pdf/page/form.h"
#include "pdf/render/page/render_options.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/form_fill.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/sdk/xfa_application.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"
#include "testing/wrapped_document.h"
#include "xfa/application/engine.h"
#include "xfa/application/form_events.h"
#include "xfa/application/pdf_packets.h"
#include "xfa/application/read_form.h"
#include "xfa/application/render_context.h"
#include "xfa/application/store_form.h"
#include "xfa/application/text_input.h"
#include "xfa/model/document.h"
#include "xfa/pages/layout_processor.h"

namespace {

// The content area fills the page without margins, so at one pixel per point a place in the form
// is also the place in a picture of 100 by 100.
constexpr char kPages[] =
    "<pageSet><pageArea><contentArea w='100pt' h='100pt'/><medium short='100pt' "
    "long='100pt'/></pageArea></pageSet>";

// As one stream, or in an array with a name before each packet.
test::TestDocument DocumentWith(const std::string& content, const std::string& data = "",
                                bool in_array = false, const std::string& version = "3.3") {
  // Kept apart from the template, because the array form stores them as packets of their own,
  // "preamble" and "postamble".
  const std::string head = "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'>", tail = "</xdp:xdp>";
  const std::string form = "<template xmlns='http://www.xfa.org/schema/xfa-template/" + version +
                           "/'><subform name='f' layout='tb'>" + (kPages + content) + "</subform></template>";
  const std::string datasets = data.empty()
                                   ? data
                                   : "<xfa:datasets xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'>"
                                     "<xfa:data>" +
                                         data + "</xfa:data></xfa:datasets>";
  test::PdfBuilder pdf;
  pdf.AddPage("");
  std::string xfa;
  if (in_array) {
    // `data` is not among these packets, so a test that needs data has to use the single stream.
    for (const auto& [name, text] : {std::pair("preamble", head), {"template", form}, {"postamble", tail}})
      xfa += std::string("(") + name + ")" + pdf.AddStream("", text);
    xfa = "[" + xfa + "]";
  } else {
    xfa = pdf.AddStream("", head + form + datasets + tail);
  }
  // NeedsRendering marks a form whose pages are made from the template. There are no PDF fields
  // here.
  pdf.AddToCatalog("/NeedsRendering true/AcroForm<</XFA " + xfa + ">>");
  return test::TestDocument(pdf.Build());
}

// Areas of 100 points, and lines of 12.
TEST(ReadForm, PagesEndBetweenLinesAndFields) {
  // Makes a field or a fixed text of so many lines, each a single "x". At 12 points a line, 12
  // lines are 144 points high, more than a page holds.
  const auto field = [](const std::string& name, int lines, const std::string& size = "",
                        bool is_draw = false) {
    std::string text = "x";
    for (int i = 1; i < lines; ++i) text += "&#10;x";
    const std::string kind = is_draw ? "draw" : "field";
    return "<" + kind + " name='" + name + "' " + size + ">" +
           (is_draw ? "" : "<ui><textEdit multiLine='1'/></ui>") +
           "<font typeface='Courier' size='10pt'/><value><text>" + text + "</text></value></" + kind + ">";
  };
  // A table of one row with two columns; `intact` says whether the row may be divided between
  // pages.
  const auto row = [](const std::string& cells, const std::string& intact) {
    return "<subform layout='table' columnWidths='40pt 40pt'><subform layout='row'><keep intact='" + intact +
           "'/>" + cells + "</subform></subform>";
  };
  const std::string numbers =
      "<field name='n'><ui><numericEdit/></ui><value><decimal>7</decimal></value></field>";
  const std::string high = "w='40pt' h='40pt'";
  // Puts the caption in before the closing tag. It reserves 15 points of the field's height, which
  // the box of the widget does not include: a field of 32 points shows as 17.
  const auto with_caption = [&](const std::string& side, const std::string& text) {
    const size_t end = text.rfind("</field>");
    return text.substr(0, end) + "<caption placement='" + side +
           "' reserve='15pt'><font size='10pt'/><value><text>Name</text></value></caption></field>";
  };
  struct Case {
    const char* what;
    std::string content, places, version = "3.3";
  };
  // Expected are the names and heights on each page, with "|" between pages. Twelve lines give 96
  // and 48, as eight lines fit into 100 points. Nine lines below a field of 40 give 60 and 48, as
  // five fit into the rest. Six lines under a caption give 36 and 36: of the 60 points left, the
  // caption takes 15, and 45 hold three lines.
  const Case cases[] = {
      {"a long cell beside a short one", row(field("a", 12) + field("b", 1), "none"),
       "a 96 b 96 | a 48 b 48 "},
      {"beside a number", row(field("a", 12) + numbers, "none"), "a 96 n 96 | a 48 n 48 "},
      {"beside a fixed text", row(field("a", 12) + field("d", 1, "", true), "none"), "a 96 | a 48 "},
      {"a row that no page can hold", row(field("a", 12) + field("b", 1), "contentArea"),
       "a 96 b 96 | a 48 b 48 "},
      {"fields of one line", field("a", 1, high) + field("b", 1, high) + field("c", 1, high),
       "a 40 b 40 | c 40 "},
      {"free space below the text", field("a", 1, high) + field("b", 2, "w='40pt' h='80pt'"), "a 40 | b 80 "},
      {"a text to be read only", field("a", 1, high) + field("b", 9, "access='readOnly'"),
       "a 40 b 60 | b 48 "},
      {"a line below its caption",
       field("a", 1, high) + field("b", 1, high) + with_caption("top", field("c", 1, "w='40pt' h='32pt'")),
       "a 40 b 40 | c 17 "},
      {"a line above its caption",
       field("a", 1, high) + field("b", 1, high) + with_caption("bottom", field("c", 1, "w='40pt' h='32pt'")),
       "a 40 b 40 | c 17 "},
      {"some lines below their caption", field("a", 1, high) + with_caption("top", field("b", 6)),
       "a 40 b 36 | b 36 "},
      {"higher than a page", field("a", 1, "w='40pt' h='130pt'"), "a 100 | a 30 "},
      {"rows of old forms", row(field("a", 5), "contentArea") + row(field("b", 5), "contentArea"),
       "a 60 | b 60 ", "2.6"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestDocument pdf = DocumentWith(c.content, "", false, c.version);
    const auto form = xfa::ReadForm::Open(*pdf);
    // Sorted by page, so the pages come out in order however the nodes are walked.
    std::map<int, std::string> pages;
    for (CXFA_Node& node : form->GetXfaDocument().GetPacket(u"form")->Descendants()) {
      // Fixed texts are left out, which is why "d" does not show up in the expected places.
      if (!node.Is(XfaElement::kField)) continue;
      // A field that is divided has a widget for each of its pieces, and each of them knows its
      // page.
      for (const xfa::ReadForm::Widget& widget : form->GetWidgets(node))
        pages[widget.page] += std::string(node.GetName().UTF8Encode()) + " " +
                              std::to_string(std::lround(widget.box.height)) + " ";
    }
    std::string places;
    for (const auto& [page, boxes] : pages) places += (places.empty() ? "" : "| ") + boxes;
    EXPECT_EQ(places, c.places);
  }
}

// Asks for a pause whenever it is consulted, so the renderer stops wherever it is willing to.
struct Impatient : IJXQ_Pause {
  bool NeedToPauseNow() override { return true; }
};

TEST(RenderContext, PausesBetweenItemsAndDrawsOnlyWhatIsInTheClip) {
  std::string lines;
  // The lines have no height and no position, so all forty lie on each other along the top edge,
  // over the full width.
  for (int i = 0; i < 40; ++i) lines += "<draw w='100pt' h='0pt'><value><line/></value></draw>";
  test::TestDocument pdf = DocumentWith("<subform w='100pt' h='10pt'>" + lines + "</subform>");
  const auto form = xfa::ReadForm::Open(*pdf);
  CJXQ_DIBitmap picture;
  picture.Create(100, 100, DIB_Rgb32);
  picture.Clear(0xFFFFFFFF);
  CJXQ_GeDevice device;
  device.Attach(&picture);
  CJXQ_Graphics graphics;
  // There is no clip before a device is set, and the device can be set just once.
  EXPECT_FALSE(graphics.GetClipRect());
  EXPECT_TRUE(graphics.Create(device));
  EXPECT_FALSE(graphics.Create(device));
  graphics.SetClipRect({.x = 50, .y = 0, .width = 50, .height = 100});

  CXFA_RenderContext context;
  context.StartRender(*form, 0, graphics, {});
  Impatient pause;
  EXPECT_EQ(context.DoRender(&pause), xfa::RenderStatus::kPaused);
  // The second call has to finish although the pause still says yes: forty small items may not
  // cost forty calls.
  EXPECT_EQ(context.DoRender(&pause), xfa::RenderStatus::kDone);
  // The same line runs through both pixels. The clip begins at 50, so it may show at 70 but not at
  // 20. The mask drops the top byte, which holds no colour.
  EXPECT_EQ(picture.GetPixel(20, 0) & 0xFFFFFF, 0xFFFFFFu);
  EXPECT_NE(picture.GetPixel(70, 0) & 0xFFFFFF, 0xFFFFFFu);
}

TEST(StoreForm, PutsTheValuesWhereTheFormStands) {
  const std::string field = "<field name='a' w='50pt' h='20pt'/>";
  for (const bool in_array : {false, true}) {
    // No data at all, an element with nothing but white space in it, and one with an old value
    // beside an element that the form does not know.
    for (const std::string& data :
         {std::string(), std::string("<f>\n</f>"), std::string("<f><a>old</a><other>kept</other></f>")}) {
      if (in_array && !data.empty()) continue;
      SCOPED_TRACE(in_array ? "array" : data);
      test::TestDocument pdf = DocumentWith(field, data, in_array);
      {
        // This form is gone before the document is opened again below, so the value read there
        // comes from the packets.
        const auto form = xfa::ReadForm::Open(*pdf);
        ASSERT_TRUE(form);
        // The "<" has to be escaped on the way into the XML and come back as it was.
        EXPECT_TRUE(form->GetEvents().Fill(*form->FindField(u"f[0].a[0]"), u"a < b"));
        EXPECT_TRUE(xfa::StoreForm(form->GetXfaDocument(), *pdf));
      }
      EXPECT_EQ(xfa::ReadForm::Open(*pdf)->FindField(u"f[0].a[0]")->GetContentText(), u"a < b");
      const std::string packets = ReadXfaPackets(*pdf);
      // What the form does not know must outlast the storing, and must not turn up where it was
      // not before.
      EXPECT_EQ(packets.find("kept") != packets.npos, data.find("kept") != data.npos);
      EXPECT_TRUE(packets.ends_with("</xdp:xdp>"));
      const CJXQPDF_Stream* const whole = pdf->GetRoot()->GetDictFor("AcroForm")->GetStreamFor("XFA");
      // With an array there is no single stream; in_array comes first so that `whole` is not used
      // then.
      EXPECT_TRUE(in_array || whole->GetRawSize() < packets.size()) << "not compressed";
    }
  }
}

// Those of each page, which no data hold.
TEST(StoreForm, KeepsWhatWasTypedIntoLeaders) {
  // Two rows of 40 fill the first page. The second begins with the leader of 10 and takes two
  // more, the third has a leader and the last row: two leaders in all.
  const std::string row = "<field name='row' w='50pt' h='40pt'/>";
  // The overflow refers to the leader by its id, so it has to work with and without a name.
  for (const std::string name : {"name='Head'", ""}) {
    SCOPED_TRACE(name);
    test::TestDocument pdf =
        DocumentWith("<subform name='T' layout='tb'><overflow leader='#head'/><subform " + name +
                     " id='head' layout='tb'><occur min='0' max='-1'/><field name='a' "
                     "w='50pt' h='10pt'/></subform>" +
                     row + row + row + row + row + "</subform>");
    const auto leaders_of = [](xfa::ReadForm& form) {
      std::vector<CXFA_Node*> leaders;
      for (CXFA_Node& node : form.GetXfaDocument().GetPacket(u"form")->Descendants()) {
        if (node.GetName() == u"a") leaders.push_back(&node);
      }
      return leaders;
    };
    {
      const auto form = xfa::ReadForm::Open(*pdf);
      const std::vector<CXFA_Node*> leaders = leaders_of(*form);
      // Stops the test before the leaders are used by index.
      ASSERT_EQ(leaders.size(), 2u);
      EXPECT_TRUE(form->GetEvents().Fill(*leaders[0], u"second page"));
      EXPECT_TRUE(form->GetEvents().Fill(*leaders[1], u"third page"));
      EXPECT_TRUE(xfa::StoreForm(form->GetXfaDocument(), *pdf));
    }
    const auto form = xfa::ReadForm::Open(*pdf);
    const std::vector<CXFA_Node*> leaders = leaders_of(*form);
    ASSERT_EQ(leaders.size(), 2u);
    EXPECT_EQ(leaders[0]->GetContentText(), u"second page");
    EXPECT_EQ(leaders[1]->GetContentText(), u"third page");
  }
}

TEST(FormEvents, TellWhenAListGetsOrLosesAnItem) {
  test::TestDocument pdf = DocumentWith("<field name='a'><ui><choiceList open='always'/></ui></field>");
  const auto form = xfa::ReadForm::Open(*pdf);
  CXFA_Node& list = *form->FindField(u"f[0].a[0]");
  std::vector<const CXFA_Node*> changed;
  form->GetEvents().on_changed = [&](const CXFA_Node& node) { changed.push_back(&node); };
  CXFA_FieldData(list).InsertListItem(u"red", u"", -1, /*notify=*/true);
  EXPECT_THAT(changed, testing::ElementsAre(&list));
  // Emptied between the steps, so that each must report the list once by itself.
  changed.clear();
  CXFA_FieldData(list).DeleteListItem(0, {.notify = true});
  EXPECT_THAT(changed, testing::ElementsAre(&list));
}

// A form below PDF fields, as applications hold it.
struct MixedForm {
  explicit MixedForm(const std::string& xfa_field, const std::string& pdf_field = "/FT/Tx",
                     const std::string& catalog = "", const std::string& data = "") {
    // The engine belongs to the whole application and has to be there before the document is
    // opened.
    GetXFAApp().SetXFAEngine(std::make_unique<xfa::Engine>());
    test::PdfBuilder builder;
    builder.AddPage("");
    const std::string xfa =
        builder.AddStream("",
                          "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'><template "
                          "xmlns='http://www.xfa.org/schema/xfa-template/3.3/'><subform name='f'>" +
                              (kPages + xfa_field) + "</subform></template>" + data + "</xdp:xdp>");
    // The name is what joins this field to the XFA field "a" in "f". `pdf_field` comes last, so a
    // /Rect in it can take the place of this small one.
    const std::string field = builder.Add("<</T(f[0].a[0])/Subtype/Widget/Rect[0 0 9 9]" + pdf_field + ">>");
    builder.AddToCatalog("/AcroForm<</Fields[" + field + "]/XFA " + xfa + ">>" + catalog);
    document = std::make_unique<test::WrappedDocument>(builder.Build(), helpers);
  }
  ~MixedForm() {
    // The document is closed while the engine is still there, as its form was made with it.
    document->Close();
    GetXFAApp().SetXFAEngine(nullptr);
  }

  CPDFDoc_Environment& Environment() {
    // Casting to a reference throws if the environment is of another kind, so a test fails here
    // and not at a null later.
    return dynamic_cast<CPDFDoc_Environment&>(*document->ShareFormFillEnvironment());
  }
  // Makes the interactive form when it is first asked for; some tests call this for that effect
  // alone.
  CPDFSDK_InterForm& PdfForm() { return Environment().EnvGetSDKDocument().FormFillGetOrCreateInterForm(); }
  xfa::FormDocument& Form() { return dynamic_cast<xfa::FormDocument&>(*Environment().GetXfaWidgetHandler()); }
  CXFA_Node& Field() { return *Form().GetForm().FindField(u"f[0].a[0]"); }

  struct Helpers : pdf::DocumentHelpers {
    std::unique_ptr<pdf::FormFillHolder> MakeFormFillHolder(CVQZ_PDFDocument& document) override {
      return std::make_unique<pdf::FormFilling>(document, host);
    }
    struct Host : pdf::FormHost {
      std::unique_ptr<pdf::ScriptRuntime> MakeScriptRuntime(pdf::FormEnvironment&) override {
        // Notes the request and gives no runtime, so the scripts in these forms never run.
        was_asked_for_scripts = true;
        return nullptr;
      }
      void Repaint(CPDFXFA_Page&, const CJXQ_FloatRect& area) override {
        // Normalized, so left is below right and bottom below top. As y grows downwards, `bottom`
        // is then the upper edge on the screen.
        repainted.push_back(area.Normalized());
      }
      void ShowCaret(CPDFXFA_Page&, bool, const CJXQ_FloatRect&) override { on_call(); }
      std::u16string GetClipboardText() override {
        on_call();
        return u"pasted";
      }
      int Alert(std::u16string_view, std::u16string_view, pdf::MessageButtons, pdf::MessageIcon) override {
        return ++alerts;
      }
      // Lets a test act in the middle of a call to the host, for example close the document there.
      std::function<void()> on_call = [] {};  // of the two above
      bool was_asked_for_scripts = false;
      std::vector<CJXQ_FloatRect> repainted;  // y grows downwards
      int alerts = 0;
    } host;
  } helpers;
  // Declared after the helpers, which it refers to, so it is destroyed before them.
  std::unique_ptr<test::WrappedDocument> document;
};

TEST(FormDocument, SharesItsValuesWithThePdfFieldsOverIt) {
  MixedForm form(
      "<field name='a'><ui><numericEdit/></ui><value><float/></value><format><picture>num{z9.99}</picture>"
      "</format></field>");
  CPDFSDK_InterForm& pdf_form = form.PdfForm();
  CJXQPDF_FormField& pdf_field = *pdf_form.GetInterForm().GetFieldByName(u"f[0].a[0]");
  // From the PDF field to the form: the picture num{z9.99} makes "7.00" of 7, while a text that is
  // no number is shown as it was typed.
  pdf_field.FormFieldSetValue(u"7", pdf::Notify::Yes);
  EXPECT_EQ(pdf_form.RunFormatScript(pdf_field).text, u"7.00");
  pdf_field.FormFieldSetValue(u"seven", pdf::Notify::Yes);
  EXPECT_EQ(pdf_form.RunFormatScript(pdf_field).text, u"seven");  // the form has no use for it
  // And back: the raw value 8 entered in the form reaches the PDF field as it is displayed.
  form.Form().GetForm().GetEvents().EnterValue(form.Field(), u"8", xfa::ValueKind::kRaw);
  EXPECT_EQ(pdf_field.FormFieldGetValue(), u"8.00");
}

TEST(FormDocument, TakesWhatAnotherProgramHasFilledIntoThePdfFieldsAlone) {
  constexpr char kAmount[] = "<ui><numericEdit/></ui><format><picture>num{$z9.99}</picture></format>";
  const std::string rounded = std::string(kAmount) + "<value><decimal>10.126</decimal></value>";
  const std::string date = "<ui><dateTimeEdit/></ui><value><date/></value>";
  // A PDF value counts if it says something else than the form itself would show. 10.126 is shown
  // as "$10.13", so that text changes nothing and the third decimal is kept, whereas "12.5" is
  // taken over. "ten" cannot be read as a number and is left aside.
  const struct {
    std::string field, data, pdf_value;
    CJXQ_WideString value;
  } cases[] = {
      {kAmount, "", "$12.50", u"12.50"},
      {rounded, "", "12.5", u"12.5"},
      {rounded, "", "$10.13", u"10.126"},  // which the form shows so
      {rounded, "", "ten", u"10.126"},
      {kAmount, "8", "$0.00", u"8"},                      // a server has filled in the form's data alone
      {date, "2025-04-03", "03/04/2025", u"2025-04-03"},  // as the British write it
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.data + " " + c.pdf_value);
    const std::string data =
        "<xfa:datasets xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'><xfa:data><f><a>" + c.data +
        "</a></f></xfa:data></xfa:datasets>";
    // Without a value there is no data packet at all, rather than one with an empty element.
    MixedForm form("<field name='a'>" + c.field + "</field>", "/FT/Tx/V(" + c.pdf_value + ")", "",
                   c.data.empty() ? "" : data);
    EXPECT_EQ(form.Field().GetContentText(), c.value);
  }
}

TEST(FormDocument, WhatIsTypedIntoALineThatGetsTheFocusReplacesIt) {
  for (const bool has_lines : {false, true}) {
    MixedForm form(std::string("<field name='a' w='50mm' h='9mm'><ui><textEdit multiLine='") +
                       (has_lines ? "1" : "0") + "'/></ui><value><text>45</text></value></field>",
                   "/FT/Tx", "/NeedsRendering true");
    xfa::FormWidget* const widget = form.Form().FindFieldWidget(form.Field());
    ASSERT_TRUE(widget);
    const CPDFSDK_FormFillDoc& document = form.Environment().EnvGetSDKDocument();
    form.Form().SetFocus(widget);
    // Getting the focus is no change; the first character is.
    EXPECT_FALSE(document.IsDocumentChanged());
    form.Form().OnChar(*widget, U'7', 0);
    EXPECT_TRUE(document.IsDocumentChanged());
    // Losing the focus hands the typed text over to the field, so the value is read after this.
    form.Form().SetFocus(nullptr);
    // In a single line the focus selects the old text and 7 replaces it. In a field of several
    // lines the caret stands behind it, which gives 457.
    EXPECT_EQ(CXFA_FieldData(form.Field()).GetRawValue(), has_lines ? u"457" : u"7");
  }
}

TEST(FormDocument, AHandThatTremblesBetweenTwoLinesSelectsNothing) {
  MixedForm form(
      "<field name='a' w='50mm' h='20mm'><ui><textEdit multiLine='1'/></ui><value><text>Boats\nand men</text>"
      "</value></field>",
      "/FT/Tx", "/NeedsRendering true");
  xfa::FormWidget* const widget = form.Form().FindFieldWidget(form.Field());
  ASSERT_TRUE(widget);
  // Presses at one height, lets go at another, then types a character. It replaces what the drag
  // has selected, so the length of the text tells whether anything was.
  const auto type_at = [&](float from, float to) {
    form.Form().SetFocus(widget);
    form.Form().OnPointer(*widget, {pdf::PointerKind::LeftDown, {12, from}});
    form.Form().OnPointer(*widget, {pdf::PointerKind::Move, {12, to}});
    form.Form().OnPointer(*widget, {pdf::PointerKind::LeftUp, {12, to}});
    form.Form().OnChar(*widget, U'7', 0);
  };
  // Runs from 1 to 24 with drags of 2 points, so some begin in one line and end in the next.
  for (float y = 1; y < 25; ++y) type_at(y, y + 2);
  form.Form().SetFocus(nullptr);
  // The text has 13 characters, its line break included. Each of the 24 drags must add one and
  // replace none.
  EXPECT_EQ(CXFA_FieldData(form.Field()).GetRawValue().size(), 13u + 24u);
  // A drag of 13 points is meant: it selects from one line into the other, and the text gets
  // shorter.
  type_at(5, 18);
  form.Form().SetFocus(nullptr);
  EXPECT_LT(CXFA_FieldData(form.Field()).GetRawValue().size(), 13u + 24u);
}

TEST(FormDocument, KeepsTextThatNoClipboardTakes) {
  MixedForm form(
      "<field name='a' w='50mm' h='9mm'><ui><textEdit/></ui><value><text>45</text></value></field>", "/FT/Tx",
      "/NeedsRendering true");
  xfa::FormWidget* const widget = form.Form().FindFieldWidget(form.Field());
  ASSERT_TRUE(widget);
  form.Form().SetFocus(widget);
  constexpr unsigned kCtrl = 0x1;  // of XFA's events
  // The host above has no function that takes text for the clipboard. The key counts as handled,
  // but cutting must not lose the 45.
  EXPECT_TRUE(form.Form().OnKey(*widget, 'X', kCtrl, /*down=*/true));
  form.Form().SetFocus(nullptr);
  EXPECT_EQ(CXFA_FieldData(form.Field()).GetRawValue(), u"45");
}

// Tax forms print a line where the decimal point of an amount has to stand.
TEST(FormDocument, PdfFieldsPlaceTheirTextAsTheFormSays) {
  // Gives the box of the text in the field's own appearance. Its y grows upwards, in a field 90
  // wide and 60 high.
  const auto box_of_text = [](const std::string& para, const std::string& flags = "") {
    // /Q 2 sets the text at the right edge, which lets the margin show in the right side of its
    // box.
    MixedForm form("<field name='a'>" + para + "</field>",
                   "/FT/Tx/Q 2/DA(/Helv 9 Tf)/F 4/Rect[0 0 90 60]" + flags);
    CPDFSDK_InterForm& pdf_form = form.PdfForm();
    CJXQPDF_FormField& field = *pdf_form.GetInterForm().GetFieldByName(u"f[0].a[0]");
    // Setting the value makes the appearance that is read below.
    field.FormFieldSetValue(u"8", pdf::Notify::Yes);
    CJXQPDF_Form shown(form.document->GetDocument(), field.GetDict().GetDictFor("AP")->GetStreamFor("N"));
    shown.ParseContent();
    CJXQ_FloatRect box;
    for (const auto& object : shown.GetObjects()) {
      if (object->IsText()) box = object->GetPaintedBox();
    }
    return box;
  };
  EXPECT_GT(box_of_text("").right, 85);
  // 90 less the margin of 20.
  EXPECT_NEAR(box_of_text("<para marginRight='20pt'/>").right, 70, 1);
  for (const char* const flags : {"", "/Ff 4096"}) {  // one line, several lines
    SCOPED_TRACE(flags);
    EXPECT_GT(box_of_text("", flags).bottom, 45);
    // The middle of 60 is 30. Without vAlign the text stands at the top, with its lower edge above
    // 45; at the bottom its upper edge is below 15.
    EXPECT_NEAR(box_of_text("<para vAlign='middle'/>", flags).Center().y, 30, 2);
    EXPECT_LT(box_of_text("<para vAlign='bottom'/>", flags).top, 15);
  }
}

TEST(FormDocument, StartsTheScriptEngineOnlyForScripts) {
  struct Case {
    const char* field;
    bool has_scripts;
  };
  // Plain indices and "*" in a reference are resolved without scripts. Conditions such as [b > 3]
  // or (this.b > 3) are expressions and need the engine, as do events and setProperty.
  const Case cases[] = {
      {"<field name='a'><bind match='dataRef' ref='$.row[2].a[*]'/></field>", false},
      {"<field name='a'><event activity='click'><script>1</script></event></field>", true},
      {"<field name='a'><bind match='dataRef' ref='$.row.[b > 3].a'/></field>", true},
      {"<field name='a'><bind match='dataRef' ref='$.row.(this.b > 3).a'/></field>", true},
      {"<field name='a'><setProperty target='presence' ref='$.a'/></field>", true},
  };
  for (const Case& c : cases)
    EXPECT_EQ(MixedForm(c.field).helpers.host.was_asked_for_scripts, c.has_scripts) << c.field;
}

TEST(FormDocument, TakesTheTicksOfPdfFields) {
  MixedForm form(
      "<field name='a'><ui><checkButton/></ui><value><text>yes</text></value>"
      "<items><text>yes</text><text>no</text></items></field>",
      "/FT/Btn/V/1/AS/1/AP<</N<</1<<>>/Off<<>>>>>>");
  CJXQPDF_FormField& box = *form.PdfForm().GetInterForm().GetFieldByName(u"f[0].a[0]");
  // The box starts ticked, so it is cleared first and both steps are real changes. The first item
  // is the value when ticked, the second when not.
  for (const bool ticked : {false, true}) {
    box.FormFieldCheckControl(0, ticked, pdf::Notify::Yes);
    EXPECT_EQ(form.Field().GetContentText(), ticked ? u"yes" : u"no");
  }
}

TEST(FormDocument, HighlightsFieldsThatCanBeFilledIn) {
  struct Case {
    const char* attributes;
    bool highlighted, shows;
  };
  // The field has neither border nor text, so a pixel in its middle that is not white comes from
  // the highlight. A field that can only be read gets none, even when highlights are on.
  const Case cases[] = {{"", true, true}, {"", false, false}, {" access='readOnly'", true, false}};
  for (const Case& c : cases) {
    MixedForm form("<field name='a' w='50pt' h='20pt'" + std::string(c.attributes) + "/>");
    form.PdfForm();
    CJXQ_DIBitmap picture;
    picture.Create(100, 100, DIB_Rgb32);
    picture.Clear(0xFFFFFFFF);
    CJXQ_GeDevice device;
    device.Attach(&picture);
    form.Form().Draw(*form.Form().FindFieldWidget(form.Field()), device, CJXQ_Matrix{}, c.highlighted);
    EXPECT_EQ(picture.GetPixel(25, 10) != 0xFFFFFFFF, c.shows) << c.attributes << c.highlighted;
  }
}

// The first page of a dynamic form, in the window of an application.
struct Window {
  // The content stands in a subform "g" that stacks its parts from the top, so their heights add
  // up to places on the page.
  explicit Window(const std::string& content)
      : form("<subform name='g' layout='tb' w='100pt'>" + content + "</subform>", "/FT/Tx",
             "/NeedsRendering true"),
        page(form.document->GetPage(0)) {
    form.PdfForm();
  }

  // Looks in the form packet, as the template has nodes of the same names. The first match counts,
  // and a missing name throws instead of giving null.
  CXFA_Node& Find(const char16_t* name) {
    CXFA_Node* const form_node = form.Form().GetForm().GetXfaDocument().GetPacket(u"form");
    for (CXFA_Node& node : form_node->Descendants()) {
      if (node.GetName() == name) return node;
    }
    throw std::invalid_argument("no such node");
  }

  // Draws the page with its fields on white, one pixel per point, so that pictures can be compared
  // pixel by pixel.
  CJXQ_DIBitmap Draw(uint32_t flags = 0) {
    CJXQ_DIBitmap picture;
    picture.Create(100, 100, DIB_Rgb32);
    picture.Clear(0xFFFFFFFF);
    CJXQ_GeDevice device;
    device.Attach(&picture);
    const auto environment =
        std::dynamic_pointer_cast<CPDFDoc_Environment>(form.document->ShareFormFillEnvironment());
    FormFillDraw(environment, device, page->GetSdkKey(), page->GetAnnotList(), {0, 0, 100, 100}, {},
                 {.option_flags = flags});
    return picture;
  }

  MixedForm form;
  // Made from `form`, so it must be declared after it; it is then also let go first.
  pdf::PageLoad page;
};

TEST(FormDocument, MayBeClosedInACallbackWhileAFieldIsFilledIn) {
  for (const std::string kind : {"textEdit", "choiceList"}) {
    SCOPED_TRACE(kind);
    int most_calls = 0;
    // The first pass closes nothing and counts the calls. Each later pass closes the document one
    // call further on: with eight calls there are nine passes.
    for (int last = 0; last <= most_calls; ++last) {  // the call in which the document closes; at first none
      Window window("<field name='a' w='100pt' h='20pt'><ui><" + kind + "/></ui></field>");
      int calls = 0;
      window.form.helpers.host.on_call = [&] {
        if (++calls == last) window.form.document->Close();
      };
      // `document` and `field` are used on after the document has closed; the scope is there to
      // span all of that.
      const pdf::EventScope scope;
      xfa::FormDocument& document = window.form.Form();
      xfa::FormWidget& field = *document.FindFieldWidget(window.Find(u"a"));
      window.form.Environment().FocusXfaWidget(&field);
      document.OnChar(field, U'x', 0);
      constexpr unsigned kCtrl = 0x1;  // of XFA's events
      // Pastes, selects everything and cuts, which leads to further calls to the host.
      for (const int key : {'V', 'A', 'X'}) document.OnKey(field, key, kCtrl, /*down=*/true);
      most_calls = std::max(most_calls, calls);
    }
    // Without enough calls the loop would close the document hardly anywhere and still pass.
    EXPECT_GT(most_calls, 5);
  }
}

TEST(FormPage, ShowsItsTextsBesideFieldsThatCanBeFilledIn) {
  Window window(
      "<draw w='100pt' h='40pt'><font size='40pt'/><value><text>MMM</text></value></draw>"
      "<field name='a' w='100pt' h='40pt'/>");
  // Looks for a pixel that is not white in the 40 rows from `top`: the text takes rows 0 to 39,
  // the field 40 to 79.
  const auto has_ink = [](const CJXQ_DIBitmap& picture, int top) {
    for (int y = top; y < top + 40; ++y) {
      for (int x = 0; x < 100; ++x) {
        if ((picture.GetPixel(x, y) & 0xFFFFFF) != 0xFFFFFF) return true;
      }
    }
    return false;
  };
  const CJXQ_DIBitmap on_screen = window.Draw(), on_paper = window.Draw(pdf::render_flag::kPrinting);
  EXPECT_TRUE(has_ink(on_screen, 0) && has_ink(on_paper, 0));
  EXPECT_TRUE(has_ink(on_screen, 40));
  // The field is empty, so what shows of it on the screen is its highlight, which does not belong
  // on paper.
  EXPECT_FALSE(has_ink(on_paper, 40));
}

TEST(FormPage, TellsWhereItHasChanged) {
  const std::string text =
      "<draw name='t' w='60pt' h='20pt'><font size='18pt'/><value><text name='v'>MMM</text></value></draw>";
  struct Case {
    const char* what;
    std::string content;
    std::function<void(Window&)> change;
  };
  const Case cases[] = {
      {"a row with a text comes", "<subform name='r'><occur max='-1'/>" + text + "</subform>",
       [](Window& window) { window.Find(u"r").FindInstanceManager()->SetInstanceCount(2); }},
      {"a field grows above a text",
       "<field name='a' w='60pt'><ui><textEdit multiLine='1'/></ui></field>" + text,
       [](Window& window) {
         window.form.Form().GetForm().GetEvents().EnterValue(window.Find(u"a"), u"1\n2\n3",
                                                             xfa::ValueKind::kRaw);
       }},
      {"a text is hidden", text,
       [](Window& window) {
         window.Find(u"t").WriteEnumValue(XfaAttribute::kPresence, XfaEnum::kInvisible, /*notify=*/true);
       }},
      {"a list gets the focus", "<field name='l' w='60pt' h='20pt'><ui><choiceList/></ui></field>",
       [](Window& window) {
         xfa::FormWidget* const list = window.form.Form().FindFieldWidget(window.Find(u"l"));
         EXPECT_TRUE(window.form.Environment().FocusXfaWidget(list));
       }},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    Window window(c.content);
    const CJXQ_DIBitmap before = window.Draw();
    const std::vector<CJXQ_FloatRect>& told = window.form.helpers.host.repainted;
    // The first drawing may have asked for repaints of its own. `told` is a reference and sees
    // what comes after this.
    window.form.helpers.host.repainted.clear();
    c.change(window);
    // "g" has no script for a click, so the new picture differs through `change` alone.
    window.form.Form().GetForm().GetEvents().RunEvent(window.Find(u"g"), xfa::EventType::kClick, false,
                                                      nullptr);
    const CJXQ_DIBitmap after = window.Draw();
    int changed = 0, missed = 0;
    for (int i = 0; i < 100 * 100; ++i) {
      const int x = i % 100, y = i / 100;
      if (before.GetPixel(x, y) == after.GetPixel(x, y)) continue;
      ++changed;
      missed += std::ranges::none_of(told, [=](const CJXQ_FloatRect& area) {
        // A pixel covers the space from x to x + 1, and a touch is enough: an area that begins at
        // 10.5 counts for pixel 10.
        return x + 1 > area.left && x < area.right && y + 1 > area.bottom && y < area.top;
      });
    }
    // A change that does not show would make the next check pass without meaning.
    EXPECT_GT(changed, 0);
    EXPECT_EQ(missed, 0);
  }
}

TEST(FormDocument, AsksItsOwnUserWhileAnotherFormIsOpen) {
  const std::string field =
      "<field name='a'><calculate override='warning'><script>1</script></calculate></field>";
  MixedForm first(field), second(field);
  // The form opened last goes first. If questions went to whichever form was opened last, the
  // second would pass and the first would have no alert.
  for (MixedForm* const form : {&second, &first}) {
    form->Form().GetForm().GetEvents().EnterValue(form->Field(), u"7", xfa::ValueKind::kRaw);
    EXPECT_EQ(form->helpers.host.alerts, 1);
  }
}

TEST(FormDocument, SendsDataThatCanBeReadAlone) {
  MixedForm form("<field name='a'/>");
  CFDE_XMLDoc sent;
  ASSERT_TRUE(sent.LoadXML(CJXQ_WideString::FromUTF8(form.Form().SavePacket("data").value())));
  // The packet is sent without the xdp element around it, so it has to declare its namespace
  // itself.
  EXPECT_EQ(sent.GetRoot().GetFirstElement()->GetNamespaceURI(), u"http://www.xfa.org/schema/xfa-data/1.0/");
}

TEST(TextInput, TypesAtTheCaret) {
  xfa::TextInput line(u"ab", /*has_lines=*/false);
  // The caret starts at the end, so this puts it between "a" and "b".
  line.Press(37, false, false);  // left
  line.Type(U'\x1F600');
  // A field of one line ignores the return key.
  line.Type('\r');
  EXPECT_EQ(line.GetText(),
            u"a\xD83D\xDE00"
            u"b");
  // Backspace takes the whole character, both of its UTF-16 units, which leaves "ab" with the
  // caret behind "a".
  line.Type(8);
  // Selects the "a", which the "x" then replaces.
  line.Press(36, /*with_shift=*/true, false);  // home
  line.Type('x');
  EXPECT_EQ(line.GetText(), u"xb");
  // Replacing a selection is one step to undo: the first brings back "ab", the second the
  // character that backspace took.
  for (const char16_t* const text : {u"ab",
                                     u"a\xD83D\xDE00"
                                     u"b"}) {
    EXPECT_TRUE(line.Undo());
    EXPECT_EQ(line.GetText(), text);
  }
  while (line.Redo()) {
  }
  EXPECT_EQ(line.GetText(), u"xb");
  line.SelectAll();
  line.Type(8);
  EXPECT_EQ(line.GetText(), u"");
  // With nothing left to delete, the key reports that it did nothing.
  EXPECT_FALSE(line.Type(8));
}

}  // namespace
