// The forms for drives that are added by entering their address and login. The entered values are the credential.

import type { TextKey } from "@/locales/textKey";

/**
 * `placeholder` and `note` are keys of translated texts, while `example` and `defaultValue` are
 * literal strings.
 */
export interface FormInput {
  type: "input";
  key: string;
  defaultValue: string;
  placeholder: TextKey;
  required: boolean;
  example?: string;
  isPassword?: boolean;
  note?: TextKey;
}

export interface DriveForm {
  label: TextKey;
  height: number;
  inputs: readonly FormInput[];
}

/**
 * `more` is spread last, so it overrides the defaults: an input is required unless it passes
 * `required: false`, as the S3 path does.
 */
const input = (key: string, placeholder: TextKey, more: Partial<FormInput> = {}): FormInput => ({
  type: "input",
  key,
  defaultValue: "",
  placeholder,
  required: true,
  ...more,
});

const url = (example: string) => input("url", "Please enter the URL", { example });
const password = input("password", "Please enter the password", { isPassword: true });
const login = [input("username", "Please enter the username"), password];
const folder = { example: "VeldoReader" };

/**
 * The port is only an example. `defaultValue` stays empty, so "21" is not filled in for the user.
 */
const serverInputs = (port: string) => [
  url("192.168.1.20"),
  input("port", "Please enter the port", { example: port }),
  input("dir", "Please enter the path", folder),
  ...login,
];

/**
 * `satisfies` checks each form but keeps the literal keys, from which `FormDrive` is derived; a
 * `Record<string, DriveForm>` annotation would widen that type to `string`. `height` is set by
 * hand and does not follow from `inputs`: two fields have 370, three 420, four 470, and both five
 * and seven 570. Adding an input therefore leaves it unchanged.
 */
export const InputConfig = {
  ftp: { label: "FTP", height: 570, inputs: serverInputs("21") },
  sftp: { label: "SFTP", height: 570, inputs: serverInputs("22") },
  smb: { label: "SMB", height: 570, inputs: serverInputs("445") },
  webdav: {
    label: "WebDAV",
    height: 470,
    inputs: [
      url("https://example.com/dav"),
      input("dir", "Path (need manually create the folder)", folder),
      ...login,
    ],
  },
  s3compatible: {
    label: "S3 Compatible",
    height: 570,
    inputs: [
      input("endpoint", "Please enter endpoint", { example: "https://s3.example.com" }),
      input("region", "Please enter region", { example: "ap-west-1" }),
      input("bucketName", "Please enter bucket name", { example: "veldo-reader-bucket" }),
      input("dir", "Please enter the path (optional)", { ...folder, required: false }),
      input("accessKeyId", "Please enter AccessKeyId", { isPassword: true }),
      input("secretAccessKey", "Please enter SecretAccessKey", { isPassword: true }),
      input("forcePathStyle", "Force path style (optional)", {
        required: false,
        note: "Enter 1 to enable, leave empty to disable. Required for some S3 storage services that are not compatible with virtual host style URL",
      }),
    ],
  },
  docker: { label: "Docker", height: 420, inputs: [url("http://192.168.1.20:8080"), ...login] },
  mega: { label: "MEGA", height: 370, inputs: [input("email", "Please enter your email"), password] },
} satisfies Record<string, DriveForm>;

export type FormDrive = keyof typeof InputConfig;

/**
 * Looks at own keys only, since `in` would also accept inherited names such as "toString".
 */
export const isFormDrive = (type: string): type is FormDrive => Object.hasOwn(InputConfig, type);
