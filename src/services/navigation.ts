// Lets services open a screen without knowing the router. The root layout hands the router in.

export interface Navigator {
  push: (path: string, parameters?: Record<string, string>) => void;
  replace: (path: string, parameters?: Record<string, string>) => void;
  back: () => void;
}

let navigator: Navigator | null = null;

export const navigation: Navigator = {
  push: (path, parameters) => navigator?.push(path, parameters),
  replace: (path, parameters) => navigator?.replace(path, parameters),
  back: () => navigator?.back(),
};

export function setNavigator(router: Navigator): void {
  navigator = router;
}
