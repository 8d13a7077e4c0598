#pragma once

// XML as a tree. The document owns all nodes until it goes: what is removed is only unlinked and may be put
// elsewhere, also into another document that ends no later.

#include <memory>
#include <optional>
#include <vector>

#include "base/pause.h"
#include "base/wide_string.h"
#include "xfa/xml/text_stream.h"
#include "xfa/xml/tree_links.h"
#include "xfa/xml/xml_parser.h"

class CFDE_XMLDoc;
class CFDE_XMLElement;
class CFDE_XMLInstruction;
class CFDE_XMLText;

class CFDE_XMLNode : public xfa::TreeLinks<CFDE_XMLNode> {
 public:
  enum class Type { kRoot, kInstruction, kElement, kText, kCData };

  CFDE_XMLNode(CFDE_XMLDoc& document, Type type) : document_(document), type_(type) {}
  CFDE_XMLNode(const CFDE_XMLNode&) = delete;
  CFDE_XMLNode& operator=(const CFDE_XMLNode&) = delete;
  virtual ~CFDE_XMLNode() = default;

  Type GetType() const { return type_; }
  CFDE_XMLDoc& GetDocument() const { return document_; }
  // Returns null for other types.
  CFDE_XMLElement* AsElement();
  CFDE_XMLText* AsText();  // also CDATA
  CFDE_XMLInstruction* AsInstruction();

  CFDE_XMLElement* GetFirstElement() const;  // among the children
  CFDE_XMLElement* GetNextElement() const;   // among the siblings
  int CountChildNodes() const;
  CFDE_XMLNode* GetChildNode(int index) const;
  int GetChildNodeIndex(const CFDE_XMLNode& child) const;  // -1 if it is no child
  int GetNodeLevel() const;                                // the number of ancestors
  // "a/b", "/a", "../a". Names count with their prefixes if `qualified`.
  CFDE_XMLNode* GetPath(CJXQ_WideView path, bool qualified = true);

  // Each takes the node from where it was, and does nothing if this one lies in it. An index beyond the end,
  // or negative, appends.
  void InsertChildNode(CFDE_XMLNode& node, int index = -1);
  void InsertBefore(CFDE_XMLNode& node, CFDE_XMLNode* before);  // null: at the end
  void RemoveChildNode(CFDE_XMLNode& node);
  void DeleteChildren();

  // The copy has no parent, and belongs to the same document.
  CFDE_XMLNode* Clone(bool recursive) const;

 private:
  CFDE_XMLDoc& document_;
  const Type type_;
};

struct XmlAttribute {
  CJXQ_WideString name, value;  // with the prefix
};

// The attributes of elements, and of instructions that have some.
class XmlAttributes {
 public:
  const std::vector<XmlAttribute>& GetAttributes() const { return attributes_; }
  int CountAttributes() const { return static_cast<int>(attributes_.size()); }
  bool HasAttribute(CJXQ_WideView name) const { return Find(name); }
  CJXQ_WideString GetString(CJXQ_WideView name, CJXQ_WideView default_text = {}) const;
  void SetString(CJXQ_WideView name, CJXQ_WideView value);  // keeps its place
  int GetInteger(CJXQ_WideView name, int default_value = 0) const;
  void SetInteger(CJXQ_WideView name, int value);
  float GetFloat(CJXQ_WideView name, float default_value = 0) const;
  void SetFloat(CJXQ_WideView name, float value);
  void RemoveAttribute(CJXQ_WideView name);

 private:
  const XmlAttribute* Find(CJXQ_WideView name) const;

  std::vector<XmlAttribute> attributes_;
};

class CFDE_XMLElement final : public CFDE_XMLNode, public XmlAttributes {
 public:
  CFDE_XMLElement(CFDE_XMLDoc& document, CJXQ_WideView tag)
      : CFDE_XMLNode(document, Type::kElement), tag_(tag) {}

  const CJXQ_WideString& GetTagName() const { return tag_; }
  void SetTagName(CJXQ_WideView tag) { tag_ = tag; }
  CJXQ_WideView GetLocalTagName() const;
  CJXQ_WideView GetNamespacePrefix() const;  // empty without one
  CJXQ_WideString GetNamespaceURI() const;
  // Returns nothing for a prefix that is not declared; the empty prefix need not be.
  std::optional<CJXQ_WideString> ResolveNamespacePrefix(CJXQ_WideView prefix) const;

  CJXQ_WideString GetTextData() const;   // of all text and CDATA children
  void SetTextData(CJXQ_WideView text);  // appends it; see ReplaceText
  void ReplaceText(CJXQ_WideView text);  // all children give way to it

 private:
  CJXQ_WideString tag_;
};

class CFDE_XMLText final : public CFDE_XMLNode {
 public:
  CFDE_XMLText(CFDE_XMLDoc& document, CJXQ_WideView text, bool is_cdata)
      : CFDE_XMLNode(document, is_cdata ? Type::kCData : Type::kText), text_(text) {}

  const CJXQ_WideString& GetText() const { return text_; }
  void SetText(CJXQ_WideView text) { text_ = text; }

 private:
  CJXQ_WideString text_;
};

// "<?target key="value" and more?>". What follows the target is kept as it was written.
class CFDE_XMLInstruction final : public CFDE_XMLNode {
 public:
  CFDE_XMLInstruction(CFDE_XMLDoc& document, CJXQ_WideView target, CJXQ_WideView data)
      : CFDE_XMLNode(document, Type::kInstruction), target_(target), data_(data) {}

  const CJXQ_WideString& GetTargetName() const { return target_; }
  const CJXQ_WideString& GetAllData() const { return data_; }
  // The pairs that stand first, and the words or quoted texts behind them.
  XmlAttributes GetPairs() const;
  // These change one pair, or add it behind the others.
  void SetString(CJXQ_WideView name, CJXQ_WideView value);
  void SetInteger(CJXQ_WideView name, int value);
  void SetFloat(CJXQ_WideView name, float value);
  void RemoveAttribute(CJXQ_WideView name);
  std::vector<CJXQ_WideString> GetData() const;
  void AppendData(CJXQ_WideView item);
  void RemoveData(int index);  // of GetData

 private:
  template <class Change>
  void ChangePairs(Change change);

  CJXQ_WideString target_, data_;
};

class CFDE_XMLDoc {
 public:
  CFDE_XMLDoc();
  CFDE_XMLDoc(const CFDE_XMLDoc&) = delete;
  CFDE_XMLDoc& operator=(const CFDE_XMLDoc&) = delete;

  CFDE_XMLNode& GetRoot() { return *root_; }

  // Each without a parent.
  CFDE_XMLElement& CreateXmlElement(CJXQ_WideView tag);
  CFDE_XMLText& CreateXmlText(CJXQ_WideView text);
  CFDE_XMLText& CreateXmlCharData(CJXQ_WideView text);
  CFDE_XMLInstruction& CreateXmlInstruction(CJXQ_WideView target, CJXQ_WideView data = {});
  CFDE_XMLNode& CreateFragment();  // to hold what a parse gives

  // Reads the whole text below `parent`. False when it is no XML; what stood before the error is there.
  bool LoadXML(CJXQ_WideView text, CFDE_XMLNode& parent);
  bool LoadXML(CJXQ_WideView text) { return LoadXML(text, GetRoot()); }

  // Writes all below the root, with a declaration that names the encoding.
  bool SaveXML(IJXQ_StreamWrite& stream, xfa::CodePage code_page = xfa::CodePage::kUtf8,
               bool byte_order_mark = false);

 private:
  template <class T>
  T& Own(std::unique_ptr<T> node);

  std::vector<std::unique_ptr<CFDE_XMLNode>> nodes_;
  CFDE_XMLNode* root_;
};

// Builds nodes below a parent as a parser reads them.
class CFDE_XMLDOMParser : public XmlSaxHandler {
 public:
  explicit CFDE_XMLDOMParser(CFDE_XMLNode& parent) : parent_(&parent) {}

  void EnterTag(CJXQ_WideView name, size_t position) override;
  void AddAttribute(CJXQ_WideView name, CJXQ_WideView value) override;
  void CloseTag(size_t position) override;
  void AddText(CJXQ_WideView text, bool is_cdata) override;
  void AddInstruction(CJXQ_WideView target, CJXQ_WideView data) override;

 protected:
  CFDE_XMLNode& GetCurrent() const { return *parent_; }

 private:
  CFDE_XMLNode* parent_;
};

// The markup of a node and of all below it. Reading it gives the same tree again.
void SaveXMLNode(CJXQ_TextSink& sink, const CFDE_XMLNode& node);
CJXQ_WideString SaveXMLNode(const CFDE_XMLNode& node);
