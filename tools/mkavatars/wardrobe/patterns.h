// The banks of patterns that the editor multiplies into clothes (content/kelidra/patterns.par).
#pragma once

#include "tools/mkavatars/kit/data_folder.h"
#include "tools/mkavatars/kit/table.h"

using Patterns = std::map<std::string, Picture>;

Patterns MakePatterns(const std::vector<Statement>& table);
void WriteBanks(const std::vector<Statement>& table, const Patterns& patterns, const std::string& style,
                const DataFolder& data);
