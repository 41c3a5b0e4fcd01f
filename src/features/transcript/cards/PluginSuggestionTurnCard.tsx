// Plugins that an agent suggests while it works: installed, signed in to and made use of without leaving the chat.
import { router } from 'expo-router'
import { useState } from 'react'
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import { quotedName } from '@/i18n/names'
import { links } from '@/platform/links'
import type { PluginSuggestion, PluginSuggestionItem } from '@/tarn/conversation/types'
import { readableBrandColor, resolveBrandArtwork } from '@/ui/artwork/brandArtwork'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { useStoodStill } from '@/ui/consent/useStoodStill'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { BrandGlyphIcon, Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { type ConnectReply, useTranscriptActions } from '../transcriptActions'

export function PluginSuggestionTurnCard({ item }: { item: PluginSuggestionItem }) {
  const t = useT()
  const styles = useStyles()
  return (
    <View style={styles.row}>
      <View style={styles.heading}>
        <TarnMark size={14} />
        <AppText variant="secondary" tone="inkSecondary">
          {t('Tarn found plugins that may help')}
        </AppText>
      </View>
      <ChoiceCard>
        {item.suggestions.map(suggestion => (
          <SuggestionRow key={suggestion.pluginId} suggestion={suggestion} />
        ))}
      </ChoiceCard>
    </View>
  )
}

/** How far a plugin has come. One that waits for its sign-in is offered anew once the agent was told to go on. */
type Progress = 'offered' | 'signing-in' | 'done'

function SuggestionRow({ suggestion }: { suggestion: PluginSuggestion }) {
  const t = useT()
  const styles = useStyles()
  const { inkHint } = useColors()
  const [expanded, setExpanded] = useState(false)
  const [dismissed, setDismissed] = useState(false)
  const { displayName, developerName, shortDescription } = suggestion
  return (
    <View style={styles.suggestion}>
      <Pressable
        role="button"
        aria-expanded={expanded}
        onPress={() => setExpanded(!expanded)}
        style={({ pressed }) => [styles.top, pressed && styles.pressed]}
      >
        <SuggestionIcon suggestion={suggestion} />
        <View style={styles.words}>
          <View style={styles.name}>
            <AppText variant="uiMedium" numberOfLines={1} style={{ flexShrink: 1 }}>
              {displayName}
            </AppText>
            <Icon name={expanded ? 'chevronDown' : 'chevronRight'} size={14} color={inkHint} />
          </View>
          <AppText variant="secondary" tone="inkSecondary" numberOfLines={expanded ? undefined : 2}>
            {dismissed
              ? t('Dismissed')
              : t('Developer: {name} · {description}', {
                  name: developerName,
                  description: shortDescription,
                })}
          </AppText>
        </View>
      </Pressable>
      {expanded && (
        <AppText variant="caption" tone="inkSecondary">
          {signInWords(suggestion, t)}
        </AppText>
      )}
      <SuggestionActions suggestion={suggestion} dismissed={dismissed} onDismiss={setDismissed} />
    </View>
  )
}

function signInWords({ requiresAuth, signIn }: PluginSuggestion, t: ReturnType<typeof useT>): string {
  if (!requiresAuth) return t('Skill plugin · No account sign-in needed')
  if (signIn === 'credentials') return t('API key / credentials · Stored locally')
  return t('OAuth sign-in · Disconnect anytime in Settings')
}

interface SuggestionActionsProps {
  suggestion: PluginSuggestion
  dismissed: boolean
  onDismiss: (dismissed: boolean) => void
}

function SuggestionActions({ suggestion, dismissed, onDismiss }: SuggestionActionsProps) {
  const t = useT()
  const styles = useStyles()
  const { success } = useColors()
  const actions = useTranscriptActions()
  const { busy, run } = useOneAtATime()
  const [progress, setProgress] = useState<Progress>('offered')
  const [resumed, setResumed] = useState(false)
  const { pluginId, displayName, sourceKind } = suggestion
  const isStill = useStoodStill(pluginId)

  const dismiss = (next: boolean) => {
    onDismiss(next)
    // The row doesn't wait for the computer, which only remembers it for later.
    actions?.dismissPluginSuggestion(pluginId, next).catch(() => {})
  }
  const install = () => {
    void run(t('Could not install plugin'), async () => {
      const { resolveMobileSuggestionTarget } = await import('../menus/suggestionTarget')
      const target = resolveMobileSuggestionTarget(suggestion)
      if ('routeId' in target) {
        router.push({ pathname: '/apps/item', params: { id: target.routeId } })
        return
      }
      if (!actions) return
      const reply = await actions.connectPlugin(target.ref)
      const url = signInUrl(reply)
      if (url) setProgress('signing-in')
      else if (!reply.pending?.length) setProgress('done')
      if (url) await links.open(url)
      haptics.success()
    })
  }
  const goOn = () => {
    if (!actions) return
    void run(t('Could not continue task'), async () => {
      await actions.sendFollowUp(
        t("I've installed and connected {name}. Please continue with my request.", {
          name: quotedName(displayName),
        }),
      )
      setResumed(true)
      haptics.success()
    })
  }

  if (dismissed) {
    return (
      <View style={styles.actions}>
        <PillButton look="link" label={t('Undo')} onPress={() => dismiss(false)} />
      </View>
    )
  }
  if (progress === 'done') {
    const connected = sourceKind === 'tarn-app' || sourceKind === 'mcp-connector'
    return (
      <View style={styles.actions}>
        <Icon name="check" size={sizes.iconSm} color={success} />
        <AppText variant="secondary" tone="success">
          {connected ? t('Connected') : t('Installed')}
        </AppText>
        {resumed && (
          <AppText variant="secondary" tone="inkSecondary">
            {t('Resumed')}
          </AppText>
        )}
        {!resumed && actions && (
          <PillButton label={busy ? t('Continuing…') : t('Continue')} disabled={busy} onPress={goOn} />
        )}
      </View>
    )
  }
  const signsIn = progress === 'signing-in' && actions && !resumed
  return (
    <View style={styles.actions}>
      <PillButton look="link" label={t('Not now')} disabled={busy} onPress={() => dismiss(true)} />
      {signsIn ? (
        <PillButton
          label={busy ? t('Continuing…') : t('Continue after sign-in')}
          disabled={busy}
          onPress={goOn}
        />
      ) : (
        <PillButton
          label={busy ? t('Installing…') : t('Install')}
          disabled={busy || !isStill}
          onPress={install}
        />
      )}
    </View>
  )
}

function signInUrl({ url, pending = [] }: ConnectReply): string | undefined {
  return url ?? pending.find(entry => entry.url)?.url
}

const ICON = 20

function SuggestionIcon({ suggestion }: { suggestion: PluginSuggestion }) {
  const styles = useStyles()
  const { ink } = useColors()
  const { toolkitSlug, connectorPresetId, servicePluginId, pluginName, displayName } = suggestion
  const artwork = resolveBrandArtwork([
    toolkitSlug,
    connectorPresetId,
    servicePluginId,
    pluginName,
    displayName,
  ])
  const fallback = suggestion.sourceKind === 'mcp-connector' ? 'plug' : 'puzzle'
  return (
    <View style={styles.icon}>
      {artwork ? (
        <BrandGlyphIcon {...artwork} size={ICON} color={readableBrandColor(artwork.color) ?? ink} />
      ) : (
        // An agent wrote the address of its picture: its host would hear that the chat is read.
        <Icon name={fallback} size={ICON} />
      )}
    </View>
  )
}

const TILE = 36

const useStyles = themedStyles(colors => ({
  row: { paddingHorizontal: sizes.screenPadding, gap: space.md },
  heading: { flexDirection: 'row', alignItems: 'center', gap: space.sm },
  suggestion: { padding: space.lg, gap: space.md },
  top: { flexDirection: 'row', gap: space.lg },
  pressed: { opacity: 0.72 },
  icon: {
    width: TILE,
    height: TILE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.control,
    ...RADIUS_CURVE,
    backgroundColor: colors.fillSecondary,
  },
  words: { flex: 1, minWidth: 0, gap: space.xxs },
  name: { flexDirection: 'row', alignItems: 'center', gap: space.xs },
  actions: { flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end', gap: space.md },
}))
