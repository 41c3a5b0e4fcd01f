// Rights that are taken back where no chat holds them: those of a task's runs, and of new workers. Should the app end
// before the computer has answered, they are taken back once it can be reached again. Whoever hears of a failure knows.
import type { Stop } from '../clock'
import type { Remembered } from '../computerMemory'
import { deliveryAfter } from '../link/failures'
import type { TarnLive } from '../live/tarnLive'
import { entries, record, text } from '../shapes/shapes'
import { recordOf } from '../tools/payload'

const KEPT_AS = 'rights taken back'
const MOST = 'full-access'
const LEAST = 'approval-required'
/** The words that set such rights, each with its field that says whose. */
const WHOSE = new Map([
  ['automations.save', 'id'],
  ['projectHubs.configure', 'hubId'],
])

const requests = entries(record({ word: text, params: entries(text) }))

export class TakenBack {
  private readonly underWay = new Set<string>()
  private isBrought = () => false
  private readonly memory: Pick<Remembered, 'read' | 'keep'>
  private readonly live: TarnLive
  private readonly ask: (word: string, params: object) => Promise<unknown>
  readonly dispose: Stop

  constructor(memory: Pick<Remembered, 'read' | 'keep'>, live: TarnLive, ask: TakenBack['ask']) {
    this.memory = memory
    this.live = live
    this.ask = ask
    this.dispose = live.onShell(() => this.bring())
  }

  async request(word: string, params: object): Promise<unknown> {
    const field = WHOSE.get(word)
    const { runtimeMode, [field ?? '']: whose } = recordOf(params)
    if (!field || typeof whose !== 'string' || !runtimeMode) return this.ask(word, params)
    const key = `${word} ${whose}`
    // The newest word counts.
    this.forget(key)
    if (runtimeMode === MOST) return this.ask(word, params)
    this.memory.keep(KEPT_AS, { ...this.kept(), [key]: { word, params: { [field]: whose, runtimeMode } } })
    this.underWay.add(key)
    try {
      return await this.ask(word, params)
    } finally {
      this.underWay.delete(key)
      this.forget(key)
    }
  }

  private bring(): void {
    if (!this.live.isTold || this.isBrought()) return
    this.isBrought = this.live.told.mark()
    for (const [key, { word, params }] of Object.entries(this.kept())) {
      if (this.underWay.has(key)) continue
      const forget = () => {
        // What was chosen meanwhile is kept under the same name.
        if (!this.underWay.has(key)) this.forget(key)
      }
      this.takeBack(key, word, params).then(forget, failure => {
        if (deliveryAfter(failure) === 'refused') forget()
      })
    }
  }

  /** What is less than full access may be more than a task was left with since. */
  private async takeBack(
    key: string,
    word: string,
    params: Readonly<Record<string, string>>,
  ): Promise<unknown> {
    if (params.runtimeMode !== LEAST) {
      const { tasks } = await this.live.tasks.read()
      // The newest word counts.
      if (this.underWay.has(key) || !(key in this.kept())) return
      if (tasks.find(({ id }) => id === params.id)?.runtimeMode !== MOST) return
    }
    return this.ask(word, params)
  }

  private kept() {
    return this.memory.read(KEPT_AS, requests) ?? {}
  }

  private forget(key: string): void {
    const { [key]: _, ...others } = this.kept()
    this.memory.keep(KEPT_AS, others)
  }
}
