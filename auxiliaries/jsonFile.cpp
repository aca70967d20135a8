#include "auxiliaries/jsonFile.h"

#include "auxiliaries/Path.h"

#include <QFile>
#include <QFileInfo>
#include <QSaveFile>
#include <boost/iostreams/stream.hpp>
#include <boost/property_tree/json_parser.hpp>
#include <boost/property_tree/ptree.hpp>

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

bool writeInto(QIODevice& file, const std::function<void(std::ostream&)>& write)
{
  boost::iostreams::stream<Sink> stream(Sink{&file}, 1 << 16);
  write(stream);
  return bool(stream.flush());
}
}

std::string replaceFile(const std::string& fileName, const std::function<void(std::ostream&)>& write)
{
  const QString name = QFile::decodeName(fileName.c_str());
  const QFileInfo present(name);
  if (present.exists() && !present.isFile())
  {
    QFile device(name); // A pipe or device takes text, but must not be replaced by a file.
    return device.open(QIODevice::WriteOnly) && writeInto(device, write) && device.flush() ? "" : "cannot write to it";
  }
  QSaveFile file(name);
  if (!file.open(QIODevice::WriteOnly))
    return "cannot open file";
  return writeInto(file, write) && file.commit() ? "" : "write error";
}

void readJsonFile(const Path& path, ConfigurationNode& tree)
{
  boost::property_tree::read_json(path.absolute().toString(false), tree);
}

void writeJsonFile(const Path& path, const ConfigurationNode& tree)
{
  using boost::property_tree::json_parser_error;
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
