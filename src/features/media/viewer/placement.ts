// Where a picture stands on the screen: whole and in the middle, unless something would cover it there.

export interface Size {
  width: number
  height: number
}

export interface Rect extends Size {
  left: number
  top: number
}

/** Of the controls that stand beside the pictures. */
export const SIDE_PANEL = 320

export function fitted(picture: Size, box: Size): Rect {
  const scale = Math.min(box.width / picture.width, box.height / picture.height)
  const width = picture.width * scale
  const height = picture.height * scale
  return { left: (box.width - width) / 2, top: (box.height - height) / 2, width, height }
}

/** What the controls and the keyboard leave to the pictures: its edges, on the screen. */
export interface ClearRoom {
  top: number
  bottom: number
  left: number
  right: number
}

/** In the middle between the sides, moved down or up as little as it takes, and smaller only when there is no room. */
export function keptClear(picture: Rect, { top, bottom, left, right }: ClearRoom): Rect {
  'worklet'
  const across = Math.max(1, right - left)
  const scale = Math.min(1, Math.max(1, bottom - top) / picture.height, across / picture.width)
  const width = picture.width * scale
  const height = picture.height * scale
  return {
    left: left + (across - width) / 2,
    top: Math.max(top, Math.min(picture.top, bottom - height)),
    width,
    height,
  }
}
