// Stands in a chat whose agent has used up its limit: when it can go on, and what can be done meanwhile.
import { router } from 'expo-router'
import { useRef, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useConnected } from '@/features/connection/useConnection'
import { NO_PROJECT_ID } from '@/features/sessions/chatPlace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { type TextKey, useT } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import type { UsageLimit } from '@/tarn/conversation/types'
import { limitText } from '@/tarn/words/turnOutcome'
import { haptics } from '@/ui/haptics'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, sizes, space, themedStyles } from '@/ui/theme/theme'
import { UsageSheet } from './UsageSheet'

export interface UsageLimitCardProps {
  conversationId: string
  projectId?: string
  state: UsageLimit
  /** Opens the model picker unless given. */
  onSwitchModel?: () => void
}

export function UsageLimitCard({ conversationId, projectId, state, onSwitchModel }: UsageLimitCardProps) {
  const t = useT()
  const styles = useStyles()
  const connected = useConnected()
  const ownProject = useInWorkspace(
    ({ sessions }) => sessions.find(({ id }) => id === conversationId)?.projectId,
  )
  const { busy, error, resume } = useResume(conversationId, state)
  const [showsUsage, setShowsUsage] = useState(false)
  const resumes = state.canResume || state.canAutoResume

  const switchModel = () => {
    haptics.selection()
    if (onSwitchModel) onSwitchModel()
    else {
      const params = { projectId: projectId ?? ownProject ?? NO_PROJECT_ID, sessionId: conversationId }
      router.push({ pathname: '/models', params })
    }
  }
  const seeUsage = () => {
    haptics.selection()
    setShowsUsage(true)
  }
  return (
    <View aria-live="polite" style={styles.card}>
      <AppText variant="uiMedium" tone="ink">
        {t('Usage limit reached')}
      </AppText>
      <AppText variant="secondary" tone="inkSecondary">
        {state.resetLabel || limitText(state.resetsAt)}
      </AppText>
      {state.limitation ? <Hint>{state.limitation}</Hint> : null}
      {resumes && !connected && <Hint>{t('Reconnect to resume')}</Hint>}
      {error !== null && (
        <AppText variant="secondary" tone="danger">
          {error}
        </AppText>
      )}
      <View style={styles.actions}>
        {resumes && (
          <>
            <Action
              label={busy ? 'Updating…' : 'Resume'}
              disabled={busy || !connected || !state.canResume}
              onPress={() => resume()}
            />
            <Action
              label={state.resumeAtReset ? 'Cancel automatic resume' : 'Resume at reset'}
              on={state.resumeAtReset}
              disabled={busy || !connected || !state.canAutoResume}
              onPress={() => resume(!state.resumeAtReset)}
            />
          </>
        )}
        <Action accent label="Switch model" onPress={switchModel} />
        <Action label="See usage" onPress={seeUsage} />
      </View>
      <UsageSheet open={showsUsage} onClose={() => setShowsUsage(false)} />
    </View>
  )
}

/** One request at a time; with `atReset` given, for when the limit starts anew. */
function useResume(conversationId: string, state: UsageLimit) {
  const recoverUsage = useInWorkspace(workspace => workspace.recoverUsage)
  const running = useRef(false)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const resume = async (atReset?: boolean) => {
    if (running.current) return
    running.current = true
    setBusy(true)
    setError(null)
    haptics.selection()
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

interface ActionProps {
  label: TextKey
  onPress: () => void
  accent?: boolean
  disabled?: boolean
  /** Given for a switch. */
  on?: boolean
}

function Action({ label, onPress, accent = false, disabled = false, on }: ActionProps) {
  const t = useT()
  const styles = useStyles()
  return (
    <Pressable
      {...(on === undefined ? { role: 'button' } : { role: 'switch', 'aria-checked': on })}
      aria-label={t(label)}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.action, pressed && styles.pressed, disabled && styles.disabled]}
    >
      <AppText variant="uiMedium" tone={accent ? 'accent' : 'ink'}>
        {t(label)}
      </AppText>
    </Pressable>
  )
}

const useStyles = themedStyles(colors => ({
  card: {
    marginHorizontal: space.lg,
    marginBottom: space.md,
    gap: space.xs,
    padding: space.xl,
    paddingBottom: space.lg,
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.cardGroup,
    backgroundColor: colors.panel,
    ...RADIUS_CURVE,
  },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: space.md, marginTop: space.md },
  action: {
    justifyContent: 'center',
    minHeight: sizes.touch - 4,
    paddingHorizontal: space.lg,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
    ...RADIUS_CURVE,
  },
  pressed: { backgroundColor: colors.fillActive },
  disabled: { opacity: 0.4 },
}))
