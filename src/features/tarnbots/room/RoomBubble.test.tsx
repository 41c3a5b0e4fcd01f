// @vitest-environment happy-dom
import { use } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { MarkdownMediaImage } from '@/features/markdown/markdownContexts'
import { FileReloadKeyContext } from '@/features/media/useMediaSource'
import { renderRows, unmount } from '@/features/transcript/testing/renderRows'
import { faceOfMember } from '@/tarn/tarnbots/tarnbotAvatarsAndColors'
import { RoomBubble } from './RoomBubble'

vi.mock('expo-router', () => ({ router: {}, usePathname: () => '/' }))
afterEach(unmount)

const reloadKeys = new Set<string>()
function Image() {
  reloadKeys.add(use(FileReloadKeyContext))
  return null
}

test('a picture is loaded again for each message that shows it, and when the message is complete', async () => {
  const member = faceOfMember({ id: 'ada', name: 'Ada', color: 'stone' })
  const message = { at: 0, member, own: false, files: [], text: '![The chart](chart.png)' }
  // The three renders give the keys `first`, `second:live` and `second`. The set ignores repeated
  // renders with an unchanged key, so its size is 3 only if all of them differ.
  for (const [id, streaming] of [
    ['first', false],
    ['second', true],
    ['second', false],
  ] as const)
    await renderRows(
      <MarkdownMediaImage value={Image}>
        <RoomBubble message={{ ...message, id, streaming }} isGrouped members={[member]} />
      </MarkdownMediaImage>,
    )
  expect(reloadKeys.size).toBe(3)
})
