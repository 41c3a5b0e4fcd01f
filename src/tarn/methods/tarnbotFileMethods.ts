// Methods for the pages about a Tarnbot: its profile, the files that the user can edit, its library and its documents.
// The library and the documents work for hubs, too.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { t } from '@/i18n'
import type { ComputerClient } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { isBusy } from '../adapter/listedProjectsAndChats'
import { fileViewer } from '../files/fileKind'
import type { MediaFile } from '../files/mediaRef'
import { joinPath, resolvePath } from '../files/paths'
import { TarnRpcError } from '../link/requestErrors'
import { listedTasks } from '../live/automationTasks'
import { ifAbsent, number, optional, or, record, text } from '../shapes/shapes'
import {
  documentListingShape,
  knowledgeDocuments,
  type LibraryItem,
  libraryItems,
  libraryListingShape,
  parseDocumentId,
} from '../tarnbots/agentLibrary'
import { DEFAULT_FACE } from '../tarnbots/tarnbotAvatarsAndColors'
import { stateOf } from '../tarnbots/tarnbotStateByComputer'
import { asText, parseIsoTime, recordOrEmpty } from '../tools/payloadValues'
import { catchAsUnavailable, isUnavailable, type OrUnavailable } from '../unavailableResponseParts'
import { textFileToMarkdown } from '../words/textFileToMarkdown'
import { configOf, overviewOf, summaryOf } from './tarnbotMethods'
import { readText } from './textFileMethods'

export interface TarnbotProfile {
  name: string
  /** Key of the Tarnbot's avatar, as stored on the computer. */
  face: string
  /** A key of `TARNBOT_TONES`. If null, the avatar keeps its own color. */
  color: string | null
  paused: boolean
  /** "paused", "working", or another state that the computer reports. */
  state: string
  /** `next` is the time of the next run, in milliseconds. */
  tasks: OrUnavailable<{ total: number; enabled: number; next?: number }>
  /** Number of files and folders at the top level of the library. */
  library: OrUnavailable<{ files: number }>
  computer: {
    host: string
    /** Where the Tarnbot's workers run, for example "local". */
    environment: string
    workers: number
    /** Empty if unknown. */
    folder: string
  }
}

interface TarnbotLibrary {
  /** The library's folder on the computer; empty if the computer doesn't report it. */
  root: string
  files: LibraryItem[]
  notes: OrUnavailable<LibraryItem[]>
}

export interface TarnbotDocument {
  title: string
  kind: 'markdown'
  body: string
  /** For a text file, the folder to which its relative links refer. */
  folder?: string
  /** For a text file that is longer than the computer sends. `body` has only its beginning. */
  truncated?: boolean
  /** Set if the document isn't a text file. `body` is then empty. */
  file?: MediaFile
}

/** The files of a Tarnbot that the user can edit. */
export type TarnbotFileKind = 'soul' | 'memory'

export const TARNBOT_FILES: ReadonlyMap<string, string> = new Map<TarnbotFileKind, string>([
  ['soul', 'instructions.md'],
  ['memory', 'notes.md'],
])
const INSTRUCTIONS_FILE = 'instructions.md'

/** An unreadable document must cause an error. If it were shown as empty, the user could overwrite it. */
const readResponse = record({
  document: record({ content: ifAbsent(text, '') }),
  head: record({ revision: number }),
})
const writeResponse = or(
  record({ head: optional(record({ revision: optional(number) })), revision: optional(number) }),
  {},
)
const noteResponse = record({ document: record({ content: or(text, '') }) })

interface TarnbotParams {
  tarnbotId: string
}

export const tarnbotFilesModule = {
  methods: {
    async 'tarnbot.profile'(computer: ComputerClient, { tarnbotId }: TarnbotParams): Promise<TarnbotProfile> {
      const summaryRequest = summaryOf(computer, tarnbotId)
      const [summary, overview, tasks, library] = await Promise.all([
        summaryRequest,
        // If the Tarnbot no longer exists, `summaryRequest` fails with a clearer error. Wait for it first.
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
      const busy = thread !== undefined && isBusy(thread, computer.phone)
      return {
        name: config.coordinatorName,
        face: config.coordinatorIcon || DEFAULT_FACE,
        color: config.coordinatorColor || null,
        paused,
        state: paused ? 'paused' : busy ? 'working' : overview.coordinatorStatus,
        tasks: isUnavailable(tasks) ? tasks : summarizeTasks(listedTasks({ tasks }, summary)),
        library,
        computer: {
          host: computer.hostName,
          environment: asText(recordOrEmpty(config.workerRouting).environment) ?? 'local',
          workers: overview.workers.filter(({ settledAt }) => !settledAt).length,
          folder: computer.live.projects.get(tarnbotId)?.workspaceRoot ?? '',
        },
      }
    },

    /**
     * Reads a file that the user can edit. `hash` is the file's revision. Pass it back to "tarnbot.saveFile", so that
     * conflicting changes are detected.
     */
    async 'tarnbot.file'(
      computer: ComputerClient,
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
        // Return an empty text if the notes were never written, as for a new Tarnbot.
        if (
          logicalPath === INSTRUCTIONS_FILE ||
          (await doesProjectDocumentExist(computer, projectId, logicalPath))
        )
          throw failure
        return { text: '', hash: '0' }
      }
    },

    async 'tarnbot.saveFile'(
      computer: ComputerClient,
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

    /** Lists a folder of the library. If `path` is empty, this is the top level, and the notes are included as well. */
    async 'tarnbot.library'(
      computer: ComputerClient,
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
      computer: ComputerClient,
      { documentId }: { documentId: string },
    ): Promise<TarnbotDocument> {
      const { source, projectId, path } = parseDocumentId(documentId) ?? throwCannotOpen()
      // Ids may also come from links, and must not lead outside of the agent's own files.
      if (path.split(/[\\/]/).includes('..')) throwCannotOpen()
      const title = path.slice(path.lastIndexOf('/') + 1)
      if (source === 'doc') {
        const payload = { projectId, logicalPath: path }
        const { document } = await computer.query('projectAgent.readDocument', payload, noteResponse)
        return { title, kind: 'markdown', body: document.content }
      }
      const { root } = await listLibrary(computer, projectId)
      if (!root) throwCannotOpen()
      const content = await readText(computer, { cwd: root, relativePath: path }, path)
      if (fileViewer(content.kind) !== 'code') {
        const file = { id: documentId, name: title, ref: { path: joinPath(root, path) } }
        return { title, kind: 'markdown', body: '', file }
      }
      const folder = resolvePath(root, `${path}/..`)
      const body = textFileToMarkdown(title, content.text)
      return { title, kind: 'markdown', body, folder, truncated: content.truncated }
    },
  },
} satisfies FeatureModule

function listLibrary(computer: ComputerClient, projectId: string, relativePath = '') {
  const payload = { projectId, ...(relativePath && { relativePath }) }
  return computer.query('projectAgent.library.list', payload, libraryListingShape)
}

function listDocuments(computer: ComputerClient, projectId: string) {
  return computer.query('projectAgent.listDocuments', { projectId }, documentListingShape)
}

/**
 * Whether the document has ever been written. Call this after a failed read, because the computer's error doesn't say
 * why it failed.
 */
export async function doesProjectDocumentExist(
  computer: ComputerClient,
  projectId: string,
  documentPath: string,
): Promise<boolean> {
  const { documents } = await listDocuments(computer, projectId)
  return documents.some(({ logicalPath }) => logicalPath === documentPath)
}

function summarizeTasks(tasks: readonly AutomationTask[]) {
  const enabled = tasks.filter(task => task.enabled)
  const nextRunTimes = enabled.map(({ nextRunAt }) => parseIsoTime(nextRunAt)).filter(at => at > 0)
  return {
    total: tasks.length,
    enabled: enabled.length,
    ...(nextRunTimes.length > 0 && { next: Math.min(...nextRunTimes) }),
  }
}

function throwCannotOpen(): never {
  throw new TarnRpcError(t('This document can’t be opened on the phone.'))
}
