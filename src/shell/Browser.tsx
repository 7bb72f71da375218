// The in-app browser. It shows the store's `browserUrl`.

import { Redirect } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { useRef, useState } from "react";
import { StyleSheet } from "react-native";
import { Button } from "@/components/base/Button";
import { CircleAnimation } from "@/components/base/CircleAnimation";
import { useGoBack, useWayBack } from "@/components/base/ScreenHeader";
import { View } from "@/components/base/View";
import { WebView } from "@/device/pages/webView";
import { ConfigService } from "@/kit/settings/configService";
import { useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";

/**
 * Lays a waiting animation over the web view until the first load ends or fails. `isLoaded` never
 * goes back to false, so following a link within the page does not bring the animation back.
 */
export function Browser() {
  const t = useT();
  const address = useManagerStore((state) => state.browserUrl);
  const isPage = /^https?:\/\//.test(address);
  const [isLoaded, setLoaded] = useState(false);
  // A ref, since the flag is not drawn. It limits the error toast to one for as long as this
  // screen is mounted.
  const hasFailed = useRef(false);

  // `setLoaded` comes before the early return, so a failure takes the animation away even when its
  // toast is left out.
  const fail = () => {
    setLoaded(true);
    if (hasFailed.current) return;
    hasFailed.current = true;
    toast.error(t("Failed to load, please check your network connection"));
  };
  // After a reload of the window the address is lost.
  if (!isPage) return <Redirect href="/" />;

  return (
    <View style={[styles.screen, isLoaded && styles.page]}>
      <WebView
        uri={address}
        title={address}
        onMessage={hear}
        onLoadEnd={() => setLoaded(true)}
        onError={fail}
      />
      {!isLoaded && (
        <View style={styles.waiting}>
          <CircleAnimation title={t("Component loading, please wait...")} />
        </View>
      )}
      <BackButton />
    </View>
  );
}

/** The product's own pages can switch on the check for new messages. */
function hear(text: string): void {
  // `JSON.parse` throws on text that is not JSON, and the catch ends it there. `null` is of type
  // "object" too, hence the check of `message` itself, as `Reflect.get` throws on anything but an
  // object.
  try {
    const message: unknown = JSON.parse(text);
    const isNews = typeof message === "object" && message && Reflect.get(message, "event") === "new-message";
    if (isNews) ConfigService.setReaderConfig("isAllowNotification", "yes");
  } catch {
    // Other pages post messages of their own.
  }
}

/**
 * A component of its own, so its hooks run only while a page is shown and not before the redirect.
 * `useGoBack` is a hook although it is called within the JSX, so the button must not become
 * conditional.
 */
function BackButton() {
  const t = useT();
  const { colors } = useTheme();
  useWayBack();
  return (
    <Button
      kind="icon"
      icon="arrow-left"
      label={t("Back")}
      onPress={useGoBack()}
      style={[styles.back, { backgroundColor: colors.card }]}
    />
  );
}

/**
 * `waiting` and `back` are positioned over the web view. The button is rendered last and so stays
 * on top of the animation, which lets the user leave a page that is still loading.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  // Web pages expect a white background.
  page: { backgroundColor: "white" },
  waiting: { ...StyleSheet.absoluteFill, alignItems: "center", justifyContent: "center" },
  back: {
    position: "absolute",
    top: 10,
    left: 10,
    boxShadow: "0 1px 4px rgba(0, 0, 0, 0.3)",
  },
});
