#pragma once

#include <QStringList>

// Copies whole jobs between the company and the open job archive (JCLibrary.h): project, job, categories,
// cost details and payments. A job that is there already is replaced when the user agrees.
enum class JobsGo { ToArchive, FromArchive };

// Each job is copied whole or not at all; at the end the user is told which were not.
void CopyArchivedJobs(JobsGo way, const QStringList& jobs, const QString& title);
