// What screens can ask of the computer's Tarnbots. Their files are in `tarnbotFiles`, their rooms in `tarnbotRooms`.
import { t } from '@/i18n'
import { expectNothingSaidIn } from '../adapter/asSeen'
import type { Computer } from '../adapter/computer'
import type { DesktopCommand } from '../adapter/desktopCommands'
import type { FeatureModule, InConversation } from '../adapter/featureModule'
import type { SeenChat, Tarnbot, TarnbotChanges } from '../adapter/records'
import { modelName } from '../adapter/rows'
import { changesTo, type SessionSettings } from '../adapter/sessionChanges'
import { afterStops } from '../adapter/stops'
import { leavesNoTrace, nextStep } from '../adapter/untilKnown'
import { inTime } from '../clock'
import { type AskOptions, type Done, done, doneIf, type ExpectSeen } from '../link/ask'
import { HalfDone, NotDone, TarnbotGone, TarnRpcError } from '../link/failures'
import { AT_ONCE_MS } from '../link/requestKinds'
import { type ModelCatalog, modelCatalog } from '../models/modelCatalog'
import { asItCame, ifAbsent, list, nullable, or, record, type Shaped, text } from '../shapes/shapes'
import { holds, structuralEqual } from '../structuralEqual'
import { agentNow } from '../tarnbots/agentList'
import {
  type AgentEdit,
  editTarnbotInput,
  modelPickOf,
  nextModelSelection,
  type StoredAgentConfig,
  selectionFrom,
  storedAgentConfig,
} from '../tarnbots/configuration'
import { LINES_MS } from '../tarnbots/lastLines'
import { stateOf } from '../tarnbots/moduleState'
import {
  agentSummaries,
  listedAllTarnbots,
  type ProjectAgentSummary,
  tarnbotFromSummary,
} from '../tarnbots/summaries'
import { chatOf, tarnbotRows } from '../tarnbots/tarnbotRows'
import { create } from './tarnbotCreation'

interface OfTarnbot {
  tarnbotId: string
}

export const tarnbotModule = {
  methods: {
    // ---- Their chats, which run with what the Tarnbot itself runs with

    async 'session.configure'(
      computer: Computer,
      { conversationId, ...settings }: InConversation & SessionSettings,
    ): Promise<Done> {
      const threadId = await computer.threadIdFor(conversationId)
      const tarnbotId = tarnbotIdOf(conversationId)
      const steps = changesTo(computer, threadId, settings)
      if (tarnbotId === null) return computer.runsWith.choose(threadId, steps)
      const { harness, model, modelSettings } = settings
      // The account that its chat runs with pays on, though it was given that at the computer.
      const { instanceId } = steps.find(({ sets }) => sets.modelSelection)?.sets.modelSelection ?? {}
      const editModel = () =>
        inTurn(computer, tarnbotId, () =>
          edit(computer, tarnbotId, ({ coordinatorModelSelection: own }) => {
            const next = nextModelSelection(own, { harness, model, modelSettings })
            return { modelSelection: { ...next, ...(instanceId && { instanceId }) } }
          }),
        )
      return computer.runsWith.choose(
        threadId,
        steps.map(step => (step.sets.modelSelection ? { ...step, tell: editModel } : step)),
      )
    },

    async 'models.list'(
      computer: Computer,
      { projectId, conversationId }: { projectId?: string; conversationId?: string },
    ): Promise<ModelCatalog> {
      const threadId = conversationId && (await computer.threadIdFor(conversationId))
      const catalog = await modelCatalog(computer, projectId, threadId)
      const tarnbotId = tarnbotIdOf(conversationId)
      // Its chat runs with the same model.
      const overview = tarnbotId === null ? null : await overviewOf(computer, tarnbotId).catch(() => null)
      if (!overview?.config) return catalog
      const pick = modelPickOf(overview.config.coordinatorModelSelection)
      return { ...catalog, current: { ...catalog.current, ...pick } }
    },

    // ---- Their lives

    /** The same command id makes the same Tarnbot. */
    'tarnbot.create': create,

    'tarnbot.update': (
      computer: Computer,
      { tarnbotId, addProject, removeProject, ...changes }: OfTarnbot & TarnbotChanges,
    ): Promise<Done> =>
      inTurn(computer, tarnbotId, async () => {
        const links = [
          ['projectAgent.linkProject', addProject],
          ['projectAgent.unlinkProject', removeProject],
        ] as const
        for (const [tag, linkedProjectId] of links) {
          if (linkedProjectId === undefined) continue
          await changeLife(computer, tag, tarnbotId, computer.phone.newId(), { linkedProjectId })
        }
        const wanted = editOf(computer, changes)
        return Object.keys(wanted).length > 0 ? edit(computer, tarnbotId, () => wanted) : {}
      }),

    async 'tarnbot.delete'(
      computer: Computer,
      { tarnbotId, seen }: OfTarnbot & { seen: SeenChat },
      commandId: string,
    ): Promise<Done> {
      await computer.live.whenShellReady()
      const title = computer.live.projects.get(tarnbotId)?.title
      const confirmName = title ?? (await summaryOf(computer, tarnbotId)).coordinatorName ?? ''
      return deleteAgent(computer, tarnbotId, confirmName, seen, commandId)
    },

    /** It begins a new chat, and keeps its files. */
    'tarnbot.reset': (computer: Computer, { tarnbotId }: OfTarnbot, commandId: string) =>
      changeLife(computer, 'projectAgent.restartCoordinator', tarnbotId, commandId),
    'tarnbot.pause': (computer: Computer, { tarnbotId }: OfTarnbot, commandId: string) =>
      changeLife(computer, 'projectAgent.pause', tarnbotId, commandId),
    'tarnbot.resume': (computer: Computer, { tarnbotId }: OfTarnbot, commandId: string) =>
      changeLife(computer, 'projectAgent.resume', tarnbotId, commandId),
    'tarnbot.archive': (computer: Computer, { tarnbotId }: OfTarnbot, commandId: string) =>
      changeLife(computer, 'projectAgent.archive', tarnbotId, commandId),
    'tarnbot.unarchive': (computer: Computer, { tarnbotId }: OfTarnbot, commandId: string) =>
      changeLife(computer, 'projectAgent.unarchive', tarnbotId, commandId),

    /** Those that the lists leave out. */
    async 'tarnbot.archived'(computer: Computer): Promise<{ tarnbots: Tarnbot[] }> {
      await computer.live.whenShellReady()
      const { summaries } = await computer.ask('projectAgent.listSummaries', {}, agentSummaries)
      const archived = listedAllTarnbots(summaries).filter(({ archivedAt }) => archivedAt)
      const threads = archived.flatMap(summary => chatOf(computer, summary) ?? [])
      const { lines } = stateOf(computer)
      for (const thread of threads) lines.of(thread)
      // A row without its last line says nothing of it.
      await inTime(computer.phone.clock, LINES_MS, lines.settled(), () => new Error('late')).catch(() => {})
      return {
        tarnbots: archived.map(summary => {
          const thread = chatOf(computer, summary)
          return tarnbotFromSummary(summary, thread, {
            preview: thread && lines.last(thread),
            modelName: thread && modelName(computer, thread.modelSelection),
          })
        }),
      }
    },
  },

  tarnbots: tarnbotRows,

  /** A Tarnbot whose chat is known costs no question: what is sent there goes out first. */
  async resolveConversation(computer, conversationId) {
    const tarnbotId = tarnbotIdOf(conversationId)
    if (tarnbotId === null) return null
    const known = stateOf(computer).agents.known(tarnbotId)
    const thread = known && chatOf(computer, known)
    if (thread && !thread.archivedAt) return thread.id
    return (await summaryOf(computer, tarnbotId)).coordinatorThreadId ?? null
  },
} satisfies FeatureModule

export const TARNBOT_CONVERSATION_PREFIX = 'tarnbot:'

/** Null when it is no Tarnbot's chat. */
export function tarnbotIdOf(conversationId: string | undefined): string | null {
  return conversationId?.startsWith(TARNBOT_CONVERSATION_PREFIX)
    ? conversationId.slice(TARNBOT_CONVERSATION_PREFIX.length)
    : null
}

export async function summaryOf(computer: Computer, tarnbotId: string): Promise<ProjectAgentSummary> {
  const { agents } = stateOf(computer)
  const find = (summaries: readonly ProjectAgentSummary[]) =>
    summaries.find(({ projectId }) => projectId === tarnbotId)
  const found = find(await agents.summaries()) ?? find(await agents.summaries(true))
  if (!found) throw new TarnbotGone()
  return found
}

const agentOverview = record({
  /** Null until the agent is set up. An odd one must not pass for that. */
  config: ifAbsent(storedAgentConfig),
  coordinatorStatus: or(text, ''),
  workers: or(list(record({ threadId: or(text, ''), settledAt: nullable(text) })), []),
})
export type ProjectAgentOverview = Shaped<typeof agentOverview>

export function overviewOf(computer: Computer, projectId: string): Promise<ProjectAgentOverview> {
  return computer.ask('projectAgent.getOverview', { projectId }, agentOverview)
}

export function configOf({ config }: ProjectAgentOverview): StoredAgentConfig {
  if (!config) throw new TarnRpcError(t('This Tarnbot is not set up yet.'))
  return config
}

/** Each change begins from what the last one has left: the computer refuses an edit of an older state. */
function inTurn(computer: Computer, tarnbotId: string, change: () => Promise<Done>): Promise<Done> {
  const { edits } = stateOf(computer)
  const { clock } = computer.phone
  const asked = clock.now()
  const next = () => {
    // It would change what nobody has seen any more.
    if (clock.now() - asked > AT_ONCE_MS) throw new NotDone()
    return change()
  }
  const made = edits.get(tarnbotId)?.then(next, next) ?? change()
  edits.set(tarnbotId, made)
  const end = () => {
    if (edits.get(tarnbotId) === made) edits.delete(tarnbotId)
  }
  made.then(end, end)
  return made
}

async function edit(
  computer: Computer,
  tarnbotId: string,
  changesOf: (config: StoredAgentConfig) => AgentEdit,
): Promise<Done> {
  const config = configOf(await overviewOf(computer, tarnbotId))
  const changes = changesOf(config)
  // It names the revision that it began from: asked for again, it is another request.
  const wanted = editTarnbotInput(config, changes, computer.phone.newId())
  await setUp(computer, wanted, null)
  stateOf(computer).agents.changed()
  if (changes.name !== undefined) await followName(computer, config, changes.name.trim())
  const { coordinatorThreadId: threadId } = config
  const { coordinatorModelSelection: modelSelection } = wanted
  const runsWith = () => computer.live.threads.get(threadId ?? '')?.modelSelection
  // The chat already runs, and would keep the old model.
  if (changes.modelSelection && threadId)
    await takeOver(computer, { type: 'thread.meta.update', threadId, modelSelection }, runsWith)
  return {}
}

/** Of a hub's agent too. */
export function setUp(
  computer: Computer,
  wanted: { projectId: string },
  expectSeen: ExpectSeen | null,
  options?: AskOptions,
): Promise<Done> {
  const look = async () => {
    const { config } = await overviewOf(computer, wanted.projectId)
    return doneIf(!!config && holds(asItCame(config), asItCame(wanted)))
  }
  return computer.replace('projectAgent.configure', wanted, done, look, expectSeen, options)
}

/** The computer lists the chat and the project by titles of their own. The Tarnbot itself has the new name in any case. */
async function followName(
  computer: Computer,
  { coordinatorThreadId: threadId, projectId }: StoredAgentConfig,
  title: string,
): Promise<void> {
  const { live } = computer
  const threadTitle = () => live.threads.get(threadId ?? '')?.title
  const projectTitle = () => live.projects.get(projectId)?.title
  if (threadId) await takeOver(computer, { type: 'thread.meta.update', threadId, title }, threadTitle)
  await takeOver(computer, { type: 'project.meta.update', projectId, title }, projectTitle)
}

/** The next step of a change that the computer has half made. `now` is what it changes. */
async function takeOver(computer: Computer, command: DesktopCommand, now: () => unknown): Promise<void> {
  const before = now()
  try {
    // Whoever has chosen something else meanwhile keeps it.
    await nextStep(
      options => computer.dispatch(command, undefined, options),
      () => structuralEqual(now(), before),
    )
  } catch {
    throw new HalfDone(
      'The Tarnbot was updated, but its current chat still has the old settings. When your computer is back online, choose the new settings again.',
    )
  }
}

function editOf(computer: Computer, changes: TarnbotChanges): AgentEdit {
  const { name, mascot, color, harness, model } = changes
  return {
    ...(name !== undefined && { name }),
    ...(mascot !== undefined && { face: mascot }),
    ...(color !== undefined && { color: color || null }),
    ...(harness && model && { modelSelection: selectionFrom(computer, changes) }),
  }
}

/** What the agent is like once it was done; undefined stands for one that is no longer there. */
const LIVES = {
  'projectAgent.pause': agent => !!agent?.pausedAt,
  'projectAgent.resume': agent => !agent?.pausedAt,
  'projectAgent.archive': agent => !!agent?.archivedAt,
  'projectAgent.unarchive': agent => !agent?.archivedAt,
  'projectAgent.linkProject': (agent, linkedId) => !!agent?.linkedProjectIds.includes(linkedId),
  'projectAgent.unlinkProject': (agent, linkedId) => !agent?.linkedProjectIds.includes(linkedId),
  /** Its chat stays the same. */
  'projectAgent.restartCoordinator': null,
} satisfies Record<string, ((agent: ProjectAgentSummary | undefined, linkedId: string) => boolean) | null>

/** Of a hub's agent too. */
export async function changeLife(
  computer: Computer,
  tag: keyof typeof LIVES,
  projectId: string,
  requestId: string,
  more: { linkedProjectId?: string } = {},
): Promise<Done> {
  const isDone = LIVES[tag]
  if (tag === 'projectAgent.resume') await afterStops(computer)
  const look = async (options: AskOptions) =>
    doneIf(isDone?.(await agentNow(computer, projectId, options), more.linkedProjectId ?? '') ?? false)
  await computer.set(tag, { requestId, projectId, ...more }, done, isDone ? look : leavesNoTrace)
  stateOf(computer).agents.changed(projectId)
  return {}
}

/** With its chat, in which people may have written since. Of a hub's agent too. */
export async function deleteAgent(
  computer: Computer,
  projectId: string,
  confirmName: string,
  seen: SeenChat,
  requestId: string,
): Promise<Done> {
  await computer.replace(
    'projectAgent.delete',
    { requestId, projectId, confirmName },
    done,
    async now => doneIf(!(await agentNow(computer, projectId, now))),
    async now => {
      const threadId = (await agentNow(computer, projectId, now))?.coordinatorThreadId
      if (threadId) await expectNothingSaidIn(computer, threadId, seen, now)
    },
  )
  stateOf(computer).agents.changed(projectId)
  return {}
}
