#include <QCoreApplication>

// Fills the program folder: the database templates and the sample companies.
int main(int argumentCount, char** arguments) {
    const QCoreApplication application(argumentCount, arguments);
    return 0;
}
