// Hears of an element's size, also after the element has moved to another window.

export interface SizeObserver {
  /** Looks whether the window is still the same one. */
  checkWindow(): void
  stop(): void
}

type PageWindow = Window & { ResizeObserver?: typeof ResizeObserver }

/** Windows without the means to watch sizes are left alone. */
export function observeSize(element: HTMLElement, onChange: () => void): SizeObserver {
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
