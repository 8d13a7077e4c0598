/*
 * Writes a form's data and state as XML packets into the XFA entry of its PDF. The StoreForm
 * overloads lead from the application's document down to the XfaDocument, where the data are
 * stored first and the state after them, with a checksum over the stored template and data.
 * StorePacket copes with both shapes of the entry: one stream with all packets, or an array that
 * alternates names and streams.
 */
#include "xfa/application/store_form.h"

#include <optional>

#include "pdf/api/document_loader.h"
#include "pdf/core/filters/decode_stream.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/sdk/xfa_document.h"
#include "xfa/application/engine.h"
#include "xfa/application/pdf_packets.h"
#include "xfa/data/form_export.h"
#include "xfa/model/document.h"
#include "xfa/model/packet_checksum.h"
#include "xfa/xml/text_stream.h"
#include "xfa/xml/xml_tokens.h"
#include "xfa/xml/xml_tree.h"

namespace xfa {
namespace {

// Half open; begin == end marks a place to insert at.
struct Range {
  size_t begin = 0, end = 0;
};

// In bytes, from the "<" of its start tag to behind the ">" of its end tag. Without a packet of that name,
// the empty place before the end of the whole. Nothing for what is no XML.
std::optional<Range> FindPacket(std::string_view xml, CJXQ_WideView name) {
  // The parser counts in decoded characters while callers cut bytes, so positions go through
  // ToByteOffset.
  const CJXQ_TextStream stream(xml);
  CFDE_XMLSyntaxParser parser(stream.GetText());
  std::optional<size_t> begin;
  int depth = 0;
  for (XmlToken token; (token = parser.ParseNext()) != XmlToken::kEnd;) {
    if (token == XmlToken::kError) return std::nullopt;
    // Depth 1 is the root and depth 2 a packet, so an element of the same name deeper inside a
    // packet is not mistaken for one.
    if (token == XmlToken::kElementStart && ++depth == 2) {
      const CJXQ_WideView tag = parser.GetName();
      // Compares without the prefix: "xfa:datasets" is cut behind the colon at 3. Without a colon,
      // npos + 1 wraps to 0 and the whole name stays.
      if (tag.substr(tag.find(u':') + 1) == name) begin = stream.ToByteOffset(parser.GetTokenStart());
    }
    if (token != XmlToken::kElementEnd) continue;
    --depth;
    if (depth == 1 && begin) return Range{*begin, stream.ToByteOffset(parser.GetCharPosition())};
    // The root closes without a match, so the place is just before its end tag, and a new packet
    // still lands inside the root.
    if (depth == 0) {
      const size_t end = stream.ToByteOffset(parser.GetTokenStart());
      return Range{end, end};
    }
  }
  return std::nullopt;
}

CJXQPDF_Dictionary* FormDictionary(CJXQPDF_Document& pdf) {
  CJXQPDF_Dictionary* const root = pdf.GetRoot();
  return root ? root->GetDictObjectFor("AcroForm") : nullptr;
}

// The new dictionary replaces the old one, so a filter named there can't contradict the newly
// compressed bytes.
void SetText(CJXQPDF_Stream& stream, std::string_view text) {
  auto dictionary = NewPdfDictionary();
  dictionary->SetNameFor("Filter", "FlateDecode");
  stream.InitStream(FlateEncode(base::AsBytes(text)), std::move(dictionary));
  stream.MarkChanged();
}

// A packet in the midst of others, all in one stream.
bool ReplaceInStream(CJXQPDF_Stream& stream, std::string_view name, const std::string& packet) {
  std::string text(CJXQPDF_StreamReader(&stream).GetText());
  // These are the byte order marks of UTF-16. The new packet is UTF-8, so the text around it has
  // to be converted before the two are joined.
  if (text.starts_with("\xFE\xFF") || text.starts_with("\xFF\xFE"))
    text = std::string(CJXQ_TextStream(text).GetText().UTF8Encode());
  const std::optional<Range> place = FindPacket(text, CJXQ_WideString::FromUTF8(name));
  if (!place) return false;
  SetText(stream, text.replace(place->begin, place->end - place->begin, packet));
  return true;
}

}  // namespace

bool StorePacket(CJXQPDF_Document& pdf, std::string_view name, const std::string& xml) {
  CJXQPDF_Dictionary* const form = FormDictionary(pdf);
  if (!form) return false;
  if (CJXQPDF_Stream* const all = form->GetStreamFor("XFA")) return ReplaceInStream(*all, name, xml);
  CJXQPDF_Array* const packets = form->GetArrayFor("XFA");
  if (!packets) return false;
  // Names stand at even places, their streams right behind. The bound i + 1 leaves out a name at
  // the end without a partner, and copes with an empty array.
  for (size_t i = 0; i + 1 < packets->size(); i += 2) {
    CJXQPDF_Stream* const stream = packets->GetStreamAt(i + 1);
    if (!stream || std::string_view(packets->GetStringAt(i)) != name) continue;
    SetText(*stream, xml);
    return true;
  }
  // The last one only closes what the first has opened.
  CJXQPDF_Stream* const stream = pdf.AddIndirectObject(NewPdfStream());
  SetText(*stream, xml);
  // With three pairs, size is 6 and place is 4: the new pair takes 4 and 5, and the closing pair
  // moves to 6 and 7.
  const size_t place = packets->size() >= 2 ? packets->size() - 2 : packets->size();
  packets->InsertAt(place, NewPdfString(name));
  // A PDF stream has to be an indirect object, so the array gets a reference to it.
  packets->InsertAt(place + 1, NewPdfReference(&pdf, stream->GetObjNum()));
  packets->MarkChanged();
  return true;
}

bool StoreForm(XfaDocument& form, CJXQPDF_Document& pdf) {
  CXFA_Node* const datasets = form.GetPacket(u"datasets");
  const CFDE_XMLElement* const xml = datasets ? datasets->GetXmlElement() : nullptr;
  if (!xml) return false;
  if (CXFA_Node* const data = form.GetPacket(u"data")) MarkDataGroups(*data);
  if (!StorePacket(pdf, "datasets", SaveXMLNode(*xml).UTF8Encode())) return false;
  CXFA_Node* const state = form.GetPacket(u"form");
  if (!state) return true;

  // Read back only after the data have been stored, since the checksum has to cover the new data.
  const std::string packets = ReadXfaPackets(pdf);
  CXFA_ChecksumContext checksum;
  for (const CJXQ_WideView name : {u"template", u"datasets"}) {
    const std::optional<Range> place = FindPacket(packets, name);
    // From here on the data are already stored, so a failure to make the checksum only leaves out
    // the state and still counts as success. A packet that isn't there gives an empty range and
    // adds no bytes.
    if (!place) return true;
    checksum.HashRange(std::string_view(packets).substr(place->begin, place->end - place->begin));
  }
  std::string text = SaveFormXml(*state).UTF8Encode();
  constexpr std::string_view kTag = "<form";
  if (!text.starts_with(kTag)) return true;
  // Goes right behind the tag's name: "<form>" becomes "<form checksum="…">", and attributes that
  // follow keep their own leading space.
  text.insert(kTag.size(), " checksum=\"" + checksum.Finish() + "\"");
  return StorePacket(pdf, "form", text);
}

bool StoreForm(const CPDFXFA_Document& document) {
  const auto* const form = dynamic_cast<const FormDocument*>(document.GetDocView());
  // A view that is no FormDocument makes the cast null; that counts as unchanged, and the result
  // is true because there is nothing to store.
  const bool is_changed =
      form && (document.IsDynamic() ? document.IsDocumentChanged() : form->HasFollowedFields());
  return !is_changed || StoreForm(form->GetForm().GetXfaDocument(), document.GetPDFDocument());
}

bool StoreForm(const CVQZ_PDFDocument& document) {
  const CVQZ_PDFDocLoader* const loader =
      document.GetDocument() ? CVQZ_PDFDocLoader::Of(*document.GetDocument()) : nullptr;
  return !loader || StoreForm(*loader->GetXfaDocument());
}

}  // namespace xfa
