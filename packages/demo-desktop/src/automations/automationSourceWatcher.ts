// Checks the sources that automations watch, and decides whether there is a reason to run.
import type { AutomationTask, TaskWatch, WatchSource } from '@tarn/shared/automations/task'
import { evaluateStatefulWatchDetector, type WatchDetectorState } from '@tarn/shared/automations/watchChanges'
import { evaluateAutomationFilterRules } from '@tarn/shared/automations/watchFilters'
import type { Clock } from '../clock.ts'
import type { DesktopWorkspace } from '../workspace/desktopWorkspace.ts'

export type WatchedSourceState = WatchDetectorState

interface WatchedItem {
  id: string
  name: string
  [field: string]: unknown
}

export interface AutomationSourceCheckResult {
  /** "irrelevant" means that something has changed, but no change passes the task's filter. */
  outcome: 'nothing' | 'change' | 'irrelevant'
  summary: string
  nextState: WatchedSourceState
}

export class AutomationSourceWatcher {
  private readonly workspace: DesktopWorkspace
  private readonly clock: Clock

  constructor(workspace: DesktopWorkspace, clock: Clock) {
    this.workspace = workspace
    this.clock = clock
  }

  /**
   * Compares the task's sources with their state at the last check (`previousState`). Ignores the task's own turns, and
   * those of workers that it started, because they would trigger the task again and again.
   */
  check(
    { watch, projectId }: AutomationTask,
    previousState: WatchedSourceState | undefined,
    ownTurnIds: ReadonlySet<string>,
  ): AutomationSourceCheckResult {
    const records = (watch?.sources ?? []).flatMap(source =>
      this.readWatchedItems(source, projectId, ownTurnIds),
    )
    const detected = evaluateStatefulWatchDetector({
      stateRule: watch?.state ?? { op: 'new_items' },
      ...(previousState && { prevState: previousState }),
      records,
      fingerprint: JSON.stringify(records),
      nowMs: this.clock.now(),
    })
    // The first check has nothing to compare with, so it only records the current state.
    if (!detected?.changed || !previousState)
      return { outcome: 'nothing', summary: '', nextState: detected?.nextState ?? previousState ?? {} }
    const changed = detected.records as WatchedItem[]
    const { matched } = evaluateAutomationFilterRules(watch?.eventFilter?.filter, changed)
    const relevant = matched.filter(
      item => matchConfidence(watch?.eventFilter, item) >= requiredConfidence(watch),
    )
    const summary = (relevant.length ? relevant : changed).map(({ name }) => name).join(', ')
    return { outcome: relevant.length ? 'change' : 'irrelevant', summary, nextState: detected.nextState }
  }

  private readWatchedItems(
    source: WatchSource,
    projectId: string,
    ownTurnIds: ReadonlySet<string>,
  ): WatchedItem[] {
    switch (source.type) {
      case 'folder':
        return this.readFolder(source.path)
      case 'tarn':
        return this.workspace
          .allThreads()
          .filter(thread => thread.projectId === projectId && thread.latestTurn?.completedAt)
          .filter(({ id }) => !source.threadId || source.threadId === id)
          .filter(
            ({ latestTurn, begunInTurnId = '' }) =>
              !ownTurnIds.has(latestTurn!.turnId) && !ownTurnIds.has(begunInTurnId),
          )
          .map(({ title, latestTurn }) => ({ id: latestTurn!.turnId, name: title, state: latestTurn!.state }))
      default:
        // Other sources, such as web pages, never change on this desktop.
        return []
    }
  }

  /** Returns an empty list if the folder can't be read, for example because it isn't in the demo's home folder. */
  private readFolder(folder: string): WatchedItem[] {
    const { disk } = this.workspace
    try {
      return disk.listFilesRecursively(folder).map(name => {
        const bytes = disk.readBytes(`${folder}/${name}`)
        return { id: name, name, sizeBytes: bytes.length, text: bytes.toString('utf8') }
      })
    } catch {
      return []
    }
  }
}

const requiredConfidence = (watch: TaskWatch | null | undefined) =>
  watch?.eventFilter?.classify ? (watch.eventFilter.classify.minConfidence ?? 0.8) : 0

/**
 * Imitates a classifier. Its confidence is high if the item contains any word of the condition with at least four
 * letters. Chinese has no spaces between words, so any two adjacent Chinese characters count as a word.
 */
function matchConfidence(filter: TaskWatch['eventFilter'], item: WatchedItem): number {
  const condition = filter?.classify?.fire.toLowerCase() ?? ''
  const chineseWords = condition.matchAll(/(?=(\p{Script=Han}{2}))/gu).map(([, pair]) => pair!)
  const keywords = [...(condition.match(/[^\P{L}\p{Script=Han}]{4,}/gu) ?? []), ...chineseWords]
  const itemText = JSON.stringify(item).toLowerCase()
  return keywords.length === 0 || keywords.some(word => itemText.includes(word)) ? 0.95 : 0.2
}
