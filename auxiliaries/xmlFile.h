#pragma once

#include <boost/property_tree/ptree_fwd.hpp>
#include <string>

namespace lirka::aux
{
/// Throws boost::property_tree::xml_parser_error with the file name and the reason.
void readXmlFile(const std::string& fileName, boost::property_tree::ptree& tree);
/// Replaces the file as a whole or, with the same exception, not at all.
void writeXmlFile(const std::string& fileName, const boost::property_tree::ptree& tree);
}
