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
export const VIEWER_SIDE_PANEL_WIDTH = 320

export function fitInside(picture: Size, box: Size): Rect {
  const scale = Math.min(box.width / picture.width, box.height / picture.height)
  const width = picture.width * scale
  const height = picture.height * scale
  return { left: (box.width - width) / 2, top: (box.height - height) / 2, width, height }
}

/** What the controls and the keyboard leave to the pictures: its edges, on the screen. */
export interface VisibleArea {
  top: number
  bottom: number
  left: number
  right: number
}

/** In the middle between the sides, moved down or up as little as it takes, and smaller only when there is no room. */
export function moveIntoVisibleArea(picture: Rect, { top, bottom, left, right }: VisibleArea): Rect {
  'worklet'
  const areaWidth = Math.max(1, right - left)
  const scale = Math.min(1, Math.max(1, bottom - top) / picture.height, areaWidth / picture.width)
  const width = picture.width * scale
  const height = picture.height * scale
  return {
    left: left + (areaWidth - width) / 2,
    top: Math.max(top, Math.min(picture.top, bottom - height)),
    width,
    height,
  }
}
