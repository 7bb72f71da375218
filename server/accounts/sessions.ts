// Devices and their tokens. A grant is a short-lived access token and the refresh token that brings the next grant;
// only their digests are stored. A refresh token stays good until one that it brought has been used, so a device whose
// renewal got no reply simply asks again.

import { type Call, Refusal } from "../base/api";
import { type Key, randomToken } from "../base/keys";
import type { Parts } from "../base/parts";

const ACCESS_SECONDS = 3600;
const MOST_DEVICES = 15;
/** Of the grants that one refresh token has brought, the newest that are kept. */
const MOST_UNCLAIMED = 8;

export interface DeviceFacts {
  device_uuid: string;
  device_name: string;
  device_os: string;
  os_version: string;
  device_type: string;
}

export interface Session {
  account: string;
  device: number;
  /** The account's own. */
  key: Key;
}

interface SessionRow {
  account: string;
  device: number;
  sealed_key: string;
  is_waiting: number;
}

/** Registers a device. One too many waits: it gets an access token that can only remove devices. */
export function openSession(parts: Parts, account: string, facts: DeviceFacts) {
  const { db, now } = parts;
  const { device_uuid, device_name, device_os, os_version, device_type } = facts;
  db.run("DELETE FROM devices WHERE account = ? AND is_waiting", account);
  const others = db.all("SELECT id FROM devices WHERE account = ? AND uuid != ?", account, device_uuid);
  const isWaiting = others.length >= MOST_DEVICES;
  db.run(
    `INSERT INTO devices (account, uuid, name, os, os_version, type, created, is_waiting) VALUES (?, ?, ?, ?, ?, ?, ?, ?)
      ON CONFLICT DO UPDATE SET name = excluded.name, os = excluded.os, os_version = excluded.os_version`,
    ...[account, device_uuid, device_name, device_os, os_version, device_type, now(), Number(isWaiting)],
  );
  const sql = "SELECT id FROM devices WHERE account = ? AND uuid = ?";
  const device = db.get<{ id: number }>(sql, account, device_uuid)?.id ?? 0;
  db.run("DELETE FROM grants WHERE device = ?", device);
  return { isWaiting, tokens: grant(parts, device, null, !isWaiting) };
}

export function renewSession(parts: Parts, refreshToken: string) {
  const { db, key } = parts;
  return db.inOne(() => {
    const sql = "SELECT id, device FROM grants WHERE refresh_digest = ?";
    const used = db.get<{ id: number; device: number }>(sql, key.digest(refreshToken));
    if (!used) throw new Refusal(401, "This device is no longer signed in.");
    db.run(
      `DELETE FROM grants WHERE device = ? AND id != ? AND id NOT IN
        (SELECT id FROM grants WHERE device = ? AND parent = ? ORDER BY id DESC LIMIT ${MOST_UNCLAIMED - 1})`,
      ...[used.device, used.id, used.device, used.id],
    );
    return grant(parts, used.device, used.id, true);
  });
}

/** Any token that does not count is called expired: whether the session is over shows when the device renews it. */
export function sessionOf(parts: Parts, call: Call, mayBeWaiting = false): Session {
  const row = findSession(parts, call);
  if (!row || (row.is_waiting && !mayBeWaiting)) throw new Refusal(402, "The access token has expired.");
  const key = parts.key.openAccountKey(row.sealed_key, row.account);
  return { account: row.account, device: row.device, key };
}

export const isSignedIn = (parts: Parts, call: Call): boolean => findSession(parts, call)?.is_waiting === 0;

export function listDevices({ db }: Parts, account: string, withWaiting: boolean) {
  return db.all<DeviceFacts & { time_created: number }>(
    `SELECT uuid AS device_uuid, name AS device_name, os AS device_os, os_version, type AS device_type,
      created AS time_created FROM devices WHERE account = ? AND is_waiting <= ? ORDER BY id`,
    ...[account, Number(withWaiting)],
  );
}

function findSession({ db, key, now }: Parts, call: Call): SessionRow | undefined {
  return db.get<SessionRow>(
    `SELECT account, device, sealed_key, is_waiting FROM grants JOIN devices ON devices.id = device
      JOIN accounts ON accounts.id = account WHERE access_digest = ? AND expires > ?`,
    ...[key.digest(call.token), now()],
  );
}

function grant({ db, key, now }: Parts, device: number, parent: number | null, isRenewable: boolean) {
  const access_token = randomToken();
  const refresh_token = isRenewable ? randomToken() : undefined;
  const expires_at = now() + ACCESS_SECONDS;
  db.run(
    "INSERT INTO grants (device, parent, access_digest, refresh_digest, expires) VALUES (?, ?, ?, ?, ?)",
    ...[
      device,
      parent,
      key.digest(access_token),
      refresh_token ? key.digest(refresh_token) : null,
      expires_at,
    ],
  );
  return { access_token, refresh_token, expires_at };
}
