// Shown in a chat whose agent has reached its usage limit. Says when the agent can continue, and what the user can do
// until then.

import { router } from 'expo-router'
import { useRef, useState } from 'react'
import { View } from 'react-native'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { NO_PROJECT_ID } from '@/features/sessions/chatProject'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { useT } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailureText'
import type { UsageLimit } from '@/tarn/conversation/conversationTypes'
import { limitText } from '@/tarn/words/turnStatusTexts'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { AppText } from '@/ui/text/AppText'
import { panelBoxStyle, radii, space, themedStyles } from '@/ui/theme/theme'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { UsageSheet } from './UsageSheet'

interface UsageLimitCardProps {
  conversationId: string
  /**
   * If missing, the model picker gets the project under which the workspace lists this chat.
   */
  projectId?: string
  state: UsageLimit
  /** Default: opens the model picker. */
  onSwitchModel?: () => void
}

export function UsageLimitCard({ conversationId, projectId, state, onSwitchModel }: UsageLimitCardProps) {
  const t = useT()
  const styles = useStyles()
  // Only needed when `state.resetLabel` is missing or empty, because the text is then worked out
  // from `resetsAt` and this time.
  const now = useComputerTime()
  // Being disconnected blocks only the two resume buttons. Switching the model and opening the
  // usage sheet stay possible.
  const connected = useIsComputerConnected()
  // Undefined if the workspace doesn't list the chat. The hook runs even when `projectId` is
  // given, since hooks must be called in the same order in each render.
  const chatProjectId = useWorkspaceSelector(
    ({ sessions }) => sessions.find(({ id }) => id === conversationId)?.projectId,
  )
  const { busy, error, resume } = useResume(conversationId, state)
  // `UsageSheet` is rendered from the start but returns null until this is first true, so a card
  // whose usage nobody opens requests nothing.
  const [isUsageOpen, setIsUsageOpen] = useState(false)
  // Both fields are always false in real chats. Today, only the component gallery shows the buttons for resuming.
  const offersResume = state.canResume || state.canAutoResume

  // A given `onSwitchModel` replaces the navigation entirely; it doesn't run in addition to it.
  const switchModel = () => {
    haptics.selection()
    if (onSwitchModel) onSwitchModel()
    else {
      // The first id that isn't null or undefined wins. With no prop and a chat listed in project
      // `p1`, the picker gets `p1`; with an unlisted chat it gets `NO_PROJECT_ID`.
      const params = { projectId: projectId ?? chatProjectId ?? NO_PROJECT_ID, sessionId: conversationId }
      router.push({ pathname: '/models', params })
    }
  }
  const seeUsage = () => {
    haptics.selection()
    setIsUsageOpen(true)
  }
  return (
    <View aria-live="polite" style={styles.card}>
      <AppText variant="uiMedium" tone="ink">
        {t('Usage limit reached')}
      </AppText>
      <AppText variant="secondary" tone="inkSecondary">
        {state.resetLabel || limitText(state.resetsAt, now)}
      </AppText>
      {state.limitation ? <Hint>{state.limitation}</Hint> : null}
      {offersResume && !connected && <Hint>{t('Reconnect to resume')}</Hint>}
      {error !== null && (
        <AppText variant="secondary" tone="danger">
          {error}
        </AppText>
      )}
      <View style={styles.actions}>
        {offersResume && (
          <>
            <PillButton
              label={busy ? t('Updating…') : t('Resume')}
              disabled={busy || !connected || !state.canResume}
              onPress={() => resume()}
            />
            <PillButton
              label={state.resumeAtReset ? t('Cancel automatic resume') : t('Resume at reset')}
              on={state.resumeAtReset}
              disabled={busy || !connected || !state.canAutoResume}
              onPress={() => resume(!state.resumeAtReset)}
            />
          </>
        )}
        <PillButton variant="strong" label={t('Switch model')} onPress={switchModel} />
        <PillButton label={t('See usage')} onPress={seeUsage} />
      </View>
      <UsageSheet open={isUsageOpen} onClose={() => setIsUsageOpen(false)} />
    </View>
  )
}

/**
 * `resume()` lets the chat continue immediately. `resume(true)` and `resume(false)` decide whether it continues by
 * itself when the limit is reset.
 */
function useResume(conversationId: string, state: UsageLimit) {
  const recoverUsage = useWorkspaceSelector(workspace => workspace.recoverUsage)
  // A ref changes at once, while `busy` changes only with the next render. Two quick presses could
  // both still see `busy` as false, but the second one finds the ref already true and is ignored.
  const running = useRef(false)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  // The buttons call this through arrow functions, so that the press event can't arrive as
  // `atReset`.
  const resume = async (atReset?: boolean) => {
    if (running.current) return
    running.current = true
    setBusy(true)
    // A message from a previous attempt disappears as soon as a new one starts.
    setError(null)
    haptics.selection()
    // `catch` turns a rejection into text and lets the function go on, so that the lines below
    // also run after a failed request. If the ref stayed true, this card would ignore each later
    // press to resume.
    await recoverUsage(conversationId, state, atReset).catch(failure => setError(plainFailure(failure)))
    running.current = false
    setBusy(false)
  }
  return { busy, error, resume }
}

function Hint({ children }: { children: string }) {
  return (
    <AppText variant="caption" tone="inkHint">
      {children}
    </AppText>
  )
}

const useStyles = themedStyles(colors => ({
  card: {
    marginHorizontal: space.lg,
    marginBottom: space.md,
    gap: space.xs,
    padding: space.xl,
    paddingBottom: space.lg,
    ...panelBoxStyle(colors, radii.cardGroup),
  },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: space.md, marginTop: space.md },
}))
