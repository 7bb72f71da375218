// The featured backgrounds and fonts of the app. Each is drawn or fetched when somebody first asks for it, and then kept
// in the server's folder.

import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { initWasm, Resvg } from "@resvg/resvg-wasm";
import { featuredBackgrounds } from "../../src/kit/config/featuredBackgrounds";
import { type FeaturedFontEntry, featuredFamilies } from "../../src/kit/config/fonts/featuredFonts";
import { drawBackground } from "./backgroundDrawing";
import { sourceOf, takeOutFonts } from "./fontPackages";
import { put } from "./put";

const THUMBNAIL_WIDTH = 360;

const fonts = featuredFamilies().flatMap(({ rows }) => rows);

export class FeaturedFiles {
  /** What is being made, by its path or package: others who want the same wait for it. */
  private readonly making = new Map<string, Promise<void>>();

  /** `folder` is what the paths of the app's catalogues begin at. */
  constructor(private readonly folder: string) {}

  /** Brings a file of the catalogues; any other path is left alone. Rejects when it cannot be had now. */
  async provide(path: string): Promise<void> {
    if (existsSync(join(this.folder, path))) return;
    const background = featuredBackgrounds.find(({ picture, thumbnail }) =>
      [picture, thumbnail].includes(path),
    );
    if (background) {
      const width = path === background.thumbnail ? THUMBNAIL_WIDTH : undefined;
      return this.once(path, () => this.draw(background.number - 1, path, width));
    }
    const font = fonts.find(({ url }) => `/fonts${url}` === path);
    const name = font && sourceOf(font)?.name;
    if (name) await this.once(name, () => this.fetch(name));
  }

  /** Brings all of them. Answers those that no package has, and those that could not be had. */
  async provideAll(report: (line: string) => void): Promise<Record<"withoutPackage" | "failed", string[]>> {
    const pathOf = ({ url }: FeaturedFontEntry) => `/fonts${url}`;
    const failed: string[] = [];
    const paths = [
      ...featuredBackgrounds.flatMap(({ thumbnail, picture }) => [thumbnail, picture]),
      ...fonts.filter(sourceOf).map(pathOf),
    ];
    for (const path of paths.filter((lacking) => !existsSync(join(this.folder, lacking)))) {
      if (existsSync(join(this.folder, path))) continue;
      report(path);
      await this.provide(path).catch(() => failed.push(path));
    }
    return { withoutPackage: fonts.filter((font) => !sourceOf(font)).map(pathOf), failed };
  }

  private once(name: string, make: () => Promise<void>): Promise<void> {
    const running = this.making.get(name) ?? make().finally(() => this.making.delete(name));
    this.making.set(name, running);
    return running;
  }

  private async draw(index: number, path: string, width?: number): Promise<void> {
    await loadRenderer();
    const fitTo = width ? ({ mode: "width", value: width } as const) : undefined;
    const image = new Resvg(drawBackground(index), { fitTo }).render();
    await put(join(this.folder, path), image.asPng());
    image.free();
  }

  /** All fonts of a package: the next one that is asked for is mostly of the same family. */
  private async fetch(name: string): Promise<void> {
    const lacking = fonts.filter(
      (font) => sourceOf(font)?.name === name && !existsSync(join(this.folder, "fonts", font.url)),
    );
    await takeOutFonts(lacking, join(this.folder, "fonts"));
  }
}

let renderer: Promise<void> | undefined;

function loadRenderer(): Promise<void> {
  renderer ??= readFile(require.resolve("@resvg/resvg-wasm/index_bg.wasm")).then(initWasm);
  return renderer;
}
