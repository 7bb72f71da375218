// A provider's sign-in page. On a computer it takes the place of the app in its window, and the way back starts the app
// anew: a second window could not use the library.

export const authBrowser = {
  /** Where the callback page finds the app; a phone needs none, since a link of the app's scheme opens it. */
  origin: (): string | undefined => location.origin,

  open: (address: string): void => location.assign(address),
};
