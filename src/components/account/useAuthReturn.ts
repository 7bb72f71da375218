// For every screen that a sign-in page leads back to: hears the code that answers this screen's own request, once.

import { useFocusEffect, useLocalSearchParams, useRouter } from "expo-router";
import { useCallback, useRef } from "react";
import {
  DriveAuthRequest,
  LoginAuthRequest,
  type LoginProvider,
  type OAuthDrive,
} from "@/kit/config/oauthConfig";
import {
  type AccountAction,
  type DriveScreenName,
  type LoginScreenName,
  takeAuthRequest,
} from "@/services/account/authorization";

/**
 * A returned promise joins the chain in useAuthReturn, so its rejection is logged there.
 */
type OnReturn<Service> = (service: Service, code: string, action?: AccountAction) => unknown;

/** Goes with `openLoginPage`. */
export function useLoginReturn(screen: LoginScreenName, onReturn: OnReturn<LoginProvider>): void {
  // The guard narrows the plain string to a login provider; a service that isn't in the table
  // never reaches the screen's handler.
  useAuthReturn(
    screen,
    (service, ...rest) => isKeyOf(LoginAuthRequest, service) && onReturn(service, ...rest),
  );
}

/** Goes with `openDrivePage`. */
export function useDriveReturn(screen: DriveScreenName, onReturn: OnReturn<OAuthDrive>): void {
  useAuthReturn(screen, (service, code) => isKeyOf(DriveAuthRequest, service) && onReturn(service, code));
}

function useAuthReturn(screen: string, onReturn: OnReturn<string>): void {
  const router = useRouter();
  const { code, state } = useLocalSearchParams();
  const latest = useRef(onReturn);
  // Renewed at each render, so the effect calls the newest handler without having it as a
  // dependency, which would run the effect again for each new function.
  latest.current = onReturn;
  useFocusEffect(
    useCallback(() => {
      // An ordinary visit without these parameters ends here, as does a repeated parameter, which
      // arrives as an array.
      if (!code || !state || typeof code !== "string" || typeof state !== "string") return;
      takeAuthRequest(screen, state)
        .then((asked) => {
          // Cleared before the handler runs, so that coming back into focus doesn't use the same
          // code twice.
          router.setParams({ code: undefined, state: undefined });
          return asked && latest.current(asked.service, code, asked.action);
        })
        .catch((error) => console.error("The return from a sign-in page failed", error));
    }, [screen, code, state, router]),
  );
}

/**
 * Looks at own keys only, so an inherited name such as "toString" doesn't count as a service.
 */
function isKeyOf<Key extends string>(table: Readonly<Record<Key, unknown>>, key: string): key is Key {
  return Object.hasOwn(table, key);
}
