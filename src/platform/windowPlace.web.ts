// The browser's twin. Above a keyboard the page may stand further down, with all that is placed in it.
import type { ViewHandle, WindowPlace } from './windowPlace'

export type { ViewHandle, WindowPlace }

export function placeInWindow(view: ViewHandle): Promise<WindowPlace | null> {
  return new Promise(resolve => {
    view.measureInWindow((x, y, width, height) => {
      const { top } = document.body.getBoundingClientRect()
      resolve(x || y || width || height ? { x, y: y - top, width, height } : null)
    })
  })
}
