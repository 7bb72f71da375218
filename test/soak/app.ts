// What a simulated device runs: the app's own settings store, databases and sync.

export { SyncUtil } from "@/kit/drives/syncUtil";
export { Book, Bookmark, Note } from "@/kit/records/records";
export { ConfigService } from "@/kit/settings/configService";
export { BookUtil } from "@/services/library/bookUtil";
export { CoverUtil } from "@/services/library/coverUtil";
export { DatabaseService } from "@/services/records/databaseService";
export { deleteInvalidBooksAndCovers, findInvalidFiles } from "@/services/sync/invalidFiles";
export { syncLibrary } from "@/services/sync/syncLibrary";
export { TokenService } from "@/services/tokenService";
