// What a Tarnbot is, keeps and knows, for the pages about it. The library and the documents are those of any agent's
// project, a hub's too.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { t } from '@/i18n'
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { isBusy } from '../adapter/rows'
import { pathFrom } from '../files/paths'
import { fileText } from '../files/shapes'
import { TarnRpcError } from '../link/failures'
import { tarnbotAutomations } from '../live/tasks'
import { ifAbsent, number, optional, or, record, text } from '../shapes/shapes'
import { DEFAULT_FACE } from '../tarnbots/faces'
import {
  documentListing,
  knowledgeDocuments,
  type LibraryItem,
  libraryItems,
  libraryListing,
  parseDocumentId,
} from '../tarnbots/libraryItems'
import { stateOf } from '../tarnbots/moduleState'
import { recordOf, textOf, timeOf } from '../tools/payload'
import { isUnread, type OrUnread, orUnread } from '../unread'
import { fenced } from '../words/fenced'
import { configOf, overviewOf, summaryOf } from './tarnbots'

export interface TarnbotProfile {
  name: string
  /** The key of its face, as the computer has it. */
  face: string
  /** A key of `TARNBOT_TONES`; null leaves the face in its own tone. */
  color: string | null
  paused: boolean
  /** "paused", "working", or the computer's own word. */
  state: string
  /** `next` is when the next one runs, in milliseconds. */
  tasks: OrUnread<{ total: number; enabled: number; next?: number }>
  /** How much lies at its root. */
  library: OrUnread<{ files: number }>
  computer: {
    host: string
    /** Where its workers work: "local" … */
    environment: string
    workers: number
    /** Empty when it is not known. */
    folder: string
  }
}

interface TarnbotLibrary {
  /** The library's folder on the computer; empty when that is not told. */
  root: string
  files: LibraryItem[]
  notes: OrUnread<LibraryItem[]>
}

export interface TarnbotDocument {
  title: string
  kind: 'markdown'
  body: string
  /** Where its relative names begin, for a file. */
  folder?: string
}

/** What the user can edit of a Tarnbot. */
export type TarnbotFile = 'soul' | 'memory'

export const TARNBOT_FILES: ReadonlyMap<string, string> = new Map<TarnbotFile, string>([
  ['soul', 'instructions.md'],
  ['memory', 'notes.md'],
])
const SOUL = 'instructions.md'

/** A text that can't be read must not pass for an empty one: that could be saved over it. */
const readReply = record({
  document: record({ content: ifAbsent(text, '') }),
  head: record({ revision: number }),
})
const writeReply = or(
  record({ head: optional(record({ revision: optional(number) })), revision: optional(number) }),
  {},
)
const note = record({ document: record({ content: or(text, '') }) })
const sentText = record({ contents: or(fileText, '') })

interface OfTarnbot {
  tarnbotId: string
}

export const tarnbotFilesModule = {
  methods: {
    async 'tarnbot.profile'(computer: Computer, { tarnbotId }: OfTarnbot): Promise<TarnbotProfile> {
      const known = summaryOf(computer, tarnbotId)
      const [summary, overview, tasks, library] = await Promise.all([
        known,
        // That the Tarnbot is gone tells more than what it can't answer for that reason.
        overviewOf(computer, tarnbotId).catch(async failure => {
          await known
          throw failure
        }),
        orUnread(computer.live.tasks.read().then(({ tasks }) => tasks)),
        orUnread(listLibrary(computer, tarnbotId).then(({ entries }) => ({ files: entries.length }))),
      ])
      const config = configOf(overview)
      const thread = computer.live.threads.get(config.coordinatorThreadId ?? '')
      const paused = !!config.pausedAt
      const busy = thread !== undefined && isBusy(thread, computer.phone.clock.now())
      return {
        name: config.coordinatorName,
        face: config.coordinatorIcon || DEFAULT_FACE,
        color: config.coordinatorColor || null,
        paused,
        state: paused ? 'paused' : busy ? 'working' : overview.coordinatorStatus,
        tasks: isUnread(tasks) ? tasks : inShort(tarnbotAutomations(tasks, summary)),
        library,
        computer: {
          host: computer.hostName,
          environment: textOf(recordOf(config.workerRouting).environment) ?? 'local',
          workers: overview.workers.filter(({ settledAt }) => !settledAt).length,
          folder: computer.live.projects.get(tarnbotId)?.workspaceRoot ?? '',
        },
      }
    },

    /** `hash` goes back with "tarnbot.saveFile". */
    async 'tarnbot.file'(
      computer: Computer,
      { tarnbotId: projectId, file }: OfTarnbot & { file: TarnbotFile },
    ): Promise<{ text: string; hash: string }> {
      const logicalPath = TARNBOT_FILES.get(file) ?? SOUL
      try {
        const { document, head } = await computer.ask(
          'projectAgent.readDocument',
          { projectId, logicalPath },
          readReply,
        )
        return { text: document.content, hash: String(head.revision) }
      } catch (failure) {
        // A Tarnbot begins without notes.
        if (logicalPath === SOUL || (await isThere(computer, projectId, logicalPath))) throw failure
        return { text: '', hash: '0' }
      }
    },

    async 'tarnbot.saveFile'(
      computer: Computer,
      {
        tarnbotId: projectId,
        file,
        text: content = '',
        expectedHash = '',
      }: OfTarnbot & { file: TarnbotFile; text: string; expectedHash: string },
      requestId: string,
    ): Promise<{ hash: string }> {
      const expectedRevision = Number(expectedHash) || 0
      const logicalPath = TARNBOT_FILES.get(file) ?? SOUL
      const change = { requestId, projectId, logicalPath, expectedRevision, content }
      const { head, revision } = await computer.make('projectAgent.writeDocument', change, writeReply)
      stateOf(computer).agents.changed()
      return { hash: String(head?.revision ?? revision ?? expectedRevision + 1) }
    },

    /** Notes come only with the root of the library. */
    async 'tarnbot.library'(
      computer: Computer,
      { tarnbotId: projectId, path = '' }: OfTarnbot & { path?: string },
    ): Promise<TarnbotLibrary> {
      const [{ root, entries }, listed] = await Promise.all([
        listLibrary(computer, projectId, path),
        path ? { documents: [] } : orUnread(documentsOf(computer, projectId)),
      ])
      const notes = isUnread(listed) ? listed : knowledgeDocuments(projectId, listed.documents)
      return { root, files: libraryItems(projectId, entries), notes }
    },

    async 'tarnbot.document'(
      computer: Computer,
      { documentId }: { documentId: string },
    ): Promise<TarnbotDocument> {
      const { source, projectId, path } = parseDocumentId(documentId) ?? unreadable()
      // Ids come with links too, and must not lead out of what the agent keeps.
      if (path.split(/[\\/]/).includes('..')) unreadable()
      const title = path.slice(path.lastIndexOf('/') + 1)
      if (source === 'doc') {
        const question = { projectId, logicalPath: path }
        const { document } = await computer.ask('projectAgent.readDocument', question, note)
        return { title, kind: 'markdown', body: document.content }
      }
      const { root } = await listLibrary(computer, projectId)
      if (!root) unreadable()
      const question = { cwd: root, relativePath: path }
      const { contents } = await computer.ask('projects.readFile', question, sentText)
      const isReadable = /\.(?:md|markdown|txt)$/i.test(title)
      const folder = pathFrom(root, `${path}/..`)
      return { title, kind: 'markdown', body: isReadable ? contents : fenced(contents), folder }
    },
  },
} satisfies FeatureModule

function listLibrary(computer: Computer, projectId: string, relativePath = '') {
  const question = { projectId, ...(relativePath && { relativePath }) }
  return computer.ask('projectAgent.library.list', question, libraryListing)
}

function documentsOf(computer: Computer, projectId: string) {
  return computer.ask('projectAgent.listDocuments', { projectId }, documentListing)
}

/** For a document that couldn't be read. The computer refuses one that was never written as it refuses any other. */
export async function isThere(computer: Computer, projectId: string, path: string): Promise<boolean> {
  const { documents } = await documentsOf(computer, projectId)
  return documents.some(({ logicalPath }) => logicalPath === path)
}

function inShort(tasks: readonly AutomationTask[]) {
  const enabled = tasks.filter(task => task.enabled)
  const runs = enabled.map(({ nextRunAt }) => timeOf(nextRunAt)).filter(at => at > 0)
  return { total: tasks.length, enabled: enabled.length, ...(runs.length > 0 && { next: Math.min(...runs) }) }
}

function unreadable(): never {
  throw new TarnRpcError(t('This document can’t be opened on the phone.'))
}
