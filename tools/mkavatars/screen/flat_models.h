// The models and pictures of the interface, from the table that describes and draws them (content/kelidra/screen.par).
#pragma once

#include "tools/mkavatars/kit/data_folder.h"
#include "tools/mkavatars/kit/table.h"

constexpr int kTexelsPerPixel = 2;

// The styles and signs that all drawings of the interface may use.
std::string StyleOf(const std::vector<Statement>& screen);

// `photos` are what the table shows with "over".
void MakeFlatModels(const std::vector<Statement>& screen, const std::map<std::string, Picture>& photos,
                    const DataFolder& data);
