#include "auxiliaries/jsonFile.h"

#include "auxiliaries/Path.h"

#include <QFile>
#include <QFileInfo>
#include <QSaveFile>
#include <QTextCodec>
#include <algorithm>
#include <boost/iostreams/stream.hpp>
#include <boost/property_tree/json_parser.hpp>
#include <boost/property_tree/ptree.hpp>
#include <cerrno>
#include <fstream>
#include <unistd.h>

namespace lirka::aux
{
namespace
{
/// Lets a stream write into a file. Architectures are large, so no copy of the text is held.
struct Sink
{
  using char_type = char;
  using category = boost::iostreams::sink_tag;

  std::streamsize write(const char* text, std::streamsize size)
  {
    if (file->write(text, size) != size)
      throw std::ios_base::failure("write error");
    return size;
  }
  QIODevice* file;
};

bool writeInto(QFileDevice& file, const std::function<void(std::ostream&)>& write)
{
  boost::iostreams::stream<Sink> stream(Sink{&file}, 1 << 16);
  write(stream);
  return stream.flush() && file.flush();
}

/// Some disks tell only now that they are full. Closing and replacing a file does not notice it.
bool isStored(const QFileDevice& file) { return fsync(file.handle()) == 0 || errno == EINVAL; }
}

std::string replaceFile(const std::string& fileName, const std::function<void(std::ostream&)>& write)
{
  const QString name = QFile::decodeName(fileName.c_str());
  const QFileInfo present(name);
  if (present.exists() && !present.isFile())
  {
    QFile device(name); // A pipe or device takes text, but must not be replaced by a file.
    return device.open(QIODevice::WriteOnly) && writeInto(device, write) ? "" : "cannot write to it";
  }
  QSaveFile file(name);
  if (!file.open(QIODevice::WriteOnly))
    return "cannot open file";
  return writeInto(file, write) && isStored(file) && file.commit() ? "" : "write error";
}

using boost::property_tree::json_parser_error;

namespace
{
constexpr int MOST_LEVELS = 1000;

/// A file that counts its levels while it is read. The parser calls itself for each one, and would overflow the stack.
class ShallowFile : public std::filebuf
{
private:
  int_type underflow() override
  {
    const int_type first = std::filebuf::underflow();
    if (first != traits_type::eof())
      std::for_each(gptr(), egptr(), [this](char c) { follow(c); });
    return first;
  }

  void follow(char c)
  {
    mLine += c == '\n';
    if (mIsInText)
    {
      mIsInText = c != '"' || mIsEscaped;
      mIsEscaped = c == '\\' && !mIsEscaped;
      return;
    }
    mIsInText = c == '"';
    mLevel += (c == '[' || c == '{') - (c == ']' || c == '}');
    if (mLevel > MOST_LEVELS)
      throw json_parser_error("more than " + std::to_string(MOST_LEVELS) + " levels", "", mLine);
  }

  unsigned long mLine = 1;
  int mLevel = 0;
  bool mIsInText = false;
  bool mIsEscaped = false;
};
}

void readJsonFile(const Path& path, ConfigurationNode& tree)
{
  const std::string fileName = path.absolute().toString(false);
  ShallowFile file;
  if (!file.open(fileName, std::ios::in))
    throw json_parser_error("cannot open file", fileName, 0);
  std::istream stream(&file);
  try
  {
    boost::property_tree::read_json(stream, tree);
  }
  catch (const json_parser_error& error)
  {
    throw json_parser_error(error.message(), fileName, error.line()); // The stream knows no name.
  }
  catch (const std::ios_base::failure& error) // A directory can be opened, and a device can fail.
  {
    throw json_parser_error("cannot read file: " + error.code().message(), fileName, 0);
  }
}

namespace
{
bool isUtf8(const std::string& text)
{
  if (std::all_of(text.begin(), text.end(), [](char c) { return static_cast<unsigned char>(c) < 0x80; }))
    return true;
  QTextCodec::ConverterState state;
  QTextCodec::codecForName("UTF-8")->toUnicode(text.data(), static_cast<int>(text.size()), &state);
  return state.invalidChars == 0 && state.remainingChars == 0;
}

bool isUtf8(const ConfigurationNode& tree)
{
  return isUtf8(tree.data()) && std::all_of(tree.begin(), tree.end(), [](const auto& entry) {
           return isUtf8(entry.first) && isUtf8(entry.second);
         });
}

std::string toUtf8(const std::string& text)
{
  return isUtf8(text) ? text : QString::fromLatin1(text.data(), static_cast<int>(text.size())).toStdString();
}

ConfigurationNode toUtf8(const ConfigurationNode& tree)
{
  ConfigurationNode converted(toUtf8(tree.data()));
  for (const auto& entry : tree)
    converted.push_back({toUtf8(entry.first), toUtf8(entry.second)});
  return converted;
}
}

void writeJsonFile(const Path& path, const ConfigurationNode& tree)
{
  if (!isUtf8(tree))
    return writeJsonFile(path, toUtf8(tree)); // Else nothing could read the file again.
  const std::string fileName = path.absolute().toString(false);
  std::string problem;
  try
  {
    problem = replaceFile(fileName, [&](std::ostream& stream) { boost::property_tree::write_json(stream, tree); });
  }
  catch (const json_parser_error& error)
  {
    throw json_parser_error(error.message(), fileName, 0); // The stream knows no name.
  }
  if (!problem.empty())
    throw json_parser_error(problem, fileName, 0);
}
}
