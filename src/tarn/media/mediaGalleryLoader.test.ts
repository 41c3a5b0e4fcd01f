import { expect, test } from 'vitest'
import { ManualClock, settle } from '../testing/manualClock'
import type { MediaClient } from './mediaClient'
import { MediaGalleryLoader } from './mediaGalleryLoader'

/** Creates a gallery whose pages arrive when the test says so, in any order. */
function createScriptedGallery() {
  const requests: { query: string; respond: (page: object | Error) => Promise<void> }[] = []
  const fetch = (url: string, { signal }: RequestInit) =>
    new Promise((resolve, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason))
      const query = url.split('limit=24')[1] ?? ''
      requests.push({
        query,
        async respond(page) {
          if (page instanceof Error) reject(page)
          else resolve(new Response(JSON.stringify(page)))
          for (let turn = 0; turn < 5; turn++) await settle()
        },
      })
    })
  const phone = { clock: new ManualClock(), newId: () => '', fetch }
  const gallery = new MediaGalleryLoader({ origin: 'http://a', bearer: 'b', phone } as unknown as MediaClient)
  const summary = () => {
    const { jobs, loading, failure } = gallery.snapshot()
    return `${jobs.map(job => job.jobId + job.prompt).join(' ')}${loading ? ` …${loading}` : ''}${failure ? ' !' : ''}`
  }
  return { gallery, asked: requests, shown: summary }
}

const jobCreatedAt = (jobId: string, minute: number, prompt = '') => ({
  jobId,
  prompt,
  createdAt: `2026-03-01T10:0${minute}:00Z`,
})

test('merges pages into one list, newest first, with the latest version of each job', async () => {
  const { gallery, asked, shown } = createScriptedGallery()
  const close = gallery.open()
  expect(shown()).toBe(' …first')
  await asked[0]!.respond({
    jobs: [jobCreatedAt('a', 4), jobCreatedAt('b', 5), jobCreatedAt('c', 4)],
    nextCursor: 'next',
  })
  expect(shown()).toBe('b c a')
  gallery.loadMore()
  gallery.loadMore()
  expect(shown()).toBe('b c a …more')
  await asked[1]!.respond({ jobs: [jobCreatedAt('a', 4, '*'), jobCreatedAt('d', 1)] })
  expect(shown()).toBe('b c a* d')
  gallery.loadMore()
  expect(asked.map(({ query }) => query)).toEqual(['', '&cursor=next'])
  close()
})

test('loads the next page after a refresh if the user reached the end meanwhile, and ignores outdated pages', async () => {
  const { gallery, asked, shown } = createScriptedGallery()
  gallery.open()
  await asked[0]!.respond({ jobs: [jobCreatedAt('a', 4)], nextCursor: 'next' })
  gallery.loadMore()
  gallery.refresh()
  gallery.loadMore()
  await asked[1]!.respond({ jobs: [jobCreatedAt('late', 3)] })
  expect(shown()).toBe('a …refresh')
  await asked[2]!.respond({ jobs: [jobCreatedAt('new', 5)], nextCursor: 'second' })
  expect(shown()).toBe('new …more')
  await asked[3]!.respond({ jobs: [jobCreatedAt('a', 4)] })
  expect(shown()).toBe('new a')
  gallery.setFilter('video')
  expect(shown()).toBe(' …first')
  gallery.setFilter('image')
  await asked[4]!.respond({ jobs: [jobCreatedAt('film', 5)] })
  await asked[5]!.respond({ jobs: [jobCreatedAt('photo', 5)] })
  expect(shown()).toBe('photo')
  expect(asked.map(({ query }) => query)).toEqual([
    '',
    '&cursor=next',
    '',
    '&cursor=second',
    '&kind=video',
    '&kind=image',
  ])
})

test('keeps the list when the connection is lost, and stops loading when closed', async () => {
  const { gallery, asked, shown } = createScriptedGallery()
  gallery.open()
  await asked[0]!.respond(new Error('lost'))
  expect(shown()).toBe(' !')
  gallery.retry()
  await asked[1]!.respond({ jobs: [jobCreatedAt('a', 4)], nextCursor: 'next' })
  gallery.loadMore()
  await asked[2]!.respond(new Error('lost'))
  expect(shown()).toBe('a !')
  gallery.retry()
  gallery.open()()
  await settle()
  expect(shown()).toBe('a …first')
})

test('keeps the loaded pages when the user returns, and adds new jobs on top', async () => {
  const { gallery, asked, shown } = createScriptedGallery()
  gallery.open()
  await asked[0]!.respond({ jobs: [jobCreatedAt('b', 5)], nextCursor: 'next' })
  gallery.loadMore()
  await asked[1]!.respond({ jobs: [jobCreatedAt('a', 4)], nextCursor: 'last' })
  gallery.loadNewJobs()
  await asked[2]!.respond({ jobs: [jobCreatedAt('c', 6), jobCreatedAt('b', 5)], nextCursor: 'next' })
  expect(shown()).toBe('c b a')
  gallery.loadNewJobs()
  gallery.loadMore()
  await asked[4]!.respond({ jobs: [] })
  expect(asked[4]!.query).toBe('&cursor=last')
  gallery.loadNewJobs()
  await asked[5]!.respond(new Error('lost'))
  expect(shown()).toBe('c b a')
  gallery.loadNewJobs()
  await asked[6]!.respond({ jobs: [jobCreatedAt('z', 9)], nextCursor: 'far' })
  expect(shown()).toBe('z')
})

test('loads a failed page when the computer responds again, and adds it below the loaded ones', async () => {
  const { gallery, asked, shown } = createScriptedGallery()
  gallery.open()
  await asked[0]!.respond({ jobs: [jobCreatedAt('c', 5)], nextCursor: 'next' })
  gallery.loadMore()
  await asked[1]!.respond({ jobs: [jobCreatedAt('b', 4)], nextCursor: 'last' })
  gallery.loadMore()
  await asked[2]!.respond(new Error('lost'))
  gallery.loadNewJobs()
  await asked[3]!.respond(new Error('lost'))
  expect(shown()).toBe('c b !')
  gallery.loadNewJobs()
  await asked[4]!.respond({ jobs: [jobCreatedAt('d', 6), jobCreatedAt('c', 5)], nextCursor: 'next' })
  expect(shown()).toBe('d c b …more')
  expect(asked[5]!.query).toBe('&cursor=last')
})
