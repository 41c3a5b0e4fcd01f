// Hears of an element's size, also after the element has moved to another window.

export interface SizeWatch {
  /** Looks whether the window is still the same one. */
  check(): void
  stop(): void
}

type PageWindow = Window & { ResizeObserver?: typeof ResizeObserver }

/** Windows without the means to watch sizes are left alone. */
export function followSize(element: HTMLElement, changed: () => void): SizeWatch {
  let watched: PageWindow | null = null
  let observer: ResizeObserver | undefined
  const stop = () => {
    observer?.disconnect()
    observer = undefined
    watched = null
  }
  return {
    check() {
      const now = element.ownerDocument.defaultView as PageWindow | null
      if (now === watched) return
      stop()
      watched = now
      observer = now?.ResizeObserver && new now.ResizeObserver(changed)
      observer?.observe(element)
    },
    stop,
  }
}
