// A list in the computer's settings. It can only be written whole, so that a change begins with reading it.
import type { Computer } from '../adapter/computer'
import { done, doneIf, type EmptyResponse } from '../link/checkedLink'
import { anything, id, ifAbsent, list, lossless, record, type Shape, text } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { isRecord } from '../tools/payloadValues'
import type { DismissedPluginSuggestion } from './official/officialPlugin'

/** A list that was read longer ago may take back what somebody changed in it since. */
const MAX_READ_AGE_MS = 2000

class SettingsList<Item> {
  /** The last change on its way to each computer. */
  private readonly pendingChanges = new WeakMap<Computer, Promise<unknown>>()
  private readonly area: string
  private readonly name: string
  private readonly shape: Shape<Record<string, Record<string, Item[]> | undefined>>

  constructor(area: string, name: string, item: Shape<Item>) {
    this.area = area
    this.name = name
    // Read as an empty one, an odd list would be replaced by one that forgets everything.
    const areaShape = lossless(record({ [name]: ifAbsent(list(item), []) }))
    this.shape = record({
      [area]: ifAbsent(value => areaShape(isRecord(value) ? { [name]: value[name] } : value)),
    })
  }

  async read(computer: Computer): Promise<Item[]> {
    return (await this.readArea(computer))[this.name] ?? []
  }

  /** The settings of the area without those that aren't changed here. */
  private async readArea(computer: Computer): Promise<Record<string, Item[]>> {
    return (await computer.query('server.getSettings', {}, this.shape))[this.area] ?? {}
  }

  /** Changes are made one after the other: of two at once, the second would undo the first. */
  change(computer: Computer, updateList: (list: readonly Item[]) => readonly Item[]): Promise<EmptyResponse> {
    const sendChange = async () => {
      const current = await this.readArea(computer)
      const settings = { [this.area]: { ...current, [this.name]: updateList(current[this.name] ?? []) } }
      const checkOutcome = async () => {
        // It may have changed in other ways since: what counts is that nothing of this change is missing.
        const latest = await this.read(computer)
        return doneIf(structuralEqual(updateList(latest), latest))
      }
      return computer.sendOnce('server.updateSettings', settings, done, checkOutcome, {
        sendWithinMs: MAX_READ_AGE_MS,
      })
    }
    const pending = (this.pendingChanges.get(computer) ?? Promise.resolve()).then(sendChange, sendChange)
    this.pendingChanges.set(computer, pending)
    return pending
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
