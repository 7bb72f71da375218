// The kit's common utilities under one name, for programs that use the kit without knowing its folders. The app itself
// imports each from its own module.

import { EmailProviders } from "./account/emailProviders";
import { getDisableThinkingParams } from "./config/disableThinkingParams";
import { databaseList } from "./records/databaseList";
import { configList } from "./settings/configList";
import { arrayBufferToBase64, Base64, base64ToArrayBuffer } from "./util/base64";
import { getExtension, getMimeType } from "./util/mimeTypes";
import { generateSHA256Hash, jsDigestSHA256 } from "./util/sha256";
import { simpleDecrypt, simpleEncrypt } from "./util/simpleEncrypt";

export const CommonTool = {
  getMimeType,
  getExtension,
  databaseList,
  configList,
  copyArrayBuffer: (buffer: ArrayBuffer): ArrayBuffer => buffer.slice(0),
  base64ToArrayBuffer,
  arrayBufferToBase64,
  generateSHA256Hash,
  jsDigestSHA256,
  simpleEncrypt,
  simpleDecrypt,
  getDisableThinkingParams,
  EmailProviders,
  Base64,
};
