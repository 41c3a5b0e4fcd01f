/*
 * Drives the gallery loader through a scripted fetch, so that a test decides when a page arrives
 * and which of several open requests is answered first. Requests are recorded in the order they
 * are sent, and the tests answer them by index. The resulting state is compared as one short text
 * with the job ids and prompts in list order, the kind of load that is running, and a mark for a
 * failure.
 */
import { expect, test } from 'vitest'
import { ManualClock, settle } from '../testing/manualClock'
import type { MediaClient } from './mediaClient'
import { MediaGalleryLoader } from './mediaGalleryLoader'

/** Creates a gallery whose pages arrive when the test says so, in any order. */
function createScriptedGallery() {
  const requests: { query: string; respond: (page: object | Error) => Promise<void> }[] = []
  const fetch = (url: string, { signal }: RequestInit) =>
    new Promise((resolve, reject) => {
      // A new load aborts the one before it. Since a promise settles once, a later respond to the
      // aborted request has no effect.
      signal?.addEventListener('abort', () => reject(signal.reason))
      // What follows the default limit is the kind and the cursor, so a first page without a
      // filter gives an empty string.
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
  return { gallery, pageRequests: requests, galleryText: summary }
}

/**
 * The minute must be a single digit, because the template already writes the leading zero.
 */
const jobCreatedAt = (jobId: string, minute: number, prompt = '') => ({
  jobId,
  prompt,
  createdAt: `2026-03-01T10:0${minute}:00Z`,
})

test('merges pages into one list, newest first, with the latest version of each job', async () => {
  const { gallery, pageRequests, galleryText } = createScriptedGallery()
  const close = gallery.open()
  expect(galleryText()).toBe(' …first')
  await pageRequests[0]!.respond({
    jobs: [jobCreatedAt('a', 4), jobCreatedAt('b', 5), jobCreatedAt('c', 4)],
    nextCursor: 'next',
  })
  // Jobs a and c share minute 4. On a tie the greater jobId comes first, so c stands before a.
  expect(galleryText()).toBe('b c a')
  gallery.loadMore()
  gallery.loadMore()
  expect(galleryText()).toBe('b c a …more')
  await pageRequests[1]!.respond({ jobs: [jobCreatedAt('a', 4, '*'), jobCreatedAt('d', 1)] })
  expect(galleryText()).toBe('b c a* d')
  // The second page had no nextCursor, so the cursor is null and no third request is sent.
  gallery.loadMore()
  expect(pageRequests.map(({ query }) => query)).toEqual(['', '&cursor=next'])
  close()
})

test('loads the next page after a refresh if the user reached the end meanwhile, and ignores outdated pages', async () => {
  const { gallery, pageRequests, galleryText } = createScriptedGallery()
  gallery.open()
  await pageRequests[0]!.respond({ jobs: [jobCreatedAt('a', 4)], nextCursor: 'next' })
  gallery.loadMore()
  gallery.refresh()
  // The refresh has aborted request 1. This call sends nothing yet: the page follows once the
  // refresh is in, with its cursor "second" instead of "next".
  gallery.loadMore()
  await pageRequests[1]!.respond({ jobs: [jobCreatedAt('late', 3)] })
  expect(galleryText()).toBe('a …refresh')
  await pageRequests[2]!.respond({ jobs: [jobCreatedAt('new', 5)], nextCursor: 'second' })
  expect(galleryText()).toBe('new …more')
  await pageRequests[3]!.respond({ jobs: [jobCreatedAt('a', 4)] })
  expect(galleryText()).toBe('new a')
  gallery.setFilter('video')
  expect(galleryText()).toBe(' …first')
  gallery.setFilter('image')
  await pageRequests[4]!.respond({ jobs: [jobCreatedAt('film', 5)] })
  await pageRequests[5]!.respond({ jobs: [jobCreatedAt('photo', 5)] })
  expect(galleryText()).toBe('photo')
  expect(pageRequests.map(({ query }) => query)).toEqual([
    '',
    '&cursor=next',
    '',
    '&cursor=second',
    '&kind=video',
    '&kind=image',
  ])
})

test('keeps the list when the connection is lost, and stops loading when closed', async () => {
  const { gallery, pageRequests, galleryText } = createScriptedGallery()
  gallery.open()
  await pageRequests[0]!.respond(new Error('lost'))
  expect(galleryText()).toBe(' !')
  gallery.retry()
  await pageRequests[1]!.respond({ jobs: [jobCreatedAt('a', 4)], nextCursor: 'next' })
  gallery.loadMore()
  await pageRequests[2]!.respond(new Error('lost'))
  expect(galleryText()).toBe('a !')
  // The list isn't empty, so this starts a refresh. The next line aborts it with a first load and
  // then aborts that one too. An aborted load leaves the state alone, so the text keeps "first"
  // and the job.
  gallery.retry()
  gallery.open()()
  await settle()
  expect(galleryText()).toBe('a …first')
})

test('keeps the loaded pages when the user returns, and adds new jobs on top', async () => {
  const { gallery, pageRequests, galleryText } = createScriptedGallery()
  gallery.open()
  await pageRequests[0]!.respond({ jobs: [jobCreatedAt('b', 5)], nextCursor: 'next' })
  gallery.loadMore()
  await pageRequests[1]!.respond({ jobs: [jobCreatedAt('a', 4)], nextCursor: 'last' })
  gallery.loadNewJobs()
  // Job b is already listed, so c is added on top and the cursor stays "last". Taking over "next"
  // would request the page with a again.
  await pageRequests[2]!.respond({ jobs: [jobCreatedAt('c', 6), jobCreatedAt('b', 5)], nextCursor: 'next' })
  expect(galleryText()).toBe('c b a')
  gallery.loadNewJobs()
  // The next page may interrupt a load of new jobs, so request 3 is aborted and the test goes on
  // with request 4.
  gallery.loadMore()
  await pageRequests[4]!.respond({ jobs: [] })
  expect(pageRequests[4]!.query).toBe('&cursor=last')
  gallery.loadNewJobs()
  // When loading new jobs fails, the earlier failure is restored. Here there was none, so no mark
  // appears.
  await pageRequests[5]!.respond(new Error('lost'))
  expect(galleryText()).toBe('c b a')
  gallery.loadNewJobs()
  await pageRequests[6]!.respond({ jobs: [jobCreatedAt('z', 9)], nextCursor: 'far' })
  expect(galleryText()).toBe('z')
})

test('loads a failed page when the computer responds again, and adds it below the loaded ones', async () => {
  const { gallery, pageRequests, galleryText } = createScriptedGallery()
  gallery.open()
  await pageRequests[0]!.respond({ jobs: [jobCreatedAt('c', 5)], nextCursor: 'next' })
  gallery.loadMore()
  await pageRequests[1]!.respond({ jobs: [jobCreatedAt('b', 4)], nextCursor: 'last' })
  gallery.loadMore()
  await pageRequests[2]!.respond(new Error('lost'))
  // The failed page stays pending through a load of new jobs, even if that load fails as well. The
  // text then shows the page's own failure again.
  gallery.loadNewJobs()
  await pageRequests[3]!.respond(new Error('lost'))
  expect(galleryText()).toBe('c b !')
  gallery.loadNewJobs()
  await pageRequests[4]!.respond({ jobs: [jobCreatedAt('d', 6), jobCreatedAt('c', 5)], nextCursor: 'next' })
  expect(galleryText()).toBe('d c b …more')
  expect(pageRequests[5]!.query).toBe('&cursor=last')
})
