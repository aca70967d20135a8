#pragma once

#include <iosfwd>
#include <string>
#include <vector>

struct ucontext_t;

namespace lirka::aux
{
/// One frame of a stack trace; what is unknown is empty.
class StackEntry
{
public:
  void setFile(const std::string& file) { mFile = file; }
  void setSymbol(const std::string& symbol) { mSymbol = symbol; }
  void setAddress(const std::string& address) { mAddress = address; }
  void setSymbolOffset(const std::string& offset) { mSymbolOffset = offset; }
  /// The source file with the line: "Step.cpp: Line 12".
  const std::string& file() const { return mFile; }
  const std::string& symbol() const { return mSymbol; }

  friend std::ostream& operator<<(std::ostream& stream, const StackEntry& entry);

private:
  std::string mFile;
  std::string mSymbol;
  std::string mAddress;
  std::string mSymbolOffset;
};

/// The calls that led to a point of the program, innermost first.
/// Capturing allocates and starts addr2line for the source lines: a handler of crashes calls alarm() before, since
/// either may hang in a broken process.
class StackTrace
{
public:
  StackTrace();
  /// Called by a signal handler with the context it got: leaves out the handler itself.
  explicit StackTrace(const ucontext_t* context);
  /// The same for another thread, from what backtrace() has given to the handler.
  StackTrace(const ucontext_t* context, void* const* calls, size_t count);

  size_t size() const { return mEntries.size(); }
  const StackEntry& at(size_t index) const { return mEntries.at(index); }

private:
  std::vector<StackEntry> mEntries;
};

std::ostream& operator<<(std::ostream& stream, const StackTrace& trace);

/// Opens a new file for a report below ".lirka/crashes" in the user's home directory, and tells its name.
void openCrashFile(std::ofstream& stream, std::string& fileName);
}
