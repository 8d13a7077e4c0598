#pragma once

// The module's file scan answers in a QVector. Making one takes Qt, which is slow to load; so that is done in
// a library of its own, and only the verb "scan" loads it.

#include <functional>

#include "orientation/job_manager.h"

// Hands on each item as soon as its page is done.
extern "C" [[gnu::visibility("default")]] orientation::ScanResult ScanFileThroughQt(
    IZPdfAiRotateLiteMgr& manager, const std::function<void(const RotateItem&)>& on_item,
    const orientation::ProgressHandler& progress);
