/*
 * Joins the XML of a form from the "XFA" entry of the PDF's "AcroForm" dictionary, which is either
 * one stream or an array of streams in order. The text is empty if the dictionary or the entry is
 * absent.
 */
#include "xfa/application/pdf_packets.h"

#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object.h"
#include "pdf/core/objects/stream_reader.h"

std::string ReadXfaPackets(CJXQPDF_Document& document) {
  const CJXQPDF_Dictionary* root = document.GetRoot();
  const CJXQPDF_Dictionary* form = root ? root->GetDictObjectFor("AcroForm") : nullptr;
  if (!form) return {};
  std::string xml;
  if (const CJXQPDF_Array* packets = form->GetArrayFor("XFA")) {
    // Names stand between the streams.
    for (size_t i = 0; i < packets->size(); ++i) {
      if (const CJXQPDF_Stream* packet = packets->GetStreamAt(i))
        xml += CJXQPDF_StreamReader(packet).GetText();
    }
  } else if (const CJXQPDF_Stream* packet = form->GetStreamFor("XFA")) {
    xml = CJXQPDF_StreamReader(packet).GetText();
  }
  return xml;
}
