// The logo of a data source, at a uniform size.

import box from "@iconify/icons-logos/box";
import docker from "@iconify/icons-logos/docker-icon";
import dropbox from "@iconify/icons-logos/dropbox";
import googleDrive from "@iconify/icons-logos/google-drive";
import oneDrive from "@iconify/icons-logos/microsoft-onedrive";
import { StyleSheet, View } from "react-native";
import { Logo, type Mark } from "../base/Logo";

/**
 * Maps the name of a data source to a mark and renders it in a fixed box. Some marks come from the
 * icon set; the others are assembled from SVG fragments, which the helpers return as strings and
 * `drawn` wraps, so their coordinates refer to a square of 48 units. All marks are built once,
 * when the module loads, and rendering is just a map lookup.
 */
const drawn = (body: string): Mark => ({ body, width: 48, height: 48 });
/**
 * Without `fill="none"`, SVG would fill open paths such as the arrow with black.
 */
const line = (path: string, color: string, width = 3.5) =>
  `<path d="${path}" fill="none" stroke="${color}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;
const cloud = (color: string) =>
  `<path d="M12 39a11 11 0 0 1-2-21.8 13.5 13.5 0 0 1 26.3 1.3A10.3 10.3 0 0 1 37 39z" fill="${color}"/>`;
const disc = (color: string) => `<circle cx="24" cy="24" r="22" fill="${color}"/>`;
/**
 * `top` moves the whole unit: the light and the line sit at `top + 8`, the middle of the box.
 * `unit(6)` covers 6 to 22 and `unit(26)` covers 26 to 42, which leaves a gap of 4 in `server`.
 */
const unit = (top: number) =>
  `<rect x="5" y="${top}" width="38" height="16" rx="4" fill="#64748B"/><circle cx="13" cy="${top + 8}" r="2.5" fill="#4ADE80"/>${line(`M24 ${top + 8}h12`, "#fff", 2.5)}`;

const server = drawn(unit(6) + unit(26));
/**
 * SVG paints later elements over earlier ones, so the cloud must come before its arrow.
 */
const storage = drawn(cloud("#F97316") + line("M24 33V20m-5 5 5-5 5 5", "#fff"));

const marks = new Map<string, Mark>([
  ["google", googleDrive],
  ["google_exp", googleDrive],
  ["microsoft", oneDrive],
  ["microsoft_exp", oneDrive],
  ["dropbox", dropbox],
  ["boxnet", box],
  ["docker", docker],
  ["icloud", drawn(cloud("#3693F3"))],
  ["pcloud", drawn(cloud("#17BED0") + line("M20 34V19h5a4.5 4.5 0 0 1 0 9h-5", "#fff"))],
  ["mega", drawn(disc("#D9272E") + line("M14 32V16l10 11 10-11v16", "#fff", 4))],
  [
    "yandex",
    drawn(
      `<g transform="rotate(-20 24 24)"><ellipse cx="24" cy="24" rx="23" ry="11" fill="#1E88F5"/><ellipse cx="24" cy="25" rx="10" ry="4" fill="#fff"/></g>`,
    ),
  ],
  [
    "dubox",
    drawn(
      line("M24 7a8 8 0 1 0 .01 0M12 23a8 8 0 1 0 6 13l12-10a8 8 0 1 1 0 11", "#06A7FF", 4.5) +
        `<circle cx="24" cy="15" r="2.5" fill="#FF4D6A"/>`,
    ),
  ],
  [
    "adrive",
    drawn(
      `<rect x="3" y="3" width="42" height="42" rx="11" fill="#637DFF"/>${line("M34 28a11 11 0 1 1-3-12", "#fff", 5)}`,
    ),
  ],
  [
    "yiyiwu",
    drawn(disc("#2777F8") + line("M11 19l3-2v14m5-12 3-2v14m14-14h-7l-1 6c10-3 11 10 0 8", "#fff", 2.8)),
  ],
  [
    "webdav",
    drawn(
      `<path d="M3 11a4 4 0 0 1 4-4h11l5 5h18a4 4 0 0 1 4 4v21a4 4 0 0 1-4 4H7a4 4 0 0 1-4-4z" fill="#2F80C8"/>${line("M14 21l4.5 12L24 23l5.5 10L34 21", "#fff", 3)}`,
    ),
  ],
  ["ftp", server],
  ["sftp", server],
  ["smb", server],
]);

/**
 * A source without an entry in `marks`, such as `s3compatible`, gets the `storage` mark.
 */
export function DriveLogo({ source }: { source: string }) {
  return (
    <View style={styles.box}>
      <Logo mark={marks.get(source) ?? storage} width={50} height={36} />
    </View>
  );
}

const styles = StyleSheet.create({
  box: { width: 70, height: 40, alignItems: "center", justifyContent: "center" },
});
