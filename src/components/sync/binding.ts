// Binds a drive as a data source, in one of three ways: with a form, by signing in on the provider's page (OAuth), or
// with a pasted token.

import { forgetHostKeys } from "@/device/network/remoteFiles";
import { DriveAuthRequest, type OAuthDrive } from "@/kit/config/oauthConfig";
import { DriveError } from "@/kit/drives/driveClient";
import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { type FormDrive, InputConfig, isFormDrive } from "@/kit/sync/inputConfig";
import { SyncOptions } from "@/kit/sync/syncOptions";
import { reachServer } from "@/kit/util/serverAddress";
import { i18n } from "@/locales/i18n";
import { type DriveScreenName, openDrivePage } from "@/services/account/authorization";
import { leadToLogin } from "@/services/account/session";
import { encryptToken, onSyncCallback } from "@/services/account/thirdpartyApi";
import { explainFailure } from "@/services/explainFailure";
import { forgetMergeAnswer } from "@/services/sync/mergeConsent";
import { sourceLabel } from "@/services/sync/sourceLabel";
import { expectNewDrive } from "@/services/sync/syncLibrary";
import { testConnection } from "@/services/sync/testConnection";
import { tellServer } from "@/services/sync/veldoSync";
import { toast } from "@/services/toast";
import { type InputValues, useManagerStore } from "@/stores/managerStore";
import { closeSheetNamed, inputSheetName, openInputSheet, openListSheet } from "../sheets/sheetRequests";

const { t } = i18n;

/** The screen from which a drive is bound. */
export interface BindingHost {
  screen: DriveScreenName;
  /** Called when the data source is bound. The screen decides whether it becomes the default. */
  onBound: (source: string) => unknown;
}

/** "microsoft_exp" can only be bound with a pasted token, and "icloud" needs no binding. */
export const offeredSources = SyncOptions.filter(
  ({ value }) => value !== "microsoft_exp" && value !== "icloud",
);

const isOAuthDrive = (source: string): source is OAuthDrive => Object.hasOwn(DriveAuthRequest, source);

export function fetchSources(): void {
  useManagerStore.getState().fetchDataSourceList();
  useManagerStore.getState().fetchDefaultSyncOption();
}

/**
 * Makes a data source the default. With Veldo Sync, the account server is told, which informs the other devices.
 * Returns false if the server has rejected the change; the user has been told why.
 */
export async function setDefaultSource(source: string): Promise<boolean> {
  ConfigService.setItem("defaultSyncOption", source);
  forgetMergeAnswer();
  expectNewDrive();
  fetchSources();
  return !source || !isOn("isEnableVeldoSync") || tellServer("yes");
}

/**
 * Runs `go` if the user is signed in. Binding needs an account, because the account server encrypts the credentials.
 */
export function requireSignIn(go: () => unknown): void {
  if (useManagerStore.getState().isAuthed) go();
  else leadToLogin();
}

export function handleBind(host: BindingHost, source: string): void {
  if (isFormDrive(source)) openForm(host, source);
  else if (isOAuthDrive(source)) void openDrivePage(host.screen, source);
}

/** Binds a drive with the authorisation code from the provider's page. Returns whether it succeeded. */
export async function bindWithCode(host: BindingHost, source: OAuthDrive, code: string): Promise<boolean> {
  const isBound = (await onSyncCallback(source, code)).code === 200;
  if (isBound) finish(host, source);
  return isBound;
}

export async function enterToken(host: BindingHost): Promise<void> {
  const list = SyncOptions.filter(
    ({ value, scoped }) => isOAuthDrive(value) && !(scoped && host.screen === "import-cloud"),
  ).map(({ label, value }) => ({
    label,
    value,
  }));
  const title = t("Select data source");
  const chosen = await openListSheet({ title, list, target: "bindDrive", height: 450, isDismiss: false });
  const source = chosen?.value ?? "";
  if (!chosen || !isOAuthDrive(source)) return;
  const name = sourceLabel(source);
  const placeholder = t("Enter the {{name}} token", { name });
  openInputSheet({
    title: t("Add {{name}}", { name }),
    inputs: [{ type: "input", key: "token", defaultValue: "", placeholder, required: true }],
    height: 350,
    handleConfirm: async ({ token = "" }) => void (await bindWithCode(host, source, token)),
  });
}

/** The toast id for this form, so that each message replaces the previous one. */
const id = "bindDrive";

function openForm(host: BindingHost, source: FormDrive): void {
  const { label, inputs, height } = InputConfig[source];
  // The server's host key has changed if the user deletes the data source and adds it again; this accepts the new key.
  if (source === "sftp" && !ConfigService.getAllListConfig("dataSourceList").includes(source)) {
    forgetHostKeys().catch((error) => console.error("Error forgetting host keys:", error));
  }
  openInputSheet({
    title: t("Add {{name}}", { name: t(label) }),
    inputs: inputs.map(({ placeholder, note, ...input }) => ({
      ...input,
      placeholder: t(placeholder),
      note: note && t(note),
    })),
    height,
    isShowTest: true,
    async handleTest(values) {
      if (await connect(source, values)) toast.success(t("Connection successful"), { id });
    },
    async handleConfirm(values) {
      const working = await connect(source, values);
      if (working && (await onConfirmInput(source, working))) finish(host, source);
    },
  });
}

/** The address field of each form in which the protocol may be missing. */
const addressFields: Partial<Record<FormDrive, string>> = {
  webdav: "url",
  docker: "url",
  s3compatible: "endpoint",
};

/**
 * Tests the connection. Returns the values with the complete address that has worked, or null after showing the error.
 */
async function connect(source: FormDrive, values: InputValues): Promise<InputValues | null> {
  toast.loading(t("Testing connection..."), { id });
  const attempt = async (record: InputValues) => {
    const failure = await testConnection(source, record);
    if (failure) throw failure;
    return record;
  };
  const field = addressFields[source];
  const typed = (field && values[field]) || "";
  try {
    if (!field || !typed || typed.includes("://")) return await attempt(values);
    return await reachServer(typed, (address) => attempt({ ...values, [field]: address }), isRefusal);
  } catch (failure) {
    toast.error(explainFailure(t(InputConfig[source].label), failure), { id, duration: 6_000 });
    return null;
  }
}

const isRefusal = (error: unknown) => error instanceof DriveError && error.trouble === "refused";

async function onConfirmInput(source: FormDrive, values: InputValues): Promise<boolean> {
  toast.loading(t("Binding..."), { id });
  if ((await encryptToken(source, values)).code !== 200) {
    // The error message is already visible.
    toast.dismiss(id);
    return false;
  }
  ConfigService.setListConfig(source, "dataSourceList");
  toast.success(t("Binding successful"), { id });
  return true;
}

function finish(host: BindingHost, source: string): void {
  closeSheetNamed(inputSheetName);
  host.onBound(source);
  fetchSources();
}
