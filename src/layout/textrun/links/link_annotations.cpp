// Puts link annotations around the text that they cover.

#include <algorithm>

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/ink/element_ink.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/links/link_steps.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

constexpr float kNearlyAll = 0.9f;

// ---- Which annotation, and how it stands in a link

// An element with nothing in it but a link annotation.
bool IsLinkAnnotation(const Element& element) {
  return element.Is(StructureType::kAnnotation) && element.IsLeaf() && Content(element).size() == 1 &&
         IsLinkAnnotationItself(*Content(element)[0]);
}

// One that decorates the line without a look of its own.
bool IsLinkDecoration(const Element& mark) {
  return IsLinkAnnotation(mark) && (HasCode(mark, attr::kDecoration, Decoration::kSolid) ||
                                    HasCode(mark, attr::kDecoration, Decoration::kNone));
}

void ClaimAnnotation(Element& annotation) {
  annotation.RemoveAttr(attr::kDecoration);
  annotation.SetAttr(attr::kPlacement, Placement::kBackground);
}

// Compares pointers, not contents, and keeps the order of what stays. Elements that leave the list
// are not retired here.
void Drop(StructureList& list, const StructureList& gone) {
  std::erase_if(list, [&](const Element* element) { return std::ranges::find(gone, element) != gone.end(); });
}

// In the place of the first part. The annotations come before what they cover.
Element& MakeLink(LineEdit& line, StructureList annotations, StructureList parts) {
  // The two lists are sorted apart, because one sort over all would mix annotations with the text
  // they cover.
  SortElementsByOrientation(annotations, line.frame, kLineStart);
  SortElementsByOrientation(parts, line.frame, kLineStart);
  StructureList members = annotations;
  members.insert(members.end(), parts.begin(), parts.end());
  Element& link = NewGroup(line.context(), StructureType::kLink, members, ContentsKind::kDecorated,
                           line.element.GetOrientation());
  // The first child that is among the parts gives up its place to the link. Children a, b, c with
  // parts b and c become a, link, c here, and a, link after the drops below.
  const auto place = std::ranges::find_first_of(line.children, parts);
  if (place != line.children.end()) {
    *place = &link;
  } else {
    // Without parts among the children the link goes to the end, so the line has to be sorted
    // afterwards.
    line.children.push_back(&link);
  }
  // Must come after the link is in place, since this removes the parts that marked it. An
  // annotation may stand in either list: LinkPicturesBelow brings one from the children,
  // LinkDecorationsByCover from the decorations.
  Drop(line.children, members);
  Drop(line.decorations, members);
  return link;
}

// Adds to a link that has children; a leaf first gets a span for what it holds. The annotations come first,
// then all else as it is read.
void AddToLink(LineEdit& line, Element& link, const StructureList& annotations, const StructureList& parts) {
  StructureList members = annotations;
  if (link.IsLeaf()) {
    members.push_back(&NewLeaf(line.context(), StructureType::kSpan, TakeContentElements(link),
                               link.GetContentsKind(), link.GetOrientation()));
  } else {
    const StructureList own = TakeChildren(link);
    members.insert(members.end(), own.begin(), own.end());
  }
  members.insert(members.end(), parts.begin(), parts.end());
  SortElementsByOrientation(members, line.frame, kLineStart);
  // A stable partition keeps the order of the sort within both groups. Sorted as text, annotation,
  // text, the members become annotation, text, text.
  std::ranges::stable_partition(members,
                                [](const Element* part) { return part->Is(StructureType::kAnnotation); });
  link.GetContents().SetStructureChildren(std::move(members), ContentsKind::kDecorated,
                                          link.GetOrientation());
  link.SetRect({});
  // The link keeps its own place in the line. Parts are dropped from the children and annotations
  // from the decorations, so each has to be passed in the right list.
  Drop(line.children, parts);
  Drop(line.decorations, annotations);
}

// ---- Text that looks like a link

// Text in a colour that has any blue, so that white and grey pass too, but black, red and green do not. Other
// text may stand before it, but none behind it.
bool IsLinkColored(const Element& span) {
  constexpr Argb kMostlyOpaque = 210;
  bool is_colored = false;
  for (const CJXQDFLR_ContentElement* element : Content(span)) {
    if (!element->IsText() || !element->link()) continue;
    const std::optional<Argb> color = GetTextFillColor(*element->link());
    // The top byte is alpha and the lowest is blue. 0xFF0000FF passes, 0xFFFF0000 has no blue, and
    // 0x800000FF is too transparent with an alpha of 128.
    const bool is_blue = color && *color >> 24 > kMostlyOpaque && (*color & 0xFF) > 0;
    // Black then blue ends as true, blue then black stops here, and a span without any text stays
    // false.
    if (is_colored && !is_blue) return false;
    is_colored = is_blue;
  }
  return is_colored;
}

CJXQDFLR_FloatRange Shrunk(const CJXQDFLR_FloatRange& range, float share) {
  return range.Deflate(share * range.Length(), share * range.Length());
}
CJXQDFLR_Rect Shrunk(const CJXQDFLR_Rect& box, float share) {
  return CJXQDFLR_Rect::FromRanges(Axis::X, Shrunk(box.Horizontal(), share), Shrunk(box.Vertical(), share));
}

// By an underline that ends where the annotation does.
bool IsUnderlinedInLink(const LineEdit& line, const Element& span, const CJXQDFLR_Rect& annotation) {
  // Both tests forgive a twentieth at each end. With an annotation from 50 to 100, an underline
  // from 48 to 102 is cut to 50.7 to 99.3 and fits, while one under a whole sentence does not.
  constexpr float kAtEachEnd = 0.05f;
  const CJXQDFLR_FloatRange covered = line.frame.Along(annotation);
  const CJXQDFLR_FloatRange text =
      Shrunk(line.frame.Along(BoxOf(span, line.frame, Measure::kFontClipped)), kAtEachEnd);
  return std::ranges::any_of(line.decorations, [&](const Element* mark) {
    if (!mark->Is(StructureType::kDecoration) || mark->GetContents().Count() != 1 ||
        !HasCode(*mark, attr::kDecoration, Decoration::kUnderline)) {
      return false;
    }
    const CJXQDFLR_FloatRange underline = line.Along(*mark);
    // The underline may be shorter than the annotation, as long as it still runs under all but the
    // ends of the text.
    return covered.Contains(Shrunk(underline, kAtEachEnd)) && underline.Contains(text);
  });
}

// The first children in a row that pass and lie below the annotation.
template <class Test>
StructureList FindRunBelow(const LineEdit& line, const CJXQDFLR_Rect& annotation, Test test) {
  const CJXQDFLR_FloatRange covered = line.frame.Along(annotation);
  StructureList found;
  CJXQDFLR_Rect box;
  for (Element* child : line.children) {
    const bool may_count = !child->Is(StructureType::kLink) &&
                           child->GetContentsKind() == ContentsKind::kTextRun &&
                           FloatRangesOverlapByRatio(covered, line.Along(*child), kNearlyAll);
    // Children that cannot count are skipped until the run has begun; after that the first of them
    // ends it.
    if (!may_count) {
      if (!found.empty()) break;
      continue;
    }
    const CJXQDFLR_Rect own = BoxOf(*child, line.frame);
    // A child that lies below but fails the test ends the search, even as the first one, so a
    // black word before blue ones gives no run. The overlap check waits for a second child, as the
    // box is still empty for the first.
    if ((!found.empty() && !own.OverlapIsMarginal(box)) || !test(*child)) break;
    found.push_back(child);
    box.Union(own);
  }
  return found;
}

// ---- Three ways to find the text of an annotation. Each returns the children to be linked.

StructureList FindColoredSpan(const LineEdit& line, const CJXQDFLR_Rect& annotation) {
  // Here the leaf must contain the annotation, the reverse of FindRunBelow, where children lie
  // below it. That suits a link within a longer leaf, which is then linked as a whole.
  for (Element* child : line.children) {
    if (!child->Is(StructureType::kLink) && child->IsLeaf() &&
        BoxOf(*child, line.frame).NearlyContains(annotation, kNearlyAll) && IsLinkColored(*child)) {
      return {child};
    }
  }
  return {};
}

StructureList FindColoredRun(const LineEdit& line, const CJXQDFLR_Rect& annotation) {
  return FindRunBelow(line, annotation, IsLinkColored);
}

StructureList FindUnderlinedRun(const LineEdit& line, const CJXQDFLR_Rect& annotation) {
  return FindRunBelow(line, annotation,
                      [&](const Element& child) { return IsUnderlinedInLink(line, child, annotation); });
}

using FindText = StructureList(const LineEdit& line, const CJXQDFLR_Rect& annotation);

bool LinkWhatLooksLikeIt(LineEdit& line, FindText* find) {
  bool any = false;
  // A copy, because MakeLink takes marks out of line.decorations while this loop runs.
  const StructureList marks = line.decorations;
  for (Element* mark : marks) {
    if (!IsLinkDecoration(*mark)) continue;
    const StructureList found = find(line, BoxOf(*mark, line.frame));
    if (found.empty()) continue;
    ClaimAnnotation(*mark);
    // Several children are fused into one first, so a link made here has a single part besides its
    // annotation.
    MakeLink(line, {mark}, {found.size() > 1 ? &line.Fuse(found) : found.front()});
    any = true;
  }
  return any;
}

// Half of the annotation, or nearly all of the text.
bool IsCovered(const LineEdit& line, const CJXQDFLR_Rect& text, const CJXQDFLR_Rect& annotation) {
  constexpr float kHalf = 0.5f, kAtEachSide = 0.05f;
  const CJXQDFLR_Rect common = annotation.Intersection(text);
  if (common.IsInvalid()) return false;
  const CJXQDFLR_FloatRange along = line.frame.Along(annotation);
  const float across = line.frame.Across(common).Length(),
              half = kHalf * line.frame.Across(annotation).Length();
  const CJXQDFLR_Rect inner = Shrunk(text, kAtEachSide);
  // A word 60 long that shares 50 with an annotation of 100 passes the first test if half the
  // height is shared too. A word of 20 cannot; it passes when its trimmed box is inside, or when
  // it is inside along the line and shares more than half of the annotation's height.
  return (line.frame.Along(common).Length() >= kHalf * along.Length() && across >= half) ||
         annotation.Contains(inner) || (along.Contains(line.frame.Along(inner)) && across > half);
}

// Takes the marks that are left, whatever their text looks like. A mark that covers nothing stays
// among the decorations, where AttachDecorationsToLinks may still find it.
void LinkDecorationsByCover(LineEdit& line) {
  const StructureList marks = line.decorations;
  for (Element* mark : marks) {
    if (!IsLinkDecoration(*mark)) continue;
    const CJXQDFLR_Rect annotation = BoxOf(*mark, line.frame);
    StructureList covered = line.Gather(
        [&](const Element& child) { return IsCovered(line, BoxOf(child, line.frame), annotation); });
    if (covered.empty()) continue;
    // Links below become part of this one.
    StructureList annotations{mark}, parts;
    for (Element* child : covered) {
      if (!child->Is(StructureType::kLink) || child->IsLeaf()) {
        parts.push_back(child);
        continue;
      }
      const StructureList inner = TakeChildren(*child);
      // The inner parts take the old link's place in the line, because MakeLink looks there for
      // the place of the new one. Two annotations over the same words thus end in one link that
      // holds both.
      line.Replace(*child, inner);
      Retire(*child);
      for (Element* part : inner)
        (part->Is(StructureType::kAnnotation) ? annotations : parts).push_back(part);
    }
    MakeLink(line, annotations, parts);
  }
}

// ---- Pictures, and annotations without text

bool IsIllustration(const Element& element) {
  return element.Is(StructureType::kFigure) || element.Is(StructureType::kDecoration);
}

// An annotation among the children becomes a link around itself.
void LinkPicturesBelow(LineEdit& line) {
  const StructureList children = line.children;
  for (Element* annotation : children) {
    if (!IsLinkAnnotation(*annotation)) continue;
    const CJXQDFLR_Rect box = BoxOf(*annotation, line.frame);
    const StructureList pictures = line.Gather([&](const Element& other) {
      return &other != annotation && IsIllustration(other) &&
             box.NearlyContains(BoxOf(other, line.frame), kNearlyAll);
    });
    if (pictures.empty()) continue;
    // The content of all pictures moves into one new decoration, so the link gets a single part.
    // It is detached before the pictures are retired.
    ElementList content;
    for (Element* picture : pictures) {
      const ElementList part = DetachContentElementsDeep(*picture);
      content.insert(content.end(), part.begin(), part.end());
    }
    Element& group = NewLeaf(line.context(), StructureType::kDecoration, std::move(content),
                             ContentsKind::kContent, line.element.GetOrientation());
    Drop(line.children, pictures);
    for (Element* picture : pictures) Retire(*picture);
    annotation->SetAttr(attr::kDecoration, Decoration::kSolid);
    // Has to be among the children first, so that MakeLink can put the link in its place.
    line.children.push_back(&group);
    MakeLink(line, {annotation}, {&group});
  }
}

// A link annotation and an image that stand in one element.
void SplitAnnotImagePairs(LineEdit& line) {
  for (Element* pair : line.children) {
    const ElementSpan content = Content(*pair);
    if (!pair->Is(StructureType::kAnnotation) || content.size() != 2 ||
        !IsLinkAnnotationItself(*content[0]) || !content[1]->IsImage()) {
      continue;
    }
    const ElementList parts = TakeContentElements(*pair);
    const BlockOrientation orientation = pair->GetOrientation();
    Element& annotation =
        NewLeaf(line.context(), StructureType::kAnnotation, {parts[0]}, ContentsKind::kTextRun, orientation);
    Element& image =
        NewLeaf(line.context(), StructureType::kFigure, {parts[1]}, ContentsKind::kTextRun, orientation);
    // The pair itself turns into the link. The line's list of children stays as it is, which
    // allows the loop to run over it directly.
    pair->GetContents().SetStructureChildren({&annotation, &image}, ContentsKind::kDecorated, orientation);
    pair->SetType(StructureType::kLink);
  }
}

// An annotation is lone when no other child shares a tenth of its length or more. With a length of
// 100, a neighbour that reaches in by 9 does not count, one that reaches in by 10 does.
void WrapLoneLinkAnnotations(LineEdit& line) {
  constexpr float kHardlyMeets = 0.1f;
  const StructureList children = line.children;
  for (Element* annotation : children) {
    if (!IsLinkAnnotation(*annotation)) continue;
    const CJXQDFLR_Rect box = BoxOf(*annotation, line.frame);
    const float least = kHardlyMeets * line.frame.Along(box).Length();
    const bool is_lone = std::ranges::none_of(line.children, [&](const Element* other) {
      const CJXQDFLR_Rect common = box.Intersection(BoxOf(*other, line.frame));
      return other != annotation && !common.IsInvalid() && line.frame.Along(common).Length() >= least;
    });
    if (!is_lone) continue;
    // A short span, under that tenth, can still lie wholly inside. It goes into the link as well.
    const StructureList inside = line.Gather([&](const Element& other) {
      return other.Is(StructureType::kSpan) && box.Contains(BoxOf(other, line.frame));
    });
    Element& link = MakeLink(line, {annotation}, {});
    if (!inside.empty()) AddToLink(line, link, {}, inside);
  }
}

// ---- Links take what stands in them

bool HoldsAnnotation(const Element& link) {
  return link.Is(StructureType::kLink) && std::ranges::any_of(Children(link), [](const Element* part) {
           return part->Is(StructureType::kAnnotation);
         });
}

// A span may stick out by a tenth of its size at each side. With a link from 100 to 200, a span
// from 95 to 155 is cut to 101 to 149 and goes in.
void AbsorbInnerSpans(LineEdit& line) {
  constexpr float kAtEachSide = 0.1f;
  for (Element* link : line.Gather(HoldsAnnotation)) {
    const CJXQDFLR_Rect box = BoxOf(*link, line.frame);
    const StructureList inside = line.Gather([&](const Element& other) {
      return other.Is(StructureType::kSpan) && box.Contains(Shrunk(BoxOf(other, line.frame), kAtEachSide));
    });
    if (!inside.empty()) AddToLink(line, *link, {}, inside);
  }
}

// What a link turns into within another one.
StructureList DissolveLink(LineEdit& line, Element& inner) {
  if (!inner.Is(StructureType::kLink)) return {&inner};
  if (!inner.IsLeaf()) {
    const StructureList parts = TakeChildren(inner);
    line.Replace(inner, parts);
    Retire(inner);
    return parts;
  }
  ElementList content(Content(inner).begin(), Content(inner).end());
  // Text moves to the front and the rest behind it, both in their old order; graphics is that
  // second part. Text, image, text leaves a span with two texts and an annotation with the image.
  const auto graphics = std::ranges::stable_partition(content, &CJXQDFLR_ContentElement::IsText);
  inner.SetType(graphics.begin() == content.begin() ? StructureType::kAnnotation : StructureType::kSpan);
  if (graphics.empty() || graphics.begin() == content.begin()) return {&inner};
  Element& rest = NewLeaf(line.context(), StructureType::kAnnotation, {graphics.begin(), graphics.end()},
                          ContentsKind::kContent, inner.GetOrientation());
  // The new leaf has its elements by now; erasing earlier would have invalidated the iterators it
  // is built from.
  content.erase(graphics.begin(), graphics.end());
  StoreChildren(inner, std::move(content));
  line.Replace(inner, {&inner, &rest});
  return {&inner, &rest};
}

// Links that hold an annotation are kept out, so none of them swallows another. Other links are
// dissolved, and spans are left to AbsorbInnerSpans.
void AbsorbCoveredItems(LineEdit& line) {
  const StructureList links = line.Gather(HoldsAnnotation);
  for (Element* link : links) {
    const CJXQDFLR_Rect box = BoxOf(*link, line.frame);
    const StructureList covered = line.Gather([&](const Element& other) {
      return !other.Is(StructureType::kSpan) && std::ranges::find(links, &other) == links.end() &&
             box.NearlyContains(BoxOf(other, line.frame), kNearlyAll);
    });
    StructureList parts;
    for (Element* inner : covered) {
      const StructureList pieces = DissolveLink(line, *inner);
      parts.insert(parts.end(), pieces.begin(), pieces.end());
    }
    if (!parts.empty()) AddToLink(line, *link, {}, parts);
  }
}

}  // namespace

void LinkAnnotationsToText(LineEdit& line) {
  if (std::ranges::none_of(line.decorations, [](const Element* mark) { return IsLinkDecoration(*mark); }))
    return;
  // The first way that links anything ends the search, even if other marks are left. Those go to
  // LinkDecorationsByCover, which asks for no look at all.
  for (FindText* find : {FindColoredSpan, FindColoredRun, FindUnderlinedRun}) {
    if (LinkWhatLooksLikeIt(line, find)) break;
  }
  LinkDecorationsByCover(line);
  // MergeAdjacentLinks compares neighbours in the list, so the order has to be right first.
  line.Sort();
  MergeAdjacentLinks(line);
}

// Joins neighbouring links that hold children and have the same contents kind. The later link
// survives and takes the parts of the earlier one in front of its own.
void MergeAdjacentLinks(LineEdit& line) {
  StructureList kept;
  for (Element* child : line.children) {
    Element* const previous = kept.empty() ? nullptr : kept.back();
    const auto is_group = [](const Element* link) {
      return link->Is(StructureType::kLink) && !link->IsLeaf();
    };
    if (!previous || !is_group(previous) || !is_group(child) ||
        previous->GetContentsKind() != child->GetContentsKind()) {
      kept.push_back(child);
      continue;
    }
    const CJXQDFLR_FloatRange rows = line.Across(*previous), next_rows = line.Across(*child);
    // The gap may be as wide as the lower of the two links is high: with heights of 12 and 10,
    // links less than 10 apart are joined.
    const float near = std::min(rows.Length(), next_rows.Length());
    if (!rows.Intersects(next_rows) ||
        !line.Along(*previous).Inflated(near, near).Intersects(line.Along(*child))) {
      kept.push_back(child);
      continue;
    }
    StructureList parts = TakeChildren(*previous);
    const StructureList more = TakeChildren(*child);
    parts.insert(parts.end(), more.begin(), more.end());
    child->GetContents().SetStructureChildren(std::move(parts), previous->GetContentsKind(),
                                              line.element.GetOrientation());
    child->SetRect({});
    Retire(*previous);
    // The joined link stays last in the list, so a third one can be joined to it in turn.
    kept.back() = child;
  }
  line.children = std::move(kept);
}

void AttachDecorationsToLinks(LineEdit& line) {
  const StructureList children = line.children;
  for (Element* link : children) {
    if (!link->Is(StructureType::kLink)) continue;
    const CJXQDFLR_Rect box = BoxOf(*link, line.frame);
    StructureList annotations;
    std::ranges::copy_if(line.decorations, std::back_inserter(annotations), [&](const Element* mark) {
      return IsLinkDecoration(*mark) && box.NearlyContains(BoxOf(*mark, line.frame), kNearlyAll);
    });
    if (annotations.empty()) continue;
    // Claimed only after all are collected, because claiming removes the decoration code that
    // IsLinkDecoration tests.
    for (Element* annotation : annotations) ClaimAnnotation(*annotation);
    AddToLink(line, *link, annotations, {});
  }
}

// The order matters. Pictures come first, so that their annotations are no longer there to be
// wrapped alone; the absorbing steps come after all that make links. The sort then places links
// that were appended at the end.
void LinkRemainingAnnotations(LineEdit& line) {
  LinkPicturesBelow(line);
  WrapLoneLinkAnnotations(line);
  SplitAnnotImagePairs(line);
  AbsorbInnerSpans(line);
  AbsorbCoveredItems(line);
  line.Sort();
}

// Goes down through the children and gives a colour to annotations that have none. One element
// gives its own colour, several are judged together, and 0 is stored when there is no result.
void FillAnnotColors(CJXQDFLR_StructureElement& element) {
  if (element.Is(StructureType::kAnnotation) && element.GetAttr(attr::kColor) == 0) {
    Argb& color = element.GetOrCreateAttr(attr::kColor);
    const ElementList content = GetContentElementsDeep(element);
    color =
        (content.size() == 1 ? GetElementColor(*content[0]) : GetElementsColor(content, /*test_edges=*/true))
            .value_or(0);
  }
  for (CJXQDFLR_StructureElement* child : Children(element)) FillAnnotColors(*child);
}

// Needs the colours from FillAnnotColors. The line is const, but the elements it points to are
// changed.
void MarkLinkDecorations(const LineEdit& line) {
  constexpr Argb kInvisible = 4;
  for (const Element* link : line.children) {
    if (!link->Is(StructureType::kLink)) continue;
    const auto is_annotation = [](const Element* part) { return part->Is(StructureType::kAnnotation); };
    // Any part but an annotation counts as text here, a picture too.
    const bool has_text = !std::ranges::all_of(Children(*link), is_annotation);
    for (Element* part : Children(*link)) {
      if (!is_annotation(part) || !HasCode(*part, attr::kDecoration, Decoration::kNone)) continue;
      const Argb* color = part->FindAttr(attr::kColor);
      const ElementList content = GetContentElementsDeep(*part);
      // One reason is enough: the link has another part, the colour is all but transparent, with
      // an alpha of 4 or less, or the content consists of annotations that draw nothing. Empty
      // content passes the last test too.
      if (has_text || (color && *color >> 24 <= kInvisible) ||
          std::ranges::all_of(content, [](const auto* element) {
            return element->IsAnnotation() && !ElementRendersVisiblePixels(*element);
          })) {
        part->SetAttr(attr::kDecoration, Decoration::kSolid);
      }
    }
  }
}

}  // namespace layout
