/*
 * Turns a call to an AWS service into a request that is ready to send. It signs the method, path,
 * query, headers and body hash with the user's keys, then adds the signature to the headers. A
 * call with content becomes a POST, one without a GET.
 */
import type { PluginConfig } from "@/kit/records/records";
import { authorizationOf, awsSigner, compactTime, sha256Hex } from "@/kit/util/signing";
import type { ServiceRequest } from "./serviceHttp";

interface AwsCall {
  path: string;
  query?: Record<string, string>;
  headers?: Record<string, string>;
  content?: object;
}

/** A signed request to one of Amazon's services, in the user's region. */
export function awsRequest(
  service: string,
  config: PluginConfig,
  { path, query, content, ...call }: AwsCall,
): ServiceRequest {
  const region = config.region || "us-east-1";
  const host = `${service}.${region}.amazonaws.com`;
  const time = compactTime(new Date());
  // This one string is both hashed and sent, since the signature holds only for identical bytes.
  const body = content && JSON.stringify(content);
  const headers = { ...call.headers, "X-Amz-Date": time };
  const Authorization = authorizationOf(
    {
      method: body ? "POST" : "GET",
      path,
      query,
      headers: { ...headers, host },
      payloadHash: sha256Hex(body ?? ""),
    },
    awsSigner(config.accessKeyId ?? "", config.secretAccessKey ?? "", time, region, service),
  );
  return { url: `https://${host}${path}`, query, body, headers: { ...headers, Authorization } };
}
