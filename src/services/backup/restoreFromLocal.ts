// Puts a backup that the user picks in the place of the library. Files that it does not hold stay.

import { type GivenFile, pickArchive } from "@/device/exchange/givenFiles";
import { cacheDirectory, files } from "@/device/storage/files";
import { ConfigService, type StoredObject } from "@/kit/settings/configService";
import { COVER_CHOICES } from "@/kit/sync/coverTasks";
import { bookKeyOf } from "@/kit/sync/fileTasks";
import { i18n } from "@/locales/i18n";
import { BookUtil } from "../library/bookUtil";
import { preferLocalCovers } from "../library/coverChoices";
import { markPending } from "../sync/pendingOnDrive";
import { keepSecrets } from "../sync/syncDocuments";
import { toast } from "../toast";
import { runTask, withPercent } from "./backupTask";
import { readBackup } from "./readBackup";
import { replaceLibrary } from "./replaceLibrary";

const id = "restore";
const workFolder = files.join(cacheDirectory, "restore");

/** Returns true if the library has changed, so that its screens must be refreshed. */
export async function restoreFromLocal(): Promise<boolean> {
  const picked = await pickArchive();
  return picked ? restoreFrom(picked) : false;
}

export function restoreFrom(picked: Pick<GivenFile, "copyInto">): Promise<boolean> {
  const report = (percent: number) => toast.loading(withPercent("Restoring...", percent), { id });
  return runTask({ id, name: "restoreFromLocal", text: withPercent("Restoring...", 0) }, async () => {
    await files.remove(workFolder);
    try {
      const archive = await picked.copyInto(files.join(workFolder, "picked"));
      const { replacement, secrets } = await readBackup(archive, files.join(workFolder, "unpacked"), report);
      report(100);
      const choices = ConfigService.getAllObjectConfig(COVER_CHOICES);
      await replaceLibrary(replacement).finally(BookUtil.clearBookNameList);
      await followRestoredCovers(replacement.paths, choices).catch(log);
      // Only now, because changes of the secure store cannot be undone.
      for (const { group, key, record } of secrets) await keepSecrets(group, key, record).catch(log);
    } finally {
      await files.remove(workFolder).catch(log);
    }
    toast.success(i18n.t("Restore successfully"), { id });
  });
}

/** Takes what the backup has changed of the covers for the user's new choice. `before` are the former choices. */
async function followRestoredCovers(paths: readonly string[], before: StoredObject): Promise<void> {
  const restored = paths.flatMap((path) =>
    path.startsWith("cover/") ? (bookKeyOf(path.slice("cover/".length)) ?? []) : [],
  );
  const choices = ConfigService.getAllObjectConfig(COVER_CHOICES);
  // The backup may have a choice whose picture had not arrived yet when it was made.
  markPending(
    "cover",
    restored.filter((key) => choices[key]),
  );
  await preferLocalCovers(
    restored.filter((key) => before[key] && JSON.stringify(before[key]) !== JSON.stringify(choices[key])),
  );
}

/** For what fails beside the restore itself. */
const log = (error: unknown) => console.error("restoreFromLocal error:", error);
