// Gives objects the standard hierarchy of a figure and its orders of rotation, as two files beside the program tell
// them. Objects that go by a standard name take part, whatever the case of its letters, and those that are called as
// figures show their parts.
#pragma once

#include <array>
#include <span>
#include <string>
#include <vector>

class actor;

class CStdHierarchy {
  public:
    // Paths as scenes name files. False after a message.
    bool ReadFigureLinks(const std::string& path);  // a figure block that says which part hangs on which
    bool ReadGimbals(const std::string& path);      // lines with depth, part and order, for parts that have links

    // Objects keep their places. One whose parent isn't there hangs on the next above that is. Props take the standard
    // internal names, by which poses find the parts of the figure that is made of them.
    void ApplyLinks(std::span<actor* const> actors) const;
    void ApplyGimbals(std::span<actor* const> actors) const;

  private:
    struct Link {
        std::string child, parent;
        std::array<char, 3> order = {'y', 'z', 'x'};
    };
    actor* NearestAbove(const Link& link, std::span<actor* const> actors) const;

    std::vector<Link> links;
};
