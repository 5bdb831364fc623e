#include "kelidra/shell/app/application.h"

int main(int count, char** arguments) {
    kelidra::CEditorApp application;
    return application.Run(std::vector<std::string>(arguments + 1, arguments + count));
}
