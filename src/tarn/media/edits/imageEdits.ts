// The edits under way, by the picture that each of them changes. They belong to no screen: whoever leaves a picture
// while it is being changed finds the result when he comes back to it.
import type { Stop } from '../../clock'
import { Listeners } from '../../listeners'
import type { MediaJob } from '../jobs'
import { describeMediaError, isOutcomeUnknown, TarnMediaError } from '../mediaErrors'

/** What the user asked for, and how that is done. */
export interface Edit {
  /** The same for the same wish: made again after an unknown outcome, it must not be paid for twice. */
  wish: string
  /** Gives what came of it, or null for an edit that somebody else took over. After a failure it is asked again. */
  run: () => Promise<MediaJob | null>
  /** Whether the computer works on it already: to ask what became of it then costs nothing. */
  isBegun: () => boolean
}

interface PictureEdits {
  readonly isRunning: boolean
  /** What people are told of the last failure. */
  readonly problem: string | null
  /** Oldest first. */
  readonly results: readonly MediaJob[]
  /** The id of a result that was not shown yet. */
  readonly news: string | null
}

const NO_EDITS: PictureEdits = { isRunning: false, problem: null, results: [], news: null }

/** The service's own words about a job that brought nothing. */
export class EditFailed extends Error {
  override name = 'EditFailed'
}

export class ImageEdits {
  private readonly pictures = new Map<string, PictureEdits>()
  private readonly last = new Map<string, Edit>()
  /** Those that may have been carried out without the phone's knowledge. */
  private readonly unsure = new Set<string>()
  private readonly listeners = new Listeners()
  private readonly collectors = new Listeners()

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  /** Tells of each new picture, whichever it was made from. */
  readonly onResult = (listener: () => void): Stop => this.collectors.add(listener)

  /** The same object until something in it changes. */
  of(picture: string): PictureEdits {
    return this.pictures.get(picture) ?? NO_EDITS
  }

  start(picture: string, wished: Edit): void {
    if (this.of(picture).isRunning) return
    const last = this.unsure.has(picture) ? this.last.get(picture) : undefined
    const edit = last?.wish === wished.wish ? last : wished
    this.last.set(picture, edit)
    void this.run(picture, edit)
  }

  retry(picture: string): void {
    const edit = this.last.get(picture)
    if (edit) this.start(picture, edit)
  }

  /**
   * Once the computer can be asked again: what became of an edit that it works on? One that it may never have heard of
   * would begin now, long after the user was told that it failed: only he begins that again.
   */
  lookAgain(picture: string): void {
    if (this.unsure.has(picture) && this.last.get(picture)?.isBegun()) this.retry(picture)
  }

  noteSeen(picture: string): void {
    if (this.of(picture).news) this.change(picture, { news: null })
  }

  forgetProblem(picture: string): void {
    if (this.of(picture).problem) this.change(picture, { problem: null })
  }

  private async run(picture: string, edit: Edit): Promise<void> {
    this.unsure.delete(picture)
    this.change(picture, { isRunning: true, problem: null })
    try {
      const job = await edit.run()
      this.last.delete(picture)
      const others = this.of(picture).results.filter(({ jobId }) => jobId !== job?.jobId)
      this.change(picture, { isRunning: false, ...(job && { results: [...others, job], news: job.jobId }) })
      if (job) this.collectors.tell()
    } catch (failure) {
      if (isOutcomeUnknown(failure)) this.unsure.add(picture)
      this.change(picture, { isRunning: false, problem: wordsFor(failure) })
    }
  }

  private change(picture: string, change: Partial<PictureEdits>): void {
    this.pictures.set(picture, { ...this.of(picture), ...change })
    this.listeners.tell()
  }
}

function wordsFor(failure: unknown): string {
  const isOwnWord = failure instanceof TarnMediaError && failure.code === 'transport_error'
  return isOwnWord || failure instanceof EditFailed ? failure.message : describeMediaError(failure)
}
