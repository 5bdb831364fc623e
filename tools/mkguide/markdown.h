// The little of Markdown that the user guide is written in. A paragraph is one line.
#pragma once

#include <istream>
#include <string>
#include <vector>

namespace mkguide {

enum class Face { Plain, Italic, Bold, Code };

// What is never broken: a word, or a part of one where the face changes inside it.
struct Word {
    std::string text;
    Face face = Face::Plain;
    bool followsBlank = false;
};
using Text = std::vector<Word>;

struct Block {
    enum Kind { Title, Heading, Paragraph, Item, Row, Picture };

    Kind kind = Paragraph;
    Text text;
    Text label;        // the bullet or number of an item, the first cell of a row
    std::string file;  // of a picture
};

std::vector<Block> ReadMarkdown(std::istream& in);

}  // namespace mkguide
