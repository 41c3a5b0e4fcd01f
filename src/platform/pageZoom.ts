/** A phone never zooms the app itself. */
export function useNoPageZoom(): void {}
