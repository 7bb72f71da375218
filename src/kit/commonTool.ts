// The kit's common utilities under one name.

import { arrayBufferToBase64, Base64, base64ToArrayBuffer } from "./base64";
import { configList } from "./configList";
import { databaseList } from "./databaseList";
import { getDisableThinkingParams } from "./disableThinkingParams";
import { EmailProviders } from "./emailProviders";
import { getExtension, getMimeType } from "./mimeTypes";
import { generateSHA256Hash, jsDigestSHA256 } from "./sha256";
import { simpleDecrypt, simpleEncrypt } from "./simpleEncrypt";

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
