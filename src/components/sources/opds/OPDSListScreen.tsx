// The user's catalogues of books on the web: adding, opening and removing them.

import { useState } from "react";
import { ScrollView, StyleSheet } from "react-native";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { useAsyncValue } from "@/components/base/useAsyncValue";
import { closeSheet, openInputSheet } from "@/components/sheets/sheetRequests";
import type { CatalogAuth } from "@/kit/opds/catalogAuth";
import { fetchOPDSFeed, findCatalog } from "@/kit/opds/opdsClient";
import { urlBelow } from "@/kit/util/serverAddress";
import { i18n, useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { explainFailure } from "@/services/explainFailure";
import {
  addCatalog,
  authOf,
  lacksPassword,
  loadCatalogs,
  nameCatalog,
  type OPDSCatalog,
  removeCatalog,
  savePassword,
} from "@/services/import/opdsCatalogs";
import { toast } from "@/services/toast";
import type { InputValues } from "@/stores/managerStore";
import { RemovableRow } from "../RemovableRow";
import { SourceNotice } from "../SourceNotice";
import { SourceScreen } from "../SourceScreen";
import { CatalogBrowser } from "./CatalogBrowser";
import { CatalogWalk } from "./catalogWalk";

/**
 * Shows either the list or, while `walk` is set, the browser of one catalogue. The stored
 * catalogues are the source of truth: after a change the list is read anew instead of being edited
 * here.
 */
export function OPDSListScreen() {
  const t = useT();
  // Passed as a function, so that React calls it for the first render only.
  const [catalogs, setCatalogs] = useState(loadCatalogs);
  const [walk, setWalk] = useState<CatalogWalk | null>(null);
  /** Of the open catalogue, when it has a login. */
  const [passwordQuestion, setPasswordQuestion] = useState<() => void>();
  const reload = () => setCatalogs(loadCatalogs());
  // The password may have been entered while the catalogue was open.
  const locked = useAsyncValue(() => catalogsWithoutPassword(catalogs), [catalogs, walk]);
  const complain = (error: unknown) => {
    console.error("A catalogue's record could not be read or changed", error);
    toast.error(t("Operation failed"));
  };

  // Reads the login first, then either opens the catalogue at once or asks for the missing
  // password, whose sheet calls `enter` in its turn.
  const openCatalog = async (catalog: OPDSCatalog) => {
    const auth = await authOf(catalog);
    // A walk's login cannot change, so each newly entered password begins a new walk at the
    // catalogue's root.
    const enter = (password: string) => {
      const opened = new CatalogWalk({ ...auth, password });
      setWalk(opened);
      // `open` resolves after a failed page, too; the feed is then null and the title handed on is
      // undefined.
      void opened.open(catalog.title, catalog.url).then(() => {
        nameCatalog(catalog.id, opened.state.getState().feed?.title);
        reload();
      });
    };
    const ask = () => askForPassword(catalog, enter);
    // React would call a bare function as an updater, so an outer one returns the function to be
    // stored. Without a user name there is nothing to ask, and the browser offers no password
    // button.
    setPasswordQuestion(() => (auth.username ? ask : undefined));
    if (lacksPassword(catalog, auth)) ask();
    else enter(auth.password);
  };

  // This must stay below the hooks, since React needs the same ones in the same order at each
  // render.
  if (walk)
    return <CatalogBrowser walk={walk} askForPassword={passwordQuestion} onClose={() => setWalk(null)} />;
  // The list is reloaded after a removal whether it succeeded or not, so it shows what is really
  // stored.
  return (
    <SourceScreen
      title={t("From OPDS")}
      subtitle="Import books from OPDS catalogs"
      footer={
        <Button
          kind="primary"
          icon="plus"
          label={t("Add OPDS Catalog")}
          onPress={() => askForCatalog(reload)}
        />
      }
    >
      {catalogs.length === 0 ? (
        <SourceNotice isEmpty text={t("No OPDS added yet")} />
      ) : (
        <ScrollView>
          <Text isBold role="heading" style={styles.heading}>
            {t("My OPDS Catalogs")}
          </Text>
          {catalogs.map((catalog) => (
            <RemovableRow
              key={catalog.id}
              icon="book-open"
              label={catalog.title}
              detail={locked?.has(catalog.id) ? t("The password is missing on this device.") : undefined}
              leadsOn
              onPress={() => openCatalog(catalog).catch(complain)}
              onRemove={() => removeCatalog(catalog.id).catch(complain).finally(reload)}
            />
          ))}
        </ScrollView>
      )}
    </SourceScreen>
  );
}

/**
 * Answers the ids of the catalogues that need a password and have none here. The logins are read
 * side by side, and one that cannot be read rejects the whole answer.
 */
async function catalogsWithoutPassword(catalogs: readonly OPDSCatalog[]): Promise<ReadonlySet<string>> {
  const known = await Promise.all(catalogs.map(authOf));
  return new Set(
    catalogs.flatMap((catalog, place) => {
      // Promise.all keeps the order of its input, so the same place holds this catalogue's login.
      const auth = known[place];
      return auth && lacksPassword(catalog, auth) ? [catalog.id] : [];
    }),
  );
}

/**
 * Testing and adding both pass through `withAuth`, which checks the address, runs the action and
 * reports its failure.
 */
function askForCatalog(onAdded: () => void): void {
  const { t } = i18n;
  const optional = (name: TextKey) => `${t(name)} (${t("Optional")})`;
  // The keys become the keys of the inputs, and `withAuth` takes the values out by the same names.
  // Their order is that of the fields.
  const placeholders = {
    url: t("OPDS Catalog URL"),
    title: optional("Catalog Name"),
    username: optional("Username"),
    password: optional("Password"),
  };
  const withAuth =
    (run: (auth: CatalogAuth, title: string) => Promise<void>) =>
    async ({ url = "", title = "", username = "", password = "" }: InputValues) => {
      // The completed address serves the check and the host named in a failure; the action itself
      // gets what was typed.
      const complete = urlBelow(url, "");
      // Asks for http or https and at least one character of a host, without spaces; a bare scheme
      // is turned down before any request.
      if (!/^https?:\/\/[^\s/]+(\/|$)/i.test(complete))
        return void toast.error(t("Please enter a valid URL"));
      await run({ url, username, password }, title).catch((error) => {
        console.error("A catalogue could not be added", error);
        toast.error(explainFailure(new URL(complete).host, error), { id, duration: 6_000 });
      });
    };
  // The handlers above may use it although it is declared below them, because they run only once
  // the sheet is open.
  const id = "testConnection";
  openInputSheet({
    title: t("Add OPDS Catalog"),
    height: 480,
    isShowTest: true,
    inputs: Object.entries(placeholders).map(([key, placeholder]) => ({
      type: "input",
      key,
      placeholder,
      isPassword: key === "password",
    })),
    handleTest: withAuth(async (auth) => {
      toast.loading(t("Testing connection..."), { id });
      // The feed is loaded from the address that was found, which may differ from the one typed.
      const url = await findCatalog(auth);
      await fetchOPDSFeed(url, { ...auth, url });
      toast.success(t("Connection successful"), { id });
    }),
    handleConfirm: withAuth(async (auth, title) => {
      toast.loading(t("Testing connection..."), { id });
      // If no catalogue is found, this rejects into the catch of `withAuth`: nothing is stored,
      // and closeSheet is not reached.
      const complete = { ...auth, url: await findCatalog(auth) };
      // Asked for only when the user gave no name. A failure here does not prevent the adding; the
      // title is then "".
      const ownTitle = () => fetchOPDSFeed(complete.url, complete).then((feed) => feed.title);
      await addCatalog(title || (await ownTitle().catch(() => "")), complete);
      onAdded();
      closeSheet();
      toast.success(t("Added successfully"), { id });
    }),
  });
}

/** The catalogue came from another device, or has another address since. */
function askForPassword(catalog: OPDSCatalog, enter: (password: string) => void): void {
  // The host tells whose password is wanted; it is not added to a title that contains it already.
  const { host } = new URL(catalog.url);
  openInputSheet({
    title: catalog.title.includes(host) ? catalog.title : `${catalog.title} (${host})`,
    height: 250,
    inputs: [{ type: "input", key: "password", placeholder: i18n.t("Enter password"), isPassword: true }],
    async handleConfirm({ password = "" }) {
      // A password that could not be stored is only logged, and the catalogue still opens with it.
      await savePassword(catalog, password).catch((error) => console.error("A password was not kept", error));
      closeSheet();
      enter(password);
    },
  });
}

const styles = StyleSheet.create({ heading: { paddingHorizontal: 20, paddingVertical: 8 } });
