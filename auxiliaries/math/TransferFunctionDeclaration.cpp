/*
 * Keeps a factory with the identifier and category of its class, and cuts the identifier at its
 * last dot on request.
 */
#include "auxiliaries/math/TransferFunctionDeclaration.h"

namespace lirka::aux::math
{
TransferFunctionDeclaration::TransferFunctionDeclaration(ObjectFactoryPtr factory, const std::string& classId,
                                                         const std::string& category)
  : mFactory(factory),
    mClassId(classId),
    mCategory(category)
{}

// Without a dot rfind() gives npos, and npos + 1 is 0.
std::string TransferFunctionDeclaration::getClassName() const { return mClassId.substr(mClassId.rfind('.') + 1); }
// Without a dot the count is npos, which takes the whole text.
std::string TransferFunctionDeclaration::getNamespaceName() const { return mClassId.substr(0, mClassId.rfind('.')); }
}
