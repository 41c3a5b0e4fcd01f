// Shows a summary of a chat in a few sentences. The computer writes a new one each time the sheet opens.
import { useEffect, useRef, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { useMissingContentReason } from '@/features/connection/useConnectionLine'
import { useConversation, useConversationTurns } from '@/features/sessions/useConversation'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import { CopyIconButton } from '@/features/transcript/sheets/CopyIconButton'
import { useT } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailureText'
import { PillButton } from '@/ui/forms/PillButton'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { chatTextForRecap, parseRecapResponse, resolveRecapCwd } from './recap'

interface RecapSheetProps {
  open: boolean
  onClose: () => void
  sessionId: string
  title?: string
  /** The folder that the chat works in. */
  cwd?: string
}

export function RecapSheet({ open, onClose, sessionId, title, cwd }: RecapSheetProps) {
  const t = useT()
  // Held here because the copy button in the header is outside the body that produces the text. It
  // outlives closing the sheet, so the button also checks `open`.
  const [recapText, setRecapText] = useState('')
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      title={t('Recap')}
      maxHeight="75%"
      testID="recap-sheet"
      headerLeft={<BackOrCloseButton onPress={onClose} />}
      headerRight={open && recapText !== '' && <CopyIconButton text={recapText} />}
    >
      {open && (
        <RecapBody key={sessionId} sessionId={sessionId} title={title} cwd={cwd} onRecap={setRecapText} />
      )}
    </BottomSheet>
  )
}

/**
 * `text` in the done state may be empty. The view then shows a notice, and the header has no copy
 * button.
 */
type RecapState = { state: 'loading' } | { state: 'done'; text: string } | { state: 'failed'; reason: string }

interface RecapBodyProps extends Pick<RecapSheetProps, 'sessionId' | 'title' | 'cwd'> {
  /** Called with the text that can be copied, or '' if there is none. */
  onRecap: (text: string) => void
}

/**
 * Mounted only while the sheet is open and keyed by the session, so each opening and each chat
 * starts with fresh state and its own request.
 */
function RecapBody({ sessionId, title, cwd, onRecap }: RecapBodyProps) {
  const { recap, requestRecap } = useRecap(sessionId, cwd, onRecap)
  return <RecapView title={title} recap={recap} onRetry={requestRecap} />
}

/**
 * Waits until the chat is known or has an error, then sends one request from an effect. Until then
 * it returns either the loading state or, if there is a reason why the content is missing, a
 * failed state made up from that reason.
 */
function useRecap(sessionId: string, cwd: string | undefined, onRecap: (text: string) => void) {
  const t = useT()
  const { command } = useConnection()
  const { projects } = useWorkspace()
  const { turns } = useConversationTurns(sessionId)
  const { known, error } = useConversation(sessionId, false)
  const [recap, setRecap] = useState<RecapState>({ state: 'loading' })
  // Identifies the request whose result may still be shown; null after the body has unmounted.
  const latestRequest = useRef<object | null>(null)

  // The effect below depends on this function, so its identity has to survive renders. A new
  // identity for each change of the turns would send another request each time.
  const requestRecap = useStableCallback(async () => {
    const request = {}
    latestRequest.current = request
    const show = (next: RecapState) => {
      // Drops results that come late: a newer request has replaced the object, or the cleanup has
      // set the ref to null. Without this, a closed sheet could still hand its text to the header.
      if (latestRequest.current !== request) return
      setRecap(next)
      // Loading and failure pass '', which removes the copy button, so an earlier recap can't be
      // copied while a retry runs.
      onRecap(next.state === 'done' ? next.text : '')
    }
    show({ state: 'loading' })
    const folder = resolveRecapCwd(
      cwd,
      projects.map(({ path }) => path),
    )
    // Reads the turns at the time of the request. A user turn with the text "Hello" becomes "You:
    // Hello" in English. A start caused by an error may have no turns yet.
    const material = chatTextForRecap(turns, t('You'))
    await command('chat.recap', { threadId: sessionId, cwd: folder, material }).then(
      response => show({ state: 'done', text: parseRecapResponse(response) }),
      failure => show({ state: 'failed', reason: plainFailure(failure) }),
    )
  })
  // Request the recap once, after the chat has loaded or failed to load. Don't repeat the request when the chat
  // changes, because each recap costs tokens.
  const [hasStarted, setHasStarted] = useState(false)
  // Setting state during render makes React render again at once, and the check of `hasStarted`
  // prevents a loop. It never goes back to false, so an error that clears before the chat loads
  // doesn't cause a second request.
  if (!hasStarted && (known || error !== null)) setHasStarted(true)
  useEffect(() => {
    if (!hasStarted) return
    void requestRecap()
    return () => {
      latestRequest.current = null
    }
  }, [requestRecap, hasStarted])
  // Matters only before the start. Once a request has been sent, its own state decides what is
  // shown.
  const missingReason = useMissingContentReason(known, null)
  if (hasStarted || missingReason === null) return { recap, requestRecap }
  return {
    recap: { state: 'failed', reason: missingReason } as const,
    // Retry only sets the flag here and leaves the sending to the effect. Calling the inner
    // `requestRecap` directly would send one request now and another when the chat loads.
    requestRecap: () => setHasStarted(true),
  }
}

interface RecapViewProps {
  title?: string
  recap: RecapState
  onRetry: () => void
}

/**
 * Keeps no recap state of its own: what it shows follows from `recap`, and Retry appears only
 * after a failure.
 */
export function RecapView({ title, recap, onRetry }: RecapViewProps) {
  const t = useT()
  const styles = useStyles()
  const { inkSecondary } = useColors()
  return (
    <View style={styles.body}>
      {title && (
        <AppText variant="secondary" tone="inkSecondary" numberOfLines={1}>
          {title}
        </AppText>
      )}
      <ScrollView style={styles.scroll} aria-live="polite">
        {recap.state === 'loading' && (
          <View style={styles.loading}>
            <ActivityIndicator color={inkSecondary} />
            <AppText variant="secondary" tone="inkSecondary">
              {t('Summarising this chat…')}
            </AppText>
          </View>
        )}
        {recap.state === 'done' && (
          <View style={styles.card}>
            <AppText variant="reply" selectable>
              {recap.text || t('Nothing to summarise in this chat yet.')}
            </AppText>
          </View>
        )}
        {recap.state === 'failed' && (
          <View style={styles.failed}>
            <AppText>{recap.reason}</AppText>
            <PillButton label={t('Retry')} onPress={onRetry} />
          </View>
        )}
      </ScrollView>
    </View>
  )
}

/**
 * The scroll area doesn't grow, so a short recap keeps the sheet low, while a long one scrolls
 * beyond a height of 420. `flexShrink` lets the body give way when the sheet reaches its own
 * maximum height first.
 */
const useStyles = themedStyles(colors => ({
  body: { flexShrink: 1, paddingHorizontal: space.xl, paddingBottom: space.xxl, gap: space.md },
  scroll: { flexGrow: 0, maxHeight: 420 },
  loading: { alignItems: 'center', gap: space.lg, paddingVertical: space.xxl },
  card: {
    padding: space.lg,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: colors.fillSecondary,
  },
  failed: { alignItems: 'flex-start', gap: space.lg, paddingVertical: space.md },
}))
