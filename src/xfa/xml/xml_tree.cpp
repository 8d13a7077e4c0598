/*
 * Builds, searches, changes and copies a tree of XML nodes. Every node is made by a Create method
 * of a document, which keeps it in nodes_; the links between nodes say only where it stands, so
 * unlinking frees nothing. Insertions end in InsertBefore or InsertChildNode, which take a node
 * out of its old place first. LoadXML runs a parser that reports to CFDE_XMLDOMParser, and this
 * hangs each new node below the current one. An instruction keeps its data as one string, which is
 * parsed again for each question or change.
 */
#include "xfa/xml/xml_tree.h"

#include <algorithm>

#include "base/number_text.h"

// The cast relies on type_, which is fixed at construction: whoever passes kElement must be a
// CFDE_XMLElement. The same holds for the two casts below.
CFDE_XMLElement* CFDE_XMLNode::AsElement() {
  return type_ == Type::kElement ? static_cast<CFDE_XMLElement*>(this) : nullptr;
}
CFDE_XMLText* CFDE_XMLNode::AsText() {
  return type_ == Type::kText || type_ == Type::kCData ? static_cast<CFDE_XMLText*>(this) : nullptr;
}
CFDE_XMLInstruction* CFDE_XMLNode::AsInstruction() {
  return type_ == Type::kInstruction ? static_cast<CFDE_XMLInstruction*>(this) : nullptr;
}

namespace {

// Begins with the node itself, so callers pass the first candidate and not the one before it.
CFDE_XMLElement* ElementFrom(CFDE_XMLNode* node) {
  while (node && node->GetType() != CFDE_XMLNode::Type::kElement) node = node->GetNextSibling();
  return node ? node->AsElement() : nullptr;
}

}  // namespace

CFDE_XMLElement* CFDE_XMLNode::GetFirstElement() const { return ElementFrom(first_child_); }
CFDE_XMLElement* CFDE_XMLNode::GetNextElement() const { return ElementFrom(next_); }

int CFDE_XMLNode::CountChildNodes() const {
  int count = 0;
  for (const CFDE_XMLNode* child = first_child_; child; child = child->next_) ++count;
  return count;
}

CFDE_XMLNode* CFDE_XMLNode::GetChildNode(int index) const {
  // Null for a negative index or one past the end; InsertChildNode relies on this to append.
  if (index < 0) return nullptr;
  CFDE_XMLNode* child = first_child_;
  while (child && index-- > 0) child = child->next_;
  return child;
}

int CFDE_XMLNode::GetChildNodeIndex(const CFDE_XMLNode& wanted) const {
  // Without this check the loop below would run off the end of the list for a node that is no
  // child.
  if (wanted.parent_ != this) return -1;
  int index = 0;
  for (const CFDE_XMLNode* child = first_child_; child != &wanted; child = child->next_) ++index;
  return index;
}

int CFDE_XMLNode::GetNodeLevel() const {
  int level = 0;
  for (const CFDE_XMLNode* node = parent_; node; node = node->parent_) ++level;
  return level;
}

CFDE_XMLNode* CFDE_XMLNode::GetPath(CJXQ_WideView path, bool qualified) {
  if (path.empty()) return nullptr;
  CFDE_XMLNode* start = this;
  // Steps that are no names lead to one node each.
  while (true) {
    const CJXQ_WideView step = path.substr(0, path.find(u'/'));
    // An empty step, as before the "/" in "/a", climbs to the top of the tree.
    if (step.empty()) {
      while (start->parent_) start = start->parent_;
    } else if (step == u"..") {
      start = start->parent_;
    } else if (step != u".") {
      break;
    }
    path.remove_prefix(std::min(step.size() + 1, path.size()));
    // A ".." above the top leaves start null and ends the search. A path made only of such steps,
    // like "..", returns the node reached.
    if (!start || path.empty()) return start;
  }
  const CJXQ_WideView name = path.substr(0, path.find(u'/'));
  const CJXQ_WideView rest = path.substr(std::min(name.size() + 1, path.size()));
  for (CFDE_XMLElement* child = start->GetFirstElement(); child; child = child->GetNextElement()) {
    if ((qualified ? CJXQ_WideView(child->GetTagName()) : child->GetLocalTagName()) != name) continue;
    if (rest.empty()) return child;
    // A match that leads nowhere is given up and the next sibling tried: for "a/b" with two "a",
    // of which only the second has a "b", that "b" is found.
    if (CFDE_XMLNode* found = child->GetPath(rest, qualified)) return found;
  }
  return nullptr;
}

void CFDE_XMLNode::InsertChildNode(CFDE_XMLNode& node, int index) {
  if (IsAtOrBelow(node)) return;
  // The node is taken out before the index is looked up, so the index counts the remaining
  // children. Moving a to 1 in a, b, c leaves b, c, finds c there and gives b, a, c.
  if (node.parent_) node.parent_->RemoveChildNode(node);
  InsertBefore(node, GetChildNode(index));
}

void CFDE_XMLNode::InsertBefore(CFDE_XMLNode& node, CFDE_XMLNode* before) {
  // A node cannot go before itself, since it would be unlinked by the time it served as the mark.
  // The mark must be a child of this node, and a node put below itself would close a ring.
  if (before == &node || (before && before->parent_ != this) || IsAtOrBelow(node)) return;
  if (node.parent_) node.parent_->RemoveChildNode(node);
  Link(node, before);
}

void CFDE_XMLNode::RemoveChildNode(CFDE_XMLNode& node) {
  if (node.parent_ == this) Unlink(node);
}

// Only the direct children are unlinked; each keeps its own subtree.
void CFDE_XMLNode::DeleteChildren() {
  while (first_child_) RemoveChildNode(*first_child_);
}

namespace {

CFDE_XMLNode& CloneXmlNode(const CFDE_XMLNode& original) {
  // The As methods are not const, so the const is cast away; the original is only read.
  auto& node = const_cast<CFDE_XMLNode&>(original);
  CFDE_XMLDoc& document = node.GetDocument();
  if (const CFDE_XMLText* text = node.AsText()) {
    const bool is_cdata = node.GetType() == CFDE_XMLNode::Type::kCData;
    return is_cdata ? document.CreateXmlCharData(text->GetText()) : document.CreateXmlText(text->GetText());
  }
  if (const CFDE_XMLInstruction* instruction = node.AsInstruction()) {
    return document.CreateXmlInstruction(instruction->GetTargetName(), instruction->GetAllData());
  }
  const CFDE_XMLElement* element = node.AsElement();
  // What is neither text, instruction nor element is a root, and its copy is a fragment.
  if (!element) return document.CreateFragment();
  CFDE_XMLElement& copy = document.CreateXmlElement(element->GetTagName());
  for (const XmlAttribute& attribute : element->GetAttributes())
    copy.SetString(attribute.name, attribute.value);
  return copy;
}

}  // namespace

CFDE_XMLNode* CFDE_XMLNode::Clone(bool recursive) const {
  CFDE_XMLNode& copy = CloneXmlNode(*this);
  if (!recursive) {
    // A flat copy of an element still gets its direct text, joined into one node: x, an element, y
    // become "xy". CDATA is left out, unlike in GetTextData.
    CJXQ_WideString text;
    for (CFDE_XMLNode* child = first_child_; child; child = child->next_) {
      if (child->type_ == Type::kText) text += child->AsText()->GetText();
    }
    if (CFDE_XMLElement* element = copy.AsElement()) element->SetTextData(text);
    return &copy;
  }
  // `parent` follows `node` through the copy.
  CFDE_XMLNode* parent = &copy;
  const CFDE_XMLNode* node = first_child_;
  // Walks the tree without recursion, so deep trees need no stack. At the top of the loop `parent`
  // is the copy of the parent of `node`.
  while (node) {
    CFDE_XMLNode& child = CloneXmlNode(*node);
    parent->InsertBefore(child, nullptr);
    if (node->first_child_) {
      parent = &child;
      node = node->first_child_;
      continue;
    }
    // Climbs to the nearest ancestor with a next sibling, and `parent` climbs along. Stopping at
    // this node keeps its own siblings out of the copy.
    while (node != this && !node->next_) {
      node = node->parent_;
      parent = parent->parent_ ? parent->parent_ : parent;
    }
    node = node == this ? nullptr : node->next_;
  }
  return &copy;
}

const XmlAttribute* XmlAttributes::Find(CJXQ_WideView name) const {
  const auto found = std::ranges::find_if(attributes_, [&](const XmlAttribute& a) { return a.name == name; });
  return found == attributes_.end() ? nullptr : &*found;
}

CJXQ_WideString XmlAttributes::GetString(CJXQ_WideView name, CJXQ_WideView default_text) const {
  const XmlAttribute* attribute = Find(name);
  return attribute ? attribute->value : CJXQ_WideString(default_text);
}

void XmlAttributes::SetString(CJXQ_WideView name, CJXQ_WideView value) {
  // Replacing in place keeps the order and leaves one entry for each name. The pointer from Find
  // holds only until the vector changes.
  if (const XmlAttribute* attribute = Find(name)) {
    const_cast<XmlAttribute*>(attribute)->value = value;
  } else {
    attributes_.push_back({name, value});
  }
}

int XmlAttributes::GetInteger(CJXQ_WideView name, int default_value) const {
  const XmlAttribute* attribute = Find(name);
  // The default stands in only for a missing attribute; one that is present is converted whatever
  // it holds.
  return attribute ? WideStringToInt(attribute->value) : default_value;
}

void XmlAttributes::SetInteger(CJXQ_WideView name, int value) { SetString(name, Int64ToWideText(value)); }

float XmlAttributes::GetFloat(CJXQ_WideView name, float default_value) const {
  const XmlAttribute* attribute = Find(name);
  return attribute ? WideStringToFloat(attribute->value) : default_value;
}

void XmlAttributes::SetFloat(CJXQ_WideView name, float value) {
  SetString(name, CJXQ_WideString::Format(u"%f", value));
}

void XmlAttributes::RemoveAttribute(CJXQ_WideView name) {
  if (const XmlAttribute* attribute = Find(name)) {
    attributes_.erase(attributes_.begin() + (attribute - attributes_.data()));
  }
}

CJXQ_WideView CFDE_XMLElement::GetLocalTagName() const {
  return CJXQ_WideView(tag_).substr(tag_.find(u':') + 1);  // npos + 1 is 0
}

CJXQ_WideView CFDE_XMLElement::GetNamespacePrefix() const {
  const size_t colon = tag_.find(u':');
  return colon == tag_.npos ? CJXQ_WideView() : CJXQ_WideView(tag_).substr(0, colon);
}

// The nearest declaration wins, so the search goes from this element upwards and stops at the
// first node that is no element. Prefix "x" looks for "xmlns:x", the empty prefix for "xmlns".
std::optional<CJXQ_WideString> CFDE_XMLElement::ResolveNamespacePrefix(CJXQ_WideView prefix) const {
  CJXQ_WideString declaration = u"xmlns";
  if (!prefix.empty()) (declaration += u':') += prefix;
  for (const CFDE_XMLNode* node = this; node; node = node->GetParent()) {
    const CFDE_XMLElement* element = const_cast<CFDE_XMLNode*>(node)->AsElement();
    if (!element) break;
    if (element->HasAttribute(declaration)) return element->GetString(declaration);
  }
  if (prefix.empty()) return CJXQ_WideString();
  return std::nullopt;
}

CJXQ_WideString CFDE_XMLElement::GetNamespaceURI() const {
  // Here an undeclared prefix and no namespace look the same: both give empty text. Use
  // ResolveNamespacePrefix to tell them apart.
  return ResolveNamespacePrefix(GetNamespacePrefix()).value_or(CJXQ_WideString());
}

CJXQ_WideString CFDE_XMLElement::GetTextData() const {
  CJXQ_WideString text;
  for (CFDE_XMLNode* child = GetFirstChild(); child; child = child->GetNextSibling()) {
    if (const CFDE_XMLText* part = child->AsText()) text += part->GetText();
  }
  return text;
}

void CFDE_XMLElement::SetTextData(CJXQ_WideView text) {
  if (!text.empty()) InsertBefore(GetDocument().CreateXmlText(text), nullptr);
}

void CFDE_XMLElement::ReplaceText(CJXQ_WideView text) {
  // The usual case makes no new node, so a script may write a value as often as it likes.
  CFDE_XMLNode* only = GetFirstChild();
  // Replaced nodes stay in the document until it ends, so a new one for each write would let it
  // grow. Empty text takes the other way and leaves no child; a lone CDATA node is replaced by
  // plain text.
  if (only && only == GetLastChild() && only->GetType() == Type::kText) {
    if (!text.empty()) return only->AsText()->SetText(text);
  }
  DeleteChildren();
  SetTextData(text);
}

namespace {

// Takes the next word or quoted text off the front.
CJXQ_WideString TakeDataItem(CJXQ_WideView& data) {
  CJXQ_WideView item;
  if (data.starts_with(u'"')) {
    data.remove_prefix(1);
    item = data.substr(0, data.find(u'"'));
  } else {
    item = data.substr(0, data.find_first_of(u" \t\r\n"));
  }
  // The one unit more is the closing quote or the blank. From "b c" this takes "b" and leaves "c".
  // An empty quoted item still moves on by both its quotes, so loops over the items end.
  data.remove_prefix(std::min(item.size() + 1, data.size()));
  return item;
}

void TrimDataFront(CJXQ_WideView& data) {
  data.remove_prefix(std::min(data.find_first_not_of(u" \t\r\n"), data.size()));
}

// Takes the pairs that stand first off the front.
XmlAttributes TakePairs(CJXQ_WideView& data) {
  XmlAttributes pairs;
  while (true) {
    TrimDataFront(data);
    // The attempt is made on a second view, and `data` moves only after a complete pair. From
    // a="1" b c it takes a and leaves b c, since no "=" follows b.
    CJXQ_WideView rest = data;
    size_t length = 0;
    while (length < rest.size() && IsXmlNameChar(rest[length], length == 0)) ++length;
    const CJXQ_WideView name = rest.substr(0, length);
    rest.remove_prefix(length);
    TrimDataFront(rest);
    if (name.empty() || !rest.starts_with(u'=')) return pairs;
    rest.remove_prefix(1);
    TrimDataFront(rest);
    if (!rest.starts_with(u'"') && !rest.starts_with(u'\'')) return pairs;
    const size_t end = rest.find(rest[0], 1);
    if (end == rest.npos) return pairs;
    // Values are taken as written, without resolving references. If a name comes twice, the last
    // value stays, in the place of the first.
    pairs.SetString(name, rest.substr(1, end - 1));
    data = rest.substr(end + 1);
  }
}

}  // namespace

XmlAttributes CFDE_XMLInstruction::GetPairs() const {
  CJXQ_WideView data = data_;
  return TakePairs(data);
}

template <class Change>
void CFDE_XMLInstruction::ChangePairs(Change change) {
  // `rest` looks into data_, so the new text is built apart and moved in at the end. All the
  // leading pairs are written anew, with one blank between them; what follows them is kept as it
  // was.
  CJXQ_WideView rest = data_;
  XmlAttributes pairs = TakePairs(rest);
  change(pairs);
  TrimDataFront(rest);
  CJXQ_WideString data;
  for (const auto& [name, value] : pairs.GetAttributes()) {
    // Double quotes are used unless the value holds one. A value with both kinds goes into single
    // quotes and loses its own single ones.
    const char16_t quote = value.find(u'"') == value.npos ? u'"' : u'\'';
    CJXQ_WideString text = value;
    text.Remove(quote);  // nothing could say that it does not end the value
    ((((data += name) += u'=') += quote) += text) += quote;
    data += u' ';
  }
  data += rest;
  if (rest.empty() && !data.empty()) data.pop_back();
  data_ = std::move(data);
}

void CFDE_XMLInstruction::SetString(CJXQ_WideView name, CJXQ_WideView value) {
  ChangePairs([&](XmlAttributes& pairs) { pairs.SetString(name, value); });
}
void CFDE_XMLInstruction::SetInteger(CJXQ_WideView name, int value) {
  ChangePairs([&](XmlAttributes& pairs) { pairs.SetInteger(name, value); });
}
void CFDE_XMLInstruction::SetFloat(CJXQ_WideView name, float value) {
  ChangePairs([&](XmlAttributes& pairs) { pairs.SetFloat(name, value); });
}
void CFDE_XMLInstruction::RemoveAttribute(CJXQ_WideView name) {
  ChangePairs([&](XmlAttributes& pairs) { pairs.RemoveAttribute(name); });
}

std::vector<CJXQ_WideString> CFDE_XMLInstruction::GetData() const {
  CJXQ_WideView data = data_;
  TakePairs(data);
  std::vector<CJXQ_WideString> items;
  // Trimming before each item is what TakeDataItem needs: at a blank it would return an empty
  // word.
  for (TrimDataFront(data); !data.empty(); TrimDataFront(data)) items.push_back(TakeDataItem(data));
  return items;
}

void CFDE_XMLInstruction::RemoveData(int index) {
  CJXQ_WideView rest = data_;
  TakePairs(rest);
  // Counts like GetData, behind the pairs. A negative index, or one beyond the last item, changes
  // nothing.
  for (TrimDataFront(rest); index >= 0 && !rest.empty(); TrimDataFront(rest), --index) {
    const size_t start = data_.size() - rest.size();
    TakeDataItem(rest);
    if (index > 0) continue;
    TrimDataFront(rest);
    // Offsets are counted from the end, as `rest` always reaches to it. In a="1" b c, item 0
    // starts at 9 - 3 = 6, and 9 - 1 - 6 = 2 units go: "b" and its blank. The views into data_ are
    // void after this, hence the return.
    data_.erase(start, data_.size() - rest.size() - start);
    return;
  }
}

void CFDE_XMLInstruction::AppendData(CJXQ_WideView item) {
  CJXQ_WideString text(item);
  text.Remove(u'"');  // nothing could say that it does not end the item
  // The quotes keep an item with blanks in one piece, and keep TakePairs from reading it as a
  // pair, since a quote begins no name.
  if (!data_.empty()) data_ += u' ';
  ((data_ += u'"') += text) += u'"';
}

template <class T>
T& CFDE_XMLDoc::Own(std::unique_ptr<T> node) {
  // Taken before the move empties the pointer. The vector may move its pointers as it grows, but
  // the nodes stay where they are, so references to them hold.
  T& result = *node;
  nodes_.push_back(std::move(node));
  return result;
}

// CreateFragment already stores into nodes_, so that member must stay declared before root_.
CFDE_XMLDoc::CFDE_XMLDoc() : root_(&CreateFragment()) {}

CFDE_XMLElement& CFDE_XMLDoc::CreateXmlElement(CJXQ_WideView tag) {
  return Own(std::make_unique<CFDE_XMLElement>(*this, tag));
}
CFDE_XMLText& CFDE_XMLDoc::CreateXmlText(CJXQ_WideView text) {
  return Own(std::make_unique<CFDE_XMLText>(*this, text, false));
}
CFDE_XMLText& CFDE_XMLDoc::CreateXmlCharData(CJXQ_WideView text) {
  return Own(std::make_unique<CFDE_XMLText>(*this, text, true));
}
CFDE_XMLInstruction& CFDE_XMLDoc::CreateXmlInstruction(CJXQ_WideView target, CJXQ_WideView data) {
  return Own(std::make_unique<CFDE_XMLInstruction>(*this, target, data));
}
CFDE_XMLNode& CFDE_XMLDoc::CreateFragment() {
  return Own(std::make_unique<CFDE_XMLNode>(*this, CFDE_XMLNode::Type::kRoot));
}

bool CFDE_XMLDoc::LoadXML(CJXQ_WideView text, CFDE_XMLNode& parent) {
  // New nodes go behind the children that `parent` already has, and belong to the document of
  // `parent`. They are linked as they are read, so a failure does not take them back.
  CFDE_XMLDOMParser builder(parent);
  return CFDE_XMLSAXParser(text, builder).DoParser() == 100;
}

void CFDE_XMLDOMParser::EnterTag(CJXQ_WideView name, size_t) {
  CFDE_XMLElement& element = parent_->GetDocument().CreateXmlElement(name);
  parent_->InsertBefore(element, nullptr);
  // From here on, attributes, text and children go to this element, until CloseTag climbs back to
  // its parent. The calls must come in pairs, or parent_ ends above the node where building began.
  parent_ = &element;
}
void CFDE_XMLDOMParser::AddAttribute(CJXQ_WideView name, CJXQ_WideView value) {
  // Needs an element as the current node, so attributes must come after EnterTag.
  parent_->AsElement()->SetString(name, value);
}
void CFDE_XMLDOMParser::CloseTag(size_t) { parent_ = parent_->GetParent(); }
void CFDE_XMLDOMParser::AddText(CJXQ_WideView text, bool is_cdata) {
  // Text can be empty when it held only unknown references, and then needs no node. Empty CDATA is
  // kept, as it is markup of its own.
  if (text.empty() && !is_cdata) return;
  CFDE_XMLDoc& document = parent_->GetDocument();
  parent_->InsertBefore(is_cdata ? document.CreateXmlCharData(text) : document.CreateXmlText(text), nullptr);
}
void CFDE_XMLDOMParser::AddInstruction(CJXQ_WideView target, CJXQ_WideView data) {
  parent_->InsertBefore(parent_->GetDocument().CreateXmlInstruction(target, data), nullptr);
}
