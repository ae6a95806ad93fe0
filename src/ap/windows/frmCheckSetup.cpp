#include "ap/windows/frmCheckSetup.h"

#include "ap/PrintAPCheck.h"
#include <cmath>

constexpr double TwipsIn[] = {1440, 20, 1}; // an inch, a point

frmCheckSetup::frmCheckSetup() : Window(QStringLiteral("Check Setup")) {
    const CheckPosition position = ReadCheckPosition();
    ShowIn(Twips, position.Right, position.Down);
    Unit.SetIndex(Twips);
    Unit.Changed([this] { ShowIn(Units(Unit.Index()), InTwips(Horizontal), InTwips(Vertical)); });
    OKAndCancel([this] { return Accept(); });
}

double frmCheckSetup::InTwips(const Entry& field) const {
    return TextToDouble(field.Text()) * TwipsIn[shown];
}

void frmCheckSetup::ShowIn(Units units, double right, double down) {
    shown = units;
    Horizontal.SetText(QString::number(right / TwipsIn[units]));
    Vertical.SetText(QString::number(down / TwipsIn[units]));
}

bool frmCheckSetup::Accept() {
    if (SaveCheckPosition({int(std::lround(InTwips(Horizontal))), int(std::lround(InTwips(Vertical)))}))
        return true;
    return Refuse(QStringLiteral("The new check position could not be recorded in the TW.INI file."));
}
