/*
 * Checks that registering the home page during render, and again with equal chrome, doesn't notify
 * the frame, and that the layout input keeps its identity as long as its content is the same.
 */
import { expect, test, vi } from 'vitest'
import { createScreenChromeStore } from './screenChromeStore'

vi.mock('expo-router', () => ({}))

const composer = {} as never
const below = {} as never

test.each([
  ['with the expected layout', { composer }, true],
  ['with a banner below its header', { composer, below, belowHeight: 34 }, false],
])('a home page %s renders without another update of the frame', (_, chrome, isExpected) => {
  const store = createScreenChromeStore(() => 'home')
  const listener = vi.fn()
  store.subscribe(listener)
  const expected = store.layoutInputOf('/')
  store.registerDuringRender('/', chrome)
  expect(store.all()).toHaveLength(1)
  // The copy has the same field values, so it counts as equal and nothing is stored.
  store.register('/', { ...chrome })
  expect(listener).not.toHaveBeenCalled()
  expect(store.layoutInputOf('/') === expected).toBe(isExpected)
})

test("a page that renders again doesn't change the layout, and another page replaces its header and composer", () => {
  const store = createScreenChromeStore(() => 'home')
  store.register('/', { composer })
  const listener = vi.fn()
  store.subscribe(listener)
  const before = store.layoutInputOf('/')
  // The title makes the chrome differ, which notifies once, but it isn't part of the layout input.
  store.register('/', { composer, title: 'Lighthouse' })
  expect(store.layoutInputOf('/')).toBe(before)
  store.registerDuringRender('/session/1', { composer })
  expect(store.all()).toHaveLength(1)
  expect(listener).toHaveBeenCalledOnce()
})
