#pragma once

// What keys and menus can do to sections.

namespace editors {

enum class SectionCommand { Cut, Copy, Paste, PasteAsText, Delete, SelectAll, SelectAllSections };

// The box or the text of the focused section, the marked sections, or the page as such.
enum class CommandTarget { Box, Text, Group, Page };

}  // namespace editors
