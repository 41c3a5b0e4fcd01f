// A list in the computer's settings. It can only be written whole, so that a change begins with reading it.
import type { Computer } from '../adapter/computer'
import { type Done, done, doneIf } from '../link/ask'
import { anything, id, ifAbsent, list, record, returned, type Shape, text } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { isRecord } from '../tools/payload'
import type { DismissedPluginSuggestion } from './official/officialPlugin'

/** A list that was read longer ago may take back what somebody changed in it since. */
const STILL_TRUE_MS = 2000

class SettingsList<Item> {
  /** The last change on its way to each computer. */
  private readonly changing = new WeakMap<Computer, Promise<unknown>>()
  private readonly area: string
  private readonly name: string
  private readonly shape: Shape<Record<string, Record<string, Item[]> | undefined>>

  constructor(area: string, name: string, item: Shape<Item>) {
    this.area = area
    this.name = name
    // Read as an empty one, an odd list would be replaced by one that forgets everything.
    const own = returned(record({ [name]: ifAbsent(list(item), []) }))
    this.shape = record({ [area]: ifAbsent(value => own(isRecord(value) ? { [name]: value[name] } : value)) })
  }

  async read(computer: Computer): Promise<Item[]> {
    return (await this.held(computer))[this.name] ?? []
  }

  /** The settings of the area without those that aren't changed here. */
  private async held(computer: Computer): Promise<Record<string, Item[]>> {
    return (await computer.ask('server.getSettings', {}, this.shape))[this.area] ?? {}
  }

  /** Changes are made one after the other: of two at once, the second would undo the first. */
  change(computer: Computer, changed: (list: readonly Item[]) => readonly Item[]): Promise<Done> {
    const make = async () => {
      const held = await this.held(computer)
      const settings = { [this.area]: { ...held, [this.name]: changed(held[this.name] ?? []) } }
      const look = async () => {
        // It may have changed in other ways since: what counts is that nothing of this change is missing.
        const now = await this.read(computer)
        return doneIf(structuralEqual(changed(now), now))
      }
      return computer.set('server.updateSettings', settings, done, look, { leavesWithinMs: STILL_TRUE_MS })
    }
    const made = (this.changing.get(computer) ?? Promise.resolve()).then(make, make)
    this.changing.set(computer, made)
    return made
  }
}

/** The ids or bare names of the official plugins that the user took away. */
export const uninstalledPlugins = new SettingsList('officialPlugins', 'uninstalled', text)

/** Their dates go back as they came. */
export const dismissedSuggestions = new SettingsList<DismissedPluginSuggestion>(
  'officialPlugins',
  'dismissedSuggestions',
  record({ pluginId: id, dismissedAt: anything as Shape<string> }),
)

export const disabledSkills = new SettingsList('skills', 'disabled', text)
