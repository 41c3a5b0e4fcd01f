// Measures relative to the page, because the page may be moved down while the on-screen keyboard is open. Everything
// that is positioned in it moves with it.
import type { RectInWindow, ViewHandle } from './measureInWindow'

export type { RectInWindow, ViewHandle }

export function measureInWindow(view: ViewHandle): Promise<RectInWindow | null> {
  return new Promise(resolve => {
    view.measureInWindow((x, y, width, height) => {
      const { top } = document.body.getBoundingClientRect()
      resolve(x || y || width || height ? { x, y: y - top, width, height } : null)
    })
  })
}
