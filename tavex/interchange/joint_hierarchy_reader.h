// Reads joint hierarchies: texts that name the parts of a figure, how deep each hangs, how it turns, and which limbs
// inverse kinematics can drive.
//
//     objFile :Runtime:Geometries:converted:man.obj
//     1 hip yzx
//     2 lThigh yzx
//     3 lShin yzx thigh.obj
//     ikChain leftLeg lThigh lShin lFoot
#pragma once

#include <cstdio>
#include <string>
#include <vector>

#include "tavex/interchange/figure_text.h"

// x, y and z in any order, of either case: they become the order. False leaves it alone.
bool IsRotationOrder(std::string_view word, std::array<char, 3>& order);

// Fills in names, orders, parents, chains and the geometry file. Beside each part stands the OBJ file of its own, if it
// has one. 0, or -1 for a wrong number of words, -2 for the depth, -3 for the order of rotation.
int ReadJointHierarchy(std::FILE* file, FigureDescription& figure, std::vector<std::string>& partFiles);
