// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, test, vi } from 'vitest'
import { useQrScanner } from './useQrScanner'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const phone = vi.hoisted(() => ({
  allows: true,
  launch: null as null | (() => Promise<object>),
  launched: 0,
  comesBack: async () => {},
}))

vi.mock('@/platform/appState', () => ({
  onAppStateChange: (listener: (state: string) => Promise<void>) => {
    phone.comesBack = () => listener('active')
    return () => {}
  },
}))
vi.mock('@/platform/cameraPermission', () => ({
  readCameraPermission: async () => (phone.allows ? 'granted' : 'denied'),
}))
vi.mock('@/platform/qrCodeCamera', () => ({ useRequestCameraAccess: () => async () => phone.allows }))
vi.mock('@/platform/nativeQrScanner', () => ({
  isNativeAndroidQrScannerAvailable: () => phone.launch !== null,
  launchNativeQrScanner: () => {
    phone.launched++
    return phone.launch?.()
  },
}))

let scanner: ReturnType<typeof useQrScanner>
const calls: string[] = []
function Screen() {
  scanner = useQrScanner({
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
  ['a phone without a scanner of its own uses the one in the app', {}, { scanning: true }],
  ['a refused camera opens nothing', { allows: false }, { denied: true }],
  ['a code', { launch: async () => ({ action: 'scanned', data: 'code' }) }, { heard: ['code'] }],
  ['the wish to paste', { launch: async () => ({ action: 'paste' }) }, { heard: ['paste'] }],
  ['nothing', { launch: async () => ({ action: 'cancelled' }) }, {}],
  ['a scanner that does not start', { launch: () => Promise.reject(new Error()) }, { scanning: true }],
])('%s', async (_, abilities, { heard: words = [], scanning = false, denied = false }) => {
  Object.assign(phone, abilities)
  await act(async () => {
    // A thumb that trembles.
    await Promise.all([scanner.open(), scanner.open()])
  })
  expect(calls).toEqual(words)
  expect(scanner).toMatchObject({ scanning, denied })
  expect(phone.launched).toBe(phone.launch ? 1 : 0)
})

test('a camera that was allowed in the phone’s settings is refused no longer', async () => {
  phone.allows = false
  await act(() => scanner.open())
  await act(() => phone.comesBack())
  expect(scanner.denied).toBe(true)
  phone.allows = true
  await act(() => phone.comesBack())
  expect(scanner.denied).toBe(false)
})
