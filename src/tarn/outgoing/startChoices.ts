// What was chosen for a new chat after its first message was written: its name, its access, its model, whether it plans
// first. It lies beside the message, which may be on its way by then and must stay as it left.
import type { Stop } from '../clock'
import { Listeners } from '../listeners'
import { recordOf } from '../tools/payload'
import type { WholeStore } from './wholeStore'

const PREFIX = 'tarn.mobile.start.'

export type StartChoice = Readonly<Record<string, unknown>>
const NONE: StartChoice = {}
/** Another agent can't run with the account of the one before it. */
const OWN_ACCOUNT: StartChoice = { providerAccountId: 'default' }

export class StartChoices {
  private readonly read = new Map<string, { text: string | null; choice: StartChoice }>()
  private readonly listeners = new Listeners()
  private readonly store: WholeStore

  constructor(store: WholeStore) {
    this.store = store
    store.onOther(changed => {
      if ([...changed.keys()].some(key => key.startsWith(PREFIX))) this.listeners.tell()
    })
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** By the id of the message; the same object until something in it changed. */
  of(messageId: string): StartChoice {
    const text = this.store.get(PREFIX + messageId)
    const held = this.read.get(messageId)
    if (held?.text === text) return held.choice
    const choice = text === null ? NONE : choiceIn(text)
    this.read.set(messageId, { text, choice })
    return choice
  }

  change(messageId: string, choice: StartChoice): void {
    const next = { ...this.of(messageId), ...('harness' in choice && OWN_ACCOUNT), ...choice }
    this.store.set(PREFIX + messageId, JSON.stringify(next))
    this.listeners.tell()
  }

  /** Of messages that are gone nothing is needed any more. */
  sweep(messageIds: ReadonlySet<string>): void {
    for (const key of this.store.keys())
      if (key.startsWith(PREFIX) && !messageIds.has(key.slice(PREFIX.length))) this.store.remove(key)
  }
}

function choiceIn(text: string): StartChoice {
  try {
    return recordOf(JSON.parse(text))
  } catch {
    return NONE
  }
}
