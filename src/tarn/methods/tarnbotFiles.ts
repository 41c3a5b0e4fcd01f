// What a Tarnbot is, keeps and knows, for the pages about it. The library and the documents are those of any agent's
// project, a hub's too.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { t } from '@/i18n'
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { isBusy } from '../adapter/rows'
import { resolvePath } from '../files/paths'
import { fileTextShape } from '../files/shapes'
import { TarnRpcError } from '../link/failures'
import { tarnbotAutomations } from '../live/tasks'
import { ifAbsent, number, optional, or, record, text } from '../shapes/shapes'
import {
  documentListingShape,
  knowledgeDocuments,
  type LibraryItem,
  libraryItems,
  libraryListingShape,
  parseDocumentId,
} from '../tarnbots/libraryItems'
import { DEFAULT_FACE } from '../tarnbots/tarnbotFaces'
import { stateOf } from '../tarnbots/tarnbotModuleState'
import { asRecord, asText, parseIsoTime } from '../tools/payloadValues'
import { catchAsUnavailable, isUnavailable, type OrUnavailable } from '../unavailableParts'
import { toCodeBlock } from '../words/toCodeBlock'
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
  tasks: OrUnavailable<{ total: number; enabled: number; next?: number }>
  /** How much lies at its root. */
  library: OrUnavailable<{ files: number }>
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
  notes: OrUnavailable<LibraryItem[]>
}

export interface TarnbotDocument {
  title: string
  kind: 'markdown'
  body: string
  /** Where its relative names begin, for a file. */
  folder?: string
}

/** What the user can edit of a Tarnbot. */
export type TarnbotFileKind = 'soul' | 'memory'

export const TARNBOT_FILES: ReadonlyMap<string, string> = new Map<TarnbotFileKind, string>([
  ['soul', 'instructions.md'],
  ['memory', 'notes.md'],
])
const INSTRUCTIONS_FILE = 'instructions.md'

/** A text that can't be read must not pass for an empty one: that could be saved over it. */
const readResponse = record({
  document: record({ content: ifAbsent(text, '') }),
  head: record({ revision: number }),
})
const writeResponse = or(
  record({ head: optional(record({ revision: optional(number) })), revision: optional(number) }),
  {},
)
const noteResponse = record({ document: record({ content: or(text, '') }) })
const fileResponse = record({ contents: or(fileTextShape, '') })

interface TarnbotParams {
  tarnbotId: string
}

export const tarnbotFilesModule = {
  methods: {
    async 'tarnbot.profile'(computer: Computer, { tarnbotId }: TarnbotParams): Promise<TarnbotProfile> {
      const summaryRequest = summaryOf(computer, tarnbotId)
      const [summary, overview, tasks, library] = await Promise.all([
        summaryRequest,
        // That the Tarnbot is gone tells more than what it can't answer for that reason.
        overviewOf(computer, tarnbotId).catch(async failure => {
          await summaryRequest
          throw failure
        }),
        catchAsUnavailable(computer.live.tasks.fetchState().then(({ tasks }) => tasks)),
        catchAsUnavailable(
          listLibrary(computer, tarnbotId).then(({ entries }) => ({ files: entries.length })),
        ),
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
        tasks: isUnavailable(tasks) ? tasks : summarizeTasks(tarnbotAutomations(tasks, summary)),
        library,
        computer: {
          host: computer.hostName,
          environment: asText(asRecord(config.workerRouting).environment) ?? 'local',
          workers: overview.workers.filter(({ settledAt }) => !settledAt).length,
          folder: computer.live.projects.get(tarnbotId)?.workspaceRoot ?? '',
        },
      }
    },

    /** `hash` goes back with "tarnbot.saveFile". */
    async 'tarnbot.file'(
      computer: Computer,
      { tarnbotId: projectId, file }: TarnbotParams & { file: TarnbotFileKind },
    ): Promise<{ text: string; hash: string }> {
      const logicalPath = TARNBOT_FILES.get(file) ?? INSTRUCTIONS_FILE
      try {
        const { document, head } = await computer.query(
          'projectAgent.readDocument',
          { projectId, logicalPath },
          readResponse,
        )
        return { text: document.content, hash: String(head.revision) }
      } catch (failure) {
        // A Tarnbot begins without notes.
        if (
          logicalPath === INSTRUCTIONS_FILE ||
          (await doesProjectDocumentExist(computer, projectId, logicalPath))
        )
          throw failure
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
      }: TarnbotParams & { file: TarnbotFileKind; text: string; expectedHash: string },
      requestId: string,
    ): Promise<{ hash: string }> {
      const expectedRevision = Number(expectedHash) || 0
      const logicalPath = TARNBOT_FILES.get(file) ?? INSTRUCTIONS_FILE
      const change = { requestId, projectId, logicalPath, expectedRevision, content }
      const { head, revision } = await computer.sendWithRetry(
        'projectAgent.writeDocument',
        change,
        writeResponse,
      )
      stateOf(computer).agents.invalidateCache()
      return { hash: String(head?.revision ?? revision ?? expectedRevision + 1) }
    },

    /** Notes come only with the root of the library. */
    async 'tarnbot.library'(
      computer: Computer,
      { tarnbotId: projectId, path = '' }: TarnbotParams & { path?: string },
    ): Promise<TarnbotLibrary> {
      const [{ root, entries }, documents] = await Promise.all([
        listLibrary(computer, projectId, path),
        path ? { documents: [] } : catchAsUnavailable(listDocuments(computer, projectId)),
      ])
      const notes = isUnavailable(documents) ? documents : knowledgeDocuments(projectId, documents.documents)
      return { root, files: libraryItems(projectId, entries), notes }
    },

    async 'tarnbot.document'(
      computer: Computer,
      { documentId }: { documentId: string },
    ): Promise<TarnbotDocument> {
      const { source, projectId, path } = parseDocumentId(documentId) ?? throwCannotOpen()
      // Ids come with links too, and must not lead out of what the agent keeps.
      if (path.split(/[\\/]/).includes('..')) throwCannotOpen()
      const title = path.slice(path.lastIndexOf('/') + 1)
      if (source === 'doc') {
        const payload = { projectId, logicalPath: path }
        const { document } = await computer.query('projectAgent.readDocument', payload, noteResponse)
        return { title, kind: 'markdown', body: document.content }
      }
      const { root } = await listLibrary(computer, projectId)
      if (!root) throwCannotOpen()
      const payload = { cwd: root, relativePath: path }
      const { contents } = await computer.query('projects.readFile', payload, fileResponse)
      const isReadable = /\.(?:md|markdown|txt)$/i.test(title)
      const folder = resolvePath(root, `${path}/..`)
      return { title, kind: 'markdown', body: isReadable ? contents : toCodeBlock(contents), folder }
    },
  },
} satisfies FeatureModule

function listLibrary(computer: Computer, projectId: string, relativePath = '') {
  const payload = { projectId, ...(relativePath && { relativePath }) }
  return computer.query('projectAgent.library.list', payload, libraryListingShape)
}

function listDocuments(computer: Computer, projectId: string) {
  return computer.query('projectAgent.listDocuments', { projectId }, documentListingShape)
}

/** For a document that couldn't be read. The computer refuses one that was never written as it refuses any other. */
export async function doesProjectDocumentExist(
  computer: Computer,
  projectId: string,
  documentPath: string,
): Promise<boolean> {
  const { documents } = await listDocuments(computer, projectId)
  return documents.some(({ logicalPath }) => logicalPath === documentPath)
}

function summarizeTasks(tasks: readonly AutomationTask[]) {
  const enabled = tasks.filter(task => task.enabled)
  const runs = enabled.map(({ nextRunAt }) => parseIsoTime(nextRunAt)).filter(at => at > 0)
  return { total: tasks.length, enabled: enabled.length, ...(runs.length > 0 && { next: Math.min(...runs) }) }
}

function throwCannotOpen(): never {
  throw new TarnRpcError(t('This document can’t be opened on the phone.'))
}
