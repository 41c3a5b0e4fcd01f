// What can be mentioned in a message: connected apps, skills and Tarnbots. What the phone knows of them is there at once;
// whoever looks at a chat has it asked for again, at most once a minute.
import { useMemo, useSyncExternalStore } from 'react'
import { rememberedApps } from '@/features/apps/rememberedApps'
import type { MentionCandidate } from '@/features/composer/mentions/mentions'
import { perPairing, useOfPairing } from '@/features/connection/perPairing'
import { useConnected, useConnectionSource } from '@/features/connection/useConnection'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { t, tMaybe } from '@/i18n'
import type { Tarnbot } from '@/tarn/adapter/records'
import { chatApp } from '@/tarn/appChatReference'
import type { AppItem } from '@/tarn/apps/records'
import { useOnSight } from '@/ui/activity/useOnSight'

/** Opening a chat has other things to do first. */
const ASK_AFTER_MS = 900
const ASK_AGAIN_AFTER_MS = 60_000
const SOURCES = ['apps', 'connectors', 'skills'] as const

type Named = Pick<Tarnbot, 'id' | 'name' | 'color'> & ({ mascot: string } | { icon: string })

/** When the lists of a project were asked for last. */
const askedAtOf = perPairing(() => new Map<string | undefined, number>())

/** `bots` are all Tarnbots unless given. */
export function useMentionCandidates(
  projectId: string | undefined,
  bots?: readonly Named[],
): readonly MentionCandidate[] {
  const { command } = useConnectionSource().value()
  const connected = useConnected()
  const remembered = useOfPairing(rememberedApps)
  const askedAt = useOfPairing(askedAtOf)
  const everyTarnbot = useInWorkspace(workspace => workspace.tarnbots)
  const tarnbots = bots ?? everyTarnbot
  const read = () => remembered.in(projectId)
  const lists = useSyncExternalStore(remembered.subscribe, read, read)

  useOnSight(
    () => {
      const dueAt = (askedAt.get(projectId) ?? 0) + ASK_AGAIN_AFTER_MS
      const ask = async () => {
        askedAt.set(projectId, Date.now())
        const answers = await Promise.allSettled(
          SOURCES.map(source => remembered.read(command, source, projectId)),
        )
        // What nobody answered is asked again with the next link.
        if (answers.every(({ status }) => status === 'rejected')) askedAt.delete(projectId)
      }
      const timer = setTimeout(ask, Math.max(ASK_AFTER_MS, dueAt - Date.now()))
      return () => clearTimeout(timer)
    },
    connected ? `in ${projectId}` : null,
  )

  return useMemo(() => {
    const apps = firstOfEach(SOURCES.flatMap(source => lists[source]?.items ?? []))
    return [...apps.flatMap(candidateOf), ...tarnbots.map(tarnbotCandidate)]
  }, [lists, tarnbots])
}

const firstOfEach = (apps: readonly AppItem[]): AppItem[] =>
  apps.filter((app, index) => apps.findIndex(({ id }) => id === app.id) === index)

function candidateOf(app: AppItem): MentionCandidate[] {
  const isSkill = app.kind === 'skill'
  const connected = app.state === 'connected'
  if (!isSkill && !connected) return []
  const mentionable = chatApp(app)
  return [
    {
      id: `${app.kind}:${app.id}`,
      category: isSkill ? 'skill' : 'app',
      label: app.name,
      subtitle: tMaybe(app.description),
      icon: isSkill ? 'sparkle' : 'plug',
      connected,
      keywords: [app.id, app.kind, app.category],
      ...(mentionable && { appMention: mentionable.mention }),
      ...(app.skillName && { value: app.skillName }),
    },
  ]
}

const tarnbotCandidate = ({ id, name, color, ...face }: Named): MentionCandidate => ({
  id: `bot:${id}`,
  category: 'bot',
  label: name,
  figure: (
    <TarnbotAvatar icon={'icon' in face ? face.icon : face.mascot} color={color} size={20} dotStatus="none" />
  ),
  subtitle: t({ en: 'Tarnbot', zh: 'Tarnbot 助手' }),
  icon: 'sparkle',
  value: id,
})
