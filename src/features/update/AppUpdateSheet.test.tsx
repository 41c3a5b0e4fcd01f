// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { SafeAreaInsetsContext } from 'react-native-safe-area-context'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { closeOverlaysRequestedListeners } from '@/features/shell/closeOverlaysRequestedListeners'
import { setReduceMotionPreference } from '@/ui/theme/reduceMotion'
import { createTestManifest } from '../../../scripts/testUpdateManifest'
import { AppUpdateSheet } from './AppUpdateSheet'
import { parseTarnMobileUpdateManifest } from './feed/updateManifest'
import { AppUpdateContext, FALLBACK_APP_UPDATE_CONTEXT } from './useAppUpdate'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
setReduceMotionPreference('on')

const root = createRoot(document.body.appendChild(document.createElement('div')))
const closeSheet = vi.fn()

beforeEach(async () => {
  // Built outside `snapshot`, so that repeated calls return the same object.
  const update = {
    ...FALLBACK_APP_UPDATE_CONTEXT,
    status: 'needs_permission' as const,
    availableManifest: parseTarnMobileUpdateManifest(createTestManifest()),
    sheetOpen: true,
    closeSheet,
  }
  await act(async () =>
    root.render(
      <SafeAreaInsetsContext value={{ top: 0, right: 0, bottom: 0, left: 0 }}>
        <AppUpdateContext value={{ subscribe: () => () => {}, snapshot: () => update }}>
          <AppUpdateSheet />
        </AppUpdateContext>
      </SafeAreaInsetsContext>,
    ),
  )
})
// Unmounting also ends the sheet's subscription to the close requests.
afterEach(() => act(async () => root.render(null)))

test('the buttons can be scrolled into view if the sheet is shorter than its content', () => {
  let part = document.querySelector('[aria-label="Open system settings"]')
  expect(part).not.toBeNull()
  // Climbs from the button to its nearest scrolling ancestor. If there is none, `part` ends as
  // null and the next check fails. The heading must be in that ancestor too, so the buttons scroll
  // together with the content.
  while (part && getComputedStyle(part).overflowY !== 'auto') part = part.parentElement
  expect(part?.textContent).toContain('Allow app installs')
})

test('a tap on a notification about a chat closes the sheet, which would cover the chat', () => {
  expect(closeSheet).not.toHaveBeenCalled()
  act(() => closeOverlaysRequestedListeners.notify())
  expect(closeSheet).toHaveBeenCalledOnce()
})
