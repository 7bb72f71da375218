// Phones keep a bar with Back and Home at the screen's edge; a browser's window has none.

export async function hideNavigationBar(): Promise<void> {}

export async function showNavigationBar(): Promise<void> {}
