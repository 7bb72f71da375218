// A phone may put an app in the background to sleep unless it is exempt. A computer lets a page that sounds go on.

export const isIgnoringBatteryOptimizations = async (): Promise<boolean> => true;
export const requestIgnoreBatteryOptimizations = async (): Promise<void> => {};
