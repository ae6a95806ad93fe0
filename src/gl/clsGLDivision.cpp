#include "gl/clsGLDivision.h"

bool clsGLDepartment::HasAccounts() const {
    return !DataFile()
                .QueryValue(QStringLiteral(R"(SELECT 1 FROM "GL Accounts" )"
                                           R"(WHERE Division = ? AND Department = ? LIMIT 1)"),
                            {Division(), Department()})
                .IsNull();
}

bool clsGLDivision::HasAccounts() const {
    return !DataFile()
                .QueryValue(QStringLiteral(R"(SELECT 1 FROM "GL Accounts" WHERE Division = ? LIMIT 1)"),
                            {Division()})
                .IsNull();
}

QList<GLDepartmentItem> clsGLDivision::Departments() const {
    QList<GLDepartmentItem> departments;
    clsGLDepartment row(DataFile());
    for (const clsGLDepartment& department : Each(row, "PrimaryKey", Division()))
        departments.append({department.Department(), department.Name()});
    return departments;
}
