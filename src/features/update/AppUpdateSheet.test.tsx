// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { SafeAreaInsetsContext } from 'react-native-safe-area-context'
import { expect, test } from 'vitest'
import { setReduceMotionPreference } from '@/ui/theme/reduceMotion'
import { createTestManifest } from '../../../scripts/testUpdateManifest'
import { AppUpdateSheet } from './AppUpdateSheet'
import { parseTarnMobileUpdateManifest } from './feed/updateManifest'
import { AppUpdateContext, FALLBACK_APP_UPDATE_CONTEXT } from './useAppUpdate'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
setReduceMotionPreference('on')

test('the buttons can be scrolled into view if the sheet is shorter than its content', async () => {
  const update = {
    ...FALLBACK_APP_UPDATE_CONTEXT,
    status: 'needs_permission' as const,
    availableManifest: parseTarnMobileUpdateManifest(createTestManifest()),
    sheetOpen: true,
  }
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  await act(async () =>
    root.render(
      <SafeAreaInsetsContext value={{ top: 0, right: 0, bottom: 0, left: 0 }}>
        <AppUpdateContext value={{ subscribe: () => () => {}, snapshot: () => update }}>
          <AppUpdateSheet />
        </AppUpdateContext>
      </SafeAreaInsetsContext>,
    ),
  )
  let part = document.querySelector('[aria-label="Open system settings"]')
  expect(part).not.toBeNull()
  while (part && getComputedStyle(part).overflowY !== 'auto') part = part.parentElement
  expect(part?.textContent).toContain('Allow app installs')
  act(() => root.unmount())
})
