// A phone's app is started by a tap, which names no server. The build does that.

export const givenServer = (): string | undefined => undefined;
