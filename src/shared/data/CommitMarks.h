#pragma once

// A commit to several files at once holds when SQLite deletes a file beside the first one, such as
// "TW001.MDB-mj1A2B3C94F". Until then a crash is undone in each of them. But SQLite looks for that file only where the
// crashed computer had the folder, and tidies it away when it has undone the first file, even if another one lies on a
// drive that isn't connected: what was half written there would stay.
void MindCommitMarks(); // before any file is opened
