// Styles that follow values. React draws a view once with the first style; from then on the browser's own element
// is written to, and React, which still knows the first one, never puts an old one back.
import { useLayoutEffect, useState } from 'react'
import { watch } from './values'

export type Style = Record<string, unknown>

const PLAIN_NUMBERS = new Set([
  'opacity',
  'zIndex',
  'flex',
  'flexGrow',
  'flexShrink',
  'scale',
  'scaleX',
  'scaleY',
])

export function inCss(name: string, value: unknown): string {
  // [{ translateX: 8 }, { scale: 2 }] becomes "translateX(8px) scale(2) ".
  if (Array.isArray(value)) {
    let steps = ''
    for (const step of value) for (const move in step) steps += `${move}(${inCss(move, step[move])}) `
    return steps
  }
  return typeof value === 'number' && !PLAIN_NUMBERS.has(name) ? `${value}px` : String(value)
}

export class MovingStyle {
  private readonly shown: Record<string, string> = {}
  private readonly views = new Set<HTMLElement>()
  private hasMoved = false

  constructor(first: Style) {
    for (const name in first) this.shown[name] = inCss(name, first[name])
  }

  show(style: Style): void {
    for (const name in style) {
      const css = inCss(name, style[name])
      if (this.shown[name] === css) continue
      this.shown[name] = css
      this.hasMoved = true
      for (const view of this.views) Reflect.set(view.style, name, css)
    }
  }

  moves(view: HTMLElement): void {
    this.views.add(view)
    // One that comes later was drawn with the first style too.
    if (this.hasMoved) Object.assign(view.style, this.shown)
  }

  leaves(view: HTMLElement): void {
    this.views.delete(view)
  }
}

/** By the first style, which is what views are given. */
export const movingStyles = new WeakMap<object, MovingStyle>()

export function useAnimatedStyle<S extends Style>(look: () => S): S {
  const [{ first, moving }] = useState(() => {
    // Of its own: what is returned may be a constant that others return too.
    const first = { ...look() }
    const moving = new MovingStyle(first)
    movingStyles.set(first, moving)
    return { first, moving }
  })
  useLayoutEffect(() => watch(look, now => moving.show(now)), [moving, look])
  return first
}
