// What a phone's system wants its user to allow first. On a computer the app runs in its user's name: it may look
// wherever the user may, and what it plays shows in the system's panel without being asked for.

export const hasManageExternalStoragePermission = async (): Promise<boolean> => true;
export const requestManageExternalStoragePermission = async (): Promise<boolean> => true;
/** To show what plays, and to be controlled from there. */
export const askToNotify = async (): Promise<boolean> => true;
