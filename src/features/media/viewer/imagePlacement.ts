// Calculates where an image is shown in the viewer. The image is centered and completely visible. If controls would
// cover it, it is moved or made smaller.

export interface Size {
  width: number
  height: number
}

export interface Rect extends Size {
  left: number
  top: number
}

/** Width of the controls when they are next to the images. */
export const VIEWER_SIDE_PANEL_WIDTH = 320

export function fitInside(picture: Size, box: Size): Rect {
  const scale = Math.min(box.width / picture.width, box.height / picture.height)
  const width = picture.width * scale
  const height = picture.height * scale
  return { left: (box.width - width) / 2, top: (box.height - height) / 2, width, height }
}

/**
 * The area that isn't covered by the controls or the keyboard. `top` and `bottom` are measured from the top of the
 * screen, `left` and `right` from its left edge.
 */
export interface VisibleScreenArea {
  top: number
  bottom: number
  left: number
  right: number
}

/**
 * Centers the image horizontally in the free area. Moves it up or down only as far as necessary, and shrinks it only if
 * it doesn't fit.
 */
export function moveIntoVisibleArea(picture: Rect, { top, bottom, left, right }: VisibleScreenArea): Rect {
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
