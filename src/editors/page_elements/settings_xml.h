#pragma once

// The settings of an element as XML, which travels with it in the file.

#include <string>
#include <string_view>

namespace editors {

std::string EscapeXmlText(std::string_view utf8);

class SettingsXml {
 public:
  explicit SettingsXml(std::string_view root);

  // An empty element is open until the next one, or until text follows it.
  SettingsXml& Element(std::string_view name);
  SettingsXml& Attribute(std::string_view name, std::string_view value);
  SettingsXml& Attribute(std::string_view name, const char* value) {
    return Attribute(name, std::string_view(value));
  }
  SettingsXml& Attribute(std::string_view name, float value);
  SettingsXml& Attribute(std::string_view name, int value);
  SettingsXml& Text(std::u16string_view text);
  SettingsXml& Markup(std::string_view markup);  // as it is

  std::string Finish();

 private:
  void CloseElement();

  const std::string root_;
  std::string text_;
  bool is_open_ = false;
};

}  // namespace editors
