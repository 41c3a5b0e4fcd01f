// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext } from '@/features/connection/useConnection'
import { ComputerReportedError } from '@/tarn/link/requestErrors'
import { useSpaceItemContent } from './useSpaceItemContent'

// Tells React that updates are wrapped in `act`. Without it, React warns about each `act` call.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.mock('expo-router', async () => {
  const { useEffect } = await import('react')
  // Focus effects run on mount here, so mounting and unmounting the component plays the part of
  // opening and closing the page.
  const useFocusEffect = (effect: () => void) => useEffect(effect, [effect])
  return { useFocusEffect, useIsFocused: () => true }
})

/** What each render has shown, and whether a newer version was available. */
const shown: unknown[] = []
function Slides() {
  const content = useSpaceItemContent({ id: 'p', kind: 'slides', source: 'page' })
  shown.push([content.data?.typed?.data, content.isOutdated])
  return null
}

test('slides that changed without a new revision of their page are shown when the page opens again', async () => {
  vi.useFakeTimers()
  // The revision stays 3 throughout, so only reading the data itself can reveal that the slides
  // changed.
  const page = { id: 'p', title: 'Tides', kind: 'slides', revision: 3 }
  let data: string | null = null
  let isBusy = false
  const requests: string[] = []
  const command = async (name: string) => {
    requests.push(name)
    if (name === 'pageTypes.read' && isBusy) throw new Error('Busy')
    if (name === 'pageTypes.read' && data === null) throw new ComputerReportedError('No data', 'NOT_FOUND')
    return {
      'pages.read': { page, content: '' },
      'pageTypes.read': { page, kind: 'slides', data },
      'pages.list': { pages: [page] },
      'pages.drafts': { drafts: [] },
    }[name]
  }
  // All openings share this connection and its `pairing`, so content cached by one opening is
  // there for the next.
  const phone = { pairing: {}, era: {}, connected: true, command, lostAt: null }
  const connection = { subscribe: () => () => {}, value: () => phone }
  const open = async () => {
    // Both logs start empty, so the expectations below concern the current opening only.
    shown.length = 0
    requests.length = 0
    const root = createRoot(document.createElement('div'))
    await act(async () =>
      root.render(
        <ConnectionContext value={connection as never}>
          <Slides />
        </ConnectionContext>,
      ),
    )
    return () => act(async () => root.unmount())
  }
  const closeEmpty = await open()
  expect(shown.at(-1)).toEqual([undefined, false])
  await closeEmpty()

  data = 'old'
  const close = await open()
  expect(shown.at(-1)).toEqual(['old', false])
  expect(requests.filter(name => name === 'pageTypes.read')).toHaveLength(1)
  await close()

  data = 'new'
  const closeAgain = await open()
  // The first render already has the cached data. The read on opening then replaces it without
  // offering an update.
  expect([shown[0], shown.at(-1)]).toEqual([
    ['old', false],
    ['new', false],
  ])
  // The data can be large, so it isn't read again every few seconds.
  await act(() => vi.advanceTimersByTimeAsync(30_000))
  expect(requests.filter(name => name === 'pageTypes.read')).toHaveLength(1)
  // Polling did go on during these 30 seconds, so the single data read above isn't due to a
  // stopped timer.
  expect(requests.filter(name => name === 'pages.list').length).toBeGreaterThan(2)
  await closeAgain()

  data = 'newest'
  // Makes the read on opening fail, which has to leave the cached slides on screen.
  isBusy = true
  const closeLast = await open()
  expect(shown.at(-1)).toEqual(['new', false])
  isBusy = false
  // The failed read left `shouldReadData` true in the hook, so a later poll reads the data
  // although the page wasn't opened again.
  await act(() => vi.advanceTimersByTimeAsync(15_000))
  // The user may be reading, so the page only offers to show the newer version.
  expect(shown.at(-1)).toEqual(['new', true])
  await closeLast()
  // Comes after unmounting, so that the polling timers are cleared while the fake clock is still
  // in place.
  vi.useRealTimers()
})
