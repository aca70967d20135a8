#include "auxiliaries/jsonFile.h"

#include "auxiliaries/Path.h"

#include <boost/filesystem/operations.hpp>
#include <boost/property_tree/json_parser.hpp>
#include <boost/property_tree/ptree.hpp>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <sys/stat.h>
#include <unistd.h>

namespace lirka::aux
{
namespace
{
/// The file itself where the name is a link, so that the link stays one.
std::string targetOf(const std::string& fileName)
{
  boost::system::error_code error;
  const auto target = boost::filesystem::canonical(fileName, error);
  return error ? fileName : target.string();
}

mode_t permissionsFor(const std::string& target)
{
  struct stat present;
  if (stat(target.c_str(), &present) == 0)
    return present.st_mode & 07777;
  const mode_t mask = umask(0);
  umask(mask);
  return 0666 & ~mask;
}

bool reachesDisk(const std::string& fileName)
{
  const int file = open(fileName.c_str(), O_RDONLY);
  const bool done = file >= 0 && fsync(file) == 0;
  if (file >= 0)
    close(file);
  return done;
}
}

std::string replaceFile(const std::string& fileName, const std::function<void(std::ostream&)>& write)
{
  const std::string target = targetOf(fileName);
  std::string temporary = target + ".XXXXXX";
  const int file = mkstemp(temporary.data());
  if (file < 0)
    return "cannot open file";
  fchmod(file, permissionsFor(target));
  close(file);
  std::string problem;
  try
  {
    std::ofstream stream(temporary, std::ios::binary | std::ios::trunc);
    write(stream);
    stream.close();
    if (!stream || !reachesDisk(temporary) || std::rename(temporary.c_str(), target.c_str()) != 0)
      problem = "write error";
  }
  catch (...)
  {
    unlink(temporary.c_str());
    throw;
  }
  if (!problem.empty())
    unlink(temporary.c_str());
  return problem;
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
