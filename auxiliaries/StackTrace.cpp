/*
 * Turns raw return addresses into a readable list of frames, prints that list and opens the file
 * for a crash report. The addresses are those of the calling thread or an array handed in; with a
 * signal's context, the frames before the interrupted instruction are cut off first. Each distinct
 * address is then looked up once, with the dynamic loader for the symbol and with addr2line for
 * the source line. Frames that end up without a symbol are left out.
 */
#include "auxiliaries/StackTrace.h"

#include "auxiliaries/stringFunctions.h"
#include "auxiliaries/systemFunctions.h"

#include <algorithm>
#include <boost/config.hpp>
#include <boost/core/demangle.hpp>
#include <boost/date_time/posix_time/posix_time.hpp>
#include <boost/filesystem/operations.hpp>
#include <cstdio>
#include <dlfcn.h>
#include <execinfo.h>
#include <fstream>
#include <link.h>
#include <map>
#include <memory>
#include <ucontext.h>
#include <unistd.h>

namespace lirka::aux
{
namespace
{
using Address = const char*;

std::vector<Address> toAddresses(void* const* calls, size_t count)
{
  std::vector<Address> addresses;
  std::transform(calls, calls + count, std::back_inserter(addresses),
                 [](void* address) { return static_cast<Address>(address); });
  return addresses;
}

[[gnu::noinline]] std::vector<Address> returnAddresses()
{
  std::vector<void*> addresses(64);
  size_t count;
  // A full buffer may mean that outer calls were cut off, so it is doubled until some room is
  // left: 100 frames fill the first 64 places and then fit into 128.
  while ((count = backtrace(addresses.data(), static_cast<int>(addresses.size()))) == addresses.size())
    addresses.resize(2 * count);
  addresses.resize(count);
  // Starts the trace at the caller, since frames inside this function come before the address it
  // returns to. If it were inlined, that address would belong to an outer caller, hence the
  // attribute.
  addresses.erase(addresses.begin(), std::find(addresses.begin(), addresses.end(), __builtin_return_address(0)));
  return toAddresses(addresses.data(), addresses.size());
}

Address programCounterOf(const ucontext_t& context)
{
#if defined(__x86_64__)
  return reinterpret_cast<Address>(context.uc_mcontext.gregs[REG_RIP]);
#elif defined(__aarch64__)
  return reinterpret_cast<Address>(context.uc_mcontext.pc);
#else
  (void)context;
  return nullptr;
#endif
}

/// Leaves out what the handler itself has called.
std::vector<Address> sinceFault(std::vector<Address> addresses, const ucontext_t& context)
{
  const auto failing = std::find(addresses.begin(), addresses.end(), programCounterOf(context));
  if (failing != addresses.end())
  {
    addresses.erase(addresses.begin(), failing);
    // describe() takes one off each address, so a fault at 0x1000 is stored as 0x1001 to be looked
    // up at 0x1000 again.
    ++addresses.front(); // No call, but the instruction itself.
  }
  return addresses;
}

/// The places of one program or library that are looked up, by their offset in its file.
using Places = std::map<ElfW(Addr), StackEntry*>;

/// Two lines for each place: function and source line.
std::istringstream askDebugInformation(const std::string& module, const Places& places)
{
  std::ostringstream command;
  // A quote in the path would end the quoted argument early, so it's is passed as 'it'\''s'. The
  // offsets follow in hexadecimal, as addr2line reads them.
  command << "addr2line -f -C -e '" << replaceAll(module, "'", "'\\''") << "'" << std::hex;
  for (const auto& place : places)
    command << " " << place.first;
  std::string answer;
  const std::unique_ptr<FILE, decltype(&pclose)> output(popen((command.str() + " 2> /dev/null").c_str(), "r"), &pclose);
  for (int c; output && (c = std::fgetc(output.get())) != EOF;)
    answer += static_cast<char>(c);
  return std::istringstream(answer);
}

void readSourceLines(const std::string& module, const Places& places)
{
  std::istringstream answer = askDebugInformation(module, places);
  std::string function, line, file, number;
  for (const auto& place : places)
  {
    // The answers come in the order of the map's keys, in which the offsets were passed. If
    // addr2line cannot be run there are none, and the frames keep what the loader has told.
    if (!std::getline(answer, function) || !std::getline(answer, line))
      return;
    splitLast(line, ":", file, number);
    if (const int lineNumber = std::atoi(number.c_str()))
      place.second->setFile(file + ": Line " + std::to_string(lineNumber));
    if (place.second->symbol().empty() && function != "??")
      place.second->setSymbol(function); // The dynamic loader knows no names of local functions.
  }
}

/// Deep recursion repeats few places, so each is looked up once.
std::map<Address, StackEntry> describe(const std::vector<Address>& addresses)
{
  std::map<Address, StackEntry> entries;
  std::map<std::string, Places> modules;
  for (const Address address : addresses)
  {
    const auto [entry, isNew] = entries.emplace(address, StackEntry());
    const Address call = address - 1; // The call may have been the last instruction of its function.
    Dl_info symbol;
    link_map* module = nullptr;
    if (!isNew || !dladdr1(call, &symbol, reinterpret_cast<void**>(&module), RTLD_DL_LINKMAP))
      continue;
    if (symbol.dli_sname)
      entry->second.setSymbol(boost::core::demangle(symbol.dli_sname));
    // The loader gives the main program an empty name. Its link is spelled with the process id
    // because /proc/self would mean addr2line itself once that runs.
    const std::string file = *module->l_name ? module->l_name : "/proc/" + std::to_string(getpid()) + "/exe";
    // Without the load address, a call at 0x7f0000001233 in a library loaded at 0x7f0000000000
    // becomes 0x1233. The pointer stays valid because a std::map does not move its entries.
    modules[file][reinterpret_cast<ElfW(Addr)>(call) - module->l_addr] = &entry->second;
  }
  for (const auto& [file, places] : modules)
    readSourceLines(file, places);
  return entries;
}

std::vector<StackEntry> entriesOf(const std::vector<Address>& addresses)
{
  const std::map<Address, StackEntry> known = describe(addresses);
  std::vector<StackEntry> entries;
  // Walks the addresses and not the map, so that the order and the repetitions of a recursion
  // survive.
  for (const Address address : addresses)
    if (!known.at(address).symbol().empty())
      entries.push_back(known.at(address));
  return entries;
}
}

std::ostream& operator<<(std::ostream& stream, const StackEntry& entry)
{
  stream << entry.mFile;
  if (!entry.mSymbol.empty())
    stream << " (" << entry.mSymbol << (entry.mSymbolOffset.empty() ? "" : " + ") << entry.mSymbolOffset << ")";
  if (!entry.mAddress.empty())
    stream << ": " << entry.mAddress;
  return stream;
}

StackTrace::StackTrace() : mEntries(entriesOf(returnAddresses())) {}

StackTrace::StackTrace(const ucontext_t* context) : mEntries(entriesOf(sinceFault(returnAddresses(), *context))) {}

StackTrace::StackTrace(const ucontext_t* context, void* const* calls, size_t count)
  : mEntries(entriesOf(sinceFault(toAddresses(calls, count), *context)))
{}

std::ostream& operator<<(std::ostream& stream, const StackTrace& trace)
{
  stream << "Backtrace generated with " BOOST_COMPILER " " BOOST_COMPILER ".\n"
         << "Backtrace contains " << trace.size() << " items:\n";
  for (size_t i = 0; i < trace.size(); ++i)
    stream << "  [" << i << "] " << trace.at(i) << "\n";
  return stream;
}

void openCrashFile(std::ofstream& stream, std::string& fileName)
{
  fileName = getUserHomeDirectory() + "/.lirka/crashes/";
  boost::filesystem::create_directories(fileName);
  const auto now = boost::posix_time::second_clock::local_time();
  fileName += "lirka." + boost::posix_time::to_iso_string(now) + ".stacktrace";
  // A failure to open shows only in the stream's state, whereas a directory that cannot be created
  // throws above.
  stream.open(fileName);
}
}
