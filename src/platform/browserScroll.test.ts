// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { glideOn, watchHand } from './browserScroll'

afterEach(() => vi.unstubAllGlobals())

test('a glide only leads towards its place, whenever its first frame began', () => {
  const frames: FrameRequestCallback[] = []
  vi.stubGlobal('requestAnimationFrame', (run: FrameRequestCallback) => frames.push(run))
  const list = document.createElement('div')
  list.scrollTop = 100
  const asked = performance.now()
  glideOn(list).to(600, true)
  const places = [asked - 12, asked + 4, asked + 20, asked + 2000].map(now => {
    frames.shift()?.(now)
    return list.scrollTop
  })
  expect(places).toEqual([...places].sort((a, b) => a - b))
  expect(places[0]).toBe(100)
  expect(places.at(-1)).toBeCloseTo(600)
})

test('who goes through a list by the Tab key moves it himself', () => {
  const list = document.createElement('div')
  const onTaken = vi.fn()
  const nothing = () => {}
  const stop = watchHand(list, { onTaken, onPressed: nothing, onScroll: nothing, onRested: nothing })
  list.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab' }))
  expect(onTaken).toHaveBeenCalledOnce()
  stop()
})

test('in Safari, a page that is narrow for a moment while its phone is turned takes nobody away from what he reads', async () => {
  vi.stubGlobal('CSS', { supports: () => false })
  vi.resetModules()
  const { holdPlace } = await import('./browserScroll')
  const [list, box, rows] = [0, 1, 2].map(() => document.createElement('div'))
  if (!list || !box || !rows) return
  rows.style.paddingTop = '0px'
  box.append(rows)
  document.body.append(box)
  let height = 1000
  let y = 0
  const place = (element: Element, top: () => number) => {
    element.getBoundingClientRect = () => new DOMRect(0, top() - list.scrollTop, 0, height)
  }
  const addOlder = () => {
    const row = document.createElement('p')
    place(row, () => [...rows.children].indexOf(row) * height)
    rows.prepend(row)
    return row
  }
  place(box, () => 0)
  Object.defineProperties(list, {
    clientWidth: { get: () => 390_000 / height },
    clientHeight: { value: 800 },
    scrollHeight: { get: () => rows.children.length * height },
    scrollTop: {
      get: () => Math.min(y, list.scrollHeight - list.clientHeight),
      set: (next: number) => {
        y = next
      },
    },
  })
  const [, , read] = Array.from({ length: 10 }, addOlder)
  const stop = holdPlace(list, rows, () => {})
  const nextFrame = () => list.dispatchEvent(new Event('scroll'))
  y = 7000
  nextFrame()
  height = 4000
  nextFrame()
  height = 1000
  // The browser has the list at its end by now, and in the same frame older rows come.
  y = list.scrollTop
  addOlder()
  addOlder()
  nextFrame()
  expect(read?.getBoundingClientRect().top).toBe(0)
  stop()
})
