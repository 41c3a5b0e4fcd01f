// Examples of the cards in a turn, and of the notices at the end of stopped and failed turns.
import { useState } from 'react'
import { TarnThreadCreationCard, WorkerMonitorNoticePill } from '@/features/transcript/cards/coordinatorCards'
import { DocumentCard } from '@/features/transcript/cards/DocumentCard'
import { ElsewhereCard, SecretCard } from '@/features/transcript/cards/ElsewhereCard'
import { ErrorNotice } from '@/features/transcript/cards/ErrorNotice'
import { LaunchedSessions } from '@/features/transcript/cards/LaunchedSessions'
import { OutcomeNotice } from '@/features/transcript/cards/OutcomeNotice'
import { PluginSuggestionTurnCard } from '@/features/transcript/cards/PluginSuggestionTurnCard'
import { ResultMediaCards } from '@/features/transcript/cards/ResultMediaCards'
import { TarnbotChoices, TarnbotChoose } from '@/features/transcript/cards/TarnbotChoices'
import { TurnOutcomeOverlay } from '@/features/transcript/cards/TurnOutcomeOverlay'
import { SessionErrorSheet } from '@/features/transcript/sheets/SessionErrorSheet'
import { PillButton } from '@/ui/forms/PillButton'
import { ComponentExample } from './ComponentExample'
import { SampleChatProviders } from './MessageExamples'
import {
  SAMPLE_FINISHED_WORKERS_NOTICE,
  SAMPLE_LAUNCHED_SESSIONS,
  SAMPLE_MEDIA_ENTRIES,
  SAMPLE_PARTLY_FAILED_THREAD_CREATION,
  SAMPLE_PLUGIN_SUGGESTIONS,
  SAMPLE_SILENT_WORKER_NOTICE,
  SAMPLE_SUCCESSFUL_THREAD_CREATION,
} from './messageSamples'
import { SAMPLE_TRANSCRIPT_ACTIONS } from './sampleTranscriptActions'
import { FullWidthTranscriptRows } from './WorkStepExamples'

/**
 * Raw error text with a status and a JSON body. It serves three places: the notice behind the
 * failed turn, the detail of the uncertain outcome, and the button at the end. The failed turn has
 * a readable sentence beside it, so the raw text and the sentence are separate values.
 */
const OVERLOADED_ERROR = 'stream error: 503 {"type":"overloaded_error","message":"Overloaded"}'
/**
 * Used twice for the same card, once as the notice's text and once in its press handler, so that
 * the sheet opens with the words of the notice that was pressed.
 */
const REMOVED_ACCOUNT_ERROR = 'This thread uses a removed provider account.'
/**
 * Both choice cards share this list. The answered one names its choice by repeating the text "Only
 * on weekdays", so rewording that option here means changing the `chosen` prop too.
 */
const OPTIONS = ['Yes, every morning', 'Only on weekdays', 'Not now']

/**
 * Renders every card with fixed data inside the sample chat's providers. One error sheet serves
 * the two turn overlays, the error notice, the outcome notice and the button at the end: each
 * passes its text to `openError`, and the sheet shows whatever was passed last.
 */
export function TurnCardExamples() {
  // Undefined until something is opened for the first time. The sheet gets an empty string in that
  // case, because of the `??` at its `message` prop.
  const [error, setError] = useState<string>()
  // Kept apart from the text, so dismissing the sheet only turns this off. The message stays in
  // place while the sheet goes away, and the next call replaces it.
  const [isErrorOpen, setErrorOpen] = useState(false)
  // Takes an object with a `text` field, so it can be handed directly to the cards as `onError`.
  // Callers that have only a string, such as the button at the end, wrap it first.
  const openError = ({ text }: { text: string }) => {
    // React puts both updates made in a press handler into one render, so the sheet opens with the
    // new text and not with the previous one.
    setError(text)
    setErrorOpen(true)
  }
  // The first choice card sits inside TarnbotChoose, whose function ignores its arguments and
  // sends an empty follow-up whichever option is pressed. The second card stands outside it and
  // has a `chosen` option instead. The plugin suggestions are spread into a new array, so the card
  // gets a copy of the shared sample list and not the list itself.
  return (
    <SampleChatProviders>
      <ComponentExample name="Stopped, and failed">
        <FullWidthTranscriptRows>
          <TurnOutcomeOverlay
            overlay={{ stopped: { turnId: 'turn', retry: 'continue' } }}
            onError={openError}
            onRetry={SAMPLE_TRANSCRIPT_ACTIONS.retry}
          />
          <TurnOutcomeOverlay
            overlay={{
              error: {
                sentence: 'The service is busy right now.',
                retry: 'continue',
                retryLabel: 'Retry',
                notice: { type: 'notice', id: 'busy', text: OVERLOADED_ERROR, error: true },
              },
            }}
            onError={openError}
            onRetry={SAMPLE_TRANSCRIPT_ACTIONS.retry}
          />
          <ErrorNotice
            item={{ type: 'notice', id: 'removed', text: REMOVED_ACCOUNT_ERROR, error: true }}
            onPress={() => openError({ text: REMOVED_ACCOUNT_ERROR })}
          />
          <OutcomeNotice
            item={{ id: 'lost', turnId: null, state: 'uncertain', retry: 'resend', detail: OVERLOADED_ERROR }}
            onError={openError}
          />
        </FullWidthTranscriptRows>
        <SessionErrorSheet
          message={error ?? ''}
          isPresented={isErrorOpen}
          onDismiss={() => setErrorOpen(false)}
        />
      </ComponentExample>
      <ComponentExample name="On the computer">
        <FullWidthTranscriptRows>
          <ElsewhereCard item={{ type: 'elsewhere', id: 'page', what: 'visual', title: 'Sales by region' }} />
          <SecretCard label="NPM_TOKEN" />
        </FullWidthTranscriptRows>
      </ComponentExample>
      <ComponentExample name="Chats that an agent started">
        <FullWidthTranscriptRows>
          <LaunchedSessions sessions={SAMPLE_LAUNCHED_SESSIONS} />
          <TarnThreadCreationCard creation={SAMPLE_SUCCESSFUL_THREAD_CREATION} />
          <TarnThreadCreationCard creation={SAMPLE_PARTLY_FAILED_THREAD_CREATION} />
          <WorkerMonitorNoticePill notice={SAMPLE_SILENT_WORKER_NOTICE} />
          <WorkerMonitorNoticePill notice={SAMPLE_FINISHED_WORKERS_NOTICE} />
        </FullWidthTranscriptRows>
      </ComponentExample>
      <ComponentExample name="Plugins">
        <FullWidthTranscriptRows>
          <PluginSuggestionTurnCard
            item={{
              type: 'pluginSuggestion',
              id: 'plugins',
              suggestionId: 's',
              suggestions: [...SAMPLE_PLUGIN_SUGGESTIONS],
            }}
          />
        </FullWidthTranscriptRows>
      </ComponentExample>
      <ComponentExample name="A Tarnbot’s choices, open and answered">
        <FullWidthTranscriptRows>
          <TarnbotChoose value={() => SAMPLE_TRANSCRIPT_ACTIONS.sendFollowUp('')}>
            <TarnbotChoices options={OPTIONS} />
          </TarnbotChoose>
          <TarnbotChoices options={OPTIONS} chosen="Only on weekdays" />
          <DocumentCard
            document={{
              type: 'document',
              id: 'd',
              documentId: 'd',
              title: 'What the mail said',
              kind: 'markdown',
            }}
          />
        </FullWidthTranscriptRows>
      </ComponentExample>
      <ComponentExample name="Pictures and videos">
        <FullWidthTranscriptRows>
          <ResultMediaCards media={SAMPLE_MEDIA_ENTRIES} />
        </FullWidthTranscriptRows>
      </ComponentExample>
      <PillButton label="An error" onPress={() => openError({ text: OVERLOADED_ERROR })} />
    </SampleChatProviders>
  )
}
