import type { GivenFile } from "./givenFiles";

/** Hears files that another app shares into this one. On a computer, files are opened with the app instead. */
export function useSharedFiles(_take: (files: GivenFile[]) => void, _onGivenUp: () => void): void {}
