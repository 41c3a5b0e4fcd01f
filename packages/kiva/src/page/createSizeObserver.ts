// Observes the size of an element, even after the element has moved to another window.

export interface SizeObserver {
  /** Switches to the element's current window if the element has moved. */
  checkWindow(): void
  stop(): void
}

type PageWindow = Window & { ResizeObserver?: typeof ResizeObserver }

/** Starts with the first call of `checkWindow`. Never calls `onChange` in windows without `ResizeObserver`. */
export function createSizeObserver(element: HTMLElement, onChange: () => void): SizeObserver {
  let observedWindow: PageWindow | null = null
  let observer: ResizeObserver | undefined
  const stop = () => {
    observer?.disconnect()
    observer = undefined
    observedWindow = null
  }
  return {
    checkWindow() {
      const currentWindow = element.ownerDocument.defaultView as PageWindow | null
      if (currentWindow === observedWindow) return
      stop()
      observedWindow = currentWindow
      observer = currentWindow?.ResizeObserver && new currentWindow.ResizeObserver(onChange)
      observer?.observe(element)
    },
    stop,
  }
}
