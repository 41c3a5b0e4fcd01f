// The sample hubs of a new desktop: one that works in two repositories, one that hasn't started yet, and one that is
// archived.
import {
  AGENT_INSTRUCTIONS_PATH,
  AGENT_NOTES_PATH,
  AGENT_PROJECTS_FOLDER,
  newProjectAgentDefaults,
  type ProjectAgent,
} from '../companions/projectAgentState.ts'
import type { DemoDisk } from '../machine/demoDisk.ts'
import type { DesktopProject, ModelSelection, Thread } from '../workspace/workspaceTypes.ts'
import { ChatHistoryBuilder } from './chatHistoryBuilder.ts'
import { createSunsetPng } from './sunsetPng.ts'

/**
 * In milliseconds, unlike `DAY`.
 */
const MINUTE = 60_000
/**
 * Counted in minutes, because it is passed to `at` or stored in `minutesAgo`, and both are
 * multiplied by `MINUTE` later. Two days are 2 * 1,440 = 2,880 minutes, which then become
 * 172,800,000 milliseconds.
 */
const DAY = 24 * 60

/**
 * One object shared by the chats, the coordinators and the routing of their workers, so a change
 * here reaches all three.
 */
const model: ModelSelection = {
  provider: 'claudeAgent',
  instanceId: 'claudeAgent',
  model: 'claude-opus-5-5',
  options: { effort: 'high' },
}

/**
 * Each record is turned into three things that must agree: a project, the coordinator's chat and
 * the hub's own state.
 */
interface SampleHub {
  /**
   * Ids and the folder are derived from this. The value `season` is also compared literally below,
   * so renaming it there would silently drop that hub's history, notes, workers and linked
   * projects.
   */
  key: string
  name: string
  icon: string
  color: string | null
  goal: string
  /** Minutes since the hub's last activity. */
  minutesAgo: number
  /**
   * Stored as the first revision of the instructions document, even when it is empty.
   */
  instructions: string
  /**
   * Either true or absent. The time of archiving isn't stored separately: it is taken from
   * `minutesAgo`, so the last hub was archived 50 days before `now`.
   */
  archived?: true
}

const hubs: readonly SampleHub[] = [
  {
    key: 'season',
    name: 'Ready for the season',
    icon: 'sunrise',
    color: '#0284c7',
    goal: 'Lamp, horn and log book are ready before the first ferry of the season.',
    minutesAgo: 4,
    instructions: 'Give every repository a worker of its own. Ask me before anything is painted.\n',
  },
  {
    key: 'visitors',
    name: 'Open to visitors',
    icon: 'people',
    color: '#d97706',
    goal: '',
    minutesAgo: 2 * DAY,
    instructions: 'Plan the open days.\n',
  },
  {
    key: 'first-lamp',
    name: 'The first lamp',
    icon: 'zap',
    color: null,
    goal: 'Light it.',
    minutesAgo: 50 * DAY,
    instructions: '',
    archived: true,
  },
]

/**
 * These three helpers are what ties a hub's project, chat and state together. For `season` they
 * give `hub-season`, `thread-hub-season` and a folder named `season` in the agents' projects
 * folder. Build such ids only through them.
 */
const projectId = (key: string) => `hub-${key}`
const chatId = (key: string) => `thread-hub-${key}`
const folderOf = (key: string) => `${AGENT_PROJECTS_FOLDER}/${key}`

/** Chats in the sample projects that the first hub started as workers. */
const WORKERS = [
  ['thread-tests', 'Tests for the tide table', 'completed'],
  ['thread-deploy', 'Deploy the new lamp', 'created'],
  ['thread-failed', 'The fog horn stays silent', 'failed'],
  ['thread-tables', 'Read the logs of 1911', 'completed'],
] as const

/** Returns the projects of the sample hubs, and their coordinators' chats. */
export function createSampleHubProjectsAndChats(now: number): {
  projects: DesktopProject[]
  threads: Thread[]
} {
  // Turns an age in minutes into an ISO date. All ages count back from the same `now`, so the
  // dates stay consistent with each other.
  const at = (minutes: number) => new Date(now - minutes * MINUTE).toISOString()
  // Every hub was created 60 days ago, so `minutesAgo` has to stay below 60 * `DAY`, or a project
  // would have been updated before it was created.
  const projects = hubs.map(
    ({ key, name, minutesAgo }): DesktopProject => ({
      id: projectId(key),
      title: name,
      workspaceRoot: folderOf(key),
      kind: 'group',
      isPinned: false,
      createdAt: at(60 * DAY),
      updatedAt: at(minutesAgo),
    }),
  )
  const threads = hubs.map(({ key, name, minutesAgo }) => {
    const start = { id: chatId(key), projectId: projectId(key), title: name, cwd: folderOf(key), model }
    const chat = new ChatHistoryBuilder({ ...start, at: now - minutesAgo * MINUTE })
    // Only the first hub has a conversation. The others are built from a builder to which no
    // messages were added.
    return (key === 'season' ? addSeasonHistory(chat) : chat).buildThread()
  })
  return { projects, threads }
}

function addSeasonHistory(chat: ChatHistoryBuilder): ChatHistoryBuilder {
  // The order of `WORKERS` matters: its first entry is announced alone and the other three
  // together, matching the replies below. The texts are fixed, so another worker would change the
  // counts in the data but not “Started 3 chats”.
  const [tests, ...others] = WORKERS.map(([threadId, title, status]) => ({
    threadId,
    title,
    provider: 'codex',
    model: 'gpt-6.2-astra',
    environment: 'local',
    status,
  }))
  // The id comes from the size of the batch, giving `season-1` and `season-3`. They differ only
  // because the batches do; two batches of the same size would share an id.
  const started = (threads: unknown[]) => ({
    operationId: `season-${threads.length}`,
    requestedCount: threads.length,
    createdCount: threads.length,
    threads,
  })
  return chat
    .addUserMessage('Does the table include this season’s tides?')
    .addThreadActivity('tarn.threads.created', 'Started a chat', started([tests]))
    .addReply(
      'It does, and a worker is adding tests for them now. It has opened a pull request for you to review.',
    )
    .addUserMessage('Then get the rest ready for the first ferry.')
    .addThreadActivity('tarn.threads.created', 'Started 3 chats', started(others))
    .addReply(
      'Three workers are on it: the lamp is being deployed, the horn is being looked into, and the logs of 1911 tell us what to expect. I’ll report back with what they find.',
    )
}

/**
 * Pass the same `now` as to `createSampleHubProjectsAndChats`, so that the dates of both results
 * agree. The defaults are spread first, which lets the fields after them win.
 */
export function createSampleHubs(now: number): ProjectAgent[] {
  const at = (minutes: number) => new Date(now - minutes * MINUTE).toISOString()
  return hubs.map(({ key, name, icon, color, goal, minutesAgo, instructions, archived }) => ({
    ...newProjectAgentDefaults,
    agentKind: 'hub',
    projectId: projectId(key),
    coordinatorThreadId: chatId(key),
    coordinatorName: name,
    coordinatorModelSelection: model,
    workerRouting: { modelSelection: model, environment: 'local', runtimeMode: 'approval-required' },
    coordinatorIcon: icon,
    coordinatorColor: color,
    goal,
    archivedAt: archived ? at(minutesAgo) : null,
    linkedProjectIds: key === 'season' ? ['project-lighthouse', 'project-logbook'] : [],
    workerThreadIds: key === 'season' ? WORKERS.map(([threadId]) => threadId) : [],
    documents: [
      { logicalPath: AGENT_INSTRUCTIONS_PATH, content: instructions, revision: 1, updatedAt: at(60 * DAY) },
      ...(key === 'season'
        ? [
            {
              logicalPath: AGENT_NOTES_PATH,
              content: '# Decisions so far\n\n- The first ferry comes on a **Thursday**.\n',
              revision: 4,
              updatedAt: at(minutesAgo),
            },
          ]
        : []),
    ],
  }))
}

/** Creates the sample files in the hubs' libraries. */
export function writeSampleHubFiles(disk: DemoDisk): void {
  // Only the first hub gets files. If its library folder is already there, nothing is written, so
  // whatever has been changed or deleted inside it stays that way.
  const library = `${folderOf('season')}/library`
  if (disk.isFolder(library)) return
  disk.write(
    `${library}/ferry-plan.md`,
    '# The first ferry\n\n| Day | Arrives |\n| --- | --- |\n| Thu | 09:40 |\n',
  )
  disk.write(`${library}/measures/horn.csv`, 'day,seconds\n2024-03-01,4\n2024-03-08,6\n')
  disk.write(`${library}/pier-at-dusk.png`, createSunsetPng())
}
