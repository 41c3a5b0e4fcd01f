// A list in the computer's settings. The computer can only replace the complete list, so each change starts by reading
// the current one.
import type { ComputerClient } from '../adapter/computerClient'
import { trackTimeToSend } from '../adapter/expectUnchanged'
import { done, doneIf, type EmptyResponse, type RequestOptionsWithTimeout } from '../link/validatedRequests'
import { anything, id, ifAbsent, list, lossless, record, type ShapeValidator, text } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { isRecord } from '../tools/payloadValues'
import type { DismissedPluginSuggestion } from './official/officialPlugin'

/**
 * A changed list must be sent within this time after the list was read. Later, it could undo changes that were made
 * elsewhere in the meantime.
 */
const MAX_READ_AGE_MS = 2000

class SettingsList<Item> {
  /** The latest change for each computer. The next change waits until it has ended. */
  private readonly pendingChanges = new WeakMap<ComputerClient, Promise<unknown>>()
  private readonly area: string
  private readonly name: string
  private readonly shape: ShapeValidator<Record<string, Record<string, Item[]> | undefined>>

  constructor(area: string, name: string, item: ShapeValidator<Item>) {
    this.area = area
    this.name = name
    // Reading must fail for a malformed list. If it were read as an empty list, the next change would delete all
    // entries.
    const areaShape = lossless(record({ [name]: ifAbsent(list(item), []) }))
    this.shape = record({
      [area]: ifAbsent(value => areaShape(isRecord(value) ? { [name]: value[name] } : value)),
    })
  }

  async read(computer: ComputerClient): Promise<Item[]> {
    return (await this.readArea(computer))[this.name] ?? []
  }

  /** Reads the settings area that contains the list, without the area's other fields. */
  private async readArea(
    computer: ComputerClient,
    options?: RequestOptionsWithTimeout,
  ): Promise<Record<string, Item[]>> {
    return (await computer.query('server.getSettings', {}, this.shape, options))[this.area] ?? {}
  }

  /**
   * Changes the list. Changes are sent one after another, because the second of two simultaneous changes would undo the
   * first.
   */
  change(
    computer: ComputerClient,
    updateList: (list: readonly Item[]) => readonly Item[],
  ): Promise<EmptyResponse> {
    const timeToSend = trackTimeToSend(computer.phone.clock)
    const sendChange = async () => {
      const current = await this.readArea(computer, timeToSend())
      const settings = { [this.area]: { ...current, [this.name]: updateList(current[this.name] ?? []) } }
      const checkOutcome = async () => {
        // The change has arrived if applying it again would make no difference. Other changes may have been made since.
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

/** IDs or bare names of the official plugins that the user uninstalled. */
export const uninstalledPlugins = new SettingsList('officialPlugins', 'uninstalled', text)

/**
 * Plugin suggestions that the user dismissed. `dismissedAt` isn't validated, so that dates are sent back exactly as
 * they were received.
 */
export const dismissedSuggestions = new SettingsList<DismissedPluginSuggestion>(
  'officialPlugins',
  'dismissedSuggestions',
  record({ pluginId: id, dismissedAt: anything as ShapeValidator<string> }),
)

export const disabledSkills = new SettingsList('skills', 'disabled', text)
