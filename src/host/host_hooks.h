#pragma once

#include "orientation/job_manager.h"

namespace host {

// Returns what IZPdfAiRotateLiteMgr::Init needs of a program that has no codecs, fonts and settings of its
// own: makes this program the engine's host, as InstallOwnHost does, and returns the getters of its objects.
[[gnu::visibility("default")]] orientation::HostHooks OwnHostHooks();

}  // namespace host
