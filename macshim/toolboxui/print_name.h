// What a printed file is called unless the user says otherwise.
#pragma once

#include <string>

void ProposePrintName(const std::string& name);  // without an extension; until the next one
