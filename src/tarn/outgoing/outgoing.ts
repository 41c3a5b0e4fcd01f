// Everything the user writes, from the first letter until it has arrived.
import type { Clock, Stop } from '../clock'
import type { KeyValueStore } from '../stores'
import type { Courier } from './courier'
import { Drafts } from './drafts'
import type { KeptFiles } from './keptFiles'
import { LastingFiles } from './lastingFiles'
import { MessageQueue } from './messageQueue'
import { Outbox } from './outbox'
import { UploadOrphans } from './uploadOrphans'
import { Uploads } from './uploads'
import { WholeStore } from './wholeStore'

interface Phone {
  readonly store: KeyValueStore
  readonly files: KeptFiles
  readonly clock: Clock
  newId(): string
}

export class Outgoing {
  readonly store: WholeStore
  readonly files: LastingFiles
  readonly drafts: Drafts
  readonly uploads: Uploads
  readonly orphans: UploadOrphans
  readonly outbox: Outbox
  readonly queue: MessageQueue

  constructor({ store, files: kept, clock, newId }: Phone) {
    const files = new LastingFiles(kept)
    this.store = new WholeStore(store)
    this.files = files
    this.drafts = new Drafts(this.store, clock)
    this.uploads = new Uploads(clock)
    this.orphans = new UploadOrphans(this.store, clock)
    const shared = { store: this.store, files, drafts: this.drafts, uploads: this.uploads, clock, newId }
    this.queue = new MessageQueue(shared)
    this.outbox = new Outbox({ ...shared, takeQueue: this.queue.takeQueue })
  }

  /** Carries what waits as long as there is a courier. */
  start(courier: Courier): Stop {
    const stops = [this.outbox.start(courier), this.orphans.start(courier)]
    return () => {
      for (const stop of stops) stop()
      this.drafts.flushDrafts()
    }
  }

  /** Deletes the files that no message and no draft needs any more: what a killed app left behind. */
  async sweep(): Promise<void> {
    const names = await this.files.names()
    const messages = [...this.outbox.messages.all(), ...this.queue.messages.all()]
    const needed = new Set([
      ...this.drafts.keptFiles(),
      ...messages.flatMap(({ attachments }) => attachments.flatMap(({ outboxFile }) => outboxFile ?? [])),
    ])
    for (const name of names) if (!needed.has(name)) await this.files.remove(name)
  }
}
