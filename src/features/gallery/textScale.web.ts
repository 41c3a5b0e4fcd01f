// Browsers have no system text size, so the gallery multiplies every text's size and line height itself.
const SCALED = /(font-size|line-height):\s*([\d.]+)px/g
const scaled = (css: string) => css.replace(SCALED, '$1: calc($2px * var(--text-scale, 1))')

function scaleInline(element: HTMLElement): void {
  for (const name of ['font-size', 'line-height']) {
    const value = element.style.getPropertyValue(name)
    if (/^[\d.]+px$/.test(value))
      element.style.setProperty(name, `calc(${value} * var(--text-scale, 1))`, 'important')
  }
}

function watch(): void {
  const insertRule = CSSStyleSheet.prototype.insertRule
  CSSStyleSheet.prototype.insertRule = function (rule, index) {
    return insertRule.call(this, scaled(rule), index)
  }
  for (const sheet of document.styleSheets) {
    for (const rule of sheet.cssRules) {
      const inner = rule instanceof CSSGroupingRule ? [...rule.cssRules] : [rule]
      for (const one of inner) if (one instanceof CSSStyleRule) one.style.cssText = scaled(one.style.cssText)
    }
  }
  new MutationObserver(changes => {
    for (const { target, addedNodes } of changes) {
      for (const node of [target, ...addedNodes]) {
        if (!(node instanceof HTMLElement)) continue
        for (const element of [node, ...node.querySelectorAll<HTMLElement>('[style]')]) scaleInline(element)
      }
    }
  }).observe(document.body, { subtree: true, childList: true, attributes: true, attributeFilter: ['style'] })
}

if (typeof document !== 'undefined') watch()

export const canScaleText = true

export function setTextScale(scale: number): void {
  document.documentElement.style.setProperty('--text-scale', String(scale))
}
