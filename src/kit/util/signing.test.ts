/*
 * Checks signatureOf against one known request for each of three vendors. Every row pairs a
 * request and a signer with the expected signature, and one test body runs them all. The AWS row
 * gets its signer from awsSigner, so it also covers the key prefix and the date cut from the
 * timestamp; the other two rows write their signers out.
 */
import { expect, it } from "vitest";
import { awsSigner, type SignedRequest, type Signer, sha256Hex, signatureOf } from "./signing";

const form = "application/x-www-form-urlencoded; charset=utf-8";
const tencentBody = String.raw`{"Limit": 1, "Filters": [{"Values": ["\u672a\u547d\u540d"], "Name": "instance-name"}]}`;

interface Example {
  vendor: string;
  request: SignedRequest;
  /**
   * The signer's id has no influence here: signatureOf doesn't read it, only authorizationOf does.
   */
  signer: Signer;
  signature: string;
}

// The AWS row lists Version before Action and X-Amz-Date before Host, in mixed case, so it passes
// only if names are lowered and sorted before signing.
it.each<Example>([
  {
    vendor: "AWS",
    request: {
      method: "GET",
      path: "/",
      query: { Version: "2010-05-08", Action: "ListUsers" },
      headers: { "X-Amz-Date": "20150830T123600Z", Host: "iam.amazonaws.com", "Content-Type": form },
      payloadHash: sha256Hex(""),
    },
    signer: awsSigner(
      "AKIDEXAMPLE",
      "wJalrXUtnFEMI/K7MDENG+bPxRfiCYEXAMPLEKEY",
      "20150830T123600Z",
      "us-east-1",
      "iam",
    ),
    signature: "5d672d79c15b13162d9279b0855cfba6789a8edb4c82c400e06b5924a6f2b5d7",
  },
  {
    vendor: "Tencent",
    request: {
      method: "POST",
      path: "/",
      headers: { "content-type": "application/json; charset=utf-8", host: "cvm.tencentcloudapi.com" },
      payloadHash: sha256Hex(tencentBody),
    },
    signer: {
      algorithm: "TC3-HMAC-SHA256",
      id: "",
      secret: "TC5Dx4h5tWZXJjv95qr91tpXJCP5TEKRYVV",
      time: "1551113065",
      scope: ["2019-02-25", "cvm", "tc3_request"],
    },
    signature: "72e494ea809ad7a8c8f7a4507b9bddcbaa8e581f516e8da2f66e2c5a96525168",
  },
  {
    vendor: "Volcengine",
    request: {
      method: "GET",
      path: "/",
      query: { Action: "ListUsers", Limit: "10", Offset: "0", Version: "2018-01-01" },
      headers: { host: "iam.volcengineapi.com", "x-date": "20240619T071306Z" },
      payloadHash: sha256Hex(""),
    },
    signer: {
      algorithm: "HMAC-SHA256",
      id: "",
      secret: "WkRUmA9VXyhYASmnAJdCml1LXtbHcQGcRJlZgD6YIMyKXmS9RimVvKvaKO==",
      time: "20240619T071306Z",
      scope: ["20240619", "cn-beijing", "iam", "request"],
    },
    signature: "e31c4558bcfe08a286001f59cedbf0791ffd0b2362f10e55ee2627467bcdde93",
  },
])("signs the example that $vendor publishes", ({ request, signer, signature }) => {
  expect(signatureOf(request, signer).signature).toBe(signature);
});
