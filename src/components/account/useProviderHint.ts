import { useEffect, useState } from "react";
import { type AuthRequest, DriveAuthRequest, LoginAuthRequest } from "@/kit/config/oauthConfig";
import type { TextKey } from "@/locales/textKey";
import { getUserRequest } from "@/services/account/userApi";

/** Tells what a sign-in page still lacks; nothing for one that is ready, or while that is not known. */
export type ProviderHint = (service: string) => TextKey | undefined;

const requests: Readonly<Record<string, AuthRequest>> = { ...LoginAuthRequest, ...DriveAuthRequest };

async function fetchProviderHint(): Promise<ProviderHint> {
  const { data } = await getUserRequest().getProviders();
  return (service) => {
    const request = Object.hasOwn(requests, service) ? requests[service] : undefined;
    // A build can bring registrations of its own.
    const isReady =
      !request || !data || request.clientId || data.providers.includes(service.replace(/_exp$/, ""));
    return isReady ? undefined : "To be set up on the account server first (see docs/server.md)";
  };
}

/** The next screen shows at once what the last one has heard: lines that come later push its rows away. */
let latest: ProviderHint = () => undefined;

export function useProviderHint(): ProviderHint {
  const [hint, setHint] = useState(() => latest);
  useEffect(() => {
    void fetchProviderHint().then((told) => {
      latest = told;
      setHint(() => told);
    });
  }, []);
  return hint;
}
