// Looks at what automations watch, and tells whether there is something to run for.
import type { AutomationTask, TaskWatch, WatchSource } from '@tarn/shared/automations/task'
import { evaluateStatefulWatchDetector, type WatchDetectorState } from '@tarn/shared/automations/watchChanges'
import { evaluateAutomationFilterRules } from '@tarn/shared/automations/watchFilters'
import type { Clock } from '../clock.ts'
import type { Workspace } from '../workspace/workspace.ts'

export type WatchMemory = WatchDetectorState

interface Item {
  id: string
  name: string
  [field: string]: unknown
}

export interface Look {
  /** "irrelevant": something changed, and the task's filter let none of it through. */
  found: 'nothing' | 'change' | 'irrelevant'
  summary: string
  next: WatchMemory
}

export class Watches {
  private readonly workspace: Workspace
  private readonly clock: Clock

  constructor(workspace: Workspace, clock: Clock) {
    this.workspace = workspace
    this.clock = clock
  }

  /** What the task's own turns did is no news to it: it would start itself again for ever. */
  look(
    { watch, projectId }: AutomationTask,
    before: WatchMemory | undefined,
    ownTurns: ReadonlySet<string>,
  ): Look {
    const records = (watch?.sources ?? []).flatMap(source => this.read(source, projectId, ownTurns))
    const reading = evaluateStatefulWatchDetector({
      stateRule: watch?.state ?? { op: 'new_items' },
      ...(before && { prevState: before }),
      records,
      fingerprint: JSON.stringify(records),
      nowMs: this.clock.now(),
    })
    // The first look only learns what is there.
    if (!reading?.changed || !before)
      return { found: 'nothing', summary: '', next: reading?.nextState ?? before ?? {} }
    const changed = reading.records as Item[]
    const { matched } = evaluateAutomationFilterRules(watch?.eventFilter?.filter, changed)
    const relevant = matched.filter(item => sureness(watch?.eventFilter, item) >= leastSureness(watch))
    const summary = (relevant.length ? relevant : changed).map(({ name }) => name).join(', ')
    return { found: relevant.length ? 'change' : 'irrelevant', summary, next: reading.nextState }
  }

  private read(source: WatchSource, projectId: string, ownTurns: ReadonlySet<string>): Item[] {
    const { disk } = this.workspace
    switch (source.type) {
      case 'folder':
        return disk.isFolder(source.path)
          ? disk.files(source.path).map(name => {
              const bytes = disk.bytes(`${source.path}/${name}`)
              return { id: name, name, sizeBytes: bytes.length, text: bytes.toString('utf8') }
            })
          : []
      case 'tarn':
        return this.workspace
          .allThreads()
          .filter(thread => thread.projectId === projectId && thread.latestTurn?.completedAt)
          .filter(({ id }) => !source.threadId || source.threadId === id)
          .filter(
            ({ latestTurn, begunInTurnId = '' }) =>
              !ownTurns.has(latestTurn!.turnId) && !ownTurns.has(begunInTurnId),
          )
          .map(({ title, latestTurn }) => ({ id: latestTurn!.turnId, name: title, state: latestTurn!.state }))
      default:
        // The rest of the world stands still for this computer.
        return []
    }
  }
}

const leastSureness = (watch: TaskWatch | null | undefined) =>
  watch?.eventFilter?.classify ? (watch.eventFilter.classify.minConfidence ?? 0.8) : 0

/** This computer's classifier: what speaks of the same things is probably meant. */
function sureness(filter: TaskWatch['eventFilter'], item: Item): number {
  const wanted = filter?.classify?.fire.toLowerCase().match(/\p{L}{4,}/gu) ?? []
  const said = JSON.stringify(item).toLowerCase()
  return wanted.length === 0 || wanted.some(word => said.includes(word)) ? 0.95 : 0.2
}
