// @vitest-environment happy-dom
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { quoted } from '@/tarn/words/prependQuote'
import { QueueStrip } from './QueueStrip'

test('queued messages that quote the same page have different labels', () => {
  const queued = ['Add the night of the storm', 'Leave out\nSunday'].map((message, index) => ({
    id: `${index}`,
    conversationId: 'thread-1',
    text: quoted('[Sheet] “Lamp hours” (page:page-hours)', message),
    attachments: [],
    createdAt: index,
  }))
  const html = renderToStaticMarkup(<QueueStrip queued={queued} onSendNow={null} onRemove={() => {}} />)
  // The message must follow `Remove: ` directly, so this fails if the shared quote stays in the
  // label.
  expect(html).toContain('aria-label="Remove: Add the night of the storm"')
  // The row turns each run of whitespace into one space, so the line break doesn't reach the
  // label.
  expect(html).toContain('aria-label="Remove: Leave out Sunday"')
})
