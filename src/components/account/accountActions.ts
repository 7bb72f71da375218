// What the account's screens ask of the server, with the toasts that tell how it went and the screen that follows.

import { Keyboard } from "react-native";
import type { ServerReply } from "@/kit/account/serverReply";
import type { AccountDevice } from "@/kit/account/userRequest";
import type { LoginProvider } from "@/kit/config/oauthConfig";
import { i18n } from "@/locales/i18n";
import { type AccountAction, openLoginPage } from "@/services/account/authorization";
import { handleClearToken } from "@/services/account/session";
import { reported, showFailure } from "@/services/account/sessionClient";
import { getUserRequest, loginProof, loginRegister } from "@/services/account/userApi";
import { navigation } from "@/services/navigation";
import { handleAutoCloudSync } from "@/services/sync/veldoSync";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { syncChanges } from "@/stores/requestSync";
import { returnToWork } from "../sheets/loginVisit";
import { fetchSources } from "../sync/binding";

const { t } = i18n;

/** `onDevicesRemoved` is called when the account had too many, and the user has to sign in once more. */
export async function handleLogin(provider: LoginProvider, code: string, onDevicesRemoved?: () => void) {
  const login = { id: "login" };
  toast.loading(t("Logging in..."), login);
  const reply = withHint(provider, await loginRegister(provider, code));
  if (reply.code === 200) {
    Keyboard.dismiss();
    await useManagerStore.getState().fetchIsAuthed();
    // Whether this account has Veldo Sync decides what binding a drive does.
    await useManagerStore.getState().fetchUserInfo();
    const hasSource = await handleAutoCloudSync();
    fetchSources();
    toast.success(t("Login successful"), login);
    if (returnToWork()) syncChanges();
    else if (hasSource) navigation.replace("/", { operation: "fetchAll" });
    else navigation.replace("/bind-drive");
  } else if (reply.code === 20010) {
    Keyboard.dismiss();
    toast.dismiss(login.id);
    showDevices(reply.data?.devices ?? [], () => {
      onDevicesRemoved?.();
      toast.success(t("Please login again"), login);
    });
  } else {
    showFailure("Login failed, error code", reply, login);
  }
}

/** Leads to where the user shows that a login is theirs; the action goes on from there. */
export async function askForProof(provider: LoginProvider, action: AccountAction): Promise<void> {
  if (provider === "email") navigation.replace("/verify-email", { operation: action });
  else await openLoginPage("setting/account", provider, action);
}

/** Tells whether it was added. */
export async function handleAddLogin(provider: LoginProvider, code: string): Promise<boolean> {
  const adding = { id: "addLogin" };
  toast.loading(t("Adding..."), adding);
  const reply = withHint(provider, await getUserRequest().addLogin(loginProof(provider, code)));
  if (reported(reply, "Addition failed, error code", adding).code !== 200) return false;
  toast.success(t("Addition successful"), adding);
  void useManagerStore.getState().fetchLoginOptionList();
  return true;
}

export async function handleRemoveLogin(provider: LoginProvider): Promise<void> {
  const removing = { id: "removeLogin" };
  toast.loading(t("Removing..."), removing);
  const reply = await getUserRequest().removeLogin({ provider });
  if (reported(reply, "Removal failed, error code", removing).code !== 200) return;
  toast.success(t("Removal successful"), removing);
  await useManagerStore.getState().fetchLoginOptionList();
}

export async function handleDeleteAccount(provider: LoginProvider, code: string): Promise<void> {
  const deleting = { id: "deleteAccount" };
  toast.loading(t("Deleting..."), deleting);
  const reply = await getUserRequest().deleteAccount(loginProof(provider, code));
  if (reported(reply, "Deletion failed, error code", deleting).code !== 200) return;
  toast.success(t("Deletion successful"), deleting);
  await signOut();
  Keyboard.dismiss();
  navigation.replace("/setting");
}

export async function manageDevices(): Promise<void> {
  const { code, data } = reported(await getUserRequest().getDevice(), "Fetch failed, error code");
  if (code === 200) showDevices(data?.devices ?? []);
}

/** On this device only. Tells whether the user is signed out. */
export async function logOut(): Promise<boolean> {
  const logout = { id: "logout" };
  toast.loading(t("Logging out..."), logout);
  try {
    await signOut();
    toast.success(t("Logout successful"), logout);
    return true;
  } catch (error) {
    console.error("Logging out failed", error);
    toast.error(t("Operation failed"), logout);
    return false;
  }
}

async function signOut(): Promise<void> {
  await handleClearToken();
  await useManagerStore.getState().fetchIsAuthed();
}

function showDevices(devices: readonly AccountDevice[], onConfirm?: () => void): void {
  useManagerStore.setState({
    deviceRemovalConfig: { devices, onConfirm },
    currentSheet: "selectDeviceSheet",
  });
}

/** Without a reason from the server, a 400 at an email login means that the address or code is wrong. */
function withHint<Reply extends ServerReply>(provider: LoginProvider, reply: Reply): Reply {
  const isUnexplained = provider === "email" && reply.code === 400 && !i18n.knows(reply.msg);
  return isUnexplained ? { ...reply, msg: "Please make sure the email and code are correct" } : reply;
}
