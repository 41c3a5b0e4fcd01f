// Changes to Tarnbots, which show at once.
import type { Tarnbot, TarnbotChanges } from '@/tarn/adapter/records'
import { structuralEqual } from '@/tarn/structuralEqual'
import { tarnbotInk } from '@/tarn/tarnbots/faces'
import type { WorkspaceCore } from './workspaceCore'

type Shown = Pick<Tarnbot, 'name' | 'mascot' | 'color' | 'projectIds'>

/** What the user chose, and what the computer said before: the choice stands until it says something else. */
interface Edits {
  value: Partial<Shown>
  from: Partial<Shown>
}

export class TarnbotEdits {
  private readonly edits = new Map<string, Edits>()
  /** The newest of each Tarnbot that is under way. */
  private readonly updates = new Map<string, Promise<unknown>>()
  /** Tarnbots whose edits the computer had taken before the link was lost. */
  private readonly old = new Set<string>()
  private readonly core: WorkspaceCore
  private readonly changed: () => void

  constructor(core: WorkspaceCore, changed: () => void) {
    this.core = core
    this.changed = changed
  }

  readonly edited = (tarnbot: Tarnbot): Tarnbot => {
    const edits = this.edits.get(tarnbot.id)
    if (!edits) return tarnbot
    const standing = Object.entries(edits.value).filter(([field]) =>
      structuralEqual(Reflect.get(tarnbot, field), Reflect.get(edits.from, field)),
    )
    const value = Object.fromEntries(standing)
    this.edits.set(tarnbot.id, { ...edits, value })
    return standing.length > 0 ? { ...tarnbot, ...value } : tarnbot
  }

  /** What the computer tells anew holds them, unless they were changed there since. */
  forgetOld(catalogIsCurrent: boolean): void {
    for (const id of this.edits.keys()) {
      if (this.updates.has(id)) this.old.delete(id)
      else if (!catalogIsCurrent) this.old.add(id)
      else if (this.old.delete(id)) this.edits.delete(id)
    }
  }

  async edit(tarnbot: Tarnbot, changes: TarnbotChanges): Promise<void> {
    const { id } = tarnbot
    const value = this.show(tarnbot, changes)
    const update = this.core.command('tarnbot.update', { tarnbotId: id, ...changes })
    this.updates.set(id, update)
    try {
      await update
    } catch (failure) {
      this.takeBack(id, value)
      throw failure
    } finally {
      if (this.updates.get(id) === update) this.updates.delete(id)
    }
    this.core.connection.value().refresh()
  }

  private show(tarnbot: Tarnbot, { name, mascot, color, addProject, removeProject }: TarnbotChanges) {
    const earlier = this.edits.get(tarnbot.id)
    const value: Partial<Shown> = {
      ...(name !== undefined && { name: name.trim() }),
      ...(mascot !== undefined && { mascot }),
      ...inkAfter(tarnbot, mascot, color),
    }
    if (addProject || removeProject) {
      const projectIds = (earlier?.value.projectIds ?? tarnbot.projectIds).filter(id => id !== removeProject)
      if (addProject && !projectIds.includes(addProject)) projectIds.push(addProject)
      value.projectIds = projectIds
    }
    // Not from the row that was edited: that may show an earlier edit already.
    const { tarnbots } = this.core.connection.value().catalog
    const reported = tarnbots.find(({ id }) => id === tarnbot.id) ?? tarnbot
    const said = Object.fromEntries(Object.keys(value).map(field => [field, Reflect.get(reported, field)]))
    this.edits.set(tarnbot.id, {
      value: { ...earlier?.value, ...value },
      from: { ...earlier?.from, ...said },
    })
    this.changed()
    return value
  }

  /** Leaves alone what a later edit has put in its place. */
  private takeBack(id: string, value: Partial<Shown>): void {
    const edits = this.edits.get(id)
    if (!edits) return
    const kept = Object.entries(edits.value).filter(
      ([field, shown]) => !(field in value && structuralEqual(shown, Reflect.get(value, field))),
    )
    const from = Object.fromEntries(kept.map(([field]) => [field, Reflect.get(edits.from, field)]))
    this.edits.set(id, { value: Object.fromEntries(kept), from })
    this.changed()
  }
}

/** A face that was left in its own tone brings its tone along. */
function inkAfter(tarnbot: Tarnbot, mascot = tarnbot.mascot, color?: string | null): Partial<Shown> {
  if (color !== undefined) return { color: tarnbotInk(mascot, color) }
  const hasOwnTone = tarnbot.color === tarnbotInk(tarnbot.mascot, null)
  return hasOwnTone && mascot !== tarnbot.mascot ? { color: tarnbotInk(mascot, null) } : {}
}
