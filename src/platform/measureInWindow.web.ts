// The browser's twin. Above a keyboard the page may stand further down, with all that is placed in it.
import type { ViewHandle, WindowRect } from './measureInWindow'

export type { ViewHandle, WindowRect }

export function measureInWindow(view: ViewHandle): Promise<WindowRect | null> {
  return new Promise(resolve => {
    view.measureInWindow((x, y, width, height) => {
      const { top } = document.body.getBoundingClientRect()
      resolve(x || y || width || height ? { x, y: y - top, width, height } : null)
    })
  })
}
