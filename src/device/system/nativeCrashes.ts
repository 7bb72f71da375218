/** Has crashes of the system's own code reported, which no script sees. A browser looks after its own. */
export function reportNativeCrashes(_address: string): void {}
