/*
 * Drives a media gallery through a scripted connection and compares a one-line text of its state
 * after the steps. Requests are collected in the order in which they are sent and stay open until
 * a test answers them, so pages can overlap, come late or fail. The index in `asked` therefore
 * matters: one request more or fewer shifts those after it.
 */
import { expect, test } from 'vitest'
import { ManualClock, settle } from '../testing/manualClock'
import type { MediaClient } from './mediaClient'
import { MediaGallery } from './mediaGallery'

/** A gallery whose pages come when the test says so, in any order. */
function scripted() {
  const asked: { query: string; answer: (page: object | Error) => Promise<void> }[] = []
  const fetch = (url: string, { signal }: RequestInit) =>
    new Promise((resolve, reject) => {
      // After an abort the promise is already settled, so a later `answer` to that request changes
      // nothing.
      signal?.addEventListener('abort', () => reject(signal.reason))
      const query = url.split('limit=24')[1] ?? ''
      asked.push({
        query,
        async answer(page) {
          if (page instanceof Error) reject(page)
          else resolve(new Response(JSON.stringify(page)))
          // Reading the response and updating the list take several asynchronous turns. A
          // comparison made too early could still see the old state.
          for (let turn = 0; turn < 5; turn++) await settle()
        },
      })
    })
  const phone = { clock: new ManualClock(), newId: () => '', fetch }
  const gallery = new MediaGallery({ origin: 'http://a', bearer: 'b', phone } as unknown as MediaClient)
  const shown = () => {
    const { jobs, loading, failure } = gallery.snapshot()
    return `${jobs.map(job => job.jobId + job.prompt).join(' ')}${loading ? ` …${loading}` : ''}${failure ? ' !' : ''}`
  }
  return { gallery, asked, shown }
}

/**
 * The minute must be a single digit, because the zero before it is fixed.
 */
const at = (jobId: string, minute: number, prompt = '') => ({
  jobId,
  prompt,
  createdAt: `2026-03-01T10:0${minute}:00Z`,
})

test('pages join into one list, the newest first, each job once and as it was told last', async () => {
  const { gallery, asked, shown } = scripted()
  const close = gallery.open()
  expect(shown()).toBe(' …first')
  // `a` and `c` have the same time, so this also fixes the order of ties: `c` comes before `a`.
  await asked[0]!.answer({ jobs: [at('a', 4), at('b', 5), at('c', 4)], nextCursor: 'next' })
  expect(shown()).toBe('b c a')
  gallery.more()
  gallery.more()
  expect(shown()).toBe('b c a …more')
  await asked[1]!.answer({ jobs: [at('a', 4, '*'), at('d', 1)] })
  expect(shown()).toBe('b c a* d')
  gallery.more()
  // Two of the three calls of `more` sent nothing: one came while a page was loading, the other
  // after a page without `nextCursor`.
  expect(asked.map(({ query }) => query)).toEqual(['', '&cursor=next'])
  close()
})

test('no page goes missing when the end is reached during a refresh, and none comes late', async () => {
  const { gallery, asked, shown } = scripted()
  gallery.open()
  await asked[0]!.answer({ jobs: [at('a', 4)], nextCursor: 'next' })
  gallery.more()
  gallery.refresh()
  // This sends nothing yet but isn't forgotten: once the refresh is answered, the page at its
  // cursor `second` is requested.
  gallery.more()
  await asked[1]!.answer({ jobs: [at('late', 3)] })
  expect(shown()).toBe('a …refresh')
  await asked[2]!.answer({ jobs: [at('new', 5)], nextCursor: 'second' })
  expect(shown()).toBe('new …more')
  await asked[3]!.answer({ jobs: [at('a', 4)] })
  expect(shown()).toBe('new a')
  gallery.choose('video')
  expect(shown()).toBe(' …first')
  gallery.choose('image')
  // The videos arrive after the choice has changed, so they must not appear among the images.
  await asked[4]!.answer({ jobs: [at('film', 5)] })
  await asked[5]!.answer({ jobs: [at('photo', 5)] })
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

test('what is listed stays when the computer is lost, and closing ends what runs', async () => {
  const { gallery, asked, shown } = scripted()
  gallery.open()
  await asked[0]!.answer(new Error('lost'))
  expect(shown()).toBe(' !')
  gallery.retry()
  await asked[1]!.answer({ jobs: [at('a', 4)], nextCursor: 'next' })
  gallery.more()
  await asked[2]!.answer(new Error('lost'))
  expect(shown()).toBe('a !')
  gallery.retry()
  // The gallery is closed as soon as it is opened. An aborted request rejects, yet no "!" is
  // expected, so closing doesn't count as a failure.
  gallery.open()()
  await settle()
  expect(shown()).toBe('a …first')
})

test('who comes back finds his place, with what is new on top', async () => {
  const { gallery, asked, shown } = scripted()
  gallery.open()
  await asked[0]!.answer({ jobs: [at('b', 5)], nextCursor: 'next' })
  gallery.more()
  await asked[1]!.answer({ jobs: [at('a', 4)], nextCursor: 'last' })
  gallery.lookForNews()
  await asked[2]!.answer({ jobs: [at('c', 6), at('b', 5)], nextCursor: 'next' })
  expect(shown()).toBe('c b a')
  gallery.lookForNews()
  gallery.more()
  await asked[4]!.answer({ jobs: [] })
  // The page with the news named `next` as its cursor, but reading goes on at `last`, where the
  // older pages ended.
  expect(asked[4]!.query).toBe('&cursor=last')
  gallery.lookForNews()
  await asked[5]!.answer(new Error('lost'))
  expect(shown()).toBe('c b a')
  gallery.lookForNews()
  // This page shares no job with the list and has more pages after it, so jobs could be missing in
  // between. The old list goes, rather than being shown with a gap.
  await asked[6]!.answer({ jobs: [at('z', 9)], nextCursor: 'far' })
  expect(shown()).toBe('z')
})

test('a page that failed comes once the computer answers again, below those that are read', async () => {
  const { gallery, asked, shown } = scripted()
  gallery.open()
  await asked[0]!.answer({ jobs: [at('c', 5)], nextCursor: 'next' })
  gallery.more()
  await asked[1]!.answer({ jobs: [at('b', 4)], nextCursor: 'last' })
  gallery.more()
  await asked[2]!.answer(new Error('lost'))
  gallery.lookForNews()
  await asked[3]!.answer(new Error('lost'))
  expect(shown()).toBe('c b !')
  gallery.lookForNews()
  // This answer also requests the failed page again, without another call of `more`.
  await asked[4]!.answer({ jobs: [at('d', 6), at('c', 5)], nextCursor: 'next' })
  expect(shown()).toBe('d c b …more')
  expect(asked[5]!.query).toBe('&cursor=last')
})
