/** A phone never zooms the app itself. */
export function usePreventPageZoom(): void {}
