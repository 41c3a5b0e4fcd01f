import { expect, test, vi } from 'vitest'
import { createScreenChromeStore } from './screenChromeStore'

vi.mock('expo-router', () => ({}))

const composer = {} as never
const below = {} as never

test.each([
  ['with the expected layout', { composer }, true],
  ['with a banner below its header', { composer, below, belowHeight: 34 }, false],
])('a home page %s renders without another update of the frame', (_, chrome, isExpected) => {
  const held = createScreenChromeStore(() => 'home')
  const told = vi.fn()
  held.subscribe(told)
  const expected = held.factsOf('/')
  held.registerDuringRender('/', chrome)
  expect(held.all()).toHaveLength(1)
  held.register('/', { ...chrome })
  expect(told).not.toHaveBeenCalled()
  expect(held.factsOf('/') === expected).toBe(isExpected)
})

test("a page that renders again doesn't change the layout, and another page replaces its header and composer", () => {
  const held = createScreenChromeStore(() => 'home')
  held.register('/', { composer })
  const told = vi.fn()
  held.subscribe(told)
  const before = held.factsOf('/')
  held.register('/', { composer, title: 'Lighthouse' })
  expect(held.factsOf('/')).toBe(before)
  held.registerDuringRender('/session/1', { composer })
  expect(held.all()).toHaveLength(1)
  expect(told).toHaveBeenCalledOnce()
})
