#pragma once

#include <string>
#include <string_view>

#include "host/command_line/event_reader.h"

namespace host {

// Finds events that change what pages show; returns null for any other name.
ReadStep FindPageEditEvent(std::string_view name);
std::string DescribePageEditEvents();

// Failures that say why what the pages show can't be changed: nobody may, or no tool can.
void ExpectPermission(ScriptedHost& host);
void ExpectEditable(ScriptedHost& host, int page);
void ExpectOwnPages(ScriptedHost& host);  // not those that an XFA form lays out
void ExpectNotes(ScriptedHost& host);     // that they can be added

}  // namespace host
