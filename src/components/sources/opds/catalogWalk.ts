// A walk through one catalogue: the levels that were opened, and the page on show. Only the newest request counts.

import { createStore } from "zustand";
import type { CatalogAuth } from "@/kit/opds/catalogAuth";
import type { OPDSFeed } from "@/kit/opds/feed";
import { buildSearchUrl, fetchOPDSFeed } from "@/kit/opds/opdsClient";
import { Refusal } from "@/kit/util/refusal";
import { i18n } from "@/locales/i18n";
import { explainFailure } from "@/services/explainFailure";
import { toast } from "@/services/toast";

interface Level {
  url: string;
  title: string;
}

interface Walk {
  levels: readonly Level[];
  /** Null while a page is coming, and after a failure. */
  feed: OPDSFeed | null;
  failure: string;
  /** The catalogue has rejected the login. */
  isLockedOut: boolean;
  isLoadingMore: boolean;
}

const nothingYet = { feed: null, failure: "", isLockedOut: false, isLoadingMore: false };

export class CatalogWalk {
  readonly state = createStore<Walk>(() => ({ levels: [], ...nothingYet }));
  private turn = 0;

  constructor(readonly auth: CatalogAuth) {}

  /** A page that fails to load stays open with its error, so that "back" leads to the previous page. */
  open(title: string, url: string): Promise<void> {
    return this.show([...this.levels, { title, url }], () => fetchOPDSFeed(url, this.auth));
  }

  async search(query: string): Promise<void> {
    const { feed } = this.state.getState();
    if (!feed?.searchTemplate || !query.trim()) return;
    const level = { title: `${i18n.t("Search")}: ${query}`, url: "" };
    await this.show([...this.levels, level], async () => {
      level.url = await buildSearchUrl(feed, query, this.auth);
      return { ...(await fetchOPDSFeed(level.url, this.auth)), searchTemplate: feed.searchTemplate };
    });
  }

  /** False at the catalogue's root. */
  back(): boolean {
    const levels = this.levels.slice(0, -1);
    const parent = levels.at(-1);
    if (parent) void this.show(levels, () => fetchOPDSFeed(parent.url, this.auth));
    else this.turn += 1;
    return !!parent;
  }

  async loadMore(): Promise<void> {
    const { feed, isLoadingMore } = this.state.getState();
    const next = feed?.links.find(({ rel }) => rel === "next");
    if (!feed || !next || isLoadingMore) return;
    const { turn } = this;
    this.state.setState({ isLoadingMore: true });
    const more = await fetchOPDSFeed(next.href, this.auth).catch((error) => {
      if (turn === this.turn) toast.error(this.reasonOf(error), { id: "opds" });
    });
    if (turn !== this.turn) return;
    this.state.setState({
      isLoadingMore: false,
      feed: more ? { ...feed, entries: [...feed.entries, ...more.entries], links: more.links } : feed,
    });
  }

  private get levels(): readonly Level[] {
    return this.state.getState().levels;
  }

  /** In the user's language, with the name that the catalogue has in the list. */
  private reasonOf(error: unknown): string {
    console.error("A catalogue's page could not be had", error);
    return explainFailure(this.levels[0]?.title ?? "", error);
  }

  private async show(levels: readonly Level[], load: () => Promise<OPDSFeed>): Promise<void> {
    this.turn += 1;
    const { turn } = this;
    this.state.setState({ levels, ...nothingYet });
    try {
      const feed = await load();
      if (turn === this.turn) this.state.setState({ feed });
    } catch (error) {
      if (turn !== this.turn) return;
      const isLockedOut = error instanceof Refusal && error.status === 401;
      this.state.setState({ failure: this.reasonOf(error), isLockedOut });
    }
  }
}
