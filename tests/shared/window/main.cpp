/*
 * Runs the tests in one Application object; the platform is chosen first because Qt reads it when
 * the application is built.
 */
#include "OwnComputer.h"
#include "shared/window/Dialogs.h"

int main(int argumentCount, char** arguments) {
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    testing::InitGoogleTest(&argumentCount, arguments);
    QLocale::setDefault(QLocale(QLocale::English, QLocale::UnitedStates)); // as the program does
    const Application application(argumentCount, arguments);
    return RunTests();
}
