/** Updates the app from within through its store. A computer has no store. */
export async function updateFromStore(): Promise<void> {}
