// The devices of the account, to remove some of them. This device cannot be chosen.

import { useTheme } from "expo-router/react-navigation";
import { useEffect, useState } from "react";
import { FlatList, StyleSheet, View } from "react-native";
import type { AccountDevice } from "@/kit/account/userRequest";
import { formatTimestamp } from "@/kit/util/formatting";
import { translateIfKnown, useT } from "@/locales/i18n";
import { showFailure } from "@/services/account/sessionClient";
import { getUserRequest } from "@/services/account/userApi";
import { toast } from "@/services/toast";
import { TokenService } from "@/services/tokenService";
import { useManagerStore } from "@/stores/managerStore";
import { Button } from "../base/Button";
import { ListRow } from "../base/ListRow";
import { MaterialIcons } from "../base/MaterialIcons";
import { Text } from "../base/Text";
import { AppSheet } from "../sheets/AppSheet";
import { SheetButtons } from "../sheets/SheetButtons";
import { useNamedSheet } from "../sheets/sheetRequests";

/**
 * Lets the user remove devices from the account until at most this many are left. The devices come
 * from deviceRemovalConfig in the manager store, which can also carry an onConfirm to call after a
 * successful removal. The selection holds device ids, and this device's own id is kept out of it
 * by comparing with the fingerprint.
 */
const MOST_DEVICES = 15;

/**
 * The inner component exists only while the sheet is shown, so every opening starts with an empty
 * selection and looks up the own id again.
 */
export function SelectDeviceSheet() {
  const { isShown, close } = useNamedSheet("selectDeviceSheet");
  return isShown ? <DeviceSheet close={close} /> : null;
}

function DeviceSheet({ close }: { close: () => void }) {
  const t = useT();
  const { colors } = useTheme();
  const config = useManagerStore((state) => state.deviceRemovalConfig);
  const devices = config?.devices ?? [];
  const [ownId, setOwnId] = useState("");
  const [selection, setSelection] = useState<readonly string[]>([]);
  const [isRemoving, setRemoving] = useState(false);
  useEffect(() => {
    // On failure ownId stays empty, which leaves every row without a checkbox.
    TokenService.getFingerprint().then(setOwnId, (error) => console.error("This device has no id", error));
  }, []);

  // Until the own id is known, no device counts as another one. Otherwise this device could be
  // selected in the moment before the lookup ends.
  const others = ownId ? devices.map(({ device_uuid }) => device_uuid).filter((id) => id !== ownId) : [];
  // Compares with the others only, so the button can turn to "Deselect all" although this device
  // is never selected.
  const isAllSelected = others.every((id) => selection.includes(id));
  // With 18 devices and 2 selected, 16 remain and the removal is refused; with 3 selected, 15
  // remain and it goes ahead.
  const remaining = devices.length - selection.length;

  const handleConfirm = async () => {
    if (selection.length === 0) return toast.plain(t("Please select at least one device"));
    // The limit is also written out as 15 in this message and in the hint above the list, so a new
    // value for MOST_DEVICES has to be carried into those texts.
    if (remaining > MOST_DEVICES)
      return toast.plain(t("Please delete enough devices so that the total is 15 or fewer"));
    const removing = { id: "remove-device" };
    toast.loading(t("Removing devices..."), removing);
    setRemoving(true);
    const reply = await getUserRequest().removeDeivce({ device_uuids: selection });
    setRemoving(false);
    // The sheet stays open with its selection, so the user can try again.
    if (reply.code !== 200) return showFailure("Removal failed, error code", reply, removing);
    toast.success(t("Devices removed successfully"), removing);
    close();
    // Clearing the store does not affect the call below: config is the value this render captured,
    // so its onConfirm is still at hand. It runs last, when the sheet is closed and the old list
    // is gone.
    useManagerStore.getState().setDeviceRemovalConfig(null);
    config?.onConfirm?.();
  };

  // Draws one device. Only a device found in others is a checkbox that can be pressed; this device
  // is a plain list item without a mark.
  const row = (device: AccountDevice) => {
    const { device_uuid: id, device_name, device_os, os_version, device_type, time_created } = device;
    const isSelected = selection.includes(id);
    // The server's time is in seconds and is multiplied up to milliseconds, so 60 becomes 60000.
    const added = `${t("Added at")}: ${formatTimestamp(time_created * 1000)}`;
    // Builds a new array each time, since React notices a change of state by identity and would
    // skip a list changed in place.
    const toggle = () =>
      setSelection(isSelected ? selection.filter((other) => other !== id) : [...selection, id]);
    const mark = isSelected ? "checkbox-marked-circle" : "checkbox-blank-circle-outline";
    // Empty parts are filtered out of the detail line, so a device without a system or type leaves
    // no stray dot between the others.
    return (
      <ListRow
        label={id === ownId ? `${device_name} (${t("this device")})` : device_name}
        detail={[`${device_os} ${os_version}`.trim(), translateIfKnown(device_type), added]
          .filter(Boolean)
          .join(" · ")}
        icon={<MaterialIcons name={getDeviceIcon(device)} size={24} color={colors.text} />}
        {...(others.includes(id)
          ? { role: "checkbox", "aria-checked": isSelected, onPress: toggle }
          : { role: "listitem" })}
      >
        {others.includes(id) && <MaterialIcons name={mark} size={24} color={colors.text} />}
      </ListRow>
    );
  };

  return (
    <AppSheet title={t("Manage devices")} height={520} onDismiss={close}>
      <View style={styles.head}>
        <Text style={styles.hint}>
          {`${t("Please select devices to remove so that the total is 15 or fewer")}  `}
          <Text style={styles.counter}>{`${remaining}/${devices.length}`}</Text>
        </Text>
        <Button
          label={t(isAllSelected ? "Deselect all" : "Select all")}
          onPress={() => setSelection(isAllSelected ? [] : others)}
        />
      </View>
      <FlatList
        data={devices}
        keyExtractor={({ device_uuid }) => device_uuid}
        renderItem={({ item }) => row(item)}
        initialNumToRender={15}
        maxToRenderPerBatch={10}
        windowSize={10}
      />
      <SheetButtons>
        <Button label={t("Cancel")} onPress={close} />
        <Button kind="dangerous" label={t("Remove selected")} isBusy={isRemoving} onPress={handleConfirm} />
      </SheetButtons>
    </AppSheet>
  );
}

/**
 * The first match wins, and the system is asked before the type: a browser on Android shows the
 * Android mark. A system named after Edge or Chrome counts as web whatever its type, and what
 * nothing matches is shown as a phone.
 */
function getDeviceIcon(device: AccountDevice) {
  const [os, type] = [device.device_os.toLowerCase(), device.device_type.toLowerCase()];
  if (os === "ios") return "apple";
  if (os === "android") return "android";
  if (type === "browser" || /edge|chrome/.test(os)) return "web";
  return type === "desktop" ? "monitor" : "cellphone";
}

const styles = StyleSheet.create({
  head: { flexDirection: "row", alignItems: "center", paddingStart: 20, paddingEnd: 6, paddingBottom: 8 },
  hint: { flex: 1 },
  counter: { opacity: 0.6 },
});
