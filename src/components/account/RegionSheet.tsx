// The list of the servers' regions, with the time that each one takes to answer.

import { useEffect, useState } from "react";
import { DeviceError } from "@/device/deviceError";
import { request } from "@/device/network/http";
import { CloudConfig, type ServerRegion } from "@/kit/config/cloudConfig";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { ListRow } from "../base/ListRow";
import { AppSheet } from "../sheets/AppSheet";

/**
 * Lists the two regions and measures on mount how long each one's server takes to answer. The
 * measured times are matched to the rows by position, and picking a row closes the sheet before
 * the choice is reported.
 */
export const regionNames: Record<ServerRegion, TextKey> = { global: "Global", china: "China" };

/**
 * The order must match that of the two addresses in the effect below, because times[place] joins
 * them by index.
 */
const regions = ["global", "china"] as const;

interface RegionSheetProps {
  current: ServerRegion;
  onPick: (region: ServerRegion) => void;
  onClose: () => void;
}

export function RegionSheet({ current, onPick, onClose }: RegionSheetProps) {
  const t = useT();
  const [times, setTimes] = useState<readonly (number | null)[]>([]);
  useEffect(() => {
    // Both times appear together, once the slower server has answered or its 10 seconds are over.
    // measureLatency turns failures into values, so one unreachable server does not cost the other
    // its time.
    void Promise.all([CloudConfig.cloudUrl, CloudConfig.cloudCNUrl].map(measureLatency)).then(setTimes);
  }, []);
  // An undefined time means still measuring, as the list starts empty. So 120 gives " (120ms)", -1
  // gives the timeout note, and null leaves the bare name.
  const noteOf = (time: number | null | undefined) => {
    if (time === null) return "";
    if (time === undefined) return ` (${t("Test latency...")})`;
    return time < 0 ? ` (${t("Timeout")})` : ` (${time}ms)`;
  };
  return (
    <AppSheet title={t("Select server region")} height={250} onDismiss={onClose}>
      {regions.map((region, place) => (
        <ListRow
          key={region}
          label={t(regionNames[region]) + noteOf(times[place])}
          isChosen={region === current}
          onPress={() => {
            onClose();
            onPick(region);
          }}
        />
      ))}
    </AppSheet>
  );
}

/** Milliseconds; -1 when the server takes too long, null when it cannot be reached. */
async function measureLatency(url: string): Promise<number | null> {
  const start = Date.now();
  try {
    await request({
      url,
      method: "HEAD",
      headers: { "cache-control": "no-store" },
      timeout: 10_000,
      followRedirects: false,
    });
    return Date.now() - start;
  } catch (error) {
    return error instanceof DeviceError && error.code === "timeout" ? -1 : null;
  }
}
