// As the start-up picture and About show it.
#pragma once

constexpr char kProgramVersion[] = "4.0.0 .86";
