#include <QApplication>
int main(int argumentCount, char** arguments) {
    QApplication application(argumentCount, arguments);
    return 0;
}
