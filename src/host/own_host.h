#pragma once

namespace host {

// Makes this program the engine's host: from now on every thread gets a module object and an engine
// context of its own when it first asks. Both outlive their thread, so documents may too.
void InstallOwnHost();

}  // namespace host
