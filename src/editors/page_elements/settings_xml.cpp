/*
 * Builds the XML as one growing string. Element leaves its start tag open for attributes, and
 * whatever comes next closes it as an empty element, so elements stand side by side under the root
 * and nest only if Markup brings them in ready-made.
 */
#include "editors/page_elements/settings_xml.h"

#include <cstdio>

#include "base/byte_string.h"
#include "base/wide_string.h"

namespace editors {

// Works byte by byte: in UTF-8 the bytes of longer characters are all 0x80 or above, so none is
// mistaken for one of these five.
std::string EscapeXmlText(std::string_view utf8) {
  std::string text;
  for (const char byte : utf8) {
    switch (byte) {
      case '"':
        text += "&quot;";
        break;
      case '&':
        text += "&amp;";
        break;
      case '\'':
        text += "&apos;";
        break;
      case '<':
        text += "&lt;";
        break;
      case '>':
        text += "&gt;";
        break;
      default:
        text += byte;
    }
  }
  return text;
}

SettingsXml::SettingsXml(std::string_view root) : root_(root) {
  text_ = "<?xml version=\"1.0\" encoding=\"UTF-8\" ?><" + root_ + " version = \"8.0\">";
}

void SettingsXml::CloseElement() {
  if (is_open_) text_ += "/>";
  is_open_ = false;
}

SettingsXml& SettingsXml::Element(std::string_view name) {
  CloseElement();
  text_ += "<" + std::string(name);
  is_open_ = true;
  return *this;
}

// Call this only while an element is open; after Text or Markup the attribute would land in the
// text.
SettingsXml& SettingsXml::Attribute(std::string_view name, std::string_view value) {
  text_ += " " + std::string(name) + "=\"" + EscapeXmlText(value) + "\"";
  return *this;
}

SettingsXml& SettingsXml::Attribute(std::string_view name, float value) {
  char digits[32];
  // %g keeps six significant digits and drops trailing zeros, so 12.0 is written as 12.
  std::snprintf(digits, sizeof digits, "%g", static_cast<double>(value));
  return Attribute(name, std::string_view(digits));
}

SettingsXml& SettingsXml::Attribute(std::string_view name, int value) {
  return Attribute(name, std::string_view(std::to_string(value)));
}

SettingsXml& SettingsXml::Text(std::u16string_view text) {
  return Markup(EscapeXmlText(CJXQ_WideString(text).UTF8Encode()));
}

SettingsXml& SettingsXml::Markup(std::string_view markup) {
  CloseElement();
  text_ += markup;
  return *this;
}

std::string SettingsXml::Finish() {
  CloseElement();
  return text_ + "</" + root_ + ">";
}

}  // namespace editors
