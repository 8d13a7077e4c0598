/*
 * Runs the manager's file scan, which collects its items in a QVector, and passes them on one by
 * one through a plain callback. A running index marks how far the vector has been handed on, so no
 * item is passed twice.
 */
#include "host/command_line/qt_bridge/qt_bridge.h"

#include <QVector>

orientation::ScanResult ScanFileThroughQt(IZPdfAiRotateLiteMgr& manager,
                                          const std::function<void(const RotateItem&)>& on_item,
                                          const orientation::ProgressHandler& progress) {
  QVector<RotateItem> items;
  int handed_on = 0;
  const auto hand_on = [&] {
    while (handed_on < items.size()) on_item(items.at(handed_on++));
  };
  int32_t count = 0;
  const orientation::ScanResult result =
      manager.ScanFile(&count, &items, [&](int32_t page, int32_t page_count) {
        // Items go first, so that a progress handler that counts hits already knows those found so
        // far.
        hand_on();
        progress(page, page_count);
      });
  // Catches items that were added after the last progress call.
  hand_on();
  return result;
}
