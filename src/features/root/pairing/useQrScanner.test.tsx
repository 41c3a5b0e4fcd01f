// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, test, vi } from 'vitest'
import { useQrScanner } from './useQrScanner'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * The state of a pretend phone, which the mocks read on each call. It has to be hoisted, because
 * Vitest moves the mocks above the imports, where an ordinary constant wouldn't be initialized
 * yet.
 */
const phone = vi.hoisted(() => ({
  allows: true,
  launch: null as null | (() => Promise<object>),
  launched: 0,
  comesBack: async () => {},
}))

vi.mock('@/platform/appState', () => ({
  onAppStateChange: (listener: (state: string) => Promise<void>) => {
    // Passes on the listener's promise, so a test can wait inside act until the hook has dealt
    // with the return to the app.
    phone.comesBack = () => listener('active')
    return () => {}
  },
}))
vi.mock('@/platform/cameraPermission', () => ({
  readCameraPermission: async () => (phone.allows ? 'granted' : 'denied'),
}))
vi.mock('@/platform/qrCodeCamera', () => ({ useRequestCameraAccess: () => async () => phone.allows }))
vi.mock('@/platform/nativeQrScanner', () => ({
  // A null launch stands for a phone without a scanner of its own.
  isNativeAndroidQrScannerAvailable: () => phone.launch !== null,
  launchNativeQrScanner: () => {
    phone.launched++
    return phone.launch?.()
  },
}))

/**
 * Assigned on every render, so the tests read the hook's latest result.
 */
let scanner: ReturnType<typeof useQrScanner>
const calls: string[] = []
function Screen() {
  scanner = useQrScanner({
    // The push returns the new length, which is at least 1, so each scan is recorded and also
    // reported as a success.
    onScanned: async text => calls.push(text) > 0,
    onPaste: () => calls.push('paste'),
  })
  return null
}

beforeEach(async () => {
  Object.assign(phone, { allows: true, launch: null, launched: 0 })
  calls.length = 0
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await act(async () => createRoot(document.createElement('div')).render(<Screen />))
})

test.each<[string, object, { heard?: string[]; scanning?: boolean; denied?: boolean }]>([
  ["uses the app's scanner if the phone has none", {}, { scanning: true }],
  ['opens no scanner without access to the camera', { allows: false }, { denied: true }],
  [
    'reports a scanned code',
    { launch: async () => ({ action: 'scanned', data: 'code' }) },
    { heard: ['code'] },
  ],
  [
    'reports that the user wants to paste a link',
    { launch: async () => ({ action: 'paste' }) },
    { heard: ['paste'] },
  ],
  ['reports nothing if the user cancels', { launch: async () => ({ action: 'cancelled' }) }, {}],
  [
    "uses the app's scanner if the phone's scanner doesn't start",
    { launch: () => Promise.reject(new Error()) },
    { scanning: true },
  ],
])('%s', async (_, abilities, { heard: expectedCalls = [], scanning = false, denied = false }) => {
  Object.assign(phone, abilities)
  await act(async () => {
    // A double tap must open only one scanner.
    await Promise.all([scanner.open(), scanner.open()])
  })
  expect(calls).toEqual(expectedCalls)
  expect(scanner).toMatchObject({ scanning, denied })
  // The counter rises before the launch function runs, so a scanner that fails to start counts as
  // one launch too.
  expect(phone.launched).toBe(phone.launch ? 1 : 0)
})

test("notices that the user has allowed the camera in the phone's settings", async () => {
  phone.allows = false
  await act(() => scanner.open())
  // Coming back without having changed the permission must leave the hook in the denied state.
  await act(() => phone.comesBack())
  expect(scanner.denied).toBe(true)
  phone.allows = true
  await act(() => phone.comesBack())
  expect(scanner.denied).toBe(false)
})
