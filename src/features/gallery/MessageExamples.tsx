// Examples of messages in a chat, from the user and from the agent.
import { type ReactNode, useState } from 'react'
import { ComposerQuote } from '@/features/composer/api/ComposerSeamsProvider'
import { OutboxCancel } from '@/features/sessions/outgoingMessages'
import { AutomationInstructions } from '@/features/transcript/rows/AutomationInstructions'
import { DaySeparator } from '@/features/transcript/rows/DaySeparator'
import { ReplyBlock } from '@/features/transcript/rows/ReplyBlock'
import { TurnFooter } from '@/features/transcript/rows/TurnFooter'
import { UserMessage } from '@/features/transcript/rows/UserMessage'
import { TurnMetricsSheet } from '@/features/transcript/sheets/TurnMetricsSheet'
import { TranscriptActionsContext } from '@/features/transcript/transcriptActions'
import {
  LocalAttachmentPreviews,
  TranscriptConversationId,
  TurnPositionContext,
} from '@/features/transcript/transcriptContexts'
import { PillButton } from '@/ui/forms/PillButton'
import { ComponentExample } from './ComponentExample'
import {
  createSampleFileEntry,
  createSampleImageAttachment,
  createSampleUserMessage,
  SAMPLE_CHAT_TURN,
  SAMPLE_LONG_MESSAGE,
  SAMPLE_REPLY_TEXT,
} from './messageSamples'
import { SAMPLE_TRANSCRIPT_ACTIONS } from './sampleTranscriptActions'
import { FullWidthTranscriptRows } from './WorkStepExamples'

/**
 * Stands in for quoting and for cancelling a message, so those actions have no effect in the
 * examples.
 */
const noop = () => {}
/**
 * The key must equal the first argument of the "Like this" message below, `outbox:photo`. That
 * message passes no `files`, so its picture can come from this map alone; renaming one of the two
 * strings breaks the link. The value is a list, here with one picture.
 */
const ATTACHMENT_PREVIEWS = new Map([['outbox:photo', [createSampleImageAttachment('beach')]]])
/**
 * `map` also passes the index and the array to the function. Should `createSampleFileEntry` gain a
 * second parameter, wrap the call in an arrow function so that the index doesn't end up in it.
 */
const IMAGE_FILES = ['a.png', 'b.png', 'c.png', 'd.png', 'e.png'].map(createSampleFileEntry)

/** Provides the contexts that transcript rows get in an open chat. */
export function SampleChatProviders({ children }: { children: ReactNode }) {
  // The values are module constants, so rendering again hands the rows the same objects. Rows
  // shown elsewhere in the gallery can be wrapped in this component too, and would then share the
  // conversation id "gallery".
  return (
    <TranscriptActionsContext value={SAMPLE_TRANSCRIPT_ACTIONS}>
      <TranscriptConversationId value="gallery">
        <ComposerQuote value={noop}>
          <OutboxCancel value={noop}>
            <LocalAttachmentPreviews value={ATTACHMENT_PREVIEWS}>{children}</LocalAttachmentPreviews>
          </OutboxCancel>
        </ComposerQuote>
      </TranscriptConversationId>
    </TranscriptActionsContext>
  )
}

/**
 * Spread before the other props of a message, so a prop written after it wins. To show one message
 * in a running turn, add `isTurnRunning` behind the spread instead of changing this object, which
 * the other messages share.
 */
const messageProps = { isTurnRunning: false }

/**
 * The reply and the footer get the same sample turn, so what they show agrees. The messages on
 * their way go through "waiting", "sending" and "unsure", each with its own id. The file examples
 * cover five pictures with an empty text, one picture among two documents, and a bare count of 3
 * without file entries.
 */
export function MessageExamples() {
  // Passes the function itself, which React calls once for the first render. The day separator
  // thus keeps its time when the component renders again. A plain `Date.now()` in the JSX would
  // give it a new time at each render.
  const [now] = useState(Date.now)
  return (
    <SampleChatProviders>
      <ComponentExample name="The newest turn">
        <FullWidthTranscriptRows>
          <DaySeparator at={now} />
          <TurnPositionContext value="open">
            <UserMessage {...messageProps} item={createSampleUserMessage('long', SAMPLE_LONG_MESSAGE)} />
            <ReplyBlock itemId="reply" text={SAMPLE_REPLY_TEXT} turn={SAMPLE_CHAT_TURN} />
            <TurnFooter canRetry turn={SAMPLE_CHAT_TURN} />
          </TurnPositionContext>
        </FullWidthTranscriptRows>
      </ComponentExample>
      <ComponentExample name="On its way">
        <FullWidthTranscriptRows>
          <UserMessage
            {...messageProps}
            item={createSampleUserMessage('outbox:1', 'Are you there?', { pending: 'waiting' })}
          />
          <UserMessage
            {...messageProps}
            item={createSampleUserMessage('outbox:2', 'Are you there?', { pending: 'sending' })}
          />
          <UserMessage
            {...messageProps}
            item={createSampleUserMessage('outbox:photo', 'Like this', { pending: 'unsure' })}
          />
        </FullWidthTranscriptRows>
      </ComponentExample>
      <ComponentExample name="Not typed by the user">
        <FullWidthTranscriptRows>
          <UserMessage
            {...messageProps}
            item={createSampleUserMessage('from', 'The list is yours now.', { origin: 'forwarded' })}
          />
          <AutomationInstructions text="Every morning at eight: read the mail and sort it by who waits longest." />
          <UserMessage
            {...messageProps}
            item={createSampleUserMessage(
              'starter',
              'Show me what you can do with what I’ve connected. List what you can reach, offer three ways to start, and ask me which one I want.',
            )}
          />
        </FullWidthTranscriptRows>
      </ComponentExample>
      <ComponentExample name="Files: many pictures, one, others, and some that the phone doesn’t know">
        <FullWidthTranscriptRows>
          <UserMessage {...messageProps} files={IMAGE_FILES} item={createSampleUserMessage('five', '')} />
          <UserMessage
            {...messageProps}
            files={[
              createSampleFileEntry('a.png'),
              createSampleFileEntry('Plan for the harbour, third draft, with comments.docx'),
              createSampleFileEntry('costs.xlsx'),
            ]}
            item={createSampleUserMessage('one', 'Does the plan fit the costs?')}
          />
          <UserMessage
            {...messageProps}
            item={createSampleUserMessage('count', 'And these', { attachments: 3 })}
          />
        </FullWidthTranscriptRows>
      </ComponentExample>
      <MetricsExample />
    </SampleChatProviders>
  )
}

/**
 * Kept apart from the messages so that opening the sheet renders this small component again and
 * not the whole list of examples.
 */
function MetricsExample() {
  // The button sets this to true and the sheet's dismissal sets it back. Without the reset in
  // `onDismiss`, the sheet would still count as presented and a second press would change nothing.
  const [open, setOpen] = useState(false)
  // The sheet stays mounted and is shown through `isPresented`. A turn without metrics becomes an
  // empty object, so the sheet gets an object either way. The elapsed time of 125,000 ms is 2
  // minutes and 5 seconds, which exercises both minutes and seconds.
  return (
    <>
      <PillButton label="The numbers of a turn, with its context window" onPress={() => setOpen(true)} />
      <TurnMetricsSheet
        isPresented={open}
        onDismiss={() => setOpen(false)}
        metrics={SAMPLE_CHAT_TURN.metrics ?? {}}
        elapsedMs={125_000}
        contextWindowTokens={200_000}
      />
    </>
  )
}
