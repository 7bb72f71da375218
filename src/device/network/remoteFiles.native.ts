// No module for phones speaks SFTP, FTP or SMB well enough: drives of these kinds are not offered there.

import { DeviceError } from "../deviceError";
import type { RemoteFiles, RemoteLogin } from "./remoteFiles";

export const hasRemoteFiles: boolean = false;

export function remoteFiles(_login: RemoteLogin, _patience: number): RemoteFiles {
  throw new DeviceError({ code: "other", message: "A phone cannot reach this kind of server" });
}

export const forgetHostKeys = async (): Promise<void> => {};
