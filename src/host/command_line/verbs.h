#pragma once

// What pdfhost can do. A verb prints to standard output and fails by throwing host::Failure.

#include <span>
#include <string>
#include <string_view>

#include "host/command_line/arguments.h"

namespace host {

// Runs the verb that the first word names; returns the exit status.
int RunCommandLine(std::span<const std::string_view> words);

void RunFields(const Arguments& arguments);
void RunFill(const Arguments& arguments);
void RunFind(const Arguments& arguments);
void RunInfo(const Arguments& arguments);
void RunLayout(const Arguments& arguments);
void RunLinks(const Arguments& arguments);
void RunObjects(const Arguments& arguments);
void RunPlay(const Arguments& arguments);
std::string DescribeEvents();  // that RunPlay knows
void RunRender(const Arguments& arguments);
void RunText(const Arguments& arguments);
void RunScan(const Arguments& arguments);

}  // namespace host
