#include "OwnComputer.h"
#include "shared/data/SharedFolder.h"
#include <QCoreApplication>

int main(int argumentCount, char** arguments) {
    testing::InitGoogleTest(&argumentCount, arguments);
    const QCoreApplication application(argumentCount, arguments);
    SecondsForTheRest = 0; // whoever is killed here sends nothing more
    return RunTests();
}
