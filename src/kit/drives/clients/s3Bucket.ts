// Builds and signs the requests to one bucket of an S3-compatible service.

import {
  authorizationOf,
  awsSigner,
  canonicalQuery,
  compactTime,
  percentEncode,
  sha256Hex,
  signatureOf,
} from "../../util/signing";
import { type CloudToken, DriveError, fieldOf } from "../driveClient";

/** Sent instead of the file's hash, for which the file would have to be read twice. */
const UNSIGNED = "UNSIGNED-PAYLOAD";
const IPV4 = /^\d{1,3}(\.\d{1,3}){3}$/;

type Fields = Record<string, string>;

/** Milliseconds. No service refuses a request for a smaller difference. */
const CLOCK_ERROR = 60_000;

export class S3Bucket {
  /** Milliseconds by which the server's clock is ahead of this device's. */
  private ahead = 0;

  constructor(private readonly record: CloudToken) {}

  /** Follows the server's clock. False when requests were already signed with its time. */
  setClock(serverTime: number): boolean {
    const ahead = serverTime - Date.now();
    if (!(Math.abs(ahead - this.ahead) > CLOCK_ERROR)) return false;
    this.ahead = ahead;
    return true;
  }

  /** The empty key is the bucket itself. Only PUT has a body. */
  request(
    method: string,
    key: string,
    { query = {}, headers = {} }: { query?: Fields; headers?: Fields } = {},
  ) {
    const { url, host, path } = this.locate(key);
    const signer = this.signer();
    const payloadHash = method === "PUT" ? UNSIGNED : sha256Hex("");
    const sent = { ...headers, "x-amz-content-sha256": payloadHash, "x-amz-date": signer.time };
    const signed = { method, path, query, headers: { ...sent, host }, payloadHash };
    return {
      method,
      url: [url, canonicalQuery(query)].filter(Boolean).join("?"),
      headers: { ...sent, Authorization: authorizationOf(signed, signer) },
    };
  }

  /** A presigned URL: the object can be fetched from it without headers. */
  presign(key: string, seconds: number): string {
    const { url, host, path } = this.locate(key);
    const signer = this.signer();
    const query = {
      "X-Amz-Algorithm": signer.algorithm,
      "X-Amz-Credential": [signer.id, ...signer.scope].join("/"),
      "X-Amz-Date": signer.time,
      "X-Amz-Expires": String(seconds),
      "X-Amz-SignedHeaders": "host",
    };
    const signed = { method: "GET", path, query, headers: { host }, payloadHash: UNSIGNED };
    return `${url}?${canonicalQuery(query)}&X-Amz-Signature=${signatureOf(signed, signer).signature}`;
  }

  private shouldUsePathStyle({ hostname, port, protocol }: URL): boolean {
    if (!["", "no"].includes(this.field("forcePathStyle")) || port) return true;
    // An IP address has no subdomains, not every bucket name can be one, and certificates cover none with dots.
    const fits = protocol === "https:" ? /^[a-z\d-]+$/ : /^[a-z\d.-]+$/;
    return IPV4.test(hostname) || hostname.startsWith("[") || !fits.test(this.field("bucketName"));
  }

  private locate(key: string) {
    if (!/^https?:\/\/[^/]/i.test(this.field("endpoint"))) {
      throw new DriveError("unreachable", "The endpoint is no address");
    }
    const endpoint = new URL(this.field("endpoint"));
    const bucket = this.field("bucketName");
    const isByPath = this.shouldUsePathStyle(endpoint);
    const host = isByPath ? endpoint.host : `${bucket}.${endpoint.host}`;
    const names = [...(isByPath ? [bucket] : []), ...key.split("/")].map(percentEncode);
    const path = [endpoint.pathname.replace(/\/+$/, ""), ...names].join("/");
    return { url: `${endpoint.protocol}//${host}${path}`, host, path };
  }

  private signer() {
    const [id, secret] = [this.field("accessKeyId"), this.field("secretAccessKey")];
    return awsSigner(id, secret, compactTime(new Date(Date.now() + this.ahead)), this.field("region"), "s3");
  }

  private field(name: string): string {
    return fieldOf(this.record, name).trim();
  }
}
