// The way back from a jump within a book. It is kept until the reader moves on from where the jump has led, also when the
// book is closed meanwhile.

import type { LocationLike } from "@engine/protocol";
import { ConfigService } from "@/kit/settings/configService";
import { useReaderStore } from "@/stores/readerStore";

const store = "returnLocation";

/** To be called before the jump, whose own page change does not count as moving on. */
export function keepWayBack(bookKey: string, place: LocationLike): void {
  ConfigService.setObjectConfig(bookKey, place, store, false);
  useReaderStore.setState(leadingTo(place));
}

/**
 * To be called when a note opens the book. Until the reader moves on from there nothing is saved, so this way back needs no
 * keeping: the book opens at `place` again.
 */
export function beginVisit(place: LocationLike): void {
  useReaderStore.setState({ ...leadingTo(place), visit: { place: null, since: Date.now() } });
}

/** The part of the reader's state that offers the way back again when the book is opened. */
export function keptWayBack(bookKey: string): ReturnType<typeof leadingTo> | undefined {
  const place = ConfigService.getObjectConfig<LocationLike | null>(bookKey, store, null);
  return place ? leadingTo(place) : undefined;
}

export function dropWayBack(bookKey: string): void {
  if (ConfigService.getObjectConfig(bookKey, store, null)) {
    ConfigService.deleteObjectConfig(bookKey, store, false);
  }
  useReaderStore.setState({
    returnPosition: null,
    isShowReturnButton: false,
    isJumping: false,
    visit: null,
  });
}

const leadingTo = (returnPosition: LocationLike) => ({
  returnPosition,
  isShowReturnButton: true,
  isJumping: true,
  visit: null,
});
