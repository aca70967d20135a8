#pragma once

#include "auxiliaries/MovingAverage.h"
#include "devices/Component.h"

#include <deque>
#include <map>
#include <optional>

namespace lirka::dev
{
/// All commands or all measurements of a component, by type. The user side is what architectures set and read, the
/// device side what the device is sent and delivers.
///
/// Every operation locks the collection for itself. A data object lives as long as its type; new values replace its
/// matrix under its own lock, never the pixels of the old one, so that a matrix once handed out stays as it is.
class Component::DataCollection
{
public:
  enum Side
  {
    USER,
    INITIAL_USER,  // what the user side takes on when communication starts, once it was set
    PREVIOUS_USER, // before the latest measurements came
    DEVICE,
    NUMBER_OF_SIDES
  };

  void installType(Type type, const std::string& name);
  bool hasType(Type type) const;
  std::set<Type> getInstalledTypes() const;
  std::string getNameForType(Type type) const;
  Type getTypeForName(const std::string& name) const;

  /// Sets all sides to zeros, unless they are of this size already: a component that is configured anew while it
  /// communicates holds its course. A type that is not installed keeps only the sizes. Returns whether values were
  /// lost.
  bool setDimensionality(Type type, std::vector<unsigned int> sizes, int matrixType);
  std::vector<unsigned int> getDimensionality(Type type) const;

  aux::MatDataPtr getData(Side side, Type type) const;
  cv::Mat getMatrix(Side side, Type type) const;
  /// Takes over the matrix itself, of whatever size.
  void setMatrix(Side side, Type type, const cv::Mat& matrix);
  float getElement(Side side, Type type, int index) const;
  /// Moves the device side to the user side and clears the device side.
  void publish();
  /// Brings the initial values that were set since the last reset to the user side.
  void applyInitialValues();

  // These return why the matrix was refused, or an empty text.
  std::string setInitialCommand(Type type, const cv::Mat& matrix);
  /// Users set commands of one type at a time.
  std::string setUserCommand(Type type, const cv::Mat& matrix, const Component& component);
  void setUserCommandElement(Type type, int index, float value, const Component& component);
  std::set<Type> getTypesInUse() const;
  void forgetTypesInUse();

  void registerTransformation(Type from, Type to, const TransformationHook& hook);
  /// Empty when there is none.
  TransformationHook findTransformation(Type from, Type to) const;

  void defineSubset(const std::string& name);
  void addToSubset(const std::string& name, Type type);
  std::vector<Type> getSubset(const std::string& name) const;
  std::vector<std::string> listSubsets() const;
  void setActiveSubset(const std::string& name);

  void recordCommunicationSuccess();
  void recordCommunicationError(const std::string& text);
  double getErrorRate() const;
  std::vector<std::string> getLastErrors() const;

private:
  using Sides = std::array<aux::MatDataPtr, NUMBER_OF_SIDES>;

  // The caller has locked the collection.
  const Sides& sidesOf(Type type) const;
  /// A number for a type that is not installed.
  std::string nameOf(Type type) const;
  void checkExclusiveness(Type type, const Component& component) const;
  std::string replaceCommand(Side side, Type type, const cv::Mat& matrix);

  static constexpr size_t OUTCOMES_KEPT = 20;
  static constexpr size_t ERRORS_KEPT = 5;

  mutable QReadWriteLock mLock;
  std::map<Type, Sides> mSides;
  std::map<Type, std::string> mInstalledTypeNames;
  std::map<Type, std::vector<unsigned int>> mDimensionalities;
  std::set<Type> mTypesInUse;
  std::set<Type> mTypesWithInitialValue;
  std::map<std::pair<Type, Type>, TransformationHook> mTransformationHooks;
  std::map<std::string, std::vector<Type>> mSubsets;
  std::string mActiveSubset;
  aux::MovingAverage<double> mErrorRate{OUTCOMES_KEPT};
  std::deque<std::string> mLastErrors;
};
}
