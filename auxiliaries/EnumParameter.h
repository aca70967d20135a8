#pragma once

#include "auxiliaries/Enum.h"
#include "auxiliaries/ParameterTemplate.h"

#include <mutex>
#include <set>

namespace lirka::aux
{
namespace EnumParameterDetails
{
class ValuePolicy
{
protected:
  std::string textOf(const Enum& value) const { return value.name(); }
  Enum valueOf(const std::string& name) const { return mDeclaration->get(name); }

  boost::shared_ptr<EnumBase> mDeclaration;
};
}

/// One value of an enumeration, stored by its name. Single values can be disabled: users are not offered them,
/// but setValue() takes them.
class EnumParameter : public ParameterTemplate<Enum, EnumParameterDetails::ValuePolicy>
{
public:
  EnumParameter(Configurable* owner, const std::string& name, boost::shared_ptr<EnumBase> table,
                unsigned int defaultId);

  const boost::shared_ptr<EnumBase>& getEnumDeclaration() const { return mDeclaration; }

  /// An unknown name gives a warning and the undefined value or, where that is disabled, the default.
  void readFromNode(const ConfigurationNode& node) override;
  /// A value of another enumeration would mean nothing here, or something else.
  bool canCopyFrom(ConstParameterPtr other) const override;
  void copyValueFrom(ConstParameterPtr other) override;

  using ParameterTemplate::setValue;
  void setValue(unsigned int id, bool lock = false) { setValue(mDeclaration->get(id), lock); }
  void setValue(const std::string& name, bool lock = false) { setValue(mDeclaration->get(name), lock); }

  /// Disabling the present value selects the first enabled one.
  void enable(unsigned int id) { setEnabled(id, true); }
  void disable(unsigned int id) { setEnabled(id, false); }
  void setEnabled(unsigned int id, bool enabled);
  void enableAll();
  void disableAll();
  bool isEnabled(unsigned int id) const;

private:
  void selectFirstEnabled();

  mutable std::mutex mMutex; // Steps restrict their parameters even while they compute.
  std::set<unsigned int> mDisabledIds;
};

extern template class ParameterTemplate<Enum, EnumParameterDetails::ValuePolicy>;
}
