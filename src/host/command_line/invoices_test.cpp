/*
 * Builds one form of invoices in several ways of calculating, fills it by playing clicks and
 * typing through the program, and compares the totals read back as text. FieldsOf lays out the
 * fields and their scripts, and both the document and the typed events come from that list, so
 * names and order agree. Each form runs once with decimal points and once with decimal commas.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <iterator>

#include "testing/files.h"
#include "testing/pdf_builder.h"

namespace {

// Two rows of a quantity and a price, as they are typed, and the total with 7 % tax, as it is shown. It alone
// has a "=" in the place of the currency.
constexpr struct {
  // The first invoice gives 9 * 22.36 + 4 * 3.15 = 213.84, with tax 228.8088, shown as 228.81. An
  // empty string is a field that nobody types in; in the fifth invoice a price of 5 without a
  // quantity must add nothing.
  const char *quantity[2], *price[2], *total;
} kInvoices[] = {
    {{"9", "4"}, {"22.36", "3.15"}, "=228.81"},   {{"2", "4"}, {"50", "25"}, "=214.00"},
    {{"3", "1"}, {"-19.99", "100.10"}, "=42.94"}, {{"7", ""}, {"0.07", ""}, "=0.52"},
    {{"1", ""}, {"-1234.56", "5"}, "-=1,320.98"}, {{"2", "1"}, {"5", "-10"}, "=0.00"},
};

// How a form calculates. "#" is the number of the invoice, "@" the row.
struct FormOfInvoices {
  // Apart from the name in "what", these are scripts, which FieldsOf turns into those of one
  // invoice and row.
  std::string what, line, sum, tax, total;
  // Ends the content type of the scripts in the template. Empty stands for a form without XFA,
  // whose scripts are actions of PDF fields.
  std::string xfa_language = "";
  // Counts for XFA alone: the fields then also exist as PDF widgets.
  bool is_static = false;
};

std::string With(std::string text, const std::string& mark, const std::string& replacement) {
  // The search goes on behind the inserted text, so a replacement may itself contain the mark. The
  // mark must not be empty, since that would be found without end.
  for (size_t at = 0; (at = text.find(mark, at)) != text.npos; at += replacement.size())
    text.replace(at, mark.size(), replacement);
  return text;
}

struct InvoiceField {
  std::string name, script, typed;
};

// Nine fields for each invoice: quantity, price and amount of row a, the same of row b, then sum,
// tax and total. A script reads only fields that come before its own, and BuildInvoices relies on
// this for the calculation order.
std::vector<InvoiceField> FieldsOf(const FormOfInvoices& form) {
  std::vector<InvoiceField> fields;
  for (size_t i = 0; i < std::size(kInvoices); ++i) {
    const std::string number = std::to_string(i);
    for (const int row : {0, 1}) {
      // Indexes the literal by row: invoice 3 has the places "3a" and "3b".
      const std::string place = number + "ab"[row];
      fields.push_back({"q" + place, "", kInvoices[i].quantity[row]});
      fields.push_back({"p" + place, "", kInvoices[i].price[row]});
      fields.push_back({"l" + place, With(With(form.line, "#", number), "@", row ? "b" : "a"), ""});
    }
    for (const auto& [name, script] : {std::pair("s", form.sum), {"x", form.tax}, {"t", form.total}})
      fields.push_back({name + number, With(script, "#", number), ""});
  }
  return fields;
}

// Writes the fields as PDF widgets, as an XFA template, or as both for a static XFA form. The
// comma decides the number format of the PDF actions and the locale of the template.
std::string BuildInvoices(const FormOfInvoices& form, bool has_comma) {
  constexpr int kRowHeight = 12;
  test::PdfBuilder pdf;
  const bool is_xfa = !form.xfa_language.empty();
  std::string packets, widgets, calculated;
  const std::vector<InvoiceField> fields = FieldsOf(form);
  const int height = kRowHeight * static_cast<int>(fields.size());
  // Starts at the top edge and goes down by a row at a time, so the fields read from top to bottom
  // in list order and the last one ends at 0.
  for (int bottom = height; const InvoiceField& field : fields) {
    bottom -= kRowHeight;
    const std::string sign = field.name[0] == 't' ? "=" : "$";
    // The second argument picks the separators: 0 writes 1,234.56 and 2 writes 1.234,56.
    const std::string format =
        std::string("(2, ") + (has_comma ? "2" : "0") + ", 0, 0, '" + sign + "', true)";
    // The script is put into the XML unescaped, so it must not hold "<" or "&".
    packets += "<field name='" + field.name +
               "' w='99pt' h='12pt'><ui><numericEdit/></ui><value><decimal/></value>"
               "<format><picture>num{" +
               sign + "z,zzz,zz9.99}</picture></format><calculate><script contentType='application/" +
               form.xfa_language + "'>" + field.script + "</script></calculate></field>";
    // A dynamic form has no widgets at all; its page stays empty until the template is laid out.
    if (is_xfa && !form.is_static) continue;
    // In a static form the widget's name has to be the path of the field in the template, whose
    // subform is "f".
    const std::string name = is_xfa ? "f[0]." + field.name + "[0]" : field.name;
    // The script becomes a PDF string unescaped, so its parentheses must balance.
    const auto action = [](const std::string& script) { return "<</S/JavaScript/JS(" + script + ")>>"; };
    const std::string actions = is_xfa ? ""
                                       : "/AA<</F" + action("AFNumber_Format" + format) + "/K" +
                                             action("AFNumber_Keystroke" + format) +
                                             (field.script.empty() ? "" : "/C" + action(field.script)) + ">>";
    const std::string widget = pdf.Add("<</Subtype/Widget/FT/Tx/F 4/DA(/Helv 8 Tf)/T(" + name + ")/Rect[0 " +
                                       std::to_string(bottom) + " 99 " + std::to_string(bottom + kRowHeight) +
                                       "]" + actions + ">>") +
                               " ";
    widgets += widget;
    // /CO is the order of calculation. As amounts come before sums and sums before taxes and
    // totals, one pass brings all of them up to date.
    if (!is_xfa && !field.script.empty()) calculated += widget;
  }
  // /DR has to define /Helv, which the /DA of each widget names.
  std::string form_entries = "/Fields[" + widgets + "]/CO[" + calculated + "]/DR<</Font<</Helv " +
                             pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>") + ">>>>";
  if (is_xfa) {
    const std::string size = std::to_string(height) + "pt";
    form_entries +=
        "/XFA " + pdf.AddStream("",
                                "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'><template "
                                "xmlns='http://www.xfa.org/schema/xfa-template/3.3/'><subform "
                                "name='f' layout='tb' locale='" +
                                    std::string(has_comma ? "de_DE" : "en_US") +
                                    "'><pageSet><pageArea><contentArea w='99pt' h='" + size +
                                    "'/><medium short='99pt' long='" + size + "'/></pageArea></pageSet>" +
                                    packets + "</subform></template></xdp:xdp>");
  }
  pdf.AddPage("", "/MediaBox[0 0 99 " + std::to_string(height) + "]/Annots[" + widgets + "]");
  pdf.AddToCatalog((is_xfa && !form.is_static ? "/NeedsRendering true" : "") +
                   ("/AcroForm<<" + form_entries) + ">>");
  return pdf.Build();
}

TEST(Invoices, HaveTheRightTotalsHoweverTheyAddUp) {
  const std::string tax = "event.value = getField('s#').value * 0.07";
  const FormOfInvoices simple = {"simple calculations", "AFSimple_Calculate('PRD', ['q#@', 'p#@'])",
                                 "AFSimple_Calculate('SUM', ['l#a', 'l#b'])", tax,
                                 "AFSimple_Calculate('SUM', ['s#', 'x#'])"};
  const FormOfInvoices values = {"values of fields",
                                 "event.value = getField('q#@').value * getField('p#@').value",
                                 "event.value = getField('l#a').value + getField('l#b').value", tax,
                                 "event.value = getField('s#').value + getField('x#').value"};
  // "|| 0" is for rows left blank: parseFloat of an empty string is NaN, which would spoil the
  // whole invoice. Number gives 0 for it.
  const FormOfInvoices read = {
      "parseFloat and Number",
      "event.value = parseFloat(getField('q#@').value || 0) * parseFloat(getField('p#@').value || 0)",
      "event.value = Number(getField('l#a').value) + Number(getField('l#b').value)", tax,
      "event.value = parseFloat(getField('s#').value) + Number(getField('x#').value)"};
  FormOfInvoices formcalc = {"FormCalc", "q#@ * p#@", "Sum(l#a, l#b)", "s# * 0.07", "s# + x#", "x-formcalc"};
  FormOfInvoices javascript = {"JavaScript of XFA",
                               "this.rawValue = q#@.rawValue * p#@.rawValue",
                               "this.rawValue = l#a.rawValue + l#b.rawValue",
                               "this.rawValue = s#.rawValue * 0.07",
                               "this.rawValue = s#.rawValue + x#.rawValue",
                               "x-javascript"};
  std::vector<FormOfInvoices> forms = {simple, values, read, formcalc, javascript};
  // The vector already holds copies of both as dynamic forms, so changing them here adds static
  // variants and leaves those alone.
  formcalc.is_static = javascript.is_static = true;
  forms.insert(forms.end(), {formcalc, javascript});

  const test::ScratchFolder folder;
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  for (const FormOfInvoices& form : forms) {
    for (const bool has_comma : {false, true}) {
      SCOPED_TRACE(form.what + (form.is_static ? " below PDF fields" : "") + (has_comma ? ", comma" : ""));
      std::string events;
      for (const InvoiceField& field : FieldsOf(form)) {
        // A field left blank gets no events, so it is never clicked either.
        if (field.typed.empty()) continue;
        const std::string name = form.xfa_language.empty() ? field.name : "f[0]." + field.name + "[0]";
        events += "{\"do\": \"click\", \"field\": \"" + name + "\"}\n{\"do\": \"type\", \"text\": \"" +
                  (has_comma ? With(field.typed, ".", ",") : field.typed) + "\"}\n";
      }
      test::WriteFile(folder.Path("invoices.pdf"), BuildInvoices(form, has_comma));
      // No other click follows the last typed field, so its text needs a commit of its own.
      test::WriteFile(folder.Path("events"), events + "{\"do\": \"commit\"}\n");
      ASSERT_EQ(test::RunCommand(run + "play invoices.pdf events filled.pdf").status, 0);
      std::string totals;
      for (const auto& invoice : kInvoices) totals += invoice.total + std::string("\n");
      // Swaps the separators by way of a blank, as a direct second replacement would undo the
      // first: "1,320.98" becomes "1 320.98", "1 320,98" and then "1.320,98".
      if (has_comma) totals = With(With(With(totals, ",", " "), ".", ","), " ", ".");
      // The "=" picks out the totals, which come in the order of the invoices.
      EXPECT_EQ(test::RunCommand(run + "text filled.pdf | grep =").output, totals);
    }
  }
}

}  // namespace
