// Where things are on the computer: the home folder, the folder for chats, and the project that holds chats
// without a project.

import { CHAT_HOME_TITLE, type WorkspacePaths } from '../projects/chatHome'
import { appearsSoon, type ChatHomeBindings, chatHomeResolver } from '../projects/chatHomeResolver'
import { recordOf } from '../tools/payload'
import type { TarnAdapter } from './tarnAdapter'

const ASK_AGAIN_MS = 60_000

export class Places {
  /** Null until the computer told its home folder. */
  paths: WorkspacePaths | null = null
  /** The id of the project for chats without one; it is made when there is none. */
  readonly chatHome: () => Promise<string>
  private reading: Promise<WorkspacePaths> | null = null
  private listsAskedAt = 0
  private readonly adapter: TarnAdapter

  constructor(adapter: TarnAdapter) {
    this.adapter = adapter
    this.chatHome = chatHomeResolver(chatHomeBindings(adapter))
  }

  read(): Promise<WorkspacePaths> {
    if (this.paths) return Promise.resolve(this.paths)
    this.reading ??= this.ask().finally(() => {
      this.reading = null
    })
    return this.reading
  }

  /** For lists, which do without: they wait at most once a minute, and never fail for it. */
  async readForLists(): Promise<void> {
    const now = this.adapter.phone.clock.now()
    if (this.paths || now - this.listsAskedAt <= ASK_AGAIN_MS) return
    this.listsAskedAt = now
    await this.read().catch(() => null)
  }

  private async ask(): Promise<WorkspacePaths> {
    const config = recordOf(await this.adapter.link.request('server.getConfig', {}))
    const paths = { homeDir: folder(config.homeDir), chatWorkspaceRoot: folder(config.chatWorkspaceRoot) }
    if (paths.homeDir) this.paths = paths
    return paths
  }
}

const folder = (value: unknown) => (typeof value === 'string' ? value : null)

function chatHomeBindings(adapter: TarnAdapter): ChatHomeBindings {
  return {
    ready: () => adapter.live.whenShellReady(),
    projects: () => adapter.live.projects.values(),
    threads: () => adapter.live.threads.values(),
    paths: () => adapter.workspacePaths(),
    newId: () => adapter.phone.newId(),
    create: home => adapter.dispatch({ type: 'project.create', ...home }),
    markChat: projectId =>
      adapter.dispatch({ type: 'project.meta.update', projectId, kind: 'chat', title: CHAT_HOME_TITLE }),
    appears: appearsSoon(adapter.phone.clock),
  }
}
