#pragma once

// What a user does to the images, paths and shadings of a page through menus and panels.

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "editors/manager/editor_base.h"
#include "editors/paths/shapes.h"
#include "graphics/raster/stroke_style.h"

namespace host {

class ScriptedHost;

// One step for the undo stack. What is not set stays as it is.
struct ObjectEdit {
  std::optional<CJXQ_PointF> move_by = {};
  std::optional<CJXQ_FloatRect> resize_to = {};
  float turn_by = 0;  // degrees, counter-clockwise, about the object's middle
  bool mirror_horizontally = false, mirror_vertically = false;
  std::optional<editors::PageAlignment> align = {};  // on the page
  std::optional<float> opacity = {};
  std::optional<CJXQ_FloatRect> clip_to = {};
  bool remove_clip = false;
  std::string picture = {};  // a file that takes the place of an image
  // The colours of paths; images and shadings ignore them.
  std::optional<std::uint32_t> fill = {}, stroke = {};  // 0xRRGGBB
  std::optional<float> line_width = {};
  std::optional<std::vector<float>> dashes = {};
  std::optional<pdf::LineCap> line_cap = {};
  std::optional<pdf::LineJoin> line_join = {};
  std::string_view order = {};  // "front", "back", "forward" or "backward"
  bool remove = false;
};

// Opens the document for editing the content of its pages, or for its forms again.
void SetContentEditing(ScriptedHost& host, bool on);

// Returns whether the document lets its reader change what the pages show. Else EditObjects changes nothing.
bool MayEditContent(ScriptedHost& host);
bool MayAddNotes(ScriptedHost& host);
// Returns whether clicks and drags now go to what the pages show, and not to fields and notes.
bool IsEditingContent(ScriptedHost& host);
// Tells why no tool can change what this page shows, whoever may; returns an empty text if one can.
std::string WhyUneditable(ScriptedHost& host, int page);

// `which` is "image 2", counted from the lowest on the page, "path" for every path, or "object" for all.
// Returns how many there are; they are changed from the lowest to the topmost.
int EditObjects(ScriptedHost& host, int page, std::string_view which, const ObjectEdit& edit);

// Adds a JPEG or PNG file. False if it cannot be read.
bool AddPicture(ScriptedHost& host, int page, const std::string& path, const CJXQ_FloatRect& box);

// Adds a line from the box's lower left corner to the upper right one, or a shape that fills the box.
bool AddShape(ScriptedHost& host, int page, editors::Shape shape, const CJXQ_FloatRect& box);

// Aligns what was selected with the mouse, with each other or on the page. False if too little is.
bool AlignSelection(ScriptedHost& host, editors::PageAlignment alignment, bool on_page);
// Makes the gaps between three or more equal, or those across the whole page.
bool SpaceSelection(ScriptedHost& host, bool across, bool on_page);

// For content editing: clicks make new texts, or choose nothing but paths.
enum class ContentTool { NewText, Paths };
void ChooseContentTool(ScriptedHost& host, ContentTool tool);

}  // namespace host
