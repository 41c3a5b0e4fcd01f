// What can be mentioned in a message: connected apps, skills and Tarnbots. The list of a project is kept for the
// app's whole run, so that it is there at once, and asked for again at most once a minute.
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import {
  type KnownMentions,
  type Listings,
  rememberedMentions,
  withKnown,
} from '@/features/apps/rememberedApps'
import type { MentionCandidate } from '@/features/composer/mentions/mentions'
import { useOfPairing } from '@/features/connection/perPairing'
import { useConnected, useConnectionSource } from '@/features/connection/useConnection'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { t, tMaybe } from '@/i18n'
import type { Tarnbot } from '@/tarn/adapter/records'
import { chatApp } from '@/tarn/appChatReference'
import type { AppItem, AppSource } from '@/tarn/apps/records'
import { createListeners } from '@/ui/listeners'

/** Opening a chat has other things to do first. */
const ASK_AFTER_MS = 900
const ASK_AGAIN_AFTER_MS = 60_000
const SOURCES = ['apps', 'connectors', 'skills'] as const

type Named = Pick<Tarnbot, 'id' | 'name' | 'color'> & ({ mascot: string } | { icon: string })

const NOTHING: KnownMentions = { askedAt: 0, lists: {}, apps: [] }
const listeners = createListeners()

/** `bots` are all Tarnbots unless given. */
export function useMentionCandidates(
  projectId: string | undefined,
  bots?: readonly Named[],
): readonly MentionCandidate[] {
  const { command } = useConnectionSource().value()
  const connected = useConnected()
  const remembered = useOfPairing(rememberedMentions)
  const everyTarnbot = useInWorkspace(workspace => workspace.tarnbots)
  const tarnbots = bots ?? everyTarnbot
  const read = () => (remembered.get(projectId) ?? NOTHING).apps
  const apps = useSyncExternalStore(listeners.subscribe, read, read)

  useEffect(() => {
    const { askedAt } = remembered.get(projectId) ?? NOTHING
    if (!connected || Date.now() - askedAt < ASK_AGAIN_AFTER_MS) return
    const timer = setTimeout(async () => {
      const before = remembered.get(projectId) ?? NOTHING
      remembered.set(projectId, { ...before, askedAt: Date.now() })
      let isAnswered = false
      const ask = async (source: AppSource) => {
        const known = before.lists[source]
        const asked = command('apps.list', { source, ...(projectId && { projectId }) })
        const list = await asked.then(
          fresh => {
            isAnswered = true
            return withKnown(fresh, known)
          },
          () => known,
        )
        return list && { [source]: list }
      }
      const lists: Listings = Object.assign({}, ...(await Promise.all(SOURCES.map(ask))))
      const merged = firstOfEach(SOURCES.flatMap(source => lists[source]?.items ?? []))
      const known = remembered.get(projectId) ?? NOTHING
      const apps = merged.length === 0 || isSameList(merged, known.apps) ? known.apps : merged
      // What nobody answered is asked again with the next link.
      const askedAt = isAnswered ? known.askedAt : 0
      remembered.set(projectId, { askedAt, lists, apps })
      if (apps !== known.apps) listeners.notify()
    }, ASK_AFTER_MS)
    return () => clearTimeout(timer)
  }, [connected, command, remembered, projectId])

  return useMemo(() => [...apps.flatMap(candidateOf), ...tarnbots.map(tarnbotCandidate)], [apps, tarnbots])
}

const firstOfEach = (apps: readonly AppItem[]): AppItem[] =>
  apps.filter((app, index) => apps.findIndex(({ id }) => id === app.id) === index)

const isSameList = (one: readonly AppItem[], other: readonly AppItem[]) =>
  one.length === other.length &&
  one.every(
    (app, i) => app.id === other[i]?.id && app.state === other[i]?.state && app.name === other[i]?.name,
  )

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
