// @vitest-environment happy-dom
import '../lazyStyles.web'
import { act, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { StyleSheet } from 'react-native'
import { expect, test, vi } from 'vitest'
import { useAnimatedStyle } from './animatedStyle'
import { Animated } from './animatedViews'
import { makeMutable } from './sharedValueHooks'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const shift = makeMutable(8)
/**
 * Receives `setState` on each render, so the test can change the state from outside and count the
 * renders.
 */
const onRender = vi.fn()

function Card() {
  const [{ width, hasSecond }, setState] = useState({ width: 10, hasSecond: false })
  onRender(setState)
  const style = useAnimatedStyle(() => ({
    opacity: shift.get() / 10,
    transform: [{ translateX: shift.get() }, { scale: 2 }],
  }))
  // Both views share one style object and therefore one updater. The nested array makes
  // `attachStyles` flatten the styles before it looks for updaters.
  return (
    <>
      <Animated.View style={[{ width }, [style]]} />
      {hasSecond && <Animated.View style={style} />}
    </>
  )
}

test("a view follows its values without being rendered, and later renders don't restore an old style", async () => {
  const page = document.createElement('div')
  // `toCssValue` leaves a space after the last transform step, hence the `trim`.
  const currentStyles = () =>
    Array.from(page.querySelectorAll('div'), ({ style }) => [
      style.opacity,
      style.transform.trim(),
      style.width,
    ])
  await act(() => createRoot(page).render(<Card />))
  expect(currentStyles()).toEqual([['0.8', 'translateX(8px) scale(2)', '10px']])

  shift.set(5)
  // The new styles are written in a microtask, without React, so this needs no `act`.
  await Promise.resolve()
  const moved = ['0.5', 'translateX(5px) scale(2)']
  expect(currentStyles()).toEqual([[...moved, '10px']])
  expect(onRender).toHaveBeenCalledTimes(1)

  const [draw] = onRender.mock.lastCall ?? []
  // The new width renders the first view again with its initial style, whose opacity is still 0.8.
  // The second view is attached after the change, so `attach` must bring it to 0.5.
  await act(() => draw({ width: 20, hasSecond: true }))
  expect(currentStyles()).toEqual([
    [...moved, '20px'],
    [...moved, ''],
  ])
})

test('a keyframe animation has its CSS rules, and is removed when it has ended', async () => {
  // Without an `animationIterationCount`, the animation counts as finite, and its view gets the
  // `animationend` listener.
  const pulse = { animationName: { from: { opacity: 1 }, to: { opacity: 0.25 } }, animationDuration: 700 }
  const page = document.createElement('div')
  await act(() => createRoot(page).render(<Animated.View style={pulse} />))
  const { textContent } = (StyleSheet as unknown as { getSheet(): { textContent: string } }).getSheet()
  const [, name] = /@keyframes (\S+)\{from\{opacity:1;\}to\{opacity:0\.25;\}\}/.exec(textContent) ?? []
  expect(name).toBeDefined()
  const view = page.querySelector('div')!
  const classes = view.className.split(' ')
  expect(classes.some(each => textContent.includes(`.${each}{animation-name:${name};}`))).toBe(true)
  // Dispatched on the view itself, because the listener ignores events that bubble up from
  // children.
  view.dispatchEvent(new Event('animationend'))
  expect(view.style.animationName).toBe('none')
})
