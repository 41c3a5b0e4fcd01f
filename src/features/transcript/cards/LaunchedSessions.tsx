// The chats that an agent started, each with its status. Pressing a card opens the chat.
import { router } from 'expo-router'
import { Pressable, View } from 'react-native'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import { chatHref } from '@/features/shell/chatNavigation'
import { type PerLanguage, type TextKey, useT } from '@/i18n'
import { DONE_LABEL } from '@/i18n/localizedLabels'
import type { LaunchedSession } from '@/tarn/conversation/conversationTypes'
import { projectForRoute } from '@/tarn/projects/projectForRoute'
import { ProviderLogo } from '@/ui/artwork/ProviderLogo'
import { tell } from '@/ui/dialogs/dialogQueue'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { LazyRows } from '@/ui/lists/LazyRows'
import { Shimmer } from '@/ui/shimmer/Shimmer'
import { AppText } from '@/ui/text/AppText'
import {
  type Palette,
  panelBoxStyle,
  radii,
  sizes,
  space,
  themedStyles,
  typography,
  useColors,
  withAlpha,
} from '@/ui/theme/theme'

/**
 * How one state of a chat looks. The colour is a function of the palette because the table is
 * built once, when the module loads, while the theme's colours are known only during rendering.
 */
interface Status {
  label: TextKey | PerLanguage
  icon: IconName
  color: (colors: Palette) => string
}

/** For all states that `STATUSES` doesn't contain. */
const DONE_STATUS: Status = { label: DONE_LABEL, icon: 'check', color: () => 'rgba(52,211,153,0.9)' }

/**
 * Keyed by plain strings, so a state without an entry is no type error: it shows up as done. A new
 * state that doesn't mean "done" therefore needs its own entry here.
 */
const STATUSES: ReadonlyMap<string, Status> = new Map<string, Status>([
  ['working', { label: 'Working', icon: 'terminal', color: ({ content }) => withAlpha(content, 0.55) }],
  ['input', { label: 'Needs input', icon: 'chat', color: () => '#fbbf24' }],
  ['draft', { label: 'Draft', icon: 'edit', color: ({ content }) => withAlpha(content, 0.45) }],
  ['failed', { label: 'Failed', icon: 'minus', color: ({ deletions }) => deletions }],
  ['stopped', { label: 'Stopped', icon: 'minus', color: ({ content }) => withAlpha(content, 0.45) }],
])

/**
 * The session id is the React key, so ids must be unique within the list.
 */
export function LaunchedSessions({ sessions }: { sessions: readonly LaunchedSession[] }) {
  const styles = useStyles()
  return (
    <View style={styles.column}>
      <LazyRows>
        {sessions.map(session => (
          <LaunchedSessionCard key={session.id} session={session} />
        ))}
      </LazyRows>
    </View>
  )
}

/**
 * Looks up the status by the session's state, then uses it for the icon, the colour and the spoken
 * label. The status has no visible text, so the label is the only place where it is put in words.
 */
export function LaunchedSessionCard({ session }: { session: LaunchedSession }) {
  const t = useT()
  const styles = useStyles()
  const colors = useColors()
  const open = useOpenLaunchedSession()
  const { id, title, state, projectId, project, harness } = session
  const { label, icon, color } = STATUSES.get(state) ?? DONE_STATUS
  // The status is put in lower case because it ends a sentence. In English, a chat "Fix tests" in
  // state "input" reads "Open chat Fix tests, needs input".
  return (
    <Pressable
      role="button"
      aria-label={t('Open chat {title}, {status}', { title, status: t(label).toLowerCase() })}
      onPress={() => open(projectId, id, title)}
      style={({ pressed }) => [styles.card, pressed && styles.pressed]}
    >
      <Icon name={icon} size={16} color={color(colors)} />
      {state === 'working' ? (
        <Shimmer style={styles.title}>{title}</Shimmer>
      ) : (
        <AppText variant="secondary" numberOfLines={1} style={styles.title}>
          {title}
        </AppText>
      )}
      <View style={styles.project}>
        <ProviderLogo harness={harness} size={14} />
        <AppText variant="caption" tone="inkSecondary" numberOfLines={1} style={{ flexShrink: 1 }}>
          {project}
        </AppText>
      </View>
    </Pressable>
  )
}

/**
 * Returns the function that opens a chat. The hook reads the projects while rendering, so a press
 * looks the project up in the list of the latest render.
 */
export function useOpenLaunchedSession() {
  const t = useT()
  const { routeProjects } = useWorkspace()
  return (projectId: string, sessionId: string, title: string) => {
    const project = projectForRoute(routeProjects, projectId)
    // Without a project there is no route to build, so the user gets a message and stays where
    // they are.
    if (!project) {
      tell(t('Open it on your computer'), t('This chat runs in a project the computer no longer lists.'))
      return
    }
    // The route is built from the id of the project that was found, not from the id the session
    // came with. The title is added to the params only if it isn't empty.
    const { pathname, params } = chatHref(project.id, sessionId)
    router.push({ pathname, params: { ...params, ...(title && { title }) } })
  }
}

/**
 * The title may shrink and the project label may not, so a long title is what gives way when a
 * card reaches the full width. `title` repeats the typography and colour because `Shimmer` is
 * given only this style, with no text variant.
 */
const useStyles = themedStyles(colors => ({
  column: { paddingHorizontal: sizes.screenPadding, gap: space.md, alignItems: 'flex-start' },
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    maxWidth: '100%',
    minHeight: sizes.touch,
    gap: space.md,
    paddingLeft: space.lg,
    paddingRight: space.sm,
    ...panelBoxStyle(colors),
  },
  pressed: { opacity: 0.72 },
  title: { ...typography.secondary, color: colors.ink, flexShrink: 1 },
  project: {
    flexDirection: 'row',
    alignItems: 'center',
    flexShrink: 0,
    // A bit less than half the width of a phone.
    maxWidth: 160,
    gap: space.xs,
    paddingHorizontal: space.md,
    paddingVertical: space.xs,
    borderRadius: radii.row,
    backgroundColor: colors.fillSecondary,
  },
}))
