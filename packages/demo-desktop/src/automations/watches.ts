// Looks at what automations watch, and tells what is new there.
import type { AutomationTask, WatchSource } from '@tarn/shared/automations/task'
import type { Workspace } from '../workspace/workspace.ts'

export interface WatchMemory {
  seenKeys?: string[]
}

type Item = Record<string, unknown> & { id: string; title: string }

export interface Look {
  /** "irrelevant": something changed, and the task's filter let none of it through. */
  found: 'nothing' | 'change' | 'irrelevant'
  summary: string
  next: WatchMemory
}

export class Watches {
  private readonly workspace: Workspace

  constructor(workspace: Workspace) {
    this.workspace = workspace
  }

  look({ watch, projectId }: AutomationTask, before: WatchMemory | undefined): Look {
    const items = (watch?.sources ?? []).flatMap(source => this.read(source, projectId))
    const seen = new Set(before?.seenKeys)
    const fresh = items.filter(({ id }) => !seen.has(id))
    const next = { seenKeys: items.map(({ id }) => id) }
    const summary = fresh.map(({ title }) => title).join(', ')
    return { found: before && fresh.length > 0 ? 'change' : 'nothing', summary, next }
  }

  private read(source: WatchSource, projectId: string): Item[] {
    const { disk } = this.workspace
    switch (source.type) {
      case 'folder':
        return disk.isFolder(source.path)
          ? disk.files(source.path).map(path => ({ id: path, title: path, name: path }))
          : []
      case 'tarn':
        return this.workspace
          .allThreads()
          .filter(thread => thread.projectId === projectId && thread.latestTurn?.completedAt)
          .filter(({ id }) => !source.threadId || source.threadId === id)
          .map(({ title, latestTurn }) => ({ id: latestTurn!.turnId, title, state: latestTurn!.state }))
      default:
        // The rest of the world stands still on this computer.
        return []
    }
  }
}
