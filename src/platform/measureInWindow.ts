// Measures the position and size of a view in the window. Null if the view isn't displayed.
import type { ComponentRef } from 'react'
import type { View } from 'react-native'

export interface RectInWindow {
  x: number
  y: number
  width: number
  height: number
}

export type ViewHandle = ComponentRef<typeof View>

export function measureInWindow(view: ViewHandle): Promise<RectInWindow | null> {
  return new Promise(resolve => {
    view.measureInWindow((x, y, width, height) => {
      resolve(x || y || width || height ? { x, y, width, height } : null)
    })
  })
}
