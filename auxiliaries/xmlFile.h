#pragma once

#include <boost/property_tree/ptree_fwd.hpp>
#include <string>

namespace lirka::aux
{
/// Throws boost::property_tree::xml_parser_error with the file name and the reason.
void readXmlFile(const std::string& fileName, boost::property_tree::ptree& tree);
}
