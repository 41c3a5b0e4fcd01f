// @vitest-environment happy-dom
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { CircleButton } from './CircleButton'
import { clampPressedScale, LiquidView } from './LiquidView'

// `NaN` gives 1 because `NaN < 1` is false, so it never reaches `Math.max`, which would return
// `NaN`. 0.99 is above the minimum and stays; 0.9 is raised to 0.985.
test.each([
  [undefined, 1],
  [Number.NaN, 1],
  [1.03, 1],
  [0.99, 0.99],
  [0.9, 0.985],
])('a pressed scale of %s is limited to %d', (requestedScale, scale) => {
  expect(clampPressedScale(requestedScale)).toBe(scale)
})

test('a surface is only a button if it can be pressed', () => {
  const plain = renderToStaticMarkup(<LiquidView innerStyle={{ backgroundColor: 'red', borderWidth: 9 }} />)
  expect(plain).not.toContain('role="button"')
  // `Surface` puts its own background after `innerStyle` in the style array, so red is overridden.
  expect(plain).not.toContain('red')
  const button = renderToStaticMarkup(<CircleButton icon="back" label="Back" disabled />)
  expect(button).toContain('role="button"')
  expect(button).toContain('aria-label="Back"')
  expect(button).toContain('aria-disabled="true"')
})
