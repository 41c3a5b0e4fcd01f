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
