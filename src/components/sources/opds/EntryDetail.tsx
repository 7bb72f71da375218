// A catalogue's book: what the catalogue says of it, and its files to download.

import { useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { importFoundFiles } from "@/components/import/importSources";
import type { CatalogAuth } from "@/kit/opds/catalogAuth";
import { getDownloadLinks, getLinkFormat, getLinkName, type OPDSLink } from "@/kit/opds/downloadLinks";
import type { OPDSEntry } from "@/kit/opds/feed";
import { downloadBook } from "@/kit/opds/opdsClient";
import { htmlToPlainText } from "@/kit/text/textConversion";
import { i18n, useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { explainFailure } from "@/services/explainFailure";
import { temporaryCopy } from "@/services/import/temporaryCopies";
import { toast } from "@/services/toast";
import { SourceScreen } from "../SourceScreen";
import { AuthenticatedImage } from "./AuthenticatedImage";

export function EntryDetail({
  entry,
  auth,
  onBack,
}: {
  entry: OPDSEntry;
  auth: CatalogAuth;
  onBack: () => void;
}) {
  const t = useT();
  // The link whose file is on its way, compared by identity to mark its button as busy; null when
  // none is.
  const [running, setRunning] = useState<OPDSLink | null>(null);
  const links = getDownloadLinks(entry);
  // The names are translation keys and are translated when drawn. A fact whose value is empty is
  // left out there.
  const facts: readonly [name: TextKey, value: string][] = [
    ["Publisher", entry.publisher],
    ["Language", entry.language],
    ["Published", formatDate(entry.pubDate)],
    ["Updated", formatDate(entry.updated)],
  ];
  // handleDownloadBook turns a failed download into a toast instead of rejecting, so the busy mark
  // is taken away after a failure, too.
  const download = async (link: OPDSLink) => {
    setRunning(link);
    await handleDownloadBook(entry, link, auth);
    setRunning(null);
  };

  // An entry without files to download gets no footer at all. The names are made with the whole
  // list of links at hand, not from each link alone.
  const footer = links.length > 0 && (
    <View style={styles.wrap}>
      {links.map((link) => (
        <Button
          key={`${link.rel} ${link.href}`}
          kind="primary"
          icon="download"
          label={t("Download {{name}}", { name: getLinkName(link, links) })}
          isBusy={link === running}
          style={styles.download}
          onPress={() => download(link)}
        />
      ))}
    </View>
  );
  // The cover goes first because the list beneath stays mounted, and its thumbnails may still be
  // waiting for their turn. Authors and categories are joined before the filter, so an empty list
  // yields "" and no line.
  return (
    <SourceScreen
      title={t("Book Detail")}
      subtitle="Import books from OPDS catalogs"
      onBack={onBack}
      footer={footer}
    >
      <ScrollView contentContainerStyle={styles.column}>
        <View style={styles.wrap}>
          <AuthenticatedImage
            src={entry.coverUrl}
            auth={auth}
            width={160}
            height={230}
            resizeMode="contain"
            goesFirst
          />
        </View>
        <Text isBold role="heading" style={styles.title}>
          {entry.title}
        </Text>
        {[entry.authors.join(", "), entry.categories.join(" · ")].filter(Boolean).map((line) => (
          <Text key={line} style={styles.faint}>
            {line}
          </Text>
        ))}
        <View style={styles.wrap}>
          {facts
            .filter(([, value]) => value)
            .map(([name, value]) => (
              <View key={name} style={styles.fact}>
                <Text style={styles.faint}>{t(name)}</Text>
                <Text isBold numberOfLines={1}>
                  {value}
                </Text>
              </View>
            ))}
        </View>
        {!!entry.rights && <Text style={styles.faint}>{entry.rights}</Text>}
        {!!entry.summary && <Text isBold>{`${t("Description")}:`}</Text>}
        <Text selectable>{htmlToPlainText(entry.summary).trim()}</Text>
      </ScrollView>
    </SourceScreen>
  );
}

/**
 * The file goes to a temporary path first and is handed to the import only when the download has
 * resolved. The toasts share one id, so progress and failure replace each other instead of piling
 * up.
 */
async function handleDownloadBook(entry: OPDSEntry, link: OPDSLink, auth: CatalogAuth): Promise<void> {
  const { t } = i18n;
  const id = "opds-download";
  // Used twice: for the temporary file and as the extension of the name under which the book is
  // imported.
  const format = getLinkFormat(link);
  const path = temporaryCopy(format);
  toast.loading(t("Downloading..."), { id });
  try {
    // While the total size is not known to be above 0, the plain "Downloading..." stays, which
    // also avoids a division by zero. With 300 of 1,200 bytes done, the toast shows 25.
    await downloadBook(
      link.href,
      path,
      auth,
      ({ done, total }) =>
        total > 0 && toast.loading(t("Downloading", { progress: Math.round((100 * done) / total) }), { id }),
    );
    toast.dismiss(id);
    // Characters that file systems commonly forbid become "-": the title "Who/What?" in the format
    // "epub" gives "Who-What-.epub". The import is awaited inside the `try`, so its rejection is
    // reported like that of the download.
    await importFoundFiles([
      { name: `${entry.title.replace(/[/\\?%*:|"<>]/g, "-")}.${format}`, locate: async () => path },
    ]);
  } catch (error) {
    console.error("A book could not be fetched from a catalogue", error);
    toast.error(explainFailure(new URL(link.href).host, error), { id, duration: 6_000 });
  }
}

/** By its day as it is written, whatever this device's time zone is. A year alone stays a year. */
function formatDate(text: string): string {
  // Without a full date at the start, `day` stays undefined and the text is returned as it came,
  // so "2011-05" is left alone.
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)/.exec(text.trim()) ?? [];
  // Built from its parts, the date is midnight in local time; `new Date("2020-03-01")` would be
  // midnight UTC and show 29 February west of it. Date counts months from 0, hence the 1 taken
  // off.
  return day ? new Date(Number(year), Number(month) - 1, Number(day)).toLocaleDateString() : text;
}

const styles = StyleSheet.create({
  column: { gap: 10, padding: 20, paddingTop: 4 },
  wrap: { flexDirection: "row", flexWrap: "wrap", justifyContent: "center", gap: 8 },
  download: { maxWidth: "100%" },
  title: { fontSize: 20, textAlign: "center" },
  faint: { textAlign: "center", opacity: 0.7 },
  fact: { alignItems: "center", maxWidth: "45%", gap: 2, paddingHorizontal: 8, paddingVertical: 6 },
});
