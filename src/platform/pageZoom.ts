/** Only browsers can zoom the app as a whole. */
export function usePreventPageZoom(): void {}
