// What is said in a chat, by the user and by the agent.
import { type ReactNode, useState } from 'react'
import { ComposerQuote } from '@/features/composer/seams/ComposerSeams'
import { OutboxCancel } from '@/features/sessions/outgoing'
import {
  LocalAttachmentPreviews,
  TranscriptConversationId,
  TurnStanding,
} from '@/features/transcript/contexts'
import { AutomationInstructions } from '@/features/transcript/rows/AutomationInstructions'
import { DaySeparator } from '@/features/transcript/rows/DaySeparator'
import { ReplyBlock } from '@/features/transcript/rows/ReplyBlock'
import { TurnFooter } from '@/features/transcript/rows/TurnFooter'
import { UserMessage } from '@/features/transcript/rows/UserMessage'
import { TurnMetricsSheet } from '@/features/transcript/sheets/TurnMetricsSheet'
import { TranscriptActionsContext } from '@/features/transcript/transcriptActions'
import { PillButton } from '@/ui/forms/PillButton'
import { file, LONG_MESSAGE, photo, REPLY, said, TURN } from './messageSamples'
import { Specimen } from './Specimen'
import { SAMPLE_ACTIONS } from './sampleActions'
import { TranscriptRows } from './WorkSection'

/**
 * One shared function keeps the same identity across renders, unlike an arrow function written
 * inline.
 */
const nothing = () => {}
/**
 * Previews are looked up by message, not by file: the entry belongs to `outbox:photo`, the id
 * given to `said` for "Like this". Change the two together. The array around `photo` leaves room
 * for several pictures in one message.
 */
const PREVIEWS = new Map([['outbox:photo', [photo('beach')]]])
/**
 * Five names make five entries, used together for the message without text. `file` is called with
 * the index as its second argument as well, which matters if its signature grows.
 */
const IMAGES = ['a.png', 'b.png', 'c.png', 'd.png', 'e.png'].map(file)

/** Lends the rows what an open chat would. */
export function SampleChat({ children }: { children: ReactNode }) {
  // Rows must be rendered inside this tree to get the sample actions and the previews. `children`
  // sits innermost, so it is within reach of every value provided here.
  return (
    <TranscriptActionsContext value={SAMPLE_ACTIONS}>
      <TranscriptConversationId value="gallery">
        <ComposerQuote value={nothing}>
          <OutboxCancel value={nothing}>
            <LocalAttachmentPreviews value={PREVIEWS}>{children}</LocalAttachmentPreviews>
          </OutboxCancel>
        </ComposerQuote>
      </TranscriptConversationId>
    </TranscriptActionsContext>
  )
}

/**
 * Marks the messages as belonging to a turn that isn't live. It comes first in the props, so a
 * single message can still override it.
 */
const message = { turnLive: false }

/**
 * `TurnStanding` surrounds the message, reply and footer of the newest turn but not the day
 * separator, which stands outside the turn. The other groups are rendered without it. Ids such as
 * `outbox:1` and `outbox:2` differ although their text is the same, which keeps the two pending
 * states apart as separate messages.
 */
export function MessagesSection() {
  // The initializer runs once per mount, so the date stays put until the section is mounted again.
  // Calling the function here, as in `useState(Date.now())`, would read the clock at each render
  // and discard the result after the first.
  const [now] = useState(Date.now)
  return (
    <SampleChat>
      <Specimen name="The newest turn">
        <TranscriptRows>
          <DaySeparator at={now} />
          <TurnStanding value="open">
            <UserMessage {...message} item={said('long', LONG_MESSAGE)} />
            <ReplyBlock itemId="reply" text={REPLY} turn={TURN} />
            <TurnFooter retry turn={TURN} />
          </TurnStanding>
        </TranscriptRows>
      </Specimen>
      <Specimen name="On its way">
        <TranscriptRows>
          <UserMessage {...message} item={said('outbox:1', 'Are you there?', { pending: 'waiting' })} />
          <UserMessage {...message} item={said('outbox:2', 'Are you there?', { pending: 'sending' })} />
          <UserMessage {...message} item={said('outbox:photo', 'Like this', { pending: 'unsure' })} />
        </TranscriptRows>
      </Specimen>
      <Specimen name="Not typed by the user">
        <TranscriptRows>
          <UserMessage {...message} item={said('from', 'The list is yours now.', { origin: 'forwarded' })} />
          <AutomationInstructions text="Every morning at eight: read the mail and sort it by who waits longest." />
          <UserMessage
            {...message}
            item={said(
              'starter',
              'Show me what you can do with what I’ve connected. List what you can reach, offer three ways to start, and ask me which one I want.',
            )}
          />
        </TranscriptRows>
      </Specimen>
      <Specimen name="Files: many pictures, one, others, and some that the phone doesn’t know">
        <TranscriptRows>
          <UserMessage {...message} files={IMAGES} item={said('five', '')} />
          <UserMessage
            {...message}
            files={[
              file('a.png'),
              file('Plan for the harbour, third draft, with comments.docx'),
              file('costs.xlsx'),
            ]}
            item={said('one', 'Does the plan fit the costs?')}
          />
          <UserMessage {...message} item={said('count', 'And these', { attachments: 3 })} />
        </TranscriptRows>
      </Specimen>
      <MetricsSpecimen />
    </SampleChat>
  )
}

/**
 * Reads the metrics from the same `TURN` as the reply and footer above, so the sheet matches them.
 * The elapsed time and the context window are given separately as fixed numbers.
 */
function MetricsSpecimen() {
  // Belongs to this component alone, so opening and closing the sheet leaves the messages above
  // untouched.
  const [open, setOpen] = useState(false)
  // `?? {}` covers a sample turn that has no metrics. With 200,000 tokens as the window, a turn of
  // 50,000 tokens would fill a quarter of it.
  return (
    <>
      <PillButton label="The numbers of a turn, with its context window" onPress={() => setOpen(true)} />
      <TurnMetricsSheet
        isPresented={open}
        onDismiss={() => setOpen(false)}
        metrics={TURN.metrics ?? {}}
        elapsedMs={125_000}
        contextWindowTokens={200_000}
      />
    </>
  )
}
