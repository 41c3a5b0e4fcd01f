// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { appKeyValueStore } from '@/platform/store'
import { readableTextColor } from '../text/readableTextColor'
import { contrastRatio, readableSpeakerColor } from './contrast'
import type { Palette } from './theme'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true

// The modules under test keep state, such as palettes that were already created. After the reset,
// the next import runs them again, and with an empty store they start from their defaults.
beforeEach(() => {
  vi.resetModules()
  for (const key of appKeyValueStore.keys()) appKeyValueStore.remove(key)
})
afterEach(() => vi.restoreAllMocks())

/**
 * Call this after the store has been prepared. Without a reset in between, the three imports share
 * their modules, so a setter from one acts on the hooks of another. The timings get a key of their
 * own because that module also exports a `motion`.
 */
const importFresh = async () => ({
  ...(await import('./theme')),
  ...(await import('./colorScheme')),
  motion: await import('./animationTimings'),
})

test('mixes colors and makes them translucent', async () => {
  const { withAlpha, mix } = await importFresh()
  expect(withAlpha('#141413', 0.07)).toBe('rgba(20, 20, 19, 0.07)')
  // The old alpha is replaced, not multiplied: 0.96 becomes 0.5.
  expect(withAlpha('rgba(30, 30, 28, 0.96)', 0.5)).toBe('rgba(30, 30, 28, 0.5)')
  expect(withAlpha('rgb(1,2 ,3)', 0)).toBe('rgba(1, 2, 3, 0)')
  expect(withAlpha('transparent', 0)).toBe('transparent')
  // Red goes from 252 towards 20: 252 - 232 * 0.05 = 240.4, which rounds to 240, or f0. Blue goes
  // from 251 to 239.4, or ef.
  expect(mix('#fcfcfb', '#141413', 0.05)).toBe('#f0f0ef')
})

// The first color is readable already and keeps its short form. The second needs one of eight
// steps towards the fallback: its red is 153 - 127 / 8, about 137, or 89 in hex. The third needs
// five steps: 255 - 238 * 5 / 8 is about 106, or 6a. The fourth can't be mixed because its
// fallback is not in six-digit form, and the fifth can't be parsed, so both become the fallback.
test.each([
  ['#000', '#fff', '#1a1a1a', '#000'],
  ['#9955ff', '#ffffff', '#1a1a1a', '#894ee2'],
  ['#ffffff', '#ffffff', '#111111', '#6a6a6a'],
  ['#ffffff', '#ffffff', '#111', '#111'],
  ['red', '#ffffff', '#111111', '#111111'],
])('%s on %s with the fallback %s is shown as %s', (color, background, fallback, readable) => {
  expect(readableSpeakerColor(color, background, fallback)).toBe(readable)
})

test('every text color is readable in every theme and accent, and hints stand out least', async () => {
  const { THEMES, ACCENTS, paletteFor } = await importFresh()
  for (const { id } of THEMES) {
    for (const accent of ['theme', ...ACCENTS.map(option => option.id)] as const) {
      for (const scheme of ['light', 'dark'] as const) {
        const colors = paletteFor(scheme, id, accent)
        // Contrast with the paper serves as the measure of how much a text stands out.
        const weight = (tone: keyof Palette) => contrastRatio(readableTextColor(colors, tone), colors.paper)
        // Equal colors for all three tones could pass the check for readability below, so these
        // factors keep them apart. If hints had a contrast of 4.5, secondary text would need more
        // than 4.95.
        expect(weight('content'), `${id} ${scheme}`).toBeGreaterThan(1.5 * weight('inkSecondary'))
        expect(weight('inkSecondary'), `${id} ${scheme}`).toBeGreaterThan(1.1 * weight('inkHint'))
        for (const tone of [
          'content',
          'muted',
          'inkHint',
          'accent',
          'success',
          'danger',
          'warning',
        ] as const) {
          // These backgrounds are all opaque. `contrastRatio` ignores alpha, so a translucent fill
          // would be measured as if it were solid ink.
          for (const background of ['paper', 'panel', 'sheet', 'surface', 'surfaceRaised'] as const) {
            const ratio = contrastRatio(readableTextColor(colors, tone), colors[background])
            // A color that can't be parsed has a ratio of 1, so it fails here instead of slipping
            // through.
            expect(ratio, `${tone} on ${background}, ${id} ${accent} ${scheme}`).toBeGreaterThanOrEqual(4.5)
          }
        }
      }
    }
  }
})

test('each theme has the same background colors as on the desktop', async () => {
  const { THEMES } = await importFresh()
  // Each theme becomes one string, with the light colors before the bar and the dark ones after
  // it, in the order paper, frame, panel, solid popover and user bubble.
  const backgrounds = Object.fromEntries(
    THEMES.map(({ id, palettes }) => [
      id,
      [palettes.light, palettes.dark]
        .map(p => [p.paper, p.frame, p.panel, p.popoverSolid, p.bubbleUser].map(c => c.slice(1)).join(' '))
        .join(' | '),
    ]),
  )
  expect(backgrounds).toEqual({
    classic: 'fcfcfb f5f4f0 ffffff fffffe f0f0ef | 1c1c1b 151514 272725 1e1e1c 272725',
    ocean: 'fafbfc f1f3f6 ffffff fdfefe efeff0 | 17191c 141618 25292d 1c1e21 222426',
    grove: 'fafcfb f1f6f4 ffffff fdfefe eff0ef | 171c1a 141816 252d29 1c211f 222725',
    ember: 'fcfbfa f6f3f1 ffffff fefefd f0efee | 1c1917 181514 2d2825 211e1c 272422',
    iris: 'fbfafc f3f1f6 ffffff fefdfe efeff0 | 19171c 151418 28252d 1e1c21 242226',
    rose: 'fcfafb f6f1f3 ffffff fefdfe f0efef | 1c1719 181415 2d2528 211c1e 272224',
  })
  // The strings above leave out the colors that are mixed from paper and ink. These are checked
  // for the first theme only, so the expected values depend on the order of `THEMES`.
  const { light, dark } = THEMES[0]!.palettes
  expect([light.surface, light.rail, light.muted, light.faint, light.listDivider]).toEqual([
    '#f0f0ef',
    '#e7e7e6',
    '#717170',
    '#a0a09f',
    '#ececeb',
  ])
  expect([dark.surface, dark.rail, dark.muted, dark.faint, dark.popover, dark.edgeBlurShade]).toEqual([
    '#2b2b2a',
    '#353534',
    '#979694',
    '#626160',
    'rgba(30, 30, 28, 0.96)',
    'rgba(28, 28, 27, 0.38)',
  ])
})

test('an accent changes two colors of a theme, and its palette is created once', async () => {
  const { paletteFor, THEMES } = await importFresh()
  const red = paletteFor('light', 'ocean', 'red')
  const themePalette = THEMES[1]!.palettes.light
  // `fileRef` is another name for the accent and has to change with it.
  expect(red).toEqual({ ...themePalette, accent: '#c9302c', fileRef: '#c9302c' })
  // `toBe` checks for the same object. An equal copy would not be enough, because style sheets are
  // cached per palette object.
  expect(paletteFor('light', 'ocean', 'red')).toBe(red)
  expect(paletteFor('light', 'ocean', 'theme')).toBe(themePalette)
})

// Every plain object inherits `constructor` and `toString`. A lookup that doesn't exclude
// inherited names would take them for a saved theme and accent.
test.each([
  ['iris', 'teal', 'iris', 'teal'],
  ['constructor', 'toString', 'classic', 'theme'],
  ['', 'theme', 'classic', 'theme'],
])('the saved theme %j and accent %j are loaded as %s and %s', async (theme, accent, themeNow, accentNow) => {
  appKeyValueStore.set('theme', theme)
  appKeyValueStore.set('accent', accent)
  const { paletteFor } = await importFresh()
  // Without further arguments, `paletteFor` uses the saved choices. The casts only satisfy the
  // types, as the table also contains other strings.
  expect(paletteFor('dark')).toBe(paletteFor('dark', themeNow as 'iris', accentNow as 'teal'))
})

test('a screen keeps its palette and style sheet until the theme changes', async () => {
  const { useColors, themedStyles, setTheme, setAccent, AccentOverride, setAppearancePreference } =
    await importFresh()
  let styleSheetCount = 0
  // The counter shows how often a style sheet is built, as opposed to how often a screen is
  // rendered.
  const useStyles = themedStyles(colors => {
    styleSheetCount++
    return { box: { flexDirection: 'row', borderColor: colors.accent } }
  })
  const renderedPalettes: Palette[] = []
  // biome-ignore lint/correctness/noComponentHookFactories: the component has to use the modules that this test imported
  const Screen = ({ mark }: { mark: number }) => {
    // Every render adds its palette, so the last entry is the one on display.
    renderedPalettes.push(useColors())
    return <i data-mark={mark} data-color={String(useStyles().box.borderColor)} />
  }
  const host = document.createElement('div')
  const root = createRoot(host)
  const draw = (node: ReactNode) => act(() => root.render(node))
  const color = () => host.querySelector('i')?.dataset.color

  await draw(<Screen mark={1} />)
  // The new `mark` changes the props, so the screen renders again although its colors are the
  // same.
  await draw(<Screen mark={2} />)
  expect(renderedPalettes[1]).toBe(renderedPalettes[0])
  expect(styleSheetCount).toBe(1)

  await act(() => setAppearancePreference('dark'))
  await act(() => setTheme('grove'))
  // The accent of the dark variant of this theme.
  expect(color()).toBe('#4cc38a')
  await act(() => setAccent('red'))
  // The same accent has a different shade per scheme: red is #c9302c in light palettes.
  expect(color()).toBe('#f06a6a')

  const chat = (accent: string, mark: number) => (
    <AccentOverride.Provider value={accent}>
      <Screen mark={mark} />
    </AccentOverride.Provider>
  )
  const plain = renderedPalettes.at(-1)
  await draw(chat('#f06a6a', 3))
  // An override equal to the current accent must return the existing palette, not an equal new
  // one.
  expect(renderedPalettes.at(-1)).toBe(plain)
  await draw(chat('#5a873b', 4))
  const chatPalette = renderedPalettes.at(-1)
  expect(chatPalette).toEqual({ ...plain, accent: '#5a873b', fileRef: '#5a873b' })
  await draw(chat('#5a873b', 5))
  // The palette made for an override is also reused when the screen renders again.
  expect(renderedPalettes.at(-1)).toBe(chatPalette)
  await act(() => root.unmount())
})

test('the saved appearance is applied at the start, and every choice notifies subscribers', async () => {
  // The comparison is exact, so capital letters make this value invalid and the default "system"
  // applies.
  appKeyValueStore.set('appearance', 'DARK')
  const shouted = await importFresh()
  shouted.applySavedAppearance()
  expect(shouted.getAppearancePreference()).toBe('system')

  // Simulates a second start. Without the reset, the import would return the modules that are
  // already loaded.
  vi.resetModules()
  appKeyValueStore.set('appearance', 'light')
  const {
    applySavedAppearance,
    currentColorScheme,
    subscribeToAppearancePreference,
    setAppearancePreference,
    resolveScheme,
  } = await importFresh()
  applySavedAppearance()
  expect(currentColorScheme()).toBe('light')
  const onAppearanceChange = vi.fn()
  subscribeToAppearancePreference(onAppearanceChange)
  setAppearancePreference('dark')
  setAppearancePreference('dark')
  // Choosing "dark" a second time notifies again: repeated choices are not filtered out.
  expect(onAppearanceChange).toHaveBeenCalledTimes(2)
  expect(appKeyValueStore.get('appearance')).toBe('dark')
  expect(resolveScheme('system', null)).toBe('dark')
  expect(resolveScheme('light', 'dark')).toBe('light')
})

test('the app turns dark if the system turns dark while a screen is being rendered', async () => {
  // As in browsers: code that reads the media query between the change and its event gets the new value, and then no
  // event follows.
  const system = { isDark: false, told: false }
  let mediaQueryListener = (_: { matches: boolean }) => {}
  // Has to be in place before the import, so that code which runs while the modules load also gets
  // this media query.
  vi.stubGlobal('matchMedia', () => ({
    get matches() {
      // A read while the system is still light leaves `told` false. Only a read after the change
      // sets it.
      system.told = system.isDark
      return system.isDark
    },
    addListener() {},
    addEventListener: (_: string, listener: typeof mediaQueryListener) => (mediaQueryListener = listener),
  }))
  const { currentColorScheme, subscribeToColorScheme } = await importFresh()
  const onSchemeChange = vi.fn()
  subscribeToColorScheme(onSchemeChange)
  expect(currentColorScheme()).toBe('light')
  system.isDark = true
  // Stands for the render that reads the scheme between the change and its event.
  currentColorScheme()
  // The event comes only if nobody has read the new value.
  if (!system.told) mediaQueryListener({ matches: true })
  // Either way, subscribers must hear of the change exactly once. If the read above used up the
  // event, the notification has to come from the app's own code.
  expect([currentColorScheme(), onSchemeChange.mock.calls.length]).toEqual(['dark', 1])
  vi.unstubAllGlobals()
})

test('reduced motion turns every timing into a short linear fade', async () => {
  const { motion } = await importFresh()
  const full = motion.snapTiming(300)
  const reduced = motion.snapTiming(300, true)
  expect([full.duration, reduced.duration]).toEqual([300, 120])
  expect(full.easing).toBe(motion.EASE_SNAP)
  // Reduced motion uses linear easing instead.
  expect(reduced.easing).not.toBe(motion.EASE_SNAP)
  expect(motion.resolveMotionDuration(140, false)).toBe(140)

  // No choice is saved yet, so the preference is "system" and the phone's report decides.
  motion.syncSystemReduceMotion(true)
  expect(motion.isReduceMotionEnabled()).toBe(true)
  // The app's choice wins in both directions: "off" while the phone reduces motion, and below,
  // "on" while it doesn't.
  motion.setReduceMotionPreference('off')
  expect(motion.isReduceMotionEnabled()).toBe(false)
  motion.syncSystemReduceMotion(false)
  motion.setReduceMotionPreference('on')
  expect(motion.isReduceMotionEnabled()).toBe(true)
  expect(appKeyValueStore.get('tarn.mobile.reduceMotion')).toBe('on')
})
