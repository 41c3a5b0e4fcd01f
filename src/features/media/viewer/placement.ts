// Where a picture stands on the screen: whole and in the middle, unless something would cover it there.

export interface Size {
  width: number
  height: number
}

export interface Rect extends Size {
  left: number
  top: number
}

export function fitted(picture: Size, box: Size): Rect {
  const scale = Math.min(box.width / picture.width, box.height / picture.height)
  const width = picture.width * scale
  const height = picture.height * scale
  return { left: (box.width - width) / 2, top: (box.height - height) / 2, width, height }
}

/** Moved as little as it takes to be seen between `top` and `bottom`, and smaller only when it is too high for them. */
export function keptClear(picture: Rect, top: number, bottom: number): Rect {
  'worklet'
  const room = Math.max(1, bottom - top)
  const scale = Math.min(1, room / picture.height)
  const width = picture.width * scale
  const height = picture.height * scale
  return {
    left: picture.left + (picture.width - width) / 2,
    top: Math.max(top, Math.min(picture.top, bottom - height)),
    width,
    height,
  }
}
