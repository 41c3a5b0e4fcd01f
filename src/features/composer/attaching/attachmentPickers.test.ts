/*
 * Runs the attachment pickers against fake platform modules, covering unreadable photos, a pick
 * cut off when the app closes, and a pick that belongs to another window. A restart is simulated
 * by resetting the module registry and importing again, which gives fresh module state such as
 * `hasRecovered`. The stored keys are then copied from the old store to the new one, because they
 * are what recovery reads.
 */
import { expect, test, vi } from 'vitest'
import { photoPicker } from '@/platform/photoPicker'
import { draftKey } from '@/tarn/outgoing/drafts'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import { pickPhotos } from './attachmentPickers'

vi.mock('@/platform/photoPicker', () => ({ photoPicker: { choose: vi.fn(), recoverPending: vi.fn() } }))
vi.mock('@/platform/attachmentStorage', () => ({
  attachmentStorage: {
    sizeOf: async () => 5,
    save: async () => {},
    uriOf: async () => 'saved',
    names: async () => [],
  },
}))
// With `canReadHeic` false, an unreadable HEIC photo gets the advice to save it as a JPEG, while
// other types get the general message.
vi.mock('@/platform/resizedCopy', () => ({
  canReadHeic: false,
  createResizedCopy: async (uri: string) => {
    if (uri === 'torn') throw new Error('Unreadable')
    return { uri, mimeType: 'image/jpeg' }
  },
}))

test('a photo that can’t be read is named in a dialog, and the other chosen photos are still attached', async () => {
  // The URI is the name up to the first dot, so torn.heic and torn.tiff both get 'torn', the URI
  // that the fake resizer rejects.
  const photo = (fileName: string) => ({ uri: fileName.split('.')[0]!, fileName, width: 10, height: 10 })
  const chosen = ['lamp.heic', 'torn.heic', 'torn.tiff', 'tower.heic'].map(photo)
  vi.mocked(photoPicker.choose).mockResolvedValue(chosen)
  const attachments = await pickPhotos(8, () => {}, 'draft')
  expect(attachments.map(({ name }) => name)).toEqual(['lamp.jpg', 'tower.jpg'])
  expect(getActiveDialog()?.message).toBe(
    'torn.heic could not be read by this browser. Save the photo as a JPEG and choose that.\n' +
      'torn.tiff could not be read. Choose it again.',
  )
  clearDialogs()
})

test.each([
  ['is attached to the draft for which it was taken', 'desk', 1],
  ["isn't attached if the phone was paired with another computer since", 'other desk', 0],
])('a photo that was chosen while the system closed the app %s', async (_, computer, expectedCount) => {
  const startApp = async () => {
    vi.resetModules()
    const [{ photoPicker: picker }, { appKeyValueStore: store }, attaching, { messageCompositionFor }] =
      await Promise.all([
        import('@/platform/photoPicker'),
        import('@/platform/store'),
        import('./composerAttachments'),
        import('../messageCompositionHooks'),
      ])
    return { picker, store, ...attaching, messageCompositionFor }
  }
  const before = await startApp()
  // There is no reset between `startApp` and this import, so this picker writes to the same store
  // as `before`.
  const { pickPhotos: pickInApp } = await import('./attachmentPickers')
  // A promise that never settles keeps the `finally` in `runPicker` from removing the stored keys.
  vi.mocked(before.picker.choose).mockReturnValue(new Promise(() => {}))
  // Not awaited, as it would never finish. The keys are written synchronously, before the first
  // `await` is reached.
  void before.attach(before.messageCompositionFor(draftKey('desk', 'chat')), pickInApp)
  const after = await startApp()
  for (const key of before.store.keys()) after.store.set(key, before.store.get(key) ?? '')

  const { picker, recoverInterruptedAttachments, messageCompositionFor } = after
  vi.mocked(picker.recoverPending).mockResolvedValue([
    { uri: 'lamp', fileName: 'lamp.jpg', width: 9, height: 9 },
  ])
  // The draft that is open at startup. It stays empty in both cases: a recovered photo goes to the
  // stored draft or is refused.
  const home = messageCompositionFor(draftKey(computer))
  await recoverInterruptedAttachments(home)
  const chat = messageCompositionFor(draftKey('desk', 'chat'))
  expect([home.attachments.length, chat.attachments.length]).toEqual([0, expectedCount])
})

test.each([
  ['a reload of the same window', 'window', true],
  ['another window, because the picker may still be open', 'other window', false],
])('a picker counts as interrupted in %s: %s', async (_, windowId, lost) => {
  const openWindow = async (id: string) => {
    vi.resetModules()
    const { currentBrowserWindow } = await import('@/platform/currentBrowserWindow')
    vi.spyOn(currentBrowserWindow, 'currentWindowId').mockReturnValue(id)
    const { appKeyValueStore: store } = await import('@/platform/store')
    const { photoPicker: picker } = await import('@/platform/photoPicker')
    return { store, picker, ...(await import('./attachmentPickers')) }
  }
  const first = await openWindow('window')
  vi.mocked(first.picker.choose).mockReturnValue(new Promise(() => {}))
  void first.pickPhotos(8, () => {}, 'draft')
  const second = await openWindow(windowId)
  for (const key of first.store.keys()) second.store.set(key, first.store.get(key) ?? '')
  // Null means that the picker has nothing to deliver, so an interrupted pick counts as lost.
  vi.mocked(second.picker.recoverPending).mockResolvedValue(null)
  // Must come before `recoverPick`, which sets `hasRecovered` and makes every later read return
  // null.
  expect(second.interruptedPickDraftKey()).toBe(lost ? 'draft' : null)
  expect(await second.recoverPick(8)).toEqual({ attachments: [], lost })
})
