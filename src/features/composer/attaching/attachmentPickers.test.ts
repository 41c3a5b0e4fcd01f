import { expect, test, vi } from 'vitest'
import { photoPicker } from '@/platform/photoPicker'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import { pickPhotos } from './attachmentPickers'

vi.mock('@/platform/photoPicker', () => ({ photoPicker: { choose: vi.fn() } }))
vi.mock('@/platform/attachmentStorage', () => ({ attachmentStorage: { sizeOf: async () => 5 } }))
vi.mock('@/platform/resizedCopy', () => ({
  canReadHeic: false,
  createResizedCopy: async (uri: string) => {
    if (uri === 'torn') throw new Error('Unreadable')
    return { uri, mimeType: 'image/jpeg' }
  },
}))

test('a photo that can’t be read is named in a dialog, and the other chosen photos are still attached', async () => {
  const photo = (fileName: string) => ({ uri: fileName.split('.')[0]!, fileName, width: 10, height: 10 })
  const chosen = ['lamp.heic', 'torn.heic', 'torn.tiff', 'tower.heic'].map(photo)
  vi.mocked(photoPicker.choose).mockResolvedValue(chosen)
  const attachments = await pickPhotos(8, () => {})
  expect(attachments.map(({ name }) => name)).toEqual(['lamp.jpg', 'tower.jpg'])
  expect(getActiveDialog()?.message).toBe(
    'torn.heic could not be read by this browser. Save the photo as a JPEG and choose that.\n' +
      'torn.tiff could not be read. Choose it again.',
  )
  clearDialogs()
})
