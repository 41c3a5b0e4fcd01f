// What the overview of a hub reads beside the hub itself: the space, which knows what its chats made, and its library.
import { plainFailure } from '@/i18n/failures/plainFailure'
import type { Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import type { TarnbotLibrary } from '@/tarn/methods/tarnbotFiles'
import type { Command } from '@/tarn/methods/vocabulary'
import { oneAtATime } from '@/tarn/oneAtATime'
import type { SpaceOutput, SpacePage } from '@/tarn/space/records'
import { structuralEqual } from '@/tarn/structuralEqual'

/** Null until it was read; a failure leaves what is known. */
export interface KnownSources {
  pages: readonly SpacePage[] | null
  outputs: readonly SpaceOutput[] | null
  library: Pick<TarnbotLibrary, 'root' | 'files'> | null
  /** Why the last reading lacks something, in plain words. */
  spaceError: string | null
  libraryError: string | null
}

export class HubSources {
  private now: KnownSources = {
    pages: null,
    outputs: null,
    library: null,
    spaceError: null,
    libraryError: null,
  }
  private readonly listeners = new Listeners()
  private readonly command: Command
  private readonly hubId: string

  constructor(command: Command, hubId: string) {
    this.command = command
    this.hubId = hubId
  }

  readonly snapshot = (): KnownSources => this.now
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** Settles when all that had happened until now is known. Never rejects. */
  readonly refresh = oneAtATime(async () => {
    const { command, hubId: tarnbotId, now: before } = this
    const [pages, outputs, library] = await Promise.allSettled([
      command('pages.list', { includeTrashed: false }),
      command('pages.outputs', { includeTrashed: false }),
      command('tarnbot.library', { tarnbotId, path: '' }),
    ])
    const next: KnownSources = {
      pages: latest(before.pages, pages, answer => answer.pages),
      outputs: latest(before.outputs, outputs, answer => answer.outputs),
      library: latest(before.library, library, ({ root, files }) => ({ root, files })),
      spaceError: reasonOf(pages) ?? reasonOf(outputs),
      libraryError: reasonOf(library),
    }
    if (structuralEqual(before, next)) return
    this.now = next
    this.listeners.tell()
  })
}

/** The same object as before while it says the same. */
function latest<Answer, Part>(
  before: Part | null,
  result: PromiseSettledResult<Answer>,
  partOf: (answer: Answer) => Part,
): Part | null {
  if (result.status === 'rejected') return before
  const part = partOf(result.value)
  return structuralEqual(before, part) ? before : part
}

const reasonOf = (result: PromiseSettledResult<unknown>): string | null =>
  result.status === 'rejected' ? plainFailure(result.reason) : null
