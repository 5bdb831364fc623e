#include "platform/programs.h"
#include "tavex/app/shell/program_entry.h"

int main(int count, char** arguments) {
    return WinMain(host::CommandLineOf(count, arguments));
}
