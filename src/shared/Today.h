#pragma once

#include <QDate>

QDate Today();           // by the computer's clock
void TurnDay(int later); // for tests: it shows so many days more
