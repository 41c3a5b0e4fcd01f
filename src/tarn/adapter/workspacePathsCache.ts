// Folders on the computer: the home folder, and the one for chats outside of the user's own projects.

import { CHAT_HOME_TITLE, type WorkspacePaths } from '../projects/chatHomeProject'
import {
  type ChatHomeResolverDependencies,
  chatHomeResolver,
  createPollUntilFound,
} from '../projects/chatHomeProjectResolver'
import { nullable, record, text } from '../shapes/shapes'
import type { ComputerClient } from './computerClient'

const configShape = record({ homeDir: nullable(text), chatWorkspaceRoot: nullable(text) })

const RETRY_MS = 60_000

export class WorkspacePathsCache {
  /** Null until the computer has reported its home folder. */
  paths: WorkspacePaths | null = null
  /**
   * Returns the id of the "Home" project, which is for new chats outside of the user's own projects. Creates it if it
   * doesn't exist yet.
   */
  readonly chatHome: () => Promise<string>
  private pendingRead: Promise<WorkspacePaths> | null = null
  private readForListsAt = 0
  private readonly computer: ComputerClient

  constructor(computer: ComputerClient) {
    this.computer = computer
    this.chatHome = chatHomeResolver(chatHomeBindings(computer))
  }

  readPaths(): Promise<WorkspacePaths> {
    if (this.paths) return Promise.resolve(this.paths)
    this.pendingRead ??= this.fetchPaths().finally(() => {
      this.pendingRead = null
    })
    return this.pendingRead
  }

  /** Reads the paths at most once a minute, and never rejects, because lists also work without the paths. */
  async loadPathsIfMissing(): Promise<void> {
    const now = this.computer.phone.clock.now()
    if (this.paths || now - this.readForListsAt <= RETRY_MS) return
    this.readForListsAt = now
    await this.readPaths().catch(() => null)
  }

  private async fetchPaths(): Promise<WorkspacePaths> {
    const { homeDir = null, chatWorkspaceRoot = null } = await this.computer.query(
      'server.getConfig',
      {},
      configShape,
    )
    const paths = { homeDir, chatWorkspaceRoot }
    if (paths.homeDir) this.paths = paths
    return paths
  }
}

function chatHomeBindings(computer: ComputerClient): ChatHomeResolverDependencies {
  return {
    ready: () => computer.live.whenShellReady(),
    projects: () => computer.live.projects.values(),
    threads: () => computer.live.threads.values(),
    paths: () => computer.workspacePaths(),
    newId: () => computer.phone.newId(),
    create: home => computer.dispatch({ type: 'project.create', ...home }),
    markChat: projectId =>
      computer.dispatch({ type: 'project.meta.update', projectId, kind: 'chat', title: CHAT_HOME_TITLE }),
    appears: createPollUntilFound(computer.phone.clock),
  }
}
