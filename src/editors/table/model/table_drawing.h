#pragma once

// Draws the rulings and fills of a table on its page.

#include <unordered_set>
#include <vector>

#include "editors/section/object_loan.h"
#include "editors/table/model/stretched_paths.h"

class CJXQPDF_TableEditHandle;

// As long as only the sizes of rows and columns change, the rulings and fills of the page are stretched. New
// ones replace them once cells get another look. Fills lie below all contents of the table then, and rulings
// above. Call Update after changing the cells or the grid, and do not change the objects themselves.
class TableDrawing {
 public:
  // Copies the dashes of another table.
  void CopyLook(const TableDrawing& other) {
    dashes_ = other.dashes_;
    dash_cap_ = other.dash_cap_;
  }
  // Sets the rulings and fills that the page contains, and what else is drawn in the cells and belongs to
  // nothing. The cells must be complete.
  void SetOriginals(const CJXQPDF_TableEditHandle& table, std::vector<CJXQPDF_PageObject*> originals,
                    std::vector<CJXQPDF_PageObject*> companions);

  bool IsShown() const { return shown_; }
  // From now on the drawing follows the cells. Returns false without a page.
  bool Show(const CJXQPDF_TableEditHandle& table);
  // Does nothing before Show.
  void Update(const CJXQPDF_TableEditHandle& table);
  // Restores the originals.
  void ShowOriginals(const CJXQPDF_TableEditHandle& table);
  // Destroys the originals if they were replaced.
  void Keep(const CJXQPDF_TableEditHandle& table);
  // The table moves without any change.
  void MoveBy(const CJXQPDF_TableEditHandle& table, CJXQ_PointF by);
  // This is called when the table is deleted or restored.
  void SetRemoved(const CJXQPDF_TableEditHandle& table, bool removed);

  // Returns the rulings and fills that are on the page now.
  std::vector<CJXQPDF_PageObject*> GetObjects() const;
  // They go with the cells, but may have been deleted: only compare them.
  const std::vector<CJXQPDF_PageObject*>& GetCompanions() const { return companions_; }
  std::unordered_set<const CJXQPDF_PageObject*> FindInRemovedLines(const TableBorderGrid& grid) const {
    return stretched_.FindInRemovedLines(grid);
  }

 private:
  struct Shape {  // one ruling or fill
    bool operator==(const Shape&) const = default;
    CJXQ_PointF from, to;  // corners of a filled rectangle, or ends of a line
    int color = 0;
    float line_width = 0;  // 0 for a filled rectangle
    bool is_dashed = false;
  };
  struct Layer {
    std::vector<Shape> shapes;
    std::vector<CJXQPDF_PageObject*> objects;  // on the page, unless they have been destroyed
  };
  static std::vector<Shape> FillsOf(const CJXQPDF_TableEditHandle& table);
  static std::vector<Shape> RulingsOf(const CJXQPDF_TableEditHandle& table);
  std::unique_ptr<CJXQPDF_PageObject> MakeObject(const Shape& shape) const;
  static std::vector<TableCellBase> LooksOf(const CJXQPDF_TableEditHandle& table);
  bool HasOriginalLooks(const CJXQPDF_TableEditHandle& table) const;
  void GiveOriginalsBack(CJXQPDF_Page& page, const CJXQPDF_TableEditHandle& table);
  void Set(CJXQPDF_Page& page, const CJXQPDF_TableEditHandle& table, Layer& layer, std::vector<Shape> shapes);

  std::vector<CJXQPDF_PageObject*> originals_, companions_;
  std::vector<TableCellBase> looks_;            // of the cells, as the originals show them
  StretchedPaths stretched_;                    // the originals and companions
  editors::ObjectLoan loan_;                    // the originals while others replace them
  editors::ObjectLoan removed_objects_;         // all that drew the table, while that is deleted
  CJXQPDF_ContentMarks marks_;                  // around all the originals
  std::vector<float> dashes_ = {1.44f, 0.48f};  // or those of the originals
  pdf::LineCap dash_cap_ = pdf::LineCap::Butt;  // dots are dashes without length that have round caps
  Layer fills_, rulings_;
  bool shown_ = false;
  bool replaced_ = false;  // new rulings and fills stand in for the originals
  bool removed_ = false;
};
