import { expect, test, vi } from 'vitest'
import { createScreenChromeStore } from './screenChromeStore'

vi.mock('expo-router', () => ({}))

const composer = {} as never
const below = {} as never

test.each([
  ['as expected', { composer }, true],
  ['with a strip below its header', { composer, below, belowHeight: 34 }, false],
])('a home %s is drawn in one go', (_, chrome, isExpected) => {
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

test('a page that is drawn again moves nothing, and another one takes its part over', () => {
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
