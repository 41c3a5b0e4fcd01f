// The cards of a turn, and how turns end.
import { useState } from 'react'
import { TarnThreadCreationCard, WorkerMonitorNoticePill } from '@/features/transcript/cards/coordinator'
import { DocumentCard } from '@/features/transcript/cards/DocumentCard'
import { ErrorNotice } from '@/features/transcript/cards/ErrorNotice'
import { ElsewhereCard, SecretCard } from '@/features/transcript/cards/elsewhere'
import { LaunchedSessions } from '@/features/transcript/cards/LaunchedSessions'
import { OutcomeNotice } from '@/features/transcript/cards/OutcomeNotice'
import { PluginSuggestionTurnCard } from '@/features/transcript/cards/PluginSuggestionTurnCard'
import { ResultMediaCards } from '@/features/transcript/cards/ResultMediaCards'
import { TarnbotChoices, TarnbotChoose } from '@/features/transcript/cards/TarnbotChoices'
import { TurnOutcomeOverlay } from '@/features/transcript/cards/TurnOutcomeOverlay'
import { SessionErrorSheet } from '@/features/transcript/sheets/SessionErrorSheet'
import { PillButton } from '@/ui/forms/PillButton'
import { SampleChat } from './MessagesSection'
import { ALL_WORKERS, MEDIA, ONE_CREATED, ONE_WORKER, PLUGINS, SESSIONS, TWO_CREATED } from './messageSamples'
import { Specimen } from './Specimen'
import { SAMPLE_ACTIONS } from './sampleActions'
import { TranscriptRows } from './WorkSection'

/**
 * The same raw text stands behind the failed turn, the uncertain outcome and the button at the
 * end, so these three open the sheet with identical words.
 */
const BUSY = 'stream error: 503 {"type":"overloaded_error","message":"Overloaded"}'
/**
 * The error notice doesn't hand its text to the press handler here. The handler passes this
 * constant itself, so the notice and the sheet agree only while both use it.
 */
const REMOVED = 'This thread uses a removed provider account.'
/**
 * The open and the answered card are given the same array, which lets the two states be compared
 * option by option. The answer is matched by its wording, as no index or id is passed.
 */
const OPTIONS = ['Yes, every morning', 'Only on weekdays', 'Not now']

/**
 * Lays out the cards in named specimens within a single sample chat. Anything that reports an
 * error ends up in `inspect`, which fills and opens the one sheet placed in the first specimen;
 * the button at the very end uses it too, although it stands outside that specimen.
 */
export function TurnCardsSection() {
  // Holds the last inspected text and is never cleared. Before the first call it is undefined,
  // which the sheet's `message` prop turns into an empty string.
  const [error, setError] = useState<string>()
  // Whether the sheet is open. Dismissing sets only this, so the text doesn't vanish from a sheet
  // that is still closing.
  const [shown, setShown] = useState(false)
  // Has the shape that the cards' `onError` expects, an object with `text`. It reads nothing else
  // from it, so a whole notice can be passed as well.
  const inspect = ({ text }: { text: string }) => {
    // The text is set together with the flag below, and React renders once for both. Opening a
    // second error therefore doesn't show the first one for a moment.
    setError(text)
    setShown(true)
  }
  // The retry and follow-up handlers come from the sample actions. The function given to
  // TarnbotChoose takes no arguments, so the pressed option has no influence on what is sent. The
  // answered choices need no such wrapper here, as they are rendered outside it with `chosen` set.
  return (
    <SampleChat>
      <Specimen name="Stopped, and failed">
        <TranscriptRows>
          <TurnOutcomeOverlay
            overlay={{ stopped: { turnId: 'turn', retry: 'continue' } }}
            onError={inspect}
            onRetry={SAMPLE_ACTIONS.retry}
          />
          <TurnOutcomeOverlay
            overlay={{
              error: {
                sentence: 'The service is busy right now.',
                retry: 'continue',
                retryLabel: 'Retry',
                notice: { type: 'notice', id: 'busy', text: BUSY, error: true },
              },
            }}
            onError={inspect}
            onRetry={SAMPLE_ACTIONS.retry}
          />
          <ErrorNotice
            item={{ type: 'notice', id: 'removed', text: REMOVED, error: true }}
            onPress={() => inspect({ text: REMOVED })}
          />
          <OutcomeNotice
            item={{ id: 'lost', turnId: null, state: 'uncertain', retry: 'resend', detail: BUSY }}
            onError={inspect}
          />
        </TranscriptRows>
        <SessionErrorSheet message={error ?? ''} isPresented={shown} onDismiss={() => setShown(false)} />
      </Specimen>
      <Specimen name="On the computer">
        <TranscriptRows>
          <ElsewhereCard item={{ type: 'elsewhere', id: 'page', what: 'visual', title: 'Sales by region' }} />
          <SecretCard label="NPM_TOKEN" />
        </TranscriptRows>
      </Specimen>
      <Specimen name="Chats that an agent started">
        <TranscriptRows>
          <LaunchedSessions sessions={SESSIONS} />
          <TarnThreadCreationCard creation={ONE_CREATED} />
          <TarnThreadCreationCard creation={TWO_CREATED} />
          <WorkerMonitorNoticePill notice={ONE_WORKER} />
          <WorkerMonitorNoticePill notice={ALL_WORKERS} />
        </TranscriptRows>
      </Specimen>
      <Specimen name="Plugins">
        <TranscriptRows>
          <PluginSuggestionTurnCard
            item={{ type: 'pluginSuggestion', id: 'plugins', suggestionId: 's', suggestions: [...PLUGINS] }}
          />
        </TranscriptRows>
      </Specimen>
      <Specimen name="A Tarnbot’s choices, open and answered">
        <TranscriptRows>
          <TarnbotChoose value={() => SAMPLE_ACTIONS.sendFollowUp('')}>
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
        </TranscriptRows>
      </Specimen>
      <Specimen name="Pictures and videos">
        <TranscriptRows>
          <ResultMediaCards media={MEDIA} />
        </TranscriptRows>
      </Specimen>
      <PillButton label="An error" onPress={() => inspect({ text: BUSY })} />
    </SampleChat>
  )
}
