/*
 * Stacks the Kindle devices, the lookup choices and the service switches on one settings page.
 * They get no props, so the screen holds no state for them. A button below opens the documentation
 * through Linking.
 */
import { Linking } from "react-native";
import { Button } from "@/components/base/Button";
import { SettingsPage } from "@/components/settings/SettingsPage";
import { KindleDevices } from "@/components/settings/thirdparty/KindleDevices";
import { ServiceSwitches } from "@/components/settings/thirdparty/ServiceSwitches";
import { useT } from "@/locales/i18n";
import { LookupChoices } from "@/plugins/settings/LookupChoices";
import { websitePage } from "@/services/account/serverRegion";

export default function ThirdpartyService() {
  const t = useT();
  // The address is built on each press, so it follows what websitePage gives at that moment.
  const openHelp = () => Linking.openURL(`${websitePage("/add-thirdparty")}?referer=app`);
  return (
    <SettingsPage title="Thirdparty service">
      <KindleDevices />
      <LookupChoices />
      <ServiceSwitches />
      <Button role="link" label={t("Documentation")} icon="external-link" onPress={openHelp} />
    </SettingsPage>
  );
}
