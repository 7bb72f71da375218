// Veldo Sync: an account's records and settings as one encrypted JSON text for each type, and the data source that its
// devices share.

import * as v from "valibot";
import { sessionOf } from "../accounts/sessions";
import { type Call, KB, LARGEST_BODY, type Routes, textUpTo } from "../base/api";
import type { Parts } from "../base/parts";

/**
 * Each name is both the `type` stored in sync_data and part of the label for `seal` and `open`.
 * Renaming one cuts off the rows that are stored under it.
 */
const syncType = v.picklist(["sync", "config", "books", "notes", "bookmarks", "plugins", "words"]);

const config = v.object({
  is_enable_veldo_sync: v.picklist(["yes", "no"]),
  default_sync_option: v.nullish(textUpTo(100), ""),
  default_sync_token: v.nullish(v.string(), ""),
});

interface AccountRow {
  created: number;
  is_syncing: number;
  sync_option: string;
  sync_token: string;
}

export function syncRoutes(parts: Parts): Routes {
  const { db, turns } = parts;

  // Serves as a route itself and feeds get_sync_token, so both answer from the same row and the
  // same opened token.
  function userRecord(call: Call) {
    const { account, key } = sessionOf(parts, call);
    const row = db.get<AccountRow>("SELECT * FROM accounts WHERE id = ?", account);
    // Switching sync off stores an empty token. The `&&` then passes the empty text on, and `open`
    // gets only text that was sealed.
    const token = row?.sync_token && key.open(Buffer.from(row.sync_token, "base64url"), "source").toString();
    return {
      account_id: account,
      time_created: row?.created,
      is_enable_veldo_sync: row?.is_syncing ? "yes" : "no",
      default_sync_option: row?.sync_option,
      default_sync_token: token,
    };
  }

  return {
    "member/user/get_info": userRecord,

    "pro/thirdparty/get_sync_token"(call) {
      const { default_sync_option, default_sync_token } = userRecord(call);
      return { default_sync_option, default_sync_token };
    },

    async "member/user/update_config"(call) {
      const { account, key } = sessionOf(parts, call);
      const wanted = await call.json(config, 128 * KB);
      const sql = "UPDATE accounts SET is_syncing = ?, sync_option = ?, sync_token = ? WHERE id = ?";
      if (wanted.is_enable_veldo_sync === "yes") {
        // The label "source" must be the one that userRecord opens with, and base64url the
        // encoding that it reads.
        const token = key.seal(wanted.default_sync_token, "source").toString("base64url");
        db.run(sql, 1, wanted.default_sync_option, token, account);
        return;
      }
      // Together, so that no account is left switched off with its data still stored.
      db.inOne(() => {
        db.run(sql, 0, "", "", account);
        db.run("DELETE FROM sync_data WHERE account = ?", account);
      });
      db.forgetDeleted();
    },

    async "pro/thirdparty/get_sync_data_by_type"(call) {
      const { account, key } = sessionOf(parts, call);
      const { type } = await call.json(v.object({ type: syncType }));
      const from = "FROM sync_data WHERE account = ? AND type = ?";
      // The size alone is read for the turn. The text is read after the wait, since another device
      // may have replaced or deleted it meanwhile.
      const stored = db.get<{ size: number }>(`SELECT length(sealed) AS size ${from}`, account, type);
      await turns.take(call, account, stored?.size ?? 0);
      const row = db.get<{ sealed: Uint8Array }>(`SELECT sealed ${from}`, account, type);
      return row ? key.open(row.sealed, `sync ${type}`).toString() : "";
    },

    async "pro/thirdparty/update_sync_data"(call) {
      const { account, key } = sessionOf(parts, call);
      // The turn comes before the body is read, so a waiting request does not yet hold its texts
      // in memory.
      await turns.take(call, account, call.size);
      const texts = await call.json(v.record(syncType, v.string()), LARGEST_BODY);
      // Only the types in the body are written: one with `sync` and `notes` leaves stored `books`
      // as they are. The values go by position, so they must follow the order of the table's
      // columns.
      db.inOne(() => {
        for (const [type, text] of Object.entries(texts)) {
          db.run(
            "INSERT OR REPLACE INTO sync_data VALUES (?, ?, ?)",
            account,
            type,
            key.seal(text, `sync ${type}`),
          );
        }
      });
    },
  };
}
