/*
 * Translates the type codes of OpenCV matrices to text and back. Writing takes the first match in
 * a table of names, or else appends the code to a fixed prefix; reading looks the name up in a
 * larger map, or takes the number after that prefix. Both directions use the same table, so a
 * written name can be read again.
 */
#include "auxiliaries/math/matrixTypes.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/numberText.h"

#include <map>
#include <opencv2/core/mat.hpp>

namespace lirka::aux::math
{
namespace
{
constexpr std::string_view UNNAMED = "Unknown type: ";

// Plain data, which a recording can still use while the process ends.
constexpr std::pair<int, const char*> WRITTEN_NAMES[] = {
  {CV_8U, "CV_8U"},       {CV_8S, "CV_8S"},       {CV_16U, "CV_16U"},     {CV_16S, "CV_16S"},
  {CV_32S, "CV_32S"},     {CV_32F, "CV_32F"},     {CV_64F, "CV_64F"},     {CV_8UC2, "CV_8UC2"},
  {CV_8UC3, "CV_8UC3"},   {CV_8SC3, "CV_8SC3"},   {CV_16UC3, "CV_16UC3"}, {CV_16SC3, "CV_16SC3"},
  {CV_32SC3, "CV_32SC3"}, {CV_32FC3, "CV_32FC3"}, {CV_64FC3, "CV_64FC3"}, {CV_8UC4, "CV_8UC4"}};

std::map<std::string, int> collectReadableNames()
{
  std::map<std::string, int> codes = {{"CV_8UC1", CV_8UC1},   {"CV_8SC1", CV_8SC1},   {"CV_16UC1", CV_16UC1},
                                      {"CV_16SC1", CV_16SC1}, {"CV_32SC1", CV_32SC1}, {"CV_8SC2", CV_8SC2},
                                      {"CV_16UC2", CV_16UC2}, {"CV_16SC2", CV_16SC2}, {"CV_32SC2", CV_32SC2},
                                      {"CV_8SC4", CV_8SC4},   {"CV_16UC4", CV_16UC4}, {"CV_16SC4", CV_16SC4},
                                      {"CV_32SC4", CV_32SC4}};
  // Adds each name that can be written, so that reading keeps up with writing when the table
  // grows.
  for (const auto& [code, name] : WRITTEN_NAMES)
    codes[name] = code;
  return codes;
}

[[noreturn]] void refuse(const std::string& name)
{
  LIRKA_THROW(UnknownTypeException, "Cannot convert \"" + name + "\" to OpenCV matrix type.");
}

int codeOfUnnamed(const std::string& name)
{
  unsigned int code = 0;
  // A text that is no number ends in refuse(), so callers meet the same exception as for an
  // unknown name.
  try
  {
    code = numberFromText<unsigned int>(name.substr(UNNAMED.size()));
  }
  catch (const ConversionFailedException&)
  {
    refuse(name);
  }
  // Bits beyond the mask belong to no type. A two-channel float matrix is written with the code
  // 13, which passes.
  if (code > CV_MAT_TYPE_MASK)
    refuse(name);
  return static_cast<int>(code);
}
}

std::string matrixTypeToString(const cv::Mat& matrix)
{
  for (const auto& [code, name] : WRITTEN_NAMES)
    if (code == matrix.type())
      return name;
  return std::string(UNNAMED) + std::to_string(matrix.type());
}

int matrixTypeFromString(const std::string& name)
{
  static const std::map<std::string, int> codes = collectReadableNames();
  // Recordings of unnamed types, such as two-channel floats, must stay readable.
  if (name.compare(0, UNNAMED.size(), UNNAMED) == 0)
    return codeOfUnnamed(name);
  const auto code = codes.find(name);
  if (code == codes.end())
    refuse(name);
  return code->second;
}
}
