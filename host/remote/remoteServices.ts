// The services for file servers, and the check of what the page asks of them.

import * as v from "valibot";
import { type Service, withProgress } from "../appServer";
import type { RemoteServers } from "./remoteServers";

/** No text may add a line to a command. */
const text = v.pipe(v.string(), v.regex(/^\P{Cc}*$/u, "A control character is not allowed here"));
/**
 * Paths are absolute, and the rule for control characters holds for them as well.
 */
const path = v.pipe(text, v.startsWith("/"));

/**
 * The three schemas read the same flat data. Each returns only its own keys, since `v.object`
 * drops unknown ones.
 */
const Caller = v.object({ id: v.string(), patience: v.number() });
const Login = v.object({
  protocol: v.picklist(["sftp", "ftp", "smb"]),
  host: text,
  port: v.number(),
  username: text,
  password: text,
});
/**
 * The verb decides which other fields are required. `file` is only checked to be a string here;
 * RemoteServers resolves it through Paths.
 */
const Order = v.variant("verb", [
  v.object({ verb: v.picklist(["list", "makeFolder", "remove"]), path }),
  v.object({ verb: v.picklist(["upload", "download"]), path, file: v.string() }),
  v.object({ verb: v.literal("rename"), path, to: path }),
]);

export const remoteServices = (remote: RemoteServers): Record<string, Service> => ({
  "remote/run": ({ data, response, gone }) =>
    withProgress(response, async (report) =>
      remote.run({
        ...v.parse(Caller, data),
        login: v.parse(Login, data),
        order: v.parse(Order, data),
        // Only the bytes done are known here, so the total is given as 0.
        progress: (done) => report({ done, total: 0 }),
        gone,
      }),
    ),
  "remote/close": ({ data }) => remote.close(String(data.id)),
  "remote/forgetHostKeys": () => remote.forgetHostKeys(),
});
