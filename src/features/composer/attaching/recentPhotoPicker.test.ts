/*
 * Checks that listing the recent photos loads no full-size file, and that picking one loads just
 * that one. The mocked media library notes each id whose details are requested, and the resizer
 * only marks the address with ".small.jpg", so the final address shows the path the photo took.
 */
import { expect, test, vi } from 'vitest'

/**
 * Mock factories are moved above the imports, so the array they write to must be hoisted too.
 */
const library = vi.hoisted(() => ({ asked: [] as string[] }))
vi.mock('expo-media-library', () => {
  const photos = ['ph://1', 'ph://2', 'ph://3'].map(id => ({ id, filename: `${id.slice(5)}.heic` }))
  class Query {
    eq = () => this
    orderBy = () => this
    limit = () => this
    exeForMetadata = async () => photos
  }
  class Asset {
    id: string
    constructor(id: string) {
      this.id = id
    }
    async getInfo() {
      library.asked.push(this.id)
      // 4000 × 3000 is big enough to need the smaller copy.
      return { uri: `file:///full/${this.id.slice(5)}.heic`, width: 4000, height: 3000 }
    }
  }
  return { Asset, AssetField: {}, MediaType: {}, Query }
})
vi.mock('@/platform/photoLibraryApi', () => vi.importActual('../../../platform/photoLibraryApi.ts'))
vi.mock('@/platform/resizedCopy', () => ({
  createResizedCopy: async (uri: string) => ({ uri: `${uri}.small.jpg`, mimeType: 'image/jpeg' }),
}))

import { photoLibraryApi } from '@/platform/photoLibraryApi'
import { createRecentPhotoPicker } from './recentPhotoPicker'

test('the full-size file is loaded only for the photo that the user picks', async () => {
  const photos = await photoLibraryApi.newest(60)
  expect(photos).toHaveLength(3)
  expect(library.asked).toEqual([])
  const onPicked = vi.fn()
  const [picked] = await createRecentPhotoPicker(photos[1]!)(8, onPicked, 'draft')
  expect(onPicked).toHaveBeenCalledWith([expect.objectContaining({ uri: 'ph://2', pending: true })])
  expect(library.asked).toEqual(['ph://2'])
  expect(picked).toMatchObject({ photoId: 'ph://2', uri: 'file:///full/2.heic.small.jpg' })
})
