// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'

// Without this flag, React warns that the environment doesn't support `act`.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * `vi.mock` calls are moved to the top of the module, so the spies that their factories use must
 * be hoisted too.
 */
const renderSpy = vi.hoisted(() => vi.fn())
const navigate = vi.hoisted(() => vi.fn())
vi.mock('expo-router', () => ({
  router: { push: navigate, replace: navigate, dismissTo: navigate },
  usePathname: () => '/tarnbot-create',
}))
vi.mock('expo-router/build/global-state/navigationRef', () => ({
  navigationRef: { getRootState: () => ({ routes: [] }) },
}))
vi.mock('../useTabNeedsAttention', () => ({
  // The mocked hook runs whenever the component that calls it renders, so its calls count the
  // renders of the bar.
  useTabNeedsAttention() {
    renderSpy()
    return () => false
  },
}))
vi.mock('react-native-safe-area-context', () => ({ useSafeAreaInsets: () => ({ top: 0, bottom: 0 }) }))
// The fixed width makes the slots 88 wide, which the x values in the tests rely on: 63, 151 and
// 239 lie in the first, second and third slot.
vi.mock('@/features/shell/drawer/contentPane', () => ({ useContentWidth: () => 390 }))
/**
 * Imported at run time, so the flag above is set before these modules load.
 */
const { PersistentTabBar } = await import('./TabBar')
const { rememberChatPath } = await import('../tabs/navigateToTab')
const { useUnsavedInput } = await import('@/ui/forms/confirmDiscard')
const { dismissActiveDialog, getActiveDialog } = await import('@/ui/dialogs/dialogQueue')

test('a drag across the bar renders the bar once per slot entered, and once more at the end', async () => {
  // Fake timers, so that no touch becomes a long press on a slow machine.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  HTMLElement.prototype.setPointerCapture = () => {}
  const home = document.createElement('div')
  await act(async () => createRoot(home).render(<PersistentTabBar currentPath="/" />))
  const bar = home.querySelector('[role="tablist"]')!
  // Only the press goes to the bar; moves and the release go to the window. Each event has its own
  // `act`, so React finishes its renders before the next one and can't merge them.
  const touch = (type: string, clientX: number, target: EventTarget = window) =>
    act(async () => {
      const finger = { pointerId: 1, isPrimary: true, button: 0, buttons: type === 'pointerup' ? 0 : 1 }
      target.dispatchEvent(new PointerEvent(type, { ...finger, clientX, clientY: 30, bubbles: true }))
    })
  // Drops the renders of the first mount, so the counts below start at the press.
  renderSpy.mockClear()
  await touch('pointerdown', 63, bar)
  expect(renderSpy).toHaveBeenCalledTimes(0)
  // Move over two more slots, then back over one of them.
  for (let x = 63; x <= 239; x += 4) await touch('pointermove', x)
  // 45 moves from 63 to 239, but only two of them enter another slot.
  expect(renderSpy).toHaveBeenCalledTimes(2)
  for (let x = 239; x >= 151; x -= 4) await touch('pointermove', x)
  expect(renderSpy).toHaveBeenCalledTimes(3)
  await touch('pointerup', 151)
  // The release renders once more and opens the tab of the second slot, where the finger ended.
  expect(renderSpy).toHaveBeenCalledTimes(4)
  expect(navigate).toHaveBeenCalledWith('/space')
})

test("opening another chat doesn't render the bar again, and the chat tab still returns to that chat", async () => {
  const home = document.createElement('div')
  const root = createRoot(home)
  // Renders into the same root, so the bar is updated with the new path and not mounted anew.
  const show = (path: string) => act(async () => root.render(<PersistentTabBar currentPath={path} />))
  const tapSecond = () => act(async () => home.querySelectorAll<HTMLElement>('[role="tab"]')[1]!.click())
  await show('/')
  renderSpy.mockClear()
  await show('/project/lamp/session/one')
  await show('/project/lamp/session/two')
  expect(renderSpy).toHaveBeenCalledTimes(0)
  await tapSecond()
  expect(navigate).toHaveBeenLastCalledWith('/space')
  await show('/space')
  expect(renderSpy).toHaveBeenCalled()
  await act(async () => home.querySelector<HTMLElement>('[role="tab"]')!.click())
  // The second chat must have been remembered although its path didn't render the bar.
  expect(navigate).toHaveBeenLastCalledWith('/project/lamp/session/two')
})

/**
 * Holds unsaved input for as long as it is mounted, so that opening a tab asks first.
 */
function TabBarWithUnsavedInput() {
  useUnsavedInput(true)
  return <PersistentTabBar currentPath="/space" />
}

test('if the user keeps unsaved input instead of opening a tab, the highlight returns to the current tab', async () => {
  // The first test leaves fake timers on.
  vi.useRealTimers()
  // The test before this one left a chat path behind. Resetting it keeps this test independent of
  // the order.
  rememberChatPath('/')
  const home = document.createElement('div')
  const root = createRoot(home)
  await act(async () => root.render(<TabBarWithUnsavedInput />))
  // Finds the highlight by its width and reads the style anew on each call. The second tab is at 4
  // + 88 = 92.
  const highlightPosition = () => home.querySelector<HTMLElement>('[style*="width: 94px"]')?.style.transform
  expect(highlightPosition()).toBe('translateX(92px)')
  const bar = home.querySelector('[role="tablist"]')!
  const finger = { pointerId: 1, isPrimary: true, button: 0, clientX: 63, clientY: 30, bubbles: true }
  await act(async () => bar.dispatchEvent(new PointerEvent('pointerdown', { ...finger, buttons: 1 })))
  await act(async () => window.dispatchEvent(new PointerEvent('pointerup', { ...finger, buttons: 0 })))
  expect(getActiveDialog()?.title).toBe('Discard your changes?')
  // While the dialog is open, the highlight is on the pressed tab. Checking this first proves that
  // it really moves back afterwards.
  await vi.waitFor(() => expect(highlightPosition()).toBe('translateX(4px)'))
  await act(async () => dismissActiveDialog())
  await vi.waitFor(() => expect(highlightPosition()).toBe('translateX(92px)'))
  await act(async () => root.unmount())
})
