#pragma once

#include <exception>
#include <string>
#include <typeinfo>
#include <vector>

namespace cv
{
class Mat;
}

namespace lirka::aux
{
/// Base of everything that the system throws: a message for the user, and where it came from.
class ExceptionBase : public std::exception
{
public:
  void setType(const std::string& type) { mType = type; }
  void setMessage(const std::string& message) { mMessage = message; }
  void setFile(const std::string& file) { mFile = file; }
  void setLine(int line) { mLine = line; }
  const std::string& getMessage() const { return mMessage; }

  /// Message, type, file and line in one text. The returned text is a cache: one thread at a time.
  virtual const std::string& exceptionInfo() const;
  void printInfo() const;

private:
  const char* what() const noexcept override;

  std::string mType;
  std::string mMessage;
  int mLine = 0;
  std::string mFile;
  mutable std::string mInfo;
};

// clang-format off
class ArithmeticExpressionException : public ExceptionBase {};
class BadConnectionException : public ExceptionBase {};
class ConversionFailedException : public ExceptionBase {};
class DeadReferenceException : public ExceptionBase {};
class DimensionalityMismatchException : public ExceptionBase {};
class DuplicateIdException : public ExceptionBase {};
class DuplicateNameException : public ExceptionBase {};
class DuplicateChannelNameException : public DuplicateNameException {};
class FailedAssertionException : public ExceptionBase {};
class FileNotFoundException : public ExceptionBase {};
class IndexOutOfRangeException : public ExceptionBase {};
class InitializationException : public ExceptionBase {};
class InvalidNameException : public ExceptionBase {};
class InvalidPathException : public ExceptionBase {};
class InvalidValueException : public ExceptionBase {};
class MalformedConfigurationTreeException : public ExceptionBase {};
class NoDefaultException : public ExceptionBase {};
class NotFoundException : public ExceptionBase {};
class AnnotationNotFoundException : public NotFoundException {};
class NotImplementedException : public ExceptionBase {};
class NullPointerException : public ExceptionBase {};
class ParameterLinkingException : public ExceptionBase {};
class ParameterNotFoundException : public ExceptionBase {};
class ParseException : public ExceptionBase {};
class PluginException : public ExceptionBase {};
class RangeException : public ExceptionBase {};
class RecorderException : public ExceptionBase {};
class ResourceNotFoundException : public ExceptionBase {};
class ThreadingErrorException : public ExceptionBase {};
class TypeMismatchException : public ExceptionBase {};
class UnhandledTypeException : public ExceptionBase {};
class UnhandledValueException : public ExceptionBase {};
class UnknownNameException : public ExceptionBase {};
class UnknownPluginException : public ExceptionBase {};
class UnknownTypeException : public ExceptionBase {};
class UnknownUnitSuffixException : public ExceptionBase {};
class UnmanglingFailedException : public ExceptionBase {};
class ValidationFailedException : public ExceptionBase {};
// clang-format on

class PluginNotFoundException : public ExceptionBase
{
public:
  explicit PluginNotFoundException(const std::vector<std::string>& searchedPaths);
  const std::vector<std::string>& getSearchedPaths() const { return mSearchedPaths; }

private:
  std::vector<std::string> mSearchedPaths;
};

class MatrixMismatchException : public ExceptionBase
{
public:
  MatrixMismatchException(const cv::Mat& first, const cv::Mat& second);
};

namespace gui
{
class InvalidPlotData : public ExceptionBase
{};
}

namespace detail
{
void locate(ExceptionBase& exception, const std::type_info& type, const char* file, int line);
[[noreturn]] void throwFailedAssertion(const char* expression, const char* file, int line);
void reportFailedAssertion(const char* expression, const char* file, int line);

template<class Exception> [[noreturn]] void raise(Exception exception, const char* file, int line)
{
  locate(exception, typeid(Exception), file, line);
  throw exception;
}

template<class Exception> Exception withMessage(const std::string& message)
{
  Exception exception;
  exception.setMessage(message);
  return exception;
}
}
}

/// Throws an exception of the given type with type name, message, file and line set.
#define LIRKA_THROW(ExceptionType, message)                                                                            \
  ::lirka::aux::detail::raise(::lirka::aux::detail::withMessage<ExceptionType>(message), __FILE__, __LINE__)

/// The same for an exception that composes its own message: LIRKA_RAISE(PluginNotFoundException(paths)).
#define LIRKA_RAISE(exception) ::lirka::aux::detail::raise(exception, __FILE__, __LINE__)

/// The expression's text becomes part of the message, which callers may compare.
#define LIRKA_ASSERT(expression)                                                                                       \
  do                                                                                                                   \
  {                                                                                                                    \
    if (!(expression))                                                                                                 \
      ::lirka::aux::detail::throwFailedAssertion(#expression, __FILE__, __LINE__);                                     \
  } while (false)

/// Reports on the standard error stream and goes on.
#define LIRKA_ASSERT_NON_CRITICAL(expression)                                                                          \
  do                                                                                                                   \
  {                                                                                                                    \
    if (!(expression))                                                                                                 \
      ::lirka::aux::detail::reportFailedAssertion(#expression, __FILE__, __LINE__);                                    \
  } while (false)
