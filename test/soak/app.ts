// The parts of the app that a simulated device runs: its settings store, databases, backups and sync.

export { SyncUtil } from "@/kit/drives/syncUtil";
export { collectionUtil } from "@/kit/library/collectionUtil";
export { createKey } from "@/kit/records/recordKey";
export { Book, Bookmark, Note } from "@/kit/records/records";
export { ConfigService } from "@/kit/settings/configService";
export { writeBackup } from "@/services/backup/backupToLocal";
export { clearAllData } from "@/services/backup/clearData";
export { undoUnfinishedRestore } from "@/services/backup/replaceLibrary";
export { restoreFrom } from "@/services/backup/restoreFromLocal";
export { BookUtil } from "@/services/library/bookUtil";
export { CoverUtil } from "@/services/library/coverUtil";
export { finishJoins, joinCopies } from "@/services/library/joinBooks";
export { findKeptKeys, joinKept } from "@/services/library/keptBooks";
export { getDuplicateBooks, getInvalidBooks } from "@/services/library/leftovers";
export { deleteBooks } from "@/services/library/manyBooks";
export { findRescue, rescueBook } from "@/services/library/rescueBook";
export { withLibraryLock } from "@/services/libraryLock";
export { afterWrites, DatabaseService } from "@/services/records/databaseService";
export { deleteInvalidBooksAndCovers, findInvalidFiles } from "@/services/sync/invalidFiles";
export { generateSyncRecord } from "@/services/sync/resetJournal";
export { markFilesDue, syncLibrary } from "@/services/sync/syncLibrary";
export { TokenService } from "@/services/tokenService";
