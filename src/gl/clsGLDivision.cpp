#include "gl/clsGLDivision.h"

bool clsGLDepartment::HasAccounts() const {
    return !DataFile()
                .QueryValue(QStringLiteral("SELECT 1 FROM \"GL Accounts\" WHERE Division = ? AND "
                                           "Department = ? LIMIT 1"),
                            {Division(), Department()})
                .IsNull();
}

bool clsGLDivision::HasAccounts() const {
    return !DataFile()
                .QueryValue(QStringLiteral("SELECT 1 FROM \"GL Accounts\" WHERE Division = ? LIMIT 1"),
                            {Division()})
                .IsNull();
}

QList<GLDepartmentItem> clsGLDivision::Departments() const {
    QList<GLDepartmentItem> departments;
    clsGLDepartment department(DataFile());
    for (bool found = department.Read(">=", Division(), 0); found && department.Division() == Division();
         found = department.MoveNext())
        departments.append({department.Department(), department.Name()});
    return departments;
}
