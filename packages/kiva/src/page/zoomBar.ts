// The zoom buttons next to a diagram.

export interface ZoomLabels {
  zoomIn?: string
  zoomOut?: string
  reset?: string
}

export type ZoomBarActions = Record<'zoomIn' | 'zoomOut' | 'reset', () => void>

interface ZoomBarState {
  isZoomable: boolean
  canZoomIn: boolean
  isZoomed: boolean
}

export interface ZoomBar {
  contains(target: EventTarget | null): boolean
  update(state: ZoomBarState): void
  /** Narrows the diagram if the buttons cover any of its text. Returns true if the diagram has to be measured again. */
  reserveSpace(svg: SVGSVGElement, element: HTMLElement): boolean
  releaseSpace(): void
  remove(): void
}

/**
 * Inline, with custom properties and fallbacks for what a page may want to change. Without them
 * the bar sits 8 pixels from the top and right.
 */
const BAR_STYLE = [
  '--_bg:var(--kiva-bg,#fff);--_fg:var(--kiva-fg,#1f1f1f);--_b:var(--kiva-border,#8a8a8a);position:absolute',
  'top:var(--kiva-zoom-top,8px);right:var(--kiva-zoom-right,8px);bottom:var(--kiva-zoom-bottom,auto)',
  'left:var(--kiva-zoom-left,auto);display:flex;flex-direction:column;gap:2px;padding:2px;width:auto;max-width:none',
  'border:1px solid var(--_b);border-radius:var(--kiva-radius,4px);background:var(--_bg);color:var(--_fg);line-height:0',
].join(';')

const BUTTON_STYLE = [
  'appearance:none;display:grid;place-items:center;width:24px;height:24px;margin:0;padding:0;border:0',
  'border-radius:calc(var(--kiva-radius,4px) - 1px);background:transparent;color:inherit;font:inherit',
  'cursor:var(--kiva-zoom-cursor,pointer)',
].join(';')

/**
 * Each row holds the key for action and label, the class suffix, the default label and the icon
 * path. createZoomBar takes the finished buttons apart in this order.
 */
const BUTTONS = [
  ['zoomIn', 'in', 'Zoom in', 'M5 12h14M12 5v14'],
  ['zoomOut', 'out', 'Zoom out', 'M5 12h14'],
  ['reset', 'reset', 'Reset zoom', 'M3 12a9 9 0 1 0 9-9 9.75 9.75 0 0 0-6.74 2.74L3 8M3 3v5h5'],
] as const

const icon = (path: string) =>
  '<svg width="16" height="16" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" ' +
  `stroke-linecap="round" stroke-linejoin="round" aria-hidden="true"><path d="${path}"/></svg>`

interface ReservedSpace {
  svg: SVGSVGElement
  originalStyle: { maxWidth: string; marginRight: string }
  /**
   * What the browser made of the narrowed styles, kept to see whether others have changed them
   * since.
   */
  reservedStyle: { maxWidth: string; marginRight: string }
}

const BAR_GAP = 4

/**
 * Uses the element's own document, which may belong to another window. The bar is not in the page
 * until the first update.
 */
export function createZoomBar(element: HTMLElement, labels: ZoomLabels, actions: ZoomBarActions): ZoomBar {
  const page = element.ownerDocument
  const bar = page.createElement('div')
  bar.className = 'kiva kiva-zoom'
  bar.setAttribute('style', BAR_STYLE)
  const buttons = BUTTONS.map(([action, name, defaultLabel, path]) => {
    const button = page.createElement('button')
    const label = labels[action] ?? defaultLabel
    button.type = 'button'
    button.className = `kiva-zoom-${name}`
    button.setAttribute('style', BUTTON_STYLE)
    button.setAttribute('aria-label', label)
    button.title = label
    button.innerHTML = icon(path)
    button.addEventListener('click', actions[action])
    bar.append(button)
    return button
  })
  const [zoomIn, zoomOut, reset] = buttons as [HTMLButtonElement, HTMLButtonElement, HTMLButtonElement]
  const enable = (button: HTMLButtonElement, isEnabled: boolean) => {
    button.disabled = !isEnabled
    button.style.opacity = isEnabled ? '' : '0.35'
    button.style.cursor = isEnabled ? 'var(--kiva-zoom-cursor,pointer)' : 'default'
  }
  let reserved: ReservedSpace | null = null

  const releaseSpace = () => {
    if (!reserved) return
    const { svg, originalStyle, reservedStyle } = reserved
    // Restore the original styles only if they haven't been changed by anyone else since.
    if (svg.style.maxWidth === reservedStyle.maxWidth && svg.style.marginRight === reservedStyle.marginRight)
      Object.assign(svg.style, originalStyle)
    reserved = null
  }

  return {
    contains: target => target instanceof Node && bar.contains(target),
    update({ isZoomable, canZoomIn, isZoomed }) {
      // Puts the bar back when the element's content has been replaced.
      if (bar.parentElement !== element) element.append(bar)
      bar.hidden = !isZoomable
      // The inline display would win over the hidden attribute, so both are set.
      bar.style.display = isZoomable ? 'flex' : 'none'
      enable(zoomIn, canZoomIn)
      enable(zoomOut, isZoomed)
      reset.style.display = isZoomed ? 'grid' : 'none'
    },
    // Space already reserved has to be released before another call, or the narrowed styles would
    // be saved as the original ones.
    reserveSpace(svg, container) {
      if (bar.hidden || bar.parentElement !== element) return false
      const barRect = bar.getBoundingClientRect()
      const coversText = [...svg.querySelectorAll('text')].some(text => {
        const box = text.getBoundingClientRect()
        return (
          box.left < barRect.right &&
          box.right > barRect.left &&
          box.top < barRect.bottom &&
          box.bottom > barRect.top
        )
      })
      const maxRight = barRect.left - BAR_GAP
      const box = svg.getBoundingClientRect()
      // Gives up if half the width or more would go. For an SVG from 200 to 800 and a bar at 760,
      // maxRight is 756, and the 44 lost are well below 300.
      if (!coversText || box.right - maxRight >= box.width / 2) return false
      const containerRect = container.getBoundingClientRect()
      // Rectangles include CSS transforms, offsetWidth does not. An element 400 wide but shown at
      // 200 gives 0.5, and screen pixels are divided by it to get style lengths.
      const pageScale = container.offsetWidth > 0 ? containerRect.width / container.offsetWidth : 1
      const padding = Number.parseFloat(getComputedStyle(container).paddingRight) || 0
      const contentRight =
        containerRect.left + pageScale * (container.clientLeft + container.clientWidth - padding)
      const { maxWidth, marginRight } = svg.style
      svg.style.maxWidth = `${(maxRight - box.left) / pageScale}px`
      // With maxRight at 756, the SVG's left at 200 and the content edge at 800, the width is
      // 556px and the margin 44px. A bar that lies wholly in the padding gives 0, not a negative
      // margin.
      svg.style.marginRight = `${Math.max(contentRight - maxRight, 0) / pageScale}px`
      // Read back because the browser may write the numbers differently, and releaseSpace compares
      // strings.
      const after = { maxWidth: svg.style.maxWidth, marginRight: svg.style.marginRight }
      reserved = { svg, originalStyle: { maxWidth, marginRight }, reservedStyle: after }
      // The SVG may not shrink, for instance because of a min-width. reserved has to be set by now
      // for this undo, and the result is true here as well.
      if (svg.getBoundingClientRect().right > maxRight + 1) releaseSpace()
      return true
    },
    releaseSpace,
    remove() {
      releaseSpace()
      bar.remove()
    },
  }
}
