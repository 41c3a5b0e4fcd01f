// Styles that depend on shared values. React renders only the initial style. Later changes are written directly to the
// element, and React doesn't overwrite them.
import { useLayoutEffect, useState } from 'react'
import { watchSharedValues } from './sharedValue'

export type StyleProperties = Record<string, unknown>

const UNITLESS_PROPERTIES = new Set([
  'opacity',
  'zIndex',
  'flex',
  'flexGrow',
  'flexShrink',
  'scale',
  'scaleX',
  'scaleY',
])

export function toCssValue(property: string, value: unknown): string {
  // [{ translateX: 8 }, { scale: 2 }] becomes "translateX(8px) scale(2) ".
  if (Array.isArray(value)) {
    let steps = ''
    for (const step of value) for (const move in step) steps += `${move}(${toCssValue(move, step[move])}) `
    return steps
  }
  return typeof value === 'number' && !UNITLESS_PROPERTIES.has(property) ? `${value}px` : String(value)
}

export class AnimatedStyleUpdater {
  private readonly currentCss: Record<string, string> = {}
  private readonly views = new Set<HTMLElement>()
  private hasChanged = false

  constructor(initial: StyleProperties) {
    for (const name in initial) this.currentCss[name] = toCssValue(name, initial[name])
  }

  update(style: StyleProperties): void {
    for (const name in style) {
      const css = toCssValue(name, style[name])
      if (this.currentCss[name] === css) continue
      this.currentCss[name] = css
      this.hasChanged = true
      for (const view of this.views) Reflect.set(view.style, name, css)
    }
  }

  attach(view: HTMLElement): void {
    this.views.add(view)
    // A view that is added later still has the initial style, so update it now.
    if (this.hasChanged) Object.assign(view.style, this.currentCss)
  }

  detach(view: HTMLElement): void {
    this.views.delete(view)
  }
}

/** The updaters of all animated styles, by initial style. A view receives this initial style as its `style`. */
export const updaterByInitialStyle = new WeakMap<object, AnimatedStyleUpdater>()

export function useAnimatedStyle<S extends StyleProperties>(getStyle: () => S): S {
  const [{ initialStyle, updater }] = useState(() => {
    // Copy the style, because it becomes a key in `updaterByInitialStyle`. The function may return a constant that
    // other components use, too.
    const initialStyle = { ...getStyle() }
    const updater = new AnimatedStyleUpdater(initialStyle)
    updaterByInitialStyle.set(initialStyle, updater)
    return { initialStyle, updater }
  })
  useLayoutEffect(() => watchSharedValues(getStyle, now => updater.update(now)), [updater, getStyle])
  return initialStyle
}
