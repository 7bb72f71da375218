import { useEffect, useState } from "react";
import { type AuthRequest, DriveAuthRequest, LoginAuthRequest } from "@/kit/config/oauthConfig";
import { i18n } from "@/locales/i18n";
import { getUserRequest } from "@/services/account/userApi";

/** Gives what a sign-in page still lacks, as it is shown; nothing for one that is ready, or while that is not known. */
export type ProviderHint = (service: string) => string | undefined;

const requests: Readonly<Record<string, AuthRequest>> = { ...LoginAuthRequest, ...DriveAuthRequest };

export async function fetchProviderHint(): Promise<ProviderHint> {
  const { data } = await getUserRequest().getProviders();
  return (service) => {
    const request = Object.hasOwn(requests, service) ? requests[service] : undefined;
    // A build can bring registrations of its own.
    const isReady =
      !request || !data || request.clientId || data.providers.includes(service.replace(/_exp$/, ""));
    return isReady ? undefined : i18n.t("To be set up on the account server first (see docs/server.md)");
  };
}

export function useProviderHint(): ProviderHint {
  const [hint, setHint] = useState<ProviderHint>(() => () => undefined);
  useEffect(() => void fetchProviderHint().then((told) => setHint(() => told)), []);
  return hint;
}
