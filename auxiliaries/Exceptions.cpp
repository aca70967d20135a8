#include "auxiliaries/Exceptions.h"

#include "auxiliaries/stringFunctions.h"

#include <iostream>
#include <opencv2/core.hpp>

namespace lirka::aux
{
const std::string& ExceptionBase::exceptionInfo() const
{
  mInfo = mMessage.empty() ? "" : "Exception: " + mMessage + "\n";
  mInfo += "Type: " + mType + "\nFile: " + mFile + "\nLine: " + std::to_string(mLine);
  return mInfo;
}

const char* ExceptionBase::what() const noexcept { return exceptionInfo().c_str(); }

void ExceptionBase::printInfo() const { std::cerr << exceptionInfo() << "\n"; }

PluginNotFoundException::PluginNotFoundException(const std::vector<std::string>& searchedPaths)
  : mSearchedPaths(searchedPaths)
{
  std::string message = "The following paths were searched:";
  for (const std::string& path : searchedPaths)
    message += "\n" + path;
  setMessage(message);
}

namespace
{
int dimensionality(const cv::Mat& matrix)
{
  if (matrix.dims == 2 && (matrix.rows == 1 || matrix.cols == 1))
    return matrix.rows == matrix.cols ? 0 : 1;
  return matrix.empty() ? 0 : matrix.dims;
}

std::string sizeText(const cv::Mat& matrix)
{
  if (dimensionality(matrix) == 0)
    return "1x1";
  if (dimensionality(matrix) == 1)
    return std::to_string(matrix.rows == 1 ? matrix.cols : matrix.rows) + "x1";
  std::vector<std::string> sizes;
  for (int i = 0; i < matrix.dims; ++i)
    sizes.push_back(std::to_string(matrix.size[i]));
  return join(sizes, "x");
}

std::string describe(const cv::Mat& matrix)
{
  return "dim: " + std::to_string(dimensionality(matrix)) + ", size: " + sizeText(matrix);
}
}

MatrixMismatchException::MatrixMismatchException(const cv::Mat& first, const cv::Mat& second)
{
  setMessage("The sizes or types of the matrices mismatch.\nFirst matrix is:\n" + describe(first)
             + "Second matrix is:\n" + describe(second));
}

namespace detail
{
void locate(ExceptionBase& exception, const std::type_info& type, const char* file, int line)
{
  exception.setType(unmangleName(type));
  exception.setFile(file);
  exception.setLine(line);
}

void throwFailedAssertion(const char* expression, const char* file, int line)
{
  raise(withMessage<FailedAssertionException>(std::string("Assertion failed: ") + expression), file, line);
}

void reportFailedAssertion(const char* expression, const char* file, int line)
{
  std::cerr << "Non-critical assertion failed: " << expression << "\n  in file " << file << " on line " << line
            << std::endl;
}
}
}
