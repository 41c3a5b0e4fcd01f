// Simulates the system's text size, which browsers don't have, by scaling the font size and line height of every text.
const SIZE_DECLARATION = /(font-size|line-height):\s*([\d.]+)px/g
const scaleDeclarations = (css: string) =>
  css.replace(SIZE_DECLARATION, '$1: calc($2px * var(--text-scale, 1))')

function scaleInlineStyle(element: HTMLElement): void {
  for (const name of ['font-size', 'line-height']) {
    const value = element.style.getPropertyValue(name)
    if (/^[\d.]+px$/.test(value))
      element.style.setProperty(name, `calc(${value} * var(--text-scale, 1))`, 'important')
  }
}

function startScaling(): void {
  const insertRule = CSSStyleSheet.prototype.insertRule
  CSSStyleSheet.prototype.insertRule = function (rule, index) {
    return insertRule.call(this, scaleDeclarations(rule), index)
  }
  for (const sheet of document.styleSheets) {
    for (const rule of sheet.cssRules) {
      const inner = rule instanceof CSSGroupingRule ? [...rule.cssRules] : [rule]
      for (const innerRule of inner)
        if (innerRule instanceof CSSStyleRule)
          innerRule.style.cssText = scaleDeclarations(innerRule.style.cssText)
    }
  }
  for (const element of document.querySelectorAll<HTMLElement>('[style]')) scaleInlineStyle(element)
  new MutationObserver(changes => {
    for (const { target, addedNodes } of changes) {
      for (const node of [target, ...addedNodes]) {
        if (!(node instanceof HTMLElement)) continue
        for (const element of [node, ...node.querySelectorAll<HTMLElement>('[style]')])
          scaleInlineStyle(element)
      }
    }
  }).observe(document.body, { subtree: true, childList: true, attributes: true, attributeFilter: ['style'] })
}

let isScaling = false

export const canSetTextScale = true

export function setTextScale(scale: number): void {
  // Start scaling only if it is needed, because it slows down every new element. The benchmarks use the gallery, too.
  if (scale !== 1 && !isScaling) {
    isScaling = true
    startScaling()
  }
  document.documentElement.style.setProperty('--text-scale', String(scale))
}
