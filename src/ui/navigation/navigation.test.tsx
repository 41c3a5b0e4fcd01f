// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { setAppearancePreference } from '../theme/colorScheme'
import { GradualFade } from './GradualFade'
import { HeaderButton } from './headerComponents'
import { useWrapPreference } from './lineWrapPreference'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true

// The real router starts the phone's runtime when it's imported.
vi.mock('expo-router', () => ({}))
// Vitest moves this call above the imports, so the factory has to import React itself. Without a
// provider, the context gives a header height of 56.
vi.mock('expo-router/react-navigation', async () => {
  const { createContext } = await import('react')
  return { HeaderHeightContext: createContext(56) }
})

// Writes the colors and stops into a `title`, where the static markup can be searched for them.
// Without `locations` the title ends in a space, as the expected dark shade does.
vi.mock('@/platform/gradient', () => ({
  Gradient: ({ colors, locations }: { colors: string[]; locations?: number[] }) => (
    <i title={`${colors.join(' ')} ${locations ?? ''}`} />
  ),
}))

const gradients = (solid?: number) =>
  [
    ...renderToStaticMarkup(<GradualFade edge="top" height={80} solid={solid} color="#fcfcfb" />).matchAll(
      /title="([^"]+)"/g,
    ),
  ].map(([, stops]) => stops)

test('a fade ends in the transparent form of its color, and gets an additional shade in dark mode', () => {
  const clear = 'rgba(252, 252, 251, 0)'
  setAppearancePreference('light')
  // The middle stop is the solid part's share of the height: 56 / 80 = 0.7.
  expect(gradients(56)).toEqual([`#fcfcfb #fcfcfb ${clear} 0,0.7,1`])
  setAppearancePreference('dark')
  expect(gradients(56)).toEqual([`#fcfcfb #fcfcfb ${clear} 0,0.7,1`, 'rgba(28, 28, 27, 0.38) transparent '])
  // Dark mode is still set, but without a solid part there is no additional shade. Negative values
  // count as 0, and a solid part of 200 in a height of 80 is capped at 1.
  for (const none of [undefined, 0, -5]) expect(gradients(none)).toEqual([`#fcfcfb #fcfcfb ${clear} 0,0,1`])
  for (const fullHeight of [80, 200])
    expect(gradients(fullHeight)).toEqual([`#fcfcfb #fcfcfb ${clear} 0,1,1`])
})

/**
 * These keep what each view last rendered with, so the entry for "a" outlives the view.
 */
const toggles = new Map<string, () => void>()
const wrapByView = new Map<string, boolean>()

function CodeView({ name, initial }: { name: string; initial?: boolean }) {
  const [wrap, toggle] = useWrapPreference(initial)
  wrapByView.set(name, wrap)
  toggles.set(name, toggle)
  return null
}

test('the choice to wrap lines applies to the next view, but not to views that are already open', async () => {
  const root = createRoot(document.createElement('div'))
  await act(() => root.render([<CodeView key="a" name="a" />, <CodeView key="b" name="b" />]))
  await act(() => toggles.get('a')?.())
  // "b" keeps its key and so its state, while "c" mounts after the toggle. The earlier choice
  // takes precedence over its `initial={false}`.
  await act(() => root.render([<CodeView key="b" name="b" />, <CodeView key="c" name="c" initial={false} />]))
  expect(Object.fromEntries(wrapByView)).toEqual({ a: true, b: false, c: true })
  await act(() => root.unmount())
})

test("a header button only has a pressed state if it's a toggle", () => {
  const draw = (on?: boolean) =>
    renderToStaticMarkup(<HeaderButton icon="wrap" label="Wrap lines" onPress={() => {}} on={on} />)
  expect(draw(true)).toContain('aria-pressed="true"')
  expect(draw(false)).toContain('aria-pressed="false"')
  // Without `on` the attribute has to be absent, since "false" would still present the button as a
  // toggle.
  expect(draw()).not.toContain('aria-pressed')
})
