#pragma once

#include "auxiliaries/Factory.h"

#include <boost/smart_ptr/shared_ptr.hpp>
#include <string>

namespace lirka::aux::math
{
class TransferFunction;

/// Describes a class of transfer functions to those who offer a choice of them.
class TransferFunctionDeclaration
{
public:
  using ObjectFactoryPtr = boost::shared_ptr<Factory<boost::shared_ptr<TransferFunction>>>;

  /// The identifier is a name with dots, such as "lirka.aux.math.ExpSigmoid".
  TransferFunctionDeclaration(ObjectFactoryPtr factory, const std::string& classId, const std::string& category);
  virtual ~TransferFunctionDeclaration() = default;

  ObjectFactoryPtr getObjectFactory() const { return mFactory; }
  const std::string& getClassId() const { return mClassId; }
  const std::string& getCategory() const { return mCategory; }
  /// The parts after and before the last dot; the whole identifier when it has none.
  std::string getClassName() const;
  std::string getNamespaceName() const;

private:
  ObjectFactoryPtr mFactory;
  std::string mClassId;
  std::string mCategory;
};
}
