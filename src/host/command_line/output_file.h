#pragma once

#include <functional>
#include <string>

namespace host {

class OpenedDocument;
class ScriptedHost;

// Has `write` make the file that a verb was asked for; it returns false if it can't. "-" is standard output,
// which gets the file once it is complete. Throws a Failure that names the file.
void WriteOutput(const std::string& path, const std::function<bool(const std::string& path)>& write);

// The same for a document that was changed. The Failure says why it can't be saved. Warns of signatures that
// are lost.
void SaveOutput(ScriptedHost& host, const OpenedDocument& opened, const std::string& path);

}  // namespace host
