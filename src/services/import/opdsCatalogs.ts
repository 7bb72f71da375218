// The user's OPDS catalogues. The records are synced; the passwords stay in this device's secure store.

import type { CatalogAuth } from "@/kit/opds/catalogAuth";
import { createKey } from "@/kit/records/recordKey";
import { ConfigService } from "@/kit/settings/configService";
import { deleteSecrets, joinSecrets, storeSecrets } from "@/kit/settings/secretFields";
import { TokenService } from "../tokenService";

export interface OPDSCatalog {
  id: string;
  title: string;
  url: string;
  username: string;
  /** The user has entered an empty password on purpose. */
  isPasswordEmpty?: boolean;
}

const [RECORDS, ORDER] = ["opdsCatalogs", "opdsCatalogList"] as const;

/** The catalogues, newest first. Some may be missing in the stored order if it was synced from another device. */
export function loadCatalogs(): OPDSCatalog[] {
  const records = ConfigService.getAllObjectConfig<OPDSCatalog>(RECORDS);
  const ids = new Set([...ConfigService.getAllListConfig(ORDER), ...Object.keys(records)]);
  return [...ids].flatMap((id) => records[id] ?? []);
}

export async function addCatalog(title: string, { url, username, password }: CatalogAuth): Promise<void> {
  const id = createKey();
  const catalog = { id, title: title.trim() || url, url, username, isPasswordEmpty: !!username && !password };
  await savePassword(catalog, password);
  ConfigService.setObjectConfig(id, catalog, RECORDS);
  ConfigService.setListConfig(id, ORDER);
}

/** One that its user has not named takes its own title, as soon as that is known. */
export function nameCatalog(id: string, title = ""): void {
  const catalog = loadCatalogs().find((known) => known.id === id);
  if (!catalog || catalog.title !== catalog.url || !title.trim()) return;
  ConfigService.setObjectConfig(id, { ...catalog, title: title.trim() }, RECORDS);
}

export async function savePassword(catalog: OPDSCatalog, password: string): Promise<void> {
  const { id, url, username } = catalog;
  await storeSecrets(TokenService, RECORDS, id, { url }, new Map([["password", password]]));
  const isPasswordEmpty = !!username && !password;
  if (isPasswordEmpty !== !!catalog.isPasswordEmpty) {
    ConfigService.setObjectConfig(id, { ...catalog, isPasswordEmpty }, RECORDS);
  }
}

export function removeCatalog(id: string): Promise<void> {
  ConfigService.deleteObjectConfig(id, RECORDS);
  ConfigService.deleteListConfig(id, ORDER);
  return deleteSecrets(TokenService, RECORDS, id);
}

/** Whether this device has yet to be told the password. */
export const lacksPassword = (
  { username, isPasswordEmpty }: OPDSCatalog,
  { password }: CatalogAuth,
): boolean => !!username && !password && !isPasswordEmpty;

export const authOf = ({ id, url, username }: OPDSCatalog): Promise<CatalogAuth> =>
  joinSecrets(TokenService, RECORDS, id, { url, username, password: "" });
