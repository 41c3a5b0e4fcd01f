// Plugins that an agent suggests while it works. The user can install a plugin, sign in and continue the task without
// leaving the chat.
import { router } from 'expo-router'
import { useState } from 'react'
import { Pressable, View } from 'react-native'
import { itemDescription, originLabel } from '@/features/apps/appWording'
import { openOutsideApp } from '@/features/apps/openOutsideApp'
import { useT } from '@/i18n'
import { quotedName } from '@/i18n/names'
import { linkingApi } from '@/platform/linkingApi'
import type { AppItem } from '@/tarn/apps/appsListingTypes'
import type { PluginSuggestion, PluginSuggestionItem } from '@/tarn/conversation/conversationTypes'
import { AppIcon, type AppListingForIcon, isUnofficialPlugin } from '@/ui/artwork/AppIcon'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { useCanAnswer } from '@/ui/consent/useCanAnswer'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { type ConnectAppResult, useTranscriptActions } from '../transcriptActions'
import { type SuggestedApp, useSuggestedApp } from './useSuggestedApp'

/**
 * Lays out one row per suggestion. Each row keeps its own progress, so installing one plugin
 * doesn't change what the others show. The plugin id is the React key and must be unique within
 * the item.
 */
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

/** Progress of the installation: not started, waiting until the user has signed in on `signInPage`, or done. */
type InstallProgress = 'offered' | { signInPage: string } | 'done'

/**
 * Shows what the plugin is and hands the buttons to `SuggestionActions`. The dismissed state is
 * held here because both halves need it: the description turns into "Dismissed" and the buttons
 * into "Undo".
 */
function SuggestionRow({ suggestion }: { suggestion: PluginSuggestion }) {
  const t = useT()
  const styles = useStyles()
  const { inkHint } = useColors()
  const [expanded, setExpanded] = useState(false)
  const [dismissed, setDismissed] = useState(false)
  // Two things can be absent: `app` itself, and `app.item` when the computer doesn't list the
  // plugin. Without an item the row has no description, no developer and no sign-in note, and it
  // uses the placeholder icon.
  const app = useSuggestedApp(suggestion)
  const item = app?.item
  const itemSummary = item ? itemDescription(item) : ''
  // For an unofficial plugin the developer is its origin label, for the others the item's
  // `source`. If the result is empty, the description stands alone, without the "Developer:" part.
  const developer = item && (isUnofficialPlugin(item) ? originLabel(item) : item.source)
  return (
    <View style={styles.suggestion}>
      <Pressable
        role="button"
        aria-expanded={expanded}
        onPress={() => setExpanded(!expanded)}
        style={({ pressed }) => [styles.top, pressed && styles.pressed]}
      >
        <AppIcon item={item ?? UNLISTED_APP} size={ICON_SIZE} />
        <View style={styles.words}>
          <View style={styles.name}>
            {/* If the computer doesn't list the plugin, its id is shown instead of a name. The end of the id says where the plugin comes from, so don't cut it off. */}
            <AppText variant="uiMedium" numberOfLines={item ? 1 : 3} style={{ flexShrink: 1 }}>
              {app?.name ?? ''}
            </AppText>
            <Icon name={expanded ? 'chevronDown' : 'chevronRight'} size={14} color={inkHint} />
          </View>
          <AppText variant="secondary" tone="inkSecondary" numberOfLines={expanded ? undefined : 2}>
            {dismissed
              ? t('Dismissed')
              : developer
                ? t('Developer: {name} · {description}', { name: developer, description: itemSummary })
                : itemSummary}
          </AppText>
        </View>
      </Pressable>
      {expanded && item && (
        <AppText variant="caption" tone="inkSecondary">
          {signInDescription(item, t)}
        </AppText>
      )}
      <SuggestionActions suggestion={suggestion} app={app} dismissed={dismissed} onDismiss={setDismissed} />
    </View>
  )
}

/**
 * Every kind of sign-in not tested here ends up with the OAuth text, so a new kind needs its own
 * branch if that text doesn't fit.
 */
function signInDescription({ signIn }: AppItem, t: ReturnType<typeof useT>): string {
  if (signIn === 'none') return t('Skill plugin · No account sign-in needed')
  if (signIn === 'fields' || signIn === 'ownApp') return t('API key / credentials · Stored locally')
  return t('OAuth sign-in · Disconnect anytime in Settings')
}

interface SuggestionActionsProps {
  suggestion: PluginSuggestion
  app: SuggestedApp | null
  dismissed: boolean
  onDismiss: (dismissed: boolean) => void
}

/**
 * Moves from "offered" either straight to "done" or to a sign-in page, from which the user
 * continues the task. Dismissal is checked first but doesn't reset the progress: the component
 * stays mounted, so "Undo" brings back the buttons that were there before.
 */
function SuggestionActions({ suggestion, app, dismissed, onDismiss }: SuggestionActionsProps) {
  const t = useT()
  const styles = useStyles()
  const { success } = useColors()
  const actions = useTranscriptActions()
  const { busy, run } = useOneAtATime()
  const [progress, setProgress] = useState<InstallProgress>('offered')
  const [resumed, setResumed] = useState(false)
  const { pluginId, sourceKind } = suggestion
  // The text changes whenever the app's name or id does, for example once a suggestion that had no
  // app gets one. The result holds back only "Install"; "Not now" and "Continue" don't depend on
  // it.
  const canInstall = useCanAnswer(`${app?.name} ${app?.item?.id}`)

  // Serves both "Not now" (true) and "Undo" (false). The row changes at once, before the computer
  // hears of it.
  const dismiss = (next: boolean) => {
    onDismiss(next)
    // Don't wait for the computer, and ignore failures: the computer only stores the choice for later.
    actions?.dismissPluginSuggestion(pluginId, next).catch(() => {})
  }
  const install = () => {
    // Taken before the first `await`, while the user is surely still on this page. Taken after the
    // connection was made, it would refer to whatever page is open by then.
    const ifStillHere = guardNavigation()
    void run(t('Could not install plugin'), async () => {
      if (!app) return
      const { target } = app
      // An app with a page of its own is installed there, so the card only navigates and its
      // progress stays "offered".
      if ('routeId' in target) {
        ifStillHere(() => router.push({ pathname: '/apps/item', params: { id: target.routeId } }))
        return
      }
      if (!actions) return
      const result = await actions.connectPlugin(target.ref)
      // There are three outcomes. With a URL, the card moves on to the sign-in page. With nothing
      // pending, the plugin is done. With pending entries but no URL among them, the progress
      // stays "offered".
      const url = signInUrl(result)
      // If the user has left the chat in the meantime, don't open the sign-in page. The card then keeps its "Install"
      // button.
      if (url)
        await ifStillHere(() => {
          // Set before the page is opened, so that the card already has its button for opening the
          // page again if the browser doesn't come up. Both steps sit inside the guard and are
          // skipped together.
          setProgress({ signInPage: url })
          return linkingApi.open(url)
        })
      else if (!result.pending?.length) setProgress('done')
      haptics.success()
    })
  }
  // Sends an ordinary follow-up message in the user's name, in the language of the app. It is used
  // both after a finished installation and after a sign-in.
  const continueTask = () => {
    if (!actions) return
    void run(t('Could not continue task'), async () => {
      await actions.sendFollowUp(
        t("I've installed and connected {name}. Please continue with my request.", {
          name: quotedName(app?.name ?? ''),
        }),
      )
      // Reached only if the message was sent. If sending throws, `resumed` stays false and the
      // user can press the button again.
      setResumed(true)
      haptics.success()
    })
  }

  if (dismissed) {
    return (
      <View style={styles.actions}>
        <PillButton variant="link" label={t('Undo')} onPress={() => dismiss(false)} />
      </View>
    )
  }
  if (progress === 'done') {
    // Only the wording depends on this: these two kinds of source count as "Connected", all others
    // as "Installed".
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
          <PillButton
            label={busy ? t('Continuing…') : t('Continue')}
            disabled={busy}
            onPress={continueTask}
          />
        )}
      </View>
    )
  }
  // "done" has already returned above, so any progress other than "offered" is the object that
  // holds the page. Continuing needs `actions`, so without them no sign-in page is offered.
  const signInPage = progress !== 'offered' && actions && !resumed ? progress.signInPage : null
  return (
    <View style={styles.actions}>
      <PillButton variant="link" label={t('Not now')} disabled={busy} onPress={() => dismiss(true)} />
      {signInPage ? (
        <>
          {/* The browser may have blocked the page from opening. */}
          <PillButton
            variant="link"
            label={t('Open the sign-in page again')}
            onPress={() => void openOutsideApp(signInPage)}
          />
          <PillButton
            label={busy ? t('Continuing…') : t('Continue after sign-in')}
            disabled={busy}
            onPress={continueTask}
          />
        </>
      ) : (
        <PillButton
          label={busy ? t('Installing…') : t('Install')}
          disabled={busy || !canInstall || !app}
          onPress={install}
        />
      )}
    </View>
  )
}

/**
 * The result's own URL wins, otherwise the first pending entry that has one. With no URL of its
 * own and two pending entries of which only the second has a URL, the second one's is returned.
 * Undefined means that there is no page to open.
 */
function signInUrl({ url, pending = [] }: ConnectAppResult): string | undefined {
  return url ?? pending.find(entry => entry.url)?.url
}

const ICON_SIZE = 36
/**
 * The icon of a plugin that the computer doesn't list is a neutral placeholder. Otherwise, an agent could give the
 * plugin the name of a well-known app to get its icon.
 */
const UNLISTED_APP: AppListingForIcon = { id: '', name: '', kind: 'plugin', ref: { kind: 'plugin' } }

/**
 * The buttons wrap onto a second line, since the sign-in step shows three of them with long
 * labels. `minWidth: 0` lets the words shrink beside the icon instead of pushing the row wider.
 */
const useStyles = themedStyles(() => ({
  row: { paddingHorizontal: sizes.screenPadding, gap: space.md },
  heading: { flexDirection: 'row', alignItems: 'center', gap: space.sm },
  suggestion: { padding: space.lg, gap: space.md },
  top: { flexDirection: 'row', gap: space.lg },
  pressed: { opacity: 0.72 },
  words: { flex: 1, minWidth: 0, gap: space.xxs },
  name: { flexDirection: 'row', alignItems: 'center', gap: space.xs },
  actions: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: space.md,
  },
}))
