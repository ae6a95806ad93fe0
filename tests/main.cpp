#include "shared/data/SharedFolder.h"
#include <QCoreApplication>
#include <gtest/gtest.h>

int main(int argumentCount, char** arguments) {
    testing::InitGoogleTest(&argumentCount, arguments);
    const QCoreApplication application(argumentCount, arguments);
    SecondsForTheRest = 0; // whoever is killed here sends nothing more
    return RUN_ALL_TESTS();
}
